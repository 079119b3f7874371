// Reads VORL_COMPILEOPT, and the choice of single methods for which one feature is switched off.

#include "ir/options.h"

#include <cstring>

#include "trace/trace.h"

// Both start at zero, and parse_option_words only ORs bits in: naming an option can set its bits
// but not clear them.
uint32_t option_word_a, option_word_b;
int sub_option;

namespace {

struct Option {
    const char *name;
    uint32_t mask;
};

// The list is read once for each table with the other macro empty, so an entry lands only in the
// table of its own word.
constexpr Option options_a[] = {
#define OPTION_A(name, mask) {#name, mask},
#define OPTION_B(name, mask)
#include "ir/options.def"
#undef OPTION_A
#undef OPTION_B
};

constexpr Option options_b[] = {
#define OPTION_A(name, mask)
#define OPTION_B(name, mask) {#name, mask},
#include "ir/options.def"
#undef OPTION_A
#undef OPTION_B
};

template <size_t N>
uint32_t option_mask(const Option (&table)[N], const char *name, size_t length) {
    for (const Option &option : table)
        if (std::strlen(option.name) == length && std::memcmp(option.name, name, length) == 0)
            return option.mask;
    // ORed into a word this changes nothing, so unknown names are passed over silently.
    return 0;
}

template <size_t N>
void print_options(const Option (&table)[N], uint32_t word) {
    // An option whose mask has several bits counts as YES only when all of them are set.
    for (const Option &option : table)
        print_codefile("  %16s: %s\n", option.name, (word & option.mask) == option.mask ? "YES" : "NO");
}

// A pattern is a whole name, a prefix with '*' behind it, or a prefix and a range for the next character:
// "run[a-c]".
struct NamePattern {
    const char *text;  // null: matches every name
    size_t length;
    bool range;

    // Keeps the pointer, not a copy, so the text must outlive the pattern.
    void set(const char *pattern) {
        text = pattern;
        range = false;
        if (!text) return;
        length = std::strlen(text);
        if (length > 0 && text[length - 1] == '*') {
            --length;
        } else {
            // Comparing the terminator as well makes "run" match "run" but not "runner".
            ++length;  // the terminator too
        }
        // "run[a-c]" has 8 characters, 9 with the terminator, so ']' stands at length - 2; taking
        // off 6 leaves the prefix length, 3.
        if (length >= 6 && text[length - 2] == ']') {
            length -= 6;
            range = true;
        }
    }

    bool matches(const char *name) const {
        if (!text) return true;
        if (std::strncmp(name, text, length) != 0) return false;
        // For "run[a-c]" the bounds are text[4] and text[6], tested against name[3]. The rest of
        // the name is free, so "runabc" matches too.
        return !range || (text[length + 1] <= name[length] && name[length] <= text[length + 3]);
    }
};

NamePattern skip_class, skip_method, stop_class, stop_method;

bool pair_matches(const NamePattern &class_pattern, const NamePattern &method_pattern, const char *class_name,
                  const char *method_name) {
    // A null pattern matches every name; without the first test, a pair with neither name given
    // would select all methods.
    return (class_pattern.text || method_pattern.text) && class_pattern.matches(class_name) &&
           method_pattern.matches(method_name);
}

// Their positions, from 1, are the values below SUBOPT_FIRST_BIT.
constexpr const char *named_sub_options[] = {"NMMI2JIT",    "NBUILTIN",    "NINLINED", "OFF",    "NBCOPT",
                                             "BBCOPYPROPA", "BBCOPYFINAL", "DEBUG",    "DEBUG1", "DEBUG2",
                                             "DEBUG3",      "DEBUGTRAP",   "DEBUGLOOP"};

bool is_one_bit(uint32_t mask) { return mask && !(mask & (mask - 1)); }

int find_sub_option(const char *name) {
    int value = 0;
    for (const char *known : named_sub_options) {
        ++value;
        if (std::strcmp(known, name) == 0) return value;
    }
    if (std::strcmp(name, "NINHERIT_HOTSOPT_BY_OPT_FLAG") == 0)
        name = "NINHERIT_HOTSPOT_BY_OPT_FLAG";  // known so too
    // Only a single bit can be expressed as a number, and __builtin_ctz is undefined for 0. Mask
    // 0x8 gives 14 + 3 = 17 here, and 14 + 32 + 3 = 49 in the second table.
    if (uint32_t mask = option_mask(options_a, name, std::strlen(name)); is_one_bit(mask))
        return SUBOPT_FIRST_BIT + __builtin_ctz(mask);
    if (uint32_t mask = option_mask(options_b, name, std::strlen(name)); is_one_bit(mask))
        return SUBOPT_FIRST_BIT + 32 + __builtin_ctz(mask);
    return 0;
}

}  // namespace

void parse_option_words(const char *text) {
    if (!text) return;
    // Skips separators before a name and stops at the terminator, so empty entries as in "X;;Y" do
    // no harm.
    for (const char *p = text; *(p += std::strspn(p, " \t\n;"));) {
        size_t length = std::strcspn(p, ";");  // blanks belong to the name
        option_word_a |= option_mask(options_a, p, length);
        option_word_b |= option_mask(options_b, p, length);
        p += length;
    }
    print_codefile("OPTIONS:");
    print_options(options_a, option_word_a);
    print_options(options_b, option_word_b);
}

void set_selection(const char *skip_cb, const char *skip_mb, const char *option, const char *stop_cb,
                   const char *stop_mb) {
    skip_class.set(skip_cb);
    skip_method.set(skip_mb);
    stop_class.set(stop_cb);
    stop_method.set(stop_mb);
    // An unknown name also gives 0, the same as no option at all.
    sub_option = option ? find_sub_option(option) : 0;
}

const char *sub_option_name(int value) {
    // The value must be at least 1, since 0 has no name and would index before the table.
    if (value < SUBOPT_FIRST_BIT) return named_sub_options[value - 1];
    int bit = value - SUBOPT_FIRST_BIT;
    if (bit < 32) {
        for (const Option &option : options_a)
            if (option.mask == 1u << bit) return option.name;
    } else {
        for (const Option &option : options_b)
            if (option.mask == 1u << (bit - 32)) return option.name;
    }
    return "NOT_USED";
}

int match_skip_stop_method(const char *class_name, const char *method_name) {
    // Either pair is enough; within a pair, class and method must both match.
    return pair_matches(skip_class, skip_method, class_name, method_name) ||
           pair_matches(stop_class, stop_method, class_name, method_name);
}
