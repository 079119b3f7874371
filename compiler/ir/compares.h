// What else two values that compare in one way do.
#pragma once

#include "ir/opcodes.h"

// Holds when `a KIND b` does not; 0 for kinds that no branch of Java code has.
constexpr JumpKind opposite(int kind) {
    constexpr JumpKind pairs[][2] = {{JMP_EQ, JMP_NE}, {JMP_LT, JMP_GE}, {JMP_GT, JMP_LE}};
    for (const auto &[a, b] : pairs) {
        if (kind == a) return b;
        if (kind == b) return a;
    }
    return {};
}
