/*
 * Prices the units, missiles and technologies a side buys before a game, and trims its lists to
 * what it may have and can pay for. Validation asks the game's ordinary rules, which look at a
 * player's actual research, so ScratchResearch writes the granted and chosen technologies onto
 * player 0 for a while and puts the old state back when its scope ends. Fitting validates first
 * and then drops entries until the points suffice.
 */
#include "session/distribution.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <utility>

#include "rules/missiles/values.h"
#include "rules/technologies/registry.h"
#include "rules/technologies/research.h"
#include "rules/units/availability.h"
#include "rules/units/hosting.h"
#include "rules/units/values.h"
#include "state/map/map_struct.h"
#include "state/world_state.h"

namespace {

constexpr float PointsPerProductionCost = 2;
constexpr float PointsPerResearchPoint = 400;
constexpr int JudgingPlayer = 0;  // whose research tells what may be bought

// Converts before taking the magnitude, so that even INT32_MIN has one. A negative count costs as
// much as a positive one.
float Magnitude(int32_t count) { return std::fabs(float(count)); }

// Takes out at most one technology, judged as if the whole list were researched. Its loss can
// leave another entry without a prerequisite, so the caller repeats until this returns false. The
// marks go with the scope at each return.
bool RemoveTechnologyWithoutPrerequisites(TechnologyLinkList& technologies) {
    ScratchResearch research(JudgingPlayer);
    research.MarkResearched(technologies);
    auto lacking = std::ranges::find_if(
        technologies, [](const TechnologyLink& link) { return LacksPrerequisite(*link.technology, JudgingPlayer); });
    if (lacking == technologies.end()) return false;
    technologies.erase(lacking);
    return true;
}

template <class List>
bool RemoveFirst(List& list) {
    if (list.empty()) return false;
    list.erase(list.begin());
    return true;
}

// INT32_MIN has no positive counterpart in 32 bits, and std::abs of it would overflow.
int32_t NotNegative(int32_t count) { return count == INT32_MIN ? INT32_MAX : std::abs(count); }

// However many entries a type has.
template <class Entry>
void KeepToOrderLimits(std::vector<Entry>& list, int32_t Entry::*count) {
    // Entries of one type share its limit, in list order. With a limit of 5, entries of 3 and 4
    // become 3 and 2, and a further one becomes 0 and is erased below. The upper bound is never
    // negative, as std::clamp requires.
    std::unordered_map<const void*, int32_t> ordered;
    for (Entry& entry : list) {
        int32_t& before = ordered[entry.type];
        entry.*count = std::clamp(entry.type->MaxNumberToOrder - before, 0, NotNegative(entry.*count));
        before += entry.*count;
    }
    std::erase_if(list, [&](const Entry& entry) { return entry.*count == 0; });
}

}  // namespace

float FindTechnologyAmount(const TechnologyLinkList& list, const Technology* technology) {
    auto found = std::ranges::find(list, technology, &TechnologyLink::technology);
    return found == list.end() ? 0 : found->value;
}

// Both levels must be reached: techLevel 3 with noAutoUnlockTillLevel 5 is granted from 5 on.
bool IsGrantedAtTechLevel(const Technology& technology, int level) {
    return technology.techLevel <= level && technology.noAutoUnlockTillLevel <= level;
}

bool IsMissileBanned(const GameRules& rules, const MissileType& type) {
    return std::ranges::find(rules.DisabledMissiles, &type, &MissileLoadEntry::type) != rules.DisabledMissiles.end();
}

DistributionLists GetMapDefaultLists() {
    if (!CurrentMap) return {};
    return {CurrentMap->AvailableUnits, CurrentMap->AvailableMissiles, CurrentMap->AvailableTechnologies};
}

// What research has made of the type.
static UnitType* GetPresentType(UnitType* type, int side) {
    // Follows the chain of replacements up to the first type whose technology isn't researched. A
    // chain that ends in a null target gives null, which validation then erases.
    while (type && type->ChangeTypeOnTech && IsTechnologyResearched(*type->ChangeTypeOnTech, side))
        type = type->ChangeTypeOnTechTarget;
    return type;
}

// Missiles are bought by themselves.
float GetDistributionCost(const UnitType& type) { return PointsPerProductionCost * GetCostWithoutMissiles(type, -1); }

float GetDistributionCost(const MissileType& type) {
    return PointsPerProductionCost * GetBaseValue(type, ProductionCostProperty);
}

// For 10 points with 4 granted and a multiplier of 1 this is 400 * 6 = 2400. The charged cost
// below takes off another 400 * 4 and comes to 800.
float GetOutstandingCost(const Technology& technology, int side, const TechnologyLinkList& granted) {
    return PointsPerResearchPoint * (technology.points - FindTechnologyAmount(granted, &technology)) *
           GetTechLevelCostMultiplier(side, technology);
}

float GetDistributionCost(const Technology& technology, int side, const TechnologyLinkList& granted) {
    float cost = GetOutstandingCost(technology, side, granted);
    for (const TechnologyLink& link : granted)
        if (link.technology == &technology) cost -= PointsPerResearchPoint * link.value;
    return cost;
}

