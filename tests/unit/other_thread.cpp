// Whatever a method makes of one reading of memory fits it, wherever another thread writes: methods run
// operation by operation, once for each place where the write may come.

#include "quad_form.h"
#include "unit.h"

namespace {

int n_writes;

template <typename T>
void write_field(Object *object, const char *name, const char *signature, T value) {
    field_at<T>(object, host::find_field(host::class_of_object(object), name, signature)->u.offset) = value;
}
void write_fields(Object *object, int value) {
    write_field<int32_t>(object, "value", "I", value);
    write_field<double>(object, "real", "D", value);
}

// The method answers whether something does not fit.
void check_method(methodblock *mb, Object *object, uint32_t options, ExecEnv *ee) {
    test_compile compile(mb, ee);
    compile.minfo.option_b |= options;
    if (!CHECK(quad_form::translate(compile))) return;
    ee->exec_mode = EXEC_BYTECODE;
    bool written = true;
    for (int place = 0; written; ++place) {
        written = false;
        write_fields(object, 3);
        quad_form::other_thread = [&, left = place]() mutable {
            if (left-- == 0) write_fields(object, 5), written = true;
        };
        const auto argument = reinterpret_cast<int32_t>(object);
        host::MethodResult result;
        CHECK_CASE(quad_form::run_body(&compile.minfo, &argument, &result, ee) && !result.i, mb->fb.name);
        n_writes += written;
    }
    quad_form::other_thread = nullptr;
}

int test(ExecEnv *ee) {
    ClassClass *cb = host::find_class("ReadAgain", ee);
    if (!CHECK(cb && host::init_class(cb, ee))) return finish();
    Object *object = host::new_object(cb, ee);
    write_field(object, "places", "[I", host::new_array(T_INT, 2, ee));
    for (methodblock *mb = cb->methods; mb != cb->methods + cb->cbMethodsCount; ++mb)
        if (std::strcmp(mb->fb.signature, "(LReadAgain;)Z") == 0)
            for (uint32_t options : {0u, uint32_t{B_LOOPCOMMONING}}) check_method(mb, object, options, ee);
    std::printf("%d writes\n", n_writes);
    CHECK(n_writes > 0);
    return finish();
}

}  // namespace

int main() { run_in_machine<test>(); }
