/*
 * Gathers the markers of visible units into groups where they would cover one another, and draws
 * each group as a column of rows with counts. BuildMarkerGroups has to run first in a frame: it
 * either moves the groups of the last search along with the flat map or finds them anew by merging
 * neighbours and pushing the rest apart. Hover, drawing and labels then walk the result through
 * VisitRows. Groups point at units directly, so they are reused only while the list of markers
 * stays alike; the selection box works with ids instead.
 */
#include "render/marker_groups.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <functional>
#include <string>

#include "core/ui_clock.h"
#include "graph/batch2d.h"
#include "graph/fonts.h"
#include "graph/text.h"
#include "hud/units/selection.h"
#include "render/screen_grid.h"
#include "render/unit_display.h"
#include "render/unit_marks.h"
#include "render/unit_sprites.h"
#include "rules/units/states.h"
#include "state/map/map_struct.h"
#include "state/units/unit_class.h"
#include "state/units/unit_lookup.h"
#include "state/world_state.h"
#include "ui/hud_skin.h"
#include "ui/input.h"
#include "ui/skin_frame.h"
#include "units/hosting/unit_stock.h"
#include "units/unit_queries.h"

namespace {

// Merging and pushing can go on setting each other off, so this bounds the work. Two groups with
// equal centres, for instance, are pushed by a step of 0 and still count as moved.
constexpr size_t MostMergePasses = 10;

struct MarkerRow {
    std::vector<Unit*> units;  // the first one is shown, the others are counted
    int32_t key;

    Unit& Shown() const { return *units.front(); }
    bool GoesBefore(const MarkerRow& other) const {
        return key != other.key ? key > other.key : int32_t(Shown().UID) < int32_t(other.Shown().UID);
    }
};

struct MarkerGroup {
    Unit* first;  // the one that the first row shows
    int owner;
    int count = 1;  // of units; 0 once another group has taken them
    Box box;
    // In a merge it marks a group that has had its turn in the round, in a push one that has been
    // pushed or has looked for a neighbour.
    bool done = false;
    Box listed;                   // the box under which it stands in the cells
    std::vector<MarkerRow> rows;  // none for a single unit

    explicit MarkerGroup(Unit& unit) : first(&unit), owner(unit.Owner), box(BoxOf(unit)), listed(box) {}
    bool IsSingle() const { return count == 1; }
};

// Groups and Cells hold pointers into this container. A deque leaves its elements in place when
// more are added at the end, which a vector would not.
std::deque<MarkerGroup> AllGroups;
std::vector<MarkerGroup*> Groups;  // those that take part; after the first merge only those of several units
ScreenCells<MarkerGroup*, 32> Cells;

// What the selection box asks after the frame, when units may have gone.
struct SelectableUnit {
    uint32_t id;
    Box row;
};
std::vector<SelectableUnit> SelectableUnits;

// What the groups were made from. They stay while hardly anything has changed but the place of the flat map, with which
// they move, since finding them takes longer than all else that a frame does for the units.
struct SeenMarker {
    const Unit* unit;
    uint32_t id;
    const UnitType* type;
    int32_t owner;
    uint8_t state;
    // Only the number, so a change inside a guest goes unnoticed until the groups grow too old.
    size_t guests;
    Box box;

