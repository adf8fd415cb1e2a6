/*
 * Answers questions about loaded strategies: which group composition a unit type could lead, how
 * many sets of groups a complement rule asks for, and whether the technologies a strategy depends
 * on are open to a player. MeasureRegion gives its result in the unit that CountSets works in, and
 * both checks of a strategy go through LacksCritical. Nothing here changes a strategy.
 */
#include "ai/strategy/definition.h"

#include <cmath>

#include "ai/strategy/tools.h"
#include "rules/technologies/research.h"
#include "state/map/region.h"

namespace {

bool IsRuledOut(const Technology& technology, int player) {
    return BannedInCurrentWorld(technology) || IsDisabledFor(technology, player);
}

// Entries that aren't critical are passed over, so an empty list lacks nothing. With
// waitingCounts, a technology that still has to become available counts as lacking too.
bool LacksCritical(const AITechList& list, int player, bool waitingCounts) {
    return std::ranges::any_of(list, [&](const AITechRequirement& entry) {
        return entry.critical &&
               (IsRuledOut(*entry.technology, player) || (waitingCounts && TicksUntilAvailable(*entry.technology) > 0));
    });
}

}  // namespace

const AIGroupComposition* FindCompositionLedBy(const AIGroupList& groups, const UnitType& leader) {
    for (const AIGroupEntry& entry : groups)
        if (entry.composition->LeaderAcceptsType(leader)) return entry.composition;
    return nullptr;
}

const AIGroupComposition* FindCompositionLedBy(const std::vector<AIComplementRule>& rules, const UnitType& leader) {
    for (const AIComplementRule& rule : rules)
        if (const AIGroupComposition* found = FindCompositionLedBy(rule.groups, leader)) return found;
    return nullptr;
}

float MeasureRegion(const Region& region, ComplementType type) {
    if (type == PerRegionGDP) return region.GdpShare;
    // Counts become hundredths to match the rule's numbers: 5 cities give 0.05, which makes 2 sets
    // with per 0.02 and after 0.
    if (type == PerRegionCity) return static_cast<float>(region.Cities.size()) / 100;
    return type == PerLandSegment ? static_cast<float>(region.LandAreas.size()) / 100 : 0;
}

int AIComplementRule::CountSets(float measure) const {
    constexpr float Rounding = 1e-4f;  // hundredths are not exact: 3 cities are 3 times 1 city
    if (per <= 0) return 0;
    float sets = std::floor((measure - after) / per + Rounding);
    // Clamped as double because the largest int has no exact float and would round up out of int's
    // range. A negative max counts as 0, which keeps the bounds in order.
    return static_cast<int>(std::clamp<double>(sets, 0, std::max(0, max)));
}

const AIGroupComposition* AISupportTable::FindCompositionForType(const UnitType& leader) const {
    for (size_t type = 0; type < land.size(); type++)
        for (const AIGroupComposition* found :
             {FindCompositionLedBy(land[type].groups, leader), FindCompositionLedBy(water[type].groups, leader),
              FindCompositionLedBy(land[type].complements, leader),
              FindCompositionLedBy(water[type].complements, leader)})
            if (found) return found;
    return nullptr;
}

bool AIStrategyDef::IsPlayableBy(int player) const {
    return !LacksCritical(NuclearTechList.MinRequired, player, true) &&
           !LacksCritical(InvasionTechList.MinRequired, player, true);
}

bool AIStrategyDef::AllowsNuclearWar(int player) const {
    return !LacksCritical(NuclearTechList.MinRequired, player, true) &&
           !LacksCritical(NoNukeCitiesBefore, player, false);
}

const AIStrategyDef* FindAIStrategyDef(std::string_view name) {
    auto found = std::ranges::find(AIStrategyDefs, name, &AIStrategyDef::name);
    return found == AIStrategyDefs.end() ? nullptr : &*found;
}
