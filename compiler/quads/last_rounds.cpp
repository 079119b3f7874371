// What only the last round of a loop leaves is computed after the loop.
//
//     before:  do { x = x * 3877 % 139968; r = x / 139968.0; } while (--n > 0);
//     after:   do { x = x * 3877 % 139968; } while (--n > 0);  r = x / 139968.0;
//
// That holds for floating-point operations whose result no round reads, and for stores of floats and doubles
// to one place that nobody looks at meanwhile. They stand in the block by which alone the loop is left, or in
// those that only lead to it, so each round computes them; what they read is the same at its end.

#include <algorithm>
#include <functional>
#include <numeric>
#include <span>

#include "ir/block_numbers.h"
#include "ir/effects.h"
#include "memory/pool.h"
#include "quads/common/common.h"
#include "graph/graph.h"

namespace {

constexpr int MOST_OPERATIONS = 300;

// An operation that goes, and what it reads then.
struct Leaving {
    cattr *operation;
    dunit sources[3];
};

struct LastRound {
    methodinformation *minfo;
    const loopattribute *level;
    bbattribute *last = nullptr;  // the block that leaves the loop
    int exit = 0;                 // where to
    uint16_t *n_reads = nullptr;  // by local: operations of the loop that read it
    uint8_t *written = nullptr;   // by local: in the loop; 2: also behind the operation that is looked at
    cattr **code = nullptr;       // the operations of that block and of those that only lead to it
    int n_code = 0;
    bool *went = nullptr;  // by operation

    std::span<bbattribute *const> blocks() const { return {level->bb_table, size_t(level->n_bb)}; }

    bool find_exit() {
        int n_exits = 0, n_operations = 0;
        for (bbattribute *bb : blocks()) {
            n_operations += bb->n_code;
            // A handler behind the loop may read anything, and so may who goes on with the locals of this
            // frame.
            if (Is_intry_bbattr(bb) || bb->attr2 & (BBATTR2_TRANSFER_TARGET | BBATTR2_TRANSFER_JUMP))
                return false;
            for (int i = 0; i < bb->n_fwd_entry; ++i) {
                const bbattribute *to = minfo->bb_table[bb->fwd_entry[i]];
                if (std::find(blocks().begin(), blocks().end(), to) != blocks().end()) continue;
                last = bb;
                exit = to->bb_id;
                ++n_exits;
            }
        }
        return n_exits == 1 && last->n_fwd_entry == 2 && n_operations <= MOST_OPERATIONS &&
               !(last->attr2 & BBATTR2_RARE_PATH);
    }

    template <typename Visit>
    static void for_each_word(const dunit *operand, Visit visit) {
        const LocalWords words = words_of(operand);
        for (int i = words.first; i < words.end(); ++i) visit(i);
    }

    // The block of the loop that leads to `bb` alone, if no other does; or null.
    const bbattribute *only_way_to(const bbattribute *bb) const {
        if (bb->n_bwd_entry != 1) return nullptr;
        for (const bbattribute *from : blocks())
            if (from->n_fwd_entry == 1 && from->fwd_entry[0] == bb->bb_id && from != bb) return from;
        return nullptr;
    }

    void find_code() {
        const int room = std::transform_reduce(blocks().begin(), blocks().end(), 0, std::plus(),
                                               [](const bbattribute *bb) { return bb->n_code; });
        cattr **const end = wmem_new<cattr *>(minfo->wsid_local, room) + room;
        code = end;
        for (const bbattribute *bb = last; bb; bb = only_way_to(bb))
            for (int i = bb->n_code - 1; i >= 0; --i)
                if (!Get_REMOVED(bb->code[i])) *--code = bb->code[i];
        n_code = end - code;
    }

    void count_uses() {
        n_reads = wmem_new<uint16_t>(minfo->wsid_local, minfo->nlocals);
        written = wmem_new<uint8_t>(minfo->wsid_local, minfo->nlocals);
        for (const bbattribute *bb : blocks())
            for (cattr *c : operations(bb)) {
                for_each_source(
                    c, [&](const dunit *source) { for_each_word(source, [&](int i) { ++n_reads[i]; }); });
                for_each_word(dest_cattr(c), [&](int i) { written[i] = 1; });
            }
    }

    // ---- Values

    // Nobody reads the result, neither behind the operation nor in the next round.
    bool is_unread(cattr *c, int position) const {
        const dunit *result = dest_cattr(c);
        int n_earlier = 0;  // reads of what the local held before, made in the same round
        for (int i = 0, made = false; i <= position; ++i) {
            int n = 0;
            for_each_source(code[i],
                            [&](const dunit *source) { n += words_of(source).overlap(words_of(result)); });
            if (n > 0 && !made) return false;  // a sum over all rounds
            n_earlier += n;
            if (!words_of(dest_cattr(code[i])).overlap(words_of(result))) continue;
            if (!is_same_value(result, dest_cattr(code[i]))) return false;
            made = true;
        }
        bool unread = true;
        for_each_word(result, [&](int i) { unread &= n_reads[i] == n_earlier && written[i] < 2; });
        return unread;
    }

    // ---- Stores

    static bool accesses(const cattr *c, const cattr *store) {
        if (Is_putfield_cattr(store) || Is_putstatic_cattr(store)) return c->resolved == store->resolved;
        return memory_read(c) & MEMORY_ELEMENTS || memory_changed(c) & MEMORY_ELEMENTS;
    }

