/*
 * Checks how a new game is set up: rules, the map's own settings, forces and research, teams and
 * colours, and the streams and files that carry them. The fixture loads rules, limits and a small
 * map into global state, and the tests change that state or the set-up on top of it. Changed rules
 * go into the set-up through ApplyAdvancedSettings, and DealForces then gives each side what the
 * rules still allow. What a player wants is kept apart from what he gets, so forces can come back
 * when a rule is lifted. Force lists are compared as text through Names, whole set-ups as bytes
 * through Bytes.
 */
#include "core/files/file.h"
#include "core/text/parser.h"
#include "core/text/text_format.h"
#include "menus/setup/advanced_settings.h"
#include "menus/setup/distribution_presets.h"
#include "menus/setup/force_shop.h"
#include "menus/setup/side_widgets.h"
#include "menus/setup/teams.h"
#include "menus/user_files.h"
#include "rule_data.h"
#include "rules/missiles/missile_type.h"
#include "rules/technologies/registry.h"
#include "rules/technologies/research.h"
#include "rules/units/values.h"
#include "seams/loading.h"
#include "session/game_limits.h"
#include "session/game_parameters.h"
#include "session/loading.h"
#include "session/rule_editing.h"
#include "session/setup_stream.h"
#include "state/map/map_struct.h"
#include "state/snapshot_version.h"
#include "test_display.h"
#include "ui/hud_skin.h"
#include "ui/message_popup.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

// A set-up of the small map, in the world in which the new-game screen judges it.
class GameSetup : public testing::Test {
  protected:
    // The rules come first, since units and technologies are looked up in them by name, and
    // MapPath has to be set before the world is loaded from it. The budget of a million is there
    // so that points drop nothing unless a test lowers them. ASSERT can't be used in a
    // constructor, hence EXPECT.
    GameSetup() {
        EXPECT_EQ(rules.Load(), "");
        LoadGameLimits();
        setup.MapPath = "Maps/middle_sea.txt";
        EXPECT_TRUE(LoadGameWorld(setup, {.fromSetup = true}));
        setup.ApplyTechLevel(0);
        setup.SelectedSide = 0;
        setup.TotalPointsToDistribute = 1e6f;
    }
    ~GameSetup() override { CloseGame(); }

    static void PutUserFile(const std::string& name, const std::string& text) {
        TestFolders::Put(UserFolder() + name, text);
    }

    // The name has to exist, as the result is dereferenced at once. It is the registry's own
    // object: a test that changes it changes the rules for all code that runs after it.
    static Technology& Tech(const char* name) { return *FindTechnologyByName(name, true); }
    static TechnologyLinkList Techs(std::initializer_list<const char*> names) {
        TechnologyLinkList list;
        for (const char* name : names) list.push_back({&Tech(name), Tech(name).points});
        return list;
    }
    static UnitTypeCountNode Units(const char* name, int count) { return {FindUnitTypeByName(name, true), count}; }
    static MissileLoadEntry Missiles(const char* name, int count) { return {FindMissileTypeByName(name, true), count}; }
    // Units come first, then missiles, both with their count, then technologies by name alone, as
    // in "4 Tank", "9 Bombs", "U_Tank". Within each group the order of the list is kept, on which
    // ElementsAre relies.
    static std::vector<std::string> Names(const DistributionLists& lists) {
        std::vector<std::string> names;
        for (const auto& entry : lists.units) names.push_back(std::to_string(entry.count) + " " + entry.type->Name);
        for (const auto& entry : lists.missiles) names.push_back(std::to_string(entry.Count) + " " + entry.type->Name);
        for (const auto& link : lists.technologies) names.push_back(link.technology->name);
        return names;
    }
    // The string takes its length from the stream, so zero bytes inside count in comparisons.
    // Without withSideLists the forces of the sides are left out.
    static std::string Bytes(GameParameters& of, bool withSideLists = true) {
        BitStream stream;
        of.Write(stream, withSideLists);
        return {reinterpret_cast<const char*>(stream.Data()), stream.ByteCount()};
    }
    static bool Read(GameParameters& into, const std::string& bytes) {
        BitStream stream(bytes.data(), bytes.size());
        return into.Read(stream);
    }

    RuleData rules;
    GameParameters setup;
};

