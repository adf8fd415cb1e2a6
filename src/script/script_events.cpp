/*
 * Turns what happens in the game into script events: up to three values and perhaps an acting
 * unit, addressed to one player or to all that take part. The reporting functions at the end only
 * arrange values; all of them go through PostScriptEvent, which delivers at once while a script
 * runs between actions and otherwise queues under QueueLock. DrainDeferredScriptEvents later hands
 * the queue to the players' contexts in the order of posting. RunPlayerScripts gives one script
 * its time event and a pass, and RunFinalScripts gives all that take part their last passes.
 */
#include <cmath>
#include <deque>
#include <mutex>

#include "core/files/settings.h"
#include "core/memory/bit_stream.h"
#include "net/network_session.h"
#include "players/economy/economy.h"
#include "script/script_runtime.h"
#include "script/script_steps.h"
#include "seams/scripts.h"
#include "seams/turns.h"
#include "state/explosion.h"
#include "state/map/map_struct.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/unit_place.h"

namespace {

using Value = ScriptValue;

struct QueuedOccurrence {
    ScriptEventOccurrence occurrence;
    // The head world's tick at posting, or -1 when it was posted from elsewhere, which passes the
    // check in the drain at tick 0 and later.
    int64_t headTick = 0;  // a head world that is set back forgets what it saw later
};
std::mutex QueueLock;
std::deque<QueuedOccurrence> Queue;

// Set by the first RunFinalScripts that gets past its checks, and cleared by
// DiscardDeferredScriptEvents, after which the final passes can run again.
bool FinalScriptsHaveRun = false;

bool AreScriptsAllowed() { return AllowEventsInMultiplayer || !IsNetworkGame(); }

void Deliver(const ScriptEventOccurrence& occurrence) {
    for (int player = 0; player < PlayerCount; player++) {
        // TakesPartInScripts is asked only for events to all. One addressed to player 3 reaches
        // player 3's context even if that player takes no part.
        if (occurrence.player == AllScriptPlayers ? !TakesPartInScripts(player) : player != occurrence.player) continue;
        if (ScriptContext* context = FindScriptContext(player)) DeliverScriptEvent(occurrence, *context);
    }
}

Vec2 PlaceOf(const Unit& unit) { return {unit.Position.mapX, unit.Position.mapY}; }
Value OwnerWithRegion(const Unit& unit) { return Value::OfPlayer(unit.Owner, GetRegionIndex(unit)); }
Value TerritoryAt(float x, float y) { return Value::OfPlayer(GetTerritoryOwnerAt(x, y), GetRegionIndexAt(x, y)); }

// Goes down through guests of guests, with the weapon and attacker that hit the outermost host. A
// guest that itself holds two others gives three events, each to that guest's own owner.
void PostLossOfGuests(const Unit& host, const Value& weapon, const Value& attacker, const Unit* killer) {
    for (const HostedEntry& guest : host.Hosted) {
        if (!guest.unit) continue;
        PostScriptEvent(guest.unit->Owner, ScriptEventDestroyedInactive, {Value::OfUnit(guest.unit), weapon, attacker},
                        killer);
        PostLossOfGuests(*guest.unit, weapon, attacker, killer);
    }
}

}  // namespace

bool TakesPartInScripts(int player) {
    const Player& nation = PlayerTable[player];
    return nation.Active || nation.SurrenderTick != -1 || nation.ExecuteEventsForNonActive;
}

void PostScriptEvent(int player, int type) { PostScriptEvent(player, type, {}); }

// The actor is reduced to its UID and owner here, so a waiting occurrence holds no pointer to it
// as actor.
void PostScriptEvent(int player, int type, std::array<ScriptValue, 3> values, const Unit* actor) {
    if (!Session.isHost || Session.replayPlayer || !AreScriptsAllowed()) return;
    ScriptEventOccurrence occurrence{player, ScriptEventType(type), std::move(values)};
    if (actor) {
        occurrence.actorUID = int32_t(actor->UID);
        occurrence.actorPlayer = uint8_t(actor->Owner);
    }
    // An event raised by an action in progress has to wait, so that delivery does not start in the
    // middle of that action. One delivered here overtakes those already in the queue.
    if (ScriptRuntime.context && !ScriptRuntime.actionInProgress) return Deliver(occurrence);
    const WorldState* world = GetCurrentWorld();
    std::lock_guard hold(QueueLock);
    Queue.push_back({std::move(occurrence), world && world->isHead ? world->tick : -1});
}

