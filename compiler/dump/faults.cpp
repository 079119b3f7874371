// Faults for tests.

#include "dump/dump.h"

#if KESTR_DEBUG
#include <algorithm>
#include <cstdlib>
#include <functional>
#include <string>

#include "memory/pool.h"
#include "trace/assert.h"

// The way in which the step fails at this level, or the empty text.
static std::string chosen_fault(const std::string &faults, const std::string &name, int level) {
    const std::string wanted = ',' + name + ':' + std::to_string(level) + ':';
    const std::string all = ',' + faults + ',';
    const size_t at = all.find(wanted);
    if (at == std::string::npos) return "";
    const size_t way = at + wanted.size();
    return all.substr(way, all.find(',', way) - way);
}

// About one step of each method fails: at level 2, at 2 and 1, or at all of them.
static std::string fault_of_method(const methodblock *mb, const std::string &name, int level) {
    static constexpr const char *ways[] = {"fail", "throw", "memory"};
    const int n = mb - mb->fb.clazz->methods;
    const size_t chance = std::hash<std::string>()(name + std::to_string(n)) / 16;
    const bool strikes = chance % 16 == 0 && level >= static_cast<int>(chance / 16 % 3);
    return strikes ? ways[chance / 48 % 3] : "";
}

bool survives_injected_fault(const methodinformation *minfo, const char *step, int level) {
    const char *faults = std::getenv("VORL_INJECT");
    if (!faults) return true;
    std::string name = step;
    std::replace(name.begin(), name.end(), ' ', '_');
    const std::string way = faults == std::string("all") ? fault_of_method(minfo->mb, name, level)
                                                         : chosen_fault(faults, name, level);
    if (way == "throw") throw AttemptAbandoned{"injected"};
    if (way == "memory") wmem_alloc(minfo->wsid, 0x7FFFFFFF);
    return way != "fail";
}
#else
bool survives_injected_fault(const methodinformation *, const char *, int) { return true; }
#endif
