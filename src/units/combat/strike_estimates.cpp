/*
 * Estimates what a missile does to a city, either as people lost or as a value in score. The entry
 * points settle the number of warheads, build a short-lived CityStrike and ask it for Loss or
 * Value. Value turns the loss into a share of the owner's people and adds the pollution.
 * CityStrike holds a reference to the missile type, which must outlive it.
 */
#include "units/combat/strike_estimates.h"

#include <algorithm>
#include <cmath>

#include "rules/explosions/explosion_type.h"
#include "rules/missiles/values.h"
#include "state/map/city.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/player_world_state.h"
#include "state/units/unit.h"
#include "units/damage/city_strikes.h"

// What strikes on cities would do. Nothing is launched: a missile record that belongs to no world stands for the one in
// flight.

namespace {

struct CityStrike {
    const MissileType& type;
    Unit missile;

    CityStrike(const MissileType& type, int player, const Unit* launcher, const City& city) : type(type) {
        missile.Type = type.CompanionUnitType;
        // The casts only fit the types of the fields. Loss is const and so hands the record on as
        // const.
        missile.MissileType = const_cast<MissileType*>(&type);
        missile.Owner = player;
        missile.Host = const_cast<Unit*>(launcher);
        missile.Position = city.Position;
        missile.power = 1;
    }

    const std::vector<ExplosionType*>& Explosions() const {
        return type.HeadsType ? type.HeadsType->Explosions : type.Explosions;
    }
    int Loss(const City& city, int warheads, int cap) const {
        // The explosions share one cap: with a cap of 100 and a first loss of 70, the second can
        // add 30 at most, and once the cap is reached the rest aren't estimated.
        int sum = 0;
        for (const ExplosionType* explosion : Explosions())
            if (sum < cap)
                sum += std::min(EstimateStrikeLoss(city, *explosion, &missile, warheads, cap - sum), cap - sum);
        return sum;
    }
    float Pollution(int warheads) const {
        float sum = 0;
        for (const ExplosionType* explosion : Explosions())
            sum += static_cast<float>(warheads) * explosion->PollutionSize;
        return sum;
    }
    // In points of score.
    float Value(const City& city, int warheads, int cap) const {
        static const MapSettings normal;
        const MapSettings& rules = CurrentMap ? *CurrentMap : normal;
        float people = 0;
        // A city without a valid owner leaves `people` at 0, which makes the share 0, so that only
        // pollution counts.
        if (city.Owner >= 0 && city.Owner < MaxPlayers) {
            people = static_cast<float>(PlayerTable[city.Owner].ReferencePopulation);
            if (people <= 0) people = static_cast<float>(GetPopulation(city.Owner));
        }
        float share = people > 0 ? static_cast<float>(Loss(city, warheads, cap)) / people : 0;
        // A loss of 50,000 among 1,000,000 people is a share of 0.05, worth 50 times the loss
        // coefficient plus 100 times the kill coefficient.
        return share * (1000 * rules.ScoreByLossCoeff + 2000 * rules.ScoreByKillCoeff) +
               Pollution(warheads) * 0.0125f * rules.ScoreByPollutionCoeff;
    }
};

// Fractions are cut off, but one warhead remains: 2.9 gives 2, and 0 gives 1.
int CountWarheads(float heads) { return std::max(1, static_cast<int>(heads)); }

}  // namespace

int EstimateCityPopulationLoss(const City& city, const MissileType* missile, const Unit& launcher, int cap) {
    if (!missile) return 0;
    int warheads = CountWarheads(GetProjectedValue(*missile, HeadsProperty, &launcher));
    return CityStrike(*missile, launcher.Owner, &launcher, city).Loss(city, warheads, cap);
}

float EstimateCityStrikeDamage(int player, const City& city, const MissileType* missile, const Unit* launcher,
                               int warheads, int cap) {
    if (!missile) return static_cast<float>(cap);
    if (warheads == -1)
        warheads = CountWarheads(launcher ? GetProjectedValue(*missile, HeadsProperty, launcher)
                                          : GetProjectedValue(*missile, HeadsProperty, player));
    return CityStrike(*missile, player, launcher, city).Value(city, warheads, cap);
}

float EstimateCityStrikeValueForPlayer(const City& city, int player, const MissileType* missile, int warheads) {
    return EstimateCityStrikeDamage(player, city, missile, nullptr, warheads, city.Population[0]);
}
