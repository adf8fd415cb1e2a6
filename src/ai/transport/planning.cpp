/*
 * Finds carriers for the plans that wait for a lift, in a job that may span several calls.
 * StartJob numbers the plans and turns the demand into tasks, which are run at once or queued;
 * once the results are ready, FinishJob matches them to the plans that still exist and hands out
 * carriers, lowest weight first. Who is left over determines which carriers the strategy will
 * want. The state between calls is in the strategy's TransportJob, and RunTransportPlanning holds
 * the transport lock throughout its work.
 */
#include "ai/missions/mission_set.h"
#include "ai/plans/tools.h"
#include "ai/strategy/plans_and_invasions.h"
#include "ai/strategy/strategy_record.h"
#include "ai/strategy/tools.h"
#include "ai/threads.h"
#include "ai/transport/options.h"
#include "ai/transport/queue.h"
#include "ai/transport/requests.h"
#include "ai/transport/task.h"
#include "rules/units/states.h"
#include "state/map/map_struct.h"
#include "state/units/unit_class.h"

namespace {

using Options = std::vector<TransportOption>;

// The plans without a carrier, by composition, with those who could carry them.
std::vector<TransportRequest> CountTransportDemand(const AIStrategy& strategy, const RegionFlags& fronts) {
    std::vector<TransportRequest> requests;
    for (const TransportOrder& order : strategy.TransportQ) {
        AIPlan* cargo = order.TargetPlan;
        // An order that has a carrier is no demand, nor is one whose cargo is gone or without a
        // leader.
        if (!cargo || !cargo->Leader || order.Exec) continue;
        auto request = std::ranges::find(requests, cargo->Composition, &TransportRequest::Composition);
        // Adding may move the vector's elements, so the iterator is replaced by the one that
        // emplace returns.
        if (request == requests.end()) request = requests.emplace(request);
        request->Composition = cargo->Composition;
        request->WaitingPlans.push_back({cargo, order.Opt});
    }
    for (TransportRequest& request : requests) FillTransportRequest(request, strategy, fronts);
    return requests;
}

void StartJob(AIStrategy& strategy, const RegionFlags& fronts) {
    TransportJob& job = strategy.TransportJob;
    // The results name plans by these numbers, because a pointer could outlive its plan while the
    // job is queued.
    for (size_t i = 0; i < strategy.Plans.size(); i++) strategy.Plans[i]->TransportJobIndex = static_cast<int32_t>(i);
    BuildTransportTasks(CountTransportDemand(strategy, fronts), job);
    if (StrategyAICycle.running && !job.Tasks.empty()) {
        // Set before the job is handed over, so that this write can't come after one by whoever
        // runs it.
        job.JobState = TransportJob::Queued;
        return QueueTransportJob(strategy.player, job);
    }
    job.PlayerIndex = strategy.player;
    RunTransportJob(job);
    // Lets RunTransportPlanning finish the job in the same call.
    job.JobState = TransportJob::Ready;
}

// Plans may have gone, or lost their leaders, while the job ran.
Options ResolveOptions(const AIStrategy& strategy) {
    // Searches for the number instead of using it as a position, since plans that went have
    // shifted the others. Gives null for a plan without a leader, which the estimates would
    // dereference.
    auto findLed = [&](int32_t index) {
        auto found = std::ranges::find(strategy.Plans, index, &AIPlan::TransportJobIndex);
        return found != strategy.Plans.end() && (*found)->Leader ? found->get() : nullptr;
    };
    Options options;
    for (const auto& result : strategy.TransportJob.Results) {
        TransportOption option = *result;
        option.TargetPlan = findLed(option.TargetIndex);
        option.Carrier = findLed(option.CarrierIndex);
        // The cargo may have lost its order in the meantime, and later steps read the first one.
        if (!option.TargetPlan || !option.Carrier || option.TargetPlan->TransportOrders.empty()) continue;
        // Aircraft have moved and orders have changed since the job was estimated.
        UpdateAirOptionWait(option);
        options.push_back(option);
    }
    return options;
}

// ---- Loads that one ship can take together ----

class TransportGroup {
  public:
    // Something that a ship carries or might carry: a standing order, or an option that is still
    // to be chosen.
    struct Load {
        AIPlan *cargo, *carrier;
        int32_t board, land;
        GlobePoint destination;
        TransportOption* option = nullptr;  // null for an order that stands
    };

