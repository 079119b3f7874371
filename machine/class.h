// The machine's records of classes, fields and methods, and the constant pool.
//
// Generated code and hand-written routines rely on the offsets; the assertions at the end name them.
// All texts are zero-terminated UTF-8; class names use '/'.
#pragma once

#include "machine/object.h"

struct ExecEnv;

enum AccessFlags : uint16_t {
    ACC_PUBLIC = 0x0001,
    ACC_PRIVATE = 0x0002,
    ACC_PROTECTED = 0x0004,
    ACC_STATIC = 0x0008,
    ACC_FINAL = 0x0010,
    ACC_SYNCHRONIZED = 0x0020,
    ACC_VOLATILE = 0x0040,
    ACC_TRANSIENT = 0x0080,
    ACC_NATIVE = 0x0100,
    ACC_INTERFACE = 0x0200,
    ACC_ABSTRACT = 0x0400,
    ACC_MACHINE_COMPILED = 0x4000,  // the compiler's; never taken from a class file
};

struct fieldblock {
    ClassClass *clazz;
    const char *signature;
    const char *name;
    uint32_t ID;  // one number per (name, signature), never 0
    uint16_t access;
    uint16_t reserved;
    union {
        int32_t offset;        // instance field: from the end of the header
        int32_t static_value;  // static field of 4 bytes
        void *static_address;  // static long or double: its 8 bytes
    } u;
};

// Covers the instructions that begin in [start_pc, end_pc]: the end is the last covered instruction.
struct exceptiontable {
    int32_t start_pc;
    int32_t end_pc;
    int32_t handler_pc;
    void *compiled_CatchFrame;  // in entry 0 the compiler's catch-frame table, else 0
    uint16_t catchType;         // constant-pool index, 0 = any
    int16_t reserved;
};

struct linenumber {
    uint16_t pc;
    uint16_t line;
};

// Why a method's gates do not compile it.
enum NeverCompile : uint16_t {
    NEVER_COMPILED = 1,  // nobody does
    COMPILED_IN_LOOPS_ONLY =
        2  // a static initialiser: it runs once, but may go on in compiled code from a loop
};

struct methodblock {
    fieldblock fb;  // u.offset: slot in the method table, 0 = none; of an interface method its index there
    uint8_t *code;  // writable
    int32_t code_length;
    exceptiontable *exception_table;  // the compiler may drop entries from it
    int32_t exception_table_length;
    const exceptiontable *interpreter_table;  // the interpreter's own copy
    int32_t interpreter_table_length;
    void *native_code;
    void *host_data;  // the machine's own
    void *invoker;    // from the class-load hook on, this word and those from 0x44 to 0x4F are the compiler's
    uint16_t args_size;  // argument words, the receiver included
    uint16_t maxstack;
    uint16_t nlocals;
    uint16_t never_compile;  // non-zero: the gates never compile this method, see NeverCompile
    void *CompiledCode;
    void *code_info;
    uint32_t compile_status;
    linenumber *line_table;
    int32_t line_table_length;
    void *compile_monitor;  // made at the first compile
    char result_type;       // first character of the signature of the result
    uint8_t host_reserved[3];
};

// Class flags. 0x0002, 0x0010 and 0x0020 are set together when the class is linked, before the compiler's
// class-load hook sees it.
enum ClassFlags : uint16_t {
    CCF_VERIFIED = 0x0002,
    CCF_LINKED = 0x0010,
    CCF_RESOLVED = 0x0020,
    CCF_INITIALIZED = 0x0800,    // the static initialiser has ended, not begun
    CCF_NO_FAST_ALLOC = 0x4000,  // never from the allocation cache
    CCF_EXTRA_WORD = 0x0008,     // instances are 4 bytes longer; never set by this machine
};
constexpr uint16_t CCF_LOADED = CCF_VERIFIED | CCF_LINKED | CCF_RESOLVED;

struct interfaceentry {
    ClassClass *interface;
    const int32_t *slots;  // method-table slot for each of the interface's methods
};

struct interfacetable {
    int32_t count;
    interfaceentry entries[1];
};

// The value of one constant-pool entry; its kind stands in the type table behind entry 0.
union cp_item {
    int32_t i;
    uint32_t u;
    float f;
    void *p;
    const char *text;
    ClassClass *clazz;
    fieldblock *fb;
    methodblock *mb;
    Object *string;
    uint8_t *types;  // entry 0
};

