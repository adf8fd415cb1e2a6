/*
 * Decides whether a player may build a unit type and how many more of it. The yes-or-no answers
 * combine technologies, the projected permission to build and the presence of a producer. The
 * counting starts from the projected maximum and takes off first the units on the map, then those
 * in stock and under construction. A hosted type that has run short stops its host too, so the
 * counting calls itself through the hosting lists.
 */
#include "rules/units/availability.h"

#include <algorithm>
#include <cmath>

#include "rules/definition_parts.h"
#include "rules/missiles/values.h"
#include "rules/technologies/research.h"
#include "rules/units/hosting.h"
#include "rules/units/states.h"
#include "rules/units/values.h"
#include "seams/loading.h"
#include "state/map/cell.h"
#include "state/map/map_struct.h"
#include "state/units/questions.h"
#include "state/units/unit.h"
#include "state/world_state.h"

// ---- Who may have it ----

bool IsAvailableToPlayerInWorld(const UnitType& type, int player, WorldHalf half) {
    // Null counts as a technology that the player lacks. So a type without Tech is available to
    // nobody, while an empty DisablingTech or ChangeTypeOnTech blocks nothing.
    auto has = [=](const Technology* technology) { return technology && MayUseTechnology(*technology, player, half); };
    return has(type.Tech) && !has(type.DisablingTech) && !has(type.ChangeTypeOnTech);
}

bool IsAvailableToPlayer(const UnitType& type, int player) {
    return IsAvailableToPlayerInWorld(type, player, CurrentWorldHalf());
}

bool HasAchievementProperty(const UnitType& type, int achievement, int player) {
    return HasAchievementProperty(type.AchievementProperties, achievement, player);
}

bool IsProducibleNow(const UnitType& type, int player) {
    const WorldState* world = GetCurrentWorld();
    if (!world || player < 0) return false;
    // What cities produce passes without a search of the map, even for a player who has none.
    if (CityUnitType && ProducesUnitType(*CityUnitType, type)) return true;
    return std::ranges::any_of(world->units, [&](const UnitNode& node) {
        return node.unit->Owner == player && IsOperational(*node.unit) && ProducesUnitType(*node.unit->Type, type);
    });
}

// A companion answers for its missile.
static bool MayBeBuilt(const UnitType& type, int player) {
    // With a companion missile the type's own CanBeBuilt value is not asked at all.
    return type.CompanionMissile ? CanBeBuilt(*type.CompanionMissile, player)
                                 : GetProjectedValue(type, CanBeBuiltProperty, player) > 0;
}

static bool LacksProducer(const UnitType& type, int player) {
    return type.ProducedByAnotherUnit && !IsProducibleNow(type, player);
}

bool CanBeBuilt(const UnitType& type, int player) { return MayBeBuilt(type, player) && !LacksProducer(type, player); }

// 0 and 1 are the plain answer of MayBeBuilt, 2 means that no producer is at hand, and 3 marks a
// special state. The order counts: a special state gives 3 even where a producer exists, and 2
// comes before the permission is asked, so it does not promise that the type would be allowed once
// a producer is there.
int GetBuildState(const UnitType& type, int player) {
    if (type.ProducedByAnotherUnit) {
        if (type.SpecialState) return 3;
        if (!IsProducibleNow(type, player)) return 2;
    }
    return MayBeBuilt(type, player);
}

// ---- How many more ----

namespace {

// How many units of each type a player has on the map. The build panel asks for every type in every frame, so the last
// count is kept until the world's units change.
class CountsOfTypes {
  public:
    const std::vector<int32_t>& Get(const WorldState& world, int player) {
        Key key{GetGameSerial(), &world, world.tick, world.UnitCounter, world.units.size(), player};
        // The number of types is compared as well, because the counts are indexed by PoolIndex.
        // Only one key is remembered, so asking for two players in turn counts anew each time.
        if (key == m_key && int(m_counts.size()) == GetUnitTypeCount()) return m_counts;
        m_key = key;
        m_counts.assign(GetUnitTypeCount(), 0);
        for (const UnitNode& node : world.units)
            if (node.unit->Owner == player) Add(*node.unit);
        return m_counts;
    }

