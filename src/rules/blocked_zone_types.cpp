/*
 * Gives each zone name a number from 1, its place in the list plus one, so numbers hold until the
 * list is cleared.
 */
#include "rules/blocked_zone_types.h"

#include <algorithm>
#include <string>
#include <vector>

#include "core/failure.h"
#include "core/text/text.h"

static constexpr size_t MaxZoneTypes = 32;
static std::vector<std::string> ZoneTypes;

int RegisterBlockedZoneType(std::string_view name) {
    auto known = std::ranges::find_if(ZoneTypes, [&](const std::string& type) { return EqualNoCase(type, name); });
    if (known != ZoneTypes.end()) return static_cast<int>(known - ZoneTypes.begin()) + 1;
    // Known names have returned already, so a full list still answers for them; only a 33rd name
    // is fatal.
    if (ZoneTypes.size() >= MaxZoneTypes)
        FatalError("%.*s - Too many Blocked Zone Types (max 32)\n", static_cast<int>(name.size()), name.data());
    ZoneTypes.emplace_back(name);
    return static_cast<int>(ZoneTypes.size());
}

void ClearBlockedZoneTypes() { ZoneTypes.clear(); }
const std::vector<std::string>& BlockedZoneTypes() { return ZoneTypes; }
