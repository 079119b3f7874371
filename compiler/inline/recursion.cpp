// A method that ends by calling itself begins anew instead.
//
// The arguments of such a call become the parameters, and the way leads back to the method's beginning: no
// frame, no return. Where the result only takes part in a sum (`return n + f(n - 1)`), each round adds its
// part to a local, and every return adds that to its value.
//
// Endless recursion must still overflow the stack. So the method needs a way to a return on which it does not
// call itself, and every so many rounds the call is a call: it stays beside the jump. There it is at hand for
// the day on which a loaded class overrides the method, too. The receiver must be the method's own.
//
// One or two further calls of itself may stand in a short method that raises nothing (`f(n - 2) + f(n - 1)`).
// The planner then takes the method into these calls several times over: one frame holds a nest of loops,
// which share one count of rounds. They need none where a parameter comes closer to a limit in each round.
//
// The tables of the method are in order afterwards; the calls that are left are still on `callee_list`.

#include <algorithm>
#include <iterator>

#include "bytecode/bytecode.h"
#include "hierarchy/hierarchy.h"
#include "inline/inliner.h"
#include "ir/block_numbers.h"
#include "ir/effects.h"
#include "memory/pool.h"
#include "graph/graph.h"
#include "trace/trace.h"

namespace {

// What happens between the call and the return: (below +- result) +- beside.
struct Sum {
    const cattr *below;   // the operation on the result and the value that lay below the arguments; or null
    const cattr *beside;  // a local or constant; or null
    const cattr *added;   // the operation on it
    const cattr *end;     // the return
};

struct LastCall {
    mlist *site;
    Sum sum;
};

struct Recursion {
    methodinformation *minfo;
    inline_body own;
    const int32_t *height;  // of the operand stack where a block begins
    bool is_long;
    int sum, sign;  // locals: what was added so far, and 1 or -1 for what comes; -1: not needed
};

bool is_self(const mlist *site) { return site->attr & CALL_SELF; }

// ---- Which methods

// Blocks that can be reached from the first one without passing a closed one; 1 for each.
template <typename IsClosed>
const uint8_t *reachable_from(const methodinformation *m, int first, IsClosed is_closed) {
    auto *seen = wmem_new<uint8_t>(m->wsid_local, m->n_bb);
    auto *work = wmem_new<int32_t>(m->wsid_local, m->n_bb);
    int n = 0;
    const auto reach = [&](int number) {
        if (!seen[number] && !is_closed(m->bb_table[number])) seen[number] = 1, work[n++] = number;
    };
    reach(first);
    while (n > 0) {
        const bbattribute *bb = m->bb_table[work[--n]];
        for (int i = 0; i < bb->n_fwd_entry; ++i) reach(bb->fwd_entry[i]);
    }
    return seen;
}

// The exit can be reached without a call of the method itself.
bool returns_by_itself(const methodinformation *m) {
    const auto calls_itself = [m](const bbattribute *bb) {
        for (const mlist *site = m->callee_list; site; site = site->next)
            if (is_self(site) && site->bb == bb) return true;
        return bb->n_code > 0 && Is_athrow_cattr(last_code_bbattr(bb));
    };
    return reachable_from(m, 1, calls_itself)[m->n_bb - 1];
}

bool may_begin_anew(const methodinformation *m) {
    return m->mb->exception_table_length == 0 && m->n_jsr_entry == 0 && !Is_transfer_point_minfo(m) &&
           (is_static(m->mb) || !Is_attr_minfo(m, Method_Attr_update_this_object));
}

// Nothing in a round shows that frames are missing, and it is short. Accesses still make their checks
// themselves.
bool is_quiet(const methodinformation *m) {
    constexpr int LARGEST_ROUND = 60;
    if (m->n_code > LARGEST_ROUND) return false;
    for (const bbattribute *bb : reachable_blocks(m))
        for (int i = 0; i < bb->n_code; ++i) {
            const cattr *c = bb->code[i];
            const bool is_own_call = Is_invoke_cattr(c) && c->resolved == m->mb;
            if (is_own_call) continue;
            if (raises_of(c) != RAISES_NOTHING || does(c, P_DEREFERENCES) || Is_call_cattr(c)) return false;
        }
    return true;
}

// ---- Which calls

// The operations from the call to the return, empty ones and jumps left out. Returns their number, or 0 when
// it is not a return that ends them.
int what_follows(const methodinformation *m, const mlist *site, const cattr **found, int most) {
    constexpr int MOST_BLOCKS = 4;
    const bbattribute *bb = site->bb;
    for (int n = 0, i = site->bcidx + 1, n_blocks = 0; n_blocks < MOST_BLOCKS; ++n_blocks, i = 0) {
        for (; i < bb->n_code; ++i) {
            const cattr *c = bb->code[i];
            if (Is_nop_cattr(c) || Get_OPC(c) == OPC_GOTO) continue;
            if (n == most) return 0;
            found[n++] = c;
            if (Is_return_cattr(c)) return n;
        }
        if (bb->n_fwd_entry != 1) return 0;
        bb = m->bb_table[bb->fwd_entry[0]];
    }
    return 0;
}

bool adds(const cattr *c) {
    const int opc = Get_OPC(c);
    return (opc == OPC_IOP2 || opc == OPC_LOP2) && (c->index == OP_ADD || c->index == OP_SUB);
}

bool is_int_or_long(const cattr *c) {
    const int opc = Get_OPC(c);
    return opc == OPC_ILOAD || opc == OPC_LLOAD || opc == OPC_ICONST || opc == OPC_LCONST;
}

// False: more happens to the result than a sum.
bool read_sum(const methodinformation *m, const mlist *site, Sum *sum) {
    const cattr *c[4];
    const int n = what_follows(m, site, c, std::size(c));
    *sum = {};
    int i = 0;
    if (i < n - 1 && adds(c[i])) sum->below = c[i++];
    if (i < n - 2 && is_int_or_long(c[i]) && adds(c[i + 1]))
        sum->beside = c[i], sum->added = c[i + 1], i += 2;
    if (n == 0 || i != n - 1) return false;
    sum->end = c[i];
    return true;
}

bool needs_guard(const cattr *invoke) {
    return Get_INVOKE_OP(invoke) == INVOKE_OP_VIRTUAL || Get_INVOKE_OP(invoke) == INVOKE_OP_VIRTUAL_QUICK_W;
}

// A virtual call reaches this very method as long as no loaded class overrides it.
bool is_bound(const methodinformation *m, const cattr *invoke) {
    switch (Get_INVOKE_OP(invoke)) {
        case INVOKE_OP_STATIC:
        case INVOKE_OP_STATIC_QUICK:
        case INVOKE_OP_NONVIRTUAL_QUICK:
            return true;
        case INVOKE_OP_VIRTUAL:
        case INVOKE_OP_VIRTUAL_QUICK_W:
            return !(option_word_a & A_NVINLINING) &&
                   (option_word_b & B_NCHA || IsDirectBind(m, m->mb) == m->mb);
        default:
            return false;
    }
}

int height_at(const Recursion &r, const mlist *site) {
    int height = r.height[site->bb->bb_id];
    for (int i = 0; i < site->bcidx; ++i) {
        const StackEffect effect = stack_effect(site->bb->code[i]);
        height += effect.pushes - effect.pops;
    }
    return height;
}

// The call may become a jump. Fills `sum` and the site's parameters.
bool is_last_act(const Recursion &r, mlist *site, Sum *sum) {
    methodinformation *m = r.minfo;
    if (!is_bound(m, site->bb->code[site->bcidx]) || !read_sum(m, site, sum)) return false;
    if ((sum->below || sum->beside) && is_set(m, A_NEXTTAILREC)) return false;
    const int words_below = sum->below ? 1 + r.is_long : 0;
    if (height_at(r, site) != m->mb->args_size + words_below) return false;
    inline_call call{};
    call.site = site;
    call.in = &r.own;
    call.callee = m;
    analyze_invoke_parameters(m, &call);
    constexpr uint8_t THIS = ARG_NOT_NULL | ARG_LOAD;
    return is_static(m->mb) || (site->parameters->arguments[0].flags & THIS) == THIS;
}

// ---- Which rounds end by themselves

// A method that begins with a test of an int parameter calls itself on one side of it alone, where the
// parameter is at least, or at most, `limit`.
struct Gate {
    int parameter, limit;
    bool is_least;  // the limit
    int stop;       // first block of the other side
};

bool read_gate(const methodinformation *m, bool calls_when_taken, Gate *gate) {
    const bbattribute *bb = m->bb_table[1];
    const int n = bb->n_code;
    if (n < 2 || n > 3 || Get_OPC(bb->code[0]) != OPC_ILOAD || bb->n_fwd_entry != 2) return false;
    const cattr *branch = bb->code[n - 1];
    if (n == 3 ? Get_OPC(branch) != OPC_ICMP2 || Get_OPC(bb->code[1]) != OPC_ICONST
               : Get_OPC(branch) != OPC_ICMP1)
        return false;
    const int value = n == 3 ? Get_IMM32(bb->code[1]) : 0, kind = branch->index;
    const bool is_less = kind == JMP_LT || kind == JMP_LE, or_equal = kind == JMP_LE || kind == JMP_GE;
    if (!is_less && kind != JMP_GT && kind != JMP_GE) return false;
    gate->parameter = bb->code[0]->index;
    gate->is_least = is_less != calls_when_taken;
    const bool holds_at_value = or_equal == calls_when_taken;
    if (!holds_at_value && value == (gate->is_least ? INT32_MAX : INT32_MIN)) return false;
    gate->limit = holds_at_value ? value : value + (gate->is_least ? 1 : -1);
    gate->stop = bb->fwd_entry[!calls_when_taken];
    return true;
}

// By how much the call passes more than the method got; 0: not known.
int step_of(const mlist *site, int parameter, int args_size) {
    cattr *const *code = site->bb->code;
    for (int i = site->bcidx - 1, height = args_size; i >= 2 && height > parameter; --i) {
        const StackEffect effect = stack_effect(code[i]);
        if (effect.pops < 0) return 0;
        height -= effect.pushes;
        if (height < parameter) return 0;  // it moves what lies there
        if (height == parameter) {
            const cattr *a = code[i - 2], *b = code[i - 1], *c = code[i];
            const bool steps = Get_OPC(c) == OPC_IOP2 && (c->index == OP_ADD || c->index == OP_SUB) &&
                               Get_OPC(a) == OPC_ILOAD && a->index == parameter && Get_OPC(b) == OPC_ICONST;
            const int by = steps ? Get_IMM32(b) : 0;
            return by == INT32_MIN ? 0 : c->index == OP_SUB ? -by : by;
        }
        height += effect.pops;
    }
    return 0;
}

// Each round brings the parameter closer to the limit, which it can't jump over.
bool ends_by_itself(const methodinformation *m, const LastCall *calls, int n) {
    for (bool calls_when_taken : {false, true}) {
        Gate gate;
        if (!read_gate(m, calls_when_taken, &gate) || writes_argument(m, gate.parameter, false)) continue;
        const uint8_t *beside = reachable_from(m, gate.stop, [](const bbattribute *) { return false; });
        const auto comes_closer = [&](const LastCall &call) {
            const int64_t step = step_of(call.site, gate.parameter, m->mb->args_size),
                          next = gate.limit + step;
            return (gate.is_least ? step < 0 : step > 0) && next == int32_t(next) &&
                   !needs_guard(call.site->bb->code[call.site->bcidx]) && !beside[call.site->bb->bb_id];
        };
        if (std::all_of(calls, calls + n, comes_closer)) return true;
    }
    return false;
}

// ---- The jump

struct Writer {
    cattr **code;
    int n, bytecode_index;

