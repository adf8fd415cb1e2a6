/*
 * Draws technology trees, either one branch as a full screen with scrolling or all branches below
 * each other, with or without prices. For a tree, a Grid joins the ResearchTree layout with sizes
 * on the screen, and a TreeView finds the technology under the mouse and then draws lines,
 * pictures and labels. The sizes and the scroll offset must be set before the TreeView is made,
 * because it tests the mouse against the boxes at once. Nothing is queued here: the functions
 * return what the mouse is over, and the caller acts on it.
 */
#include "hud/economy/research_tree.h"

#include <algorithm>
#include <cmath>

#include "core/text/language.h"
#include "core/text/text_format.h"
#include "core/text/tick_text.h"
#include "core/threads/world_slot.h"
#include "core/usage_counters.h"
#include "graph/batch2d.h"
#include "graph/fonts.h"
#include "hud/economy/research_layout.h"
#include "hud/economy/research_queue.h"
#include "hud/economy/technology_icons.h"
#include "hud/hud_parts.h"
#include "players/economy/economy.h"
#include "rules/level_rules.h"
#include "rules/technologies/research.h"
#include "session/game_speed_table.h"
#include "state/technology.h"
#include "state/world_state.h"
#include "ui/input.h"
#include "ui/skin_frame.h"
#include "ui/texts.h"

using namespace hudkit;

namespace {

enum {
    AvailableInText = 2851,
    TreeResearchText = 3018,
    FirstHintText = 3021,
    OnlyHintText = 3024,
    StopAllHintText = 3662,
};
constexpr Color LineColour = Rgb(54, 83, 91), ResearchedColour = PaletteEdge, QueueColour = PaletteSand;
// The picture takes about half of its column; the rest is for names and lines.
constexpr float CellPart = 115.f / 225;  // of a column
constexpr float LaneWidth = 9;
// Rows take the lanes in turn, so lines from rows 0 and 3 share one.
constexpr int LaneCount = 3;
constexpr float LargestCell = 128, TopMargin = 16, PricePerPoint = 800;

using Cell = ResearchTree::Cell;

// At least 1, as widths are divided by the number of columns.
int CountLevels() { return std::max(int(TechLevelRules.Level.size()), 1); }

// A layout on the screen.
struct Grid {
    // The layout and the area come first, since side and rowHeight are worked out from them;
    // scrolled is set last, just before drawing.
    ResearchTree layout;
    Box area;
    float side = 0, rowHeight = 0;
    float scrolled = 0;

    float GetContentHeight() const { return rowHeight * float(layout.Rows()); }

