/*
 * Runs one think cycle for one plan. ElectLeader settles who leads and makes the others follow, so
 * nearly all steering afterwards means giving orders to the leader. PlanUpdate then drops goals
 * that no longer hold, moves the leader, draws targets and lets the group fight. Steering comes
 * before fighting because it decides whether the plan is on a way it shouldn't leave, which
 * m_moving carries from FollowDestination to the later steps. The candidate and target lists in
 * the plan serve a single cycle and are emptied at its end.
 */
#include "ai/plans/update.h"

#include "ai/map/point_choice.h"
#include "ai/map/points.h"
#include "ai/plans/engagement.h"
#include "ai/plans/members.h"
#include "ai/plans/movement.h"
#include "ai/plans/points.h"
#include "ai/plans/supply.h"
#include "ai/plans/tools.h"
#include "ai/strategy/plans_and_invasions.h"
#include "ai/strategy/strategy_record.h"
#include "ai/transport/steps.h"
#include "core/random.h"
#include "net/messages/unit_settings.h"
#include "rules/units/ground.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "state/map/map_struct.h"
#include "state/relations.h"
#include "state/world_state.h"
#include "units/combat/weapon_choice.h"
#include "units/hosting/supply.h"
#include "units/hosting/unit_stock.h"
#include "units/orders/approach.h"
#include "units/unit_queries.h"

namespace {

// Bits of Unit::PatrolEnabledBitscale.
constexpr uint8_t AllPatrols = 0x7F, SeeksTargets = 0x80;

// ChooseLeader has to leave plan.Leader set, as it is dereferenced at once. Nothing here handles a
// plan without members; UpdateAIPlan keeps those out.
void ElectLeader(AIPlan& plan) {
    ChooseLeader(plan);
    Unit& leader = *plan.Leader;
    // A unit that has just become leader may still be following another one. Unless that order
    // goes, the whole group would trail behind whoever it follows.
    if (HasOrderOfKind(leader, otFollow)) {
        CancelOrders(leader, true);
        RequestOrderRemoval(leader, otFollow);
    }
    // Those who are being carried have orders of their own.
    if (!IsMobile(*leader.Type) || !IsOperational(leader)) return;
    // This runs in each cycle, so members that already follow this very leader are skipped and
    // don't get the same order again. Those who follow a former leader pass the test and are
    // redirected.
    for (Unit* member : plan.Members)
        if (member != &leader && IsOperational(*member) && !member->AISuspended &&
            !HasOrderOfKind(*member, otFollow, &leader) && !HasOrderOfKind(*member, otBoard) &&
            CanFollow(*member, leader))
            OrderFollow(*member, leader, leader.Position);
}

// Lives for a single cycle: m_leader is bound to the unit that led when the object was made, and
// m_moving starts out false. Keeping an instance for the next cycle would leave it with an old
// leader.
class PlanUpdate {
  public:
    PlanUpdate(AIPlan& plan, const PlanSituation& situation)
        : m_plan(plan), m_situation(situation), m_composition(*plan.Composition), m_leader(*plan.Leader) {}

    // Goals are cleared out first, so that no later step steers towards land that has been closed.
    // A suspended leader gets no steering, yet target review and member modes still run for its
    // plan.
    void Run() {
        DropOutdatedGoals();
        if (!m_leader.AISuspended) {
            if (m_plan.NeedNewPoints) ChoosePoints(m_plan);
            if (!m_plan.NeedRecharge) UpdateMissionDestination(m_plan);
            SetStance();
            Steer();
            // The cycle ends here, since going on could draw targets and hand the leader a new
            // attack right after the old one was called off.
            if (CallOffStrayAttack()) return;
        }
        // Patrol, TakeUpFight and TakeUpPosition may have drawn targets already during Steer. The
        // test for empty ChosenTargets keeps their choice from being drawn over.
        if (!m_plan.SecondaryCandidates.empty() && m_plan.ChosenTargets.empty() && !IsMarchingThrough())
            DrawTargets(m_plan);
        ReviewSpecificTarget(m_plan);
        const bool engaged = Fight();
        UpdateMemberModes(m_plan, m_situation.fronts);
        // Has to come after Fight, whose result tells whether the group is engaged; members that
        // are fighting aren't moved to new positions.
        if (m_composition.ChangePositionAfterAttack && !engaged && !m_plan.NeedRecharge) SettleMembers(m_plan);
        if (m_composition.AvoidContact) AvoidContacts(m_plan);
    }

