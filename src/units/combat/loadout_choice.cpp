/*
 * Rates loadouts by what their most damaging missile would do to a target type, and keeps the one
 * with the highest score. The state of a search lives in WeaponConfigSearch: a caller sets player,
 * gates, attacker and target, then feeds it loadouts, and ScoreWeaponConfigAgainstType raises
 * bestScore whenever one does better. The entry points differ in where the loadouts come from: one
 * type, a list across several types, or a type and those it hosts. targetReach is cached for one
 * attacker and must be reset to -1 when the attacker changes.
 */
#include "units/combat/loadout_choice.h"

#include <algorithm>
#include <cmath>

#include "rules/missiles/targeting.h"
#include "rules/missiles/values.h"
#include "rules/units/availability.h"
#include "rules/units/hosting.h"
#include "rules/units/reach.h"
#include "rules/units/values.h"
#include "rules/weapons/weapon_config.h"
#include "state/map/map_struct.h"
#include "units/combat/strike_estimates.h"

// Measures the strike against the opponent's most populous city, the first one on a tie. Without
// an opponent, a map or a city of his it falls back on warheads times damage. The city estimate
// takes whole warheads, so 3.7 count as 3 there, while the fallback uses the fraction.
static float GetCityStrikeValue(const MissileType& missile, const UnitType& attacker, int player, int opponent,
                                float heads) {
    float warheads = std::max(heads, 1.0f);
    int world = CurrentWorldHalf();
    const City* largest = nullptr;
    if (CurrentMap && opponent >= 0)
        for (const auto& city : CurrentMap->Cities)
            if (city->Owner == opponent && (!largest || city->Population[world] > largest->Population[world]))
                largest = city.get();
    if (largest)
        return EstimateCityStrikeValueForPlayer(*largest, player, const_cast<MissileType*>(&missile), int(warheads));
    return warheads * GetProjectedValue(missile, DamageProperty, &attacker, player);
}

// The target's strength against the attacker, and the value that the missile's range has because of it.
static float WeighRange(WeaponConfigSearch& search, float range) {
    const UnitType& attacker = *search.attacker;
    // Negative means not worked out yet. The result is raised to at least 0, or a target without
    // reach would be worked out again for each loadout.
    if (search.targetReach < 0) {
        int opponent = search.opponent < 0 ? search.player : search.opponent;
        search.targetReach =
            std::max(GetMaxWeaponReachAgainstType(*search.target, opponent, attacker, search.player), 0.0f);
    }
    if (attacker.Speed <= 0 || attacker.UnitClass == SatelliteClass) return 1;
    // Against a target that can't reach back, 100 km are worth 1, and from 300 km on the value
    // stays at 3.
    if (search.targetReach <= 0) return std::min(range / 100, 3.0f);
    float ratio = std::min(range / search.targetReach, 5.0f);
    // Outranging the target by more than a tenth counts double. With a reach of 200 km, a range of
    // 210 gives 1.05 but 240 gives 1.2 and so 2.4; the cap of 5 makes 10 the most.
    return ratio > 1.1f ? ratio * 2 : ratio;
}

static float ScoreAgainstUnitType(WeaponConfigSearch& search, const WeaponConfig& config, const MissileType& missile,
                                  int32_t count, float score) {
    const UnitType& attacker = *search.attacker;
    const UnitType& target = *search.target;
    int player = search.player;
    auto valueOf = [&](int property) { return GetProjectedValue(missile, property, &attacker, player); };

    // The score arrives as damage and becomes a multiple of the target's power: 500 against 250 is
    // 2.
    float power = GetPower(target, player);
    if (power > 0) score /= power;
    if (IsFlyingClass(attacker.UnitClass)) score *= float(count);
    float size = GetSize(target, player);
    float miss = valueOf(PrecisionProperty) - valueOf(FullEffectRangeProperty);
    // A miss that exceeds the target's size costs in proportion: size 1 and miss 4 leave a
    // quarter.
    if (miss > size) score *= size / miss;
    // The cap limits the credit for overkill, and whatever exceeds one kill is doubled after it:
    // 0.9 stays, 1.2 becomes 2.4, and 3 is cut to 2 and ends as 4. Swapping the two steps would
    // change the results.
    score = std::min(score, 2.0f);
    if (score > 1) score *= 2;
    float cost = GetCost(config, player);
    // A cost of 0.3 divides by 5. Without a cost nothing is divided, which more than doubles the
    // score compared with even the cheapest priced loadout.
    if (cost > 0) score /= cost * 10 + 2;
    return score * WeighRange(search, valueOf(RangeProperty));
}

