/*
 * Keeps at most one game mode's data layer mounted and swaps it on request. A selection takes the
 * old layer off first, mounts the new one where the mode has a folder, and notes the mode's number
 * in Session. One table links text, folder and number, and a lookup that finds nothing gives its
 * first row.
 */
#include "session/game_modes.h"

#include <utility>

#include "core/files/mods.h"
#include "net/network_session.h"

ModRecord* GameModeLayer = nullptr;

namespace {

struct GameMode {
    int text;
    const char* folder;
    int number;
};
constexpr GameMode GameModes[] = {
    {ConquestMode, "GameMode/Conquest", ConquestModeNumber},  // also stands for unknown ones
    {BlitzMode, "GameMode/Blitz", BlitzModeNumber},
    {StandoffMode, "GameMode/Standoff", StandoffModeNumber},
    {CampaignMode, nullptr, ConquestModeNumber},
};

const GameMode& FindGameMode(int GameMode::*key, int value) {
    for (const GameMode& mode : GameModes)
        if (mode.*key == value) return mode;
    return GameModes[0];
}

// The pointer is already null while the layer is being unmounted. False means that nothing was
// mounted.
bool UnmountLayer() { return GameModeLayer && UnmountDataLayer(std::exchange(GameModeLayer, nullptr)); }

}  // namespace

int GameModeTextOfNumber(int number) { return FindGameMode(&GameMode::number, number).text; }

void SelectGameMode(int modeText, bool reloadFonts, bool keepModeNumber) {
    const GameMode& mode = FindGameMode(&GameMode::text, modeText);
    bool unmounted = UnmountLayer();
    if (mode.folder) GameModeLayer = MountDataLayer(mode.folder, reloadFonts);
    if (GameModeLayer)
        GameModeLayer->GameModeText = modeText;
    else if (unmounted)
        DataLayersChanged(reloadFonts);
    Session.gameMode = keepModeNumber ? mode.number : NoModeNumber;
}

void UnmountGameMode() {
    if (UnmountLayer()) DataLayersChanged(true);
}

int GetGameModeText() { return GameModeLayer ? GameModeLayer->GameModeText : ConquestMode; }
