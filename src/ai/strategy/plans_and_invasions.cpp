/*
 * Keeps an AI player's plans and its approved invasions, both stored in the strategy record.
 * CreateInitialPlans fills the plan list from the definition's groups, CheckPlanMembership makes
 * units and plans agree on who belongs where, and ReviewPlans prunes the plans and reports what
 * isn't assembled yet. Parents and swaps of destinations are worked out from the positions of the
 * plans' leaders, so leaders have to be chosen first. An approved region enters a list ordered by
 * index, counts down until it is due for another look, and leaves when it lapses or is forgotten.
 */
#include "ai/strategy/plans_and_invasions.h"

#include <cmath>

#include "ai/map/points.h"
#include "ai/missions/invasion.h"
#include "ai/plans/creation.h"
#include "ai/plans/members.h"
#include "ai/plans/points.h"
#include "ai/plans/tools.h"
#include "ai/strategy/definition.h"
#include "ai/strategy/steps.h"
#include "ai/strategy/strategy_record.h"
#include "ai/strategy/tools.h"
#include "core/log.h"
#include "players/player_status.h"
#include "rules/units/ground.h"
#include "rules/units/states.h"
#include "rules/units/values.h"
#include "state/map/map_struct.h"
#include "state/world_state.h"
#include "units/movement/motion.h"
#include "units/traversal.h"
#include "units/unit_queries.h"

