// Faults for tests.

#include "control/driver.h"

#if KESTR_DEBUG
#include <cstdlib>
#include <cstring>
#include <string>

#include "memory/pool.h"
#include "trace/assert.h"

bool survives_injected_fault(const Pass &pass, Attempt &a) {
    const char *faults = std::getenv("VORL_INJECT");
    if (!faults) return true;
    std::string wanted = ',' + std::string(pass.name) + ':' + std::to_string(a.level) + ':';
    std::string all = ',' + std::string(faults) + ',';
    size_t at = all.find(wanted);
    if (at == std::string::npos) return true;
    std::string way = all.substr(at + wanted.size(), all.find(',', at + 1) - at - wanted.size());
    if (way == "throw") throw AttemptAbandoned{"injected"};
    if (way == "memory") wmem_alloc_slow(a.minfo->wsid, 0x7FFFFFFF);
    return way != "fail";
}
#else
bool survives_injected_fault(const Pass &, Attempt &) { return true; }
#endif
