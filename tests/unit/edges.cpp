// The code between two states of the registers: a table of start, target and instructions.
//
// A state lists what registers hold: "eax=1 edi=2*" is local 1 in eax and local 2, changed, in edi. Behind a
// bar follow the x87 registers from the bottom up: "| 4 5*". Frame slots print as "[local]".

#include <regex>
#include <sstream>

#include "codegen_context.h"
#include "regs/regs.h"
#include "unit.h"
#include "x86/instruction.h"
#include "x86/moves.h"

constexpr int N_LOCALS = 26;

struct edge_case {
    const char *name, *start, *target, *code;
};

static const edge_case cases[] = {
    {"nothing to do", "eax=1 edi=2* | 8", "eax=1 edi=2* | 8", ""},
    {"changed there is not changed here", "eax=1", "eax=1*", ""},
    {"unchanged there: memory learns it", "eax=1*", "eax=1", "mov [1], eax"},
    {"not wanted", "eax=1* edx=2", "", "mov [1], eax"},
    {"missing", "eax=1", "eax=1 esi=2* edi=3", "mov esi, [2]; mov edi, [3]"},
    {"stored before it is overwritten", "eax=1* edx=2", "eax=2", "mov [1], eax; mov eax, edx"},
    {"loaded behind the moves", "eax=1", "eax=2 edx=1", "mov edx, eax; mov eax, [2]"},
    {"chain", "eax=1 edx=2 ecx=3", "edx=1 ecx=2", "mov ecx, edx; mov edx, eax"},
    {"swap", "eax=1 edx=2*", "eax=2* edx=1", "mov ecx, edx; mov edx, eax; mov eax, ecx"},
    {"swap beside a chain", "eax=1 edx=2 ecx=3 ebx=4", "eax=2 edx=1 ebx=3 esi=4",
     "mov esi, ebx; mov ebx, ecx; mov ecx, edx; mov edx, eax; mov eax, ecx"},
    {"cycle of three", "eax=1 edx=2 ecx=3", "eax=3 edx=1 ecx=2",
     "mov ebx, ecx; mov ecx, edx; mov edx, eax; mov eax, ebx"},
    {"cycle of all", "eax=1 edx=2 ecx=3 ebx=4 ebp=5 esi=6 edi=7", "eax=7 edx=1 ecx=2 ebx=3 ebp=4 esi=5 edi=6",
     "xchg edi, esi; xchg esi, ebp; xchg ebp, ebx; xchg ebx, ecx; xchg ecx, edx; xchg edx, eax"},

    {"x87: other order", "| 8 10", "| 10 8", "fxch ST(1)"},
    {"x87: rotated", "| 8 10 12", "| 10 12 8", "fxch ST(1); fxch ST(2)"},
    {"x87: two swaps", "| 8 10 12 14 16", "| 10 8 14 12 16",
     "fxch ST(4); fxch ST(3); fxch ST(4); fxch ST(2); fxch ST(1); fxch ST(2)"},
    {"x87: changed below the top", "| 8* 10", "| 8 10", "fxch ST(1); fst [8]; fxch ST(1)"},
    {"x87: not wanted", "| 8* 10 12", "| 10", "fstp ST(0); fxch ST(1); fstp [8]"},
    {"x87: full", "| 8 10 12 14 16 18 20 22*", "| 8 10 12 14 16 18 20 24", "fstp [22]; fld [24]"},
    {"x87: missing below", "| 10", "| 8 10", "fld [8]; fxch ST(1)"},
};

// Local numbers from 8 on are doubles.
static void set_state(inst_attr *ia, const char *text) {
    std::istringstream words(text);
    std::string word;
    bool x87 = false;
    restore_register_info(ia, ia->BB_tbl[0]->reg_info);
    while (words >> word) {
        if (word == "|") {
            x87 = true;
            continue;
        }
        const bool dirty = word.back() == '*';
        const int local = std::stoi(word.substr(x87 ? 0 : word.find('=') + 1));
        op_desc *records = x87 ? ia->curr_fp_reg : ia->curr_int_reg;
        reg_status &s = x87 ? ia->curr_fp_reg_status : ia->curr_int_reg_status;
        int i = x87 ? ia->hw_fp_stack_top++ : 0;
        while (!x87 && reg_name(ireg_to_reg(i)) != word.substr(0, 3)) ++i;
        records[i] = {OP_KIND_LOCAL, x87 ? OP_TYPE_DOUBLE : OP_TYPE_INT, 0, local, nullptr};
        s.U |= 1 << i, s.in_use |= 1 << i, s.valid |= 1 << i;
        if (dirty) s.dirty |= 1 << i;
    }
}

// The instructions of a listing, with locals for their frame slots.
static std::string instructions(const inst_attr *ia, const std::string &listing) {
    static const std::regex line("  (\\w+ +[^;]*?)\\s*;.*"), slot("(?:\\w+ ptr )?\\[esp-([0-9a-f]+)h\\]");
    std::istringstream lines(listing);
    std::string text, all;
    std::smatch match;
    while (std::getline(lines, text)) {
        if (!std::regex_match(text, match, line)) continue;
        std::string instruction = match[1];
        if (std::regex_search(instruction, match, slot)) {
            const int c_ofst = -std::stoi(match[1], nullptr, 16);
            int local = 0;
            while (local_index_to_c_ofst(const_cast<inst_attr *>(ia), local, local >= 8) != c_ofst) ++local;
            instruction = match.prefix().str() + "[" + std::to_string(local) + "]" + match.suffix().str();
        }
        all += (all.empty() ? "" : "; ") + instruction;
    }
    return all;
}

int main() {
    codegen_context context;
    inst_attr *ia = &context.ia;
    context.minfo.nlocals = N_LOCALS;
    context.minfo.method_attrib = MATTR_NO_LIVEVAR | MATTR_NO_MEANTIME;
    bbattribute entry{}, exit{}, *blocks[] = {&entry, &exit};
    context.minfo.bb_table = ia->BB_tbl = blocks;
    context.minfo.n_bb = 2;
    local_spill spill[N_LOCALS]{};
    for (int i = 0; i < N_LOCALS; ++i) spill[i].slot = i;
    ia->spill_table = spill;
    ia->n_spilled_locals = N_LOCALS;
    initialize_reg_alloc(ia, context.minfo.wsid);
    context.start_pass(2);
    entry.reg_info = save_register_info(ia);

    for (const edge_case &c : cases) {
        set_state(ia, c.target);
        const reg_info *target = save_register_info(ia);
        set_state(ia, c.start);
        context.take_listing();
        gen_change_registers(ia, target);
        const std::string code = instructions(ia, context.take_listing());
        CHECK_CASE(code == c.code, (c.name + (": " + code)).c_str());
        CHECK_CASE(equal_register_info(ia, target), c.name);
    }
    return finish();
}
