// Stack traces: which methods a thread is in.
//
// The compiler's frame table walks over interpreted and compiled frames alike.

#include "host/traces.h"

#include <cstring>

#include "host/loader.h"
#include "host/threads.h"

namespace host {

void *frame_table[FRAME_TABLE_SIZE];

namespace {

constexpr int MAX_FRAMES = 1024;
constexpr int WORDS_PER_FRAME = 2;

template <typename R, typename... A>
R traverse(FrameTableSlot slot, A... a) {
    return reinterpret_cast<R(VREG *)(A...)>(frame_table[slot])(a...);
}

struct Frame {
    methodblock *mb;
    int pc;  // -1 = unknown
};
static_assert(sizeof(Frame) == WORDS_PER_FRAME * sizeof(int));

// Each exception walks: the frames are gathered where no memory need be found first.
thread_local Frame frames[MAX_FRAMES];

// Answers the end of the frames. Without a compiler nobody fills the frame table, and there are only the
// machine's frames.
Frame *walk(ExecEnv *ee) {
    Frame *end = frames;
    auto add = [&](methodblock *mb, const uint8_t *pc) {
        if (!mb || mb == &machine_method) return;
        *end++ = {mb, mb->code && pc ? pc - mb->code : -1};
    };
    if (!frame_table[FT_INIT]) {
        for (HostFrame *frame = ee->frame; frame && end < frames + MAX_FRAMES; frame = previous_frame(frame))
            add(frame->registration.mb, frame->pc);
        return end;
    }
    FrameTraverser t;
    for (traverse<void>(FT_INIT, ee, &t); traverse<int>(FI_MORE, &t) && end < frames + MAX_FRAMES;
         traverse<void>(FT_PREV, &t)) {
        bool compiled = traverse<int>(FI_FRAME_MODE, &t);
        add(traverse<methodblock *>(FI_FRAME_METHOD, &t),
            compiled ? nullptr : traverse<const uint8_t *>(FI_FRAME_PC, &t));
    }
    return end;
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

Object *stack_trace(ExecEnv *ee) {
    const Frame *end = walk(ee), *first = frames;
    while (first < end && makes_exception(first->mb)) ++first;
    const int depth = end - first;
    if (heap_free() < 64 + depth * WORDS_PER_FRAME * 4) return nullptr;
    Object *trace = new_array(T_INT, depth * WORDS_PER_FRAME, ee);
    if (!trace) {
        take_exception(ee);
        return nullptr;
    }
    std::memcpy(elements<int>(trace), first, depth * sizeof(Frame));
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
