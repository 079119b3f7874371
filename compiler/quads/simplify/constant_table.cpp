// The two tables of constants that a compile knows by address: those of the constant pools, and new ones.
//
// Equal means the same bits, so that 0.0 and -0.0 are two constants.

#include <algorithm>
#include <cstring>

#include "machine/class.h"
#include "memory/pool.h"
#include "quads/simplify/constants.h"
#include "trace/assert.h"

// Maps the bits of a float, long or double to an address, so that equal constants within a table
// share one. create_const_table builds both tables: the pool table takes in the constants of the
// method's own class and of inlined classes where they lie, the other starts empty and gets copies
// through enter_const_table. Entering searches first, so a value stands at most once in a table.
// Nodes, tables and copies all come from the work pool of the compile.
static constexpr uint32_t N_BUCKETS = 67;

struct const_node {
    const uint32_t *value;
    uint32_t hash;
    int32_t tag;
    const_node *next;
};

struct const_table {
    const_node *buckets[N_BUCKETS];
    uint32_t *words;  // the copies of the values
    // Both in words: a long or double adds two to count. With in_place, count still grows but
    // capacity stays 0.
    uint32_t count, capacity;
    bool in_place;  // nothing is copied: values lie where they were found
};

static int n_words(int tag) { return tag == CONSTANT_Float ? 1 : 2; }

static uint32_t hash_const_table(int tag, const uint32_t *value) {
    jit_assert(tag == CONSTANT_Float || tag == CONSTANT_Long || tag == CONSTANT_Double);
    // The tag takes part because a long and a double may have the same bits. The long 1 has tag 5
    // and words 1 and 0: 5 << 10 ^ 1 ^ 0 is 5121, which is bucket 29 of 67.
    return tag << 10 ^ value[0] ^ (n_words(tag) == 2 ? value[1] : 0);
}

const uint32_t *search_const_table(const const_table *table, int tag, const void *value) {
    const auto *words = static_cast<const uint32_t *>(value);
    const uint32_t hash = hash_const_table(tag, words);
    // Equal hashes prove nothing, as the words are merely xored: a long with words 1, 2 hashes
    // like one with 2, 1. So tag and words are compared too.
    for (const const_node *node = table->buckets[hash % N_BUCKETS]; node; node = node->next)
        if (node->hash == hash && node->tag == tag && std::equal(words, words + n_words(tag), node->value))
            return node->value;
    return nullptr;
}

static const uint32_t *copy_words(methodinformation *minfo, const_table *table, const uint32_t *value,
                                  int n) {
    if (table->count + n > table->capacity) {
        const uint32_t *old = table->words;  // stays where it is: addresses in it have been given out
        // One doubling is enough, since n is at most 2 and the result at least 16: 0 becomes 16,
        // then 32.
        table->capacity = std::max(16u, 2 * table->capacity);
        table->words = wmem_new<uint32_t>(minfo->wsid, table->capacity);
        std::copy_n(old, table->count, table->words);
    }
    return std::copy_n(value, n, table->words + table->count) - n;
}

// With in_place the node keeps the caller's pointer, which must then last as long as the table;
// otherwise value may be a local variable, as its words are copied.
const uint32_t *enter_const_table(methodinformation *minfo, const_table *table, int tag, const void *value) {
    if (const uint32_t *known = search_const_table(table, tag, value)) return known;
    const auto *words = static_cast<const uint32_t *>(value);
    const int n = n_words(tag);
    auto *node = wmem_new<const_node>(minfo->wsid);
    *node = {table->in_place ? words : copy_words(minfo, table, words, n), hash_const_table(tag, words), tag,
             nullptr};
    const_node *&bucket = table->buckets[node->hash % N_BUCKETS];
    node->next = bucket;
    bucket = node;
    // Not earlier, since copy_words writes at the old count.
    table->count += n;
    return node->value;
}

static void enter_cpool_const_table(methodinformation *minfo, const_table *table, const ClassClass *cb) {
    const cp_item *cp = cb->constantpool;
    for (int i = 1; i < cb->constantpool_count; ++i) {
        const int tag = cp_tag(cp, i);
        if (tag != CONSTANT_Float && tag != CONSTANT_Long && tag != CONSTANT_Double) continue;
        enter_const_table(minfo, table, tag, &cp[i]);
        // A long or double takes two slots of the pool, and the second is no entry of its own: a
        // long at 5 makes i 6 here and 7 in the loop.
        i += n_words(tag) - 1;
    }
}

static void dump_const_table_entry(const methodinformation *minfo, const const_node *node) {
    const uint32_t *v = node->value;
    if (node->tag == CONSTANT_Float) {
        float real;
        std::memcpy(&real, v, sizeof real);
        return print_file_minfo(minfo, minfo->il_file, "FLOAT  %08X (%f)\n", v[0], real);
    }
    if (node->tag == CONSTANT_Long)
        return print_file_minfo(minfo, minfo->il_file, "LONG   %08X %08X\n", v[1], v[0]);
    double real;
    std::memcpy(&real, v, sizeof real);
    print_file_minfo(minfo, minfo->il_file, "DOUBLE %08X %08X (%f)\n", v[1], v[0], real);
}

static void dump_const_table(const methodinformation *minfo, const const_table *table) {
    if (!minfo->il_file) return;
    print_file_minfo(minfo, minfo->il_file, "== constant pool hash table == %s %s\n",
                     minfo->mb->fb.clazz->name, minfo->mb->fb.name);
    for (uint32_t i = 0; i < N_BUCKETS; ++i) {
        if (!table->buckets[i]) continue;
        print_file_minfo(minfo, minfo->il_file, " [%2d]\n", i);
        for (const const_node *node = table->buckets[i]; node; node = node->next) {
            print_file_minfo(minfo, minfo->il_file, "\t");
            dump_const_table_entry(minfo, node);
        }
    }
}

void print_new_constants(const methodinformation *minfo) {
    const const_table *table = minfo->new_constants;
    if (!minfo->il_file || !table || table->count == 0) return;
    print_file(minfo->il_file, "Generated Constant Table : %08x - %08x %d items\n", word(table->words),
               word(table->words + table->count) - 1, table->count);
}

void create_const_table(methodinformation *minfo) {
    // Relies on wmem_new giving zeroed memory: the buckets and counts are not set here.
    minfo->pool_constants = wmem_new<const_table>(minfo->wsid);
    minfo->new_constants = wmem_new<const_table>(minfo->wsid);
    minfo->pool_constants->in_place = true;
    const ClassClass *own = minfo->mb->fb.clazz, *latest = own;
    enter_cpool_const_table(minfo, minfo->pool_constants, own);
    for (const bbattribute *bb : reachable_blocks(minfo)) {
        const ClassClass *cb = bb->mb->fb.clazz;  // another one in inlined code
        // latest saves walking a pool again for neighbouring blocks of one class. If classes
        // alternate, a pool is walked twice, which adds nothing because its values are found.
        if (bb->n_code == 0 || cb == own || cb == latest) continue;
        enter_cpool_const_table(minfo, minfo->pool_constants, cb);
        latest = cb;
    }
    dump_const_table(minfo, minfo->pool_constants);
}
