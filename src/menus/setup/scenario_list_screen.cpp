/*
 * Shows the scenarios as a list in which the chosen one is unfolded into its maps, beside a
 * picture and the texts of the chosen map. Two indices, scenario and map, hold the whole choice:
 * clicks on rows change them, and the next frame draws from them. Choosing a scenario also picks
 * its first open map, so the two indices keep fitting together. Once the screen is accepted, the
 * caller's setup is filled from both.
 */
#include <algorithm>
#include <cmath>
#include <numbers>

#include "core/text/language.h"
#include "core/ui_clock.h"
#include "graph/batch2d.h"
#include "graph/fonts.h"
#include "graph/sprite.h"
#include "graph/text.h"
#include "menus/main/campaign.h"
#include "menus/menu_screen.h"
#include "ui/hud_skin.h"

namespace {

constexpr int BestResultText = 2879, LockedText = 2896, MostStars = 5;

void DrawStar(float x, float y, float radius, const Color& color) {
    constexpr int Corners = 10;
    auto corner = [&](int i) {
        // Corners alternate between the full radius and 0.4 of it, starting with a point straight
        // up. Corner 10 falls on corner 0, which closes the star without a special case.
        float angle = 2 * std::numbers::pi_v<float> * float(i) / Corners, reach = i % 2 ? 0.4f * radius : radius;
        return std::pair(x + reach * std::sin(angle), y - reach * std::cos(angle));
    };
    for (int i = 0; i < Corners; i++)
        BatchTriangle(x, y, corner(i).first, corner(i).second, corner(i + 1).first, corner(i + 1).second, color);
}

void DrawResult(Box row, int result) {
    constexpr int Size = 1;
    const char* label = GetUIString(BestResultText);
    DrawMenuText(row.TakeLeft(float(GetTextWidth(label, Size)), MenuUnits(16)), label, Size, PaletteSand);
    const float radius = float(GetFontLineHeight(Size)) / 2;
    // Centres lie 2.2 radii apart: with radius 10 they are at 10, 32 and 54. A result of 3 gives
    // three bright stars and two dim ones.
    for (int star = 0; star < MostStars; star++)
        DrawStar(row.x + radius * (1 + 2.2f * float(star)), row.y + row.height / 2, radius,
                 star < result ? PaletteSand : ScaledColor(PaletteFrame, 0.5f));
}

class ScenarioListScreen : public MenuScreen {
  public:
    // The list is a member with its own initializer, so it is already filled when the
    // constructor's body runs.
    ScenarioListScreen() { Select(FindLatestScenario(scenarios)); }

    const std::vector<ScenarioEntry> scenarios = ListScenarios();
    size_t scenario = 0, map = 0;

  private:
    void Select(size_t index);
    void SelectFirstOpenMap();
    void Draw() override;
    float DrawRows(Box area);
    void DrawMapRow(Box& area, size_t index);
    void DrawDescriptions(Box place) const;

