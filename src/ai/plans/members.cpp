/*
 * Keeps a plan's member list, leader and unit links in step, and works out which entries of its
 * composition nobody fills yet. Most answers rest on one matching: each type in hand is used up by
 * the first entry that accepts it, and the entries left over are the needs. ComputeMissingEntries
 * and CollectHostingNeeds store such needs in the plan's lists, which ClearBuildRequests empties
 * together. ReviewAssembly and ComputePriority then read the members and the plan's flags to tell
 * whether the group is complete and how urgent it is.
 */
#include "ai/plans/members.h"

#include "ai/groups/composition.h"
#include "ai/plans/points.h"
#include "ai/plans/tools.h"
#include "ai/strategy/strategy_record.h"
#include "rules/technologies/research.h"
#include "rules/units/availability.h"
#include "rules/units/unit_type.h"
#include "seams/leaders.h"
#include "state/technology.h"
#include "units/hosting/hosting.h"
#include "units/traversal.h"
#include "units/unit_queries.h"

namespace {

// Takes a type that fits the entry out of the list.
bool TakeFitting(std::vector<const UnitType*>& types, const AIGroupMember& entry) {
    // The type found is erased, so one unit cannot fill two entries: with two types in hand and
    // three entries that accept them, the third call returns false.
    auto fitting = std::ranges::find_if(types, [&](const UnitType* type) { return entry.AcceptsType(*type); });
    if (fitting == types.end()) return false;
    types.erase(fitting);
    return true;
}

std::vector<const UnitType*> ListMemberTypes(const AIPlan& plan) {
    std::vector<const UnitType*> types;
    for (const Unit* member : plan.Members) types.push_back(member->Type);
    return types;
}

// What was bought for the plan fills its place already.
std::vector<const UnitType*> ListTypesInHand(const AIPlan& plan) {
    std::vector<const UnitType*> types = ListMemberTypes(plan);
    for (const AIPlanPendingType& pending : plan.PendingTypes) types.push_back(pending.type);
    return types;
}

// A type without a technology is not ruled out here, whatever the player has.
bool CanNeverHave(const UnitType& type, int player) {
    return type.Tech && (BannedInCurrentWorld(*type.Tech) || IsDisabledFor(*type.Tech, player));
}

PlanNeeds ListUnfilledEntries(const AIPlan& plan, bool skipUnavailable) {
    std::vector<const UnitType*> inHand = ListTypesInHand(plan);
    PlanNeeds unfilled;
    for (const AIGroupMember& entry : plan.Composition->members) {
        const UnitType& type = *entry.GetPreferredType(plan.Player);
        // With skipUnavailable false, a type that is merely unavailable for now stays on the list
        // as a need. A skipped entry is passed over before the matching, so it uses up no unit
        // that a later entry could take.
        if (!IsAvailableToPlayer(type, plan.Player) && (skipUnavailable || CanNeverHave(type, plan.Player))) continue;
        // The result points into the composition's own members, so it must not outlive them.
        if (!TakeFitting(inHand, entry)) unfilled.push_back(&entry);
    }
    return unfilled;
}

int PriorityOfAssembly(const AIPlan& plan) {
    // A group that was never assembled scores 4 if vital and 1 otherwise. Once it has been
    // assembled it scores 0, unless it was wiped out: then 2 if vital and 1 if not.
    const bool vital = plan.MinRequired && (plan.plan_type == NuclearPlan || plan.plan_type == DomesticPlan);
    if (!plan.OnceAssembled) return vital ? 4 : 1;
    const bool wipedOut = plan.MinRequired && !plan.Dynamic && !plan.Optional && plan.Members.empty();
    return !wipedOut ? 0 : vital ? 2 : 1;
}

}  // namespace

void AddMember(AIPlan& plan, Unit& unit) {
    // Done before the unit joins, so the places are chosen while it is not yet among the members.
    if (!plan.Deployment) ChoosePoints(plan);
    plan.Members.push_back(&unit);
}

void RemoveMember(AIPlan& plan, Unit& unit) {
    std::erase(plan.Members, &unit);
    if (plan.Leader == &unit) plan.Leader = nullptr;
    // A unit that has been handed to another plan already keeps its new link.
    if (GetPlan(unit) == &plan) SetPlan(unit, nullptr);
}

bool HasMember(const AIPlan& plan, const Unit* unit) { return Holds(plan.Members, unit); }

void PruneDeadMembers(AIPlan& plan) {
    // The loop runs over a copy, because RemoveMember erases from the list itself and would
    // invalidate the iterators.
    for (Unit* member : std::vector(plan.Members))
        if (!IsOperational(*member)) RemoveMember(plan, *member);
}

