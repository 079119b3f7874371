// Reads the registers that a frame's prologue has saved (x86/callee_saved.cpp): packed, in CSR_ORDER.

#include "runtime/saved_registers.h"

#include "machine/exception.h"
#include "ir/registers.h"
#include "trace/trace.h"

void restore_csr_to_context(const uint32_t *save_area, uint32_t frame_info, ExceptionContext *context) {
    uint32_t *const places[] = {&context->ebp, &context->ebx, &context->esi, &context->edi};
    print_rtfile("restore callee-saved regs:\t");
    for (int i = 0; i < N_CALLEE_SAVED; ++i) {
        if (!(frame_info >> 24 & reg_mask(CSR_ORDER[i]))) continue;
        *places[i] = *save_area++;
        print_rtfile("%s=%x\n", reg_name(CSR_ORDER[i]), *places[i]);
    }
}

bool get_saved_csr(const uint32_t *save_area, uint32_t frame_info, uint32_t wanted, uint32_t *value) {
    print_rtfile("restore callee-saved reg: base=%x\n", unsigned(uintptr_t(save_area)));
    for (Reg reg : CSR_ORDER) {
        if (!(frame_info >> 24 & reg_mask(reg))) continue;
        if (wanted & reg_mask(reg)) {
            *value = *save_area;
            print_rtfile("restore callee-saved reg:\t@0x%x\t%s=%x\n", unsigned(uintptr_t(save_area)),
                         reg_name(reg), *value);
            return true;
        }
        ++save_area;
    }
    return false;
}
