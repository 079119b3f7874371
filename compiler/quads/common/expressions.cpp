// Which operations compute the same value.
//
// Each block is walked once, with what the slots of the former operand stack hold. Leaves the entry of each
// operation in `found`, and the most worthwhile expressions in `chosen`.

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <iterator>
#include <span>
#include <utility>

#include "memory/pool.h"
#include "quads/common/common.h"
#include "trace/trace.h"

bool is_settled(const exprtable_entry &e) {
    const auto *fb = static_cast<const fieldblock *>(e.member);
    return fb && e.type == QTYPE_OBJECT && !e.may_be_null &&
           (fb->access & (ACC_FINAL | ACC_VOLATILE)) == ACC_FINAL;
}

bool is_load(const exprtable_entry &e) {
    return opcode_table[e.opc].properties & (P_READS_FIELDS | P_READS_STATICS | P_READS_ELEMENTS);
}

const dunit *stored_value(const cattr *store) {
    if (Get_UD_MULTIPLEOPRND(store)) return &store->quadruple.source.list->next->next->source;
    return Is_putfield_cattr(store) ? src2_cattr(store) : src1_cattr(store);
}

namespace {

constexpr int MAX_DEPTH = 6;

// ================ What changes a value

bool depends_on(const Commoning &g, const exprtable_entry &entry, LocalWords locals) {
    return std::any_of(entry.src, entry.src + 2, [&](const Value &value) {
        return value.kind == Value::EXPRESSION ? depends_on(g, g.exprtable[value.number], locals)
                                               : value.words().overlap(locals);
    });
}

bool reads_memory(const Commoning &g, const exprtable_entry &entry, bool that_may_change) {
    if (is_load(entry) && !(that_may_change && is_settled(entry))) return true;
    return std::any_of(entry.src, entry.src + 2, [&](const Value &value) {
        return value.kind == Value::EXPRESSION && reads_memory(g, g.exprtable[value.number], that_may_change);
    });
}

// The load that reads what a store of this type writes.
Opcode load_of(const cattr *store, QuadType type) {
    if (Is_putfield_cattr(store)) return type_opcodes[type].getfield;
    if (Is_putstatic_cattr(store)) return type_opcodes[type].getstatic;
    return type_opcodes[type].element_load;
}

bool load_changes(const Commoning &g, const cattr *c, int changed, const exprtable_entry &load) {
    const uint32_t reads = opcode_table[load.opc].properties;
    const int read = (reads & P_READS_FIELDS ? MEMORY_FIELDS : 0) |
                     (reads & P_READS_STATICS ? MEMORY_STATICS : 0) |
                     (reads & P_READS_ELEMENTS ? MEMORY_ELEMENTS : 0);
    if (!(read & changed)) return false;
    if (changed == MEMORY_ALL) return true;
    if (Is_putfield_cattr(c) || Is_putstatic_cattr(c)) return load.member == c->resolved;
    const int array = load.src[0].kind == Value::LOCAL ? load.src[0].number : -1;
    return changes_element(c, {load.opc, load.subop, array}, g.origins);
}

bool is_changed(const Commoning &g, const cattr *c, int changed, const exprtable_entry &entry) {
    return load_changes(g, c, changed, entry) ||
           std::any_of(entry.src, entry.src + 2, [&](const Value &value) {
               return value.kind == Value::EXPRESSION && is_changed(g, c, changed, g.exprtable[value.number]);
           });
}

// Keeping a value over a call costs more than most values.
bool forgets_all(const cattr *c) {
    if (Get_OPC(c) == OPC_JSR || Is_ret_cattr(c)) return true;
    return loses_registers(c) && !(Get_OPC(c) == OPC_LOP2 && Get_SUBOP(c) == OP_MUL);
}

// ================ The walk

struct Walk {
    Commoning &g;
    Value *slots;
    uint8_t *written;  // by slot, in this block
    uint8_t *named;    // by local: some value has read it, so it may depend on it

    bool is_slot(int local) const { return g.first_slot <= local && local < g.first_slot + g.n_slots; }

