/*
 * Turns a blast into dead people. The population sets a scale and with it the city's radius; the
 * damage profile splits the people into a fully hit part and a ring, and PopulationLossCurve gives
 * the share that dies in each. EstimateStrikeLoss plays this through on the reference values and
 * changes nothing, while ApplyPopulationLoss takes the dead from the head population and sends the
 * notices.
 */
#include "units/damage/city_strikes.h"

#include <algorithm>
#include <cmath>

#include "core/threads/world_slot.h"
#include "net/senders.h"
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

// Within each band the scale falls as the population grows; the jumps at the limits are part of the rule.
float GetPopulationScale(int people) {
    if (people > 15000000) return 1.75f;
    // 12.5 million people give 0.125 + 1.5 = 1.625. No band goes above 1.75, on which HitCities
    // relies.
    if (people > 10000000) return (15000000 - people) * 0.25f / 5000000 + 1.5f;
    if (people > 5000000) return (10000000 - people) * 0.25f / 5000000 + 1.25f;
    if (people >= 1000000) return 1;
    return (5000000 - people) * 0.25f / 4000000 + 0.75f;
}

float GetCityRadius(float populationScale) { return GlobalCitySizeModifier * 2 * populationScale * 40; }

float PopulationLossCurve(float strength) {
    // The pieces meet at 10, 100 and 1000 with shares of 0.1, 0.2 and 0.4. The last one has no
    // ceiling: 11000 gives 1 and more gives above 1, so the loss has to be capped afterwards.
    if (strength <= 10) return strength / 100;
    if (strength > 1000) return (strength - 1000) * 0.6f / 10000 + 0.4f;
    if (strength >= 100) return (strength - 100) * 0.2f / 900 + 0.2f;
    return static_cast<float>((strength - 10) * 0.1 / 90 + 0.1);
}

int ComputePopulationLoss(int population, float weight1, float strength1, float weight2, float strength2) {
    float loss = 0;
    if (weight1 > 0) loss += PopulationLossCurve(strength1) * (population * weight1);
    if (weight2 > 0) loss += PopulationLossCurve(strength2) * (population * weight2);
    return static_cast<int>(std::lround(loss));
}

int EstimateStrikeLoss(const City& city, const ExplosionType& explosion, const Unit* attacker, int count,
                       int population) {
    int sum = 0;
    float radius = GetCityRadius(GetPopulationScale(city.Population.reference));
    // Each strike is taken to hit the centre, and radius and profile stay as they were before the
    // first.
    DamageProfile profile = GetDamageProfile(explosion, city.CityUnit.reference, attacker, 0, radius);
    for (int i = 0; i < count && population > 0; i++) {
        int loss = ComputePopulationLoss(population, profile.fullFraction, profile.fullDamage, profile.ringFraction,
                                         profile.ringDamage);
        // With 1000 people, a share of 0.1 and MinCasualties of 50, the first strike kills 150 and
        // the second 85 + 50.
        loss = std::min(loss + explosion.MinCasualties, population);
        sum += loss;
        population -= loss;
    }
    return sum;
}

int ApplyPopulationLoss(City& city, int base, float weight1, float strength1, float weight2, float strength2) {
    int loss = base + ComputePopulationLoss(city.Population.head, weight1, strength1, weight2, strength2);
    const WorldState* world = GetCurrentWorld();
    // Outside the head world the loss is given back uncapped and the population stays.
    if (loss <= 0 || !world || !world->isHead) return loss;
    loss = std::min(loss, city.Population.head);
    if (CurrentMap && loss > CurrentMap->MinKilledToReport) {
        constexpr int ownFirst = 2150, own = 2106, allied = 2107, foreign = 2108;
        for (int player = 0; player < PlayerCount; player++) {
            if (PlayerTable[player].AI) continue;
            int text = player == city.Owner ? city.Population.head == city.OriginalPopulation ? ownFirst : own
                       : IsNotAlliedWith(player, city.Owner) ? foreign
                                                             : allied;
            SendEventNotifyCity(player, text, &city, loss);
        }
    }
    // Taken off after the notices, which compare the population with the original one to find the
    // first loss.
    city.Population.head -= loss;
    return loss;
}

void AddStrikeStat(City& city, const ExplosionType& explosion, const GlobePoint& location, WorldHalf half) {
    // Counted even when the city lies beyond the pollution.
    if (explosion.Kilotons > 0) city.StrikeCount[half]++;
    float radius = explosion.PollutionSize, distance = city.GetRangeDistanceTo(location);
    if (radius <= 0 || distance >= radius) return;
    float nearness = 1 - distance / radius;
    // Halfway out, a radius of 100 adds 100 * 0.5 * 0.5 = 25 times the multiplier.
    city.StrikeLoad[half] += radius * nearness * nearness * ThePollutionSettings.PollutionMultiplier;
}