void PruneMembers(AIPlan& plan) {
    if (plan.SpecificTarget && !IsOperational(*plan.SpecificTarget)) plan.SpecificTarget = nullptr;
    // A plan that was empty beforehand keeps its places and targets; they are cleared by the call
    // that removes the last member.
    if (plan.Members.empty()) return;
    for (Unit* member : std::vector(plan.Members))
        if (!IsAlive(*member)) RemoveMember(plan, *member);
    if (!plan.Members.empty()) return;
    ClearPoints(plan);
    plan.ChosenTargets.clear();
    plan.PrimaryCandidates.clear();
    plan.SecondaryCandidates.clear();
}

void ChooseLeader(AIPlan& plan) {
    plan.LeaderIsPrimary = false;
    // The first member stands in even if it is not operational, so a plan with members gets some
    // leader.
    plan.Leader = plan.Members.empty() ? nullptr : plan.Members.front();
    bool replaceable = plan.Leader && HasOrderOfKind(*plan.Leader, otFollow);
    for (Unit* member : plan.Members) {
        if (!IsOperational(*member)) continue;
        const bool follows = HasOrderOfKind(*member, otFollow);
        if (plan.Composition->LeaderAcceptsType(*member->Type)) {
            plan.Leader = member;
            plan.LeaderIsPrimary = true;
            // A member of a leader's type that follows nobody ends the search. One that follows is
            // kept for the moment, while the loop looks on for a better one.
            if (!follows) return;
        } else if (replaceable && !follows) {
            plan.Leader = member;
            replaceable = false;
        }
    }
}

// Members go through RemoveMember rather than a plain clear, so that their links to the plan are
// cut as well. Each call shortens the list, which is what ends the loop.
void ReleaseNodeLists(AIPlan& plan) {
    while (!plan.Members.empty()) RemoveMember(plan, *plan.Members.back());
    plan.Leader = plan.SpecificTarget = nullptr;
    ReleaseLists(plan);
    plan.ListsReleased = true;
}

void StampPlanUnits(const AIPlan& plan, int slot, int64_t stamp) {
    // The leader, the specific target and either side of a target entry may be null, so the check
    // sits here once for all of them.
    auto mark = [&](const Unit* unit) {
        if (unit) StampUnitAndHostChain(*unit, slot, stamp);
    };
    for (const Unit* member : plan.Members) mark(member);
    mark(plan.Leader);
    mark(plan.SpecificTarget);
    for (auto* list : {&plan.PrimaryCandidates, &plan.SecondaryCandidates, &plan.ChosenTargets, &plan.AttackTargets}) {
        for (const AITargetEntry& entry : *list) {
            mark(entry.target);
            mark(entry.attacker);
        }
    }
}

// The point is written only when the result is true; otherwise the caller's value stays as it was.
bool GetForceGroupDestination(const Unit& unit, GlobePoint& point) {
    const AIPlan* plan = GetPlan(unit);
    if (!plan || !plan->SpecificDestination) return false;
    point = plan->SpecificPoint;
    return true;
}

// ---- What it lacks ----

void ClearBuildRequests(AIPlan& plan) {
    plan.MissingEntries.clear();
    plan.HostedNeedsMost.clear();
    plan.HostedNeedsAll.clear();
    plan.MissingOptionalEntries.clear();
    plan.BuildRequestsValid = false;
}

void ReleaseLists(AIPlan& plan) {
    ClearBuildRequests(plan);
    plan.PendingTypes.clear();
    plan.AttackTargets.clear();
}

// Appends to the two lists without emptying them, so ClearBuildRequests has to come first or
// entries would be listed twice.
void ComputeMissingEntries(AIPlan& plan, bool skipUnavailable) {
    for (const AIGroupMember* entry : ListUnfilledEntries(plan, skipUnavailable))
        (entry->IsRequired() ? plan.MissingEntries : plan.MissingOptionalEntries).push_back(entry);
    // With no members and no required entry left, for instance because those types were all
    // skipped, the optional ones go too. Otherwise a group without a core would ask for its extras
    // alone.
    if (plan.Members.empty() && plan.MissingEntries.empty()) plan.MissingOptionalEntries.clear();
    plan.BuildRequestsValid = true;
}

PlanNeeds ListMissingRequiredEntries(const AIPlan& plan, bool skipUnavailable) {
    PlanNeeds missing = ListUnfilledEntries(plan, skipUnavailable);
    // Filtered after the matching, so an optional entry that comes earlier may have used up a unit
    // that a required one would accept.
    std::erase_if(missing, [](const AIGroupMember* entry) { return !entry->IsRequired(); });
    return missing;
}

