// Patch sites: one instruction that does nothing, or tests the receiver for null, and becomes a jump.
//
// The jump leads to code that makes the general call. Other threads may be running the site.

#include <cstring>
#include <span>

#include "hierarchy/records.h"
#include "trace/trace.h"

void cha_patch_code(const cha_codeinfo &site, const methodblock *callee) {
    const fieldblock &fb = callee->fb;
    print_genfile("JIT CHA: patch addr=%08x, overriden mtd= %s.%s%s\n",
                  static_cast<unsigned>(reinterpret_cast<uintptr_t>(site.addr)), fb.clazz->name, fb.name,
                  fb.signature);
    uint8_t jump[PATCH_SIZE] = {0xE9};
    const int32_t distance = site.target - (site.addr + PATCH_SIZE);
    std::memcpy(jump + 1, &distance, 4);
    replace_running_code(site.addr, jump, sizeof jump);
}

static bool is_still_bound(const patch_site &site) {
    int n_impl;
    return site.is_interface ? IsDirectBindIntf(nullptr, site.callee, &n_impl) != nullptr
                             : IsDirectBind(nullptr, site.callee) == site.callee;
}

void install_patch_sites(const patch_sites *sites, const methodblock *mb, const char *start) {
    if (!sites) return;
    MonitorGuard guard(cha_lock);
    for (const patch_site &site : std::span(sites->sites, sites->n)) {
        const cha_codeinfo info = {site.address, site.target, mb, start};
        if (!is_still_bound(site) || !cha_register_codeinfo(site.callee, info))
            cha_patch_code(info, site.callee);
    }
}
