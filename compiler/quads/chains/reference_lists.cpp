// Sets of definitions, one for each variable, as sorted lists without duplicates.
//
// The order is that of the reference as a number: by position in the block, then by block.

#include "memory/pool.h"
#include "quads/dataflow.h"

static uint32_t number(const Ref *ref) { return ref->index << 16 | ref->bb; }

static void insert(methodinformation *minfo, Ref **list, const Ref &ref) {
    while (*list && number(*list) < number(&ref)) list = &(*list)->next;
    if (*list && number(*list) == number(&ref)) return;
    Ref *cell = wmem_new<Ref>(minfo->wsid_local);
    *cell = {ref.bb, ref.index, *list};
    *list = cell;
}

void Insert_Ref(methodinformation *minfo, Ref **lists, int variable, uint16_t bb, uint16_t position) {
    insert(minfo, &lists[variable], {bb, position, nullptr});
}

void Union_RefLists(methodinformation *minfo, Ref **to, Ref *const *from, int count) {
    for (int i = 0; i < count; i++)
        for (const Ref *ref = from[i]; ref; ref = ref->next) insert(minfo, &to[i], *ref);
}

void Copy_RefList(methodinformation *minfo, Ref **to, Ref *const *from, int variable) {
    Ref **tail = &to[variable];
    for (const Ref *ref = from[variable]; ref; ref = ref->next) {
        *tail = wmem_new<Ref>(minfo->wsid_local);
        **tail = *ref;
        tail = &(*tail)->next;
    }
    *tail = nullptr;
}

void Copy_RefLists(methodinformation *minfo, Ref **to, Ref *const *from, int count) {
    for (int i = count - 1; i >= 0; i--) Copy_RefList(minfo, to, from, i);
}

static bool equal_lists(const Ref *a, const Ref *b) {
    while (a && b && number(a) == number(b)) a = a->next, b = b->next;
    return !a && !b;
}

int Equal_RefLists(Ref *const *a, Ref *const *b, int count) {
    for (int i = 0; i < count; i++)
        if (!equal_lists(a[i], b[i])) return 0;
    return 1;
}

int Equal_UD_Chain(const uint32_t *a, const uint32_t *b, bool a_is_single, bool b_is_single) {
    if (a_is_single != b_is_single) return 0;
    if (a_is_single) return *a == *b;
    return equal_lists(reinterpret_cast<const Ref *>(*a), reinterpret_cast<const Ref *>(*b));
}
