/*
 * Answers the language calls without any tables: no languages to list, a fixed code, no numbered
 * strings, and keys and texts handed back unchanged. Loading tables or setting a language runs
 * into UNBUILT().
 */
#include "core/language.h"

#include "core/unbuilt.h"

LoadingScreenList LoadingTexts, LoadingImages;

void LoadingScreenList::ChooseRandom() { Choose(0); }

const std::vector<LanguageInfo>& LanguageList() {
    static const std::vector<LanguageInfo> none;
    return none;
}
const char* CurrentLanguageCode() { return "ENG"; }
void LoadLanguageTables() { UNBUILT(); }
void FreeLanguageTables() {}
void SetLanguage(int) { UNBUILT(); }
const char* GetUIString(int) { return "UI string missing."; }
bool HasUIString(int) { return false; }
// Callers must be ready for null here.
const char* GetLocalizedName(const char*) { return nullptr; }
const char* TranslateKeyedText(const char* key) { return key; }
std::string RecodeText(std::string_view text) { return std::string(text); }
