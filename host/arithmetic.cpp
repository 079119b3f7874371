// Shifts of longs with the count taken as the language takes it, for the compiler, which imports them by
// name.

#include "machine/kernel.h"

long long ll_shl(long long value, int count) { return value << (count & 63); }
long long ll_shr(long long value, int count) { return value >> (count & 63); }
long long ll_ushr(long long value, int count) {
    return static_cast<unsigned long long>(value) >> (count & 63);
}
