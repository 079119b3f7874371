#include "arena.h"
#include "kernel.h"

enum { LENGTH = 6000, SYMBOLS = 128 };

struct tree {
    int weight, symbol;
    struct tree *zero, *one;
};

struct code {
    int bits, length;
};

// ---- Codes

static void fill(const struct tree *tree, struct code *codes, int bits, int length) {
    if (!tree->zero) {
        codes[tree->symbol] = (struct code){bits, length};
        return;
    }
    fill(tree->zero, codes, bits << 1, length + 1);
    fill(tree->one, codes, bits << 1 | 1, length + 1);
}

static struct tree *new_tree(int weight, int symbol, struct tree *zero, struct tree *one) {
    struct tree *tree = take(sizeof *tree);
    *tree = (struct tree){weight, symbol, zero, one};
    return tree;
}

// The lightest tree comes last.
static int insert(struct tree **trees, int n, struct tree *tree) {
    int i = n;
    for (; i > 0 && trees[i - 1]->weight < tree->weight; --i) trees[i] = trees[i - 1];
    trees[i] = tree;
    return n + 1;
}

static struct tree *build(const int *counts) {
    struct tree *trees[SYMBOLS];
    int n = 0;
    for (int i = 0; i < SYMBOLS; ++i) {
        if (counts[i] > 0) n = insert(trees, n, new_tree(counts[i], i, NULL, NULL));
    }
    while (n > 1) {
        struct tree *last = trees[--n], *other = trees[n - 1];
        n = insert(trees, n - 1, new_tree(last->weight + other->weight, -1, last, other));
    }
    return trees[0];
}

// ---- Bits

struct writer {
    int8_t *bytes;
    int size, capacity, pending, free;
};

static void write_bit(struct writer *writer, int bit) {
    writer->pending = writer->pending << 1 | bit;
    if (--writer->free > 0) return;
    if (writer->size == writer->capacity) {
        writer->capacity = 2 * writer->capacity + 64;
        writer->bytes = realloc(writer->bytes, writer->capacity);
    }
    writer->bytes[writer->size++] = writer->pending;
    writer->pending = 0;
    writer->free = 8;
}

static void write_code(struct writer *writer, struct code code) {
    for (int i = code.length - 1; i >= 0; --i) write_bit(writer, code.bits >> i & 1);
}

// ---- The round

static int8_t text[LENGTH];

int32_t run_round(void) {
    if (!text[0]) {
        for (int i = 0; i < LENGTH; ++i) text[i] = ' ' + i * i % 97 * (i % 7) / 8;
    }
    int counts[SYMBOLS] = {0};
    for (int i = 0; i < LENGTH; ++i) ++counts[text[i]];
    const struct tree *tree = build(counts);
    struct code codes[SYMBOLS];
    fill(tree, codes, 0, 0);

    struct writer writer = {.free = 8};
    for (int i = 0; i < LENGTH; ++i) write_code(&writer, codes[text[i]]);
    while (writer.free < 8) write_bit(&writer, 0);

    uint32_t checksum = writer.size;
    int next = 0;
    for (int i = 0; i < LENGTH; ++i) {
        const struct tree *at = tree;
        for (; at->zero; ++next) at = writer.bytes[next >> 3] >> (7 - (next & 7)) & 1 ? at->one : at->zero;
        if (at->symbol != text[i]) return -1;
        checksum = 31 * checksum + writer.bytes[i % writer.size];
    }
    free(writer.bytes);
    give_all_back();
    return checksum;
}