  private:
    // With its guests, and those aboard them: a plane in its airfield may carry troops.
    void Add(const Unit& unit) {
        m_counts[unit.Type->PoolIndex]++;
        for (const HostedEntry& hosted : unit.Hosted)
            if (hosted.unit) Add(*hosted.unit);
    }

    struct Key {
        int game = 0;
        const WorldState* world = nullptr;
        int64_t tick = 0;
        int32_t unitCounter = 0;
        size_t unitCount = 0;
        int player = -1;
        bool operator==(const Key&) const = default;
    };
    Key m_key;
    std::vector<int32_t> m_counts;
};

}  // namespace

static int32_t CountOnMap(const UnitType& type, const WorldState& world, int player) {
    // One cache for each thread, so that no lock is needed around the shared vector.
    static thread_local CountsOfTypes counts;
    const std::vector<int32_t>& onMap = counts.Get(world, player);
    int32_t sum = 0;
    // Variants count against the limit of the type asked for: 3 units in one state and 2 in
    // another give 5.
    for (size_t i = 0; i < onMap.size(); i++)
        if (onMap[i] > 0 && IsStateVariantOf(*GetUnitTypeByPoolIndex(int(i)), type)) sum += onMap[i];
    return sum;
}

// Units of the type among those that come with a new unit of the host.
static int32_t CountHostedWith(const UnitType& host, const UnitType& type) {
    int32_t sum = 0;
    for (const UnitTypeCountList& list : host.HostingLists)
        for (const UnitTypeCountNode& node : list)
            if (node.count > 0 && IsStateVariantOf(*node.type, type)) sum += node.count;
    return sum;
}

static int32_t CountOrdered(const UnitType& type, const PlayerWorldState& player) {
    int32_t sum = 0;
    for (const UnitTypeCountNode& stock : player.AvailableUnits)
        sum += (IsStateVariantOf(*stock.type, type) ? stock.count : 0) + CountHostedWith(*stock.type, type);
    // An item stands for one unit, so the comparison itself adds 0 or 1.
    for (const ConstructionItem& item : player.Construction)
        if (item.unitType) sum += IsStateVariantOf(*item.unitType, type) + CountHostedWith(*item.unitType, type);
    return sum;
}

// A projected maximum of this size or more means no limit, and nothing is counted then.
constexpr int32_t Unlimited = 1000000;

// The flag tells whether the units on the map alone use up the limit. With a maximum of 10 and 7
// on the map, 3 are left; if 4 more are ordered the result is 0, but the flag stays false. With 10
// on the map it is true, and the orders are not counted any more.
int32_t CountRemainingBuildable(const UnitType& type, int player, bool& exhaustedOnMap) {
    exhaustedOnMap = false;
    int32_t left = int32_t(std::lround(GetProjectedValue(type, MaxNumberOnMapProperty, player)));
    const WorldState* world = GetCurrentWorld();
    if (left < Unlimited && world) {
        left -= CountOnMap(type, *world, player);
        exhaustedOnMap = left <= 0;
        if (left > 0) left -= CountOrdered(type, world->players[player]);
        if (left <= 0) return 0;
    }
    // A new unit comes with those that it hosts.
    for (const UnitTypeCountList& list : type.HostingLists)
        for (const UnitTypeCountNode& node : list)
            if (node.count > 0 && GetRemainingBuildCount(*node.type, player) < node.count) return 0;
    return left;
}

int32_t GetRemainingBuildCount(const UnitType& type, int player) {
    bool exhaustedOnMap;
    // CanBeBuilt comes first, so a type that may not be built gives 0 without any counting.
    return CanBeBuilt(type, player) ? CountRemainingBuildable(type, player, exhaustedOnMap) : 0;
}
