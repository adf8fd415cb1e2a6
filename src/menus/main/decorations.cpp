/*
 * Draws what surrounds the buttons of the main menu: pictures named in a text file, logos,
 * version, link icon and the player's online profile. ReadAdditionalElements runs when the menu is
 * built and returns the pictures, while the wheel factors from the same file go into globals. The
 * drawing functions then run in each frame and work out their places anew from the screen and the
 * skin. The only state kept here is the avatar's image, made on first use and dropped by
 * ForgetPlayerAvatar.
 */
#include "menus/main/decorations.h"

#include <algorithm>
#include <cmath>

#include "core/text/definition_format.h"
#include "core/text/language.h"
#include "core/text/text_format.h"
#include "core/version.h"
#include "graph/color.h"
#include "graph/fonts.h"
#include "graph/lazy_image.h"
#include "graph/pixels.h"
#include "graph/sprite.h"
#include "hud/hud_input.h"
#include "net/own_account.h"
#include "online/leaderboard.h"
#include "online/player_rating.h"
#include "online/user_management.h"
#include "ui/event_pump.h"
#include "ui/hud_skin.h"
#include "ui/video_links.h"

namespace {

// Numbers of texts for GetUIString. The names of the ranks follow one another from FirstRankText,
// so level 3 has text 2990.
enum {
    RatingText = 2479,
    SignUpReasonText = 2481,
    SignUpText = 2482,
    NewVersionText = 2845,
    PlaceText = 2962,
    RankText = 2963,
    RankProgressText = 2964,
    FirstRankText = 2987,
};

// Null until DrawAvatar makes it from the pixels in PlayerAvatar.
LazyImage* Avatar = nullptr;

// The box lies at the origin; callers move it to where they need it.
Box NaturalSize(LazyImage* image, float scale = 1) {
    int width, height;
    GetLazyImageSize(image, width, height);
    return {0, 0, MenuUnits(float(width) * scale), MenuUnits(float(height) * scale)};
}

float AspectOf(LazyImage* image) {
    int width, height;
    GetLazyImageSize(image, width, height);
    return float(width) / float(height);
}

LazyImage* PublisherLogo() { return GetLazyImage("Images/VM/logo.jpg"); }

Box PublisherLogoRect() {
    Box logo = NaturalSize(PublisherLogo(), 0.75f);
    logo.x = WholeScreen().width - logo.width;
    return logo;
}

// Fills the global factors, not a result. The format is built once, at the first call.
void ReadScrollerBlock(Parser& reader) {
    static const DefinitionFormat<WheelFactors> format{
        {"TechTree", &WheelFactors::TechTree},
        {"ResearchQueue", &WheelFactors::ResearchQueue},
        {"AvailableUnits", &WheelFactors::AvailableUnits},
        {"ConstructionUnits", &WheelFactors::ConstructionUnits},
        {"ConstructionQueue", &WheelFactors::ConstructionQueue},
        {"InfoPanel", [](Parser& in, WheelFactors&) { in.ReadFloat(); }},
        {"General", [](Parser& in, WheelFactors&) { GeneralWheelFactor *= in.ReadFloat(); }},
        {"DestroyedCities", &WheelFactors::DestroyedCities},
    };
    format.Read(reader, HudWheelFactors);
}

// Goes on until something comes that it doesn't know. A file that is drawn in by a use directive
// adds to the same list.
void ReadElements(Parser& reader, std::vector<MenuDecoration>& decorations) {
    for (;;) {
        if (reader.MatchKeyword("Element"))
            decorations.insert(decorations.begin(),
                               {GetLazyImage(reader.ReadString()), reader.ReadFloat(), reader.ReadFloat()});
        else if (reader.MatchKeyword("Scroller"))
            ReadScrollerBlock(reader);
        else if (std::unique_ptr<Parser> used = reader.ReadUseDirective())
            ReadElements(*used, decorations);
        else
            return;
    }
}

void DrawAvatar(const Box& place) {
    if (PlayerAvatar.pixels.empty()) return;
    if (!Avatar) {
        Pixels pixels(PlayerAvatar.width, PlayerAvatar.height);
        pixels.data = PlayerAvatar.pixels;
        // The size is part of the name, as in "#abstract#64#64#avatar".
        Avatar = GetLazyImage(FormatText("#abstract#%d#%d#avatar", pixels.width, pixels.height));
        PaintLazyImage(Avatar, std::move(pixels));
    }
    DrawMenuImage(Avatar, place);
}

void DrawRankProgress(Box place, int level) {
    // The goal is the distance between two thresholds. At the highest level both are the same, so
    // it is 0 and no bar is drawn.
    int start = GetRankThreshold(level), goal = GetRankThreshold(std::min(level + 1, RankLevelCount - 1)) - start;
    if (goal <= 0) return;
    // With thresholds of 100 and 250, 160 points show as 60 of 150 and fill 0.4 of the bar.
    int points = GetRankPoints() - start;
    Box frame = place.TakeBottom(MenuUnits(18));
    DrawMenuText(place, FormatText(GetUIString(RankProgressText), points, goal), 1, PaletteSand);
    FillMenuRect(frame, PaletteFrame);
    FillMenuRect(frame.Inset(1), PaletteInk);
    Box fill = frame.Inset(MenuUnits(4));
    // Only the bar is held within its frame; the text above shows the points as they are.
    fill.width *= std::clamp(float(points) / float(goal), 0.0f, 1.0f);
    FillMenuRect(fill, PaletteSand);
}

void DrawProfile(Box panel) {
    constexpr int LargeSize = 7, SmallSize = 4;
    const float largeLine = float(GetFontLineHeight(LargeSize)), smallLine = float(GetFontLineHeight(SmallSize));
    // Must be cut off before the avatar, since it is a third of the whole panel's width.
    Box standing = panel.TakeRight(panel.width / 3, MenuUnits(20));
    DrawAvatar(panel.TakeLeft(panel.height, MenuUnits(32)));

    int level = GetRankLevel();
    DrawMenuText(panel.TakeTop(largeLine), OnlinePlayerName, LargeSize, PaletteTitle);
    DrawMenuText(panel.TakeTop(smallLine), FormatText(GetUIString(RankText), GetUIString(FirstRankText + level)),
                 SmallSize, PaletteText);
    DrawRankProgress(panel, level);

    DrawMenuText(standing.TakeTop(largeLine),
                 FormatText("%s %d", GetUIString(RatingText), GetPlayerRating() + ShownRatingBase), LargeSize,
                 PaletteText);
    // A negative place means that there is none to show, and the line is left out.
    if (int place = GetOwnLeaderboardRank(); place >= 0)
        DrawMenuText(standing.TakeTop(smallLine), FormatText(GetUIString(PlaceText), place), SmallSize, PaletteSand);
}

}  // namespace