    explicit SeenMarker(const Unit& unit)
        : unit(&unit),
          id(unit.UID),
          type(unit.Type),
          owner(unit.Owner),
          state(unit.State),
          guests(unit.Hosted.size()),
          box(BoxOf(unit)) {}
    bool IsLike(const SeenMarker& other) const {
        constexpr float sight = 1;  // pixel
        // Compared with the box at the last search, moved with the map, and not with that of the
        // last frame, so slow movement adds up until it is noticed.
        auto isNear = [](float a, float b) { return std::fabs(a - b) < sight; };
        return unit == other.unit && id == other.id && type == other.type && owner == other.owner &&
               state == other.state && guests == other.guests && isNear(box.x, other.box.x) &&
               isNear(box.y, other.box.y) && isNear(box.width, other.box.width) && isNear(box.height, other.box.height);
    }
};
struct SeenMarkers {
    std::vector<SeenMarker> markers;
    Vec2 mapPlace;
    bool abstractView = false;
    int64_t frame = 0;
};
SeenMarkers Seen;

bool CarriesReportedUnit(const Unit& unit) {
    return std::ranges::any_of(unit.Hosted, [&](const HostedEntry& guest) {
        const UnitType& type = *guest.unit->Type;
        return (type.ReportAsHosted && IsOfUseAboard(unit, type)) || CarriesReportedUnit(*guest.unit);
    });
}

void ComputeGroupBox(MarkerGroup& group) {
    Vec2 centres;
    float count = float(group.count), width = 0, height = 0;
    for (const MarkerRow& row : group.rows) {
        for (const Unit* unit : row.units) centres = centres + BoxOf(*unit).Centre();
        width = std::max(width, BoxOf(row.Shown()).width);
        height += BoxOf(row.Shown()).height;
    }
    // Centred on the mean of all its units, not of its rows: centres at 100, 100 and 130 with a
    // width of 20 give a left edge of 100. The count must match the units in the rows.
    group.box = {centres.x / count - width / 2, centres.y / count - height / 2, width, height};
}

// Asked a hundred thousand times in a frame, with no telling the answer, so it has no branches.
inline bool Overlap(const MarkerGroup& first, const MarkerGroup& second) {
    const Box &a = first.box, &b = second.box;
    const Vec2 apart = a.Centre() - b.Centre();
    // Two single units 40 wide count as overlapping when their centres are less than 30 apart.
    // Once either side is a group, the boxes decide, shrunk to 85 percent of the width and 95
    // percent of the height.
    const float reach = 0.375f * (a.width + b.width);
    const bool near = apart.x * apart.x + apart.y * apart.y < reach * reach;
    const bool covered = (b.x <= a.x + 0.85f * a.width) & (b.x + 0.85f * b.width >= a.x) &
                         (b.y <= a.y + 0.95f * a.height) & (b.y + 0.95f * b.height >= a.y);
    const bool singles = first.IsSingle() & second.IsSingle();
    return (singles & near) | (!singles & covered);
}

// From afar everything on land gathers, and everything at sea.
bool MayMerge(const Unit& a, const Unit& b, bool abstractView) {
    if (!abstractView) return CanStackMarkers(a, b);
    auto atSea = [](const Unit& unit) { return IsShipClass(unit.Type->UnitClass); };
    // A class that is neither a ship's nor GroundClass merges with nothing in this view.
    return atSea(a) ? atSea(b) : a.Type->UnitClass == GroundClass && b.Type->UnitClass == GroundClass;
}

void ListRows(MarkerGroup& group) {
    if (group.rows.empty()) group.rows.push_back({{group.first}, GetDrawSortKey(*group.first)});
}

void Absorb(MarkerGroup& group, MarkerGroup& other) {
    ListRows(group);
    ListRows(other);
    for (MarkerRow& row : other.rows) {
        // A row that stacks joins the end of the known one, whose shown unit stays. Any other goes
        // in front of the first row it precedes, or at the end, which keeps the rows sorted.
        auto own = std::ranges::find_if(
            group.rows, [&](const MarkerRow& known) { return CanStackMarkers(known.Shown(), row.Shown()); });
        if (own != group.rows.end()) {
            own->units.insert(own->units.end(), row.units.begin(), row.units.end());
            continue;
        }
        own = std::ranges::find_if(group.rows, [&](const MarkerRow& known) { return row.GoesBefore(known); });
        group.rows.insert(own, std::move(row));
    }
    group.first = &group.rows.front().Shown();
    // With 2 and 3 units the counts become 5 and 0. The 0 marks the other group as taken, since it
    // still stands in the cells that are being walked.
    group.count += std::exchange(other.count, 0);
}

bool AbsorbNeighbours(MarkerGroup& group, bool abstractView) {
    bool grew = false;
    Cells.ForEachCell(group.box, [&](std::vector<MarkerGroup*>& cell) {
        for (MarkerGroup* other : cell) {
            // The group itself is skipped because its done flag is set. A box can lie in several
            // cells, and the count of 0 keeps a group from being taken twice. After the first gain
            // the group is no longer single, so Overlap compares boxes from then on, still with
            // the old one.
            if (other->done || other->count == 0 || other->owner != group.owner || !Overlap(group, *other) ||
                !MayMerge(*group.first, *other->first, abstractView))
                continue;
            Absorb(group, *other);
            grew = true;
        }
    });
    return grew;
}

// Groups that have grown may reach further ones.
void MergeMarkerGroups(bool abstractView) {
    // The first round tries all groups, each later one only those that grew in the round before.
    for (std::vector<MarkerGroup*> round = Groups, grown; !round.empty(); round = std::exchange(grown, {})) {
        for (MarkerGroup* group : round) {
            if (group->count == 0) continue;
            group->done = true;
            if (AbsorbNeighbours(*group, abstractView)) grown.push_back(group);
        }
        for (MarkerGroup* group : round) group->done = false;
        if (grown.empty()) break;
        Cells.RemoveIf([](const MarkerGroup* group) { return group->count == 0; });
        for (MarkerGroup* group : grown) {
            // A push may have moved the box since it was entered, so the cells are searched with
            // the listed one. The new box is computed first, then entered and remembered.
            Cells.Remove(group->listed, group);
            ComputeGroupBox(*group);
            Cells.Add(group->listed = group->box, group);
        }
    }
    // Single units leave this list but stay in the cells, where groups can still take them or push
    // against them.
    std::erase_if(Groups, [](const MarkerGroup* group) { return group->count < 2; });
}

// A single unit that was pushed stays done, and so joins no group in this frame.
bool PushMarkerGroupsApart() {
    bool moved = false;
    for (MarkerGroup* group : Groups) {
        if (std::exchange(group->done, true)) continue;
        MarkerGroup* pushed = nullptr;
        Cells.ForEachCell(group->box, [&](std::vector<MarkerGroup*>& cell) {
            for (auto other = cell.begin(); !pushed && other != cell.end(); ++other)
                if (!(*other)->done && (*other)->count > 0 && Overlap(*group, **other)) pushed = *other;
        });
        if (!pushed) continue;
        // Centres at 100 and 120 give a step of -5 and move to 95 and 125, so each push widens
        // their distance by half, and only sideways.
        float step = 0.25f * (group->box.Centre().x - pushed->box.Centre().x);
        group->box.x += step;
        pushed->box.x -= step;
        pushed->done = moved = true;
    }
    for (MarkerGroup* group : Groups) group->done = false;
    return moved;
}

bool TakesPart(const Unit& unit) {
    return IsOnScreen(unit) && !unit.DrawState.modelShown && IsOperational(unit) && IsDetected(unit) &&
           !HidesOwnershipFrom(unit, LocalPlayer);
}

void FindMarkerGroups(const std::vector<Unit*>& units, bool abstractView) {
    Groups.clear();
    AllGroups.clear();
    Cells.Clear();
    for (Unit* unit : units) {
        MarkerGroup& group = AllGroups.emplace_back(*unit);
        if (Cells.Add(group.box, &group)) Groups.push_back(&group);
    }
    for (size_t pass = 1;; pass++) {
        MergeMarkerGroups(abstractView);
        // A push can bring groups over others, so another merge follows each one that moved
        // something.
        if (pass == MostMergePasses || !PushMarkerGroupsApart()) break;
    }
}

// Calls visit(row, box) for all rows, from the top of each group.
template <class Visit>
void VisitRows(Visit&& visit) {
    for (const MarkerGroup* group : Groups) {
        float y = group->box.y;
        for (const MarkerRow& row : group->rows) {
            float height = BoxOf(row.Shown()).height;
            visit(row, Box{group->box.x, y, group->box.width, height});
            y += height;
        }
    }
}

void MoveMarkerGroups(Vec2 mapPlace) {
    const Vec2 way = mapPlace - Seen.mapPlace;
    Seen.mapPlace = mapPlace;
    auto move = [&](Box& box) {
        box.x += way.x;
        box.y += way.y;
    };
    for (SeenMarker& marker : Seen.markers) move(marker.box);
    // Cells and listed boxes stay behind, since only a search uses them and it starts by clearing
    // the cells.
    for (MarkerGroup* group : Groups) move(group->box);
}

// False when the groups have to be found anew.
bool KeepMarkerGroups(std::vector<SeenMarker>& markers, const MapStruct& map, bool abstractView) {
    constexpr int64_t longest = 30;  // frames, for what guests carry
    const Vec2 mapPlace = map.GlobeView ? Vec2{} : Vec2{map.MapShiftX, map.MapShiftY};
    if (FrameCounter - Seen.frame < longest && Seen.abstractView == abstractView) {
        MoveMarkerGroups(mapPlace);
        // Equal pointers and ids, in the same order, are what lets the unit pointers in the old
        // rows be used again.
        if (std::ranges::equal(markers, Seen.markers, &SeenMarker::IsLike)) return true;
    }
    Seen = {std::move(markers), mapPlace, abstractView, FrameCounter};
    return false;
}

// At the lower right corner of the row.
void DrawCountBadge(const MarkerRow& row, const Box& box) {
    FontFaceScope face(FontAlt);
    const std::string count = std::to_string(row.units.size());
    const float textWidth = float(GetTextWidth(count, 0)), line = float(GetFontLineHeight(0));
    // With a line of 20, text 10 wide gives a circle 22.5 across; text 30 wide stretches it to
    // 40.5 by 22.5.
    const Vec2 half = Vec2{std::max(line, textWidth + 0.3f * line), line} * (0.625f * 0.9f);
    const Vec2 centre{box.Right() - half.x, box.Bottom() - half.y};
    BatchSpriteSizedTinted(SkinSpriteTable[White_Circle], centre.x - half.x, centre.y - half.y, 2 * half.x, 2 * half.y,
                           PaletteBlack);
    const float x = std::round(centre.x - textWidth / 2), y = std::round(centre.y - line / 2);
    QueueTextColored(x + 1, y + 1, 0, count, PaletteDarkRed, 0);
    QueueTextColored(x, y, 0, count, PaletteSand, 0);
}

// One click after the other goes through the units of a row: behind the last selected one comes the next that isn't.
Unit* GetNextToSelect(const MarkerRow& row) {
    const auto& units = row.units;
    // Searching from the back and taking base() gives the place behind the last selected unit, or
    // the first unit if none is selected. With A, B and C, a selected B leads to C, and a selected
    // C alone to A. If all are selected, the first is taken.
    auto next = std::find_if(units.rbegin(), units.rend(), std::mem_fn(&Unit::Selected)).base();
    if (next == units.end()) next = std::ranges::find_if_not(units, &Unit::Selected);
    return next == units.end() ? units.front() : *next;
}

}  // namespace

