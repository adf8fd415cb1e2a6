/*
 * Finds a unit by its uid. The kind bits choose between the search for missiles, cities and units.
 * Missiles and units are looked up in the hash first, then, outside the head world, among the
 * queued ones, and only then by walking the world's lists. Dummies are the last resort for all
 * kinds, and a uid that nothing answers to gives null.
 */
#include "state/units/unit_lookup.h"

#include <vector>

#include "core/log.h"
#include "core/threads/world_slot.h"
#include "seams/loading.h"
#include "state/map/city.h"
#include "state/units/dummy_units.h"
#include "state/units/queued_units.h"
#include "state/units/unit.h"
#include "state/units/unit_ids.h"
#include "state/world_state.h"

ByWorld<std::vector<Unit*>> DummyUnits;

namespace {

Unit* FindInHosts(Unit* unit, uint32_t uid) { return unit ? FindHostedByUID(*unit, uid) : nullptr; }

// Without withHosted only the listed units themselves are compared; the search for missiles does
// that and doesn't look aboard.
Unit* FindInList(const UnitList& list, uint32_t uid, bool withHosted) {
    for (const UnitNode& node : list) {
        if (withHosted) {
            if (Unit* found = FindInHosts(node.unit, uid)) return found;
        } else if (node.unit && node.unit->UID == uid) {
            return node.unit;
        }
    }
    return nullptr;
}

Unit* FindInHash(const WorldState& world, uint32_t uid, bool missile) {
    // HashUnit puts new entries in front, so of two units with the same uid the one added later is
    // found.
    for (const UnitHash::Entry& entry : world.unitHash.buckets[UnitHash::BucketOf(uid, missile)])
        if (entry.uid == uid) return entry.unit;
    return nullptr;
}

// They came for the reference world.
Unit* FindQueued(const WorldState& world, uint32_t uid, bool missile) {
    return world.isHead ? nullptr : FindQueuedUnit(uid, missile);
}

Unit* FindMissile(const WorldState& world, uint32_t uid) {
    if (Unit* unit = FindInHash(world, uid, true)) return unit;
    if (Unit* unit = FindQueued(world, uid, true)) return unit;
    for (const UnitList* list : {&world.missiles, &world.killedMissiles, &world.retiredMissiles})
        if (Unit* unit = FindInList(*list, uid, false)) return unit;
    return nullptr;
}

Unit* FindUnit(const WorldState& world, uint32_t uid) {
    if (Unit* unit = FindInHash(world, uid, false)) return unit;
    if (Unit* unit = FindQueued(world, uid, false)) return unit;
    if (Unit* unit = FindInList(world.units, uid, true)) return unit;
    // The reserve comes before the killed units, so a stored unit wins over a killed one with the
    // same uid.
    for (const PlayerWorldState& player : world.players)
        for (Unit* stored : player.DisassembledUnits)
            if (Unit* unit = FindInHosts(stored, uid)) return unit;
    return FindInList(world.killedUnits, uid, true);
}

Unit* FindCityUnit(uint32_t uid, WorldHalf half) {
    const City* city = FindCityByUID(uid);
    return city ? city->CityUnit[half] : nullptr;
}

Unit* FindDummy(uint32_t uid, WorldHalf half) {
    // Dummies of the head world are compared without their guests; if none fits, the search goes
    // on among the reference dummies.
    if (half == WorldHalf::Head)
        for (Unit* dummy : DummyUnits.head)
            if (dummy->UID == uid) {
                LogWarning("Referencing dummy server unit! %d\n", uid);
                return dummy;
            }
    // While a game is loading, a match here counts as not found and ends the search.
    for (Unit* dummy : DummyUnits.reference)
        if (Unit* unit = FindInHosts(dummy, uid)) return IsGameLoading() ? nullptr : unit;
    return nullptr;
}

}  // namespace

Unit* FindUnitByUID(uint32_t uid) {
    WorldState* world = GetCurrentWorld();
    // A thread without a world gets null, even for the uid of a dummy.
    if (!world) return nullptr;
    Unit* unit = IsMissileId(uid) ? FindMissile(*world, uid)
                 : IsCityId(uid)  ? FindCityUnit(uid, world->Half())
                                  : FindUnit(*world, uid);
    return unit ? unit : FindDummy(uid, world->Half());
}

Unit* FindHostedByUID(Unit& unit, uint32_t uid) {
    if (unit.UID == uid) return &unit;
    for (const HostedEntry& hosted : unit.Hosted)
        if (Unit* found = hosted.unit ? FindHostedByUID(*hosted.unit, uid) : nullptr) return found;
    return nullptr;
}

uint32_t GetUnitUIDOrZero(const Unit* unit) { return unit ? unit->UID : 0; }
