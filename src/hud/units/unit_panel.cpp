// The panel of the selected unit in the lower left corner, with what stands around it.
#include <algorithm>
#include <cmath>
#include <functional>

#include "core/files/settings.h"
#include "core/text/language.h"
#include "core/text/text_format.h"
#include "graph/fonts.h"
#include "hud/hud_parts.h"
#include "hud/units/info_panel_rows.h"
#include "render/unit_display.h"
#include "rules/units/unit_type.h"
#include "state/map/region.h"
#include "state/player.h"
#include "state/units/unit.h"
#include "ui/input.h"
#include "ui/skin_frame.h"
#include "ui/texts.h"
#include "units/hosting/unit_stock.h"
#include "units/selection_group.h"
#include "units/unit_queries.h"
#include "warplan/view/plan_panels.h"

using namespace hudkit;

namespace {

enum {
    ConfigTitleText = 2061,
    LeaveOutText = 2834,
    TakeBackText = 2835,
    LeaveAllOutText = 2907,
    TakeAllBackText = 2908,
    ChooseConfigText = 3081,
    NewGroupHintText = 3303,
    DeleteGroupHintText = 3304,
};
constexpr int UnitBodySize = 2, SlideFrames = 15;
constexpr float TallestPart = 0.45f;  // of the screen

using PanelBody = std::function<float(InfoPanelBuilder&)>;

float GetUnitHeadHeight() { return SkinHeight(Main2_HeaderWindowTop_Left); }
float GetBorder() { return SkinWidth(Main2_WindowTop_Left); }
// The middle of the head, which has a margin of shadow above it.
float GetTitleY(float contentTop) { return contentTop - GetUnitHeadHeight() / 2 - LineHeight(3) / 2; }

// Builds the panel again and again until it fits, without drawing. The result carries its size and
// scale, and DrawSelectedUnitPanel goes on to draw with that same panel.
InfoPanelBuilder MeasureUnitPanel(Unit& unit) {
    constexpr float Smallest = 0.3f;
    float magnification = std::max<float>(UnitMenuScale, Smallest);
    for (;;) {
        InfoPanelBuilder panel =
            SetUpUnitInfoPanel(&unit, UnitBodySize, magnification, OffsetX(Main2_WindowBottom_Right));
        const float excess = BuildSelectedUnitPanel(panel) / (TallestPart * ScreenHeight());
        if (excess <= 1 || magnification <= Smallest) return panel;
        // Shrinks by the excess and 5 percent more, since the rows needn't shrink in exact
        // proportion: 1.25 times too high gives 0.95 / 1.25 = 0.76 of the size. The scale falls in
        // each round, so the loop ends; at Smallest or below, a panel that is still too high is
        // accepted.
        magnification *= 0.95f / excess;
    }
}

// Choices that were opened for another unit close.
void DropForeignExpansions(InfoPanelContext& context, const Unit& unit) {
    auto canHost = [&](const UnitTypeCountList& list) {
        return std::ranges::count(list, context.expandedConfigType, &UnitTypeCountNode::type) > 0;
    };
    auto isExpanded = [&](const HostedEntry& hosted) {
        return hosted.unit && hosted.unit->Type == context.expandedHostedType;
    };
    // The choice may belong to the unit's own type or to one that it can host. Otherwise the
    // dropdown closes along with the expanded row.
    if (context.expandedConfigType != unit.Type && std::ranges::none_of(unit.Type->HostingLists, canHost))
        context.expandedConfigType = context.dropdownConfigType = nullptr;
    // Goes by what is aboard now, so the row also closes when the last guest of that type has
    // left.
    if (std::ranges::none_of(unit.Hosted, isExpanded)) context.expandedHostedType = nullptr;
}

// ---- The head ----

void DrawPlanIcons(InfoPanelHover& hover, const Unit& unit, const Box& head) {
    const float side = Sx(32);
    Box place = SquareAround(head.Right() - side, head.CentreY(), side);
    for (const PlanBadge& plan : ListPlansUsingType(*unit.Type)) {
        // A plan has one bit, at its slot: with a mask of 4 the unit is left out of the plan in
        // slot 2.
        const bool excluded = unit.ExcludedFromStrikePlan >> plan.slot & 1;
        PaintFitted(Skin(Planner_Icon_Nuclear + plan.icon), place, excluded ? Faded(0.25f) : PaletteSand);
        if (place.HasMouse()) {
            // DrawUnitNameLine reads this afterwards, to keep the mouse on an icon from counting
            // for the name as well; so the icons must be drawn first.
            hover.warPlan = plan.slot;
            const int hint = IsShiftDown() ? (excluded ? TakeAllBackText : LeaveAllOutText)
                                           : (excluded ? TakeBackText : LeaveOutText);
            if (IsHintShown(UsageCounter::ExcludeFromPlan))
                Write(place.CentreX(), head.y - LineHeight(1), FormatText(GetUIString(hint), plan.name), 1,
                      PaletteWhite, Centre, TextOutlined);
        }
        place.x -= 1.1f * side;
    }
}

void DrawUnitNameLine(GameHud& hud, const InfoPanelBuilder& panel, const Box& content) {
    const Unit& unit = *panel.unit;
    const Box head{content.x, content.y - GetUnitHeadHeight(), content.width, GetUnitHeadHeight()};
    InfoPanelHover& hover = hud.info.hover;
    if (unit.Owner == LocalPlayer) DrawPlanIcons(hover, unit, head);
    // The target is a unit's UID or a group's number, depending on renamesUnit; without that test
    // the renaming of a group could open the box of a unit with the same number.
    if (hud.rename && hud.rename->renamesUnit && hud.rename->target == unit.UID)
        return DrawRenameBox(*hud.rename, {head.x, GetTitleY(content.y)});

    Write(head.x, GetTitleY(content.y), InCapitals(panel.region ? panel.region->DisplayName : GetDisplayName(unit)), 3,
          PaletteTitle);
    if (!head.HasMouse() || hover.warPlan != InfoPanelHover::None || unit.City || unit.Owner != LocalPlayer) return;
    hover.nameRow = true;
    if (IsHintShown(UsageCounter::EditUnitName)) WriteHint(MouseX() + Sx(16), MouseY() + Sy(20), RenameHintText, Left);
}

// ---- The selection's group, above the head ----

// Gives whether the mouse is over it.
bool DrawGroupIcon(int element, const Box& row, UsageCounter counter, int hint) {
    const Box icon{row.Right() - row.height, row.y, row.height, row.height};
    PaintFitted(Skin(element), icon, Faded(icon.HasMouse() ? 1 : 0.6f));
    if (icon.HasMouse() && IsHintShown(counter)) WriteHint(icon.Right() + Sx(16), icon.y, hint, Left);
    return icon.HasMouse();
}

// Gives the top of what it drew.
float DrawSelectionGroupRow(GameHud& hud, const Box& content) {
    FontFaceScope face(FontCondensed);
    InfoPanelHover& hover = hud.info.hover;
    const Box row{content.x, content.y - GetUnitHeadHeight() - LineHeight(6), content.width, LineHeight(6)};
    const SelectionGroup* group = hud.selection.empty() ? nullptr : FindSelectionGroupForUnits(hud.selection);
    if (hud.selection.empty()) return row.Bottom();
    // The field groupDelete carries both wishes: NewGroup when there is no group yet, or further
    // down the number of the group to delete.
    if (!group) {
        if (DrawGroupIcon(CES_Bld_Add_Sign, row, UsageCounter::CreateGroup, NewGroupHintText))
            hover.groupDelete = InfoPanelHover::NewGroup;
        return row.y;
    }

    // The icon's square at the right end is left out, so pointing at the icon doesn't also mark
    // the name.
    const Box label{row.x, row.y, row.width - row.height, row.height};
    Paint(Main2_Science_Name, row.Resized(row.width + 1.5f * GetBorder(), row.height));
    if (hud.rename && !hud.rename->renamesUnit && int(hud.rename->target) == group->number) {
        DrawRenameBox(*hud.rename, label);
        return row.y;
    }
    if (DrawGroupIcon(Trash_Icon, row, UsageCounter::DeleteGroup, DeleteGroupHintText))
        hover.groupDelete = group->number;
    WriteCentred(label, GetLabel(*group), 5, PaletteTitle);
    if (label.HasMouse()) {
        hover.groupRow = group->number;
        if (IsHintShown(UsageCounter::EditGroupName))
            WriteHint(label.CentreX(), label.y - LineHeight(0), RenameHintText);
    }
    return row.y;
}

// Beside the panel, down to the lower edge. Gives its right edge.
float DrawSelectionList(GameHud& hud, Unit& unit, float left, float top, float bottom) {
    InfoPanelBuilder list = SetUpUnitInfoPanel(&unit, UnitBodySize, 1, Sx(128));
    // The first build measures, with the space between top and bottom as the least height. A
    // higher list grows upwards, since its box is placed from the bottom.
    BuildSelectionListPanel(list, hud.selection, bottom - top, hud.selectionList);
    const Box box{left + GetBorder(), bottom - list.height, list.width, list.height};
    FinishLayer();
    hud.selectionList.hovered = DrawWindowFrame(box.x, box.y, box.width, box.height);
    // Must come before the cards are drawn: an arrow under the mouse then replaces OnList with its
    // own part.
    if (hud.selectionList.hovered) hud.info.hover.listPart = InfoPanelHover::OnList;
    list.BeginDrawing(box.x, box.y);
    BuildSelectionListPanel(list, hud.selection, box.height, hud.selectionList);
    return box.Right() + GetBorder();
}

// ---- Tooltips ----

struct Tooltip {
    std::string title;
    PanelBody body;
};

// Kept on the screen. Gives the frame's outer box.
Box PlaceTooltip(InfoPanelBuilder& panel, const Tooltip& tooltip, float x, float y) {
    FontFaceScope face(FontCondensed);
    // The width starts from the title's, so that a narrow body leaves room for it. The condensed
    // face must be selected here, as DrawPlacedTooltip writes the title in it.
    panel.width = TextWidth(tooltip.title, 3);
    tooltip.body(panel);
    // Holds the content away from the left and lower edges. On a screen 1080 high, with Sy leaving
    // 64 as it is, a body 300 high starts at 716 at the lowest.
    panel.BeginDrawing(std::max(x, Sx(64)), std::min(y, ScreenHeight() - Sy(64) - panel.height));
    return {panel.x - GetBorder(), panel.y - GetUnitHeadHeight(), panel.width + 2 * GetBorder(),
            panel.height + GetUnitHeadHeight() + GetBorder()};
}

void DrawPlacedTooltip(InfoPanelBuilder& panel, const Tooltip& tooltip) {
    FinishLayer();
    DrawHeaderWindowFrame(panel.x, panel.y, panel.width, panel.height);
    SelectCondensedFont();
    Write(panel.x + panel.width / 2, GetTitleY(panel.y), tooltip.title, 3, PaletteTitle, Centre);
    tooltip.body(panel);
}

Box DrawTooltip(Unit& unit, const Tooltip& tooltip, float x, float y) {
    InfoPanelBuilder panel = SetUpUnitInfoPanel(&unit, UnitBodySize, 1, 0);
    const Box frame = PlaceTooltip(panel, tooltip, x, y);
    DrawPlacedTooltip(panel, tooltip);
    return frame;
}

// It stays while the mouse is over it.
void DrawConfigDropdown(InfoPanelContext& context, Unit& unit) {
    UnitType& type = *context.dropdownConfigType;
    const Tooltip tooltip{GetUIString(ChooseConfigText),
                          [&](InfoPanelBuilder& panel) { return BuildUnitTypeConfigTooltip(panel, type); }};
    InfoPanelBuilder panel = SetUpUnitInfoPanel(&unit, UnitBodySize, 1, 0);
    const Box frame = PlaceTooltip(panel, tooltip, context.dropdownX, context.dropdownY);
    // The mouse is tested against the frame before anything is drawn, so a dropdown that the mouse
    // has left is gone at once; DrawEntryTooltips then goes on with the hover of the panel.
    if (!frame.HasMouse()) {
        context.dropdownConfigType = context.expandedConfigType = nullptr;
        return;
    }
    // What the panel beneath noted is dropped, and so is a hovered toggle, or the mouse would
    // count for both layers. The body can then note its own entries.
    context.hover = {};
    GetHudPanelToggles().hovered = -1;
    DrawPlacedTooltip(panel, tooltip);
    context.hover.panelUnit = &unit;
    context.dropdownWidth = frame.Right() - context.dropdownX;
}

Tooltip DescribeGuests(const UnitType& type, const Unit* guest) {
    return {guest ? GetDisplayName(*guest) : NameOf(type),
            [&type, guest](InfoPanelBuilder& panel) { return BuildHostedTypeTooltip(panel, type, guest); }};
}

// Without a body when there is nothing to tell.
Tooltip DescribeHoveredEntry(const InfoPanelHover& hover) {
    // A missile goes before a radar, and both before a unit type, so one tooltip appears if
    // several are set. State and pointers are captured by value, so the body doesn't hold on to
    // hover.
    if (const MissileType* missile = hover.missileType)
        return {NameOf(*missile), [=, state = hover.missileState](InfoPanelBuilder& panel) {
                    return BuildMissileTypeTooltip(panel, *missile, state);
                }};
    if (const RadarType* radar = hover.radarType)
        return {NameOf(*radar), [=](InfoPanelBuilder& panel) { return BuildRadarTypeTooltip(panel, *radar); }};
    const UnitType* type = hover.unitType;
    const WeaponConfig* config = hover.config;
    if (!type || hover.hostedUnit) return {};
    if (!config) return DescribeGuests(*type, nullptr);
    if (config->Missiles.empty() && config->Variants.empty()) return {};
    return {FormatText(GetUIString(ConfigTitleText), config->DisplayName),
            [=](InfoPanelBuilder& panel) { return BuildConfigTooltip(panel, *config, *type); }};
}

// One for each kind of unit that the guest carries, each above the one before.
void DrawHostedUnitsTooltips(Unit& guest, float x, float y) {
    for (const Unit* cargo : GroupHostedForDisplay(guest)) {
        const Box frame = DrawTooltip(guest, DescribeGuests(*cargo->Type, cargo), x, y);
        // Goes from the frame's top back to that of the content, then up by one frame and a gap.
        // With a gap of 16, a frame at 500 that is 200 high with a head of 60 gives 344, so the
        // next one, if as high, spans 284 to 484.
        y = frame.y + GetUnitHeadHeight() - frame.height - Sy(16);
    }
}

void DrawEntryTooltips(InfoPanelContext& context, Unit& unit, float right) {
    // Goes first because it may clear the hover and fill it anew; hover below is a reference and
    // sees the result.
    if (context.dropdownConfigType) DrawConfigDropdown(context, unit);
    const InfoPanelHover& hover = context.hover;
    // While the dropdown is open, configurations alone get a tooltip.
    if (!hover.panelUnit || (context.dropdownConfigType && !hover.config)) return;
    if (context.dropdownConfigType) right = std::max(right, context.dropdownX + context.dropdownWidth);
    const float x = right + GetBorder();
    if (hover.hostedUnit)
        DrawHostedUnitsTooltips(*hover.hostedUnit, x, context.anchorY);
    else if (const Tooltip tooltip = DescribeHoveredEntry(hover); tooltip.body)
        DrawTooltip(unit, tooltip, x, context.anchorY);
}

}  // namespace

