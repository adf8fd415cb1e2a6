#include "warplan/strike_computation.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <span>
#include <unordered_map>
#include <unordered_set>

#include "core/failure.h"
#include "players/economy/economy.h"
#include "rules/missiles/missile_type.h"
#include "rules/missiles/targeting.h"
#include "rules/units/ground.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "rules/units/values.h"
#include "state/map/city.h"
#include "state/player.h"
#include "state/player_world_state.h"
#include "state/units/unit.h"
#include "units/combat/strike_estimates.h"
#include "units/combat/weapon_choice.h"
#include "units/combat/weapon_ranges.h"
#include "units/damage/unit_damage.h"
#include "units/movement/reach.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"
#include "warplan/bucket_sort.h"
#include "warplan/plan_weapons.h"
#include "warplan/world_lock.h"

namespace {

// ---- What a strike is worth. Costs are in km of distance; the smallest is the best ----

constexpr float BestRank = 100000;
constexpr float PriorityCost = 3000;
constexpr float CityCost = 1500;
constexpr float UsualPopulation = 100'000'000;  // of a nation

float ThousandthsOf(float people, float nation) { return people * 1000 / nation; }

bool IsExposedAlready(const Unit& target, const MissileType& missile) {
    return missile.MaximizeExposure && std::ranges::any_of(missile.Explosions, [&](const ExplosionType* explosion) {
               return FindAffectingExplosion(target, *explosion) != nullptr;
           });
}

float ScoreAssignment(const PlanAssignment& strike, int population) {
    float cost = PriorityCost * strike.priority;
    const City* city = strike.target->City;
    if (!city) return cost + strike.distance;

    const Unit& shooter = *strike.shooter;
    const MissileType* missile =
        ChooseLongestRangeWeapon(shooter, GetWeapons(shooter, strike.config), strike.target).Missile();
    const float nation = city->Owner >= 0 && city->Owner < PlayerCount ? float(GetPopulation(city->Owner)) : 0;
    float damage = missile ? EstimateCityStrikeDamage(LocalPlayer, *city, missile, &shooter, -1, population)
                           : ThousandthsOf(float(population), nation < 1 ? UsualPopulation : nation);
    const bool mindsDistanceLittle = missile && missile->Ballistic && !missile->FreeFalling;
    float effort = CityCost + (mindsDistanceLittle ? 0.02f : 0.05f) * strike.distance;
    if (damage <= 0 || (missile && missile->PreferPopulationOverDistance)) {
        damage = ThousandthsOf(float(population), UsualPopulation);
        effort = CityCost;
    }

    constexpr float WorthwhileDamage = 10, DamageWorth = 10, WasteCost = 5000;
    cost -= DamageWorth * damage;
    if (damage < WorthwhileDamage) effort += WasteCost * std::sqrt(1 - damage / WorthwhileDamage);
    return missile && IsExposedAlready(*strike.target, *missile) ? cost / 100 + 1000 * effort : cost + effort;
}

// ---- The passes ----

class StrikeFinder {
  public:
    StrikeFinder(StrikeComputation& computation, std::stop_token stop)
        : m_job(computation), m_settings(computation.settings), m_stop(std::move(stop)) {}

    bool Run() {
        auto& first = m_job.FirstAssignments;
        auto& second = m_job.SecondAssignments;
        if (!InTurns(m_job.targets, 1, [&](Unit* target) { FindStrikes(*target); })) return false;
        return AssignStrikes(first) && InTurns(m_job.targets, 1, [&](Unit* target) { FindMoveStrikes(*target); }) &&
               AssignStrikes(second);
    }

  private:
    // Units may be looked at only in here. False when the computation is given up.
    template <class Item, class Work>
    bool InTurns(std::vector<Item>& items, size_t itemsInTurn, Work work) {
        for (size_t next = 0; next < items.size();) {
            if (m_stop.stop_requested() || ProgramExiting) return false;
            const PlanWorldTurn turn;
            if (!turn) continue;
            if (m_job.CancelRequested) return false;
            for (const size_t end = std::min(next + itemsInTurn, items.size()); next < end; next++) work(items[next]);
        }
        return true;
    }

    void Offer(PlanAssignment strike) {
        const auto [use, isNew] =
            m_uses[strike.shooter].try_emplace({strike.target->Type, strike.config}, m_job.useCount);
        m_job.useCount += isNew;
        strike.use = use->second;
        m_job.FirstAssignments.push_back(strike);
    }

