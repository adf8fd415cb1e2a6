/*
 * Reads and writes the player's settings as lines of a name and its values. Each setting enters
 * itself in one list when it is constructed, and reading and writing both walk that list, so a new
 * setting needs no change here. Lines without a setting are remembered while reading and written
 * back at the end, so a file has to be read before it is first written or they are lost. The main
 * file also carries the usage counters, as lines that begin with "Helper".
 */
#include "core/files/settings.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>
#include <vector>

#include "core/failure.h"
#include "core/files/file.h"
#include "core/files/folders.h"
#include "core/files/paths.h"
#include "core/hotkeys.h"
#include "core/log.h"
#include "core/text/text.h"
#include "core/text/text_lines.h"
#include "core/usage_counters.h"

std::atomic<bool> ConfigWriteRequested{false};

static const char* FileName(SettingsFile file) { return file == SettingsFile::Main ? "VARN.CFG" : "GRAPHICS.txt"; }

// Filled while the program's globals are made, so it makes itself at the first call.
static std::vector<SettingBase*>& AllSettings() {
    static std::vector<SettingBase*> settings;
    return settings;
}

// Lines that no setting claims, by file: another version of the game, or a mod's tool, may need them.
static std::vector<std::string> UnclaimedLines[2];

SettingBase::SettingBase(const char* settingName, SettingsFile settingFile) : name(settingName), file(settingFile) {
    // Only the address is stored, as the derived part doesn't exist yet. Nothing takes it out
    // again, so a setting must live as long as the list is used.
    AllSettings().push_back(this);
}

template <class T>
static bool ParseWhole(const std::string& word, T& value) {
    // The number must fill the word: "12px" is refused, and so is "12.5" for an int. A number out
    // of range is refused too and leaves the value alone.
    const char* const end = word.data() + word.size();
    const auto [stop, error] = std::from_chars(word.data(), end, value);
    return error == std::errc() && stop == end;
}

static bool ParseWord(const std::string& word, int& value) { return ParseWhole(word, value); }
static bool ParseWord(const std::string& word, float& value) {
    float read = 0;
    // The words "inf" and "nan" parse as numbers but are no use as settings.
    if (!ParseWhole(word, read) || !std::isfinite(read)) return false;
    value = read;
    return true;
}
static bool ParseWord(const std::string& word, bool& value) {
    // The result tells whether the word was understood, not what it means; "off" therefore also
    // returns true.
    for (const char* yes : {"true", "yes", "on", "1"})
        if (EqualNoCase(word, yes)) return value = true;
    for (const char* no : {"false", "no", "off", "0"})
        if (EqualNoCase(word, no)) {
            value = false;
            return true;
        }
    return false;
}

bool ParseSetting(const std::vector<std::string>& words, bool& value) {
    return words.size() == 1 && ParseWord(words[0], value);
}
bool ParseSetting(const std::vector<std::string>& words, int& value) {
    return words.size() == 1 && ParseWord(words[0], value);
}
bool ParseSetting(const std::vector<std::string>& words, float& value) {
    return words.size() == 1 && ParseWord(words[0], value);
}
bool ParseSetting(const std::vector<std::string>& words, std::string& value) {
    if (words.size() != 1) return false;
    value = words[0];
    return true;
}
bool ParseSetting(const std::vector<std::string>& words, std::array<int, 2>& value) {
    // When only the second word is bad, the first number has already been stored. Setting::Read
    // parses into a value of its own, so the setting itself never gets half a pair.
    return words.size() == 2 && ParseWord(words[0], value[0]) && ParseWord(words[1], value[1]);
}

std::string FormatSetting(bool value) { return value ? "true" : "false"; }
std::string FormatSetting(int value) { return std::to_string(value); }
std::string FormatSetting(float value) {
    char text[64];
    // Gives the shortest text that reads back as the same number, whatever the system's locale:
    // 0.1 stays "0.1".
    return {text, std::to_chars(text, text + sizeof text, value).ptr};
}
// Quoted so that a text with spaces comes back as the single word that ParseSetting demands.
std::string FormatSetting(const std::string& value) { return QuoteText(value); }
std::string FormatSetting(const std::array<int, 2>& value) {
    return std::to_string(value[0]) + " " + std::to_string(value[1]);
}