namespace {

bool HasLeaderOnMap(const AIPlan& plan) { return plan.Leader && IsOperational(*plan.Leader); }

// ---- The first plans ----

enum class Standing { MinRequired, Target, Optional };

// Target leaves both flags off. Optional plans start as once assembled, so ReviewPlans doesn't
// count them as a gap in readiness while they are still empty.
void AddInitialPlans(AIStrategy& strategy, const AIGroupList& groups, Standing standing, PlanType type) {
    for (const AIGroupEntry& entry : groups) {
        AIPlan& plan = AppendPlan(strategy, *entry.composition, type);
        plan.MinRequired = standing == Standing::MinRequired;
        plan.Optional = plan.OnceAssembled = standing == Standing::Optional;
    }
}

// The nearest to the plan's region; for a plan without one, the one with the fewest children.
AIPlan* ChooseParent(const AIStrategy& strategy, const AIPlan& child) {
    const Region* region = GetRegionByIndex(child.Region);
    AIPlan* best = nullptr;
    float least = Unlimited;
    for (const auto& plan : strategy.Plans) {
        // With a region the cost is measured from the candidate's leader, so a candidate without
        // one is passed over. Without a region the leader doesn't matter.
        if (plan.get() == &child || plan->Composition != child.Composition->LinkTo || (region && !plan->Leader))
            continue;
        // The count works because LinkParentPlans clears the old links and then assigns child by
        // child. Three children without a region and two possible parents are dealt out as first,
        // second, first: the counts are 0 and 0, then 1 and 0, then 1 and 1, and a tie goes to the
        // earlier plan.
        const float cost =
            region ? AngleToLocation(*plan->Leader, child.Deployment ? child.Deployment->Position() : region->Centre)
                   : static_cast<float>(std::ranges::count(strategy.Plans, plan->ID, &AIPlan::Parent));
        if (cost >= least) continue;
        least = cost;
        best = plan.get();
    }
    return best;
}

// ---- Members ----

// Guests that no plan lists belong to their host's.
void SettleGuests(Unit& host, const UnitWalk& listed) {
    for (const HostedEntry& guest : host.Hosted) {
        // A guest gets its plan before its own guests are visited, so the plan passes down through
        // nested hosts. A listed guest keeps its own plan and hands that one on.
        if (!listed.IsMarked(*guest.unit)) SetPlan(*guest.unit, GetPlan(host));
        SettleGuests(*guest.unit, listed);
    }
}

// The member pointer selects the role masks to test, so one walk serves support and nuclear roles.
// Guests are searched even when the unit itself doesn't match.
void CollectLed(AIRoleMasks UnitType::*masks, int role, Unit& unit, std::vector<AIPlan*>& plans) {
    if (AIPlan* plan = GetPlan(unit); plan && HasBit((unit.Type->*masks).any, role)) {
        if (!plan->Leader) ChooseLeader(*plan);
        if (plan->Leader == &unit) AppendOnce(plans, plan);
    }
    for (const HostedEntry& guest : unit.Hosted) CollectLed(masks, role, *guest.unit, plans);
    for (const UnitRefNode& guest : unit.LaunchedHosted)
        if (guest.unit) CollectLed(masks, role, *guest.unit, plans);
}

// A nuclear plan holds back nuclear readiness whether it is required or not; the other flags need
// a required plan. With PreferNuclear at 30 a required nuclear plan clears both nuclear and
// invasion, with 0 it clears nuclear alone.
void NoteUnassembled(const AIPlan& plan, PlanReadiness& readiness) {
    if (plan.plan_type == NuclearPlan) readiness.nuclear = false;
    if (!plan.MinRequired) return;
    if ((plan.plan_type == InvasionPlan || plan.plan_type == TransportPlan) && !plan.Dynamic)
        readiness.invasion = false;
    if (plan.plan_type == NuclearPlan && plan.Strategy->definition->PreferNuclear > 0) readiness.invasion = false;
    if (plan.plan_type == DefencePlan) readiness.defence = false;
}

// A leader that is still aboard when its transport is over is set down where it is.
void FreeStrandedLeader(AIPlan& plan) {
    Unit* leader = plan.Leader;
    if (!leader || !IsAlive(*leader) || !leader->Host) return PruneDeadMembers(plan);
    // Climbs to the first host that is operational or has no host of its own. Load ends as the
    // unit directly inside that carrier, which may be the leader or something that holds it.
    Unit* load = leader;
    while (!IsOperational(*load->Host) && load->Host->Host) load = load->Host;
    Unit& carrier = *load->Host;
    if (IsFlyingClass(carrier.Type->UnitClass) && carrier.Type->Range > 0) {
        if (HasOrderOfKind(carrier, otLaunchAircraft)) CancelOrders(carrier, true);
    } else if (!IsOperational(*leader) && UnitCanEnterTerritoryHere(carrier, *leader->Type)) {
        // The target is the carrier's own position, so it needn't travel. For a leader in unit A
        // inside carrier B, load is A and nested is set.
        UnitOrder order = InitTargetOrder(carrier.Position, load, nullptr);
        order.opt.nested = load != leader;
        order.automatic = true;
        GiveOrder(carrier, order, true);
    }
}

// ---- Destinations ----

bool TravelsLike(const AIPlan& other, const AIPlan& plan, int area) {
    return &other != &plan && other.Composition == plan.Composition && other.SpecificDestination &&
           HasLeaderOnMap(other) && GetConnectionAreaId(*other.Leader) == area;
}

float WayTo(const AIPlan& traveller, const AIPlan& owner) {
    return AngleToLocation(*traveller.Leader, owner.SpecificPoint);
}

// Two plans with 0.5 each to go, 1.0 together, swap if that brings the sum to 0.85 but not to
// 0.95. The margin stops swaps for a trifling gain.
constexpr float WorthwhileShare = 0.9f;  // of the two ways

void SwapDestinations(AIPlan& plan, AIPlan& other, const UnitWalk& walk) {
    std::swap(plan.SpecificPoint, other.SpecificPoint);
    std::swap(plan.Region, other.Region);
    CancelCargoTransport(plan);
    CancelCargoTransport(other);
    // The mark says that this leader has a new destination: with the same walk HandOverDestination
    // then skips it, while ExchangeDestinations takes it as a plan to improve.
    walk.Mark(*other.Leader);
}

// ---- Orbits ----

// From the ways of the satellites that are up, or from the launch.
float GetAngleFromCoverage(const std::vector<Unit*>& satellites, const GlobePoint& launch, const GlobePoint& point) {
    float angle = satellites.empty() ? launch.DistanceTo(point) : Pi;
    // The dot product of the orbit's normal and the point is the sine of the point's angle from
    // the orbit's plane: 0 on the track, 1 at the normal, which gives a quarter turn. The absolute
    // value treats both sides alike, and the limit of 1 keeps a rounding error from turning the
    // arcsine into NaN.
    for (const Unit* satellite : satellites)
        angle = std::min(angle, std::asin(std::min(1.0f, std::abs(DotVec3(satellite->HeadingNormal, point.vector)))));
    return angle;
}

template <class Approvals>
auto* FindApproval(Approvals& approvals, int region) {
    auto found = std::ranges::find(approvals, region, &InvasionApproval::id);
    return found == approvals.end() ? nullptr : &*found;
}

void Approve(AIStrategy& strategy, const AIRegionMission& mission) {
    ForceRedeployForInvasion(mission);
    ApproveInvasion(strategy, *mission.Region);
    RequestReplan(strategy);
}

}  // namespace

