// Operations become nodes.
//
// The blocks of the region are run once, over a model of the operand stack and a table with the value of each
// slot: of each local, and of each kind of memory. A load of a local makes no node: it stands for what was
// stored there. An operation that computes what another one has computed, from the same operands and the same
// contents of memory, shares its node. Where ways with different values meet, a node of its own stands for
// the value.
//
// Another thread may write between two readings of the same memory. They share a node only where the first
// one's result will take the place of the second, so that all that is made of a node comes from one reading.

#include <algorithm>
#include <cstring>
#include <span>

#include "ir/effects.h"
#include "loops/dag/dag.h"
#include "memory/bits.h"
#include "memory/pool.h"

namespace {

constexpr int ALL_LEVELS = INT16_MAX;
constexpr int MOST_OPERATIONS = 4096, MOST_TABLE_ENTRIES = 0x20000;

// Kinds of elements: the type nibbles IALOAD_OP_, and around them longs, floats and doubles.
constexpr int LONG_ELEMENTS = 0, FLOAT_ELEMENTS = 7, DOUBLE_ELEMENTS = 8, N_ELEMENT_KINDS = 9;

struct StackValue {
    DAGnodeT *node;  // null: from before the block
    int32_t words;
    int32_t first, last;  // operations that do nothing but make it; -1: others stand among them
};

struct Builder {
    nodepool *np;
    wpc *pool;
    int32_t *place;           // of a block in the graph, by its number; -1: outside the region
    const void **fields;      // that the region names
    DAGlistT *same_hash[64];  // nodes that others may share

