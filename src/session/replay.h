#pragma once

#include <optional>
#include <string>
#include <vector>

#include "net/replay_record.h"

// Every game is recorded from its load on; how it began is noted when it is first played.
void StartReplayRecording();
void NoteStartOfReplay();

// The files of finished games and of crashes, in the user folder; newest first.
std::vector<std::string> ListReplayFiles();
bool IsCrashReplay(const std::string& path);
std::optional<Replay> ReadReplaySummary(const char* path);  // names, date and last tick; none of a damaged file

// Builds the game of a replay file, to be watched with RunSinglePlayerGame. On an error the player is told.
bool LoadReplay(const char* path);
void FeedReplay();  // as far as the world may go now; nothing unless one is watched
