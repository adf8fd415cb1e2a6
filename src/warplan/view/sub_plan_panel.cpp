// The editor's detailed body: the list of sub-plans, and beside it the one that is selected.
#include <algorithm>
#include <cmath>

#include "core/text/language.h"
#include "graph/batch2d.h"
#include "graph/fonts.h"
#include "state/player.h"
#include "ui/tooltip.h"
#include "units/selection_group.h"
#include "warplan/strategic_plan.h"
#include "warplan/view/panel_parts.h"

using namespace hudkit;

namespace {

// RowWidth includes the number column, while the gutter lies to the right of the row and holds the
// delete icon and the dividing line.
constexpr float RowWidth = 420, GutterWidth = 64, NumberWidth = 64;
constexpr float UnderPreview = 300;  // the options
constexpr float PanelGap = 16, ArrowHeight = 64, FlagSize = 16, AddButtonSize = 96;
constexpr int LabelSize = 1;

// An area that is neither region nor circle, and whose group cannot be found, gets an empty label,
// which Summary gives no height.
std::string GetAreaLabel(const PlayerAIGroupArea& area) {
    if (area.IsRegion()) return GetRegionLabel(area.Region);
    if (area.IsCircle()) return area.Circle.Format();
    const SelectionGroup* group = area.IsGroup() ? FindSelectionGroup(LocalPlayer, area.Group) : nullptr;
    return group ? GetLabel(*group) : "";
}

// One side of a sub-plan in short: its types, or a button while it has none, and its areas.
class Summary {
  public:
    // The summary keeps a reference into the sub-plan, so it must not outlive it.
    Summary(PlayerAISubPlan& subPlan, PlanSide side, float width)
        : m_collection(GetCollection(subPlan, side)), m_side(side), m_width(width), m_grid(subPlan, side, false) {
        m_grid.cellSize = Sy(side == PlanSide::Attackers ? 76 : 64);
        m_grid.FitInto(width);
    }

    // Must add up to the distance that Draw moves down, since Row takes its height from here but
    // places the arrow by what Draw returns. While there are no types, both leave the areas out.
    float Height() const {
        if (m_collection.AllowedTypes.empty()) return SkinHeight(Main2_Button_Left);
        float height = m_grid.Height();
        for (const PlayerAIGroupArea& area : m_collection.Areas) height += GetLabelHeight(GetAreaLabel(area));
        return height;
    }

    // Gives where it ends.
    float Draw(float x, float y, PlanPanelHover& hover) const {
        if (m_collection.AllowedTypes.empty()) {
            DrawPlanButton(x, y, m_width, m_side == PlanSide::Attackers ? EditAttackersButton : EditTargetsButton,
                           hover);
            return y + Height();
        }
        m_grid.Draw(x + (m_width - m_grid.Width()) / 2, y, hover);
        y += m_grid.Height();
        for (const PlayerAIGroupArea& area : m_collection.Areas) y += DrawLabel(area, x, y, hover);
        return y;
    }

  private:
    // The extra quarter of a line is split by DrawLabel, which starts the text an eighth of a line
    // down.
    float GetLabelHeight(const std::string& label) const {
        return label.empty() ? 0 : WrappedHeight(m_width, label, LabelSize) + LineHeight(LabelSize) / 4;
    }

    float DrawLabel(const PlayerAIGroupArea& area, float x, float y, PlanPanelHover& hover) const {
        const std::string label = GetAreaLabel(area);
        const Box box{x, y, m_width, GetLabelHeight(label)};
        WriteWrapped(x, y + LineHeight(LabelSize) / 8, m_width, label, LabelSize,
                     box.HasMouse() ? PaletteHovered : PaletteText, Centre);
        // The hovered area is passed on by address, so it holds only as long as the collection's
        // list of areas is left unchanged.
        if (box.HasMouse()) {
            hover.side = m_side;
            hover.group = area.Group;
            if (area.IsRegion()) hover.region = area.Region;
            if (area.IsCircle()) hover.area = &area;
        }
        return box.height;
    }

