// Which loops exist twice: one without checks, and the loop as it was, a rare path, laid out last, which
// takes no registers from the fast one.

#include <algorithm>

#include "ir/block_numbers.h"
#include "memory/pool.h"
#include "quads/versions/versions.h"
#include "trace/trace.h"

namespace {

constexpr int MOST_OPERATIONS = 300;
constexpr int MOST_LOOPS = 64;     // of a method: the analysis of each takes tables of all blocks
constexpr int MOST_BLOCKS = 4000;  // a method that has more gets no further versions

// ================ What pays

bool is_branch(const SizeCheck &check) { return Get_OPC(check.operation) != OPC_SIZECHECK; }

// Branches that throw bound a counter, too, but must not prove each other: then all of them would go.
int prove_checks(Round &round, Demands &demands) {
    const int n_tests = round.n_tests;
    const ExitTest *throwing = std::stable_partition(round.tests, round.tests + n_tests,
                                                     [](const ExitTest &test) { return !test.throws; });
    int n_proved = 0;
    for (bool branches : {true, false}) {
        round.n_tests = branches ? throwing - round.tests : n_tests;
        for (SizeCheck *check = round.checks; check != round.checks + round.n_checks; ++check)
            if (is_branch(*check) == branches)
                n_proved += check->is_proved = demand_check(round, *check, demands);
    }
    return n_proved;
}

void drop_check(methodinformation *minfo, const SizeCheck &check) {
    if (!is_branch(check)) return remove_record(check.operation);
    remove_edge(minfo, const_cast<bbattribute *>(check.bb), throwing_side(minfo, check.bb));
}

// The tests before it would cost more than the checks in a few rounds.
bool is_short(const Round &round) {
    constexpr int FEW_ROUNDS = 4;
    return std::any_of(round.tests, round.tests + round.n_tests, [&](const ExitTest &test) {
        if (test.compared.kind != RoundValue::SUM || test.compared.local < 0 || !test.limit.is_constant())
            return false;
        const RoundValue &start = round.start[test.compared.local], &end = round.end[test.compared.local];
        return start.is_constant() && end.kind == RoundValue::SUM && end.local == test.compared.local &&
               std::abs(test.limit.low - start.low) <= FEW_ROUNDS * std::abs(end.low);
    });
}

// ================ Traces

void print_value(FILE *il, const RoundValue &value) {
    if (value.kind == RoundValue::LENGTH) return print_file(il, "length of %d", value.local);
    for (int16_t term : value.terms)
        if (term) print_file(il, "%sL%d ", term < 0 ? "- " : "+ ", std::abs(term) - 1);
    if (value.kind != RoundValue::SUM && value.kind != RoundValue::MIXED) return print_file(il, "?");
    if (value.local >= 0) print_file(il, "L%d + ", value.local);
    print_file(il, value.low == value.high ? "%d" : "%d..%d", value.low, value.high);
}

void print_title(const methodinformation *minfo, const char *what) {
    const fieldblock &fb = minfo->mb->fb;
    print_file(minfo->il_file, "\nmmmmm %s Versioned Loop for Loop Range (%s %s {%s}) mmmmmmmm\n", what,
               fb.clazz->name, fb.name, fb.signature);
}

void print_analysis(const Round &round, const Demands &demands) {
    FILE *il = round.minfo->il_file;
    if (!il) return;
    print_title(round.minfo, "Analysys of");
    for (int i = 0; i < round.n_tests; ++i) {
        const ExitTest &test = round.tests[i];
        print_file(il, "  goes on at %d while ", test.bb->bb_id);
        print_value(il, test.compared);
        print_file(il, " [%d] ", test.kind);
        print_value(il, test.limit);
        print_file(il, "\n");
    }
    for (int i = 0; i < round.n_checks; ++i) {
        const SizeCheck &check = round.checks[i];
        print_file(il, "  checks at %d: ", check.bb->bb_id);
        print_value(il, check.index);
        print_file(il, " below ");
        print_value(il, check.length);
        print_file(il, check.is_proved ? "  proved\n" : "\n");
    }
    for (int i = 0; i < demands.n; ++i) {
        const Demand &d = demands.list[i];
        print_file(il, "  asks for ");
        print_value(il, d.base);
        print_file(il, " + %lld ", static_cast<long long>(d.offset));
        if (d.kind == Demand::NOT_NEGATIVE) print_file(il, ">= 0");
        if (d.kind == Demand::BELOW_LENGTH) print_file(il, "< "), print_value(il, d.length);
        print_file(il, "\n");
    }
    for (int i = 0; i < demands.n_steady; ++i) {
        const int load = demands.steady[i].load;
        print_file(il, "  loads L%d: element ", round.first_steady + load);
        print_value(il, round.steady[load].index);
        print_file(il, " of %d\n", round.steady[load].array.local);
    }
    for (int i = 0; i < demands.n_spans; ++i) {
        const Span &span = demands.spans[i];
        print_file(il, "  asks for room from ");
        print_value(il, span.first);
        print_file(il, " below "), print_value(il, span.length);
        if (span.counter >= 0) print_file(il, " while L%d gets %d beyond ", span.counter, span.further);
        if (span.counter >= 0) print_value(il, span.limit);
        print_file(il, "\n");
    }
}

// ================ Two loops

void make_versions(const Round &round, const Demands &demands) {
    methodinformation *minfo = round.minfo;
    const loopattribute *level = round.level;
    const int entry = level->ent, n_old = minfo->n_bb - 1;
    const auto drop_checks = [&] {
        for (SizeCheck *check = round.checks; check != round.checks + round.n_checks; ++check)
            if (check->is_proved) drop_check(minfo, *check);
    };
    if (demands.is_empty()) return drop_checks();  // they hold always
    if (demands.n_steady > 0) minfo->nlocals += round.n_steady;
    const int copies = copy_as_rare_path(minfo, level);
    const int otherwise =
        copies +
        (std::find(level->bb_table, level->bb_table + level->n_bb, level->bwd_entry) - level->bb_table);
    const int tests = write_tests(round, demands, otherwise);
    for (int i = 1; i < n_old; ++i)
        if (!round.holds[i] && !Is_unreach_bbattr(minfo->bb_table[i]))
            redirect_edges(minfo->bb_table[i], entry, tests);
    add_cins_list(minfo, level->top_index, tests, minfo->n_bb - 2, 1);
    drop_checks();
    read_steady_locals(round, demands);
}

}  // namespace