    Value value_of(const cattr *c, const dunit *operand) const {
        const QuadType type = Get_type_dunit(operand);
        switch (Get_memclass_dunit(operand)) {
            case MC_LOCAL: {
                const int local = data_dunit(operand);
                if (is_slot(local) && slots[local - g.first_slot].kind != Value::UNKNOWN)
                    return slots[local - g.first_slot];
                named[local] = named[local + IS_2WORD(type)] = 1;
                return {Value::LOCAL, type, local};
            }
            case MC_POS_LITERAL:
                return {Value::CONSTANT, type, data_dunit(operand)};
            case MC_NEG_LITERAL:
                return {Value::CONSTANT, type, -data_dunit(operand)};
            case MC_IdxLITERAL:
            case MC_IMM_LITERAL:
                return {type == QTYPE_INT ? Value::CONSTANT : Value::POOL_CONSTANT, type, Get_IMM32(c)};
            default:
                return {};
        }
    }

    void note_reads(cattr *c) const {
        for_each_source(c, [&](const dunit *source) {
            const LocalWords words = words_of(source);
            for (int i = words.first; i < words.end(); ++i)
                if (is_slot(i) && !written[i - g.first_slot]) g.crosses[i - g.first_slot] = 1;
        });
    }

    template <typename Forget>
    void forget_if(Forget forget) const {
        for (Value *slot = slots; slot != slots + g.n_slots; ++slot)
            if (slot->kind != Value::UNKNOWN && forget(*slot)) *slot = {};
    }

    void forget_changed(const cattr *c) const {
        if (forgets_all(c))
            return forget_if([](const Value &value) { return value.kind == Value::EXPRESSION; });
        if (const int changed = memory_changed(c))
            forget_if([&](const Value &value) {
                return value.kind == Value::EXPRESSION &&
                       is_changed(g, c, changed, g.exprtable[value.number]);
            });
    }

