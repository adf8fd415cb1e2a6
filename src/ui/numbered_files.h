#pragma once

#include <string>
#include <vector>

struct PopupListItem;

// Files named prefix, number, suffix: "WarPlanner/save3.wp". The numbers run without a gap; a deleted file is only
// marked as such. A text file begins with SaveName "name", a binary one with 64 bytes of its name.

struct SavedFileEntry {
    std::string displayName;
    std::string path;
    bool textFile = false;
    bool deleted = false;
    PopupListItem* listItem = nullptr;
};

// Without deleted and unreadable ones.
std::vector<SavedFileEntry> ListNumberedFiles(const char* prefix, const char* suffix, bool textFile);
void InitSavedFileEntry(SavedFileEntry& entry, const std::string& path, bool textFile);
void MarkSavedEntryDeleted(SavedFileEntry& entry);  // writes, which may fail
// The first number whose file doesn't exist, or -1.
int FindFreeNumberedFile(const char* prefix, const char* suffix);
