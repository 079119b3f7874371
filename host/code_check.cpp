// Refuses code that cannot be walked through safely.
//
// First every instruction is read in order, which finds where instructions begin; then the stack's depth is
// followed along all ways from the start and from the exception handlers. Types of values are not looked at.
// Leaves in the exception table the last covered instruction as end of each range, and the interpreter's
// copy.

#include <cstring>
#include <map>
#include <vector>

#include "host/bytecodes.h"
#include "host/loader.h"

namespace host {

namespace {

enum class Form : uint8_t {
    none,
    ldc,
    ldc_w,
    ldc2_w,
    local,
    local2,
    local_0,
    local_1,
    local_2,
    local_3,
    local2_0,
    local2_1,
    local2_2,
    local2_3,
    iinc,
    branch,
    goto_,
    goto_w,
    jsr,
    jsr_w,
    ret,
    tableswitch,
    lookupswitch,
    return_,
    throw_,
    field,
    invoke,
    invokeinterface,
    new_,
    newarray,
    class_,
    multianewarray,
    wide,
    illegal,
};

struct BytecodeInfo {
    const char *name;
    uint8_t length;  // 0: computed
    Form form;
    int8_t pops, pushes;
};

const BytecodeInfo bytecodes[N_BYTECODES] = {
#define BYTECODE(name, length, form, pops, pushes) {#name, length, Form::form, pops, pushes},
#include "machine/bytecodes.def"
};

constexpr int UNSEEN = -1;

struct Checker {
    const ClassClass *cb;
    const methodblock *mb;
    const uint8_t *code;
    int length;
    std::vector<bool> begins;         // an instruction begins here
    std::vector<int> depth;           // stack words on entry, UNSEEN = not reached yet
    std::vector<int> work;            // places whose successors are to be looked at
    std::map<int, bool> subroutines;  // by entry: whether it returns

    Checker(const ClassClass *cb, const methodblock *mb)
        : cb(cb), mb(mb), code(mb->code), length(mb->code_length), begins(length), depth(length, UNSEEN) {}

