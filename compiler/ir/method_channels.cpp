// Print primitives that write to a method's own copies of the channels.

#include <cstdarg>

#include "ir/codegen.h"
#include "trace/channels.h"

#define PRINT_MINFO(copy, channel)                                        \
    va_list args;                                                         \
    va_start(args, format);                                               \
    print_to(minfo ? minfo->copy : trace_channel[channel], format, args); \
    va_end(args)

void print_debugfile_minfo(const methodinformation *minfo, const char *format, ...) {
    PRINT_MINFO(debug_file, TRACE_DEBUG);
}
void print_codefile_minfo(const methodinformation *minfo, const char *format, ...) {
    PRINT_MINFO(code_file, TRACE_CODE);
}
void print_genfile_minfo(const methodinformation *minfo, const char *format, ...) {
    PRINT_MINFO(gen_file, TRACE_GEN);
}
void print_mapfile_minfo(const methodinformation *minfo, const char *format, ...) {
    PRINT_MINFO(map_file, TRACE_MAP);
}
void print_file_minfo(const methodinformation *, FILE *stream, const char *format, ...) {
    va_list args;
    va_start(args, format);
    print_to(stream, format, args);
    va_end(args);
}

// Code generation prints in its measuring pass only when asked to.
#define PRINT_IA(copy, channel)                       \
    if (ia->pass == 1 && debug_pass > 1) return;      \
    const methodinformation *const minfo = ia->minfo; \
    PRINT_MINFO(copy, channel)

void print_debugfile_ia(const inst_attr *ia, const char *format, ...) { PRINT_IA(debug_file, TRACE_DEBUG); }
void print_codefile_ia(const inst_attr *ia, const char *format, ...) { PRINT_IA(code_file, TRACE_CODE); }
void print_genfile_ia(const inst_attr *ia, const char *format, ...) { PRINT_IA(gen_file, TRACE_GEN); }
void print_mapfile_ia(const inst_attr *ia, const char *format, ...) { PRINT_IA(map_file, TRACE_MAP); }
void print_file_ia(const inst_attr *ia, FILE *stream, const char *format, ...) {
    if (ia->pass == 1 && debug_pass > 1) return;
    va_list args;
    va_start(args, format);
    print_to(stream, format, args);
    va_end(args);
}
