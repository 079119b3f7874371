#include <stdlib.h>

#include "kernel.h"

// ---- Where codes and characters go

struct output {
    void (*write)(struct output *, int value);
    int size, capacity;
    int16_t *codes;
    int8_t *bytes;
};

static void write_code(struct output *to, int value) {
    if (to->size == to->capacity) {
        to->capacity = 2 * to->capacity + 256;
        to->codes = realloc(to->codes, to->capacity * sizeof *to->codes);
    }
    to->codes[to->size++] = value;
}

static void write_byte(struct output *to, int value) { to->bytes[to->size++] = value; }

// ---- Phrases: a shorter one and a last character each; the first 256 are the characters

enum { LIMIT = 2048, PLACES = 2 * LIMIT };

struct dictionary {
    int size;
    int16_t prefixes[LIMIT];
    int8_t last[LIMIT];
    int16_t places[PLACES];  // a hash table of phrases
};

static int16_t *place(struct dictionary *d, int prefix, int c) {
    unsigned place = (prefix * 31 ^ c * 167) & (PLACES - 1);
    while (d->places[place]) {
        const int phrase = d->places[place];
        if (d->prefixes[phrase] == prefix && d->last[phrase] == c) break;
        place = (place + 1) & (PLACES - 1);
    }
    return &d->places[place];
}

static void append(struct dictionary *d, int prefix, int c) {
    if (d->size == LIMIT) return;
    d->prefixes[d->size] = prefix;
    d->last[d->size++] = c;
}

static int first(const struct dictionary *d, int phrase) {
    while (phrase >= 256) phrase = d->prefixes[phrase];
    return phrase;
}

static void write_phrase(const struct dictionary *d, int phrase, struct output *to) {
    if (phrase >= 256) write_phrase(d, d->prefixes[phrase], to);
    to->write(to, phrase >= 256 ? d->last[phrase] : phrase);
}

// ---- The round

enum { LENGTH = 8000 };
static int8_t text[LENGTH];

static void pack(struct output *to) {
    struct dictionary *dictionary = calloc(1, sizeof *dictionary);
    dictionary->size = 256;
    int phrase = text[0];
    for (int i = 1; i < LENGTH; ++i) {
        int16_t *longer = place(dictionary, phrase, text[i]);
        if (*longer) {
            phrase = *longer;
            continue;
        }
        to->write(to, phrase);
        if (dictionary->size < LIMIT) *longer = dictionary->size;
        append(dictionary, phrase, text[i]);
        phrase = text[i];
    }
    to->write(to, phrase);
    free(dictionary);
}

static void unpack(const int16_t *codes, int size, struct output *to) {
    struct dictionary *dictionary = calloc(1, sizeof *dictionary);
    dictionary->size = 256;
    int before = codes[0];
    write_phrase(dictionary, before, to);
    for (int i = 1; i < size; ++i) {
        const int phrase = codes[i];
        append(dictionary, before, first(dictionary, phrase < dictionary->size ? phrase : before));
        write_phrase(dictionary, phrase, to);
        before = phrase;
    }
    free(dictionary);
}

int32_t run_round(void) {
    if (!text[0]) {
        for (int i = 0; i < LENGTH; ++i) text[i] = 'a' + (i % 23 * (i / 100 % 7) + i / 31) % 19;
    }
    struct output codes = {.write = write_code};
    pack(&codes);
    struct output unpacked = {.write = write_byte, .bytes = malloc(LENGTH)};
    unpack(codes.codes, codes.size, &unpacked);
    uint32_t checksum = codes.size;
    for (int i = 0; i < LENGTH; ++i) {
        if (unpacked.bytes[i] != text[i]) return -1;
    }
    for (int i = 0; i < codes.size; ++i) checksum = 31 * checksum + codes.codes[i];
    free(codes.codes);
    free(unpacked.bytes);
    return checksum;
}
