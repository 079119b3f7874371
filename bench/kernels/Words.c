#include "arena.h"
#include "kernel.h"

// ---- A text that grows

struct text {
    char *chars;
    int length, capacity;
};

static void append(struct text *text, const char *chars, int length) {
    if (text->length + length >= text->capacity) {
        text->capacity = 2 * (text->length + length) + 16;
        char *larger = take(text->capacity);
        if (text->length > 0) memcpy(larger, text->chars, text->length);
        text->chars = larger;
    }
    memcpy(text->chars + text->length, chars, length);
    text->length += length;
    text->chars[text->length] = 0;
}

// ---- A hash table from texts to counts

struct entry {
    struct entry *next;
    char *key;
    uint32_t hash;
    int count;
};

struct table {
    struct entry **entries;
    int size, used;
};

static uint32_t hash_of(const char *key) {
    uint32_t hash = 0;
    for (; *key; ++key) hash = 31 * hash + *key;
    return hash;
}

static void link_entry(struct table *table, struct entry *entry) {
    struct entry **place = &table->entries[entry->hash % table->size];
    entry->next = *place;
    *place = entry;
}

static void grow(struct table *table) {
    const struct table old = *table;
    table->size = 2 * old.size + 1;
    table->entries = take(table->size * sizeof *table->entries);
    for (int i = 0; i < old.size; ++i) {
        for (struct entry *entry = old.entries[i], *next; entry; entry = next) {
            next = entry->next;
            link_entry(table, entry);
        }
    }
}

static struct entry *find(const struct table *table, const char *key, uint32_t hash) {
    struct entry *entry = table->entries[hash % table->size];
    while (entry && !(entry->hash == hash && strcmp(entry->key, key) == 0)) entry = entry->next;
    return entry;
}

static struct entry *count_word(struct table *table, char *key) {
    const uint32_t hash = hash_of(key);
    struct entry *entry = find(table, key, hash);
    if (!entry) {
        if (table->used >= table->size / 4 * 3) grow(table);
        entry = take(sizeof *entry);
        *entry = (struct entry){.key = key, .hash = hash};
        link_entry(table, entry);
        ++table->used;
    }
    ++entry->count;
    return entry;
}

// ---- The round

static char *word(int i) {
    struct text text = {0};
    append(&text, "", 0);
    for (; i > 0; i /= 5) {
        const char c = 'a' + i % 5;
        append(&text, &c, 1);
        append(&text, "no", 2);
    }
    return text.chars;
}

int32_t run_round(void) {
    struct table counts = {.entries = take(101 * sizeof *counts.entries), .size = 101};
    uint32_t checksum = 0;
    for (int i = 0; i < 1500; ++i) {
        const struct entry *entry = count_word(&counts, word(i * i % 701));
        checksum = 31 * checksum + entry->hash + entry->count;
    }
    checksum += counts.used;
    give_all_back();
    return checksum;
}
