// Tables of natives; each ends with an empty row.
#pragma once

#include "host/execution.h"

namespace host {

struct NativeEntry {
    const char *name;  // class, method and signature
    Native native;
};

extern const NativeEntry math_natives[];  // of java/lang/Math, Float and Double

}  // namespace host
