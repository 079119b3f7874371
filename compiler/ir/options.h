// Bits of the two option words, A_NAME and B_NAME. Passes ask for the method's own: `is_set(minfo, A_NAME)`.
#pragma once

#include <cstdint>

enum OptionA : uint32_t {
#define OPTION_A(name, mask) A_##name = mask,
#define OPTION_B(name, mask)
#include "ir/options.def"
#undef OPTION_A
#undef OPTION_B
};

enum OptionB : uint32_t {
#define OPTION_A(name, mask)
#define OPTION_B(name, mask) B_##name = mask,
#include "ir/options.def"
#undef OPTION_A
#undef OPTION_B
};

extern uint32_t option_word_a, option_word_b;  // the global words; set at start-up, read-only afterwards

void parse_option_words(const char *text);  // null: nothing; prints the list of all options to CODE

// ---- One feature switched off for the methods that the SKIP and STOP names select. Set at start-up.
enum SubOption {
    SUBOPT_NMMI2JIT = 1,  // no transfer from a running interpreted loop
    SUBOPT_NBUILTIN = 2,  // no replacement body
    SUBOPT_NINLINED = 3,  // not inlined
    SUBOPT_OFF = 4,       // not compiled
    SUBOPT_NBCOPT = 5,    // compiled without optimisation
    SUBOPT_BBCOPYPROPA = 6,
    SUBOPT_BBCOPYFINAL = 7,
    SUBOPT_DEBUGTRAP = 12,  // a breakpoint at the start of some blocks ...
    SUBOPT_DEBUGLOOP = 13,  // ... or an endless loop
    SUBOPT_FIRST_BIT = 14,  // from here on: bit value - 14 of the pair of option words
};
extern int sub_option;  // VORL_SKIPSUBOPT, 0 = none

void set_selection(const char *skip_class, const char *skip_method, const char *sub_option,
                   const char *stop_class, const char *stop_method);
const char *sub_option_name(int value);
// 1 when the method is selected; to be asked together with `sub_option`.
int match_skip_stop_method(const char *class_name, const char *method_name);
