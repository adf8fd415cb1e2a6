/*
 * Builds a game from a map, scenario or save, and takes it apart again. LoadGameWorld first closes
 * whatever is open, then either builds a bare map in a scratch world or lets ReadWorld fill the
 * reference world, from which the head world is cloned at the very end. ReadWorld follows the
 * order of the file, as each reader goes on where the last one stopped. A DataError on the way
 * leads back to LoadGameWorld, which closes the half-built game. Closing stops the threads first,
 * then drops what refers to units, then the worlds, and the map last.
 */
#include "seams/loading.h"

#include <atomic>
#include <memory>

#include "ai/map/points.h"
#include "ai/strategy/loading.h"
#include "ai/strategy/votes.h"
#include "core/clock.h"
#include "core/failure.h"
#include "core/files/settings.h"
#include "core/log.h"
#include "core/memory/pool.h"
#include "core/random.h"
#include "core/text/language.h"
#include "core/text/parser.h"
#include "core/text/text_format.h"
#include "core/threads/thread_settings.h"
#include "core/ui_clock.h"
#include "nav/path_workers.h"
#include "net/message_queue.h"
#include "net/network_game.h"
#include "net/network_session.h"
#include "players/economy/statistics.h"
#include "players/land/ownership_jobs.h"
#include "players/land/region_control.h"
#include "players/land/region_links.h"
#include "players/offers.h"
#include "players/player_status.h"
#include "players/relation_changes.h"
#include "players/votes.h"
#include "rules/missiles/missile_type.h"
#include "rules/modifiers/references.h"
#include "rules/technologies/research.h"
#include "rules/units/values.h"
#include "rules/weapons/weapon_config.h"
#include "script/script_grammar.h"
#include "script/script_steps.h"
#include "seams/leaders.h"
#include "seams/scripts.h"
#include "seams/turns.h"
#include "session/achievements.h"
#include "session/belongings.h"
#include "session/files/explosion_sections.h"
#include "session/files/saved_games.h"
#include "session/files/sections.h"
#include "session/game_end.h"
#include "session/game_speed.h"
#include "session/head_world.h"
#include "session/journal/log.h"
#include "session/loading.h"
#include "session/map_highlight.h"
#include "session/network_frame.h"
#include "session/reference_step.h"
#include "session/replay.h"
#include "session/setup_rules.h"
#include "session/simulation_thread.h"
#include "session/worlds.h"
#include "state/game_parameters.h"
#include "state/map/map_struct.h"
#include "state/map/terrain_type_map.h"
#include "state/relations.h"
#include "state/units/dummy_units.h"
#include "state/units/unit.h"
#include "state/units/unit_ids.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "units/deferred_commands.h"
#include "units/selection_group.h"
#include "units/stand_ins.h"
#include "warplan/plan_files.h"

