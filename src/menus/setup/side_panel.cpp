#include <algorithm>
#include <cmath>

#include <allegro5/keycodes.h>

#include "core/text/language.h"
#include "core/text/text.h"
#include "graph/color.h"
#include "graph/fonts.h"
#include "graph/lazy_image.h"
#include "menus/setup/preview.h"
#include "menus/setup/side_widgets.h"
#include "menus/setup/summary.h"
#include "menus/setup/texts.h"
#include "menus/setup/type_pictures.h"
#include "net/network_session.h"
#include "online/room_messages.h"
#include "players/economy/statistics.h"
#include "players/portraits.h"
#include "session/distribution.h"
#include "ui/input.h"
#include "ui/label_button.h"
#include "ui/texts.h"
#include "ui/tooltip.h"

namespace {

enum { SidePanelRegionsText = 3254, CitiesText = 3255, NoForcesText = 3256, ChooseLeaderText = 3257 };
constexpr float PortraitShape = 368.0f / 512;

void DrawLeader(SetupScreenState& state, Box place, const Player& player) {
    DrawPortrait(player, place.x, place.y, place.width, place.height, true);
    if (!player.Portrait) DrawMenuImage(GetLazyImage("Images/Missing_Portrait.png"), place);
    state.portraitHovered = !state.portraitChooser && place.HasMouse();
    if (!state.portraitHovered) return;
    Box band = place.TakeTop(MenuUnits(64));
    FillMenuRect(band, Rgb(0, 0, 0, 190));
    DrawMenuText(band, GetUIString(ChooseLeaderText), 3, PaletteHovered, TextAlign::Centre);
}

// With which the nation begins.
int64_t CountPeople(const GameParameters& setup, const MapStatistics& sums, int side) {
    if (!setup.EqualizePopulation || sums.population[side] == 0) return sums.population[side];
    int64_t people = 0, nations = 0;
    for (int other = 0; other < PlayerCount; other++)
        if (PlayerTable[other].Active && sums.population[other] > 0) {
            people += sums.population[other];
            nations++;
        }
    return nations > 0 ? people / nations : 0;
}

void DrawSideFigures(Box& column, const GameParameters& setup, int side) {
    constexpr int Size = 3;
    const MapStatistics sums = SumMapStatistics(setup.Regions);
    auto line = [&](int label, std::string_view value) {
        column.TakeTop(DrawSetupSummaryLine(column.x, column.y, label, value, Size));
    };
    line(SidePanelRegionsText, std::to_string(sums.regions[side]));
    line(CitiesText, std::to_string(sums.cities[side]));
    line(ProductionText, FormatSetupPercent(setup.EqualizeGDP ? 1 : sums.economy[side]));
    line(PopulationText, FormatThousands(CountPeople(setup, sums, side)));
    column.TakeTop(MenuUnits(20));
    line(PointsLeftText, std::to_string(ShownPoints(setup.TotalPointsToDistribute - WorkingDistributionCost(setup))));
}

// Gives its height; `hoveredName` becomes the name of what the mouse is over.
float DrawPurchaseSummary(Box area, const DistributionLists& lists, int side, std::string_view& hoveredName) {
    const float top = area.y;
    SlotGrid forces(area, MenuUnits(96));
    auto drawForce = [&](const auto* type, int count) {
        if (!type || count <= 0) return;
        Box slot = forces.Next();
        DrawTypeSlot(slot, *type, side, count, slot.HasMouse());
        if (slot.HasMouse()) hoveredName = GetShownName(*type);
    };
    for (const UnitTypeCountNode& entry : lists.units) drawForce(entry.type, entry.count);
    for (const MissileLoadEntry& entry : lists.missiles) drawForce(entry.type, entry.Count);
    if (area.TakeTop(forces.Height()).height == 0)
        DrawMenuText(area.TakeTop(MenuUnits(96)), GetUIString(NoForcesText), 4, PaletteDim, TextAlign::Centre);
    if (lists.technologies.empty()) return area.y - top;

    DrawMenuSeparator(area.TakeTop(MenuUnits(4), MenuUnits(16)));
    SlotGrid research(area, MenuUnits(68));
    for (const TechnologyLink& link : lists.technologies) {
        Box slot = research.Next();
        DrawTypeSlot(slot, *link.technology, slot.HasMouse());
        if (slot.HasMouse()) hoveredName = link.technology->localizedName;
    }
    return area.y - top + research.Height();
}

bool IsUsedByAnotherPlayer(const LazyImage* portrait, int side) {
    for (int other = 0; other < PlayerCount; other++)
        if (const Player& player = PlayerTable[other];
            other != side && player.Active && !player.AI && player.Portrait == portrait)
            return true;
    return false;
}

}  // namespace

