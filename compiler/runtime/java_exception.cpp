// Turns exception reports into Java exceptions with their messages.
//
// Raisers pass what a message needs in registers:
//   EXC_ABSTRACT_METHOD, EXC_UNSATISFIED_LINK   ecx the method block
//   EXC_ARRAY_INDEX                             edx the index
//   EXC_INCOMPATIBLE_CLASS_CHANGE               ecx bit 1 and edx bit 0 set: the class edx does not implement
//                                               the interface ecx; else edx is a field or method block that
//                                               was static when ecx bit 0 is set, and that has become so when
//                                               it is clear

#include "runtime/java_exception.h"

#include <charconv>
#include <iterator>

#include "machine/link_vector.h"
#include "trace/trace.h"

namespace {

constexpr int MESSAGE_SIZE = 3 * CLASS_NAME_SIZE;  // two names, or one and a signature

struct JavaException {
    uint32_t code;
    const char *trace_name;
    const char *class_name;  // 0: no handler accepts this code
    const char *message;     // 0: none, or composed
};

const JavaException exceptions[] = {
    {EXC_PENDING, "THROWN", "", nullptr},
    {EXC_ABSTRACT_METHOD, "ABSTRACTMETHOD", "java/lang/AbstractMethodError", nullptr},
    {EXC_ARRAY_INDEX, "ARRAY_OUTOFBOUNDS", "java/lang/ArrayIndexOutOfBoundsException", nullptr},
    {EXC_ARRAY_STORE, "ARRAYSTORE", "java/lang/ArrayStoreException", nullptr},
    {0xE0000004, "CHECKCAST", nullptr, nullptr},
    {0xE0000005, "GETPUTFIELD", nullptr, nullptr},
    {0xE0000006, "GETPUTSTATIC", nullptr, nullptr},
    {EXC_INCOMPATIBLE_CLASS_CHANGE, "INCOMPATIBLE_CLASS_CHANGE", "java/lang/IncompatibleClassChangeError",
     nullptr},
    {0xE0000008, "INTERFACE_FOUND", nullptr, nullptr},
    {0xE0000009, "INVOKEINTERFACE", nullptr, nullptr},
    {0xE000000A, "INVOKESTATIC", nullptr, nullptr},
    {0xE000000B, "INVOKEVIRTUAL", nullptr, nullptr},
    {EXC_UNSATISFIED_LINK, "LINKERROR", "java/lang/UnsatisfiedLinkError", nullptr},
    {EXC_NULL_POINTER, "NULL_POINTER", "java/lang/NullPointerException", nullptr},
    {EXC_ARITHMETIC, "DIV0", "java/lang/ArithmeticException", "/ by zero"},
    {EXC_NEGATIVE_ARRAY_SIZE, "NEGATIVE_ARRAYSIZE", "java/lang/NegativeArraySizeException", nullptr},
    {EXC_OUT_OF_MEMORY, "OUT_OF_MEMORY", "java/lang/OutOfMemoryError", nullptr},
    {EXC_STACK_OVERFLOW, "STACK_OVERFLOW", "java/lang/StackOverflowError", nullptr},
    {EXC_ACCESS_VIOLATION, "ACCESS_VIOLATION", "java/lang/NullPointerException", nullptr},
    {EXC_DIVIDE, "INT_DIVIDE_BY_ZERO", "java/lang/ArithmeticException", "/ by zero"},
};

const JavaException *find_exception(uint32_t code) {
    for (const JavaException &e : exceptions) {
        if (e.code == code) return &e;
    }
    return nullptr;
}

// A load of an array element whose base is no null reference has left the array's memory: true, with the
// index.
bool is_index_fault(const ExceptionContext *context, int *index) {
    auto *code = reinterpret_cast<const uint8_t *>(context->eip);
    constexpr int LOAD = 0x8B, SIB_DISP8 = 0x44, NO_REGISTER = 4;
    if (code[0] != LOAD || (code[1] & 0xC7) != SIB_DISP8) return false;
    const uint32_t registers[] = {context->eax, context->ecx, context->edx, context->ebx, 0,
                                  context->ebp, context->esi, context->edi};
    int base = code[2] & 7, scaled = code[2] >> 3 & 7;
    jit_assert(base != NO_REGISTER && scaled != NO_REGISTER);
    *index = registers[scaled];
    return registers[base] != 0;
}

void member_message(char *text, const fieldblock *member, bool was_static) {
    char name[CLASS_NAME_SIZE];
    bool is_method = *member->signature == '(';
    vm.format(text, MESSAGE_SIZE, "%s: %s %s%s%s used to be static",
              vm.class_text(member->clazz->name, name, sizeof name), is_method ? "method" : "field",
              member->name, is_method ? member->signature : "", was_static ? "" : " did not");
}

void interface_message(char *text, const char *class_name, const ClassClass *interface) {
    char name[CLASS_NAME_SIZE], interface_name[CLASS_NAME_SIZE];
    vm.format(text, MESSAGE_SIZE, "class %s does not implement interface %s",
              vm.class_text(class_name, name, sizeof name),
              vm.class_text(interface->name, interface_name, sizeof interface_name));
}

// Out of line, as other texts are not: most exceptions shall need little of the stack.
[[gnu::noinline]] void signal_change(ExecEnv *ee, const char *error, uint32_t ecx, uint32_t edx) {
    char text[MESSAGE_SIZE];
    if ((ecx & 2) && (edx & 1)) {  // edx: the receiver if ecx is odd, else its class
        char name[CLASS_NAME_SIZE];
        interface_message(text,
                          ecx & 1 ? class_name(reinterpret_cast<Object *>(edx & ~1u), name, sizeof name)
                                  : reinterpret_cast<ClassClass *>(edx & ~1u)->name,
                          reinterpret_cast<ClassClass *>(ecx & ~3u));
    } else {
        member_message(text, reinterpret_cast<const fieldblock *>(edx), ecx & 1);
    }
    vm.signal_error(ee, error, text);
}

}  // namespace

