// Bits of the two option words, A_NAME and B_NAME. Passes test the method's copies (`minfo->option_a`) unless
// they say otherwise.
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