std::vector<MenuDecoration> ReadAdditionalElements() {
    // Old values must go before reading, as the file need not name every factor and may not open
    // at all.
    HudWheelFactors = {};
    GeneralWheelFactor = 1;
    std::vector<MenuDecoration> decorations;
    if (Parser reader; reader.OpenFile("AdditionalElements.txt")) ReadElements(reader, decorations);
    return decorations;
}

void DrawMenuDecorations(const std::vector<MenuDecoration>& decorations) {
    for (const MenuDecoration& decoration : decorations) {
        Box place = NaturalSize(decoration.image);
        // Places the picture's left edge, not its middle: on a screen 1600 wide, an x of -0.25
        // gives 400.
        place.x = (decoration.x + 0.5f) * WholeScreen().width;
        place.y = (decoration.y + 0.5f) * WholeScreen().height;
        DrawMenuImage(decoration.image, place);
    }
}

void DrawPublisherLogos(int frameCount) {
    constexpr int FadeFrames = 90;
    Box place = PublisherLogoRect();
    DrawMenuImage(PublisherLogo(), place);
    if (frameCount < FadeFrames) return;
    LazyImage* companion = GetLazyImage("Images/VM/companion.png");
    place.width = place.height * AspectOf(companion);
    place.x -= place.width;
    // Runs from 0 to 1 over the 90 frames after the first 90. Squaring makes the start gentle: at
    // frame 135 it is 0.5, which shows a quarter.
    float shown = std::min(1.0f, float(frameCount - FadeFrames) / FadeFrames);
    DrawMenuImage(companion, place, ScaledColor(PaletteWhite, shown * shown));
}

void DrawVersionText() {
    constexpr int Size = 1;
    std::string text = VersionText;
    if (LatestVersionText > text) text += FormatText("    %s %s", GetUIString(NewVersionText), LatestVersionText);
    Box line = WholeScreen().Inset(MenuUnits(16), MenuUnits(8)).TakeBottom(float(GetFontLineHeight(Size)));
    DrawMenuText(line, text, Size, PaletteDim, TextAlign::Right);
}

// Without a link nothing is drawn and the result is false, so the caller's click never opens an
// empty address.
bool DrawLinkIcon() {
    if (VideoLinks[0].empty()) return false;
    LazyImage* icon = GetLazyImage("Images/link.png");
    float width = MenuUnits(256);
    // Keeps three widths of the first logo free at the right, where DrawPublisherLogos draws.
    Box place{WholeScreen().width - 3 * PublisherLogoRect().width - width, 0, width, width / AspectOf(icon)};
    DrawMenuImage(icon, place, ScaledColor(PaletteWhite, place.HasMouse() ? 1 : 0.65f));
    return place.HasMouse();
}

Box GetAboutButtonRect() {
    const AtlasSprite* look = SkinSpriteTable[Start_Button_Small];
    return {MenuUnits(16), MenuUnits(16), float(GetSpriteWidth(look)), float(GetSpriteHeight(look))};
}

Box GetPlayerPanelRect() {
    const SkinOffset margin = SkinOffsetTable[Start_Name], size = SkinOffsetTable[Start_Menu_Back];
    // Hangs below the about button, so a skin with a taller button moves the panel, and the mods
    // panel under it, down.
    return {MenuUnits(float(margin.x)), GetAboutButtonRect().Bottom() + MenuUnits(float(margin.y)),
            MenuUnits(float(size.x + 96)), MenuUnits(float(size.y))};
}

void DrawPlayerPanel() {
    if (IsOnlineProfileAvailable()) {
        Box panel = GetPlayerPanelRect();
        DrawSpriteSized(SkinSpriteTable[Start_Menu_Back], panel.x, panel.y, panel.width, panel.height);
        DrawProfile(panel.Inset(std::round(0.15f * panel.height), std::round(0.125f * panel.height)));
    } else if (!IsProfileUnavailable()) {
        DrawMenuText(WholeScreen().TakeBottom(MenuUnits(120)),
                     FormatText("%s %s", GetUIString(SignUpText), GetUIString(SignUpReasonText)), 4, PaletteText,
                     TextAlign::Centre);
    }
}

// Needed when the picture changes, because DrawAvatar otherwise keeps using the image it has made.
void ForgetPlayerAvatar() { Avatar = nullptr; }
