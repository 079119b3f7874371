#include "arena.h"
#include "kernel.h"

// ---- Keys

struct date {
    int year, month, day;
};

static struct date date(int days) {
    return (struct date){1900 + days / 372, 1 + days / 31 % 12, 1 + days % 31};
}

static int compare_numbers(const void *a, const void *b) { return *(const int *)a - *(const int *)b; }

static int compare_dates(const void *a, const void *b) {
    const struct date *x = a, *y = b;
    if (x->year != y->year) return x->year - y->year;
    return x->month != y->month ? x->month - y->month : x->day - y->day;
}

// ---- The map

struct node {
    const void *key;
    int value, height;
    struct node *left, *right;
};

struct map {
    int (*compare)(const void *, const void *);
    struct node *root;
    int size;
};

static int height(const struct node *node) { return node ? node->height : 0; }

static void measure(struct node *node) {
    const int left = height(node->left), right = height(node->right);
    node->height = 1 + (left > right ? left : right);
}

static struct node *turn_right(struct node *node) {
    struct node *top = node->left;
    node->left = top->right;
    top->right = node;
    measure(node);
    measure(top);
    return top;
}

static struct node *turn_left(struct node *node) {
    struct node *top = node->right;
    node->right = top->left;
    top->left = node;
    measure(node);
    measure(top);
    return top;
}

static struct node *balance(struct node *node) {
    const int slant = height(node->left) - height(node->right);
    if (slant > 1) {
        if (height(node->left->left) < height(node->left->right)) node->left = turn_left(node->left);
        return turn_right(node);
    }
    if (slant < -1) {
        if (height(node->right->right) < height(node->right->left)) node->right = turn_right(node->right);
        return turn_left(node);
    }
    measure(node);
    return node;
}

static struct node *put_below(struct map *map, struct node *node, const void *key, int value) {
    if (!node) {
        ++map->size;
        node = take(sizeof *node);
        *node = (struct node){.key = key, .value = value, .height = 1};
        return node;
    }
    const int order = map->compare(key, node->key);
    if (order == 0) {
        node->value = value;
        return node;
    }
    if (order < 0) {
        node->left = put_below(map, node->left, key, value);
    } else {
        node->right = put_below(map, node->right, key, value);
    }
    return balance(node);
}

static void put(struct map *map, const void *key, int value) {
    map->root = put_below(map, map->root, key, value);
}

// Or 0.
static int get(const struct map *map, const void *key) {
    const struct node *node = map->root;
    while (node) {
        const int order = map->compare(key, node->key);
        if (order == 0) return node->value;
        node = order < 0 ? node->left : node->right;
    }
    return 0;
}

// ---- The round

int32_t run_round(void) {
    struct map numbers = {.compare = compare_numbers}, dates = {.compare = compare_dates};
    for (int i = 0; i < 800; ++i) {
        int *number = take(sizeof *number);
        *number = i * 7919 % 1009;
        put(&numbers, number, i);
        struct date *day = take(sizeof *day);
        *day = date(i * 31 % 5003);
        put(&dates, day, i);
    }
    uint32_t checksum = numbers.size + dates.size;
    for (int i = 0; i < 2000; ++i) {
        const struct date day = date(3 * i);
        checksum = 31 * checksum + get(&numbers, &i) + get(&dates, &day);
    }
    give_all_back();
    return checksum;
}