float ComputeDistributionCost(const DistributionLists& lists, int side, const TechnologyLinkList& granted) {
    // The side is needed for the tech level multiplier, so one out of range is priced as side 0.
    if (side < 0 || side >= PlayerCount) side = 0;
    float cost = 0;
    for (const UnitTypeCountNode& entry : lists.units)
        if (entry.type) cost += GetDistributionCost(*entry.type) * Magnitude(entry.count);
    for (const MissileLoadEntry& entry : lists.missiles)
        if (entry.type) cost += GetDistributionCost(*entry.type) * Magnitude(entry.Count);
    // Unlike the two lists above, links must have a technology: it is dereferenced unchecked.
    for (const TechnologyLink& link : lists.technologies) cost += GetDistributionCost(*link.technology, side, granted);
    return cost;
}

float WorkingDistributionCost(const GameParameters& setup) {
    return ComputeDistributionCost(setup.Working, setup.SelectedSide, setup.GrantedTechnologies);
}

// The clamp comes before rounding because 1e9 still fits an int. 1250.3 points are shown as 2501.
int ShownPoints(float points) { return int(std::lround(std::clamp(2 * points, -1e9f, 1e9f))); }

void ValidateDistributionLists(DistributionLists& lists, const GameParameters& setup) {
    ScratchResearch research(JudgingPlayer);
    for (const TechnologyLink& granted : setup.GrantedTechnologies) research.Set(*granted.technology, granted.value);
    // Comes after the grants, so that a technology both granted and banned ends with no progress.
    research.Ban(setup.DisabledTechnologies);
    for (const TechnologyLink& banned : setup.DisabledTechnologies)
        while (RemoveTechnologyLink(lists.technologies, banned.technology)) {
        }
    while (RemoveTechnologyWithoutPrerequisites(lists.technologies)) {
    }

    // Only the technologies that survived the pruning count for units and missiles. The projection
    // must precede the checks below, since it makes the type values follow these marks.
    research.MarkResearched(lists.technologies);
    research.Project();
    // Types are replaced before the limits are applied, so that entries which turn into the same
    // type share one limit.
    for (UnitTypeCountNode& entry : lists.units) entry.type = GetPresentType(entry.type, JudgingPlayer);
    std::erase_if(lists.units, [](const UnitTypeCountNode& entry) {
        return !entry.type || !IsAvailableToPlayer(*entry.type, JudgingPlayer);
    });
    std::erase_if(lists.missiles, [&](const MissileLoadEntry& entry) {
        return !entry.type || IsMissileBanned(setup, *entry.type) ||
               !IsMissileTypeAvailable(*entry.type, JudgingPlayer);
    });
    KeepToOrderLimits(lists.units, &UnitTypeCountNode::count);
    KeepToOrderLimits(lists.missiles, &MissileLoadEntry::Count);
}

void FitSideDistribution(const GameParameters& setup, int side, DistributionLists& lists) {
    ValidateDistributionLists(lists, setup);
    const TechnologyLinkList none;
    // Grants lower the price for the selected side alone; another side pays in full.
    const TechnologyLinkList& granted = side == setup.SelectedSide ? setup.GrantedTechnologies : none;
    // Compares in shown points, so a fraction of one is forgiven: with 1000 points a cost of
    // 1000.4 passes (2000 against 2000), and 1000.5 does not (2001). Technologies go first, then
    // units, then missiles, each from the front, and empty lists end the loop.
    while (std::trunc(2 * ComputeDistributionCost(lists, side, granted)) >
           std::round(2 * setup.TotalPointsToDistribute))
        if (!RemoveFirst(lists.technologies) && !RemoveFirst(lists.units) && !RemoveFirst(lists.missiles)) break;
}

// Progress is kept by position in Technologies.all, so that list must not change during the scope.
// Scopes may nest: an inner one records and restores the marks of the outer.
ScratchResearch::ScratchResearch(int player) : m_player(player), m_localPlayer(std::exchange(LocalPlayer, player)) {
    for (const Technology* technology : Technologies.all) m_before.push_back(GetProgress(*technology, player));
}

ScratchResearch::~ScratchResearch() {
    for (size_t i = 0; i < m_before.size(); i++) Set(*Technologies.all[i], m_before[i]);
    for (Technology* technology : m_banned) technology->banned[CurrentWorldHalf()] = false;
    // Runs after progress and bans are back, so that the values are computed from the restored
    // research.
    if (m_projected) RecomputeProjectedValues(m_player);
    LocalPlayer = m_localPlayer;
}

void ScratchResearch::Set(Technology& technology, float progress) const {
    SetTechnologyProgress(technology, m_player, progress);
}

void ScratchResearch::MarkResearched(const TechnologyLinkList& list) const {
    for (const TechnologyLink& link : list) MarkResearched(*link.technology);
}

void ScratchResearch::Ban(const TechnologyLinkList& list) {
    for (const TechnologyLink& link : list) {
        Set(*link.technology, 0);
        // Remembers just what wasn't banned before, so that the destructor leaves older bans in
        // place. The flag belongs to the current world half, which must therefore be the same when
        // the scope ends.
        if (!BannedInCurrentWorld(*link.technology)) m_banned.push_back(link.technology);
        link.technology->banned[CurrentWorldHalf()] = true;
    }
}

void ScratchResearch::Project() {
    m_projected = true;
    RecomputeProjectedValues(m_player);
}
