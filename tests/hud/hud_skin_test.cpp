/*
 * Writes small skin texts into a test folder, has LoadHudSkin or UseHudSkin read them, and looks
 * at what then stands in SkinSpriteTable and SkinOffsetTable and behind FindHudSkinElement. The
 * tables are shared and outlive a load, so a test that asks whether an entry gets filled sets it
 * to null first. The last test reads the built game data instead and wants a usable sprite in each
 * place of the table.
 */
#include "ui/hud_skin.h"

#include "build_folders.h"
#include "core/text/parser.h"
#include "core_folders.h"
#include "graph/lazy_image.h"
#include "graph/sprite.h"

// Clears nothing beforehand, so a second call within a test shows what a load keeps from the one
// before.
static void Load(const TestFolders& folders, const std::string& text) {
    folders.Put(folders.Data() + "UI/test.txt", text);
    LoadHudSkin("UI/test.txt");
}

TEST(HudSkin, LaterFilesLieOverEarlierOnes) {
    const TestFolders folders;
    SkinSpriteTable[Info_Middle] = nullptr;
    Load(folders,
         "Source \"a.png\"\n"
         "Element Info_Top 1 2 30 40  Element 1 5 6 7 8  Element \"path/Attack\" 0 0 64 64  Element \"old\" 0 0 1 1\n"
         "Offset Info_Top -3 4\n"
         "Source \"b.png\" Element 0 9 8 7 6\n"
         "Offset 1 11 12  Element 2 1 1 1 1");
    const AtlasSprite* top = SkinSpriteTable[Info_Top];
    ASSERT_TRUE(top && SkinSpriteTable[Info_Bottom]);
    EXPECT_EQ(top->image, GetLazyImage("b.png"));
    // Element 0 is Info_Top again, now from b.png: 9 8 7 6 are x, y, width and height, so sourceX
    // goes from 1 to 9 and height from 40 to 6.
    EXPECT_EQ(top->sourceX, 9);
    EXPECT_EQ(top->height, 6);
    EXPECT_EQ(SkinOffsetTable[Info_Top].x, -3);
    EXPECT_EQ(SkinOffsetTable[Info_Bottom].y, 12);
    EXPECT_FALSE(SkinSpriteTable[Info_Middle]) << "an element after an offset ends the file";
    const AtlasSprite* attack = FindHudSkinElement("path/attack");
    ASSERT_TRUE(attack);

    // Both spellings mean one element and the later one wins, hence 4 and not 3. The sprite is
    // overwritten where it lies, so the pointer taken before sees the new numbers.
    Load(folders, "Source \"c.png\" Element \"PATH/ATTACK\" 3 0 64 64 Element \"path/attack\" 4 0 64 64");
    EXPECT_EQ(FindHudSkinElement("path/attack"), attack) << "what units keep stays good";
    EXPECT_EQ(attack->sourceX, 4);
    // Named elements last only until the next load, while the numbered Info_Top, which this text
    // leaves out, keeps its 9.
    EXPECT_FALSE(FindHudSkinElement("old"));
    EXPECT_EQ(SkinSpriteTable[Info_Top], top);
    EXPECT_EQ(top->sourceX, 9);

    // No Source comes before this element, and its 1 must not replace the 9.
    Load(folders, "Element 0 1 1 1 1");
    LoadHudSkin("UI/missing.txt");
    EXPECT_EQ(top->sourceX, 9);
    EXPECT_FALSE(FindHudSkinElement("path/attack"));
}

TEST(HudSkin, AMapsOwnSkinEndsWithItsGame) {
    const TestFolders folders;
    folders.Put(folders.Data() + "UI/UI.txt", "Source \"a.png\" Element Info_Top 1 0 1 1 Element Info_Bottom 1 0 1 1");
    folders.Put(folders.Data() + "UI/own.txt", "Source \"a.png\" Element Info_Top 2 0 1 1");
    // The second round must bring back the 1 of UI.txt after the 2 of own.txt. Info_Bottom stands
    // only in UI.txt and stays 1 throughout.
    for (const auto& [own, top] : {std::pair("UI/own.txt", 2), {"", 1}, {"UI/own.txt", 2}}) {
        UseHudSkin(own);
        EXPECT_EQ(SkinSpriteTable[Info_Top]->sourceX, top);
        EXPECT_EQ(SkinSpriteTable[Info_Bottom]->sourceX, 1);
    }
}

TEST(HudSkin, TheUsualSkinTakesTheMissingOnesPlace) {
    const TestFolders folders;
    SkinSpriteTable[Info_Top] = nullptr;
    folders.Put(folders.Data() + "UI/UI.txt", "Source \"a.png\" Element Info_Top 1 2 30 40");
    LoadHudSkin("UI/lost.txt");
    EXPECT_TRUE(SkinSpriteTable[Info_Top]);
    EXPECT_THAT(folders.Log(), testing::HasSubstr("UI/lost.txt is missing"));
}

TEST(HudSkin, NumbersOutsideTheTableAreErrors) {
    const TestFolders folders;
    const ParseErrorList errors;
    Load(folders, "Source \"a.png\" Element 703 1 1 1 1 Element -1 1 1 1 1 Element Info_Top 5 0 1 1 Offset 9999 1 1");
    // The three are 703, -1 and 9999. Info_Top stands between them and is still read, so a bad
    // number doesn't end the file.
    EXPECT_EQ(errors.texts.size(), 3u);
    EXPECT_EQ(SkinSpriteTable[Info_Top]->sourceX, 5);
}

TEST(HudSkin, TheGamesSkinHasEveryElement) {
    SetDataFolder(BuiltDataFolder);
    LoadHudSkin("UI/UI.txt");
    for (int i = 0; i < SkinElementCount; i++) {
        ASSERT_TRUE(SkinSpriteTable[i]) << i;
        EXPECT_GT(SkinSpriteTable[i]->width, 0) << i;
        EXPECT_GT(SkinSpriteTable[i]->height, 0) << i;
    }
    for (const char* name :
         {"path/direction", "path/direction_err", "path/attack", "path/attack nuclear", "path/follow",
          "path/patrol path", "path/PatrolPoints", "path/PatrolPointsLand", "path/launch STD"})
        EXPECT_TRUE(FindHudSkinElement(name)) << name;
    SetDataFolder("");
}
