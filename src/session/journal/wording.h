#pragma once

#include <string>

#include "core/geometry/globe.h"
#include "core/memory/player_set.h"

struct City;
struct EventKind;
struct MissileType;
struct Technology;
struct Unit;
struct UnitType;

struct EventParams {
    Unit* unit = nullptr;
    Unit* unit2 = nullptr;
    UnitType* unitType = nullptr;
    City* city = nullptr;
    Technology* technology = nullptr;
    int64_t value = 0;
    GlobePoint position{};                // all 0: none
    PlayerSet attackers{};                // where everybody sees whose strike it was
    const MissileType* weapon = nullptr;  // that hit; none for a beam, or where several did
};
std::string FormatEvent(const EventKind& kind, const EventParams& params);
std::string AddPlace(const std::string& text, const GlobePoint& point);  // by the nearest city
