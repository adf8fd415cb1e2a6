/*
 * Measures players' military strength from their units, economy and levels, and turns it into a
 * balance between two sides. A player's units are counted by type once a tick, strength against a
 * given enemy is worked out when first asked for, and the balance mixes conventional and strategic
 * strength by a weight that grows with global tension. Tension and strengths are kept for the
 * current game and tick behind locks, because several threads ask. Strength in a region and counts
 * of units on foreign soil are read afresh from the world on every call.
 */
#include "ai/diplomacy/strength.h"

#include <algorithm>
#include <cmath>
#include <mutex>
#include <optional>

#include "ai/strategy/enemies.h"
#include "ai/strategy/strategy_record.h"
#include "ai/unit_roles.h"
#include "core/threads/world_slot.h"
#include "players/economy/economy.h"
#include "players/economy/statistics.h"
#include "rules/level_rules.h"
#include "rules/units/hosting.h"
#include "rules/units/reach.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "rules/units/values.h"
#include "seams/loading.h"
#include "state/map/city.h"
#include "state/map/map_struct.h"
#include "state/map/region.h"
#include "state/player.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "state/units/unit_fetch.h"
#include "state/world_state.h"
#include "units/sieges/siege.h"
#include "units/unit_queries.h"

// How strong players are, and how near the world is to the worst.

namespace {

struct SiegeStrength {
    float occupation = 0;  // added to what stands here
    float value = 0;       // against those who can occupy
    float cityValue = 0;
};
// Of a unit of the type, against a player; -1: the owner.
void GetSiegeStrengthValues(const UnitType& type, int owner, int player, SiegeStrength& strength) {
    auto holdsGround = [](const UnitType* type) { return type && CanOccupy(*type); };
    // Attack and power are taken from the base state, so a unit that is in another state for the
    // moment counts the same.
    const UnitType& base = *GetBaseStateType(const_cast<UnitType&>(type));
    auto valueAgainst = [&](const UnitType& target) {
        return GetAttackValueAgainst(base, owner, target, player < 0 ? owner : player, true, false);
    };
    strength = {};
    const uint32_t roles = GetTypeCapabilityMask(type, owner);
    // The first role in table order whose standard type can hold ground supplies the target, and
    // the others are ignored. A type without such a role keeps a value of 0, though it may still
    // add occupation or threaten cities.
    for (int role = 0; role < SupportTypeCount(); role++)
        if (const UnitType* standard = AISupport.types[size_t(role)].compareType;
            roles >> role & 1 && holdsGround(standard)) {
            strength.value = valueAgainst(*standard);
            break;
        }
    if (holdsGround(&type)) strength.occupation = GetPower(base, owner);
    if (base.AttackerInPlanner) strength.cityValue = valueAgainst(*CityUnitType);
}

// What a player has, as it was when he was first asked about in a tick. Units of one type fight alike, so the first one
// met speaks for all.
class Strengths {
  public:
    explicit Strengths(int player) : m_types(GetUnitTypeCount()) {
        const WorldState& world = *GetCurrentWorld();
        for (const Unit& unit : FetchFronts(world.units))
            if (unit.Owner == player) Add(unit);

        const PlayerWorldState& state = world.players[player];
        // The levels add up and then multiply the economy, so better technology helps a large
        // economy more than a small one.
        float level = 1 + GetEffectiveLevel(ProductionEfficiencyRules, state.NuclearEfficiency, player) +
                      GetEffectiveLevel(TechLevelRules, state.TechLevel, player);
        float economy = GetAverageStatistic(player);
        // A negative base would give no number in the power below. The 0.1 added there keeps a
        // ruined player's weight above 0.
        if (economy <= 0) economy = 0.01f;
        m_weight = std::pow(economy * level, 1.25f) + 0.1f;
    }

    // Conventional and strategic. Costly, so that it is worked out for those alone whom somebody asks about.
    const std::array<float, 2>& Against(int enemy) {
        std::optional<std::array<float, 2>>& known = m_known[enemy];
        if (!known) {
            const SiegeStrength total = Sum(enemy);
            // Value and occupation multiply, so attackers without troops that hold ground add
            // little, and the reverse. A value of 300 and an occupation of 200 give 3 * 2 + 1 = 7
            // times the weight; the 1 leaves a player without an army some strength.
            known = {(total.value * 0.01f * total.occupation * 0.01f + 1) * m_weight, m_weight * total.cityValue};
        }
        return *known;
    }

