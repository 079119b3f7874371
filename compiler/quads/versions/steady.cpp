// Elements that stay the same while a loop runs.
//
//     for (j = 1; j < d[i].length; j++) d[i][j] = d[i - 1][j] + 1;
//
// The tests before a fast copy load them into new locals, so that a row counts like any array in a local, and
// a limit like any number. Where a load would raise an exception, they lead to the other copy: there it is
// raised in its turn, or not at all.

#include <algorithm>
#include <span>

#include "memory/pool.h"
#include "quads/common/common.h"
#include "quads/versions/versions.h"

static bool may_stay_the_same(const Round &round, const ArrayOrigins &origins, const cattr *load) {
    const ElementLoad element{Get_OPC(load), static_cast<uint8_t>(Get_TYPE(load)),
                              is_local_dunit(src1_cattr(load)) ? data_dunit(src1_cattr(load)) : -1};
    for (const bbattribute *bb : std::span(round.level->bb_table, round.level->n_bb))
        for (const cattr *c : operations(bb))
            if (changes_element(c, element, origins)) return false;
    return true;
}

void find_steady_loads(Round &round) {
    methodinformation *minfo = round.minfo;
    if (round.level->level > 0) return;  // inner loops load their own
    round.reads = wmem_new<SteadyRead>(minfo->wsid_local, MOST_STEADY);
    ArrayOrigins origins;
    bool casts = false;  // before the loop nobody knows yet that it is an array of arrays
    for (const bbattribute *bb : std::span(round.level->bb_table, round.level->n_bb))
        for (cattr *c : operations(bb)) {
            casts |= Get_OPC(c) == OPC_CHECKCAST || Get_OPC(c) == OPC_INSTANCEOF;
            const bool is_row = Get_OPC(c) == OPC_AALOAD;
            if ((!is_row && (Get_OPC(c) != OPC_IALOAD || Get_TYPE(c) != IALOAD_OP_I)) ||
                round.n_reads == MOST_STEADY)
                continue;
            if (!is_row && !origins.of) origins = find_array_origins(minfo);
            if (may_stay_the_same(round, origins, c)) round.reads[round.n_reads++].operation = c;
        }
    if (round.n_reads > 0 && (casts || !ends_by_itself(minfo, minfo->bb_table[round.level->ent])))
        round.n_reads = 0;
    round.steady = wmem_new<SteadyLoad>(minfo->wsid_local, round.n_reads + 1);
}

RoundValue steady_value(Round &round, const cattr *c, const RoundValue &array, const RoundValue &index) {
    constexpr RoundValue UNKNOWN{RoundValue::UNKNOWN};
    SteadyRead *read = std::find_if(round.reads, round.reads + round.n_reads,
                                    [c](const SteadyRead &r) { return r.operation == c; });
    if (read == round.reads + round.n_reads) return UNKNOWN;
    read->load = -1;
    const bool is_fixed = array.kind == RoundValue::SUM && array.local >= 0 && !round.changed[array.local] &&
                          index.kind == RoundValue::SUM && index.low == index.high &&
                          round.is_invariant(index);
    if (!is_fixed) return UNKNOWN;
    SteadyLoad *end = round.steady + round.n_steady;
    SteadyLoad *load = std::find_if(round.steady, end, [&](const SteadyLoad &l) {
        return Get_OPC(&l.model) == Get_OPC(c) && l.array == array && l.index == index;
    });
    if (load == end) *load = {*c, array, index}, ++round.n_steady;
    read->load = load - round.steady;
    return {RoundValue::SUM, round.first_steady + read->load};
}

bool use_steady(Demands &demands, int local) {
    const Round &round = *demands.round;
    const int load = local - round.first_steady;
    if (load < 0 || load >= round.n_steady || demands.loads(load)) return true;
    const SteadyLoad &l = round.steady[load];
    const Bound index = base_of(round, l.index);
    if (!not_negative(demands, index, l.index.low) ||
        !below(demands, index, l.index.low, {RoundValue::LENGTH, l.array.local}))
        return false;
    demands.steady[demands.n_steady++] = {load, demands.n};
    return true;
}

void keep_steady_loads(const Round &round, Demands &demands) {
    for (int i = 0; i < round.n_reads; ++i) {
        const Demands before = demands;
        if (round.reads[i].load >= 0 && !use_steady(demands, round.first_steady + round.reads[i].load))
            demands = before;
    }
}

void read_steady_locals(const Round &round, const Demands &demands) {
    for (int i = 0; i < round.n_reads; ++i) {
        const SteadyRead &read = round.reads[i];
        if (read.load < 0 || !demands.loads(read.load)) continue;
        cattr *c = read.operation;
        const QuadType type = Get_type_dunit(dest_cattr(c));
        make_copy(c, dunit{*dest_cattr(c)}, local_operand(round.first_steady + read.load, type), type);
    }
}