    const PlayerAIGroupCollection& m_collection;
    PlanSide m_side;
    float m_width;
    UnitTypeGrid m_grid;
};

// From the attackers down to the targets.
void DrawPlanTypeArrow(int planType, const Box& box, PlanPanelHover& hover) {
    constexpr int FirstPlanTypeText = 3310;
    constexpr Color Colors[] = {PaletteRed, Rgb(255, 255, 0), Rgb(0, 255, 0)};
    // Guards the index into Colors. A type out of range is drawn white with the first type's text.
    const bool known = planType >= StrikePlan && planType <= HomeOccupationPlan;
    hover.planType = box.HasMouse();
    Color color = ScaledColor(known ? Colors[planType] : PaletteWhite, box.HasMouse() ? 0.75f : 0.55f);
    // The scaling may have changed alpha too, so it is set back to keep the arrow opaque.
    color.a = 1;
    BatchTriangle(box.x, box.y, box.Right(), box.y, box.CentreX(), box.Bottom(), color);
    // The text sits at 0.3 of the height, where the downward triangle still has 0.7 of its full
    // width.
    Write(box.CentreX(), box.y + 0.3f * box.height - LineHeight(3) / 2,
          GetUIString(FirstPlanTypeText + (known ? planType : 0)), 3, PaletteWhite, Centre, TextOutlined);
}

// An empty list also removes the space for the flags from the row. The local player is listed only
// for a home occupation, where that player's own land can be meant.
std::vector<int> ListFlagPlayers(const PlayerAISubPlan& subPlan) {
    std::vector<int> players;
    if (subPlan.Targets.AllowedTypes.empty() || CountActivePlayers() < 2) return players;
    for (int player = 0; player < PlayerCount; player++)
        if (PlayerTable[player].Active && (player != LocalPlayer || subPlan.PlanType == HomeOccupationPlan))
            players.push_back(player);
    return players;
}

// DrawList builds a row afresh at every drawing, so heights and flags follow the sub-plan's
// present state.
class Row {
  public:
    explicit Row(PlayerAISubPlan& subPlan)
        : m_subPlan(subPlan),
          m_attackers(subPlan, PlanSide::Attackers, ContentWidth()),
          m_targets(subPlan, PlanSide::Targets, ContentWidth()),
          m_players(ListFlagPlayers(subPlan)) {}

    // The four gaps lie above the attackers, on either side of the arrow and below the targets.
    // The flags and the targets follow each other without one.
    float Height() const {
        return m_attackers.Height() + Sy(4 * PanelGap + ArrowHeight) + FlagsHeight() + m_targets.Height();
    }

    // Gives the player whose flag the mouse is over, or -1.
    int Draw(const Box& box, int number, bool selected, PlanPanelHover& hover) const {
        if (selected) Paint(Main2_DiplomacyFactionBackground, box);
        const Color color = selected ? PaletteSand : PaletteFrame;
        const Box badge = SquareAround(box.x + Sx(NumberWidth) / 2 + Sx(4), box.y + Sy(PanelGap + 26), Sx(48));
        Paint(White_EmptyBoldCircle, badge, color);
        WriteCentred(badge, std::to_string(number), 2, color);

        const float x = box.x + Sx(NumberWidth);
        // Drawing the attackers happens inside this initializer, because where they end decides
        // where the arrow begins. Margins of 0.15 on both sides centre the arrow.
        const Box arrow{x + 0.15f * ContentWidth(), m_attackers.Draw(x, box.y + Sy(PanelGap), hover) + Sy(PanelGap),
                        0.7f * ContentWidth(), Sy(ArrowHeight)};
        DrawPlanTypeArrow(m_subPlan.PlanType, arrow, hover);
        // Without players this box has no height, and the targets move up to its top.
        const Box flags{x, arrow.Bottom() + Sy(PanelGap), ContentWidth(), FlagsHeight()};
        m_targets.Draw(x, flags.Bottom(), hover);
        Paint(Main2_Science_Name, {box.x, box.Bottom() - Sy(3), box.width, Sy(3)});
        return DrawTargetPlayerFlags(flags);
    }

  private:
    // At a scale of 1 this is 420 - 64 - 12 = 344.
    static float ContentWidth() { return Sx(RowWidth - NumberWidth - 12); }
    float FlagsHeight() const { return m_players.empty() ? 0 : Sy(2.5f * FlagSize); }

    int DrawTargetPlayerFlags(const Box& box) const {
        const PlayerSet targets = m_subPlan.GetTargetPlayerMask();
        // Flags stand 32 apart until the width runs out: ten take 320 of 344, but twelve are
        // squeezed to about 28.7 each. The lower bound of 1 avoids a division by zero for an empty
        // list.
        const float pitch = std::min(Sx(2 * FlagSize), box.width / std::max(float(m_players.size()), 1.f));
        // Centres the line of flags: three at a pitch of 32 start 32 left of the middle.
        float x = box.CentreX() - pitch * float(std::ssize(m_players) - 1) / 2;
        int hovered = -1;
        for (int player : m_players) {
            const Box flag =
                SquareAround(std::round(std::exchange(x, x + pitch)), std::round(box.y + Sy(FlagSize)), pitch / 2);
            const bool aimedAt = targets.Has(player);
            Fill(flag, ScaledColor(PlayerTable[player].CurrentColor, aimedAt ? 1 : 0.35f));
            if (aimedAt) Outline(flag.Scaled(1.5f), PaletteText, std::max(Sx(2), 1.f));
            // A flag is half a pitch wide, so doubling it makes the areas that react to the mouse
            // meet without gaps.
            if (flag.Scaled(2).HasMouse()) hovered = player;
        }
        return hovered;
    }