  private:
    bool Patrols() const { return m_composition.PatrolType[0].IsSet(); }
    bool IsCarried() const { return !m_plan.TransportOrders.empty(); }
    // Null is accepted and does nothing, so callers can pass Target, Wait or the result of a
    // search as it is.
    void GoTo(const AIPoint* point) {
        if (point) MoveLeaderToPoint(m_plan, *point);
    }

    void DropOutdatedGoals() {
        if (m_plan.ForceRedeploymentForAttack != -1 &&
            !IsRegionApproved(*m_plan.Strategy, m_plan.ForceRedeploymentForAttack))
            m_plan.ForceRedeploymentForAttack = -1;
        // Cancels the lift but keeps the destination, unlike the closed land case below, which
        // gives up both.
        if (m_plan.SpecificDestination && WaitsForLiftElsewhere(m_plan, m_plan.SpecificPoint))
            CancelCargoTransport(m_plan);

        // The land may have been closed since they were sent there. Who stands in it is called home without the plan.
        auto isClosed = [&](const GlobePoint& goal) { return !MaySendTo(goal, m_plan.Player, *m_leader.Type); };
        if (const City* city = m_plan.MissionDestination.City; city && isClosed(city->Position))
            m_plan.MissionDestination = {};
        if (m_plan.SpecificDestination && isClosed(m_plan.SpecificPoint)) {
            // The three go together: a transport left running would still carry the group to the
            // closed point, and a region left set would keep TakeUpPosition from sending it
            // anywhere.
            m_plan.SpecificDestination = false;
            m_plan.Region = -1;
            CancelCargoTransport(m_plan);
        }
        // A leader that already stands on closed ground keeps its order, since cancelling it would
        // leave the unit standing there.
        if (!m_leader.AISuspended && HasOrderOfKind(m_leader, otGoto) && isClosed(DestinationOf(m_leader)) &&
            !isClosed(m_leader.Position))
            CancelOrders(m_leader, true);
    }

    // Works on a copy of the bits and sends a request just when the result differs. Example: a
    // leader with guests and a MoveToTarget list has 0x80; with hostile players but no attack the
    // first step gives 0xFF, the second 0x7F, and that is requested once.
    void SetStance() {
        uint8_t stance = m_leader.PatrolEnabledBitscale;
        auto set = [&](uint8_t bits, bool on) { stance = on ? stance | bits : stance & ~bits; };
        // Hostile players are enough for patrols, while seeking targets waits until an attack has
        // been launched.
        if (!m_leader.Hosted.empty()) set(AllPatrols, m_situation.attack || m_situation.hostileMask);
        if (!m_leader.Type->MoveToTarget.empty()) set(SeeksTargets, m_situation.attack);
        if (stance != m_leader.PatrolEnabledBitscale) RequestPatrolEnabled(m_leader, stance);
    }

    // The first case that applies takes the whole cycle: being carried, then not being
    // operational, then recharging. MustRecharge also clears NeedRecharge when the leader is
    // restocked, so a plan can resume its work in the same cycle.
    void Steer() {
        if (IsCarried()) return StepTransports(m_plan);
        if (!IsOperational(m_leader)) return AskToBeSetDown();
        if (MustRecharge()) return Recharge();
        ReviewTargetPoint();
        FollowDestination();
        ReactToAttackers(m_plan);
        // FollowDestination clears the flag on arrival unless the plan is to stay, so a group that
        // has just arrived goes on to take up its position without losing a cycle.
        if (m_plan.SpecificDestination) return;
        if (Patrols() && m_plan.Target)
            Patrol();
        else if (m_situation.hostileMask)
            TakeUpFight();
        else if ((m_plan.Assembled || m_composition.CanAquireOptionalsFromExisting) && !m_moving)
            TakeUpPosition();
    }

    // Without a destination there is nowhere to be taken, so the plan just lets go of its region.
    // With one, a leader that is still alive asks for transport to it.
    void AskToBeSetDown() {
        if (!m_plan.SpecificDestination) {
            m_plan.Region = -1;
        } else if (IsAlive(m_leader)) {
            RequestTransport(m_plan, m_plan.SpecificPoint, true);
        }
    }

