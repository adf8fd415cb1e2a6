/*
 * Holds the player table and works out its masks, counts and lookups anew at each call from the
 * first PlayerCount entries, so a change to Active, AI or Id shows at once.
 */
#include <memory>

#include "core/failure.h"
#include "state/map/map_struct.h"
#include "state/player.h"

ByPlayer<Player> PlayerTable;
int32_t PlayerCount = 0;
int32_t LocalPlayer = -1;

void ResetPlayer(Player& player) {
    // What must outlive the reset is taken out before the record is destroyed; whatever isn't put
    // back below, such as Id, AI and Stats, has its default afterwards.
    int32_t slot = player.SlotIndex, remap = player.ColorRemap;
    Color own = player.Color, current = player.CurrentColor;
    std::string initial = std::move(player.InitialName), name = std::move(player.Name);
    std::string localized = std::move(player.LocalizedName);
    // The record holds locks, so it can't be assigned.
    std::destroy_at(&player);
    std::construct_at(&player);
    player.SlotIndex = slot;
    player.ColorRemap = remap;
    player.Color = own;
    player.CurrentColor = current;
    player.InitialName = std::move(initial);
    player.Name = std::move(name);
    player.LocalizedName = std::move(localized);
}

PlayerSet GetActivePlayerMask() {
    return PlayersWhere([](int player) { return PlayerTable[player].Active; });
}
PlayerSet GetActiveAIPlayerMask() {
    return PlayersWhere([](int player) { return PlayerTable[player].Active && PlayerTable[player].AI; });
}
int CountActivePlayers() { return GetActivePlayerMask().Count(); }

int GetPlayerIndexById(std::string_view id, bool mustExist) {
    for (int i = 0; i < PlayerCount; i++)
        if (PlayerTable[i].Id == id) return i;
    if (!mustExist) return -1;
    // Here 0 is something to go on with and not a match: the caller can't tell it from the real
    // first player.
    if (MissingNamesTolerated) return 0;
    WriteInfoDump("Wrong Player ID");
    FatalError("Wrong Player ID: %.*s", static_cast<int>(id.size()), id.data());
}

int FirstPlayerOfMask(PlayerSet players) { return (players & GetActivePlayerMask()).First(); }
