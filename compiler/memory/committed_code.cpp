// The registry of installed code: an AVL tree keyed by start address.
//
// Real ranges never share a start. Pseudo ranges of running compiles may: the further ones are chained behind
// the tree's node.

#include "memory/committed_code.h"

#include <algorithm>

#include "memory/code.h"
#include "memory/compile_frame.h"
#include "memory/deferred.h"
#include "memory/invokers.h"
#include "memory/monitor.h"
#include "trace/trace.h"

static Monitor registry_monitor;
static committed_code *root;

CodeLookup code_lookup = {find_committed_code, find_committed_code_mb, [](const committed_code *) {},
                          [](const void *, const void *) {}};

void init_committed_code() { registry_monitor.init(); }

static uintptr_t this_thread() { return word(vm.current_ee ? vm.current_ee() : nullptr); }
static bool is_pseudo(const committed_code *c) { return c->start == c->end; }

compile_frame *current_compile_frame() {
    ExecEnv *ee = vm.current_ee ? vm.current_ee() : nullptr;
    return ee ? static_cast<compile_frame *>(ee->compile_frames) : nullptr;
}

// ---- The tree. `balance` is the height of the right subtree less that of the left.

static void rotate_right(committed_code *&p) {
    committed_code *n = p, *l = n->left;
    n->left = l->right;
    l->right = n;
    n->balance += 1 - std::min(l->balance, 0);
    l->balance += 1 + std::max(n->balance, 0);
    p = l;
}

static void rotate_left(committed_code *&p) {
    committed_code *n = p, *r = n->right;
    n->right = r->left;
    r->left = n;
    n->balance -= 1 + std::max(r->balance, 0);
    r->balance -= 1 - std::min(n->balance, 0);
    p = r;
}

// Repairs a balance of -2 or 2. True when the subtree became lower.
static bool rebalance(committed_code *&p) {
    if (p->balance == -2) {
        bool lower = p->left->balance != 0;
        if (p->left->balance > 0) rotate_left(p->left);
        rotate_right(p);
        return lower;
    }
    if (p->balance == 2) {
        bool lower = p->right->balance != 0;
        if (p->right->balance < 0) rotate_right(p->right);
        rotate_left(p);
        return lower;
    }
    return p->balance == 0;
}

// True when the subtree grew.
static bool insert(committed_code *&p, committed_code *record) {
    if (!p) {
        record->next = record->left = record->right = nullptr;
        record->balance = 0;
        record->count = 1;
        p = record;
        return true;
    }
    if (record->start == p->start) {
        jit_assert(is_pseudo(p) && is_pseudo(record));
        ++p->count;
        record->next = p->next;
        p->next = record;
        return false;
    }
    bool left = record->start < p->start;
    if (!insert(left ? p->left : p->right, record)) return false;
    p->balance += left ? -1 : 1;
    return p->balance != 0 && !rebalance(p);
}

// After one subtree of p became lower. True when p's became lower too.
static bool shrunk(committed_code *&p, bool left) {
    p->balance += left ? 1 : -1;
    return rebalance(p);
}

static bool take_rightmost(committed_code *&p, committed_code *&taken) {
    if (p->right) return take_rightmost(p->right, taken) && shrunk(p, false);
    taken = p;
    p = p->left;
    return true;
}

static bool remove_node(committed_code *&p) {
    committed_code *old = p;
    if (!old->left || !old->right) {
        p = old->left ? old->left : old->right;
        return true;
    }
    committed_code *heir;
    bool lower = take_rightmost(old->left, heir);
    heir->left = old->left;
    heir->right = old->right;
    heir->balance = old->balance;
    p = heir;
    return lower && shrunk(p, true);
}

// Several records share the start; one of them goes, the node stays.
static void remove_from_chain(committed_code *&p, committed_code *record) {
    jit_assert(is_pseudo(p));
    if (p == record) {
        committed_code *heir = p->next;
        jit_assert(heir && heir->mb == p->mb && heir->end == p->end);
        heir->balance = p->balance;
        heir->count = p->count;
        heir->left = p->left;
        heir->right = p->right;
        p = heir;
    } else {
        committed_code **link = &p->next;
        while (*link && *link != record) link = &(*link)->next;
        jit_assert(*link);
        *link = record->next;
    }
    --p->count;
}

static bool remove(committed_code *&p, committed_code *record) {
    if (!p) return false;
    if (record->start != p->start) {
        bool left = record->start < p->start;
        return remove(left ? p->left : p->right, record) && shrunk(p, left);
    }
    jit_assert(p->count > 0);
    if (p->count == 1) return remove_node(p);
    remove_from_chain(p, record);
    return false;
}

