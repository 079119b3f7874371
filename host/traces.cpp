// Stack traces: which methods a thread is in.
//
// Many exceptions are made and few traces read. So a trace is an int array of the words that the walk finds
// (machine/traces.h), and exceptions made at the same place, called from the same places, share one.

#include "host/traces.h"

#include <algorithm>
#include <cstring>
#include <vector>

#include "host/loader.h"
#include "host/threads.h"

namespace host {

void *frame_table[FRAME_TABLE_SIZE];
const TraceRoutines *trace_routines;

namespace {

constexpr int MAX_FRAMES = 1024;
constexpr int MAX_MAKERS = 32;  // frames on top that only make the exception, and are left out
constexpr int MAX_WORDS = 2 * (MAX_FRAMES + MAX_MAKERS);
constexpr int REMEMBERED = 16;

// Each exception walks: the words are gathered where no memory need be found first.
thread_local uint32_t words[MAX_WORDS];
thread_local Object *remembered[REMEMBERED];  // by a sum of their words

// The last traces with the stacks that they belong to: who throws in a loop mostly stands where he stood.
struct KnownTrace {
    KnownStack stack;
    Object *trace;
};
constexpr int KNOWN = 4;
thread_local KnownTrace known[KNOWN];
thread_local int next_known;

// The word that tells a stack from the present one is the next to be looked at: it mostly does so again. But
// the heads of both chains of frames stay first: as long as they hold, the others lie on the stack in use.
bool is_same(KnownStack &stack) {
    constexpr int HEADS = 2;
    if (stack.n == 0 || stack.code_changes != *trace_routines->code_changes) return false;
    for (int i = 0; i < stack.n; ++i) {
        if (*stack.words[i].at == stack.words[i].value) continue;
        if (i > HEADS) std::swap(stack.words[i], stack.words[HEADS]);
        return false;
    }
    return true;
}

// The frames of the machine alone: all that there are without a compiler.
int take_machine_frames(ExecEnv *ee) {
    int n = 0;
    for (HostFrame *frame = ee->frame; frame && n < MAX_WORDS; frame = previous_frame(frame)) {
        const methodblock *mb = frame->registration.mb;
        if (!mb || mb == &machine_method) continue;
        words[n++] = mb->code && frame->pc ? frame->pc - mb->code + 1 : 0;
        words[n++] = reinterpret_cast<uintptr_t>(mb);
    }
    return n;
}

// Whether the method only makes an exception of this class.
bool makes_exception(const methodblock *mb, ClassClass *exception_class) {
    return (!std::strcmp(mb->fb.name, "<init>") || !std::strcmp(mb->fb.name, "fillInStackTrace")) &&
           is_subclass(exception_class, mb->fb.clazz);
}

std::vector<TracedFrame> readable(Object *trace, ClassClass *exception_class) {
    std::vector<TracedFrame> frames;
    const auto *word = elements<uint32_t>(trace), *end = word + trace->length;
    while (word < end) {
        const uint32_t first = *word++;
        if (first < TRACE_FAULT) {
            frames.push_back({reinterpret_cast<const methodblock *>(*word++), static_cast<int>(first) - 1});
            continue;
        }
        const bool waits = first != TRACE_FAULT;
        TracedFrame found[MAX_FRAMES];
        const int n = trace_routines->frames(waits ? first : *word++, waits, found, MAX_FRAMES);
        frames.insert(frames.end(), found, found + n);
    }
    const auto is_other = [=](const TracedFrame &f) { return !makes_exception(f.mb, exception_class); };
    frames.erase(frames.begin(), std::find_if(frames.begin(), frames.end(), is_other));
    frames.resize(std::min<size_t>(frames.size(), MAX_FRAMES));
    return frames;
}

int line_of(const methodblock *mb, int pc) {
    int line = 0;
    for (int i = 0; i < mb->line_table_length && mb->line_table[i].pc <= pc; ++i)
        line = mb->line_table[i].line;
    return line;
}

Object *&backtrace_of(Object *exception) {
    static const int offset = find_field(class_Throwable, "backtrace", "Ljava/lang/Object;")->u.offset;
    return field_at<Object *>(exception, offset);
}

// 0 without an exception pending when there is no memory.
Object *new_trace(int n, ExecEnv *ee) {
    uint32_t sum = 0;
    for (int i = 0; i < n; ++i) sum += words[i];
    Object *&last = remembered[sum * 0x9E3779B1 >> 28];
    if (last && last->length == n && std::equal(words, words + n, elements<uint32_t>(last))) return last;
    if (heap_free() < 64 + n * 4) return nullptr;
    Object *trace = new_array(T_INT, n, ee);
    if (!trace) {
        take_exception(ee);
        return nullptr;
    }
    std::memcpy(elements<int>(trace), words, n * sizeof *words);
    return last = trace;
}

// The frames of the current thread, newest first.
Object *stack_trace(ExecEnv *ee) {
    if (!trace_routines) return new_trace(take_machine_frames(ee), ee);
    for (KnownTrace &k : known)
        if (is_same(k.stack)) return k.trace;
    KnownTrace &k = known[next_known++ % KNOWN];
    k.trace = new_trace(trace_routines->take(ee, words, MAX_WORDS, &k.stack), ee);
    if (!k.trace) k.stack.n = 0;
    return k.trace;
}

}  // namespace

void set_backtrace(Object *exception, ExecEnv *ee) { backtrace_of(exception) = stack_trace(ee); }

std::string trace_line(Object *exception, int i) {
    thread_local std::vector<TracedFrame> frames;  // of the exception that is being printed, from line 0 on
    thread_local const Object *printed;
    Object *trace = backtrace_of(exception);
    if (!trace || i < 0) return "";
    if (i == 0 || exception != printed) frames = readable(trace, class_of(exception));
    printed = exception;
    if (i >= static_cast<int>(frames.size())) return "";
    const auto [mb, pc] = frames[i];
    std::string text = "\tat " + dotted_name(mb->fb.clazz) + "." + mb->fb.name + "(";
    if (mb->fb.access & ACC_NATIVE) return text + "Native Method)";
    text += mb->fb.clazz->source_file ? mb->fb.clazz->source_file : "Unknown Source";
    const int line = pc >= 0 ? line_of(mb, pc) : 0;
    if (line) text += ":" + std::to_string(line);
    return text + ")";
}

}  // namespace host
