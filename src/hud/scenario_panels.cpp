// What a scenario tells its player: the objectives, the briefing, and its last words.
#include <algorithm>

#include "core/text/language.h"
#include "core/text/text_format.h"
#include "core/text/tick_text.h"
#include "graph/batch2d.h"
#include "graph/fonts.h"
#include "graph/sprite.h"
#include "hud/hud.h"
#include "hud/hud_parts.h"
#include "hud/score_panel.h"
#include "session/game_speed_table.h"
#include "state/map/map_struct.h"
#include "state/world_state.h"
#include "ui/label_button.h"
#include "ui/skin_frame.h"
#include "ui/texts.h"
#include "warplan/view/plan_panels.h"
#include "world/scenario_info.h"

using namespace hudkit;

namespace {

// Lays out and draws the objectives panel at the right edge, the window with the briefing or an
// outcome, and the full-screen pages after the final success. Panel and window run the same layout
// code twice, first to learn the height and then to draw in the box made from it. TextColumn
// carries this: every addition lengthens its box, whether or not it draws. On a map without a
// scenario the right edge goes to the score panel. Hover results are left in the hud.
enum { ObjectivesText = 2880, FurtherObjectivesText = 2881, TimeLeftText = 3300 };

// A negative id means that the slide brings its own text.
std::string GetText(const ScenarioSlide& slide) { return slide.TextId >= 0 ? GetUIString(slide.TextId) : slide.Text; }

// Before time runs nothing is decided, though an objective to keep something stands completed from the start.
Color GetObjectiveColour(const ScenarioMission& mission) {
    constexpr Color StatusColours[] = {PaletteText, PaletteGood, WarColour};
    // The status picks the colour: 0 plain, 1 good, 2 the colour of war. Values beyond these are
    // pulled to the nearest end, so they cannot index past the array.
    return displayWorld->tick == 0 ? PaletteText : StatusColours[std::clamp(mission.Status, 0, 2)];
}

// Texts one below the other, which are measured before they are drawn.
struct TextColumn {
    Box box;  // grows downwards
    bool draw;

    void AddText(std::string_view text, const Color& color, Align align = Left) {
        // Both branches must use the same width and font size, or the frame measured in the first
        // pass would not fit the text drawn in the second.
        box.height += draw ? WriteWrapped(box.x, box.Bottom(), box.width, text, 2, color, align)
                           : WrappedHeight(box.width, text, 2);
    }

    void AddHeading(int text) {
        // The bar sticks out 13 units on either side of the text, so whoever places a column has
        // to leave that margin.
        const Box bar{box.x - Sx(13), box.Bottom(), box.width + Sx(26), 1.5f * LineHeight(3)};
        if (draw) {
            DrawTitleBarFitted(bar.x, bar.y, bar.width, bar.height);
            WriteCentred(bar, GetUIString(text), 3, PaletteTitle);
        }
        box.height += bar.height + Sy(12);
    }

    void AddProgress(const ScenarioMission& mission) {
        // A goal of 1 is simply done or not done, so it gets no counter. For a decreasing mission
        // the goal is the drop wanted: from a Value of 10 down to 4 reads as 6.
        if (mission.ValueToComplete != 1)
            AddText(FormatText("%d / %d", mission.CurrentCompletion,
                               mission.Decreasing ? mission.Value - mission.ValueToComplete : mission.ValueToComplete),
                    PaletteSand, Right);
        // Timer is the tick at which time runs out, not a duration: 500 at tick 380 leaves 120. A
        // Timer of 0 gives nothing positive and therefore no line.
        if (const int64_t left = mission.Timer - displayWorld->tick; left > 0 && mission.Status == MissionRunning)
            AddText(FormatText("%s: %s", GetUIString(TimeLeftText), FormatWait(left, false)), PaletteWarning, Right);
    }

