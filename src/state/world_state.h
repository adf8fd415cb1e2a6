#pragma once

#include <array>
#include <cstdint>
#include <list>
#include <mutex>
#include <vector>

#include "core/geometry/globe.h"
#include "core/memory/by_player.h"
#include "core/memory/by_world.h"
#include "core/memory/pool_allocator.h"
#include "core/threads/world_slot.h"
#include "state/alliance.h"
#include "state/player_world_state.h"

struct Beam;
struct Explosion;
struct LaunchSmoke;
struct PollutionCloud;
struct Unit;
struct UnitStateRecord;

struct UnitNode {
    Unit* unit = nullptr;
    int64_t count = 0;  // in the killed lists: how many passes did not touch the unit
};
using UnitList = PooledList<UnitNode>;

// A unit that left the game and is still drawn for a while.
struct FadingUnit {
    static constexpr int64_t FadingTime = 120;  // UI ticks

    Unit* unit = nullptr;
    int64_t timeOfDeath = 0;  // a UI tick
};

// The circles in which a player's units serve others.
struct ZoneCircle {
    GlobePoint centre;
    float range = 0;
};
struct PlayerZoneList {
    std::mutex lock;  // for reading `live` and for publishing
    std::vector<ZoneCircle> live;
    std::vector<ZoneCircle> staging;
};

// Units and missiles by UID, which stands beside them: a look-up touches none but the one it finds.
struct UnitHash {
    struct Entry {
        uint32_t uid = 0;
        Unit* unit = nullptr;
    };
    using Bucket = std::vector<Entry>;

    static constexpr size_t BucketsOfAKind = 4096;
    static constexpr size_t BucketOf(uint32_t uid, bool missile) {
        return ((uid >> 11) & (BucketsOfAKind - 1)) + (missile ? BucketsOfAKind : 0);
    }

    Bucket& BucketOf(const Unit& unit);
    bool Holds(const Unit& unit);  // itself, not another one of its UID

    std::array<Bucket, 2 * BucketsOfAKind> buckets;
};

// One complete state of the game. Threads reach theirs through GetCurrentWorld. It owns the units of its six lists.
struct WorldState {
    static constexpr int32_t FirstSerial = 11;

    WorldState();
    ~WorldState();
    WorldState(const WorldState&) = delete;
    WorldState& operator=(const WorldState&) = delete;

    bool isHead = false;  // the one that runs ahead and decides
    WorldHalf Half() const { return WorldHalf{isHead}; }
    int64_t tick = 0;
    bool tickInProgress = false;
    int64_t peaceTimer = 0;    // no war until this tick
    int64_t noNukesTimer = 0;  // no weapons of mass destruction until this tick

    UnitList units;
    UnitList missiles;
    // Killed, but others may still refer to them.
    UnitList killedUnits;
    UnitList killedMissiles;
    // Waiting for destruction.
    UnitList retiredUnits;
    UnitList retiredMissiles;
    ByPlayer<PlayerZoneList> resupplyCoverage;
    ByPlayer<PlayerZoneList> repairCoverage;
    uint32_t guestChanges = 1;  // see NoteGuestChange
    UnitHash unitHash;
    std::list<FadingUnit> fadingUnits;

    PooledList<Explosion> explosions;           // drawn as sprites, lowest first
    PooledList<Explosion> blasts;               // with a 3D effect, in order of creation
    std::list<PollutionCloud> pollutionClouds;  // newest first
    std::list<PollutionCloud> settledFallout;   // what is left of them for the rest of the game, likewise
    std::list<LaunchSmoke> launchSmoke;
    std::list<Beam> beams;

    int32_t MissileCounter = FirstSerial;
    int32_t UnitCounter = FirstSerial;
    int64_t lastStatisticsTick = -1;
    std::mutex statisticsLock;  // for readers of the players' rates on other threads

    ByPlayer<PlayerWorldState> players;
    std::vector<Alliance> alliances;  // only grows, so an index keeps its meaning
    bool gameOver = false;
    int64_t EndGameCountdown = -1;  // the tick at which it runs out
    // Put by the local player into the current research since the last one was completed.
    float localResearchPoints = 1.7014117e38f;
};

void HashUnit(WorldState& world, Unit* unit);  // with its guests
void HashMissile(WorldState& world, Unit* missile);
void UnhashUnit(WorldState& world, Unit* unit);  // of either kind, with its guests
void RebuildUnitHash(WorldState& world);

void AddLocalResearchPoints(WorldState& world, float points);

// The world that runs ahead, only where the game is decided; the one that follows the messages; the one on screen.
extern WorldState* headWorld;
extern WorldState* referenceWorld;
extern WorldState* displayWorld;

// Of the calling thread's world.
inline bool InHeadWorld() {
    const WorldState* world = GetCurrentWorld();
    return world && world->isHead;
}
inline WorldHalf CurrentWorldHalf() { return WorldHalf{InHeadWorld()}; }
inline PlayerWorldState& StateOf(int player) { return GetCurrentWorld()->players[player]; }
// Whether the current world's tick is due for what happens once in `period` ticks.
inline bool IsTickPhase(int64_t period, int64_t phase) {
    return period <= 1 || GetCurrentWorld()->tick % period == phase;
}
// Between two ticks: the one that has just ended was a multiple of the period.
inline bool HasEndedTickOf(int64_t period) { return IsTickPhase(period, 1); }

// The timers of a war, in the calling thread's world; false or 0 without one.
bool IsPeaceTimerActive();
bool IsNoNukesTimerActive();
bool IsOnlyNoNukesTimerActive();
int64_t GetPeaceTicksLeft();
int64_t GetNoNukesTicksLeft();
bool IsCeaseFireActive(int player, int other);