TEST_F(GameSetup, SettingsFilesAreReadInAnyOrderUpToAnUnknownWord) {
    WriteUserText("more.txt", "PeaceTimer 77 END");
    // The words after USE are still read, and "scoringmode" shows that case doesn't matter.
    // Reading stops at "Nonsense", so RandomSide stays false.
    WriteUserText("NewGameSettings.txt",
                  "GlobalScienceBoost 2.5 AIDifficulty Insane USE \"more.txt\" scoringmode Survival AllowAlliances 0\n"
                  "Nonsense 1 RandomSide 1 END");
    setup.LoadNewGameSettings();
    EXPECT_EQ(std::tuple(setup.GlobalScienceBoost, setup.AIDifficulty, setup.PeaceTimer, setup.ScoringMode),
              std::tuple(2.5f, 5, 77, int(ScoringSurvival)));
    EXPECT_FALSE(setup.AllowAlliances || setup.RandomSide);

    // The file's MaxPeaceTimer lands in MaxNoNukesTimer. Values that can't be used are expected
    // back in range: the step of 0 as 1, MaxCountdown 1.5 as 1 and MinCountdown 0 as 0.5.
    WriteUserText("Limits.txt",
                  "MaxPeaceTimer 300000 MinPollution 3 MaxCountdown 1.5 StepPeaceTimer 0 x 1 MinCountdown 0");
    LoadGameLimits();
    EXPECT_EQ(std::tuple(GameLimits.MaxNoNukesTimer, GameLimits.MaxPollution, GameLimits.MaxCountdown,
                         GameLimits.StepPeaceTimer, GameLimits.MinCountdown),
              std::tuple(300000.f, 3.f, 1.f, 1.f, 0.5f));
}

TEST_F(GameSetup, TheMapDecidesOnlyWhatItGives) {
    // The map gives no time to finish, so the 5 stays. It does give teams, and these switch off
    // the start in alliance.
    setup.TimeToFinish = 5;
    setup.StartInAlliance = true;
    CurrentMap->PeaceTimer.Give(36000);
    CurrentMap->PredefinedTeams.Give(true);
    // The most that can be distributed becomes one and a half times this, 1050.
    CurrentMap->AvailablePoints.Give(700);
    CurrentMap->AvailableUnits = {Units("Infantry", 9), Units("SupplyColumn", 1)};
    setup.ApplyMapSettings();
    EXPECT_EQ(std::tuple(setup.TimeToFinish, setup.NoNukesTimer, setup.MaxPointsToDistribute, setup.StartInAlliance),
              std::tuple(5, 36000, 1050.f, false));
    EXPECT_THAT(Names(setup.Side[3]), ElementsAre("1 SupplyColumn"));  // the points aren't enough for the rest
}

TEST_F(GameSetup, WhatLacksItsResearchOrThePointsIsDropped) {
    // A count of -3 is taken as 3. U_RocketArtillery builds on the banned U_Artillery, so it goes
    // together with its unit, and the nuclear bomb goes because its research is not in the list.
    DistributionLists lists{{Units("Tank", -3), Units("RocketArtillery", 1), Units("Infantry", 1)},
                            {Missiles("NuclearBomb", 1), Missiles("Bombs", 2)},
                            Techs({"U_RocketArtillery", "L_CompositeArmour", "U_Artillery", "U_Tank"})};
    setup.DisabledTechnologies = Techs({"U_Artillery"});
    FitSideDistribution(setup, 0, lists);
    EXPECT_THAT(Names(lists), ElementsAre("3 Tank", "1 Infantry", "2 Bombs", "L_CompositeArmour", "U_Tank"));
    // Research from the list is supposed while the forces are judged and taken back afterwards.
    // What the side knew before, such as U_Infantry, has to stay.
    EXPECT_FALSE(IsTechnologyResearched(Tech("U_Tank"), 0));
    EXPECT_TRUE(IsTechnologyResearched(Tech("U_Infantry"), 0));

    // One point more than the cost keeps everything; two points less is one too few. Then
    // L_CompositeArmour goes, as no unit in the list needs it, while U_Tank stays for the tanks.
    setup.TotalPointsToDistribute = std::round(ComputeDistributionCost(lists, 0)) + 1;
    FitSideDistribution(setup, 0, lists);
    EXPECT_EQ(lists.technologies.size(), 2u);
    setup.TotalPointsToDistribute -= 2;
    FitSideDistribution(setup, 0, lists);
    EXPECT_THAT(Names(lists), ElementsAre("3 Tank", "1 Infantry", "2 Bombs", "U_Tank"));
}

