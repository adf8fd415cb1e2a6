#include "rules/units/unit_type.h"
#include "units/hosting/supply.h"
#include "units/unit.h"
#include "units/unit_place.h"

bool CanReachWeaponStockpile(const Unit& unit) {
    if (unit.Type->CanAccessWeaponStockpile) return true;
    return unit.Type->UnitClass <= SubwaterClass && IsInSupplyArea(unit);
}
