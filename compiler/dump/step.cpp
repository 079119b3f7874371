// What follows each step of an optimiser: its result is printed and checked, and tests let it fail.

#include <string>

#include "dump/dump.h"
#include "trace/trace.h"

static void dump_step(const methodinformation *minfo, const char *title) {
    if (!minfo->il_file) return;
    const fieldblock &fb = minfo->mb->fb;
    print_file(minfo->il_file, "%s\n---------- result of %s (%s %s {%s}) ----------\n",
               std::string(80, 'm').c_str(), title, fb.name, fb.signature, fb.clazz->name);
    dump_minfo(minfo, minfo->il_file);
    dump_codeattr(minfo, minfo->il_file);
}

#if KESTR_DEBUG
static void check_step(const methodinformation *minfo) {
    if (Is_quadruple_minfo(minfo)) return check_quadruples(minfo);
    check_ncode_minfo(minfo);
    check_bb_table(minfo);
}

static int level_of(const methodinformation *minfo) {
    if (Is_attr_minfo(minfo, MATTR_NO_BB_LOCAL_TBL)) return 0;
    return Is_attr_minfo(minfo, MATTR_NO_OPTIMIZE) ? 1 : 2;
}

int step(methodinformation *minfo, const char *title, int result) {
    dump_step(minfo, title);
    if (result != 1 || !Is_quadruple_minfo(minfo)) check_step(minfo);  // 1: the step gave up half-way
    return survives_injected_fault(minfo, title, level_of(minfo)) ? result : !result;
}
#else
int step(methodinformation *minfo, const char *title, int result) {
    dump_step(minfo, title);
    return result;
}
#endif