const char *exception_name(uint32_t code) {
    const JavaException *e = find_exception(code);
    return e ? e->trace_name : "UNKNOWN";
}

bool is_java_exception(const ExceptionReport *report) {
    if (report->code == EXC_ACCESS_VIOLATION || report->code == EXC_DIVIDE) {
        auto *pc = static_cast<char *>(report->address);
        return (pc >= vm.host_code_low && pc < vm.host_code_high) || code_lookup.find(pc);
    }
    const JavaException *e = find_exception(report->code);
    return e && e->class_name;
}

Object *make_java_exception(const ExceptionReport *report, const ExceptionContext *context, ExecEnv *ee) {
    uint32_t code = report->code;
    if (code == EXC_PENDING && ee->exception) return ee->exception;
    int index = context->edx;
    if (code == EXC_ACCESS_VIOLATION && is_index_fault(context, &index)) code = EXC_ARRAY_INDEX;

    const JavaException *e = find_exception(code);
    char index_text[12];
    const char *message = e->message;
    switch (code) {
        case EXC_ABSTRACT_METHOD:
        case EXC_UNSATISFIED_LINK:
            message = reinterpret_cast<methodblock *>(context->ecx)->fb.name;
            break;
        case EXC_ARRAY_INDEX:
            *std::to_chars(index_text, std::end(index_text) - 1, index).ptr = 0;  // they may come in rows
            message = index_text;
            break;
        default:
            break;
    }
    ee->exception_pending = 0;
    ee->exception = nullptr;
    if (code == EXC_INCOMPATIBLE_CLASS_CHANGE)
        signal_change(ee, e->class_name, context->ecx, context->edx);
    else if (code != EXC_PENDING)
        vm.signal_error(ee, e->class_name, message);
    if (!ee->exception) ee->exception = vm.oom_object();  // no memory for the exception itself
    ee->exception_pending = 1;
    return ee->exception;
}

void signal_changed_member(const fieldblock *member) {
    char text[MESSAGE_SIZE];
    member_message(text, member, !(member->access & ACC_STATIC));
    vm.signal_error(vm.current_ee(), "java/lang/IncompatibleClassChangeError", text);
}

void signal_final_field(const fieldblock *fb) {
    char text[MESSAGE_SIZE], name[CLASS_NAME_SIZE];
    vm.format(text, sizeof text, "%s: field %s is final", vm.class_text(fb->clazz->name, name, sizeof name),
              fb->name);
    vm.signal_error(vm.current_ee(), "java/lang/IllegalAccessError", text);
}
