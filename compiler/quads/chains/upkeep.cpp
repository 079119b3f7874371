// Changes chains and follows them.

#include <vector>

#include "memory/pool.h"
#include "quads/chains/chains.h"

static uint32_t number(const chain_node *node) { return node->index << 16 | node->bb; }

static chain_node *new_node(methodinformation *minfo, Reference to, chain_node *next) {
    auto *node = wmem_new<chain_node>(minfo->wsid);
    *node = {static_cast<uint16_t>(block_of(to)), static_cast<uint16_t>(position_of(to)), next};
    return node;
}

void add_reference(methodinformation *minfo, dunit *operand, Reference to) {
    if (operand->chain == NO_REFERENCE) {
        operand->chain = to;
        operand->u.tag |= TAG_SINGLE_CHAIN;
        return;
    }
    if (tag_dunit(operand) & TAG_SINGLE_CHAIN) {
        if (operand->chain == to) return;
        operand->chain = reinterpret_cast<uintptr_t>(new_node(minfo, operand->chain, nullptr));
        operand->u.tag &= ~TAG_SINGLE_CHAIN;
    }
    auto *list = reinterpret_cast<chain_node *>(operand->chain);
    chain_node **at = &list;
    while (*at && number(*at) < to) at = &(*at)->next;
    if (!*at || number(*at) != to) *at = new_node(minfo, to, *at);
    operand->chain = reinterpret_cast<uintptr_t>(list);
}

// A list of one becomes the single form again.
static void drop_reference(dunit *operand, Reference to) {
    if (tag_dunit(operand) & TAG_SINGLE_CHAIN) {
        if (operand->chain == to) operand->chain = NO_REFERENCE;
        return;
    }
    auto *list = reinterpret_cast<chain_node *>(operand->chain);
    chain_node **at = &list;
    while (*at && number(*at) != to) at = &(*at)->next;
    if (*at) *at = (*at)->next;
    const bool is_single = list && !list->next;
    operand->chain = is_single ? number(list) : reinterpret_cast<uintptr_t>(list);
    if (is_single) operand->u.tag |= TAG_SINGLE_CHAIN;
}

void remove_with_chains(methodinformation *minfo, Reference at) {
    cattr *c = operation_at(minfo, at);
    if (has_chains(minfo)) {
        for_each_reference(dest_cattr(c), [&](Reference use) {
            for_each_source(operation_at(minfo, use), [&](dunit *source) { drop_reference(source, at); });
        });
        for_each_source(c, [&](const dunit *source) {
            for_each_reference(source, [&](Reference definition) {
                if (is_operation(definition)) drop_reference(dest_cattr(operation_at(minfo, definition)), at);
            });
        });
    }
    remove_record(c);
}

void mark_needed(const methodinformation *minfo, uint8_t *const *marked, Reference at) {
    std::vector<Reference> open{at};
    while (!open.empty()) {
        const Reference next = open.back();
        open.pop_back();
        if (!is_operation(next) || marked[block_of(next)][position_of(next)]) continue;
        marked[block_of(next)][position_of(next)] = 1;
        for_each_source(operation_at(minfo, next), [&](const dunit *source) {
            for_each_reference(source, [&](Reference definition) { open.push_back(definition); });
        });
    }
}