    void AddObjectives(int heading, const MissionList& missions, bool withProgress) {
        // True for an empty list as well, so no heading is left standing over nothing.
        if (std::ranges::all_of(missions, &ScenarioMission::Hidden)) return;
        AddHeading(heading);
        for (const ScenarioMission& mission : missions) {
            if (mission.Hidden) continue;
            // Without a text id the mission's name serves as the key for the translation.
            AddText(mission.TextId >= 0 ? GetUIString(mission.TextId) : TranslateKeyedText(mission.Name.c_str()),
                    GetObjectiveColour(mission));
            if (withProgress) AddProgress(mission);
            box.height += LineHeight(2) / 3;
        }
    }
};

// Gives the height used. The height of the given box is ignored, which is why the measuring call
// can leave it out.
float LayOutObjectives(const ScenarioInfo& scenario, const Box& box, bool draw) {
    TextColumn column{{box.x, box.y, box.width, 0}, draw};
    column.AddObjectives(ObjectivesText, scenario.PrimaryMissions, true);
    column.AddObjectives(FurtherObjectivesText, scenario.SecondaryMissions, true);
    if (scenario.DrawPopulationBitscale) column.AddHeading(PopulationText);
    for (int player = 0; player < PlayerCount; player++)
        if (scenario.DrawPopulationBitscale.Has(player))
            column.AddText(FormatText("%s: %d%%", NameOf(PlayerTable[player]), GetPopulationPercent(player)),
                           PaletteText);
    return column.box.height;
}

void DrawObjectivesPanel(GameHud& hud, const ScenarioInfo& scenario) {
    FontFaceScope face(FontCondensed);
    // Position has no influence on the height, so the first pass runs at the origin.
    const float width = Sx(480), height = LayOutObjectives(scenario, {0, 0, width}, false);
    // Returns before PlaceRightPanel, so that an empty panel leaves the hud's record of the place
    // untouched.
    if (height <= 0) return;
    const Box box = PlaceRightPanel(hud, width, height);
    FinishLayer();
    // The frame call stands first because && stops at the first false term: behind the others, the
    // frame would vanish whenever a plan is open or there is no local player.
    hud.objectivesHovered = DrawAccentFrame(box.x, box.y, box.width, box.height) && !IsPlanOpen() && LocalPlayer >= 0;
    LayOutObjectives(scenario, box, true);
}

// Without its button. Gives the height.
float LayOutBriefing(const ScenarioInfo& scenario, const ScenarioSlide& slide, const Box& box, bool draw) {
    const AtlasSprite picture{slide.Image};
    const bool hasPicture = !slide.ImageName.empty();
    // Nine sixteenths of the width, so 720 wide makes 405 high. The space depends on the image's
    // name, and with no name the frame has no height.
    const Box frame{box.x, box.y, box.width, hasPicture ? 0.5625f * box.width : 0};
    if (draw && hasPicture) {
        DrawInsetFrame(frame.x, frame.y, frame.width, frame.height, 0.5f);
        PaintFitted(&picture, frame);
    }
    TextColumn text{{box.x, frame.Bottom() + Sy(24), box.width, 0}, draw};
    text.AddText(GetText(slide), PaletteText, Centre);

    const float top = text.box.Bottom() + Sy(24), width = 0.45f * box.width;
    // Two columns of 45% each stand side by side, moved in by the 13 units their heading bars
    // stick out.
    TextColumn first{{box.x + Sx(13), top, width, 0}, draw},
        second{{box.Right() - Sx(13) - width, top, width, 0}, draw};
    first.AddObjectives(ObjectivesText, scenario.PrimaryMissions, false);
    second.AddObjectives(FurtherObjectivesText, scenario.SecondaryMissions, false);
    // The longer column decides. Bottoms are screen positions, so box.y is taken off to give a
    // height.
    return std::max(first.box.Bottom(), second.box.Bottom()) - box.y;
}

// After the last page the game is left.
void DrawSlideShow(GameHud& hud, const ScenarioInfo& scenario) {
    constexpr int Size = 7;
    int& page = hud.results.slidePage;
    // Page 1 is the outcome OutcomeFinalSuccess and later pages are the outcomes after it. The
    // first one without text, or the end of the array, ends the show, and page 0 does not exist.
    auto getSlide = [&](int number) -> const ScenarioSlide* {
        const int outcome = OutcomeFinalSuccess + number - 1;
        const bool exists =
            number > 0 && outcome < ScenarioOutcomeCount && !GetText(scenario.Outcomes[outcome]).empty();
        return exists ? &scenario.Outcomes[outcome] : nullptr;
    };
    // The page number lives in the hud between frames and counts from 1, so a starting value of 0
    // is raised here.
    page = std::max(page, 1);
    hud.briefingHovered = true;
    if (!getSlide(page)) LeaveGameRequested = true;
    // Once past the end the previous page is drawn again, so the screen keeps its picture while
    // the request to leave is pending. If even page 1 has no text there is nothing to fall back
    // on, and nothing is drawn.
    const ScenarioSlide* slide = getSlide(page) ? getSlide(page) : getSlide(page - 1);
    if (!slide) return;

    FinishLayer();
    const AtlasSprite picture{slide->Image};
    const Box place = FitSprite(&picture, WholeScreen());
    const std::string text = GetText(*slide);
    const Box words = place.Resized(0.65f * place.width, WrappedHeight(0.65f * place.width, text, Size));
    Fill(WholeScreen(), PaletteBlack);
    // A slide without a picture shows its words on the black fill alone.
    if (slide->Image) Paint(&picture, place);
    BatchRoundedRect(words.x - Sx(64), words.y - Sx(64), words.Right() + Sx(64), words.Bottom() + Sx(64), Sx(64),
                     {0.025f, 0.025f, 0.025f, 0.5f});
    WriteWrapped(words.x, words.y, words.width, text, Size, PaletteTitle, Centre);
}

}  // namespace

