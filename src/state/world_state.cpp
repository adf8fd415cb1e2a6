/*
 * Sets up and tears down a world, keeps the hash that finds its units by uid, and answers how long
 * peace, the nuclear ban and cease-fires last. Hashing or unhashing a unit takes everything aboard
 * along. The questions about timers go to the world of the calling thread; without one they answer
 * false or 0.
 */
#include "state/world_state.h"

#include <algorithm>
#include <unordered_set>

#include "seams/units.h"
#include "state/explosion.h"
#include "state/units/unit.h"

WorldState* headWorld = nullptr;
WorldState* referenceWorld = nullptr;
WorldState* displayWorld = nullptr;

namespace {

// Objects that a damaged state lists twice are freed once: a guest goes with its host.
struct UnitCollector {
    // Shared by both passes of the destructor: a guest noted in the first is skipped in the second
    // if a list names it too.
    std::unordered_set<const Unit*> seen;

    void DropRepeatedGuests(Unit& host) {
        erase_if(host.Hosted, [&](const HostedEntry& guest) {
            // True erases the entry: an empty one, or a guest that was already met aboard some
            // host.
            if (!guest.unit || !seen.insert(guest.unit).second) return true;
            DropRepeatedGuests(*guest.unit);
            return false;
        });
    }
    void Free(UnitList& list) {
        for (const UnitNode& node : list)
            if (node.unit && seen.insert(node.unit).second) FreeUnit(node.unit);
        list.clear();
    }
};

}  // namespace

WorldState::WorldState() {
    for (int player = 0; player < MaxPlayers; player++) players[player].playerIndex = player;
}

WorldState::~WorldState() {
    ReplaceWorldInSlots(this, nullptr);
    UnitCollector collector;
    std::array<UnitList*, 6> lists{&missiles, &units, &killedUnits, &killedMissiles, &retiredUnits, &retiredMissiles};
    // Every list is walked before anything is freed, since a unit in one list may also be aboard a
    // host in a later one.
    for (UnitList* list : lists)
        for (const UnitNode& node : *list)
            if (node.unit) collector.DropRepeatedGuests(*node.unit);
    for (UnitList* list : lists) collector.Free(*list);
    for (PlayerWorldState& player : players)
        for (Unit* unit : player.DisassembledUnits)
            if (collector.seen.insert(unit).second) FreeUnit(unit);
}

UnitHash::Bucket& UnitHash::BucketOf(const Unit& unit) {
    // Neither the UID nor whether there is a MissileType may change while the unit is hashed, or
    // UnhashUnit may search the wrong bucket.
    return buckets[BucketOf(unit.UID, unit.MissileType != nullptr)];
}

bool UnitHash::Holds(const Unit& unit) {
    return std::ranges::any_of(BucketOf(unit), [&](const Entry& entry) { return entry.unit == &unit; });
}

void HashUnit(WorldState& world, Unit* unit) {
    // Goes by the object, not by the uid. A unit already held ends the call, so guests that came
    // aboard since are not added.
    if (world.unitHash.Holds(*unit)) return;
    UnitHash::Bucket& bucket = world.unitHash.BucketOf(*unit);
    bucket.insert(bucket.begin(), {unit->UID, unit});
    for (const HostedEntry& guest : unit->Hosted)
        if (guest.unit) HashUnit(world, guest.unit);
}

void HashMissile(WorldState& world, Unit* missile) {
    UnitHash::Bucket& bucket = world.unitHash.BucketOf(*missile);
    // Here the uid counts: a second missile with the same one stays out.
    if (std::ranges::none_of(bucket, [&](const UnitHash::Entry& entry) { return entry.uid == missile->UID; }))
        bucket.insert(bucket.begin(), {missile->UID, missile});
}

void UnhashUnit(WorldState& world, Unit* unit) {
    std::erase_if(world.unitHash.BucketOf(*unit), [&](const UnitHash::Entry& entry) { return entry.unit == unit; });
    // Reaches only guests that are still aboard, so a host must be unhashed before it is emptied.
    for (const HostedEntry& guest : unit->Hosted)
        if (guest.unit) UnhashUnit(world, guest.unit);
}

void RebuildUnitHash(WorldState& world) {
    for (UnitHash::Bucket& bucket : world.unitHash.buckets) bucket.clear();
    // Killed units go in first: as each insertion is in front, a living unit with the same uid is
    // found before them. Missiles take the opposite order, because there the first one in stays.
    for (const UnitList* list : {&world.killedUnits, &world.units})
        for (const UnitNode& node : *list) HashUnit(world, node.unit);
    for (const UnitList* list : {&world.missiles, &world.killedMissiles})
        for (const UnitNode& node : *list) HashMissile(world, node.unit);
}

void AddLocalResearchPoints(WorldState& world, float points) { world.localResearchPoints += points; }

bool IsPeaceTimerActive() {
    const WorldState* world = GetCurrentWorld();
    // The timer is the tick at which peace is over: with 100, tick 99 still has peace and tick 100
    // doesn't.
    return world && world->tick < world->peaceTimer;
}

bool IsNoNukesTimerActive() {
    const WorldState* world = GetCurrentWorld();
    return world && (world->tick < world->peaceTimer || world->tick < world->noNukesTimer);
}

bool IsOnlyNoNukesTimerActive() {
    const WorldState* world = GetCurrentWorld();
    // Compares the two ends, so it is true during the peace too if the ban outlasts it: tick 50,
    // peace 100, ban 300.
    return world && world->noNukesTimer > world->peaceTimer && IsNoNukesTimerActive();
}

int64_t GetPeaceTicksLeft() {
    const WorldState* world = GetCurrentWorld();
    // Falls below zero afterwards: timer 100 at tick 130 gives -30.
    return world ? world->peaceTimer - world->tick : 0;
}

int64_t GetNoNukesTicksLeft() {
    const WorldState* world = GetCurrentWorld();
    return world ? world->noNukesTimer - world->tick : 0;
}

bool IsCeaseFireActive(int player, int other) {
    const WorldState* world = GetCurrentWorld();
    // Reads one direction only, what player holds towards other; a negative index gives false.
    return world && player >= 0 && other >= 0 && world->tick < world->players[player].CeaseFire[other];
}
