// Stack traces: which methods a thread is in.
//
// Where compiled frames lie between the machine's, the compiler knows the way.

#include "host/traces.h"

#include <cstring>

#include "host/loader.h"
#include "host/threads.h"

namespace host {

void *frame_table[FRAME_TABLE_SIZE];

namespace {

constexpr int MAX_FRAMES = 1024;
constexpr int WORDS_PER_FRAME = 2;

static_assert(sizeof(StackFrame) == WORDS_PER_FRAME * sizeof(int));

// Each exception walks: the frames are gathered where no memory need be found first.
thread_local StackFrame frames[MAX_FRAMES];

// The frames of the machine alone: all that there are while no compiler is loaded.
int machine_frames(ExecEnv *ee, StackFrame *frames, int max) {
    int n = 0;
    for (HostFrame *frame = ee->frame; frame && n < max; frame = previous_frame(frame)) {
        const methodblock *mb = frame->registration.mb;
        if (mb && mb != &machine_method) frames[n++] = {mb, mb->code ? frame->pc - mb->code : -1};
    }
    return n;
}

// Methods at the top that only make the exception.
bool makes_exception(const methodblock *mb) {
    const char *name = mb->fb.name;
    const bool is_constructor = name[0] == '<' && name[1] == 'i';
    return (is_constructor || (name[0] == 'f' && !std::strcmp(name, "fillInStackTrace"))) &&
           is_subclass(mb->fb.clazz, class_Throwable);
}

int line_of(const methodblock *mb, int pc) {
    int line = 0;
    for (int i = 0; i < mb->line_table_length && mb->line_table[i].pc <= pc; ++i)
        line = mb->line_table[i].line;
    return line;
}

}  // namespace

StackFrames *stack_frames = machine_frames;

Object *stack_trace(ExecEnv *ee) {
    const StackFrame *first = frames, *end = first + stack_frames(ee, frames, MAX_FRAMES);
    while (first < end && makes_exception(first->mb)) ++first;
    const int depth = end - first;
    if (heap_free() < 64 + depth * WORDS_PER_FRAME * 4) return nullptr;
    Object *trace = new_array(T_INT, depth * WORDS_PER_FRAME, ee);
    if (!trace) {
        take_exception(ee);
        return nullptr;
    }
    std::memcpy(elements<int>(trace), first, depth * sizeof(StackFrame));
    return trace;
}

int trace_depth(Object *trace) { return trace ? trace->length / WORDS_PER_FRAME : 0; }

std::string trace_line(Object *trace, int i) {
    const int *words = elements<int>(trace) + i * WORDS_PER_FRAME;
    auto *mb = reinterpret_cast<methodblock *>(words[0]);
    std::string text = dotted_name(mb->fb.clazz) + "." + mb->fb.name + "(";
    if (mb->fb.access & ACC_NATIVE) return text + "Native Method)";
    text += mb->fb.clazz->source_file ? mb->fb.clazz->source_file : "Unknown Source";
    int line = words[1] >= 0 ? line_of(mb, words[1]) : 0;
    if (line) text += ":" + std::to_string(line);
    return text + ")";
}

}  // namespace host
