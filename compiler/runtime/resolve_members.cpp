// Resolves fields and methods at their first use and writes the finished access into the calling code.
//
// ir/code_sites.h shows the sites. Those of fields and direct calls run again after they have been patched.
//
// While this thread runs the initialiser of the class, a static access or call is not patched: other threads
// would pass the site and not wait. It is carried out all the same, and the site asks again the next time.
//
// Other threads may be running the site, and patch it at the same time: they write the same bytes.

#include <cstring>
#include <map>
#include <mutex>

#include "ir/cattr.h"
#include "ir/code_sites.h"
#include "ir/codegen.h"
#include "memory/code.h"
#include "runtime/gate_call.h"
#include "runtime/java_exception.h"
#include "runtime/runtime.h"
#include "trace/trace.h"

namespace {

constexpr uint8_t CALL = 0xE8;

void print_new_code(const uint8_t *code, int n) {
    if (!trace_channel[TRACE_CODE]) return;
    print_codefile(" Code modified as ");
    for (int i = 0; i < n; ++i) print_codefile("%02x", code[i]);
    print_codefile("\n---------- Code Modification End ---------\n");
}

class Patch {
  public:
    // Takes over the template.
    void set(const uint8_t *finished, uint32_t address) {
        constexpr uint8_t STORE_IMMEDIATE = 0xC7;
        constexpr int OPERAND = 2;  // behind opcode and ModRM byte
        jit_assert(std::strchr("\x8B\x89\xC7\xD9\xDD\x8D", *finished));
        jit_assert(!std::memcmp(finished + OPERAND, &ADDRESS_PATCHED_LATER, 4));
        std::memcpy(bytes, finished, n = *finished == STORE_IMMEDIATE ? 10 : 6);
        std::memcpy(bytes + OPERAND, &address, 4);
    }

    void set_no_operation() {
        static const uint8_t lea_eax_eax[] = {0x8D, 0x80, 0, 0, 0, 0};
        std::memcpy(bytes, lea_eax_eax, n = sizeof lea_eax_eax);
    }

    // Unless another thread has begun to.
    void write(uint8_t *site) const {
        if (*site != CALL) return;
        replace_running_code(site, bytes, n);
        print_new_code(bytes, n);
    }

    // The same instructions apart from the site, with a jump behind it. Made once; null: no memory.
    const uint8_t *detour(uint8_t *site) const {
        constexpr int JUMP_SIZE = 5;
        constexpr uint8_t JUMP = 0xE9;
        static std::mutex making;
        static std::map<const uint8_t *, uint8_t *> detours;
        std::lock_guard lock(making);
        uint8_t *&code = detours[site];
        if (!code) code = static_cast<uint8_t *>(jit_mem_alloc(sizeof bytes + JUMP_SIZE, MEM_ROUTINE));
        if (!code) return nullptr;
        uint8_t finished[sizeof bytes + JUMP_SIZE];
        const int32_t distance = site + n - (code + n + JUMP_SIZE);
        std::memcpy(finished, bytes, n);
        finished[n] = JUMP;
        std::memcpy(finished + n + 1, &distance, sizeof distance);
        // Other contents than these belong to code that is gone; else threads may be running them.
        if (std::memcmp(code, finished, n + JUMP_SIZE)) std::memcpy(code, finished, n + JUMP_SIZE);
        return code;
    }

