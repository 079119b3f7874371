// Replaces a call by the body of its callee.
//
// The calling block is cut at the call. Its first half stores the arguments that need locals of their own,
// makes sure of receiver and class as the call would, and goes on in a copy of the callee's blocks; these
// lead to the second half, with the result on the operand stack.
//
// A virtual call keeps a way to the call itself, for the day on which a loaded class overrides the method:
// the first half then ends in a place that can be patched, and the call fetches the arguments from where the
// body reads them.
//
// The tables of the method are void afterwards, see graph/graph.h.

#include <algorithm>

#include "inline/inliner.h"
#include "memory/pool.h"
#include "graph/graph.h"

namespace {

constexpr int LOCK_WORDS = 2;  // record of an inlined monitor
constexpr int MOST_GUARD_RECORDS = 2;

struct Expansion {
    methodinformation *minfo;
    const inline_call *call;
    const methodinformation *callee;
    const parameter_info *parameters;  // null: none
    local_name *names;                 // of the callee's locals in the caller
    int next_local;
    cattr **code;  // what the calling block does in place of the call
    int n_code;

    bbattribute *caller() const { return call->site->bb; }
    const cattr *invoke() const { return caller()->code[call->site->bcidx]; }
    bool is_substituted(int argument) const { return parameters->arguments[argument].flags & ARG_ALIASABLE; }
};

bool is_wide(int store) { return store == OPC_LSTORE || store == OPC_DSTORE; }

cattr *add(Expansion &x, int opc, int index = 0, int type = 0) {
    cattr *c = x.code[x.n_code++];
    c->attr = opc | type << 16;
    c->index = index;
    c->bytecode_index = x.invoke()->bytecode_index;
    return c;
}

// ---- The calling block

bbattribute *cut_behind_call(methodinformation *minfo, bbattribute *bb, int i) {
    bbattribute *rest = split_block(minfo, bb, i + 1);
    bb->n_code = i;
    return rest;
}

// ---- Arguments

void name_locals(Expansion &x) {
    const methodinformation *callee = x.callee;
    const int args_size = callee->mb->args_size;
    x.names = wmem_new<local_name>(x.minfo->wsid_local, callee->nlocals + 1);
    const auto take_local = [&](int local) { x.names[local].local = x.next_local++; };
    for (int i = 0, local = 0; i < callee->n_args; ++i) {
        const int words = 1 + is_wide(callee->code_for_args[i]);
        const call_argument &a = x.parameters->arguments[i];
        const cattr *push = a.code_index >= 0 ? x.caller()->code[a.code_index] : nullptr;
        for (int w = 0; w < words; ++w, ++local) {
            if (!x.is_substituted(i))
                take_local(local);
            else if (a.flags & ARG_LOAD)
                x.names[local].local = push->index + w;
            else
                x.names[local].constant = push;
        }
    }
    // All bodies of the method count in the same local.
    const bool shares_count = callee->rounds_local && x.minfo->rounds_local;
    for (int local = args_size; local < callee->nlocals; ++local)
        if (shares_count && local == callee->rounds_local)
            x.names[local].local = x.minfo->rounds_local;
        else
            take_local(local);
}

void store_arguments(Expansion &x) {
    for (int i = x.callee->n_args - 1, end = x.callee->mb->args_size; i >= 0; --i) {
        const int store = x.callee->code_for_args[i];
        end -= 1 + is_wide(store);
        if (!x.is_substituted(i)) add(x, store, x.names[end].local);
    }
}

// The copies of constants outlive the operations that made them.
void drop_substituted_pushes(Expansion &x) {
    for (int i = 0; i < x.callee->n_args; ++i) {
        if (!x.is_substituted(i)) continue;
        cattr *&push = x.caller()->code[x.parameters->arguments[i].code_index];
        cattr *empty = new_operations(x.minfo, 1)[0];
        remove_record(empty);
        push = empty;
    }
}

// The calls of the arguments come first, then the checks of the call itself.
void check_call(Expansion &x) {
    const methodblock *mb = x.callee->mb, *caller = x.call->in->mb;
    if (is_static(mb)) {
        // A static method is entered when another thread has initialised its class, but objects may be seen
        // before.
        const bool was_checked = is_static(caller) && mb->fb.clazz == caller->fb.clazz;
        if (was_checked || is_initialized(mb->fb.clazz)) return;
        add(x, OPC_OTHERS, 0, OTHERS_OP_CHECKCLINITED)->index32 = reinterpret_cast<intptr_t>(mb);
    } else if (!(x.parameters->arguments[0].flags & ARG_NOT_NULL)) {
        add(x, OPC_ALOAD, x.names[0].local);
        add(x, OPC_POPN, 1, 1);
    }
}

// ---- The ways on

bbattribute *add_followed_block(methodinformation *minfo, const bbattribute *like, int n_code, int next) {
    bbattribute *bb = add_block(minfo, like);
    bb->n_code = n_code;
    bb->code = new_operations(minfo, n_code);
    set_successors(minfo, bb, {next});
    return bb;
}

void write_lock(const Expansion &x, cattr *c, int opc, int id, int record) {
    c->attr = opc;
    c->index = id;
    c->index2 = record;
    c->bytecode_index = x.invoke()->bytecode_index;
    if (opc == OPC_SYNCEXIT) return;
    const bool of_class = is_static(x.callee->mb);
    Set_TYPE(c, of_class ? SYNCENTER_OP_CLASS : SYNCENTER_OP_OBJECT);
    c->op1 = of_class ? reinterpret_cast<intptr_t>(x.callee->mb) : x.names[0].local;
}

// The call itself, with the arguments from where they are.
bbattribute *add_call_block(const Expansion &x, const cattr *invoke, int next) {
    const int n = x.callee->n_args;
    bbattribute *bb = add_followed_block(x.minfo, x.caller(), n + 1, next);
    bb->attr2 |= BBATTR2_RARE_PATH;
    x.minfo->method_attrib |= MATTR_RARE_PATHS;
    for (int i = 0, local = 0; i < n; ++i) {
        const int store = x.callee->code_for_args[i];
        cattr *c = bb->code[i];
        if (x.names[local].constant) {
            *c = *x.names[local].constant;
        } else {
            c->attr = load_opcode(store);
            c->index = x.names[local].local;
        }
        c->bytecode_index = invoke->bytecode_index;
        local += 1 + is_wide(store);
    }
    *bb->code[n] = *invoke;
    bb->code[n]->attr |= CATTR_ORIGINAL_CALL;
    return bb;
}

// ---- The body

inline_body *make_body(const Expansion &x) {
    const inline_body *caller = x.call->in;
    auto *body = wmem_new<inline_body>(x.minfo->wsid);
    body->caller = caller;
    body->mb = x.callee->mb;
    body->depth = caller->depth + 1;
    body->first_local = x.next_local;
    body->first_stack = caller->first_stack + x.callee->maxstack;
    const bool keeps_this = !is_static(body->mb) && !writes_argument(x.callee, 0, false);
    body->this_local = keeps_this ? x.names[0].local : -1;
    return body;
}

void enlarge_frame(methodinformation *minfo, const inline_body *body) {
    minfo->nlocals = std::max<int>(minfo->nlocals, body->first_local);
    // For the result, or for a receiver to test.
    minfo->maxstack = std::max<int>(minfo->maxstack, body->first_stack + 2);
}

int copy_body(const Expansion &x, int return_to) {
    methodinformation *minfo = x.minfo;
    auto *scope = wmem_new<inline_scope>(minfo->wsid);
    *scope = {x.callee->mb, x.caller()->scope, x.invoke()->bytecode_index};
    const copy_plan plan{x.callee, x.caller(), x.names, return_to, 0};
    const int first = duplicate_method(minfo, plan);
    for (int i = first; i < minfo->n_bb - 1; ++i) minfo->bb_table[i]->scope = scope;
    return first;
}

void trace_insertion(const Expansion &x, int first) {
    const fieldblock &caller = x.minfo->mb->fb, &fb = x.callee->mb->fb;
    print_file_minfo(
        x.minfo, x.minfo->il_file,
        " $$$ DIRECT INSERTION METHOD INLINING   : (%s %s {%s}) bb[%d](%d-%d) <- (%s %s {%s}) $$$\n",
        caller.clazz->name, caller.name, caller.signature, x.caller()->bb_id, first, x.n_code - 1,
        fb.clazz->name, fb.name, fb.signature);
}

void trace(const Expansion &x, int first) {
    const fieldblock &caller = x.minfo->mb->fb, &fb = x.callee->mb->fb;
    print_file_minfo(x.minfo, x.minfo->il_file,
                     " $$$ NORMAL METHOD INLINING   : (%s %s {%s}) bb[%d-%d] <- (%s %s {%s}) bb[%d]%s $$$\n",
                     caller.clazz->name, caller.name, caller.signature, first, x.minfo->n_bb - 2,
                     fb.clazz->name, fb.name, fb.signature, x.caller()->bb_id,
                     x.call->site->attr & CALL_VIRTUAL ? " // Versioned //" : "");
}

// `n_reserved` locals stand before those of the body.
Expansion begin_expansion(methodinformation *minfo, const inline_call *call, int n_reserved) {
    Expansion x{};
    x.minfo = minfo;
    x.call = call;
    x.callee = call->callee;
    x.parameters = call->site->parameters;
    x.next_local = call->in->first_local + n_reserved;
    name_locals(x);
    return x;
}

// What the calling block does up to the call, and what the call does first. Leaves room for more.
void write_call(Expansion &x, int n_more) {
    constexpr int MOST_CHECKS = 2;
    const bbattribute *bb = x.caller();
    const int n_old = x.call->site->bcidx, n_new = x.callee->n_args + MOST_CHECKS;
    x.code = wmem_new<cattr *>(x.minfo->wsid, n_old + n_new + n_more);
    drop_substituted_pushes(x);
    std::copy_n(bb->code, n_old, x.code);
    std::copy_n(new_operations(x.minfo, n_new), n_new, x.code + n_old);
    x.n_code = n_old;
    store_arguments(x);
    check_call(x);
}

// Operations that stand in a block of another class are known by what they were resolved to.
void forget_pool_entry(cattr *c) {
    if (does(c, P_READS_FIELDS) || does(c, P_CHANGES_FIELDS)) c->op1 = 0;
    if (does(c, P_NAMES_ENTRY)) c->index = 0;
}

}  // namespace

