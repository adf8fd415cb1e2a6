/*
 * Writes, names and loads saved games. BeginSave writes the state of the moment into a folder
 * beside the slot and returns a function that adds the recording and swaps the folder in;
 * WriteSave calls it at once, AutoSave gives it to a task. UnderWay() holds that task, and
 * WriteSave, AutoSave, LoadSinglePlayerSave and OpenSaveSlotDialog wait for it before they go on.
 * Loading checks the version first, then reads the random table, the world and the journal; of
 * these three only the world decides the result.
 */
#include "menus/save_games.h"

#include <atomic>
#include <cstdio>
#include <fcntl.h>
#include <filesystem>
#include <unistd.h>

#include "core/failure.h"
#include "core/files/file.h"
#include "core/files/folders.h"
#include "core/files/mods.h"
#include "core/files/unsafe_writing.h"
#include "core/log.h"
#include "core/random.h"
#include "core/text/language.h"
#include "core/text/parser.h"
#include "core/text/text_format.h"
#include "core/threads/parallel.h"
#include "core/version.h"
#include "graph/color.h"
#include "menus/list_dialog.h"
#include "menus/main/main_menu.h"
#include "menus/save_slots.h"
#include "menus/single_player.h"
#include "menus/user_files.h"
#include "net/network_session.h"
#include "players/land/owner_changes.h"
#include "seams/loading.h"
#include "session/files/saved_games.h"
#include "session/files/stream_file.h"
#include "session/game_end.h"
#include "session/game_speed_table.h"
#include "session/journal/files.h"
#include "session/journal/log.h"
#include "session/loading.h"
#include "session/messages/game_info.h"
#include "session/reference_step.h"
#include "session/replay.h"
#include "session/setup_stream.h"
#include "state/game_parameters.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/world_state.h"
#include "ui/input.h"
#include "ui/music.h"
#include "ui/texts.h"
#include "ui/timed_message.h"
#include "warplan/plan_files.h"

