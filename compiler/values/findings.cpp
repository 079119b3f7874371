// What the analysis finds, in lines of the IL channel. Call these while it is open only.
//
//     BB=2 idx=7 Array 1 was tested.                  the reference in local 1 is not null
//     bbidx: 2 codeidx: 7 ARRAY: (4)1 (5)3 CHECKED    neither is the index in local 3 out of its bounds
//     bbidx: 2 codeidx: 9 (0, 7), cmp1 4 -> NOP       an int from 0 to 7 never leads to block 4
//
// In parentheses stand the operations that have pushed the values; a new object is number -100.

#include "trace/trace.h"
#include "values/facts.h"

static int position_of(const bbattribute *bb, const cattr *c) {
    return std::find(bb->code, bb->code + bb->n_code, c) - bb->code;
}

// -1: another block did.
static int pushed_at(const bbattribute *bb, int user, int words_above) {
    for (int i = user - 1; i >= 0; --i) {
        const int popped = words_popped(bb->code[i]),
                  pushed = stack_words(opcode_table[Get_OPC(bb->code[i])].pushes);
        if (popped < 0 || pushed < 0) return -1;
        if (words_above < pushed) return i;
        words_above += popped - pushed;
    }
    return -1;
}

static int number_of(const stack_word &reference) { return reference.is_local() ? reference.local : -100; }

void print_tested(const value_walk &walk, const cattr *c, const stack_word &reference) {
    print_file(walk.minfo->il_file, "BB=%d idx=%d %s %d was tested.\n", walk.bb->bb_id,
               position_of(walk.bb, c), does(c, P_INDEXES) ? "Array" : "Object", number_of(reference));
}

void print_element(const value_walk &walk, const cattr *c, int words_above, bool exists) {
    const stack_word index = walk.top(words_above), array = walk.top(words_above + 1);
    const int bb = walk.bb->bb_id, at = position_of(walk.bb, c),
              index_at = pushed_at(walk.bb, at, words_above),
              array_at = pushed_at(walk.bb, at, words_above + 1);
    const int_range range = walk.value_of(index).range;
    const char *checked = exists ? "CHECKED" : "";
    if (range.is_constant() && !array.is_local())
        print_file(walk.minfo->il_file, "bbidx:%2d codeidx:%2d from NEWARRAY: %d %s\n", bb, at, range.low,
                   checked);
    else if (range.is_constant())
        print_file(walk.minfo->il_file, "bbidx:%2d codeidx:%2d ARRAY: (%d)%d %d %s\n", bb, at, array_at,
                   array.local, range.low, checked);
    else if (exists && range.is_natural() && range.high < walk.value_of(array).range.low)
        print_file(walk.minfo->il_file,
                   "bbidx:%2d codeidx:%2d ILOAD %d range is (%d, %d) iconst[_objref].in=%d\n", bb, index_at,
                   number_of(array), range.low, range.high, walk.value_of(array).range.low - 1);
    else if (index.local >= 0 && array.is_local() && index.offset)
        print_file(walk.minfo->il_file, "bbidx:%2d codeidx:%2d ARRAY: (%d)%d (%d)%d %d %s\n", bb, at,
                   array_at, array.local, index_at, index.local, index.offset, checked);
    else if (index.local >= 0 && array.is_local())
        print_file(walk.minfo->il_file, "bbidx:%2d codeidx:%2d ARRAY: (%d)%d (%d)%d %s\n", bb, at, array_at,
                   array.local, index_at, index.local, checked);
}

void print_ranges(const value_walk &walk, const known_facts &in) {
    const int_range any;
    print_file(walk.minfo->il_file, "BB[%3d]:\n", walk.bb->bb_id);
    for (int i = 0; i < walk.minfo->nlocals; ++i) {
        const int_range before = in.locals[i].range, after = walk.now.locals[i].range;
        if (before == any && after == any) continue;
        print_file(walk.minfo->il_file, "\t%3d: in:(%08x,%08x) out:(%08x,%08x)\n", i, before.low, before.high,
                   after.low, after.high);
    }
}

void print_fitting(const value_walk &walk, const cattr *conversion, const int_range &range) {
    const int subop = Get_SUBOP(conversion);
    const char *name = subop == OP_I2B ? "I2B" : subop == OP_I2C ? "I2C" : subop == OP_I2S ? "I2S" : "I2Z";
    print_file(walk.minfo->il_file, "%d:%d %s is deleted.(%d, %d)\n", walk.bb->bb_id,
               position_of(walk.bb, conversion), name, range.low, range.high);
}

void print_constant(const value_walk &walk, const cattr *load, int32_t value) {
    print_file(walk.minfo->il_file, "%d:%d ILOAD %d -> ICONST %d\n", walk.bb->bb_id,
               position_of(walk.bb, load), Get_XLOAD_INDEX(load), value);
}

static void print_outcome(const value_walk &walk, const char *compare, int target, bool taken) {
    print_file(walk.minfo->il_file, taken ? "%s %d -> goto %d\n" : "%s %d -> NOP\n", compare, target, target);
}

void print_decided(const value_walk &walk, const cattr *branch, bool taken) {
    const int bb = walk.bb->bb_id, at = position_of(walk.bb, branch), target = Get_XCMP_TARGET(branch);
    if (Get_OPC(branch) != OPC_ACMP1) {
        const int n = Get_OPC(branch) == OPC_ICMP2 ? 2 : 1;
        print_file(walk.minfo->il_file, "bbidx:%2d codeidx:%2d", bb, at);
        for (int i = n; i-- > 0;) {
            const int_range range = walk.value_of(walk.top(i)).range;
            print_file(walk.minfo->il_file, " (%d, %d)", range.low, range.high);
        }
        return print_outcome(walk, n == 2 ? ", cmp2" : ", cmp1", target, taken);
    }
    if (Get_TYPE(branch) != ACMP1_OP_NULL) {
        const auto *mb = reinterpret_cast<const methodblock *>(branch->op2);
        const bool is_class = Get_TYPE(branch) == ACMP1_OP_CLASS;
        print_file(walk.minfo->il_file, "bbidx:%d codeidx:%d ACMP1_CHECK%s %s %s\n", bb, at,
                   is_class ? "CLASS" : "MB", is_class ? mb->fb.clazz->name : mb->fb.name,
                   (Get_COMPARE(branch) == JMP_EQ) == taken ? "EQ" : "NE");
        return;
    }
    print_file(walk.minfo->il_file, "BB=%d idx=%d ACMP1 %d was tested.\n", bb, at, number_of(walk.top()));
    print_file(walk.minfo->il_file, "bbidx:%2d codeidx:%2d", bb, at);
    print_outcome(walk, " acmp1", target, taken);
}