    float GetColumnWidth() const { return area.width / float(layout.Columns()); }
    Box GetBox(const Cell& cell) const {
        // An indented picture moves right by a quarter of its side, which leaves room for the line
        // from its own column.
        const float x = area.x + GetColumnWidth() * (float(cell.column) + 0.5f) + (cell.indented ? side / 4 : 0);
        // A little above the middle, for the name under it.
        const float y = area.y - scrolled + Sy(TopMargin) + rowHeight * float(cell.row) +
                        std::max((rowHeight - side) / 2 - Sy(24), 0.f);
        return {std::round(x - side / 2), std::round(y), side, side};
    }
    // Where lines that come from a technology pass the left edge of a column. Those of neighbours keep apart.
    float GetLane(const Cell& from, int column, bool turnsBack) const {
        // The lanes lie 0.75, 1.75 and 2.75 widths from the edge; row 4 takes the second, at 15.75
        // before scaling. Names keep 3.25 widths free on both sides, so that they miss the widest
        // lane. A line that turns back runs inside the column, others just before it.
        const float distance = Sx(LaneWidth) * (float(from.row % LaneCount) + 0.75f);
        return area.x + GetColumnWidth() * float(column) + (turnsBack ? distance : -distance);
    }
    // Names leave the lanes free.
    float GetNameWidth() const { return GetColumnWidth() - 2 * Sx(LaneWidth) * (LaneCount + 0.25f); }
};

// ---- Connectors ----

// Whether pictures stand in a row between two columns, which don't count.
bool IsRowBlocked(const ResearchTree& layout, int row, int left, int right) {
    for (int column = left + 1; column < right; column++)
        if (layout.At(column, row)) return true;
    return false;
}

// From a prerequisite to what needs it. Lines run at the height of the pictures and turn between the columns, where no
// name stands.
std::vector<Vec2> RouteConnector(const Grid& grid, const Cell& from, const Cell& to) {
    // The result is a list of corners with 2, 4 or 6 points, the simplest way that crosses no
    // picture in the two rows being tried first.
    const ResearchTree& layout = grid.layout;
    const Box start = grid.GetBox(from), end = grid.GetBox(to);
    const bool sameRow = from.row == to.row, turnsBack = to.column <= from.column;
    // Lines between rows end a quarter of the side off the middle, on the side they come from,
    // apart from those that run along the row. With a side of 100, a line from above arrives 25
    // over the middle. One that turns back also leaves off the middle, towards its target.
    const float quarter = (to.row > from.row ? 0.25f : -0.25f) * grid.side;
    const Vec2 a{start.CentreX(), start.CentreY() + (turnsBack ? quarter : 0)};
    const Vec2 b{end.CentreX(), end.CentreY() - (sameRow ? 0 : quarter)};
    if (sameRow && !IsRowBlocked(layout, from.row, from.column, to.column)) return {a, b};

    // The first choice turns right behind the prerequisite and then follows the target's row,
    // which must be free up to the target.
    const float leaving = grid.GetLane(from, turnsBack ? from.column : from.column + 1, turnsBack);
    if (turnsBack || !IsRowBlocked(layout, to.row, from.column, to.column))
        return {a, {leaving, a.y}, {leaving, b.y}, b};
    // The second choice stays in the prerequisite's row and turns just before the target.
    const float arriving = grid.GetLane(from, to.column, false);
    if (!IsRowBlocked(layout, from.row, from.column, to.column)) return {a, {arriving, a.y}, {arriving, b.y}, b};
    // With both rows blocked, the line goes along the gap over the target's row and comes down in
    // front of it.
    const float above = end.y - Sy(7);  // between the names of a row and the pictures of the next
    return {a, {leaving, a.y}, {leaving, above}, {arriving, above}, {arriving, b.y}, b};
}

void DrawTreeConnectors(const Grid& grid, const Technology& technology, const Color& color) {
    for (const TechnologyLink& link : technology.prerequisites) {
        const Cell* from = grid.layout.Find(link.technology);
        // Prerequisites outside this tree get no line, and neither do links with a value of 1 or
        // more.
        if (!from || link.value >= 1) continue;
        const std::vector<Vec2> way = RouteConnector(grid, *from, *grid.layout.Find(&technology));
        for (size_t i = 1; i < way.size(); i++)
            BatchThickLine(way[i - 1].x, way[i - 1].y, way[i].x, way[i].y, color, Sx(4));
    }
}

// ---- A tree ----

class TreeView {
  public:
    // Finds the queue, the technology under the mouse and its chain at once, so that drawing
    // changes nothing and its passes agree on the colours. The grid is kept by reference and must
    // outlive the view.
    TreeView(const Grid& shown, int viewer, bool stackedView, const TechnologyShop* prices)
        : grid(shown), player(viewer), stacked(stackedView), shop(prices) {
        if (!stacked) queued = ExpandResearchQueue(GetCurrentWorld()->players[player].CurrentResearch, player);
        // Stacked trees without prices are for changing bans, so there a banned technology must
        // react to the mouse as well.
        const bool editsBans = stacked && !shop;
        for (Technology* technology : grid.layout.Technologies())
            if (grid.area.HasMouse() && GetBox(*technology).HasMouse() &&
                (editsBans || !BannedInCurrentWorld(*technology)))
                hovered = technology;
        if (hovered) hoveredChain = ListChain(*hovered, player);
    }

    // Gives the technology under the mouse.
    Technology* Draw() const {
        FontFaceScope face(FontCondensed);
        const TechnologyList& all = grid.layout.Technologies();
        // The order of the passes decides what covers what: plain lines, marked lines over them,
        // then pictures, then labels. In a single pass, a plain line of a later technology could
        // cover a marked one.
        for (Technology* technology : all) DrawTreeConnectors(grid, *technology, LineColour);
        for (Technology* technology : all)
            if (const std::optional<Color> color = GetMark(*technology)) DrawTreeConnectors(grid, *technology, *color);
        for (Technology* technology : all) DrawPicture(*technology);
        for (Technology* technology : all) DrawLabel(*technology);
        if (hovered) DrawHoverSigns();
        return hovered;
    }

