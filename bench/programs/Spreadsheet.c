/*
 * Keeps a small spreadsheet that recalculates just what a change affects. Cells and formulas share
 * a first member holding their function, so value works on any of them and a cell can serve as
 * part of a formula. Asking for a cell computes it through its formula and remembers the result.
 * Changing a number makes the cells that depend on it forget theirs, by way of the readers that
 * define records.
 */
#include "arena.h"
#include "kernel.h"

// ---- Formulas

struct formula {
    double (*value)(struct formula *);
};

static inline double value(struct formula *f) { return f->value(f); }

struct constant {
    struct formula base;
    double number;
};

struct cell {
    // base must stay the first member in these structs, as the value functions cast the formula
    // pointer back to the whole.
    struct formula base, *formula;
    double result;
    bool known;
    int count;
    struct cell *readers[8];
    char name[8];
    struct cell *next;  // in its row of the table
};

struct pair {
    struct formula base, *a, *b;
};

struct share {
    struct formula base, *part;
    double percent;
};

static double constant_value(struct formula *f) { return ((struct constant *)f)->number; }

static double cell_value(struct formula *f) {
    struct cell *cell = (struct cell *)f;
    if (!cell->known) {
        cell->result = value(cell->formula);
        cell->known = true;
    }
    return cell->result;
}

static double sum_value(struct formula *f) {
    const struct pair *pair = (struct pair *)f;
    return value(pair->a) + value(pair->b);
}

static double larger_value(struct formula *f) {
    const struct pair *pair = (struct pair *)f;
    const double x = value(pair->a), y = value(pair->b);
    return x > y ? x : y;
}

static double share_value(struct formula *f) {
    const struct share *share = (struct share *)f;
    return value(share->part) * share->percent / 100;
}

static void forget(struct cell *cell) {
    // Computing a cell makes the cells it reads known too, so one that is not known has no known
    // readers and the walk can stop.
    if (!cell->known) return;
    cell->known = false;
    for (int i = 0; i < cell->count; ++i) forget(cell->readers[i]);
}

// ---- The sheet: cells by name

enum { ROWS = 101 };

struct sheet {
    struct cell *rows[ROWS];
};

// Answers the cell of that name and makes one holding the constant 0 if there is none. "A1" hashes
// to 31 * 65 + 49 = 2064, which is row 44 of the table.
static struct cell *find(struct sheet *sheet, const char *name) {
    uint32_t hash = 0;
    for (const char *c = name; *c; ++c) hash = 31 * hash + *c;
    struct cell **row = &sheet->rows[hash % ROWS];
    for (struct cell *cell = *row; cell; cell = cell->next) {
        if (strcmp(cell->name, name) == 0) return cell;
    }
    struct constant *zero = take(sizeof *zero);
    zero->base.value = constant_value;
    struct cell *cell = take(sizeof *cell);
    cell->base.value = cell_value;
    cell->formula = &zero->base;
    strcpy(cell->name, name);
    cell->next = *row;
    return *row = cell;
}

// "A1+B2", "A1>B2" or "A1%19".
static void define(struct sheet *sheet, const char *name, const char *text) {
    struct cell *cell = find(sheet, name), *first = find(sheet, (char[]){text[0], text[1], 0});
    first->readers[first->count++] = cell;
    if (text[2] == '%') {
        struct share *share = take(sizeof *share);
        *share = (struct share){{share_value}, &first->base, atoi(text + 3)};
        cell->formula = &share->base;
        return;
    }
    struct cell *second = find(sheet, text + 3);
    second->readers[second->count++] = cell;
    struct pair *pair = take(sizeof *pair);
    *pair = (struct pair){{text[2] == '+' ? sum_value : larger_value}, &first->base, &second->base};
    cell->formula = &pair->base;
}

// Just for cells that still hold their constant, since the formula is cast to one.
static void set(struct sheet *sheet, const char *name, double number) {
    struct cell *cell = find(sheet, name);
    forget(cell);
    ((struct constant *)cell->formula)->number = number;
}

// ---- The round

int32_t run_round(void) {
    struct sheet sheet = {0};
    for (int row = 1; row < 10; ++row) {
        const char now = '0' + row, before = now - 1;
        // Row 3 gives "A3%8", where the 0 after the 8 ends the text early, and row 9 gives
        // "A9%14".
        const char percent[] = {
            'A', now, '%', row + 5 < 10 ? row + '5' : '1', row + 5 < 10 ? 0 : row + '5' - 10, 0};
        set(&sheet, (char[]){'A', now, 0}, 10 * row);
        define(&sheet, (char[]){'B', now, 0}, percent);
        define(&sheet, (char[]){'C', now, 0}, (char[]){'A', now, '+', 'B', now, 0});
        // D carries the largest C so far and E the sum of them. Row 1 refers to D0 and E0, which
        // find creates as 0.
        define(&sheet, (char[]){'D', now, 0}, (char[]){'C', now, '>', 'D', before, 0});
        define(&sheet, (char[]){'E', now, 0}, (char[]){'E', before, '+', 'C', now, 0});
    }
    uint32_t checksum = 0;
    // Changing A5 leaves D and E of rows 1 to 4 known, so they are not computed again.
    for (int i = 0; i < 300; ++i) {
        set(&sheet, (char[]){'A', '1' + i % 9, 0}, i * 37 % 101);
        checksum =
            31 * checksum + (int)(100 * value(&find(&sheet, "E9")->base) + value(&find(&sheet, "D9")->base));
    }
    give_all_back();
    return checksum;
}
