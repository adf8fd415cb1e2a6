/*
 * Finds the language folders, settles which one is the player's, and fills the tables of numbered
 * texts, keyed texts and loading screen entries. LoadLanguageTables empties the tables, lets
 * ScanLanguages rank the folders, and then sends the lines of each language file to one of the
 * Take functions. Weaker languages are read first, so a stronger one overwrites them and its gaps
 * keep a text in another language. The lookups return pointers into these static tables, which no
 * lock guards, so loading must not run beside them.
 */
#include "core/text/language.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cstdlib>
#include <functional>
#include <ranges>
#include <unordered_map>

#include "core/files/file.h"
#include "core/files/layers.h"
#include "core/files/mods.h"
#include "core/files/paths.h"
#include "core/files/settings.h"
#include "core/log.h"
#include "core/text/text.h"
#include "core/text/text_lines.h"

constexpr int MaxUIStrings = 8192;

LoadingScreenList LoadingTexts, LoadingImages;

namespace {
using CodePage = std::array<char32_t, 128>;  // of the bytes from 128 on

struct Language : LanguageInfo {
    CodePage codePage;
};
}  // namespace

static std::vector<LanguageInfo> Languages;
static std::vector<Language> LanguagesByRank;  // the player's own, then English, then the others
static std::string CurrentCode = "ENG";
static std::vector<std::string> UIStrings(MaxUIStrings);
static std::unordered_map<std::string, std::string, TextHash, std::equal_to<>> KeyedTexts;

// With no entries the choice becomes -1, which also keeps the remainder from dividing by zero.
void LoadingScreenList::ChooseRandom() { Choose(Entries.empty() ? -1 : std::rand() % int(Entries.size())); }

const std::vector<LanguageInfo>& LanguageList() { return Languages; }
const char* CurrentLanguageCode() { return CurrentCode.c_str(); }

// Takes decimal numbers and hexadecimal ones with 0x, and only if the whole word is used up:
// "0x80" gives 128, while "12a" and a bare "0x" fail.
static bool ReadNumber(const std::string& word, int& value) {
    const bool hex = word.size() > 2 && word[0] == '0' && (word[1] == 'x' || word[1] == 'X');
    const char* const end = word.data() + word.size();
    const auto [stop, error] = std::from_chars(word.data() + (hex ? 2 : 0), end, value, hex ? 16 : 10);
    return error == std::errc() && stop == end;
}

