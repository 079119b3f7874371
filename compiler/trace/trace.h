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
struct methodinformation;  // ir/method.h
struct inst_attr;          // ir/codegen.h

enum TraceChannel { TRACE_DEBUG, TRACE_IL, TRACE_CODE, TRACE_GEN, TRACE_RT, TRACE_MAP, TRACE_CHANNELS };

extern FILE *trace_channel[TRACE_CHANNELS];

extern int16_t debug_pass;  // VORL_DEBUGPASS: code generation prints in its first pass when this is 1 or less
extern uint32_t DEBUG_STATUS;  // VORL_DEBUGSTATUS
extern int32_t DebugLevel;     // VORL_DEBUGLEVEL
extern FILE *compile_history;  // VORL_COMPILING, or null

#define PRINTS(text, first) __attribute__((format(printf, text, first)))

// ---- Print primitives. Each honours the thread-name filter and flushes.
// Global channels:
void print_debugfile(const char *format, ...) PRINTS(1, 2);
void print_codefile(const char *format, ...) PRINTS(1, 2);
void print_genfile(const char *format, ...) PRINTS(1, 2);
void print_mapfile(const char *format, ...) PRINTS(1, 2);
void print_rtfile(const char *format, ...) PRINTS(1, 2);
void print_file(FILE *stream, const char *format, ...) PRINTS(2, 3);
// To the user, on standard output, in its place among the program's own lines:
void print_stdout(const char *format, ...) PRINTS(1, 2);
// The method's copies; the global channels when `minfo` is null:
void print_debugfile_minfo(const methodinformation *minfo, const char *format, ...) PRINTS(2, 3);
void print_codefile_minfo(const methodinformation *minfo, const char *format, ...) PRINTS(2, 3);
void print_genfile_minfo(const methodinformation *minfo, const char *format, ...) PRINTS(2, 3);
void print_mapfile_minfo(const methodinformation *minfo, const char *format, ...) PRINTS(2, 3);
void print_file_minfo(const methodinformation *minfo, FILE *stream, const char *format, ...) PRINTS(3, 4);
// The channels of the method that `ia` generates code for, and silent in the pass that only measures:
void print_debugfile_ia(const inst_attr *ia, const char *format, ...) PRINTS(2, 3);
void print_codefile_ia(const inst_attr *ia, const char *format, ...) PRINTS(2, 3);
void print_genfile_ia(const inst_attr *ia, const char *format, ...) PRINTS(2, 3);
void print_mapfile_ia(const inst_attr *ia, const char *format, ...) PRINTS(2, 3);
void print_file_ia(const inst_attr *ia, FILE *stream, const char *format, ...) PRINTS(3, 4);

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
