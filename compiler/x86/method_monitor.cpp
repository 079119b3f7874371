// The monitor of a synchronized method: entered at the end of the prologue, left before every return.
//
// The routines find the frame's monitor node through ebp, which holds E for the call. They keep the argument
// registers and the result; which variant does so is chosen here.

#include "ir/processor.h"
#include "runtime/runtime.h"
#include "trace/trace.h"
#include "x86/frame.h"
#include "x86/encode.h"

static void call_with_frame_in_ebp(inst_attr *ia, int slot) {
    _gen_lea_gr_mm(ia, EBP, ESP, 0, 0, -current_sp_offset_ia_md(ia));
    _gen_call_runtime(ia, slot);
}

static bool has_try(const inst_attr *ia) { return ia->mb->exception_table_length != 0; }

// 0 for up to one word, the receiver or the first argument, else the words beyond it.
static int count_int_arg_regs(inst_attr *ia) {
    const int words = argument_words(ia->mb).in_registers;
    const int int_argc = words < 2 ? 0 : words - 1;
    print_codefile_ia(ia, "int_argc=%d, fp_argc=%d\n", int_argc, 0);
    return int_argc;
}

void monitorEnter(inst_attr *ia) {
    constexpr int MP = ofs_enter_sync_method_mp_int01_fp0 - ofs_enter_sync_method_int01_fp0;
    constexpr int TRY = ofs_enter_sync_method_with_try_int01_fp0 - ofs_enter_sync_method_int01_fp0;
    print_codefile_ia(ia, "Gen monitorEnter for SYNCHRONIZED method\n");
    const int slot = ofs_enter_sync_method_int01_fp0 + MP * (number_of_processors > 1) + TRY * has_try(ia) +
                     count_int_arg_regs(ia);
    if (!is_static(ia->mb)) {  // eax is the receiver
        call_with_frame_in_ebp(ia, slot);
        return;
    }
    const bool eax_is_argument = ia->mb->args_size != 0;
    if (eax_is_argument) _gen_push_gr(ia, EAX);
    _gen_move_gr_i4(ia, EAX, uintptr_t(ia->mb->fb.clazz));
    call_with_frame_in_ebp(ia, slot);
    if (eax_is_argument) _gen_pop_gr(ia, EAX);
}

void monitorExit(inst_attr *ia, char returned) {
    constexpr int TRY = ofs_exit_sync_method_with_try - ofs_exit_sync_method;
    print_codefile_ia(ia, "Gen monitorExit for SYNCHRONIZED method\n");
    int slot = ofs_exit_sync_method + TRY * has_try(ia);
    switch (returned) {
        case 'V':
            break;
        case 'I':
            slot += ofs_exit_sync_method_int - ofs_exit_sync_method;
            break;
        case 'J':
            slot += ofs_exit_sync_method_long - ofs_exit_sync_method;
            break;
        case 'D':
            slot += ofs_exit_sync_method_fp - ofs_exit_sync_method;
            break;
        default:
            jit_assert(0);
    }
    call_with_frame_in_ebp(ia, slot);
}