    // ---- Recharging ----

    bool LacksGuests(const UnitTypeCountList& wanted) const {
        // Launched guests count as present, otherwise a carrier would turn back whenever its
        // aircraft are in the air. Example: with 4 wanted, 1 aboard and 2 launched make 3, so it
        // lacks guests. State variants of the wanted type count too.
        const std::vector<Unit*> guests = ListHostedAndLaunched(m_leader);
        return std::ranges::any_of(wanted, [&](const UnitTypeCountNode& node) {
            auto isOfType = [&](const Unit* guest) { return IsStateVariantOf(*node.type, *guest->Type); };
            return std::ranges::count_if(guests, isOfType) < node.count;
        });
    }

    // NeedRecharge holds from one cycle to the next until the leader is in a supply area, loaded
    // and has its required guests. Without that memory it would turn round half way, as soon as
    // the reason for leaving no longer applied.
    bool MustRecharge() {
        const bool supplied = IsInSupplyArea(m_leader);
        if (supplied && IsFullyLoaded(m_leader, false) && !LacksRequiredHosted(m_leader)) m_plan.NeedRecharge = false;
        if (m_plan.NeedRecharge) return true;
        // Weapons of its other loads are no reason to go home, where it wouldn't get them.
        const bool isSpent = IsOutOfWeapons(m_leader, false) && !IsFullyLoaded(m_leader, true);
        return !supplied && MovesByItself(*m_leader.Type) &&
               (!m_plan.LeaderIsPrimary || isSpent || LacksGuests(m_composition.returnConditions));
    }

    void Recharge() {
        for (Unit* member : m_plan.Members)
            if (!member->AISuspended) OrderStateSwitch(*member, GetStateSwitchOrder(*member->Type, RetreatShift));
        // Flying leaders just get the state switch above. Their points and NeedRecharge stay as
        // they were, and MustRecharge judges them again in the next cycle.
        if (IsFlyingClass(m_leader.Type->UnitClass)) return;

        // With this flag set, ReviewTargetPoint chooses new points after the recharge if the
        // composition has an attack type.
        m_plan.NeedChangeTheTarget = true;
        m_plan.Target = m_plan.Wait = nullptr;
        if (!m_plan.Deployment) {
            ChoosePoints(m_plan);
            if (!m_plan.Deployment) return;
            // Replaces the chosen point by the nearest reachable one of the same category; if
            // there is none, the chosen one stays. This happens once, as later cycles find
            // Deployment set and keep heading for the same place.
            if (const AIPoint* nearest =
                    FindNearestReachableAIPoint(m_plan.Player, m_plan.Deployment->Category(), m_leader))
                m_plan.Deployment = nearest;
        }
        GoTo(m_plan.Deployment);
        m_plan.NeedRecharge = true;
        // The former errand is given up for good, so it isn't taken up again once the leader is
        // loaded.
        m_plan.SpecificDestination = false;
    }

    // ---- Destinations ----

    void ReviewTargetPoint() {
        const AIPlacement& attack = m_composition.AttackType;
        if (!attack.IsSet() || m_plan.SpecificDestination || !IsMobile(*m_leader.Type)) return;
        const bool atHome = attack.Has(PlaceSelf);
        const AIPoint* target = m_plan.Target;
        const Region* faced = target ? GetRegionByIndex(atHome ? target->Side1 : target->Side2) : nullptr;
        // An empty mask leaves the target alone. Otherwise the land it faces must belong to
        // somebody in the mask: if that holds just player 2 and the region belongs to player 3,
        // the points are cleared and chosen anew below. A missing target counts as a mismatch.
        if (const PlayerSet owners = GetAttackMask(*m_plan.Strategy, atHome);
            owners && !(faced && owners.Has(faced->Owner))) {
            ClearPoints(m_plan);
            m_plan.NeedChangeTheTarget = true;
        }
        if (m_plan.NeedChangeTheTarget) ChoosePoints(m_plan);
    }

    // True while the plan is on its way.
    bool MoveToSpecificDestination(bool stayOnArrival) {
        const MoveResult result = MoveUnitTowards(m_plan, m_plan.SpecificPoint);
        if (result == MoveResult::UnderWay || result == MoveResult::Ordered) return true;
        // Arrival and failure both end the trip. The flag survives just for an arrival with
        // stayOnArrival, and then Steer stops early and the group holds its place.
        m_plan.SpecificDestination = result == MoveResult::Arrived && stayOnArrival;
        m_plan.RetreatingToRegion = -1;
        if (Patrols()) m_plan.Region = -1;
        return false;
    }