    // Compares with the first load, so the group must not be empty; BuildTransportGroups puts a
    // load into each new group at once.
    bool CanTake(const Load& load) const {
        const Load& first = loads.front();
        if (load.carrier != first.carrier || load.board != first.board || load.land != first.land) return false;
        // Sums of position vectors. They needn't be divided by the number of loads, as the angle
        // depends on their direction alone.
        Vec3 boarding{}, landing{};
        std::vector<AIPlan*> cargo{load.cargo};
        for (const Load& other : loads) {
            boarding = boarding + other.cargo->Leader->Position.vector;
            landing = landing + other.destination.vector;
            cargo.push_back(other.cargo);
        }
        // 2.5 times the boarding tolerance, as an angle. The new load must lie within it of the
        // middle of the others, at both ends of the trip. Room is checked for options and not for
        // orders that stand, as those have their carrier already.
        const float near = 2.5f * CurrentMap->BOARD_TOLERANCE * RadiansPerKm;
        return AngularDistance(boarding, load.cargo->Leader->Position.vector) < near &&
               AngularDistance(landing, load.destination.vector) < near &&
               (!load.option || CheckCarrierCapacityForPlans(load.carrier, cargo));
    }

    std::vector<Load> loads;
};

bool GoesBySea(const AIPlan* carrier) { return carrier && carrier->Leader && IsSeaworthy(*carrier->Leader->Type); }

std::vector<TransportGroup> BuildTransportGroups(const AIStrategy& strategy, Options& options) {
    std::vector<TransportGroup> groups;
    auto add = [&](const TransportGroup::Load& load) {
        auto group = std::ranges::find_if(groups, [&](const TransportGroup& other) { return other.CanTake(load); });
        (group == groups.end() ? groups.emplace_back() : *group).loads.push_back(load);
    };
    // Standing orders come first, so that options gather around trips that will be made anyway.
    // Ships under way can't take more.
    for (const TransportOrder& order : strategy.TransportQ)
        if (GoesBySea(order.Exec) && order.TargetPlan && order.TargetPlan->Leader && order.Stage < UnderWay)
            add({order.TargetPlan, order.Exec, order.Board, order.Land, order.Destination});
    // The groups keep pointers into the options, so the vector must not grow or be reordered while
    // they are in use.
    for (TransportOption& option : options)
        if (GoesBySea(option.Carrier))
            add({option.TargetPlan, option.Carrier, option.Board, option.Land,
                 option.TargetPlan->TransportOrders.front()->Destination, &option});
    return groups;
}

// The factor is 1 for a load by itself, 1 / 1.1 for two and 1 / 1.2 for three, so with three loads
// a cost of 120 weighs as much as 100 alone.
void FavourSharedCarriers(const AIStrategy& strategy, Options& options) {
    for (const TransportGroup& group : BuildTransportGroups(strategy, options))
        for (const TransportGroup::Load& load : group.loads)
            if (load.option) load.option->CostFactor = 1 / (1 + 0.1f * static_cast<float>(group.loads.size() - 1));
}

// ---- Who carries whom ----

// Its carrier has got more to do. False when it can't serve the option any more.
bool EstimateAgain(TransportOption& option, std::optional<TransportSurvey>& survey) {
    if (option.RecomputeWait) {
        UpdateAirOptionWait(option);
        return true;
    }
    std::optional<TransportOption> fresh = EstimateTransportOption(*option.Carrier, *option.TargetPlan, survey);
    if (!fresh) return false;
    // A fresh estimate starts with a factor of 1 and would lose the bonus for sharing.
    fresh->CostFactor = option.CostFactor;
    option = *fresh;
    return true;
}

// Greedy: the option with the lowest weight is settled first, and the others then adapt to it.
// Each round removes at least one option, so the loop ends.
void AssignCarriers(Options options) {
    std::optional<TransportSurvey> survey;  // of the one player whose options these are
    while (!options.empty()) {
        auto cheapest = std::ranges::min_element(options, {}, &TransportOption::GetWeight);
        // Copied, because erasing the element invalidates the iterator.
        const TransportOption chosen = *cheapest;
        options.erase(cheapest);
        // Other options of the same cargo stay in play. If the check has ended the cargo's order,
        // they fail it as well, since the list of orders is then empty.
        if (!CheckTransportOption(chosen)) continue;
        CommitTransportOption(chosen);
        // The cargo's other options are void now. Those of the same carrier are estimated again,
        // as it has one more order to serve; the rest still hold.
        Options left;
        for (TransportOption& option : options)
            if (option.TargetPlan != chosen.TargetPlan &&
                (option.Carrier != chosen.Carrier || EstimateAgain(option, survey)))
                left.push_back(option);
        options = std::move(left);
    }
}

// The carrier groups that it would take to fetch all who are left waiting.
class CarrierDemand {
  public:
    explicit CarrierDemand(int player) : m_player(player) {}

