#include <fstream>
#include <set>

#include "ai/diplomacy/offer_outcomes.h"
#include "ai/strategy/settings.h"
#include "ai/strategy/strategy_record.h"
#include "battle.h"
#include "core/files/file.h"
#include "hud/units/group_selection.h"
#include "menus/save_games.h"
#include "menus/single_player.h"
#include "net/messages/pause.h"
#include "players/land/ownership_jobs.h"
#include "players/vote_results.h"
#include "remote_wire.h"
#include "render/unit_display.h"
#include "rules/technologies/registry.h"
#include "script/published_actions.h"
#include "seams/leaders.h"
#include "session/files/saved_games.h"
#include "session/head_world.h"
#include "session/journal/files.h"
#include "session/loading.h"
#include "session/replay.h"
#include "session/reserve_places.h"
#include "session/simulation_tick.h"
#include "session/view/game_loop.h"
#include "ui/message_popup.h"
#include "units/contacts/visibility_records.h"
#include "units/hosting/launch.h"
#include "units/selection_group.h"
#include "units/tick/unit_tick.h"
#include "world_digest.h"

namespace {

std::string Contents(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

std::string SaveAsText(RunningGame& game, const char* name) {
    WriteWorldText(name);
    return Contents(game.folders.User() + name);
}

// Word for word, but for the rounding of places and a counter that writing itself advances.
void ExpectSameText(const std::string& a, const std::string& b) {
    std::istringstream first(a), second(b);
    std::string one, other;
    for (std::string before; first >> one && second >> other; before = one) {
        if (one == other || before == "timestamp_counter") continue;
        ASSERT_TRUE(one.find('.') != one.npos && std::abs(std::atof(one.c_str()) - std::atof(other.c_str())) < 1e-4)
            << before << ": " << one << " became " << other;
    }
    EXPECT_FALSE(first || second >> other);
}

// Of what a player can see of the units.
std::string DescribeUnits() {
    constexpr float aside = 0.3f;  // 6.05 hit points then aren't on the border between two numbers
    std::ostringstream text;
    for (const UnitNode& node : referenceWorld->units) {
        const Unit& unit = *node.unit;
        text << unit.UID << ' ' << unit.Type->Name << ' ' << unit.Owner << ' ' << std::lround(unit.power * 10 + aside)
             << ' ' << std::lround(unit.Position.mapX * 8192) << ' ' << std::lround(unit.Position.mapY * 4096) << ' '
             << unit.Hosted.size();
        for (const UnitOrder& order : unit.CurrentOrder) text << " order " << order.kind;
        for (const MissileLoadEntry& weapon : unit.Missiles) text << " weapon " << weapon.Count;
        text << '\n';
    }
    return text.str();
}

void ForbidArmour() {
    for (WorldState* world : {referenceWorld, headWorld}) {
        const WorldScope scope(world);
        ApplyVoteResult(VoteBanTechnology, FindTechnologyByName("L_CompositeArmour", true)->uid);
    }
}

// What treaties and scripts decide, and a player's choices. Gives a region that is about to get another owner.
Region& ChangeTerms(RunningGame& game) {
    for (WorldState* world : {referenceWorld, headWorld}) {
        const WorldScope scope(world);
        ApplyVoteResult(VoteLengthenNoNukes, 500);
        SetMissileTypeDisabled(*MissileTypes().front(), PlayerSet(2), true);
    }
    SetOfferTypeDisabled(OfferContributions, true);
    SubmitOffer(MakeOffer(0, 2, {{OfferIntelligence, 0}}, {}), SubmitNewOffer);
    EXPECT_TRUE(game.RunUntil([] { return FindOpenOfferBetween(0, 2) != nullptr; }));
    AutoPauseOff[0] = false;
    FindEventCode(2102)->pause[0] = !FindEventCode(2102)->pause[0];
    CurrentMap->Regions.front()->OccupiedSince = referenceWorld->tick;
    Region& given = **std::ranges::find(CurrentMap->Regions, 1, &Region::Owner);
    QueueRegionOwnerChanges({{given.Index, 2}}, false);
    return given;
}

void ExpectGameGoesOn(RunningGame& game) {
    const std::string before = DescribeUnits();
    game.Enter();
    game.RunTicks(200);
    EXPECT_NE(DescribeUnits(), before);
}

}  // namespace

TEST(Saving, AGameSavedAsTextLoadsToAnEqualWorld) {
    Battle game;
    ForbidArmour();
    game.Begin();
    game.Pause();
    Select(*referenceWorld->units.front().unit, false);
    game.Frames(2);
    AssignSelectionGroup(3);
    const int given = ChangeTerms(game).Index;
    TheSpeedDial->savedSpeeds[0] = 3;
    const std::vector<const UnitType*> places{FindUnitTypeByName("Tank", true), nullptr, UnitTypes().front()};
    ReservePlaces = places;
    const WorldDigest digest(*referenceWorld, WorldDigest::OfGame);
    const std::string units = DescribeUnits(), saved = SaveAsText(game, "world.txt");
    const int64_t tick = referenceWorld->tick;

    game.screen.reset();
    GameParameters setup;
    setup.MapPath = "world.txt";
    ASSERT_TRUE(LoadGameWorld(setup, {})) << game.folders.Log();
    EXPECT_EQ(referenceWorld->tick, tick);
    EXPECT_EQ(DescribeUnits(), units);
    EXPECT_EQ(CurrentMap->HeightMap, "Maps/earth_8/heights");
    EXPECT_TRUE(IsAtWarWith(0, 1));
    EXPECT_EQ(TheSpeedDial->savedSpeeds[0], 3);
    EXPECT_EQ(ReservePlaces, places);
    constexpr double inText = 1e-3;
    EXPECT_EQ(digest.DescribeDifferences(WorldDigest(*referenceWorld, WorldDigest::OfGame), inText), "");
    ExpectSameText(SaveAsText(game, "world.txt"), saved);
    ExpectGameGoesOn(game);
    EXPECT_EQ(GetRegionByIndex(given)->Owner, 2);

    game.screen.reset();
    game.folders.Put(game.folders.User() + "world.txt", saved.substr(0, saved.size() / 2) + "\nTime [");
    EXPECT_FALSE(LoadGameWorld(setup, {}));
    EXPECT_FALSE(referenceWorld);
    EXPECT_TRUE(IsMessagePopupOpen());

    // A map without nations can't be played: its saves could not be read.
    setup.MapPath = "Maps/odd.txt";
    game.folders.Put(game.folders.User() + setup.MapPath, "MAP Name \"Odd\" TextureMap \"Maps/Earth\" END");
    for (const WorldLoad& how : {WorldLoad{.fromSetup = true}, WorldLoad{.applySetup = true}}) {
        EXPECT_FALSE(LoadGameWorld(setup, how));
        EXPECT_THAT(MessagePopupState.text, testing::HasSubstr("OwnershipMap"));
    }
}

TEST(Saving, AFolderHoldsTheFilesOfItsKindAndNoneOfTheSaveBefore) {
    RunningGame game(MiddleSea);
    const std::string folder = game.folders.User() + "SAVES/SAVE1/";
    auto filesOfSave = [&](bool network) {
        EXPECT_TRUE(WriteSave("SAVES/SAVE1/", "Test", network));
        std::set<std::string> names;
        for (const auto& file : std::filesystem::directory_iterator(folder)) names.insert(file.path().filename());
        return names;
    };
    EXPECT_EQ(filesOfSave(false), (std::set<std::string>{"version.num", "varn.rnt", "world.txt", "world.txt.remap.txt",
                                                         "monitor.st", "replay.bin"}));
    EXPECT_EQ(Contents(folder + "version.num"), "2000\nNAME Test\n");
    EXPECT_EQ(Contents(folder + "varn.rnt").size(), 45056u);
    EXPECT_TRUE(Contents(folder + "replay.bin").starts_with("VARN REPLAY"));

    EXPECT_EQ(filesOfSave(true), (std::set<std::string>{"version.num", "network.bin", "modlist.txt"}));
    const std::string stream = Contents(folder + "network.bin");
    const int32_t head[] = {-1, 101027};
    EXPECT_EQ(stream.substr(0, sizeof head), std::string(reinterpret_cast<const char*>(head), sizeof head));

    // A look into the menu doesn't put the next automatic one off.
    AutoSavePeriod = 30;
    AutoSaveCountdown = 12;
    game.screen.reset();
    game.Enter();
    EXPECT_LE(AutoSaveCountdown, 12);
}

TEST(Saving, EverySaveHasTheOrderOfAMomentAgo) {
    Battle game;
    const auto isSaved = [&](const std::function<void()>& before, const std::function<bool()>& save) {
        game.SetSpeed(1);
        Unit& tank = *game.Add("Tank", 0, Near("Madrid", -50, 130));
        game.Frames(3);
        before();
        GiveOrder(tank, InitMoveOrder(Near("Madrid", 200, 130)), true);
        EXPECT_TRUE(save());
        return HasOrderOfKind(tank, otGoto);  // in the world that was written
    };
    const auto saveQuickly = [] { return QuickSave(IsNetworkGame()); };
    const auto saveWhenDue = [&] {
        AutoSavePeriod = 30;
        AutoSaveCountdown = 0;
        return game.RunUntil([] { return AutoSaveCountdown > 0; }, 2);
    };
    const auto startPause = [] { RequestPause(false); };
    const auto standStill = [&] { RequestPause(false), game.Frames(20); };
    EXPECT_TRUE(isSaved([] {}, saveWhenDue));
    EXPECT_TRUE(isSaved(startPause, saveQuickly));
    EXPECT_TRUE(isSaved(standStill, saveQuickly));
    ConnectWire(0, 1);
    EXPECT_TRUE(isSaved([] {}, saveQuickly));
}

TEST(Saving, TheJournalKeepsItsTextsAndWhatPauses) {
    RunningGame game(MiddleSea);
    constexpr int CityBesieged = 2165;
    PostEvent(CityBesieged, Near("Madrid"), {.city = FindCityByName("Madrid", true)});
    ASSERT_EQ(EventLog.size(), 1u);
    const std::string text = EventLog.front().text += " \"quoted\"";
    const bool pauses = !FindEventCode(CityBesieged)->pause[0];
    FindEventCode(CityBesieged)->pause[0] = pauses;
    FileStruct file;
    file.Open("monitor.st", "wt", true);
    WriteEventJournal(file);
    file.Close();

    game.Start(MiddleSea, 0);
    ASSERT_TRUE(EventLog.empty());
    Parser reader;
    ASSERT_TRUE(reader.OpenFile("monitor.st"));
    ReadEventJournal(reader);
    ASSERT_EQ(EventLog.size(), 1u);
    EXPECT_EQ(EventLog.front().text, text);
    EXPECT_EQ(FindEventCode(CityBesieged)->pause[0], pauses);
}

TEST(Saving, ASnapshotGivesAnEqualWorldAndADamagedOneIsRefused) {
    Battle game;
    ForbidArmour();
    Unit* lorry = game.Add("MissileTruckReady", 0, Near("Madrid", -20, 130));
    game.Begin();
    game.Pause();
    const int given = ChangeTerms(game).Index;
    StepOwnershipMapJobs();  // it is announced, and the reference world hasn't heard of it
    // Messages name weapons by their place.
    const auto isArmed = [](const UnitNode& node) { return node.unit->Missiles.size() > 1; };
    std::ranges::reverse(std::ranges::find_if(referenceWorld->units, isArmed)->unit->Missiles);
    const auto carries = [](const UnitNode& node) { return !node.unit->Hosted.empty(); };
    Unit& guest = *std::ranges::find_if(referenceWorld->units, carries)->unit->Hosted.front().unit;
    guest.AutoFlags = PatrolFollowsCarrier;
    const int seer = guest.Owner == 1 ? 2 : 1;  // before it went aboard
    VisibilityRecord& known = guest.Visibility[seer];
    known.ghost = known.know_exists = true;
    known.pos = Near("Madrid", 100, 200);
    ShowToOwner(guest);
    guest.Position = Near("Madrid");
    const uint32_t guestId = guest.UID;
    Unit& missile = *LaunchMissile(lorry, FindMissileTypeByName("TacticalMissile", true), Near("Madrid", 300), nullptr,
                                   nullptr, 300, 0, 0);
    ASSERT_TRUE(missile.MissileAnimationData);
    ReferenceWorldStep(missile, TickTime);
    const uint32_t missileId = missile.UID;
    const float fractionOfLaunch = GetLaunchFraction(missile, 0);
    missile.Visibility[1].ftseen = 0;
    const uint32_t lorryId = lorry->UID, hunterId = guest.Host->UID;
    AddAttacker(lorry->Visibility[1], guest.Host, 900);  // it goes on when the lorry shows up again
    lorry->AttackedByNukeCutoffTime = 700;
    const std::string units = DescribeUnits();
    const WorldDigest digest(*referenceWorld, WorldDigest::OfGame);
    const uint32_t fingerprint = HeadlessGame::Fingerprint(*referenceWorld);
    WarStat& war = PlayerTable[0].WarStats[1];
    war.war_progress = {0.5f, -0.25f};
    war.ev[2] = 3;
    SetForcedInvasionRegion(1, given, false);
    SetForcedDefenceRegion(1, given, false);
    RecordDefenceKill(1, *FindUnitByUID(guestId)->Host, missile);
    ASSERT_FALSE(GetStrategy(1)->missileDefenceZones.empty());
    GetAIDiplomacy(1)->RecordOutcome(MakeOffer(1, 0, {}, {{OfferTerritory, given}}), 1, 0, false);
    GetAIDiplomacy(1)->SettleApproval(0, ApproveMissions);
    BitStream snapshot;
    WriteGameSnapshot(snapshot);
    ClearWar(war);

    game.screen.reset();
    for (size_t length : {size_t(0), snapshot.ByteCount() / 3, snapshot.ByteCount() - 8}) {
        ResetWorldToEmpty();
        BitStream damaged(snapshot.Data(), length);
        EXPECT_FALSE(ReadGameSnapshot(damaged)) << length;
    }
    ResetWorldToEmpty();
    ASSERT_TRUE(ReadGameSnapshot(snapshot));
    EXPECT_EQ(DescribeUnits(), units);
    EXPECT_EQ(HeadlessGame::Fingerprint(*referenceWorld), fingerprint);
    constexpr double ofRoutes = 1e-4;
    EXPECT_EQ(digest.DescribeDifferences(WorldDigest(*referenceWorld, WorldDigest::OfGame), ofRoutes), "");
    EXPECT_EQ(FindUnitByUID(guestId)->AutoFlags, PatrolFollowsCarrier);
    EXPECT_EQ(GetSeenPosition(*FindUnitByUID(guestId), seer).vector, Near("Madrid", 100, 200).vector);
    const int owner = FindUnitByUID(guestId)->Owner;
    EXPECT_EQ(GetSeenPosition(*FindUnitByUID(guestId), owner).vector, Near("Madrid").vector);
    EXPECT_EQ(GetLaunchFraction(*FindUnitByUID(missileId), 0), fractionOfLaunch);
    EXPECT_EQ(FindUnitByUID(missileId)->Visibility[1].ftseen, 0);
    EXPECT_EQ(FindUnitByUID(lorryId)->AttackedByNukeCutoffTime, 700);
    const UnitRefList& hunters = FindUnitByUID(lorryId)->Visibility[1].rattack;
    ASSERT_EQ(hunters.size(), 1u);
    EXPECT_EQ(hunters[0].unit, FindUnitByUID(hunterId));
    EXPECT_EQ(hunters[0].value, 900);
    EXPECT_EQ(war.war_progress, (std::vector{0.5f, -0.25f}));
    EXPECT_EQ(war.ev[2], 3);
    EXPECT_EQ(GetStrategy(1)->ForcedInvasionRegion, std::vector{given});
    EXPECT_EQ(GetStrategy(1)->ForcedDefenceRegion, std::vector{given});
    EXPECT_EQ(GetStrategy(1)->missileDefenceZones.front().unit, FindUnitByUID(guestId)->Host);
    EXPECT_TRUE(GetAIDiplomacy(1)->RecentlyDeclined(0, OfferTerritory));
    EXPECT_EQ(GetAIDiplomacy(1)->GetApproval(0, ApproveMissions), ApprovalSettled);
    Session.AllowedTick = referenceWorld->tick;
    RollbackHeadWorld(referenceWorld->tick);
    ExpectGameGoesOn(game);
    EXPECT_EQ(GetRegionByIndex(given)->Owner, 2);
}

TEST(Saving, AReplayRepeatsTheGameAlsoAfterGoingBack) {
    Battle game;
    game.Begin();
    game.Pause();
    const int64_t tick = referenceWorld->tick;
    const std::string units = DescribeUnits();
    game.RunTicks(400);
    game.screen.reset();
    ASSERT_TRUE(Session.replayRecorder->WriteFile("game.bin"));

    ASSERT_TRUE(LoadReplay("game.bin")) << game.folders.Log();
    game.Enter();
    Replay& replay = *Session.replayPlayer;
    for (int showing = 0; showing < 2; showing++) {
        replay.paused = true;
        for (; referenceWorld->tick < tick; StepReferenceTick()) {
            FeedReplay();
            ASSERT_TRUE(CanAdvanceReferenceWorld()) << referenceWorld->tick;
        }
        EXPECT_EQ(DescribeUnits(), units);
        game.Frames(2);
        game.Screenshot("replay");
        WhenWorldIsFree([&replay] { replay.GoBackTo(0); })();
        ASSERT_TRUE(game.RunUntil([] { return referenceWorld->tick == 0; }, 10));
    }
    replay.paused = false;
    replay.speedIndex = 4;
    EXPECT_TRUE(game.RunUntil([] { return referenceWorld->gameOver; }));
    EXPECT_TRUE(replay.brokeOff);

    game.screen.reset();
    const std::string file = Contents(game.folders.User() + "game.bin");
    game.folders.Put(game.folders.User() + "game.bin", file.substr(0, file.size() - 9));
    EXPECT_FALSE(LoadReplay("game.bin"));
}
