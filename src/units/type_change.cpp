#include "net/unit_setting_messages.h"
#include "rules/unit_values.h"
#include "session/world_state.h"
#include "units/contact_schedule.h"
#include "units/contacts.h"
#include "units/motion.h"
#include "units/range_displays.h"
#include "units/supply.h"
#include "units/unit.h"
#include "units/weapon_choice.h"

static float Fraction(float value, float full) { return full > 0 ? value / full : full; }

void ChangeType(Unit& unit, UnitType* type) {
    unit.ModelInstance = nullptr;
    WeaponConfig* config = FindMatchingWeaponConfig(*type, unit.Owner, unit.ConfigUsed, unit.Missiles);
    float health = Fraction(unit.power, GetPower(*unit.Type, unit.Owner));
    float fuel = Fraction(unit.RangeLeft, GetRange(*unit.Type, unit.Owner));

    unit.Type = type;
    const WorldState* world = GetCurrentWorld();
    if (world && world->isHead) SendUnitChangeType(unit);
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
