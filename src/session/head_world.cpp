/*
 * Makes and replaces the head world, a copy of the reference world that can be ahead of it.
 * RebuildHeadWorld applies the due messages to the reference world, throws the old copy away and
 * clones a new one, while the rollback and rewind functions decide when that is needed. A clone
 * copies the units first and links them to each other once all lists are there. The last functions
 * tell a thread whether it may use the head world and let it work there for a scope.
 */
#include "session/head_world.h"

#include <algorithm>
#include <array>
#include <mutex>

#include "ai/threads.h"
#include "core/files/settings.h"
#include "core/memory/pool.h"
#include "core/threads/thread_settings.h"
#include "core/threads/world_slot.h"
#include "effects/effect_steps.h"
#include "net/message_queue.h"
#include "net/messages/heartbeat.h"
#include "net/network_session.h"
#include "players/economy/production.h"
#include "rules/construction_items.h"
#include "rules/missiles/missile_type.h"
#include "rules/technologies/research.h"
#include "rules/units/values.h"
#include "seams/turns.h"
#include "session/game_speed.h"
#include "session/reference_step.h"
#include "session/simulation_thread.h"
#include "session/worlds.h"
#include "state/awaited_answers.h"
#include "state/explosion.h"
#include "state/map/city.h"
#include "state/map/map_struct.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/combat/beams.h"
#include "units/deferred_commands.h"
#include "units/traversal.h"
#include "units/unit_copy.h"
#include "units/unit_removal.h"
#include "warplan/world_lock.h"
#include "world/scenario_info.h"

namespace {

constexpr int64_t HeadCopyKilledAge = 21;  // so that the next pass may retire them

// Rules, the map and cities keep some values for each of the two worlds.
void CopyValuesToHeadWorld() {
    CopyResearchToHeadWorld();
    CopyMissileChoicesToHeadWorld();
    CopyProjectedValuesToHeadWorld();
    if (!CurrentMap) return;
    if (CurrentMap->ScenarioInfo) CurrentMap->ScenarioInfo->CopyMissionsForHeadWorld();
    for (auto& city : CurrentMap->Cities) city->CopyToHeadWorld();
}

void CopyUnits(const UnitList& source, UnitList& target, int64_t count) {
    for (const UnitNode& node : source) {
        Unit* copy = CopyUnit(*node.unit);
        Unit* resolved = ResolveDummyUnit(copy);
        // The copy may resolve to another unit. The original then has to point to that one, so
        // that references to it lead to the unit that stands in the list.
        if (resolved != copy) node.unit->CopyTarget = resolved;
        target.push_back({resolved, count});
    }
}

void AddCoverage(PlayerZoneList& areas, const Unit& unit, float range) {
    if (range > 0) areas.staging.push_back({unit.Position, range});
}

// City units have their counterparts already.
void LinkCopies() {
    if (CurrentMap)
        for (auto& city : CurrentMap->Cities)
            if (city->CityUnit.reference) SetUnitCopy(*city->CityUnit.reference, city->CityUnit.head);
    ApplyBackReferences();
}

}  // namespace

void CopyPlayerWorldState(PlayerWorldState& target, const PlayerWorldState& source) {
    if (&target == &source) return;
    int32_t index = target.playerIndex;
    target = source;
    // The assignment brought the source's index along, so the target gets its own back.
    target.playerIndex = index;
    target.unitGroups.clear();  // each world builds its own
    target.blockedRecheckTick = 0;
    for (ConstructionItem& item : target.Construction) item = CopyConstructionItem(item);
    // The assignment copied only pointers to the source's units. Each world needs its own, and no
    // entry may be null.
    for (Unit*& unit : target.DisassembledUnits) unit = CopyUnit(*unit);
}

// New zones gather in staging, and the swap under the lock makes them live in one go, so a reader
// that holds the lock never meets a half-filled list. The old zones are then cleared for the next
// round.
void PublishCoverageTables(WorldState& world) {
    for (auto* table : {&world.resupplyCoverage, &world.repairCoverage})
        for (PlayerZoneList& areas : *table) {
            std::lock_guard hold(areas.lock);
            areas.live.swap(areas.staging);
            areas.staging.clear();
        }
}

// The caller owns the result. Units, missiles and killed ones are all copied before LinkCopies,
// since they may refer to each other across the lists. The hash is rebuilt after the lists are
// complete.
WorldState* CloneWorldState(const WorldState& source) {
    auto* world = new WorldState;
    world->isHead = true;
    world->MissileCounter = source.MissileCounter;
    world->UnitCounter = source.UnitCounter;
    world->tick = source.tick;
    world->tickInProgress = source.tickInProgress;
    world->peaceTimer = source.peaceTimer;
    world->noNukesTimer = source.noNukesTimer;
    world->lastStatisticsTick = source.lastStatisticsTick;
    world->localResearchPoints = source.localResearchPoints;
    world->gameOver = source.gameOver;
    world->EndGameCountdown = source.EndGameCountdown;

    WorldScope scope(world);  // ids name the copies from now on
    CopyValuesToHeadWorld();
    for (int player = 0; player < PlayerCount; player++)
        CopyPlayerWorldState(world->players[player], source.players[player]);
    world->alliances = source.alliances;

    CopyUnits(source.units, world->units, 0);
    for (const UnitNode& node : world->units) {
        const Unit& unit = *node.unit;
        // The coverage tables have an entry for each player only, so units of other owners are
        // passed over.
        if (unit.Owner < 0 || unit.Owner >= PlayerCount) continue;
        AddCoverage(world->resupplyCoverage[unit.Owner], unit, GetResupplyRangeForUnit(*unit.Type, unit));
        AddCoverage(world->repairCoverage[unit.Owner], unit, GetRepairRangeForUnit(*unit.Type, unit));
    }
    PublishCoverageTables(*world);
    CopyUnits(source.missiles, world->missiles, 0);
    CopyUnits(source.killedUnits, world->killedUnits, HeadCopyKilledAge);
    CopyUnits(source.killedMissiles, world->killedMissiles, HeadCopyKilledAge);
    LinkCopies();
    for (UnitList* list : {&world->units, &world->missiles, &world->killedUnits, &world->killedMissiles})
        for (const UnitNode& node : *list) MarkMadeInHeadWorld(*node.unit);
    for (const Beam& beam : source.beams) world->beams.push_back(CopyBeam(beam));
    RebuildUnitHash(*world);
    return world;
}