void DrawSidePanel(SetupScreenState& state, int side) {
    state.hoveredEditButton = -1;
    state.portraitHovered = false;
    if (side < 0 || side >= PlayerCount) return;
    const GameParameters& setup = *state.setup;
    DrawMenuInset(state.panel);
    Box rest = state.panel.Inset(MenuUnits(16));
    DrawLeader(state, rest.TakeLeft(std::round(rest.height * PortraitShape), MenuUnits(32)), PlayerTable[side]);
    {
        FontFaceScope bold(FontBold);
        DrawMenuText(rest.TakeTop(MenuUnits(64), MenuUnits(16)), PlayerTable[side].DisplayName, 6, PaletteTitle);
    }
    Box figures = rest.TakeLeft(MenuUnits(440), MenuUnits(20));
    DrawSideFigures(figures, setup, side);
    bool committed = IsNetworkGame() && !Session.isHost && IsSlotReady(side);
    if (!committed)
        DrawMenuButton(figures.x, figures.Bottom() - MenuButtonHeight(), MenuUnits(256), EditDistributionText, false,
                       state.hoveredEditButton);

    std::string_view hoveredName;
    state.panelList.Draw(rest, [&](Box area) { return DrawPurchaseSummary(area, setup.Working, side, hoveredName); });
    if (!hoveredName.empty()) DrawTooltip({hoveredName, MenuUnits(512)});
}

// ---- The portrait chooser ----

constexpr int PortraitColumns = 4;
constexpr float PortraitWidth = 184, PortraitHeight = 256, PortraitGap = 16;

float PortraitChooser::DrawPortraits(Box area) {
    const float pitchX = MenuUnits(PortraitWidth + PortraitGap), pitchY = MenuUnits(PortraitHeight + PortraitGap);
    int count = 0;
    for (const NumberedImage& portrait : LeaderPortraitList) {
        if (IsNetworkGame() && IsUsedByAnotherPlayer(portrait.image, m_side)) continue;
        Box place{area.x + float(count % PortraitColumns) * pitchX, area.y + float(count / PortraitColumns) * pitchY,
                  MenuUnits(PortraitWidth), MenuUnits(PortraitHeight)};
        count++;
        if (place.HasMouse()) m_hoveredPortrait = portrait.image;
        FillMenuRect(place, ScaledColor(PlayerTable[m_side].CurrentColor, 0.25f));
        DrawMenuImage(portrait.image, place);
        if (place.HasMouse() || portrait.image == PlayerTable[m_side].Portrait)
            FillMenuRect(Box(place).TakeBottom(MenuUnits(8)), place.HasMouse() ? PaletteHovered : PaletteSand);
    }
    return float((count + PortraitColumns - 1) / PortraitColumns) * pitchY;
}

void PortraitChooser::Draw() {
    m_hoveredPortrait = nullptr;
    m_hoveredButton = -1;
    FinishLayer();
    FillMenuRect(WholeScreen(), Rgb(0, 0, 0, 130));
    Box box =
        WholeScreen().Centred(PortraitColumns * MenuUnits(PortraitWidth + PortraitGap) + MenuScrollList::BarWidth(),
                              std::round(WholeScreen().height / 2) + MenuButtonHeight());
    DrawMenuWindow(box);
    Box button = box.TakeBottom(MenuButtonHeight(), MenuUnits(20)).Centred(MenuUnits(256), MenuButtonHeight());
    DrawMenuButton(button.x, button.y, button.width, CancelText, false, m_hoveredButton);
    list.Draw(box, [this](Box area) { return DrawPortraits(area); });
}

bool PortraitChooser::HandleClick() {
    if (m_hoveredButton == -1 && !m_hoveredPortrait) return false;
    PlayMenuSound(ClickSound);
    if (!m_hoveredPortrait) return true;
    if (IsNetworkGame())
        RequestLeaderPortrait(m_side, GetLeaderPortraitIndex(m_hoveredPortrait));
    else
        PlayerTable[m_side].Portrait = m_hoveredPortrait;
    return true;
}

void DrawPortraitChooserIfOpen(SetupScreenState& state) {
    if (state.portraitChooser) state.portraitChooser->Draw();
}

// ---- Input ----

void ResetSetupScreenState(SetupScreenState& state) {
    SideListWidget& list = state.sideList;
    list = {.x = list.x, .y = list.y, .width = list.width, .rowHeight = list.rowHeight};
    state.panelList.Reset();
    state.hoveredEditButton = -1;
    state.portraitHovered = false;
    state.portraitChooser.reset();
}

bool HandleSetupWidgetInput(SetupScreenState& state, const InputRecord& record) {
    if (!record.IsKeyPress(ALLEGRO_KEY_ESCAPE))
        return (state.portraitChooser ? state.portraitChooser->list : state.panelList).Handle(record);
    if (state.portraitChooser)
        state.portraitChooser.reset();
    else if (state.sideList.IsColourChooserOpen())
        state.sideList.ToggleColourChooser();
    else
        return false;
    return true;
}

bool HandlePortraitClick(SetupScreenState& state, int side) {
    if (state.portraitChooser) {
        if (state.portraitChooser->HandleClick()) state.portraitChooser.reset();
        return true;
    }
    if (!state.portraitHovered || side < 0 || side >= PlayerCount) return false;
    PlayMenuSound(ClickSound);
    state.portraitChooser.emplace(side);
    return true;
}
