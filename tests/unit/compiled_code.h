// For tests of the runtime: hand-made compiled methods on the real threads and signals of the machine.
//
// `bind_runtime` joins machine and runtime without the rest of the compiler. A Method is compiled by writing
// its bytes with a CodeWriter, or "interpreted" by a C++ function. Exceptions are objects of classes made
// here, so that no class file is needed.
#pragma once

#include <cstring>
#include <deque>
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "host/java_thread.h"
#include "host/link_vector.h"
#include "ir/frame.h"
#include "memory/code.h"
#include "memory/committed_code.h"
#include "memory/compile_frame.h"
#include "runtime/runtime.h"
#include "tests/unit/unit.h"

// ---- Classes

inline ClassClass *make_class(const char *name, ClassClass *superclass) {
    static std::deque<ClassClass> classes;
    static std::deque<methodtable> tables;
    ClassClass &cb = classes.emplace_back();
    cb.name = name;
    cb.superclass = superclass;
    cb.cbMethodTable = &tables.emplace_back();
    cb.cbMethodTable->classdescriptor = &cb;
    cb.flags = CCF_LOADED | CCF_INITIALIZED;
    static interfacetable no_interfaces;
    cb.interfaces = &no_interfaces;
    return &cb;
}
inline ClassClass *object_class = make_class("java/lang/Object", nullptr);
inline ClassClass *throwable_class = make_class("java/lang/Throwable", object_class);

struct TestException : Object {
    std::string text;
};

// Class of this name, made at its first use as a direct subclass of Throwable.
inline ClassClass *exception_class(const std::string &name) {
    static std::map<std::string, ClassClass *> known;
    auto [place, fresh] = known.try_emplace(name);
    if (fresh) place->second = make_class(place->first.c_str(), throwable_class);
    return place->second;
}

inline TestException *make_exception(const char *class_name, const char *text) {
    auto *e = new TestException{};
    e->methods = exception_class(class_name)->cbMethodTable;
    e->text = text ? text : "";
    return e;
}

inline void VREG signal_test_error(ExecEnv *ee, const char *class_name, const char *text) {
    host::throw_object(ee, make_exception(class_name, text));
}

// ---- Methods

// What a C++ "interpreter" sees and answers.
struct Interpreted {
    std::function<void(ExecEnv *, Object *object, const int *word0, void *result)> body;
    int kind = 0;  // of the result, as host_call has it
};

struct Method : methodblock {
    Interpreted interpreted;
};

// The way from an invoker into `Interpreted`: a frame of the machine around it, as the interpreter makes one.
extern "C" inline __attribute__((used)) int run_interpreted(Method *method, Object *object, const int *word0,
                                                            void *result) {
    ExecEnv *ee = host::current_ee();
    HostFrame frame;
    host::push_frame(&frame, ee, method);
    method->interpreted.body(ee, object, word0, result);
    host::pop_frame(&frame);
    return method->interpreted.kind;
}
extern "C" char test_invoker[];
asm(R"(
    .intel_syntax noprefix
test_invoker:
    push ebp
    push ebx
    push esi
    push edi
    lea esi, [esp + 16 + ecx * 4]
    sub esp, 8
    mov edi, esp
    push edi
    push esi
    push edx
    push eax
    call run_interpreted
    add esp, 16
    cmp eax, 1
    je 1f
    ja 2f
    mov eax, [edi]
    mov edx, [edi + 4]
    jmp 3f
1:  fld dword ptr [edi]
    jmp 3f
2:  fld qword ptr [edi]
3:  add esp, 8
    pop edi
    pop esi
    pop ebx
    pop ebp
    xor ecx, ecx    # what an invoker may destroy
    ret
    .att_syntax
)");

inline int count_words(const char *signature, bool is_static) {
    int n = is_static ? 0 : 1;
    for (const char *p = signature + 1; *p != ')'; ++p) {
        n += *p == 'J' || *p == 'D' ? 2 : 1;
        while (*p == '[') ++p;
        if (*p == 'L') p = std::strchr(p, ';');
    }
    return n;
}

inline Method *make_method(const char *name, const char *signature, int access = ACC_STATIC) {
    static std::deque<Method> methods;
    Method &m = methods.emplace_back();
    m.fb.clazz = object_class;
    m.fb.name = name;
    m.fb.signature = signature;
    m.fb.access = access;
    m.args_size = count_words(signature, access & ACC_STATIC);
    m.code_info = jit_mem_alloc(sizeof(code_info), MEM_TABLE);
    m.never_compile = 1;
    m.invoker = test_invoker;
    gen_gate_routine(&m);
    return &m;
}

inline Method *make_interpreted(const char *name, const char *signature, int access,
                                Interpreted interpreted) {
    Method *m = make_method(name, signature, access);
    m->interpreted = std::move(interpreted);
    return m;
}

// ---- Compiled code
class CodeWriter {
  public:
    CodeWriter() { start = at = static_cast<uint8_t *>(jit_mem_alloc(SIZE, MEM_COMMITTED)); }

