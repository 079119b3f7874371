// What a running compile hangs on its thread. All of it goes with the scope, however the scope is left.
#pragma once

#include "memory/compile_frame.h"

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
