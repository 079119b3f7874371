// Copies and constants travel on: whoever reads a copy reads the original, or the constant.
//
// Runs before liveness, at level 2. One walk follows chains of blocks; what reaches the ends of blocks is
// then brought to all blocks that it reaches on every way, and a second walk starts from there. Operations
// whose sources become constants are folded (fold.cpp), branches that are decided lose their other way. What
// nobody reads any more is left to dead_stores.cpp.

#include <algorithm>
#include <cstdlib>

#include "dump/dump.h"
#include "ir/effects.h"
#include "ir/switches.h"
#include "memory/pool.h"
#include "quads/dataflow.h"
#include "quads/last_writer.h"
#include "quads/simplify/fold.h"
#include "quads/quads.h"
#include "graph/graph.h"
#include "trace/trace.h"

namespace {

// ---- What is known of the locals at one point

struct Copy {
    unit to;       // a local
    Literal from;  // a local or a literal
    int32_t bb;    // where it was made
};

struct Length {
    uint16_t array;
    int32_t length;
};

struct Copies {
    static constexpr int MAX_COPIES = 256, MAX_LENGTHS = 8;
    Copy *copies;
    int n, room;
    uint16_t *place;              // by local: 1 + the position of its copy
    uint16_t *readers;            // by local: how many copies read this word
    Length lengths[MAX_LENGTHS];  // of new arrays, by the locals that hold them
    int n_lengths;

    void init(const methodinformation *minfo) {
        n = n_lengths = 0;
        room = std::min(minfo->n_code, MAX_COPIES);
        copies = wmem_new<Copy>(minfo->wsid_local, room);
        place = wmem_new<uint16_t>(minfo->wsid_local, minfo->nlocals + 1);
        readers = wmem_new<uint16_t>(minfo->wsid_local, minfo->nlocals + 1);
    }

    const Copy *find(const unit &local) const {
        const int at = place[local.d.data];
        if (at == 0) return nullptr;
        const Copy *copy = &copies[at - 1];
        const bool fits = words_of(copy->to).n == words_of(local).n &&
                          is_fp_type(Get_type(copy->to)) == is_fp_type(Get_type(local));
        return fits ? copy : nullptr;
    }

    void add(const Copy &copy) {
        if (n == room) return;
        copies[n++] = copy;
        place[copy.to.d.data] = n;
        count_readers(copy, 1);
    }

    void remove(int at) {
        count_readers(copies[at], -1);
        place[copies[at].to.d.data] = 0;
        if (at != --n) {
            copies[at] = copies[n];
            place[copies[at].to.d.data] = at + 1;
        }
    }

    void clear() {
        while (n > 0) remove(n - 1);
        n_lengths = 0;
    }

    // These locals get another value.
    void forget(const LocalWords &written) {
        bool is_read = false;
        for (int local = written.first; local < written.end(); ++local) {
            is_read |= readers[local] > 0;
            if (place[local]) remove(place[local] - 1);
        }
        const int before = written.first - 1;  // a long or double may reach into `written`
        if (before >= 0 && place[before] && words_of(copies[place[before] - 1].to).n == 2)
            remove(place[before] - 1);
        for (int i = n - 1; is_read && i >= 0; --i)
            if (words_of(copies[i].from.u).overlap(written)) remove(i);
        for (int i = n_lengths - 1; i >= 0; --i)
            if (written.has(lengths[i].array)) std::copy(lengths + i + 1, lengths + n_lengths--, lengths + i);
    }

    int length_of(const dunit *array) const {  // -1: not known
        for (int i = 0; i < n_lengths; ++i)
            if (is_local_dunit(array) && lengths[i].array == data_dunit(array)) return lengths[i].length;
        return -1;
    }
    void note_length(const dunit *array, int length) {
        if (n_lengths < MAX_LENGTHS) lengths[n_lengths++] = {data_dunit(array), length};
    }

  private:
    void count_readers(const Copy &copy, int by) {
        const LocalWords read = words_of(copy.from.u);
        for (int local = read.first; local < read.first + read.n; ++local) readers[local] += by;
    }
};

// ---- Switches

struct Switches {
    int calc_const = 1, between_blocks = 1, final_walk = 1;
    int from = 0, upto = -1;  // these blocks of a selected method are left alone
    int range_sub_option = 0;

