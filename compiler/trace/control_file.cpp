// The debug control file: settings read once at start-up, and what they switch while methods compile.
//
// A line is a name, white space, '=', white space and a value; '#' begins a comment. The file can name one
// method to which tracing and break points are restricted.

#include <cctype>
#include <cstdlib>
#include <cstring>
#include <string>

#include "machine/class.h"
#include "trace/channels.h"

namespace {

// For the developer's use in code under test; nothing here reads them.
struct {
    // Heap copies made by strdup, or null; WORK_STRING1 fills slot 0.
    char *text[6];
    bool condition[6];
    int value[2];
    bool on[2];
} work;

// Null matches anything: once do_mb_check_enable is set, CHECK_CB_NAME alone selects all methods
// of that class.
char *check_mb_name, *check_mb_sig, *check_cb_name;  // the selected method
// The file can only turn these on. set_flag ignores the value, so `DO_LOG_ENABLE = f` switches
// logging on as well.
bool do_mb_check_enable, do_log_enable, do_log_control_by_check, do_log_a_check_method_only;
uint32_t break_at;

struct Bits {
    const char *name;
    uint32_t bits;
};

// Rows may overlap: xMIN, 0x3C, is NMIN, RMIN, TREC and IMIN together. ALL leaves out bit 0x200,
// so NTTL must be named beside it. NONE adds no bit and clears none, as named_bits only ORs.
constexpr Bits status_names[] = {
    {"ALL", 0xFFFFFDFF}, {"NONE", 0},      {"BASE", DEBUG_STATUS_BASE},
    {"TRVS", 0x1},       {"FLAN", 0x2},    {"NMIN", 0x4},
    {"RMIN", 0x8},       {"TREC", 0x10},   {"IMIN", 0x20},
    {"xMIN", 0x3C},      {"COMM", 0x40},   {"LVER", 0x80},
    {"DPLC", 0x100},     {"NTTL", 0x200},  {"PRIV", 0x400},
    {"DFAO", 0x800},     {"REGA", 0x1000},
};

constexpr Bits break_names[] = {
    {"GENCODE_TRAVERSE_1", GENCODE_TRAVERSE_1},
    {"GENCODE_FLANA_1", GENCODE_FLANA_1},
    {"GENCODE_OPTDRV_1", GENCODE_OPTDRV_1},
    {"GENCODE_OPTDRV_2", GENCODE_OPTDRV_2},
    {"GENCODE_OPTDRV_3", GENCODE_OPTDRV_3},
    {"GENCODE_OPTDRV_4", GENCODE_OPTDRV_4},
    {"GENCODE_OPTDRV_5", GENCODE_OPTDRV_5},
    {"GENCODE_OPTDRV_6", GENCODE_OPTDRV_6},
    {"COMPCTRL_1", COMPCTRL_1},
};

bool is_blank(char c) { return c == ' ' || c == '\t' || c == '\n'; }
const char *skip_blanks(const char *p) {
    while (is_blank(*p)) ++p;
    return p;
}

// ORs the bits of every item that is a name of the table; items end at `end` characters.
template <size_t N>
uint32_t named_bits(const char *text, const Bits (&table)[N], const char *end) {
    uint32_t bits = 0;
    // Each character of `end` must be among those skipped here; otherwise an item of length 0
    // would leave p in place for ever.
    for (const char *p = text; *(p += std::strspn(p, " \t\n;"));) {
        // With ";" as the only end, blanks belong to the item: "TRVS;FLAN" gives 0x1 | 0x2 = 0x3,
        // but "TRVS FLAN" is one item of nine characters that no row matches. Unknown names are
        // passed over in silence.
        size_t length = std::strcspn(p, end);
        for (const Bits &row : table)
            if (std::strlen(row.name) == length && std::memcmp(row.name, p, length) == 0) bits |= row.bits;
        p += length;
    }
    return bits;
}

// ONE_TOKEN cuts the value at its first blank. WHOLE_LINE keeps blanks and the newline, which lets
// BREAK_AT take several names.
enum ValueForm { WHOLE_LINE, ONE_TOKEN };

template <TraceChannel channel>
void set_channel(const char *value) {
    if (value) reopen_channel(channel, value);
}
template <char **text>
void set_text(const char *value) {
    // The value lives only as long as the string in read_line, so it is copied. A later line for
    // the same name replaces the copy, and one without a value goes back to null.
    std::free(*text);
    *text = value ? strdup(value) : nullptr;
}
template <int n>
void set_work_text(const char *value) {
    std::free(work.text[n]);
    work.text[n] = value ? strdup(value) : nullptr;
}
template <bool *flag>
void set_flag(const char *) {
    *flag = true;
}
template <int n>
void set_condition(const char *value) {
    // Anything but a leading t or T counts as false; without a value the old state stays.
    if (value) work.condition[n] = *value == 't' || *value == 'T';
}
template <int n>
void set_switch(const char *value) {
    if (value) work.on[n] = *value == 't' || *value == 'T';
}
template <int n>
void set_value(const char *value) {
    if (value) work.value[n] = std::atoi(value);
}

// Called without a test for null, so init_debug_control sets it before it reads the file.
void (*set_compile_options)(const char *);

struct Parameter {
    const char *name;
    ValueForm form;
    void (*set)(const char *value);  // null: the line has no value
};

// A line belongs to the first name that it begins with.
constexpr Parameter parameters[] = {
    {"VORL_DEBUGFILE", ONE_TOKEN, set_channel<TRACE_DEBUG>},
    {"VORL_ILFILE", ONE_TOKEN, set_channel<TRACE_IL>},
    {"VORL_CODEFILE", ONE_TOKEN, set_channel<TRACE_CODE>},
    {"VORL_GENFILE", ONE_TOKEN, set_channel<TRACE_GEN>},
    {"VORL_RTFILE", ONE_TOKEN, set_channel<TRACE_RT>},
    {"VORL_MAPFILE", ONE_TOKEN, set_channel<TRACE_MAP>},
    {"VORL_MTRACEFILE", ONE_TOKEN, [](const char *value) { open_mtrace_files(value, nullptr); }},
    {"VORL_MTRACEBFILE", ONE_TOKEN, [](const char *value) { open_mtrace_files(nullptr, value); }},
    {"VORL_COMPILEOPT", ONE_TOKEN,
     [](const char *value) {
         if (value) set_compile_options(value);
     }},
    {"VORL_DEBUGLEVEL", ONE_TOKEN,
     [](const char *value) {
         if (value) DebugLevel = std::atoi(value);
     }},
    {"VORL_DEBUGSTATUS", ONE_TOKEN,
     [](const char *value) {
         if (value) add_debug_status(value);
     }},
    {"VORL_DEBUGPASS", ONE_TOKEN,
     [](const char *value) {
         if (value) set_debug_pass(value);
     }},
    {"CHECK_MB_NAME", ONE_TOKEN, set_text<&check_mb_name>},
    {"CHECK_MB_SIG", ONE_TOKEN, set_text<&check_mb_sig>},
    {"CHECK_CB_NAME", ONE_TOKEN, set_text<&check_cb_name>},
    {"DO_MB_CHECK_ENABLE", ONE_TOKEN, set_flag<&do_mb_check_enable>},
    {"DO_LOG_ENABLE", ONE_TOKEN, set_flag<&do_log_enable>},
    {"DO_LOG_CONTROL_BY_CHECK", ONE_TOKEN, set_flag<&do_log_control_by_check>},
    {"DO_LOG_A_CHECK_METHOD_ONLY", ONE_TOKEN, set_flag<&do_log_a_check_method_only>},
    {"BREAK_AT", WHOLE_LINE,
     [](const char *value) {
         if (value) break_at |= named_bits(value, break_names, " \t\n;");
     }},
    {"WORK_STRING1", ONE_TOKEN, set_work_text<0>},
    {"WORK_STRING2", ONE_TOKEN, set_work_text<1>},
    {"WORK_STRING3", ONE_TOKEN, set_work_text<2>},
    {"WORK_STRING4", ONE_TOKEN, set_work_text<3>},
    {"WORK_STRING5", ONE_TOKEN, set_work_text<4>},
    {"WORK_STRING6", ONE_TOKEN, set_work_text<5>},
    {"WORK_CONDITION1", WHOLE_LINE, set_condition<0>},
    {"WORK_CONDITION2", WHOLE_LINE, set_condition<1>},
    {"WORK_CONDITION3", WHOLE_LINE, set_condition<2>},
    {"WORK_CONDITION4", WHOLE_LINE, set_condition<3>},
    {"WORK_CONDITION5", WHOLE_LINE, set_condition<4>},
    {"WORK_CONDITION6", WHOLE_LINE, set_condition<5>},
    {"WORK_VALUE1", ONE_TOKEN, set_value<0>},
    {"WORK_VALUE2", ONE_TOKEN, set_value<1>},
    {"WORK_SWITCH1", WHOLE_LINE, set_switch<0>},
    {"WORK_SWITCH2", WHOLE_LINE, set_switch<1>},
};

void read_line(const char *line) {
    line = skip_blanks(line);
    // Drops empty lines and those that begin with '#'. The cast matters because isalpha is
    // undefined for negative char values.
    if (!std::isalpha(static_cast<unsigned char>(*line)) && *line != '_') return;
    for (const Parameter &parameter : parameters) {
        // Only the beginning is compared, so `WORK_STRING12 = x` is taken as WORK_STRING1.
        if (std::strncmp(line, parameter.name, std::strlen(parameter.name)) != 0) continue;
        // The name ends at a blank, not at '=': `VORL_DEBUGLEVEL = 3` gives "3", while in
        // `VORL_DEBUGLEVEL=3` the whole text is skipped as the name and the setter gets null.
        const char *p = skip_blanks(line + std::strcspn(line, " \t\n"));
        std::string value;
        if (*p == '=') value = skip_blanks(p + 1);
        if (parameter.form == ONE_TOKEN) value.resize(std::strcspn(value.c_str(), " \t\n"));
        parameter.set(value.empty() ? nullptr : value.c_str());
        return;
    }
}

void read_debug_control_file() {
    const char *name = std::getenv("VORL_DEBUG_CONTROL_FILE");
    if (!name || !*name) {
        // Without a control file logging is on for every method, as do_log_control_by_check stays
        // false. A file that is named must ask for logging with DO_LOG_ENABLE; if it cannot be
        // opened, logging stays off.
        do_log_enable = true;
        return;
    }
    FILE *file = std::fopen(name, "r");
    if (!file) {
        std::fprintf(stderr, "Warning: debug control file `%s' not found.\n", name);
        std::fflush(stderr);
        return;
    }
    // fgets takes at most 510 characters, and the rest of a longer line is read as a line of its
    // own.
    char line[511];
    while (std::fgets(line, sizeof line, file)) read_line(line);
    std::fclose(file);
}

}  // namespace

