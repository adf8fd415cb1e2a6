#include "session/host_change.h"

#include <algorithm>

#include "ai/plans/tools.h"
#include "ai/strategy/plans_and_invasions.h"
#include "ai/strategy/strategy_record.h"
#include "core/clock.h"
#include "core/log.h"
#include "net/message_delivery.h"
#include "net/message_queue.h"
#include "net/network_session.h"
#include "players/land/ownership_jobs.h"
#include "players/offers.h"
#include "seams/turns.h"
#include "session/game_end.h"
#include "session/head_world.h"
#include "state/awaited_answers.h"
#include "state/map/region.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/unit_place.h"
#include "warplan/world_lock.h"

void ResumeComputerPlayers() {
    for (Player& player : PlayerTable)
        if (player.AIStrategy) player.AIStrategy->InitialPointsDistributed = true;
    for (const UnitNode& node : referenceWorld->units) {
        AIStrategy* strategy = GetStrategy(node.unit->Owner);
        const Region* region = GetRegion(*node.unit);
        if (strategy && region && IsMainForce(*node.unit->Type) && IsAtWarWith(strategy->player, region->Owner))
            ApproveInvasion(*strategy, *region);
    }
}

// The game loop starts the simulation as soon as there is a head world.
static void TakeOver() {
    LogInfo("The host has left: taking over at tick %lld\n", static_cast<long long>(int64_t{Session.AllowedTick}));
    const PlanWorldHold plans;
    RunPendingTicks();
    BecomeHost();
    Session.PauseBarrierActive = false;
    TakeBackUnanswered(*referenceWorld);  // asked again, it counts once
    RebuildHeadWorld();
    ResumeComputerPlayers();
    TellOffers();
    AskNewHost();
}

void ChangeHost(uint64_t newHost) {
    Session.hostPeerId = newHost;
    Session.lastPingTick = GetRealTick();
    Session.FullSyncRequested = Session.PausePending = false;
    Session.newHostAwaited = newHost != GetOwnPeerId();
    // What the old one has answered stands. Who waits for a pause that he can't agree to any more goes on like all.
    Session.AllowedTick = DelayPastBlockingMessages(std::max<int64_t>(Session.AllowedTick, Session.lastHeartbeatTick));
    ReportOwnershipJobAgain();
    if (newHost == GetOwnPeerId()) TakeOver();
}
