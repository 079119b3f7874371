// The inliner's view of a method: its calls, the plan, the callees.

#include "dump/text.h"
#include "trace/assert.h"

static constexpr char BANNER[] =
    "\nsssss Inlined method list ssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssss\n";
static constexpr char CALL_TREE[] =
    "\nsssss Call Tree ssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssss\n";
static constexpr char END[] =
    "ssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssss\n\n";

static void add_parameters(text_line &line, const parameter_info *p) {
    line.add("\n\t\t\tparaminfo[%d,%d,%d]=", p->n, p->invoke_position, p->local_of_first);
    for (int i = 0; i < p->n; ++i) {
        const call_argument &a = p->arguments[i];
        line.add("(0x%02x,%d,%d) ", a.flags, a.dup_output, a.code_index);
    }
}

static char constant_letter(const cattr *c) {
    switch (Get_OPC(c)) {
        case OPC_LCONST:
            return 'L';
        case OPC_FCONST:
            return 'F';
        case OPC_DCONST:
            return 'D';
        case OPC_ACONST:
            return 'A';
        default:
            jit_assert(Get_OPC(c) == OPC_SCONST);
            return 'S';
    }
}

static void add_conversions(text_line &line, const argument_place *table, int n) {
    line.add("\n\t\t\tconvtbl[%d]=", n);
    if (!table) return line.add("null");
    for (const argument_place *p = table; p != table + n; ++p) {
        if (!(p->kind & PLACE_CONSTANT)) {
            jit_assert(p->kind & PLACE_LOCAL);
            line.add("(V%d) ", p->local);
        } else if (!p->constant) {
            line.add("(-) ");
        } else if (Get_OPC(p->constant) == OPC_ICONST) {
            line.add("(I%d) ", Get_IMM32(p->constant));
        } else {
            line.add("(%c) ", constant_letter(p->constant));
        }
    }
}

static void add_sizes(text_line &line, const methodinformation *m) {
    line.add("nidx=%d, nlvar=%d, nstack=%d, nref=%d: ", m ? m->n_code : 0, m ? m->nlocals : 0,
             m ? m->maxstack : 0, m ? m->n_reference : 0);
}

static void add_mlist_node(text_line &line, const mlist *site, bool detail) {
    line.add("[%4d %4d 0x%04x] ", site->bb->bb_id, site->bcidx, site->attr);
    if (target_kind(site) == CALL_UNRESOLVED) return line.add("?? %s {??}: ", site->signature);
    const bool is_analysed = target_kind(site) == CALL_TO_ANALYSED;
    jit_assert(is_analysed || target_kind(site) == CALL_TO_METHOD);
    const methodblock *mb = is_analysed ? site->minfo->mb : site->mb;
    line.add("0x%08x %s %s {%s", mb->compile_status, mb->fb.name, mb->fb.signature, mb->fb.clazz->name);
    if (site->attr & CALL_INTERFACE) {
        jit_assert(site->intf_mb);
        line.add("intf_cb=%s", site->intf_mb->fb.clazz->name);
    }
    line.add("}: ");
    if (is_analysed) add_sizes(line, site->minfo);
    if (!detail) return;
    add_status_names(line, mb);
    if (!is_analysed) return;
    if (!site->parameters) return line.add("\n\t\t\tparaminfo=null");
    add_parameters(line, site->parameters);
    add_conversions(line, site->conversions, mb->args_size);
}

static void add_list(text_line &line, const mlist *site, const char *indent) {
    for (; site; site = site->next) {
        line.add("%s", indent);
        add_mlist_node(line, site, true);
        line.add("\n");
    }
}

void dump_mlist_node(const mlist *site, bool detail, FILE *stream) {
    if (!stream) return;
    text_line line;
    add_mlist_node(line, site, detail);
    line.print(stream);
}

void dump_mlist(const mlist *first, FILE *stream) {
    if (!stream) return;
    text_line line;
    line.add("%s", BANNER);
    add_list(line, first, "    ");
    line.add("%s", END);
    line.print(stream);
}

void dump_inline_plan(const dins *first, FILE *stream) {
    if (!stream) return;
    text_line line;
    line.add("%s", BANNER);
    for (const dins *plan = first; plan; plan = plan->next) {
        line.add("    %4d: n_code = %d\n", plan->bb->bb_id, plan->n_code);
        add_list(line, plan->sites, "        ");
    }
    line.add("%s", END);
    line.print(stream);
}

void dump_call_tree(const methodinformation *minfo, FILE *stream) {
    if (!stream) return;
    jit_assert(minfo);
    const methodblock *mb = minfo->mb;
    text_line line;
    line.add("%s    %s %s {%s}: ", CALL_TREE, mb->fb.name, mb->fb.signature, mb->fb.clazz->name);
    add_sizes(line, minfo);
    add_status_names(line, mb);
    line.add("\n");
    if (!(mb->fb.access & (ACC_NATIVE | ACC_ABSTRACT))) {
        for (const mlist *site = minfo->callee_list; site; site = site->next) {
            const bool is_self = (target_kind(site) == CALL_TO_ANALYSED && site->minfo == minfo) ||
                                 (target_kind(site) == CALL_TO_METHOD && site->mb == mb);
            line.add("    %s", is_self ? "  R " : "  - ");
            add_mlist_node(line, site, false);
            line.add("\n");
        }
    }
    line.add("%s", END);
    line.print(stream);
}
