/*
 * Resolves a unit id to a unit and, where the id is unknown, builds a placeholder under that id,
 * so that callers have something to point at early. FindUnitOrStandIn asks the lookup first and
 * falls back to CreateDummyUnit, which picks a type from the kind and index packed in the id and
 * records the result in DummyUnits under the world's half. FreeDummyUnits frees the placeholders
 * of both lists' owners and leaves nothing to free twice.
 */
#include "units/stand_ins.h"

#include <algorithm>

#include "core/log.h"
#include "core/threads/world_slot.h"
#include "net/network_session.h"
#include "rules/missiles/missile_type.h"
#include "rules/units/unit_type.h"
#include "seams/loading.h"
#include "seams/units.h"
#include "state/map/map_struct.h"
#include "state/units/dummy_units.h"
#include "state/units/queued_units.h"
#include "state/units/unit.h"
#include "state/units/unit_ids.h"
#include "state/units/unit_lookup.h"
#include "state/world_state.h"
#include "units/unit_life.h"
#include "units/unit_queries.h"

namespace {

// Puts back the number last used: a stand-in in the reference world uses up none.
class KeptCounter {
  public:
    // The value is copied here and written back at the end of the scope, so the object has to be
    // declared before the unit is made: a counter at 57 is 57 again afterwards, whatever the
    // construction did to it.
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
            // If no types are loaded at all, the type stays null, nothing is built and the caller
            // gets null.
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
            if (CurrentMap && !CurrentMap->Cities.empty()) dummy = NewCityUnit(*CurrentMap->Cities[0], world.Half());
            break;
        default:
            LogWarning("Severe error: UID %d is of type %d!\n", uid, UIDKind(uid));
    }
    if (!dummy) return nullptr;
    dummy->UID = uid;
    DummyUnits[world.Half()].insert(DummyUnits[world.Half()].begin(), dummy);
    return dummy;
}

}  // namespace

Unit* FindUnitOrStandIn(uint32_t uid, bool mayCome) {
    Unit* unit = FindUnitByUID(uid);
    WorldState* world = GetCurrentWorld();
    // Reads as one condition: a unit that was found, no world, a unit that can't come any more, or
    // a world still being received all return the lookup's result, which may be null.
    return unit || !world || !mayCome || IsWorldBeingReceived() ? unit : CreateDummyUnit(*world, uid);
}

void FreeDummyUnits() {
    for (std::vector<Unit*>& dummies : DummyUnits) {
        for (Unit* dummy : dummies) FreeUnit(dummy);
        dummies.clear();
    }
}