  private:
    void Add(const Unit& unit) {
        // Returning here also leaves out whatever such a unit carries.
        if (!unit.Type || unit.Type->Slave) return;
        Entry& entry = m_types[GetUnitTypePoolIndex(*unit.Type)];
        if (entry.count++ == 0) {
            entry.type = unit.Type;
            entry.owner = unit.Owner;
        }
        // Carried units count as well, at any depth, but only those of a type that the carrier can
        // transport.
        for (const HostedEntry& hosted : unit.Hosted)
            if (hosted.unit && hosted.unit->Type && CanCarryType(*unit.Type, *hosted.unit->Type)) Add(*hosted.unit);
    }

    SiegeStrength Sum(int enemy) const {
        SiegeStrength total;
        for (const Entry& entry : m_types) {
            if (!entry.type) continue;
            auto count = static_cast<float>(entry.count);
            SiegeStrength strength;
            // One look at a type serves all its units: three with an occupation of 40 each add
            // 120.
            GetSiegeStrengthValues(*entry.type, entry.owner, enemy, strength);
            total.occupation += strength.occupation * count;
            total.value += strength.value * count;
            total.cityValue += strength.cityValue * count;
        }
        return total;
    }

    struct Entry {
        int count = 0;
        const UnitType* type = nullptr;
        int owner = -1;
    };
    std::vector<Entry> m_types;
    float m_weight = 0;
    // Empty for enemies not yet asked about. The entries depend on the unit counts, so they are
    // dropped together with them when the tick changes.
    ByPlayer<std::optional<std::array<float, 2>>> m_known;
};

float ComputeGlobalTension() {
    constexpr float DeadlyPollution = 0.2f;
    constexpr int64_t FarFromNukes = 36000;
    if (!CurrentMap) return 0;
    // Comes before the check on the ban, since deadly pollution means full tension even while
    // nuclear weapons are far off.
    if (CurrentMap->GlobalPollution >= DeadlyPollution) return 1;
    if (GetNoNukesTicksLeft() > FarFromNukes) return 0;

    float pollution = CurrentMap->GlobalPollution / DeadlyPollution;
    // Squared, so moderate pollution matters little: half the deadly amount gives 0.25.
    float computers = pollution * pollution, humans = 0;
    float lossSum = 0, readiness = 0;
    int counted = 0;
    const StatisticsTable& statistics = CurrentStatistics();
    for (int i = 0; i < PlayerCount; i++) {
        const Player& player = PlayerTable[i];
        if (!player.Active) continue;
        if (!player.AI) {
            float hits = 0;
            for (int32_t count : player.b_c) hits += static_cast<float>(count);
            humans =
                std::max({humans, std::min(hits / 15 * GetProductionDegradation(i), 1.0f), GetReadinessAgainst(i)});
            continue;
        }
        if (!GetStrategy(i)) continue;
        auto people = static_cast<float>(statistics.ownerPopulation[i]);
        auto peopleOnce = static_cast<float>(statistics.ownerInitialPopulation[i]);
        readiness = std::max(readiness, GetReadiness(i));
        if (peopleOnce <= 0) continue;
        float tolerance = LossTolerance > 0 ? LossTolerance : 1;
        // With 100 people once, 70 left and a tolerance of 0.5, the loss counts as 0.6. Losses are
        // averaged over the computer players counted, while for readiness the highest one stands.
        lossSum += std::min((peopleOnce - people) / peopleOnce / tolerance, 1.0f);
        counted++;
    }
    if (counted) computers = std::max({computers, readiness, lossSum / static_cast<float>(counted)});
    return std::clamp(std::max(computers, humans), 0.0f, 1.0f);
}

}  // namespace

float GetGlobalTension() {
    static std::mutex lock;
    static std::pair<int, int64_t> computedAt{0, -1};
    static float tension = 0;
    const WorldState* world = GetCurrentWorld();
    if (!world) return 0;
    // Held during the computation too, so other threads wait for the result and don't repeat the
    // work. The lock is not recursive: nothing that the computation calls may ask for the global
    // tension.
    std::lock_guard hold(lock);
    // The game's serial belongs to the key because another game can be at the same tick.
    if (const std::pair now{GetGameSerial(), world->tick}; computedAt != now) {
        computedAt = now;
        tension = ComputeGlobalTension();
    }
    return tension;
}

