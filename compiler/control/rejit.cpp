// The list of a method's patchable calls. The code generator fills it; it stays with the code, so that the
// calls can be put back.

#include <cstring>

#include "control/driver.h"
#include "memory/code.h"
#include "memory/pool.h"

static code_info *info_of(const methodinformation *minfo) {
    return static_cast<code_info *>(minfo->mb->code_info);
}

// `rejit`: the method's code is being replaced, and its list goes on.
void create_rejit_info(methodinformation *minfo, void *rejit) {
    minfo->rejit_new = !rejit;
    minfo->rejit_info = rejit ? info_of(minfo)->rejit : wmem_new<rejit_list *>(minfo->wsid);
}

void commit_rejit_info(methodinformation *minfo) {
    if (!minfo->rejit_new) return;
    const rejit_list *list = *minfo->rejit_info;
    rejit_list **copy = nullptr;
    if (list) {
        const uint32_t size = rejit_list_size(list->n);
        copy = static_cast<rejit_list **>(
            alloc_committed_memory(&minfo->committed_chain, sizeof(rejit_list *) + size));
        if (copy) *copy = static_cast<rejit_list *>(std::memcpy(copy + 1, list, size));
    }
    info_of(minfo)->rejit = copy;  // without memory the method has no list
}