  private:
    uint8_t bytes[10];
    int n = 0;
};

// 0 with an exception pending.
fieldblock *resolve_field(const GateCall *call, bool is_static, bool store) {
    cp_item *cp = call->caller_class()->constantpool;
    int index = call->eax & SITE_INDEX;
    if (!resolve_entry(cp, index, CONSTANT_Fieldref)) return nullptr;
    fieldblock *fb = cp[index].fb;
    if (!(fb->access & ACC_STATIC) == is_static) {
        signal_changed_member(fb);
        return nullptr;
    }
    if (store && (fb->access & ACC_FINAL) && fb->clazz != call->caller_class()) {
        signal_final_field(fb);
        return nullptr;
    }
    return is_static && !make_initialized(fb->clazz) ? nullptr : fb;
}

void patch_field_access(GateCall *call, bool is_static, bool store) {
    constexpr int MAIN_LINE = std::size(FIELD_STUB_SAVES);
    print_codefile("Entering _vorl_ResolveClassConstant_%s%s index:%d cp:%8x\n", store ? "put" : "get",
                   is_static ? "static" : "field", call->eax & SITE_INDEX, word(call->return_address));
    const fieldblock *fb = resolve_field(call, is_static, store);
    if (!fb) return;
    bool is_wide = *fb->signature == 'J' || *fb->signature == 'D';
    uint32_t address = !is_static ? fb->u.offset + OBJECT_HEADER
                       : is_wide  ? reinterpret_cast<uintptr_t>(fb->u.static_address)
                                  : reinterpret_cast<uintptr_t>(&fb->u.static_value);

    Patch patch;
    if (!store && (call->eax & SITE_VALUE_UNUSED))
        patch.set_no_operation();
    else
        patch.set(call->return_address + after_stub(FIELD_STUB_SAVES), address);
    auto *site = reinterpret_cast<uint8_t *>(call->stack[MAIN_LINE] - SITE_CALL);
    if (is_static && !is_initialized(fb->clazz)) {
        if (const uint8_t *detour = patch.detour(site))
            call->stack[MAIN_LINE] = reinterpret_cast<uintptr_t>(detour);
        else
            vm.signal_error(vm.current_ee(), "java/lang/OutOfMemoryError", nullptr);
        return;
    }
    call->stack[MAIN_LINE] = word(site);
    print_codefile("----- Code Modification Start for %s%s at index=%d cp=%8x target_cp=%8x -----\n",
                   store ? "PUT" : "GET", is_static ? "STATIC" : "FIELD", call->eax & SITE_INDEX,
                   word(call->return_address), word(site));
    patch.write(site);
    print_codefile("field access at %08x: %s.%s %s\n", word(site), fb->clazz->name, fb->name, fb->signature);
}

methodblock *resolve_method(const GateCall *call, bool is_static, const char *kind) {
    cp_item *cp = call->caller_class()->constantpool;
    int index = call->eax & SITE_INDEX;
    print_codefile("Entering _vorl_ResolveClassConstant_%s index:%d cp:%8x mb:0x%x constpool:0x%x\n", kind,
                   index, word(call->return_address), call->ebx, word(cp));
    if (!resolve_entry(cp, index, CONSTANT_Methodref)) return nullptr;
    methodblock *mb = cp[index].mb;
    if (::is_static(mb) == is_static) return mb;
    signal_changed_member(&mb->fb);
    return nullptr;
}

}  // namespace