struct ClassClass {
    methodtable *object_methods;  // a class record is an object of java/lang/Class
    uint32_t lock;
    const char *name;
    ClassClass *superclass;  // 0 only for java/lang/Object, and for int and its like
    const char *superclass_name;
    Object *loader;
    cp_item *constantpool;
    int32_t constantpool_count;
    methodblock *methods;
    uint16_t cbMethodsCount;
    uint16_t cbMethodTableSize;  // slot 0 included; 0 for an interface
    fieldblock *fields;
    uint16_t fields_count;
    uint16_t cbImplementsCount;
    uint16_t *implements;  // constant-pool indexes
    methodblock *cbFinalizer;
    methodtable *cbMethodTable;
    int32_t instance_size;  // header not counted
    void *cha_slot;         // the compiler's class-hierarchy record
    const char *source_file;
    ClassClass *element;    // array class: class of the elements, 0 for primitive ones
    int32_t element_type;   // array class: element type code, else 0
    ExecEnv *initializing;  // the thread that runs the static initialiser
    void *statics;          // storage of 8-byte statics
    void *host_data;        // the machine's own
    uint16_t init_state;    // the machine's own
    uint16_t access;
    uint16_t flags;
    uint16_t reserved;
    int32_t array_dimensions;
    interfacetable *interfaces;   // never null; its first entry is there even if count is 0, and names none
    void *cp_monitor;             // of the constant pool, made at its first use
    const ClassClass *stored_as;  // the compiler's: elements of this class took an instance last
    const ClassClass *found_as;   // the compiler's: what another type test last found an instance to be
    void *host_reserved[2];
};

// ---- Constant pool: an array of cp_item; entry 0 points to one byte per entry.
enum CpTag : uint8_t {
    CONSTANT_Utf8 = 1,
    CONSTANT_Integer = 3,
    CONSTANT_Float = 4,
    CONSTANT_Long = 5,  // low word in entry i, high word in entry i + 1; the same for a double
    CONSTANT_Double = 6,
    CONSTANT_Class = 7,     // index of the name; resolved: class record
    CONSTANT_String = 8,    // index of the text; resolved: string object
    CONSTANT_Fieldref = 9,  // class index << 16 | name-and-type index; resolved: field or method block
    CONSTANT_Methodref = 10,
    CONSTANT_InterfaceMethodref = 11,
    CONSTANT_NameAndType = 12,  // name index << 16 | type index
};
constexpr uint8_t CONSTANT_RESOLVED = 0x80;
constexpr uint8_t CONSTANT_TAG_MASK = 0x7F;

inline uint8_t cp_type(const cp_item *cp, int index) { return cp[0].types[index]; }
inline uint8_t cp_tag(const cp_item *cp, int index) { return cp_type(cp, index) & CONSTANT_TAG_MASK; }
inline bool cp_resolved(const cp_item *cp, int index) { return cp_type(cp, index) & CONSTANT_RESOLVED; }

inline bool is_initialized(const ClassClass *cb) { return cb->flags & CCF_INITIALIZED; }
inline bool is_interface(const ClassClass *cb) { return cb->access & ACC_INTERFACE; }
inline bool is_static(const methodblock *mb) { return mb->fb.access & ACC_STATIC; }

inline ClassClass *class_of(const Object *o) { return o->methods->classdescriptor; }  // not for arrays

static_assert(sizeof(fieldblock) == 24 && offsetof(fieldblock, signature) == 4 &&
              offsetof(fieldblock, name) == 8 && offsetof(fieldblock, ID) == 0x0C &&
              offsetof(fieldblock, access) == 0x10 && offsetof(fieldblock, u) == 0x14);
static_assert(sizeof(exceptiontable) == 20 && offsetof(exceptiontable, compiled_CatchFrame) == 12 &&
              offsetof(exceptiontable, catchType) == 16);
static_assert(sizeof(methodblock) == 96 && offsetof(methodblock, code) == 0x18 &&
              offsetof(methodblock, code_length) == 0x1C && offsetof(methodblock, exception_table) == 0x20 &&
              offsetof(methodblock, invoker) == 0x38 && offsetof(methodblock, args_size) == 0x3C &&
              offsetof(methodblock, never_compile) == 0x42 && offsetof(methodblock, CompiledCode) == 0x44 &&
              offsetof(methodblock, code_info) == 0x48 && offsetof(methodblock, compile_status) == 0x4C);
static_assert(sizeof(ClassClass) == 128 && offsetof(ClassClass, lock) == 4 &&
              offsetof(ClassClass, methods) == 0x20 && offsetof(ClassClass, implements) == 0x30 &&
              offsetof(ClassClass, cbMethodTable) == 0x38 && offsetof(ClassClass, instance_size) == 0x3C &&
              offsetof(ClassClass, cha_slot) == 0x40 && offsetof(ClassClass, element) == 0x48 &&
              offsetof(ClassClass, access) == 0x5E && offsetof(ClassClass, flags) == 0x60 &&
              offsetof(ClassClass, interfaces) == 0x68);
static_assert(offsetof(interfacetable, entries) == 4 && sizeof(interfaceentry) == 8);
static_assert(sizeof(cp_item) == 4);
