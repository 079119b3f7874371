// Which methods are trivial, which calls may disappear, who may look at his callers; and how the lists print.

#include "inline/inline.h"

#include "dump/dump.h"
#include "ir/bytecodes.h"
#include "java_machine.h"

namespace {

// ================ Trivial methods

void trivial_types() {
    const struct {
        std::vector<uint8_t> code;
        TrivialType type;
    } rows[] = {
        {{}, TRIVIAL_EMPTY},
        {{opc_return}, TRIVIAL_EMPTY},
        {{opc_iconst_2, opc_ireturn}, TRIVIAL_SMALL_CONSTANT},
        {{opc_iconst_3, opc_ireturn}, TRIVIAL_NOT},
        {{opc_aload_1, opc_areturn}, TRIVIAL_SMALL_CONSTANT},
        {{opc_iload_1, opc_ireturn}, TRIVIAL_NOT},
        {{opc_ldc, 9, opc_freturn}, TRIVIAL_CONSTANT},
        {{opc_ldc, 9, opc_lreturn}, TRIVIAL_NOT},
        {{opc_getstatic, 0, 9, opc_lreturn}, TRIVIAL_GETSTATIC},
        {{opc_getstatic_quick, 0, 9, opc_lreturn}, TRIVIAL_NOT},
        {{opc_getstatic2_quick, 0, 9, opc_lreturn}, TRIVIAL_GETSTATIC},
        {{opc_aload_0, opc_getfield, 0, 9, opc_dreturn}, TRIVIAL_GETFIELD},
        {{opc_aload_1, opc_getfield, 0, 9, opc_dreturn}, TRIVIAL_NOT},
        {{opc_lload_0, opc_putstatic, 0, 9, opc_return}, TRIVIAL_PUTSTATIC},
        {{opc_lload_0, opc_putstatic_quick, 0, 9, opc_return}, TRIVIAL_NOT},
        {{opc_aload_0, opc_invokevirtual, 0, 9, opc_return}, TRIVIAL_DELEGATES},
        {{opc_aload_0, opc_iload_1, opc_putfield, 0, 9, opc_return}, TRIVIAL_PUTFIELD},
        {{opc_aload_0, opc_aload_1, opc_putfield, 0, 9, opc_return}, TRIVIAL_NOT},
        {{opc_aload_0, opc_aconst_null, opc_putfield, 0, 9, opc_return}, TRIVIAL_PUTFIELD},
        {{opc_aload_0, opc_getfield, 0, 9, opc_i2f, opc_freturn}, TRIVIAL_GETFIELD_CONVERTED},
        {{opc_aload_0, opc_getfield_quick, 0, 9, opc_d2i, opc_ireturn}, TRIVIAL_GETFIELD_CONVERTED},
        {{opc_aload_0, opc_getfield, 0, 9, opc_i2b, opc_ireturn}, TRIVIAL_NOT},
        {{opc_aload_1, opc_invokestatic, 0, 9, opc_pop, opc_return}, TRIVIAL_DELEGATES},
        {{opc_aload_0, opc_iconst_1, opc_invokespecial, 0, 9, opc_ireturn}, TRIVIAL_DELEGATES_TRUE},
        {{opc_aload_1, opc_invokespecial, 0, 9, opc_pop, opc_iconst_0, opc_ireturn}, TRIVIAL_DELEGATES_FALSE},
        {{opc_aload_0, opc_bipush, 7, opc_invokevirtual, 0, 9, opc_areturn}, TRIVIAL_DELEGATES_ARGUMENT},
        {{opc_aload_0, opc_bipush, 7, opc_invokevirtual, 0, 9, opc_pop, opc_return}, TRIVIAL_NOT},
    };
    for (const auto &row : rows) {
        std::vector<uint8_t> code = row.code;
        methodblock mb{};
        mb.code = code.data();
        mb.code_length = code.size();
        mb.compile_status = MBSTATUS_CP_ACCESS | MBSTATUS_TRIVIAL_TYPE;
        ClassClass cb{};
        cb.methods = &mb;
        cb.cbMethodsCount = 1;
        const auto is = [&](TrivialType type) {
            set_triv_method_types(&cb);
            return Get_Triv_Method_Type_mb(&mb) == type && mb.compile_status & MBSTATUS_CP_ACCESS;
        };
        const std::string name = code.empty() ? "nothing" : bytecode_name_table[code[0]];
        CHECK_CASE(is(row.type), (name + ", " + std::to_string(code.size()) + " bytes").c_str());
        mb.exception_table_length = 1;
        CHECK(is(TRIVIAL_NOT));
        mb.exception_table_length = 0;
        mb.fb.access = ACC_NATIVE;
        CHECK(is(TRIVIAL_NOT));
    }
}

// ================ Calls

const mlist *call_of(const methodinformation &minfo, const char *name) {
    const mlist *site = minfo.callee_list;
    while (site && (!callee_mb(site) || std::strcmp(callee_mb(site)->fb.name, name) != 0)) site = site->next;
    return site;
}

void calls(ExecEnv *ee) {
    ClassClass *cb = host::find_class("CallSites", ee);
    host::find_class("OverridingSites", ee);  // overrides one method
    test_compile compile(host::find_method(cb, "caller", "(LCallSites;Ljava/lang/Runnable;)I"), ee);
    CHECK(passes_front_end(compile, ee));
    find_call_sites(&compile.minfo, 0);
    const struct {
        const char *callee;
        uint32_t marks;
    } rows[] = {
        {"plain", CALL_INLINABLE | CALL_STATIC},
        {"raises", CALL_INLINABLE | CALL_STATIC},
        {"catches", CALL_STATIC},
        {"locks", CALL_INLINABLE | CALL_VIRTUAL | CALL_SYNCHRONIZED},
        {"getter", CALL_TRIVIAL},
        {"single", CALL_INLINABLE | CALL_VIRTUAL},
        {"overridden", 0},
        {"run", CALL_INTERFACE},
        {"caller", CALL_INLINABLE | CALL_STATIC | CALL_SELF},
    };
    for (const auto &row : rows) {
        const mlist *site = call_of(compile.minfo, row.callee);
        CHECK_CASE(site && (site->attr & ~CALL_TARGET) == row.marks, row.callee);
        const cattr *c = site ? site->bb->code[site->bcidx] : nullptr;
        CHECK_CASE(c && c->resolved == callee_mb(site), row.callee);
        CHECK_CASE(c && !(c->attr & CATTR_TRIVIAL_CALLEE) == !(row.marks & CALL_TRIVIAL), row.callee);
    }
    for (const mlist *site = compile.minfo.callee_list; site && site->next; site = site->next) {
        const int bb = site->bb->bb_id, before = site->next->bb->bb_id;
        CHECK(before < bb || (before == bb && site->next->bcidx < site->bcidx));
    }
    char *text = nullptr;
    size_t size = 0;
    FILE *stream = open_memstream(&text, &size);
    dump_call_tree(&compile.minfo, stream);
    dump_mlist(compile.minfo.callee_list, stream);
    std::fclose(stream);
    CHECK(std::strstr(text, "  R [") && std::strstr(text, "getter ()I {CallSites}: "));
    CHECK(std::strstr(text, "run ()V {java/lang/Runnableintf_cb=java/lang/Runnable}: "));
    std::free(text);

    set_selection("CallSites", "plain", "OFF", nullptr, nullptr);
    find_call_sites(&compile.minfo, 0);
    CHECK(!call_of(compile.minfo, "plain") && call_of(compile.minfo, "raises"));
    set_selection(nullptr, nullptr, nullptr, nullptr, nullptr);
}

void security(ExecEnv *ee) {
    ClassClass *cb = host::find_class("CallSites", ee);
    const struct {
        const char *name, *signature;
        bool is_safe;
    } rows[] = {{"plain", "(I)I", true},
                {"callsPlain", "(I)I", true},
                {"recursive", "(I)I", true},
                {"dispatches", "(LCallSites;)I", false},
                {"callsDispatching", "(LCallSites;)I", false}};
    for (const auto &row : rows)
        CHECK_CASE(
            check_security_manager_mb(ee, host::find_method(cb, row.name, row.signature), 0) == row.is_safe,
            row.name);
}

int test(ExecEnv *ee) {
    trivial_types();
    calls(ee);
    security(ee);
    return finish();
}

}  // namespace

int main() { run_in_machine<test>(); }