AIPlan* FindPlanById(AIStrategy& strategy, int64_t id) {
    auto found = std::ranges::find(strategy.Plans, id, &AIPlan::ID);
    return found == strategy.Plans.end() ? nullptr : found->get();
}

int64_t GetNextPlanId(const AIStrategy& strategy) {
    // Starting from 0 gives -1 for an empty list and keeps 0 free, which Parent uses for no
    // parent. Plans -1 and -4 give -5; the gap between them isn't filled.
    int64_t lowest = 0;
    for (const auto& plan : strategy.Plans) lowest = std::min(lowest, plan->ID);
    return lowest - 1;
}

AIPlan& AppendPlan(AIStrategy& strategy, const AIGroupComposition& composition, int planType) {
    auto plan = std::make_unique<AIPlan>(strategy, &composition, planType);
    plan->ID = GetNextPlanId(strategy);
    return *strategy.Plans.emplace_back(std::move(plan));
}

void CreateInitialPlans(AIStrategy& strategy) {
    if (!strategy.Plans.empty()) return;
    const AIStrategyDef& definition = *strategy.definition;
    // Above 50 the required nuclear plans go ahead of the invasion plans. The order has effects
    // later: an earlier plan wins a tie for parent and keeps a unit that two plans list.
    const bool nuclearFirst = definition.PreferNuclear > 50;
    AddInitialPlans(strategy, definition.DefenseMinimal, Standing::MinRequired, DefencePlan);
    if (nuclearFirst) AddInitialPlans(strategy, definition.NuclearMinimal, Standing::MinRequired, NuclearPlan);
    AddInitialPlans(strategy, definition.InvasionMinimal, Standing::MinRequired, InvasionPlan);
    if (!nuclearFirst) AddInitialPlans(strategy, definition.NuclearMinimal, Standing::MinRequired, NuclearPlan);
    AddInitialPlans(strategy, definition.DomesticMinimal, Standing::MinRequired, DomesticPlan);
    AddInitialPlans(strategy, definition.NuclearTarget, Standing::Target, NuclearPlan);
    AddInitialPlans(strategy, definition.NuclearOptional, Standing::Optional, NuclearPlan);
    AddInitialPlans(strategy, definition.DomesticOptional, Standing::Optional, DomesticPlan);
    // Linking waits for the last group, because a plan's parent may be added after the plan
    // itself.
    LinkParentPlans(strategy);
}

void LinkParentPlans(AIStrategy& strategy) {
    // This pass has to finish before the next one starts, since ChooseParent reads the leaders of
    // other plans and counts the links made so far.
    for (const auto& plan : strategy.Plans) {
        plan->Parent = 0;
        if (!plan->Leader) ChooseLeader(*plan);
    }
    for (const auto& plan : strategy.Plans)
        if (const AIPlan* parent = plan->Composition->LinkTo ? ChooseParent(strategy, *plan) : nullptr)
            plan->Parent = parent->ID;
}

void CheckPlanMembership(AIStrategy& strategy) {
    UnitWalk listed;
    for (const auto& plan : strategy.Plans)
        std::erase_if(plan->Members, [&](Unit* member) {
            if (listed.IsMarked(*member)) {
                LogWarning("Unit %d is already referenced by another plan, removing from plan %d\n",
                           static_cast<int>(member->UID), static_cast<int>(plan->ID));
                // When the same plan lists the unit twice, GetPlan gives this plan and the leader
                // stays. When an earlier plan owns the unit, this one must not go on being led by
                // it.
                if (plan->Leader == member && GetPlan(*member) != plan.get()) plan->Leader = nullptr;
                return true;
            }
            if (!IsAlive(*member)) return false;
            SetPlan(*member, plan.get());
            listed.Mark(*member);
            return false;
        });
    for (Unit* unit : ListUnitsOf(strategy.player)) {
        // This needs the marks of the whole plan list, or members of later plans would lose
        // theirs. The host comes before its guests, which copy its plan.
        if (!listed.IsMarked(*unit)) SetPlan(*unit, nullptr);
        SettleGuests(*unit, listed);
    }
}

void MarkPlansForRedeployment(AIStrategy& strategy) {
    for (const auto& plan : strategy.Plans) {
        ClearPoints(*plan);
        plan->NeedNewPoints = true;
    }
}

