// Arguments of a call from compiled code, laid out for an invoker of the machine.
//
// Compiled code passes the first three integer words in eax, edx and ecx; a long counts two, high half first,
// and may be split between ecx and the stack. Floats and doubles travel on the stack. There argument word w
// of n lies n - w words above the return address, those in registers leaving their words empty - unless all
// are in registers, then there is no room at all.

#include "ir/signature.h"
#include "runtime/runtime.h"

namespace {

constexpr int ARGUMENT_REGISTERS = 3;

// The stack as `interpreted_call` leaves it: registers pushed from high to low.
struct CompiledCall {
    uint32_t registers[ARGUMENT_REGISTERS];  // eax, edx, ecx
    uint32_t saved[4];
    methodblock *mb;
    void *return_address;
    uint32_t stack_words[1];  // the last argument word first
};

// Calls `visit(integer)` for each argument word of the method, the receiver included.
template <typename Visit>
void each_argument_word(const methodblock *mb, Visit visit) {
    if (!is_static(mb)) visit(true);
    for (char type : parameters(mb->fb.signature))
        for (int i = 0; i <= is_wide_type(type); ++i) visit(!is_fp_type(type));
}

}  // namespace

ArgumentWords argument_words(const methodblock *mb) {
    int integer_words = 0, other_words = 0;
    each_argument_word(mb, [&](bool integer) { ++(integer ? integer_words : other_words); });
    return {integer_words < ARGUMENT_REGISTERS ? integer_words : ARGUMENT_REGISTERS,
            integer_words <= ARGUMENT_REGISTERS && other_words == 0};
}

// Fills `words`, word 0 last. Returns word 0, the receiver of an instance method.
extern "C" VREG uint32_t lay_out_arguments(const CompiledCall *call, uint32_t *words) {
    int n = call->mb->args_size;
    int word = 0, used = 0;
    each_argument_word(call->mb, [&](bool integer) {
        int place = n - 1 - word++;
        words[place] =
            integer && used < ARGUMENT_REGISTERS ? call->registers[used++] : call->stack_words[place];
    });
    return n ? words[n - 1] : 0;
}