TEST_F(GameSetup, AHigherLevelGrantsWhatWasBought) {
    CurrentMap->AvailableUnits = {Units("Tank", 1), Units("MissileBoat", 2)};
    CurrentMap->AvailableTechnologies = Techs({"U_Tank", "L_CompositeArmour"});
    CurrentMap->AvailablePoints = 1e6f;
    // Wanted holds the wish, Working what is made of it at the present level. SetTechLevel leaves
    // the wish alone, which is why the way back to level 0 can restore it.
    setup.Wanted = GetMapDefaultLists();
    setup.SetTechLevel(1);
    // Level 1 grants U_Tank, so it is no longer among the bought technologies, but every side has
    // it researched.
    EXPECT_THAT(Names(setup.Working), ElementsAre("1 Tank", "2 MissileBoat", "L_CompositeArmour"));
    EXPECT_TRUE(IsTechnologyResearched(Tech("U_Tank"), 3));
    setup.SetTechLevel(4);
    // Level 4 grants the armour too and turns the missile boats into stealth boats.
    EXPECT_THAT(Names(setup.Working), ElementsAre("1 Tank", "2 StealthBoat"));
    // Going back to level 0 has to bring back the old boats and both technologies, whether or not
    // the map's settings were applied again in between.
    for (bool mapChosenAnew : {false, true}) {
        setup.SetTechLevel(4);
        if (mapChosenAnew) setup.ApplyMapSettings();
        ChooseTechLevel(setup, 0);
        EXPECT_THAT(Names(setup.Working),
                    UnorderedElementsAre("1 Tank", "2 MissileBoat", "U_Tank", "L_CompositeArmour"));
    }
}

// As a battle that was won grants it for the next.
TEST_F(GameSetup, WhatIsGrantedStaysWhenAnythingElseIsGivenBack) {
    setup.GrantedTechnologies = Techs({"U_Artillery"});
    ForceShop shop(setup, 1e6f);
    ASSERT_TRUE(shop.BuyTechnology(Tech("R_Optics")));
    // The guns rest on the granted research, which the lists don't show. Selling R_Optics checks
    // the lists again and must not take the guns with it.
    shop.lists.units = {Units("Artillery", 2)};
    shop.SellTechnology(Tech("R_Optics"));
    EXPECT_THAT(Names(shop.lists), ElementsAre("2 Artillery"));
}

TEST_F(GameSetup, BannedWeaponsAreInNobodysForces) {
    setup.SetTechLevel(4);
    CurrentMap->AvailableMissiles = {Missiles("Bombs", 1), Missiles("NuclearBomb", 1)};
    // GameRules is the base of GameParameters, so this copies the rules without map or forces. The
    // local name hides the fixture's RuleData.
    GameRules rules = setup;
    rules.DisabledMissiles = {Missiles("NuclearBomb", 1)};
    // This takes over the ban; the sides feel it when DealForces fills their lists anew.
    ApplyAdvancedSettings(rules, setup);
    DealForces(setup);
    for (const MissileLoadEntry& entry : setup.Side[3].missiles) EXPECT_EQ(entry.type->Name, "Bombs");
    ForceShop shop(setup, 1e7f);
    ScratchResearch research(0);
    // The offer is judged by the research supposed here, so this has to come before
    // MissilesOnOffer.
    shop.Suppose(research);
    EXPECT_THAT(shop.MissilesOnOffer(), testing::Not(testing::Contains(FindMissileTypeByName("NuclearBomb", true))));
}