  private:
    Box GetBox(const Technology& technology) const { return grid.GetBox(*grid.layout.Find(&technology)); }
    bool IsResearched(const Technology& technology) const { return IsTechnologyResearched(technology, player); }
    // A total cost of 0.5 gives a price of 400. The sum is rounded, so the shown price and the
    // comparison with the budget use the same whole number.
    static int64_t GetPrice(const Technology& technology) { return std::llround(PricePerPoint * technology.totalCost); }

    // The first match wins: the chain under the mouse, then the queue, then what is researched. No
    // colour means an ordinary technology, whose lines aren't drawn again.
    std::optional<Color> GetMark(const Technology& technology) const {
        if (Holds(hoveredChain, &technology)) return PaletteHovered;
        if (Holds(queued, &technology)) return LerpColor(LineColour, QueueColour, Pulse(120, 0.5f));
        if (IsResearched(technology)) return ResearchedColour;
        return std::nullopt;
    }

    void DrawPicture(Technology& technology) const {
        const Box box = GetBox(technology);
        const std::optional<Color> mark = GetMark(technology);
        Fill(box, PaletteInk);
        PaintTechnology(technology, box, IsResearched(technology) ? 1 : mark ? 0.9f : 0.7f);
        Outline(box, mark.value_or(LineColour), Sx(mark ? 5 : 3));
    }

    void DrawStatus(const Technology& technology, const Box& box) const {
        // The plate is centred on the lower edge of the picture.
        auto show = [&](std::string_view text, int size, const Color& color) {
            WritePlate(box.CentreX(), box.Bottom() - LineHeight(size) / 2, text, size, color);
        };
        // At most one plate is shown, the first that applies: not obtainable, not available yet,
        // the price, or the research time. Stacked trees without a shop leave out the last two.
        if (BannedInCurrentWorld(technology) || !IsObtainable(technology, player) ||
            (shop && shop->isForSale && !shop->isForSale(technology)))
            return show(GetUIString(OffText), 1, PaletteWarning);
        if (const int64_t wait = MaxTicksUntilAvailable(technology); wait > 0)
            return show(FormatText(GetUIString(AvailableInText), FormatWait(wait, true)), 0, PaletteWarning);
        if (shop)
            return show(std::to_string(GetPrice(technology)), 2,
                        GetPrice(technology) > shop->budget ? PaletteRed : PaletteSand);
        if (!stacked)
            show(FormatWait(EstimateTicksForPoints(player, SciencePoints, 100 * technology.totalCost), true), 1,
                 PaletteText);
    }

    void DrawLabel(const Technology& technology) const {
        const Box box = GetBox(technology);
        const float width = std::max(grid.GetNameWidth(), grid.side);
        const std::string& name = technology.localizedName;
        const float room = grid.rowHeight - grid.side - Sy(4);  // down to the next picture
        // The larger text is used only if the wrapped name ends before the next picture below.
        const int size = WrappedHeight(width, name, 1) < room ? 1 : 0;
        const float textWidth = std::min(TextWidth(name, size), width);
        // As near to the middle of its picture as the column allows.
        const float middle =
            grid.area.x + grid.GetColumnWidth() * (float(grid.layout.Find(&technology)->column) + 0.5f);
        // The name follows an indented picture only as far as it stays within its width. With a
        // width of 200 and a text of 160 there are 20 to spare, so a picture 30 off the middle
        // moves the name by 20; a name that fills the width doesn't move.
        const float centre = middle + std::min(box.CentreX() - middle, (width - textWidth) / 2);
        WriteWrapped(centre - width / 2, box.Bottom() + (size ? Sy(4) : 0), width, name, size,
                     IsResearched(technology) ? PaletteTitle : PaletteText, Centre);
        if (!IsResearched(technology)) DrawStatus(technology, box);
    }