    void write(LocalWords locals) const {
        if (std::any_of(named + locals.first, named + locals.end(), [](uint8_t n) { return n; }))
            forget_if([&](const Value &value) {
                return value.kind == Value::EXPRESSION ? depends_on(g, g.exprtable[value.number], locals)
                                                       : value.words().overlap(locals);
            });
        for (int i = locals.first; i < locals.end(); ++i)
            if (is_slot(i)) slots[i - g.first_slot] = {}, written[i - g.first_slot] = 1;
        // The second word of the value before it.
        const int before = locals.first - 1 - g.first_slot;
        if (before >= 0 && before < g.n_slots && IS_2WORD(slots[before].type)) slots[before] = {};
    }
};

// ================ Entries

bool is_equal(const exprtable_entry &a, const exprtable_entry &b) {
    return a.opc == b.opc && a.subop == b.subop && a.type == b.type && a.member == b.member &&
           a.src[0] == b.src[0] && a.src[1] == b.src[1];
}

uint32_t bucket_of(const Commoning &g, const exprtable_entry &e) {
    const uint32_t key = e.opc * 31 + e.subop * 7 + e.src[0].number * 5 + e.src[1].number * 3 +
                         static_cast<uint32_t>(reinterpret_cast<uintptr_t>(e.member) >> 3);
    return key % std::size(g.buckets);
}

int depth_of(const Commoning &g, const Value &value) {
    return value.kind == Value::EXPRESSION ? g.exprtable[value.number].depth + 1 : 0;
}

int16_t search_exprtable(Commoning &g, exprtable_entry &entry, const cattr *model, int weight) {
    entry.depth = std::max(depth_of(g, entry.src[0]), depth_of(g, entry.src[1]));
    if (entry.depth > MAX_DEPTH) return NO_EXPR;
    int16_t &bucket = g.buckets[bucket_of(g, entry)];
    int16_t i = bucket;
    while (i >= 0 && !is_equal(g.exprtable[i], entry)) i = g.exprtable[i].next;
    if (i < 0) {
        if (g.n_entries == g.max_entries) return NO_EXPR;
        i = g.n_entries++;
        entry.next = bucket;
        entry.bit = -1;
        entry.cache_local = -1;
        g.exprtable[i] = entry;
        bucket = i;
    }
    exprtable_entry &known = g.exprtable[i];
    if (!known.model) known.model = model;
    known.weight = std::min(known.weight + weight, 1 << 24);
    known.n_places++;
    return i;
}

bool is_commutative(int subop) {
    return subop == OP_ADD || subop == OP_MUL || subop == OP_AND || subop == OP_OR || subop == OP_XOR;
}

bool is_candidate(const cattr *c) {
    if (Get_UD_MULTIPLEOPRND(c)) return false;
    if (Get_OPC(c) == OPC_SIZECHECK) return true;
    // A quotient that is at hand has raised nothing.
    const bool is_quotient = Get_OPC(c) == OPC_IOP2 && (Get_SUBOP(c) == OP_DIV || Get_SUBOP(c) == OP_REM);
    if (!is_local_dunit(dest_cattr(c)) || (may_raise(c) && !is_quotient) || memory_changed(c)) return false;
    if (Is_getfield_cattr(c) || Is_getstatic_cattr(c)) return c->resolved;
    return does(c, P_FOLDS) || Get_OPC(c) == OPC_ARRAYLENGTH ||
           (does(c, P_READS_ELEMENTS) && does(c, P_INDEXES));
}

int16_t enter_exprtable(const Walk &w, const cattr *c, int weight) {
    exprtable_entry entry{};
    entry.opc = Get_OPC(c);
    entry.type = Get_type_dunit(dest_cattr(c));
    if (Is_getfield_cattr(c) || Is_getstatic_cattr(c))
        entry.member = c->resolved;
    else if (Get_OPC(c) == OPC_IALOAD)
        entry.subop = Get_TYPE(c);
    else if (does(c, P_FOLDS) && Get_OPC(c) != OPC_SIZECHECK)
        entry.subop = Get_SUBOP(c);
    const int n = Get_UD_FORM(c);
    for (int i = 0; i < n; ++i) {
        entry.src[i] = w.value_of(c, i ? src2_cattr(c) : src1_cattr(c));
        if (entry.src[i].kind == Value::UNKNOWN) return NO_EXPR;
    }
    const bool is_operator = opc_within(c, OPC_IOP2, OPC_IOP2) || Get_OPC(c) == OPC_LOP2 ||
                             Get_OPC(c) == OPC_FOP2 || Get_OPC(c) == OPC_DOP2;
    const auto order = [](const Value &v) { return std::pair(v.kind, v.number); };
    if (is_operator && is_commutative(entry.subop) && order(entry.src[1]) < order(entry.src[0]))
        std::swap(entry.src[0], entry.src[1]);
    return search_exprtable(w.g, entry, c, weight);
}

// What is loaded could be changed where it lies, by one instruction: `o.n += x`, but not `o.n = x - o.n`.
bool adjusts(const exprtable_entry &e, int load) {
    const auto is_loaded = [load](const Value &value) {
        return value.kind == Value::EXPRESSION && value.number == load;
    };
    if (e.opc != OPC_IOP2 || !works_in_memory(e.subop)) return false;
    return is_loaded(e.src[0]) || (e.subop != OP_SUB && is_loaded(e.src[1]));
}

// The value that a store leaves where the load would find it. Elements of smaller types than int are cut, so
// such types don't count.
int16_t enter_store(const Walk &w, const cattr *c, const Value &stored, int weight) {
    exprtable_entry entry{};
    if (Is_putfield_cattr(c) || Is_putstatic_cattr(c)) {
        const auto *fb = static_cast<const fieldblock *>(c->resolved);
        if (!fb || fb->access & ACC_VOLATILE || std::strchr("BCSZ", *fb->signature)) return NO_EXPR;
        entry.member = fb;
        if (Is_putfield_cattr(c)) entry.src[0] = w.value_of(c, src1_cattr(c));
        if (Is_putfield_cattr(c) && entry.src[0].kind == Value::UNKNOWN) return NO_EXPR;
    } else {
        if (!does(c, P_INDEXES) || !does(c, P_CHANGES_ELEMENTS) || !Get_UD_MULTIPLEOPRND(c)) return NO_EXPR;
        const qoperand *array = c->quadruple.source.list, *index = array->next;
        if (Get_OPC(c) == OPC_IASTORE) {
            if (Get_TYPE(c) != IALOAD_OP_I) return NO_EXPR;
            entry.subop = IALOAD_OP_I;
        }
        entry.src[0] = w.value_of(c, &array->source);
        entry.src[1] = w.value_of(c, &index->source);
        if (entry.src[0].kind == Value::UNKNOWN || entry.src[1].kind == Value::UNKNOWN) return NO_EXPR;
    }
    const dunit *value = stored_value(c);
    if (!is_local_dunit(value)) return NO_EXPR;
    entry.type = Get_type_dunit(value);
    entry.opc = load_of(c, entry.type);
    const int16_t found = search_exprtable(w.g, entry, nullptr, weight);
    if (found < 0) return found;
    exprtable_entry &load = w.g.exprtable[found];
    load.stored = true;
    load.adjusted |= stored.kind == Value::EXPRESSION && adjusts(w.g.exprtable[stored.number], found);
    return found;
}

// The block does not end without it. Only what computes the index of an element mostly stands between them.
bool has_null_check_behind(const bbattribute *bb, int load) {
    constexpr int FARTHEST = 20;
    const dunit *loaded = dest_cattr(bb->code[load]);
    for (int i = load + 1; i < std::min(bb->n_code, load + FARTHEST); ++i) {
        const cattr *c = bb->code[i];
        if (Get_REMOVED(c)) continue;
        if (Get_OPC(c) == OPC_NULLCHECK && is_same_value(loaded, src1_cattr(c))) return true;
        if (words_of(dest_cattr(c)).overlap(words_of(loaded))) return false;
    }
    return false;
}

bool is_store(const cattr *c) {
    return Is_putfield_cattr(c) || Is_putstatic_cattr(c) ||
           (does(c, P_INDEXES) && does(c, P_CHANGES_ELEMENTS));
}

// What the copy gives a slot.
bool is_plain_copy(const cattr *c) {
    return does(c, P_COPIES | P_MAKES_CONSTANT) && !does(c, P_WIDENS) && Get_UD_SINGLEOPRND(c) &&
           is_local_dunit(dest_cattr(c));
}

// The block may end an innermost loop that could do without its bounds checks.
bool limits_accesses(const methodinformation *minfo, const bbattribute *bb) {
    if (!Is_inloop_bbattr(bb) || Is_invalidloop_bbattr(bb) || bb->nest_level > 0 || bb->n_fwd_entry != 2)
        return false;
    const loopattribute *level = minfo->loop_table[bb->loop_id]->inner[0];
    const std::span blocks(level->bb_table, level->n_bb);
    const auto is_within = [&](int id) {
        return std::find(blocks.begin(), blocks.end(), minfo->bb_table[id]) != blocks.end();
    };
    return is_within(bb->fwd_entry[0]) != is_within(bb->fwd_entry[1]) && has_only_checks(minfo, level);
}

void note_limits(const Walk &w, const bbattribute *bb, const cattr *branch) {
    if (Get_OPC(branch) != OPC_ICMP2) return;
    for (const dunit *operand : {src1_cattr(branch), src2_cattr(branch)}) {
        const Value value = w.value_of(branch, operand);
        if (value.kind != Value::EXPRESSION) continue;
        exprtable_entry &e = w.g.exprtable[value.number];
        if ((e.opc == OPC_IGETFIELD || e.opc == OPC_IGETSTATIC) && !e.limits)
            e.limits = limits_accesses(w.g.minfo, bb);
    }
}

void walk_block(const Walk &w, const bbattribute *bb) {
    Commoning &g = w.g;
    const int weight = commoning_bb_weight(g.minfo, bb);
    std::fill_n(w.slots, g.n_slots, Value{});
    std::fill_n(w.written, g.n_slots, 0);
    int16_t *found = g.found + g.first_op[bb->bb_id];
    for (int i = 0; i < bb->n_code; ++i) {
        cattr *c = bb->code[i];
        found[i] = NO_EXPR;
        if (Get_REMOVED(c)) continue;
        note_limits(w, bb, c);
        w.note_reads(c);
        const Value stored = is_store(c) ? w.value_of(c, stored_value(c)) : Value{};
        w.forget_changed(c);
        Value result;
        if (Get_OPC(c) == OPC_NULLCHECK) {
            const Value checked = w.value_of(c, src1_cattr(c));
            if (checked.kind == Value::LOCAL && !w.is_slot(checked.number))
                found[i] = found_local(checked.number);
        } else if (is_plain_copy(c)) {
            result = w.value_of(c, src1_cattr(c));
        } else if (is_candidate(c)) {
            found[i] = enter_exprtable(w, c, weight);
            if (found[i] >= 0) {
                result = {Value::EXPRESSION, Get_type_dunit(dest_cattr(c)), found[i]};
                exprtable_entry &e = g.exprtable[found[i]];
                e.may_be_null |= e.member && !has_null_check_behind(bb, i);
            }
        } else if (is_store(c)) {
            found[i] = enter_store(w, c, stored, weight);
        }
        const LocalWords written = words_of(dest_cattr(c));
        if (written.n == 0) continue;
        w.write(written);
        if (!w.is_slot(written.first) || result.kind == Value::UNKNOWN) continue;
        const bool survives = result.kind == Value::EXPRESSION
                                  ? !depends_on(g, g.exprtable[result.number], written)
                                  : !result.words().overlap(written);
        if (survives) w.slots[written.first - g.first_slot] = result;
    }
}

// ================ The choice

bool is_int_field(const exprtable_entry &e) { return e.opc == OPC_IGETFIELD || e.opc == OPC_IGETSTATIC; }

// Who loads what has just been stored waits for it, which a register spares. An instruction that changes it
// where it lies costs less.
bool waits_for_store(const exprtable_entry &e) { return e.stored && !e.adjusted; }

// More values than these would take the registers from each other.
void find_room_for_stored(Commoning &g) {
    constexpr int MOST_INTS = 4, MOST_FP_VALUES = 5;
    int n_ints = 0, n_fp_values = 0;
    for (const exprtable_entry &e : std::span(g.exprtable, g.n_entries)) {
        if (!e.model || !waits_for_store(e)) continue;
        n_ints += is_int_field(e);
        n_fp_values += is_fp_type(e.type);
    }
    g.keeps_stored_ints = n_ints <= MOST_INTS;
    g.keeps_stored_fp = n_fp_values <= MOST_FP_VALUES;
}

// An operand in memory costs no more than one in a register: array lengths, ints in fields, and what the x87
// unit adds or multiplies, unless it has just been stored, or is the result of two such values. But only a
// limit that stays the same frees a loop of its bounds checks.
bool is_cheap(const Commoning &g, const exprtable_entry &e) {
    if (is_int_field(e)) return !e.limits && !(g.keeps_stored_ints && waits_for_store(e));
    if (e.opc == OPC_ARRAYLENGTH) return true;
    const bool takes_long =
        e.subop == OP_DIV || e.subop > OP_MIN ||
        (e.opc == OPC_DOP2 && e.src[0].kind == Value::EXPRESSION && e.src[1].kind == Value::EXPRESSION);
    return is_fp_type(e.type) && !(g.keeps_stored_fp && e.stored) &&
           !((e.opc == OPC_FOP2 || e.opc == OPC_DOP2 || e.opc == OPC_FOP1 || e.opc == OPC_DOP1) &&
             takes_long);
}

bool is_field(const exprtable_entry &e) { return e.member; }

// Narrows a fault down: the variable says in hexadecimal which of several things may be done, the first one
// in its highest bit, all from the last one on in its lowest.
struct Mask {
    const char *variable;
    const char *text = std::getenv(variable);

