#pragma once

// The running version; peers compare it.
constexpr char VersionText[] = "ver. 1.1.3";

constexpr int SaveVersion = 2000;
extern int LoadedSaveVersion;  // of the save that was read last

// The versions of saves that may be loaded: 32 entries; a free one holds -1, which passes while there is one.
bool IsAcceptedSaveVersion(int version);
void ResetAcceptedSaveVersions();
void AddAcceptedSaveVersion(int version);