    CodeWriter &bytes(std::initializer_list<int> list) {
        for (int b : list) *at++ = b;
        return *this;
    }
    CodeWriter &word(uint32_t w) {
        std::memcpy(at, &w, 4);
        at += 4;
        return *this;
    }
    CodeWriter &word(const void *p) { return word(reinterpret_cast<uintptr_t>(p)); }
    CodeWriter &call(const void *target) {
        bytes({0xE8});
        return word(reinterpret_cast<uintptr_t>(target) - reinterpret_cast<uintptr_t>(at) - 4);
    }
    // Before a call that the runtime leads elsewhere later.
    CodeWriter &keep_call_whole() {
        while (!is_fetched_at_once(at + 1, 4)) bytes({0x90});
        return *this;
    }
    CodeWriter &call_runtime(int slot) { return call(get_ofs_table()[slot]); }
    CodeWriter &call_method(const methodblock *mb) { return bytes({0xFF, 0x15}).word(&mb->CompiledCode); }
    // What moves esp: bytes further away from the return address.
    CodeWriter &moved(int distance) {
        depth += distance;
        map[at - start] = depth / 4;
        return *this;
    }
    CodeWriter &sub_esp(int n) { return bytes({0x81, 0xEC}).word(n).moved(n); }
    CodeWriter &add_esp(int n) { return bytes({0x81, 0xC4}).word(n).moved(-n); }
    // dword [esp + x], x counted from the return address
    CodeWriter &store(int offset, uint32_t value) {
        return bytes({0xC7, 0x84, 0x24}).word(offset + depth).word(value);
    }
    CodeWriter &push_from(int offset) { return bytes({0xFF, 0xB4, 0x24}).word(offset + depth).moved(4); }
    CodeWriter &ret() { return bytes({0xC3}); }
    uint8_t *here() const { return at; }

    // The entry of compiled methods for the machine's invokers, and the room of the entry for unpatched
    // calls.
    CodeWriter &entry(const methodblock *mb) {
        bytes({0x8D, 0x3C, 0x8C});                                // lea edi, [esp + ecx * 4]
        bytes({0x64, 0x8B, 0x35, 0, 0, 0, 0, 0x8B, 0x76, 0xFC});  // mov esi, fs:[0]; mov esi, [esi - 4]
        bytes({0xC7, 0x46, 0x3C, 1, 0, 0, 0});                    // the mode
        static const int loads[] = {0x47, 0x57, 0x4F};            // eax, edx, ecx from [edi - 4 * word]
        int word_number = 0, used = 0;
        auto take = [&](bool integer) {
            if (integer && used < 3) bytes({0x8B, loads[used++], -4 * word_number});
            ++word_number;
        };
        if (!is_static(mb)) take(true);
        for (const char *p = mb->fb.signature + 1; *p != ')'; ++p) {
            bool integer = *p != 'F' && *p != 'D';
            take(integer);
            if (*p == 'J' || *p == 'D') take(integer);
            while (*p == '[') ++p;
            if (*p == 'L') p = std::strchr(p, ';');
        }
        bytes({0xEB, 10});  // over the entry of unpatched calls
        call_runtime(ofs_backpatch_invocation).bytes({0xEB, 3, 0x90, 0x90, 0x90});
        body = at;
        return *this;
    }

    // ---- The frame of compiled methods. `saved`: mask of ebp 0x10, ebx 0x08, esi 0x20, edi 0x40. With an
    // exception table it holds a registration record, and ebx is saved. A synchronized method enters its
    // monitor. Locals lie at the bottom, local(0) first.
    CodeWriter &open_frame(const methodblock *mb, uint32_t saved, int locals) {
        has_record = mb->exception_table_length;
        is_synchronized = mb->fb.access & ACC_SYNCHRONIZED;
        saved_registers = saved | (has_record ? 0x08 : 0);
        fixed = (has_record ? FRAME_SEHR_SIZE : 0) + (is_synchronized ? FRAME_SYNC_NODE_SIZE : 0) +
                4 * __builtin_popcount(saved_registers);
        n_locals = locals;
        if (fixed + locals) sub_esp(fixed + 4 * locals);
        each_saved([&](int reg, int offset) { bytes({0x89, 0x84 | reg << 3, 0x24}).word(offset + depth); });
        if (has_record) link_record(mb);
        if (is_synchronized) {
            bytes({0x8D, 0xAC, 0x24}).word(depth);  // lea ebp, the return address
            call_runtime(has_record ? ofs_enter_sync_method_mp_with_try_int3_fp0
                                    : ofs_enter_sync_method_mp_int3_fp0);
        }
        return *this;
    }
    void link_record(const methodblock *mb) {
        bytes({0x64, 0x8B, 0x1D}).word(0u);  // mov ebx, fs:[0]
        store(FRAME_TRY_REGION, -1);
        store(FRAME_METHOD, reinterpret_cast<uintptr_t>(mb));
        store(FRAME_HANDLER, reinterpret_cast<uintptr_t>(jit_frame_sehr_handler));
        bytes({0x89, 0x9C, 0x24}).word(FRAME_REGISTRATION + depth);
        bytes({0x8B, 0x5B, 0xFC, 0x89, 0x9C, 0x24}).word(FRAME_EE + depth);
        bytes({0x8D, 0x9C, 0x24}).word(FRAME_REGISTRATION + depth);  // lea ebx
        bytes({0x64, 0x89, 0x1D}).word(0u);                          // mov fs:[0], ebx
        bytes({0x89, 0xA4, 0x24}).word(FRAME_HANDLER_ESP + depth);
        store(FRAME_HELD_MONITORS, 0);
    }
    CodeWriter &close_frame() {
        if (has_record) {
            bytes({0x8B, 0x8C, 0x24}).word(FRAME_REGISTRATION + depth);
            bytes({0x64, 0x89, 0x0D}).word(0u);
        }
        if (is_synchronized) {
            bytes({0x8D, 0xAC, 0x24}).word(depth);
            call_runtime(has_record ? ofs_exit_sync_method_with_try_int : ofs_exit_sync_method_int);
        }
        each_saved([&](int reg, int offset) { bytes({0x8B, 0x84 | reg << 3, 0x24}).word(offset + depth); });
        if (depth) add_esp(depth);
        return ret();
    }
    int local(int i) const { return 4 * i - fixed - 4 * n_locals; }
    uint32_t frame_info() const { return saved_registers << 24 | fixed; }

