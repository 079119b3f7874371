// What a running compile hangs on its thread.

#include "memory/compile_frame.h"

#include "memory/pool.h"

CompileFrame::CompileFrame(methodblock *mb, ExecEnv *ee) : ee(ee) {
    frame.previous = static_cast<compile_frame *>(ee->compile_frames);
    frame.mb = mb;
    ee->compile_frames = &frame;
}

CompileFrame::~CompileFrame() {
    if (frame.pools) jit_wmem_free_all();
    ee->compile_frames = frame.previous;
}

static constexpr uintptr_t FROM_COMPILED_CODE = 1;

PseudoFrame::PseudoFrame(methodblock *mb, ExecEnv *ee) : ee(ee), pc(mb) {
    register_committed_code(&record, mb, mb, mb);
    link.previous = reinterpret_cast<uintptr_t>(ee->last_frame);
    link.words[0] = reinterpret_cast<uintptr_t>(&pc) | FROM_COMPILED_CODE;
    ee->last_frame = &link;
}

PseudoFrame::~PseudoFrame() {
    ee->last_frame = reinterpret_cast<LastFrame *>(link.previous);
    committed_code *records[] = {&record};
    deregister_committed_code(records, 1);
}