    static bool is_disabled(const char *variable, const char *name) {
        const char *value = std::getenv(variable);
        if (!value) return false;
        std::fprintf(stderr, "%s = %d\n", name, std::atoi(value));
        return std::atoi(value) != 0;
    }

    Switches() {
        calc_const = !is_disabled("DISABLE_CALC_CONST", "disable_calc_const");
        between_blocks = !is_disabled("DISABLE_PROPAGATE_BETWEEN_BB", "disable_propagate_between_bb");
        final_walk = !is_disabled("DISABLE_COPYPROPA_FINAL", "disable_copypropa_final");
        if (sub_option == SUBOPT_BBCOPYPROPA) between_blocks = final_walk = 0;
        if (sub_option != SUBOPT_BBCOPYPROPA && sub_option != SUBOPT_BBCOPYFINAL) return;
        const char *first = std::getenv("VORL_SKIPBBFROM"), *last = std::getenv("VORL_SKIPBBUPTO");
        if (!first && !last) return;
        range_sub_option = sub_option;
        from = first ? std::atoi(first) : 0;
        upto = last ? std::atoi(last) : 0xFFFF;
        std::printf("%s : from BB[%d] upto BB[%d]\n",
                    sub_option == SUBOPT_BBCOPYPROPA ? "disable_local_copypropa" : "disable_copypropa_final",
                    from, upto);
    }

    bool skips(const methodinformation *minfo, const bbattribute *bb, int option) const {
        return range_sub_option == option && int(minfo->method_attrib & MATTR_SUBOPTION) == option &&
               from <= bb->bb_id && bb->bb_id <= upto;
    }
};

const Switches &switches() {
    static const Switches read_once;
    return read_once;
}

// ---- The pass

struct Pass {
    methodinformation *minfo;
    dfq_attr *dfq;
    bool first;  // call of this compile
    Copies known;
    int n_blocks;
    int32_t *blocks;   // their order
    uint8_t *decided;  // by block: 1 + the successor that remains

    // Copies that reach the ends of the blocks that made them.
    Copy *at_ends;
    int n_at_ends, capacity;
    int32_t *first_like;   // by copy: the first one that is the same, made by another block
    uint16_t *written_in;  // by local: the last block that wrote it
    uint8_t *crosses;      // by local: some block reads what another one left there
    FlowT *flow;           // null in the first walk: which copies reach each block