// Who changes one of them keeps the others.
TEST_F(GameSetup, TheRulesOfEachModeFitTheirSliders) {
    // Declared before the dialog, so that it is still there when the dialog is destroyed.
    const TestDisplay display(1280, 720);
    LoadHudSkin("UI/UI.txt");
    for (const char* mode : {"Conquest", "Blitz", "Standoff"}) {
        // Resets the rules alone; the map, the side and the forces stay as they were.
        static_cast<GameRules&>(setup) = {};
        Parser reader;
        ASSERT_TRUE(reader.OpenFile(FormatText("GameMode/%s/NewGameSettings.txt", mode).c_str()));
        ReadRules(reader, setup);
        setup.ApplyMapSettings();
        AdvancedSettingsDialog dialog(setup, false, true);
        static_cast<GameRules&>(setup) = dialog.Rules();
        const std::string before = Bytes(setup);
        // Drawing lets the sliders work on their values. A rule beyond the end of its slider or
        // between two steps would come back changed, and the bytes would differ.
        dialog.DrawBehind();
        static_cast<GameRules&>(setup) = dialog.Rules();
        // Compared inside EXPECT_TRUE, so that a failure prints the mode and not the raw bytes.
        EXPECT_TRUE(Bytes(setup) == before) << mode;
    }
}

// Whoever has sat down, whatever he bought or sold, and also when he looks into the rules after it.
TEST_F(GameSetup, ALowerLevelLeavesAllNationsTheirResearch) {
    const TestDisplay display(1280, 720);
    LoadHudSkin("UI/UI.txt");
    // Gives the map every technology that has a price in points, so that one lost on the way shows
    // in the count at the end.
    for (Technology* technology : Technologies.all)
        if (technology->points > 0) CurrentMap->AvailableTechnologies.push_back({technology, technology->points});
    // -1 is a player who has not chosen a side yet.
    for (int side : {-1, 0}) {
        static_cast<GameRules&>(setup) = {};
        setup.TechLevel = 4;
        setup.ApplyMapSettings();
        setup.SelectedSide = side;
        setup.Side[0] = {};
        // Coming down from level 4, which had granted research, the sides must get it back as part
        // of their lists.
        ChooseTechLevel(setup, 0);
        AdvancedSettingsDialog dialog(setup, false, true);
        dialog.DrawBehind();
        ApplyAdvancedSettings(dialog.Rules(), setup);
        DealForces(setup);
        EXPECT_EQ(setup.Side[3].technologies.size(), CurrentMap->AvailableTechnologies.size()) << side;
    }
}

TEST_F(GameSetup, ForcesThatRulesForbadeComeBackWithTheRules) {
    CurrentMap->AvailableUnits = {Units("Infantry", 9)};
    setup.ChooseForces({{Units("SupplyColumn", 2)}, {}, {}});
    GameRules rules = setup;
    // Exactly the price of the map's nine infantry, so the second round has just enough points for
    // them.
    const float ofNine = ComputeDistributionCost(GetMapDefaultLists(), 3);
    // No points come first and empty all sides. The second round can restore both lists because
    // dealing starts from the chosen forces and not from the emptied ones.
    for (float points : {0.0f, ofNine}) {
        rules.TotalPointsToDistribute = points;
        ApplyAdvancedSettings(rules, setup);
        DealForces(setup);
        const std::vector<std::string> none, ofMap{"9 Infantry"}, own{"2 SupplyColumn"};
        EXPECT_EQ(Names(setup.Side[3]), points ? ofMap : none);
        EXPECT_EQ(Names(setup.Side[0]), points ? own : none);
    }
}

TEST_F(GameSetup, ABanCountsForWhatTheLevelGrants) {
    setup.SetTechLevel(4);
    GameRules rules = setup;
    rules.DisabledTechnologies = Techs({"U_Tank"});
    // Enough for one infantry and nothing else. If the banned tanks were still counted, nothing
    // would be left to pay for it.
    rules.TotalPointsToDistribute = ComputeDistributionCost({{Units("Infantry", 1)}, {}, {}}, 0);
    // The player's side is dealt from Wanted and the others from the map's list, so both are
    // filled alike.
    setup.Wanted.units = CurrentMap->AvailableUnits = {Units("Tank", 2), Units("Infantry", 1)};
    ApplyAdvancedSettings(rules, setup);
    DealForces(setup);
    for (int side : {0, 3}) EXPECT_THAT(Names(setup.Side[side]), ElementsAre("1 Infantry"));
}

