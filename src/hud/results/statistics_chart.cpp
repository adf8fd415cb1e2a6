// How the nations fared in the course of the game: one chart for each series of their histories.
#include <algorithm>
#include <cmath>
#include <optional>

#include "core/text/language.h"
#include "core/text/text_format.h"
#include "core/text/tick_text.h"
#include "graph/batch2d.h"
#include "graph/fonts.h"
#include "graph/lazy_image.h"
#include "hud/results/results_pages.h"
#include "menus/main/slides.h"
#include "session/game_speed_table.h"
#include "state/technology.h"
#include "state/world_state.h"
#include "ui/skin_frame.h"
#include "ui/texts.h"

using namespace hudkit;

namespace {

// Draws one results tab as step curves over time, with a radiation band behind them, and a legend
// of nations underneath. Axes turns ticks and values into screen places and back, so curves,
// labels and the mouse readout share one scale. DrawStatisticsChart finds the extremes, builds the
// axes from them, then draws band, curves, readout and axis labels in that order. Which nations
// appear is read from the shownPlayers of the results screen; the legend shows the same choice and
// notes the nation under the mouse. Histories must be sorted by tick.
enum { ThousandsText = 2779, TimeText = 2780, ChartRadiationText = 2781 };
// The numbers serve both as index into a nation's History and as tab number, so a tab can be
// passed wherever a series is wanted.
enum Series { Radiation = 0, Population = 2, Megatons = 6, Science = 7 };

using History = std::vector<HistoryPoint>;

// Both spans are divided by, so lastTick must lie above firstTick and range above 0.
// DrawStatisticsChart adds 1 to each for this reason.
struct Axes {
    Box area;
    int64_t firstTick = 0, lastTick = 1;
    float least = 0, range = 1;

