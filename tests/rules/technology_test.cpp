/*
 * Tests how technologies are read from text and how research on them is kept for each player. The
 * first group of tests loads short definitions and looks at inheritance, later changes, errors and
 * the log. The second adds a world, sets progress directly and asks who has, may use or can reach
 * a technology. Points in the text are hundredths, which TechText takes care of, so progress and
 * costs here are in whole points.
 */
#include "core/memory/bit_stream.h"
#include "rules/rule_fixture.h"
#include "rules/technologies/registry.h"

using testing::ElementsAre;
using testing::HasSubstr;

class TechnologyFile : public RuleFixture {
  protected:
    // Turns pointers into names, so that a failed comparison prints something readable. The
    // overload below does the same for links.
    static std::vector<std::string> Names(const std::vector<Technology*>& technologies) {
        std::vector<std::string> names;
        for (const Technology* technology : technologies) names.push_back(technology->name);
        return names;
    }
    static std::vector<std::string> Names(const TechnologyLinkList& links) {
        std::vector<std::string> names;
        for (const TechnologyLink& link : links) names.push_back(link.technology->name);
        return names;
    }
    std::vector<std::string> Order(const char* name, int player) {
        std::vector<Technology*> order;
        CollectResearchOrder(Tech(name), player, order);
        return Names(order);
    }
};

TEST_F(TechnologyFile, InheritsAlongPrerequisitesWhateverTheOrderOfTheText) {
    LoadTech("[TYPE] \"Land\" Name \"Land\" Description \"-\"\n" +
             TechText("Last", 9, "Parent \"Middle\" Parent \"Group\"") +
             TechText("Middle", 5, "Parent \"First\" TechLevel 2") + TechText("Group", 0, "Parent \"Elsewhere\"") +
             TechText("Elsewhere", 1, "ResearchStream -2 TechLevel 4") +
             TechText("First", 5, "Type \"Land\" TechLevel 3 NoAutoUnlockTillLevel 5"));
    // Points are not inherited, unlike the rest. Last gets the level 4 and the stream -2 from
    // Elsewhere, through Group, which has no points and only passes them on. The 5 and the type
    // Land come from First through Middle.
    EXPECT_FLOAT_EQ(Tech("Last").points, 9);
    EXPECT_EQ(Tech("Middle").techLevel, 3);  // never below what it needs
    EXPECT_EQ(Tech("Last").techLevel, 4);
    EXPECT_EQ(Tech("Last").noAutoUnlockTillLevel, 5);
    EXPECT_EQ(Tech("Last").researchStream, -2);
    EXPECT_EQ(Tech("Middle").researchStream, 0);
    EXPECT_THAT(Names(Tech("Last").types), ElementsAre("Land"));
}

TEST_F(TechnologyFile, LaterDefinitionsChangeEarlierOnes) {
    LoadTech(TechText("A", 1) + TechText("B", 2, "LeadsTo \"A\" LeadsTo \"C\" HideLink") + TechText("C", 3) +
             TechText("D", 4) +
             "[TECHNOLOGY] \"b\" MODIFY Points 700 delete LeadsTo \"A\" Parent \"D\" Before \"C\"\n"
             "[TECHNOLOGY] \"C\" Name \"New\" Description \"-\" Parent \"A\" Place Before \"A\"\n"
             "[TECHNOLOGY] \"D\" remove\n");
    // C was defined again with Place Before "A" and moves to the front, and D was removed.
    EXPECT_THAT(Names(Technologies.all), ElementsAre("C", "A", "B"));
    EXPECT_FLOAT_EQ(Tech("B").points, 7);
    // A comes from the new definition of C. B comes from its own LeadsTo "C", which outlasts both
    // the change to B and the new definition of C; only the link from B to A was deleted.
    EXPECT_THAT(Names(Tech("C").prerequisites), ElementsAre("A", "B"));
    EXPECT_EQ(Tech("C").localizedName, "New");
    // A second definition without MODIFY starts from nothing, so the 3 points of the first are
    // gone. B was changed with MODIFY and keeps what the text doesn't mention.
    EXPECT_EQ(Tech("C").points, 0);
    // Definitions may still name what was removed.
    EXPECT_EQ(FindTechnologyByName("d", false), &Tech("D"));
    // The removed technology is still found by name but no longer by its identifier.
    EXPECT_EQ(FindTechnologyByUID(Tech("D").uid, false), nullptr);
    EXPECT_EQ(FindTechnologyByName("BASE", false), nullptr);
}

