#include <stdio.h>
#include <string.h>

#include "kernel.h"

enum { COUNT = 500 };
static char texts[COUNT][12];

__attribute__((constructor)) static void make_texts(void) {
    for (int i = 0; i < COUNT; ++i) {
        sprintf(texts[i], "%d", i * 104729);
        if (i % 50 == 49) texts[i][i % strlen(texts[i])] = '?';
    }
}

// In place of exceptions, functions answer whether all went well, and tell the place where it did not.
static bool digit(const char *text, int i, int *value, int *malformed) {
    const char c = text[i];
    if (c < '0' || c > '9') {
        *malformed = i;
        return false;
    }
    *value = c - '0';
    return true;
}

static bool number(const char *text, int *value, int *malformed) {
    *value = 0;
    for (int i = 0; text[i]; ++i) {
        int next;
        if (!digit(text, i, &next, malformed)) return false;
        *value = 10 * *value + next;
    }
    return true;
}

int32_t run_round(void) {
    uint32_t checksum = 0;
    for (int i = 0; i < 10 * COUNT; ++i) {
        int value, malformed;
        if (number(texts[i % COUNT], &value, &malformed)) {
            checksum += value;
        } else {
            checksum = 31 * checksum + malformed;
        }
    }
    return checksum;
}