PlanReadiness ReviewPlans(AIStrategy& strategy) {
    PlanReadiness readiness;
    for (const auto& plan : strategy.Plans) {
        PruneMembers(*plan);
        // The flag is set here but not taken back, so a plan that was complete once doesn't lower
        // readiness when it loses units later.
        if (ReviewAssembly(*plan)) plan->OnceAssembled = true;
        if (!plan->OnceAssembled) NoteUnassembled(*plan, readiness);
        ChooseLeader(*plan);
        if (!plan->LeaderIsPrimary && plan->TransportOrders.empty()) FreeStrandedLeader(*plan);
    }
    return readiness;
}

bool RequestUnitType(AIStrategy& strategy, UnitType& type, AIPlan* plan) {
    if (IsListed(strategy.wantedUnitTypes, &type)) return true;
    if (IsUnitTypeAvailableToPlayer(*GetCurrentWorld(), strategy.player, &type))
        return !plan || CreateUnitAtDeployment(*plan, type, type.Slave || type.UnitClass == AirborneClass);
    strategy.wantedUnitTypes.push_back(&type);
    return false;
}

void CollectLedPlans(int supportType, std::span<Unit* const> units, std::vector<AIPlan*>& plans) {
    for (Unit* unit : units) CollectLed(&UnitType::SupportType, supportType, *unit, plans);
}

void CollectLedNuclearPlans(int nuclearType, std::span<Unit* const> units, std::vector<AIPlan*>& plans) {
    for (Unit* unit : units) CollectLed(&UnitType::NuclearType, nuclearType, *unit, plans);
}

std::vector<GlobePoint> CollectCompositionPoints(const AIStrategy& strategy, const AIGroupComposition& composition) {
    std::vector<GlobePoint> points;
    for (const auto& plan : strategy.Plans) {
        if (plan->Composition != &composition) continue;
        // The most definite place wins: a member's position, then the deployment, then the
        // region's centre. A plan with none of them adds nothing, so there can be fewer points
        // than plans.
        if (!plan->Members.empty())
            points.push_back(plan->Members.front()->Position);
        else if (plan->Deployment)
            points.push_back(plan->Deployment->Position());
        else if (const Region* region = GetRegionByIndex(plan->Region))
            points.push_back(region->Centre);
    }
    return points;
}

UnitTypeCountList CollectSupportProduction(const AIStrategyDef& definition, int player, bool defence) {
    const AISupportTable& table = defence ? definition.DefenseSupport : definition.InvasionSupport;
    UnitTypeCountList collected;
    auto collect = [&](const AIGroupEntry& entry) {
        // The count is the player's whole reserve of a type, so a type goes in once however many
        // groups name it: three in reserve and two groups give one entry of 3.
        for (const AIGroupMember& member : entry.composition->members)
            for (UnitType* type : member.types)
                if (int32_t count = SumUnitTypeCount(StateOf(player).AvailableUnits, type);
                    count > 0 && !HasUnitTypeWithCount(collected, type))
                    collected.push_back(MakeUnitTypeCount(type, count));
    };
    // One index runs over both tables, so water needs at least as many rows as land.
    for (size_t type = 0; type < table.land.size(); type++)
        for (const AISupportRow* row : {&table.land[type], &table.water[type]})
            for (const AIGroupEntry& entry : row->groups) {
                collect(entry);
                std::ranges::for_each(entry.alternatives, collect);
            }
    return collected;
}

void ReleaseDestinationPlan(AIStrategy& strategy, const AIRegionMission& mission) {
    auto found = std::ranges::find_if(strategy.Plans, [&](const auto& plan) {
        if (plan->Region != mission.Region->Index || !plan->SpecificDestination || !plan->Leader) return false;
        const Unit& leader = *plan->Leader;
        const GlobePoint& destination = plan->SpecificPoint;
        // The leader is off the map or in another region, yet shares a connection area with the
        // destination, so it can get there without a transport.
        return (!IsOperational(leader) || GetRegion(leader) != mission.Region) &&
               IsPointNearNeedyCity(mission, destination, leader.Type) &&
               GetConnectionAreaId(leader) ==
                   GetConnectionAreaAtForType(destination.mapX, destination.mapY, *leader.Type);
    });
    if (found == strategy.Plans.end()) return;
    AIPlan& plan = **found;
    CancelCargoTransport(plan);
    plan.SpecificDestination = false;
    plan.Region = -1;
}