    cattr *add(int opc, int index = 0) {
        cattr *c = code[n++];
        c->attr = opc;
        c->index = index;
        c->bytecode_index = bytecode_index;
        return c;
    }
};

struct SumOpcodes {
    Opcode load, store, op2, op1, constant;
};
SumOpcodes sum_opcodes(const Recursion &r) {
    if (r.is_long) return {OPC_LLOAD, OPC_LSTORE, OPC_LOP2, OPC_LOP1, OPC_LCONST};
    return {OPC_ILOAD, OPC_ISTORE, OPC_IOP2, OPC_IOP1, OPC_ICONST};
}

// Adds the value on top of the stack, or subtracts it.
void add_to_sum(const Recursion &r, Writer &w, bool subtract) {
    const SumOpcodes opc = sum_opcodes(r);
    if (r.sign >= 0) {
        w.add(opc.load, r.sign);
        w.add(opc.op2, OP_MUL);
    }
    if (subtract) w.add(opc.op1, OP_NEG);
    w.add(opc.load, r.sum);
    w.add(opc.op2, OP_ADD);
    w.add(opc.store, r.sum);
}

void store_parameters(const Recursion &r, Writer &w, const mlist *site) {
    const methodinformation *m = r.minfo;
    for (int i = m->n_args - 1, word = m->mb->args_size; i >= 0; --i) {
        const int store = m->code_for_args[i];
        word -= site->parameters->arguments[i].flags & ARG_TWO_WORDS ? 2 : 1;
        if (i == 0 && !is_static(m->mb))
            w.add(OPC_POP);
        else
            w.add(store, word);
    }
}

void set_rounds(const methodinformation *m, Writer &w) {
    constexpr int ROUNDS = 256;
    Set_IMM32(w.add(OPC_ICONST), ROUNDS);
    w.add(OPC_ISTORE, m->rounds_local);
}

constexpr int MOST_SUM_RECORDS = 1 + 6 + 6 + 3;  // value beside the call, the one below it, the sign

// The call itself, with what are the parameters by now. What was to happen to its result is in the sum.
bbattribute *add_call(methodinformation *m, const bbattribute *like, const cattr *invoke, const cattr *end) {
    bbattribute *bb = add_block(m, like);
    bb->attr2 |= BBATTR2_RARE_PATH;
    m->method_attrib |= MATTR_RARE_PATHS;
    Writer w{new_operations(m, m->n_args + 4), 0, invoke->bytecode_index};
    for (int i = 0, word = 0; i < m->n_args; ++i) {
        const int store = m->code_for_args[i];
        w.add(load_opcode(store), word);
        word += store == OPC_LSTORE || store == OPC_DSTORE ? 2 : 1;
    }
    cattr *call = w.add(0);
    *call = *invoke;
    call->attr |= CATTR_ORIGINAL_CALL;
    if (Is_inline_analysis_minfo(m)) set_rounds(m, w);  // an inlined body goes on
    *w.add(0) = *end;
    bb->code = w.code;
    bb->n_code = w.n;
    set_successors(m, bb, {term_bb_minfo(m)->bb_id});
    return bb;
}

// Begins the next round, or leaves for the call when the frame has had its rounds.
void count_round(const Recursion &r, Writer &w, bbattribute *bb, int top, int call) {
    w.add(OPC_IINC, r.minfo->rounds_local)->index2 = -1;
    w.add(OPC_ILOAD, r.minfo->rounds_local);
    w.add(OPC_ICMP1, JMP_NE)->op1 = top;
    bb->code = w.code;
    bb->n_code = w.n;
    set_successors(r.minfo, bb, {call, top});
}

void begin_anew(const Recursion &r, const mlist *site, const Sum &sum, int top) {
    constexpr int MOST_ROUND_RECORDS = 3;
    methodinformation *m = r.minfo;
    bbattribute *bb = site->bb;
    const cattr *invoke = bb->code[site->bcidx];
    const bool is_virtual = needs_guard(invoke);
    const int n_new = m->n_args + MOST_SUM_RECORDS + MOST_ROUND_RECORDS;
    Writer w{wmem_new<cattr *>(m->wsid, site->bcidx + n_new), site->bcidx, invoke->bytecode_index};
    std::copy_n(bb->code, site->bcidx, w.code);
    std::copy_n(new_operations(m, n_new), n_new, w.code + site->bcidx);
    if (sum.beside) {
        *w.add(0) = *sum.beside;
        add_to_sum(r, w, sum.added->index == OP_SUB);
    }
    store_parameters(r, w, site);
    if (sum.below) add_to_sum(r, w, false);
    if (sum.below && sum.below->index == OP_SUB) {
        const SumOpcodes opc = sum_opcodes(r);
        w.add(opc.load, r.sign);
        w.add(opc.op1, OP_NEG);
        w.add(opc.store, r.sign);
    }

    print_file_minfo(m, m->il_file, " $$$ TAIL RECURSION            : (%s %s {%s}) bb[%d]%s $$$\n",
                     m->mb->fb.clazz->name, m->mb->fb.name, m->mb->fb.signature, bb->bb_id,
                     is_virtual ? " // Versioned //" : "");
    if (!m->rounds_local) {
        bb->code = w.code;
        bb->n_code = w.n;
        set_successors(m, bb, {top});
        return;
    }
    const int call = add_call(m, bb, invoke, sum.end)->bb_id;
    if (is_virtual) {
        bbattribute *counts = add_block(m, bb);
        bb->code = w.code;
        bb->n_code = w.n + write_guard(m, w.code + w.n, m->mb, 0, call);
        set_successors(m, bb, {counts->bb_id, call});
        w = {new_operations(m, MOST_ROUND_RECORDS), 0, invoke->bytecode_index};
        bb = counts;
    }
    count_round(r, w, bb, top, call);
}

// ---- Sums

void take_locals(Recursion &r, bool counts_rounds, bool needs_sum, bool needs_sign) {
    methodinformation *m = r.minfo;
    const int words = 1 + r.is_long;
    const auto take = [&](int n) { return m->nlocals += n, m->nlocals - n; };
    m->nlocals = std::max<int>(m->nlocals, 1);  // as `rounds_local`, 0 is none
    m->rounds_local = counts_rounds ? take(1) : 0;
    r.sum = needs_sum ? take(words) : -1;
    r.sign = needs_sign ? take(words) : -1;
    m->maxstack += needs_sum ? 2 * words : 1;
}

// What the method does once, before its first round.
void begin_rounds(const Recursion &r, bbattribute *entry) {
    const methodinformation *m = r.minfo;
    const SumOpcodes opc = sum_opcodes(r);
    Writer w{new_operations(r.minfo, 6), 0, -1};
    // An inlined body of the compiled method goes on with the count of that.
    if (m->rounds_local && (!Is_inline_analysis_minfo(m) || !m->root_minfo->rounds_local)) set_rounds(m, w);
    if (r.sum >= 0) {
        Set_IMM32(w.add(opc.constant), 0);
        w.add(opc.store, r.sum);
    }
    if (r.sign >= 0) {
        Set_IMM32(w.add(opc.constant), r.is_long ? -1 : 1);  // a long 1 is written as -1
        w.add(opc.store, r.sign);
    }
    if (w.n == 0) return;
    entry->code = w.code;
    entry->n_code = w.n;
}

void add_sum_to_result(const Recursion &r, bbattribute *bb) {
    const int n_old = bb->n_code - 1;
    const SumOpcodes opc = sum_opcodes(r);
    cattr *last = last_code_bbattr(bb);
    auto **code = wmem_new<cattr *>(r.minfo->wsid, n_old + 5);
    std::copy_n(bb->code, n_old, code);
    std::copy_n(new_operations(r.minfo, 4), 4, code + n_old);
    Writer w{code, n_old, last->bytecode_index};
    if (r.sign >= 0) {
        w.add(opc.load, r.sign);
        w.add(opc.op2, OP_MUL);
    }
    w.add(opc.load, r.sum);
    w.add(opc.op2, OP_ADD);
    code[w.n++] = last;
    bb->code = code;
    bb->n_code = w.n;
}

// The blocks of a short way to a return, from `number` on. Returns their number, or 0.
int way_to_return(const methodinformation *m, int number, int32_t *blocks, int most) {
    for (int n = 0; n < most;) {
        const bbattribute *bb = m->bb_table[number];
        if (bb->n_fwd_entry != 1 || bb->n_code == 0) return 0;
        blocks[n++] = number;
        if (Is_return_cattr(last_code_bbattr(bb))) return n;
        number = bb->fwd_entry[0];
    }
    return 0;
}

// Where the first block may return at once, the method does so before it prepares its rounds, and needs no
// frame for that.
void test_before_rounds(const Recursion &r, bbattribute *entry, int top) {
    methodinformation *m = r.minfo;
    const bbattribute *test = m->bb_table[top];
    if (test->n_fwd_entry != 2 || !branch_of(test)) return;
    int32_t blocks[4] = {top};
    int n = 0, side = 0;
    for (; side < 2 && n == 0; ++side)
        n = way_to_return(m, test->fwd_entry[side], blocks + 1, std::size(blocks) - 1);
    if (n == 0) return;
    const int go_on = test->fwd_entry[side == 1], gate = duplicate_blocks(m, {m, test}, blocks, n + 1);
    bbattribute *begin = add_block(m, test);
    begin->code = new_operations(m, begin->n_code = 1);
    remove_record(begin->code[0]);
    begin_rounds(r, begin);
    set_successors(m, begin, {go_on});
    redirect_edges(m->bb_table[gate], go_on, begin->bb_id);
    set_successors(m, entry, {gate});
    add_cins_list(m, top, gate, begin->bb_id, 1);
}

}  // namespace