float GetCachedStrength(int player, int other, int which) {
    struct Memory {
        std::mutex lock;  // computer players on several threads ask
        std::pair<int, int64_t> workedOutAt{0, -1};
        std::optional<Strengths> strengths;
    };
    static ByPlayer<Memory> memories;
    // A lock for each player lets threads that ask about different players go on side by side.
    Memory& memory = memories[player];
    const std::pair now{GetGameSerial(), GetCurrentWorld()->tick};
    std::lock_guard hold(memory.lock);
    if (!memory.strengths || memory.workedOutAt != now) {
        memory.workedOutAt = now;
        // Replaces the unit counts and all answers for single enemies at once, so figures of two
        // ticks never mix.
        memory.strengths.emplace(player);
    }
    // The number is copied out while the lock is still held; a reference could be left dangling by
    // the next tick's replacement. A negative other stands for the player itself.
    return memory.strengths->Against(other < 0 ? player : other)[which];
}

float GetPowerBalance(int player, int other, bool withAllies, float tension) {
    struct Side {
        // Starting just above 0 keeps the divisions below defined and makes two powerless sides
        // equal.
        float conventional = 0.001f, strategic = 0.001f;

        void Add(int player, int enemy, float share) {
            conventional += GetCachedStrength(player, enemy, 0) * share;
            strategic += GetCachedStrength(player, enemy, 1) * share;
        }
        void AddWithAllies(int player, int enemy, bool withAllies) {
            Add(player, enemy, 1);
            for (int i = 0; withAllies && i < PlayerCount; i++) {
                // The enemy is left out even if it is allied with the player, or it would
                // strengthen both sides. A common ally of the two does count for both.
                if (i == player || i == enemy || !IsAlliedWith(i, player)) continue;
                // Allies who are bound to help count in full, others with a tenth of their
                // strength.
                Add(i, enemy, IsMutualDefenceAlly(i, player) || IsPermanentAllyOf(i, player) ? 1 : 0.1f);
            }
        }
    };
    if (player == other) return 0.5f;
    Side own, others;
    own.AddWithAllies(player, other, withAllies);
    others.AddWithAllies(other, player, withAllies);
    // The weight runs from 0.2 to 2 for a tension from 0 to 1. With shares of 0.6 conventional and
    // 0.3 strategic, the balance is 0.55 without tension and 0.4 at full tension.
    float weight = tension * 1.8f + 0.2f;
    return (weight * own.strategic / (others.strategic + own.strategic) +
            own.conventional / (others.conventional + own.conventional)) /
           (weight + 1);
}

float RegionStrengthOf(PlayerSet players, int region) {
    const WorldState& world = *GetCurrentWorld();
    float strength = 0;
    for (const UnitNode& node : world.units) {
        Unit& unit = *node.unit;
        // Negative power counts as 0, so a unit can't lower the sum.
        if (unit.Type && Besieges(unit) && players.Has(unit.Owner) && GetRegionIndex(unit) == region)
            strength += unit.Type->OccupationRadius * 0.01f * std::max(unit.power, 0.0f);
    }
    const Region* place = GetRegionByIndex(region);
    if (!place) return strength;
    for (const City* entry : place->Cities) {
        const City& city = *entry;
        if (city.Owner < 0 || city.Population[world.Half()] <= 0) continue;
        // A city counts for the given players if it is theirs and not taken, or if it is somebody
        // else's and taken. Its 100 equals a besieging unit with a radius of 100 and a power of
        // 100.
        if (players.Has(city.Owner) != IsTaken(*city.CityUnit[world.Half()])) strength += 100;
    }
    return strength;
}

int CountStrongUnitsIn(int owner, int territoryOwner) {
    const auto& units = GetCurrentWorld()->units;
    return static_cast<int>(std::ranges::count_if(units, [&](const UnitNode& node) {
        Unit& unit = *node.unit;
        // The territory is looked up for the place where the unit stands now, so the count changes
        // as units cross borders.
        return unit.Owner == owner && unit.Type && CanOccupy(*unit.Type) && GetTerritoryOwner(unit) == territoryOwner;
    }));
}