void DrainDeferredScriptEvents() {
    std::deque<QueuedOccurrence> waiting;
    {
        std::lock_guard hold(QueueLock);
        if (Queue.empty()) return;
        // The whole queue is taken out so that delivery happens without the lock. PostScriptEvent
        // takes the same mutex, which is not recursive, so an event posted during delivery would
        // otherwise block forever; now it waits for the next drain.
        waiting.swap(Queue);
    }
    for (const QueuedOccurrence& queued : waiting)
        if (queued.headTick <= GetCurrentWorld()->tick) Deliver(queued.occurrence);
}

void DiscardDeferredScriptEvents() {
    std::lock_guard hold(QueueLock);
    Queue.clear();
    FinalScriptsHaveRun = false;
}

// The time event goes straight to this context, past the queue, so that the pass right after it
// already knows the current tick.
void RunPlayerScripts(int player) {
    ScriptContext* context = FindScriptContext(player);
    if (!context) return;
    ScriptScope scope(*context);
    DeliverScriptEvent({player, ScriptEventTime, {Value::OfInteger(GetCurrentWorld()->tick)}}, *context);
    context->Run();
}

void RunFinalScripts() {
    constexpr int Rounds = 5;  // so that statements can answer each other
    // The exchange comes last, so a call without a head world or with scripts disallowed does not
    // use up the single run.
    if (!headWorld || !AreScriptsAllowed() || std::exchange(FinalScriptsHaveRun, true)) return;
    HeadWorldScope scope;
    PostScriptEvent(AllScriptPlayers, ScriptEventGameFinished);
    // Without this drain the event could still be waiting in the queue while all the rounds go by.
    DrainDeferredScriptEvents();
    // Rounds are the outer loop: what player 5's script changes in one round, player 0's can
    // answer in the next.
    for (int round = 0; round < Rounds; round++)
        for (int player = 0; player < PlayerCount; player++)
            if (ScriptContext* context = FindScriptContext(player); context && TakesPartInScripts(player))
                context->Run();
}

// ---- What the game reports ----

void PostTechnologyEvent(int player, int type, Technology* technology, int otherPlayer) {
    PostScriptEvent(player, type, {Value::OfTechnology(technology), Value::OfPlayer(otherPlayer)});
}

void PostRelationEvent(int type, int player, int other) {
    PostScriptEvent(AllScriptPlayers, type, {Value::OfPlayer(player), Value::OfPlayer(other)});
}

// The percentage comes first and the player second, as the slots of the POPULATION phrase expect,
// although its text names the player first.
void PostPopulationEvent(int player, int percent) {
    PostScriptEvent(AllScriptPlayers, ScriptEventPopulation,
                    {Value(ScriptValueKind::Percent, percent), Value::OfPlayer(player)});
}

void PostSurrenderEvent(int player) {
    PostScriptEvent(AllScriptPlayers, ScriptEventSurrendered, {Value::OfPlayer(player)});
}

void PostRegionEvent(int player, int type, int region, int owner, int other) {
    PostScriptEvent(player, type, {Value::OfRegion(region), Value::OfPlayer(owner, region), Value::OfPlayer(other)});
}

void PostCasualtiesEvent(int player, Unit& cityUnit, int killed, int attacker) {
    PostScriptEvent(player, ScriptEventCasualties,
                    {Value::OfUnit(&cityUnit), Value(ScriptValueKind::Killed, killed), Value::OfPlayer(attacker)});
}

void PostNuclearAttackEvent(int player, int attacker, int region) {
    PostScriptEvent(AllScriptPlayers, ScriptEventNuclearAttack,
                    {Value::OfPlayer(player, region), Value::OfPlayer(attacker)});
}

