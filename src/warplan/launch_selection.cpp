#include "warplan/launch_selection.h"

#include <algorithm>
#include <deque>
#include <map>
#include <optional>
#include <span>
#include <unordered_map>
#include <unordered_set>

#include "players/economy/economy.h"
#include "state/map/city.h"
#include "state/units/unit.h"
#include "units/combat/strike_estimates.h"
#include "units/combat/weapon_choice.h"
#include "units/unit_queries.h"
#include "warplan/plan_weapons.h"
#include "warplan/strike_computation.h"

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
        StruckCity& city = m_cities.try_emplace(strike.target, strike.target->City->Population.reference).first->second;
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

const MissileType* GetExposureMissile(const PlanAssignment& strike) {
    return FindMaximizeExposureMissile(*strike.shooter, strike.config);
}

// The strikes that a pass has still to look at: the ranked list, walked where it lies, and then those that were put
// off.
class StrikesAhead {
  public:
    explicit StrikesAhead(std::span<const PlanAssignment> ranked) : m_rest(ranked) {}

    // The first that `isGone` doesn't dispose of, or null. Those that it knows to be `hopeless` cost next to nothing.
    template <class Hopeless, class IsGone>
    const PlanAssignment* Peek(Hopeless hopeless, IsGone isGone) {
        for (;;) {
            while (!m_rest.empty() && (hopeless(m_rest.front()) || isGone(m_rest.front()))) m_rest = m_rest.subspan(1);
            if (!m_rest.empty()) return &m_rest.front();
            if (m_batchesBegun == m_batches.size()) return nullptr;
            if (m_batchesBegun > 0) m_batches[m_batchesBegun - 1] = {};
            m_rest = m_batches[m_batchesBegun++];
        }
    }
    PlanAssignment Take() {
        const PlanAssignment first = m_rest.front();
        m_rest = m_rest.subspan(1);
        return first;
    }

    // What spreads by itself goes to as many cities as it can before any gets it twice: the city's other strikes with
    // this missile go behind all others, each when its turn comes.
    void PutOffSameExposure(const Unit& city, const MissileType* missile) {
        m_latestBatch[&city][missile] = m_batches.size();
        m_batches.emplace_back();
    }
    bool MoveIfPutOff(const PlanAssignment& strike) {
        const auto city = m_latestBatch.find(strike.target);
        if (city == m_latestBatch.end()) return false;
        const auto batch = city->second.find(GetExposureMissile(strike));
        if (batch == city->second.end() || batch->second < m_batchesBegun) return false;
        m_batches[batch->second].push_back(strike);
        return true;
    }

  private:
    std::span<const PlanAssignment> m_rest;
    std::deque<std::vector<PlanAssignment>> m_batches;
    size_t m_batchesBegun = 0;
    std::unordered_map<const Unit*, std::map<const MissileType*, size_t>> m_latestBatch;
};

class LaunchSelection {
  public:
    LaunchSelection(PlayerAISubPlan& subPlan, uint32_t useCount)
        : m_subPlan(subPlan),
          m_underAttack(subPlan.CurrentTarget.begin(), subPlan.CurrentTarget.end()),
          m_spent(useCount),
          m_usesLeft(useCount) {}

    void Run(std::span<const PlanAssignment> strikes) {
        std::vector<PlanAssignment> again;
        while (RunPass(StrikesAhead(strikes)) && m_subPlan.SaturateAttack) {
            again = std::exchange(m_left, {});
            std::erase_if(again, [](const PlanAssignment& strike) {
                const UnitWarPlanState* state = strike.shooter->WarPlanState.get();
                return strike.skipped && state && !state->ReservedMissiles.empty();
            });
            strikes = again;
        }
    }

  private:
    // Each target but the cities is struck once. True when some strike was accepted.
    bool RunPass(StrikesAhead ahead) {
        m_covered.clear();
        bool progress = false;
        while (std::optional<PlanAssignment> strike = TakeNext(ahead)) {
            strike->skipped = m_covered.contains(strike->target);
            const bool accepted = !strike->skipped && FindShooter(*strike);
            if (accepted) Accept(*strike, ahead);
            if (m_subPlan.SaturateAttack && (accepted ? !strike->target->City : strike->skipped))
                m_left.push_back(*strike);
            progress |= accepted;
        }
        return progress;
    }

    std::optional<PlanAssignment> TakeNext(StrikesAhead& ahead) {
        while (m_usesLeft > 0) {
            const PlanAssignment* next =
                ahead.Peek([this](const PlanAssignment& strike) { return m_spent[strike.use]; },
                           [this](const PlanAssignment& strike) { return m_cities.TakeOutdated(strike); });
            const bool waited = m_cities.HasBetterThan(next);
            if (!waited && !next) break;
            const PlanAssignment strike = waited ? m_cities.TakeBest() : ahead.Take();
            if (!ahead.MoveIfPutOff(strike)) return strike;
        }
        return std::nullopt;
    }

    // Missiles and free guests only get fewer: what a shooter couldn't do once, it never can.
    bool Spend(const PlanAssignment& strike) {
        m_usesLeft -= !std::exchange(m_spent[strike.use], true);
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
        if (m_spent[strike.use] || !IsOperational(*strike.target)) return false;
        if (!GetOrderedState(strike)) return Spend(strike);
        const bool busy =
            m_used.contains(strike.shooter) && !HasSalvoCapacityFor(*strike.shooter, *strike.target, strike.config);
        if (busy && !Substitute(strike, [](const Unit&) { return true; })) return Spend(strike);
        auto reserve = [&](Unit& unit) {
            return ReserveMissileFor(unit, *strike.target, strike.config, m_fromStockpile);
        };
        return reserve(*strike.shooter) || Substitute(strike, reserve) || Spend(strike);
    }

    void Accept(const PlanAssignment& strike, StrikesAhead& ahead) {
        if (m_underAttack.insert(strike.target).second)
            m_subPlan.CurrentTarget.insert(m_subPlan.CurrentTarget.begin(), strike.target);
        m_used.insert(strike.shooter);
        GetOrderedState(strike)->Assignments.push_back(strike);
        if (!strike.target->City)
            m_covered.insert(strike.target);
        else if (const MissileType* missile = GetExposureMissile(strike))
            ahead.PutOffSameExposure(*strike.target, missile);
        else
            m_cities.Strike(strike);
    }

    PlayerAISubPlan& m_subPlan;
    UnitSet m_underAttack;
    UnitSet m_used;                // shooters
    UnitSet m_covered;             // targets, in this pass
    std::vector<uint8_t> m_spent;  // by use
    uint32_t m_usesLeft;
    std::vector<PlanAssignment> m_left;  // for the next pass
    CityQueue m_cities;
    MissileList m_fromStockpile;
};

}  // namespace

void SelectLaunches(PlayerAISubPlan& subPlan, const StrikeComputation& computation) {
    LaunchSelection(subPlan, computation.useCount).Run(computation.FirstAssignments);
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
