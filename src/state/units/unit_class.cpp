#include "state/units/unit_class.h"

#include "core/text/parser.h"

static const char* const ClassNames[UnitClassCount] = {
    "Ground",      "Naval",           "Subwater",  "Airborne", "Missile",
    "HighMissile", "SubwaterMissile", "Satellite", "City",     "AbstractPosition",
};

int FindUnitClassByName(std::string_view name) {
    for (int i = 0; i < UnitClassCount; i++)
        if (name == ClassNames[i]) return i;
    return -1;
}

const char* GetUnitClassName(int unitClass) { return ClassNames[unitClass]; }

std::span<const char* const> MakeUnitClassNameList() { return ClassNames; }

void RegisterUnitClassConstants(Parser& reader) {
    for (int i = 0; i < UnitClassCount; i++) reader.AddConstant(ClassNames[i], i);
    reader.AddConstant("VirtualCity", CityClass);
}
