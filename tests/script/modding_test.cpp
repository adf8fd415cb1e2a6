/*
 * Tests the modding guide by playing its example: the code blocks are cut out of the text, handed
 * to a game as mod files, and the units, names and script they define are checked.
 */
#include "build_folders.h"
#include "core/text/language.h"
#include "rules/technologies/registry.h"
#include "scripted_game.h"

// The files of the guide's example: each block names its own in the first line.
static RuleData::ModFiles ReadExample() {
    RuleData::ModFiles files;
    std::istringstream guide(TestFolders::Text(std::string(SourceFolder) + "/docs/modding.md"));
    // Null outside a block, otherwise the file being filled. Only a line of three bare backticks
    // opens or closes a block.
    std::string* file = nullptr;
    for (std::string line; std::getline(guide, line);) {
        if (line == "```") {
            if (file) {
                file = nullptr;
            } else if (std::getline(guide, line)) {
                EXPECT_TRUE(line.starts_with("// ")) << line;
                file = &files[line.substr(3)];
            }
        } else if (file) {
            *file += line + "\n";
        }
    }
    return files;
}

TEST(ModdingGuide, ItsExampleCanBePlayed) {
    HeadlessGame game{"Scenario/NarrowSea/gibraltar.txt", 1, ReadExample()};
    EXPECT_EQ(FindUnitTypeByName("HeavyTank", true)->Tech, FindTechnologyByName("U_HeavyTank", true));
    // Called once the game has its mod files, as the name checked next comes from the example.
    LoadLanguageTables();
    EXPECT_STREQ(GetLocalizedName("U_HeavyTank"), "Heavy Tank");
    game.RunTo(100);
    // The League's own script goes on beside it.
    for (const auto& [type, count] : {std::pair("HeavyTank", 1u), {"MissileBoat", 3u}, {"Infantry", 2u}, {"Tank", 1u}})
        EXPECT_EQ(ScriptedGame::UnitsOf(ScriptedGame::NileLeague, type).size(), count) << type;
    CloseMessagePopup();
    EXPECT_EQ(game.rules.Warnings(), "");
}