    // Makes it the method's code.
    void install(methodblock *mb) {
        CHECK(at - start <= SIZE);
        ExecEnv *ee = host::current_ee();
        compile_frame frame{};
        frame.frame_info = frame_info();
        frame.sp_map = pack_map();
        frame.scopes = scopes;
        void *outer = ee->compile_frames;
        ee->compile_frames = &frame;
        register_committed_code(new committed_code{}, mb, start, start + SIZE - 1);
        ee->compile_frames = outer;
        mb->CompiledCode = body;
        mb->invoker = start;
        mb->fb.access |= ACC_MACHINE_COMPILED;
    }

    int depth = 0;  // of esp below the return address
    const scope_map *scopes = nullptr;

  private:
    static constexpr int SIZE = 1024;

    sp_ofs_info *pack_map() {
        if (map.empty()) return nullptr;
        auto *info = static_cast<sp_ofs_info *>(std::calloc(1, sizeof(sp_ofs_info) + map.size() * 4));
        info->code_offset_type = info->sp_offset_type = 2;
        auto *offsets = reinterpret_cast<uint16_t *>(info + 1);
        auto *words = offsets + map.size();
        info->sp_offset_table = words;
        for (auto [offset, n] : map) {
            *offsets++ = offset;
            *words++ = n;
        }
        return info;
    }

    template <typename Visit>
    void each_saved(Visit visit) {
        static const struct {
            uint32_t bit;
            int reg;
        } order[] = {{0x10, 5}, {0x08, 3}, {0x20, 6}, {0x40, 7}};
        int offset = -fixed;
        for (auto [bit, reg] : order) {
            if (!(saved_registers & bit)) continue;
            visit(reg, offset);
            offset += 4;
        }
    }

    uint32_t saved_registers = 0;
    int fixed = 0, n_locals = 0;
    bool has_record = false, is_synchronized = false;
    uint8_t *start, *at, *body = nullptr;
    std::map<int, int> map;
};

// ---- Binding

inline void bind_runtime() {
    void **vector = host::link_vector();
    auto *words = reinterpret_cast<void **>(&vm);
    std::memcpy(words, vector + 16, 4 * 100);
    std::memcpy(words + 100, vector + 120, 4 * (LINK_VECTOR_SIZE - 120));
    vm.signal_error = signal_test_error;
    *vm.thread_handler = reinterpret_cast<void *>(jit_thread_exception_handler);
    *vm.frame_handler = reinterpret_cast<void *>(jit_frame_sehr_handler);
    *vm.find_code = reinterpret_cast<void *>(cached_find_committed_code_mb);
    std::memcpy(vm.frame_table, frame_operations, sizeof frame_operations);
    code_lookup = {cached_find_committed_code, cached_find_committed_code_mb, pc_cache_purge,
                   pc_cache_forget};
    init_committed_code();
    init_jit_memory();
}

// Calls a method as the machine does, from a frame of `caller`.
inline uint64_t call_method(ExecEnv *ee, methodblock *mb, const std::vector<int> &words, int kind = 0) {
    HostFrame frame;
    host::push_frame(&frame, ee, &host::machine_method);
    uint64_t result = 0;
    void *object = is_static(mb) ? static_cast<void *>(mb->fb.clazz) : reinterpret_cast<void *>(words[0]);
    host::host_call(&frame, mb, object, words.size(), words.data(), is_static(mb), kind, &result);
    host::pop_frame(&frame);
    return result;
}
inline int call_int(ExecEnv *ee, methodblock *mb, const std::vector<int> &words) {
    return static_cast<int>(call_method(ee, mb, words));
}
