// What a compiled frame has saved of its caller's registers, read at run time.
#pragma once

#include <cstdint>

struct ExceptionContext;

// `save_area` is the return-address slot less FRAME_SAVE_AREA of the
// code's `frame_info`.
void restore_csr_to_context(const uint32_t *save_area, uint32_t frame_info, ExceptionContext *context);
// The saved value of the first register of `wanted`; false when the frame saved none of them.
bool get_saved_csr(const uint32_t *save_area, uint32_t frame_info, uint32_t wanted, uint32_t *value);
