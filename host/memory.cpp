// Objects and arrays, from a heap that is never collected.
//
// The heap grows in steps, each next to the one before where the address space is free there: emulators of
// the processor keep a record of every page that is mapped. The system clears it, and is asked for many pages
// at a time: page by page a program that makes many small objects would spend most of its time there. Each
// thread takes small objects from a piece of its own, which is also compiled code's allocation cache.

#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cinttypes>
#include <cstdio>
#include <cstring>
#include <mutex>
#include <utility>

#include "host/classes.h"
#include "host/kernel/kernel.h"
#include "host/threads.h"

namespace host {
namespace {

constexpr uint32_t LARGEST_HEAP = 2560u << 20;  // of 4 GB: stacks, compiled code and libraries need room too
constexpr uint32_t HEAP_STEP = 16u << 20;
constexpr uintptr_t HEAP_START = 0x50000000;  // above it there is room for all steps, on most systems
constexpr uint32_t LARGE_PAGE = 2 << 20;
constexpr std::chrono::milliseconds DEAR(1);  // as many small pages cost less
constexpr uint32_t PIECE = 128 << 10;
constexpr uint32_t LARGE_OBJECT = 16 << 10;   // from here on not from the thread's piece
constexpr uint32_t LAST_RESERVE = 256 << 10;  // for the OutOfMemoryError itself and who handles it
constexpr uint32_t LAST_PIECE = 16 << 10;     // what a thread takes of it at once: many may need some
constexpr uint32_t HANDLER_ROOM = 4 << 10;    // what he finds at least, while the reserve lasts

struct Memory {  // what is free of it
    char *next, *end;
    uint32_t room() const { return end - next; }
    char *take(uint32_t size) { return size > room() ? nullptr : std::exchange(next, next + size); }
};

std::mutex heap_lock;
Memory heap, last_reserve;  // guarded by heap_lock, as the next four
uint32_t unmapped;          // what the heap may still grow by
char *present;              // up to here it has been brought into memory
int small_shares;           // come before the next large page
int n_dear = 1;             // of the last large pages: nobody knows before the first
Object *oom_object;
thread_local bool making_error;

// What an ended thread has left of its piece. It stands at the start of that memory.
struct Rest {
    Rest *next;
    uint32_t size;
};
Rest *rests;  // guarded by heap_lock

bool map_more(uint32_t size) {
    size = (size + HEAP_STEP - 1) & -HEAP_STEP;
    if (size > unmapped) return false;
    auto *map = static_cast<char *>(map_memory(size, heap.end));
    if (!map) return false;
    if (map != heap.end) heap.next = present = map;  // the rest of the step before is lost
    heap.end = map + size;
    unmapped -= size;
    return true;
}

// Locked pages are in memory, and stay there once they are unlocked. Where the system refuses, they come when
// they are touched; a large one comes whole.
void bring_in(char *start, uint32_t size) {
    if (mlock(start, size) == 0)
        munlock(start, size);
    else
        *start = 0;
}

// Small programs shall not pay for much that they never use: each share ends where twice as much may follow,
// up to a large page. That costs a fraction of as many small ones, unless a virtual machine has given its
// free memory back to its host; it still has small ones at hand then. So after a dear one come small ones,
// four times as many each time. What lies inside of a larger object comes when it is touched, in large pages
// if the last one was cheap.
void bring_in_shares() {
    using std::chrono::steady_clock;
    while (present < heap.next) {
        const uint32_t place = reinterpret_cast<uintptr_t>(present);
        const uint32_t size = std::min<uint32_t>({place & -place, LARGE_PAGE, uint32_t(heap.end - present)});
        const bool is_inside = present + size < heap.next;
        const bool is_large = size == LARGE_PAGE && small_shares == 0 && (!is_inside || n_dear == 0);
        if (is_large) madvise(present, size, MADV_HUGEPAGE);
        if (small_shares > 0) --small_shares;
        if (!is_inside) {
            const auto begin = steady_clock::now();
            bring_in(present, size);
            if (is_large) n_dear = steady_clock::now() - begin > DEAR ? n_dear + 1 : 0;
            if (is_large && n_dear > 0) small_shares = 1 << 2 * n_dear;
        }
        present += size;
    }
}

char *from_heap(uint32_t size) {
    std::lock_guard guard(heap_lock);
    if (size > heap.room() && !map_more(size)) return making_error ? last_reserve.take(size) : nullptr;
    char *memory = heap.take(size);
    bring_in_shares();
    return memory;
}

// A thread's next piece: what another has left, or a new one.
Memory next_piece() {
    {
        std::lock_guard guard(heap_lock);
        if (Rest *rest = rests) {
            rests = rest->next;
            char *start = reinterpret_cast<char *>(rest), *end = start + rest->size;
            *rest = {};
            return {start, end};
        }
    }
    const uint32_t size = making_error ? LAST_PIECE : PIECE;
    char *piece = from_heap(size);
    return {piece, piece ? piece + size : nullptr};
}

// Of an object with so many bytes behind its header.
int64_t room_for(int64_t size) { return (OBJECT_HEADER + size + OBJECT_ALIGNMENT - 1) & -OBJECT_ALIGNMENT; }

bool take_piece(ExecEnv *ee) {
    const Memory piece = next_piece();
    if (!piece.next) return false;
    ee->cache_next = piece.next;
    ee->cache_room = piece.room();
    return true;
}

char *allocate(int64_t size, ExecEnv *ee) {
    const int64_t room = room_for(size);
    if (room > LARGEST_HEAP) return nullptr;
    const uint32_t bytes = room;
    if (bytes > ee->cache_room && (bytes >= LARGE_OBJECT || !take_piece(ee))) return from_heap(bytes);
    char *p = ee->cache_next;
    ee->cache_next += bytes;
    ee->cache_room -= bytes;
    return p;
}

Object *out_of_memory(ExecEnv *ee) {
    Object *error = nullptr;
    if (!making_error) {
        making_error = true;
        if (ee->cache_room < HANDLER_ROOM) take_piece(ee);
        error = new_throwable("java/lang/OutOfMemoryError", nullptr, ee);
        making_error = false;
    }
    throw_object(ee, error ? error : oom_object);
    return nullptr;
}

Object *make_array(int type, int64_t bytes, int count, ExecEnv *ee) {
    auto *array = reinterpret_cast<Object *>(allocate(bytes, ee));
    if (!array) return out_of_memory(ee);
    array->length = count;
    array->lock = array_low_byte(type);
    return array;
}

// In a container there may be less than the machine has.
uint64_t memory_to_use() {
    uint64_t memory = static_cast<uint64_t>(sysconf(_SC_PHYS_PAGES)) * sysconf(_SC_PAGESIZE), limit;
    for (const char *name : {"/sys/fs/cgroup/memory.max", "/sys/fs/cgroup/memory/memory.limit_in_bytes"}) {
        FILE *file = fopen(name, "r");
        if (!file) continue;
        if (fscanf(file, "%" SCNu64, &limit) == 1) memory = std::min(memory, limit);
        fclose(file);
    }
    return memory;
}

}  // namespace

// No more than three quarters of the memory that there is: the program shall see an OutOfMemoryError, not its
// end.
bool start_heap() {
    unmapped = std::clamp<uint64_t>(memory_to_use() / 4 * 3, HEAP_STEP, LARGEST_HEAP) / HEAP_STEP * HEAP_STEP;
    heap.next = heap.end = reinterpret_cast<char *>(HEAP_START);
    if (!map_more(HEAP_STEP)) return false;
    last_reserve = {heap.next, heap.next + LAST_RESERVE};
    heap.next = present = last_reserve.end;
    return true;
}

void leave_heap(ExecEnv *ee) {
    if (ee->cache_room < LARGE_OBJECT) return;  // too little for another thread
    std::lock_guard guard(heap_lock);
    auto *rest = reinterpret_cast<Rest *>(ee->cache_next);
    *rest = {rests, ee->cache_room};
    rests = rest;
    ee->cache_room = 0;
}

Object *new_object(ClassClass *cb, ExecEnv *ee) {
    auto *o = reinterpret_cast<Object *>(allocate(cb->instance_size, ee));
    if (!o) return out_of_memory(ee);
    o->methods = cb->cbMethodTable;
    return o;
}

Object *new_array(int type, int count, ExecEnv *ee) {
    return make_array(type, int64_t{count} * element_size(type), count, ee);
}

Object *enlarge_array(Object *array, int least, ExecEnv *ee) {
    // Unsigned, a quarter more than the longest array fits in 32 bits: products of longs would take their
    // time.
    const uint32_t length = array->length, size = element_size(array_type(array));
    const uint32_t longer = std::max<uint32_t>(least, length + std::max<uint32_t>(length / 4, 32));
    const int64_t taken = room_for(uint64_t{length} * size), more = room_for(uint64_t{longer} * size) - taken;
    if (reinterpret_cast<char *>(array) + taken == ee->cache_next && more <= ee->cache_room) {
        ee->cache_next += more;
        ee->cache_room -= more;
        array->length = longer;
        return array;
    }
    const int64_t doubled = std::clamp<int64_t>(2 * int64_t{length}, least, INT32_MAX);
    Object *copy = new_array(array_type(array), doubled, ee);
    if (copy) std::memcpy(elements<char>(copy), elements<char>(array), length * size);
    return copy;
}

Object *new_reference_array(ClassClass *element, int count, ExecEnv *ee) {
    Object *array = make_array(T_OBJECT, (int64_t{count} + 1) * element_size(T_OBJECT), count, ee);
    if (array) element_class(array) = element;
    return array;
}

Object *new_multi_array(ClassClass *array, int dimensions, const int *sizes, int step, ExecEnv *ee) {
    if (!array->element) return new_array(array->element_type, sizes[0], ee);
    Object *outer = new_reference_array(array->element, sizes[0], ee);
    if (!outer || dimensions == 1) return outer;
    const ClassClass *row = array->element;
    const bool is_last = dimensions == 2 && !row->element;
    for (int i = 0; i < outer->length; ++i) {
        Object *inner = is_last ? new_array(row->element_type, sizes[step], ee)
                                : new_multi_array(array->element, dimensions - 1, sizes + step, step, ee);
        if (!inner) return nullptr;
        elements<Object *>(outer)[i] = inner;
    }
    return outer;
}

void set_oom_object(Object *exception) { oom_object = exception; }
Object *oom_error() { return oom_object; }

int64_t heap_free() {
    std::lock_guard guard(heap_lock);
    return int64_t{unmapped} + heap.room() + last_reserve.room();
}

}  // namespace host
