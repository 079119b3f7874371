// Exceptions raised in compiled code, by routines of the runtime and by the processor, with frames of every
// kind between them and their handler.

#include "ir/catch_frame.h"
#include "tests/unit/compiled_code.h"

namespace {

constexpr uint32_t ALL = 0x78;  // callee-saved registers
constexpr uint32_t LOCALS[] = {0x1111, 0x22220000, 0x44444444};

// What the handler finds.
struct Caught {
    TestException *exception = nullptr;
    int times = 0;
    bool x87_ready = false;
} caught;

VREG void on_catch(TestException *exception) {
    struct {
        uint16_t control, r0, status, r1, tags, rest[9];
    } x87;
    asm volatile("fnstenv %0; fldcw %0" : "=m"(x87));
    caught = {exception, caught.times + 1, x87.control == 0x027F && x87.tags == 0xFFFF};
}

// ---- Ways to raise an exception. Each writes code into a method without arguments.

struct Raise {
    const char *name;
    void (*write)(CodeWriter &);
    const char *class_name;
    const char *text;
};

Method *some_method;
fieldblock some_field;
ClassClass *some_interface;
TestException *thrown;

CodeWriter &load(CodeWriter &code, int reg, uint32_t value) { return code.bytes({0xB8 + reg}).word(value); }
constexpr int eax = 0, ecx = 1, edx = 2, ebx = 3, ebp = 5, esi = 6, edi = 7;
uint32_t word(const void *p) { return reinterpret_cast<uintptr_t>(p); }

void divide(CodeWriter &code, uint32_t dividend, uint32_t divisor) {
    load(code, eax, dividend);
    load(code, esi, divisor).bytes({0x99, 0xF7, 0xFE});  // cdq; idiv esi
}

const Raise raises[] = {
    {"athrow", [](CodeWriter &c) { load(c, eax, word(thrown)).call_runtime(ofs_athrow); }, "Own", "own text"},
    {"athrow of null", [](CodeWriter &c) { load(c, eax, 0).call_runtime(ofs_athrow); },
     "java/lang/NullPointerException", ""},
    {"abstract method",
     [](CodeWriter &c) { load(c, ecx, word(some_method)).call_runtime(ofs_exc_abstractmethod); },
     "java/lang/AbstractMethodError", "some"},
    {"array index", [](CodeWriter &c) { load(c, edx, -7).call_runtime(ofs_exc_array_outofbounds); },
     "java/lang/ArrayIndexOutOfBoundsException", "-7"},
    {"array store", [](CodeWriter &c) { c.call_runtime(ofs_exc_arraystore); },
     "java/lang/ArrayStoreException", ""},
    {"field changed",
     [](CodeWriter &c) {
         load(c, ecx, 0);
         load(c, edx, word(&some_field)).call_runtime(ofs_exc_incompatible_class_change_field);
     },
     "java/lang/IncompatibleClassChangeError", "java.lang.Object: field count did not used to be static"},
    {"static field changed",
     [](CodeWriter &c) {
         load(c, ecx, 1);
         load(c, edx, word(&some_field)).call_runtime(ofs_exc_incompatible_class_change_static);
     },
     "java/lang/IncompatibleClassChangeError", "java.lang.Object: field count used to be static"},
    {"method changed",
     [](CodeWriter &c) {
         load(c, ecx, 2);
         load(c, edx, word(some_method)).call_runtime(ofs_exc_incompatible_class_change_invokevirtual);
     },
     "java/lang/IncompatibleClassChangeError", "java.lang.Object: method some(I)V did not used to be static"},
    {"interface missing",
     [](CodeWriter &c) {
         load(c, ecx, word(some_interface) | 2);
         load(c, edx, word(object_class) | 1).call_runtime(ofs_exc_incompatible_class_change_invokeinterface);
     },
     "java/lang/IncompatibleClassChangeError",
     "class java.lang.Object does not implement interface java.lang.Runnable"},
    {"link error", [](CodeWriter &c) { load(c, ecx, word(some_method)).call_runtime(ofs_exc_linkerror); },
     "java/lang/UnsatisfiedLinkError", "some"},
    {"null pointer", [](CodeWriter &c) { c.call_runtime(ofs_exc_null_pointer); },
     "java/lang/NullPointerException", ""},
    {"division", [](CodeWriter &c) { c.call_runtime(ofs_exc_div0); }, "java/lang/ArithmeticException",
     "/ by zero"},
    {"array size", [](CodeWriter &c) { c.call_runtime(ofs_exc_negative_arraysize); },
     "java/lang/NegativeArraySizeException", ""},
    {"memory", [](CodeWriter &c) { c.call_runtime(ofs_exc_outof_memory); }, "java/lang/OutOfMemoryError", ""},
    {"null dereferenced",
     [](CodeWriter &c) {
         load(c, ebx, 0).bytes({0x8B, 0x83}).word(0xEFF0u);
     },  // mov eax, [ebx + 0xEFF0]
     "java/lang/NullPointerException", ""},
    {"null array",
     [](CodeWriter &c) {
         load(c, ebx, 0);
         load(c, esi, 5).bytes({0x8B, 0x44, 0xB3, 8});  // mov eax, [ebx + esi * 4 + 8]
     },
     "java/lang/NullPointerException", ""},
    {"array left",
     [](CodeWriter &c) {
         load(c, ebx, 0x40);
         load(c, edi, 0x123).bytes({0x8B, 0x44, 0xBB, 8});
     },
     "java/lang/ArrayIndexOutOfBoundsException", "291"},
    {"divided by zero", [](CodeWriter &c) { divide(c, 5, 0); }, "java/lang/ArithmeticException", "/ by zero"},
    {"zero by zero", [](CodeWriter &c) { divide(c, 0, 0); }, "java/lang/ArithmeticException", "/ by zero"},
    {"smallest by zero", [](CodeWriter &c) { divide(c, 0x80000000, 0); }, "java/lang/ArithmeticException",
     "/ by zero"},
};

// ---- Frames

void spoil(CodeWriter &code, uint32_t registers) {
    if (registers & 0x10) load(code, ebp, 0xBAD0);
    if (registers & 0x08) load(code, ebx, 0xBAD1);
    if (registers & 0x20) load(code, esi, 0xBAD2);
    if (registers & 0x40) load(code, edi, 0xBAD3);
}

// Raises, with values left in the x87 registers and another control word.
Method *make_raiser(const Raise &raise) {
    static const uint16_t narrow = 0x0C7F;
    Method *m = make_method("raiser", "()V");
    CodeWriter code;
    code.entry(m).open_frame(m, ALL, 1);
    spoil(code, ALL);
    code.bytes({0xD9, 0xE8, 0xD9, 0xEB, 0xD9, 0x2D}).word(&narrow);  // fld1; fldpi; fldcw
    raise.write(code);
    code.close_frame().install(m);
    return m;
}

// Gives the method an exception table with one region and one catcher.
catcher *add_table(Method *m, const char *caught_class) {
    auto *c = new catcher{0, caught_class, nullptr, 1};
    auto *table = new cf_jit{};
    table->regions = new ccf{1, c};
    m->exception_table = new exceptiontable{};
    m->exception_table->compiled_CatchFrame = table;
    m->exception_table_length = 1;
    return c;
}

enum Between { PLAIN, OTHER_HANDLER, INTERPRETED, KINDS };

// A method that calls `callee` and does not catch what comes from there. With the map of what it saves it
// spoils no more than that.
Method *make_between(Between kind, Method *callee, uint32_t saved) {
    if (kind == INTERPRETED) {
        return make_interpreted(
            "interpreted", "()V", ACC_STATIC,
            {[=](ExecEnv *ee, Object *, const int *, void *) { call_method(ee, callee, {}); }});
    }
    Method *m = make_method("between", "()V");
    if (kind == OTHER_HANDLER) add_table(m, "java/lang/OtherException");
    CodeWriter code;
    code.entry(m).open_frame(m, saved, 2);
    if (kind == OTHER_HANDLER) code.store(FRAME_TRY_REGION, 0);
    spoil(code, saved);
    code.call_method(callee).close_frame().install(m);
    return m;
}

// Calls `callee`, catches everything, and returns the sum of its locals; without an exception -1.
Method *make_catcher(Method *callee, uint32_t saved, const char *caught_class) {
    Method *m = make_method("catcher", "()I");
    catcher *handler = add_table(m, caught_class);
    CodeWriter code;
    code.entry(m).open_frame(m, saved, 3);
    for (int i = 0; i < 3; ++i) code.store(code.local(i), LOCALS[i]);
    code.store(FRAME_TRY_REGION, 0);
    int depth = code.depth;
    load(code.call_method(callee), eax, -1).close_frame();
    code.moved(depth);
    handler->hdlr = code.here();
    code.call(reinterpret_cast<void *>(on_catch));
    load(code, eax, 0);
    for (int i = 0; i < 3; ++i) code.bytes({0x03, 0x84, 0x24}).word(code.local(i) + depth);  // add eax, local
    code.close_frame().install(m);
    return m;
}

// Calls `callee` with known callee-saved registers, and returns what it returns when they are the same
// afterwards.
Method *make_guard(Method *callee) {
    Method *m = make_method("guard", "()I");
    CodeWriter code;
    code.entry(m).open_frame(m, ALL, 0);
    const int registers[] = {ebp, ebx, esi, edi};
    for (int reg : registers) load(code, reg, 0x600D0000 + reg);
    code.call_method(callee);
    for (int reg : registers) {
        code.bytes({0x81, 0xF8 | reg}).word(0x600D0000 + reg);  // cmp; je over the next
        code.bytes({0x74, 5});
        load(code, eax, 0xBADBAD);
    }
    code.close_frame().install(m);
    return m;
}

void check_catch(ExecEnv *ee, Method *guard, const char *class_name, const char *text,
                 const std::string &name) {
    constexpr uint32_t SUM = LOCALS[0] + LOCALS[1] + LOCALS[2];
    caught = {};
    uint32_t result = call_method(ee, guard, {});
    CHECK_CASE(result == SUM, name.c_str());
    CHECK_CASE(caught.times == 1 && caught.x87_ready, name.c_str());
    if (caught.exception) {
        CHECK_CASE(!std::strcmp(class_of(caught.exception)->name, class_name), name.c_str());
        CHECK_CASE(caught.exception->text == text, name.c_str());
    }
    CHECK_CASE(!ee->exception_pending && !ee->last_frame && ee->exec_mode == EXEC_BYTECODE, name.c_str());
}

void test_raises(ExecEnv *ee) {
    // Without UNWIND_STACK methods that call others save all registers; with it, these between them.
    const uint32_t some[] = {0x18, 0x60, 0x28};
    for (const Raise &raise : raises) {
        Method *raiser = make_raiser(raise);
        for (int variant = 0; variant < 2 * KINDS * 3 + 2; ++variant) {
            unwind_stack = variant & 1;
            int depth = variant < 2 ? 0 : (variant / 2 - 1) % 3 + 1;
            auto kind = static_cast<Between>(variant < 2 ? 0 : (variant / 2 - 1) / 3);
            Method *callee = raiser;
            for (int i = 0; i < depth; ++i) {
                // interpreted frames alternate with compiled ones
                Between k = kind == INTERPRETED && i & 1 ? PLAIN : kind;
                callee = make_between(k, callee, unwind_stack ? some[i] : ALL);
            }
            Method *catching =
                make_catcher(callee, unwind_stack ? 0 : ALL, variant & 2 ? nullptr : raise.class_name);
            check_catch(ee, make_guard(catching), raise.class_name, raise.text,
                        std::string(raise.name) + ", frames " + std::to_string(depth) + ", kind " +
                            std::to_string(kind) + (unwind_stack ? ", unwinding" : ""));
        }
    }
    unwind_stack = false;
}

// Nobody in compiled code catches: the machine's caller finds the exception pending.
void test_uncaught(ExecEnv *ee) {
    for (const Raise &raise : raises) {
        Method *outer = make_between(OTHER_HANDLER, make_between(PLAIN, make_raiser(raise), ALL), ALL);
        call_method(ee, outer, {});
        auto *exception = static_cast<TestException *>(host::take_exception(ee));
        CHECK_CASE(exception && !std::strcmp(class_of(exception)->name, raise.class_name) &&
                       exception->text == raise.text && !ee->last_frame && ee->exec_mode == EXEC_BYTECODE,
                   raise.name);
    }
}

void test_division(ExecEnv *ee) {
    Method *m = make_method("divide", "()I");
    CodeWriter code;
    code.entry(m).open_frame(m, ALL, 0);
    divide(code, 0x80000000, -1);
    code.bytes({0x01, 0xD0}).close_frame().install(m);  // quotient + remainder
    CHECK(static_cast<uint32_t>(call_method(ee, m, {})) == 0x80000000 && !ee->exception_pending);
}

// The recursion calls an interpreted method on its way, which needs more of the stack for a moment.
void test_stack_overflow(ExecEnv *ee, int room_of_callee) {
    Method *leaf =
        make_interpreted("leaf", "()V", ACC_STATIC, {[=](ExecEnv *, Object *, const int *, void *) {
                             auto *room = static_cast<volatile char *>(__builtin_alloca(room_of_callee));
                             for (int i = 0; i < room_of_callee; i += 4096) room[i] = 1;
                         }});
    Method *m = make_method("recurse", "()V");
    CodeWriter code;
    code.entry(m).open_frame(m, ALL, 20);
    code.bytes({0x3B, 0xA4, 0x24}).word(-0x1000);  // the probes of compiled methods
    code.bytes({0x3B, 0xA4, 0x24}).word(-0x2000);
    if (room_of_callee) code.call_method(leaf);
    code.call_method(m).close_frame().install(m);
    Method *guard = make_guard(make_catcher(m, ALL, "java/lang/StackOverflowError"));
    for (int i = 0; i < 3; ++i) check_catch(ee, guard, "java/lang/StackOverflowError", "", "stack overflow");
    CHECK(!ee->zone_open);
}

void run_tests(ExecEnv *ee) {
    bind_runtime();
    some_method = make_method("some", "(I)V");
    some_field.clazz = object_class;
    some_field.name = "count";
    some_field.signature = "I";
    some_interface = make_class("java/lang/Runnable", object_class);
    thrown = make_exception("Own", "own text");
    test_raises(ee);
    test_uncaught(ee);
    test_division(ee);
    for (int room : {0, 6 << 10, 50 << 10}) test_stack_overflow(ee, room);
    host::exit_machine(finish());
}

}  // namespace

int main() { host::run_first_thread(run_tests); }