float DrawSelectedUnitPanel(GameHud& hud, Unit& unit) {
    InfoPanelContext& context = hud.info;
    // Comes before measuring, so that rows opened for another unit don't enter the size.
    DropForeignExpansions(context, unit);
    // Kept from the last frame, since the next line clears the hover, which this frame then builds
    // again.
    const bool configWasHovered = context.hover.config;
    context.hover = {};
    InfoPanelBuilder panel = MeasureUnitPanel(unit);

    const bool hasButtons = !unit.City && !unit.MissileType;
    const float buttonsHeight = hasButtons ? OffsetY(Main2_WindowBottom_Right) : 0;
    const float lowest = ScreenHeight() + OffsetY(Main2_WindowTop_Left) + OffsetY(Main2_WindowBottom_Right);
    Box content{std::round(OffsetX(Main2_WindowTop_Left) + GetBorder()),
                std::round(lowest - buttonsHeight - GetBorder() - panel.height), panel.width, panel.height};
    float slide = 0;
    // Starts with the content at the lower edge of the screen and slows down as it rises: a
    // counter of 0 leaves the whole way, 4 about 0.48 of it, 15 none. The counter then stays at
    // SlideFrames.
    if (hud.unitPanelSlide < SlideFrames)
        slide = std::round((ScreenHeight() - content.y) * (1 - std::sqrt(float(hud.unitPanelSlide++) / SlideFrames)));
    content.y += slide;

    float right = content.Right() + GetBorder();
    const float headTop = content.y - GetUnitHeadHeight(), bottom = lowest - GetBorder() + slide;
    // Set before the rows are drawn, since the delete button looks at panelUnit. The box starts at
    // the screen's left edge and reaches past the bottom, so the gaps around the panel count as
    // well.
    if (Box{0, headTop, right, ScreenHeight()}.HasMouse()) context.hover.panelUnit = &unit;
    FinishLayer();
    DrawHeaderWindowFrame(content.x, content.y, content.width, content.height);
    if (hasButtons) {
        const float top = content.Bottom() + 2 * GetBorder() - Sy(8);
        DrawWindowFrame(content.x, top, content.width, bottom - top);
        DrawUnitPanelToggles(hud.toggles, content.x, top, content.width, !configWasHovered);
    }
    DrawUnitNameLine(hud, panel, content);
    const float top = DrawSelectionGroupRow(hud, content);
    panel.BeginDrawing(content.x, content.y);
    // The frame has its size from the build in MeasureUnitPanel, so rows that took more room while
    // drawing could run out of it.
    BuildSelectedUnitPanel(panel);

    if (!hud.selection.empty()) right = DrawSelectionList(hud, unit, right - Sx(8), headTop + GetBorder(), bottom);
    hud.unitPanelSize = {right, ScreenHeight() - top};
    DrawEntryTooltips(context, unit, right);
    // What slides past the mouse isn't what a click there means.
    if (slide > 0) context.hover = {.panelUnit = context.hover.panelUnit};
    return top - Sy(16);
}
