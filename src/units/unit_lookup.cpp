#include <algorithm>

#include "core/log.h"
#include "core/threads/world_slot.h"
#include "net/queued_units.h"
#include "rules/missiles/missile_type.h"
#include "rules/units/unit_type.h"
#include "seams/loading.h"
#include "state/map/map_struct.h"
#include "state/units/dummy_units.h"
#include "state/units/unit.h"
#include "state/units/unit_ids.h"
#include "state/world_state.h"
#include "units/sieges/city_unit.h"
#include "units/unit_life.h"
#include "units/unit_queries.h"

std::vector<Unit*> DummyUnits[2];

namespace {

Unit* FindInHosts(Unit* unit, uint32_t uid) { return unit ? FindHostedByUID(*unit, uid) : nullptr; }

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
    for (const PlayerWorldState& player : world.players)
        for (Unit* stored : player.DisassembledUnits)
            if (Unit* unit = FindInHosts(stored, uid)) return unit;
    return FindInList(world.killedUnits, uid, true);
}

Unit* FindCityUnit(uint32_t uid, bool headWorld) {
    const City* city = FindCityByUID(uid);
    return city ? city->CityUnit[headWorld] : nullptr;
}

Unit* FindDummy(uint32_t uid, bool headWorld) {
    if (headWorld)
        for (Unit* dummy : DummyUnits[1])
            if (dummy->UID == uid) {
                LogWarning("Referencing dummy server unit! %d\n", uid);
                return dummy;
            }
    for (Unit* dummy : DummyUnits[0])
        if (Unit* unit = FindInHosts(dummy, uid)) return IsGameLoading() ? nullptr : unit;
    return nullptr;
}

// Puts back the number last used: a stand-in in the reference world uses up none.
class KeptCounter {
  public:
    KeptCounter(int32_t& counter, bool keep) : counter(counter), before(counter), keep(keep) {}
    ~KeptCounter() {
        if (keep) counter = before;
    }

  private:
    int32_t& counter;
    int32_t before;
    bool keep;
};

Unit* CreateDummyUnit(WorldState& world, uint32_t uid) {
    Unit* dummy = nullptr;
    switch (UIDKind(uid)) {
        case UnitKind: {
            KeptCounter kept(world.UnitCounter, !world.isHead);
            UnitType* type = FindUnitTypeById(UnitTypeIdFromIndex(UIDTypeIndex(uid)));
            if (!type && !UnitTypes().empty()) {
                LogWarning("Unit type not found, selecting the first available\n");
                type = UnitTypes().front();
            }
            if (type) dummy = NewUnit(type, 0, nullptr);
            break;
        }
        case MissileKind: {
            KeptCounter kept(world.MissileCounter, !world.isHead);
            MissileType* type = FindMissileTypeById(MissileTypeIdFromIndex(UIDTypeIndex(uid)));
            if (!type && !MissileTypes().empty()) {
                LogWarning("Missile type not found, selecting the first available\n");
                type = MissileTypes().front();
            }
            if (type) dummy = ConstructMissile(type, nullptr, 0, GlobePoint(), nullptr, nullptr, nullptr);
            break;
        }
        case CityKind:
            LogWarning("Severe error: referenced city not present in the game (%d)!\n", uid);
            LogWarning("Creating dummy city unit for %d\n", uid);
            if (CurrentMap && !CurrentMap->Cities.empty()) dummy = NewCityUnit(*CurrentMap->Cities[0], world.isHead);
            break;
        default:
            LogWarning("Severe error: UID %d is of type %d!\n", uid, UIDKind(uid));
    }
    if (!dummy) return nullptr;
    dummy->UID = uid;
    DummyUnits[world.isHead].insert(DummyUnits[world.isHead].begin(), dummy);
    return dummy;
}

Unit* FindInWorld(const WorldState* world, uint32_t uid) {
    if (!world) return nullptr;
    if (IsMissileId(uid)) return FindInList(world->missiles, uid, false);
    if (IsCityId(uid)) return FindCityUnit(uid, world->isHead);
    return FindInList(world->units, uid, true);
}

}  // namespace

Unit* FindUnitByUID(uint32_t uid, bool createDummy) {
    WorldState* world = GetCurrentWorld();
    if (!world) return nullptr;
    Unit* unit = IsMissileId(uid) ? FindMissile(*world, uid)
                 : IsCityId(uid)  ? FindCityUnit(uid, world->isHead)
                                  : FindUnit(*world, uid);
    if (!unit) unit = FindDummy(uid, world->isHead);
    if (!unit && createDummy && !IsWorldBeingReceived()) unit = CreateDummyUnit(*world, uid);
    return unit;
}

Unit* FindUnitByUIDInReferenceWorld(uint32_t uid) { return FindInWorld(referenceWorld, uid); }
Unit* FindUnitByUIDInDisplayWorld(uint32_t uid) { return FindInWorld(displayWorld, uid); }

void FreeDummyUnits() {
    for (std::vector<Unit*>& dummies : DummyUnits) {
        for (Unit* dummy : dummies) FreeUnit(dummy);
        dummies.clear();
    }
}