    void FindStrikes(Unit& target) {
        for (const auto* handles : {&m_job.ArmedSnapshots, &m_job.CarrierSnapshots})
            for (const WaveHandle& handle : *handles) {
                const float distance = DistanceKmToLocation(*handle.unit, GetSeenPosition(target, LocalPlayer));
                if (!m_settings.IsWithinRange(distance)) continue;
                const bool direct = handles == &m_job.ArmedSnapshots && TryOwnWeapons(handle, target, distance);
                if (TryGuests(handle, target, distance) || direct) m_haveStrikes.insert(handle.unit);
            }
    }

    // Among some of its configurations, or all.
    WeaponConfig* ChooseConfig(const PlanAssignment& strike, float distance,
                               const std::vector<WeaponConfig*>& candidates) const {
        const Unit& unit = *strike.shooter;
        const AssumeAttackState attacks(unit);
        if (m_settings.SuicideAttack && IsFlyingClass(unit.Type->UnitClass)) distance -= GetCombatRadius(unit);
        const WeaponConfigWish wish{.nuclear = m_settings.AllowNuclear,
                                    .otherCategories = m_settings.AllowSpecial ? ~0u : 0};
        return ChooseBestWeaponConfig(unit, wish, strike.target, distance, candidates.empty() ? nullptr : &candidates,
                                      nullptr);
    }

    // The weapons with which the unit would go; null when no configuration will do.
    const MissileList* ChooseWeapons(PlanAssignment& strike, const MissileList& loaded, float distance) const {
        if (!m_settings.SelectBestConfig) return &loaded;
        const Unit& unit = *strike.shooter;
        std::vector<WeaponConfig*> loadedAlone;
        if (unit.ConfigUsed && !CanChangeWeapons(unit)) loadedAlone.push_back(unit.ConfigUsed);
        strike.config = ChooseConfig(strike, distance, loadedAlone);
        if (strike.config) return &GetMissilesForUnit(*strike.config, unit);
        if (m_job.FirstAssignments.empty() && !m_job.weaponsBanned) SeekObstacle(unit, *strike.target, distance);
        return nullptr;
    }

    // It could strike if its missiles were aboard or in stock, or if they were allowed.
    void SeekObstacle(const Unit& unit, const Unit& target, float distance) const {
        for (const WeaponConfig& config : unit.Type->WeaponConfigs) {
            auto reaches = [&](bool withoutStock) {
                MissileType* missile = nullptr;
                int32_t count = 0;
                return ChooseMissileFromConfig(unit, target.Type, config, missile, count, true, distance, withoutStock);
            };
            if (!m_settings.AllowsWeapons(config) || !IsAvailableToPlayer(config, unit.Owner) || !reaches(true))
                continue;
            if (!reaches(false))
                m_job.lacksMissiles = true;
            else if (AreWeaponsBanned(unit, GetMissilesForUnit(config, unit), &target))
                m_job.weaponsBanned = true;
        }
    }

    // From where it stands.
    bool CanStrike(const Unit& unit, const MissileList& weapons, const Unit& target, float distance) const {
        const WeaponInReach weapon = ChooseLongestRangeWeapon(unit, weapons, &target);
        if (!weapon.entry || weapon.range <= distance) return false;
        if (!IsSeenNow(target) && !CanBeUsedAgainstClass(*weapon.Missile(), AbstractPositionClass)) return false;
        const AssumeAttackState attacks(unit);
        const bool isTooNear =
            GetValueAgainstTarget(*weapon.Missile(), MinRangeProperty, unit, &target, false) >= distance;
        m_job.tooNear |= isTooNear;
        return !isTooNear;
    }

    // The target may be too near for the best ones.
    bool ChooseOtherWeapons(PlanAssignment& strike) const {
        const Unit& unit = *strike.shooter;
        if (!strike.config || !CanChangeWeapons(unit)) return false;
        std::vector<WeaponConfig*> others;
        for (WeaponConfig& config : unit.Type->WeaponConfigs)
            if (CanStrike(unit, GetMissilesForUnit(config, unit), *strike.target, strike.distance))
                others.push_back(&config);
        strike.config = others.empty() ? nullptr : ChooseConfig(strike, strike.distance, others);
        return strike.config;
    }

    bool TryOwnWeapons(const WaveHandle& handle, Unit& target, float distance) {
        PlanAssignment strike{.shooter = handle.unit, .target = &target, .distance = distance};
        const MissileList* weapons = ChooseWeapons(strike, handle.weapons, distance);
        if (!weapons || (!CanStrike(*handle.unit, *weapons, target, distance) && !ChooseOtherWeapons(strike)))
            return false;
        Offer(strike);
        return true;
    }

