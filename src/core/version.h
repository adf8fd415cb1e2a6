#pragma once

// The running version; peers compare it.
constexpr char VersionText[] = "ver. 1.1.7";

constexpr int SaveVersion = 2000;
extern int LoadedSaveVersion;  // of the save that was read last

// Whether a save of this version may be loaded. -1, which names none, passes.
bool IsAcceptedSaveVersion(int version);