    float GetX(int64_t tick) const {
        return area.x + area.width * float(tick - firstTick) / float(lastTick - firstTick);
    }
    // Screen y grows downwards, so values are subtracted from the bottom: with least 20 and range
    // 111, a value of 75 stands 55/111, about half the height, above it.
    float GetY(int value) const { return area.Bottom() - area.height * (float(value) - least) / range; }
    // Inverse of GetX, with the fraction of a tick cut off. Outside the area it gives ticks beyond
    // the ends, so callers test the mouse first.
    int64_t GetTick(float x) const {
        return firstTick + int64_t((x - area.x) / area.width * float(lastTick - firstTick));
    }
};

// Starts inside out, so the first point found replaces all three fields.
struct Extremes {
    int least = INT32_MAX, most = INT32_MIN;
    int64_t firstTick = INT64_MAX;
};

// Takes in nations that are switched off in the legend too, so the scale stays put when curves are
// shown or hidden. Without a single point least is still above most, and zeros are returned
// instead of the starting limits.
Extremes FindExtremes(int series) {
    Extremes found;
    for (int player = 0; player < PlayerCount; player++) {
        if (!TookPart(player)) continue;
        for (const HistoryPoint& point : PlayerTable[player].History[series])
            found = {std::min(found.least, point.value), std::max(found.most, point.value),
                     std::min(found.firstTick, point.tick)};
    }
    return found.least <= found.most ? found : Extremes{0, 0, 0};
}

// Looks for the first point later than the tick and steps back one. With points at ticks 0, 10 and
// 20, tick 10 and tick 19 both give the value noted at 10. Before the first point, or with an
// empty history, there is no value.
std::optional<int> GetValueAt(const History& history, int64_t tick) {
    const auto after = std::ranges::upper_bound(history, tick, {}, &HistoryPoint::tick);
    return after == history.begin() ? std::nullopt : std::optional(after[-1].value);
}

// The curves of a nation that left the war end there.
int64_t GetLastTick(int player, int series) {
    const Player& nation = PlayerTable[player];
    // One past the present tick is normally the right end of the axes, so curves still running
    // reach the edge of the chart.
    return nation.Active || nation.History[series].empty() ? displayWorld->tick + 1
                                                           : nation.History[series].back().tick;
}

// A value holds until the next one; steps within one pixel are left out.
void DrawStatisticSeries(const Axes& axes, const History& history, int64_t lastTick, const Color& color,
                         float thickness) {
    const float half = thickness / 2;
    float x = 0, y = 0;
    // Each turn draws the upright from the last drawn value to the new one, then the level stretch
    // up to the next point. The half thickness added around both fills the corners.
    for (size_t i = 0; i < history.size(); i++) {
        const float endX = axes.GetX(i + 1 < history.size() ? history[i + 1].tick : lastTick);
        const float newY = axes.GetY(history[i].value);
        if (i == 0) {
            x = axes.GetX(history[0].tick);
            y = newY;
        }
        // Leaving x and y alone lets short steps add up. With points at x 10, 10.4, 10.8 and 13
        // the first two are passed over, and the third is drawn from 10 to 13, its upright
        // starting at the first value. The last point is exempt, so the curve ends on its final
        // value.
        if (endX - x < 1 && i + 1 < history.size()) continue;
        BatchFilledRect(x - half, std::min(y, newY) - half, x + half, std::max(y, newY) + half, color);
        BatchFilledRect(x, newY - half, endX, newY + half, color);
        x = endX;
        y = newY;
    }
}

// A broad line straight from value to value.
void DrawHighlightedSeries(const Axes& axes, const History& history, const Color& color, float thickness) {
    if (history.empty()) return;
    Vec2 from{axes.GetX(history[0].tick), axes.GetY(history[0].value)};
    // Points less than a pixel from the last drawn one are dropped and from stays where it is,
    // which also disposes of the first point, reached from itself. The disc rounds the joint,
    // where two broad lines at an angle would leave a notch.
    auto goTo = [&](int64_t tick, int value) {
        const Vec2 to{axes.GetX(tick), axes.GetY(value)};
        if (to.x - from.x < 1) return;
        BatchThickLine(from.x, from.y, to.x, to.y, color, thickness);
        BatchSoftDisc(to.x, to.y, 0, thickness / 2, color, 1);
        from = to;
    };
    for (const HistoryPoint& point : history) goTo(point.tick, point.value);
    // Carries the last value on to the right edge, as no point need have been noted lately.
    goTo(axes.lastTick, history.back().value);
}

// All nations note the same radiation; that of one who played to the end is complete.
const History& GetRadiationHistory() {
    // The lower bound of 0 keeps the index valid if the mask names nobody.
    return PlayerTable[std::max(FirstPlayerOfMask(GetActivePlayerMask()), 0)].History[Radiation];
}

// Expects the full area, not the shortened one the curves use, so that the axis lines lie on its
// edges.
void DrawAxes(const Axes& axes, int tab, const Extremes& extremes) {
    const Box& area = axes.area;
    Paint(Chart_XAxis_Glow, Box{area.x, area.Bottom(), area.width}.Resized(area.width, SkinHeight(Chart_XAxis_Glow)));
    Paint(Chart_YAxis_Glow, Box{area.x, area.y, 0, area.height}.Resized(SkinWidth(Chart_YAxis_Glow), area.height));
    Paint(Chart_XAxis, {area.x, area.Bottom(), area.width, SkinHeight(Chart_XAxis)});
    Paint(Chart_YAxis, {area.x - SkinWidth(Chart_YAxis), area.y, SkinWidth(Chart_YAxis), area.height});
    Write(area.x, area.Bottom() + Sy(12), FormatElapsedTicks(axes.firstTick), 3);
    Write(area.Right(), area.Bottom() + Sy(12), FormatElapsedTicks(displayWorld->tick), 3, PaletteText, Right);
    // The upper label is left out unless it stands more than a line above the lower one, or the
    // two would overlap. Equal extremes put the same text twice in the same place.
    for (int value : {extremes.least, extremes.most})
        if (value == extremes.least || axes.GetY(value) < axes.GetY(extremes.least) - LineHeight(3))
            Write(area.x - Sx(20), axes.GetY(value) - LineHeight(3) / 2, FormatChartValue(tab, value), 3, PaletteSand,
                  Right);
}

void DrawReadout(const Axes& axes, const ResultsScreen& results) {
    const int64_t tick = axes.GetTick(MouseX());
    std::optional<int> nearest;
    // Shrinks to the distance of each better match, so the curve closest to the mouse wins, and
    // none counts beyond the first 12 units. At equal distance the later player is taken.
    float reach = Sy(12);
    for (int player = 0; player < PlayerCount; player++) {
        const std::optional<int> value = GetValueAt(PlayerTable[player].History[results.tab], tick);
        // The missing value has to be ruled out first, since the last term reads it.
        if (!value || tick > GetLastTick(player, results.tab) || !results.shownPlayers.Has(player) ||
            std::abs(axes.GetY(*value) - MouseY()) > reach)
            continue;
        reach = std::abs(axes.GetY(*value) - MouseY());
        nearest = value;
    }
    if (!nearest) return;
    const std::string lines[] = {
        FormatText("%s: %s", GetUIString(TimeText), FormatElapsedTicks(tick)),
        FormatText("%s: %d%%", GetUIString(ChartRadiationText), GetValueAt(GetRadiationHistory(), tick).value_or(0)),
        FormatText("%s: %s", GetUIString(FirstTabText + results.tab), FormatChartValue(results.tab, *nearest))};
    float width = 0;
    for (const std::string& line : lines) width = std::max(width, TextWidth(line, 1));
    // Held back from the right edge of the screen by the width of the longest line.
    const float x = std::min(MouseX() + Sx(36), ScreenWidth() - width - Sx(24)),
                top = MouseY() - Sy(24) - 3 * LineHeight(1);
    FinishLayer();
    DrawInsetFrame(x, top, width, 3 * LineHeight(1));
    for (int i = 0; i < 3; i++) Write(x, top + LineHeight(1) * float(i), lines[i], 1);
}

}  // namespace

