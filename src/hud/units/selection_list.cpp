// The list beside the unit panel while several units are selected.
#include <algorithm>

#include "graph/batch2d.h"
#include "hud/units/info_panel_rows.h"
#include "render/unit_display.h"
#include "rules/units/pictures.h"
#include "state/units/unit.h"
#include "ui/input.h"
#include "ui/skin_frame.h"

using namespace hudkit;

namespace {

constexpr int SelectionShiftHintText = 3079, CtrlHintText = 3080;
constexpr float CardHeight = 80, CardAspect = 4.f / 3;

float GetTallestList() { return ScreenHeight() / 2.25f; }

struct Card {
    Unit* unit;  // the first of them
    int count;
};

// Too many for a card each share one for each type; the unit whose panel is shown always has its own.
std::vector<Card> MakeCards(const std::vector<Unit*>& selection, const Unit* subject) {
    // The limit leaves out the gaps between cards. If Sy leaves 80 as it is on a screen 1080 high,
    // it is 480 / 80 = 6, so grouping starts with the seventh unit.
    const bool grouped = float(selection.size()) > GetTallestList() / Sy(CardHeight);
    std::vector<Card> cards;
    for (Unit* unit : selection) {
        const Unit* before = cards.empty() ? nullptr : cards.back().unit;
        // Looks at the last card alone, so a card stands for units that follow one another in the
        // selection, which GetUnitOfClick needs. Types A A B A give cards of 2, 1 and 1, and the
        // subject breaks a run in the same way.
        if (grouped && before && before != subject && unit != subject && before->Type == unit->Type)
            cards.back().count++;
        else
            cards.push_back({unit, 1});
    }
    return cards;
}

// A click on the units in front of the subject, if they are of its type, steps back by one.
Unit* GetUnitOfClick(const Card& card, const std::vector<Unit*>& selection, const Unit* subject) {
    // This is the unit right behind those of the card, or the end. The card must have been made
    // from this same selection.
    const auto next = std::ranges::find(selection, card.unit) + card.count;
    // With A1, A2 and the subject A3 on a grouped list, the card of A1 and A2 gives A2. For a card
    // of one unit both results are the same.
    return next != selection.end() && *next == subject && subject->Type == card.unit->Type ? *(next - 1) : card.unit;
}

void DrawCard(const InfoPanelBuilder& panel, const Box& box, const Card& card, bool hovered) {
    if (card.unit == panel.unit)
        BatchBorderFrame(Main2_Button_SelectedTop_Left, box.x - Sx(8), box.y - Sy(2), 0, box.width + Sx(16),
                         box.height + Sy(4), SkinWidth(Main2_Button_SelectedTop_Left), Faded(0.75f));
    const AtlasSprite* image = GetImage(*card.unit);
    PutSprite(panel, image, FitSprite(image, box));
    if (card.count > 1) PutBadge(panel, box.Right() + Sx(10), box.y + 0.55f * box.height, card.count, false);
    if (hovered && (IsCtrlDown() || IsShiftDown()))
        PaintFitted(Skin(IsCtrlDown() ? CES_Bld_Delete_Sign : CES_Bld_Add_Sign), box.Scaled(0.7f));
}

void DrawScrollArrow(const Box& view, InfoPanelHover::ListPart part) {
    const bool up = part == InfoPanelHover::OnUpArrow;
    const float height = Sy(12 + 0.3f * CardHeight);
    const Box box{view.x, up ? view.y : view.Bottom() - height, view.width, height};
    const Box arrow = FitSprite(Skin(Main2_Up_Arrow), box);
    Paint(Main2_DarkBlueBox, box);
    // The negative height turns the same sprite upside down, measured from its lower edge.
    Paint(Main2_Up_Arrow, up ? arrow : Box{arrow.x, arrow.Bottom(), arrow.width, -arrow.height});
    if (!box.HasMouse()) return;
    GetHudInfoPanelContext().hover.listPart = part;
    // The arrow lies over a card that may have noted its unit just before, so arrows must be drawn
    // after the cards.
    GetHudInfoPanelContext().hover.listUnit = nullptr;
}

void ShowHints() {
    const float x = MouseX() + Sx(32), step = 1.5f * LineHeight(0);
    if (IsHintShown(UsageCounter::ShiftInMultiselect)) WriteHint(x, MouseY() - step, SelectionShiftHintText, Left);
    if (IsHintShown(UsageCounter::CtrlInMultiselect)) WriteHint(x, MouseY() - 2 * step, CtrlHintText, Left);
}

void DrawCards(InfoPanelBuilder& panel, const std::vector<Unit*>& selection, const std::vector<Card>& cards, Box box,
               ScrolledList& list) {
    InfoPanelHover& hover = GetHudInfoPanelContext().hover;
    const Box view{panel.x - Sx(20), panel.y - Sy(6), panel.width + Sx(40), panel.height + Sy(12)};
    list.Begin({view.Right(), panel.y, Sx(10), panel.height});
    box.y -= list.offset;
    ClipScope clip(view);
    for (const Card& card : cards) {
        // A card scrolled out of view is clipped, but its box may still lie under the mouse, hence
        // both tests.
        const bool hovered = view.HasMouse() && box.HasMouse();
        DrawCard(panel, box, card, hovered);
        if (hovered) hover.listUnit = GetUnitOfClick(card, selection, panel.unit);
        if (hovered && card.unit == panel.unit) hover.unitWindow = true;
        // BuildSelectionListPanel counts the same step for each card; change both together, or the
        // scrolled length is wrong.
        box.y += box.height + GetRowUnit(panel) / 4;
    }
    FinishLayer();
    if (list.offset > 1) DrawScrollArrow(view, InfoPanelHover::OnUpArrow);
    // contentHeight is 0 when all cards fit, which keeps this arrow away. With 480 shown of 700 it
    // goes once the offset reaches 219.
    if (list.offset + panel.height + 1 < panel.contentHeight) DrawScrollArrow(view, InfoPanelHover::OnDownArrow);
    list.End(std::max(panel.contentHeight, panel.height));
}

}  // namespace

// Runs twice on the same panel: the measuring pass sets the height and the contentHeight that
// DrawCards reads in the drawing pass.
float BuildSelectionListPanel(InfoPanelBuilder& panel, const std::vector<Unit*>& selection, float minHeight,
                              ScrolledList& list) {
    const float top = BeginPanel(panel);
    const std::vector<Card> cards = MakeCards(selection, panel.unit);
    const float height = Sy(CardHeight) * panel.scale, width = height * CardAspect;
    if (panel.drawPass) {
        DrawCards(panel, selection, cards, {panel.x + (panel.width - width) / 2, top, width, height}, list);
        const InfoPanelContext& context = GetHudInfoPanelContext();
        if (context.hover.listUnit && !context.dropdownConfigType) ShowHints();
    } else {
        const float content = float(cards.size()) * (height + GetRowUnit(panel) / 4);
        // The upper bound is raised to minHeight because std::clamp needs its bounds in order.
        // Content of 700 with a minimum of 200 and a tallest list of 480 gives 480.
        panel.y += std::clamp(content, minHeight, std::max(GetTallestList(), minHeight));
        panel.contentHeight = content > panel.y - top ? content : 0;
        WidenPanel(panel, width);
    }
    return EndPanel(panel, top);
}