int write_guard(methodinformation *minfo, cattr **code, methodblock *mb, int local, int call) {
    std::copy_n(new_operations(minfo, 2), 2, code);
    int n = 0;
    if (option_word_b & B_NCHA) {  // without the class hierarchy the receiver's method is compared each time
        const bool by_class = option_word_b & (B_NUSE_MBCHECK | B_USE_2_STAGE_MBCHECK);
        code[n]->attr = OPC_ALOAD;
        code[n++]->index = local;
        code[n]->attr = OPC_ACMP1;
        Set_TYPE(code[n], by_class ? ACMP1_OP_CLASS : ACMP1_OP_METHOD);
        code[n]->index = JMP_NE;
    } else {
        code[n]->attr = OPC_CHA_PATCH;
    }
    code[n]->op1 = call;
    code[n]->op2 = reinterpret_cast<intptr_t>(mb);
    return n + 1;
}

void insert_body(methodinformation *minfo, const inline_call *call) {
    Expansion x = begin_expansion(minfo, call, 0);
    const int at = call->site->bcidx, n_body = x.callee->bb_table[1]->n_code - 1;  // without the return
    bbattribute *bb = x.caller();
    write_call(x, n_body + bb->n_code - at - 1);
    const copy_plan plan{x.callee, bb, x.names};
    cattr **body = x.code + x.n_code;
    std::copy_n(new_operations(minfo, n_body), n_body, body);
    duplicate_bb_codeattrs(minfo, plan, body, x.callee->bb_table[1]->code, n_body);
    for (int i = 0; i < n_body; ++i) {
        forget_pool_entry(body[i]);
        body[i]->bytecode_index = x.invoke()->bytecode_index;
    }
    x.n_code += n_body;
    trace_insertion(x, at);
    x.n_code = std::copy(bb->code + at + 1, bb->code + bb->n_code, x.code + x.n_code) - x.code;
    enlarge_frame(minfo, make_body(x));
    if (x.n_code == 0) remove_record(x.code[x.n_code++]);
    minfo->n_code += x.n_code - bb->n_code;
    bb->code = x.code;
    bb->n_code = x.n_code;
}

