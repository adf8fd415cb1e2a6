#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

// Saved games live in numbered folders of the user folder, each with a "version.num" that says whether it is valid.

constexpr char ResumeSaveFolder[] = "SAVES/DATA";  // the game that the player left for something else

struct SaveSlotInfo {
    std::string Name;
    std::string Folder;  // without a slash at the end
    std::string TimeText = "???", DateText = "???";
    int64_t Stamp = 0;  // orders the slots by age
};
SaveSlotInfo ReadSaveSlotInfo(const std::string& folder);

// -1 without the file, 0 for a deleted slot or a version that is refused. Mounts the
// game mode that it names, for which it closes the loaded game.
int ReadVersionFile(const std::string& path, bool requireAccepted, bool reportError);
constexpr char VersionFileName[] = "version.num";
constexpr char VersionWhenKept[] = "kept.num";  // of a game to resume, once it has moved among the saves
bool WriteVersionFile(const std::string& folder, const std::string& name, const char* file = VersionFileName);
void MarkSlotDeleted(const std::string& folder, const std::string& name);

std::vector<SaveSlotInfo> ListSaveSlots(bool saving, bool multiplayer);  // newest first
std::string FindFreeSaveFolder(bool multiplayer);
// Of the three of a kind, "AUTO" or "QUICK": a free one, else the oldest.
std::string PickRotatingSlot(const char* kind, bool multiplayer);
std::optional<SaveSlotInfo> FindNewestResumeSave();
// The game to resume moves into a free slot if it has a name for that.
void KeepWaitingGame();

// Which saves the main menu offers.
struct SaveFlags {
    bool HasSingleSaves = false, HasResumeSave = false, HasMultiSaves = false;
};
extern SaveFlags ExistingSaves;
void RefreshSingleSaveFlags();
void RefreshMultiSaveFlags();
