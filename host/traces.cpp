// Stack traces: which methods a thread is in.
//
// The compiler's frame table walks over interpreted and compiled frames alike.

#include "host/traces.h"

#include <cstring>
#include <vector>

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

// Without a compiler nobody fills the frame table, and there are only the machine's frames.
std::vector<Frame> walk(ExecEnv *ee) {
    std::vector<Frame> frames;
    frames.reserve(32);
    auto add = [&](methodblock *mb, const uint8_t *pc) {
        if (!mb || mb == &machine_method) return;
        frames.push_back({mb, mb->code && pc ? pc - mb->code : -1});
    };
    if (!frame_table[FT_INIT]) {
        for (HostFrame *frame = ee->frame; frame && frames.size() < MAX_FRAMES; frame = previous_frame(frame))
            add(frame->registration.mb, frame->pc);
        return frames;
    }
    FrameTraverser t;
    for (traverse<void>(FT_INIT, ee, &t); traverse<int>(FI_MORE, &t) && frames.size() < MAX_FRAMES;
         traverse<void>(FT_PREV, &t)) {
        bool compiled = traverse<int>(FI_FRAME_MODE, &t);
        add(traverse<methodblock *>(FI_FRAME_METHOD, &t),
            compiled ? nullptr : traverse<const uint8_t *>(FI_FRAME_PC, &t));
    }
    return frames;
}

// Methods at the top that only make the exception.
bool makes_exception(const methodblock *mb) {
    return is_subclass(mb->fb.clazz, class_Throwable) &&
           (!std::strcmp(mb->fb.name, "<init>") || !std::strcmp(mb->fb.name, "fillInStackTrace"));
}

int line_of(const methodblock *mb, int pc) {
    int line = 0;
    for (int i = 0; i < mb->line_table_length && mb->line_table[i].pc <= pc; ++i)
        line = mb->line_table[i].line;
    return line;
}

}  // namespace

Object *stack_trace(ExecEnv *ee) {
    std::vector<Frame> frames = walk(ee);
    size_t first = 0;
    while (first < frames.size() && makes_exception(frames[first].mb)) ++first;
    int depth = frames.size() - first;
    if (heap_free() < 64 + depth * WORDS_PER_FRAME * 4) return nullptr;
    Object *trace = new_array(T_INT, depth * WORDS_PER_FRAME, ee);
    if (!trace) {
        take_exception(ee);
        return nullptr;
    }
    int *words = elements<int>(trace);
    for (; first < frames.size(); ++first) {
        *words++ = reinterpret_cast<int>(frames[first].mb);
        *words++ = frames[first].pc;
    }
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
