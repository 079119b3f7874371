// A code-generation context for test programs: emits into a buffer of executable memory and keeps the
// listing.
#pragma once

#include <sys/mman.h>

#include <cstdlib>
#include <string>

#include "fake_machine.h"
#include "ir/processor.h"
#include "trace/trace.h"
#include "sequences/sequences.h"

struct codegen_context {
    static constexpr int CODE_SIZE = 1 << 20;

    fake_machine machine;
    methodinformation minfo{};
    inst_attr ia{};
    uint8_t *code;
    char *listing = nullptr;
    size_t listing_size = 0;
    FILE *stream = open_memstream(&listing, &listing_size);
    int32_t bb_bytes[2]{};

    explicit codegen_context(const char *signature = "()I") {
        code = static_cast<uint8_t *>(
            mmap(nullptr, CODE_SIZE, PROT_READ | PROT_WRITE | PROT_EXEC, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0));
        minfo.mb = ia.mb = machine.add_method("T", "m", signature);
        minfo.args_size = minfo.mb->args_size;
        ia.mb->fb.access = ACC_STATIC;
        minfo.wsid = wmem_create();
        minfo.code_file = stream;
        ia.minfo = &minfo;
        ia.bb_bytes = bb_bytes;
        ia.flags = CG_NOT_SCHEDULED;
        ia.md.throws.pool = ia.md.lines.bytes.pool = ia.patches.pool = ia.links.pool = minfo.wsid;
        debug_pass = 2;
        start_pass(1);
    }
    ~codegen_context() {
        std::fclose(stream);
        std::free(listing);
        munmap(code, CODE_SIZE);
    }

    void start_pass(int pass) {
        begin_pass(&ia, pass);
        ia.CP = pass == 1 ? ia.scratch : code;
        ia.md.code_start = code;
        ia.md.sp_list = nullptr;
        ia.md.current_sp_offset = 0;
        if (pass == 1) ia.byte_count = 0;
    }
    std::string take_listing() {
        std::fflush(stream);
        std::string text(listing, listing_size);
        std::rewind(stream);
        return text;
    }
};
