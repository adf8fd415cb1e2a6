#pragma once

#include <cstdint>
#include <vector>

class FileStruct;
class Parser;

// "monitor.st" of a saved game: which events pause it, and the log as plain texts.
void WriteEventJournal(FileStruct& file);
void ReadEventJournal(Parser& reader);

// "autopause.txt": the player's standing choice.
struct AutopauseEntry {
    int32_t code = 0;
    bool ignore = false;
    bool pause = true;
    bool pauseInNetworkGames = false;
};
std::vector<AutopauseEntry> ReadAutopauseSettings();  // empty without the file
void WriteAutopauseSettings(const std::vector<AutopauseEntry>& entries);
void ReadAutopauseConfig();  // applies it to the local player
