// What the machine hands the compiler when it starts it.
#pragma once

#include "machine/class.h"

namespace host {

void **link_vector();  // filled; once

// Whether the method, interpreted up to its backward jump at `pc`, can go on in compiled code. Its invoker
// then takes all locals for arguments. Needs an empty operand stack and no monitor held.
bool can_leave_loop(methodblock *mb, const uint8_t *pc);

}  // namespace host
