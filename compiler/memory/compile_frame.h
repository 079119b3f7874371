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

// ---- What a compile hangs on its thread. All of it goes with the scope, however the scope is left.

// The newest compile frame of the thread. The function that holds it may be entered with any stack; its own
// is aligned, and so are those of all that it calls.
class alignas(16) CompileFrame {
  public:
    explicit CompileFrame(methodblock *mb, ExecEnv *ee);
    ~CompileFrame();
    CompileFrame(const CompileFrame &) = delete;
    CompileFrame &operator=(const CompileFrame &) = delete;

    compile_frame *operator->() { return &frame; }

  private:
    ExecEnv *ee;
    compile_frame frame{};
};

// Lets walks over the stack see that the thread compiles `mb`: a last-frame record leads to a word that holds
// the method block, and the method block is registered as if it were code.
class PseudoFrame {
  public:
    PseudoFrame(methodblock *mb, ExecEnv *ee);
    ~PseudoFrame();
    PseudoFrame(const PseudoFrame &) = delete;
    PseudoFrame &operator=(const PseudoFrame &) = delete;

  private:
    ExecEnv *ee;
    methodblock *pc;
    committed_code record{};
    LastFrame link{};
};