namespace {

constexpr int ReadingText = 2346, BuildingWorldText = 2347, ReadingForcesText = 2352, ReadyText = 2353;

// Atomic because the progress functions read it before they have asked whether they run on the
// main thread.
std::atomic<bool> Loading;
// Goes up whenever the worlds close, so a number kept from an earlier game no longer matches. It
// isn't a count of games: a load that fails closes twice and raises it by 2.
std::atomic<int> GameSerial;
// Plain pointers: what is still loaded when the program ends isn't taken apart after the rules have gone.
MapStruct* LoadedMap;
WorldState* ScratchWorld;  // receives what the reader of a set-up's map makes
OwnerGrid SetupOwnerGrid;

// The destructor also runs when an exception leaves the load, and before the handler's body, so
// IsGameLoading is already false when the failure is told.
struct LoadingScope {
    LoadingScope() { Loading = true; }
    ~LoadingScope() {
        Loading = false;
        LoadingTexts.Choose(-1);
        LoadingImages.Choose(-1);
    }
};

void ShowProgress(int text) { ShowLoadingProgress(GetUIString(text)); }

void TakeMap(MapStruct* map, const GameParameters& setup) {
    // Stored before anything else is done with the map, since CloseGame deletes it through this
    // pointer.
    LoadedMap = map;
    map->MapPath = setup.MapPath;
    if (map->OwnershipName.empty())
        FatalError("%s has no OwnershipMap, so there are no nations to lead\n", setup.MapPath.c_str());
    ComputeTechnologyDisabledMasks();
}

void BuildSetupMap(GameParameters& setup, bool finalBuild) {
    ScratchWorld = new WorldState;
    // The thread needs a current world before the map is constructed, as the constructor's
    // products go there.
    SetThreadWorldState(ScratchWorld);
    SetupOwnerGrid = {};
    TakeMap(new MapStruct(setup.MapPath.c_str(), SetupOwnerGrid, &setup, finalBuild), setup);
    // The regions that came with the map give way to those of the set-up. If the set-up has none,
    // the map is left without regions at this point.
    LoadedMap->Regions.clear();
    if (!setup.Regions.empty()) LoadedMap->BuildPlayerBorderSets(setup.Regions);
    if (finalBuild) LoadedMap->AssignCitiesToRegions();
}

// All mistakes in the map and its scripts are told together.
void ReadMapAndScripts(Parser& reader, GameParameters& setup, bool newGame) {
    // Has to exist before the map is read, so that mistakes gather in it instead of ending the
    // load at the first one.
    ParseErrorList errors;
    TakeMap(new MapStruct(reader, &setup, newGame), setup);
    if (LoadedMap->TerrainTypeMap) ResolveTerrainNames(*LoadedMap->TerrainTypeMap);
    BuildRegionLinks();
    std::string joined;
    for (const std::string& error : errors.texts) {
        LogWarning("%s", error.c_str());
        joined += error;
    }
    // The texts are joined as they are, with nothing put between them. The handler in
    // LoadGameWorld then closes the game and shows them.
    if (!joined.empty()) throw DataError(joined);
}

void ReadForces(Parser& reader, bool newGame) {
    LoadedMap->ApplyModifications();  // ships may stand in water that the game has opened
    ReadUnitSections(reader, newGame);
    ReadExplosionSections(reader);
    ReadBeamSection(reader);
    LoadedMap->ReadHighlights(reader, false);
    ReadStrategicPlans(reader);
}

void ReadPlayerAndDifficulty(Parser& reader, bool isSave) {
    if (reader.MatchKeyword("PlayerRace")) {
        int64_t player = reader.ReadInt();
        // A number outside the table becomes -1, which means no local player.
        LocalPlayer = player >= 0 && player < PlayerCount ? static_cast<int32_t>(player) : -1;
    } else if (isSave) {
        // A save has this keyword behind its forces, so its absence shows that the file was cut
        // short. Other files may do without it.
        FatalError("The end of the saved game is missing: %s\n", reader.FileName().c_str());
    }
    if (reader.MatchKeyword("Difficulty")) LoadedMap->Difficulty.Give(static_cast<int>(reader.ReadInt()));
}

void ReadSessionState(Parser& reader) {
    ResetSpeedDial();
    Happened.worldsOpened();
    ReadOffersSection(reader);
    // Set to 0 when the keyword is absent, or the pause time of an earlier game would live on in
    // this global. The countdown needs no such reset, as it belongs to a newly created world.
    ActualPauseTime = reader.MatchKeyword("ActualPauseTime") ? reader.ReadInt() : 0;
    if (reader.MatchKeyword("EndGameCountdown")) referenceWorld->EndGameCountdown = reader.ReadInt();
    ReadSelectionGroups(reader);
    ReadAchievementSection(reader);
}

// The rules may have changed since the unit was saved.
void FitUnitToRules(Unit& unit) {
    // Only ever lowers: with a limit of 60, a saved 80 becomes 60 and a saved 40 stays 40. The
    // range is treated alike.
    unit.power = std::min(unit.power, GetPowerForUnit(*unit.Type, unit));
    unit.RangeLeft = std::min(unit.RangeLeft, GetRangeForUnit(*unit.Type, unit));
    if (!unit.ConfigUsed) return;
    const MissileList& allowed = GetMissilesForUnit(*unit.ConfigUsed, unit);
    for (MissileLoadEntry& loaded : unit.Missiles) {
        // Finds the shortest time among the allowed entries of this type, and raises the loaded
        // time to it. With entries of 5 and 3, a saved 2 becomes 3 and a saved 4 stays. A type
        // that is no longer in the list has no shortest time, and 0 is used.
        std::optional<float> fastest;
        for (const MissileLoadEntry& entry : allowed)
            if (entry.type == loaded.type) fastest = std::min(fastest.value_or(entry.Time), entry.Time);
        loaded.Time = std::max(loaded.Time, fastest.value_or(0));
    }
}

void ApplySetup(GameParameters& setup) {
    ApplySetupOptions(setup, *LoadedMap);
    ApplyStartingRelations(setup);
    GiveStartingForces(setup);
    // ReadWorld has applied the bans once already, but the set-up brings more of them, so they are
    // applied again, and the projected values are computed after that.
    TakeBansFromSetup(setup, *LoadedMap);
    ApplyBans(*LoadedMap);
    RecomputeProjectedValues(-1);
    Happened.gameSetUp(setup.TechLevel);
}

void ReadWorld(GameParameters& setup, const WorldLoad& how) {
    LoadingTexts.ChooseRandom();
    LoadingImages.ChooseRandom();
    ShowProgress(ReadingText);
    Parser reader;
    if (!reader.OpenFile(setup.MapPath.c_str())) FatalError("File not found: %s\n", setup.MapPath.c_str());
    RegisterScriptKeywords(reader);
    // Comes before all reading, since the tick, the map and the forces go into this world.
    CreateReferenceWorld();
    WorldState& world = *referenceWorld;
    BuildEventCodeTree();
    StepCounter = 0;
    // The keyword at the start is what tells a save from a map or scenario. It is followed by two
    // numbers, the tick and the step counter.
    const bool isSave = reader.MatchKeyword("Time");  // all behind the map is optional elsewhere
    if (isSave) {
        world.tick = reader.ReadInt();
        StepCounter = reader.ReadInt();
    }

    ShowProgress(BuildingWorldText);
    ReadMapAndScripts(reader, setup, how.applySetup);
    MapStruct& map = *LoadedMap;
    RecomputeProjectedValues(-1);

    ShowProgress(ReadingForcesText);
    ReadForces(reader, how.applySetup);
    ReadPlayerAndDifficulty(reader, isSave);
    for (Player& player : std::span(PlayerTable).first(PlayerCount)) {
        if (player.AIStrategy) FinishLoading(*player.AIStrategy);
        if (map.ScenarioInfo && how.applySetup) player.AIDiplomacySuspended = true;
    }
    // A new game from a scenario for one player keeps the scenario's technologies. Without a
    // scenario, or in a network game, the set-up's level is given.
    if (how.applySetup && (!map.ScenarioInfo || IsNetworkGame())) setup.SetTechLevel(setup.TechLevel);
    RebuildUnitHash(world);
    ApplyBans(map);
    ResearchDefconLevels(world);
    // Computed a second time because forces, technology level, bans and defcon levels have changed
    // since the call above.
    RecomputeProjectedValues(-1);
    for (const UnitNode& node : world.units) FitUnitToRules(*node.unit);
    ReadSessionState(reader);

    world.peaceTimer = map.PeaceTimer;
    world.noNukesTimer = map.NoNukesTimer;
    ReadBelongingsText(reader);
    if (how.applySetup) {
        ApplySetup(setup);
        // Has to wait for ApplySetup, so that the strategies are fitted to the forces and
        // relations the game really starts with.
        for (Player& player : std::span(PlayerTable).first(PlayerCount))
            if (player.AI && player.AIStrategy) FitStrategyToGame(player, map.ScoringMode);
    }
    UpdatePlayerStatistics();

    // The head world begins as a copy of all this.
    SeedSimulationRandom(RandomUInt32());
    // Closing left this at 0. A save made at tick 5000 must go on from 5000.
    Session.AllowedTick = world.tick;
    // Whatever is changed in the reference world below this line would be missing from the copy. A
    // client that asked for the reference world only gets no head world.
    if (!how.referenceWorldOnly) headWorld = CloneWorldState(world);
    PutHeapIntoLargePages();
    StartReplayRecording();
    ShowProgress(ReadyText);
}

// Clears pauses, sync requests and speed, so that none of them carries over from the closed game
// into the next.
void ResetTimeKeeping() {
    Session.AllowedTick = Session.lastHeartbeatTick = 0;
    Session.PauseBarrierActive = Session.PausePending = false;
    Session.pauseAwaited = Session.FullSyncRequested = false;
    Session.fullSyncRequests.clear();
    Session.SpeedMultiplier = 1;
    Session.LastSlowDownUiTick = -1;
    Session.EarliestHeartbeatTick = -1;
    Session.DesyncCount = 0;
    ResyncRequested = false;
}

}  // namespace

