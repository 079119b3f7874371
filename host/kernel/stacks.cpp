// Threads with the stack, the fs segment and the signal stack that Java needs, and the guard zone.
//
// One mapping for each thread, from its low end: signal stack, a page without access, reserve, zone, usable
// part. The C library keeps its own thread data at the high end.

#include "host/kernel/kernel.h"

#include <asm/ldt.h>
#include <pthread.h>
#include <sys/mman.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <mutex>
#include <vector>

#include "machine/offsets.h"

namespace host {
namespace {

constexpr int PAGE = 4096;
constexpr int SIGNAL_STACK = 64 << 10;
constexpr int MAP_SIZE = SIGNAL_STACK + PAGE + STACK_RESERVE + STACK_ZONE + STACK_USABLE;
// Address space that the machine itself needs after the last thread.
constexpr int KEPT_SPACE = 64 << 20;
constexpr int HEAP_SPACE = 64 << 20;    // beside it, for what the program makes then
constexpr int SMALL_SPACE = 128 << 20;  // so much is there without asking
constexpr int CLOSING_MARGIN = 512;  // what the routine that closes the zone may still need below its frame

thread_local KernelThread *this_thread;

// ---- Segments
//
// fs points at the thread's record, gs at the C library's. The return from a signal loads both again by
// number, and some emulators of the processor have one global table for all threads: the numbers would lead
// to the record of whichever thread was made last. So each thread has two entries of its own in the local
// table.

constexpr int MAX_THREADS = 4096;
std::mutex segments_lock;
std::vector<int> free_segments;  // guarded by segments_lock, as the next
int n_segments;

int take_segments() {  // -1: none are left
    std::lock_guard guard(segments_lock);
    if (free_segments.empty()) return n_segments < MAX_THREADS ? n_segments++ : -1;
    const int segments = free_segments.back();
    free_segments.pop_back();
    return segments;
}

void release_segments(int segments) {
    std::lock_guard guard(segments_lock);
    free_segments.push_back(segments);
}

user_desc segment_at(int number, const void *base) {
    user_desc segment{};
    segment.entry_number = number;
    segment.base_addr = reinterpret_cast<unsigned>(base);
    segment.limit = 0xFFFFF;
    segment.seg_32bit = 1;
    segment.limit_in_pages = 1;
    segment.useable = 1;
    return segment;
}

constexpr int USER = 3;  // in the number that is loaded

[[noreturn]] void fail_segment() {
    std::perror("morav: no segment for the chain of exception handlers");
    std::_Exit(1);
}

// The number to load for the segment; 0 without local tables: some kernels have none, some containers refuse
// them.
int make_local_segment(int number, const void *base) {
    constexpr int WRITE = 1, LOCAL_TABLE = 4;
    user_desc segment = segment_at(number, base);
    if (syscall(SYS_modify_ldt, WRITE, &segment, sizeof segment) == 0) return number * 8 + LOCAL_TABLE + USER;
    if (errno != ENOSYS && errno != EPERM) fail_segment();
    return 0;
}

// The same in the global table, where each thread has its own contents of an entry. The system chooses the
// entry for the first thread.
int make_global_segment(const void *base) {
    static std::atomic<int> number = -1;
    user_desc segment = segment_at(number, base);
    if (syscall(SYS_set_thread_area, &segment) != 0) fail_segment();
    number = segment.entry_number;
    return number * 8 + USER;
}

void *library_record() {  // its first word is its address
    void *record;
    asm("movl %%gs:0, %0" : "=r"(record));
    return record;
}

void load_gs(int selector) { asm volatile("movw %w0, %%gs" : : "r"(selector) : "memory"); }
int loaded_gs() {
    int selector;
    asm volatile("movl %%gs, %0" : "=r"(selector));
    return selector & 0xFFFF;
}

void load_segments(const KernelThread *thread) {
    const int gs = make_local_segment(2 * thread->segments, library_record());
    if (gs) load_gs(gs);
    const int fs = gs ? make_local_segment(2 * thread->segments + 1, thread) : make_global_segment(thread);
    asm volatile("movw %w0, %%fs" : : "r"(fs));
}

// The C library makes a thread with its creator's number for gs, which must be the one of the global table.
std::mutex creation_lock;
int global_gs;  // set on the process's first thread

int create_thread(pthread_t *id, const pthread_attr_t *attributes, void *(*main)(void *), void *argument) {
    std::lock_guard one_at_a_time(creation_lock);
    const int own_gs = loaded_gs();
    if (own_gs != global_gs) {
        user_desc segment = segment_at(global_gs / 8, library_record());
        syscall(SYS_set_thread_area, &segment);
        load_gs(global_gs);
    }
    const int result = pthread_create(id, attributes, main, argument);
    load_gs(own_gs);
    return result;
}

void *map_pages(uint32_t size, void *place) {  // 0: none are left
    void *map = mmap(place, size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    return map == MAP_FAILED ? nullptr : map;
}

// `taken`: any page in use. Without a place some emulators would put the next mapping below this one, though
// it is gone by then, and soon be out of addresses.
bool is_free(uint32_t size, void *taken) {
    void *map = map_pages(size, taken);
    if (map) munmap(map, size);
    return map;
}

void *map_and_leave(uint32_t left, uint32_t size, void *place) {
    static std::atomic<uint64_t> mapped;
    void *map = map_pages(size, place);
    if (!map || (mapped += size) <= SMALL_SPACE || is_free(left, static_cast<char *>(map) + PAGE)) return map;
    munmap(map, size);
    return nullptr;
}

struct Start {
    KernelThread *thread;
    void (*body)(void *);
    void *argument;
};

// Makes the running thread the record's.
void become(KernelThread *thread) {
    this_thread = thread;
    thread->chain = REGISTRATION_END;
    load_segments(thread);
    stack_t signal_stack{};
    signal_stack.ss_sp = thread->map;
    signal_stack.ss_size = SIGNAL_STACK;
    sigaltstack(&signal_stack, nullptr);
    unsigned short control = X87_CONTROL_WORD;
    asm volatile("fninit; fldcw %0" : : "m"(control));
}

void *thread_main(void *p) {
    Start start = *static_cast<Start *>(p);
    delete static_cast<Start *>(p);
    become(start.thread);
    start.body(start.argument);
    return nullptr;
}

}  // namespace

KernelThread *current_kernel_thread() { return this_thread; }

void *map_memory(uint32_t size, void *place) { return map_and_leave(KEPT_SPACE, size, place); }

bool make_stack(KernelThread *thread) {
    void *map = map_and_leave(KEPT_SPACE + HEAP_SPACE, MAP_SIZE, nullptr);
    if (!map) return false;
    thread->segments = take_segments();
    if (thread->segments < 0) {
        munmap(map, MAP_SIZE);
        return false;
    }
    thread->map = static_cast<char *>(map);
    thread->stack_high = thread->map + MAP_SIZE;
    thread->zone_high = thread->stack_high - STACK_USABLE;
    thread->zone_low = thread->zone_high - STACK_ZONE;
    mprotect(thread->map + SIGNAL_STACK, PAGE, PROT_NONE);
    mprotect(thread->zone_low, STACK_ZONE, PROT_NONE);
    return true;
}

void free_stack(KernelThread *thread) {
    release_segments(thread->segments);
    munmap(thread->map, MAP_SIZE);
    thread->map = nullptr;
}

bool run_on_stack(KernelThread *thread, void (*body)(void *), void *argument) {
    char *low = thread->map + SIGNAL_STACK + PAGE;
    pthread_attr_t attributes;
    pthread_attr_init(&attributes);
    pthread_attr_setstack(&attributes, low, thread->stack_high - low);
    auto *start = new Start{thread, body, argument};
    bool ok = create_thread(&thread->id, &attributes, thread_main, start) == 0;
    if (!ok) delete start;
    pthread_attr_destroy(&attributes);
    return ok;
}

void go_on_stack(KernelThread *thread, void (*body)(void *), void *argument) {
    global_gs = loaded_gs();
    thread->id = pthread_self();
    become(thread);
    void **top = reinterpret_cast<void **>(thread->stack_high) - 4;  // aligned to 16 bytes at the call
    top[0] = argument;
    asm volatile("movl %0, %%esp; xorl %%ebp, %%ebp; call *%1; ud2" : : "a"(top), "d"(body) : "memory");
    __builtin_unreachable();
}

void expect_threads() {
    pthread_t id;
    pthread_attr_t attributes;
    pthread_attr_init(&attributes);
    pthread_attr_setstacksize(&attributes, PTHREAD_STACK_MIN);
    auto nothing = [](void *argument) { return argument; };
    if (create_thread(&id, &attributes, nothing, nullptr) == 0) pthread_join(id, nullptr);
    pthread_attr_destroy(&attributes);
}

void join_stack(KernelThread *thread) { pthread_join(thread->id, nullptr); }

// ---- The zone

void open_zone(KernelThread *thread) {
    mprotect(thread->zone_low, STACK_ZONE, PROT_READ | PROT_WRITE);
    thread->ee->zone_open = 1;
}

// A frame may still lie in the upper part of the zone: then the rest is closed, if it can't be jumped over.
void close_zone_if_left() {
    KernelThread *thread = this_thread;
    if (!thread || !thread->ee->zone_open) return;
    char *free_end = static_cast<char *>(__builtin_frame_address(0)) - CLOSING_MARGIN;
    bool left = free_end >= thread->zone_high;
    char *end = left ? thread->zone_high : free_end - reinterpret_cast<uintptr_t>(free_end) % PAGE;
    if (end - thread->zone_low < STACK_ZONE / 2) return;
    mprotect(thread->zone_low, end - thread->zone_low, PROT_NONE);
    thread->ee->zone_open = !left;
}

}  // namespace host

// ---- What the compiler's runtime asks

using host::current_kernel_thread;
using host::KernelThread;

int TskGetInfoBlocks(InfoBlocks *blocks) {
    KernelThread *thread = current_kernel_thread();
    if (!thread) return 1;
    blocks->low = thread->zone_high - 4 * host::PAGE;
    blocks->high = thread->stack_high;
    return 0;
}

int TskQuerySysInfo(int first, int last, void *buf, int size) {
    if (first > last || size < 4 * (last - first + 1)) return 1;
    auto *out = static_cast<int *>(buf);
    for (int item = first; item <= last; ++item) {
        if (item == SYSINFO_PAGE_SIZE) {
            *out++ = sysconf(_SC_PAGESIZE);
        } else if (item == SYSINFO_PROCESSORS) {
            *out++ = sysconf(_SC_NPROCESSORS_ONLN);
        } else {
            return 1;
        }
    }
    return 0;
}

int TskSetMem(void *p, int, int) {
    KernelThread *thread = current_kernel_thread();
    if (!thread || p < thread->zone_low || p >= thread->zone_high) return 1;
    host::close_zone_if_left();
    return 0;
}
