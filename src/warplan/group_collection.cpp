/*
 * Edits, queries, reads and writes the choice of types, areas and units that makes up a
 * collection. The toggles add an entry or take it out, and their special values clear a whole kind
 * of area; asked with the same values, the queries tell whether none of that kind is there. The
 * Collect methods serve callers that need the areas as regions, circles or points. Text goes in
 * the order types, areas, units, which the reader and the writer must share.
 */
#include "warplan/group_collection.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "core/files/file.h"
#include "core/text/parser.h"
#include "rules/units/unit_type.h"
#include "state/map/region.h"
#include "state/player.h"
#include "state/units/unit.h"
#include "state/units/unit_lookup.h"
#include "units/selection_group.h"
#include "units/unit_queries.h"

namespace {

// Names that no type has are dropped. The priority is clamped while it still has 64 bits, so a
// huge number ends at PriorityCount - 1 instead of being cut to some other value.
void AddType(UnitTypeCountList& types, const std::string& name, int64_t priority) {
    if (UnitType* type = FindUnitTypeByName(name, false))
        types.push_back(MakeUnitTypeCount(type, int32_t(std::clamp<int64_t>(priority, 0, PriorityCount - 1))));
}

// If neither Group nor Region is there, a circle is required; without its keyword the area keeps
// its defaults.
PlayerAIGroupArea ReadArea(Parser& reader) {
    PlayerAIGroupArea area;
    if (reader.MatchKeyword("Group"))
        area.Group = int32_t(reader.ReadInt());
    else if (reader.MatchKeyword("Region"))
        area.Region = int32_t(reader.ReadInt());
    else if (reader.ExpectKeyword("PointPlusRadius"))
        area.Circle.Read(reader);
    return area;
}

// Whatever is neither a group nor a region is written as a circle.
void WriteArea(const PlayerAIGroupArea& area, FileStruct& file) {
    file.Printf("PlayerAIGroupCollection ");
    if (area.IsGroup())
        file.Printf("Group %d\n", area.Group);
    else if (area.IsRegion())
        file.Printf("Region %d\n", area.Region);
    else
        area.Circle.Write(file);
}

void AddBox(std::vector<Vec2>& points, Vec2 low, Vec2 high, Vec2 centre) {
    points.insert(points.end(), {low, high, {low.x, high.y}, {high.x, low.y}, centre});
}

}  // namespace

// The upper bound is exclusive; the distance from FirstPlayerTerritory is the player's number.
bool IsPlayerTerritory(int region) {
    return region >= FirstPlayerTerritory && region < FirstPlayerTerritory + MaxPlayers;
}

// In any order: a type that is taken out and put back changes nothing.
bool PlayerAIGroupCollection::operator==(const PlayerAIGroupCollection& other) const {
    auto isSame = [](const UnitTypeCountNode& a, const UnitTypeCountNode& b) {
        return a.type == b.type && a.count == b.count;
    };
    // Just the types may be in any order; areas and units must match in sequence.
    return std::ranges::is_permutation(AllowedTypes, other.AllowedTypes, isSame) && Areas == other.Areas &&
           Units == other.Units;
}

// A new type goes to the front with priority 0. With `raisePriority` each further call adds 1
// until PriorityCount is reached, and then the type is removed: were that 3, it would go through
// 0, 1, 2 and out. Without it a listed type is removed at once, whatever its priority.
void PlayerAIGroupCollection::ToggleUnitType(UnitType* type, bool raisePriority) {
    const auto entry = std::ranges::find(AllowedTypes, type, &UnitTypeCountNode::type);
    if (entry == AllowedTypes.end())
        AllowedTypes.insert(AllowedTypes.begin(), MakeUnitTypeCount(type, 0));
    else if (!raisePriority || ++entry->count >= PriorityCount)
        AllowedTypes.erase(entry);
}

// AnyRegion removes the areas with a Region of 0 or more; those with a negative one stay.
void PlayerAIGroupCollection::ToggleRegion(int region) {
    if (region == AnyRegion)
        std::erase_if(Areas, [](const PlayerAIGroupArea& area) { return area.Region >= 0; });
    else if (auto area = std::ranges::find(Areas, region, &PlayerAIGroupArea::Region); area != Areas.end())
        Areas.erase(area);
    else
        Areas.push_back({.Region = region});
}

// The group must exist to be added, but an entry can be taken out even when its group is gone.
void PlayerAIGroupCollection::ToggleSelectionGroup(int number) {
    if (number == AllSelectionGroups)
        std::erase_if(Areas, [](const PlayerAIGroupArea& area) { return area.IsGroup(); });
    else if (auto area = std::ranges::find(Areas, number, &PlayerAIGroupArea::Group); area != Areas.end())
        Areas.erase(area);
    else if (FindSelectionGroup(LocalPlayer, number))
        Areas.push_back({.Group = number});
}

// If the new number is in the list already, the old entry is removed, lest the same group be there
// twice.
void PlayerAIGroupCollection::RenumberSelectionGroup(int before, int now) {
    const auto area = std::ranges::find(Areas, before, &PlayerAIGroupArea::Group);
    if (area == Areas.end()) return;
    if (HasSelectionGroup(now))
        Areas.erase(area);
    else
        area->Group = now;
}

// Rebuilds the list from its old content. If a changed type meets one that is already taken over,
// the earlier entry stays with its priority and the later one is dropped.
void PlayerAIGroupCollection::FollowResearch(const Technology& done) {
    for (UnitTypeCountNode entry : std::exchange(AllowedTypes, {})) {
        if (entry.type->ChangeTypeOnTech == &done) entry.type = entry.type->ChangeTypeOnTechTarget;
        if (!std::ranges::count(AllowedTypes, entry.type, &UnitTypeCountNode::type)) AllowedTypes.push_back(entry);
    }
}