bool IsGameLoading() { return Loading; }
int GetGameSerial() { return GameSerial; }
const OwnerGrid& GetSetupOwnerGrid() { return SetupOwnerGrid; }

void KeepConnectionsAlive() {
    if (IsNetworkGame()) PumpNetworkCallbacks();
}

// Loading keeps the main thread busy, so each progress message also serves to pump the network's
// callbacks. Calls from other threads do nothing.
void ShowLoadingProgress(const char* message, const char* detail) {
    if (!Loading || !IsMainThread()) return;
    Happened.loadingWentOn(message, detail);
    KeepConnectionsAlive();
}

void ShowLoadingPercent(const char* format, size_t done, size_t total) {
    if (!Loading || !IsMainThread()) return;
    constexpr int64_t PauseNanoseconds = 100'000'000;
    static const char* lastFormat = nullptr;
    static int64_t lastShown = 0;
    // Compares the format's address, not its letters. A new format is shown at once, the same one
    // again only after a tenth of a second, so the last percentage may never appear.
    if (std::exchange(lastFormat, format) == format && SteadyClockNow() - lastShown < PauseNanoseconds) return;
    // Rounds to the nearest whole number without floating point: 2 of 3 gives 403 / 6 = 67, and 1
    // of 8 gives 208 / 16 = 13. A total of 0 shows 0.
    const int percent = total ? static_cast<int>((200 * done + total) / (2 * total)) : 0;
    ShowLoadingProgress(FormatText(format, percent).c_str());
    lastShown = SteadyClockNow();
}