bool CanStackMarkers(const Unit& a, const Unit& b) {
    if (a.Type != b.Type && !IsStateVariantOf(*a.Type, *b.Type)) return false;
    // Two carriers of one type stack only if neither has a reported unit aboard; the flag of the
    // type spares the others the search.
    return !a.Type->HostsReportedType || (!CarriesReportedUnit(a) && !CarriesReportedUnit(b));
}

void ClearMarkerGroups() {
    Groups.clear();
    AllGroups.clear();
    SelectableUnits.clear();
    Cells.Clear();
    Seen = {};
}

void BuildMarkerGroups(const WorldState& world, const MapStruct& map) {
    std::vector<Unit*> units;
    std::vector<SeenMarker> markers;
    for (const UnitNode& node : world.units)
        if (TakesPart(*node.unit)) {
            units.push_back(node.unit);
            markers.emplace_back(*node.unit);
        }
    const bool abstractView = map.HelperAlpha >= 1;
    if (!KeepMarkerGroups(markers, map, abstractView)) FindMarkerGroups(units, abstractView);
    SelectableUnits.clear();
    VisitRows([](const MarkerRow& row, const Box& box) {
        for (Unit* unit : row.units) {
            unit->DrawState.drawn = false;
            if (unit->Owner == LocalPlayer) SelectableUnits.push_back({unit->UID, box});
        }
    });
}

