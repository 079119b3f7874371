#include "arena.h"
#include "kernel.h"

enum { LENGTH = 500 };
static char text[LENGTH];

// Every call keeps its frame, as in Java, where traces show it.
#pragma GCC optimize("no-optimize-sibling-calls")

// ---- Parts of a pattern: each answers where a match of it and all behind it ends, or -1

struct part {
    int (*match)(const struct part *, int from);
    struct part *next;
    union {
        char c;
        struct part *body;  // of a repetition: its last part leads back to it
        struct {
            struct part *first, *second;
        };
    };
};

static inline int match(const struct part *part, int from) { return part->match(part, from); }

static int match_end(const struct part *part, int from) { return (void)part, from; }
static int match_single(const struct part *part, int from) {
    return from < LENGTH && text[from] == part->c ? match(part->next, from + 1) : -1;
}
static int match_any(const struct part *part, int from) {
    return from < LENGTH ? match(part->next, from + 1) : -1;
}
static int match_choice(const struct part *part, int from) {
    const int end = match(part->first, from);
    return end >= 0 ? end : match(part->second, from);
}
static int match_repeat(const struct part *part, int from) {
    const int end = match(part->body, from);
    return end >= 0 ? end : match(part->next, from);
}

static struct part *new_part(int (*match)(const struct part *, int), struct part *next) {
    struct part *part = take(sizeof *part);
    part->match = match;
    part->next = next;
    return part;
}

// ---- The reader, which goes from a pattern's end to its beginning, so that each part knows the next

struct reader {
    const char *begin, *at;
};

static bool precedes(const struct reader *r, char c) { return r->at > r->begin && r->at[-1] == c; }

static struct part *read_part(struct reader *r, struct part *next);

static struct part *read_group(struct reader *r, struct part *next) {
    struct part *part = next;
    while (r->at > r->begin && !precedes(r, '(')) {
        if (precedes(r, '|')) {
            --r->at;
            struct part *choice = new_part(match_choice, NULL);
            choice->first = read_group(r, next);
            choice->second = part;
            return choice;
        }
        part = read_part(r, part);
    }
    return part;
}

static struct part *read_part(struct reader *r, struct part *next) {
    const char c = *--r->at;
    if (c == '*') {
        struct part *repeat = new_part(match_repeat, next);
        repeat->body = read_part(r, repeat);
        return repeat;
    }
    if (c == ')') {
        struct part *group = read_group(r, next);
        --r->at;
        return group;
    }
    struct part *part = new_part(c == '.' ? match_any : match_single, next);
    part->c = c;
    return part;
}

// ---- The round

static const char *const patterns[] = {"b(an|a)*s.", "a.*nas", "(a|b|s)(n|as)*aba", "n(a|.n)*b", "s.s.s"};

int32_t run_round(void) {
    for (int i = 0; i < LENGTH; ++i) text[i] = "banas"[(i * i % 13 + i / 3) % 5];
    uint32_t checksum = 0;
    for (size_t i = 0; i < sizeof patterns / sizeof *patterns; ++i) {
        struct reader reader = {patterns[i], patterns[i] + strlen(patterns[i])};
        const struct part *pattern = read_group(&reader, new_part(match_end, NULL));
        for (int from = 0; from < LENGTH; ++from) {
            const int end = match(pattern, from);
            if (end >= 0) checksum = 31 * checksum + from * end;
        }
    }
    give_all_back();
    return checksum;
}