#if KESTR_DEBUG
static void print_tree(const committed_code *p, int depth) {
    if (!p) return;
    print_tree(p->left, depth + 1);
    const char balance = p->balance < -1 || p->balance > 1 ? '?' : "LBR"[p->balance + 1];
    print_codefile("%*s[%c%d]%x-%x (cnt=%d)\n", depth, "", balance, depth, word(p->start), word(p->end),
                   p->count);
    print_tree(p->right, depth + 1);
}

static int check_tree(const committed_code *p) {
    if (!p) return 0;
    int left = check_tree(p->left), right = check_tree(p->right);
    const bool balanced = p->balance == right - left && p->balance >= -1 && p->balance <= 1;
    if (!balanced) print_tree(root, 0);
    jit_assert(balanced);
    return std::max(left, right) + 1;
}
#else
static int check_tree(const committed_code *) { return 0; }
#endif

// ---- Registration

// The record of an unloaded method is written over its code, from the entry on.
static bool has_room_when_unloaded(const void *entry, const void *end) {
    return ((word(end) + 7) & ~7u) - word(entry) >= sizeof(unloaded_method);
}

void register_committed_code(committed_code *record, methodblock *mb, void *start, void *end) {
    jit_assert(record);
    record->mb = mb;
    record->start = static_cast<char *>(start);
    record->end = static_cast<char *>(end);
    record->flags = 0;
    compile_frame *frame = current_compile_frame();
    record->frame_info = frame ? frame->frame_info : 0;
    record->sp_map = frame ? frame->sp_map : nullptr;
    record->scopes = frame ? frame->scopes : nullptr;
    jit_assert(!frame || !frame->entry || has_room_when_unloaded(frame->entry, end));
    MonitorGuard guard(registry_monitor);
    print_codefile("register_committed_code0: cc=%x, mb=%x, range=%x-%x, ee=%x (%s.%s%s)\n", word(record),
                   word(mb), word(start), word(end), this_thread(), mb->fb.clazz->name, mb->fb.name,
                   mb->fb.signature);
    insert(root, record);
    check_tree(root);
    code_lookup.forget(start, end);
}

static void back_to_first_call(methodblock *mb) {
    mb->fb.access &= ~ACC_MACHINE_COMPILED;
    mb->compile_status &= ~1u;
    mb->CompiledCode = static_cast<code_info *>(mb->code_info)->gates + 10;
    set_first_call_invoker_again(mb);
}

void deregister_committed_code(committed_code *const *records, int n) {
    if (!records) return;
    MonitorGuard guard(registry_monitor);
    for (int i = 0; i < n; ++i) {
        committed_code *record = records[i];
        if (!record) continue;
        print_codefile("deregister_committed_code: cc=%x, mb=%x, range=%x-%x, ee=%x\n", word(record),
                       word(record->mb), word(record->start), word(record->end), this_thread());
        if (!(record->flags & CC_REVOKED) && !is_pseudo(record)) back_to_first_call(record->mb);
        remove(root, record);
        code_lookup.purge(record);
        check_tree(root);
    }
}

void revoke_committed_codes(ClassClass *cb) {
    MonitorGuard guard(registry_monitor);
    if (cb->cbMethodsCount > 0) {
        print_codefile("revoke_committed_codes: class=%s\n", cb->name);
        for (int i = 0; i < cb->cbMethodsCount; ++i) {
            methodblock *mb = &cb->methods[i];
            if (!(mb->fb.access & ACC_MACHINE_COMPILED) || !(mb->compile_status & 1)) continue;
            print_codefile("revoke_committed_codes: \tmb=%s%s\n", mb->fb.name, mb->fb.signature);
            defer_free_method(mb->CompiledCode);
        }
        if (void *nccb = cb->methods[0].code_info) {
            print_codefile("revoke_committed_codes: \tnccb=%x\n", word(nccb));
            defer_free_nccb(nccb);
        }
    }
    switch_deferred_lists();
}

// ---- Look-up

VREG committed_code *find_committed_code(const void *pc) {
    MonitorGuard guard(registry_monitor);
    committed_code *p = root;
    while (p && !(word(p->start) <= word(pc) && word(pc) <= word(p->end)))
        p = word(pc) < word(p->start) ? p->left : p->right;
    return p;
}

VREG methodblock *find_committed_code_mb(const void *pc) {
    committed_code *record = find_committed_code(pc);
    return record ? record->mb : nullptr;
}
