#include "warplan/launch_selection.h"

#include <algorithm>
#include <deque>
#include <map>
#include <optional>
#include <unordered_map>
#include <unordered_set>

#include "players/economy.h"
#include "units/unit.h"
#include "units/unit_queries.h"
#include "units/weapon_choice.h"
#include "warplan/plan_weapons.h"
#include "warplan/strike_computation.h"
#include "world/city.h"

namespace {

using UnitSet = std::unordered_set<const Unit*>;

// Of the unit that will get the order; null when it has died or left the plan since the computation began.
UnitWarPlanState* GetOrderedState(const PlanAssignment& strike) {
    const Unit* ordered = strike.wave ? GetCarrier(*strike.shooter) : strike.shooter;
    return ordered && IsOperational(*ordered) ? ordered->WarPlanState.get() : nullptr;
}

// A city is worth less with every strike. Strikes on cities that have been struck wait here, ranked anew, until nothing
// better is left.
class CityQueue {
  public:
    // Counts a strike, and offers the same one again.
    void Strike(PlanAssignment strike) {
        StruckCity& city = m_cities.try_emplace(strike.target, strike.target->City->Population[0]).first->second;
        const Unit& shooter = *strike.shooter;
        const MissileType* missile =
            ChooseLongestRangeWeapon(shooter, GetWeapons(shooter, strike.config), strike.target).Missile();
        city.population -= EstimateCityPopulationLoss(*strike.target->City, missile, shooter, city.population);
        city.strikeCount++;
        if (!city.waiting.empty()) m_queue.erase(city.place);
        city.waiting.push_front(RankedFor(city, strike));
        Enqueue(city);
    }

    // Takes it if its city has been struck since it was ranked.
    bool TakeOutdated(const PlanAssignment& strike) {
        const auto found = strike.target->City ? m_cities.find(strike.target) : m_cities.end();
        if (found == m_cities.end() || found->second.strikeCount == strike.strikeNumber) return false;
        StruckCity& city = found->second;
        city.waiting.push_back(RankedFor(city, strike));
        if (city.waiting.size() == 1) Enqueue(city);
        return true;
    }

    bool HasBetterThan(const PlanAssignment* other) const {
        return !m_queue.empty() && (!other || m_queue.begin()->first > other->rank);
    }

    PlanAssignment TakeBest() {
        StruckCity& city = *m_queue.begin()->second;
        m_queue.erase(m_queue.begin());
        const PlanAssignment strike = city.waiting.front();
        city.waiting.pop_front();
        if (!city.waiting.empty()) Enqueue(city);
        return strike;
    }

  private:
    struct StruckCity;
    using Queue = std::multimap<float, StruckCity*, std::greater<>>;
    struct StruckCity {
        explicit StruckCity(int people) : population(people) {}
        int population;  // that is left
        int16_t strikeCount = 0;
        std::deque<PlanAssignment> waiting;
        Queue::iterator place;  // while some are waiting
    };

    static PlanAssignment RankedFor(const StruckCity& city, PlanAssignment strike) {
        strike.rank = RankAssignment(strike, city.population);
        strike.strikeNumber = city.strikeCount;
        return strike;
    }
    void Enqueue(StruckCity& city) { city.place = m_queue.emplace(city.waiting.front().rank, &city); }

    std::unordered_map<const Unit*, StruckCity> m_cities;
    Queue m_queue;
};

class LaunchSelection {
  public:
    explicit LaunchSelection(PlayerAISubPlan& subPlan)
        : m_subPlan(subPlan), m_underAttack(subPlan.CurrentTarget.begin(), subPlan.CurrentTarget.end()) {}

    void Run(std::vector<PlanAssignment> strikes) {
        m_left = std::move(strikes);
        while (RunPass() && m_subPlan.SaturateAttack)
            for (PlanAssignment& strike : m_left) {
                const UnitWarPlanState* state = strike.shooter->WarPlanState.get();
                if (strike.skipped && (!state || state->ReservedMissiles.empty())) strike.refused = false;
            }
    }

  private:
    // Each target but the cities is struck once. True when some strike was accepted.
    bool RunPass() {
        m_ahead.assign(m_left.begin(), m_left.end());
        m_left.clear();
        m_covered.clear();
        bool progress = false;
        while (std::optional<PlanAssignment> strike = TakeNext()) {
            strike->skipped = m_covered.contains(strike->target);
            strike->refused = strike->refused || strike->skipped || !FindShooter(*strike);
            if (!strike->refused) Accept(*strike);
            if (m_subPlan.SaturateAttack && (strike->refused || !strike->target->City)) m_left.push_back(*strike);
            progress |= !strike->refused;
        }
        return progress;
    }

