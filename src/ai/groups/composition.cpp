/*
 * Answers what a group recipe means for a given player: which unit types can fill it, which
 * weapons suit its targets, who can carry it, how long it takes to build and how far it reaches.
 * Nearly everything rests on FindAvailableType, so the answers change as the player gains types.
 * Ranges are measured on a short-lived probe unit. The recipes are shared and stay constant,
 * except for the weapon lists, which are kept by player and replaced as a whole.
 */
#include "ai/groups/composition.h"

#include "ai/plans/plan.h"
#include "ai/strategy/tools.h"
#include "ai/unit_roles.h"
#include "players/economy/economy.h"
#include "rules/missiles/ai_categories.h"
#include "rules/technologies/research.h"
#include "rules/units/availability.h"
#include "rules/units/hosting.h"
#include "rules/units/reach.h"
#include "rules/units/states.h"
#include "rules/units/values.h"
#include "seams/units.h"
#include "units/combat/loadout_choice.h"
#include "units/combat/weapon_ranges.h"
#include "units/unit_life.h"

namespace {

// A unit of the type as the player would get it, to be measured. It uses up no id.
class ProbeUnit {
  public:
    // The counter is saved before NewUnit can advance it, and the destructor puts it back. No
    // lasting unit may be created while a probe lives, or its id would be given out again.
    ProbeUnit(UnitType& type, int player) : m_serial(GetCurrentWorld()->UnitCounter) {
        m_unit = NewUnit(&type, player, nullptr, {.ranges = false, .contacts = false});
    }
    ~ProbeUnit() {
        FreeUnit(m_unit);
        GetCurrentWorld()->UnitCounter = m_serial;
    }
    ProbeUnit(const ProbeUnit&) = delete;
    ProbeUnit& operator=(const ProbeUnit&) = delete;
    const Unit& operator*() const { return *m_unit; }

  private:
    int32_t m_serial;
    Unit* m_unit;
};

// An optional member may never be filled, so it counts for half in sums of capacity and space.
float ShareOf(const AIGroupMember& member) { return member.IsRequired() ? 1 : 0.5f; }

bool ShareAType(const AIGroupMember& a, const AIGroupMember& b) {
    return std::ranges::find_first_of(a.types, b.types) != a.types.end();
}

// Loads that are optional or that the player can't get don't stand in the way. Several loads may
// find the same host, as no space is added up here. A host the player can't get yet is judged by
// its last listed type.
bool CarriesAllRequired(const AIGroupComposition& carrier, const AIGroupComposition& cargo, int player, int kinds) {
    return std::ranges::all_of(cargo.members, [&](const AIGroupMember& load) {
        const UnitType* type = load.FindAvailableType(player);
        if (!type || !load.IsRequired()) return true;
        return std::ranges::any_of(carrier.members, [&](const AIGroupMember& host) {
            return host.IsRequired() && CanHostThroughChain(*host.GetPreferredType(player), type, player, kinds);
        });
    });
}

void AddWeaponsAgainst(const AIGroupComposition& group, UnitType& armed, const UnitType& target, int player,
                       AIWeaponList& list) {
    uint8_t kinds = group.Target(target).attackTypes;
    std::vector<WeaponCandidate> found;
    CollectBestWeaponConfigs(armed, player, found, kinds & ConventionalAttackKind, kinds & NuclearAttackKind,
                             kinds & SpecialAttackKind, &target);
    // The list grows over many armed types and targets, so a config found before is not entered
    // again.
    for (const WeaponCandidate& candidate : found)
        if (HasAvailableMissiles(*candidate.config, player) &&
            std::ranges::find(list, candidate.config, &AIWeaponListEntry::config) == list.end())
            list.push_back({candidate.config, candidate.type});
}

// A rule's priority is 1 by default, so a conventional target gets weapons only when its priority
// was raised above that. A nuclear one needs no raise.
bool IsWorthWeapons(const AITargetRule& rule) {
    return rule.attackTypes && (rule.Priority > 1 || rule.attackTypes & NuclearAttackKind);
}

void BuildCompositionWeaponLists(const AIGroupComposition& group, int player) {
    std::vector<UnitType*> targets = UnitTypes();
    // The city type is added by hand so that its rule is put to the same test as the others.
    targets.push_back(CityUnitType);
    std::erase_if(targets, [&](const UnitType* type) { return !IsWorthWeapons(group.Target(*type)); });

    AIWeaponList againstTargets, againstCities;
    for (const AIGroupMember& member : group.members)
        for (UnitType* armed : member.types) {
            if (!IsAvailableToPlayer(*armed, player)) continue;
            // Each target is searched twice, the second time without strategic missiles. Otherwise
            // a strategic weapon that wins the first search would keep the best remaining one off
            // the list.
            for (const UnitType* target : targets)
                for (uint32_t leftOut : {0u, AICategoryMasks[StrategicCategory]}) {
                    WithoutCategories scope(leftOut);
                    AddWeaponsAgainst(group, *armed, *target, player, againstTargets);
                }
            WithoutCategories scope(0);
            if (IsListed(targets, CityUnitType)) AddWeaponsAgainst(group, *armed, *CityUnitType, player, againstCities);
        }
    // Both lists are finished before they replace the old ones, and other players' lists stay as
    // they are.
    group.targetWeapons[player] = std::move(againstTargets);
    group.cityWeapons[player] = std::move(againstCities);
}

}  // namespace

