/*
 * Checks how pictures are chosen from description files: movie frames by index and size on the
 * screen, and icon variants by the player's prefix. GetMovie gives the same Movie for a name in
 * either case until FreeMovieTable ends it. For variants, the place of the player's prefix in the
 * list is the number looked for.
 */
#include "graph/movie.h"

#include "core/failure.h"
#include "core/files/factions.h"
#include "core/text/parser.h"
#include "graph/variants.h"
#include "test_display.h"

namespace {
const char TankMovie[] = R"(MOVIE
Level 0
Image "tank.png"
Anchor 0.25
Frame 0 0 64 48
Frames 3 2 0 48 64 48
Level 32
Image "Images/small.png"
Frames 4 4 0 0 32 24
Overlay "dish.png" 0 0 16 16 120
[END]
)";

TEST(MovieTest, PicksTheLevelForTheSize) {
    TestDisplay display(64, 64);
    FreeMovieTable();
    display.Put("Units/tank.midx", TankMovie);
    const Movie* movie = GetMovie("Units/Tank.midx");
    ASSERT_EQ(movie->frames.size(), 4u);
    EXPECT_EQ(movie, GetMovie("units/tank.midx"));
    EXPECT_EQ(movie->frames[3].image->name, "Units/tank.png");
    EXPECT_EQ(movie->frames[3].sourceX, 0);
    // "Frames 3 2" gives three frames, two in a row, starting at 0, 48. The third begins a new
    // row, so its y is 48 + 48 = 96.
    EXPECT_EQ(movie->frames[3].sourceY, 96);
    EXPECT_EQ(movie->frames[3].anchorY, 0.25f);
    EXPECT_EQ(movie->overlayPeriod, 120);
    const AtlasSprite* small = GetMovieFrameForSize(movie, 1, 20);
    EXPECT_EQ(small->image->name, "Images/small.png");
    EXPECT_EQ(small->sourceX, 32);
    EXPECT_EQ(GetSpriteNaturalWidth(small), 64) << "every level has the full frame's natural size";
    // Level 32 serves sizes up to 32: 20 takes the small picture, 33 the full one. An index past
    // the end gives the last frame.
    EXPECT_EQ(GetMovieFrameForSize(movie, 1, 33), &movie->frames[1]);
    EXPECT_EQ(GetMovieFrameForSize(movie, 99, 100), &movie->frames[3]);

    GuardedLoad guard;
    EXPECT_THROW(GetMovie("Units/none.midx"), DataError);
    FreeMovieTable();
}

TEST(VariantsTest, FollowThePlayersFaction) {
    TestDisplay display(64, 64);
    Parser factions = Parser::FromText("PREFIX \"EAST\" PREFIX \"WEST\" [END]", "model_info.txt");
    std::filesystem::create_directories(display.User() + "EAST");
    ClearModelPrefixList();
    ReadModelPrefixList(factions);
    ASSERT_EQ(ModelPrefixList().size(), 2u);
    SetPlayerPrefix(0, "EAST");
    SetPlayerPrefix(1, "WEST");
    SetPlayerPrefix(2, nullptr);
    auto nameFor = [](const ImageVariants& images, int player) {
        return GetImageVariant(&images, player)->image->name;
    };

    display.Put("Units/icon.txt", "Default \"a.png\" Variant 1 \"b.png\" Variant 7 \"c.png\"");
    ASSERT_TRUE(IsVariantFile("Units/icon.txt"));
    ImageVariants described("Units/icon.txt", true);
    // EAST is 0 in the list and has no variant here, so it gets the default, as does player 2 with
    // no prefix. WEST is 1 and has its own.
    EXPECT_EQ(nameFor(described, 0), "a.png");
    EXPECT_EQ(nameFor(described, 1), "b.png");
    EXPECT_EQ(nameFor(described, 2), "a.png");

    display.Put("Units/only.txt", "Variant 0 \"d.png\"");
    EXPECT_EQ(nameFor(ImageVariants("Units/only.txt", true), 1), "d.png") << "the first one stands for all";
    EXPECT_EQ(GetImageVariant(nullptr, 0), nullptr);
    EXPECT_FALSE(IsVariantFile("Units/none.txt"));
    ClearModelPrefixList();
}
}  // namespace
