// What the machine hands the compiler when it starts it.
#pragma once

namespace host {

void **link_vector();  // filled; once

}  // namespace host