// Null gives 0x7FFF, the largest int16_t, so that a test for 1 or less fails.
void set_debug_pass(const char *value) { debug_pass = value ? std::atoi(value) : 0x7FFF; }

void add_debug_status(const char *names) {
    DEBUG_STATUS |= named_bits(names, status_names, ";");
    print_debugfile("DEBUG_STATUS: 0x%08x\n", DEBUG_STATUS);
}

void init_debug_control(void (*set_options)(const char *)) {
    set_compile_options = set_options;
    DEBUG_STATUS = DEBUG_STATUS_BASE;
    if (const char *names = std::getenv("VORL_DEBUGSTATUS")) add_debug_status(names);
    const char *level = std::getenv("VORL_DEBUGLEVEL");
    DebugLevel = level ? std::atoi(level) : 0;
    // Last, so that a level in the file replaces the one from the environment, while status bits
    // add to those already set.
    read_debug_control_file();
}

// ---- While methods compile

bool check_method(const methodblock *mb) {
    // With do_mb_check_enable off no method is selected, whatever names are given; with it on and
    // no names, every method is.
    return do_mb_check_enable && (!check_mb_name || std::strcmp(check_mb_name, mb->fb.name) == 0) &&
           (!check_mb_sig || std::strcmp(check_mb_sig, mb->fb.signature) == 0) &&
           (!check_cb_name || std::strcmp(check_cb_name, mb->fb.clazz->name) == 0);
}

