// What start-up, control file and compile control do with the channels; passes only print, see trace/trace.h.
#pragma once

#include "trace/trace.h"

constexpr uint32_t DEBUG_STATUS_BASE = 0x80000000;

// Several variables may name the same file: each writes at its end, and only the first one empties it.
FILE *open_trace_file(const char *name, bool append);
// `name` is a file, or null. The order at start-up is DEBUG, GEN, IL, CODE, RT, MAP.
void open_channel(TraceChannel c, const char *name);
// Closes the old file; whoever shared it shares the new one.
void reopen_channel(TraceChannel c, const char *name);
void open_mtrace_files(const char *mtrace, const char *mtraceb);

// Names of class and method whose compiles are traced, of the thread that may print; null for none. A class
// filter may end in '%'.
void set_trace_filters(const char *class_name, const char *method_name, const char *thread_name,
                       const char *build_level);
// Opens or closes all channels for the compile of `mb`, as the class and method filters say.
void switch_channels_for_method(const methodblock *mb);

void set_debug_pass(const char *value);
void add_debug_status(const char *names);  // and prints the word
void open_compile_history(const char *name, bool with_title);

// ---- The control file. `set_options` receives its option names.
void init_debug_control(void (*set_options)(const char *));
// Whether the method is to be traced. Parks or restores DEBUG, IL and CODE on the way.
bool debug_control_log(const methodblock *mb);
void replace_parked_stream(FILE *old, FILE *stream);
bool check_method(const methodblock *mb);