    uint32_t value() const {
        if (!text) return UINT32_MAX;
        const uint32_t bits = std::strtoul(text, nullptr, 16);
        std::fprintf(stderr, "%s=%08x\n", variable, bits);
        return bits;
    }
    static bool has(uint32_t value, int i) { return value & 0x80000000u >> std::min(i, 31); }
};

// Which of a method's fields may stay in a local while a loop runs.
uint32_t kept_fields(const methodinformation *minfo) {
    static const char *const off = std::getenv("DISABLE_PRIVATIZE");
    static const Mask mask{"PRIVATIZE_MASK"};
    return is_set(minfo, B_NDFPRIVATIZE) || (off && std::atoi(off)) ? 0 : mask.value();
}

// An operation with the operands that the slots stand for, or null.
const cattr *movable_model(const Commoning &g, const exprtable_entry &e) {
    if (!e.model || e.depth > 0 || e.opc == OPC_SIZECHECK || may_raise(e.model)) return nullptr;
    cattr *c = wmem_new<cattr>(g.minfo->wsid_local);
    *c = *e.model;
    if (does(c, P_FOLDS)) c->attr &= ~(CATTR_NOT_NEGATIVE | CATTR_SECOND_NOT_NEGATIVE);
    const int n = Get_UD_FORM(c);
    dunit *operands[] = {src1_cattr(c), src2_cattr(c)};
    for (int i = 0; i < n; ++i)
        if (e.src[i].kind == Value::LOCAL)
            operands[i]->u = {quad_tag(MC_LOCAL, e.src[i].type), {static_cast<uint16_t>(e.src[i].number)}};
    for (int i = 0; i < n; ++i) {
        if (e.src[i].kind == Value::LOCAL) continue;
        if (e.src[i].kind != Value::CONSTANT || e.src[i].type != QTYPE_INT) return nullptr;
        cattr holder{};
        set_int_literal(&holder, src1_cattr(&holder), e.src[i].number);
        operands[i]->u = {quad_tag(MC_LOCAL, QTYPE_INT), {UINT16_MAX}};
        if (!takes_literal(c, operands[i], src1_cattr(&holder))) return nullptr;
        set_int_literal(c, operands[i], e.src[i].number);
    }
    return c;
}

void give_bit(Commoning &g, exprtable_entry &e, int bit) {
    const ExprSet set = expr_bit(bit);
    e.bit = bit;
    g.chosen[bit] = &e;
    if (reads_memory(g, e, false)) g.loads |= set;
    if (reads_memory(g, e, true)) g.awaited |= set;
    if (e.opc == OPC_SIZECHECK) g.checks |= set;
    if (const cattr *model = is_cheap(g, e) ? nullptr : movable_model(g, e)) {
        e.model = model;
        g.movable |= set;
        if (opcode_table[e.opc].properties & P_DEREFERENCES) g.dereferences |= set;
    }
}

void note_uses(Commoning &g, const exprtable_entry &e, ExprSet set) {
    for (const Value &value : e.src) {
        const LocalWords words = value.words();
        for (int i = words.first; i < words.end(); ++i) g.uses_of[i] |= set;
        if (value.kind == Value::EXPRESSION) note_uses(g, g.exprtable[value.number], set);
    }
}

void choose_exprs(Commoning &g) {
    find_room_for_stored(g);
    auto *choices = wmem_new<Choice>(g.minfo->wsid_local, g.n_entries + 1);
    const uint32_t fields = kept_fields(g.minfo);
    const uint32_t left_out = is_set(g.minfo, B_NQCOPYPROPA_CLASSVAR) ? uint32_t{P_READS_STATICS} : 0;
    int n_fields = 0;
    for (int i = 0; i < g.n_entries; ++i) {
        const exprtable_entry &e = g.exprtable[i];
        if (is_field(e) && !Mask::has(fields, n_fields++)) continue;
        if (opcode_table[e.opc].properties & left_out) continue;
        const bool may_leave_loop = e.model && e.depth == 0 && e.weight >= 10;
        choices[i] = {true, !is_cheap(g, e) && (e.n_places > 1 || may_leave_loop)};
    }
    choose_loads_within(g, choices);

    int16_t *best = wmem_new<int16_t>(g.minfo->wsid_local, g.n_entries + 1);
    int n = 0;
    for (int i = 0; i < g.n_entries; ++i)
        if (choices[i].chosen) best[n++] = i;
    if (n > MAX_EXPRS) {
        std::stable_sort(best, best + n,
                         [&](int a, int b) { return g.exprtable[a].weight > g.exprtable[b].weight; });
        for (; n > MAX_EXPRS; --n) choices[best[n - 1]].chosen = false;
    }
    static const Mask mask{"COMMONING_MASK"};
    const uint32_t kept = n > 0 ? mask.value() : 0;
    for (int i = 0; i < n; ++i)
        if (!Mask::has(kept, i)) choices[best[i]].chosen = false;
    leave_those_without_loads(g, choices);
    for (int i = 0; i < n; ++i) {
        if (!choices[best[i]].chosen) continue;
        give_bit(g, g.exprtable[best[i]], g.n_exprtable);
        note_uses(g, g.exprtable[best[i]], expr_bit(g.n_exprtable++));
    }
}

}  // namespace

