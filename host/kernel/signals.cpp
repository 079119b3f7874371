// Faults of the processor as exception reports.
//
// The signal handler only decides whose the fault is and sends the thread into the dispatcher, which runs on
// the thread's own stack: there the handlers may load classes, allocate, and fault again.

#include "host/kernel/kernel.h"

#include <link.h>
#include <ucontext.h>
#include <unistd.h>

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <initializer_list>

#include "host/invokers.h"
#include "machine/offsets.h"

namespace host {

extern "C" {
void *thread_handler;
void *frame_handler;
void *find_code;

void exception_dispatch();  // dispatch.S
int dispatch_exception(struct FaultBlock *);
}

constexpr int X87_STATE = 108;

// Built below the faulting code's stack pointer; the dispatcher works on it.
struct FaultBlock {
    ExceptionContext context;
    uint8_t x87_state[X87_STATE];  // as frstor takes it
    ExceptionReport report;
};
static_assert(offsetof(FaultBlock, x87_state) == 0xB0);

namespace {

struct TextRange {
    uintptr_t low, high;
};
constexpr int MAX_RANGES = 64;
TextRange program_text[MAX_RANGES];
int n_program_text;

bool in_program_text(uintptr_t pc) {
    for (int i = 0; i < n_program_text; ++i) {
        if (pc >= program_text[i].low && pc < program_text[i].high) return true;
    }
    return false;
}

// The test of the program's own text comes first: a fault there may have interrupted a change of the records
// that `find_code` reads.
bool is_compiled(uintptr_t pc) {
    if (!find_code || in_program_text(pc)) return false;
    auto find = reinterpret_cast<methodblock *(VREG *)(void *)>(find_code);
    return find(reinterpret_cast<void *>(pc));
}

bool in_invokers(uintptr_t pc) {
    return pc >= reinterpret_cast<uintptr_t>(host_code_low) &&
           pc < reinterpret_cast<uintptr_t>(host_code_high);
}

// The system's record of the x87 unit begins with its state in the layout of fnsave; there is none when the
// thread has not used the unit. Answers the control word.
uint32_t keep_x87_state(fpregset_t saved, uint8_t *state) {
    constexpr uint32_t UNUSED[] = {X87_CONTROL_WORD, 0, 0xFFFF, 0, 0, 0, 0};
    std::memset(state, 0, X87_STATE);
    std::memcpy(state, saved ? static_cast<const void *>(saved) : UNUSED, saved ? X87_STATE : sizeof UNUSED);
    return saved ? saved->cw & 0xFFFF : X87_CONTROL_WORD;
}

void send_to_dispatcher(KernelThread *thread, ucontext_t *at, uint32_t code) {
    greg_t *r = at->uc_mcontext.gregs;
    auto esp = static_cast<uintptr_t>(r[REG_ESP]);
    auto *block = reinterpret_cast<FaultBlock *>((esp - 256 - sizeof(FaultBlock)) & ~uintptr_t{15});
    if (reinterpret_cast<char *>(block) < thread->zone_high + 4096) open_zone(thread);
    block->report.code = code;
    block->report.flags = 0;
    block->report.nested = nullptr;
    block->report.address = reinterpret_cast<void *>(r[REG_EIP]);
    block->report.n_parameters = 0;
    ExceptionContext &c = block->context;
    c.flags = 0;
    c.x87_control = keep_x87_state(at->uc_mcontext.fpregs, block->x87_state);
    c.edi = r[REG_EDI];
    c.esi = r[REG_ESI];
    c.eax = r[REG_EAX];
    c.ebx = r[REG_EBX];
    c.ecx = r[REG_ECX];
    c.edx = r[REG_EDX];
    c.ebp = r[REG_EBP];
    c.eip = r[REG_EIP];
    c.cs = r[REG_CS];
    c.eflags = r[REG_EFL];
    c.esp = esp;
    c.ss = r[REG_SS];
    r[REG_EAX] = reinterpret_cast<greg_t>(block);
    r[REG_ESP] = reinterpret_cast<greg_t>(block);
    r[REG_EIP] = reinterpret_cast<greg_t>(exception_dispatch);
    r[REG_EFL] &= ~0x400;  // direction flag
}

// The fault is the program's own: the system ends the process when the instruction runs again.
void give_up(int signal, uintptr_t pc, void *address) {
    char text[128];
    int n = std::snprintf(text, sizeof text, "morav: %s at %08x, address %p\n",
                          signal == SIGFPE ? "arithmetic fault" : "access violation", pc, address);
    if (write(2, text, n) != n) {
        // nothing is left to be done about it
    }
    std::signal(signal, SIG_DFL);
}

void on_fault(int signal, siginfo_t *info, void *context) {
    auto *at = static_cast<ucontext_t *>(context);
    auto pc = static_cast<uintptr_t>(at->uc_mcontext.gregs[REG_EIP]);
    KernelThread *thread = current_kernel_thread();
    if (!thread || !thread->ee) return give_up(signal, pc, info->si_addr);
    auto *address = static_cast<char *>(info->si_addr);
    if (signal != SIGFPE && address >= thread->zone_low && address < thread->zone_high) {
        open_zone(thread);
        if (is_compiled(pc)) send_to_dispatcher(thread, at, EXC_STACK_OVERFLOW);
    } else if (is_compiled(pc) || in_invokers(pc)) {
        send_to_dispatcher(thread, at, signal == SIGFPE ? EXC_DIVIDE : EXC_ACCESS_VIOLATION);
    } else {
        give_up(signal, pc, info->si_addr);
    }
}

int add_text(dl_phdr_info *object, size_t, void *) {
    for (int i = 0; i < object->dlpi_phnum && n_program_text < MAX_RANGES; ++i) {
        const auto &segment = object->dlpi_phdr[i];
        if (segment.p_type != PT_LOAD || !(segment.p_flags & PF_X) || segment.p_flags & PF_W) continue;
        uintptr_t low = object->dlpi_addr + segment.p_vaddr;
        program_text[n_program_text] = {low, low + segment.p_memsz};
        ++n_program_text;
    }
    return 0;
}

}  // namespace

void note_program_text() {
    n_program_text = 0;
    dl_iterate_phdr(add_text, nullptr);
}

void start_kernel() {
    note_program_text();
    struct sigaction action {};
    action.sa_sigaction = on_fault;
    action.sa_flags = SA_SIGINFO | SA_ONSTACK | SA_NODEFER;
    sigemptyset(&action.sa_mask);
    for (int signal : {SIGSEGV, SIGBUS, SIGFPE}) sigaction(signal, &action, nullptr);
}

// Asks the thread's records, newest first. Answers 1 when the code goes on at the same instruction, which
// then finds its x87 registers again.
int dispatch_exception(FaultBlock *block) {
    for (Registration *record = chain_head(); record != REGISTRATION_END; record = record->next) {
        auto handler = reinterpret_cast<ExceptionHandler>(record->handler);
        if (handler(&block->report, record, &block->context) == EXCEPTION_RESUME) {
            return reinterpret_cast<void *>(block->context.eip) == block->report.address;
        }
    }
    std::fprintf(stderr, "morav: exception %08x at %p, and no handler takes it\n", block->report.code,
                 block->report.address);
    std::abort();
}

}  // namespace host