    // Nothing ends the loop before its time, nobody looks at the place, and it is always the same one.
    bool may_wait(cattr *store) const {
        for (const bbattribute *bb : blocks())
            for (const cattr *c : operations(bb)) {
                if (may_raise(c) || Is_call_cattr(c) || does(c, P_CALLS | P_ENTERS_RUNTIME) ||
                    memory_changed(c) == MEMORY_ALL)
                    return false;
                if (c != store && (memory_read(c) || memory_changed(c)) && accesses(c, store)) return false;
            }
        const dunit *value = nullptr;
        for_each_source(store, [&](const dunit *source) { value = source; });
        if (!is_fp_type(Get_type_dunit(value))) return false;
        bool moves = false;
        for_each_source(store, [&](const dunit *source) {
            if (source != value) for_each_word(source, [&](int i) { moves |= written[i]; });
        });
        return !moves && has_changing_exit(minfo, level->bwd_entry);
    }

    // ---- All

    bool is_written_behind(int position, const dunit *local) const {
        return std::any_of(code + position + 1, code + n_code,
                           [&](const cattr *c) { return words_of(dest_cattr(c)).overlap(words_of(local)); });
    }

    // The local that has the value of `source` at the end of the round: itself, or a copy. Null: none.
    const dunit *steady(const dunit *source, int position) const {
        if (!is_local_dunit(source)) return source;
        bool is_steady = true;
        for_each_word(source, [&](int i) { is_steady &= written[i] < 2; });
        if (is_steady) return source;
        const auto copies = [&](int i) {
            const cattr *c = code[i];
            return does(c, P_COPIES) && !does(c, P_WIDENS) && is_same_value(source, src1_cattr(c)) &&
                   is_local_dunit(dest_cattr(c)) && GET_TYPE_DEST(c) == Get_type_dunit(source) &&
                   !is_written_behind(i, dest_cattr(c));
        };
        const auto writes = [&](int i) { return words_of(dest_cattr(code[i])).overlap(words_of(source)); };
        for (int i = position - 1; i >= 0 && !writes(i); --i)
            if (copies(i)) return dest_cattr(code[i]);
        for (int i = position + 1; i < n_code; ++i) {
            if (copies(i) && !went[i]) return dest_cattr(code[i]);
            if (writes(i)) break;
        }
        return nullptr;
    }

    bool can_go(cattr *c, int position) const {
        const bool is_store = Is_putfield_cattr(c) || Is_putstatic_cattr(c) || Get_OPC(c) == OPC_DASTORE ||
                              Get_OPC(c) == OPC_FASTORE;
        const bool is_value = is_local_dunit(dest_cattr(c)) && is_fp_type(Get_type_dunit(dest_cattr(c))) &&
                              does(c, P_COPIES | P_MAKES_CONSTANT | P_FOLDS) && !may_raise(c) &&
                              !Is_call_cattr(c);
        if (!(is_value && is_unread(c, position)) && !(is_store && may_wait(c))) return false;
        bool found = true;
        for_each_source(c, [&](const dunit *source) { found &= steady(source, position) != nullptr; });
        return found;
    }

    // Gives the number of operations that go, in their order.
    int choose(Leaving *leaving) {
        int n = 0;
        bool pays = false;
        for (int i = n_code - 1; i >= 0; --i) {
            cattr *c = code[i];
            if (!can_go(c, i)) {
                for_each_word(dest_cattr(c), [&](int k) { written[k] = 2; });
                continue;
            }
            leaving[n].operation = c;
            dunit *to = leaving[n++].sources;
            for_each_source(c, [&](const dunit *source) {
                *to++ = *steady(source, i);
                for_each_word(source, [&](int k) { --n_reads[k]; });
            });
            pays |= !does(c, P_COPIES | P_MAKES_CONSTANT);
            went[i] = true;
        }
        std::reverse(leaving, leaving + n);
        return pays ? n : 0;
    }

    bool move_out() {
        find_code();
        count_uses();
        went = wmem_new<bool>(minfo->wsid_local, n_code + 1);
        auto *leaving = wmem_new<Leaving>(minfo->wsid_local, n_code + 1);
        const int n = choose(leaving);
        if (n == 0) return false;
        bbattribute *after = add_block(minfo, last);
        after->code = new_operations(minfo, n);
        after->n_code = n;
        for (int i = 0; i < n; ++i) {
            cattr *c = after->code[i];
            *c = *leaving[i].operation;
            const dunit *from = leaving[i].sources;
            for_each_source(c, [&](dunit *source) { source->u = from++->u; });
            remove_record(leaving[i].operation);
        }
        set_successors(minfo, after, {exit});
        redirect_edges(last, exit, after->bb_id);
        add_cins_list(minfo, exit, after->bb_id, after->bb_id, 1);
        return true;
    }
};

bool computes_reals(const loopattribute *level) {
    for (int i = 0; i < level->n_bb; ++i)
        for (const cattr *c : operations(level->bb_table[i]))
            if (is_fp_type(Get_type_dunit(dest_cattr(c))) && does(c, P_FOLDS)) return true;
    return false;
}

}  // namespace

int leave_last_rounds(methodinformation *minfo, dfq_attr *dfq) {
    if (minfo->n_jsr_entry > 0 || is_set(minfo, B_NQCOMMONING)) return 0;
    bool changed = false;
    for (int i = 0; i < minfo->n_loops; ++i) {
        const loopinformation *loop = minfo->loop_table[i];
        if (!Is_valid_loop(loop) || Is_attr_linfo(loop, LOOPINFO_NOT_OPTIMISABLE)) continue;
        LastRound round{minfo, loop->inner[0]};
        if (computes_reals(round.level) && round.find_exit()) changed |= round.move_out();
    }
    if (!changed) return 0;
    order_blocks_anew(minfo, dfq);
    return 0;
}
