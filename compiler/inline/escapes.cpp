// Whether an object that a method gets as an argument may be known to others when the method has returned.
//
// Reads the bytecode and follows the words that may hold the object: through locals, the operand stack and
// the arguments of calls whose target is certain. What it can't follow counts as a way out.

#include "bytecode/bytecode.h"
#include "inline/callees.h"
#include "ir/bytecodes.h"
#include "ir/signature.h"
#include "memory/pool.h"

namespace {

constexpr int DEEPEST_CALL = 4, MOST_BYTES = 2000;  // of all methods together

using Words = uint64_t;  // a set: bit 0 is the first local, or the top of the stack

struct Search {
    ExecEnv *ee;
    wpc *pool;
    int bytes_left;
};

constexpr uint8_t pops[] = {
#define BYTECODE(name, length, form, pops, pushes) pops,
#include "machine/bytecodes.def"
};
constexpr uint8_t pushes[] = {
#define BYTECODE(name, length, form, pops, pushes) pushes,
#include "machine/bytecodes.def"
};

int words_of_type(char type) { return type == 'V' ? 0 : 1 + is_wide_type(type); }

ArgumentFate find_fate(Search &search, const methodblock *mb, int word, int depth);

class Follower {
  public:
    Follower(Search &search, const methodblock *mb, int depth)
        : search(search),
          mb(mb),
          code(mb->code),
          depth(depth),
          at_targets(wmem_new<Words>(search.pool, mb->code_length)) {}

    ArgumentFate follow(int word) {
        locals = Words{1} << word;
        do {
            changed = false;
            stack = 0;
            for (int pc = 0; pc < mb->code_length; pc += bytecode_length(code, pc)) {
                stack |= at_targets[pc];
                if (!pass(pc) || lost) return GETS_AWAY;
            }
        } while (changed);
        return comes_back ? COMES_BACK : STAYS;
    }

  private:
    bool is_held(int place) const { return place < 64 && stack >> place & 1; }
    void push(int n, bool held = false) {
        lost |= n && stack >> (64 - n);
        stack = stack << n | held;
    }
    void pop(int n) { stack = n < 64 ? stack >> n : 0; }
    void jump(int pc, int distance) {
        const int target = pc + distance;
        if (target < 0 || target >= mb->code_length || !(stack & ~at_targets[target])) return;
        at_targets[target] |= stack;
        changed = true;
    }
    bool load(int local) { return push(1, local < 64 && locals >> local & 1), true; }
    bool store(int local) {
        const bool held = is_held(0);
        pop(1);
        if (!held) return true;
        if (local >= 64) return false;
        changed |= !(locals >> local & 1);
        locals |= Words{1} << local;
        return true;
    }
    // Copies the `n` words on top below the `under` words that follow them.
    void duplicate(int n, int under) {
        const Words top = stack & ((Words{1} << n) - 1), middle = stack >> n & ((Words{1} << under) - 1);
        pop(n + under);
        push(n), stack |= top;
        push(under), stack |= middle;
        push(n), stack |= top;
    }
    bool access_field(int pc) {
        cp_item *cp = mb->fb.clazz->constantpool;
        const int opcode = code[pc], index = read_u2(code + pc + 1);
        if (!cp_resolved(cp, index) && !resolve_entry(search.ee, cp, index, CONSTANT_Fieldref)) return false;
        const int words = words_of_type(*cp[index].fb->signature);
        if ((opcode == opc_putfield || opcode == opc_putstatic) && is_held(0)) return false;
        if (opcode == opc_putfield || opcode == opc_putstatic) pop(words);
        if (opcode == opc_putfield || opcode == opc_getfield) pop(1);
        if (opcode == opc_getfield || opcode == opc_getstatic) push(words);
        return true;
    }
    bool call(int pc) {
        const methodblock *callee = resolve_callee(search.ee, mb, pc).mb;
        if (!callee) return false;
        const int n = callee->args_size;
        bool returned = false;
        for (int word = 0; word < n; ++word) {
            if (!is_held(n - 1 - word)) continue;
            if (!resolve_callee(search.ee, mb, pc).is_bound) return false;
            const ArgumentFate fate = find_fate(search, callee, word, depth + 1);
            if (fate == GETS_AWAY) return false;
            returned |= fate == COMES_BACK;
        }
        pop(n);
        push(words_of_type(sig_return_type(callee->fb.signature)), returned);
        return true;
    }
    bool end_path() { return stack = 0, true; }

