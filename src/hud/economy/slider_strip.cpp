// The strip beside research and production: the slider that shares the nation's output, and the two queues.
#include <algorithm>
#include <cmath>

#include "core/text/language.h"
#include "core/text/text_format.h"
#include "core/text/tick_text.h"
#include "core/usage_counters.h"
#include "graph/batch2d.h"
#include "graph/fonts.h"
#include "hud/economy/description_panels.h"
#include "hud/economy/research_queue.h"
#include "hud/economy/research_tree.h"
#include "hud/hud_parts.h"
#include "players/economy/economy.h"
#include "players/economy/production.h"
#include "rules/construction_items.h"
#include "session/game_speed_table.h"
#include "state/technology.h"
#include "state/world_state.h"
#include "ui/input.h"
#include "units/hosting/awaited.h"
#include "units/unit_queries.h"

using namespace hudkit;

namespace {

// Numbers of texts: GetUIString turns them into strings, and WriteHint also takes them as they
// are.
enum {
    SliderProductionText = 2001,
    ScienceText = 2003,
    ToFrontHintText = 2418,
    SeveralHintText = 2795,
    OrderedAnewText = 3935,
    EmptyQueueText = 4650,
    NoScienceText = 4960,
    NoProductionText = 4961,
};

// ---- The slider ----

// Its travel, as high as the knob.
Box GetTrack(const GameHud& hud) {
    // The starting box has no height, so Resized puts the track's middle, and with it the knob's,
    // at Sy(96). Drawing and mouse test both take the track from here and so stay together.
    const float width = Sx(SliderStripWidth);
    return Box{hud.strip.position.x, Sy(96), width, 0}.Resized(0.8f * width, SkinHeight(Main2_SP_Controller_Slider));
}

// From -1, all to science, to 1, all to production. Dividing by the sum of the two leaves the
// third share out: production 0.6 and science 0.2 give 0.4 / 0.8 = 0.5. With nothing in either,
// the knob stands in the middle.
float GetStoredValue() {
    const std::array<float, 3>& shares = GetLocalPlayerState().APValue;
    const float both = shares[ProductionPoints] + shares[SciencePoints];
    return both > 0 ? (shares[ProductionPoints] - shares[SciencePoints]) / both : 0;
}

// An empty queue's share goes to the other one only if that has some itself.
int ChooseHint() {
    // Science is asked first, so its text also serves when both shares are zero.
    const std::array<float, 3>& shares = GetLocalPlayerState().APValue;
    if (shares[SciencePoints] <= 0) return NoScienceText;
    return shares[ProductionPoints] <= 0 ? NoProductionText : EmptyQueueText;
}

// The larger share stands out.
void DrawShareLabel(float x, float y, int text, int percent) {
    // Full strength is reached at 50%, so the larger share is at full colour and only the smaller
    // one dims: 25% gives 0.725, 75% gives 1.
    const float strength = 0.45f + 0.55f * std::min(float(percent) / 50, 1.f);
    FontFaceScope face(FontBold);
    Write(x, y, FormatText("%d%%", percent), 7, ScaledColor(PaletteSand, strength), Centre);
    y += LineHeight(7);
    SelectCondensedFont();
    Write(x, y, GetUIString(text), 5, ScaledColor(PaletteTitle, strength), Centre);
}

// Takes the value from outside, so that a drag can be shown before it is stored.
void DrawSlider(const Box& track, float value) {
    const float production = (value + 1) / 2, cap = SkinWidth(Main2_SP_Controller_Science_Left);
    const Box bar = track.Resized(track.width, SkinHeight(Main2_SP_Controller_Science_Left));
    // The knob stands nearer to what gets more. The bar has one colour: parts of it would look as if they were the
    // shares.
    Paint(Main2_SP_Controller_Science_Left, {bar.x - cap, bar.y, cap, bar.height});
    Paint(Main2_SP_Controller_Science_Center, bar);
    // The negative width mirrors the left cap, which then fills the space just right of the bar.
    Paint(Main2_SP_Controller_Science_Left, {bar.Right() + cap, bar.y, -cap, bar.height});
    const float knobX = track.CentreX() + value / 2 * (track.width - OffsetX(Main2_SP_Controller_Slider));
    PaintCentred(Main2_SP_Controller_Slider, {knobX, track.CentreY()});

    // Rounded once, with science as the rest, so that the labels add up to 100. A value of 0.25
    // gives 62.5, shown as 63 and 37; rounding both would show 63 and 38.
    const int percent = int(std::lround(100 * production));
    DrawShareLabel(track.CentreX() - track.width / 4, track.Bottom(), ScienceText, 100 - percent);
    DrawShareLabel(track.CentreX() + track.width / 4, track.Bottom(), SliderProductionText, percent);
}

// ---- The queues ----

// One of the two. Beside the research screen its rows fade out above the speed dial.
struct QueueColumn {
    Box box;
    // Screen heights between which a row goes from opaque to invisible, judged by its top. fadeTo
    // must be greater than fadeFrom, as GetAlpha divides by the difference. From 500 to 720, a row
    // at 610 has alpha 0.5.
    float fadeFrom, fadeTo;