bool has_prospects(const methodinformation *minfo) {
    constexpr uint32_t VALUES = P_FOLDS | P_READS_FIELDS | P_READS_STATICS | P_READS_ELEMENTS | P_INDEXES |
                                P_CHANGES_FIELDS | P_CHANGES_STATICS;
    int n = minfo->n_loops > 0;
    for (const bbattribute *bb : reachable_blocks(minfo))
        for (const cattr *c : operations(bb)) {
            const Opcode opc = Get_OPC(c);
            if (!does(c, VALUES) || does(c, P_CALLS | P_ENDS_BLOCK) || opc == OPC_IGETFIELD ||
                opc == OPC_IPUTFIELD || opc == OPC_IGETSTATIC || opc == OPC_IPUTSTATIC)
                continue;
            if (++n > 1) return true;
        }
    return false;
}

int create_exprtable(Commoning &g) {
    wpc *pool = g.minfo->wsid_local;
    const Walk walk{g, wmem_new<Value>(pool, g.n_slots + 1), wmem_new<uint8_t>(pool, g.n_slots + 1),
                    wmem_new<uint8_t>(pool, g.minfo->nlocals + 1)};
    for (int i = 0; i < g.n_order; ++i) {
        const bbattribute *bb = g.minfo->bb_table[g.order[i]];
        if (bb->n_code > 0 && !Is_unreach_bbattr(bb)) walk_block(walk, bb);
    }
    choose_exprs(g);
    if (g.n_exprtable > 0 && g.minfo->il_file) {
        print_file(g.minfo->il_file, "\n================== COMMONING LOG %s(%s) ==============\n",
                   g.minfo->mb->fb.name, g.minfo->mb->fb.clazz->name);
        for (int i = 0; i < g.n_exprtable; ++i) print_exprtable_entry(g, *g.chosen[i]);
    }
    return g.n_exprtable;
}

