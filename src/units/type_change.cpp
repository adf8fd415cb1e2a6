#include "net/messages/unit_settings.h"
#include "rules/units/values.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/combat/weapon_choice.h"
#include "units/contacts/contacts.h"
#include "units/contacts/schedule.h"
#include "units/hosting/hosting.h"
#include "units/hosting/supply.h"
#include "units/movement/motion.h"
#include "units/ranges/rings.h"
#include "units/units_on_map.h"

static float Fraction(float value, float full) { return full > 0 ? value / full : full; }

void ChangeType(Unit& unit, UnitType* type) {
    unit.ModelInstance = nullptr;
    WeaponConfig* config = FindMatchingWeaponConfig(*type, unit.Owner, unit.ConfigUsed, unit.Missiles);
    float health = Fraction(unit.power, GetPower(*unit.Type, unit.Owner));
    float fuel = Fraction(unit.RangeLeft, GetRange(*unit.Type, unit.Owner));

    unit.Type = type;
    ForgetOwnedUnits();
    const WorldState* world = GetCurrentWorld();
    if (world && world->isHead) Tell(TurnIntoType{&unit, unit.Type});
    unit.power = health * GetPower(*type, unit.Owner);
    unit.RangeLeft = fuel * GetRange(*type, unit.Owner);
    if (config) {
        unit.ConfigUsed = config;
        unit.ChosenConfig = nullptr;
        if (CanReachWeaponStockpile(unit)) RefillWeapons(unit, false);
        RebuildWeaponRangeDisplay(unit);
    } else {
        SetWeaponConfig(unit, GetPreferredWeaponConfig(*type, unit.Owner, nullptr), true, true);
    }
    RebuildRangeDisplays(unit);
    ResetContacts(unit);
    if (!unit.MadeInHeadWorld) ForgetCoverageEntries(unit);
}
