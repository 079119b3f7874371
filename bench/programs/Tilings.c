/*
 * Counts the ways to tile boards 4 high and 3 to 5 wide with two-field pieces and three-field
 * corners, using Knuth's dancing links. Each field is a column, and each possible piece is a ring
 * of links, one in the column of every field it covers. count picks a field, tries each piece that
 * covers it and calls itself for what remains. Covering and uncovering must be strictly nested, as
 * removed links keep the pointers that put them back.
 */
#include "arena.h"
#include "kernel.h"

// ---- A net of links from which columns are taken and put back

struct link {
    struct link *left, *right, *up, *down;
    struct link *column;
    int size;  // of a column
};

static struct link *new_link(void) {
    struct link *link = take(sizeof *link);
    link->left = link->right = link->up = link->down = link;
    return link;
}

// Goes to the left of right; next to the root, that is the end of the columns.
static void insert(struct link *link, struct link *right) {
    link->left = right->left;
    link->right = right;
    link->left->right = right->left = link;
}

static void add(struct link *column, struct link *link) {
    link->column = column;
    link->up = column->up;
    link->down = column;
    column->up->down = link;
    column->up = link;
    ++column->size;
}

// Takes the field out of the list, and the pieces that cover it out of their other columns. Links
// within this column stay, so its pieces can still be walked through.
static void cover(struct link *column) {
    column->right->left = column->left;
    column->left->right = column->right;
    for (struct link *row = column->down; row != column; row = row->down) {
        for (struct link *link = row->right; link != row; link = link->right) {
            link->down->up = link->up;
            link->up->down = link->down;
            --link->column->size;
        }
    }
}

// Undoes cover step by step in reverse, up and left instead of down and right; in another order,
// links would be tied to neighbours that are not back yet.
static void uncover(struct link *column) {
    for (struct link *row = column->up; row != column; row = row->up) {
        for (struct link *link = row->left; link != row; link = link->left) {
            ++link->column->size;
            link->down->up = link;
            link->up->down = link;
        }
    }
    column->right->left = column;
    column->left->right = column;
}

// Needs at least one column. The field with the fewest pieces keeps the search narrow, and one
// with none left ends it at once with 0.
static struct link *smallest(const struct link *root) {
    struct link *best = root->right;
    for (struct link *link = best->right; link != root; link = link->right) {
        if (link->size < best->size) best = link;
    }
    return best;
}

static int count(const struct link *root) {
    // No fields are left, so the pieces chosen form one complete tiling.
    if (root->right == root) return 1;
    struct link *column = smallest(root);
    int found = 0;
    cover(column);
    for (struct link *row = column->down; row != column; row = row->down) {
        for (struct link *link = row->right; link != row; link = link->right) cover(link->column);
        found += count(root);
        // The net is as it was before the call once count returns, so the next piece starts from
        // the same state.
        for (struct link *link = row->left; link != row; link = link->left) uncover(link->column);
    }
    uncover(column);
    return found;
}

// ---- The board

// A piece lies at the first field and, as seen from there, on those of the steps.
static void add_piece(struct link **first_field, int step, int second_step) {
    struct link *first = new_link(), *second = new_link();
    add(first_field[0], first);
    insert(second, first);
    add(first_field[step], second);
    // A second step of 0 stands for a piece of two fields.
    if (!second_step) return;
    struct link *third = new_link();
    insert(third, first);
    add(first_field[second_step], third);
}

static void add_pieces(struct link **fields, int width, int height) {
    for (int at = 0; at < width * height; ++at) {
        const bool right = at % width < width - 1, below = at + width < width * height;
        struct link **field = fields + at;
        if (right) add_piece(field, 1, 0);
        // Each two by two block belongs to its upper left field and yields four corners, each
        // lacking one field. The last of them lacks that field itself, so it starts one to the
        // right, from where width - 1 leads to the field below. A board 3 wide gets 17 two-field
        // pieces and 24 corners.
        if (right && below) {
            add_piece(field, 1, width);
            add_piece(field, 1, width + 1);
            add_piece(field, width, width + 1);
        }
        if (below) add_piece(field, width, 0);
        if (right && below) add_piece(field + 1, width - 1, width);
    }
}

int32_t run_round(void) {
    uint32_t checksum = 0;
    for (int width = 3; width <= 5; ++width) {
        struct link *root = new_link(), *fields[20];
        for (int i = 0; i < 4 * width; ++i) {
            fields[i] = new_link();
            insert(fields[i], root);
        }
        add_pieces(fields, width, 4);
        checksum = 31 * checksum + count(root);
    }
    give_all_back();
    return checksum;
}