    // Needs a hovered technology, which Draw checks. The signs show what a click would mean in the
    // current kind of tree and with the keys that are held.
    void DrawHoverSigns() const {
        const Box box = GetBox(*hovered);
        if (IsResearched(*hovered)) {
            if (stacked && !shop) PaintScopeSign(CES_Bld_Delete_Sign, box);
            if (!stacked && !queued.empty()) WriteHintBeside(box, grid.area.Right(), 0, StopAllHintText);
            return;
        }
        if (stacked) {
            // What costs more than the budget gets no sign.
            if (!shop || GetPrice(*hovered) <= shop->budget) PaintScopeSign(CES_Bld_Add_Sign, box);
            return;
        }
        const bool isNew = !Holds(queued, hovered);
        // One that is already queued can only be moved up, so it gets a sign only with Shift. Alt
        // hides both signs.
        if (!IsAltDown() && (isNew || IsShiftDown()))
            PaintScopeSign(IsShiftDown() ? CES_Bld_Move_Up_Sign : CES_Bld_Add_Sign, box);
        int line = 0;
        // Hints that aren't shown take no line, so the others close up.
        auto hint = [&](int text) { WriteHintBeside(box, grid.area.Right(), line++, text); };
        if (CanQueueAsNewChain(queued, *hovered, player) && !IsShiftDown() && IsHintShown(UsageCounter::TechShift))
            hint(FirstHintText);
        if (!IsAltDown() && IsHintShown(UsageCounter::TechReplace)) hint(OnlyHintText);
    }

    const Grid& grid;
    int player;
    bool stacked;
    const TechnologyShop* shop;
    TechnologyList queued, hoveredChain;
    Technology* hovered = nullptr;
};

// ---- The screen around it ----

// Gives the one under the mouse, and where the widest name ends.
Technology* DrawBranchList(float x, const Technology* chosen, float& right) {
    FontFaceScope face(FontCondensed);
    Technology* hovered = nullptr;
    float y = Sy(434), widest = 0;
    for (const Technology* branch : Technologies.types) widest = std::max(widest, TabWidth(branch->localizedName));
    for (Technology* branch : Technologies.types) {
        const Box tab = DrawTab(x, y, branch->localizedName, Left, branch == chosen, widest);
        if (tab.HasMouse()) hovered = branch;
        // Grows from the caller's value, so short names don't pull the tree further left than
        // that.
        right = std::max(right, tab.Right());
        y += 2.5f * LineHeight(5);
    }
    return hovered;
}

// Gives the level under the mouse.
Technology* DrawResearchLevelHeader(const Grid& grid, int level, float fraction) {
    const Box band{grid.area.CentreX() - OffsetX(Main2_Science_Name) / 2, Sy(16), OffsetX(Main2_Science_Name),
                   OffsetY(Main2_Science_Name) - Sy(16)};
    Paint(Main2_Science_Name, band);
    BatchThreeSlice(Main2_ProgressBarFrame_Left, band.x, band.Bottom(), band.width);
    // The bar is made of two ends and a middle, so it is left out until it is longer than both
    // ends.
    if (const float done = band.width * fraction; done > 2 * SkinWidth(Main2_ProgressBar_Left))
        BatchThreeSlice(Main2_ProgressBar_Left, band.x, band.Bottom(), done);

    Technology* hovered = nullptr;
    for (int column = 0; column < std::ssize(TechLevelRules.Level); column++) {
        Technology* technology = GetTechLevelTechnology(column);
        if (!technology) continue;
        // Only the x of the tree's top row is used, to set the icon over its column. The grid must
        // therefore have its side by now.
        const Box icon{grid.GetBox({column, 0}).x, Sy(150), grid.side, grid.side};
        // Levels above the player's own are faded.
        PaintTechnology(*technology, icon, column > level ? 0.3f : 1);
        if (icon.HasMouse()) hovered = technology;
        if (column != level) continue;
        Outline(icon, PaletteSand, Sx(5));
        WriteCentred(band, InCapitals(technology->localizedName), 7, PaletteTitle);
    }
    return hovered;
}

void SetResearchTreeGeometry(Grid& grid) {
    constexpr float UsualAspect = 1.6f;
    // Pictures shrink on screens wider than 1.6 to 1: 1920 by 1080 gives 0.9, while narrower
    // screens stay at 1.
    const float narrowing = std::min(UsualAspect * ScreenHeight() / ScreenWidth(), 1.f);
    grid.side = std::round(std::min(grid.GetColumnWidth() * CellPart * narrowing, Sx(LargestCell)));
    // Rows keep room for a line of text under their pictures.
    const float least = std::max(1.25f * grid.side, grid.side + LineHeight(1) + Sy(12));
    const float even = (grid.area.height - Sy(TopMargin)) / float(std::max(grid.layout.Rows(), 1));
    // Rows share the height evenly within limits. With a side of 100 and a height of 600, four
    // rows get 150, and two get 225 instead of 300. With ten rows the share of 60 is below the
    // least height, so the tree grows longer than its area and scrolls.
    grid.rowHeight = std::floor(std::max(std::min(even, 2.25f * grid.side), least));
}

Technology* DrawScrolledTree(Grid& grid, int player, ScrolledList& scrolling) {
    scrolling.Begin({grid.area.Right() - Sx(26), grid.area.y + Sy(8), Sx(26), grid.area.height - Sy(8)});
    // The list begins 8 under the top of the area, so only the rest of the top margin is added to
    // the content.
    scrolling.End(grid.GetContentHeight() + Sy(TopMargin - 8));
    // Must come before the TreeView, whose boxes for drawing and for the mouse both depend on it.
    grid.scrolled = scrolling.offset;
    scrolling.DrawBar();
    ClipScope clip(grid.area);
    return TreeView(grid, player, false, nullptr).Draw();
}

}  // namespace

