#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

// A centred list of things that the player has saved: to choose one, to name it, and to delete others.
struct ListDialog {
    struct Entry {
        std::string name;
        std::string detail = {};
    };
    std::string title = {};           // empty: the words for saving and loading
    float width = 900, height = 640;  // in units of the layout
    bool asksForName = false;         // for saving
    bool namesOptional = false;       // who enters none gets an empty one
    std::string firstEntry = {};      // a new one, or the standard; it can't be deleted. Empty: none
    std::vector<Entry> entries = {};
    std::function<void()> drawBehind = {};
};

struct ListChoice {
    bool made = false;
    std::optional<size_t> entry;  // none: the first entry
    std::string name;
    std::vector<size_t> deleted;  // also when no choice was made
};
ListChoice RunListDialog(const ListDialog& dialog);

// The same over files named prefix, number, suffix, which begin with their names. Deletes what the player marked.
struct PresetChoice {
    std::string path;  // empty: the standard
    std::string name;
};
std::optional<PresetChoice> ChoosePresetFile(ListDialog dialog, const std::string& prefix, const char* suffix,
                                             bool textFiles = false);
