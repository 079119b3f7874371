// Failed run-time tests reach their stubs, and the map of esp tells where esp stands there.

#include "codegen_context.h"
#include "runtime/runtime.h"
#include "unit.h"

// Where the near or short jump whose displacement the record holds leads to.
static const uint8_t *target_of(const throw_record &record) {
    const uint8_t *field = reinterpret_cast<const uint8_t *>(record.patch);
    int32_t near;
    std::memcpy(&near, field, 4);
    return record.is_short ? field + 1 + static_cast<int8_t>(*field) : field + 4 + near;
}

static const void *called_at(const uint8_t *call) {
    int32_t displacement;
    std::memcpy(&displacement, call + 1, 4);
    return call[0] == 0xE8 ? call + 5 + displacement : nullptr;
}

// The offset of esp that the packed map gives for a place in the code.
static int sp_offset_at(const sp_ofs_info *map, uint32_t place) {
    const uint8_t *code = reinterpret_cast<const uint8_t *>(map + 1),
                  *sp = static_cast<const uint8_t *>(map->sp_offset_table);
    const int n = (sp - code) / map->code_offset_type;
    int words = 0;
    for (int i = 0; i < n; ++i) {
        uint32_t offset = 0, value = 0;
        std::memcpy(&offset, code + i * map->code_offset_type, map->code_offset_type);
        std::memcpy(&value, sp + i * map->sp_offset_type, map->sp_offset_type);
        if (offset <= place) words = value;
    }
    return -4 * words;
}

// Tests: null, null again, null with a word more on the stack, two indexes, a constant one. `distance` bytes
// lie between them and the stubs.
static void emit(inst_attr *ia, int pass, int distance) {
    reset_throws(ia);
    _gen_ARITHMETIC_gr_i4(ia, gen_sub, ESP, 1000, SZ_DWORD);
    gen_throw_if(ia, JMP_EQ, EXC_NULL_POINTER);
    gen_throw_if(ia, JMP_EQ, EXC_NULL_POINTER);
    _gen_push_gr(ia, EAX);
    gen_throw_if(ia, JMP_EQ, EXC_NULL_POINTER);
    _gen_pop_gr(ia, EAX);
    gen_throw_if(ia, JMP_BE, EXC_ARRAY_INDEX, in_register(ECX));
    gen_throw_if(ia, JMP_BE, EXC_ARRAY_INDEX, in_register(EDX));
    gen_throw_if(ia, JMP_BE, EXC_ARRAY_INDEX, constant_parameter(7));
    _gen_nop_padding(ia, distance);
    gen_exception_jump_section(ia);
    if (pass == 2) create_sp(ia, ia->minfo, ia->CP - ia->md.code_start);
}

static void tests_lead_to_their_raisers(int distance, bool is_short) {
    codegen_context c;
    committed_code *record = static_cast<committed_code *>(
        alloc_committed_memory(&c.minfo.committed_chain, sizeof(committed_code)));
    CHECK(record != nullptr);
    for (int pass : {1, 2}) {
        c.start_pass(pass);
        emit(&c.ia, pass, distance);
    }
    CHECK(c.ia.CP - c.code <= c.ia.byte_count);

    const auto &throws = c.ia.md.throws;
    const uint8_t *stubs[6];
    for (int i = 0; i < 6; ++i) stubs[i] = target_of(throws.records[i]);
    CHECK(throws.records[5].is_short == is_short);
    const void *const *routines = get_ofs_table();
    CHECK(stubs[0] == stubs[1] && stubs[0] != stubs[2]);
    CHECK(called_at(stubs[0]) == routines[ofs_exc_null_pointer] &&
          called_at(stubs[2]) == routines[ofs_exc_null_pointer]);
    CHECK(stubs[3][0] == 0x8B && stubs[3][1] == 0xD1 &&
          called_at(stubs[3] + 2) == routines[ofs_exc_array_outofbounds]);
    CHECK(called_at(stubs[4]) == routines[ofs_exc_array_outofbounds]);  // the index is where it must be
    CHECK(stubs[5][0] == 0xBA && stubs[5][1] == 7 &&
          called_at(stubs[5] + 5) == routines[ofs_exc_array_outofbounds]);

    const sp_ofs_info *map = c.machine.frame.sp_map;
    if (!CHECK(map != nullptr)) return;
    CHECK(map->code_offset_type == (distance > 0xFFFF ? 4 : distance > 100 ? 2 : 1));
    CHECK(sp_offset_at(map, 0) == 0 && sp_offset_at(map, stubs[0] - c.code) == -1000);
    CHECK(sp_offset_at(map, stubs[2] - c.code) == -1004 && sp_offset_at(map, stubs[3] - c.code) == -1000);
}

static void unmoved_esp_has_no_map() {
    codegen_context c;
    c.start_pass(2);
    _gen_ret(&c.ia);
    create_sp(&c.ia, &c.minfo, 1);
    CHECK(c.machine.frame.sp_map == nullptr);
}

int main() {
    tests_lead_to_their_raisers(0, true);
    tests_lead_to_their_raisers(1000, false);
    tests_lead_to_their_raisers(70000, false);
    unmoved_esp_has_no_map();
    return finish();
}