void FindHoveredMarker(bool takesMouse) {
    HoveredMarkerUnit = nullptr;
    VisitRows([&](const MarkerRow& row, const Box& box) {
        // The walk goes on after a hit, so where rows overlap the last one wins.
        if (!takesMouse || !IsMouseOverRect(box.x, box.y, box.width, box.height)) return;
        // Its nameplate opens over the row.
        HoveredMarkerUnit = GetNextToSelect(row);
        HoveredMarkerUnit->DrawState.projectedX = box.CentreX() - BoxOf(*HoveredMarkerUnit).width / 2;
        HoveredMarkerUnit->DrawState.projectedY = box.y;
    });
}

void DrawMarkerGroupFrames(const MapStruct& map) {
    Color back = ScaledColor(map.HelperColor, std::max(map.MinHelperTransparency, map.HelperAlpha));
    BorderFramePairs frames(Main2_WhiteWindowTop_Left, Main2_WhiteEmptyBoldWindowTop_Left);
    for (const MarkerGroup* group : Groups) {
        const Box& box = group->box;
        frames.Add(box.x, box.y, box.width, box.height, 0.15f * box.width, back, GetDrawColor(*group->first));
    }
}

void DrawMarkerGroups(const MapStruct& map) {
    {
        // The inner block ends the layer before the brackets and badges of the second walk are
        // added.
        SpriteLayer layer(map.UnitShader);
        VisitRows([&](const MarkerRow& row, const Box& box) {
            float width = BoxOf(row.Shown()).width;
            AddUnitPictures(layer, row.Shown(), map, {box.Centre().x - width / 2, box.y, width, box.height}, 1);
        });
    }
    VisitRows([&](const MarkerRow& row, const Box& box) {
        // One selected unit is enough for brackets; the second argument is true when
        // GetSelectedUnit is not in the row.
        if (std::ranges::any_of(row.units, &Unit::Selected))
            DrawSelectionBrackets(box, !std::ranges::count(row.units, GetSelectedUnit()));
        if (row.units.size() > 1) DrawCountBadge(row, box);
    });
}

void DrawMarkerGroupLabels(const ShownPlan& plan) {
    VisitRows([&](const MarkerRow& row, const Box& box) { DrawLabelMarks(row.Shown(), box, &plan); });
}

std::vector<Unit*> FindGroupedUnitsInBox(float left, float top, float right, float bottom) {
    std::vector<Unit*> units;
    for (const auto& [id, row] : SelectableUnits) {
        // A row counts only if it lies wholly inside the box, and then yields all its units that
        // still exist and are operational.
        if (row.x < left || row.y < top || row.Right() > right || row.Bottom() > bottom) continue;
        if (Unit* unit = FindUnitByUID(id); unit && IsOperational(*unit)) units.push_back(unit);
    }
    return units;
}
