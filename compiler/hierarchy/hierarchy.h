// The door of the class hierarchy: which virtual and interface calls have a single target among the classes
// that are loaded, and what becomes of code that relies on it when another class is loaded.
//
//   classes.cpp       what each class overrides, and who derives from it; the hooks at class load
//   binding.cpp       the questions, and the list of code that relies on each answer
//   patch_sites.cpp   the places in compiled code that are rewritten when an answer changes
//   only_targets.cpp  calls that go straight to a method until a class overrides it
//
// Code may rely on an answer only behind a patch site, or by calling through the word of the target. Sites
// are registered when the code is installed; there each question is asked once more, so that no class can
// slip in between. One monitor guards everything, and with the option NCHA there is nothing at all.
#pragma once

#include "ir/method.h"

void cha_init_lock();                   // at start-up
int cha_load_class(ClassClass *cb);     // last step of loading a class. 0; 1: no memory
void cha_unload_class(ClassClass *cb);  // after the class's code was revoked

// The class that the machine itself has loaded under this name, or null. The name ends at `end`.
ClassClass *loaded_class(const char *name, const char *end);

// The method that every virtual call of `mb` reaches, or null: a loaded class overrides it. Callers bind the
// call only when the answer is `mb` itself. `minfo`, for the trace, may be null.
methodblock *IsDirectBind(const methodinformation *minfo, methodblock *mb);
// The single implementation of an interface's method, or null. `n_impl`: how many classes implement it. The
// inliner leaves calls through interfaces alone, so no compiled code relies on this answer yet.
methodblock *IsDirectBindIntf(const methodinformation *minfo, methodblock *intf_mb, int *n_impl);

// How many classes extend this one, in a word that is as long there as the class. It grows before the first
// instance or array of another one exists. Null: nobody counts.
const uint32_t *count_of_subclasses(const ClassClass *cb);

// Whether virtual calls of `mb` reach no other method. From now on they may go through the word `only_target`
// of its `code_info`, and arrive at the right method also when a class overrides it later. Their receivers
// must have been tested for null.
bool prepare_direct_calls(const methodinformation *minfo, methodblock *mb);
void note_new_code(const methodblock *mb);  // after each change of its `CompiledCode`

// A place in compiled code that leads on to `target` once the call of `callee` may reach another method.
struct patch_site {
    uint8_t *address;
    const uint8_t *target;
    methodblock *callee;
    bool is_interface;
};
struct patch_sites {
    int32_t n;
    patch_site sites[1];
};
constexpr int PATCH_SIZE = 5;

// The code of `mb` begins at `start`; it is known to the registry, and nobody has entered it yet.
void install_patch_sites(const patch_sites *sites, const methodblock *mb, const char *start);
