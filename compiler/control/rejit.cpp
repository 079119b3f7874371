// The list of a method's patchable calls: where each operand lies, and its value before it was patched.
//
// The code generator fills the list; it stays with the code, so that the calls can be put back.

#include <cstring>

#include "control/driver.h"
#include "memory/code.h"
#include "memory/pool.h"

namespace {

struct rejit_call {
    void *operand;
    int32_t unpatched;
};

struct rejit_list {
    int32_t n;
    rejit_call calls[1];
};

uint32_t list_size(const rejit_list *list) { return 12 + sizeof(rejit_call) * list->n; }

code_info *info_of(const methodinformation *minfo) { return static_cast<code_info *>(minfo->mb->code_info); }

}  // namespace

// `rejit`: the method's code is being replaced, and its list goes on.
void create_rejit_info(methodinformation *minfo, void *rejit) {
    minfo->rejit_new = !rejit;
    minfo->rejit_info = rejit ? info_of(minfo)->rejit : wmem_alloc(minfo->wsid, sizeof(rejit_list *));
}

void commit_rejit_info(methodinformation *minfo) {
    if (!minfo->rejit_new) return;
    auto *list = *static_cast<rejit_list **>(minfo->rejit_info);
    void **copy = nullptr;
    if (list)
        copy = static_cast<void **>(
            alloc_committed_memory(&minfo->committed_chain, sizeof(void *) + list_size(list)));
    if (copy) {  // without memory the method has no list
        copy[0] = copy + 1;
        std::memcpy(copy + 1, list, list_size(list));
    }
    info_of(minfo)->rejit = copy;
}