// For AnyRegion the answer is true when no area restricts the choice to a region.
bool PlayerAIGroupCollection::HasRegion(int region) const {
    if (region != AnyRegion) return std::ranges::count(Areas, region, &PlayerAIGroupArea::Region) > 0;
    return std::ranges::none_of(Areas, [](const PlayerAIGroupArea& area) { return area.Region >= 0; });
}

bool PlayerAIGroupCollection::HasSelectionGroup(int number) const {
    if (number != AllSelectionGroups) return std::ranges::count(Areas, number, &PlayerAIGroupArea::Group) > 0;
    return std::ranges::none_of(Areas, &PlayerAIGroupArea::IsGroup);
}

// Found by address, so the pointer must be to an element of this collection's Areas; an equal area
// elsewhere removes nothing. Erasing invalidates pointers to this element and those after it.
void PlayerAIGroupCollection::RemoveArea(const PlayerAIGroupArea* area) {
    const auto found = std::ranges::find(Areas, area, [](const PlayerAIGroupArea& own) { return &own; });
    if (found != Areas.end()) Areas.erase(found);
}

// Adds to what the caller's list holds and skips regions that are there. Areas without an actual
// region are passed over.
void PlayerAIGroupCollection::CollectRegions(std::vector<Region*>& regions) const {
    for (const PlayerAIGroupArea& area : Areas)
        if (Region* region = GetRegionByIndex(area.Region); region && !std::ranges::count(regions, region))
            regions.push_back(region);
}

// The pointers lead into Areas and hold until that is changed. Any of them can be given to
// RemoveArea.
std::vector<const PlayerAIGroupArea*> PlayerAIGroupCollection::CollectCircles() const {
    std::vector<const PlayerAIGroupArea*> circles;
    for (const PlayerAIGroupArea& area : Areas)
        if (area.IsCircle()) circles.push_back(&area);
    return circles;
}

void PlayerAIGroupCollection::CollectOutlinePoints(std::vector<Vec2>& points) const {
    for (const PlayerAIGroupArea& area : Areas) {
        if (const Region* region = GetRegionByIndex(area.Region)) {
            Vec2 low, high;
            region->GetBounds(low.x, low.y, high.x, high.y);
            AddBox(points, low, high, {(low.x + high.x) / 2, (low.y + high.y) / 2});
        } else if (area.IsCircle()) {
            const Vec2 centre{area.Circle.point.mapX, area.Circle.point.mapY};
            // mapY runs from pole to pole, so 0.25 is a latitude of 45 degrees. The cap at 81
            // degrees keeps the cosine well above 0, by which the width is divided: at 60 degrees
            // it doubles.
            const float latitude = std::min(std::abs(centre.y - 0.5f) * Pi, 0.9f * Pi / 2);
            const float down = area.Circle.radius / (2 * Pi), across = down / std::cos(latitude);
            // Cut off at the poles, but x may go below 0 or above 1 for a circle across the map's
            // edge.
            AddBox(points, {centre.x - across, std::max(0.f, centre.y - down)},
                   {centre.x + across, std::min(1.f, centre.y + down)}, centre);
        }
    }
}

// ---- Text ----

void ReadPlayerAIGroupCollection(PlayerAIGroupCollection& collection, Parser& reader) {
    // Types and areas are added to those the collection holds, whereas its units are replaced.
    reader.ExpectKeyword("PlayerAIGroupData");
    reader.ExpectKeyword("AllowedTypes");
    while (reader.MatchKeyword("UnitType")) {
        // Read in a statement of its own, because the order in which arguments are evaluated isn't
        // fixed and the name comes before the priority in the text.
        const std::string name = reader.ReadString();
        AddType(collection.AllowedTypes, name, reader.MatchKeyword("pri") ? reader.ReadInt() : 0);
    }
    while (reader.MatchKeyword("PlayerAIGroupCollection")) collection.Areas.push_back(ReadArea(reader));
    collection.Units = ReadUnitRefList(reader, "Unit");
}

// Without priorities the "pri" part is left out, and reading gives 0 for each type.
void WritePlayerAIGroupCollection(const PlayerAIGroupCollection& collection, FileStruct& file, bool withPriorities) {
    file.Printf("PlayerAIGroupData\n  AllowedTypes\n");
    for (const UnitTypeCountNode& entry : collection.AllowedTypes) {
        file.Printf("  UnitType \"%s\"", entry.type->Name.c_str());
        if (withPriorities) file.Printf(" pri %d", entry.count);
        file.Printf("\n");
    }
    for (const PlayerAIGroupArea& area : collection.Areas) WriteArea(area, file);
    WriteUnitRefList(file, "Unit", collection.Units);
}

// UIDs that no unit has are skipped, so the units must exist before the list is read.
std::vector<Unit*> ReadUnitRefList(Parser& reader, const char* key) {
    std::vector<Unit*> units;
    while (reader.MatchKeyword(key))
        if (Unit* unit = FindUnitByUID(uint32_t(reader.ReadInt()))) units.push_back(unit);
    return units;
}

// A UID above the signed range is written as a negative number: 4294967295 becomes -1, which the
// cast in ReadUnitRefList turns back.
void WriteUnitRefList(FileStruct& file, const char* key, const std::vector<Unit*>& units) {
    for (const Unit* unit : units) file.Printf("  %s %d\n", key, int32_t(unit->UID));
}

UnitTypeCountList ReadUnitTypeCountList(Parser& reader, const char* key) {
    UnitTypeCountList types;
    while (reader.MatchKeyword(key)) {
        // Here the number stands before the name, the other way round than in a collection's
        // types.
        const int64_t priority = reader.ReadInt();
        AddType(types, reader.ReadString(), priority);
    }
    return types;
}