void PaintTechnology(Technology& technology, const Box& box, float alpha) {
    // The atlas must be there before a picture is asked for. A technology without a picture leaves
    // its box as it was.
    BuildTechnologyIconAtlas();
    if (ALLEGRO_BITMAP* picture = GetIconBitmap(technology, box.width))
        BatchBitmapQuadTinted(picture, Faded(alpha), box.x, box.y, 0, box.width, box.height);
}

Technology* DrawResearchScreen(float x, float y, Technology* branch, int player, ScrolledList& scrolling,
                               bool& closeHovered) {
    if (!branch && !Technologies.types.empty()) branch = Technologies.types.front();
    DimMap({x, y, ScreenWidth(), ScreenHeight()});
    Paint(Main2_Science_Background, {x + ScreenWidth(), y, -ScreenWidth(), ScreenHeight()});
    Paint(Main2_Science_Background, {x, y, ScreenWidth(), ScreenHeight()});
    Write(x + Sx(66), Sy(150), GetUIString(TreeResearchText), 9, PaletteTitle);
    // Starts 32 short of the usual edge, because that gap is added after the branch names have had
    // their say.
    float left = x + Sx(470 - 32);
    Technology* hoveredBranch = DrawBranchList(x + Sx(76), branch, left);
    left += Sx(32);

    Grid grid{ResearchTree(branch, player, CountLevels()),
              {left, Sy(292), x + ScreenWidth() - Sx(SliderStripWidth) - left, ScreenHeight() - Sy(292 + 144)}};
    SetResearchTreeGeometry(grid);
    int level = 0;
    float fraction = 0;
    GetPlayerTechLevel(player, level, fraction);
    Technology* hoveredLevel = DrawResearchLevelHeader(grid, level, fraction);
    // The column background covers the levels up to and including the player's own: at level 2 it
    // is three columns wide.
    Paint(Main2_Science_Column, {grid.area.x, grid.area.y, grid.GetColumnWidth() * float(level + 1), grid.area.height});
    PaintColumns(grid.area, CountLevels());
    Technology* hovered = DrawScrolledTree(grid, player, scrolling);
    closeHovered |= DrawPanelBottomButton(x, y);
    FinishLayer();
    // One result serves three kinds of hits, so the caller must tell a branch, a technology and a
    // level apart.
    return hoveredBranch ? hoveredBranch : hovered ? hovered : hoveredLevel;
}

// Moves y below the last tree, so the caller can go on from there.
Technology* DrawStackedResearchTrees(float x, float& y, float width, int player, const TechnologyShop* shop) {
    Technology* hovered = nullptr;
    for (Technology* branch : Technologies.types) {
        Write(x, y, InCapitals(branch->localizedName), 4, PaletteTitle);
        y += 1.1f * LineHeight(4);
        Grid grid{ResearchTree(branch, player, CountLevels()), {x, y, width, 0}};
        grid.side = std::round(std::min(grid.GetColumnWidth() * CellPart, Sx(LargestCell)));
        grid.rowHeight = 1.75f * grid.side;
        // The height depends on the rows, which are known only after the layout is made. With the
        // 0 from above the area wouldn't hold the mouse, and nothing would be hovered.
        grid.area.height = grid.GetContentHeight();
        PaintColumns(grid.area, CountLevels());
        Technology* found = TreeView(grid, player, true, shop).Draw();
        // The first hit stays, but the remaining trees must still be drawn.
        if (!hovered) hovered = found;
        y += grid.area.height + Sy(64);
    }
    return hovered;
}
