/*
 * Works out how long a unit must stay occupied and, once that time has passed, which players hold
 * it. Both results depend on the calling thread's world, for its tick and its population.
 */
#include "units/siege.h"

#include <algorithm>
#include <cmath>

#include "players/player.h"
#include "rules/unit_type.h"
#include "session/world_state.h"
#include "units/unit.h"
#include "units/unit_queries.h"
#include "world/city.h"

int64_t GetOccupationTime(const Unit& unit) {
    float factor = unit.Type ? unit.Type->TimeToOccupyMult : 0;
    if (!unit.City) return std::llround(std::max(MinTimeToOccupyUnit, factor));
    const WorldState* world = GetCurrentWorld();
    float population = float(unit.City->Population[world && world->isHead]);
    int owners = unit.Owner >= 0 ? PlayerTable[unit.Owner].ReferencePopulation : 0;
    // With an owner's population of 50 million, a city of 2 million is 4 percent and takes four
    // times the multiplier, before the type's factor and the limits apply.
    float time = UseAbsolutePopulationForOccupationTime || owners <= 0
                     ? population * CityOccupationMultPerPercent / 1000000
                     : CityOccupationMultPerPercent * 100 * population / float(owners);
    return std::llround(std::min(MaxTimeToOccupyCity, std::max(MinTimeToOccupyCity, time * factor)));
}

int32_t GetOccupierMask(const Unit& unit, bool wantAll) {
    const WorldState* world = GetCurrentWorld();
    if (unit.OccupiedSince < 0 || !world || world->tick - unit.OccupiedSince < GetOccupationTime(unit)) return 0;
    return GetBesiegerMask(unit, wantAll);
}