void ScoreWeaponConfigAgainstType(WeaponConfigSearch& search, WeaponConfig& config) {
    int player = search.player;
    if ((config.Special && !search.allowSpecial) || !IsAvailableToPlayer(config, player)) return;
    // The loadout belongs to one of two groups, depending on whether a missile of it can be built,
    // and each has its own gate. With both closed nothing is ever scored.
    if (!(FindAvailableBuildableMissile(config, player) ? search.gateBuildable : search.gateOther)) return;

    const MissileLoadEntry* best = nullptr;
    // Starts below 0 so that a missile with no damage can still represent the loadout. Equal
    // damage keeps the earlier one.
    float bestDamage = -1;
    for (const MissileLoadEntry& entry : GetMissilesForPlayer(config, player)) {
        if (!CanBeUsedAgainstType(*entry.type, search.target) || !IsMissileTypeAvailable(*entry.type, player)) continue;
        float damage = GetProjectedValue(*entry.type, DamageProperty, search.attacker, player);
        if (damage <= bestDamage) continue;
        best = &entry;
        bestDamage = damage;
    }
    if (!best) return;
    float score = SumCounterValueAgainst(config, player, search.target);
    if (score <= 0) return;

    const MissileType& missile = *best->type;
    float heads = GetProjectedValue(missile, HeadsProperty, player);
    float fakeHeads = GetProjectedValue(missile, FakeHeadsProperty, player);
    // The second test matters when CityUnitType is null: a missing target would then equal it.
    if (search.target == CityUnitType && search.target) {
        score *= GetCityStrikeValue(missile, *search.attacker, player, search.opponent, heads);
    } else {
        score *= (heads > 0 ? heads : 1) * bestDamage;
        if (search.target && score > 0)
            score = ScoreAgainstUnitType(search, config, missile, std::min(best->Count, 30), score);
    }
    // Several heads, fake ones included, multiply by at least 2: two heads give 2 rather than
    // 1.41, nine give 3.
    if (heads + fakeHeads > 1) score *= std::max(std::sqrt(heads + fakeHeads), 2.0f);
    // bestScore begins at 0, so a loadout needs a positive score to be taken, and a tie leaves the
    // earlier one in place.
    if (score <= search.bestScore) return;
    search.bestScore = score;
    search.best = &config;
    search.found = true;
}

// With `among` the loadouts come from that list, but are still scored as carried by `type`.
// Returns null when none scores above 0.
WeaponConfig* FindBestWeaponConfig(UnitType& type, int player, bool acceptWithoutBuildable, bool acceptWithBuildable,
                                   bool allowSpecial, const UnitType* target, int targetPlayer,
                                   const std::vector<WeaponConfig*>* among) {
    WeaponConfigSearch search;
    search.player = player;
    search.allowSpecial = allowSpecial;
    search.gateBuildable = acceptWithBuildable;
    search.gateOther = acceptWithoutBuildable;
    search.attacker = &type;
    search.target = target;
    search.opponent = targetPlayer;
    if (among)
        for (WeaponConfig* config : *among) ScoreWeaponConfigAgainstType(search, *config);
    else
        for (WeaponConfig& config : type.WeaponConfigs) ScoreWeaponConfigAgainstType(search, config);
    return search.best;
}

// Runs one round for each carrier type, with bestScore carried over, so a later type must beat the
// earlier ones. It changes the marks in the caller's list, and the result points into that list.
WeaponCandidate* ChooseBestWeaponCandidate(int player, bool acceptWithoutBuildable, bool acceptWithBuildable,
                                           bool allowSpecial, const UnitType* target, int targetPlayer,
                                           std::vector<WeaponCandidate>& candidates) {
    WeaponConfigSearch search;
    search.player = player;
    search.allowSpecial = allowSpecial;
    search.gateBuildable = acceptWithBuildable;
    search.gateOther = acceptWithoutBuildable;
    search.target = target;
    search.opponent = targetPlayer;
    WeaponCandidate* chosen = nullptr;
    for (size_t i = 0; i < candidates.size(); i++) {
        if (candidates[i].mark < 0) continue;
        // All candidates of the type at once.
        search.attacker = candidates[i].type;
        // The reach was worked out against the previous carrier, and `found` has to tell about
        // this round alone.
        search.targetReach = -1;
        search.found = false;
        for (size_t j = i; j < candidates.size(); j++)
            if (candidates[j].type == search.attacker && candidates[j].mark >= 0)
                ScoreWeaponConfigAgainstType(search, *candidates[j].config);
        if (!search.found) continue;
        for (size_t j = i; j < candidates.size(); j++) {
            if (candidates[j].type != search.attacker) continue;
            // The type has had its turn, so its other candidates, losers included, needn't start
            // another round.
            candidates[j].mark = -1;
            if (candidates[j].config == search.best) chosen = &candidates[j];
        }
    }
    return chosen;
}

void CollectBestWeaponConfigs(UnitType& type, int player, std::vector<WeaponCandidate>& results,
                              bool acceptWithoutBuildable, bool acceptWithBuildable, bool allowSpecial,
                              const UnitType* target) {
    auto collect = [&](UnitType& carrier) {
        // No opponent is given, so WeighRange rates the target with the player's own values, and a
        // city counts by plain damage.
        WeaponConfig* config = FindBestWeaponConfig(carrier, player, acceptWithoutBuildable, acceptWithBuildable,
                                                    allowSpecial, target, -1, nullptr);
        if (config) results.insert(results.begin(), {&carrier, config, 0});
    };
    // Insertion is at the front, so the type itself ends up behind those it hosts, and all of them
    // before what the list already held.
    collect(type);
    ForEachHosted(type, player, [&](const UnitTypeCountNode& node, int) { collect(*node.type); });
}
