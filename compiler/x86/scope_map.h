// Which inlined calls the places of a method's code belong to, collected while the code is written.
//
// Walks over the stack make frames of them. Whatever stands apart from its block - stubs, slow paths - enters
// the block's scope again, since exceptions are raised there, too.
#pragma once

#include "ir/codegen.h"

void reset_scopes(inst_attr *ia);                            // at the start of each pass
void enter_scope(inst_attr *ia, const inline_scope *scope);  // for the code from CP on
void enter_place(inst_attr *ia, const code_place &place);    // the same with the line
// Packs the map into committed memory and hands it to the running compile's frame. Without inlined code there
// is none.
void create_scope_map(inst_attr *ia, methodinformation *minfo);