    // False: the object gets away, or may.
    bool pass(int pc) {
        const int opcode = code[pc];
        switch (opcode) {
            case opc_aload:
                return load(code[pc + 1]);
            case opc_aload_0:
            case opc_aload_1:
            case opc_aload_2:
            case opc_aload_3:
                return load(opcode - opc_aload_0);
            case opc_astore:
                return store(code[pc + 1]);
            case opc_astore_0:
            case opc_astore_1:
            case opc_astore_2:
            case opc_astore_3:
                return store(opcode - opc_astore_0);
            case opc_dup:
            case opc_dup_x1:
            case opc_dup_x2:
                return duplicate(1, opcode - opc_dup), true;
            case opc_dup2:
            case opc_dup2_x1:
            case opc_dup2_x2:
                return duplicate(2, opcode - opc_dup2), true;
            case opc_swap:
                stack = (stack & ~Words{3}) | (stack & 1) << 1 | (stack >> 1 & 1);
                return true;
            case opc_checkcast:
                return true;
            case opc_aastore:
                if (is_held(0)) return false;
                break;
            case opc_getfield:
            case opc_putfield:
            case opc_getstatic:
            case opc_putstatic:
                return access_field(pc);
            case opc_invokevirtual:
            case opc_invokespecial:
            case opc_invokestatic:
                return call(pc);
            case opc_areturn:
                comes_back |= is_held(0);
                return end_path();
            case opc_athrow:
                return !is_held(0) && end_path();
            case opc_ireturn:
            case opc_lreturn:
            case opc_freturn:
            case opc_dreturn:
            case opc_return:
                return end_path();
            case opc_goto:
                jump(pc, read_s2(code + pc + 1));
                return end_path();
            case opc_tableswitch:
            case opc_lookupswitch: {
                pop(1);
                const switch_operands s = read_switch(code, pc);
                jump(pc, s.default_offset());
                for (uint32_t i = 0; i < s.n; ++i) jump(pc, s.offset(i));
                return end_path();
            }
            default:
                if (opcode >= opc_jsr_w || opcode == opc_jsr || opcode == opc_ret || opcode == opc_wide ||
                    opcode == opc_goto_w || opcode == opc_invokeinterface || opcode == opc_multianewarray)
                    return false;
        }
        pop(pops[opcode]);
        if (Is_condbranch_bytecode(opcode)) jump(pc, read_s2(code + pc + 1));
        push(pushes[opcode]);
        return true;
    }

    Search &search;
    const methodblock *const mb;
    const uint8_t *const code;
    const int depth;
    Words *const at_targets;  // by address: the stack as jumps bring it
    Words locals = 0, stack = 0;
    bool changed = false, comes_back = false;
    bool lost = false;  // a word beyond those that the set has room for
};

ArgumentFate find_fate(Search &search, const methodblock *mb, int word, int depth) {
    const int size = mb->code_length;
    if (mb->fb.access & (ACC_NATIVE | ACC_ABSTRACT) || depth > DEEPEST_CALL || word >= 64 ||
        size > search.bytes_left)
        return GETS_AWAY;
    search.bytes_left -= size;
    return Follower(search, mb, depth).follow(word);
}

}  // namespace

ArgumentFate fate_of_argument(const methodinformation *minfo, ExecEnv *ee, const methodblock *callee,
                              int word) {
    Search search{ee, minfo->wsid_local, MOST_BYTES};
    return find_fate(search, callee, word, 0);
}