    // ---- the block that is being run
    dag_block *block;
    DAGnodeT **table;  // by slot
    StackValue *stack;
    int32_t depth;
};

// ---- What an operation changes

bool is_field_access(const cattr *c) { return opc_within(c, OPC_IGETFIELD, OPC_APUTSTATIC); }

// Creating an object and reaching a static field do, once.
bool runs_initialiser(const cattr *c) {
    if (Is_UnResolve(c)) return does(c, P_NAMES_ENTRY);
    if (Get_OPC(c) == OPC_NEW) return !is_initialized(static_cast<const ClassClass *>(c->resolved));
    if (!Is_getstatic_cattr(c) && !Is_putstatic_cattr(c)) return false;
    return !is_initialized(static_cast<const fieldblock *>(c->resolved)->clazz);
}

bool changes_all_memory(const cattr *c) {
    const int changed = memory_changed(c);
    return changed == MEMORY_ALL || (changed && !does(c, P_INDEXES) && !is_field_access(c)) ||
           runs_initialiser(c);
}

// Of an access to a field or element.
int memory_slot(const Builder &b, const cattr *c) {
    const int elements = b.np->nlocals, n_fields = b.np->n_slots - elements - N_ELEMENT_KINDS;
    if (is_field_access(c))
        return elements + N_ELEMENT_KINDS +
               (std::find(b.fields, b.fields + n_fields, c->resolved) - b.fields);
    switch (does(c, P_LOADS) ? opcode_table[Get_OPC(c)].pushes[0] : opcode_table[Get_OPC(c)].pops[2]) {
        case 'J':
            return elements + LONG_ELEMENTS;
        case 'F':
            return elements + FLOAT_ELEMENTS;
        case 'D':
            return elements + DOUBLE_ELEMENTS;
        default:
            return elements + Get_TYPE(c);
    }
}

// Calls visit(slot) for each that has another value after the operation.
template <typename Visit>
void for_each_changed_slot(const Builder &b, const cattr *c, Visit visit) {
    if (Is_store_cattr(c) || Get_OPC(c) == OPC_IINC) {
        visit(c->index);
        if (stack_words(opcode_table[Get_OPC(c)].pops) == 2) visit(c->index + 1);
    } else if (changes_all_memory(c)) {
        for (int slot = b.np->nlocals; slot < b.np->n_slots; ++slot) visit(slot);
    } else if (memory_changed(c)) {
        visit(memory_slot(b, c));
    }
}

// ---- Nodes

constexpr DagType type_of(char kind) {
    return kind == 'I'   ? INT_dagtype
           : kind == 'J' ? LONG_dagtype
           : kind == 'F' ? FLOAT_dagtype
           : kind == 'D' ? DOUBLE_dagtype
                         : OBJECT_dagtype;
}

void push(wpc *pool, DAGlistT *&list, DAGnodeT *node) {
    auto *cell = wmem_new<DAGlistT>(pool);
    *cell = {node, list};
    list = cell;
}

DAGnodeT *new_node(Builder &b, int opc, cattr *record, std::span<const StackValue> args) {
    auto *node = wmem_new<DAGnodeT>(b.pool);
    node->id = b.np->n_node++;
    node->opc = opc;
    node->type = NO_dagtype;
    node->record = record;
    node->bcidx = node->oprnd = node->cacheidx = -1;
    node->nargs = args.size();
    node->args = wmem_new<DAGnodeT *>(b.pool, args.size());
    for (int i = 0; i < node->nargs; ++i) {
        node->args[i] = args[i].node;
        if (args[i].node) push(b.pool, args[i].node->refs, node);
    }
    push(b.pool, b.np->nodes, node);
    return node;
}

// What a slot holds where the region or a block is entered.
DAGnodeT *new_entry_value(Builder &b, int opc, int slot, bbattribute *bb) {
    DAGnodeT *node = new_node(b, opc, nullptr, {});
    node->bbattr = bb;
    node->nest = opc == OPC_MERGEDSTORE ? bb->nest_level : ALL_LEVELS;
    node->attr = DNODE_STORE;
    node->oprnd = slot;
    if (slot < b.np->nlocals) node->cacheidx = slot;
    return node;
}

bool is_same_operation(const DAGnodeT *node, const bbattribute *bb, const cattr *c) {
    const cattr *other = node->record;
    if ((c->attr & (CATTR_OPCODE | CATTR_TYPE)) != (other->attr & (CATTR_OPCODE | CATTR_TYPE))) return false;
    if (is_field_access(c)) return c->resolved == other->resolved;
    if (does(c, P_NAMES_ENTRY) && bb->clazz != node->bbattr->clazz) return false;
    return c->index32 == other->index32 && c->op1 == other->op1 && Get_IMM32(c) == Get_IMM32(other);
}

// The same whenever it is done again with the same operands and the same memory.
bool is_pure(const cattr *c) {
    return *opcode_table[Get_OPC(c)].pushes && !does(c, P_CALLS | P_ENTERS_RUNTIME) && !memory_changed(c) &&
           !runs_initialiser(c);
}

DAGnodeT *find_same(const Builder &b, const DAGlistT *list, const cattr *c, std::span<const StackValue> args,
                    const DAGnodeT *memory, int i) {
    const auto is_operand = [](const DAGnodeT *node, const StackValue &arg) {
        return arg.node && node == arg.node;
    };
    for (; list; list = list->next) {
        DAGnodeT *node = list->node;
        if (node->memory == memory && (!memory || Is_at_hand(b.np, node, b.block->bb, i)) &&
            is_same_operation(node, b.block->bb, c) &&
            std::equal(node->args, node->args + node->nargs, args.begin(), args.end(), is_operand))
            return node;
    }
    return nullptr;
}

// ---- Exceptions

bool is_not_null(const Builder &b, const DAGnodeT *node) {
    const methodinformation *minfo = b.np->minfo;
    if (!node) return false;
    if (node->record) return Get_OPC(node->record) == OPC_NEW || Get_OPC(node->record) == OPC_SCONST;
    return node->oprnd == 0 && !is_static(minfo->mb) && !Is_attr_minfo(minfo, Method_Attr_update_this_object);
}

bool may_divide_by_zero(const cattr *c, std::span<const StackValue> args) {
    if (Get_OPC(c) != OPC_IOP2 && Get_OPC(c) != OPC_LOP2) return false;
    if (Get_SUBOP(c) != OP_DIV && Get_SUBOP(c) != OP_REM) return false;
    const DAGnodeT *divisor = args[1].node;
    return !divisor || divisor->opc != OPC_ICONST || Get_IMM32(divisor->record) == 0;
}

// Wherever it is done: checks may be needless where the operation stands.
bool may_raise(const Builder &b, const cattr *c, std::span<const StackValue> args) {
    if (changes_all_memory(c) || does(c, P_CALLS | P_ENTERS_RUNTIME)) return true;
    if (Get_OPC(c) == OPC_CHECKCAST || Get_OPC(c) == OPC_AASTORE || may_divide_by_zero(c, args)) return true;
    return does(c, P_INDEXES) || (does(c, P_DEREFERENCES) && !is_not_null(b, args[0].node));
}

// ---- The operand stack

// The topmost values, of so many words together. What is missing comes from before the block, in single
// words.
bool take(Builder &b, int words, std::span<StackValue> values, int *n) {
    int at = values.size();
    while (words > 0 && at > 0) {
        values[--at] = b.depth > 0 ? b.stack[--b.depth] : StackValue{nullptr, 1, -1, -1};
        words -= values[at].words;
    }
    *n = values.size() - at;
    std::copy(values.begin() + at, values.end(), values.begin());
    return words == 0;
}

void put(Builder &b, std::span<const StackValue> values) {
    for (const StackValue &value : values) b.stack[b.depth++] = value;
}

// DUP and its kind put a copy of the topmost words below the next ones.
struct Shuffle {
    Opcode opc;
    int8_t top, below, copies;
};
constexpr Shuffle shuffles[] = {
    {OPC_POP, 1, 0, 0},   {OPC_POP2, 2, 0, 0},   {OPC_DUP, 1, 0, 2},
    {OPC_DUP2, 2, 0, 2},  {OPC_DUPX1, 1, 1, 2},  {OPC_DUP2X1, 2, 1, 2},
    {OPC_DUPX2, 1, 2, 2}, {OPC_DUP2X2, 2, 2, 2}, {OPC_SWAP, 1, 1, 1},
};

const Shuffle *shuffle_of(const cattr *c) {
    const auto *found = std::find_if(std::begin(shuffles), std::end(shuffles),
                                     [c](const Shuffle &s) { return s.opc == Get_OPC(c); });
    return found == std::end(shuffles) ? nullptr : found;
}

bool move_operands(Builder &b, const Shuffle &shuffle) {
    StackValue top[2], below[2];
    int n_top, n_below;
    if (!take(b, shuffle.top, top, &n_top) || !take(b, shuffle.below, below, &n_below)) return false;
    for (StackValue &value : top) value.first = -1;
    for (StackValue &value : below) value.first = -1;
    if (shuffle.copies > 0) put(b, {top, top + n_top});
    put(b, {below, below + n_below});
    if (shuffle.copies > 1) put(b, {top, top + n_top});
    return true;
}

// One value of a known kind.
bool pop_value(Builder &b, int words, StackValue *value) {
    StackValue parts[2];
    int n;
    if (!take(b, words, parts, &n)) return false;
    if (n == 1) return *value = parts[0], true;
    *value = {nullptr, words, -1, -1};
    return !parts[0].node && !parts[1].node;
}

constexpr int MOST_ARGUMENTS = 256;

// Words that the record says it takes, -1: it has values of known kinds.
int n_words_taken(const cattr *c) {
    if (Is_invoke_cattr(c)) return Get_INVOKE_ARGS(c);
    if (Get_OPC(c) == OPC_POPN) return c->index;
    return Get_OPC(c) == OPC_MULTIANEWARRAY ? c->index2 : -1;
}

// An increment has the local's value as its operand.
bool take_arguments(Builder &b, const cattr *c, std::span<StackValue> args, int *n) {
    if (Get_OPC(c) == OPC_IINC) return args[0] = {b.table[c->index], 1, -1, -1}, *n = 1, true;
    if (const int words = n_words_taken(c); words >= 0) return take(b, words, args, n);
    const char *pops = opcode_table[Get_OPC(c)].pops;
    *n = std::strlen(pops);
    for (int i = *n; i-- > 0;)
        if (!pop_value(b, pops[i] == 'J' || pops[i] == 'D' ? 2 : 1, &args[i])) return false;
    return true;
}

// Where the operations begin that do nothing but make the operands of operation `i`, -1: there are others.
int first_of(const Builder &b, std::span<const StackValue> args, int i) {
    const auto adjoin = [&b](int last, int next) {
        while (last + 1 < next && Is_nop_cattr(b.block->bb->code[last + 1])) ++last;
        return last + 1 == next;
    };
    for (int k = args.size(); k-- > 0; i = args[k].first)
        if (args[k].first < 0 || !adjoin(args[k].last, i)) return -1;
    return i;
}

// ---- Operations

// What is known of a local is the value that was stored.
bool load_local(Builder &b, const cattr *c, int i) {
    DAGnodeT *node = b.table[c->index];
    if (node->record && Is_store_cattr(node->record) && node->args[0]) node = node->args[0];
    const DagType type = type_of(*opcode_table[Get_OPC(c)].pushes);
    if (node->type == NO_dagtype) node->type = type;
    b.block->code[i].node = node;
    b.block->code[i].n_making = 1;
    b.stack[b.depth++] = {node, type > 12 ? 2 : 1, i, i};
    return node->type == type;
}

void note_changes(Builder &b, const cattr *c, DAGnodeT *node) {
    for_each_changed_slot(b, c, [&](int slot) {
        if (!Is_store_dnode(node)) node->oprnd = slot;
        node->attr |= DNODE_STORE;
        b.table[slot] = node;
    });
    if (node->oprnd >= 0 && node->oprnd < b.np->nlocals) node->cacheidx = node->oprnd;
}

// `n_making` as in `dag_operation`: a reading that nothing can replace is one of its own.
DAGnodeT *find_or_make(Builder &b, cattr *c, std::span<const StackValue> args, int i, int n_making) {
    DAGnodeT *memory = memory_read(c) ? b.table[memory_slot(b, c)] : nullptr;
    const bool repeats = is_pure(c), shares = repeats && (!memory || n_making > 0);
    DAGlistT *&list =
        b.same_hash[(Get_OPC(c) * 7 + c->index + (args.empty() || !args[0].node ? 0 : args[0].node->id)) %
                    64];
    if (shares)
        if (DAGnodeT *node = find_same(b, list, c, args, memory, i)) return node;

    DAGnodeT *node = new_node(b, Get_OPC(c), c, args);
    node->bbattr = b.block->bb;
    node->bcidx = i;
    node->memory = memory;
    node->nest = b.block->bb->nest_level;
    if (repeats) {  // replaced or not: a loop that asks for it may be waiting
        node->nest = memory ? memory->nest : ALL_LEVELS;
        for (const StackValue &arg : args)
            node->nest = std::min<int>(node->nest, arg.node ? arg.node->nest : b.block->bb->nest_level);
    }
    if (shares) {
        push(b.pool, list, node);
        node->attr |= DNODE_PURE;
        if (args.empty() && !memory) node->attr |= DNODE_LEAF;
    }
    if (may_raise(b, c, args)) node->attr |= DNODE_EXCEPTIONABLE;
    note_changes(b, c, node);
    return node;
}

// Operations whose operands, results or locals are not those that the table names.
bool is_unusual(const cattr *c) {
    if (Get_OPC(c) == OPC_OTHERS) return Is_ret_cattr(c);
    if (Get_OPC(c) == OPC_GOTO) return Get_TYPE(c) != 0;
    if (Get_OPC(c) == OPC_SYNCENTER || Get_OPC(c) == OPC_SYNCEXIT || Get_OPC(c) == OPC_ANYINVOKE) return true;
    const OpcodeRow &op = opcode_table[Get_OPC(c)];
    return (*op.pops == '?' && n_words_taken(c) < 0) || *op.pushes == '?';
}

bool run_operation(Builder &b, cattr *c, int i) {
    if (Get_REMOVED(c) || Is_nop_cattr(c)) return true;
    if (is_unusual(c)) return false;
    if (Get_OPC(c) == OPC_GOTO) return true;
    if (Is_load_cattr(c)) return load_local(b, c, i);
    if (const Shuffle *shuffle = shuffle_of(c)) return move_operands(b, *shuffle);

    StackValue values[MOST_ARGUMENTS];
    int n = 0;
    if (Get_OPC(c) != OPC_OTHERS && !take_arguments(b, c, values, &n)) return false;
    const std::span<const StackValue> args(values, n);
    const int first = first_of(b, args, i), n_making = first < 0 ? 0 : i - first + 1;
    DAGnodeT *node = find_or_make(b, c, args, i, n_making);
    b.block->code[i].node = node;
    const char *pushes = opcode_table[Get_OPC(c)].pushes;
    if (Is_store_cattr(c)) node->type = type_of(*opcode_table[Get_OPC(c)].pops);  // a pad may load the local
    if (Get_OPC(c) == OPC_OTHERS || !*pushes) return true;
    node->type = type_of(*pushes);
    b.block->code[i].n_making = n_making;
    b.stack[b.depth++] = {node, size_dnode(node), first, i};
    return true;
}

bool run_block(Builder &b, dag_block &block) {
    const bbattribute *bb = block.bb;
    b.block = &block;
    b.depth = 0;
    block.code = wmem_new<dag_operation>(b.pool, bb->n_code);
    block.fin_table = wmem_new<DAGnodeT *>(b.pool, b.np->n_slots);
    b.table = std::copy_n(block.ini_table, b.np->n_slots, block.fin_table) - b.np->n_slots;
    for (int i = 0; i < bb->n_code; ++i)
        if (!run_operation(b, bb->code[i], i)) return false;
    return true;
}

// ---- Blocks

// The edge leads from inside a level back to its first block.
bool closes_round(const loopinformation *loop, const bbattribute *from, int to) {
    for (int k = from->nest_level; k < loop->nest_level; ++k)
        if (loop->inner[k]->ent == to) return true;
    return false;
}

// Calls visit(number) for each successor in the region.
template <typename Visit>
void for_each_successor(const Builder &b, const bbattribute *bb, Visit visit) {
    for (int i = 0; i < bb->n_fwd_entry; ++i)
        if (b.place[bb->fwd_entry[i]] >= 0) visit(bb->fwd_entry[i]);
}

// Each block comes after those that lead to it. False: the loop has a second way in.
bool order_blocks(Builder &b) {
    nodepool *np = b.np;
    const loopattribute *outer = np->loop->outer;
    auto *pending = wmem_new<int32_t>(b.pool, np->minfo->n_bb);
    const std::span all(outer->bb_table, outer->n_bb);
    const auto for_each_way_on = [&](const bbattribute *bb, auto visit) {
        for_each_successor(b, bb, [&](int to) {
            if (!closes_round(np->loop, bb, to)) visit(to);
        });
    };
    for (const bbattribute *bb : all) b.place[bb->bb_id] = 0;
    for (const bbattribute *bb : all) for_each_way_on(bb, [&](int to) { ++pending[to]; });
    int n = 0;
    np->blocks[n++].bb = outer->bwd_entry;
    for (int i = 0; i < n; ++i) {
        b.place[np->blocks[i].bb->bb_id] = i;
        for_each_way_on(np->blocks[i].bb, [&](int to) {
            if (--pending[to] == 0) np->blocks[n++].bb = np->minfo->bb_table[to];
        });
    }
    return n == outer->n_bb;
}

// The fields that the region names, and for each level the slots that change in it.
void find_slots(Builder &b) {
    nodepool *np = b.np;
    const std::span blocks(np->blocks, np->n_blocks);
    int n = 0, n_code = 0;
    for (const dag_block &block : blocks) n_code += block.bb->n_code;
    b.fields = wmem_new<const void *>(b.pool, n_code + 1);
    for (const dag_block &block : blocks) {
        for (const cattr *c : operations(block.bb)) {
            if (!is_field_access(c) || std::find(b.fields, b.fields + n, c->resolved) != b.fields + n)
                continue;
            b.fields[n++] = c->resolved;
        }
    }
    np->n_slots = np->nlocals + N_ELEMENT_KINDS + n;

    const int n_levels = np->loop ? np->loop->nest_level : 0;
    np->changed = wmem_new<uint32_t *>(b.pool, n_levels + 1);
    for (int k = 0; k < n_levels; ++k) np->changed[k] = wmem_new<uint32_t>(b.pool, bit_words(np->n_slots));
    for (const dag_block &block : blocks)
        for (const cattr *c : operations(block.bb))
            for_each_changed_slot(b, c, [&](int slot) {
                for (int k = block.bb->nest_level; k < n_levels; ++k) set_bit(np->changed[k], slot);
            });
}

// ---- Where ways meet

bool is_merged_in(const DAGnodeT *node, const bbattribute *bb) {
    return node->opc == OPC_MERGEDSTORE && node->bbattr == bb;
}

void merge(Builder &b, dag_block &block, int slot) {
    DAGnodeT *&value = block.ini_table[slot];
    if (is_merged_in(value, block.bb)) return;
    value = new_entry_value(b, OPC_MERGEDSTORE, slot, block.bb);
    value->args = wmem_new<DAGnodeT *>(b.pool, block.bb->n_bwd_entry);
}

void propagate_to_successor(Builder &b, const dag_block &from, dag_block &to) {
    const int n_slots = b.np->n_slots;
    if (!to.ini_table) {
        to.ini_table = wmem_new<DAGnodeT *>(b.pool, n_slots);
        std::copy_n(from.fin_table, n_slots, to.ini_table);
        return;
    }
    for (int slot = 0; slot < n_slots; ++slot)
        if (to.ini_table[slot] != from.fin_table[slot]) merge(b, to, slot);
}

// What changes in a loop has a value of its own in each round.
void enter_levels(Builder &b, dag_block &block) {
    const loopinformation *loop = b.np->loop;
    for (int k = 0; loop && k < loop->nest_level; ++k) {
        if (loop->inner[k]->bwd_entry != block.bb) continue;
        for (int slot = 0; slot < b.np->n_slots; ++slot)
            if (get_bit(b.np->changed[k], slot)) merge(b, block, slot);
    }
}

// All values that meet become operands, those of later rounds, too.
void link_merged_values(Builder &b) {
    const auto link = [&](const dag_block &to, DAGnodeT *const *values) {
        for (int slot = 0; slot < b.np->n_slots; ++slot) {
            DAGnodeT *node = to.ini_table[slot];
            if (!is_merged_in(node, to.bb)) continue;
            node->args[node->nargs++] = values[slot];
            push(b.pool, values[slot]->refs, node);
        }
    };
    link(b.np->blocks[0], b.np->entry_table);
    for (const dag_block &from : std::span(b.np->blocks, b.np->n_blocks))
        for_each_successor(b, from.bb, [&](int to) { link(b.np->blocks[b.place[to]], from.fin_table); });
}

// ---- Regions

bool build(Builder &b) {
    nodepool *np = b.np;
    find_slots(b);
    if (np->n_slots * np->n_blocks > MOST_TABLE_ENTRIES) return false;
    b.stack = wmem_new<StackValue>(b.pool, np->minfo->maxstack + 8);

    dag_block &first = np->blocks[0];
    np->entry_table = wmem_new<DAGnodeT *>(b.pool, np->n_slots);
    for (int slot = 0; slot < np->n_slots; ++slot)
        np->entry_table[slot] = new_entry_value(b, OPC_EXTSTORE, slot, first.bb);
    first.ini_table = wmem_new<DAGnodeT *>(b.pool, np->n_slots);
    std::copy_n(np->entry_table, np->n_slots, first.ini_table);
    for (int i = 0; i < np->n_blocks; ++i) {
        dag_block &block = np->blocks[i];
        np->n_cattr += block.bb->n_code;
        enter_levels(b, block);
        if (!run_block(b, block)) return false;
        for_each_successor(b, block.bb, [&](int to) {
            if (b.place[to] > i) propagate_to_successor(b, block, np->blocks[b.place[to]]);
        });
    }
    if (np->loop) link_merged_values(b);
    return true;
}

Builder start(methodinformation *minfo, nodepool *np, const loopinformation *loop, int n_blocks) {
    Builder b{};
    b.np = np;
    b.pool = minfo->wsid_local;
    b.place = wmem_new<int32_t>(b.pool, minfo->n_bb);
    std::fill_n(b.place, minfo->n_bb, -1);
    *np = {};
    np->minfo = minfo;
    np->loop = loop;
    np->nlocals = minfo->nlocals;
    np->n_blocks = n_blocks;
    np->blocks = wmem_new<dag_block>(b.pool, n_blocks);
    return b;
}

}  // namespace

bool gen_bbdag(methodinformation *minfo, nodepool *np, bbattribute *bb) {
    Builder b = start(minfo, np, nullptr, 1);
    if (bb->n_code > MOST_OPERATIONS) return false;
    np->blocks[0].bb = bb;
    return build(b);
}

bool gen_looprange_dag(methodinformation *minfo, nodepool *np, const loopinformation *loop,
                       const dominators &dominated) {
    const loopattribute *outer = loop->outer;
    Builder b = start(minfo, np, loop, outer->n_bb);
    np->dominated = dominated;
    int n_code = 0;
    for (int i = 0; i < outer->n_bb; ++i) n_code += outer->bb_table[i]->n_code;
    return n_code <= MOST_OPERATIONS && order_blocks(b) && build(b);
}
