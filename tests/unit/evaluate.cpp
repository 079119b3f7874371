// The blocks of pass 1 compute what the interpreter computes, and so do the quadruples of pass 3.
//
// Every static method of the classes below that takes and returns numbers runs both ways, for values of all
// kinds.

#include <cmath>

#include "quad_form.h"
#include "stack_form.h"
#include "unit.h"

namespace {

struct outcome {
    int64_t value = 0;
    std::string exception;
    bool operator==(const outcome &) const = default;
};

outcome outcome_of(const methodblock *mb, const host::MethodResult &result, ExecEnv *ee) {
    if (Object *exception = host::take_exception(ee)) return {0, host::class_of_object(exception)->name};
    const char type = sig_return_type(mb->fb.signature);
    if (type == 'F' && std::isnan(result.f)) return {1, "NaN"};
    if (type == 'D' && std::isnan(result.d)) return {1, "NaN"};
    return {type == 'J' || type == 'D' ? result.l : result.i, ""};
}

// What the methods leave in this field must agree too.
int32_t &counter_of(ClassClass *cb) {
    static int32_t none;
    fieldblock *fb = host::find_field(cb, "counter", "I");
    return fb ? fb->u.static_value : none;
}

std::vector<int64_t> values_of(char type) {
    const auto bits = [](auto value) {
        return __builtin_bit_cast(std::conditional_t<sizeof value == 8, int64_t, int32_t>, value);
    };
    switch (type) {
        case 'J':
            return {0, 1, -1, 7, -100, 0x7FFFFFFF, INT64_MIN, INT64_MAX, 0x123456789A};
        case 'F':
            return {bits(0.0f),   bits(1.0f), bits(-2.5f),   bits(1e10f),
                    bits(-1e30f), bits(NAN),  bits(INFINITY)};
        case 'D':
            return {bits(0.0),
                    bits(1.0),
                    bits(-2.5),
                    bits(1e10),
                    bits(-1e300),
                    bits(double{NAN}),
                    bits(double{INFINITY})};
        default:
            return {0, 1, 2, 3, 4, 5, 7, 12, 1000, -1, -2, -3, -4, -17, INT32_MIN, INT32_MAX, 0x12345};
    }
}

using Arguments = std::vector<int32_t>;

// All combinations for the parameters of `signature`; from some hundreds on, each value with some of the
// others.
std::vector<Arguments> arguments_for(const char *signature) {
    std::vector<Arguments> all{{}};
    for (const char *p = signature + 1; *p != ')'; ++p) {
        const std::vector<int64_t> values = values_of(*p);
        const size_t n = all.size() < 200 ? values.size() : 1;
        std::vector<Arguments> longer;
        for (size_t i = 0; i < all.size() * n; ++i) {
            const int64_t value = values[n > 1 ? i % n : i * 7 % 31 % values.size()];
            longer.push_back(all[i / n]);
            if (host::is_wide(p)) longer.back().push_back(static_cast<int32_t>(value >> 32));
            longer.back().push_back(static_cast<int32_t>(value));
        }
        all = longer;
    }
    return all;
}

// `run` (const Arguments &) runs the method in the form that is tested.
template <typename Run>
void compare(methodblock *mb, const Arguments &arguments, ExecEnv *ee, Run run) {
    ClassClass *cb = mb->fb.clazz;
    std::string name = mb->fb.name;
    for (int word : arguments) name += " " + std::to_string(word);

    counter_of(cb) = 17;
    host::MethodResult result{};
    host::call_java(mb, nullptr, arguments.data(), &result, ee);
    const outcome expected = outcome_of(mb, result, ee);
    const int counter = counter_of(cb);

    counter_of(cb) = 17;
    result = run(arguments);
    CHECK_CASE(outcome_of(mb, result, ee) == expected, name.c_str());
    CHECK_CASE(counter_of(cb) == counter, name.c_str());
}

bool compare_stack_form(methodblock *mb, ExecEnv *ee) {
    test_compile compile(mb, ee);
    const bool translated = passes_front_end(compile, ee);
    CHECK_CASE(translated == !is_refused(mb), mb->fb.name);
    ee->exec_mode = EXEC_BYTECODE;
    for (const Arguments &arguments : arguments_for(mb->fb.signature)) {
        if (!translated) break;
        compare(mb, arguments, ee, [&](const Arguments &words) {
            evaluation e{&compile.minfo, ee, words, {}};
            e.locals.resize(compile.minfo.nlocals);
            evaluate(e, stack_form::execute);
            return e.result;
        });
    }
    return translated;
}

// With locals added, since sets of locals change their form with their size. Gives the number of locals.
int compare_quadruples(methodblock *mb, int level, int n_added, ExecEnv *ee) {
    test_compile compile(mb, ee, level);
    compile.minfo.nlocals = std::max<int>(compile.minfo.nlocals, 1) + n_added;
    CHECK_CASE(quad_form::translate(compile), mb->fb.name);
    ee->exec_mode = EXEC_BYTECODE;
    for (const Arguments &arguments : arguments_for(mb->fb.signature))
        compare(mb, arguments, ee, [&](const Arguments &words) {
            host::MethodResult result{};
            quad_form::run_body(&compile.minfo, words.data(), &result, ee);
            return result;
        });
    return compile.minfo.nlocals;
}

int run_methods(const char *class_name, ExecEnv *ee) {
    ClassClass *cb = host::find_class(class_name, ee);
    if (!CHECK(cb && host::init_class(cb, ee))) return 0;
    int n_methods = 0;
    for (methodblock *mb = cb->methods; mb != cb->methods + cb->cbMethodsCount; ++mb) {
        if (!is_static(mb) || std::strpbrk(mb->fb.signature, "L[V") || is_too_large(mb)) continue;
        if (!compare_stack_form(mb, ee)) continue;
        for (int level : {0, 1, 2}) compare_quadruples(mb, level, 0, ee);
        option_word_a |= A_NINLINING;  // which adds locals, too
        const int n_locals = compare_quadruples(mb, 2, 0, ee);
        for (int total : {29, 30, 32, 33, 200})
            if (total > n_locals) CHECK(compare_quadruples(mb, 2, total - n_locals, ee) == total);
        option_word_a &= ~A_NINLINING;
        ++n_methods;
    }
    return n_methods;
}

int test(ExecEnv *ee) {
    int n_methods = 0;
    for (const char *name : {"Shapes", "Corners", "Opcodes", "Slots"}) n_methods += run_methods(name, ee);
    std::printf("%d methods\n", n_methods);
    return finish();
}

}  // namespace

int main() { run_in_machine<test>(); }