    std::optional<PlanAssignment> TakeNext() {
        while (!m_ahead.empty() && (IsSpent(m_ahead.front()) || m_cities.TakeOutdated(m_ahead.front())))
            m_ahead.pop_front();
        if (m_cities.HasBetterThan(m_ahead.empty() ? nullptr : &m_ahead.front())) return m_cities.TakeBest();
        if (m_ahead.empty()) return std::nullopt;
        const PlanAssignment strike = m_ahead.front();
        m_ahead.pop_front();
        return strike;
    }

    // Most strikes are those of shooters that have been found to have nothing left for such a target.
    bool IsSpent(const PlanAssignment& strike) const {
        const auto found = m_spent.find(strike.shooter);
        return found != m_spent.end() && std::ranges::count(found->second, Use(strike.target->Type, strike.config));
    }

    bool Refuse(const PlanAssignment& strike) {
        if (!strike.wave && !IsSpent(strike)) m_spent[strike.shooter].emplace_back(strike.target->Type, strike.config);
        return false;
    }

    // Another guest of the same or a later wave that is still free.
    template <class Suits>
    bool Substitute(PlanAssignment& strike, Suits suits) const {
        for (const LaunchWave* wave = strike.wave; wave != strike.wavesEnd; wave++)
            for (const WaveEntry& entry : wave->entries) {
                // A configuration belongs to one type.
                if (m_used.contains(entry.unit) || (strike.config && entry.unit->Type != strike.shooter->Type))
                    continue;
                if (!GetCarrier(*entry.unit) || !suits(*entry.unit)) continue;
                strike.shooter = entry.unit;
                strike.wave = wave;
                return true;
            }
        return false;
    }

    // With a missile for it.
    bool FindShooter(PlanAssignment& strike) {
        if (!GetOrderedState(strike) || !IsOperational(*strike.target)) return false;
        const bool busy =
            m_used.contains(strike.shooter) && !HasSalvoCapacityFor(*strike.shooter, *strike.target, strike.config);
        if (busy && !Substitute(strike, [](const Unit&) { return true; })) return Refuse(strike);
        auto reserve = [&](Unit& unit) {
            return ReserveMissileFor(unit, *strike.target, strike.config, m_fromStockpile);
        };
        strike.skipped = !reserve(*strike.shooter) && !Substitute(strike, reserve);
        return !strike.skipped || Refuse(strike);
    }

    void Accept(const PlanAssignment& strike) {
        if (m_underAttack.insert(strike.target).second)
            m_subPlan.CurrentTarget.insert(m_subPlan.CurrentTarget.begin(), strike.target);
        m_used.insert(strike.shooter);
        GetOrderedState(strike)->Assignments.push_back(strike);
        if (!strike.target->City)
            m_covered.insert(strike.target);
        else if (const MissileType* missile = FindMaximizeExposureMissile(*strike.shooter, strike.config))
            PutOffSameExposure(*strike.target, missile);
        else
            m_cities.Strike(strike);
    }

    // What spreads by itself goes to as many cities as it can before any gets it twice.
    void PutOffSameExposure(const Unit& city, const MissileType* missile) {
        std::stable_partition(m_ahead.begin(), m_ahead.end(), [&](const PlanAssignment& other) {
            return other.target != &city || FindMaximizeExposureMissile(*other.shooter, other.config) != missile;
        });
    }

    using Use = std::pair<const UnitType*, const WeaponConfig*>;  // against what, and with what

    PlayerAISubPlan& m_subPlan;
    UnitSet m_underAttack;
    UnitSet m_used;     // shooters
    UnitSet m_covered;  // targets, in this pass
    std::unordered_map<const Unit*, std::vector<Use>> m_spent;
    std::deque<PlanAssignment> m_ahead;
    std::vector<PlanAssignment> m_left;  // for the next pass
    CityQueue m_cities;
    MissileList m_fromStockpile;
};

}  // namespace

void SelectLaunches(PlayerAISubPlan& subPlan, std::vector<PlanAssignment> strikes) {
    LaunchSelection(subPlan).Run(std::move(strikes));
}

void SelectMoveStrikes(const PlayerAISubPlan& subPlan, const std::vector<PlanAssignment>& strikes) {
    UnitSet used, covered;
    do {
        covered.clear();
        for (const PlanAssignment& strike : strikes) {
            UnitWarPlanState* state = GetOrderedState(strike);
            if (!state || used.contains(strike.shooter) || !covered.insert(strike.target).second) continue;
            used.insert(strike.shooter);
            state->Assignments.push_back(strike);
        }
    } while (subPlan.SaturateAttack && !covered.empty());
}
