#pragma once

#include <string>
#include <string_view>
#include <vector>

// A folder below "Lang".
struct LanguageInfo {
    std::string Folder;   // what the setting Locale takes
    std::string Display;  // as its own speakers call it
    std::string Code;     // three letters, as localised texts in definition files use it
    bool Current = false;
};
constexpr int MaxLanguages = 8;
const std::vector<LanguageInfo>& LanguageList();
const char* CurrentLanguageCode();

// The language files of the game and of every active mod, later ones adding to and replacing earlier ones.
void LoadLanguageTables();
void FreeLanguageTables();
void SetLanguage(int index);

// The numbered text, "UI string missing." without one. A text stays valid until the language tables are freed.
const char* GetUIString(int number);
bool HasUIString(int number);
// The text of a key (a city, unit, technology, scenario or region), or null.
const char* GetLocalizedName(const char* key);
// The text of a key, or the key itself.
const char* TranslateKeyedText(const char* key);

// From the current language's code page, in which files without a mark of their own are written, to UTF-8.
std::string RecodeText(std::string_view text);

// What the loading screen shows.
struct LoadingScreenList {
    std::vector<std::string> Entries;
    int Current = -1;  // position of the current choice; -1: none

    void ChooseRandom();
    void Choose(int position) { Current = position >= 0 && position < int(Entries.size()) ? position : -1; }
    const char* CurrentText() const { return Current < 0 ? nullptr : Entries[Current].c_str(); }
};
extern LoadingScreenList LoadingTexts;
extern LoadingScreenList LoadingImages;
