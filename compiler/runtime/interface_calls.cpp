// Calls through interfaces.
//
// Each interface method that compiled code calls has a routine that compares the receiver's class with those
// that it has met, and goes on in their methods. With a class that it does not know it comes here and is
// written anew. Calls go through a word that holds its address, so no running code changes.

#include <algorithm>
#include <array>
#include <atomic>
#include <map>
#include <span>

#include "memory/code.h"
#include "memory/monitor.h"
#include "memory/routine_writer.h"
#include "runtime/runtime.h"

extern "C" void interface_call_of_new_class();

namespace {

constexpr int MOST_CLASSES = 32;
constexpr int MOST_IN_ROW = 4;  // more are halved until so few are left

struct Implementation {
    const methodtable *of;  // the class's
    const methodblock *method;
};

struct InterfaceMethod {
    std::atomic<const void *> routine;
    const void *first_routine;  // which knows no class
    int n;
    std::array<Implementation, MOST_CLASSES> met;  // in the order in which they came
};

Monitor monitor;  // guards all that follows
std::map<const methodblock *, InterfaceMethod> &methods() {
    static auto *methods = new std::map<const methodblock *, InterfaceMethod>;  // outlives the threads
    return *methods;
}

// In: the arguments, the receiver in eax, which is not null. On the stack: the return address.
void write_choice(RoutineWriter &w, const methodblock *mb, const Implementation *first, int n) {
    const auto compare = [&w](const Implementation &i) {
        w.bytes({0x81, 0x38});  // cmp [eax], table
        w.word(i.of);
    };
    if (n > MOST_IN_ROW) {
        const int half = n / 2;
        compare(first[half]);
        w.bytes({0x0F, 0x83});  // jae, over the first half
        uint8_t *const distance = w.at;
        w.word(0);
        write_choice(w, mb, first, half);
        RoutineWriter{distance}.word(w.at - (distance + 4));
        return write_choice(w, mb, first + half, n - half);
    }
    for (const Implementation &i : std::span(first, n)) {
        compare(i);
        w.bytes({0x75, 6, 0xFF, 0x25});  // jne, over: jmp [CompiledCode]
        w.word(&i.method->CompiledCode);
    }
    w.bytes({0x68});  // push mb
    w.word(mb);
    w.jump(reinterpret_cast<const void *>(interface_call_of_new_class));
}

// Others may still be in the routine that was there before: it stays. Without memory calls go on in that.
void write_routine(const methodblock *mb, InterfaceMethod &m) {
    constexpr int CLASS_SIZE = 14, CHOICE_SIZE = 12 + 10;
    std::array<Implementation, MOST_CLASSES> met = m.met;
    if (m.n > MOST_IN_ROW)
        std::sort(met.begin(), met.begin() + m.n,
                  [](const Implementation &a, const Implementation &b) { return a.of < b.of; });
    const int size = m.n * CLASS_SIZE + (1 + m.n / 2) * CHOICE_SIZE;
    auto *routine = static_cast<uint8_t *>(jit_mem_alloc(size, MEM_ROUTINE));
    if (!routine) return;
    RoutineWriter w{routine};
    write_choice(w, mb, met.data(), m.n);
    m.routine = routine;
}

}  // namespace

void init_interface_calls() { monitor.init(); }

const void *interface_call_word(const methodblock *mb) {
    MonitorGuard guard(monitor);
    InterfaceMethod &m = methods()[mb];
    if (!m.routine) {
        write_routine(mb, m);
        m.first_routine = m.routine;
    }
    return m.routine ? &m.routine : nullptr;
}

void forget_implementations(const ClassClass *cb) {
    MonitorGuard guard(monitor);
    for (auto &[mb, m] : methods()) {
        Implementation *const end = m.met.begin() + m.n;
        Implementation *const kept = std::remove_if(
            m.met.begin(), end, [cb](const Implementation &i) { return i.of == cb->cbMethodTable; });
        if (kept == end) continue;
        m.n = kept - m.met.begin();
        m.routine = m.first_routine;
        write_routine(mb, m);
    }
}

// Null: the receiver's class does not implement the interface. A call through an interface may also name a
// method of java/lang/Object, which no array overrides.
extern "C" VREG const methodblock *implementation_of(const Object *receiver, const methodblock *mb) {
    const bool of_interface = is_interface(mb->fb.clazz);
    if (is_array(receiver)) return of_interface ? nullptr : mb;
    const methodtable *table = receiver->methods;
    if (!of_interface) return table->methods[mb->fb.u.offset];
    const interfacetable *interfaces = table->classdescriptor->interfaces;
    for (const interfaceentry &entry : std::span(interfaces->entries, interfaces->count))
        if (entry.interface == mb->fb.clazz) return table->methods[entry.slots[mb->fb.u.offset]];
    return nullptr;
}

// The code to call, or null.
extern "C" VREG const void *meet_receiver(const Object *receiver, const methodblock *mb) {
    const methodblock *found = implementation_of(receiver, mb);
    if (!found || is_array(receiver)) return found ? found->CompiledCode : nullptr;
    MonitorGuard guard(monitor);
    InterfaceMethod &m = methods()[mb];
    const auto is_known = [receiver](const Implementation &i) { return i.of == receiver->methods; };
    if (m.n < MOST_CLASSES && std::none_of(m.met.begin(), m.met.begin() + m.n, is_known)) {
        m.met[m.n++] = {receiver->methods, found};
        write_routine(mb, m);
    }
    return found->CompiledCode;
}