TEST_F(GameSetup, TravelsWholeInItsStream) {
    setup.Side[2] = {{Units("Tank", 4)}, {Missiles("Bombs", 9)}, Techs({"U_Tank"})};
    setup.DisabledTechnologies = Techs({"E_Computers"});
    setup.DisabledMissiles = {Missiles("NuclearBomb", 1)};
    setup.PredefinedTeams = setup.GenevaRequiresConsensus = true;
    setup.SideTeams[3] = 1;
    setup.GlobalEspionageBoost = 3;
    setup.TournamentId = "cup";
    setup.Regions[1]->Owner = -1;
    setup.RemapEntries = {{"Gallia", "Gaul"}};
    const std::string bytes = Bytes(setup);

    GameParameters copy;
    ASSERT_TRUE(Read(copy, bytes));
    // Banned missiles are matched to their types in a step of its own, which has to come before
    // the types are used.
    copy.ResolveDisabledMissiles();
    // Writing the copy again compares all that the stream carries, also fields that are not
    // checked by name below.
    EXPECT_EQ(Bytes(copy), bytes);
    EXPECT_THAT(Names(copy.Side[2]), ElementsAre("4 Tank", "9 Bombs", "U_Tank"));
    EXPECT_EQ(std::tuple(copy.Regions[1]->Name, copy.Regions[1]->Owner, copy.GlobalEspionageBoost, copy.SideTeams[3]),
              std::tuple(setup.Regions[1]->Name, -1, 3.f, 1));
    EXPECT_EQ(copy.DisabledMissiles.at(0).type->Name, "NuclearBomb");

    setup.ClearDistribution();
    ASSERT_TRUE(Read(copy, Bytes(setup, false)));
    EXPECT_EQ(Names(copy.Side[2]).size(), 3u) << "a stream without lists leaves them alone";

    // With these version flags the same bytes are read differently: GlobalEspionageBoost comes out
    // as 1, although 3 was written. The flags are cleared straight after the read, as later reads
    // would depend on them too.
    SetSnapshotVersionFlags(101026);
    ASSERT_TRUE(Read(copy, bytes));
    ClearSnapshotVersionFlags();
    EXPECT_EQ(std::tuple(copy.GenevaRequiresConsensus, copy.GlobalEspionageBoost), std::tuple(true, 1.f));
}

TEST_F(GameSetup, NoDamagedStreamLeavesValuesOutOfRange) {
    setup.Side[0] = {{Units("Tank", 4)}, {Missiles("Bombs", 9)}, Techs({"U_Tank"})};
    setup.PredefinedTeams = true;
    const std::string bytes = Bytes(setup);
    int refused = 0;
    // Skips two bytes and the characters of the map's path, so with "Maps/middle_sea.txt" the
    // damage starts at byte 21.
    for (size_t at = 2 + setup.MapPath.size(); at < bytes.size(); at++) {
        std::string damaged = bytes;
        damaged[at] = char(0x7B);
        // Each position is tried twice: with one byte overwritten, and with the stream cut off in
        // front of it.
        for (const std::string& stream : {damaged, bytes.substr(0, at)}) {
            // A mark to tell whether a refused stream has written anything: it must still be there
            // after a failed Read.
            setup.PauseTime = -7;
            if (!Read(setup, stream)) {
                refused++;
                ASSERT_EQ(setup.PauseTime, -7) << at;
            }
            // These hold after a refused stream as well as after an accepted one, since the same
            // set-up is used throughout. ASSERT stops at the first bad position.
            ASSERT_LT(std::ranges::max(setup.SideColourSlots), 10) << at;
            ASSERT_LE(std::ranges::max(setup.SideTeams), 10) << at;
            for (const auto& region : setup.Regions) ASSERT_LT(region->Owner, 10) << at;
        }
    }
    // Shows that the checks for refused streams above were reached at all.
    EXPECT_GT(refused, 10);
}

