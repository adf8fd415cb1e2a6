#pragma once

#include <cstdint>
#include <span>
#include <string_view>

class Parser;

enum UnitClass : int32_t {
    GroundClass = 0,
    NavalClass = 1,
    SubwaterClass = 2,
    AirborneClass = 3,
    MissileClass = 4,
    HighMissileClass = 5,  // leaves the atmosphere
    SubwaterMissileClass = 6,
    SatelliteClass = 7,
    CityClass = 8,
    AbstractPositionClass = 9,  // a point on the map
    NoClass = 10,
};
constexpr int UnitClassCount = 10;

constexpr uint32_t ClassBit(int unitClass) { return 1u << (unitClass & 31); }

constexpr bool IsShipClass(int unitClass) { return unitClass == NavalClass || unitClass == SubwaterClass; }
constexpr bool IsFlyingClass(int unitClass) {
    return unitClass == AirborneClass || unitClass == MissileClass || unitClass == HighMissileClass ||
           unitClass == SatelliteClass;
}

// "Ground", "Naval" ...: letter case counts. -1 for an unknown name.
int FindUnitClassByName(std::string_view name);
const char* GetUnitClassName(int unitClass);           // 0 to 9
std::span<const char* const> MakeUnitClassNameList();  // in class order

// The names of the classes, and "VirtualCity" for cities, as constants of a definition file.
void RegisterUnitClassConstants(Parser& reader);