// The argument is the raw number from the history. Megatons are cut to whole thousands, so 1999
// becomes 1, and the interface text itself is the format that takes the number.
std::string FormatChartValue(int tab, int value) {
    if (tab == Population) return FormatText("%d%%", value);
    if (tab == Megatons) return FormatText(GetUIString(ThousandsText), value / 1000);
    if (tab != Science) return std::to_string(value);
    double all = 0;
    for (const Technology* technology : Technologies.all)
        if (technology->points > 0 && !technology->banned.reference) all += technology->points;
    // Dividing hundredths by whole points yields a percentage at once: 50000 out of 2000 points is
    // 500 points, or 25%. With nothing to research it shows 0.
    return FormatText("%d%%", all > 0 ? std::lround(value / all) : 0);  // the history counts hundredths of points
}

void DrawStatisticsChart(ResultsScreen& results, const Box& area) {
    FlushSpriteBatch();
    DrawLazyImageQuad(GetLazyImage("Images/VG/chart_background.png"), area.x, area.y, 0, area.width, area.height);
    const Extremes extremes = FindExtremes(results.tab);
    // The range leaves a tenth of headroom: extremes of 20 and 120 give 111, which puts the top
    // value at about 90% of the height. Converting to float before subtracting avoids integer
    // overflow.
    Axes axes{area, extremes.firstTick, std::max(displayWorld->tick, extremes.firstTick) + 1, float(extremes.least),
              1.1f * (float(extremes.most) - float(extremes.least)) + 1};
    // Lifts the curves a little, so that a line at the least value is not cut in half by the clip
    // at the bottom edge.
    axes.area.height -= Sy(8);
    {
        ClipScope clip(area);
        DrawChartGridPattern();
        // Radiation is a percentage whatever the tab shows, so it gets its own scale; 111 is what
        // the formula above gives for 0 to 100.
        const Axes percent{axes.area, axes.firstTick, axes.lastTick, 0, 111};
        const History& radiation = GetRadiationHistory();
        // Comes before the nations, whose curves then lie on top of the broad band.
        DrawHighlightedSeries(percent, radiation, Rgb(70, 44, 10), Sx(16));
        if (!radiation.empty())
            Write(area.Right() - Sx(12), percent.GetY(radiation.back().value) - Sx(12) - LineHeight(2),
                  GetUIString(ChartRadiationText), 2, Rgb(176, 124, 56), Right);
        for (int player = 0; player < PlayerCount; player++)
            if (TookPart(player) && results.shownPlayers.Has(player))
                DrawStatisticSeries(axes, PlayerTable[player].History[results.tab], GetLastTick(player, results.tab),
                                    PlayerTable[player].CurrentColor, Sx(5));
    }
    // Must use the shortened area the curves were drawn with, so it precedes the reset below. It
    // stands outside the clip, as the box may reach past the chart.
    if (area.HasMouse()) DrawReadout(axes, results);
    axes.area = area;
    DrawAxes(axes, results.tab, extremes);
}

void DrawChartLegend(ResultsScreen& results, const Box& area) {
    FontFaceScope face(FontCondensed);
    Paint(Chart_Info_Layer,
          {0, ScreenHeight() - OffsetY(Chart_Info_Layer), ScreenWidth(), SkinHeight(Chart_Info_Layer)});
    std::vector<int> players;
    for (int player = 0; player < PlayerCount; player++)
        if (TookPart(player)) players.push_back(player);
    // The width is shared equally: four nations on 800 give a pitch of 200 and a first centre at
    // 100. Counting at least one avoids a division by zero.
    const float side = SkinWidth(Chart_Button_Background),
                pitch = area.width / float(std::max<size_t>(players.size(), 1));
    Box scope = SquareAround(area.x + pitch / 2, ScreenHeight() - OffsetY(Chart_Button_Background) + Sy(24), side);
    for (int player : players) {
        const Player& nation = PlayerTable[player];
        const bool hovered = IsMouseWithin(side / 2, scope.CentreX(), scope.CentreY());
        Paint(hovered ? CES_Bld_Frame_Highlight : CES_Bld_Frame, scope);
        if (results.shownPlayers.Has(player))
            BatchSoftDisc(scope.CentreX(), scope.CentreY(), 0, 0.4f * side, ScaledColor(nation.CurrentColor, 0.35f), 1);
        Write(scope.CentreX(), scope.CentreY() - LineHeight(3) / 2, NameOf(nation), 3, PaletteTitle, Centre,
              TextOutlined);
        // Only set here, not cleared, so it keeps its former value when no button is under the
        // mouse.
        if (hovered) results.hover.player = player;
        scope.x += pitch;
    }
}
