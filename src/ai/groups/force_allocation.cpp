/*
 * Hands a computer player's free units and its reserve to its plans, in one run for each
 * AllocateForces call. Run gathers both into m_freeUnits and m_reserve, and the filling steps take
 * out what they use, so the order of the steps decides who gets it. Empty plans that the reserve
 * can start come first, then missions, then the other plans by falling priority. New plans are
 * opened for free units and a factory that are left over. Types that were only noted as pending
 * become units at the end.
 */
#include <optional>

#include "ai/missions/planning.h"
#include "ai/plans/creation.h"
#include "ai/plans/members.h"
#include "ai/plans/points.h"
#include "ai/plans/targets.h"
#include "ai/plans/tools.h"
#include "ai/strategy/definition.h"
#include "ai/strategy/plans_and_invasions.h"
#include "ai/strategy/steps.h"
#include "ai/strategy/strategy_record.h"
#include "ai/strategy/tools.h"
#include "ai/unit_roles.h"
#include "rules/units/unit_type.h"
#include "rules/visit_stamps.h"
#include "units/traversal.h"
#include "units/unit_queries.h"

namespace {

// Looks through guests of guests too, so a marked type counts at any depth. What is listed in the
// carry slot is passed over at each level.
bool HostsMarkedType(const VisitStamps& marks, const UnitType& type) {
    for (int slot = 0; slot < type.HostingSlotCount; slot++) {
        if (slot == type.CarrySlot) continue;
        for (const UnitTypeCountNode& guest : type.HostingLists[slot])
            if (marks.IsUnitTypeMarked(guest.type) || HostsMarkedType(marks, *guest.type)) return true;
    }
    return false;
}

const AIGroupComposition* FirstOf(std::initializer_list<const AIGroupComposition*> compositions) {
    for (const AIGroupComposition* composition : compositions)
        if (composition) return composition;
    return nullptr;
}

const AIGroupComposition* FindConventionalComposition(const AIStrategyDef& definition, const UnitType& type) {
    return FirstOf({FindCompositionLedBy(definition.DefenseMinimal, type),
                    FindCompositionLedBy(definition.InvasionMinimal, type),
                    FindCompositionLedBy(definition.DefenseComplements, type),
                    definition.DefenseSupport.FindCompositionForType(type),
                    definition.InvasionSupport.FindCompositionForType(type)});
}

const AIGroupComposition* FindCompositionOfNuclearType(const UnitType& type) {
    for (const NuclearType& role : AINuclearTypes)
        for (const AIGroupComposition* composition : role.compositions)
            if (composition->LeaderAcceptsType(type)) return composition;
    return nullptr;
}

const AIGroupComposition* FindNuclearComposition(const AIStrategyDef& definition, const UnitType& type) {
    return FirstOf({FindCompositionLedBy(definition.NuclearMinimal, type),
                    FindCompositionLedBy(definition.NuclearTarget, type),
                    FindCompositionLedBy(definition.NuclearOptional, type), FindCompositionOfNuclearType(type),
                    definition.NuclearDynamicGroups.FindCompositionForType(type)});
}

class Allocation {
  public:
    explicit Allocation(AIStrategy& strategy) : m_strategy(strategy), m_player(strategy.player) {}
    void Run();

  private:
    void CollectFreeUnits();
    void CollectReserve();
    bool HasSomething() const { return !m_freeUnits.empty() || !m_reserve.empty(); }
    bool CouldUseSomething(const AIGroupComposition& composition) const;

    void Prepare(AIPlan& plan, bool availableOnly);
    void FillFromUnits(AIPlan& plan, PlanNeeds& needs);
    void FillFromReserve(AIPlan& plan, PlanNeeds& needs);
    void FillRequiredFromReserve(AIPlan& plan);
    void FillRequired(AIPlan& plan);
    void FillOptional(AIPlan& plan);

    void StartEmptyPlans(const PlanBuckets& buckets, bool complete);
    void FillPlans(const PlanBuckets& buckets);
    void ServeMissions();
    void RegroupMissions();
    bool OpenPlan(const AIGroupComposition* composition, PlanType type);
    void AdoptFreeUnits(PlanType type);
    void PlaceFactory();