TEST_F(TechnologyFile, ErrorsNameTheirPlaceAndTheMendedFileLoads) {
    struct {
        std::string text;
        const char* error;
    } cases[] = {
        {"\n[TECHNOLOGY] \"A\" Points 100", "(tech.txt, 2) A: No technology name for A"},
        {TechText("A", 1, "Type \"Sea\""), "A: Technology Type not found Sea"},
        {TechText("A", 1, "delete Points"), "A: Only LeadsTo, Parent or AchievementProperty is possible after Delete"},
        {TechText("A", 1, "Place After \"X\""), "A: Technology not found X"},
        {TechText("A", 1, "Parent \"C\"") + TechText("B", 1, "Parent \"A\"") + TechText("C", 1, "Parent \"B\""),
         "(tech.txt, 1) A: Technologies need each other: A needs C needs B needs A"},
    };
    for (const auto& c : cases) {
        // The place is the line where the definition begins, which is why the first text starts
        // with an empty line and expects 2.
        EXPECT_THAT(ErrorOf([&] { LoadTech(c.text); }), HasSubstr(c.error));
        // A load that broke off must leave nothing behind that would disturb the next one in the
        // same process.
        EXPECT_EQ(ErrorOf([&] { LoadTech(TechText("A", 1)); }), "");
        EXPECT_FLOAT_EQ(Tech("A").points, 1);
    }
}

TEST_F(TechnologyFile, AWordThatEndsItIsLogged) {
    LoadTech(TechText("A", 1) + "\nPonits 3\n" + TechText("B", 1));
    EXPECT_EQ(FindTechnologyByName("B", false), nullptr);
    EXPECT_THAT(folders.Log(), HasSubstr("(tech.txt, 3) Unknown word Ponits"));
}

// ---- Research ----

class ResearchState : public TechnologyFile {
  protected:
    TestWorld world;
};

TEST_F(ResearchState, KnowsWhoHasWhat) {
    LoadTech(TechText("A", 10) + TechText("B", 10) + TechText("Both", 0, "Parent \"A\" Parent \"B\"") +
             TechText("Mine", 10, "CanBeResearched 0 Parent \"S_FACTION_ID_1\"") +
             TechText("Shut", 10, "Parent \"BLOCKER\"") + TechText("NotBoth", 10, "BlockedBy \"A\""));
    // Works on the loaded definitions and so has to come after LoadTech. The masks hold a bit for
    // each player who can't obtain a technology.
    ComputeTechnologyDisabledMasks();
    SetTechnologyProgress(Tech("A"), 1, 10);
    SetTechnologyProgress(Tech("B"), 1, 9.99f);
    EXPECT_TRUE(IsTechnologyResearched(Tech("A"), 1));
    EXPECT_FALSE(IsTechnologyResearched(Tech("A"), 0));
    // A group without points counts as researched as soon as all its prerequisites are; B still
    // lacks 0.01.
    EXPECT_FALSE(IsTechnologyResearched(Tech("Both"), 1));
    // With -1 no particular player is meant and the answer is yes, although nobody has completed
    // B.
    EXPECT_TRUE(IsTechnologyResearched(Tech("B"), -1));
    SetTechnologyProgress(Tech("B"), 1, 10);
    EXPECT_TRUE(IsTechnologyResearched(Tech("Both"), 1));

    EXPECT_TRUE(IsTechnologyResearched(Tech("S_FACTION_ID_1"), 1));
    // Mine can't be researched and hangs on the identity of player 1, so it is closed to everybody
    // else.
    EXPECT_EQ(PlayerSet(Tech("Mine").disabledMask), PlayerSet::Everybody - PlayerSet(1));
    EXPECT_EQ(PlayerSet(Tech("Shut").disabledMask), PlayerSet::Everybody);
    EXPECT_EQ(PlayerSet(Tech("NotBoth").disabledMask).bits, 7u);  // all three can obtain A

    BanWithSuccessors(Tech("A"), WorldHalf::Reference);
    // A ban doesn't take the knowledge away: A stays researched and only its use is forbidden. The
    // group Both, which has no progress of its own, stops counting.
    EXPECT_TRUE(IsTechnologyResearched(Tech("A"), 1));
    EXPECT_FALSE(MayUseTechnology(Tech("A"), 1, WorldHalf::Reference));
    EXPECT_FALSE(IsTechnologyResearched(Tech("Both"), 1));
    UnbanWithPrerequisites(Tech("A"), WorldHalf::Reference);
    // Lifting the ban on A is enough to make its successor Both usable again.
    EXPECT_TRUE(MayUseTechnology(Tech("Both"), 1, WorldHalf::Reference));

    TestWorld head(true);
    // Progress belongs to a world, and this new one, now current for the thread, has none.
    EXPECT_FALSE(IsTechnologyResearched(Tech("A"), 1));
}

