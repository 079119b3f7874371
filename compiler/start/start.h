// The door of start-up. The library exports two entries and the routines for stack traces (machine/traces.h);
// everything else reaches the machine through hooks.
//
//   start.cpp        the exported entries, the environment, the order in which everything is initialised
//   link_vector.cpp  check of the machine, binding of its routines, hooks
//   processor.cpp    what the processor can do
//   class_hooks.cpp  what happens to every class that the machine loads or unloads
#pragma once

#include "machine/link_vector.h"

constexpr char JIT_VERSION[] = "V3.5-KOLVEN1.1";

extern "C" int java_lang_Compiler_start(void **vector);  // 0: started; 1: the machine was refused
extern "C" void jit_CompilerVersion(char *buf, int size);

// The parts of the machine's version word.
extern int vorl_compiler_version, vorl_java_version, vorl_java_minor_version;

int check_machine(void **vector);   // 0: accepted and bound; 1: refused, with the reason on standard error
void install_hooks(void **vector);  // from here on the machine calls the compiler
void probe_processor();             // sets what ir/processor.h declares

VREG int class_load_hook(ClassClass *cb);  // 0; 1: no memory, the class can't be used
VREG void class_free_hook(ClassClass *cb);
void set_up_loaded_classes();  // those that were there before the compiler, superclasses first
