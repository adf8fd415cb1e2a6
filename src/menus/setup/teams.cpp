#include "menus/setup/teams.h"

#include <algorithm>
#include <numeric>

#include "graph/color.h"
#include "menus/screen_parts.h"

static std::array<int, GameParameters::Sides + 1> CountTeams(const TeamTable& teams, PlayerSet sides) {
    std::array<int, GameParameters::Sides + 1> sizes{};
    for (int side : sides) sizes.at(teams[side])++;
    return sizes;
}

int FindDominantTeam(const TeamTable& teams) {
    auto sizes = CountTeams(teams, GetActivePlayerMask());
    auto largest = std::ranges::max_element(sizes);
    return *largest > 0 && *largest >= CountActivePlayers() - 1 ? int(largest - sizes.begin()) : -1;
}

PlayerSet GetTeamMemberMask(const TeamTable& teams, int team) {
    PlayerSet slots;
    for (int side : GetActivePlayerMask())
        if (teams[side] == team) slots.Add(PlayerTable[side].ColorRemap);
    return slots;
}

std::vector<int> OrderSidesByTeam(const TeamTable& teams) {
    std::vector<int> order(size_t(PlayerCount), 0);
    std::iota(order.begin(), order.end(), 0);
    std::ranges::stable_sort(order, {}, [&](int side) { return std::pair(!PlayerTable[side].Active, teams[side]); });
    return order;
}

void MoveSideToTeamOf(TeamTable& teams, int side, int target) {
    constexpr uint8_t Alone = GameParameters::ObserversTeam;
    TeamTable before = teams;
    before[side] = target == side ? Alone : before[target];
    for (int member = 0; member < GameParameters::Sides; member++)
        teams[member] = uint8_t(std::ranges::find(before, before[member]) - before.begin());
}

std::string FormatMatchSize(const GameParameters& setup) {
    const PlayerSet sides = setup.SidesInGame & PlayerSet::Everybody;
    if (setup.PredefinedTeams) {
        auto sizes = CountTeams(setup.SideTeams, sides);
        std::string label;
        for (int size : sizes)
            if (size > 0) label += (label.empty() ? "" : "v") + std::to_string(size);
        if (std::ranges::max(sizes) > 1) return label;
    }
    return sides.Count() == 2 ? "1v1" : std::to_string(sides.Count());
}

int DrawTeamPicker(float x, float y, PlayerSet hidden, std::string_view title) {
    std::vector<int> offered;
    for (int side = 0; side < PlayerCount; side++)
        if (!hidden.Has(side)) offered.push_back(side);
    const size_t rows = offered.size() > 4 ? 2 : 1, columns = std::max<size_t>(1, (offered.size() + rows - 1) / rows);
    const float cell = MenuUnits(76), titleHeight = MenuUnits(56);
    Box box{x, y, float(columns) * cell, titleHeight + float(rows) * cell};
    box.y = std::min(box.y, WholeScreen().height - box.height - MenuUnits(40));

    FinishLayer();
    DrawMenuWindow(box);
    DrawMenuText(box.TakeTop(titleHeight), title, 4, PaletteText, TextAlign::Centre);
    int hovered = -1;
    for (size_t i = 0; i < offered.size(); i++) {
        Box square{box.x + float(i % columns) * cell, box.y + float(i / columns) * cell, cell, cell};
        if (square.HasMouse()) hovered = offered[i];
        DrawColourSwatch(square.Inset(MenuUnits(4)), PlayerTable[offered[i]].Color, square.HasMouse());
    }
    return hovered;
}