AIPlan* HandOverDestination(AIStrategy& strategy, const UnitWalk& walk, AIPlan& plan) {
    if (!plan.Leader) return nullptr;
    // This is the area of the plan's destination, not of its leader: whoever takes over must
    // already be connected to that place.
    const int area = GetConnectionAreaAtForType(plan.SpecificPoint.mapX, plan.SpecificPoint.mapY, *plan.Leader->Type);
    AIPlan* best = nullptr;
    for (const auto& other : strategy.Plans) {
        if (!TravelsLike(*other, plan, area) || other->Region == plan.Region) continue;
        // A candidate's leader already stands in the region that this plan is bound for, while its
        // own destination lies in another. Marked leaders keep the destination they were just
        // given.
        if (walk.IsMarked(*other->Leader) || GetRegionIndex(*other->Leader) != plan.Region) continue;
        if (WayTo(plan, *other) + WayTo(*other, plan) >= WorthwhileShare * (WayTo(plan, plan) + WayTo(*other, *other)))
            continue;
        // Among the worthwhile swaps the plan nearest to the point that is given away wins, not
        // the one with the largest saving.
        if (!best || WayTo(*other, plan) < WayTo(*best, plan)) best = other.get();
    }
    if (best) SwapDestinations(plan, *best, walk);
    return best;
}

void ExchangeDestinations(AIStrategy& strategy, const UnitWalk& walk) {
    for (auto at = strategy.Plans.begin(); at != strategy.Plans.end(); ++at) {
        AIPlan& plan = **at;
        if (!plan.SpecificDestination || plan.Region < 0 || !HasLeaderOnMap(plan) || !walk.IsMarked(*plan.Leader))
            continue;
        const int area = GetConnectionAreaId(*plan.Leader);
        float ownWay = WayTo(plan, plan);
        AIPlan* best = nullptr;
        for (const auto& other : std::span(at + 1, strategy.Plans.end())) {
            if (!TravelsLike(*other, plan, area) || other->Region != plan.Region) continue;
            // ownWay shrinks to the offer accepted last, so later candidates are held to a
            // stricter limit. With 1.0 to go for both plans, an offer of 0.6 + 0.6 = 1.2 is under
            // the limit of 1.8; against ownWay 0.6 and another 1.0 the next offer must stay under
            // 1.44.
            if (WayTo(plan, *other) + WayTo(*other, plan) >= WorthwhileShare * (ownWay + WayTo(*other, *other)))
                continue;
            ownWay = WayTo(plan, *other);
            best = other.get();
        }
        // The chosen plan lies further down the list and is marked by the swap, so the outer loop
        // reaches it later and may improve its way again.
        if (best) SwapDestinations(plan, *best, walk);
    }
}

// It passes over the region, of an enemy if there is one, that the player sees least of.
void ChooseSatelliteOrbit(AIStrategy& strategy, int region, const UnitType& type, const GlobePoint& launch, Vec3& axis,
                          float& elevation) {
    constexpr float GeostationaryKm = 35786;
    elevation = GetMinElevation(type, strategy.player);
    if (elevation >= GeostationaryKm) return;
    if (region < 0) region = GetRegionIndexAtPoint(launch);
    std::vector<Unit*> satellites = ListUnitsOf(strategy.player);
    // A geostationary satellite stays over one place, so it has no track that could cover other
    // regions.
    std::erase_if(satellites,
                  [](Unit* unit) { return unit->Type->UnitClass != SatelliteClass || IsGeostationary(*unit); });
    const PlayerSet watched = strategy.GetMissionSet().TargetMask | strategy.GetMissionSet().SecondaryMask;

    GlobePoint over(RandomUnitFloat(), RandomUnitFloat());
    // Pairs compare by the flag first and then by the angle: a watched player's region at 0.2
    // beats another's at 1.5. The start value loses to any real rank, as angles aren't negative,
    // and the random point above remains if no region qualifies.
    std::pair<bool, float> best{false, -1};
    for (const auto& other : CurrentMap->Regions) {
        const std::pair rank{watched.Has(other->Owner), GetAngleFromCoverage(satellites, launch, other->Centre)};
        if (other->Index == region || rank <= best) continue;
        best = rank;
        over = other->Centre;
    }
    // An axis perpendicular to both points puts the launch and the chosen region on the same great
    // circle.
    axis = PerpendicularAxis(launch.vector, over.vector);
}

bool IsRegionApproved(const AIStrategy& strategy, int region) {
    return FindApproval(strategy.ApprovedForInvasion, region) || IsListed(strategy.ForcedInvasionRegion, region);
}

