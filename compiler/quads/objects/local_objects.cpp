// Objects that nobody sees but the method itself are not made: their fields become locals.
//
// That is the case when only accesses to fields, tests of class and null, and copies name the object, as
// happens once constructor and methods have been taken in. Where a way leads to somebody who wants the object
// itself, mostly the call that is kept beside an inlined body, it is made there, from the locals, and nobody
// may need it behind that block. Each NEW is looked at alone; it stands for one object at a time.
//
// Needs level 2 and a method without subroutines. Leaves constants, copies and decided tests behind.

#include <algorithm>

#include "bytecode/bytecode.h"
#include "graph/until_stable.h"
#include "ir/effects.h"
#include "machine/link_vector.h"
#include "memory/bits.h"
#include "memory/pool.h"
#include "quads/operations.h"
#include "quads/simplify/constants.h"
#include "quads/dataflow.h"
#include "quads/quads.h"
#include "graph/graph.h"

namespace {

constexpr int MOST_FIELDS = 16, MOST_OBJECTS = 32, MOST_WORDS = 64;
constexpr int LARGEST_TABLES = 1 << 19;  // words, of all objects that are looked at: each takes all blocks

// Which locals name the object at one point.
struct Names {
    uint32_t *sure;   // on every way
    uint32_t *maybe;  // on some way, or an older object of the same NEW
};

struct Field {
    const fieldblock *fb;
    QuadType type;
    int local;
};

struct Candidate {
    methodinformation *minfo;
    const bbattribute *home;  // the block of the NEW
    const cattr *creation;
    cattr model;  // a copy of it
    const ClassClass *cb;
    int n_words;     // of a set of locals
    Names *entries;  // by block
    uint8_t *state;  // by block: BlockState
    Names now;       // where a walk stands
    Field fields[MOST_FIELDS];
    int n_fields;
};
enum BlockState : uint8_t { REACHED = 1, MAKES = 2, WAITS = 4 };

// Tests for null that are decided: 1 + the successor that remains, by block.
using Decisions = uint8_t *;

bool is_a(const ClassClass *cb, const ClassClass *other) {
    return other == *vm.class_Object || is_superclass_of(other, cb);
}

// ---- What an operation does with the object

enum Use {
    NO_USE,
    DROPPED,   // nothing remains of it: copies, tests for null
    ANSWERED,  // by what is known of the object
    READS_FIELD,
    WRITES_FIELD,
    WANTS_OBJECT,
    HOPELESS,  // the local may name another object
};

QuadType type_of_access(const cattr *c) {
    for (QuadType type : {QTYPE_INT, QTYPE_OBJECT, QTYPE_LONG, QTYPE_DOUBLE, QTYPE_FLOAT})
        if (Get_OPC(c) == type_opcodes[type].getfield || Get_OPC(c) == type_opcodes[type].putfield)
            return type;
    return QTYPE_NONE;
}

bool names(const uint32_t *set, const dunit *operand) {
    return is_local_dunit(operand) && words_of(operand).n == 1 && get_bit(set, data_dunit(operand));
}

const ClassClass *class_tested(const bbattribute *bb, const cattr *c) {
    return bb->clazz->constantpool[c->index].clazz;
}

Use use_of(const Candidate &o, const bbattribute *bb, cattr *c, const Names &now) {
    int n = 0, n_sure = 0;
    for_each_source(c, [&](const dunit *source) {
        const LocalWords words = words_of(source);
        for (int i = words.first; i < words.end(); ++i) n += get_bit(now.maybe, i);
        n_sure += names(now.sure, source);
    });
    if (n == 0) return NO_USE;
    if (n != n_sure) return HOPELESS;
    const bool is_first = !Get_UD_MULTIPLEOPRND(c) && n == 1 && names(now.sure, src1_cattr(c));
    if (!is_first || Is_UnResolve(c)) return WANTS_OBJECT;
    if (does(c, P_COPIES) && is_local_dunit(dest_cattr(c))) return DROPPED;
    if (Is_getfield_cattr(c) || Is_putfield_cattr(c)) {
        const auto *fb = static_cast<const fieldblock *>(c->resolved);
        if (!is_a(o.cb, fb->clazz)) return WANTS_OBJECT;
        return Is_getfield_cattr(c) ? READS_FIELD : WRITES_FIELD;
    }
    switch (Get_OPC(c)) {
        case OPC_NULLCHECK:
            return DROPPED;
        case OPC_CHECKCAST:
            return is_a(o.cb, class_tested(bb, c)) ? DROPPED : WANTS_OBJECT;
        case OPC_INSTANCEOF:
            return is_interface(class_tested(bb, c)) ? WANTS_OBJECT : ANSWERED;
        case OPC_ACMP1:  // with null: the guards of inlined bodies are other operations by now
            return ANSWERED;
        default:
            return WANTS_OBJECT;
    }
}

// The arguments of a call are fetched together: an object among them must be there before the first.
int first_of_group(const bbattribute *bb, int at) {
    int first = at;
    for (int i = at; i >= 0 && !does(bb->code[i], P_CALLS | P_ENTERS_RUNTIME); --i)
        if (does(bb->code[i], P_PASSES_ARGUMENT)) first = i;
    return does(bb->code[at], P_PASSES_ARGUMENT) ? first : at;
}

// ---- Where the names go

void forget(Names &now, const LocalWords &written) {
    for (int i = written.first; i < written.end(); ++i) clear_bit(now.sure, i), clear_bit(now.maybe, i);
}

void follow(const Candidate &o, const cattr *c, Use use, Names &now) {
    forget(now, words_of(dest_cattr(c)));
    if (c == o.creation)
        std::fill_n(now.sure, o.n_words, 0);
    else if (use == NO_USE || !does(c, P_COPIES))
        return;
    set_bit(now.sure, data_dunit(dest_cattr(c)));
    set_bit(now.maybe, data_dunit(dest_cattr(c)));
}

// Calls `visit(position, use)` for each operation that the object concerns, up to the one for which it is
// made. Ends with the names at the end of the block. `visit` gives false: the walk ends.
template <typename Visit>
bool walk(const Candidate &o, const bbattribute *bb, Names &now, Visit visit, int first = 0) {
    bool is_made = false;
    for (int i = first; i < bb->n_code; ++i) {
        cattr *c = bb->code[i];
        if (Get_REMOVED(c)) continue;
        const Use use = c == o.creation ? NO_USE : use_of(o, bb, c, now);
        if ((use == HOPELESS || (use != NO_USE && !is_made)) && !visit(i, use)) return false;
        is_made |= use == WANTS_OBJECT;
        follow(o, c, use, now);
    }
    if (is_made) std::fill_n(now.sure, o.n_words, 0);
    return true;
}

bool is_empty(const uint32_t *set, int n_words) {
    return std::all_of(set, set + n_words, [](uint32_t word) { return word == 0; });
}

// Adds what arrives on one more edge. True: the block waits to be looked at.
bool arrive(const Candidate &o, int block, const Names &now) {
    Names &entry = o.entries[block];
    if (!o.state[block]) {
        o.state[block] = REACHED | WAITS;
        std::copy_n(now.sure, o.n_words, entry.sure);
        std::copy_n(now.maybe, o.n_words, entry.maybe);
        return true;
    }
    bool changed = false;
    for (int i = 0; i < o.n_words; ++i) {
        const uint32_t sure = entry.sure[i] & now.sure[i], maybe = entry.maybe[i] | now.maybe[i];
        changed |= sure != entry.sure[i] || maybe != entry.maybe[i];
        entry.sure[i] = sure;
        entry.maybe[i] = maybe;
    }
    if (changed) o.state[block] |= WAITS;
    return changed;
}

Names new_names(const methodinformation *minfo, int n_words) {
    return {wmem_new<uint32_t>(minfo->wsid_local, n_words), wmem_new<uint32_t>(minfo->wsid_local, n_words)};
}

Names &names_at_entry(Candidate &o, const bbattribute *bb) {
    std::copy_n(o.entries[bb->bb_id].sure, o.n_words, o.now.sure);
    std::copy_n(o.entries[bb->bb_id].maybe, o.n_words, o.now.maybe);
    return o.now;
}

void find_all_names(const Candidate &o, uint32_t *all) {
    set_bit(all, data_dunit(dest_cattr(o.creation)));
    until_stable(reachable_blocks(o.minfo), [all](const bbattribute *bb) {
        bool changed = false;
        for (const cattr *c : operations(bb))
            if (does(c, P_COPIES) && Get_UD_SINGLEOPRND(c) && names(all, src1_cattr(c)) &&
                is_local_dunit(dest_cattr(c)))
                changed |= mark_bit(all, data_dunit(dest_cattr(c)));
        return changed;
    });
}

// All blocks, from the method's entry on: where no name arrives on one way, those of the others are not sure.
void follow_names(Candidate &o) {
    const methodinformation *m = o.minfo;
    const bbattribute *entry = m->bb_table[0];
    const Names none = new_names(m, o.n_words), at_handlers = new_names(m, o.n_words);
    arrive(o, 1, none);
    if (entry->n_fwd_entry > 1) find_all_names(o, at_handlers.maybe);  // an exception may come at any point
    for (int i = 0; i < entry->n_fwd_entry; ++i)
        if (entry->fwd_entry[i] != 1) arrive(o, entry->fwd_entry[i], at_handlers);
    along_edges(in_order(m), [&](const bbattribute *bb) {
        if (!(o.state[bb->bb_id] & WAITS)) return false;
        o.state[bb->bb_id] &= ~WAITS;
        Names &now = names_at_entry(o, bb);
        if (bb == o.home || !is_empty(now.maybe, o.n_words)) walk(o, bb, now, [](int, Use) { return true; });
        bool changed = false;
        for (int s = 0; s < bb->n_fwd_entry; ++s) changed |= arrive(o, bb->fwd_entry[s], now);
        return changed;
    });
}

// ---- Does it pay, and can it be done?

// Most objects are handed on at once, and a block may make thousands of them.
bool stays_at_first(Candidate &o, int creation) {
    const auto stays = [](int, Use use) { return use < WANTS_OBJECT; };
    return walk(o, o.home, o.now, stays, creation);
}

bool add_field(Candidate &o, const cattr *c) {
    const auto *fb = static_cast<const fieldblock *>(c->resolved);
    const QuadType type = type_of_access(c);
    const auto is_same = [fb](const Field &field) { return field.fb == fb; };
    Field *end = o.fields + o.n_fields, *known = std::find_if(o.fields, end, is_same);
    if (known != end) return known->type == type;
    if (o.n_fields == MOST_FIELDS) return false;
    o.fields[o.n_fields++] = {fb, type, 0};
    return true;
}

bool check_uses(Candidate &o) {
    for (const bbattribute *bb : reachable_blocks(o.minfo)) {
        if (!o.state[bb->bb_id] || (is_empty(o.entries[bb->bb_id].maybe, o.n_words) && bb != o.home))
            continue;
        Names &now = names_at_entry(o, bb);
        const bool fits = walk(o, bb, now, [&](int i, Use use) {
            if (use == WANTS_OBJECT) o.state[bb->bb_id] |= MAKES;
            if (use == READS_FIELD || use == WRITES_FIELD) return add_field(o, bb->code[i]);
            return use != HOPELESS && !(use == WANTS_OBJECT && bb == o.home);
        });
        if (!fits) return false;
    }
    return true;
}

// Some way from the NEW must do without the object.
bool pays(const Candidate &o) {
    const methodinformation *m = o.minfo;
    auto *seen = wmem_new<uint8_t>(m->wsid_local, m->n_bb);
    auto *left = wmem_new<int32_t>(m->wsid_local, m->n_bb);
    int n = 0;
    left[n++] = o.home->bb_id;
    while (n > 0) {
        const bbattribute *bb = m->bb_table[left[--n]];
        for (int i = 0; i < bb->n_fwd_entry; ++i) {
            const int next = bb->fwd_entry[i];
            if (next == m->n_bb - 1 || next == o.home->bb_id) return true;
            if (!seen[next] && !(o.state[next] & MAKES)) seen[next] = 1, left[n++] = next;
        }
    }
    return false;
}

// ---- The change

// `from` may be a literal, whose record has its value in `imm32`.
void become_copy(cattr *c, dunit to, dunit from, int32_t imm32) {
    const QuadType type = Get_type_dunit(&to);
    make_copy(c, to, from, type);
    if (!is_literal(&from)) return;
    Set_OPC(c, type_opcodes[type].constant);
    Set_IMM32(c, imm32);
}

const Field &field_of(const Candidate &o, const cattr *c) {
    return *std::find_if(o.fields, o.fields + o.n_fields,
                         [c](const Field &field) { return field.fb == c->resolved; });
}

// The operations of one block as they grow.
struct Writer {
    const Candidate &o;
    cattr **code;
    int n;

