// One operation of the quadruple form, computed while compiling.
#pragma once

#include "quads/simplify/constants.h"

enum FoldResult {
    FOLD_NOTHING,
    FOLD_DONE,   // the operation was replaced, or removed
    FOLD_FALLS,  // its branch is never taken
    FOLD_JUMPS,  // ... always
};

// `values`: what is known of the first two sources, a literal or a local (UNKNOWN). Leaves destination and
// exceptions as the operation has them.
FoldResult calc_const(methodinformation *minfo, cattr *c, const Literal values[2]);