    int weight_of_checks;
};

bool replace_by_local(cattr *c, dunit *source, const Copy &copy) {
    if (overlap_shifted(words_of(dest_cattr(c)), words_of(copy.from.u))) return false;
    source->u.d.data = copy.from.u.d.data;
    return true;
}

bool replace_by_literal(cattr *c, dunit *source, const Copy &copy) {
    dunit literal{};
    literal.u = copy.from.u;
    if (does(c, P_COPIES)) {  // a copy of a constant is a constant
        if (Get_type_dunit(dest_cattr(c)) != Get_type(copy.to)) return false;
        Set_OPC(c, type_opcodes[GET_TYPE_DEST(c)].constant);
    } else if (!takes_literal(c, source, &literal)) {
        return false;
    }
    set_memclass(source->u, Get_memclass(copy.from.u));  // an int that is a long stays one
    source->u.d = copy.from.u.d;
    if (Get_memclass(copy.from.u) > MC_NEG_LITERAL || does(c, P_MAKES_CONSTANT))
        Set_IMM32(c, copy.from.imm32);
    return true;
}

bool replace_sources(Pass &p, cattr *c) {
    if (Get_OPC(c) == OPC_OTHERS) return false;  // the return address stays where it is
    bool replaced = false;
    for_each_source(c, [&](dunit *source) {
        if (!is_local_dunit(source)) return;
        const Copy *copy = p.known.find(source->u);
        if (!copy) return;
        const bool is_copy = Get_memclass(copy->from.u) == MC_LOCAL;
        replaced |= is_copy ? replace_by_local(c, source, *copy) : replace_by_literal(c, source, *copy);
    });
    return replaced;
}

// What is known of a source: itself, or the constant that its local holds.
Literal value_of(const Pass &p, const cattr *c, const dunit *source) {
    const Copy *copy = is_local_dunit(source) ? p.known.find(source->u) : nullptr;
    if (copy && is_literal(Get_memclass(copy->from.u))) return copy->from;
    return {source->u, Get_IMM32(c)};
}

bool may_fold(const Pass &p) { return switches().calc_const && !is_set(p.minfo, A_NCFLD); }

// Two constants decide the branch, or the same local on both sides.
void print_decided(FILE *il, const bbattribute *bb, const cattr *branch, const Literal values[2],
                   bool jumps) {
    const int at = std::find(bb->code, bb->code + bb->n_code, branch) - bb->code;
    const int n = Get_UD_FORM(branch), target = Get_XCMP_TARGET(branch);
    print_file(il, "bbidx:%2d codeidx:%2d", bb->bb_id, at);
    for (int i = 0; i < n; ++i) {
        const Constant value = constant_of(values[i]);
        print_file(il, value.kind ? " CONST %d," : " L%d,",
                   value.kind ? int(value.integer) : values[i].u.d.data);
    }
    print_file(il, jumps ? " cmp%d %d -> goto %d\n" : " cmp%d %d -> NOP\n", n, target, target);
}

void fold(Pass &p, bbattribute *bb, cattr *c) {
    if (!does(c, P_FOLDS) || !may_fold(p)) return;
    Literal values[2]{};
    int n = 0;
    for_each_source(c, [&](const dunit *source) {
        if (n < 2) values[n++] = value_of(p, c, source);
    });
    const FoldResult result = calc_const(p.minfo, c, values);
    if (result == FOLD_NOTHING) return;
    p.dfq->flags |= DFQ_DEAD_STORES;
    if (result == FOLD_DONE) return;
    const bool jumps = result == FOLD_JUMPS;
    p.decided[bb->bb_id] = jumps ? 2 : 1;
    if (p.minfo->il_file) print_decided(p.minfo->il_file, bb, c, values, jumps);
}

// The successor to which a switch leads.
int way_of_switch(const bbattribute *bb, const cattr *c, int32_t value) {
    for (int i = 1; i < bb->n_fwd_entry; ++i)
        if (key_of_case(c, i - 1) == value) return i;
    return 0;
}

void decide_switch(Pass &p, const bbattribute *bb, const cattr *c) {
    if (Get_OPC(c) != OPC_SWITCH || !may_fold(p)) return;
    const Constant value = constant_of(value_of(p, c, src1_cattr(c)));
    const int way = value.kind ? way_of_switch(bb, c, value.integer) : int{UINT8_MAX};
    if (way < UINT8_MAX) p.decided[bb->bb_id] = 1 + way;
}

// An array whose length is known is not null either.
void use_lengths(Pass &p, cattr *c) {
    if (Get_OPC(c) == OPC_NULLCHECK && p.known.length_of(src1_cattr(c)) >= 0) return remove_record(c);
    if (Get_OPC(c) != OPC_ARRAYLENGTH || p.known.length_of(src1_cattr(c)) < 0) return;
    become_constant(p.minfo, c, {Constant::INTEGER, p.known.length_of(src1_cattr(c)), 0});
}

// `t = a + b; x = t;` becomes `x = a + b; t = x;`, so that those who read t later read x.
void turn_round(cattr *c, cattr *next) {
    if (!next || !does(next, P_COPIES) || !Get_UD_SINGLEOPRND(next)) return;
    dunit *made = dest_cattr(c), *read = src1_cattr(next), *stored = dest_cattr(next);
    if (!is_local_dunit(made) || !is_local_dunit(stored) || !is_same_value(made, read)) return;
    if (Get_type_dunit(made) != Get_type_dunit(stored) || data_dunit(stored) >= data_dunit(made)) return;
    if (does(c, P_COPIES | P_MAKES_CONSTANT | P_RECEIVES_ARGUMENT) || Get_OPC(c) == OPC_JSR) return;
    bool fits = !words_of(made).overlap(words_of(stored));
    for_each_source(
        c, [&](const dunit *source) { fits &= !overlap_shifted(words_of(stored), words_of(source)); });
    if (!fits) return;
    std::swap(made->u.d.data, stored->u.d.data);
    read->u.d.data = made->u.d.data;
}

bool is_stack_slot(const methodinformation *minfo, int local) {
    const int slot = local - minfo->nlocals_before_quad;
    return 0 <= slot && slot < minfo->max_int_stack + minfo->max_fp_stack;
}

// What a local has got from the stack is read from the local in other blocks: else both would live on.
void turn_slots_round(Pass &p) {
    for (int i = p.known.n - 1; i >= 0; --i) {
        const Copy copy = p.known.copies[i];
        const unit &from = copy.from.u;
        if (Get_memclass(from) != MC_LOCAL || !is_stack_slot(p.minfo, from.d.data) ||
            is_stack_slot(p.minfo, copy.to.d.data))
            continue;
        p.known.remove(i);
        if (const Copy *other = p.known.find(from))
            p.known.add({copy.to, other->from, copy.bb});
        else
            p.known.add({from, {copy.to, 0}, copy.bb});
    }
}

// A slot of the operand stack that other blocks have filled: where several ways meet.
bool arrives_on_stack(const methodinformation *minfo, const bbattribute *bb, int copy) {
    const dunit *from = src1_cattr(bb->code[copy]);
    return is_stack_slot(minfo, data_dunit(from)) && last_writer(bb, copy, words_of(from)) < 0;
}

void note_result(Pass &p, const bbattribute *bb, int at) {
    const cattr *c = bb->code[at];
    const dunit *to = dest_cattr(c), *from = src1_cattr(c);
    if (!is_local_dunit(to)) return;
    const int length = does(c, P_COPIES) ? p.known.length_of(from) : -1;
    p.known.forget(words_of(to));
    if (Get_OPC(c) == OPC_NEWARRAY || Get_OPC(c) == OPC_ANEWARRAY) {
        const Constant n = constant_source(c, from);
        if (n.kind && n.integer >= 0) p.known.note_length(to, n.integer);
    }
    if (!does(c, P_COPIES | P_MAKES_CONSTANT) || !Get_UD_SINGLEOPRND(c)) return;
    if (length >= 0) p.known.note_length(to, length);
    const bool fits = is_literal(from) || (is_local_dunit(from) && !words_of(to).overlap(words_of(from)) &&
                                           Get_type_dunit(to) == Get_type_dunit(from));
    if (!fits) return;
    // Who reads the slot later reads the local: else both would live on.
    if (is_local_dunit(from) && data_dunit(to) < data_dunit(from) && p.known.place[data_dunit(from)] == 0 &&
        arrives_on_stack(p.minfo, bb, at))
        p.known.add({from->u, {to->u, 0}, bb->bb_id});
    else
        p.known.add({to->u, {from->u, Get_IMM32(c)}, bb->bb_id});
}

cattr *next_unremoved_cattr(const bbattribute *bb, int i) {
    while (++i < bb->n_code)
        if (!Get_REMOVED(bb->code[i])) return bb->code[i];
    return nullptr;
}

// Most copies fill slots of the former operand stack, which are empty where blocks end.
void note_crossing(Pass &p, const bbattribute *bb, cattr *c) {
    for_each_source(c, [&](const dunit *source) {
        const LocalWords words = words_of(source);
        for (int i = words.first; i < words.end(); ++i) p.crosses[i] |= p.written_in[i] != bb->bb_id;
    });
    const LocalWords written = words_of(dest_cattr(c));
    for (int i = written.first; i < written.end(); ++i) p.written_in[i] = bb->bb_id;
}

void walk_block(Pass &p, bbattribute *bb) {
    const int weight = Is_inloop_bbattr(bb) ? 10 : 1;
    for (int i = 0; i < bb->n_code; ++i) {
        cattr *c = bb->code[i];
        if (Get_REMOVED(c)) continue;
        if (replace_sources(p, c)) p.dfq->flags |= DFQ_DEAD_STORES;
        use_lengths(p, c);
        fold(p, bb, c);
        decide_switch(p, bb, c);
        if (Get_REMOVED(c)) continue;
        if (!p.flow) note_crossing(p, bb, c);
        p.weight_of_checks += Get_OPC(c) == OPC_NULLCHECK ? weight : 0;
        if (Get_OPC(c) == OPC_JSR) {
            p.known.clear();
            continue;
        }
        if (does(c, P_COPIES) && Get_UD_SINGLEOPRND(c) && is_same_value(dest_cattr(c), src1_cattr(c))) {
            remove_record(c);
            continue;
        }
        if (p.first) turn_round(c, next_unremoved_cattr(bb, i));
        note_result(p, bb, i);
    }
}

// ---- Across blocks

void keep_for_others(Pass &p, const bbattribute *bb) {
    for (int i = 0; i < p.known.n; ++i) {
        if (p.known.copies[i].bb != bb->bb_id) continue;
        if (p.n_at_ends == p.capacity) {
            p.capacity = std::max(16, 2 * p.capacity);
            Copy *larger = wmem_new<Copy>(p.minfo->wsid_local, p.capacity);
            std::copy_n(p.at_ends, p.n_at_ends, larger);
            p.at_ends = larger;
        }
        p.at_ends[p.n_at_ends++] = p.known.copies[i];
    }
}

void begin_with_what_arrives(Pass &p, const bbattribute *bb) {
    p.known.clear();
    if (!p.flow || !switches().final_walk) return;
    const uint32_t *in = set_of(p.flow[bb->bb_id].in, p.n_at_ends);
    for (int word = 0; word < bit_words(p.n_at_ends); ++word)
        for (int i : set_bits(in[word])) {
            const Copy &copy = p.at_ends[32 * word + i];
            if (p.known.place[copy.to.d.data] == 0) p.known.add(copy);
        }
}

// True: somewhere copies were dropped that another block might use.
bool walk(Pass &p) {
    const int skipped = p.flow ? SUBOPT_BBCOPYFINAL : SUBOPT_BBCOPYPROPA;
    const bbattribute *previous = nullptr;
    bool dropped = false;
    for (int i = 0; i < p.n_blocks; ++i) {
        bbattribute *bb = p.minfo->bb_table[p.blocks[i]];
        if (bb->n_code == 0 || Is_unreach_bbattr(bb)) continue;
        const bool goes_on = switches().between_blocks && previous && bb->n_bwd_entry == 1 &&
                             std::find(previous->fwd_entry, previous->fwd_entry + previous->n_fwd_entry,
                                       bb->bb_id) != previous->fwd_entry + previous->n_fwd_entry;
        if (!goes_on) {
            dropped |= p.known.n > 0;
            begin_with_what_arrives(p, bb);
        }
        if (!switches().skips(p.minfo, bb, skipped)) walk_block(p, bb);
        turn_slots_round(p);
        if (!p.flow) keep_for_others(p, bb);
        previous = bb;
    }
    return dropped;
}

// A copy ends where its local or the original is written.
int find_ends(methodinformation *minfo, void *pass, FlowT *flow, int, EqnT *eqn) {
    const Pass &p = *static_cast<Pass *>(pass);
    const int n = eqn->nbits, n_words = bit_words(n);
    uint32_t *ended = wmem_new<uint32_t>(minfo->wsid_local, minfo->nlocals * n_words);  // sets by local
    for (int i = 0; i < n; ++i) {
        const Copy &copy = p.at_ends[i];
        set_bit(set_of(flow[copy.bb].gen, n), p.first_like[i]);
        for (const LocalWords words : {words_of(copy.to), words_of(copy.from.u)})
            for (int local = words.first; local < words.end(); ++local) set_bit(ended + local * n_words, i);
    }
    for (const bbattribute *bb : reachable_blocks(minfo)) {
        uint32_t *kill = set_of(flow[bb->bb_id].kill, n);
        for (const cattr *c : operations(bb)) {
            if (Get_OPC(c) == OPC_JSR) std::fill_n(kill, n_words, ~0u);
            const LocalWords written = words_of(dest_cattr(c));
            for (int local = written.first; local < written.end(); ++local)
                for (int i = 0; i < n_words; ++i) kill[i] |= ended[local * n_words + i];
        }
    }
    // Nothing is known where the method, a handler or a subroutine begins.
    const bbattribute *entry = minfo->bb_table[0];
    for (int i = 0; i < entry->n_fwd_entry; ++i) flow[std::abs(entry->fwd_entry[i])].visited = 1;
    return 0;
}

void drop_unread(Pass &p) {
    const auto is_unread = [&](const Copy &copy) {
        const LocalWords words = words_of(copy.to);
        return std::none_of(p.crosses + words.first, p.crosses + words.end(), [](uint8_t c) { return c; });
    };
    p.n_at_ends = std::remove_if(p.at_ends, p.at_ends + p.n_at_ends, is_unread) - p.at_ends;
}

bool is_same_copy(const Copy &a, const Copy &b) {
    const auto is_same = [](const unit &x, const unit &y) {
        return ((x.tag ^ y.tag) & (TAG_MEMCLASS | TAG_TYPE)) == 0 && x.d.data == y.d.data;
    };
    const bool is_held = Get_memclass(a.from.u) > MC_NEG_LITERAL;  // in imm32
    return is_same(a.to, b.to) && is_same(a.from.u, b.from.u) && (!is_held || a.from.imm32 == b.from.imm32);
}

// What several blocks copy in the same way may arrive on every way, though no single copy does.
void find_same(Pass &p) {
    p.first_like = wmem_new<int32_t>(p.minfo->wsid_local, p.n_at_ends);
    auto *latest = wmem_new<int32_t>(p.minfo->wsid_local, p.minfo->nlocals + 1);  // by local: 1 + its copy
    auto *before = wmem_new<int32_t>(p.minfo->wsid_local, p.n_at_ends);           // ... and the one before
    for (int i = 0; i < p.n_at_ends; ++i) {
        const Copy &copy = p.at_ends[i];
        int32_t &last = latest[copy.to.d.data];
        int same = last;
        while (same > 0 && !is_same_copy(p.at_ends[same - 1], copy)) same = before[same - 1];
        p.first_like[i] = same > 0 ? same - 1 : i;
        if (same > 0) continue;
        before[i] = last;
        last = i + 1;
    }
}

// False: nothing does, so another walk would find what this one has found.
bool find_what_arrives(Pass &p) {
    find_same(p);
    const int count = p.minfo->n_bb;
    FlowT *flow = wmem_new<FlowT>(p.minfo->wsid_local, count);
    EqnT eqn{};
    eqn.nbits = p.n_at_ends;
    eqn.B = eqn.V = {find_ends, Iterate_Forward, Equation_Forward_And, nullptr};
    if (!Alloc_DataFlow_V(p.minfo, &p, flow, count, &eqn.nbits)) return false;
    Init_DataFlow_BV(p.minfo, &p, flow, count, &eqn);
    Dump_DataFlow_BV(p.minfo, &p, flow, count, &eqn.nbits);
    Solve_DataFlow_BV(p.minfo, &p, flow, count, &eqn);
    Dump_DataFlow_BV(p.minfo, &p, flow, count, &eqn.nbits);
    p.flow = flow;
    return std::any_of(flow, flow + count, [&](const FlowT &f) {
        const uint32_t *in = set_of(f.in, eqn.nbits);
        return std::any_of(in, in + bit_words(eqn.nbits), [](uint32_t word) { return word != 0; });
    });
}

}  // namespace

