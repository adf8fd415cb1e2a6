/*
 * Works out what cities yield. GetCityOutputs starts from the people of each city and multiplies
 * them by modifier factors, which CityFactors keeps from one city to the next where it can.
 * GetOutputShare goes the other way: it reads finished statistics and gives the city its part of
 * the region's output by its part of the people.
 */
#include "players/economy/city_outputs.h"

#include <algorithm>
#include <cmath>

#include "core/threads/world_slot.h"
#include "net/senders.h"
#include "players/economy/statistics.h"
#include "rules/explosions/explosion_type.h"
#include "rules/modifiers/values.h"
#include "rules/units/unit_type.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/sieges/siege.h"
#include "units/unit_queries.h"

namespace {

// The position here is also the index in OutputFactors and in CityOutputs, so the three must keep
// the same order.
constexpr ProjectedProperty OutputProperties[] = {ProductionProperty, ScienceProperty, EspionageProperty};

using OutputFactors = std::array<float, std::size(OutputProperties)>;

// What the modifiers make of a city's outputs. Cities of an owner have the same, unless the units' situation counts
// too.
class CityFactors {
  public:
    const OutputFactors& Of(const Unit& city) {
        const ModifierSet& modifiers = *city.Type->ModifierSet;
        // The last factors serve again only for the same owner and type, and when no output
        // property depends on more than the player. The last unit is kept by pointer, so it must
        // outlive its use here.
        if (m_last && m_last->Owner == city.Owner && m_last->Type == city.Type && m_areAlike) return m_factors;
        m_last = &city;
        m_areAlike = std::ranges::all_of(OutputProperties,
                                         [&](int property) { return modifiers.DependsOnPlayerAlone(property); });
        ModifierContext context = ModifierContext::InitForLocalPlayer();
        for (size_t kind = 0; kind < m_factors.size(); kind++) {
            m_factors[kind] = 1;
            EvaluateModifierTreeForUnit(modifiers, OutputProperties[kind], m_factors[kind], city, nullptr, context);
        }
        return m_factors;
    }

  private:
    const Unit* m_last = nullptr;
    bool m_areAlike = false;
    OutputFactors m_factors{};
};

}  // namespace

std::vector<CityOutputs> GetCityOutputs(const CityList& cities, WorldHalf half) {
    std::vector<CityOutputs> outputs(cities.size());
    ByPlayer<CityFactors> factors;
    for (size_t i = 0; i < cities.size(); i++) {
        const City& city = *cities[i];
        const Unit* unit = city.CityUnit[half];
        if (unit && IsTaken(*unit)) continue;  // yields nothing
        // Both numbers are people until the factors come in: 1000 at first and 600 left, with a
        // factor of 1.5, end as 1500 and 900. A city without a unit or modifiers keeps the plain
        // numbers.
        outputs[i].fill({static_cast<float>(city.OriginalPopulation), static_cast<float>(city.Population[half])});
        if (!unit || !unit->Type || !unit->Type->ModifierSet) continue;
        const OutputFactors& improved = factors[unit->Owner].Of(*unit);
        for (size_t kind = 0; kind < improved.size(); kind++)
            for (float& output : outputs[i][kind]) output *= improved[kind];
    }
    return outputs;
}

float GetOutputShare(const City& city) {
    const int region = city.RegionIndex, owner = city.Owner;
    if (region < 0 || region >= MaxRegions || owner < 0 || owner >= PlayerCount) return 0;
    const StatisticsTable& statistics = ReferenceStatistics();
    const int64_t people = statistics.population[region];
    const float ofRegion = (statistics.outputs[1][region] + statistics.outputs[0][region]) / 2;
    const float ofOwner = (statistics.ownerOutputs[1][owner] + statistics.ownerOutputs[0][owner]) / 2;
    // Guards the divisions below. With 200 of a region's 1000 people, a region output of 50 and an
    // owner's of 100, the share is 0.2 * 50 / 100 = 0.1.
    if (statistics.initialPopulation[region] <= 0 || people <= 0 || ofOwner <= 0) return 0;
    return static_cast<float>(city.Population.reference) / people * ofRegion / ofOwner;
}
