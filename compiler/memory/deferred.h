// Deferred release of revoked code.
//
// The code of an unloaded class is queued, and given back at the start of a later memory operation. Queues
// come in two generations: revocation fills one while a collection drains the other.
#pragma once

#include <cstdint>

void defer_free_method(void *code);  // a method's code address, under the registry's monitor
void defer_free_nccb(void *nccb);    // a class's gate records, likewise
void switch_deferred_lists();        // hands what is queued to the collector, where it has nothing left
uint32_t collect_code_memory();      // bytes freed; 0 when another collection is under way
