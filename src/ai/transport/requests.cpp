/*
 * Turns plans that wait for transport into tasks for a background job, and keeps that job's timer.
 * FillTransportRequest finds the plans that could carry a composition; BuildTransportTasks then
 * copies cargoes and carriers into snapshots, so the requests have to be filled first.
 * QueueTransportJob has the tasks run in the background and marks the job Ready. DueTick ties this
 * together: negative means not armed, positive is the tick after which the job is due.
 */
#include "ai/transport/requests.h"

#include "ai/plans/members.h"
#include "ai/plans/tools.h"
#include "ai/strategy/strategy_record.h"
#include "ai/transport/task.h"
#include "core/random.h"
#include "nav/path_workers.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "units/unit_queries.h"

namespace {

// A carrier that can't move is ruled out while it stands in a marked region; a mobile one serves
// even there.
bool CanServe(const AIPlan& carrier, const RegionFlags& fronts) {
    const Unit* leader = carrier.Leader;
    return leader && IsOperational(*leader) &&
           (IsMobile(*leader->Type) || !GetRegion(*leader) || !fronts[RegionIndexOf(*leader)]);
}

const AIPlan* FindCarrierPlanOf(const TransportRequest& request, const Unit& passenger) {
    for (const auto* plans : {&request.SeaCarrierPlans, &request.AirCarrierPlans})
        for (const AIPlan* plan : *plans)
            if (HasMember(*plan, &GetTopCarrier(passenger))) return plan;
    return nullptr;
}

// A cargo that is aboard stays with its carrier.
void AddPassenger(const TransportRequest& request, const AIPlan& cargo, TransportTask& task) {
    // A leader off the map gets no pairing if it has no host, or if its topmost carrier belongs to
    // none of the request's carrier plans.
    const AIPlan* carrier = FindCarrierPlanOf(request, *cargo.Leader);
    if (!carrier || !cargo.Leader->Host) return;
    TransportTask::Pairing pairing{MakeCargoSnapshot(cargo), MakePlanSnapshot(*carrier)};
    if (!IsShip(*carrier->Leader->Type)) pairing.aircraft = cargo.Leader->Host->Type;
    task.Pairings.push_back(pairing);
}

// The first cargo picks the candidate carriers for the whole task: the air plans, and ships
// without orders that can hold it. Later cargoes only add themselves and the ships whose route
// they could join.
void AddWaitingCargo(const TransportRequest& request, const AIPlan& cargo, TransportTask& task) {
    const bool isFirst = task.Cargo.empty();
    task.Cargo.push_back(MakeCargoSnapshot(cargo));
    if (isFirst)
        for (const AIPlan* base : request.AirCarrierPlans) task.AirCarriers.push_back(MakePlanSnapshot(*base));
    for (const AIPlan* ship : request.SeaCarrierPlans) {
        if (const std::optional<RouteJoinInfo> join = MakeRouteJoinInfo(*ship, cargo))
            task.Pairings.push_back({task.Cargo.back(), MakePlanSnapshot(*ship), join});
        else if (isFirst && ship->TransportOrders.empty() && CheckCarrierCapacity(*ship, cargo))
            task.SeaCarriers.push_back(MakePlanSnapshot(*ship));
    }
}

}  // namespace

void FillTransportRequest(TransportRequest& request, const AIStrategy& strategy, const RegionFlags& fronts) {
    request.SeaCompositions = FindTransportCompositions(*request.Composition, strategy.player, BySeaOrLand);
    request.AirCompositions = FindTransportCompositions(*request.Composition, strategy.player, AirTransportKind);
    for (const auto& plan : strategy.Plans) {
        // A composition found in both lists counts as air only, because the sea branch is an else.
        if (Holds(request.AirCompositions, plan->Composition)) {
            if (CanServe(*plan, fronts) && !HasOrderOfKind(*plan->Leader, otSelfDestruct))
                request.AirCarrierPlans.push_back(plan.get());
        } else if (Holds(request.SeaCompositions, plan->Composition)) {
            if (CanServe(*plan, fronts)) request.SeaCarrierPlans.push_back(plan.get());
            UnitType* type =
                plan->Leader ? nullptr : plan->Composition->LeadingMember().FindAvailableType(strategy.player);
            if (type && !Holds(request.SeaCarrierTypes, type)) request.SeaCarrierTypes.push_back(type);
        }
    }
    if (!request.SeaCarrierPlans.empty()) request.SeaCarrierTypes.clear();
}

void BuildTransportTasks(const std::vector<TransportRequest>& requests, TransportJob& job) {
    job.Tasks.clear();
    for (const TransportRequest& request : requests) {
        if (request.WaitingPlans.empty()) continue;
        TransportTask task{TransportSurvey(request.WaitingPlans.front().plan->Player)};
        for (const auto& [cargo, opt] : request.WaitingPlans) {
            // An order with an Exec has its carrier already and is not offered again.
            if (cargo->TransportOrders.empty() || cargo->TransportOrders.front()->Exec || !cargo->Assembled ||
                !cargo->Leader)
                continue;
            if (!IsOperational(*cargo->Leader))
                AddPassenger(request, *cargo, task);
            else if (IsGround(*cargo->Leader))
                AddWaitingCargo(request, *cargo, task);
        }
        // Without candidate carriers the waiting cargo can't be priced, but pairings can, so a
        // task may hold pairings alone.
        if (task.AirCarriers.empty() && task.SeaCarriers.empty()) task.Cargo.clear();
        if (!task.Cargo.empty() || !task.Pairings.empty())
            job.Tasks.push_back(std::make_shared<TransportTask>(std::move(task)));
    }
}

bool IsTransportJobDue(const TransportJob& job) { return job.DueTick > 0 && job.DueTick < CurrentWorldTick(); }

void ArmTransportJob(TransportJob& job) {
    // Arming at tick 1000 with a draw of 50 gives 1170, so the job is due from tick 1171 on.
    if (job.DueTick < 0) job.DueTick = CurrentWorldTick() + 120 + RandomBelow(300);
}

// Both callbacks hold a reference to the job, so it must outlive its place in the queue.
void QueueTransportJob(TransportJob& job) {
    auto run = [&job] {
        RunTransportJob(job);
        // Any tick after 1 is past this, so a finished job counts as due at once.
        job.DueTick = 1;
        job.JobState = TransportJob::Ready;
    };
    auto cancel = [&job] {
        job.Tasks.clear();
        job.Results.clear();
        job.DueTick = -1;
        job.JobState = TransportJob::Idle;
    };
    QueueBackgroundJob({run, cancel});
}

void QueueTransportJob(int player, TransportJob& job) {
    job.PlayerIndex = player;
    QueueTransportJob(job);
}
