// Holds the places of x86/sp_map.h until the map is built: nothing is recorded.

#include "x86/sp_map.h"

__attribute__((weak)) sp_entry *create_sp_entry(inst_attr *, int) { return nullptr; }
__attribute__((weak)) void fix_sp_entry(inst_attr *, sp_entry *, const uint8_t *) {}