// "codepage.table": `Name "English"`, `Code ENG`, and a line "byte character" for each byte that isn't the same in
// Latin-1.
static Language ReadCodePageTable(const std::string& folder) {
    Language language;
    language.Folder = language.Display = folder;
    // Until the table names a code, the first three letters of the folder serve: "English" gives
    // "ENG".
    language.Code = folder.substr(0, 3);
    UpperCaseAscii(language.Code);
    // In Latin-1 each byte is its own character number, so the table needs to list only the bytes
    // that differ.
    for (int i = 0; i < 128; ++i) language.codePage[i] = 128 + i;

    const std::string name = "Lang/" + folder + "/codepage.table";
    std::vector<uint8_t> bytes;
    if (!ReadWholeFile(name.c_str(), bytes)) {
        LogWarning("%s is missing: the language is shown by its folder's name\n", name.c_str());
        return language;
    }
    const TextLines file = SplitTextLines(name, {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
    for (const TextLine& line : file.lines) {
        int byte = 0, character = 0;
        if (line.words.size() != 2)
            file.Complain(line, "Expected two words");
        else if (EqualNoCase(line.words[0], "Name"))
            language.Display = line.words[1];
        else if (EqualNoCase(line.words[0], "Code"))
            language.Code = line.words[1];
        else if (ReadNumber(line.words[0], byte) && ReadNumber(line.words[1], character) && byte >= 128 && byte < 256 &&
                 character > 0 && character < 0x110000)
            language.codePage[byte - 128] = character;
        else
            file.Complain(line, "Unexpected " + line.words[0]);
    }
    return language;
}

// Plain ASCII is valid UTF-8 too and comes back unchanged. As soon as the text as a whole isn't
// valid, each byte from 128 on goes through the code page on its own.
static std::string Recode(std::string_view text, const CodePage& codePage) {
    if (IsValidUtf8(text)) return std::string(text);
    std::string recoded;
    for (const unsigned char c : text) AppendUtf8(recoded, c < 128 ? c : codePage[c - 128]);
    return recoded;
}

std::string RecodeText(std::string_view text) {
    return Recode(text, LanguagesByRank.empty() ? CodePage() : LanguagesByRank.front().codePage);
}

// Calls `take` for each line that the game, the mods and the player have in a language file; the strongest last.
static void ReadLanguageFile(const Language& language, const char* name,
                             const std::function<void(const TextLines&, const TextLine&)>& take) {
    const std::string path = "Lang/" + language.Folder + "/" + name;
    for (const FoundFile& file : FindAllFiles(path.c_str()) | std::views::reverse) {
        std::string text(file.bytes.begin(), file.bytes.end());
        // The bytes of a packed file came with the search; a file on the disk is read only now.
        if (!file.packed) ReadDiskFile(file.path, text);
        const TextLines lines = SplitTextLines(NameWithMod(path, file.mod), Recode(text, language.codePage));
        for (const TextLine& line : lines.lines) take(lines, line);
    }
}

// A later line with the same number wins. An empty text also replaces the earlier one, and
// HasUIString then counts the number as missing.
static void TakeNumberedText(const TextLines& file, const TextLine& line) {
    int number = 0;
    if (line.words.size() != 2 || !ReadNumber(line.words[0], number) || number < 0 || number >= MaxUIStrings)
        file.Complain(line, "Expected a number below 8192 and a text in quotes");
    else
        UIStrings[number] = line.words[1];
}

static void TakeKeyedText(const TextLines& file, const TextLine& line) {
    if (line.words.size() != 2)
        file.Complain(line, "Expected a key and a text, both in quotes");
    else
        KeyedTexts[line.words[0]] = line.words[1];
}

static void TakeLoadingEntry(const TextLines& file, const TextLine& line) {
    if (line.words.size() == 1)
        LoadingTexts.Entries.push_back(line.words[0]);
    else if (line.words.size() == 2 && EqualNoCase(line.words[0], "Image"))
        LoadingImages.Entries.push_back(line.words[1]);
    else
        file.Complain(line, "Expected a text in quotes, or Image and a file name in quotes");
}

// Makes the list of languages and finds the player's in it.
static void ScanLanguages() {
    Languages.clear();
    std::vector<Language> found;
    for (const std::string& folder : ListDataFolderFiles("Lang", true)) {
        if (found.size() == MaxLanguages) {
            LogWarning("More than %d languages: Lang/%s is left out\n", MaxLanguages, folder.c_str());
            break;
        }
        found.push_back(ReadCodePageTable(folder));
    }
    if (found.empty()) {
        LogWarning("There is no folder below Lang: the game has no texts\n");
        return;
    }
    // A copy, because Locale itself is set to the folder that was found, and the warning still has
    // to tell what was asked for.
    const std::string wanted = Locale;
    const auto is = [](const std::string& name) {
        return [&name](const Language& language) { return EqualNoCase(language.Folder, name); };
    };
    auto current = std::find_if(found.begin(), found.end(), is(wanted));
    if (current == found.end()) {
        current = std::find_if(found.begin(), found.end(), is("English"));
        if (current == found.end()) current = found.begin();
        LogWarning("There is no language %s: %s is used\n", wanted.c_str(), current->Folder.c_str());
    }
    // The mark has to be set before the list is copied and sorted: the copy in Languages carries
    // it, and the sort puts the marked language first. After the sort this iterator may point to
    // another language, so folder and code are taken before it.
    current->Current = true;
    Locale = current->Folder;
    CurrentCode = current->Code;
    Languages.assign(found.begin(), found.end());
    // Sorts by the pair (current, English), the greater first. With German chosen among English,
    // French and German the pairs are (0,1), (0,0) and (1,0), which gives German, English, French.
    // The sort is stable, so the rest keep the order of their folders.
    std::ranges::stable_sort(found, std::greater(), [&](const Language& language) {
        return std::pair(language.Current, EqualNoCase(language.Folder, "English"));
    });
    LanguagesByRank = std::move(found);
}

// May be called again at any time to reload. It frees the old tables first, so that no text of the
// former language or mods stays behind.
void LoadLanguageTables() {
    FreeLanguageTables();
    ScanLanguages();
    if (Languages.empty()) return;
    // A text that the player's language lacks is shown in another.
    for (const Language& language : LanguagesByRank | std::views::reverse) {
        // If English and German both have the number 7, English is stored first and German, as the
        // player's language, overwrites it.
        ReadLanguageFile(language, "UI.lng", TakeNumberedText);
        for (const char* name : {"city.lng", "unit.lng", "tech_t.lng", "scenario.lng"})
            ReadLanguageFile(language, name, TakeKeyedText);
    }
    // Here the strongest language comes first and the first one with any entry ends the search.
    // Entries are appended and not replaced, so reading further languages would mix them on the
    // loading screen.
    for (const Language& language : LanguagesByRank)
        if (LoadingTexts.Entries.empty() && LoadingImages.Entries.empty())
            ReadLanguageFile(language, "loading.lng", TakeLoadingEntry);
    if (std::all_of(UIStrings.begin(), UIStrings.end(), [](const std::string& text) { return text.empty(); }))
        LogWarning("Lang/%s/UI.lng is missing: the game has no texts\n", Locale.Get().c_str());
}

void FreeLanguageTables() {
    // The texts are emptied but the vector keeps its 8192 places, because lookups index it after
    // checking only against MaxUIStrings.
    for (std::string& text : UIStrings) text.clear();
    KeyedTexts.clear();
    LoadingTexts = {};
    LoadingImages = {};
}

// The index is a position in LanguageList. Locale has to be set before the reload, which looks for
// the folder of that name. All pointers from GetUIString and GetLocalizedName end here.
void SetLanguage(int index) {
    if (index < 0 || index >= int(Languages.size())) return;
    Locale = Languages[index].Folder;
    LoadLanguageTables();
}

bool HasUIString(int number) { return number >= 0 && number < MaxUIStrings && !UIStrings[number].empty(); }
const char* GetUIString(int number) { return HasUIString(number) ? UIStrings[number].c_str() : "UI string missing."; }

const char* GetLocalizedName(const char* key) {
    if (!key) return nullptr;
    // Looks up by view, without building a string. Keys have to match exactly, with their case.
    const auto found = KeyedTexts.find(std::string_view(key));
    return found == KeyedTexts.end() ? nullptr : found->second.c_str();
}

const char* TranslateKeyedText(const char* key) {
    const char* text = GetLocalizedName(key);
    return text ? text : key;
}
