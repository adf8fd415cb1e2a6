/*
 * Creates and destroys the worlds of a game, frees retired units and applies state records to
 * living ones. CreateReferenceWorld makes a single world that is both reference and display;
 * TeardownWorlds ends it. Here displayWorld is only a second pointer and is never deleted.
 */
#include "session/worlds.h"

#include <algorithm>
#include <unordered_set>
#include <utility>

#include "net/message_queue.h"
#include "net/messages/departure.h"
#include "net/messages/reconnect.h"
#include "seams/turns.h"
#include "seams/units.h"
#include "session/head_world.h"
#include "state/awaited_answers.h"
#include "state/explosion.h"
#include "state/units/unit.h"
#include "state/units/unit_lookup.h"
#include "state/world_state.h"
#include "units/traversal.h"
#include "units/unit_life.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"

void DestroyRetiredUnits(WorldState& world, bool broadcast) {
    for (UnitList* list : {&world.retiredUnits, &world.retiredMissiles}) {
        for (const UnitNode& node : *list) {
            // The unit leaves the lookup while it still exists, so that no search can find freed
            // memory.
            UnhashUnit(world, node.unit);
            FreeUnit(node.unit);
        }
        list->clear();
    }
    if (broadcast) Tell(RetiredUnitsGo{});
}

void ApplyUnitStateRecords(WorldState&, std::vector<UnitStateRecord>& records) {
    UnitWalk walk;
    for (UnitStateRecord& record : records) {
        Unit* unit = FindUnitByUID(record.UID);
        if (!unit) continue;
        walk.Mark(*unit);
        unit->Place = {};
        unit->Position = record.route.start;
        unit->HeadingNormal = record.heading;
        unit->TargetHeadingNormal = record.targetHeading;
        unit->Tilt = record.tilt;
        unit->SatelliteTraverseProgress = record.satelliteProgress;
        unit->SatelliteTraverseVector = record.satelliteVector;
        // A negative range leaves the unit's own value: with -1 a unit keeps its 40, with 0 it has
        // none left.
        if (record.rangeLeft >= 0) unit->RangeLeft = record.rangeLeft;
        // The route is moved out of the record, so its start has to be read before this, and a
        // record serves only once.
        unit->Route = std::make_unique<Route>(std::move(record.route));
    }
}

void CreateReferenceWorld() {
    headWorld = nullptr;
    referenceWorld = displayWorld = new WorldState;
    SetThreadWorldState(referenceWorld);
}

void TeardownWorlds() {
    ClearMessageQueue();
    ForgetAwaitedAnswers();
    delete std::exchange(headWorld, nullptr);
    displayWorld = nullptr;
    // The exchange clears the pointer before the destructor runs, so code called from there finds
    // no half-destroyed world through it.
    delete std::exchange(referenceWorld, nullptr);
}
