// The MAP channel: at which address the code of each operation begins, with its bytecode offset and line.
#pragma once

#include "ir/codegen.h"

void print_map_start(const inst_attr *ia);                // the method's first byte comes next
void map_operation(const inst_attr *ia, const cattr *c);  // its code comes next
void print_map_place(const inst_attr *ia, const cattr *c, const uint8_t *address);
void print_map_end(const inst_attr *ia, const uint8_t *start);  // the code is written, from `start` to here
