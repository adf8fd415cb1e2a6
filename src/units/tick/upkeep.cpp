#include <algorithm>

#include "core/threads/world_slot.h"
#include "rules/missiles/values.h"
#include "rules/units/unit_type.h"
#include "state/units/unit.h"
#include "units/combat/weapon_choice.h"
#include "units/hosting/supply.h"

// Whether something that must be built is left to fire.

static bool IsLoaded(const Unit& unit, const MissileType* type) {
    return std::ranges::any_of(unit.Missiles,
                               [&](const MissileLoadEntry& entry) { return entry.type == type && entry.Count > 0; });
}

bool IsOutOfWeapons(const Unit& unit, bool currentConfigOnly) {
    bool any = false, listed = false;
    for (const WeaponConfig& config : unit.Type->WeaponConfigs) {
        if (currentConfigOnly && &config != unit.ConfigUsed) continue;
        if (!IsAvailableToPlayer(config, unit.Owner)) continue;
        for (const MissileLoadEntry& entry : GetMissilesForUnit(config, unit)) {
            listed = true;
            if (!IsMissileTypeAvailable(*entry.type, unit.Owner) ||
                GetProjectedValue(*entry.type, ProductionCostProperty, unit.Owner) <= 0)
                continue;
            if (IsLoaded(unit, entry.type)) return false;
            any = true;
        }
    }
    return any || (currentConfigOnly && !listed);
}

void RefreshDepotStock(Unit& unit) {
    if (unit.State & WaitsForMissiles) OrderMissingMissiles(unit, true);
}

void RefreshHostedIfCarrier(Unit& unit) {
    if (unit.State & WaitsForGuests) FillHostFromReserve(unit);
}
