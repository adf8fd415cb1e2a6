/*
 * Decides which side the player has, which colours are shown and which sides take part, keeping
 * the player table and the setup in step. Choosing a side hands the old one to the computer and
 * carries a borrowed colour along. Taking the player's own side out of the game leads to a new
 * choice. Matching the sides to the region owners goes through the same toggle, so its limits on
 * leaving apply there too.
 */
#include <algorithm>

#include "menus/setup/side_widgets.h"
#include "menus/setup/teams.h"
#include "players/player_names.h"
#include "seams/loading.h"
#include "session/loading.h"
#include "state/game_parameters.h"
#include "state/map/map_struct.h"
#include "state/player_kind.h"

void RepaintSetupPreview(int side) {
    if (CurrentMap) CurrentMap->PaintOwnerGridImage(GetSetupOwnerGrid(), side);
}

int FindSideByShownColour(const GameParameters& setup) {
    if (!IsPlayer(setup.SelectedSide)) return -1;
    const Color& shown = PlayerTable[setup.SelectedSide].CurrentColor;
    for (int side = 0; side < PlayerCount; side++)
        if (const Color& own = PlayerTable[side].Color; own.r == shown.r && own.g == shown.g && own.b == shown.b)
            return side;
    return -1;
}

void SwapColour(const GameParameters& setup, int side) {
    auto show = [](int player, int slot) {
        PlayerTable[player].CurrentColor = PlayerTable[slot].Color;
        PlayerTable[player].ColorRemap = slot;
        PlayerTable[player].LabelColorClass = 0;
    };
    // Everyone first returns to their own colour, so an earlier swap never lingers. With side 2
    // selected and 5 given, 2 then shows the colour of 5, and 5 that of 2.
    for (int player = 0; player < PlayerCount; player++) show(player, player);
    if (IsPlayer(setup.SelectedSide) && IsPlayer(side)) {
        show(side, setup.SelectedSide);
        show(setup.SelectedSide, side);
    }
    RepaintSetupPreview(-1);
    RepaintSetupPreview(setup.SelectedSide);
}

void ChooseSide(SetupScreenState& state, int side) {
    auto handOver = [](int player, bool toComputer) {
        PlayerTable[player].AI = toComputer;
        UpdateDisplayName(PlayerTable[player]);
    };
    GameParameters& setup = *state.setup;
    if (IsPlayer(side) && PlayerTable[side].Active) {
        // Both must be read before the selection changes, because the colour is looked up through
        // the selected side.
        const int before = setup.SelectedSide, colour = FindSideByShownColour(setup);
        if (IsPlayer(before)) handOver(before, true);
        setup.SelectedSide = side;
        RepaintSetupPreview(side);
        handOver(side, false);
        // If side 1 was shown in the colour of 4 and the player moves to 2, side 2 takes over the
        // colour of 4. A side in its own colour leaves nothing to carry over.
        if (colour != before) SwapColour(setup, colour);
    }
    ResetSetupScreenState(state);
}

bool MayLeaveGame(const GameParameters& setup, int side) {
    int dominant = setup.PredefinedTeams ? FindDominantTeam(setup.SideTeams) : -1;
    // More than two sides must be active for one to leave. If predefined teams have a dominant
    // team, leaving is also limited to its members.
    return CountActivePlayers() > 2 && (dominant == -1 || setup.SideTeams[side] == dominant);
}

void ToggleSideInGame(SetupScreenState& state, int side) {
    if (!IsPlayer(side)) return;
    Player& player = PlayerTable[side];
    if (!player.Active) {
        player.Active = true;
    } else if (MayLeaveGame(*state.setup, side)) {
        // Cleared before the new choice, so that the mask of active players no longer offers the
        // side that is leaving.
        player.Active = false;
        if (side == state.setup->SelectedSide) ChooseSide(state, FirstPlayerOfMask(GetActivePlayerMask()));
    }
    RepaintSetupPreview(-1);
}

bool SideOwnsRegions(const GameParameters& setup, int side) {
    // Without any regions each side passes as an owner.
    return setup.Regions.empty() ||
           std::ranges::any_of(setup.Regions, [side](const auto& region) { return region->Owner == side; });
}

std::vector<int> ListSidesAtOddsWithRegions(const GameParameters& setup) {
    std::vector<int> sides;
    if (setup.Regions.empty()) return sides;
    // Owners that are missing come before sides to be removed. With 0 and 1 active and regions
    // held by 2 and 3, the order is 2, 3, 0, 1: the newcomers raise the count to four, so both
    // others may leave. The other way round, MayLeaveGame would refuse them.
    for (bool owning : {true, false})
        for (int side = 0; side < PlayerCount; side++)
            if (SideOwnsRegions(setup, side) == owning && PlayerTable[side].Active != owning) sides.push_back(side);
    return sides;
}

void SyncSidesWithRegions(SetupScreenState& state, bool add) {
    // Without add, missing owners stay out and just the sides without regions are removed.
    for (int side : ListSidesAtOddsWithRegions(*state.setup))
        if (add || PlayerTable[side].Active) ToggleSideInGame(state, side);
}
