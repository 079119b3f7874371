// What a running compile holds. The newest of a thread heads the chain at `ee->compile_frames`.
#pragma once

#include "machine/thread.h"
#include "memory/committed_code.h"

struct wpc;
struct patch_sites;

struct compile_frame {
    compile_frame *previous;
    void *reserved;
    void *dummy_root;  // address of `mb`: a frame whose return address is the method block
    methodblock *mb;
    char *code_start;  // the code generator writes from here ...
    char *code_end;
    char *entry;    // becomes mb->CompiledCode
    char *invoker;  // becomes mb->invoker
    wpc *pools;
    uint32_t frame_info;
    sp_ofs_info *sp_map;
    const scope_map *scopes;
    const struct patch_sites *patch_sites;  // hierarchy/hierarchy.h
                                            // ... to here
};
static_assert(sizeof(compile_frame) == 52);

compile_frame *current_compile_frame();  // null outside a compile