    [[noreturn]] void refuse(int pc, const std::string &why) const {
        throw BadClass{VERIFY_ERROR, std::string(cb->name) + "." + mb->fb.name + mb->fb.signature + ": " +
                                         why + " at " + std::to_string(pc)};
    }
};

// ---- Operands

int constant(const Checker &c, int pc, int index, int kinds) {
    const cp_item *cp = c.cb->constantpool;
    if (index == 0 || index >= c.cb->constantpool_count || !(kinds >> cp_tag(cp, index) & 1)) {
        c.refuse(pc, std::string(bytecodes[c.code[pc]].name) + " with the wrong constant " +
                         std::to_string(index));
    }
    return index;
}

const char *member_text(const Checker &c, int index, bool signature) {
    const cp_item *cp = c.cb->constantpool;
    uint32_t name_type = cp[cp[index].u & 0xFFFF].u;
    return cp[signature ? name_type & 0xFFFF : name_type >> 16].text;
}

const char *class_entry(const Checker &c, int index) {
    const cp_item *cp = c.cb->constantpool;
    return cp[cp[index].i].text;
}

void check_local(const Checker &c, int pc, int index, int words) {
    if (index + words > c.mb->nlocals) c.refuse(pc, "local " + std::to_string(index) + " out of range");
}

// Length of the instruction, its operands checked but for targets.
int read_instruction(const Checker &c, int pc) {
    const uint8_t *p = c.code + pc;
    int room = c.length - pc;
    auto need = [&](int n) {
        if (n > room) c.refuse(pc, "instruction cut short");
        return n;
    };
    if (*p >= N_BYTECODES || bytecodes[*p].form == Form::illegal) {
        c.refuse(pc, "illegal instruction " + std::to_string(*p));
    }
    Form form = bytecodes[*p].form;
    int length = need(bytecodes[*p].length);
    switch (form) {
        case Form::ldc:
            constant(c, pc, p[1], 1 << CONSTANT_Integer | 1 << CONSTANT_Float | 1 << CONSTANT_String);
            break;
        case Form::ldc_w:
            constant(c, pc, read_u2(p + 1),
                     1 << CONSTANT_Integer | 1 << CONSTANT_Float | 1 << CONSTANT_String);
            break;
        case Form::ldc2_w:
            constant(c, pc, read_u2(p + 1), 1 << CONSTANT_Long | 1 << CONSTANT_Double);
            break;
        case Form::local:
        case Form::local2:
        case Form::ret:
            check_local(c, pc, p[1], form == Form::local2 ? 2 : 1);
            break;
        case Form::local_0:
        case Form::local_1:
        case Form::local_2:
        case Form::local_3:
            check_local(c, pc, static_cast<int>(form) - static_cast<int>(Form::local_0), 1);
            break;
        case Form::local2_0:
        case Form::local2_1:
        case Form::local2_2:
        case Form::local2_3:
            check_local(c, pc, static_cast<int>(form) - static_cast<int>(Form::local2_0), 2);
            break;
        case Form::iinc:
            check_local(c, pc, p[1], 1);
            break;
        case Form::field:
            constant(c, pc, read_u2(p + 1), 1 << CONSTANT_Fieldref);
            break;
        case Form::invoke: {
            const char *name =
                member_text(c, constant(c, pc, read_u2(p + 1), 1 << CONSTANT_Methodref), false);
            if (*name == '<' && (strcmp(name, "<init>") != 0 || *p != op_invokespecial)) {
                c.refuse(pc, std::string("call of ") + name);
            }
            break;
        }
        case Form::invokeinterface: {
            int index = constant(c, pc, read_u2(p + 1), 1 << CONSTANT_InterfaceMethodref), n_words = 0;
            is_method_signature(member_text(c, index, true), &n_words);
            if (*member_text(c, index, false) == '<' || p[3] != n_words + 1) c.refuse(pc, "malformed call");
            break;
        }
        case Form::new_:
            if (*class_entry(c, constant(c, pc, read_u2(p + 1), 1 << CONSTANT_Class)) == '[')
                c.refuse(pc, "new array");
            break;
        case Form::newarray:
            if (p[1] < T_BOOLEAN || p[1] > T_LONG) c.refuse(pc, "array of an unknown type");
            break;
        case Form::class_:
            constant(c, pc, read_u2(p + 1), 1 << CONSTANT_Class);
            break;
        case Form::multianewarray: {
            const char *name = class_entry(c, constant(c, pc, read_u2(p + 1), 1 << CONSTANT_Class));
            if (p[3] == 0 || strspn(name, "[") < p[3]) c.refuse(pc, "array with too many dimensions");
            break;
        }
        case Form::wide: {
            need(2);
            Form inner = p[1] < N_BYTECODES ? bytecodes[p[1]].form : Form::illegal;
            if (inner != Form::local && inner != Form::local2 && inner != Form::ret && inner != Form::iinc) {
                c.refuse(pc, "wide before an instruction without local");
            }
            need(inner == Form::iinc ? 6 : 4);
            check_local(c, pc, read_u2(p + 2), inner == Form::local2 ? 2 : 1);
            return inner == Form::iinc ? 6 : 4;
        }
        case Form::tableswitch:
        case Form::lookupswitch: {
            const uint8_t *operands = switch_operands(c.code, p);
            int before = operands - p;
            need(before + (form == Form::tableswitch ? 12 : 8));
            if (form == Form::tableswitch) {
                int64_t low = read_s4(operands + 4), high = read_s4(operands + 8);
                if (low > high || high - low >= c.length) c.refuse(pc, "malformed switch");
                return need(before + 12 + 4 * static_cast<int>(high - low + 1));
            }
            int n = read_s4(operands + 4);
            if (n < 0 || n >= c.length) c.refuse(pc, "malformed switch");
            int size = need(before + 8 + 8 * n);
            for (int i = 1; i < n; ++i) {
                if (read_s4(operands + 8 * i) >= read_s4(operands + 8 + 8 * i))
                    c.refuse(pc, "unsorted switch");
            }
            return size;
        }
        case Form::return_: {
            static const char types[] = "JFDL[V";
            static const uint8_t wanted[] = {op_lreturn, op_freturn, op_dreturn,
                                             op_areturn, op_areturn, op_return};
            const char *type = strchr(types, c.mb->result_type);
            if (*p != (type ? wanted[type - types] : +op_ireturn)) c.refuse(pc, "return of the wrong type");
            break;
        }
        default:
            break;
    }
    return length;
}

// ---- Ways through the code

int target(const Checker &c, int pc, int64_t offset) {
    int64_t to = pc + offset;
    if (to < 0 || to >= c.length || !c.begins[to]) c.refuse(pc, "branch to " + std::to_string(to));
    return static_cast<int>(to);
}

// Calls `go(place)` for every place a branch or switch may lead to, not for the next instruction.
template <typename Go>
void for_targets(const Checker &c, int pc, Go go) {
    const uint8_t *p = c.code + pc;
    switch (bytecodes[*p].form) {
        case Form::branch:
        case Form::goto_:
        case Form::jsr:
            go(target(c, pc, read_s2(p + 1)));
            break;
        case Form::goto_w:
        case Form::jsr_w:
            go(target(c, pc, read_s4(p + 1)));
            break;
        case Form::tableswitch: {
            const uint8_t *operands = switch_operands(c.code, p);
            go(target(c, pc, read_s4(operands)));
            int n = read_s4(operands + 8) - read_s4(operands + 4) + 1;
            for (int i = 0; i < n; ++i) go(target(c, pc, read_s4(operands + 12 + 4 * i)));
            break;
        }
        case Form::lookupswitch: {
            const uint8_t *operands = switch_operands(c.code, p);
            go(target(c, pc, read_s4(operands)));
            int n = read_s4(operands + 4);
            for (int i = 0; i < n; ++i) go(target(c, pc, read_s4(operands + 12 + 8 * i)));
            break;
        }
        default:
            break;
    }
}

bool ends_way(const Checker &c, int pc) {  // the next instruction does not follow
    switch (bytecodes[c.code[pc]].form) {
        case Form::goto_:
        case Form::goto_w:
        case Form::ret:
        case Form::tableswitch:
        case Form::lookupswitch:
        case Form::return_:
        case Form::throw_:
            return true;
        case Form::wide:
            return c.code[pc + 1] == op_ret;
        default:
            return false;
    }
}

bool is_jsr(const Checker &c, int pc) { return c.code[pc] == op_jsr || c.code[pc] == op_jsr_w; }

int next_instruction(const Checker &c, int pc) {
    do {
        ++pc;
    } while (pc < c.length && !c.begins[pc]);
    return pc;
}

// The local that an `astore` or `ret` names, -1 for other instructions.
int address_local(const uint8_t *p) {
    if (*p >= op_astore_0 && *p <= op_astore_3) return *p - op_astore_0;
    if (*p == op_astore || *p == op_ret) return p[1];
    if (*p == op_wide && (p[1] == op_astore || p[1] == op_ret)) return read_u2(p + 2);
    return -1;
}

// Calls `found(pc)` for each `ret` that leads from the subroutine which begins here back to its callers,
// until it answers true.
template <typename Found>
void for_ways_back(const Checker &c, int entry, Found found) {
    int local = address_local(c.code + entry);
    std::vector<bool> seen(c.length);
    std::vector<int> work{entry};
    seen[entry] = true;
    auto visit = [&](int pc) {
        if (pc < c.length && !seen[pc]) {
            seen[pc] = true;
            work.push_back(pc);
        }
    };
    while (!work.empty()) {
        int pc = work.back();
        work.pop_back();
        const uint8_t *p = c.code + pc;
        bool is_ret = *p == op_ret || (*p == op_wide && p[1] == op_ret);
        if (is_ret && (local < 0 || address_local(p) == local) && found(pc)) return;
        for_targets(c, pc, visit);
        if (!ends_way(c, pc)) visit(next_instruction(c, pc));
    }
}

// Whether the subroutine ever goes back: only then do its callers go on behind their `jsr`, where a compiler
// may otherwise have left anything.
bool returns(Checker &c, int entry) {
    auto [known, fresh] = c.subroutines.try_emplace(entry, false);
    if (fresh) for_ways_back(c, entry, [&](int) { return known->second = true; });
    return known->second;
}

void reach(Checker &c, int from, int pc, int depth) {
    if (pc >= c.length) c.refuse(from, "control runs off the end of the code");
    if (c.depth[pc] == UNSEEN) {
        c.depth[pc] = depth;
        c.work.push_back(pc);
    } else if (c.depth[pc] != depth) {
        c.refuse(pc,
                 "two stack depths, " + std::to_string(c.depth[pc]) + " and " + std::to_string(depth) + ",");
    }
}

// Stack words that the instruction takes and leaves.
void stack_effect(const Checker &c, int pc, int *pops, int *pushes) {
    const uint8_t *p = c.code + pc;
    const BytecodeInfo *info = &bytecodes[*p];
    if (info->form == Form::wide) info = &bytecodes[p[1]];
    *pops = info->pops;
    *pushes = info->pushes;
    if (info->form == Form::field) {
        int words = is_wide(member_text(c, read_u2(p + 1), true)) ? 2 : 1;
        bool on_object = *p == op_getfield || *p == op_putfield;
        bool store = *p == op_putfield || *p == op_putstatic;
        *pops = on_object + (store ? words : 0);
        *pushes = store ? 0 : words;
    } else if (info->form == Form::invoke || info->form == Form::invokeinterface) {
        const char *signature = member_text(c, read_u2(p + 1), true);
        is_method_signature(signature, pops);
        *pops += *p != op_invokestatic;
        const char *result = strchr(signature, ')') + 1;
        *pushes = *result == 'V' ? 0 : is_wide(result) ? 2 : 1;
    } else if (info->form == Form::multianewarray) {
        *pops = p[3];
    }
}

void follow_depths(Checker &c) {
    reach(c, 0, 0, 0);
    for (int i = 0; i < c.mb->exception_table_length; ++i) {
        int handler = c.mb->exception_table[i].handler_pc;
        if (c.mb->maxstack < 1) c.refuse(handler, "exception handler without stack");
        reach(c, handler, handler, 1);
    }
    while (!c.work.empty()) {
        int pc = c.work.back();
        c.work.pop_back();
        int pops, pushes, depth = c.depth[pc];
        stack_effect(c, pc, &pops, &pushes);
        if (depth < pops) c.refuse(pc, "stack too short");
        depth += pushes - pops;
        if (depth > c.mb->maxstack) c.refuse(pc, "stack too long");
        int goes_back = 0;
        for_targets(c, pc, [&](int to) {
            goes_back = is_jsr(c, pc) && returns(c, to);
            reach(c, pc, to, depth);
        });
        if (is_jsr(c, pc)) {
            if (goes_back) reach(c, pc, next_instruction(c, pc), depth - 1);
        } else if (!ends_way(c, pc)) {
            reach(c, pc, next_instruction(c, pc), depth);
        }
    }
}

// The stack behind a `jsr` was taken to be as deep as before it.
void check_subroutines(const Checker &c) {
    for (auto [entry, goes_back] : c.subroutines) {
        int depth = c.depth[entry] - 1;
        if (!goes_back) continue;
        for_ways_back(c, entry, [&](int pc) {
            if (c.depth[pc] != UNSEEN && c.depth[pc] != depth) {
                c.refuse(pc, "subroutine that leaves another stack depth");
            }
            return false;
        });
    }
}

void finish_exception_table(const Checker &c) {
    for (int i = 0; i < c.mb->exception_table_length; ++i) {
        exceptiontable &e = c.mb->exception_table[i];
        if (e.start_pc >= e.end_pc || e.end_pc > c.length || !c.begins[e.start_pc] ||
            (e.end_pc < c.length && !c.begins[e.end_pc]) || e.handler_pc >= c.length ||
            !c.begins[e.handler_pc]) {
            c.refuse(e.start_pc, "malformed exception range");
        }
        do {
            --e.end_pc;
        } while (!c.begins[e.end_pc]);
    }
}

}  // namespace

void check_code(const ClassClass *cb, const methodblock *mb) {
    Checker c(cb, mb);
    for (int pc = 0; pc < c.length;) {
        c.begins[pc] = true;
        pc += read_instruction(c, pc);
    }
    for (int pc = 0; pc < c.length; pc = next_instruction(c, pc)) for_targets(c, pc, [](int) {});
    finish_exception_table(c);
    follow_depths(c);
    check_subroutines(c);
}

}  // namespace host