TEST_F(GameSetup, PresetsBringRulesBackAndAreRefusedWhenDamaged) {
    GameRules edited = setup;
    // Comes back as 2400. The longest time to auto-deploy stands for Never, and side 1 is put back
    // into team 1.
    edited.PeaceTimer = 2500;
    edited.TotalPointsToDistribute = 0;
    edited.TimeToAutoDeploy = int(GameLimits.MaxAutoDeployTime);
    edited.SideTeams[1] = 0;
    ApplyAdvancedSettings(edited, setup);
    EXPECT_EQ(std::tuple(setup.PeaceTimer, setup.TimeToAutoDeploy, setup.SideTeams[1]),
              std::tuple(2400, GameRules::Never, 1));
    ASSERT_TRUE(WriteUserFile("mine.bin", [&](FileStruct& file) { setup.SavePreset("Mine", file); }));

    // Replaces the rules but keeps the map, the chosen side and the regions.
    LoadStandardSettings(setup);
    EXPECT_NE(setup.PeaceTimer, 2400);
    EXPECT_EQ(std::tuple(setup.MapPath, setup.SelectedSide, setup.Regions.empty()),
              std::tuple("Maps/middle_sea.txt", 0, false));

    const std::string whole = TestFolders::Text(UserPath("mine.bin"));
    // Works on a fresh copy each time, so every damaged file has one wrong byte only.
    auto changed = [&](size_t at, char value) { return std::string(whole).replace(at, 1, 1, value); };
    for (const std::string& bad :
         {changed(0, 0), changed(64, 1), changed(68, 1), changed(79, 0x7F), whole.substr(0, 90)}) {
        WriteUserText("bad.bin", bad);
        EXPECT_FALSE(LoadSettingsPreset(setup, "bad.bin"));
    }
    // Chosen before the preset is loaded. The preset was saved with a budget of 0, so nothing of
    // this can be paid for when the forces are dealt.
    setup.ChooseForces({{Units("SupplyColumn", 4)}, {}, {}});
    ASSERT_TRUE(LoadSettingsPreset(setup, "mine.bin"));
    EXPECT_EQ(setup.PeaceTimer, 2400);
    DealForces(setup);
    EXPECT_THAT(Names(setup.Side[0]), IsEmpty()) << "too dear now, also when the rules are left with Cancel";
}

TEST_F(GameSetup, BansSpreadForwardsAndAreLiftedBackwards) {
    TechnologyLinkList banned;
    // A ban goes on to what builds on the technology, not back to what it is built on. The group
    // through which it passes is not listed itself.
    BanTechnology(banned, Tech("E_Computers"));
    EXPECT_TRUE(IsTechnologyListed(banned, Tech("L_NightVision")));  // through a group, in another branch
    EXPECT_FALSE(IsTechnologyListed(banned, Tech("Has_E_Computers")) ||
                 IsTechnologyListed(banned, Tech("E_Universities")));
    // Lifting a ban goes the other way: night vision can't be had without computers, so these are
    // freed too. Networks also build on computers, but nothing asked for them, and they stay
    // banned.
    UnbanTechnology(banned, Tech("L_NightVision"));
    EXPECT_FALSE(IsTechnologyListed(banned, Tech("E_Computers")));
    EXPECT_TRUE(IsTechnologyListed(banned, Tech("E_Networks")));
}

TEST_F(GameSetup, TheShopSellsResearchWithItsPrerequisitesWithinTheBudget) {
    ForceShop shop(setup, 1e6f);
    ASSERT_TRUE(shop.BuyTechnology(Tech("L_FireControl")));
    EXPECT_THAT(Names(shop.lists),
                UnorderedElementsAre("U_Artillery", "E_Universities", "E_Computers", "L_FireControl"));
    // It came along with L_FireControl, and what is already owned can't be bought twice.
    EXPECT_FALSE(shop.BuyTechnology(Tech("U_Artillery")));

    // 1e6 less the points left is what the four technologies cost together, and this budget is 10
    // short of it. The purchase has to fail as a whole, without leaving some of the prerequisites
    // in the lists.
    ForceShop poor(setup, 1e6f - shop.PointsLeft() - 10);
    EXPECT_FALSE(poor.BuyTechnology(Tech("L_FireControl")));
    EXPECT_THAT(Names(poor.lists), IsEmpty());

    UnitType* guns = FindUnitTypeByName("Artillery", true);
    guns->MaxNumberToOrder = 2;
    // Takes new scratch research at each call, because the lists change between the calls.
    auto offered = [&] {
        ScratchResearch research(0);
        shop.Suppose(research);
        return std::ranges::count(shop.UnitsOnOffer(), guns) == 1;
    };
    EXPECT_TRUE(offered());
    // The limit of 2 holds for all entries of a type together: the first takes 1, so the 40 of the
    // second are cut to 1. After that the guns are no longer on offer.
    shop.lists.units = {Units("Artillery", 1), Units("Artillery", 40)};
    ValidateDistributionLists(shop.lists, setup);
    EXPECT_THAT(Names(shop.lists), testing::IsSupersetOf({"1 Artillery", "1 Artillery"}));
    EXPECT_FALSE(offered());
    // Takes along what rests on it, the guns and L_FireControl. The prerequisites that were bought
    // with it stay.
    shop.SellTechnology(Tech("U_Artillery"));
    EXPECT_THAT(Names(shop.lists), ElementsAre("E_Universities", "E_Computers"));
}