static bool TakeUsageCounter(const TextLine& line) {
    int count = 0;
    if (line.words.size() != 3 || !EqualNoCase(line.words[0], "Helper") || !ParseWord(line.words[2], count))
        return false;
    // A counter with an unknown name gives false, and the caller keeps its line with the unclaimed
    // ones. A negative count becomes 0.
    for (int i = 0; i < UsageCounterCount; ++i)
        if (line.words[1] == UsageHints[i].name) {
            UsageCounters[i] = std::max(count, 0);
            return true;
        }
    return false;
}

static std::string JoinWords(const TextLine& line) {
    std::string text;
    for (const std::string& word : line.words) {
        // Words that could be split or read differently next time are quoted; the rest stay bare.
        // The words Foo and "a b" give Foo "a b", with one space between words whatever the file
        // had.
        const bool plain =
            !word.empty() && word.find_first_of(" \t\"\\\n") == std::string::npos && word.substr(0, 2) != "//";
        text += (text.empty() ? "" : " ") + (plain ? word : QuoteText(word));
    }
    return text;
}

static void ReadSettings(SettingsFile kind) {
    auto& unclaimed = UnclaimedLines[int(kind)];
    // Emptied first, so that a second reading doesn't double the lines. A missing file changes no
    // setting here.
    unclaimed.clear();
    std::string text;
    // The user's own, whatever packs and mods hold.
    if (!ReadDiskFile(FindBelow(UserFolder(), FileName(kind)), text)) return;
    const TextLines file = SplitTextLines(FileName(kind), text);
    for (const TextLine& line : file.lines) {
        const auto is = [&](const SettingBase* setting) {
            return setting->file == kind && EqualNoCase(setting->name, line.words[0]);
        };
        // The search ignores case. A setting that occurs twice in the file ends with its last
        // valid value.
        const auto setting = std::find_if(AllSettings().begin(), AllSettings().end(), is);
        if (setting == AllSettings().end()) {
            if (kind != SettingsFile::Main || !TakeUsageCounter(line)) unclaimed.push_back(JoinWords(line));
        } else if (!(*setting)->Read({line.words.begin() + 1, line.words.end()})) {
            // A failed Read hasn't touched the value, so Write shows the one that remains in
            // force.
            file.Complain(line, "Unexpected value of " + line.words[0] + ": it stays " + (*setting)->Write());
        }
    }
}

void ReadConfigFile() { ReadSettings(SettingsFile::Main); }

void ReadGraphicsFile() {
    // A setting that the file doesn't name returns to its normal value; ReadConfigFile leaves such
    // a setting as it is.
    for (SettingBase* setting : AllSettings())
        if (setting->file == SettingsFile::Graphics) setting->Reset();
    ReadSettings(SettingsFile::Graphics);
}

static void WriteSettings(SettingsFile kind) {
    std::vector<SettingBase*> settings;
    for (SettingBase* setting : AllSettings())
        if (setting->file == kind) settings.push_back(setting);
    // Settings register in the order in which globals are constructed, which isn't fixed between
    // source files. Sorting keeps the written file steady.
    std::sort(settings.begin(), settings.end(),
              [](const SettingBase* a, const SettingBase* b) { return std::strcmp(a->name, b->name) < 0; });

    FileStruct file;
    file.Open(FileName(kind), "w", true);
    for (const SettingBase* setting : settings) file.Printf("%s %s\n", setting->name, setting->Write().c_str());
    // Counters go into the main file alone, and those at 0 are left out.
    for (int i = 0; kind == SettingsFile::Main && i < UsageCounterCount; ++i)
        if (UsageCounters[i] > 0) file.Printf("Helper %s %d\n", UsageHints[i].name, UsageCounters[i]);
    for (const std::string& line : UnclaimedLines[int(kind)]) file.Printf("%s\n", line.c_str());
    file.Close();
}

bool WriteConfigFile() {
    // Cleared before the writing, so that a request from another thread meanwhile isn't lost.
    // After a failure it stays cleared.
    ConfigWriteRequested = false;
    try {
        // A full disk costs the changed settings, not the running game.
        const GuardedLoad guard;
        // A failure ends the sequence: files before it are already written, those after it aren't
        // attempted.
        WriteSettings(SettingsFile::Main);
        WriteHotkeysFile();
        WriteSettings(SettingsFile::Graphics);
        return true;
    } catch (const DataError&) {
        return false;
    }
}
