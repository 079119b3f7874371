// The method's data table: constants, jump tables and changing data behind its code.
//
// An instruction that uses an entry is emitted with ADDRESS_PATCHED_LATER as its last word, and ends at CP.
#pragma once

#include "ir/codegen.h"

struct datatable_entry;

// A constant of 4 or 8 bytes. `field_end`: behind the 32-bit address that gets the place.
void add_datatable_entry(inst_attr *ia, uint8_t *field_end, const void *value, int size);

// The address of each of the `n` blocks. `blocks` must last as long as the pass.
void add_block_table(inst_attr *ia, const int32_t *blocks, int n);

// A word that the code changes while it runs, named by any number of instructions.
datatable_entry *new_data_cell(inst_attr *ia, uint32_t value);
void refer_to_entry(inst_attr *ia, datatable_entry *entry);

void gen_datatable_section(inst_attr *ia);  // behind all other sections
