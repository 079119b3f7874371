// Objects and arrays as machine, generated code and runtime see them.
//
// A reference is the object's address; there are no handles, nothing moves. Objects are 8-byte aligned.
#pragma once

#include <cstddef>
#include <cstdint>

struct ClassClass;
struct methodblock;

// Word 0 the class record, word 1 + i the method block of slot i. Slot 0 is always 0. Those above 2 GB make
// quicker type tests: no array's length is their address.
struct methodtable {
    ClassClass *classdescriptor;
    methodblock *methods[1];
};

struct Object {
    union {
        methodtable *methods;  // of an object
        int32_t length;        // of an array
    };
    uint32_t lock;  // the lock word, see below
    // fields or elements follow
};
using obj = Object *;

constexpr int OBJECT_HEADER = 8;  // first field or element
constexpr int OBJECT_ALIGNMENT = 8;

// ---- Lock word. Every monitor operation preserves bits 0 to 7.
constexpr uint32_t LOCK_LOW_BYTE = 0x000000FF;  // not the monitor's
constexpr uint32_t LOCK_IS_ARRAY = 0x00000002;
constexpr uint32_t LOCK_TYPE_MASK = 0x000000F8;  // element type code << 3, 0 for an object
constexpr uint32_t LOCK_COUNT_ONE = 0x00000100;  // bits 8 to 15: entries beyond the first
constexpr uint32_t LOCK_COUNT_MASK = 0x0000FF00;
constexpr uint32_t LOCK_OWNER_MASK = 0x7FFF0000;  // bits 16 to 30: the owner's lock id, 0 = free
constexpr uint32_t LOCK_INFLATED = 0x80000000;    // the machine manages the lock; bits 8 to 30 are its own

// ---- Element type codes of arrays; also the operand of `newarray`, but for references.
enum ElementType {
    T_OBJECT = 2,
    T_BOOLEAN = 4,
    T_CHAR = 5,
    T_FLOAT = 6,
    T_DOUBLE = 7,
    T_BYTE = 8,
    T_SHORT = 9,
    T_INT = 10,
    T_LONG = 11,
};

constexpr uint32_t array_low_byte(int type) { return static_cast<uint32_t>(type) << 3 | LOCK_IS_ARRAY; }
constexpr int element_size(int type) { return type == T_OBJECT ? 4 : 1 << (type & 3); }

inline bool is_array(const Object *o) { return o->lock & LOCK_IS_ARRAY; }
inline int array_type(const Object *o) { return (o->lock & LOCK_TYPE_MASK) >> 3; }

template <typename T>
T *elements(Object *array) {
    return reinterpret_cast<T *>(reinterpret_cast<char *>(array) + OBJECT_HEADER);
}

// An array of references has one word more, behind the last element: the class of its elements.
inline ClassClass *&element_class(Object *array) { return elements<ClassClass *>(array)[array->length]; }

// The field at a field block's offset.
template <typename T>
T &field_at(Object *o, int offset) {
    return *reinterpret_cast<T *>(reinterpret_cast<char *>(o) + OBJECT_HEADER + offset);
}

// ---- Library classes whose fields hand-written code reads.
struct StringObject : Object {
    Object *value;  // char[]
    int32_t offset;
    int32_t count;
};

struct VectorObject : Object {
    Object *elementData;  // Object[]
    int32_t elementCount;
};

struct RandomObject : Object {
    int64_t seed;
};

static_assert(sizeof(Object) == OBJECT_HEADER && offsetof(Object, lock) == 4);
static_assert(offsetof(methodtable, methods) == 4);
static_assert(array_low_byte(T_OBJECT) == 0x12 && array_low_byte(T_BOOLEAN) == 0x22 &&
              array_low_byte(T_LONG) == 0x5A);
static_assert(element_size(T_BOOLEAN) == 1 && element_size(T_CHAR) == 2 && element_size(T_FLOAT) == 4 &&
              element_size(T_DOUBLE) == 8 && element_size(T_BYTE) == 1 && element_size(T_SHORT) == 2 &&
              element_size(T_INT) == 4 && element_size(T_LONG) == 8);
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Winvalid-offsetof"
static_assert(offsetof(StringObject, value) == 8 && offsetof(StringObject, offset) == 0x0C &&
              offsetof(StringObject, count) == 0x10);
static_assert(offsetof(VectorObject, elementData) == 8 && offsetof(VectorObject, elementCount) == 0x0C);
static_assert(offsetof(RandomObject, seed) == 8);
#pragma GCC diagnostic pop