namespace {

enum { QuickSaveText = 1173, AutomaticSaveText = 1174, PutAsideText = 3684 };
constexpr int32_t VersionedStreamMarker = -1;

// Whoever reads network.bin must take its parts in the order in which writeStream writes them. The
// names of the active mods, one to a line, follow in their own file only when the first was
// written.
bool WriteNetworkFiles(const std::string& folder) {
    BitStream stream, cities;
    WriteGameInfo(stream, false, true);
    WriteGameSnapshot(stream);
    WriteCitiesOfGame(cities);
    std::string mods;
    for (const auto& mod : ModList())
        if (IsModActive(mod.get())) mods += mod->Name + "\n";
    auto writeStream = [&](FileStruct& file) {
        WriteFileInt(file, VersionedStreamMarker);
        WriteFileInt(file, DataVersion);
        WriteFileStream(file, stream);
        WriteFileStream(file, cities);
        WritePlansOfNetworkSave(file);
    };
    return WriteUserFile(folder + "network.bin", writeStream) && WriteUserText(folder + "modlist.txt", mods);
}

// LoadSinglePlayerSave looks for these three names. The first failure ends the chain, so the later
// files aren't tried.
bool WriteSinglePlayerFiles(const std::string& folder) {
    auto writeWorld = [&] { WriteWorldText((folder + "world.txt").c_str()); };
    return WriteUserFile(folder + "varn.rnt", WriteRandomTable) && TryWriting(writeWorld) &&
           WriteUserFile(folder + "monitor.st", WriteEventJournal);
}

// Names of files are on the disk only when their folder is.
bool Flush(const std::string& path) {
    // Reading is enough for fsync, and a folder can't be opened for writing.
    const int opened = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    const bool flushed = opened >= 0 && fsync(opened) == 0;
    if (opened >= 0) close(opened);
    return flushed;
}

bool FlushWithFiles(const std::string& folder) {
    std::error_code failure;
    // With `failure` given, a folder that can't be opened yields no files instead of an exception,
    // so the error is looked at after the loop.
    for (const auto& file : std::filesystem::directory_iterator(folder, failure))
        if (!Flush(file.path())) return false;
    return !failure && Flush(folder);
}

// Afterwards `fresh` holds what the slot held, if anything.
bool SwapFolders(const std::string& fresh, const std::string& slot) {
    // The exchange is a single step: there is no moment at which the slot is missing.
    if (renameat2(AT_FDCWD, fresh.c_str(), AT_FDCWD, slot.c_str(), RENAME_EXCHANGE) == 0) return true;
    // There is no slot yet, or the file system can't exchange.
    const std::string aside = slot + ".old";
    // Here the old save steps aside to ".old" and the new one takes its name. The old one then
    // gets the fresh name, or returns to the slot if the new one couldn't be placed.
    bool hadSlot = std::rename(slot.c_str(), aside.c_str()) == 0;
    bool placed = std::rename(fresh.c_str(), slot.c_str()) == 0;
    if (hadSlot) std::rename(aside.c_str(), (placed ? fresh : slot).c_str());
    return placed;
}

// The old save goes only when the new one is sure to be found after a power cut.
bool PutInPlace(const std::string& fresh, const std::string& slot) {
    // The order matters: the contents reach the disk before the names are swapped, then the folder
    // above is flushed, which holds these names. For a slot "SAVES/AUTO2" that is "SAVES".
    return FlushWithFiles(fresh) && SwapFolders(fresh, slot) && Flush(slot.substr(0, slot.rfind('/')));
}

// What a save is called that the player gives no name.
std::string DescribeGame() {
    const std::string nation = LocalPlayer >= 0 ? PlayerTable[LocalPlayer].ResolvedName + ", " : "";
    return nation + CurrentMap->Name + ", " + FormatElapsedGameTime();
}
bool IsMadeUp(const std::string& name) {
    const size_t time = name.rfind(", +");
    int hours, minutes, seconds;
    // Nothing may be left for this one: ", +1:02:03" fills three fields and counts as made up, ",
    // +1:02:03b" fills four and counts as the player's own name.
    char more;
    return time != name.npos &&
           std::sscanf(name.c_str() + time, ", +%d:%d:%d%c", &hours, &minutes, &seconds, &more) == 3;
}

// The automatic save whose recording is being written while the game goes on.
struct SaveUnderWay {
    std::string folder;
    // The task sets it while the game may read it, hence atomic. `folder` needs no such care, as
    // AutoSave changes it only after waiting for the earlier task.
    std::atomic<bool> failed = false;
    TaskGroup task;
};
SaveUnderWay& UnderWay() {
    static SaveUnderWay save;
    return save;
}

// Writes what changes with the next tick, and gives what is left to do, which may happen on another thread. It says
// whether all went well.
std::function<bool()> BeginSave(const std::string& folder, const std::string& name, bool multiplayer) {
    // The folder must end with a slash: "SAVES/AUTO2/" gives the slot "SAVES/AUTO2" and the fresh
    // folder "SAVES/AUTO2.new". Remains of an earlier attempt are removed from the latter first.
    const std::string slot = folder.substr(0, folder.size() - 1), fresh = slot + ".new";
    const std::string freshPath = UserPath(fresh.c_str());
    std::error_code ignored;
    std::filesystem::remove_all(freshPath, ignored);
    const UnsafeWriting writing;  // the rest makes it safe
    const bool begun = (multiplayer ? WriteNetworkFiles(fresh + "/") : WriteSinglePlayerFiles(fresh + "/")) &&
                       WriteVersionFile(fresh, name);
    std::function<bool(const char*)> writeReplay;
    // The recording grows with the game, so the recorder prepares its part now and only the
    // writing is left for later.
    if (!multiplayer && Session.replayRecorder) writeReplay = Session.replayRecorder->PrepareFile();
    // Captured by value, because the function may run after BeginSave has returned.
    return [=] {
        if (begun && writeReplay) writeReplay((fresh + "/replay.bin").c_str());
        const bool saved = begun && PutInPlace(freshPath, UserPath(slot.c_str()));
        std::error_code ignored;
        // After the swap this removes the old save, after a failure the unfinished new one.
        std::filesystem::remove_all(freshPath, ignored);
        return saved;
    };
}

std::string NameRotatingSave(int nameText) { return FormatText(GetUIString(nameText), DescribeGame()); }

class MouseBlock {
  public:
    MouseBlock() { BlockMouseInput(); }
    ~MouseBlock() { UnblockMouseInput(); }
};

}  // namespace

bool WriteSave(const std::string& folder, const std::string& name, bool multiplayer) {
    // No task may still be working on the slots when this save begins.
    AwaitAutoSave();
    CatchUpWithHeadWorld();
    const bool saved = BeginSave(folder, name, multiplayer)();
    if (!saved) ShowWriteFailure(folder);
    return saved;
}

void AutoSave(bool multiplayer) {
    AwaitAutoSave();
    if (headWorld) CatchUpWithHeadWorld();  // a guest may be far behind the host
    // The slot is picked only after the earlier automatic save is in place; before that its slot
    // could still look free or oldest and be picked again.
    const std::string folder = PickRotatingSlot("AUTO", multiplayer) + "/";
    auto finish = BeginSave(folder, NameRotatingSave(AutomaticSaveText), multiplayer);
    UnderWay().folder = folder;
    // The task only sets a flag; the message is shown later by whoever calls TellOfFailedAutoSave.
    UnderWay().task.Run([finish] { UnderWay().failed = !finish(); });
}

void AwaitAutoSave() {
    UnderWay().task.Wait();
    TellOfFailedAutoSave();
}