    float GetAlpha(float y) const { return std::clamp((fadeTo - y) / (fadeTo - fadeFrom), 0.f, 1.f); }
    // A row that has left at the top still counts for one more row height, since what is written
    // below it may be in view.
    bool Shows(const Box& row) const {
        return row.Bottom() + row.height > box.y && row.y < box.Bottom();
    }  // with its name
    // Rows that have nearly faded out don't react: with a fade from 500 to 720, those from 676
    // down.
    bool Hovers(const Box& row) const { return box.HasMouse() && row.HasMouse() && GetAlpha(row.y) > 0.2f; }
    // The scroll bar stands on the outer side of its column and ends where the rows are gone.
    Box GetTrack(bool onLeft) const {
        return {onLeft ? box.x - Sx(36) : box.Right() + Sx(10), box.y, Sx(26), std::min(box.Bottom(), fadeTo) - box.y};
    }
};

void WriteTime(const Box& icon, int64_t ticks, float alpha) {
    WritePlate(icon.CentreX(), icon.Bottom() - Sy(10), FormatWait(ticks, true), 3, PaletteText, alpha);
}

// Equal orders that follow each other.
struct OrderRun {
    const ConstructionItem* first;
    int count;
};

// A begun order takes no equal ones after it, because its remaining time differs from theirs: A
// begun, A, A, B gives runs of 1, 2 and 1. Entries without a unit or missile are skipped and don't
// break a run. The runs point into the queue, so they hold only until it changes.
std::vector<OrderRun> ListOrderRuns(const ConstructionQueue& queue) {
    std::vector<OrderRun> runs;
    for (const ConstructionItem& item : queue) {
        if (!item.unitType && !item.missileType) continue;
        const ConstructionItem* before = runs.empty() ? nullptr : runs.back().first;
        if (before && before->unitType == item.unitType && before->missileType == item.missileType &&
            before->remainingCost == before->totalCost)
            runs.back().count++;
        else
            runs.push_back({&item, 1});
    }
    return runs;
}

// Called after the rows are drawn, and finishes their layer first, so that the name and hints lie
// above neighbouring rows.
void DescribeHoveredOrder(const OrderRun& run, const Box& scope) {
    const ConstructionItem& item = *run.first;
    std::string name = item.unitType ? NameOf(*item.unitType) : NameOf(*item.missileType);
    if (IsBannedByTreaty(item.missileType)) name += std::string(": ") + GetUIString(BannedByTreatyText);
    FinishLayer();
    WritePlate(scope.CentreX(), scope.y - LineHeight(2) / 2, name, 2, PaletteTitle);
    // With Shift held the click has its other meaning, so the hints for the plain click are
    // dropped.
    if (IsShiftDown()) return;
    if (const Unit* unit = FindWhoAwaits(item, LocalPlayer))
        WriteHint(scope.CentreX(), scope.Bottom() + LineHeight(0),
                  FormatText(GetUIString(OrderedAnewText), GetDisplayName(*unit)));
    float y = scope.CentreY() - LineHeight(0);
    if (IsHintShown(UsageCounter::CQShift)) WriteHint(scope.CentreX(), y, ToFrontHintText);
    if (run.count > 1 && !IsAltDown() && IsHintShown(UsageCounter::CQAlt))
        WriteHint(scope.CentreX(), y + LineHeight(0), SeveralHintText);
}

void DrawOrderRun(const OrderRun& run, const Box& scope, int64_t ticks, float alpha) {
    const ConstructionItem& item = *run.first;
    PaintScope(CES_Bld_Frame, scope, nullptr, 0, alpha);
    // The test also keeps an order without cost from the division. With 30 of 120 left, the
    // progress is 0.75.
    if (item.remainingCost < item.totalCost) PaintScopeProgress(scope, 1 - item.remainingCost / item.totalCost);
    PaintFitted(GetIcon(item), scope.Scaled(GetScopeIconPart(item.missileType)), Faded(alpha));
    if (IsBannedByTreaty(item.missileType)) PaintFitted(Skin(Green_Disable_Sign), scope.Scaled(0.5f), Faded(alpha));
    WriteTime(scope, ticks, alpha);
    // The badge gets no alpha and can't fade with its row, so it goes at half.
    if (run.count > 1 && alpha > 0.5f)
        WriteCountBadge({scope.x, scope.y, 0.3f * scope.width, 0.3f * scope.height}, run.count, 1.1f);
}

void DrawConstructionQueue(ProductionScreen& screen, const QueueColumn& column) {
    // top moves up as the list scrolls. Rows are placed from it, and the same top is taken off
    // again at the end, so the height given to End doesn't depend on the scroll position.
    const float side = SkinWidth(CES_Bld_Frame), top = column.box.y - screen.queue.offset;
    Box scope{std::round(column.box.CentreX() - side / 2), top + Sy(40), side, side}, hoveredScope;
    OrderRun hovered{};
    int64_t ticksBefore = 0;
    for (const OrderRun& run : ListOrderRuns(GetLocalPlayerState().Construction)) {
        const ConstructionItem& item = *run.first;
        const int ticks = EstimateTicksForPoints(LocalPlayer, ProductionPoints, 100 * item.remainingCost);
        // The time shown is that until the first order of the run is done, with the runs before it
        // included. A negative estimate is shown as -1, without that sum. Rows out of view are not
        // drawn but still count for the waits and positions below.
        if (column.Shows(scope))
            DrawOrderRun(run, scope, ticks < 0 ? -1 : ticksBefore + ticks, column.GetAlpha(scope.y));
        if (column.Hovers(scope)) {
            PaintScopeSign(IsShiftDown() ? CES_Bld_Move_Up_Sign : CES_Bld_Delete_Sign, scope);
            screen.hoveredItem = item.id;
            // The copy outlives the list of runs, which ends with the loop; its pointer leads into
            // the queue itself.
            hovered = run;
            hoveredScope = scope;
        }
        // ticks is for one order: three of 40 ticks show 40, and the next run begins at 120. The
        // cast comes before the product, so that a long run can't overflow an int.
        ticksBefore += int64_t(ticks) * run.count;
        scope.y += 1.2f * side;
    }
    if (hovered.first) DescribeHoveredOrder(hovered, hoveredScope);
    screen.queue.End(scope.y - top);
}

// What a click on the technology would move to the front, or take out of the queue.
TechnologyList MarkTechnologyChainRows(const TechnologyList& rows, Technology* hovered) {
    // hovered comes from the frame before and may have left the queue since; then nothing is
    // marked.
    if (!hovered || std::ranges::count(rows, hovered) == 0) return {};
    if (IsShiftDown()) return ListChain(*hovered, LocalPlayer);
    // The removal is tried on a copy, and what is missing from its expansion is what a click would
    // take out. If the rows are A, B, C and the queue without B expands to A, then B and C are
    // marked.
    TechnologyList queue = GetLocalPlayerState().CurrentResearch, leaving = rows;
    RemoveFromResearchQueue(queue, *hovered, LocalPlayer);
    for (Technology* staying : ExpandResearchQueue(queue, LocalPlayer)) std::erase(leaving, staying);
    return leaving;
}

void DrawResearchQueue(ResearchScreen& screen, const QueueColumn& column) {
    const TechnologyList rows = ExpandResearchQueue(GetLocalPlayerState().CurrentResearch, LocalPlayer);
    // The marks are needed before the loop finds the row under the mouse, so they follow the last
    // frame's. Taking the pointer also clears it, and it stays null if the loop finds no row.
    const TechnologyList affected = MarkTechnologyChainRows(rows, std::exchange(screen.hoveredInQueue, nullptr));
    const float side = Sx(128), top = column.box.y - screen.queue.offset;
    Box icon{std::round(column.box.CentreX() - side / 2), top + Sy(40), side, side};
    float points = 0;
    for (Technology* technology : rows) {
        const float alpha = column.GetAlpha(icon.y);
        const bool marked = std::ranges::count(affected, technology) > 0;
        // Summed over hidden rows too, so the time is that until this technology is done, not its
        // own: with 30 and 50 points left, the second row shows the time for 80.
        points += GetRemainingResearchPoints(*technology, LocalPlayer);
        if (column.Shows(icon)) {
            PaintTechnology(*technology, icon, marked ? alpha * Pulse(120) : alpha);
            if (marked) PaintScopeSign(IsShiftDown() ? CES_Bld_Move_Up_Sign : CES_Bld_Delete_Sign, icon, alpha);
            WriteTime(icon, EstimateTicksForPoints(LocalPlayer, SciencePoints, 100 * points), alpha);
            WriteWrapped(column.box.x, icon.Bottom() + Sy(12), column.box.width, technology->localizedName, 1,
                         ScaledColor(PaletteText, alpha), Centre);
        }
        if (column.Hovers(icon)) {
            screen.hoveredInQueue = technology;
            if (!IsShiftDown() && IsHintShown(UsageCounter::MoveTechQueueHead))
                WriteHint(icon.CentreX(), icon.y, ToFrontHintText);
        }
        // Names wrap to different heights, so the step is measured for each row, with the same
        // width and font size as in drawing.
        icon.y += side + WrappedHeight(column.box.width, technology->localizedName, 1) + Sy(40);
    }
    screen.queue.End(icon.y - top);
}

void DrawQueues(GameHud& hud, const Box& track, float top) {
    const bool compact = hud.leftPanel.open;
    const float height = ScreenHeight() - top, half = track.width / 2;
    // On a screen 1000 high, the fade runs from 500 to 720 with the left panel open. Otherwise it
    // runs from 1000 to 2000, below the screen, so visible rows stay opaque.
    const float fadeFrom = (compact ? 0.5f : 1) * ScreenHeight(), fadeTo = (compact ? 0.72f : 2) * ScreenHeight();
    const QueueColumn research{{track.x, top, half, height}, fadeFrom, fadeTo};
    const QueueColumn production{{track.CentreX(), top, half, height}, fadeFrom, fadeTo};
    hud.research.queue.hovered = research.box.HasMouse();
    hud.production.queue.hovered = production.box.HasMouse();
    // Begin comes before the rows, which read the offset, and the bars come after them, once End
    // has had the height of the content and the clipping is over.
    hud.research.queue.Begin(research.GetTrack(true));
    hud.production.queue.Begin(production.GetTrack(false));
    {
        FontFaceScope face(FontCondensed);
        // Wider than the columns, so that what sticks out at the sides of a row isn't cut.
        ClipScope clip({track.x - Sx(64), top, track.width + Sx(128), height});
        DrawResearchQueue(hud.research, research);
        DrawConstructionQueue(hud.production, production);
    }
    hud.research.queue.DrawBar();
    hud.production.queue.DrawBar();
}

}  // namespace

