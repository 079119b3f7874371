// Run-time tests and the stubs that they lead to.

#include "x86/throws.h"

#include "runtime/runtime.h"
#include "trace/trace.h"
#include "x86/emit.h"
#include "x86/instruction.h"
#include "x86/scope_map.h"
#include "x86/shared_stubs.h"
#include "x86/sp_map.h"

static constexpr struct Raiser {
    ExceptionCode code;
    RuntimeSlot slot;
    Reg parameter;
    const char *name;
} raisers[] = {
    {EXC_ABSTRACT_METHOD, ofs_exc_abstractmethod, ECX, "EXCEPTION_ABSTRACTMETHOD"},
    {EXC_ARRAY_INDEX, ofs_exc_array_outofbounds, EDX, "EXCEPTION_ARRAY_OUTOFBOUNDS"},
    {EXC_ARRAY_STORE, ofs_exc_arraystore, NO_REG, "EXCEPTION_ARRAYSTORE"},
    {EXC_UNSATISFIED_LINK, ofs_exc_linkerror, ECX, "EXCEPTION_LINKERROR"},
    {EXC_NULL_POINTER, ofs_exc_null_pointer, NO_REG, "EXCEPTION_NULL_POINTER"},
    {EXC_PENDING, ofs_exc_thrown, NO_REG, "EXCEPTION_THROWN"},
    {EXC_ARITHMETIC, ofs_exc_div0, NO_REG, "EXCEPTION_DIV0"},
    {EXC_NEGATIVE_ARRAY_SIZE, ofs_exc_negative_arraysize, NO_REG, "EXCEPTION_NEGATIVE_ARRAYSIZE"},
};

static const Raiser &raiser_of(uint32_t code) {
    for (const Raiser &r : raisers)
        if (r.code == code) return r;
    jit_assert(0);
}

void reset_throws(inst_attr *ia) {
    if (ia->pass == 1) ia->md.throws.n = 0;
    ia->md.n_throws = ia->md.throws_done = 0;
}

// The second pass finds in each record what the first decided for the same test.
static int next_record(instgenattribute_md &md) {
    if (md.n_throws == md.throws.n) md.throws.add();
    return md.n_throws++;
}

void gen_throw_if(inst_attr *ia, int cond, ExceptionCode code, throw_parameter parameter) {
    const int index = next_record(ia->md);
    throw_record &record = ia->md.throws[index];
    record.stub = {code, parameter, current_sp_offset_ia_md(ia), ia->md.place};
    if (is_CS_scope(ia)) record.is_short = false;  // the jump may move away from the stub
    gen_jcc_cs(ia, cond, ia->pass == 2 && record.is_short ? 1 : 2, index,
               parameter.is_register ? reg_mask(parameter.value) : 0);
}

// ================ Stubs

static void gen_stub(inst_attr *ia, const throw_stub &stub) {
    const Raiser &raiser = raiser_of(stub.code);
    continue_at_sp_offset(ia, stub.sp_offset);
    enter_place(ia, stub.place);
    if (raiser.parameter != NO_REG) {
        if (stub.parameter.is_register)
            _gen_move_gr_gr(ia, raiser.parameter, stub.parameter.value);
        else
            _gen_move_gr_i4(ia, raiser.parameter, stub.parameter.value);
    }
    _gen_call_runtime(ia, raiser.slot);
    print_codefile_ia(ia, "gen_test_and_throw_exception(2): %s\n", raiser.name);
}

// Where the code stands: bytes counted, or an address.
static uintptr_t position(const inst_attr *ia) {
    return ia->pass == 1 ? ia->byte_count : reinterpret_cast<uintptr_t>(ia->CP);
}

static void lead_to(const inst_attr *ia, throw_record &record, uintptr_t stub) {
    if (ia->pass == 1) {
        record.is_short = IS_IMM8(stub - record.patch);
    } else if (record.is_short) {
        const int distance = stub - (record.patch + 1);
        jit_assert(IS_IMM8(distance));
        *reinterpret_cast<uint8_t *>(record.patch) = distance;
    } else {
        const uint32_t distance = stub - (record.patch + 4);
        std::memcpy(reinterpret_cast<void *>(record.patch), &distance, 4);
    }
}

void gen_exception_jump_section(inst_attr *ia) {
    jit_assert(!is_CS_scope(ia));
    instgenattribute_md &md = ia->md;
    SharedStubs<throw_stub> stubs(ia->minfo->wsid, md.n_throws - md.throws_done);
    for (int i = md.throws_done; i < md.n_throws; ++i) {
        throw_record &record = md.throws[i];
        uintptr_t &address = stubs.of(record.stub, record.stub.place.line + record.stub.parameter.value);
        if (!address) {
            address = position(ia);
            gen_stub(ia, record.stub);
        }
        lead_to(ia, record, address);
    }
    md.throws_done = md.n_throws;
}

void gen_raise_object(inst_attr *ia) { gen_call_runtime(ia, ofs_athrow); }
