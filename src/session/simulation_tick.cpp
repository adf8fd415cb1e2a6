/*
 * Computes one tick of a world, the same way for the head world and the reference world up to the
 * last steps. StepWorld works on whichever world the caller's scope has made current: first
 * explosions and units, then the tick count, then the slower periodic work. After that the head
 * world runs the scripts and allows further ticks, while the reference world checks itself against
 * the heartbeat. StepReferenceTick wraps this for the reference world with the messages that are
 * due, the computer players and the replay.
 */
#include "session/simulation_tick.h"

#include <utility>

#include "ai/diplomacy/computer_votes.h"
#include "ai/steps.h"
#include "ai/threads.h"
#include "core/files/settings.h"
#include "core/memory/pool.h"
#include "core/paced_work.h"
#include "core/threads/world_slot.h"
#include "effects/effect_steps.h"
#include "nav/path_workers.h"
#include "net/message_queue.h"
#include "net/messages/reconnect.h"
#include "net/network_layer.h"
#include "net/network_session.h"
#include "players/economy/player_economy.h"
#include "players/land/region_control.h"
#include "players/player_status.h"
#include "players/relation_changes.h"
#include "players/surrender.h"
#include "rules/technologies/research.h"
#include "script/script_steps.h"
#include "seams/leaders.h"
#include "seams/scripts.h"
#include "session/files/saved_games.h"
#include "session/game_end.h"
#include "session/game_speed.h"
#include "session/replay.h"
#include "state/map/map_struct.h"
#include "state/map/published_raster.h"
#include "state/player.h"
#include "state/player_world_state.h"
#include "state/relations.h"
#include "state/technology.h"
#include "state/units/unit.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "units/position_checksum.h"
#include "units/tick/unit_tick.h"
#include "units/unit_queries.h"

namespace {

constexpr int EconomyPeriod = 20;
constexpr int TidyPeriod = 600;
constexpr int SyncPeriod = 10;  // how far the head world goes beyond what it has allowed
constexpr int ToleratedMismatches = 5;

// What everybody knows when the game begins.
void PostInitialKnowledge(const WorldState& world) {
    // The events go to active computer players alone, about every active player, themselves
    // included.
    auto isActiveComputer = [](int player) { return PlayerTable[player].Active && PlayerTable[player].AI; };
    for (Technology* technology : Technologies.all) {
        if (technology->points <= 0) continue;
        for (int i = 0; i < PlayerCount; i++)
            for (int j = 0; j < PlayerCount; j++)
                if (isActiveComputer(i) && PlayerTable[j].Active && IsTechnologyResearched(*technology, j))
                    PostTechnologyEvent(i, ScriptEventTechnologyResearched, technology, j);
    }
    // On top of that comes what a computer player has in its SpyTech lists about the others, here
    // whatever the points of the technology.
    for (int i = 0; i < PlayerCount; i++)
        for (int j = 0; j < PlayerCount; j++)
            if (isActiveComputer(i) && PlayerTable[j].Active)
                for (const TechnologyLink& known : world.players[i].SpyTech[j])
                    PostTechnologyEvent(i, ScriptEventTechnologyResearched, known.technology, j);
}

void RunScripts() {
    bool allowed = AllowEventsInMultiplayer || !IsNetworkGame();
    // Called even where events aren't allowed, and told so. The deferred events and the players'
    // scripts are left alone in that case.
    CheckPopulationEvents(allowed);
    if (!allowed) return;
    DrainDeferredScriptEvents();
    for (int player = 0; player < PlayerCount; player++)
        if (TakesPartInScripts(player)) RunPlayerScripts(player);
}

// Both worlds step the economy, even without a map. The regions are checked in the head world, the
// occupation scores are kept in the reference world, which also notes the invaders when there is
// no head world.
void StepNations(const WorldState& world) {
    StepCounter++;
    StepPlayerEconomy();
    if (!CurrentMap) return;
    const bool invasions = CurrentMap->AllowsConquest();
    if (!world.isHead) {
        CurrentMap->UpdateOccupationScores();
        if (!headWorld && invasions) NoteInvaders();
        return;
    }
    if (invasions || CurrentMap->RegionDestructionThreshold > 0) CheckRegionControl();
    if (invasions) CheckRegionInvasions();
}

// Units come and go, and leave the lists that every tick walks over scattered.
void TidyMemory(WorldState& world) {
    SortFreeItemsOfLargePages();
    for (UnitList* list : {&world.units, &world.missiles}) {
        // The list is moved before the walk over it begins, so no iterator has to outlive the
        // move. Orders and route steps are lists of their own and follow unit by unit.
        MoveTogether(*list);
        for (const UnitNode& node : *list) {
            MoveTogether(node.unit->CurrentOrder);
            if (node.unit->Route) MoveTogether(node.unit->Route->steps);
        }
    }
}

void CompareWithHeartbeat(int64_t tick) {
    // The checksum belongs to one tick and can be compared when the reference world has just ended
    // that one. -1 then marks the heartbeat as used.
    if (Session.EarliestHeartbeatTick != tick) return;
    Session.EarliestHeartbeatTick = -1;
    if (UnitPositionChecksum() == Session.EarliestHeartbeatChecksum) {
        // One match forgives all earlier mismatches. Five in a row are tolerated, the sixth asks
        // for a full synchronisation and starts the count again.
        Session.DesyncCount = 0;
    } else if (++Session.DesyncCount > ToleratedMismatches) {
        Session.DesyncCount = 0;
        RequestFullSync();
    }
}

}  // namespace