// The inverse of GetStoredValue's scale: a quarter of the track's width right of the centre gives
// 0.5, which is 75% production. Empty when the mouse is elsewhere.
std::optional<float> GetBudgetSliderValueAtMouse(const GameHud& hud) {
    const Box track = GetTrack(hud);
    // The area reaches beyond both ends of the track, where the clamp gives the full -1 or 1, so
    // the extremes are easy to hit.
    if (!track.Resized(Sx(SliderStripWidth) + SkinWidth(Main2_SP_Controller_Slider), track.height).HasMouse())
        return std::nullopt;
    return std::clamp((MouseX() - track.CentreX()) * 2 / track.width, -1.f, 1.f);
}

void DrawBudgetSlider(GameHud& hud) {
    const Box track = GetTrack(hud);
    // A drag is only displayed here; the shares in the player's state are left as they are.
    const std::optional<float> dragged = IsLeftButtonHeld() ? GetBudgetSliderValueAtMouse(hud) : std::nullopt;
    Fill({hud.strip.position.x, 0, Sx(SliderStripWidth), ScreenHeight()}, ScaledColor(PaletteInk, 0.85f));
    DrawSlider(track, dragged.value_or(GetStoredValue()));

    const float top = track.Bottom() + 2 * LineHeight(7);
    if (Box{hud.strip.position.x, 0, Sx(SliderStripWidth), top}.HasMouse())
        WriteHint(track.CentreX(), top, ChooseHint());
    BatchGradientRectVertical(track.CentreX() - Sx(1.5f), top, track.CentreX() + Sx(1.5f), 0.9f * ScreenHeight(),
                              ScaledColor(PaletteCold, 0.42f), PaletteClear);
    DrawQueues(hud, track, top);
    // Must follow DrawQueues, which finds the hovered technology. A tooltip chosen before keeps
    // its place.
    if (!hud.tooltipTechnology) hud.tooltipTechnology = hud.research.hoveredInQueue;
}
