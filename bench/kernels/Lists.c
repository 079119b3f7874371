#include "arena.h"
#include "kernel.h"

struct cell {
    int value;
    struct cell *next;
};

static struct cell *new_cell(int value, struct cell *next) {
    struct cell *cell = take(sizeof *cell);
    *cell = (struct cell){value, next};
    return cell;
}

static struct cell *numbers(int count) {
    struct cell *list = NULL;
    for (int i = 0; i < count; ++i) list = new_cell(i, list);
    return list;
}

static struct cell *reversed(const struct cell *list) {
    struct cell *result = NULL;
    for (; list; list = list->next) result = new_cell(list->value, result);
    return result;
}

static uint32_t checksum(const struct cell *list) {
    uint32_t sum = 0;
    for (; list; list = list->next) sum = 3 * sum + list->value;
    return sum;
}

int32_t run_round(void) {
    uint32_t sum = 0;
    for (int i = 0; i < 500; ++i) sum += checksum(reversed(numbers(i % 40)));
    give_all_back();
    return sum;
}