TEST_F(GameSetup, TheShopCountsWhatResearchMakesOfTheUnits) {
    ForceShop shop(setup, 1e6f);
    ASSERT_TRUE(shop.BuyTechnology(Tech("U_StealthBoat")));
    shop.lists.units = {Units("MissileBoat", 2)};
    // The boats are already counted at the price of what the research makes of them. Validation
    // then changes the entry itself, and the points left must not move.
    const float left = shop.PointsLeft();
    EXPECT_THAT(Names(shop.lists), testing::Contains("2 MissileBoat")) << "the research may still be given back";
    ValidateDistributionLists(shop.lists, setup);
    EXPECT_THAT(Names(shop.lists), testing::Contains("2 StealthBoat"));
    EXPECT_EQ(shop.PointsLeft(), left);
}

TEST_F(GameSetup, TheShopSellsSatellitesWithoutASpaceport) {
    UnitType* satellite = FindUnitTypeByName("SpySatellite", true);
    ForceShop shop(setup, 1e7f);
    ASSERT_TRUE(shop.BuyTechnology(Tech("U_SpySatellite")));
    // The lists hold research and no spaceport, so the offer can rest on the research alone.
    ScratchResearch research(0);
    shop.Suppose(research);
    EXPECT_THAT(shop.UnitsOnOffer(), testing::Contains(satellite));
}

TEST_F(GameSetup, AUnitsPriceLeavesOutTheMissilesThatItDoesNotBring) {
    setup.ApplyTechLevel(4);
    ForceShop shop(setup, 1e6f);
    ScratchResearch research(0);
    shop.Suppose(research);
    const UnitType& silo = *FindUnitTypeByName("MissileSilo", true);
    // The shop asks four times the production cost. For the silo nothing may be added for
    // missiles, since it comes without them.
    EXPECT_EQ(shop.PriceOf(silo), 4 * GetProductionCost(silo, 0));
    const UnitType& satellite = *FindUnitTypeByName("SpySatellite", true);
    EXPECT_EQ(shop.PriceOf(satellite), 4 * satellite.ProductionCost) << "research changes no price after the purchase";
    EXPECT_FLOAT_EQ(GetTechLevelCostMultiplier(0, Tech("U_KillerSatellite")), 1.35f) << "one level further";
}

TEST_F(GameSetup, SavedForcesFitOnlyThePricesTheyWereBoughtAt) {
    const DistributionLists saved{{Units("Tank", 2)}, {Missiles("Bombs", 1)}, Techs({"U_Tank"})};
    WriteUserFile("forces", [&](FileStruct& file) { WriteDistributionPreset(file, "Mine", saved); });
    DistributionLists lists;
    // Opens the file anew for each try, so reading starts at its beginning. It is false when the
    // file can't be opened or the preset is refused.
    auto load = [&] {
        FileStruct file;
        return file.Open("forces", "rb") && ReadDistributionPreset(file, setup, lists);
    };
    ASSERT_TRUE(load());
    EXPECT_EQ(Names(lists), Names(saved));

    Technology& tanks = Tech("U_Tank");
    // Renamed just while the file is written. With the old name back, the file holds a technology
    // that the rules don't know.
    tanks.name = "U_Landship";
    WriteUserFile("forces", [&](FileStruct& file) { WriteDistributionPreset(file, "Old", {{}, {}, {{&tanks, 1}}}); });
    tanks.name = "U_Tank";
    EXPECT_FALSE(load());
    WriteUserFile("forces", [&](FileStruct& file) { WriteDistributionPreset(file, "Empty", {}); });
    // The preset is empty, yet a changed price of any unit makes it unfit: here the frigate's,
    // which it doesn't contain. A refused file leaves the lists as the first load filled them.
    FindUnitTypeByName("Frigate", true)->ProductionCost++;
    EXPECT_FALSE(load());
    EXPECT_EQ(Names(lists), Names(saved));
}

