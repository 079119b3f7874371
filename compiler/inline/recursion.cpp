// A method whose calls of itself all come last begins anew instead.
//
// The arguments of such a call become the parameters, and the way leads back to the method's beginning: no
// frame, no return. Where the result only takes part in a sum (`return n + f(n - 1)`), each round adds its
// part to a local, and every return adds that to its value.
//
// Endless recursion must still overflow the stack. So the method needs a way to a return on which it does not
// call itself, and every so many rounds the call is a call: it stays beside the jump. There it is at hand for
// the day on which a loaded class overrides the method, too. The receiver must be the method's own.
//
// The tables of the method are in order afterwards; the calls that are left are still on `callee_list`.

#include <algorithm>
#include <iterator>

#include "bytecode/bytecode.h"
#include "hierarchy/hierarchy.h"
#include "inline/inliner.h"
#include "memory/pool.h"
#include "stack/stack.h"
#include "trace/trace.h"

namespace {

// What happens between the call and the return: (below +- result) +- beside.
struct Sum {
    const cattr *below;   // the operation on the result and the value that lay below the arguments; or null
    const cattr *beside;  // a local or constant; or null
    const cattr *added;   // the operation on it
    const cattr *end;     // the return
};

struct Recursion {
    methodinformation *minfo;
    inline_body own;
    int32_t *height;  // of the operand stack where a block begins; -1: not reached
    bool is_long;
    int rounds;     // local: how many may follow in this frame
    int sum, sign;  // locals: what was added so far, and 1 or -1 for what comes; -1: not needed
};

bool is_self(const mlist *site) { return site->attr & CALL_SELF; }

// ---- Which methods

// Learns the heights of the operand stack. False: not all are known.
bool measure_stacks(Recursion &r) {
    const methodinformation *m = r.minfo;
    r.height = wmem_new<int32_t>(m->wsid_local, m->n_bb);
    std::fill_n(r.height, m->n_bb, -1);
    r.height[1] = 0;
    for (int i = 1; i < m->n_dfs_list - 1; ++i) {
        const bbattribute *bb = m->bb_table[m->dfs_list[i]];
        int height = r.height[bb->bb_id];
        if (height < 0) return false;
        for (int k = 0; k < bb->n_code; ++k) {
            const StackEffect effect = stack_effect(bb->code[k]);
            if (effect.pops < 0) return false;
            height += effect.pushes - effect.pops;
        }
        for (int k = 0; k < bb->n_fwd_entry; ++k) r.height[bb->fwd_entry[k]] = height;
    }
    return true;
}

// Blocks that can be reached without passing a closed one; 1 for each.
template <typename IsClosed>
const uint8_t *reachable_around(const methodinformation *m, IsClosed is_closed) {
    auto *seen = wmem_new<uint8_t>(m->wsid_local, m->n_bb);
    auto *work = wmem_new<int32_t>(m->wsid_local, m->n_bb);
    int n = 0;
    const auto reach = [&](int number) {
        if (!seen[number] && !is_closed(m->bb_table[number])) seen[number] = 1, work[n++] = number;
    };
    reach(a_fwd_bbattr(a_bb_minfo(m, 0), 0));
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
    return reachable_around(m, calls_itself)[m->n_bb - 1];
}

bool may_begin_anew(const methodinformation *m) {
    return m->mb->exception_table_length == 0 && m->n_jsr_entry == 0 && !Is_transfer_point_minfo(m) &&
           (is_static(m->mb) || !Is_attr_minfo(m, Method_Attr_update_this_object));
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

constexpr int MOST_SUM_RECORDS = 1 + 6 + 6 + 3;  // value beside the call, the one below it, the sign

// The call itself, with what are the parameters by now. What was to happen to its result is in the sum.
bbattribute *add_call(methodinformation *m, const bbattribute *like, const cattr *invoke, const cattr *end) {
    bbattribute *bb = add_block(m, like);
    bb->attr2 |= BBATTR2_RARE_PATH;
    m->method_attrib |= MATTR_RARE_PATHS;
    Writer w{new_operations(m, m->n_args + 2), 0, invoke->bytecode_index};
    for (int i = 0, word = 0; i < m->n_args; ++i) {
        const int store = m->code_for_args[i];
        w.add(load_opcode(store), word);
        word += store == OPC_LSTORE || store == OPC_DSTORE ? 2 : 1;
    }
    cattr *call = w.add(0);
    *call = *invoke;
    call->attr |= CATTR_ORIGINAL_CALL;
    *w.add(0) = *end;
    bb->code = w.code;
    bb->n_code = w.n;
    set_successors(m, bb, {term_bb_minfo(m)->bb_id});
    return bb;
}

// Begins the next round, or leaves for the call when the frame has had its rounds.
void count_round(const Recursion &r, Writer &w, bbattribute *bb, int top, int call) {
    w.add(OPC_IINC, r.rounds)->index2 = -1;
    w.add(OPC_ILOAD, r.rounds);
    w.add(OPC_ICMP1, JMP_GE)->op1 = top;
    bb->code = w.code;
    bb->n_code = w.n;
    set_successors(r.minfo, bb, {call, top});
}

void begin_anew(const Recursion &r, const mlist *site, const Sum &sum, int top) {
    constexpr int MOST_ROUND_RECORDS = 3;
    methodinformation *m = r.minfo;
    bbattribute *bb = site->bb;
    const cattr *invoke = bb->code[site->bcidx];
    const bool is_virtual =
        Get_INVOKE_OP(invoke) == INVOKE_OP_VIRTUAL || Get_INVOKE_OP(invoke) == INVOKE_OP_VIRTUAL_QUICK_W;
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

void take_locals(Recursion &r, bool needs_sum, bool needs_sign) {
    methodinformation *m = r.minfo;
    const int words = 1 + r.is_long;
    const auto take = [&](int n) { return m->nlocals += n, m->nlocals - n; };
    r.rounds = take(1);
    r.sum = needs_sum ? take(words) : -1;
    r.sign = needs_sign ? take(words) : -1;
    m->maxstack += needs_sum ? 2 * words : 1;
}

// What the method does once, before its first round.
void begin_rounds(const Recursion &r, bbattribute *entry) {
    constexpr int ROUNDS = 255;
    const SumOpcodes opc = sum_opcodes(r);
    Writer w{new_operations(r.minfo, 6), 0, -1};
    Set_IMM32(w.add(OPC_ICONST), ROUNDS);
    w.add(OPC_ISTORE, r.rounds);
    if (r.sum >= 0) {
        Set_IMM32(w.add(opc.constant), 0);
        w.add(opc.store, r.sum);
    }
    if (r.sign >= 0) {
        Set_IMM32(w.add(opc.constant), r.is_long ? -1 : 1);  // a long 1 is written as -1
        w.add(opc.store, r.sign);
    }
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

}  // namespace

int convert_tail_recursion(methodinformation *minfo) {
    int n_self = 0;
    for (const mlist *site = minfo->callee_list; site; site = site->next) n_self += is_self(site);
    if (n_self == 0 || is_set(minfo, A_NRECINLINING) || !may_begin_anew(minfo) || !returns_by_itself(minfo))
        return 1;
    Recursion r{};
    r.minfo = minfo;
    r.own = {nullptr, minfo->mb, 0, minfo->nlocals, minfo->maxstack, is_static(minfo->mb) ? -1 : 0};
    r.is_long = sig_return_type(minfo->mb->fb.signature) == 'J';
    if (!measure_stacks(r)) return 1;
    analyze_parameters(minfo);

    struct LastCall {
        mlist *site;
        Sum sum;
    };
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
    // With other calls of itself in each round, the loop would keep more in registers than it wins.
    if (n < n_self) return 1;
    for (mlist **link = &minfo->callee_list; *link;)
        if (is_self(*link))
            *link = (*link)->next;
        else
            link = &(*link)->next;

    bbattribute *entry = add_entry_block(minfo);
    const int top = entry->fwd_entry[0];
    take_locals(r, sums, subtracts);
    begin_rounds(r, entry);
    for (int i = 0; i < n; ++i) begin_anew(r, calls[i].site, calls[i].sum, top);
    if (sums)
        for (bbattribute *bb : reachable_blocks(minfo))
            if (bb->n_code > 0 && Is_return_cattr(last_code_bbattr(bb))) add_sum_to_result(r, bb);
    put_blocks_in_order(minfo);
    return 1;
}
