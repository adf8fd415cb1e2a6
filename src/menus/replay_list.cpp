/*
 * Lists the recorded games, deletes those that the player marks and plays the one chosen. The
 * entries of the dialog stand in the order of the paths, and its answer consists of indexes into
 * them. Files are deleted only after the dialog has closed, and the main page comes back whatever
 * was chosen.
 */
#include "menus/replay_list.h"

#include <algorithm>
#include <cstdio>

#include "core/files/file.h"
#include "core/text/language.h"
#include "core/text/text_format.h"
#include "core/text/tick_text.h"
#include "menus/list_dialog.h"
#include "menus/main/main_menu.h"
#include "menus/single_player.h"
#include "session/game_speed_table.h"
#include "session/replay.h"
#include "session/view/game_loop.h"

namespace {

enum { FinishedGameText = 1176, CrashedGameText = 1177 };

// As the list of saved games shows it.
std::string FormatDate(const std::string& written) {
    int year, month, day, hour, minute;
    // A text that doesn't yield all five numbers is shown as it was written.
    if (std::sscanf(written.c_str(), "%4d/%2d/%2d %2d:%2d", &year, &month, &day, &hour, &minute) != 5) return written;
    return FormatText("%.2d/%.2d/%4d  %.2d:%.2d", day, month, year, hour, minute);
}

ListDialog::Entry DescribeReplay(const std::string& path) {
    const std::optional<Replay> replay = ReadReplaySummary(path.c_str());
    // An unreadable replay keeps its place in the list, so that the indexes still match, and is
    // shown by its path without the first folder.
    if (!replay) return {path.substr(path.find('/') + 1)};
    // Empty names don't count: eight names of which five are empty give 3.
    const auto nations = static_cast<int>(replay->names.size() - std::ranges::count(replay->names, ""));
    const char* format = GetUIString(IsCrashReplay(path) ? CrashedGameText : FinishedGameText);
    return {FormatText(format, nations, FormatElapsedTicks(replay->lastTick)), FormatDate(replay->dateText)};
}

void WatchReplay(const std::string& path) {
    // When this fails, the replay is not watched and nothing is forgotten or closed here.
    if (!PutGameAside()) return;
    ForgetLastGame();
    if (LoadReplay(path.c_str())) RunSinglePlayerGame();
    ForgetLastGame();  // before its end counts as that of the game that was put aside
    CloseSessionAndSaveResume(false);
}

}  // namespace

void ChooseAndWatchReplay() {
    const std::vector<std::string> paths = ListReplayFiles();
    ListDialog dialog{.title = GetUIString(ReplaysText), .width = 1344, .height = 1308, .drawBehind = DrawMenuCallback};
    for (const std::string& path : paths) dialog.entries.push_back(DescribeReplay(path));
    const ListChoice choice = RunListDialog(dialog);
    for (size_t deleted : choice.deleted) DeleteUserFile(paths[deleted].c_str());
    if (choice.entry) WatchReplay(paths[*choice.entry]);
    ReturnToMainPage();
}