void CollectHostingNeeds(AIPlan& plan) {
    ClearBuildRequests(plan);
    std::vector<int32_t> all, most, some;
    float worstRatio = 0;
    for (const Unit* member : plan.Members) CollectMissingHostedTypes(*member, all, most, some, worstRatio);
    auto enter = [](const std::vector<int32_t>& typeIds, PlanNeeds& needs) {
        // Each id is turned into an entry that stands for that one type, so these needs have the
        // same form as those from a composition. The id must belong to a known type, since the
        // result is dereferenced at once.
        for (int32_t id : typeIds) needs.push_back(&GetSingleTypeMember(*FindUnitTypeById(id)));
    };
    enter(all, plan.HostedNeedsAll);
    enter(most, plan.HostedNeedsMost);
    enter(some, plan.MissingEntries);
}

// A missing type that the owner cannot have at present does not count, or the unit would keep its
// plan from ever being assembled.
bool LacksRequiredHosted(const Unit& unit) {
    UnitTypeCountList missing;
    std::vector<Unit*> excess;
    ComputeHostedShortfall(unit, missing, excess, false);
    return std::ranges::any_of(
        missing, [&](const UnitTypeCountNode& node) { return IsAvailableToPlayer(*node.type, unit.Owner); });
}

bool TakeOptionalEntry(AIPlan& plan, const UnitType& type, bool erase) {
    PlanNeeds& needs = plan.MissingOptionalEntries;
    auto entry = std::ranges::find_if(needs, [&](const AIGroupMember* need) { return need->AcceptsType(type); });
    if (entry == needs.end()) return false;
    if (erase) needs.erase(entry);
    return true;
}

// Each need takes one unit from the first type that fits. With a count of 2 for one type and three
// needs that accept it, two needs go, the type leaves the list and one need remains.
bool ConsumeCoveredEntries(UnitTypeCountList& types, PlanNeeds& needs) {
    return std::erase_if(needs, [&](const AIGroupMember* need) {
        auto node = std::ranges::find_if(types, [&](const UnitTypeCountNode& n) { return need->AcceptsType(*n.type); });
        if (node == types.end()) return false;
        if (--node->count <= 0) types.erase(node);
        return true;
    });
}

EntryMatches CountEntryMatches(const AIPlan& plan, const UnitTypeCountList& types) {
    std::vector<const UnitType*> members = ListMemberTypes(plan), offered;
    for (const UnitTypeCountNode& node : types) offered.push_back(node.type);

    EntryMatches matches;
    // Members are matched before the offer, and an entry that a member fills is counted in neither
    // number. With required entries A, B and C, a member for A and an offer of B, the result is
    // one matched and one unmatched.
    for (const AIGroupMember& entry : plan.Composition->members) {
        if (!entry.IsRequired() || !entry.FindAvailableType(plan.Player)) continue;
        bool covered = TakeFitting(members, entry);
        if (!covered) {
            covered = TakeFitting(offered, entry);
            (covered ? matches.matched : matches.unmatched)++;
        }
        if (covered && entry.mode == AIGroupMember::Leader) matches.leaderCovered = true;
    }
    return matches;
}

bool ReviewAssembly(AIPlan& plan) {
    if (plan.Composition->IsObsoleteFor(plan.Player)) {
        // Without MinRequired the plan is no longer vital for PriorityOfAssembly, and as an
        // optional one it loses a further point in ComputePriority.
        plan.Optional = plan.Obsolete = true;
        plan.MinRequired = false;
        return true;
    }
    if (plan.Members.empty()) {
        plan.Assembled = false;
        // Nobody waits for a group that can never be built.
        return ListMissingRequiredEntries(plan, false).empty();
    }
    // Pending types do not help here, as CountEntryMatches looks at the members alone: what was
    // bought has to arrive before the group counts as assembled.
    plan.Assembled = std::ranges::none_of(plan.Members, [](const Unit* unit) { return LacksRequiredHosted(*unit); }) &&
                     CountEntryMatches(plan, {}).unmatched == 0;
    return plan.Assembled;
}

void ComputePriority(AIPlan& plan, bool urgent, bool favoured) {
    // A vital nuclear plan that was never assembled, is urgent and not optional, with a BuildCount
    // of 0 and no other bonus, gets 4 + 2 + 1 = 7.
    int priority = plan.BuildCount + favoured + PriorityOfAssembly(plan);
    if (plan.plan_type == NuclearPlan && urgent) priority += 2;
    if (!plan.Optional) priority += 1;
    if (plan.UnitsLacking) priority += 3;
    if (plan.plan_type == TransportPlan && !plan.Leader && Holds(plan.Strategy->wantedCarriers, plan.Composition))
        priority += 5;
    // Apart from BuildCount no term can be negative, so the floor matters only when that is below
    // zero.
    plan.Priority = std::max(priority, 0);
}