    // The first wave that gets there; its guests take turns from target to target.
    bool TryGuests(const WaveHandle& handle, Unit& target, float distance) {
        for (const LaunchWave& wave : handle.waves) {
            size_t& cursor = m_waveCursors[&wave];
            const WaveEntry& entry = wave.entries[cursor % wave.entries.size()];
            const Unit& guest = *entry.unit;
            PlanAssignment strike{.shooter = entry.unit,
                                  .target = &target,
                                  .wave = &wave,
                                  .wavesEnd = handle.waves.data() + handle.waves.size(),
                                  .distance = distance};
            const float way = distance + GetSpeed(*guest.Type, guest.Owner) * wave.launchTime;
            const MissileList* weapons = ChooseWeapons(strike, entry.weapons, way);
            const float range = weapons ? ChooseLongestRangeWeapon(guest, *weapons, &target).range : -1;
            const float reach = m_settings.SuicideAttack ? GetUsableFlightRange(guest) : GetCombatRadius(guest);
            if (range <= 0 || way >= reach + range) continue;
            Offer(strike);
            cursor++;
            return true;
        }
        return false;
    }

    void FindMoveStrikes(Unit& target) {
        for (const WaveHandle& handle : m_job.ArmedSnapshots) {
            const Unit& unit = *handle.unit;
            if (!handle.mayMove || m_haveStrikes.contains(&unit)) continue;
            const float distance = DistanceKmToLocation(unit, GetSeenPosition(target, LocalPlayer));
            const AssumeAttackState attacks(unit);
            if (GetConnectionAreaId(unit) == GetConnectionAreaId(target) && m_settings.IsWithinRange(distance) &&
                EvaluateWeaponRange(unit, &target, OwnWeapons) >= 0)
                m_job.SecondAssignments.push_back({.shooter = handle.unit, .target = &target, .distance = distance});
        }
    }

    // Targets that are named one by one come before all types.
    uint8_t GetPriority(Unit& target) const {
        const UnitTypeCountList& types = m_settings.Targets.AllowedTypes;
        const auto entry = std::ranges::find(types, target.Type, &UnitTypeCountNode::type);
        return entry == types.end() || std::ranges::count(m_settings.Targets.Units, &target)
                   ? 0
                   : uint8_t(entry->count + 1);
    }

    bool AssignStrikes(std::vector<PlanAssignment>& strikes) {
        constexpr size_t StrikesInTurn = 256;
        auto rank = [&](PlanAssignment& strike) {
            strike.priority = GetPriority(*strike.target);
            strike.rank = RankAssignment(strike, strike.target->City ? strike.target->City->Population.reference : 0);
        };
        if (!InTurns(strikes, StrikesInTurn, rank)) return false;
        std::ranges::reverse(strikes);
        BucketSortScoredList(std::span(strikes), &PlanAssignment::rank);
        auto rest = strikes.begin();
        for (int priority = 0; priority < PriorityCount; priority++)
            rest = std::stable_partition(rest, strikes.end(),
                                         [&](const PlanAssignment& strike) { return strike.priority == priority; });
        return true;
    }

    StrikeComputation& m_job;
    const SubPlanSettings& m_settings;
    std::stop_token m_stop;
    std::unordered_map<const LaunchWave*, size_t> m_waveCursors;
    std::unordered_map<const Unit*, std::map<std::pair<const UnitType*, const WeaponConfig*>, uint32_t>> m_uses;
    std::unordered_set<const Unit*> m_haveStrikes;  // attackers that need not move
};

}  // namespace

std::vector<const Unit*> StrikeComputation::ListGuests() const {
    std::vector<const Unit*> guests;
    for (const auto* handles : {&ArmedSnapshots, &CarrierSnapshots})
        for (const WaveHandle& handle : *handles)
            for (const LaunchWave& wave : handle.waves)
                for (const WaveEntry& entry : wave.entries) guests.push_back(entry.unit);
    return guests;
}

void ComputeStrikes(StrikeComputation& computation, std::stop_token stop) {
    if (!StrikeFinder(computation, std::move(stop)).Run()) {
        computation.FirstAssignments.clear();
        computation.SecondAssignments.clear();
        computation.interrupted = true;
    }
    computation.done = true;
}

float RankAssignment(const PlanAssignment& strike, int population) {
    return BestRank - ScoreAssignment(strike, population);
}
