// Print primitives that write to a method's own copies of the channels.

#include <cstdarg>

#include "ir/method.h"
#include "trace/channels.h"

// Prints go to the method's own copy of a channel, or to the global channel when there is no
// method; the work sits in a macro because va_start must stand in the variadic function itself.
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
// The method is ignored: the text goes to the stream that is handed in.
void print_file_minfo(const methodinformation *, FILE *stream, const char *format, ...) {
    va_list args;
    va_start(args, format);
    print_to(stream, format, args);
    va_end(args);
}