// One value carries both the name and, as a number in Bits, whether the mission is primary or
// secondary.
void PostMissionEvent(const std::string& mission, bool primary, bool completed, int failureType) {
    Value name = Value::OfText(ScriptValueKind::StringValue, mission);
    name.Bits = uint64_t(primary ? ScriptValueKind::AnyPrimary : ScriptValueKind::AnySecondary);
    PostScriptEvent(AllScriptPlayers, ScriptEventMission,
                    {name, completed ? ScriptValueKind::Success : FailureKind(failureType)});
}

void PostUnitEvent(int player, int type, const Unit& unit) {
    PostScriptEvent(player, type, {Value::OfUnit(&unit)}, &unit);
}

void PostBuiltEvent(int player, UnitType& type) {
    Value built(ScriptValueKind::AnyUnitType);
    built.UnitType = &type;
    PostScriptEvent(player, ScriptEventBuilt, {built});
}

// The third value is the owner that OF names in the phrase. If player 1's unit meets player 4's,
// that is 1 for a sighting and 4 for the other types; without a second unit it is 1.
void PostUnitPairEvent(int player, int type, const Unit& unit, const Unit* other) {
    const int owner = type == ScriptEventVisible || !other ? unit.Owner : other->Owner;
    PostScriptEvent(player, type, {Value::OfUnit(&unit), Value::OfUnit(other), Value::OfPlayer(owner)}, &unit);
}

void PostSiegeEvent(int player, int type, const Unit& unit, int other) {
    PostScriptEvent(player, type, {Value::OfUnit(&unit), OwnerWithRegion(unit), Value::OfPlayer(other)}, &unit);
}

void PostDestroyedEvents(const Unit& unit) {
    const Unit* killer = unit.DestroyedByThisUnit;
    const Value lost = Value::OfUnit(&unit), weapon = Value::OfWeapon(unit.DestroyedByThisMissileType, PlaceOf(unit)),
                attacker = Value::OfPlayer(killer ? killer->Owner : -1);
    PostScriptEvent(unit.Owner, ScriptEventDestroyed, {lost, weapon, attacker}, killer);
    PostLossOfGuests(unit, weapon, attacker, killer);
    // The killer is dereferenced below, so a loss without one must leave here. Its attacker was
    // made from player -1, which must not count as a PlayerValue.
    if (!attacker.Is(ScriptValueKind::PlayerValue)) return;
    // OF names whose unit it was, which matters most to whoever destroyed it.
    PostScriptEvent(unit.Owner, ScriptEventDestroyedOf, {lost, Value::OfPlayer(unit.Owner), weapon}, killer);
    // Whoever destroys a unit of their own has just received this event as its owner and must not
    // get it twice.
    if (killer->Owner != unit.Owner)
        PostScriptEvent(killer->Owner, ScriptEventDestroyedOf, {lost, Value::OfPlayer(unit.Owner), weapon}, killer);
}

void PostLaunchEvent(Unit& launcher, const Unit& missile, const Unit* target, float mapX, float mapY) {
    PostScriptEvent(launcher.Owner, ScriptEventLaunched,
                    {Value::OfWeapon(missile.MissileType, PlaceOf(missile)), Value::OfUnit(target),
                     target ? OwnerWithRegion(*target) : TerritoryAt(mapX, mapY)},
                    &launcher);
}

void PostDamageEvent(const Unit& hit, const Unit& attacker, const Unit& exploded) {
    PostScriptEvent(hit.Owner, ScriptEventDamaged,
                    {Value::OfUnit(&hit), Value::OfWeapon(exploded.MissileType, PlaceOf(exploded)),
                     Value::OfPlayer(attacker.Owner)},
                    &attacker);
}

// Each active player that sees the explosion gets the same values. The place holds the exact point
// besides the territory's owner and region.
void PostExplodedEvents(const Unit& attacker, const MissileType* weapon, const Explosion& explosion) {
    const Vec2 point{explosion.x, explosion.y};
    Value place = TerritoryAt(point.x, point.y);
    place.Point = point;
    for (int player : (explosion.visibleTo & GetActivePlayerMask()))
        PostScriptEvent(player, ScriptEventExploded,
                        {Value::OfWeapon(weapon, point), place, Value::OfPlayer(attacker.Owner)}, &attacker);
}
