// The map of lines over a method's code: for each run its length and the step to its line, from the end of
// the run before and from its line. The last one has the length 0. Where all is on the method's first line
// there is no map.
//
// Numbers have 7 bits in a byte, the lowest first; all bytes but the last have the high bit set. The lowest
// bit of a step is its sign.

#include "x86/line_map.h"

#include "ir/lines.h"

// The method whose bytecode the operation comes from, if that is known and has lines; else null.
static const methodblock *method_of(const inst_attr *ia, const cattr *c) {
    const methodblock *mb = ia->md.place.scope ? ia->md.place.scope->mb : ia->mb;
    return c->bytecode_index >= 0 && mb->line_table_length ? mb : nullptr;
}

void enter_other_line(inst_attr *ia, const cattr *c) {
    const methodblock *mb = method_of(ia, c);
    if (!mb) return;
    const int n = lines_up_to(mb, c->bytecode_index);
    ia->md.place.line = n - 1;
    ia->md.lines.first = n == 0 ? 0 : mb->line_table[n - 1].pc;
    ia->md.lines.size =
        (n == mb->line_table_length ? mb->code_length : mb->line_table[n].pc) - ia->md.lines.first;
}

void enter_line_of_access(inst_attr *ia, const cattr *load) {
    const methodblock *mb = is_on_line(ia, load) ? nullptr : method_of(ia, load);
    if (mb) ia->md.lines.access_line = lines_up_to(mb, load->bytecode_index) - 1;
}

static void put_number(GrowingTable<uint8_t> &bytes, uint32_t number) {
    for (; number >= 0x80; number >>= 7) bytes.add() = number | 0x80;
    bytes.add() = number;
}

static void write_run(line_map &map) {
    const int step = map.last.line - map.written.line;
    put_number(map.bytes, map.last.end - map.written.end);
    put_number(map.bytes, step < 0 ? -2 * step - 1 : 2 * step);
    map.written = map.last;
}

void note_line(inst_attr *ia, int line, const uint8_t *end) {
    line_map &map = ia->md.lines;
    if (map.last.line != line && map.last.end) write_run(map);
    map.last = {uint32_t(end - ia->md.code_start), line};
}

void end_lines(inst_attr *ia) {
    line_map &map = ia->md.lines;
    if (map.bytes.n == 0 && map.last.line == 0) return;
    map.last.end = map.written.end;
    write_run(map);
}