TEST_F(GameSetup, TeamsKeepTheNumberOfTheirLowestMember) {
    // The arrays hold a team for each side. A side sent to its own team leaves it: in the first
    // row side 0 keeps number 0, and sides 1 and 2, left behind, take 1 as their lowest member. In
    // the second row side 2 joins side 3, and the team is now called 2. A dominant team of -1
    // means that there is none.
    const struct {
        std::array<uint8_t, 4> before;
        int side, target;
        std::array<uint8_t, 4> after;
        int dominant;
        const char* size;
    } moves[] = {{{0, 0, 0, 3}, 0, 0, {0, 1, 1, 3}, -1, "1v2v1"},
                 {{0, 0, 0, 3}, 2, 3, {0, 0, 2, 2}, -1, "2v2"},
                 {{0, 1, 1, 3}, 0, 2, {0, 0, 0, 3}, 0, "3v1"},
                 {{0, 0, 2, 3}, 1, 1, {0, 1, 2, 3}, -1, "4"}};
    setup.PredefinedTeams = true;
    // The first four sides are in the game, so the sizes add up to 4.
    setup.SidesInGame.bits = 0xF;
    for (const auto& move : moves) {
        std::ranges::copy(move.before, setup.SideTeams.begin());
        MoveSideToTeamOf(setup.SideTeams, move.side, move.target);
        EXPECT_THAT(std::span(setup.SideTeams).first(4), testing::ElementsAreArray(move.after));
        EXPECT_EQ(FindDominantTeam(setup.SideTeams), move.dominant);
        EXPECT_EQ(FormatMatchSize(setup), move.size);
    }
}

TEST_F(GameSetup, SidesLeaveDownToTwoAndTheChosenColourFollowsThePlayer) {
    SetupScreenState screen;
    screen.setup = &setup;
    SwapColour(setup, 3);
    // The player's own side leaves, so he moves on to side 1, which is no longer played by the
    // computer, and the colour 3 goes with him.
    ToggleSideInGame(screen, 0);
    EXPECT_EQ(std::tuple(setup.SelectedSide, FindSideByShownColour(setup), PlayerTable[1].AI), std::tuple(1, 3, false));
    // Side 0 is out of the game, so it can't be chosen.
    ChooseSide(screen, 0);
    EXPECT_EQ(setup.SelectedSide, 1);

    setup.PredefinedTeams = true;
    setup.SideTeams[2] = 1;
    // Side 2 is the player's ally here, so side 3 is his last opponent and stays. Side 2 may go,
    // and then side 1 has to stay as one of two. Bits 1 and 3 are left.
    for (int side : {3, 2, 1}) ToggleSideInGame(screen, side);  // the only opponent stays, and so do the last two
    EXPECT_EQ(GetActivePlayerMask().bits, 0b1010u);

    setup.SideTeams[2] = 0;  // with whom alone he shares the land
    // Regions with an even index go to side 0, the others to side 2, so no one else has land.
    for (auto& region : setup.Regions) region->Owner = region->Index % 2 * 2;
    // Comes before the sides are matched to the regions, so that the two who are left there are
    // opponents and not one team.
    KeepOpponents(setup, PlayerSet::Everybody);
    SyncSidesWithRegions(screen, true);
    EXPECT_EQ(GetActivePlayerMask().bits, 0b0101u);
}

TEST_F(GameSetup, AMapWithADamagedRasterIsRefusedWithAMessage) {
    // An empty file, a short text, and a longer one filled with a single value.
    for (const std::string& bytes : {std::string(), std::string("no raster"), std::string(4000, '\1')}) {
        PutUserFile("Maps/middle_sea/regions", bytes);
        // Closes the message of the round before, which would otherwise pass for the one expected
        // now.
        CloseMessagePopup();
        EXPECT_FALSE(LoadGameWorld(setup, {.fromSetup = true})) << bytes.size();
        EXPECT_TRUE(IsMessagePopupOpen());
    }
}