void ApproveInvasion(AIStrategy& strategy, const Region& region) {
    std::vector<InvasionApproval>& approvals = strategy.ApprovedForInvasion;
    // An approval that exists keeps its countdown instead of starting over.
    if (FindApproval(approvals, region.Index)) return;
    approvals.insert(std::ranges::upper_bound(approvals, region.Index, {}, &InvasionApproval::id),
                     {region.Index, region.Owner, InvasionApproval::GracePasses});
}

bool IsInvasionApprovalDue(const AIStrategy& strategy, int region) {
    const InvasionApproval* approval = FindApproval(strategy.ApprovedForInvasion, region);
    return approval && approval->recalc < 1;
}

void CountDownInvasionApproval(AIStrategy& strategy, int region) {
    if (InvasionApproval* approval = FindApproval(strategy.ApprovedForInvasion, region);
        approval && approval->recalc > 0)
        approval->recalc--;
}

void EndRedeploymentFor(AIStrategy& strategy, int region) {
    for (const auto& plan : strategy.Plans)
        if (plan->ForceRedeploymentForAttack == region) plan->ForceRedeploymentForAttack = -1;
}

void ForgetApprovedRegion(AIStrategy& strategy, int region) {
    // Forced regions have a list of their own, so IsRegionApproved can still be true for this one
    // afterwards.
    std::erase_if(strategy.ApprovedForInvasion,
                  [&](const InvasionApproval& approval) { return approval.id == region; });
    EndRedeploymentFor(strategy, region);
    RequestReplan(strategy);
}

void GiveUpInvasion(AIStrategy& strategy, int region) {
    constexpr int64_t Pause = 9000;
    // Given up at tick 20000, the region stays paused until tick 29000. Giving it up again sets a
    // new end.
    strategy.givenUpInvasions[region] = CurrentWorldTick() + Pause;
    ForgetApprovedRegion(strategy, region);
}

void UpdateApprovedInvasions(AIStrategy& strategy, bool mayBegin) {
    // Lapsed approvals go even while the peace timer runs, but targets and declarations of war
    // wait until it is over.
    std::erase_if(strategy.ApprovedForInvasion,
                  [&](const auto& approval) { return approval.HasLapsed(strategy.player); });
    if (IsPeaceTimerActive()) return;
    RegionFlags settled{};
    for (const InvasionApproval& approval : strategy.ApprovedForInvasion) settled[approval.id] = true;
    // Pauses that are over are dropped before the rest are marked, or their regions would still
    // count as settled in this choice.
    std::erase_if(strategy.givenUpInvasions, [](const auto& pause) { return pause.second <= CurrentWorldTick(); });
    for (const auto& [region, until] : strategy.givenUpInvasions) settled[region] = true;
    std::vector<AIRegionMission*> proposed;
    if (ChooseInvasionTargets(strategy.GetMissionSet(), mayBegin, strategy, settled, proposed,
                              strategy.PrioritizeDefenceBuildBitscale) &&
        !proposed.empty()) {
        CheckPlanMembership(strategy);
        // One call approves one region at most: of weights 2, 5 and 3 the 5 is taken, and the
        // others have to be proposed again.
        Approve(strategy, *std::ranges::max(proposed, {}, &AIRegionMission::Weight));
    }
    DeclareWarOnInvasionTargets(strategy.GetMissionSet(), strategy);
}

bool IsPriorityTarget(const AIStrategy& strategy, const Unit* unit) {
    std::lock_guard lock(strategy.newsLock);
    const std::vector<PriorityTarget>& targets = strategy.PriorityTargets;
    return unit && std::ranges::find(targets, unit->UID, &PriorityTarget::uid) != targets.end();
}

void SetPriorityTarget(AIStrategy& strategy, uint32_t uid, int64_t tick) {
    std::lock_guard lock(strategy.newsLock);
    // A unit has one entry, which keeps the latest tick: 300 reported after 500 leaves it at 500.
    auto known = std::ranges::find(strategy.PriorityTargets, uid, &PriorityTarget::uid);
    if (known == strategy.PriorityTargets.end())
        strategy.PriorityTargets.push_back({uid, tick});
    else
        known->tick = std::max(known->tick, tick);
}

PlayerSet GetAttackMask(AIStrategy& strategy, bool ownOnly) {
    if (ownOnly) return PlayerSet(strategy.player);
    const AIMissionSet& set = strategy.GetMissionSet();
    // The mask is empty when no enemy is chosen or the chosen ones have surrendered; the active
    // players then stand in.
    const PlayerSet players = (set.TargetMask | set.SecondaryMask) - PlayersWhere(HasSurrendered);
    return players ? players : GetActivePlayerMask();
}
