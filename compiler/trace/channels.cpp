// Opens the trace channels, switches them by class and method name, and prints to them.
//
// Channels may share a stream: a channel without a file of its own writes where an earlier one does.

#include "trace/channels.h"

#include <fcntl.h>

#include <cstdarg>
#include <cstdlib>
#include <cstring>
#include <set>
#include <string>

#include "machine/link_vector.h"

FILE *trace_channel[TRACE_CHANNELS];
int16_t debug_pass = 0x7FFF;
uint32_t DEBUG_STATUS = DEBUG_STATUS_BASE;
int32_t DebugLevel;

namespace {

bool has_own_file[TRACE_CHANNELS];   // the stream was opened for this channel; others may share it
FILE *switched_off[TRACE_CHANNELS];  // where the class and method filters keep a channel that they close
constexpr size_t FILTER_LENGTH = 1023;
std::string class_filter, method_filter, thread_filter;

// "stderr" is the stream.
FILE *open_for_writing(const char *name) {
    if (!name || !*name) return nullptr;
    return std::strcmp(name, "stderr") ? open_trace_file(name, false) : stderr;
}

void close(FILE *stream) {
    if (stream && stream != stderr) std::fclose(stream);
}

FILE *first_open(std::initializer_list<TraceChannel> channels) {
    for (TraceChannel c : channels)
        if (trace_channel[c]) return trace_channel[c];
    return nullptr;
}

void open_own(TraceChannel c, const char *name) {
    trace_channel[c] = open_for_writing(name);
    has_own_file[c] = trace_channel[c] != nullptr;
}

}  // namespace

FILE *open_trace_file(const char *name, bool append) {
    static std::set<std::string> opened;
    const bool is_first = opened.insert(name).second;
    FILE *file = std::fopen(name, is_first && !append ? "w" : "a");
    if (file) fcntl(fileno(file), F_SETFL, O_APPEND);
    return file;
}

void open_channel(TraceChannel c, const char *name) {
    has_own_file[c] = false;
    trace_channel[c] = nullptr;
    switch (c) {
        case TRACE_IL:  // a file of its own comes first
            open_own(c, name);
            if (!trace_channel[c]) trace_channel[c] = first_open({TRACE_DEBUG, TRACE_GEN});
            break;
        case TRACE_GEN:
        case TRACE_CODE:
        case TRACE_RT:  // a stream that is open already comes first
            trace_channel[c] =
                c == TRACE_GEN ? first_open({TRACE_DEBUG}) : first_open({TRACE_DEBUG, TRACE_GEN});
            if (!trace_channel[c]) open_own(c, name);
            break;
        default:
            open_own(c, name);
    }
}

void reopen_channel(TraceChannel c, const char *name) {
    FILE *old = trace_channel[c] ? trace_channel[c] : switched_off[c];
    bool close_old = old && has_own_file[c];
    switched_off[c] = nullptr;
    open_channel(c, name);
    if (!close_old) return;
    // Whoever shared the old stream shares the new one.
    for (int other = 0; other < TRACE_CHANNELS; ++other) {
        if (trace_channel[other] == old) trace_channel[other] = trace_channel[c];
        if (switched_off[other] == old) switched_off[other] = trace_channel[c];
    }
    replace_parked_stream(old, trace_channel[c]);
    close(old);
}

void open_mtrace_files(const char *mtrace, const char *mtraceb) {
    static FILE *streams[3];  // reserved for traces of method calls, which nothing writes
    if (mtrace && *mtrace) {
        close(streams[0]);
        streams[0] = open_for_writing(mtrace);
    }
    if (mtraceb && *mtraceb) {
        for (int i = 1; i < 3; ++i) close(streams[i]);
        streams[1] = open_for_writing(mtraceb);
        streams[2] = open_for_writing((std::string(mtraceb) + ".idx").c_str());
    }
}

// ---- Filters

static void set_filter(std::string &filter, const char *variable, const char *value) {
    filter.clear();
    if (!value) return;
    filter.assign(value, strnlen(value, FILTER_LENGTH));
    print_debugfile("%s=%s\n", variable, filter.c_str());
}

static void print_variable(const char *name) {
    const char *value = std::getenv(name);
    if (value && *value) print_debugfile("%s=%s\n", name, value);
}

void set_trace_filters(const char *class_name, const char *method_name, const char *thread_name,
                       const char *build_level) {
    set_filter(class_filter, "VORL_FILECBNAME", class_name);
    set_filter(method_filter, "VORL_FILEMBNAME", method_name);
    print_variable("VORL_COMPILEOPT");
    if (const char *skip = std::getenv("VORL_SKIPSUBOPT"); skip && *skip) {
        print_variable("VORL_SKIPSUBOPT");
        print_variable("VORL_SKIPBBFROM");
        print_variable("VORL_SKIPBBUPTO");
    }
    if (*build_level) print_debugfile("VORL_VERSION=%s\n", build_level);
    switch_channels_for_method(nullptr);
    thread_filter = thread_name ? thread_name : "";
}

static bool class_filter_matches(const char *name) {
    if (class_filter.empty()) return true;
    if (class_filter.back() != '%') return class_filter == name;
    return std::strncmp(name, class_filter.c_str(), class_filter.size() - 1) == 0;
}

void switch_channels_for_method(const methodblock *mb) {
    if (class_filter.empty() && method_filter.empty()) return;
    bool passes = mb && (method_filter.empty() || method_filter == mb->fb.name) &&
                  class_filter_matches(mb->fb.clazz->name);
    for (int c = 0; c < TRACE_CHANNELS; ++c) {
        if (passes) {
            if (!trace_channel[c]) trace_channel[c] = switched_off[c];
        } else {
            if (!switched_off[c]) switched_off[c] = trace_channel[c];
            trace_channel[c] = nullptr;
        }
    }
}

// The name of a thread is a character array in the field `name` of java/lang/Thread.
static Object *thread_name(Object *thread) {
    for (ClassClass *cb = class_of(thread); cb; cb = cb->superclass) {
        if (std::strcmp(cb->name, "java/lang/Thread") != 0) continue;
        for (int i = 0; i < cb->fields_count; ++i) {
            const fieldblock &fb = cb->fields[i];
            if (std::strcmp(fb.name, "name") == 0 && !(fb.access & ACC_STATIC))
                return field_at<Object *>(thread, fb.u.offset);
        }
    }
    return nullptr;
}

static bool trace_admits_thread() {
    if (thread_filter.empty() || !vm.current_ee) return true;
    ExecEnv *ee = vm.current_ee();
    if (!ee || !ee->thread) return false;
    Object *chars = thread_name(ee->thread);
    if (!chars) return false;
    char buf[256] = "";
    std::string name = vm.chars_text(chars, buf, sizeof buf);
    return name == thread_filter || name == '"' + thread_filter + '"';
}

// ---- Printing

void print_to_open(FILE *stream, const char *format, ...) {
    if (!trace_admits_thread()) return;
    va_list args;
    va_start(args, format);
    std::vfprintf(stream, format, args);
    va_end(args);
    std::fflush(stream);  // a crash loses nothing
}

void print_stdout(const char *format, ...) {
    va_list args;
    va_start(args, format);
    std::vprintf(format, args);
    va_end(args);
    std::fflush(stdout);
}
