/*
 * Finds, describes and picks the folders of saved games by their version files. ParseVersionFile
 * reads such a file, and the lists, the free and rotating slots and the flags rest on the number
 * in it. Manual slots are searched upwards from 1 until a version file is missing, so deleting
 * only marks a slot and leaves the row unbroken. ExistingSaves doesn't follow the disk by itself:
 * a refresh function must be called after a change.
 */
#include "menus/save_slots.h"

#include <algorithm>
#include <climits>
#include <ctime>
#include <filesystem>
#include <sys/stat.h>

#include "core/files/folders.h"
#include "core/files/layers.h"
#include "core/files/settings.h"
#include "core/text/language.h"
#include "core/text/parser.h"
#include "core/text/text_format.h"
#include "core/version.h"
#include "menus/user_files.h"
#include "seams/loading.h"
#include "session/game_modes.h"
#include "session/loading.h"
#include "ui/message_popup.h"

SaveFlags ExistingSaves;

namespace {

// A deleted slot may be used again. A damaged one is neither valid nor free, so it isn't listed
// and FindFreeSaveFolder passes it by.
constexpr int MissingVersion = -1, DeletedVersion = 0, DamagedVersion = -2;
// AUTO4 is listed and may be resumed, while PickRotatingSlot gives only the numbers 1 to 3.
constexpr int RotatingSlots = 3, ListedAutoSlots = 4;
constexpr int UnnamedSaveText = 1155;

struct VersionFile {
    int version = MissingVersion;
    std::optional<std::string> name;
    std::optional<int> gameMode;

    bool IsValid() const { return version > 0 && IsAcceptedSaveVersion(version); }
};

// The number, NAME and GameMode are expected in the order in which WriteVersionFile puts them; the
// last two may be absent.
VersionFile ParseVersionFile(const std::string& path) {
    VersionFile file;
    Parser reader;
    if (!reader.OpenFile(path.c_str())) return file;
    if (!reader.TryReadInt(file.version)) file.version = DamagedVersion;
    if (reader.MatchKeyword("NAME")) file.name = reader.ReadLine();
    if (reader.MatchKeyword("GameMode")) file.gameMode = int(reader.ReadInt(true));
    return file;
}

std::string VersionPath(std::string folder, const char* file = VersionFileName) {
    if (!folder.ends_with('/')) folder += '/';
    return folder + file;
}

bool IsValidSlot(const std::string& folder) { return ParseVersionFile(VersionPath(folder)).IsValid(); }

std::string SlotFolder(const char* kind, int number, bool multiplayer) {
    return FormatText("%s/%s%d", multiplayer ? "SAVES_MP" : "SAVES", kind, number);
}

void AddManualSlots(std::vector<SaveSlotInfo>& slots, bool multiplayer) {
    for (int number = 1; number < INT_MAX; number++) {
        std::string folder = SlotFolder("SAVE", number, multiplayer);
        VersionFile file = ParseVersionFile(VersionPath(folder));
        // With 1 and 3 valid and 2 marked as deleted, 1 and 3 are listed; without a version file
        // in 2 the search would end before 3.
        if (file.version == MissingVersion) return;
        if (file.IsValid()) slots.push_back(ReadSaveSlotInfo(folder));
    }
}

void AddSlots(std::vector<SaveSlotInfo>& slots, const char* kind, int count, bool multiplayer) {
    for (int number = 1; number <= count; number++)
        if (std::string folder = SlotFolder(kind, number, multiplayer); IsValidSlot(folder))
            slots.push_back(ReadSaveSlotInfo(folder));
}

// Slots with equal stamps keep the order in which they were added. One whose file time can't be
// read has the stamp 0 and counts as the oldest.
void SortOldestFirst(std::vector<SaveSlotInfo>& slots) { std::ranges::stable_sort(slots, {}, &SaveSlotInfo::Stamp); }

// A line break within a name would cut it short on reading, and its rest would stand where
// GameMode is looked for.
std::string OneLine(std::string text) {
    std::ranges::replace_if(
        text, [](char letter) { return letter == '\n' || letter == '\r'; }, ' ');
    return text;
}

}  // namespace

SaveSlotInfo ReadSaveSlotInfo(const std::string& folder) {
    SaveSlotInfo slot;
    slot.Folder = folder;
    const std::string path = VersionPath(folder);
    slot.Name = ParseVersionFile(path).name.value_or(FormatText(GetUIString(UnnamedSaveText), folder));
    struct stat status;
    std::tm time;
    if (stat(FindFilePath(path.c_str()).c_str(), &status) != 0 || !localtime_r(&status.st_mtime, &time)) return slot;
    slot.TimeText = FormatText("%.2d:%.2d", time.tm_hour, time.tm_min);
    slot.DateText = FormatText("%.2d/%.2d/%4d", time.tm_mday, time.tm_mon + 1, time.tm_year + 1900);
    // In milliseconds: 5 seconds and 250000000 nanoseconds give 5250. It is the time of the
    // version file, so writing that file anew makes the slot the newest.
    slot.Stamp = status.st_mtim.tv_sec * 1000 + status.st_mtim.tv_nsec / 1000000;
    return slot;
}

