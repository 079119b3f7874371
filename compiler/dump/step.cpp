// What follows each step of an optimiser: its result is printed and checked, and tests let it fail. And what
// the optimiser of the stack form says before and after its steps.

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

int finish_step(methodinformation *minfo, const char *title, int result) {
    dump_step(minfo, title);
    if (result != 1 || !Is_quadruple_minfo(minfo)) check_step(minfo);  // 1: the step gave up half-way
    return survives_injected_fault(minfo, title, level_of(minfo)) ? result : !result;
}
#else
int finish_step(methodinformation *minfo, const char *title, int result) {
    dump_step(minfo, title);
    return result;
}
#endif

// ---- The optimiser of the stack form

template <typename... Values>
static void print_both(const methodinformation *m, const char *format, Values... values) {
    print_debugfile_minfo(m, format, values...);
    print_file_minfo(m, m->il_file, format, values...);
}

static void dump_both_forms(const methodinformation *m, FILE *stream) {
    dump_minfo(m, stream);
    dump_codeattr(m, stream);
}

void print_optimizer_start(const methodinformation *m) {
    if (!m->il_file && !m->debug_file) return;
    const fieldblock &fb = m->mb->fb;
    const std::string edge(10, '#'),
        line = Is_inline_analysis_minfo(m) ? edge + std::string(100, '-') + edge : std::string(120, '#');
    print_file_minfo(m, m->il_file, "%s%s\n########## %s %s {%s}\n%s\n",
                     Is_inline_analysis_minfo(m) ? "\n\n" : "", line.c_str(), fb.name, fb.signature,
                     fb.clazz->name, line.c_str());
    print_both(m, "\n##### ENTRY: gencode_optimization (%s %s {%s}) #####\n", fb.name, fb.signature,
               fb.clazz->name);
    print_both(m, "    reset size:\n        maxstack : %5d -> %5d\n        nlocals  : %5d -> %5d\n\n",
               m->maxstack, m->mb->maxstack, m->nlocals, m->mb->nlocals);
    dump_both_forms(m, m->il_file);
}

void print_optimizer_result(const methodinformation *m) {
    if (!m->il_file && !m->debug_file) return;
    const fieldblock &fb = m->mb->fb;
    print_debugfile_minfo(m, "\n---------- result of gencode optimization (%s %s {%s}) ----------\n", fb.name,
                          fb.signature, fb.clazz->name);
    for (FILE *stream : {m->il_file, m->debug_file}) {
        if (!stream) continue;
        dump_both_forms(m, stream);
        print_file(stream,
                   "\n\n    final size:\n        maxstack       : %5d\n        nlocals        : %5d\n"
                   "        compile_status : ",
                   m->maxstack, m->nlocals);
        dump_compile_status(m->mb, stream);
        print_file(stream, "\n##### EXIT: optimization_driver (%s %s {%s}) #####\n", fb.name, fb.signature,
                   fb.clazz->name);
    }
}
