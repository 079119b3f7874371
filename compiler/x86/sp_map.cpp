// The map of esp over a method's code.

#include "x86/sp_map.h"

#include <algorithm>
#include <bit>

#include "memory/code.h"
#include "memory/compile_frame.h"
#include "trace/trace.h"
#include "x86/line_map.h"

sp_entry *create_sp_entry(inst_attr *ia, int sp_offset) {
    jit_assert(sp_offset <= 0);
    const uint32_t code_offset = ia->CP - ia->md.code_start;
    const uint16_t sp_words = -sp_offset / 4;
    sp_entry *&newest = ia->md.sp_list;
    if (newest && newest->code_offset == code_offset) {
        newest->sp_words = sp_words;
        return newest;
    }
    auto *entry = wmem_new<sp_entry>(ia->minfo->wsid);
    *entry = {newest, code_offset, sp_words};
    return newest = entry;
}

void fix_sp_entry(inst_attr *ia, sp_entry *entry, const uint8_t *address) {
    entry->code_offset = address - ia->md.code_start;
}

void set_sp_offset(inst_attr *ia, int sp_offset) {
    if (sp_offset < INT16_MIN) throw AttemptAbandoned{"frame beyond 32 KB"};
    ia->md.current_sp_offset = sp_offset;
    jit_assert(sp_offset <= 4);
}

void continue_at_sp_offset(inst_attr *ia, int sp_offset) {
    set_sp_offset(ia, sp_offset);
    if (ia->pass != 1) create_sp_entry(ia, sp_offset);
}

static void put_entry(uint8_t *&at, int size, uint32_t value) {
    std::memcpy(at, &value, size);
    at += size;
}

void create_sp(inst_attr *ia, methodinformation *minfo, uint32_t code_size) {
    uint32_t n = 0, code_bits = 0, sp_bits = 0;
    sp_entry *oldest = nullptr;
    for (sp_entry *entry = ia->md.sp_list, *older; entry; entry = older) {
        older = entry->next;
        entry->next = oldest;
        oldest = entry;
        code_bits |= entry->code_offset;
        sp_bits |= entry->sp_words;
        ++n;
    }
    ia->md.sp_list = nullptr;
    print_codefile_minfo(minfo, "create_sp: n_entry=%d, code=%d, sp=%d (bits)\n", n,
                         std::bit_width(code_bits), std::bit_width(sp_bits));

    sp_ofs_info *map = nullptr;
    const GrowingTable<uint8_t> &lines = ia->md.lines.bytes;
    if (n || lines.n) {
        const auto bytes = [](uint32_t bits) { return std::max(1, (int(std::bit_width(bits)) + 7) / 8); };
        int code_type = bytes(code_bits);
        const int sp_type = bytes(sp_bits);
        if (code_type == 3) {
            print_codefile_minfo(minfo, "create_sp: change code_offset_type=3 to 4\n");
            code_type = 4;
        }
        print_codefile_minfo(minfo, "create_sp: code=%d, sp=%d (bytes)\n", code_type, sp_type);

        const uint32_t tbl_size = sizeof(sp_ofs_info) + n * (code_type + sp_type) + lines.n;
        map = static_cast<sp_ofs_info *>(alloc_committed_memory(&minfo->committed_chain, tbl_size));
        if (!map) throw AttemptAbandoned{"no memory for the map of esp"};
        auto *code_offset = reinterpret_cast<uint8_t *>(map + 1), *sp_offset = code_offset + n * code_type;
        *map = {uint8_t(code_type), uint8_t(sp_type), lines.n != 0, sp_offset};
        for (const sp_entry *entry = oldest; entry; entry = entry->next) {
            put_entry(code_offset, code_type, entry->code_offset);
            put_entry(sp_offset, sp_type, entry->sp_words);
        }
        std::copy_n(lines.records, lines.n, sp_offset);
        print_codefile_minfo(minfo, "create_sp: n_entry=%d, type=%d byte (code=%d, sp=%d), ratio=%d %%\n", n,
                             code_type + sp_type, code_type, sp_type, tbl_size * 100 / code_size);
    }
    if (compile_frame *frame = current_compile_frame()) frame->sp_map = map;
}

void create_sp_from_list(methodinformation *minfo, const uint8_t *code_start, const sp_pair *pairs, int n,
                         int line) {
    if (n == 0) return;
    inst_attr ia{};
    ia.pass = 2;
    ia.flags = CG_NOT_SCHEDULED;
    ia.minfo = minfo;
    ia.md.code_start = const_cast<uint8_t *>(code_start);
    minfo->wsid = wmem_create(n * sizeof(sp_entry));
    if (!minfo->wsid) throw AttemptAbandoned{"no memory for the map of esp"};
    for (int i = 0; i < n; ++i) {
        ia.CP = const_cast<uint8_t *>(pairs[i].address);
        create_sp_entry(&ia, pairs[i].sp_offset);
    }
    ia.md.lines.bytes.pool = minfo->wsid;
    ia.md.lines.last.line = line;
    end_lines(&ia);
    create_sp(&ia, minfo, 1);
    wmem_free(minfo->wsid);
    minfo->wsid = nullptr;
}