bool is_versionable(const loopinformation *loop) {
    if (!Is_valid_loop(loop) || Is_attr_linfo(loop, LOOPINFO_NOT_OPTIMISABLE | LOOPINFO_ORIGINAL_VERSION))
        return false;
    const loopattribute *level = loop->inner[0];
    int n_operations = 0;
    for (int i = 0; i < level->n_bb; ++i) {
        const bbattribute *bb = level->bb_table[i];
        if (bb->attr2 & (BBATTR2_TRANSFER_TARGET | BBATTR2_TRANSFER_JUMP)) return false;
        n_operations += bb->n_code;
    }
    return n_operations <= MOST_OPERATIONS && !(level->bwd_entry->attr2 & BBATTR2_RARE_PATH);
}

static bool has_calls(const loopattribute *level) {
    return std::any_of(level->bb_table, level->bb_table + level->n_bb, [](const bbattribute *bb) {
        return std::any_of(bb->code, bb->code + bb->n_code, Is_invoke_cattr);
    });
}

bool has_only_checks(const methodinformation *minfo, const loopattribute *level) {
    if (has_calls(level)) return false;
    bool found = false;
    for (int i = 0; i < level->n_bb; ++i) {
        for (const cattr *c : operations(level->bb_table[i])) found |= Get_OPC(c) == OPC_SIZECHECK;
        found |= throwing_side(minfo, level->bb_table[i]) >= 0;
    }
    return found;
}

int version_loops(methodinformation *minfo, dfq_attr *dfq) {
    // Versions are a part of what is done to whole loops, which is a part of the loop optimiser.
    for (OptionA off : {A_NLOOPVERSIONING, A_NINDUCTIONANA, A_NLOOPCOMMONING, A_NCOMMONING})
        if (is_set(minfo, off)) return 0;
    dominators dominated{};
    bool changed = false;
    for (int i = 0; i < minfo->n_loops; ++i) {
        const loopinformation *loop = minfo->loop_table[i];
        if (minfo->n_bb > MOST_BLOCKS) break;
        if (!is_versionable(loop) || has_calls(loop->inner[0])) continue;
        if (!has_only_checks(minfo, loop->inner[0]) &&
            (minfo->n_loops > MOST_LOOPS || !may_go_in_groups(loop->inner[0])))
            continue;
        if (!dominated.first) dominated = find_dominators(minfo);
        const WorkScope analysis(minfo->wsid_local);
        Round round{};
        round.minfo = minfo;
        round.level = loop->inner[0];
        round.dominated = &dominated;
        print_title(minfo, "Init of");
        if (!analyse_round(round) || is_short(round)) continue;
        Demands demands{};
        demands.round = &round;
        const int n_proved = prove_checks(round, demands);
        Fill fill = find_fill(round);
        if (fill.store && !below(demands, start_of(round, fill.counter), 0, fill.limit)) fill = {};
        if (n_proved > 0) find_sums(round, demands), keep_steady_loads(round, demands);
        print_analysis(round, demands);
        const RoundGroup group = fill.store ? RoundGroup{} : find_group(round);
        if (n_proved == 0 && !group.test) continue;
        if (n_proved > 0) make_versions(round, demands);
        if (fill.store) write_fill(round, fill);
        if (group.test) write_group(round, group);
        print_title(minfo, "CFG Restruct");
        changed = true;
    }
    if (!changed) return 0;
    order_blocks_anew(minfo, dfq);
    dfq->flags |= DFQ_NULLCHECKS | DFQ_DEAD_STORES;  // the tests know more, lengths are not needed any more
    return 0;
}