    PlayerAISubPlan& m_subPlan;
    Summary m_attackers, m_targets;
    std::vector<int> m_players;
};

bool DrawDeleteIcon(const Box& row) {
    // Level with the number badge of the same row, and outside the row's own box.
    const Box icon = SquareAround(row.Right() + Sx(GutterWidth) * 0.42f, row.y + Sy(PanelGap + 26), Sx(44));
    PaintFitted(Skin(Trash_Icon), icon, icon.HasMouse() ? PaletteWhite : PaletteFrame);
    return icon.HasMouse();
}

bool DrawAddButton(float x, float y) {
    const Box circle = SquareAround(x, y, Sy(AddButtonSize));
    const Color color = circle.HasMouse() ? PaletteHovered : PaletteFrame;
    Paint(White_EmptyBoldCircle, circle, color);
    Paint(CES_Bld_Add_Sign, circle.Scaled(0.6f), color);
    return circle.HasMouse();
}

// Only the last sub-plan is looked at. It needs types on both sides before another may follow,
// which keeps blank ones from piling up.
bool MayAddSubPlan(const StrategicPlan& plan) {
    if (plan.SubPlans.empty()) return true;
    return !plan.SubPlans.back()->Attackers.AllowedTypes.empty() && !plan.SubPlans.back()->Targets.AllowedTypes.empty();
}

// Gives the player whose flag the mouse is over, or -1.
int DrawList(StrategicPlan& plan, const Box& view) {
    SubPlanPanelState& state = GetPanelState(plan);
    // Reaches past the left edge so that the wheel area takes in the scroll bar, which stands
    // outside the view.
    state.rows.hovered = Box{view.x - Sx(26), view.y, view.width + Sx(26), view.height}.HasMouse();
    state.rows.Begin({view.x - Sx(22), view.y, Sx(22), view.height});
    const ClipScope clip(view);
    // With no height yet, its bottom is the top of the first row. Scrolling moves everything up by
    // the offset.
    Box box{view.x, view.y - state.rows.offset, Sx(RowWidth), 0};
    int number = 0, hoveredPlayer = -1;
    for (const auto& subPlan : plan.SubPlans) {
        const Row row(*subPlan);
        box = {box.x, box.Bottom(), box.width, std::round(row.Height())};
        const bool selected = subPlan.get() == state.selected;
        // The horizontal position is tested against the view, not the row, so that a row stays
        // hovered while the mouse is on its delete icon in the gutter. Rows scrolled out of the
        // view do not react.
        const bool hovered = view.HasMouse() && MouseY() >= box.y && MouseY() < box.Bottom();
        PlanPanelHover other;  // of another row only its buttons count: a click elsewhere selects it
        const int player = row.Draw(box, ++number, selected, selected && hovered ? state.hover : other);
        if (!hovered) continue;
        if (!selected) state.hover.button = other.button;
        hoveredPlayer = player;
        state.hover.row = subPlan.get();
        // The order of the test matters: the icon is drawn only for the hovered row, and not at
        // all when a single sub-plan is left.
        state.hover.deleteIcon = plan.SubPlans.size() > 1 && DrawDeleteIcon(box);
    }
    float bottom = box.Bottom();
    if (MayAddSubPlan(plan)) {
        const float room = Sy(AddButtonSize + 4 * PanelGap);
        // The button is called first so that it is drawn wherever the mouse is.
        state.hover.addButton = DrawAddButton(box.CentreX(), bottom + room / 2) && view.HasMouse();
        bottom += room;
    }
    // Takes the scrolling out again to give the full height of the content. With the view at 100,
    // an offset of 50 and 900 of rows, bottom is 950, and 950 + 50 - 100 = 900.
    state.rows.End(bottom + state.rows.offset - view.y);
    return hoveredPlayer;
}

}  // namespace

Vec2 GetSubPlanPanelSize() {
    // The whole window keeps clear of the warheads above it and the buttons below.
    const float list = Sx(RowWidth + GutterWidth), height = std::round(0.65f * ScreenHeight());
    // The map is twice as wide as high, hence the factor 2. On a screen 1080 high at a scale of 1,
    // the height is 702, the map gets 402 by 804, and the whole is 484 + 804 = 1288 wide.
    return {std::min(list + 2 * (height - Sy(UnderPreview)), ScreenWidth() - Sx(96)), height};
}

void DrawSubPlanPanel(StrategicPlan& plan, float x, float y) {
    SubPlanPanelState& state = GetPanelState(plan);
    if (!state.selected && !plan.SubPlans.empty()) SelectSubPlan(state, plan.SubPlans.front().get());
    const Vec2 size = GetSubPlanPanelSize();
    const Box list{x, y, std::round(Sx(RowWidth + GutterWidth)), size.y};
    const Box area{list.Right(), y, std::round(size.x - list.width), size.y};
    Paint(Main2_Science_Name, {x + Sx(RowWidth + 0.85f * GutterWidth), y, std::ceil(Sx(3)), size.y});
    const int hoveredPlayer = DrawList(plan, list);
    // Drawn after DrawList has returned, because its clipping to the view would cut off the bar on
    // the left.
    state.rows.DrawBar();
    if (!state.selected) return;
    // Picking comes before the editor, since the editor's side stays set while its regions or
    // areas are picked on the map.
    if (state.pickMode != SubPlanPanelState::NoPicking)
        DrawPickMap(state, area);
    else if (state.editor != PlanSide::Neither)
        DrawCollectionEditor(state, area);
    else
        DrawSubPlanDetails(state, area);
    if (hoveredPlayer >= 0) DrawTooltip({NameOf(PlayerTable[hoveredPlayer]), Sx(768)});
}
