/*
 * Decides whether a unit may draw on the nation's weapon stockpile and choose another load. Each
 * question comes in two forms: a strict one about the present, and a lenient one that also accepts
 * the unit's top carrier and a position slightly in the past. Both load checks first need access
 * to the stockpile, then ask for supplies when a config of the type holds missiles that cost
 * nothing.
 */
#include <algorithm>

#include "core/threads/world_slot.h"
#include "rules/missiles/values.h"
#include "rules/units/unit_type.h"
#include "rules/units/values.h"
#include "rules/weapons/weapon_config.h"
#include "state/map/map_struct.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/hosting/hosting.h"
#include "units/hosting/supply.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"

// Their weapons aren't built, so another load would bring new ones out of nothing.
static bool ChoosesAmongAmmunition(const Unit& unit) {
    return std::ranges::any_of(unit.Type->WeaponConfigs, [&](const WeaponConfig& config) {
        return std::ranges::any_of(GetMissilesForUnit(config, unit),
                                   [&](const MissileLoadEntry& weapon) { return !IsCostly(*weapon.type, unit.Owner); });
    });
}

// Now or a moment ago.
static bool CouldBeSupplied(const Unit& carrier) {
    if (IsInSupplyArea(carrier)) return true;
    constexpr float moment = 200 * TickTime;
    const float way = GetSpeedForUnit(*carrier.Type, carrier) * moment * RadiansPerKm;
    // The negative angle turns the position back along its heading, to where the carrier was 200
    // ticks ago if it held course and speed.
    const GlobePoint before(RotateVec3Copy(carrier.Position.vector, carrier.HeadingNormal, -way));
    return IsSupplied(carrier.Owner, before);
}

bool CanReachWeaponStockpile(const Unit& unit) {
    if (unit.Type->CanAccessWeaponStockpile) return true;
    return unit.Type->UnitClass <= SubwaterClass && IsInSupplyArea(unit);
}

bool CouldReachWeaponStockpile(const Unit& unit) {
    // In flight neither a carrier nor nearby supplies count, just the type's own access.
    if (IsInFlight(unit)) return unit.Type->CanAccessWeaponStockpile;
    const Unit& carrier = GetTopCarrier(unit);
    return unit.Type->CanAccessWeaponStockpile || carrier.Type->CanAccessWeaponStockpile || CouldBeSupplied(carrier);
}

bool CanChooseLoad(const Unit& unit) {
    return CanReachWeaponStockpile(unit) && (IsInSupplyArea(unit) || !ChoosesAmongAmmunition(unit));
}

bool CouldChooseLoad(const Unit& unit) {
    return CouldReachWeaponStockpile(unit) && (!ChoosesAmongAmmunition(unit) || CouldBeSupplied(GetTopCarrier(unit)));
}
