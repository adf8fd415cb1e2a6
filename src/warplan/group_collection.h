#pragma once

#include <vector>

#include "ai/groups/area.h"
#include "core/geometry/vector_math.h"
#include "state/unit_type_list.h"

class FileStruct;
class Parser;
struct Region;
struct Technology;
struct Unit;

// Where a plan names a region it may also name one of these.
constexpr int AnyRegion = -1;
constexpr int RemainingTerritory = 255;  // the sea, and the land of whoever isn't looked for
constexpr int FirstPlayerTerritory = 256;
bool IsPlayerTerritory(int region);

constexpr int AllSelectionGroups = 1 << 16;  // beyond the number of any group
constexpr int PriorityCount = 3;             // 0 comes first

// A selection group, a region or a circle: the first of them that is set.
struct PlayerAIGroupArea {
    int32_t Group = -1;
    int32_t Region = AnyRegion;
    PointPlusRadius Circle = {};

    bool operator==(const PlayerAIGroupArea&) const = default;
    bool IsGroup() const { return Group >= 0; }
    bool IsRegion() const { return !IsGroup() && Region != AnyRegion; }
    bool IsCircle() const { return !IsGroup() && !IsRegion() && Circle.radius > 0; }
};

// The attackers or the targets of a sub-plan, as the player describes them.
struct PlayerAIGroupCollection {
    UnitTypeCountList AllowedTypes;        // the count is the priority
    std::vector<PlayerAIGroupArea> Areas;  // none: everywhere
    std::vector<Unit*> Units;              // named one by one

    bool operator==(const PlayerAIGroupCollection& other) const;
    // With `raisePriority` a listed type goes through the priorities before it leaves the list.
    void ToggleUnitType(UnitType* type, bool raisePriority);
    // AnyRegion and AllSelectionGroups remove all entries of their kind, and are had when there is none.
    void ToggleRegion(int region);
    void ToggleSelectionGroup(int number);
    void RenumberSelectionGroup(int before, int now);
    void FollowResearch(const Technology& done);  // which turns types into others
    bool HasRegion(int region) const;
    bool HasSelectionGroup(int number) const;
    void RemoveArea(const PlayerAIGroupArea* area);

    void CollectRegions(std::vector<Region*>& regions) const;  // those of the map
    std::vector<const PlayerAIGroupArea*> CollectCircles() const;
    void CollectOutlinePoints(std::vector<Vec2>& points) const;
};

void ReadPlayerAIGroupCollection(PlayerAIGroupCollection& collection, Parser& reader);
void WritePlayerAIGroupCollection(const PlayerAIGroupCollection& collection, FileStruct& file, bool withPriorities);

// Runs of lines that begin with the key. Unknown units and types are skipped.
std::vector<Unit*> ReadUnitRefList(Parser& reader, const char* key);
void WriteUnitRefList(FileStruct& file, const char* key, const std::vector<Unit*>& units);
UnitTypeCountList ReadUnitTypeCountList(Parser& reader, const char* key);
