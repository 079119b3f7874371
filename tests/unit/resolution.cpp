// Sites in compiled code that are resolved at their first run: fields, calls, classes, strings,
// initialisation. Each is run twice, with the machine refusing first where that matters. As long as the
// class's initialiser runs, the site asks again each time.

#include <atomic>
#include <cmath>

#include "tests/unit/compiled_code.h"

namespace {

// ---- A class with a constant pool whose entries the machine resolves when asked.

constexpr int POOL = 32;
uint8_t types[POOL];
cp_item pool[POOL], resolved[POOL];
int n_entries = 1;
std::atomic<int> n_resolved;
bool refuse;
ClassClass *caller_class;

int VREG resolve_entry_of_test(cp_item *, int index, ExecEnv *ee, int, int, int, int mask) {
    CHECK(mask == 1 << (types[index] & CONSTANT_TAG_MASK));
    if (refuse) {
        host::throw_object(ee, make_exception("java/lang/NoClassDefFoundError", "refused"));
        return 0;
    }
    ++n_resolved;
    pool[index] = resolved[index];
    types[index] |= CONSTANT_RESOLVED;
    return 1;
}

int add_entry(CpTag tag, const void *value) {
    types[n_entries] = tag;
    resolved[n_entries].p = const_cast<void *>(value);
    return n_entries++;
}

int add_field(const char *signature, int access, int32_t offset, ClassClass *cb = caller_class) {
    auto *fb = new fieldblock{cb, signature, "field", 1, static_cast<uint16_t>(access), 0, {offset}};
    return add_entry(CONSTANT_Fieldref, fb);
}

std::atomic<int> initialisations;
bool initialiser_fails, initialiser_running;
int VREG init_test_class(ClassClass *cb, ExecEnv *ee) {
    ++initialisations;
    if (initialiser_fails) {
        host::throw_object(ee, make_exception("java/lang/ExceptionInInitializerError", ""));
        return 0;
    }
    if (!initialiser_running) cb->flags |= CCF_INITIALIZED;
    return 1;
}

Method *make_caller(const char *signature) {
    Method *m = make_method("caller", signature);
    m->fb.clazz = caller_class;
    return m;
}

// ---- Fields. The site is a call with room behind it, the stub follows the method's end.

struct Access {
    const char *name;
    int slot;
    const char *signature;                // of the field
    int access;                           // ACC_STATIC or 0
    std::initializer_list<int> finished;  // instruction with 0xD0 in place of displacement or address
    uint32_t index_bits;
    std::initializer_list<int> after;  // with the field's address: loads or stores the value
};

constexpr int D = 0xD0;
// The object is in eax, a value to store in edx and ecx.
const Access accesses[] = {
    {"int", ofs_getfield, "I", 0, {0x8B, 0x80, D}, 0, {}},
    {"int unused", ofs_getfield, "I", 0, {}, 0x80000000, {0xB8, 0x55, 0, 0, 0}},
    {"long", ofs_getfield, "J", 0, {0x8D, 0x88, D}, 0, {0x8B, 0x51, 4, 0x8B, 0x01}},
    {"float", ofs_getfield, "F", 0, {0xD9, 0x80, D}, 0, {}},
    {"double", ofs_getfield, "D", 0, {0xDD, 0x80, D}, 0, {}},
    {"store int", ofs_putfield, "I", 0, {0x89, 0x90, D}, 0, {}},
    {"store immediate", ofs_putfield, "I", 0, {0xC7, 0x80, D, 0x78, 0x56, 0x34, 0x12}, 0, {}},
    {"store long", ofs_putfield, "J", 0, {0x8D, 0x80, D}, 0, {0x89, 0x10, 0x89, 0x48, 4}},
    {"static int", ofs_getstatic, "I", ACC_STATIC, {0x8B, 0x05, D}, 0, {}},
    {"static long", ofs_getstatic, "J", ACC_STATIC, {0x8D, 0x0D, D}, 0, {0x8B, 0x51, 4, 0x8B, 0x01}},
    {"static double", ofs_getstatic, "D", ACC_STATIC, {0xDD, 0x05, D}, 0, {}},
    {"store static int", ofs_putstatic, "I", ACC_STATIC, {0x89, 0x15, D}, 0, {}},
    {"store static long", ofs_putstatic, "J", ACC_STATIC, {0x8D, 0x05, D}, 0, {0x89, 0x10, 0x89, 0x48, 4}},
};

void write_with_placeholders(CodeWriter &code, std::initializer_list<int> bytes) {
    for (int b : bytes) {
        if (b == D) {
            code.word(0xDEADBEEFu);
        } else {
            code.bytes({b});
        }
    }
}

void set_call_target(uint8_t *behind_call, const uint8_t *target) {
    uint32_t displacement = target - behind_call;
    std::memcpy(behind_call - 4, &displacement, 4);
}

// Three x87 registers are live at the site, and must be the same behind it.
Method *make_access(const Access &access, int index, uint8_t **site) {
    Method *m =
        make_caller(std::strchr("DF", *access.signature)
                        ? *access.signature == 'D' ? "(Ljava/lang/Object;II)D" : "(Ljava/lang/Object;II)F"
                        : "(Ljava/lang/Object;II)J");
    bool store = access.slot == ofs_putfield || access.slot == ofs_putstatic;
    CodeWriter code;
    code.entry(m).open_frame(m, 0x78, 2);
    if (!store) code.bytes({0xD9, 0xE8, 0xD9, 0xEB, 0xD9, 0xEA});  // 1, pi, log2 e
    int length = 0;
    for (int b : access.finished) length += b == D ? 4 : 1;
    if (!length) length = 6;
    *site = code.here();
    code.call(nullptr);
    uint8_t *behind_call = code.here();
    for (int i = 5; i < length; ++i) code.bytes({0x90});
    code.bytes(access.after);
    if (!store) {
        // subtracts each constant again, and adds what is left, 0, to the result
        bool in_x87 = std::strchr("DF", *access.signature);
        if (in_x87) code.bytes({0xDD, 0x9C, 0x24}).word(0u);  // fstp qword [esp]
        code.bytes(
            {0xD9, 0xEA, 0xDE, 0xE9, 0xDE, 0xC1, 0xD9, 0xEB, 0xDE, 0xE9, 0xDE, 0xC1, 0xD9, 0xE8, 0xDE, 0xE9});
        if (in_x87) {
            code.bytes({0xDC, 0x84, 0x24}).word(0u);
        } else {
            code.bytes({0xDB, 0x9C, 0x24}).word(0u).bytes({0x03, 0x84, 0x24}).word(0u);
        }
    }
    int depth = code.depth;
    code.close_frame();

    code.moved(depth + 4);
    set_call_target(behind_call, code.here());
    code.bytes({0x50}).moved(4).bytes({0x51}).moved(4).bytes({0x53}).moved(4);
    code.bytes({0xB8}).word(index | access.index_bits).bytes({0xB9}).word(0x0301u).bytes({0xBB}).word(m);
    code.call_runtime(access.slot).bytes({0x5B, 0x59, 0x58}).ret();
    write_with_placeholders(code, access.finished);
    code.install(m);
    return m;
}

void test_fields(ExecEnv *ee) {
    for (const Access &access : accesses) {
        bool store = access.slot == ofs_putfield || access.slot == ofs_putstatic;
        bool is_wide = std::strchr("JD", *access.signature);
        const double number = 1234.5;
        const float small = 0.625f;
        uint64_t bits = 0x1122334455667788;
        if (*access.signature == 'D') std::memcpy(&bits, &number, 8);
        if (*access.signature == 'F') std::memcpy(&bits, &small, 4);

        struct {
            Object header;
            uint64_t fields[3];
        } object{};
        uint64_t storage = 0;
        ClassClass *owner = make_class("Owner", object_class);
        if (access.access & ACC_STATIC) owner->flags = CCF_LOADED;
        int index = add_field(access.signature, access.access, 8, owner);
        auto *fb = const_cast<fieldblock *>(resolved[index].fb);
        char *place = reinterpret_cast<char *>(&object.fields[1]);
        if (access.access & ACC_STATIC) {
            place = reinterpret_cast<char *>(is_wide ? static_cast<void *>(&storage) : &fb->u);
            if (is_wide) fb->u.static_address = &storage;
        }
        if (!store) std::memcpy(place, &bits, is_wide ? 8 : 4);

        uint8_t *site;
        Method *m = make_access(access, index, &site);
        int kind = *access.signature == 'F' ? 1 : *access.signature == 'D' ? 2 : 0;
        const std::vector<int> words = {reinterpret_cast<int>(&object), 0x0BADF00D, 0x600D600D};
        refuse = true;
        call_method(ee, m, words, kind);
        CHECK_CASE(host::take_exception(ee) && *site == 0xE8, access.name);
        refuse = false;
        for (int round = 0; round < 4; ++round) {
            initialiser_running = round < 2;
            initialisations = 0;
            uint64_t result = call_method(ee, m, words, kind);
            bool must_ask_again = (access.access & ACC_STATIC) && initialiser_running;
            CHECK_CASE(!ee->exception_pending && (*site == 0xE8) == must_ask_again, access.name);
            CHECK_CASE(initialisations == ((access.access & ACC_STATIC) && round < 3), access.name);
            if (store) {
                uint64_t stored = 0;
                std::memcpy(&stored, place, is_wide ? 8 : 4);
                uint64_t expected = is_wide                            ? 0x600D600D0BADF00D
                                    : *access.finished.begin() == 0x89 ? 0x0BADF00D
                                                                       : 0x12345678;
                CHECK_CASE(stored == expected, access.name);
                std::memset(place, 0, is_wide ? 8 : 4);
            } else if (access.index_bits == 0x80000000) {
                CHECK_CASE(static_cast<uint32_t>(result) == 0x55, access.name);
            } else {
                uint64_t mask = is_wide ? ~0ull : 0xFFFFFFFF;
                CHECK_CASE(((result ^ bits) & mask) == 0, access.name);
            }
        }
    }
}

void check_error(ExecEnv *ee, const char *class_name, const char *text) {
    auto *error = static_cast<TestException *>(host::take_exception(ee));
    CHECK_CASE(error && !std::strcmp(class_of(error)->name, class_name) && error->text == text, text);
}

void test_changed_fields(ExecEnv *ee) {
    uint8_t *site;
    const std::vector<int> words = {0, 0, 0};
    call_method(ee, make_access(accesses[0], add_field("I", ACC_STATIC, 0), &site), words);
    check_error(ee, "java/lang/IncompatibleClassChangeError",
                "Caller: field field did not used to be static");
    call_method(ee, make_access(accesses[8], add_field("I", 0, 0), &site), words);
    check_error(ee, "java/lang/IncompatibleClassChangeError", "Caller: field field used to be static");
    call_method(ee, make_access(accesses[5], add_field("I", ACC_FINAL, 0, object_class), &site), words);
    check_error(ee, "java/lang/IllegalAccessError", "java.lang.Object: field field is final");
}

// ---- Calls

Method *make_callee(const char *name, int access, int added) {
    Method *m = make_method(name, "(I)I", access);
    CodeWriter code;
    code.entry(m)
        .bytes({0x8D, access & ACC_STATIC ? 0x40 : 0x42, added})
        .ret()
        .install(m);  // lea eax, [int + added]
    return m;
}

// A static or special call, as its site and stub look before the method is known.
Method *make_direct_call(int index, bool is_static) {
    Method *m = make_caller("(II)I");
    CodeWriter code;
    code.entry(m).open_frame(m, 0x78, 0).keep_call_whole().call(nullptr);
    uint8_t *behind_call = code.here();
    int depth = code.depth;
    code.close_frame().moved(depth + 4);
    set_call_target(behind_call, code.here());
    code.bytes({0x50}).moved(4).bytes({0x53}).moved(4);
    code.bytes({0xB8}).word(is_static ? index | 0x80000000u : index).bytes({0xBB}).word(m);
    code.call_runtime(is_static ? ofs_invokestatic : ofs_invokenonvirtual).bytes({0x5B, 0x58}).ret();
    code.bytes({0x68}).word(0xCAFEBA7Au).bytes({0xE9});
    code.word(reinterpret_cast<uintptr_t>(get_ofs_table()[ofs_invokestatic_initial_target]) -
              reinterpret_cast<uintptr_t>(code.here()) - 4);
    code.install(m);
    return m;
}

// A virtual call: the work registers are ebx for the receiver, which eax holds too, and one more for the
// table.
Method *make_virtual_call(int index, int table_register) {
    Method *m = make_caller("(Ljava/lang/Object;I)I");
    CodeWriter code;
    code.entry(m).open_frame(m, 0x78, 0);
    code.bytes({0xEB, 0, 0x50}).moved(4).bytes({0x53}).moved(4);
    code.bytes({0xB8})
        .word(static_cast<uint32_t>(index))
        .bytes({0xBB})
        .word(m)
        .call_runtime(ofs_invokevirtual);
    code.bytes({0x5B}).moved(-4).bytes({0x58}).moved(-4);
    code.word(6u).word(4u).word(static_cast<uint32_t>(table_register));
    for (int i = 0; i < 5; ++i) code.word(0u);
    code.close_frame().install(m);
    return m;
}

void test_calls(ExecEnv *ee) {
    int static_method = add_entry(CONSTANT_Methodref, make_callee("first", ACC_STATIC, 1));
    int special_method = add_entry(CONSTANT_Methodref, make_callee("second", ACC_PRIVATE, 2));
    for (int round = 0; round < 3; ++round) {
        static Method *direct = make_direct_call(static_method, true),
                      *special = make_direct_call(special_method, false);
        CHECK(call_int(ee, direct, {40, 0}) == 41);
        CHECK(call_int(ee, special, {7, 40}) == 42);
    }

    ClassClass *cb = make_class("Starting", object_class);
    cb->flags = CCF_LOADED;
    Method *early = make_callee("early", ACC_STATIC, 6);
    early->fb.clazz = cb;
    Method *call = make_direct_call(add_entry(CONSTANT_Methodref, early), true);
    initialisations = 0;
    for (int round = 0; round < 4; ++round) {
        initialiser_running = round < 2;
        CHECK(call_int(ee, call, {round, 0}) == round + 6);
        CHECK(initialisations == std::min(round + 1, 3));
    }

    call_method(ee, make_direct_call(static_method, false), {1, 2});
    check_error(ee, "java/lang/IncompatibleClassChangeError",
                "java.lang.Object: method first(I)I did not used to be static");

    struct {
        ClassClass *cb;
        methodblock *slots[4];
    } table{object_class, {nullptr, nullptr, nullptr, make_callee("overriding", 0, 3)}};
    Object receiver{{reinterpret_cast<methodtable *>(&table)}, 0}, array{{nullptr}, LOCK_IS_ARRAY};
    Method *of_object = make_callee("overridden", 0, 4), *of_other = make_callee("overridden", 0, 5);
    of_object->fb.u.offset = of_other->fb.u.offset = 3;
    of_other->fb.clazz = caller_class;
    object_class->cbMethodTable = static_cast<methodtable *>(std::calloc(1, 64));
    object_class->cbMethodTable->classdescriptor = object_class;
    object_class->cbMethodTable->methods[3] = of_object;
    *vm.class_Object = object_class;
    for (int table_register : {4, 6, 7, 8}) {
        Method *object_call = make_virtual_call(add_entry(CONSTANT_Methodref, of_object), table_register);
        Method *other_call = make_virtual_call(add_entry(CONSTANT_Methodref, of_other), table_register);
        for (int round = 0; round < 3; ++round) {
            CHECK(call_int(ee, object_call, {reinterpret_cast<int>(&receiver), 10}) == 13);
            CHECK(call_int(ee, object_call, {reinterpret_cast<int>(&array), 10}) == 14);
            CHECK(call_int(ee, other_call, {reinterpret_cast<int>(&receiver), 10}) == 13);
        }
        call_method(ee, other_call, {0, 10});
        check_error(ee, "java/lang/NullPointerException", "");
        n_entries -= 2;
    }
}

// ---- Classes

Method *make_class_site(int slot,
                        int index) {  // (object): eax object, edx index, ecx pool; for `new` eax index
    Method *m = make_caller("(Ljava/lang/Object;)Ljava/lang/Object;");
    CodeWriter code;
    code.entry(m).open_frame(m, 0x78, 0);
    code.bytes({slot == ofs_new ? 0xB8 : 0xBA})
        .word(static_cast<uint32_t>(index))
        .bytes({0xB9})
        .word(pool)
        .bytes({0xBB})
        .word(m);
    code.keep_call_whole().call_runtime(slot).close_frame().install(m);
    return m;
}

void test_classes(ExecEnv *ee) {
    ClassClass *cb = make_class("Fresh", object_class);
    cb->flags = CCF_LOADED;
    cb->instance_size = 16;
    int index = add_entry(CONSTANT_Class, cb);
    Method *create = make_class_site(ofs_new, index);
    initialiser_fails = true;
    call_method(ee, create, {0});
    check_error(ee, "java/lang/ExceptionInInitializerError", "");
    initialiser_fails = false;
    // while the initialiser runs, every `new` asks again
    initialiser_running = true;
    initialisations = 0;
    for (int i = 0; i < 2; ++i) CHECK(call_int(ee, create, {0}));
    CHECK(initialisations == 2);
    initialiser_running = false;
    Object *o = nullptr;
    for (int i = 0; i < 3; ++i) o = reinterpret_cast<Object *>(call_int(ee, create, {0}));
    CHECK(initialisations == 3 && o && class_of(o) == cb);

    Method *test = make_class_site(ofs_instanceof, index), *cast = make_class_site(ofs_checkcast, index);
    Object other{{object_class->cbMethodTable}, 0};
    for (int i = 0; i < 2; ++i) {
        CHECK(call_int(ee, test, {0}) == 0 && call_int(ee, test, {reinterpret_cast<int>(o)}) == 1);
        CHECK(call_int(ee, test, {reinterpret_cast<int>(&other)}) == 0);
        call_method(ee, cast, {reinterpret_cast<int>(o)});
        call_method(ee, cast, {0});
        CHECK(!ee->exception_pending);
        call_method(ee, cast, {reinterpret_cast<int>(&other)});
        check_error(ee, "java/lang/ClassCastException", "java.lang.Object");
    }

    static const std::string name(300, 'n');  // with its packages
    Object stranger{{make_class(name.c_str(), object_class)->cbMethodTable}, 0};
    call_method(ee, cast, {reinterpret_cast<int>(&stranger)});
    check_error(ee, "java/lang/ClassCastException", name.c_str());

    ClassClass *abstract = make_class("Abstract", object_class);
    abstract->access = ACC_ABSTRACT;
    call_method(ee, make_class_site(ofs_new, add_entry(CONSTANT_Class, abstract)), {0});
    check_error(ee, "java/lang/InstantiationError", "Abstract");
}

// The site of a class initialisation, which skips itself once the class is ready.
void test_initialisation(ExecEnv *ee) {
    ClassClass *cb = make_class("Later", object_class);
    cb->flags = CCF_LOADED;
    Method *m = make_caller("(I)I");
    CodeWriter code;
    code.entry(m).open_frame(m, 0x78, 0);
    uint8_t *site = code.here();
    code.bytes({0xEB, 0, 0x50}).moved(4).bytes({0x52}).moved(4).bytes({0x51}).moved(4);
    code.bytes({0xB8}).word(cb).bytes({0xBA}).word(m).bytes({0xB9}).word(0u).call_runtime(ofs_execute_clinit);
    code.bytes({0x59}).moved(-4).bytes({0x5A}).moved(-4).bytes({0x58}).moved(-4);
    CHECK(code.here() - site == 28);
    code.close_frame().install(m);

    initialisations = 0;
    initialiser_running = true;
    CHECK(call_int(ee, m, {5}) == 5 && site[1] == 0);
    initialiser_running = false;
    for (int i = 0; i < 3; ++i) CHECK(call_int(ee, m, {5}) == 5);
    CHECK(initialisations == 2 && site[1] == 26);
}

void run_tests(ExecEnv *ee) {
    bind_runtime();
    vm.resolve = resolve_entry_of_test;
    vm.init_class = init_test_class;
    vm.is_super_call = [](ClassClass *, methodblock *) VREG { return 0; };
    caller_class = make_class("Caller", object_class);
    caller_class->constantpool = pool;
    caller_class->access = ACC_PUBLIC;
    pool[0].types = types;
    test_fields(ee);
    test_changed_fields(ee);
    test_calls(ee);
    test_classes(ee);
    test_initialisation(ee);
    host::exit_machine(finish());
}

}  // namespace

int main() { host::run_first_thread(run_tests); }