extern "C" {

void call_unpatched();

VREG void resolve_getfield(GateCall *call) { patch_field_access(call, false, false); }
VREG void resolve_putfield(GateCall *call) { patch_field_access(call, false, true); }
VREG void resolve_getstatic(GateCall *call) { patch_field_access(call, true, false); }
VREG void resolve_putstatic(GateCall *call) { patch_field_access(call, true, true); }

// The answer matters to `call_unpatched` alone.
VREG const void *resolve_direct_call(GateCall *call) {
    constexpr int MAIN_LINE = std::size(CALL_STUB_SAVES);
    bool is_static = call->eax & SITE_STATIC_CALL;
    methodblock *mb = resolve_method(call, is_static, "invokestatic");
    if (!mb || (is_static && !make_initialized(mb->fb.clazz))) return nullptr;
    if (is_static && !is_initialized(mb->fb.clazz)) {
        call->return_address = reinterpret_cast<uint8_t *>(call_unpatched);
        return mb->CompiledCode;
    }
    if (!is_static && vm.is_super_call(call->caller_class(), mb)) {
        mb = call->caller_class()->superclass->cbMethodTable->methods[mb->fb.u.offset];
    }
    auto *behind_call = reinterpret_cast<uint8_t *>(call->stack[MAIN_LINE]);
    jit_assert(behind_call[-SITE_CALL] == CALL);
    // push mb; jmp invokestatic_initial_target
    uint8_t *first_target = call->return_address + after_stub(CALL_STUB_SAVES);
    std::memcpy(first_target + 1, &mb, sizeof mb);
    redirect_call(behind_call, mb->fb.access & ACC_MACHINE_COMPILED ? mb->CompiledCode : first_target);
    call->stack[MAIN_LINE] -= SITE_CALL;
    print_codefile(
        "----- Code Modification for INVOKESTATIC %s/%s %s index=%d, cp=%8x, target_cp=%8x -----\n",
        mb->fb.clazz->name, mb->fb.name, mb->fb.signature, call->eax & SITE_INDEX, word(call->return_address),
        call->stack[MAIN_LINE]);
    print_new_code(behind_call - SITE_CALL, SITE_CALL);
    return nullptr;
}

// The finished call goes into the room behind the site's last pop, and the jump leads there.
VREG void resolve_invokevirtual(GateCall *call) {
    constexpr int ROOM = sizeof(VirtualSiteRoom);
    methodblock *mb = resolve_method(call, false, "invoke");
    if (!mb) return;
    static std::mutex patching;
    std::lock_guard lock(patching);
    uint8_t *room = call->return_address + std::size(VIRTUAL_SITE_SAVES);
    uint8_t *distance = call->return_address - back_to_jump(VIRTUAL_SITE_SAVES, VIRTUAL_SITE_ARGUMENTS);
    if (*distance) return;  // another thread was faster
    VirtualSiteRoom site;
    std::memcpy(&site, room, ROOM);
    jit_assert(site.kind == INVOKE_OP_VIRTUAL);

    // The second work register gets the method table; eax is the receiver. The encoder's number of a
    // callee-saved register is one more than the processor's.
    int table = site.table - 1;
    uint8_t code[ROOM], *p = code;
    auto emit = [&](std::initializer_list<int> bytes) {
        for (int b : bytes) *p++ = b;
    };
    auto emit_word = [&](uint32_t word) {
        std::memcpy(p, &word, 4);
        p += 4;
    };
    emit({0x8B, table << 3});  // mov table, [eax]: null faults here
    if (int slot = mb->fb.u.offset) {
        if (mb->fb.clazz == *vm.class_Object) {
            emit({0xF6, 0x40, offsetof(Object, lock), LOCK_IS_ARRAY, 0x74, 5,
                  0xB8 + table});  // an array has Object's table
            emit_word(reinterpret_cast<uintptr_t>(mb->fb.clazz->cbMethodTable));
        }
        emit({0x8B, 0x80 | table << 3 | table});
        emit_word(4 * slot + 4);
    } else {  // a private method
        emit({0xB8 + table});
        emit_word(reinterpret_cast<uintptr_t>(mb));
    }
    emit({0xFF, 0x50 | table, offsetof(methodblock, CompiledCode)});
    emit({0xEB, static_cast<int>(code + ROOM - p - 2)});
    std::memcpy(room, code, p - code);
    __atomic_store_n(distance, length_after_jump(VIRTUAL_SITE_SAVES, VIRTUAL_SITE_ARGUMENTS),
                     __ATOMIC_SEQ_CST);
    print_codefile("----- Code Modification for INVOKEVIRTUAL %s/%s %s at %8x -----\n", mb->fb.clazz->name,
                   mb->fb.name, mb->fb.signature, word(room));
    print_new_code(room, p - code);
}

VREG methodblock *resolve_interface_method(cp_item *cp, int index, ExecEnv *) {
    return resolve_entry(cp, index, CONSTANT_InterfaceMethodref) ? cp[index].mb : nullptr;
}
}