void DrawRightPanel(GameHud& hud) {
    if (CurrentMap->ScenarioInfo)
        DrawObjectivesPanel(hud, *CurrentMap->ScenarioInfo);
    else
        DrawScorePanel(hud);
}

// Needs a map with a scenario, as its info is used at once. The final success branches off to the
// slide show, which sets briefingHovered itself but neither briefingShown nor continueHovered.
void DrawBriefingPopup(GameHud& hud, bool outcome) {
    ScenarioInfo& scenario = *CurrentMap->ScenarioInfo;
    // The result is used as an index into Outcomes, so it is held between 0 and
    // OutcomeFinalSuccess.
    const int state = std::clamp(scenario.GetMissionState(), 0, int(OutcomeFinalSuccess));
    if (outcome && state == OutcomeFinalSuccess) return DrawSlideShow(hud, scenario);
    const ScenarioSlide& slide = outcome ? scenario.Outcomes[state] : scenario.Briefing;

    const float width = ScreenHeight() * 2 / 3, buttonHeight = SkinHeight(Main2_Button_Left);
    // The layout leaves out the button, so its height and a gap are added here; the button is
    // later set against the bottom of the box.
    Box box =
        WholeScreen().Resized(width, LayOutBriefing(scenario, slide, {0, 0, width}, false) + Sy(24) + buttonHeight);
    // An outcome sits 32 units below the centre and a briefing 64 above it: from a y of 300 they
    // go to 332 and 236. Tall windows still start at least 40 from the top.
    box.y = std::max(box.y - (outcome ? -Sy(32) : Sy(64)), Sy(40));
    FinishLayer();
    hud.briefingShown = true;
    hud.briefingHovered = DrawWindowFrame(box.x, box.y, box.width, box.height);
    LayOutBriefing(scenario, slide, box, true);
    // Set by the button when the mouse is on it; the 0 stands for no button.
    int hovered = 0;
    DrawMenuButton(box.CentreX() - Sx(150), box.Bottom() - buttonHeight, Sx(300), OkText, false, hovered);
    hud.continueHovered = hovered != 0;
}