// Both holds last for the whole rebuild, because the old head world is deleted on the way.
// Messages due are applied to the reference world before the clone is made, so that the copy
// includes their effects.
void RebuildHeadWorld() {
    const AIHold thinkers(AIHold::ForReading);
    const PlanWorldHold plans;
    const TickKey key = MakeTickKey(referenceWorld->tick, false);
    {
        WorldScope scope(referenceWorld);
        ApplyDueMessages();
    }
    DropQueuedMessagesAfter(key);
    ClearTickUnitCommands();

    std::array<bool, WorldSlotCount> usesHead{};
    // Noted while the old pointer can still be compared, so that these slots can be given the new
    // world. Without the null test, slots without a world would count as users when there is no
    // head world yet.
    for (int slot = 0; slot < WorldSlotCount; slot++)
        usesHead[slot] = headWorld && GetWorldOfSlot(static_cast<WorldSlot>(slot)) == headWorld;
    delete std::exchange(headWorld, nullptr);
    ForgetAwaitedAnswers();
    SortFreeItemsOfLargePages();  // the copies stand in the order in which a tick comes to them
    headWorld = CloneWorldState(*referenceWorld);
    for (int slot = 0; slot < WorldSlotCount; slot++)
        if (usesHead[slot]) SetWorldOfSlot(static_cast<WorldSlot>(slot), headWorld);

    // The reference world may not pass its present tick until a later tick is allowed.
    Session.AllowedTick = referenceWorld->tick;
    AutoFlushCountdown = AutoFlushPeriod;
    DestroyRetiredUnits(*referenceWorld, IsNetworkGame() && Session.isHost);
    Tell(Rollback{key});
}

// With the head world at tick 105, a call for 100 rebuilds it, and a call for 105 doesn't. The new
// copy stands at the reference world's tick, whatever tick was asked for.
void RollbackHeadWorld(int64_t tick) {
    if (referenceWorld && (!headWorld || headWorld->tick > tick)) RebuildHeadWorld();
}

void RewindHeadWorldIfPaused() {
    if (IsPlayerPausing(-1)) ApplyDueMessages();  // they may ask for more, or end the pause
    if (!IsPlayerPausing(-1) || Session.pauseAwaited || headWorld->gameOver) return;
    if (int64_t tick = DelayPastBlockingMessages(Session.AllowedTick); tick > Session.AllowedTick)
        SendTickHeartbeat(tick, Session.SpeedMultiplier, -1);
    // While the reference world is still behind the allowed tick, the head world stays, and a
    // later call can rewind it.
    if (referenceWorld->tick == Session.AllowedTick) RollbackHeadWorld(referenceWorld->tick);
}

void HoldHeadWorld() {
    // A tick in progress counts as run: at tick 100 with one begun, 101 is sent.
    SendTickHeartbeat(headWorld->tick + headWorld->tickInProgress, Session.SpeedMultiplier, -1);
    Session.PauseBarrierActive = true;
}

// The simulation's own slot and a holder of the AI lock may use the head world at once, and other
// threads besides the main one may not. If waiting fails, the main thread still may when no
// simulation thread runs or the turn is its own.
bool ClaimHeadWorld() {
    if (ThreadSettings().worldSlot == SimulationWorldSlot || HasAIWorldLock()) return true;
    if (!IsMainThread()) return false;
    if (AwaitHeadWorld()) return true;
    // Read once, so that both comparisons below see the same turn.
    int32_t turn = StepHandoff;
    return !SimulationThreadRunning || turn == MainTurn || turn == MainSteps;
}

int64_t AwaitDecidedTick() {
    if (headWorld && ClaimHeadWorld()) return headWorld->tick;
    return Session.AllowedTick;
}

// A null m_outer tells the destructor that there is nothing to restore, as when the thread was in
// a head world already. This lets scopes be nested.
HeadWorldScope::HeadWorldScope() : m_outer(GetCurrentWorld()) {
    AwaitHeadWorld();
    if (m_outer && m_outer->isHead)
        m_outer = nullptr;
    else
        SetThreadWorldState(headWorld);
}

HeadWorldScope::~HeadWorldScope() {
    if (m_outer) SetThreadWorldState(m_outer);
}
