// The attackers or the targets of the selected sub-plan, with all that can be chosen for them.
#include <algorithm>
#include <cmath>

#include "core/text/language.h"
#include "graph/fonts.h"
#include "state/map/map_struct.h"
#include "state/map/region.h"
#include "state/player.h"
#include "ui/skin_frame.h"
#include "ui/texts.h"
#include "units/selection_group.h"
#include "warplan/view/panel_parts.h"

using namespace hudkit;

namespace {

enum {
    OwnRegionsText = 3317,
    AnyRegionText = 3318,
    GroupsText = 3320,
    AllGroupsText = 3321,
    AreasText = 3322,
    RemainingTargetsText = 3326,
    TargetRegionsText = 3327,
    AttackersText = 3328,
    TargetsText = 3329,
};
constexpr float ColumnWidth = 560, ColumnGap = 64, Gap = 16;
constexpr int ColumnTitleSize = 3;

// One line of a pick list. What id means depends on the list that made the row: a region number, a
// group number, or an index into the collection's Areas.
struct PickRow {
    std::string text;
    bool marked = false;
    int id = 0;
};

// Gives the id of the row under the mouse.
std::optional<int> DrawPickList(const Box& box, int title, const std::vector<PickRow>& rows, ScrolledList& list) {
    constexpr int Size = 2;
    const float titleHeight = DrawPanelTitle(box.x, box.y, box.width, GetUIString(title), ColumnTitleSize);
    const Box view{box.x, box.y + titleHeight, box.width, box.height - titleHeight};
    Fill(view, ScaledColor(PaletteInk, 0.55f));
    // The title and the scroll bar beside the view count as part of the list, so the mouse wheel
    // scrolls it there too.
    list.hovered = Box{box.x, box.y, box.width + Sx(26), box.height}.HasMouse();
    list.Begin({view.Right(), view.y, Sx(26), view.height});
    Box place{view.x, view.y - list.offset, view.width, std::round(1.5f * LineHeight(Size))};
    std::optional<int> hovered;
    {
        const ClipScope clip(view);
        for (const PickRow& row : rows) {
            // Clipping cuts off the drawing but not the mouse test, so a row scrolled up behind
            // the title must pass the view's own test as well. While the bar is dragged no row is
            // hit, though the mouse may stray over the rows.
            const bool under = place.HasMouse() && view.HasMouse() && !list.bar.dragging;
            const FontFaceScope face(row.marked ? FontAlt : FontCondensed);
            if (under) Paint(Main2_Science_Name, place);
            if (under) hovered = row.id;
            WriteCentred(place, row.text, FindFontSizeForWidth(row.text, place.width, Size, 0),
                         row.marked ? PaletteSand
                         : under    ? PaletteHovered
                                    : PaletteText);
            place.y += place.height;
        }
    }
    list.End(place.height * float(rows.size()));
    list.DrawBar();
    return hovered;
}

// The rows come in a fixed order: any region, the owners' regions by name, the remaining
// territory, then regions that the collection still holds but no earlier step listed, such as one
// with another owner. Without that last step these would have no row.
std::vector<PickRow> ListRegions(const PlayerAIGroupCollection& collection, PlayerSet owners, bool targets) {
    std::vector<PickRow> rows;
    auto add = [&](int region, std::string text) {
        // The first row with an id wins, so the later loops may offer a region again without
        // doubling it.
        if (!std::ranges::count(rows, region, &PickRow::id))
            rows.push_back({std::move(text), collection.HasRegion(region), region});
    };
    add(AnyRegion, GetUIString(AnyRegionText));
    for (const auto& region : CurrentMap->Regions)
        if (region && owners.Has(region->Owner)) add(region->Index, region->DisplayName);
    // Sorting starts at the second row, which keeps the row for any region on top. The remaining
    // territory is added afterwards and so stays below the names.
    std::ranges::stable_sort(rows.begin() + 1, rows.end(), {}, &PickRow::text);
    add(RemainingTerritory, targets ? GetUIString(RemainingTargetsText) : GetRegionLabel(RemainingTerritory));
    for (const PlayerAIGroupArea& area : collection.Areas)
        if (area.IsRegion()) add(area.Region, GetRegionLabel(area.Region));
    return rows;
}

std::vector<PickRow> ListCircles(const PlayerAIGroupCollection& collection) {
    std::vector<PickRow> rows;
    // The id is the circle's place in Areas, worked out from its address: a pointer to the third
    // element gives 2. DrawColumns uses the same index to get back to the circle.
    for (const PlayerAIGroupArea* area : collection.CollectCircles())
        rows.push_back({area->Circle.Format(), true, int(area - collection.Areas.data())});
    return rows;
}

std::vector<PickRow> ListGroups(const PlayerAIGroupCollection& collection) {
    std::vector<PickRow> rows{
        {GetUIString(AllGroupsText), collection.HasSelectionGroup(AllSelectionGroups), AllSelectionGroups}};
    for (const auto& group : GetSelectionGroups(LocalPlayer))
        rows.push_back({GetLabel(*group), collection.HasSelectionGroup(group->number), group->number});
    for (const PlayerAIGroupArea& area : collection.Areas)  // one that is gone still keeps all others out
        if (area.IsGroup() && !std::ranges::count(rows, area.Group, &PickRow::id)) {
            SelectionGroup gone;
            gone.number = static_cast<int16_t>(area.Group);
            rows.push_back({GetLabel(gone), true, area.Group});
        }
    return rows;
}

void DrawColumns(SubPlanPanelState& state, const Box& area) {
    const PlayerAISubPlan& subPlan = *state.selected;
    const PlayerAIGroupCollection& collection = GetCollection(*state.selected, state.editor);
    const bool targets = state.editor == PlanSide::Targets;
    PlanPanelHover& hover = state.hover;
    // Three gaps are taken off though there are two between the columns; the third leaves half a
    // gap at either edge. At a scale of 1, an area 1500 wide gives columns of (1500 - 192) / 3 =
    // 436, and from 1872 on they stay at 560.
    const float width = std::min(Sx(ColumnWidth), (area.width - 3 * Sx(ColumnGap)) / 3);
    const Box middle{area.CentreX() - width / 2, area.y, width, area.height - SkinHeight(Main2_Button_Left) - Sy(Gap)};
    Box left = middle, right = middle;
    left.x -= width + Sx(ColumnGap);
    right.x += width + Sx(ColumnGap);

    const PlayerSet owners = targets ? subPlan.GetTargetPlayerMask() : PlayerSet(LocalPlayer);
    const auto regions = ListRegions(collection, owners, targets);
    // This tests whether a row was hit, not the id itself, so a region numbered 0 counts as well.
    if (auto region = DrawPickList(left, targets ? TargetRegionsText : OwnRegionsText, regions, state.regionList))
        hover.region = region;
    DrawPlanButton(left.x, left.Bottom() + Sy(Gap), width, PickRegionsButton, hover);
    // The pointer leads into the collection's own vector and holds until Areas changes.
    // HandlePanelClick clears the hover notes after a click that was acted on.
    if (auto circle = DrawPickList(middle, AreasText, ListCircles(collection), state.areaList))
        hover.area = &collection.Areas[*circle];
    DrawPlanButton(middle.x, middle.Bottom() + Sy(Gap), width, PickAreasButton, hover);
    if (targets) {
        const float titleHeight = DrawPanelTitle(right.x, right.y, width, GetUIString(NationsText), ColumnTitleSize);
        hover.player = MakeTargetPlayerChooser(subPlan).Draw(right.x + Sx(Gap), right.y + titleHeight + Sy(Gap),
                                                             width - 2 * Sx(Gap));
    } else if (auto group = DrawPickList(right, GroupsText, ListGroups(collection), state.groupList)) {
        hover.group = *group;
    }
}

}  // namespace

std::string GetEditorTitle(PlanSide side) {
    return GetUIString(side == PlanSide::Attackers ? AttackersText : TargetsText);
}

void DrawCollectionEditor(SubPlanPanelState& state, const Box& area) {
    float y = area.y + DrawPanelTitle(area.x, area.y, area.width, GetEditorTitle(state.editor), 5) + Sy(Gap);
    UnitTypeGrid grid(*state.selected, state.editor, true);
    grid.cellSize = Sy(96);
    // The cell size must be set before this, because the number of columns follows from the pitch,
    // and the columns must be known before Width and Height are asked.
    grid.FitInto(area.width);
    grid.Draw(area.CentreX() - grid.Width() / 2, y, state.hover);
    y = std::round(y + grid.Height() + Sy(2 * Gap));
    DrawColumns(state, {area.x, y, area.width, area.Bottom() - y});
}
