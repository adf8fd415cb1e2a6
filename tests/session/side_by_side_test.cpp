#include <filesystem>
#include <fstream>
#include <iterator>
#include <semaphore>

#include <gtest/gtest.h>

#include "ai/strategy/strategy_record.h"
#include "build_folders.h"
#include "core_folders.h"
#include "free_match.h"
#include "net/messages/sieges.h"
#include "net/messages/unit_states.h"
#include "net/replay_record.h"
#include "own_process.h"
#include "players/relation_changes.h"
#include "rules/missiles/missile_type.h"
#include "session/files/saved_games.h"
#include "session/replay.h"
#include "session/simulation_tick.h"
#include "state/map/city.h"
#include "state/relations.h"
#include "state/units/unit_lookup.h"
#include "units/hosting/launch.h"
#include "units/orders/new_orders.h"
#include "units/unit_life.h"

namespace {

std::string ReadBytes(const std::string& file) {
    std::ifstream stream(file, std::ios::binary);
    return {std::istreambuf_iterator<char>(stream), {}};
}

// In the next batch the head world finds that it has nobody left to lead.
void Depopulate(int player) {
    for (const auto& city : CurrentMap->Cities)
        if (city->Owner == player) city->Population.fill(0);
}

// Leaves the save and, in another file, what both worlds were after each frame and what the replay holds.
void Play(WorldOrder order, const std::string& name) {
    constexpr int64_t Length = 3000, Fall = 1000;
    FreeMatch match({.mode = "Standoff", .setUp = [](GameParameters& setup) {
                         setup.PeaceTimer = setup.NoNukesTimer = 300;
                         setup.AutoSurrenderThreshold = 0.5f;
                     }});
    NoteStartOfReplay();
    OrderOfWorlds = order;
    std::ofstream course(UserPath((name + ".course").c_str()), std::ios::binary);
    for (bool fallen = false; FreeMatch::Tick() < Length;) {
        FreeMatch::Frame();
        course << FreeMatch::Tick() << ' ' << WorldFingerprint(*referenceWorld) << ' ' << WorldFingerprint(*headWorld)
               << '\n';
        if (FreeMatch::Tick() > Fall && !std::exchange(fallen, true)) Depopulate(2);
    }
    EXPECT_EQ(CountActivePlayers(), 3);
    auto blocks = Session.replayRecorder->blocks;
    std::ranges::stable_sort(blocks, {}, &ReplayBlock::tick);  // as a replay is written
    for (const ReplayBlock& block : blocks)
        course << block.tick << ' ' << ComputeCrc32(block.data.data(), block.data.size()) << '\n';
    WriteWorldText("world.txt");  // which holds its own name
    std::filesystem::rename(UserPath("world.txt"), UserPath((name + ".save").c_str()));
}

Unit& Put(const char* type, int owner, const GlobePoint& place) {
    Unit& unit = RequestUnit(NewUnit(FindUnitTypeByName(type, true), owner, nullptr), place);
    while (!IsInReferenceWorld(unit)) FreeMatch::Frame();
    return unit;
}

// The head world says something as it begins a tick, and its batch goes on until the reference world has made that tick
// too. False when it would wait for ever.
bool IsFollowedThrough(const std::function<void()>& say, const std::function<void()>& goOn = {}) {
    constexpr std::chrono::seconds forEver(10);
    const int64_t tick = headWorld->tick;
    std::binary_semaphore isThere(0);
    bool isFollowed = false;
    std::thread simulation;
    {
        Follower follower;
        simulation = std::thread([&] {
            SetThreadWorldSlot(SimulationWorldSlot);
            const SimulationRandomScope random;
            const HeadWorldScope scope;
            FollowedBatch batch;
            batch.BeginTick();
            say();
            StepWorld();
            batch.BeginTick();
            isFollowed = isThere.try_acquire_for(forEver);
            if (goOn) goOn();
        });
        while (referenceWorld->tick <= tick && follower.AwaitNextTick(1)) StepReferenceTick(false);
        isThere.release();
    }
    simulation.join();
    return isFollowed;
}

// The same unit where the game is decided.
Unit& Deciding(const Unit& unit) {
    const HeadWorldScope scope;
    return *FindUnitByUID(unit.UID);
}

void FightBesideTheBatch() {
    constexpr int Victim = 1, Enemy = 2;
    const FreeMatch match({.mode = "Standoff"});
    const City& city = **std::ranges::find(CurrentMap->Cities, Victim, [](auto& city) { return city->Owner; });
    const GlobePoint& place = city.Position;
    Unit &base = Put("Airfield", Victim, place), &sam = Put("MobileSam", Enemy, place);

    std::vector<Unit*> patrols;
    for (const HostedEntry& guest : base.Hosted)
        if (guest.unit->Type->Name == "Drone" || guest.unit->Type->Name == "Awacs") patrols.push_back(guest.unit);
    for (Unit* patrol : patrols) {
        patrol->CurrentOrder = {InitMoveOrder(place)};
        patrol->CurrentOrder.front().automatic = true;
    }
    auto losePatrols = [&] {
        for (Unit* patrol : patrols) Tell(UnitEnds{patrol, &sam});
    };
    EXPECT_EQ(Deciding(base).PatrolEnabledBitscale, 0b111);
    EXPECT_TRUE(IsFollowedThrough(losePatrols)) << "patrols are shot down";
    EXPECT_EQ(Deciding(base).PatrolEnabledBitscale, 0b010);

    MissileType* weapon = FindMissileTypeByName("NuclearWarhead", true);
    Unit& missile = *LaunchMissile(&base, weapon, {0, 0.5f}, nullptr, nullptr, 3000, -1, -1);
    GetStrategy(Victim)->missileDefenceZones.clear();
    EXPECT_TRUE(IsFollowedThrough([&] { Tell(UnitEnds{&missile, &sam}); })) << "a missile is shot down";
    EXPECT_EQ(Deciding(sam).ForceRevealNextTurn, PlayerSet(Victim));

    for (WorldState* world : {referenceWorld, headWorld}) {
        const WorldScope scope(world);
        SetRelation(Victim, Enemy, RelationWar, 0, false);
    }
    city.CityUnit.reference->PotentialBlockers = {{&Put("Tank", Enemy, place), 0}};
    referenceWorld->peaceTimer = 0;
    bool isKnownInBatch = true;
    EXPECT_TRUE(IsFollowedThrough(
        [&] {
            Tell(BesiegedSince{city.CityUnit.head, 1});
        },
        [&] { isKnownInBatch = IsInAttackersBitscale(Victim, Enemy); }))
        << "a city is besieged";
    EXPECT_FALSE(isKnownInBatch);  // else it would depend on how fast the reference world is
    const HeadWorldScope scope;
    EXPECT_TRUE(IsInAttackersBitscale(Victim, Enemy));
}

}  // namespace

TEST(SideBySide, TheReferenceWorldFightsOnWithoutWaitingForTheBatch) {
    const TestFolders folders;
    SetDataFolder(BuiltDataFolder);
    RunApart(FightBesideTheBatch);
}

TEST(SideBySide, WorldsThatStepAtTheSameTimePlayTheSameWarAsInTurn) {
    const TestFolders folders;
    SetDataFolder(BuiltDataFolder);
    RunApart([] { Play(WorldOrder::CloseBehind, "behind"); });
    RunApart([] { Play(WorldOrder::SideBySide, "beside"); });
    for (const char* what : {".course", ".save"}) {
        const std::string behind = ReadBytes(UserPath((std::string("behind") + what).c_str()));
        EXPECT_GT(behind.size(), 10'000u);
        EXPECT_TRUE(ReadBytes(UserPath((std::string("beside") + what).c_str())) == behind) << what;
    }
}
