// What the operands of an instruction stand for: the interpreter's quick way to members that are resolved.
//
// Each routine answers 0 with an exception pending. What composes texts stays out of line: its room on the
// stack would count for every activation of the interpreter.
#pragma once

#include "host/execution.h"

namespace host {

// Sees to all that stands between an entry and its use: resolution, kind, initialisation.
fieldblock *prepare_field(ClassClass *cb, int index, bool want_static, bool store, ExecEnv *ee);
methodblock *prepare_method(ClassClass *cb, int index, int tag, bool want_static, ExecEnv *ee);

inline fieldblock *field_operand(ClassClass *cb, int index, bool want_static, bool store, ExecEnv *ee) {
    const cp_item *cp = cb->constantpool;
    if (cp_resolved(cp, index)) {
        fieldblock *fb = cp[index].fb;
        int wanted = want_static ? ACC_STATIC : 0;
        if ((fb->access & (ACC_STATIC | (store ? ACC_FINAL : 0))) == wanted &&
            (!want_static || is_initialized(fb->clazz))) {
            return fb;
        }
    }
    return prepare_field(cb, index, want_static, store, ee);
}

inline methodblock *method_operand(ClassClass *cb, int index, int tag, bool want_static, ExecEnv *ee) {
    const cp_item *cp = cb->constantpool;
    if (cp_resolved(cp, index)) {
        methodblock *mb = cp[index].mb;
        if (want_static ? is_static(mb) && is_initialized(mb->fb.clazz) : !is_static(mb)) return mb;
    }
    return prepare_method(cb, index, tag, want_static, ee);
}

inline ClassClass *class_operand(ClassClass *cb, int index, ExecEnv *ee) {
    cp_item *cp = cb->constantpool;
    return cp_resolved(cp, index) || resolve(cp, index, ee, 1 << CONSTANT_Class) ? cp[index].clazz : nullptr;
}

// The method that a call of `mb` reaches.
inline methodblock *find_virtual(const Object *receiver, methodblock *mb) {
    if (mb->fb.u.offset == 0) return mb;  // private
    return (is_array(receiver) ? class_Object->cbMethodTable : receiver->methods)->methods[mb->fb.u.offset];
}
methodblock *find_implementation(const Object *receiver, methodblock *mb, ExecEnv *ee);

Object *new_instance(ClassClass *cb, ExecEnv *ee);

// The handler for the pending exception at this place, or 0.
const exceptiontable *find_handler(const methodblock *mb, int pc, ExecEnv *ee);

void fail_index(int index, ExecEnv *ee);
void fail_cast(const Object *o, ExecEnv *ee);

}  // namespace host