void TellOfFailedAutoSave() {
    // The exchange clears the flag, so that one failure is told once.
    if (UnderWay().failed.exchange(false)) ShowWriteFailure(UnderWay().folder);
}

bool QuickSave(bool multiplayer) {
    return WriteSave(PickRotatingSlot("QUICK", multiplayer) + "/", NameRotatingSave(QuickSaveText), multiplayer);
}

void NameWaitingGame() { WriteVersionFile(ResumeSaveFolder, NameRotatingSave(PutAsideText), VersionWhenKept); }

// A saved game keeps what it was told to pause for, until the player chooses anew in the options.
static bool AutopauseChosenSince(const std::string& savedFile) {
    std::error_code missing;
    const auto saved = std::filesystem::last_write_time(UserPath(savedFile.c_str()), missing);
    if (missing) return true;  // a lesson has been told nothing
    // Without autopause.txt the player has chosen nothing, and what was saved stays.
    const auto chosen = std::filesystem::last_write_time(UserPath("autopause.txt"), missing);
    return !missing && chosen > saved;
}

bool LoadSinglePlayerSave(const std::string& folder) {
    const MouseBlock block;
    AwaitAutoSave();
    int version = ReadVersionFile(folder + "version.num", true, true);
    // A save that is missing or refused ends here, before the last game is forgotten.
    if (version <= 0) return false;
    LoadedSaveVersion = version;
    ForgetLastGame();
    if (FileStruct table; table.Open((folder + "varn.rnt").c_str(), "rb")) {
        try {
            const GuardedLoad guard;
            ReadRandomTable(table);
        } catch (const DataError& error) {
            LogWarning("%s\n", error.what());  // any other numbers will do
        }
    }

    GameParameters setup;
    // The saved world is loaded the way a map is, by its path.
    setup.MapPath = folder + "world.txt";
    setup.SaveDistributionSnapshot();
    if (!LoadGameWorld(setup, {})) return false;
    const std::string journalName = folder + "monitor.st";
    if (Parser journal; journal.OpenFile(journalName.c_str()))
        ReadEventJournal(journal);
    else if (folder != DemoFolder)
        AutoPauseOff.fill(true);  // a lesson says itself when time stands still
    // This follows the journal, so that a newer choice replaces what the journal brought.
    if (AutopauseChosenSince(journalName)) ReadAutopauseConfig();
    if (referenceWorld) {  // scores are shown before the first tick counts them, and nobody has won them just now
        const WorldScope scope(referenceWorld);
        CountOccupationScores(*CurrentMap);
    }
    GameEndState = GameInProgress;
    ResetGameMusic();
    return true;
}

bool OpenSaveSlotDialog(bool saving, std::string& folder, std::string& name, bool multiplayer) {
    AwaitAutoSave();
    const std::vector<SaveSlotInfo> slots = ListSaveSlots(saving, multiplayer);
    ListDialog dialog{
        .width = 1344, .height = 1308, .asksForName = saving, .namesOptional = true, .drawBehind = DrawMenuCallback};
    if (saving) dialog.firstEntry = GetUIString(NewSaveText);
    for (const SaveSlotInfo& slot : slots) dialog.entries.push_back({slot.Name, slot.DateText + "  " + slot.TimeText});

    ListChoice choice = RunListDialog(dialog);
    // Deletions hold even if the dialog was then cancelled. They come before FindFreeSaveFolder,
    // which may give out a slot that was deleted just now.
    for (size_t deleted : choice.deleted) MarkSlotDeleted(slots[deleted].Folder, slots[deleted].Name);
    multiplayer ? RefreshMultiSaveFlags() : RefreshSingleSaveFlags();
    if (!choice.made) return false;
    folder = (choice.entry ? slots[*choice.entry].Folder : FindFreeSaveFolder(multiplayer)) + "/";
    const bool keepsName = choice.entry && choice.name == slots[*choice.entry].Name;
    // Saving over "Rome, +0:10:00" with the name untouched gives a new description with the
    // present time, while a name of the player's own is kept. When loading, the name stays as it
    // was chosen.
    const bool isUnnamed = choice.name.empty() || (keepsName && IsMadeUp(choice.name));  // which told another time
    name = saving && isUnnamed ? DescribeGame() : choice.name;
    return true;
}

bool SaveGameWithDialog(bool multiplayer) {
    constexpr int NoticeSize = 8;
    std::string folder, name;
    if (!OpenSaveSlotDialog(true, folder, name, multiplayer)) return false;
    if (multiplayer && !IsNetworkGame()) return false;  // the others have gone meanwhile
    if (!WriteSave(folder, name, multiplayer)) return false;
    TimedMessage* notice = ShowTimedMessage(GetUIString(GameSavedText), NoticeSize);
    notice->color = PaletteTitle;
    notice->background = notice->intoGame = true;
    return true;
}