    AIStrategy& m_strategy;
    const int m_player;
    std::vector<Unit*> m_freeUnits;
    UnitTypeCountList m_reserve;  // an entry for each unit
    HeldVisitStamps m_offeredTypes;
    PlanSet m_started;  // wholly from the reserve
    PlanSet m_opened;   // for what no plan wanted
};

// Aircraft that are away from their base belong to it.
void Allocation::CollectFreeUnits() {
    // Marks the units that are spoken for: members of plans, and the own side of defend and invade
    // missions.
    UnitWalk held;
    for (const auto& plan : m_strategy.Plans)
        for (const Unit* member : plan->Members) held.Mark(*member);
    for (const AIRegionMission* mission : ListMissions(m_strategy.GetMissionSet()))
        if (mission->Kind == DefendMission || mission->Kind == InvadeMission)
            MarkUnits(mission->OwnSide, held.Slot(), held.Stamp());
    for (Unit* unit : ListUnitsOf(m_player)) {
        // A mark alone doesn't hold a unit back. One that stands on a mission's side but has no
        // plan is still free, and so is one whose plan link is set though no plan or mission lists
        // it.
        if (held.IsMarked(*unit) && GetPlan(*unit)) continue;
        if (!IsOperational(*unit) || unit->AISuspended || unit->Type->Slave) continue;
        if (unit->Host && unit->Type->UnitClass == AirborneClass) continue;
        m_freeUnits.push_back(unit);
        m_offeredTypes->MarkUnitTypeFamily(unit->Type);
    }
}

// Between two planning cycles the reserve is kept for the missions, but for what only goes aboard something.
void Allocation::CollectReserve() {
    for (const UnitTypeCountNode& node : StateOf(m_player).AvailableUnits) {
        if (!m_strategy.reassignReserve && !node.type->Slave && node.type->UnitClass != AirborneClass) continue;
        // One entry of count 1 for each unit lets a fill step erase exactly one unit: a node with
        // count 3 becomes three entries. A negative count must be cut to 0, as insert would take
        // it for a huge size.
        m_reserve.insert(m_reserve.end(), std::max(0, node.count), {node.type, 1});
        m_offeredTypes->MarkUnitTypeFamily(node.type);
    }
}

// Tells from the type marks whether a type that some member lists, or one that its preferred type
// hosts, was offered. The marks stay when units are taken, so a true answer may concern a type
// that is already used up; the fill methods then find nothing.
bool Allocation::CouldUseSomething(const AIGroupComposition& composition) const {
    return std::ranges::any_of(composition.members, [&](const AIGroupMember& member) {
        auto isOffered = [&](const UnitType* type) { return m_offeredTypes->IsUnitTypeMarked(type); };
        return std::ranges::any_of(member.types, isOffered) ||
               HostsMarkedType(*m_offeredTypes.Get(), *member.GetPreferredType(m_player));
    });
}

void Allocation::Prepare(AIPlan& plan, bool availableOnly) {
    if (!plan.Deployment) ChoosePoints(plan);
    RecomputeNeeds(plan, availableOnly);
}

void Allocation::FillFromUnits(AIPlan& plan, PlanNeeds& needs) {
    // The predicate does the work: each need in turn takes the nearest unit that it accepts, and a
    // need that was met leaves the list. Needs earlier in the list choose first, and of two units
    // equally near the first in m_freeUnits wins.
    size_t filled = std::erase_if(needs, [&](const AIGroupMember* need) {
        Unit* nearest = nullptr;
        float least = 0;
        for (Unit* unit : m_freeUnits) {
            if (!need->AcceptsType(*unit->Type)) continue;
            if (float km = DistanceFromUnit(plan, *unit); !nearest || km < least) {
                nearest = unit;
                least = km;
            }
        }
        if (!nearest) return false;
        AddMember(plan, *nearest);
        std::erase(m_freeUnits, nearest);
        return true;
    });
    if (filled) ChooseLeader(plan);
}

// A group with a leader appears together, later; guests and members of other groups appear at once.
void Allocation::FillFromReserve(AIPlan& plan, PlanNeeds& needs) {
    std::erase_if(needs, [&](const AIGroupMember* need) {
        auto offered = std::ranges::find_if(m_reserve, [&](const auto& node) { return need->AcceptsType(*node.type); });
        if (offered == m_reserve.end()) return false;
        const bool hosted = need->mode == AIGroupMember::Hosted;
        // A type noted as pending leaves the reserve here as well, though its unit is made later
        // by CreatePendingUnits. When a unit can't be created at once, the need is dropped but the
        // entry stays in the reserve for other plans.
        if (plan.Composition->LeaderMember() && !hosted)
            plan.PendingTypes.push_back({offered->type, need->mode});
        else if (!CreateUnitAtDeployment(plan, *offered->type, hosted))
            return true;
        m_reserve.erase(offered);
        return true;
    });
}

void Allocation::FillRequiredFromReserve(AIPlan& plan) {
    for (int level = PlanNeedLevels - 1; level >= 0; level--) FillFromReserve(plan, NeedsOfLevel(plan, level));
}

void Allocation::FillRequired(AIPlan& plan) {
    FillFromUnits(plan, plan.MissingEntries);
    FillRequiredFromReserve(plan);
}

void Allocation::FillOptional(AIPlan& plan) {
    FillFromUnits(plan, plan.MissingOptionalEntries);
    FillFromReserve(plan, plan.MissingOptionalEntries);
}

// Groups of several units get the reserve before it is scattered: first those that it completes, then those whose
// leader it holds.
void Allocation::StartEmptyPlans(const PlanBuckets& buckets, bool complete) {
    for (auto bucket = buckets.rbegin(); bucket != buckets.rend(); ++bucket)
        for (const auto& [plan, level] : *bucket) {
            if (!plan->Members.empty() || m_started.contains(plan)) continue;
            const EntryMatches fit = CountEntryMatches(*plan, m_reserve);
            // In the first pass a plan needs at least two entries, all matched; in the second it
            // needs the leader matched and something missing. With four entries, four matches
            // start it in the first pass, the leader and one more in the second. A plan whose
            // single entry is matched starts in neither and is left to FillPlans.
            if (complete ? fit.unmatched > 0 || fit.matched < 2 : fit.unmatched == 0 || !fit.leaderCovered) continue;
            m_started.insert(plan);
            Prepare(*plan, true);
            FillRequiredFromReserve(*plan);
        }
}

// Optional members come after the required ones of the next lower priority.
void Allocation::FillPlans(const PlanBuckets& buckets) {
    PlanSet served;
    // The loop goes on to -1 so that the optional members of bucket 0 get their turn. With three
    // buckets the order is: required 2, required 1, optional 2, required 0, optional 1, optional
    // 0.
    for (int priority = static_cast<int>(buckets.size()) - 1; priority >= -1 && HasSomething(); priority--) {
        if (priority >= 0)
            for (const auto& [plan, level] : buckets[priority]) {
                if (m_started.contains(plan) || !HasSomething() || !CouldUseSomething(*plan->Composition)) continue;
                if (!served.insert(plan).second) continue;
                Prepare(*plan, true);
                FillRequired(*plan);
            }
        if (priority + 1 < std::ssize(buckets))
            for (const auto& [plan, level] : buckets[priority + 1])
                if (served.contains(plan)) FillOptional(*plan);
    }
}

void Allocation::ServeMissions() {
    AssignPlansToMissions(m_strategy.GetMissionSet(), m_strategy, m_reserve, m_freeUnits);
}

void Allocation::RegroupMissions() {
    TakeOptionalsFromExisting(m_strategy.GetMissionSet(), m_strategy);
    MergePlansWithSameDestination(m_strategy.GetMissionSet(), m_strategy);
}

// True means that a plan was opened, not that it got anything. Being Dynamic, it can be retired by
// ReconcilePlans once it has no members and no request or carrier wish matches it.
bool Allocation::OpenPlan(const AIGroupComposition* composition, PlanType type) {
    if (!composition) return false;
    AIPlan& plan = AppendPlan(m_strategy, *composition, type);
    plan.Dynamic = plan.Optional = plan.OnceAssembled = true;
    m_opened.insert(&plan);
    Prepare(plan, false);
    FillRequired(plan);
    FillOptional(plan);
    return true;
}

void Allocation::AdoptFreeUnits(PlanType type) {
    const AIStrategyDef& definition = *m_strategy.definition;
    // OpenPlan takes units out of m_freeUnits, so the loop runs over a copy, and each unit is
    // looked up again in case a plan opened for an earlier one has taken it.
    for (Unit* unit : std::vector(m_freeUnits)) {
        if (!IsListed(m_freeUnits, unit)) continue;
        if (type == NuclearPlan && !unit->Host) OpenPlan(FindNuclearComposition(definition, *unit->Type), type);
        if (type == DefencePlan && !IsFlyingClass(unit->Type->UnitClass))
            OpenPlan(FindConventionalComposition(definition, *unit->Type), type);
    }
}

// Something that builds others must not lie in the reserve.
void Allocation::PlaceFactory() {
    auto factory = std::ranges::find_if(m_reserve, [](const UnitTypeCountNode& node) {
        return node.type->UnitClass == GroundClass && !node.type->Slave && !node.type->ProducesUnits.empty();
    });
    if (factory == m_reserve.end()) return;
    const UnitType& type = *factory->type;
    if (!OpenPlan(FindNuclearComposition(*m_strategy.definition, type), NuclearPlan))
        OpenPlan(FindConventionalComposition(*m_strategy.definition, type), DefencePlan);
}

void Allocation::Run() {
    CollectFreeUnits();
    // With nothing to hand out, the missions are still served, plans merged and pending units
    // created. reassignReserve is left as it is, so a wish to reassign waits for a run that has
    // something to give.
    if (m_freeUnits.empty() && StateOf(m_player).AvailableUnits.empty()) {
        ServeMissions();
        RegroupMissions();
        for (const auto& plan : m_strategy.Plans) CreatePendingUnits(*plan, false);
        return;
    }
    CollectReserve();
    // The buckets hold plan pointers and are read again in FillPlans, so the plans in them must
    // live until then. RegroupMissions, which merges plans, comes after it.
    const PlanBuckets buckets = CollectPlansByPriority(m_strategy, false);
    StartEmptyPlans(buckets, true);
    StartEmptyPlans(buckets, false);
    ServeMissions();
    FillPlans(buckets);
    RegroupMissions();
    // Defence goes first, so a unit fit for both kinds of composition ends up in a conventional
    // group.
    AdoptFreeUnits(DefencePlan);
    AdoptFreeUnits(NuclearPlan);
    PlaceFactory();
    for (const auto& plan : m_strategy.Plans) CreatePendingUnits(*plan, m_opened.contains(plan.get()));
    for (const auto& plan : m_strategy.Plans) ReleaseLists(*plan);
    m_strategy.reassignReserve = false;
    CheckPlanMembership(m_strategy);
}

}  // namespace

void AllocateForces(AIStrategy& strategy) { Allocation(strategy).Run(); }