    void FollowDestination() {
        const int type = m_plan.plan_type;
        if (m_composition.CanOccupy && (type == InvasionPlan || type == DefencePlan)) {
            if (m_plan.SpecificDestination) MoveToSpecificDestination(!m_plan.SpecificTarget);
            const PlanDestination& mission = m_plan.MissionDestination;
            // A mission to a city counts as a march even if there are candidates to shoot at.
            // Without a city, a single secondary candidate is enough to make the plan stop for
            // targets. Invasions don't count as marches.
            m_moving = !mission.Invasion && (mission.City || m_plan.SecondaryCandidates.empty());
        } else if (m_composition.CanOccupy && type == NuclearPlan) {
            UpdatePatrolPlan(m_plan, m_situation.hostileMask);
            m_moving = true;
        } else if (m_plan.SpecificDestination && MoveToSpecificDestination(false)) {
            // A retreat is remembered just while the point lies in the region retreated to; a
            // destination elsewhere means the plan has been sent on other business.
            if (RegionIndexAt(m_plan.SpecificPoint) != m_plan.RetreatingToRegion) m_plan.RetreatingToRegion = -1;
            m_moving = true;
        } else if (m_plan.Assembled && type == NuclearPlan && !CanGetToPlaces()) {
            ChoosePoints(m_plan);
        }
    }

    // Asks for a lift where one is needed.
    bool CanGetToPlaces() {
        if (IsFlyingClass(m_leader.Type->UnitClass)) return true;
        for (const AIPoint* place : {m_plan.Target, m_plan.Wait}) {
            if (!place) continue;
            // Different connection areas mean that the leader can't get there by itself. If no
            // transport can be had either, the answer is false and FollowDestination chooses other
            // points.
            const int area = GetConnectionAreaAtPoint(place->Position(), GetTerrainDomain(*m_leader.Type));
            if (area != GetConnectionAreaId(m_leader) && !RequestTransport(m_plan, place->Position(), false))
                return false;
        }
        // IsCarried is asked after the loop on purpose, as a request made there may have given the
        // plan its transport.
        if (!m_plan.Wait || IsCarried()) return true;
        const GlobePoint wait = m_plan.Wait->Position();
        // Being in the same area doesn't prove that there is a way over land, so the waiting point
        // is checked for a path as well.
        return HasLandPathTo(m_leader, wait) || RequestTransport(m_plan, wait, true);
    }

    // ---- Without a destination ----

    void Patrol() {
        // True ends this leg: the next points are chosen and the leader sets off at once. Targets
        // aren't drawn on this path, which leaves that to Run.
        if (MoveLeaderToPoint(m_plan, *m_plan.Target)) {
            ChoosePoints(m_plan);
            return GoTo(m_plan.Target);
        }
        DrawTargets(m_plan);
        const bool standsStill = !m_leader.Route || m_leader.Route->steps.empty();
        if (m_plan.ChosenTargets.empty() && IsCarried() && standsStill) GoTo(FindPatrolPointHere());
    }

    const AIPoint* FindPatrolPointHere() const {
        // Looks for points just in the land the leader is in, and gives null outside the land of
        // players. The second search, with perOwner set, is made when the first finds nothing.
        const int ground = GetTerritoryOwner(m_leader);
        if (!IsPlayer(ground)) return nullptr;
        AIPointQuery query{.player = m_plan.Player,
                           .category = DrawPatrolType(m_composition).category,
                           .maxReach = GetCompositionDistanceRange(m_composition, m_plan.Player)};
        if (const AIPoint* point = CollectAIPoints(query, PlayerSet(ground))) return point;
        query.perOwner = true;
        return CollectAIPoints(query, PlayerSet(ground));
    }

    void TakeUpFight() {
        // Once an attack is launched the leader isn't sent to its target point from here; it goes
        // straight to drawing targets.
        if (m_composition.AttackType.IsSet() && !m_situation.attack) GoTo(m_plan.Target);
        DrawTargets(m_plan);
    }

