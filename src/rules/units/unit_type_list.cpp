/*
 * Reads entries of unit type lists, and tells from an entry's tick and the map's delay whether its
 * units deploy by themselves.
 */
#include "rules/units/unit_type_list.h"

#include "core/text/parser.h"
#include "rules/units/unit_type.h"
#include "state/lesson.h"
#include "state/map/map_struct.h"
#include "state/unit_type_list.h"
#include "state/world_state.h"

UnitTypeCountNode UnitTypeCountNode::Read(Parser& reader, bool tolerant) {
    UnitTypeCountNode node;
    reader.ExpectKeyword("ut");
    // A tolerant reader gets a null type for an unknown name; otherwise that is fatal.
    node.type = FindUnitTypeByName(reader.ReadString(), !tolerant);
    node.count = int32_t(reader.ReadInt());
    if (reader.MatchKeyword("at")) node.tick = reader.ReadInt();
    return node;
}

// Whether the units deploy by themselves within so many ticks.
static bool IsAutoDeployWithin(const UnitTypeCountNode& node, int64_t ticks) {
    const WorldState* world = GetCurrentWorld();
    if (IsTutorialRunning() || !node.type || node.type->NoAutoDeploy || !world || !CurrentMap) return false;
    // With node.tick 1000 and a delay of 50000, units are due after tick 51000 and near after
    // 39000.
    return world->tick > node.tick + CurrentMap->TimeToAutoDeploy - ticks;
}

bool IsAutoDeployDue(const UnitTypeCountNode& node) { return IsAutoDeployWithin(node, 0); }
bool IsAutoDeployNear(const UnitTypeCountNode& node) { return IsAutoDeployWithin(node, 12000); }
