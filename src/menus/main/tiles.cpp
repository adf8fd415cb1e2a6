#include "menus/main/tiles.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "core/text/language.h"
#include "core/ui_clock.h"
#include "graph/batch2d.h"
#include "graph/fonts.h"
#include "graph/lazy_image.h"
#include "graph/shader.h"
#include "graph/text.h"
#include "menus/save_slots.h"
#include "menus/screen_parts.h"
#include "online/multiplayer.h"
#include "online/tournament_games.h"
#include "online/user_management.h"
#include "session/game_modes.h"
#include "ui/hud_skin.h"
#include "ui/label_button.h"
#include "ui/skin_frame.h"
#include "ui/texts.h"

namespace {

constexpr int SinglePlayerTitle = 3341;

struct Tile {
    int name, description;
    const char* image;
};
constexpr Tile Standoff{StandoffMode, 3347, "Images/VM/Standoff.png"};
constexpr Tile Conquest{ConquestMode, 3348, "Images/VM/Conquest.png"};
constexpr Tile Blitz{BlitzMode, 3346, "Images/VM/Blitz.png"};
constexpr Tile Campaign{CampaignMode, 3349, "Images/VM/Campaign.png"};
constexpr Tile Search{FindGameTile, 3354, "Images/VM/find_game.png"};
constexpr Tile HostGame{HostGameTile, 3355, "Images/VM/multiplayer.png"};

// Column -1 or 1; row -1, 0 or 1.
Box PlaceTile(int column, int row) {
    float height = MenuUnits(585), width = std::round(1.618f * height);
    Box place = WholeScreen().Centred(width, height);
    place.x += std::round(float(column) * 1.15f * width / 2);
    place.y += std::round(float(row) * 1.1f * height / 2);
    return place;
}

void DrawTilePicture(const Tile& tile, const Box& place, bool lit) {
    Box card = place.Inset(-MenuUnits(24));  // the picture stays inside the cut corner
    DrawWindowFrame(card.x, card.y, card.width, card.height, 1);
    LazyImage* image = GetLazyImage(tile.image);
    if (lit) {
        DrawMenuImage(image, place);
        return FillMenuRect(Box(place).TakeBottom(MenuUnits(6)), PaletteHovered);
    }
    ShaderScope grey(ShaderSet.grayscale);
    SetShaderUniform("tint", PaletteText);
    SetShaderUniform("alpha_mult", 1.0f);
    DrawMenuImage(image, place);
}

// The words stand on a shade that rises from the tile's lower edge.
void DrawTileWords(const Tile& tile, const Box& place, bool lit, bool described) {
    constexpr int DescriptionSize = 5;
    const int nameSize = described ? 9 : 8;
    Box words = place.Inset(MenuUnits(described ? 40 : 24));
    BatchGradientRectVertical(place.x, place.y + 0.4f * place.height, place.Right(),
                              place.Bottom() - (lit ? MenuUnits(6) : 0), PaletteClear, Rgb(0, 0, 0, 215));
    FlushSpriteBatch();
    if (described)
        DrawMenuParagraph(words.TakeBottom(2 * float(GetFontLineHeight(DescriptionSize)), MenuUnits(8)),
                          GetUIString(tile.description), DescriptionSize, lit ? PaletteText : PaletteDim);
    FontFaceScope bold(FontBold);
    DrawMenuText(words.TakeBottom(float(GetFontLineHeight(nameSize))), GetUIString(tile.name), nameSize,
                 lit ? PaletteTitle : PaletteText);
}

void DrawTile(const Tile& tile, const Box& place, int& hovered) {
    if (place.HasMouse()) hovered = tile.name;
    DrawTilePicture(tile, place, place.HasMouse());
    DrawTileWords(tile, place, place.HasMouse(), true);
}

void DrawModeFan(float progress, int& hovered) {
    const Box whole = PlaceTile(1, 0);
    const float opened = std::pow(progress, 0.25f), scale = 0.65f * opened;
    float step = -1;
    for (const Tile& tile : {Blitz, Standoff, Conquest}) {
        Box place = whole.Centred(std::round(scale * whole.width), std::round(scale * whole.height));
        place.x = whole.x;
        place.y += std::round(opened * opened * step++ * 1.15f * place.height);
        bool lit = progress == 1 && place.HasMouse();
        if (lit) hovered = tile.name;
        DrawTilePicture(tile, place, lit);
        DrawTileWords(tile, place, lit, false);
        FinishLayer();
    }
}

void DrawPageTitle(int text) {
    FontFaceScope bold(FontBold);
    DrawMenuText(WholeScreen().TakeTop(PlaceTile(0, -1).y), GetUIString(text), 10, PaletteTitle, TextAlign::Centre);
}

void DrawPageButtons(const std::vector<int>& texts, int& hovered) {
    const float width = MenuUnits(480), gap = MenuUnits(32);
    Box row =
        WholeScreen().TakeBottom(PlaceTile(0, -1).y).Centred(float(texts.size()) * (width + gap) - gap, MenuUnits(96));
    for (int text : texts) {
        Box place = row.TakeLeft(width, gap);
        DrawLabelButton(place.x, place.y, place.width, text, Main2_Button_Left, Message_Button_Blue_Left, hovered, 7,
                        place.height / std::max(1.0f, MenuButtonHeight()));
    }
}

}  // namespace

float ModeFan::Progress() const {
    constexpr float Nanoseconds = 2.5e8f;
    return m_open ? std::min(1.0f, float(SteadyClockNow() - m_openedAt) / Nanoseconds) : 0;
}

int DrawSinglePlayerTiles() {
    ActiveScreen = ScreenSinglePlayerTiles;
    int hovered = -1;
    DrawTile(Standoff, PlaceTile(-1, -1), hovered);
    DrawTile(Conquest, PlaceTile(1, -1), hovered);
    DrawTile(Blitz, PlaceTile(-1, 1), hovered);
    DrawTile(Campaign, PlaceTile(1, 1), hovered);
    DrawPageTitle(SinglePlayerTitle);
    DrawPageButtons({BackText}, hovered);
    return hovered;
}

int DrawMultiplayerTiles(const ModeFan& fan) {
    ActiveScreen = ScreenMultiplayerTiles;
    int hovered = -1;
    DrawTile(Search, PlaceTile(-1, 0), hovered);
    if (float progress = fan.Progress(); progress > 0)
        DrawModeFan(progress, hovered);
    else
        DrawTile(HostGame, PlaceTile(1, 0), hovered);
    DrawPageTitle(MultiplayerText);

    std::vector<int> buttons;
    if (HasCurrentTournament()) buttons.push_back(TournamentTile);
    if (IsOnlineLoggedIn()) buttons.push_back(LeaderboardTile);
    buttons.push_back(BackText);
    if (ExistingSaves.HasMultiSaves) buttons.push_back(LoadNetworkGameTile);
    if (IsReconnectAvailable()) buttons.push_back(ReconnectTile);
    DrawPageButtons(buttons, hovered);
    return hovered;
}