int convert_tail_recursion(methodinformation *minfo) {
    constexpr int MOST_CALLS_BESIDE = 2;  // with more, the loop would keep more in registers than it wins
    int n_self = 0;
    for (const mlist *site = minfo->callee_list; site; site = site->next) n_self += is_self(site);
    if (n_self == 0 || is_set(minfo, A_NRECINLINING) || !may_begin_anew(minfo) || !returns_by_itself(minfo))
        return 1;
    Recursion r{};
    r.minfo = minfo;
    r.own = {nullptr, minfo->mb, 0, minfo->nlocals, minfo->maxstack, is_static(minfo->mb) ? -1 : 0};
    r.is_long = sig_return_type(minfo->mb->fb.signature) == 'J';
    r.height = stack_heights(minfo);
    if (!r.height) return 1;
    analyze_parameters(minfo);

    auto *calls = wmem_new<LastCall>(minfo->wsid_local, n_self);
    int n = 0;
    bool sums = false, subtracts = false;
    for (mlist *site = minfo->callee_list; site; site = site->next) {
        Sum sum;
        if (!is_self(site) || !is_last_act(r, site, &sum)) continue;
        calls[n++] = {site, sum};
        sums |= sum.below || sum.beside;
        subtracts |= sum.below && sum.below->index == OP_SUB;
    }
    if (n == 0 || (n < n_self && (n_self - n > MOST_CALLS_BESIDE || !is_quiet(minfo)))) return 1;
    const auto is_converted = [&](const mlist *site) {
        return std::any_of(calls, calls + n, [site](const LastCall &call) { return call.site == site; });
    };
    for (mlist **link = &minfo->callee_list; *link;)
        if (is_converted(*link))
            *link = (*link)->next;
        else
            link = &(*link)->next;

    // Where all calls come last, endless or not, the stack ends before long.
    const bool ends = n < n_self && ends_by_itself(minfo, calls, n);
    bbattribute *entry = add_entry_block(minfo);
    const int top = entry->fwd_entry[0];
    take_locals(r, !ends, sums, subtracts);
    begin_rounds(r, entry);
    for (int i = 0; i < n; ++i) begin_anew(r, calls[i].site, calls[i].sum, top);
    if (sums)
        for (bbattribute *bb : reachable_blocks(minfo))
            if (bb->n_code > 0 && Is_return_cattr(last_code_bbattr(bb))) add_sum_to_result(r, bb);
    if (n < n_self) test_before_rounds(r, entry, top);
    put_blocks_in_order(minfo);
    return 1;
}
