/*
 * Numbers the names of blocked zone types from 1 in the order they are first registered. A known
 * name gets its old number back, and a 33rd name ends in a fatal error.
 */
#include "ai/blocked_zones.h"

#include <algorithm>
#include <string>
#include <vector>

#include "core/failure.h"

namespace {
constexpr size_t MaxZoneTypes = 32;
std::vector<std::string> zoneTypes;
}  // namespace

int RegisterBlockedZoneType(std::string_view name) {
    auto known = std::find(zoneTypes.begin(), zoneTypes.end(), name);
    if (known != zoneTypes.end()) return static_cast<int>(known - zoneTypes.begin()) + 1;
    if (zoneTypes.size() >= MaxZoneTypes)
        FatalError("%.*s - Too many Blocked Zone Types (max 32)\n", static_cast<int>(name.size()), name.data());
    zoneTypes.emplace_back(name);
    return static_cast<int>(zoneTypes.size());
}

// Numbering starts again at 1 afterwards, so numbers handed out before must not be kept.
void ClearBlockedZoneTypes() { zoneTypes.clear(); }