void ShowLoadFailure(const char* reason) {
    LogWarning("%s%s", GetUIString(CannotLoadText), reason);
    Happened.loadingFailed(reason);
}

bool LoadGameWorld(GameParameters& setup, const WorldLoad& how) {
    CloseGame();
    try {
        LoadingScope loading;
        GuardedLoad guard;
        ResetTechnologyProgress();
        ClearMissileBans();
        if (how.fromSetup)
            BuildSetupMap(setup, how.finalBuild);
        else
            ReadWorld(setup, how);
        return true;
    } catch (const DataError& error) {
        // The partly built game goes before the player is told, so listeners to the failure find
        // no game open. Exceptions of other types aren't caught here.
        CloseGame();
        ShowLoadFailure(error.what());
        return false;
    }
}

void CloseWorlds() {
    // The three kinds of threads stop before anything is freed, as they may still be working on
    // the worlds.
    StopSimulationThread();
    StopOwnershipMapThread();
    StopPathWorkers();
    // Told while the worlds still stand, so that listeners can let go of units that exist.
    Happened.worldsClosing();
    ClearAllPlans();
    FreeAllSelectionGroups();
    if (TheSpeedDial) TheSpeedDial->speeds.fill(1);  // other threads may still be reading it; nobody pauses any more
    ClearBelongings();
    DiscardQueuedRelationChanges();
    ClearDeferredCommands();
    ClearTickUnitCommands();
    // Highlights may point to units but belong to the map, which outlives the worlds here.
    if (CurrentMap) CurrentMap->Highlights.clear();
    TeardownWorlds();
    FreeDummyUnits();
    ResetTimeKeeping();
    GameSerial++;
}

void CloseGame() {
    CloseWorlds();
    Session.replayRecorder.reset();
    Session.replayPlayer.reset();
    for (Player& player : PlayerTable) ResetPlayer(player);
    // Needs the map, so it comes before the map is deleted.
    if (LoadedMap) ClearAIPointTables();
    // The pointer is null before the deletion begins, so a second CloseGame deletes nothing.
    delete std::exchange(ScratchWorld, nullptr);
    delete std::exchange(LoadedMap, nullptr);
    ResetAIGlobals();
    ClearMissileDisabledMasks();
    ResetCityIdCounter();
    ResetInvasionNotices();
    ResetAchievementState();
    AutoSaveCountdown = AutoSavePeriod;
}