// The types stand best first, so the first available one is the best the player can get. The
// result is null when there is none.
UnitType* AIGroupMember::FindAvailableType(int player) const {
    auto found = std::ranges::find_if(types, [&](const UnitType* type) { return IsAvailableToPlayer(*type, player); });
    return found == types.end() ? nullptr : *found;
}

// Null only for a member without types.
UnitType* AIGroupMember::GetPreferredType(int player) const {
    UnitType* available = FindAvailableType(player);
    return available ? available : GetLastType();
}

bool AIGroupMember::AcceptsType(const UnitType& type) const {
    return std::ranges::any_of(types, [&](const UnitType* listed) { return IsStateVariantOf(*listed, type); });
}

const AITargetRule& AIGroupComposition::Target(const UnitType& type) const {
    static const AITargetRule beyond{.Priority = 0, .strategy = AttackStrategy::Lazy, .MaxDist = 0};
    int at = GetGlobalTypeIndex(type);
    return at < AITypeTableSize ? targets[at] : beyond;
}

float AIGroupComposition::AvoidContactAngle(const UnitType& type) const {
    int at = GetGlobalTypeIndex(type);
    return at < AITypeTableSize ? avoidContactAngles[at] : 0;
}

// A single researched technology is enough, and a recipe that lists none never becomes obsolete.
bool AIGroupComposition::IsObsoleteFor(int player) const {
    return std::ranges::any_of(
        ObsoleteIfTech, [&](const Technology* technology) { return IsTechnologyResearched(*technology, player); });
}

// Only members explicitly marked as leader count here. A group without one is passed over,
// although LeadingMember would fall back to its first member.
void CollectCompositionsLedByType(const UnitType& type, AICompositionList& compositions) {
    auto standsFor = [&](const UnitType* listed) {
        return listed == &type || (type.Slave && HostsTypeNested(*listed, type));
    };
    for (const AIGroupComposition* group : AICompositions())
        for (const AIGroupMember& member : group->members)
            if (member.mode == AIGroupMember::Leader && std::ranges::any_of(member.types, standsFor))
                AppendOnce(compositions, group);
}

bool IsCompatibleComposition(const AIGroupComposition& standIn, const AIGroupComposition& wanted) {
    std::vector<const AIGroupMember*> unused;
    for (const AIGroupMember& member : standIn.members)
        if (member.IsRequired()) unused.push_back(&member);
    for (const AIGroupMember& member : wanted.members) {
        if (!member.IsRequired()) continue;
        auto partner = std::ranges::find_if(unused, [&](const auto* other) { return ShareAType(member, *other); });
        if (partner == unused.end()) return false;
        // A partner is used up, so it can't stand for two wanted members.
        unused.erase(partner);
    }
    return true;
}

// The leading type must be available now, whereas the other hosts may still be out of reach.
bool CanCompositionCarry(const AIGroupComposition& carrier, const AIGroupComposition& cargo, int player, int kinds) {
    return carrier.LeadingMember().FindAvailableType(player) && CarriesAllRequired(carrier, cargo, player, kinds);
}

// Carriers that the cargo names come first, and the rest are searched only when none of those will
// do. The kinds are tested bit by bit: BySeaOrLand is 5, which meets SeaTransportKind 4 but
// neither air 2 nor subwater 8.
AICompositionList FindTransportCompositions(const AIGroupComposition& cargo, int player, int kinds) {
    const std::pair<AITransportKind, const AICompositionList&> named[] = {
        {AirTransportKind, cargo.AirTransport},
        {SeaTransportKind, cargo.SeaTransport},
        {SubwaterTransportKind, cargo.SubwaterTransport},
    };
    AICompositionList found;
    auto consider = [&](const AIGroupComposition* carrier) {
        if (!carrier->IsObsoleteFor(player) && CanCompositionCarry(*carrier, cargo, player, kinds))
            found.push_back(carrier);
    };
    for (const auto& [kind, carriers] : named)
        if (kinds & kind) std::ranges::for_each(carriers, consider);
    if (!found.empty()) return found;

    for (const AIGroupComposition* carrier : AICompositions()) {
        // Looks at all three lists, so a carrier named for a kind that wasn't asked for is passed
        // over here too.
        bool isNamed = std::ranges::any_of(named, [&](const auto& list) { return IsListed(list.second, carrier); });
        if (carrier->transportRoles & kinds && !isNamed) consider(carrier);
    }
    return found;
}