int ReadVersionFile(const std::string& path, bool requireAccepted, bool reportError) {
    VersionFile file = ParseVersionFile(path);
    if (file.version == MissingVersion) return MissingVersion;
    // The refusal comes before the game mode is touched, so the loaded game stays open.
    if (requireAccepted && !IsAcceptedSaveVersion(file.version)) {
        if (reportError) ShowErrorPopup("Invalid game version!");
        return DeletedVersion;
    }
    // A save that names no mode was made with the standard data.
    if (file.gameMode || GameModeLayer) {
        CloseGame();
        SelectGameMode(file.gameMode.value_or(CampaignMode), true, false);
    }
    return file.version;
}

bool WriteVersionFile(const std::string& folder, const std::string& name, const char* file) {
    std::string text = FormatText("%d\nNAME %s\n", SaveVersion, OneLine(name));
    if (GameModeLayer) text += FormatText("GameMode %d\n", GetGameModeText());
    return WriteUserText(VersionPath(folder, file), text);
}

void MarkSlotDeleted(const std::string& folder, const std::string& name) {
    if (!WriteUserText(VersionPath(folder), FormatText("%d\nNAME %s\n", DeletedVersion, OneLine(name))))
        ShowWriteFailure(VersionPath(folder));
}

std::vector<SaveSlotInfo> ListSaveSlots(bool saving, bool multiplayer) {
    std::vector<SaveSlotInfo> slots;
    AddManualSlots(slots, multiplayer);
    if (!saving) {
        AddSlots(slots, "AUTO", ListedAutoSlots, multiplayer);
        AddSlots(slots, "QUICK", RotatingSlots, multiplayer);
    }
    SortOldestFirst(slots);
    // For saving, InverseSaveOrder leaves the oldest first.
    if (!(saving && InverseSaveOrder)) std::ranges::reverse(slots);
    return slots;
}

std::string FindFreeSaveFolder(bool multiplayer) {
    auto isFree = [&](int number) {
        const int version = ParseVersionFile(VersionPath(SlotFolder("SAVE", number, multiplayer))).version;
        return version == MissingVersion || version == DeletedVersion;
    };
    int number = 1;
    while (number < INT_MAX && !isFree(number)) number++;
    return SlotFolder("SAVE", number, multiplayer);
}

std::string PickRotatingSlot(const char* kind, bool multiplayer) {
    // A slot that isn't valid is used before a valid one is overwritten. If all three are valid,
    // with the stamps 900, 300 and 600, the second is picked.
    for (int number = 1; number <= RotatingSlots; number++)
        if (std::string folder = SlotFolder(kind, number, multiplayer); !IsValidSlot(folder)) return folder;
    std::vector<SaveSlotInfo> slots;
    AddSlots(slots, kind, RotatingSlots, multiplayer);
    SortOldestFirst(slots);
    // The list is empty only if the slots stopped being valid since the loop above.
    return slots.empty() ? SlotFolder(kind, 1, multiplayer) : slots.front().Folder;
}

std::optional<SaveSlotInfo> FindNewestResumeSave() {
    std::vector<SaveSlotInfo> slots;
    if (IsValidSlot(ResumeSaveFolder)) slots.push_back(ReadSaveSlotInfo(ResumeSaveFolder));
    AddSlots(slots, "AUTO", ListedAutoSlots, false);
    if (slots.empty()) return std::nullopt;
    SortOldestFirst(slots);
    // With equal stamps an automatic save wins over the resume folder, because it was added later.
    return slots.back();
}

void KeepWaitingGame() {
    const std::string waiting = UserPath(ResumeSaveFolder), slot = UserPath(FindFreeSaveFolder(false).c_str());
    std::error_code failed;
    if (!IsValidSlot(ResumeSaveFolder) || !std::filesystem::exists(VersionPath(waiting, VersionWhenKept), failed))
        return;
    // A free slot may still hold the files of a deleted save, and a folder can't be renamed onto
    // one that isn't empty.
    std::filesystem::remove_all(slot, failed);
    std::filesystem::rename(waiting, slot, failed);
    // The file with the name for keeping replaces the version file only once the folder has moved.
    // If the move failed, the game goes on waiting under its old name.
    if (!failed) std::filesystem::rename(VersionPath(slot, VersionWhenKept), VersionPath(slot), failed);
}

void RefreshSingleSaveFlags() {
    // An automatic save is enough for this, even with nothing in the resume folder.
    ExistingSaves.HasResumeSave = FindNewestResumeSave().has_value();
    ExistingSaves.HasSingleSaves = !ListSaveSlots(false, false).empty();
}

void RefreshMultiSaveFlags() { ExistingSaves.HasMultiSaves = !ListSaveSlots(false, true).empty(); }
