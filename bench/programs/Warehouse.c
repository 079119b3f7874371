#include "arena.h"
#include "kernel.h"

struct article {
    const char *name;
    uint32_t hash;
    int price, stock, sold;
    struct article *next;  // of the same row
};

enum { ROWS = 101, ARTICLES = 42 };

struct store {
    struct article *rows[ROWS];
};

// ---- Articles by name

static uint32_t hash_of(const char *name) {
    uint32_t hash = 0;
    for (; *name; ++name) hash = 31 * hash + *name;
    return hash;
}

static struct article *find(const struct store *store, const char *name) {
    const uint32_t hash = hash_of(name);
    struct article *article = store->rows[hash % ROWS];
    while (article && !(article->hash == hash && strcmp(article->name, name) == 0)) article = article->next;
    return article;
}

static void add(struct store *store, const char *name, int price, int stock) {
    struct article *article = take(sizeof *article);
    const uint32_t hash = hash_of(name);
    struct article **row = &store->rows[hash % ROWS];
    *article = (struct article){name, hash, price, stock, 0, *row};
    *row = article;
}

// How many of them there were to sell.
static int sell(const struct store *store, const char *name, int count) {
    struct article *article = find(store, name);
    if (!article) return 0;
    if (count > article->stock) count = article->stock;
    article->stock -= count;
    article->sold += count;
    return count;
}

// ---- Lists

static bool by_name(const struct article *a, const struct article *b) { return strcmp(a->name, b->name) < 0; }

static bool by_turnover(const struct article *a, const struct article *b) {
    const int difference = a->sold * a->price - b->sold * b->price;
    return difference ? difference > 0 : by_name(a, b);
}

static void list(const struct store *store, bool (*is_before)(const struct article *, const struct article *),
                 const struct article **list) {
    int size = 0;
    for (int row = 0; row < ROWS; ++row) {
        for (const struct article *article = store->rows[row]; article; article = article->next) {
            int place = 0, end = size;
            while (place < end) {
                const int middle = (place + end) / 2;
                if (is_before(list[middle], article)) {
                    place = middle + 1;
                } else {
                    end = middle;
                }
            }
            memmove(list + place + 1, list + place, (size - place) * sizeof *list);
            list[place] = article;
            ++size;
        }
    }
}

static uint32_t checksum(const struct article **list) {
    uint32_t checksum = ARTICLES;
    for (int i = 0; i < ARTICLES; ++i) checksum = 31 * checksum + hash_of(list[i]->name) + list[i]->sold;
    return checksum;
}

// ---- The round

static const char *const kinds[] = {"lamp", "chair", "kettle", "rope", "brush", "mirror", "ladder"};
static const char *const colors[] = {"red ", "blue ", "green ", "white ", "black ", "brown "};

static char *join(const char *a, const char *b) {
    const size_t length = strlen(a), more = strlen(b);
    char *text = take(length + more + 1);
    memcpy(text, a, length);
    memcpy(text + length, b, more + 1);
    return text;
}

int32_t run_round(void) {
    struct store store = {0};
    for (int i = 0; i < ARTICLES; ++i)
        add(&store, join(colors[i % 6], kinds[i % 7]), 5 + i * 13 % 40, 30 + i);
    int sold = 0;
    for (int i = 0; i < 1500; ++i) sold += sell(&store, join(colors[i * i % 6], kinds[i % 7]), 1 + i % 4);
    const struct article *sorted[ARTICLES];
    list(&store, by_name, sorted);
    const uint32_t first = checksum(sorted);
    list(&store, by_turnover, sorted);
    const uint32_t second = checksum(sorted);
    give_all_back();
    return sold + 3 * first + 5 * second;
}
