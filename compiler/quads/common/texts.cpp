// What a loop reads of a string stays in locals while it runs: its length, and where its characters begin.
//
//     before:  s.charAt(i) = s.value[s.offset + i]
//     after:   s.charAt(i) = first[i], with first = s.value + 2 * s.offset before the loop
//
// A string's fields never change, so no call and no store in the loop matters; only the string must be there
// when the loop begins. `first` is treated like an array's address, though it may lie within one.

#include <algorithm>
#include <span>

#include "ir/block_numbers.h"
#include "ir/text.h"
#include "memory/pool.h"
#include "quads/common/common.h"
#include "quads/last_writer.h"
#include "graph/graph.h"

namespace {

bool is_rare(const bbattribute *bb) { return bb->attr2 & BBATTR2_RARE_PATH; }

// ================ Characters

// The operation that gave the operand its value, in the same block; -1: none did.
int maker_of(const bbattribute *bb, int before, const dunit *operand) {
    return is_local_dunit(operand) ? last_writer(bb, before, words_of(operand)) : -1;
}

// The string whose field the operand holds, -1: none.
int text_behind(const bbattribute *bb, int before, const dunit *operand, int field) {
    const int i = maker_of(bb, before, operand);
    const bool reads = i >= 0 && reads_text(bb->code[i], field) && is_local_dunit(src1_cattr(bb->code[i]));
    return reads ? data_dunit(src1_cattr(bb->code[i])) : -1;
}

struct Character {
    int text = -1;  // the string's local
    const dunit *index;
};

// Of `value[offset + index]`.
Character character_at(const bbattribute *bb, int i) {
    const cattr *c = bb->code[i];
    if (Get_OPC(c) != OPC_IALOAD || Get_TYPE(c) != IALOAD_OP_C) return {};
    const int text = text_behind(bb, i, src1_cattr(c), TEXT_VALUE), at = maker_of(bb, i, src2_cattr(c));
    if (text < 0 || at < 0) return {};
    const cattr *sum = bb->code[at];
    if (Get_OPC(sum) != OPC_IOP2 || Get_SUBOP(sum) != OP_ADD) return {};
    const bool second = text_behind(bb, at, src1_cattr(sum), TEXT_OFFSET) == text;
    if (!second && text_behind(bb, at, src2_cattr(sum), TEXT_OFFSET) != text) return {};
    const dunit *index = second ? src2_cattr(sum) : src1_cattr(sum);
    const bool stays =
        is_local_dunit(index) ? maker_of(bb, i, index) < at : takes_literal(c, src2_cattr(c), index);
    if (!stays || Get_memclass_dunit(index) > MC_NEG_LITERAL) return {};
    return {text, index};
}

// ================ Copies of a whole string

// Its characters, from the first one on, and as many as there are: no range needs to be tested.
void mark_whole_texts(const methodinformation *minfo) {
    if (!(minfo->contents & CONTENTS_ARRAYCOPY)) return;
    for (const bbattribute *bb : reachable_blocks(minfo))
        for (int i = 0; i < bb->n_code; ++i) {
            cattr *c = bb->code[i];
            if (Get_OPC(c) != OPC_MEMCOPY) continue;
            const qoperand *from = srcs_cattr(c), *index = from->next, *count = index->next->next->next;
            const int text = text_behind(bb, i, &from->source, TEXT_VALUE);
            if (text < 0 || text_behind(bb, i, &index->source, TEXT_OFFSET) != text ||
                text_behind(bb, i, &count->source, TEXT_COUNT) != text)
                continue;
            int first = i;
            for (const qoperand *part : {from, index, count})
                first = std::min(first, maker_of(bb, i, &part->source));
            const dunit name = local_operand(text, QTYPE_OBJECT);
            if (maker_of(bb, i, &name) < first) c->attr |= CATTR_NO_BOUNDSCHECK;
        }
}

// ================ One level of a loop

struct View {
    int text, first, count;  // locals
};

struct Texts {
    methodinformation *minfo;
    const NotNull &not_null;
    const loopattribute *level;
    uint8_t *written;  // by local: in the level, or not yet known to be a string before it
    static constexpr int MOST_VIEWS = 8;
    View views[MOST_VIEWS] = {};
    int n = 0;

    const View *find(int text) const {
        const View *end = views + n,
                   *view = std::find_if(views, end, [&](const View &v) { return v.text == text; });
        return view == end ? nullptr : view;
    }

    const View *view_of(int text) {
        if (written[text] || !not_null.at_entry(level->bwd_entry, text)) return nullptr;
        if (const View *view = find(text)) return view;
        if (n == MOST_VIEWS) return nullptr;
        const int first = minfo->nlocals;
        minfo->nlocals += 2;
        return &(views[n++] = {text, first, first + 1});
    }

    void note_written() const {
        std::fill_n(written, minfo->nlocals, 0);
        for (int i = 0; i < level->n_bb; ++i)
            for (const cattr *c : operations(level->bb_table[i])) {
                const LocalWords words = words_of(dest_cattr(c));
                std::fill(written + words.first, written + words.end(), 1);
                // What has to be asked for its class may be no string when the loop begins.
                if ((Get_OPC(c) == OPC_CHECKCAST || Get_OPC(c) == OPC_INSTANCEOF) &&
                    is_local_dunit(src1_cattr(c)))
                    written[data_dunit(src1_cattr(c))] = 1;
            }
    }

