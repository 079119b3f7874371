// Groups backward branches into loop regions while the bytecode is walked.
//
// A region is a nest of up to eight loops, each given by the offsets of its first instruction and of its
// backward branch. It grows outwards as long as each new branch encloses the one before. What does not fit
// that shape becomes an invalid region, which no pass treats as a loop.

#include <algorithm>

#include "bytecode/front_end.h"

region_state begin_regions(const methodinformation *minfo) {
    region_state s{};
    s.stack = wmem_new<loop_region>(minfo->wsid_local, minfo->n_loops + 1);
    s.previous = s.previous_top = s.closed_bottom = s.last_athrow = -1;
    return s;
}

static void close_region(region_state *s) {
    ++s->current;
    s->is_open = false;
}

static void add_level(region_state *s, int top, int bottom) {
    loop_region &region = s->stack[s->current];
    region.tops[region.n_levels] = top;
    region.bottoms[region.n_levels++] = bottom;
}

static void add_closed_region(region_state *s, int pc, int target, uint32_t attr) {
    s->stack[s->current].attr = attr;
    add_level(s, target, pc);
    close_region(s);
}

static void begin_region(region_state *s, int pc, int target, uint32_t attr) {
    if (s->is_open) {
        print_debugfile("     >>>>> Generate last loop.\n");
        close_region(s);
    } else {
        print_debugfile("     >>>>> The last loop loop may be an outer loop.\n");
    }
    s->closed_bottom = s->previous;
    if (target <= s->last_athrow && s->last_athrow <= pc) attr |= LOOPINFO_INVALID;
    if (attr) {
        print_debugfile("     >>>>> This loop is an innermost loop with some problems.\n");
        add_closed_region(s, pc, target, attr);
    } else {
        print_debugfile("     >>>>> This loop is an innermost and a target loop.\n");
        add_level(s, target, pc);
        s->is_open = true;
    }
}

// The branch encloses the one before, whose region is still open. Returns the top of the whole nest.
static int extend_region(region_state *s, int pc, int target, uint32_t attr) {
    if ((target <= s->last_athrow && s->last_athrow <= pc) || s->closed_bottom >= target) {
        print_debugfile("     >>>>> This loop is an outer loop, but has some problem.\n");
        print_debugfile("     >>>>> The last innermost loop become a target loop.\n");
        close_region(s);
        add_closed_region(s, pc, target, LOOPINFO_INVALID | attr);
        return target;
    }
    print_debugfile("     >>>>> This loop is 2-way nested loop.\n");
    const int top = std::min(target, s->previous_top);
    add_level(s, top, pc);
    s->stack[s->current].attr |= attr;
    if (attr || s->stack[s->current].n_levels == MAX_REGION_LEVELS) close_region(s);
    return top;
}

void add_backward_branch(region_state *s, int pc, int target, bool transfer_point) {
    const uint32_t attr = transfer_point * LOOPINFO_WITH_MMI_TRANSFER_POINT;
    print_debugfile("##### ENTRY: loop region detection #####\n");
    ++s->n_branches;
    int top = target;
    if (target > s->previous) {
        begin_region(s, pc, target, attr);
    } else if (!s->is_open) {
        print_debugfile("     >>>>> This loop includes more than 2 nested loops.\n");
        add_closed_region(s, pc, target, LOOPINFO_INVALID | attr);
    } else {
        top = extend_region(s, pc, target, attr);
    }
    s->previous = pc;
    s->previous_top = top;
    print_debugfile("##### Exit: loop region detection #####\n");
}

void end_regions(region_state *s) {
    print_debugfile("##### Enter: loop region detection in tail #####\n");
    if (s->is_open) {
        print_debugfile("     >>>>> The last loop is an un-nested innermost loop.\n");
        close_region(s);
    }
    print_debugfile("##### Exit: loop region detection in tail #####\n");
}
