// What is known of values: the ranges of ints and of the lengths of arrays, which references are not null,
// their classes, and which elements exist. Checks, conversions and branches whose outcome is certain
// disappear, and what can be but one int is a constant.
//
//   ranges.h      arithmetic of ranges
//   facts.cpp     how each operation changes what is known
//   declared.cpp  ranges and classes of fields, parameters and results, by their declarations
//   flow.cpp      from block to block until nothing changes, then the profit
//   findings.cpp  lines that tell of what was found
#pragma once

#include "ir/method.h"

// Marks operations that need no check, and removes branches. The environment variables DISABLE_NULLCHECK,
// DISABLE_ARRAYCHECK, DISABLE_TYPEFLOW and DISABLE_CLASSFLOW switch off their part. 1: done.
int use_known_values(methodinformation *minfo);
