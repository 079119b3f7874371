// Faults in hand-made code that is called as compiled code is: through a method's invoker. A handler in the
// place of the runtime's sends each to the machine's frame, so that `host_call` returns with it pending.

#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstring>

#include "host/invokers.h"
#include "host/java_thread.h"
#include "tests/unit/unit.h"

using namespace host;

// The code is copied to memory that is nobody's program text. Arguments: word w at [esp + 4 * (ecx - w)].
asm(R"(
    .intel_syntax noprefix
    .text
code_begin:
code_null:                          # reads a field of null
    xor edx, edx
    mov eax, [edx + 0x1234]
    ret
code_divide:                        # word 0 / word 1, x87 register live on the way
    push ebx
    mov ebx, [esp + 8]
    mov eax, [esp + 12]
    fld1
    cdq
    stc
    idiv ebx
    fistp dword ptr [esp + 12]
    add eax, [esp + 12]
    pop ebx
    ret
code_recurse:                       # for ever, touching the stack as prologues do
    mov eax, [esp - 0x1000]
    mov eax, [esp - 0x2000]
    sub esp, 40
    call code_recurse
    add esp, 40
    ret
code_words:                         # word 0 - word 1, destroys what a compiled entry may destroy
    mov eax, [esp + 8]
    sub eax, [esp + 4]
    mov edx, ecx
    mov esi, 1
    mov edi, 1
    ret
code_double:                        # a double in words 0 and 1, doubled
    fld qword ptr [esp + 4]
    fadd st(0), st(0)
    ret
code_float:
    fld dword ptr [esp + 4]
    fadd st(0), st(0)
    ret
code_end:
    .att_syntax
)");
extern "C" char code_begin[], code_end[], code_null[], code_divide[], code_recurse[], code_words[],
    code_double[], code_float[];

namespace {

char *code;
methodblock method;
Object exception;
ExceptionReport last;

methodblock *VREG find_test_code(void *pc) {
    return pc >= code && pc < code + (code_end - code_begin) ? &method : nullptr;
}

// What the runtime does for frames of the machine.
int handler(ExceptionReport *report, Registration *record, ExceptionContext *context) {
    if (report->code == EXC_DIVIDE && context->eax == 0x80000000 && context->edx == 0xFFFFFFFF) {
        context->edx = 0;
        return EXCEPTION_RESUME;
    }
    last = *report;
    auto *frame = reinterpret_cast<HostFrame *>(reinterpret_cast<char *>(record) - HOST_FRAME_REGISTRATION);
    context->x87_control = 0x027F;
    context->eip = reinterpret_cast<uint32_t>(host_catch_resume);
    context->eax = reinterpret_cast<uint32_t>(&exception);
    context->ebp = reinterpret_cast<uint32_t>(frame) + HOST_FRAME_EBP;
    context->esp = reinterpret_cast<uint32_t>(frame->handler_esp);
    return EXCEPTION_RESUME;
}

template <typename R>
R call(ExecEnv *ee, const char *entry, int nwords, const int *words, int kind) {
    method.invoker = code + (entry - code_begin);
    HostFrame frame;
    push_frame(&frame, ee, &machine_method);
    union {
        char room[8];
        R value;
    } result{};
    host_call(&frame, &method, nullptr, nwords, words, 1, kind, &result);
    pop_frame(&frame);
    return result.value;
}

bool threw(ExecEnv *ee, uint32_t code) {
    return take_exception(ee) == &exception && last.code == code && ee->exec_mode == EXEC_BYTECODE;
}

void test_results(ExecEnv *ee) {
    const int words[] = {50, 8};
    CHECK(call<int>(ee, code_words, 2, words, 0) == 42);
    CHECK(call<int64_t>(ee, code_words, 2, words, 0) == (2LL << 32 | 42));
    const double d = 1.625;
    int halves[2];
    std::memcpy(halves, &d, sizeof d);
    std::swap(halves[0], halves[1]);  // the high half is the first word
    CHECK(call<double>(ee, code_double, 2, halves, 2) == 3.25);
    const float f = 0.375f;
    int bits;
    std::memcpy(&bits, &f, sizeof f);
    CHECK(call<float>(ee, code_float, 1, &bits, 1) == 0.75f);
}

void test_faults(ExecEnv *ee) {
    static const struct {
        const char *name;
        int dividend, divisor;
        bool throws;
        int result;  // quotient + 1 from the x87 register
    } divisions[] = {
        {"plain", 42, 5, false, 9},
        {"by zero", 42, 0, true, 0},
        {"zero by zero", 0, 0, true, 0},
        {"smallest by -1", INT32_MIN, -1, false, INT32_MIN + 1},
    };
    for (int round = 0; round < 2; ++round) {
        for (const auto &row : divisions) {
            const int words[] = {row.dividend, row.divisor};
            int result = call<int>(ee, code_divide, 2, words, 0);
            CHECK_CASE(row.throws ? threw(ee, EXC_DIVIDE) : result == row.result && !take_exception(ee),
                       row.name);
        }
        call<int>(ee, code_null, 0, nullptr, 0);
        CHECK(threw(ee, EXC_ACCESS_VIOLATION));
        CHECK(last.address == code + (code_null - code_begin) + 2);
    }
}

void test_overflow(ExecEnv *ee) {
    for (int round = 0; round < 3; ++round) {
        call<int>(ee, code_recurse, 0, nullptr, 0);
        CHECK(threw(ee, EXC_STACK_OVERFLOW));
        CHECK(!ee->zone_open);
    }
}

// Code of the machine itself may go on into the reserve; the zone closes when the next call has returned.
__attribute__((noinline)) int deep(int n) {
    volatile char room[1024];
    room[0] = n;
    return n ? deep(n - 1) + room[0] : 0;
}

void test_machine_uses_reserve(ExecEnv *ee) {
    deep(1200);
    CHECK(ee->zone_open);
    test_results(ee);
    CHECK(!ee->zone_open);
    test_overflow(ee);
}

// A fault of the program's own is no exception: it ends the process, and says where.
void test_own_faults() {
    int ends[2];
    CHECK(pipe(ends) == 0);
    pid_t child = fork();
    if (child == 0) {
        dup2(ends[1], 2);
        *reinterpret_cast<volatile int *>(0x1230) = 0;
        _exit(0);
    }
    close(ends[1]);
    char text[256] = "";
    CHECK(read(ends[0], text, sizeof text - 1) > 0);
    int status = 0;
    waitpid(child, &status, 0);
    CHECK(WIFSIGNALED(status) && WTERMSIG(status) == SIGSEGV);
    CHECK(std::strstr(text, "access violation at 0") && std::strstr(text, "address 0x1230"));
}

void on_other_thread(ExecEnv *ee) {
    test_faults(ee);
    test_overflow(ee);
    exit_machine(finish());
}

void run_tests(ExecEnv *ee) {
    int size = code_end - code_begin;
    code = static_cast<char *>(
        mmap(nullptr, size, PROT_READ | PROT_WRITE | PROT_EXEC, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0));
    std::memcpy(code, code_begin, size);
    find_code = reinterpret_cast<void *>(find_test_code);
    frame_handler = reinterpret_cast<void *>(handler);
    test_results(ee);
    test_faults(ee);
    test_overflow(ee);
    test_machine_uses_reserve(ee);
    test_own_faults();
    CHECK(begin_thread(nullptr, on_other_thread));
    for (;;) sleep_thread(1000, ee);
}

}  // namespace

int main() { run_first_thread(run_tests); }
