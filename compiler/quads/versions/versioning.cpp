// Which loops exist twice: one without checks, and the loop as it was, a rare path, laid out last, which
// takes no registers from the fast one.

#include <algorithm>

#include "dump/dump.h"
#include "ir/block_numbers.h"
#include "memory/pool.h"
#include "quads/versions/versions.h"
#include "trace/trace.h"

namespace {

constexpr int MOST_OPERATIONS = 300;
constexpr int MOST_LOOPS = 64;     // of a method: the analysis of each takes tables of all blocks
constexpr int MOST_BLOCKS = 4000;  // a method that has more gets no further versions
constexpr int MOST_LEVELS = 4;     // of a nest: the copy of each one holds those of all inside

// ================ What pays

bool is_branch(const SizeCheck &check) { return Get_OPC(check.operation) != OPC_SIZECHECK; }

bool asks_for_more(const Demands &demands, const Demands &before) {
    return demands.n != before.n || demands.n_spans != before.n_spans ||
           demands.n_steady != before.n_steady ||
           !std::equal(demands.list, demands.list + demands.n, before.list) ||
           !std::equal(demands.spans, demands.spans + demands.n_spans, before.spans);
}

// Tests for a check that is rarely met might fail where it never would, and spoil a whole nest. So around
// inner loops, a check that is neither in each round nor before the inner one must follow from what is asked
// for already.
bool prove_check(const Round &round, const SizeCheck &check, Demands &demands) {
    const int level = round.level->level;
    if (level == 0 || is_in_each_round(round, check.bb) ||
        round.dominated->dominates(check.bb->bb_id, round.loop->inner[level - 1]->ent))
        return demand_check(round, check, demands);
    const Demands before = demands;
    if (demand_check(round, check, demands) && !asks_for_more(demands, before)) return true;
    demands = before;
    return false;
}

// Branches that throw bound a counter, too, but must not prove each other: then all of them would go.
int prove_checks(Round &round, Demands &demands) {
    const int n_tests = round.n_tests;
    int n_proved = 0;
    for (bool branches : {true, false}) {
        round.n_tests = branches ? round.n_plain_tests : n_tests;
        for (SizeCheck *check = round.checks; check != round.checks + round.n_checks; ++check)
            if (is_branch(*check) == branches && !check->is_proved)
                n_proved += check->is_proved = prove_check(round, *check, demands);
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
    print_file(il, "  level %d, from block %d\n", round.level->level, round.level->ent);
    for (int i = 0; i < round.n_tests; ++i) {
        const ExitTest &test = round.tests[i];
        print_file(il, "  goes on at %d while ", test.bb->bb_id);
        print_value(il, test.compared);
        print_file(il, " %s ", compare_sign(test.kind));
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
        print_file(il, d.is_known ? "  known around\n" : "\n");
    }
    for (int i = 0; i < demands.n_steady; ++i) {
        const int load = demands.steady[i].load;
        print_file(il, "  loads L%d: element ", round.first_steady + load);
        print_value(il, round.steady[load].index);
        print_file(il, " of %d\n", round.steady[load].array.local);
    }
    for (int i = 0; i < demands.n_sums; ++i) print_file(il, "  adds to L%d once\n", demands.sums[i].local);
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

// A level that is to exist twice, and the one around it.
struct Version {
    Round round;
    Demands demands;
    Fill fill;
    RoundGroup group;
    int tests, otherwise;  // their first block, and where they lead when one fails; 0: there are none
    int entry;             // behind the tests
    Version *around;
};

// All ways to the loop lead to its tests from now on.
void lead_through(const Version &version, int tests) {
    const Round &round = version.round;
    methodinformation *minfo = round.minfo;
    for (int i = 1; i < round.n_blocks; ++i)
        if (!round.holds[i] && !Is_unreach_bbattr(minfo->bb_table[i]))
            redirect_edges(minfo->bb_table[i], version.tests ? version.tests : round.level->ent, tests);
}

// Blocks that came since the analysis belong to inner loops.
void make_version(Version &version) {
    const Round &round = version.round;
    methodinformation *minfo = round.minfo;
    const loopattribute *level = round.level;
    if (!version.demands.is_empty()) {
        const int copies = copy_as_rare_path(minfo, level, round.n_blocks);
        version.otherwise =
            copies +
            (std::find(level->bb_table, level->bb_table + level->n_bb, level->bwd_entry) - level->bb_table);
        const int tests = write_tests(round, version.demands, version.otherwise, true);
        lead_through(version, tests);
        version.tests = tests;
    }
    for (SizeCheck *check = round.checks; check != round.checks + round.n_checks; ++check)
        if (check->is_proved) drop_check(minfo, *check);
    read_steady_locals(round, version.demands);
    version.entry = level->ent;
    if (version.fill.store) write_fill(round, version.fill);
    if (version.group.test) version.entry = write_group(round, version.group);
}

// The copy of a loop around another one keeps all tests. Where its own tests hold, the inner loop makes
// fewer.
void make_versions(Version &version) {
    make_version(version);
    if (!version.around) return;
    make_versions(*version.around);
    if (!version.tests) return;
    methodinformation *minfo = version.round.minfo;
    const int entry = version.round.level->ent, first_new = minfo->n_bb - 1;
    const int tests = write_tests(version.round, version.demands, version.otherwise, false);
    for (int i = first_new; i < minfo->n_bb - 1; ++i)
        redirect_edges(minfo->bb_table[i], entry, version.entry);
    lead_through(version, tests == entry ? version.entry : tests);
}

}  // namespace

bool is_versionable(const loopinformation *loop, int i) {
    if (!Is_valid_loop(loop)) return false;
    const loopattribute *level = loop->inner[i];
    int n_operations = 0;
    for (int i = 0; i < level->n_bb; ++i) n_operations += level->bb_table[i]->n_code;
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

// What holds in the level around a loop, and those around that; null: nothing does.
static Version *ask_around(Version &inside) {
    const loopinformation *loop = inside.round.loop;
    const int i = inside.round.level->level + 1;
    if (i == loop->nest_level || i == MOST_LEVELS || !is_versionable(loop, i) || has_calls(loop->inner[i]))
        return nullptr;
    methodinformation *minfo = inside.round.minfo;
    auto *version = wmem_new<Version>(minfo->wsid_local);
    Round &round = version->round;
    Demands &demands = version->demands;
    round.minfo = minfo;
    round.loop = loop;
    round.level = loop->inner[i];
    round.dominated = inside.round.dominated;
    if (!analyse_round(round) || is_short(round)) return nullptr;
    demands.round = &round;
    int n_proved = prove_checks(round, demands);
    n_proved += demand_inside(round, inside.round, inside.demands, demands);
    n_proved += prove_checks(round, demands);
    if (n_proved == 0) return nullptr;
    find_sums(round, demands);
    version->around = ask_around(*version);
    print_analysis(round, demands);
    return version;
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
        if (!is_versionable(loop, 0) || has_calls(loop->inner[0])) continue;
        if (!has_only_checks(minfo, loop->inner[0]) &&
            (minfo->n_loops > MOST_LOOPS || !may_go_in_groups(loop->inner[0])))
            continue;
        if (!dominated.first) dominated = find_dominators(minfo);
        const WorkScope analysis(minfo->wsid_local);
        Version &version = *wmem_new<Version>(minfo->wsid_local);
        Round &round = version.round;
        round.minfo = minfo;
        round.loop = loop;
        round.level = loop->inner[0];
        round.dominated = &dominated;
        print_title(minfo, "Init of");
        if (!analyse_round(round) || is_short(round)) continue;
        Demands &demands = version.demands;
        demands.round = &round;
        const int n_proved = prove_checks(round, demands);
        Fill &fill = version.fill = find_fill(round);
        if (fill.store && !below(demands, start_of(round, fill.counter), 0, fill.limit)) fill = {};
        find_sums(round, demands);
        if (n_proved > 0)
            keep_steady_loads(round, demands);
        else if (demands.n + demands.n_steady > 0)  // sums alone are not worth tests and a second loop
            demands.n = demands.n_steady = demands.n_sums = 0;
        if (demands.n_steady > 0) minfo->nlocals += round.n_steady;
        version.around = ask_around(version);
        print_analysis(round, demands);
        if (!fill.store) version.group = find_group(round);
        if (demands.is_empty() && n_proved == 0 && !version.group.test && !version.around) continue;
        make_versions(version);
        print_title(minfo, "CFG Restruct");
        changed = true;
    }
    if (!changed) return 0;
    order_blocks_anew(minfo, dfq);
    dfq->flags |= DFQ_NULLCHECKS | DFQ_DEAD_STORES;  // the tests know more, lengths are not needed any more
    return 0;
}