    MenuScrollList m_list;
};

void ScenarioListScreen::Select(size_t index) {
    scenario = index;
    SelectFirstOpenMap();
}

void ScenarioListScreen::SelectFirstOpenMap() {
    // The constructor comes here even when there are no scenarios, so the index has to be checked
    // before it is used.
    map = scenario < scenarios.size() ? scenarios[scenario].FirstOpenMap() : 0;
}

void ScenarioListScreen::DrawMapRow(Box& area, size_t index) {
    constexpr int NameSize = 2;
    const MapInfoEntry& entry = scenarios[scenario].maps[index];
    const bool unlocked = scenarios[scenario].IsUnlocked(index);
    const float indent = MenuUnits(24), rim = MenuUnits(12), resultHeight = entry.result ? MenuUnits(36) : 0;
    // Measured at the width the name gets after the indent and both rims are taken off. With
    // another width the text could wrap into more lines than the row has room for.
    const float nameHeight = float(CountWrappedTextHeight(area.width - indent - 2 * rim, entry.name, NameSize));
    Box row = area.TakeTop(nameHeight + resultHeight + 2 * rim);
    row.TakeLeft(indent);
    // A locked map neither reacts to clicks nor counts as hovered; it explains itself in a tooltip
    // instead.
    const bool hovered = OnClick(unlocked && row.HasMouse(), ClickSound, [this, index] { map = index; });
    Tooltip(!unlocked && row.HasMouse(), LockedText);
    DrawMenuRowMark(row, hovered, index == map);
    row = row.Inset(rim);
    // The first match wins: a chosen map is white even if it has a result, and the mouse overrides
    // both.
    const Color color = hovered        ? PaletteHovered
                        : index == map ? PaletteWhite
                        : entry.result ? PaletteSand
                        : unlocked     ? PaletteText
                                       : MenuDisabledColor;
    DrawMenuParagraph(row.TakeTop(nameHeight), entry.name, NameSize, color);
    // Taking the name off the top has left just the strip that resultHeight added.
    if (entry.result) DrawResult(row, entry.result);
}

float ScenarioListScreen::DrawRows(Box area) {
    const float top = area.y;
    for (size_t index = 0; index < scenarios.size(); index++) {
        Box row = area.TakeTop(MenuUnits(72), MenuUnits(8));
        // Just one scenario is unfolded at a time. The others are single rows, and a click on one
        // moves the unfolding there.
        if (index != scenario) {
            ListRow(row, scenarios[index].name, 5, false, [this, index] { Select(index); });
            continue;
        }
        DrawMenuCaption(row, scenarios[index].name, 5);
        for (size_t i = 0; i < scenarios[index].maps.size(); i++) DrawMapRow(area, i);
        area.TakeTop(MenuUnits(12));
    }
    return area.y - top;
}

// Both texts shrink in turn until they fit.
void ScenarioListScreen::DrawDescriptions(Box place) const {
    constexpr int LargestSize = 5, SmallestSize = 2;
    const MapInfoEntry& entry = scenarios[scenario].maps[map];
    // A map without a description of its own shows its name as the task.
    const std::string &story = scenarios[scenario].description,
                      &task = entry.description.empty() ? entry.name : entry.description;
    const float gap = MenuUnits(32);
    auto heightOf = [&](const std::string& text, int face, int size) {
        // The text is measured in the face it will be drawn in, since the line breaks depend on
        // it.
        FontFaceScope scope(face);
        return float(CountWrappedTextHeight(place.width, text, size));
    };
    // The sizes go down in turn, story first: 5 and 5, 4 and 5, 4 and 4, until both are 2. At that
    // size the loop ends even if the texts still don't fit.
    int storySize = LargestSize, taskSize = LargestSize;
    while (taskSize > SmallestSize &&
           heightOf(story, FontItalic, storySize) + gap + heightOf(task, FontAlt, taskSize) >= place.height)
        (storySize == taskSize ? storySize : taskSize)--;

    FontFaceScope italic(FontItalic);
    place.TakeTop(DrawMenuParagraph(place, story, storySize, PaletteText), gap);
    SelectAltFont();
    DrawMenuParagraph(place, task, taskSize, PaletteTitle);
}

void ScenarioListScreen::Draw() {
    ActiveScreen = ScreenScenarios;
    const float listWidth = MenuUnits(600), gap = MenuUnits(32), margin = MenuScrollList::BarWidth() + MenuUnits(16);
    const float corner = float(GetSpriteWidth(SkinSpriteTable[Blue_Win_Back_Top_Left]));
    // The picture is 16 to 10, so a width of 800 gives a height of 500.
    const float pictureWidth = 2 * listWidth - margin - corner, pictureHeight = std::round(pictureWidth * 10 / 16);
    const float height = 2 * corner + 1.75f * pictureHeight + 3 * gap + MenuButtonHeight();
    // On a low screen the window stops at nine tenths of the height. The picture keeps its size,
    // so the box for the texts becomes smaller and their size drops.
    Box window = BeginWindow(3 * listWidth + 2 * margin, std::min(height, 0.9f * WholeScreen().height), {});
    AcceptCancelButtons(window);
    window = window.Inset(margin / 2, 0);
    // Leaves exactly the picture's width on the right once the gap is taken off too.
    Box list = window.TakeLeft(window.width - pictureWidth - gap, gap);
    DrawMenuInset(list);
    Scrolled(m_list, list.Inset(MenuUnits(8)), [this](Box area) { return DrawRows(area); });

    Box picture = window.TakeTop(pictureHeight, gap);
    // A map without a picture of its own borrows that of its scenario.
    LazyImage* own = scenarios[scenario].maps[map].image;
    DrawMenuInset(picture);
    DrawMenuImage(own ? own : scenarios[scenario].image, picture);
    DrawMenuInset(window);
    DrawDescriptions(window.Inset(MenuUnits(24)));
}

}  // namespace

bool RunScenarioListScreen(GameParameters& setup) {
    ScenarioListScreen screen;
    // Draw indexes the list without a check, so an empty one must be turned away before Run.
    if (screen.scenarios.empty() || !screen.Run()) return false;
    ChooseScenarioMap(setup, screen.scenarios[screen.scenario], screen.map);
    return true;
}
