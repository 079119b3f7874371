// What a test program of the library's inside needs: checks that count, and a closing line.
//
// A check that fails prints its place and text and goes on; `finish` gives the exit status.
#pragma once

#include <cstdio>

inline int unit_passed, unit_failed;

inline bool unit_check(bool ok, const char *text, const char *file, int line) {
    ++(ok ? unit_passed : unit_failed);
    if (!ok) std::fprintf(stderr, "%s:%d: failed: %s\n", file, line, text);
    return ok;
}

#define CHECK(condition) unit_check(static_cast<bool>(condition), #condition, __FILE__, __LINE__)

// For a row of a table: what the row is about stands in the message.
#define CHECK_CASE(condition, name)                                               \
    do {                                                                          \
        if (!CHECK(condition)) std::fprintf(stderr, "    in case: %s\n", (name)); \
    } while (0)

inline int finish() {
    std::printf("%d passed, %d failed\n", unit_passed, unit_failed);
    return unit_failed ? 1 : 0;
}