    void read_characters(const bbattribute *bb) {
        for (int i = 0; i < bb->n_code; ++i) {
            cattr *c = bb->code[i];
            const Character character = character_at(bb, i);
            const View *view = character.text < 0 ? nullptr : view_of(character.text);
            if (!view) continue;
            for (int k = i - 1; k >= 0; --k)  // of the array
                if (Get_OPC(bb->code[k]) == OPC_NULLCHECK &&
                    is_same_value(src1_cattr(c), src1_cattr(bb->code[k])))
                    remove_record(bb->code[k]);
                else if (words_of(dest_cattr(bb->code[k])).overlap(words_of(src1_cattr(c))))
                    break;
            src2_cattr(c)->u = character.index->u;
            set_unit(src1_cattr(c)->u, MC_LOCAL, QTYPE_INT, view->first);
        }
    }

    void read_length(cattr *c) const {
        if (!reads_text(c, TEXT_COUNT) || !is_local_dunit(src1_cattr(c))) return;
        if (const View *view = find(data_dunit(src1_cattr(c))))
            make_copy(c, dunit{*dest_cattr(c)}, local_operand(view->count, QTYPE_INT), QTYPE_INT);
    }

    // On all ways into the loop.
    void write_views(const ClassClass *string) const {
        const bbattribute *entry = level->bwd_entry;
        bbattribute *pad = add_block(minfo, entry);
        bbattribute **end = level->bb_table + level->n_bb;
        for (bbattribute *bb : reachable_blocks(minfo))
            if (std::find(level->bb_table, end, bb) == end) redirect_edges(bb, entry->bb_id, pad->bb_id);
        set_successors(minfo, pad, {entry->bb_id});
        pad->code = wmem_new<cattr *>(minfo->wsid, 5 * n);
        const auto add = [&](Opcode opcode, int to, int from, QuadType type) {
            cattr *c = pad->code[pad->n_code++] = new_operation(minfo, entry->code[0], opcode);
            read_local(c, from, type);
            write_local(c, to, opcode == OPC_AGETFIELD ? QTYPE_OBJECT : QTYPE_INT);
            return c;
        };
        const auto load = [&](int to, const View &view, int field) {
            const Opcode opcode = field == TEXT_VALUE ? OPC_AGETFIELD : OPC_IGETFIELD;
            add(opcode, to, view.text, QTYPE_OBJECT)->resolved = text_field(string, field);
        };
        const auto compute = [&](int to, SubOp operation) {
            cattr *c = add(OPC_IOP2, to, to, QTYPE_INT);
            c->index = operation;
            return c;
        };
        for (const View &view : std::span(views, n)) {
            load(view.first, view, TEXT_VALUE);
            load(view.count, view, TEXT_OFFSET);
            read_int(compute(view.count, OP_SHL), 1);
            read_local(compute(view.first, OP_ADD), view.count);
            load(view.count, view, TEXT_COUNT);
        }
        add_cins_list(minfo, level->top_index, pad->bb_id, pad->bb_id, 1);
    }
};

// The class String, if the loop reads characters of strings.
const ClassClass *reads_texts(const loopinformation *loop) {
    const loopattribute *level = loop->outer;
    for (int i = 0; i < level->n_bb; ++i)
        for (const cattr *c : operations(level->bb_table[i]))
            if (reads_text(c, TEXT_VALUE)) return static_cast<const fieldblock *>(c->resolved)->clazz;
    return nullptr;
}

}  // namespace

int keep_texts(methodinformation *minfo, dfq_attr *dfq) {
    if (is_set(minfo, A_NPRIVATIZE) || constructs_text(minfo->mb)) return 0;
    mark_whole_texts(minfo);
    NotNull not_null{};
    bool changed = false;
    for (int i = 0; i < minfo->n_loops; ++i) {
        const loopinformation *loop = minfo->loop_table[i];
        const ClassClass *string = Is_valid_loop(loop) ? reads_texts(loop) : nullptr;
        if (!string) continue;
        if (!not_null.flow) not_null = find_not_null(minfo, dfq);
        for (int k = loop->nest_level - 1; k >= 0; --k) {
            Texts texts{minfo, not_null, loop->inner[k],
                        wmem_new<uint8_t>(minfo->wsid_local, minfo->nlocals)};
            texts.note_written();
            const std::span blocks(texts.level->bb_table, texts.level->n_bb);
            for (const bbattribute *bb : blocks)
                if (!is_rare(bb)) texts.read_characters(bb);
            if (texts.n == 0) continue;
            for (const bbattribute *bb : blocks)
                for (cattr *c : operations(bb)) texts.read_length(c);
            texts.write_views(string);
            changed = true;
        }
    }
    if (!changed) return 0;
    order_blocks_anew(minfo, dfq);
    dfq->flags |= DFQ_DEAD_STORES;
    return 0;
}
