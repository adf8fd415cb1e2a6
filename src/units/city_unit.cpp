/*
 * Makes the unit that stands for a city, under the city's own UID and with a pointer back to it;
 * the caller owns it until FreeUnit.
 */
#include "units/city_unit.h"

#include "rules/unit_type.h"
#include "units/unit.h"
#include "units/unit_life.h"
#include "world/city.h"

Unit* NewCityUnit(City& city, bool headWorld) {
    Unit* unit = new Unit;
    unit->UID = city.UID;
    unit->Type = CityUnitType;
    unit->City = &city;
    unit->Position = city.Position;
    unit->Owner = city.Owner;
    unit->MadeInHeadWorld = headWorld;
    unit->power = 1;
    unit->OnMap = true;
    return unit;
}

void FreeUnit(Unit* unit) { delete unit; }