    cattr *add(const cattr *like) {
        cattr *c = wmem_new<cattr>(o.minfo->wsid);
        c->bytecode_index = like->bytecode_index;
        return code[n++] = c;
    }

    void clear_fields() {
        for (int i = 0; i < o.n_fields; ++i) {
            const Field &field = o.fields[i];
            dunit zero{};
            const bool is_wide_int = field.type == QTYPE_LONG;
            set_unit(zero.u, MC_POS_LITERAL, is_wide_int ? QTYPE_INT : field.type, 0);
            become_copy(add(&o.model), local_operand(field.local, field.type), zero, 0);
        }
    }

    void make_object(const Names &now, const cattr *like) {
        const dunit object = local_operand(o.minfo->nlocals, QTYPE_OBJECT);
        cattr *c = add(like);
        *c = o.model;
        c->index = 0;  // `resolved` names the class in every block
        c->bytecode_index = like->bytecode_index;
        *dest_cattr(c) = object;
        for (int i = 0; i < o.n_fields; ++i) {
            const Field &field = o.fields[i];
            c = add(like);
            become(c, uint32_t{type_opcodes[field.type].putfield} | CATTR_NO_NULLCHECK, 2);
            c->resolved = const_cast<fieldblock *>(field.fb);
            clear_unit(dest_cattr(c)->u);
            *src1_cattr(c) = object;
            *src2_cattr(c) = local_operand(field.local, field.type);
        }
        for (int i = 0; i < 32 * o.n_words; ++i)  // what the set has room for
            if (get_bit(now.sure, i)) become_copy(add(like), local_operand(i, QTYPE_OBJECT), object, 0);
    }
};

void answer(const Candidate &o, const bbattribute *bb, cattr *c, Decisions decisions) {
    if (Get_OPC(c) == OPC_INSTANCEOF) {
        const bool is_one = is_a(o.cb, class_tested(bb, c));
        become_constant(o.minfo, c, {Constant::INTEGER, is_one, 0});
    } else {
        set_int_literal(c, src1_cattr(c), 1);  // no way to name the object until the branch goes
        decisions[bb->bb_id] = Get_COMPARE(c) == JMP_NE ? 2 : 1;
    }
}

void change_access(const Candidate &o, cattr *c) {
    const Field &field = field_of(o, c);
    const dunit local = local_operand(field.local, field.type);
    if (Is_getfield_cattr(c)) return become_copy(c, *dest_cattr(c), local, 0);
    const dunit value = *src2_cattr(c);
    become_copy(c, local, value, Get_IMM32(c));
    // A field has the range of its type; what the x87 unit has computed may be beyond it.
    if (field.type == QTYPE_DOUBLE && !is_literal(&value)) {
        Set_OPC(c, OPC_DOP1);
        c->index = OP_ROUND;
    }
}

// Where the object must be there; behind the block if nowhere.
int place_of_object(Candidate &o, const bbattribute *bb) {
    Names &now = names_at_entry(o, bb);
    int place = bb->n_code;
    walk(o, bb, now, [&](int i, Use use) {
        if (use == WANTS_OBJECT) place = first_of_group(bb, i);
        return true;
    });
    return place;
}

void rewrite_block(Candidate &o, bbattribute *bb, Decisions decisions) {
    const int made_at = place_of_object(o, bb);
    Names &now = names_at_entry(o, bb);
    Writer w{o, wmem_new<cattr *>(o.minfo->wsid, bb->n_code + 2 * o.n_fields + 1 + o.minfo->nlocals), 0};
    for (int i = 0; i < bb->n_code; ++i) {
        cattr *c = bb->code[i];
        if (i == made_at) w.make_object(now, c);
        const Use use = i >= made_at || Get_REMOVED(c) || c == o.creation ? NO_USE : use_of(o, bb, c, now);
        if (!Get_REMOVED(c)) follow(o, c, use, now);
        w.code[w.n++] = c;
        if (use == DROPPED) remove_record(c);
        if (use == ANSWERED) answer(o, bb, c, decisions);
        if (use == READS_FIELD || use == WRITES_FIELD) change_access(o, c);
        if (c == o.creation) w.clear_fields(), remove_record(c);
    }
    o.minfo->n_code += w.n - bb->n_code;
    bb->code = w.code;
    bb->n_code = w.n;
}

// Then somebody else sees it in the end.
bool will_be_finalized(const cattr *creation) {
    return static_cast<const ClassClass *>(creation->resolved)->cbFinalizer;
}

// The NEW stands at the position `at` of the block `home`.
bool replace_object(methodinformation *minfo, const bbattribute *home, int at, Decisions decisions,
                    int &room) {
    const WorkScope tables(minfo->wsid_local);
    const cattr *creation = home->code[at];
    Candidate o{};
    o.minfo = minfo;
    o.home = home;
    o.creation = creation;
    o.model = *creation;
    o.cb = static_cast<const ClassClass *>(creation->resolved);
    o.n_words = bit_words(minfo->nlocals);
    o.now = new_names(minfo, o.n_words);
    if (!stays_at_first(o, at) || (room -= minfo->n_bb * o.n_words) < 0) return false;
    o.state = wmem_new<uint8_t>(minfo->wsid_local, minfo->n_bb);
    o.entries = wmem_new<Names>(minfo->wsid_local, minfo->n_bb);
    for (int i = 0; i < minfo->n_bb; ++i) o.entries[i] = new_names(minfo, o.n_words);
    follow_names(o);
    if (!check_uses(o) || !pays(o)) return false;
    print_file_minfo(minfo, minfo->il_file, " $$$ LOCAL OBJECT: %s of bb[%d], %d fields $$$\n", o.cb->name,
                     home->bb_id, o.n_fields);
    for (int i = 0; i < o.n_fields; ++i) {
        o.fields[i].local = minfo->nlocals;
        minfo->nlocals += 1 + IS_2WORD(o.fields[i].type);
    }
    for (bbattribute *bb : reachable_blocks(minfo)) {
        const bool concerns = bb == home || !is_empty(o.entries[bb->bb_id].sure, o.n_words);
        if (o.state[bb->bb_id] && concerns) rewrite_block(o, bb, decisions);
    }
    ++minfo->nlocals;  // the object where it is made after all
    return true;
}

}  // namespace

int keep_local_objects(methodinformation *minfo, dfq_attr *dfq) {
    dfq->flags &= ~DFQ_LOCAL_OBJECTS;
    if (is_set(minfo, B_NQCOPYPROPA) || is_set(minfo, B_NQDEADSTORE) || !Is_quadruple_minfo(minfo)) return 0;
    if (minfo->n_jsr_entry > 0 || bit_words(minfo->nlocals) > MOST_WORDS) return 0;
    bind_fresh_receivers(minfo, dfq);
    Decisions decisions = wmem_new<uint8_t>(minfo->wsid_local, minfo->n_bb);
    int n_left = MOST_OBJECTS, room = LARGEST_TABLES;
    for (bbattribute *bb : reachable_blocks(minfo)) {
        for (int i = 0; i < bb->n_code && n_left > 0 && room > 0; ++i) {
            const cattr *c = bb->code[i];
            if (Get_OPC(c) != OPC_NEW || Is_UnResolve(c) || will_be_finalized(c) ||
                !replace_object(minfo, bb, i, decisions, room))
                continue;
            dfq->flags |= DFQ_LOCAL_OBJECTS;
            --n_left;
        }
    }
    follow_decisions(minfo, dfq, decisions);
    return 0;
}