    // Ships are preferred; aircraft are considered when no composition can do it by sea.
    void Add(const TransportRequest& request) {
        const AIGroupComposition* carrier = PickLargestCapacityComposition(
            request.SeaCompositions.empty() ? request.AirCompositions : request.SeaCompositions, m_player);
        for (const TransportRequest::Waiting& waiting : request.WaitingPlans) {
            AIPlan& plan = *waiting.plan;
            if (plan.TransportOrders.empty() || plan.TransportOrders.front()->Exec) continue;
            if (IsEstimated(plan.TransportCutOffTime)) {
                // It only hoped for a lift, and walks now.
                plan.TransportOrders.front()->Stage = TransportFinished;
                plan.TransportSuggestion = 0;
            } else if (carrier) {
                // Counts the hangar space that this cargo takes up in that carrier.
                Load(*carrier, GetCarriableHangarSpace(*carrier, m_player, *request.Composition));
            }
        }
    }

    AICompositionList carriers;

  private:
    // Puts the load into the latest group of this kind with enough room, or else adds a group.
    // With a capacity of 10, loads of 6, 5 and 4 need two: the 5 doesn't fit beside the 6, and the
    // 4 joins the 5. A load larger than a whole group still gets one, whose room is then below
    // zero.
    void Load(const AIGroupComposition& carrier, float space) {
        for (size_t i = carriers.size(); i-- > 0;)
            if (carriers[i] == &carrier && m_room[i] >= space) {
                m_room[i] -= space;
                return;
            }
        carriers.push_back(&carrier);
        m_room.push_back(GetCompositionHangarCapacity(carrier, m_player) - space);
    }

    int m_player;
    // Runs parallel to carriers: the room left in the group at the same index.
    std::vector<float> m_room;
};

void FinishJob(AIStrategy& strategy, const RegionFlags& fronts) {
    Options options = ResolveOptions(strategy);
    // Must come before carriers are assigned, which goes by the weighted cost.
    FavourSharedCarriers(strategy, options);
    AssignCarriers(std::move(options));

    CarrierDemand demand(strategy.player);
    // Counted anew, so that those who have just got a carrier no longer ask for one.
    for (const TransportRequest& request : CountTransportDemand(strategy, fronts)) {
        for (UnitType* type : request.SeaCarrierTypes) RequestUnitType(strategy, *type, nullptr);
        demand.Add(request);
    }
    strategy.wantedCarriers = std::move(demand.carriers);
    // Removes the orders that the assignment and the demand have marked as finished.
    PruneTransportQueue(strategy);

    TransportJob& job = strategy.TransportJob;
    job.Tasks.clear();
    job.Results.clear();
    job.DueTick = -1;
    job.JobState = TransportJob::Idle;
}

}  // namespace

void RunTransportPlanning(AIStrategy& strategy) {
    const TransportJob& job = strategy.TransportJob;
    if (!IsTransportJobDue(job) || PlayerTable[strategy.player].AITransportSuspended) return;
    // PruneTransportQueue and others take this lock again on the same thread, so it has to be a
    // recursive one.
    std::lock_guard lock(strategy.transportLock);
    const RegionFlags fronts = MarkMissionRegions(strategy.GetMissionSet());
    // Orders that won't last must go before the demand is counted.
    DropTransportOrdersInRegions(strategy, fronts);
    PruneTransportQueue(strategy);
    if (job.JobState == TransportJob::Idle) StartJob(strategy, fronts);
    // Not an else: a job that StartJob ran on the spot is ready by now. A queued one matches
    // neither case and waits for a later call.
    if (job.JobState == TransportJob::Ready) FinishJob(strategy, fronts);
}
