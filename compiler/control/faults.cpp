// Faults for tests.

#include "control/driver.h"

#if KESTR_DEBUG
#include <cstdlib>
#include <string>

#include "memory/pool.h"
#include "trace/assert.h"

// The way in which the pass fails at this level, or the empty text.
static std::string chosen_fault(const std::string &faults, const Pass &pass, int level) {
    const std::string wanted = ',' + std::string(pass.name) + ':' + std::to_string(level) + ':';
    const std::string all = ',' + faults + ',';
    const size_t at = all.find(wanted);
    if (at == std::string::npos) return "";
    const size_t way = at + wanted.size();
    return all.substr(way, all.find(',', way) - way);
}

// The pass fails at level 2, at 2 and 1, or at all of them.
static std::string fault_of_method(const methodblock *mb, const Pass &pass, int level) {
    static constexpr const char *ways[] = {"fail", "throw", "memory"};
    const int n_passes = compile_passes.size(), n = mb - mb->fb.clazz->methods;
    const bool strikes = &pass == &compile_passes[n % n_passes] && level >= n / n_passes / 3 % 3;
    return strikes ? ways[n / n_passes % 3] : "";
}

bool survives_injected_fault(const Pass &pass, Attempt &a) {
    const char *faults = std::getenv("VORL_INJECT");
    if (!faults) return true;
    const std::string way = faults == std::string("all") ? fault_of_method(a.minfo->mb, pass, a.level)
                                                         : chosen_fault(faults, pass, a.level);
    if (way == "throw") throw AttemptAbandoned{"injected"};
    if (way == "memory") wmem_alloc_slow(a.minfo->wsid, 0x7FFFFFFF);
    return way != "fail";
}
#else
bool survives_injected_fault(const Pass &, Attempt &) { return true; }
#endif