TEST_F(ResearchState, FindsTheWayToATechnology) {
    //   D <- B, C <- A, and A also needs a group whose way is barred
    LoadTech(TechText("A", 8, "Parent \"B\" Parent \"C\" Parent \"Barred\"") +
             TechText("B", 4, "Parent \"D\" TechLevel 3") + TechText("C", 2, "Parent \"D\" TechLevel 2") +
             TechText("D", 1, "TechLevel 1") + TechText("Barred", 0, "Parent \"Gift\"") +
             TechText("Gift", 5, "CanBeResearched 0"));
    // C comes before B, which is named first but has the higher level and cost. Gift can't be
    // researched, so neither it nor the group behind it is suggested.
    EXPECT_THAT(Order("A", 0), ElementsAre("D", "C", "B"));
    EXPECT_FALSE(IsTechnologyResearched(Tech("D"), 0));  // it was only supposed
    std::vector<Technology*> missing;
    CollectMissingPrerequisites(Tech("A"), 0, missing);
    // This list follows the parents as they are written, each one after what it needs itself,
    // hence B before C.
    EXPECT_THAT(Names(missing), ElementsAre("D", "B", "C"));

    SetTechnologyProgress(Tech("D"), 0, 1);
    SetTechnologyProgress(Tech("C"), 0, 1.5f);
    // With 1.5 of its 2 points C is not complete and so still the next step.
    EXPECT_EQ(FindNextPrerequisite(Tech("A"), 0), &Tech("C"));
    EXPECT_FLOAT_EQ(GetTechLevelCostMultiplier(0, Tech("C")), 2.25f);  // two levels above the player's, 1.5 each
    // B is three levels above the player's, so the factor is 1.5 * 1.5 * 1.5 = 3.375 and the cost
    // 4 * 3.375 = 13.5.
    EXPECT_FLOAT_EQ(GetTotalResearchCost(Tech("B"), 0), 4 * 3.375f);
    // Dependence reaches through several steps, but B and C merely share a prerequisite.
    EXPECT_TRUE(DependsOn(&Tech("A"), &Tech("D")));
    EXPECT_FALSE(DependsOn(&Tech("B"), &Tech("C")));

    ComputeTechnologyReachability(0);
    EXPECT_EQ(Tech("B").reachability, 4);
    EXPECT_EQ(Tech("Gift").reachability, 3);
    // A gets the value of Gift, which it needs by way of Barred, although its parent B has 4.
    EXPECT_EQ(Tech("A").reachability, 3);
}

TEST_F(ResearchState, TravelsInAStream) {
    LoadTech(TechText("A", 10) + TechText("B", 10) + TechText("C", 10));
    // More than the cost of 10. What comes back from the stream below is 10, so the surplus is not
    // kept.
    SetTechnologyProgress(Tech("A"), 0, 12);
    SetTechnologyProgress(Tech("A"), 2, 3);
    Tech("B").banned = {1, 1};
    BitStream stream;
    WriteResearchState(stream);

    ResetTechnologyResearchState();
    // Set only after writing, so the stream knows nothing of this ban. That it survives the
    // damaged stream and is gone after the whole one shows that reading replaces the state and
    // doesn't add to it.
    Tech("C").banned = {1, 1};
    // Lacks the last four bytes. It is a stream of its own, so the whole one is still unread for
    // the second attempt.
    BitStream cut(stream.Data(), stream.ByteCount() - 4);
    EXPECT_FALSE(ReadResearchState(cut));
    EXPECT_TRUE(BannedInCurrentWorld(Tech("C")));  // a damaged stream changes nothing
    EXPECT_TRUE(ReadResearchState(stream));
    EXPECT_FLOAT_EQ(GetProgress(Tech("A"), 0), 10);
    EXPECT_FLOAT_EQ(GetProgress(Tech("A"), 2), 3);
    EXPECT_TRUE(BannedInCurrentWorld(Tech("B")));
    EXPECT_FALSE(BannedInCurrentWorld(Tech("C")));
}
