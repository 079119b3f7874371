// Trace channels: where the compiler writes its history, its dumps of every form and the generated code.
//
// A channel is a stream, or null when it is closed; printing to a closed channel does nothing. A method that
// is being compiled has copies of the six channels, null when the method is not to be traced. Channels are
// process-wide and unguarded; lines of different threads may interleave.
#pragma once

#include <cstdint>
#include <cstdio>

#include "trace/assert.h"

struct methodblock;

// Each writes to the file that VORL_DEBUGFILE, VORL_ILFILE and so on name.
enum TraceChannel {
    TRACE_DEBUG,  // what the passes meet and decide; CODE, GEN and RT write there, too, when it is open
    TRACE_IL,     // the method after each step of an optimiser; without a file it goes to DEBUG or GEN
    TRACE_CODE,   // each operation with its registers and instructions
    TRACE_GEN,    // the method between the passes, its frame and its maps; CODE and RT write there, too
    TRACE_RT,     // what runtime and compile control do while programs run
    TRACE_MAP,    // where the code of each operation begins, with bytecode offset and line
    TRACE_CHANNELS
};

extern FILE *trace_channel[TRACE_CHANNELS];

extern int16_t debug_pass;  // VORL_DEBUGPASS: code generation prints in its first pass when this is 1 or less
// VORL_DEBUGSTATUS and VORL_DEBUGLEVEL, for code under test: no pass asks for them.
extern uint32_t DEBUG_STATUS;
extern int32_t DebugLevel;
extern FILE *compile_history;  // VORL_COMPILING, or null
// Where the compiler tells of faults of its own that the program survives: on standard error in debug builds,
// else in the compile history. May be null.
FILE *fault_history();

#define PRINTS(text, first) __attribute__((format(printf, text, first)))
// Inline, so that a print to a closed channel costs a test and no call.
#define PRINTS_IF_OPEN(text, first) __attribute__((always_inline, format(printf, text, first)))

// An address for %x.
inline uintptr_t word(const void *address) { return reinterpret_cast<uintptr_t>(address); }

// Honours the thread-name filter and flushes.
[[gnu::cold]] void print_to_open(FILE *stream, const char *format, ...) PRINTS(2, 3);

PRINTS_IF_OPEN(2, 3) inline void print_file(FILE *stream, const char *format, ...) {
    if (stream) print_to_open(stream, format, __builtin_va_arg_pack());
}

// ---- Global channels. Those of a method that is being compiled stand in ir/method.h, those of its code
// generation in ir/codegen.h.
PRINTS_IF_OPEN(1, 2) inline void print_debugfile(const char *format, ...) {
    print_file(trace_channel[TRACE_DEBUG], format, __builtin_va_arg_pack());
}
PRINTS_IF_OPEN(1, 2) inline void print_codefile(const char *format, ...) {
    print_file(trace_channel[TRACE_CODE], format, __builtin_va_arg_pack());
}
PRINTS_IF_OPEN(1, 2) inline void print_genfile(const char *format, ...) {
    print_file(trace_channel[TRACE_GEN], format, __builtin_va_arg_pack());
}
PRINTS_IF_OPEN(1, 2) inline void print_mapfile(const char *format, ...) {
    print_file(trace_channel[TRACE_MAP], format, __builtin_va_arg_pack());
}
PRINTS_IF_OPEN(1, 2) inline void print_rtfile(const char *format, ...) {
    print_file(trace_channel[TRACE_RT], format, __builtin_va_arg_pack());
}

// To the user, on standard output, in its place among the program's own lines:
void print_stdout(const char *format, ...) PRINTS(1, 2);

// ---- Break points for a debugger, named in the control file. Phases call `check_break_at` with their bit.
enum BreakAt : uint32_t {
    GENCODE_TRAVERSE_1 = 0x1,
    GENCODE_FLANA_1 = 0x2,
    GENCODE_OPTDRV_1 = 0x4,
    GENCODE_OPTDRV_2 = 0x8,
    GENCODE_OPTDRV_3 = 0x10,
    GENCODE_OPTDRV_4 = 0x20,
    GENCODE_OPTDRV_5 = 0x40,
    GENCODE_OPTDRV_6 = 0x80,
    COMPCTRL_1 = 0x100,
};
void check_break_at(const methodblock *mb, uint32_t pass);