void follow_decisions(methodinformation *minfo, dfq_attr *dfq, const uint8_t *decided) {
    if (std::all_of(decided, decided + minfo->n_bb, [](uint8_t way) { return way == 0; })) return;
    for (int i = 0; i < minfo->n_bb; ++i)
        if (decided[i]) keep_edge(minfo, minfo->bb_table[i], decided[i] - 1);
    order_blocks_anew(minfo, dfq);
}

int dataflow_Q_copypropa(methodinformation *minfo, dfq_attr *dfq, bool first) {
    switches();
    if (is_set(minfo, B_NQCOPYPROPA) || !Is_quadruple_minfo(minfo)) return 0;
    Pass &p = *wmem_new<Pass>(minfo->wsid_local);
    p.minfo = minfo;
    p.dfq = dfq;
    p.first = first;
    p.known.init(minfo);
    p.written_in = wmem_new<uint16_t>(minfo->wsid_local, minfo->nlocals + 1);
    p.crosses = wmem_new<uint8_t>(minfo->wsid_local, minfo->nlocals + 1);
    p.decided = wmem_new<uint8_t>(minfo->wsid_local, minfo->n_bb);
    get_new_dfs_list(minfo, dfq, &p.n_blocks, &p.blocks);
    print_debugfile_minfo(minfo, "===== COPY PROPAGATION =====\n");

    const bool dropped = walk(p);
    drop_unread(p);
    dfq->flags &= ~(DFQ_NULLCHECKS | DFQ_COMMONED);
    if (p.weight_of_checks > 1) dfq->flags |= DFQ_NULLCHECKS;
    if (dropped && p.n_at_ends > 0 && switches().final_walk && find_what_arrives(p)) {
        p.first = false;
        walk(p);
    }
    follow_decisions(minfo, dfq, p.decided);
    print_new_constants(minfo);
    return 0;
}