// `BREAK_AT = GENCODE_FLANA_1 COMPCTRL_1` makes break_at 0x2 | 0x100 = 0x102, which a phase with
// bit 0x100 meets and one with 0x4 does not.
void check_break_at(const methodblock *mb, uint32_t pass) {
    if ((break_at & pass) && check_method(mb)) print_stdout("check ");  // a place to stop at
}

static constexpr TraceChannel parked_channels[] = {TRACE_IL, TRACE_CODE, TRACE_DEBUG};
static FILE *parked[TRACE_CHANNELS];

// Needed when a stream that may be parked is exchanged, or debug_control_log would later hand the
// channel the old one. `old` must not be null, since that would match each empty slot.
void replace_parked_stream(FILE *old, FILE *stream) {
    for (FILE *&slot : parked)
        if (slot == old) slot = stream;
}

// A slot keeps its stream after the channel got it back, so a channel is parked only once: from the first
// selected method on the global channels stay open, while the methods' own copies follow the answer.
bool debug_control_log(const methodblock *mb) {
    // False at first, so an unselected method that comes first parks the channels.
    static bool logging;
    static int32_t parked_level;
    static uint32_t parked_status;
    if (!do_log_enable) return false;
    if (!do_log_control_by_check) return true;

    bool changed = false;
    if (mb && check_method(mb)) {
        print_stdout("debug_control log started !");
        for (TraceChannel c : parked_channels) {
            if (trace_channel[c] || !parked[c]) continue;
            trace_channel[c] = parked[c];
            changed = true;
        }
        // Level and status were saved only if a stream was parked. When the very first method is a
        // selected one, nothing comes back and the current values must stay.
        if (changed) DebugLevel = parked_level, DEBUG_STATUS = parked_status;
        // Without do_log_a_check_method_only this is lasting: later methods get true as well,
        // selected or not.
        logging = true;
    } else if (!logging || do_log_a_check_method_only) {
        for (TraceChannel c : parked_channels) {
            if (!trace_channel[c] || parked[c]) continue;
            parked[c] = trace_channel[c];
            trace_channel[c] = nullptr;
            changed = true;
        }
        if (changed) {
            // Saved only when a channel has just been parked; a second unselected method would
            // otherwise save the reduced values set below and lose the real ones.
            parked_level = DebugLevel, parked_status = DEBUG_STATUS;
            DebugLevel = 0, DEBUG_STATUS = DEBUG_STATUS_BASE;
        }
        logging = false;
    }
    return logging;
}
