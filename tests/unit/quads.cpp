// Pass 3 over every method of library, test programs and examples.
//
// With arguments it is a machine of its own: `test_quads -cp PATH CLASS [ARG...]` runs a program in quadruple
// form. What the machine calls, as static initialisers and the `run` of other threads, is interpreted. Stack
// traces lack inlined methods, and recursion gets less far.

#include <csignal>

#include "quad_form.h"
#include "unit.h"

namespace {

int argument_count;
char **arguments;

int n_methods;

void translate_method(methodblock *mb, ExecEnv *ee) {
    if (is_refused(mb)) return;
    ++n_methods;
    const std::string name = std::string(mb->fb.clazz->name) + "." + mb->fb.name + mb->fb.signature;
    static FILE *const nowhere = std::fopen("/dev/null", "w");
    test_compile compile(mb, ee);
    compile.minfo.debug_file = nowhere;  // the dumps have invariants of their own
    try {
        CHECK_CASE(quad_form::translate(compile), name.c_str());
    } catch (const AttemptAbandoned &abandoned) {
        CHECK_CASE(!abandoned.reason, name.c_str());
    }
}

int count_new_objects(methodblock *mb, ExecEnv *ee) {
    test_compile compile(mb, ee);
    CHECK(quad_form::translate(compile));
    int n = 0;
    for (const bbattribute *bb : reachable_blocks(&compile.minfo))
        for (const cattr *c : operations(bb)) n += Get_OPC(c) == OPC_NEW;
    return n;
}

// An object that nobody else sees is made all the same when its finalizer will see it.
void finalized_objects(ExecEnv *ee) {
    ClassClass *cb = host::find_class("LocalObjects", ee),
               *point = host::find_class("LocalObjects$Point", ee);
    methodblock *mb = host::find_method(cb, "classes", "(I)I");
    const int32_t one = 1;
    host::MethodResult result;
    CHECK(host::call_java(mb, nullptr, &one, &result, ee));  // resolves what it names
    const int n = count_new_objects(mb, ee);
    point->cbFinalizer = mb;
    CHECK(count_new_objects(mb, ee) > n);
    point->cbFinalizer = nullptr;
}

void name_first_thread(ExecEnv *ee) {
    ClassClass *cb = host::find_class("java/lang/Thread", ee);
    host::MethodResult thread;
    host::call_java(host::find_method(cb, "attachMain", "()Ljava/lang/Thread;"), nullptr, nullptr, &thread,
                    ee);
    ee->thread = thread.ref;
}

// A failed assertion ends the program, and does not say which method was translated or ran.
void name_method(int) {
    const ExecEnv *ee = vm.current_ee();
    const compile_frame *translated = current_compile_frame();
    const methodblock *mb = translated ? translated->mb : ee->frame->registration.mb;
    std::fprintf(stderr, "in %s.%s%s\n", mb->fb.clazz->name, mb->fb.name, mb->fb.signature);
}

int run_program(ExecEnv *ee) {
    std::signal(SIGABRT, name_method);
    name_first_thread(ee);
    methodblock *main = host::find_main(arguments[0], ee);
    int status = 1;
    if (main && host::init_class(main->fb.clazz, ee)) {
        Object *array = host::new_reference_array(host::class_String, argument_count - 1, ee);
        for (int i = 1; i < argument_count; i++)
            elements<Object *>(array)[i - 1] = host::make_string(arguments[i], ee);
        const int32_t word = reinterpret_cast<int32_t>(array);
        host::MethodResult result;
        if (quad_form::call(main, nullptr, &word, &result, ee)) status = 0;
    }
    if (Object *exception = host::take_exception(ee)) host::print_uncaught(exception, ee);
    host::call_java(host::find_method(class_of(ee->thread), "awaitOthers", "()V"), nullptr, nullptr, nullptr,
                    ee);
    return status;
}

int test(ExecEnv *ee) {
    if (argument_count > 0) return run_program(ee);
    finalized_objects(ee);
    for_every_method(ee, [ee](methodblock *mb) { translate_method(mb, ee); });
    std::printf("%d methods\n", n_methods);
    return finish();
}

}  // namespace

int main(int argc, char **argv) {
    const char *path = "";
    if (argc > 2 && std::strcmp(argv[1], "-cp") == 0) {
        path = argv[2];
        argument_count = argc - 3;
        arguments = argv + 3;
    }
    run_in_machine<test>(path);
}