    void TakeUpPosition() {
        // During an attack, forces that weren't in position still move up to their target point
        // first. Before one, they go there when the strategy is in position or when they have
        // nowhere to wait.
        if (m_situation.attack) {
            if (!m_situation.inPosition && m_composition.AttackType.IsSet() && m_plan.Target)
                return GoTo(m_plan.Target);
            return DrawTargets(m_plan);
        }
        if (m_plan.Region != -1) return;
        if (m_plan.Target && (m_situation.inPosition || !m_plan.Wait)) return GoTo(m_plan.Target);
        if (m_plan.Wait) {
            // Near its waiting point a leader that also has a target is left alone, which spares
            // it a new move order in each cycle.
            if (!m_plan.Target || !IsNear(*m_plan.Wait)) GoTo(m_plan.Wait);
        } else if (m_leader.Type->UnitClass == NavalClass && m_leader.Type->CarrySlot >= 0) {
            ReturnCarrierToBase(m_plan);
        }
    }

    bool IsNear(const AIPoint& point) const {
        constexpr float NearTime = 10;
        // If the point lies inside its own region, being in that region is near enough, whatever
        // the distance. Elsewhere the time to get there counts: with a speed of 30, anything below
        // 300 km is near.
        if (GetRegionByIndex(point.Side1) && RegionIndexAt(point.Position()) == point.Side1)
            return RegionIndexOf(m_leader) == point.Side1;
        return DistanceKmToLocation(m_leader, point.Position()) < NearTime * GetSpeed(m_leader);
    }

    // ---- Fighting ----

    bool CallOffStrayAttack() {
        constexpr int OneIn = 5;
        const Unit* target = m_situation.regroup ? GetAttackTarget(m_leader) : nullptr;
        if (!target) return false;
        const int region = RegionIndexOf(*target), ground = GetTerritoryOwner(*target);
        if (region == m_plan.Region || region == m_plan.MissionDestination.Region) return false;
        // A plan without a region gives up its attack just when the target stands in land of its
        // own side, and then by a draw of one in five per cycle, so such attacks end one by one. A
        // plan with a region stops at once.
        if (m_plan.Region == -1) {
            const bool atHome = IsPlayer(ground) && IsPermanentAllyOf(target->Owner, ground);
            if (!atHome || RandomBelow(OneIn) != 1) return false;
        }
        DropOrdersOfKind(m_leader, otWait);
        DropOrdersOfKind(m_leader, otAttack);
        return true;
    }

    // For a suspended leader Steer hasn't run, so m_moving is still false and targets may be
    // drawn.
    bool IsMarchingThrough() const {
        return m_moving && !IsAlliedOwner(m_plan.Player, GetTerritoryOwner(m_leader)) &&
               !HasOrderOfKind(m_leader, otAttack);
    }

    bool Fight() {
        // Cleared before the early return, so that a need from an earlier cycle doesn't outlast a
        // peace or a suspension.
        m_plan.NeededMissile = nullptr;
        if (IsPeaceTimerActive() || m_leader.AISuspended) return false;
        const bool engaged = EngageChosenTargets(m_plan);
        if (m_leader.Missiles.empty() && CanReachWeaponStockpile(m_leader)) {
            WeaponConfig* wanted = nullptr;
            // The search goes on after a match, so the last entry that the leader's type can carry
            // is the one requested.
            for (const AIWeaponListEntry& weapon : GetPlanWeapons(m_plan))
                if (GetWeaponConfigNumber(*m_leader.Type, weapon.config)) wanted = weapon.config;
            RequestWeaponConfig(m_leader, 0, wanted);
        }
        return engaged;
    }

    AIPlan& m_plan;
    const PlanSituation& m_situation;
    const AIGroupComposition& m_composition;
    Unit& m_leader;
    bool m_moving = false;  // on a way that it won't leave for just any target
};

}  // namespace

void UpdateAIPlan(AIPlan& plan, const PlanSituation& situation) {
    if (!plan.Members.empty()) {
        ElectLeader(plan);
        PlanUpdate(plan, situation).Run();
    }
    // Done for plans without members too, so that targets found for this cycle can't be taken for
    // those of the next.
    plan.SecondaryCandidates.clear();
    plan.PrimaryCandidates.clear();
    plan.ChosenTargets.clear();
    plan.AttackTargets.clear();
}