// A required member with room for 4 and an optional one with room for 2 give 4 + 0.5 * 2 = 5.
// Members without an available type add nothing.
float GetCompositionHangarCapacity(const AIGroupComposition& composition, int player) {
    float capacity = 0;
    for (const AIGroupMember& member : composition.members)
        if (const UnitType* type = member.FindAvailableType(player))
            capacity += ShareOf(member) * static_cast<float>(GetTotalHangarCapacity(*type));
    return capacity;
}

// The first one wins a tie, and an empty list gives null.
const AIGroupComposition* PickLargestCapacityComposition(const AICompositionList& compositions, int player) {
    auto largest = std::ranges::max_element(compositions, {}, [&](const AIGroupComposition* group) {
        return GetCompositionHangarCapacity(*group, player);
    });
    return largest == compositions.end() ? nullptr : *largest;
}

// Adds up the space that the loads need, not the room that the carrier has. A load counts once,
// however many members could host it, and optional carriers count as hosts here.
float GetCarriableHangarSpace(const AIGroupComposition& carrier, int player, const AIGroupComposition& cargo) {
    float space = 0;
    for (const AIGroupMember& load : cargo.members) {
        const UnitType* type = load.FindAvailableType(player);
        auto carries = [&](const AIGroupMember& member) {
            const UnitType* host = member.FindAvailableType(player);
            return host && CanHostThroughChain(*host, type, player, BySeaOrLand);
        };
        if (type && std::ranges::any_of(carrier.members, carries))
            space += ShareOf(load) * static_cast<float>(type->HangarSpaceRequired);
    }
    return space;
}

// Adds up the times as if the units were built one after another. Optional members and those
// without an available type cost nothing.
int64_t EstimateCompositionBuildTicks(const AIGroupComposition& composition, int player) {
    int64_t ticks = 0;
    for (const AIGroupMember& member : composition.members)
        if (const UnitType* type = member.FindAvailableType(player); type && member.IsRequired())
            ticks += EstimateTicksForPoints(player, ProductionPoints, GetTotalProductionCost(*type, player));
    return ticks;
}

// Without a DistanceFrom type there is no limit. A flight distance comes from the type alone,
// while the other two need a probe, which lives until the value has been converted.
int32_t GetCompositionDistanceRange(const AIGroupComposition& composition, int player) {
    constexpr int32_t EndlessFlightKm = 20000;
    UnitType* type = composition.DistanceFrom;
    if (!type) return std::numeric_limits<int32_t>::max();
    switch (composition.DistanceType) {
        case AIGroupComposition::RadarDistance:
            return static_cast<int32_t>(GetRadarRange(*ProbeUnit(*type, player)));
        case AIGroupComposition::FlightDistance:
            return type->Range > 0 ? static_cast<int32_t>(GetEffectiveAttackRadiusForLocalPlayer(*type))
                                   : EndlessFlightKm;
        default:
            return static_cast<int32_t>(ComputeWeaponRanges(*ProbeUnit(*type, player)).Total);
    }
}

// Unlike GetCompositionDistanceRange, this falls back to the leading member's type and lets the
// role of the type choose the range. A flight distance has no case of its own and ends up with the
// weapon ranges.
float GetCompositionReferenceRange(const AIGroupComposition& composition, int player) {
    UnitType* type = composition.DistanceFrom;
    if (!type) type = composition.LeadingMember().FindAvailableType(player);
    if (!type) return Unlimited;
    ProbeUnit probe(*type, player);
    if (composition.DistanceType == AIGroupComposition::RadarDistance || IsCheckRadarSupport(*type))
        return GetRadarRange(*probe);
    WeaponRanges ranges = ComputeWeaponRanges(*probe);
    return IsAntiAirSupport(*type) ? ranges.Air : IsAntiMissileSupport(*type) ? ranges.AntiMissile : ranges.Total;
}

void BuildAllCompositionWeaponLists(int player) {
    for (const AIGroupComposition* group : AICompositions()) BuildCompositionWeaponLists(*group, player);
}
