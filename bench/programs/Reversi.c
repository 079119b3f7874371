/*
 * Plays the opening of a Reversi game between two players who search equally deep but value fields
 * differently. The board is ten by ten, with a rim of EDGE around the 64 playable fields, so walks
 * over it need no bounds checks. play has search try moves on copies of the board, then makes the
 * best one on the real board. A round ends after four turns each, or sooner when neither can move.
 */
#include <string.h>

#include "kernel.h"

// ---- The board

enum { EDGE = 3 };  // 1 and 2 are stones

struct board {
    int8_t fields[100];
};

static void begin(struct board *board) {
    for (int i = 0; i < 100; ++i)
        board->fields[i] = i < 10 || i >= 90 || i % 10 == 0 || i % 10 == 9 ? EDGE : 0;
    board->fields[44] = board->fields[55] = 1;
    board->fields[45] = board->fields[54] = 2;
}

// Counts the enemy stones enclosed in one direction. From 34 with step 10, an enemy on 44 and an
// own stone on 54 give (54 - 34) / 10 - 1 = 1. Empty fields and the rim stop the walk and give 0.
static int turned(const struct board *board, int field, int step, int player) {
    int at = field + step;
    while (board->fields[at] == 3 - player) at += step;
    return board->fields[at] == player ? (at - field) / step - 1 : 0;
}

// Whether the move is allowed; then it is made.
static bool move(struct board *board, int field, int player) {
    static const int directions[] = {-11, -10, -9, -1, 1, 9, 10, 11};
    // This also refuses the rim, so callers may loop from 11 to 88 without skipping it.
    if (board->fields[field]) return false;
    bool allowed = false;
    for (int i = 0; i < 8; ++i) {
        const int step = directions[i], n = turned(board, field, step, player);
        if (n == 0) continue;
        allowed = true;
        for (int k = 1; k <= n; ++k) board->fields[field + k * step] = player;
    }
    if (allowed) board->fields[field] = player;
    return allowed;
}

// ---- Players

enum { DEPTH = 3 };

struct player {
    int (*worth)(int field);  // what a field is worth for its owner
    int color, best;
};

static int greedy(int field) { return (void)field, 1; }

static int careful(int field) {
    const int x = field % 10, y = field / 10;
    const int edges = (x == 1 || x == 8) + (y == 1 || y == 8);
    // A corner is worth 21, another field at the border 6 and an inner one 1.
    return 1 + 5 * edges * edges;
}

static int judge(const struct player *me, const struct board *board, int player) {
    int sum = 0;
    for (int i = 11; i < 89; ++i) {
        const int owner = board->fields[i];
        if (owner == 1 || owner == 2) sum += owner == player ? me->worth(i) : -me->worth(i);
    }
    return sum;
}

// Alpha-beta search: values are seen from the side to move, so the result for the other side is
// negated and the bounds swap. A side without a move is judged at once.
static int search(struct player *me, const struct board *board, int player, int depth, int least, int most) {
    if (depth == 0) return judge(me, board, player);
    struct board next = *board;
    bool moved = false;
    for (int i = 11; i < 89; ++i) {
        if (!move(&next, i, player)) continue;
        moved = true;
        const int value = -search(me, &next, 3 - player, depth - 1, -most, -least);
        next = *board;
        if (value <= least) continue;
        least = value;
        if (depth == DEPTH) me->best = i;
        if (least >= most) break;
    }
    return moved ? least : judge(me, board, player);
}

static bool play(struct player *me, struct board *board) {
    me->best = 0;
    search(me, board, me->color, DEPTH, -10000, 10000);
    // Field 0 belongs to the rim, so a best of 0 means that no move was found. Sums stay far below
    // 10000, so the first allowed move always replaces it.
    return me->best && move(board, me->best, me->color);
}

int32_t run_round(void) {
    struct board board;
    begin(&board);
    struct player first = {greedy, 1, 0}, second = {careful, 2, 0};
    int moves = 0;
    while (moves < 4) {
        const bool played = play(&first, &board);
        if (!play(&second, &board) && !played) break;
        ++moves;
    }
    uint32_t checksum = moves;
    for (int i = 0; i < 100; ++i) checksum = 31 * checksum + board.fields[i];
    return checksum;
}