const inline_body *expand_call(methodinformation *minfo, const inline_call *call, int *first_block) {
    const mlist *site = call->site;
    bbattribute *bb = site->bb;
    const cattr *invoke = bb->code[site->bcidx];
    const bool locks = call->callee->mb->fb.access & ACC_SYNCHRONIZED, is_virtual = site->attr & CALL_VIRTUAL;
    const int lock = call->in->first_local, lock_id = minfo->n_syncpairs;
    if (locks) ++minfo->n_syncpairs;
    Expansion x = begin_expansion(minfo, call, locks ? LOCK_WORDS : 0);
    write_call(x, MOST_GUARD_RECORDS);

    bbattribute *rest = cut_behind_call(minfo, bb, site->bcidx);
    int return_to = rest->bb_id;
    if (locks) {
        bbattribute *exit = add_followed_block(minfo, bb, 1, return_to);
        write_lock(x, exit->code[0], OPC_SYNCEXIT, lock_id, lock);
        return_to = exit->bb_id;
    }
    const inline_body *body = make_body(x);
    enlarge_frame(minfo, body);
    minfo->contents |= x.callee->contents;
    *first_block = copy_body(x, return_to);
    trace(x, *first_block);

    int go_on = *first_block;
    if (locks) {
        bbattribute *enter = add_followed_block(minfo, bb, 1, go_on);
        write_lock(x, enter->code[0], OPC_SYNCENTER, lock_id, lock);
        go_on = enter->bb_id;
    }
    set_successors(minfo, bb, {go_on});
    if (is_virtual) {
        const int slow = add_call_block(x, invoke, rest->bb_id)->bb_id;
        x.n_code += write_guard(minfo, x.code + x.n_code, x.callee->mb, x.names[0].local, slow);
        set_successors(minfo, bb, {go_on, slow});
    }
    if (x.n_code == 0) remove_record(x.code[x.n_code++]);
    bb->code = x.code;
    bb->n_code = x.n_code;
    return body;
}
