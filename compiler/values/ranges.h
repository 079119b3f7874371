// Intervals of ints.
//
// Java's ints wrap. A result that could wrap may be anything, so it becomes the full range.
#pragma once

#include <algorithm>
#include <cstdint>

#include "ir/opcodes.h"

struct int_range {
    int32_t low = INT32_MIN, high = INT32_MAX;

    bool operator==(const int_range &other) const = default;
    bool has(int_range other) const { return low <= other.low && other.high <= high; }
    bool is_constant() const { return low == high; }
    bool is_natural() const { return low >= 0; }
};

inline int_range hull(int_range a, int_range b) { return {std::min(a.low, b.low), std::max(a.high, b.high)}; }
int_range add(int_range a, int_range b);

// Of IOP2, IOP1 and a load of an element.
int_range range_of_result(SubOp subop, int_range a, int_range b);
int_range range_of_result(SubOp subop, int_range a);
int_range range_of_elements(int element);  // IaloadOp
int_range range_of_type(char letter);      // of a signature

// Leaves in both what is possible when `a KIND b` holds; false: it never does.
bool suppose(JumpKind kind, int_range &a, int_range &b);
