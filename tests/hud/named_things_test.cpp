/*
 * Searches the game's sources and data for numbers and paths that name a text, a sound or a file,
 * and checks that each one found exists. ForEachMatch walks a folder and hands the first group of
 * every match, with the file it stood in, to the test's own check. The fixture points the game at
 * the built data and loads the language tables first, since the checks ask the game's own
 * functions.
 */
#include <regex>

#include "build_folders.h"
#include "core/files/file.h"
#include "core/text/language.h"
#include "core_folders.h"

namespace {

namespace fs = std::filesystem;

class NamedThings : public testing::Test {
  protected:
    NamedThings() {
        SetDataFolder(BuiltDataFolder);
        LoadLanguageTables();
    }
    ~NamedThings() override { SetDataFolder(""); }

    // What the pattern's group finds in the game's sources, or in the data that people wrote.
    template <class Check>
    static void ForEachMatch(const char* folder, const char* pattern, Check check) {
        const std::regex wanted(pattern);
        int matches = 0;
        for (const fs::directory_entry& entry : fs::recursive_directory_iterator(SourceFolder + std::string(folder))) {
            const std::string kind = entry.path().extension();
            if (kind != ".cpp" && kind != ".h" && kind != ".txt") continue;
            const std::string text = TestFolders::Text(entry.path());
            // The iterators only refer to the text and the pattern, so both must be named
            // variables that outlive the loop.
            for (std::sregex_iterator match(text.begin(), text.end(), wanted), end; match != end; ++match, ++matches)
                check((*match)[1].str(), entry.path().string());
        }
        // A pattern that finds nothing would let its test pass without checking a thing.
        EXPECT_GT(matches, 0) << pattern;
    }

    // As a member it is made before the constructor's body runs, so the data folder set there is
    // the one that counts.
    TestFolders folders;
};

TEST_F(NamedThings, TextsExist) {
    auto exists = [](const std::string& number, const std::string& where) {
        EXPECT_TRUE(HasUIString(std::stoi(number))) << number << " in " << where;
    };
    ForEachMatch("/src", R"(GetUIString\((\d+))", exists);
    // Takes two digits or more: "QuitQuestion = 512" gives 512, while "SomeText = 0" is passed
    // over.
    ForEachMatch("/src", R"(\b(?!Longest|DataDiffers)\w+(?:Text|Title|Question) = (\d{2,}))", exists);
    ForEachMatch("/data", R"(\b(?:Text|Name|BriefingText) ID (\d+))", exists);
    ForEachMatch("/data", R"(UI_STRING\((\d+))", exists);
    ForEachMatch("/data/TUTORIAL", R"(\bMessage (\d+))", exists);
}

TEST_F(NamedThings, SoundsExist) {
    auto exists = [](const std::string& slot, const std::string& where) {
        EXPECT_TRUE(FileExists(("SOUND/A/" + slot + ".flac").c_str())) << slot << " in " << where;
    };
    ForEachMatch("/src", R"(\w+Sound = (\d+))", exists);
    // The first number lies between 2100 and 2299, the second is the sound: "{2103, 45, W" gives
    // 45.
    ForEachMatch("/src/session", R"(\{2[12]\d\d, (\d+), [A-Z])", exists);  // of the journal's events
    ForEachMatch("/data", R"(\bSound (\d+))", exists);
}

TEST_F(NamedThings, FilesExist) {
    auto exists = [](const std::string& path, const std::string& where) {
        EXPECT_TRUE(FileExists(path.c_str())) << path << " in " << where;
    };
    // Wants a folder before the name, so a bare "a.png" is not looked for. The pattern itself
    // contains a bracket followed by a quote, which would end a raw string without the "re" mark.
    const char* file = R"re("((?!SAVES|Replays)[\w .-]+/[\w ./-]+\.(?:png|jpg|webp|txt|midx|ogg|glsl))")re";
    ForEachMatch("/src", file, exists);
    ForEachMatch("/data", file, exists);
}

}  // namespace
