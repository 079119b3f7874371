// The method's data: constants and jump tables behind its code, words that change apart from it.
//
// An instruction that uses a constant or table is emitted with ADDRESS_PATCHED_LATER as its last word, and
// ends at CP.
#pragma once

#include "ir/codegen.h"

// A constant of 4 or 8 bytes. `field_end`: behind the 32-bit address that gets the place.
void add_datatable_entry(inst_attr *ia, uint8_t *field_end, const void *value, int size);

// `n` constant words. They must last as long as the pass.
void add_word_table(inst_attr *ia, const int32_t *words, int n);

// The address of each of the `n` blocks. `blocks` must last as long as the pass.
void add_block_table(inst_attr *ia, const int32_t *blocks, int n);

// The address of a word that the code changes while it runs. It lies in pages without code: a processor, and
// an emulator more so, pays dearly for each write near code that it runs.
uint32_t new_data_cell(inst_attr *ia, uint32_t value);
// Between the passes: room for the cells that the first has counted. False: no memory.
bool alloc_data_cells(inst_attr *ia);

void gen_datatable_section(inst_attr *ia);  // behind all other sections
