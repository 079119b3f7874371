// A line of a dump while it is put together. It reaches the stream in one piece.
#pragma once

#include <string>

#include "dump/dump.h"
#include "trace/trace.h"

struct text_line {
    std::string text;
    void add(const char *format, ...) PRINTS(2, 3);
    void print(FILE *stream) const { print_file(stream, "%s", text.c_str()); }
};

// The operation's mnemonic and what it holds besides its quadruple operands.
void add_operation_text(text_line &line, const methodinformation *minfo, int bb, const cp_item *cp,
                        const cattr *c, bool is_pre);
void add_status_names(text_line &line, const methodblock *mb);
