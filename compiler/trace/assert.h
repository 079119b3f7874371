// Broken invariants, and the way out of a compile that cannot go on.
//
// `jit_assert` prints expression, source path and line. While a method compiles on this thread it abandons
// the running attempt, so that the method is tried at the next lower level or stays interpreted, and users
// are not told; anywhere else it ends the process. It is checked in every build: guard what costs time with
// KESTR_DEBUG.
#pragma once

// Thrown by a failed assertion and by exhausted work memory, caught by compile control alone. Locks that
// are held on the way belong to guard objects.
struct AttemptAbandoned {
    const char *reason;
    bool for_good = false;  // no lower level can help: the method stays interpreted
};

// For what the compiler cannot do at any level.
[[noreturn]] inline void give_up_method(const char *reason) { throw AttemptAbandoned{reason, true}; }

// True between the moments at which compile control begins and ends to catch AttemptAbandoned on this thread;
// false again while the machine runs Java code or loads classes for that compile.
bool compiling_here();

[[noreturn, gnu::cold]] void assertion_failed(const char *expression, const char *file, int line);

#define jit_assert(expression) \
    (__builtin_expect(!!(expression), 1) ? void(0) : assertion_failed(#expression, __FILE__, __LINE__))
