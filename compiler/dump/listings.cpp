// Listings of a method's operations, and of two small tables that traces print.

#include "dump/text.h"

static const char RULE[] =
    "ssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssss\n\n";

static void print_title(const methodinformation *minfo, FILE *stream, const char *banner) {
    const fieldblock &fb = minfo->mb->fb;
    print_file(stream, "%s    %s %s {%s}\n", banner, fb.name, fb.signature, fb.clazz->name);
}

static const cp_item *constants_of(const methodinformation *minfo, const bbattribute *bb) {
    return (bb->clazz ? bb->clazz : minfo->mb->fb.clazz)->constantpool;
}

static void list_operations(const methodinformation *minfo, FILE *stream, bool with_removed) {
    int in_method = 0;
    for (int i = 1; i < minfo->n_bb - 1; ++i) {
        const bbattribute *bb = minfo->bb_table[i];
        if (Is_unreach_bbattr(bb)) {
            if (!Is_inloop_bbattr(bb)) {
                print_file(stream,
                           with_removed ? "       [%4d]               :%c  UNREACHABLE BB\n"
                                        : "       [%4d]          :%c  UNREACHABLE BB\n",
                           i, ' ');
            } else {
                print_file(stream,
                           with_removed ? "  [%2d] [%4d]               :%c  UNREACHABLE BB\n"
                                        : " [%3d] [%4d]          :%c  UNREACHABLE BB\n",
                           bb->loop_id, i, ' ');
            }
            continue;
        }
        for (int j = 0; j < bb->n_code; ++j, ++in_method) {
            if (!with_removed && Is_quadruple_minfo(minfo) && Get_REMOVED(bb->code[j])) continue;
            dump_one_codeattr(minfo, stream, i, j, in_method, bb->attr, constants_of(minfo, bb), bb->code + j,
                              false);
        }
    }
    print_file(stream, "%s", RULE);
}

static const char PLAIN_BANNER[] =
    "\nsssss Codeattr sssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssss\n";

void dump_codeattr(const methodinformation *minfo, FILE *stream) {
    if (!stream) return;
    print_title(
        minfo, stream,
        Is_quadruple_minfo(minfo)
            ? "\nsssss Codeattr with Quadruple ssssssssssssssssssssssssssssssssssssssssssssssssssssssssss\n"
            : PLAIN_BANNER);
    list_operations(minfo, stream, true);
}

void dump_codeattr_unremoved(const methodinformation *minfo, FILE *stream) {
    if (!stream) return;
    print_title(
        minfo, stream,
        Is_quadruple_minfo(minfo)
            ? "\nsssss Codeattr with Quadruple except for removed sssssssssssssssssssssssssssssssssssssss\n"
            : PLAIN_BANNER);
    list_operations(minfo, stream, false);
}

void dump_codeattr_pre(FILE *stream, const methodinformation *minfo, const cp_item *cp) {
    if (!stream) return;
    print_title(
        minfo, stream,
        "\nsssss Codeattr pre sssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssssss\n");
    int in_method = 0;
    for (int i = 1; i < minfo->n_bb - 1; ++i) {
        const bbattribute *bb = minfo->bb_table[i];
        for (int j = 0; j < bb->n_code; ++j, ++in_method) {
            dump_one_codeattr(minfo, stream, i, in_method, in_method, 0, cp, bb->code + j, true);
        }
    }
    print_file(stream, "%s", RULE);
}

// ---- Chains of definitions and uses

static void add_chain(text_line &line, const char *title, const dunit *operand) {
    line.add("%s (", title);
    if (operand->chain == 0) {
        line.add("nothing");
    } else if (tag_dunit(operand) & TAG_SINGLE_CHAIN) {
        line.add("(%d,%d)", operand->chain & 0xFFFF, operand->chain >> 16);
    } else {
        for (auto *node = reinterpret_cast<const chain_node *>(operand->chain); node; node = node->next) {
            line.add("(%d,%d)", node->bb, node->index);
        }
    }
    line.add(")\n");
}

void dump_codeattr_ud_du(const methodinformation *minfo, FILE *stream) {
    if (!stream) return;
    const fieldblock &fb = minfo->mb->fb;
    print_file(stream,
               "### Codeattr ###########################################\n    %s %s {%s} nlocals = %d\n",
               fb.name, fb.signature, fb.clazz->name, minfo->nlocals);
    for (const bbattribute *bb : reachable_blocks(minfo)) {
        for (int j = 0; j < bb->n_code; ++j) {
            cattr *c = bb->code[j];
            if (Get_REMOVED(c)) continue;
            text_line line;
            line.add("[%4d] %4d %15s \n", bb->bb_id, j, opc_name_table[Get_OPC(c)]);
            add_chain(line, "DU-CHAIN", dest_cattr(c));
            if (Get_UD_NOOPRND(c)) line.add("UD-CHAIN (NO OPERAND)\n");
            for_each_source(c, [&](const dunit *source) { add_chain(line, "UD-CHAIN", source); });
            line.print(stream);
        }
    }
    print_file(stream, "########################################################\n\n");
}

// ---- Small tables

void dump_bb_renumbering_table(const methodinformation *minfo, int n_new, FILE *stream) {
    if (!stream) return;
    print_file(stream, "rrrrr BB renumbering table rrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrr\n");
    for (int i = 0; i < n_new; ++i) {
        int old_number = 0;
        const auto is_it = [i](const bbattribute *bb) { return bb->bb_id == i && !Is_unreach_bbattr(bb); };
        while (old_number < minfo->n_bb && !is_it(minfo->bb_table[old_number])) ++old_number;
        jit_assert(old_number < minfo->n_bb);
        print_file(stream, "    %6d <- %6d\n", i, old_number);
    }
    print_file(stream, "rrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrrr\n");
}

void dump_bv(const uint32_t *bits, int n, FILE *stream) {
    jit_assert(n > 0);
    text_line line;
    for (int i = 0; i < n; ++i) {
        if (i > 0 && i % 4 == 0) line.add(" ");
        line.add("%d", bits[i / 32] >> i % 32 & 1);
    }
    line.add("\n");
    line.print(stream);
}