void AllowFurtherTicks() {
    // With 100 allowed nothing happens until the head world reaches 110, which then becomes the
    // allowed tick. A pause barrier keeps the old limit, at which MayRunAhead stops.
    if (headWorld->tick < Session.AllowedTick + SyncPeriod || Session.PauseBarrierActive) return;
    static PacedWork synchronisation;
    if (!Session.fullSyncRequests.empty() && synchronisation.IsDue())
        synchronisation.Do([] {
            // The exchange empties the list, so that a request is answered once. Requests that
            // come while the work isn't due stay in it for a later call.
            for (uint64_t peer : std::exchange(Session.fullSyncRequests, {})) SendUnitSyncToPeer(peer);
        });
    Session.AllowedTick = headWorld->tick;
}

void StepWorld() {
    WorldState& world = *GetCurrentWorld();
    const RasterReadingScope reading;
    world.tickInProgress = true;
    UpdateExplosions(TickTime);
    PerformAll(TickTime);
    world.tickInProgress = false;
    // Before the count goes up, as tick 0 is what tells the first step of a game.
    if (world.isHead && world.tick == 0) PostInitialKnowledge(world);
    world.tick++;
    // What the head world sends from here on bears the new tick: the others apply it when they have done the same.
    if (HasEndedTickOf(EconomyPeriod)) StepNations(world);
    if (HasEndedTickOf(TidyPeriod)) TidyMemory(world);
    for (int player = 0; player < PlayerCount; player++) StepDefcon(world.players[player]);
    ApplyQueuedRelationChanges();
    PurgePathJobs(world.Half(), world.tick);
    // The scripts run in the head world alone, and before the tick can become the allowed one.
    if (world.isHead) {
        RunScripts();
        AllowFurtherTicks();
    } else {
        CompareWithHeartbeat(world.tick);
        // Here the tick is complete, so a seek point doesn't hold a world that is half stepped.
        if (Session.replayPlayer && world.tick % Replay::SeekPeriod == 0) Session.replayPlayer->TakeSeekPoint();
    }
}

// On the host alone. The network batch is opened and closed even when the computers don't think,
// so a return between the two would leave it open.
void LetComputersThink(int64_t tick) {
    constexpr int64_t FirstAITick = 100;
    if (!Session.isHost) return;
    if (Session.layer) Session.layer->BeginBatch();
    if (headWorld && !IsPlayerPausing(-1) && tick > FirstAITick) {
        // The caller's tick stands in for the world's own while the AI runs and has to be put
        // back, or the reference world would lose its count.
        const int64_t now = std::exchange(referenceWorld->tick, tick);  // they count in ticks
        RunAITick();
        referenceWorld->tick = now;
        DiplomacyAICycle.Restart();
    }
    if (Session.layer) Session.layer->EndBatch();
}

void StepReferenceTick(bool computersThink) {
    ApplyDueMessages();  // what has come since the last one counts before this one in every process
    // Read after the due messages and before the step, so that a difference below comes from the
    // step itself. The strategies are marked before the computers think, who then find the mark in
    // the same tick.
    bool peace = IsPeaceTimerActive(), noNukes = IsNoNukesTimerActive();
    AgeComputerVoteMemory();
    StepWorld();
    Happened.tickEnded();
    if (peace != IsPeaceTimerActive() || noNukes != IsNoNukesTimerActive()) MarkAIStrategiesForReplan();
    if (computersThink) LetComputersThink(referenceWorld->tick);
    FeedReplay();
    // Once more, for messages that have become due since the first call, such as those from the
    // replay.
    ApplyDueMessages();
}