Changes changes_of(const Commoning &g, const cattr *c) {
    Changes changes{};
    if (forgets_all(c))
        changes.before = ~ExprSet{0};
    else if (const int changed = memory_changed(c))
        for (int i : exprs(g.loads))
            if (is_changed(g, c, changed, *g.chosen[i])) changes.before |= expr_bit(i);
    const LocalWords words = words_of(dest_cattr(c));
    for (int i = words.first; i < words.end(); ++i) changes.by_result |= g.uses_of[i];
    return changes;
}

// Loads must not fault, nor read what a check has not passed yet.
ExprSet barred_by(const Commoning &g, const cattr *c, int checked_local) {
    if (Get_OPC(c) == OPC_NULLCHECK) {
        if (checked_local < 0) return g.dereferences;
        ExprSet set = 0;
        for (int i : exprs(g.dereferences))
            if (g.chosen[i]->src[0].number == checked_local) set |= expr_bit(i);
        return set;
    }
    const ExprSet loads = g.movable & (g.loads | g.dereferences);
    if (Get_OPC(c) == OPC_SIZECHECK) {
        ExprSet set = 0;
        for (int i : exprs(loads))
            if (opcode_table[g.chosen[i]->opc].properties & P_READS_ELEMENTS) set |= expr_bit(i);
        return set;
    }
    return may_raise(c) || does(c, P_GUARDS_FIELDS | P_GUARDS_ELEMENTS | P_GUARDS_REFERENCE) ? loads : 0;
}

void print_exprtable_entry(const Commoning &g, const exprtable_entry &e) {
    static constexpr char kinds[] = "-LCPE";
    FILE *il = g.minfo->il_file;
    print_file(il, "%3d: %-12s", static_cast<int>(&e - g.exprtable), opc_name_table[e.opc] + 4);
    print_file(il, " %2d", e.subop);
    for (const Value &value : e.src)
        if (value.kind != Value::UNKNOWN) print_file(il, " %c%d", kinds[value.kind], value.number);
    if (e.member) print_file(il, " %s", static_cast<const fieldblock *>(e.member)->name);
    print_file(il, "  (weight %d, bit %d)\n", e.weight, e.bit);
}
