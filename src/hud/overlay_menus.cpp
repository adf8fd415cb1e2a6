// The menus that rise from the buttons of the territories and of the ranges while these are switched on.
#include <algorithm>

#include "core/files/settings.h"
#include "core/text/language.h"
#include "graph/fonts.h"
#include "hud/hud_parts.h"
#include "menus/tutorial/tutorial.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "ui/skin_frame.h"

using namespace hudkit;

namespace {

constexpr int FirstOverlayText = 3030;
constexpr int FirstOverlayEntry = MaxPlayers;  // the entries before it are players
constexpr int FirstCoverageText = 2373, CoverageCount = 12, AlliesText = 2302, AllSelectedText = 3409;
constexpr int AlliesEntry = CoverageCount, AllSelectedEntry = CoverageCount + 1;

struct MenuRow {
    int entry;
    int icon;
    int text;
    bool on;
};

float GetIconSide() { return SkinHeight(Overlay_Production); }
float GetRowPitch() { return 1.25f * GetIconSide(); }

// Rows from the bottom up, above room for something else.
class RisingMenu {
  public:
    RisingMenu(const Box& owner, const std::vector<MenuRow>& rows, float footWidth, float footHeight) : button(owner) {
        float width = footWidth;
        for (const MenuRow& row : rows)
            width = std::max(width, 1.5f * GetIconSide() + TextWidth(GetUIString(row.text), 2));
        const float height = GetRowPitch() * float(rows.size()) + footHeight;
        box = {std::min(button.CentreX() - GetIconSide() / 2, ScreenWidth() - Sx(48) - width),
               button.y - Sy(64) - height, width, height};
        FinishLayer();
        overFrame = DrawWindowFrame(box.x, box.y, box.width, box.height);
        Box place{box.x, box.Bottom() - footHeight, box.width, GetRowPitch()};
        for (const MenuRow& row : rows) {
            place.y -= place.height;
            DrawRow(row, place);
        }
    }

    bool HoldsMouse() const {
        return overFrame || Box{button.x, box.y, button.width, button.Bottom() - box.y}.HasMouse();
    }

    Box box;
    int hovered = -1;

  private:
    void DrawRow(const MenuRow& row, const Box& place) {
        if (place.HasMouse()) hovered = row.entry;
        PaintCentred(row.icon, {place.x, place.y, GetIconSide(), place.height}, Faded(row.on ? 1 : 0.85f));
        Write(place.x + 1.5f * GetIconSide(), place.CentreY() - LineHeight(2) / 2, GetUIString(row.text), 2,
              place.HasMouse() ? PaletteHovered
              : row.on         ? PaletteText
                               : PaletteDim);
    }

    Box button;
    bool overFrame = false;
};

// Gives the player under the mouse, or -1.
int DrawPlayerSquares(const Box& foot, float pitch) {
    int hovered = -1;
    Box cell{foot.CentreX() - pitch * float(CountActivePlayers()) / 2, foot.Bottom() - pitch, pitch, pitch};
    for (int player = 0; player < PlayerCount; player++) {
        if (!PlayerTable[player].Active) continue;
        const bool shown = CurrentMap->DrawOwnershipOverlay >> player & 1;
        Paint(Main2_PureWhite, cell.Scaled(2.f / 3), ScaledColor(PlayerTable[player].CurrentColor, shown ? 1 : 0.25f));
        if (cell.HasMouse()) hovered = player;
        cell.x += pitch;
    }
    if (hovered >= 0) Write(foot.CentreX(), foot.y, NameOf(PlayerTable[hovered]), 2, PaletteTitle, Centre);
    return hovered;
}

}  // namespace

bool DrawOwnershipMenu(GameHud& hud, const Box& button) {
    FontFaceScope face(FontCondensed);
    std::vector<MenuRow> rows;
    for (int mode = 0; mode < MapOverlays; mode++)
        rows.push_back({FirstOverlayEntry + mode, Overlay_Production + mode, FirstOverlayText + mode,
                        mode == CurrentMap->DrawOverlayType});
    const float pitch = Sx(36), footHeight = pitch + LineHeight(2);
    const RisingMenu menu(button, rows, pitch * float(CountActivePlayers()), footHeight);
    hud.hoveredMenuEntry = menu.hovered;
    if (CurrentMap->DrawOverlayType != TerrainOverlay) {
        const Box foot{menu.box.x, menu.box.Bottom() - footHeight, menu.box.width, footHeight};
        hud.hoveredMenuEntry = std::max(menu.hovered, DrawPlayerSquares(foot, pitch));
    }
    return menu.HoldsMouse();
}

void HandleOwnershipClick(int entry) {
    MapStruct& map = *CurrentMap;
    if (entry < 0) {
        map.DrawOwnershipOverlay ^= OverlayViewBit;
        return Play(map.DrawOwnershipOverlay & OverlayViewBit ? OverlaySound : ClickSound);
    }
    Play(MenuEntrySound);
    if (entry < FirstOverlayEntry)
        map.DrawOwnershipOverlay ^= 1u << entry;
    else
        map.DrawOverlayType = entry - FirstOverlayEntry;
}

bool DrawCoveragePopup(GameHud& hud, const Box& button) {
    FontFaceScope face(FontCondensed);
    std::vector<MenuRow> rows;
    for (int layer = 0; layer < CoverageCount; layer++) {
        const bool on = CurrentMap->CoverageBitScale >> layer & 1;
        rows.push_back({layer, (on ? Coverage_Jammers : Coverage_Jammers_Grey) + layer, FirstCoverageText + layer, on});
    }
    auto addSwitch = [&](int entry, int text, bool on) {
        rows.push_back({entry, on ? Main2_CheckboxPressed : Main2_CheckboxEmpty, text, on});
    };
    addSwitch(AlliesEntry, AlliesText, CurrentMap->DrawRadarCoverageForAllies);
    addSwitch(AllSelectedEntry, AllSelectedText, ShowRangesForAllSelectedUnits);
    const RisingMenu menu(button, rows, 0, 0);
    hud.hoveredMenuEntry = menu.hovered;
    return menu.HoldsMouse();
}

void HandleCoverageClick(int entry) {
    MapStruct& map = *CurrentMap;
    if (entry < 0)
        map.DrawRadarCoverage = !map.DrawRadarCoverage;
    else if (entry == AllSelectedEntry)
        ShowRangesForAllSelectedUnits = !ShowRangesForAllSelectedUnits;
    else if (entry == AlliesEntry)
        map.DrawRadarCoverageForAllies = !map.DrawRadarCoverageForAllies;
    else
        map.CoverageBitScale ^= 1 << entry;
    Play(entry >= 0 ? MenuEntrySound : map.DrawRadarCoverage ? CoverageSound : ClickSound);
    RaiseTutorialEvent("RADAR COVERAGE");
}
