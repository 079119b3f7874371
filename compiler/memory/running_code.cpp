// Changes code that other processors may be running.
//
// A processor may have fetched what follows long before it gets there. It is sure to look again only after an
// instruction that serialises it, and the system can make all of the process's threads run one.

#include <linux/membarrier.h>
#include <sys/mman.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <cstring>
#include <mutex>

#include "memory/code.h"
#include "trace/assert.h"

// Older systems: to take away the right to write to a page that has been written to, all processors that run
// the process are interrupted, and the return from an interrupt serialises.
static void interrupt_processors() {
    constexpr int PAGE = 4096;
    alignas(PAGE) static volatile char page[PAGE];
    static std::mutex changing;
    std::lock_guard lock(changing);
    auto *start = const_cast<char *>(page);
    page[0] = 1;
    mprotect(start, PAGE, PROT_READ);
    mprotect(start, PAGE, PROT_READ | PROT_WRITE);
}

// Asked when the library is loaded: once there are threads the answer takes a while.
static const bool is_offered =
    syscall(SYS_membarrier, MEMBARRIER_CMD_REGISTER_PRIVATE_EXPEDITED_SYNC_CORE, 0, 0) == 0;

static void serialise_processors() {
    if (!is_offered || syscall(SYS_membarrier, MEMBARRIER_CMD_PRIVATE_EXPEDITED_SYNC_CORE, 0, 0) != 0)
        interrupt_processors();
}

// Twice: an emulated processor may be translating the old code while another writes, and would keep it.
static void replace_head(uint8_t *site, uint16_t head) {
    auto *place = reinterpret_cast<uint16_t *>(site);
    __atomic_exchange_n(place, head, __ATOMIC_SEQ_CST);  // in one piece, see replace_word
    serialise_processors();                              // nobody has the old head any more, or is about to
    __atomic_exchange_n(place, head, __ATOMIC_SEQ_CST);
}

void replace_running_code(uint8_t *site, const uint8_t *code, int n) {
    jit_assert(is_fetched_at_once(site, CODE_HEAD));
    constexpr uint16_t JUMP_TO_SELF = 0xFEEB;
    uint16_t head;
    std::memcpy(&head, code, sizeof head);
    replace_head(site, JUMP_TO_SELF);
    std::memcpy(site + sizeof head, code + sizeof head, n - sizeof head);
    serialise_processors();  // nobody has the old rest
    replace_head(site, head);
}
