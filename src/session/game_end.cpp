/*
 * Decides when a game is over and winds it up. CheckGameEnd weighs pollution, the countdown,
 * alliances and a local defeat, lets a scenario overrule them, and announces the end from the head
 * world. EndGameAndSaveReplay then closes the reference world and writes the replay, while
 * DecideGameOutcome separately settles whether this process won or lost.
 */
#include "session/game_end.h"

#include <ctime>

#include "net/message_queue.h"
#include "net/messages/chat.h"
#include "net/messages/departure.h"
#include "net/messages/heartbeat.h"
#include "net/messages/ratings.h"
#include "net/network_game.h"
#include "net/network_session.h"
#include "players/economy/economy.h"
#include "rules/units/values.h"
#include "script/script_steps.h"
#include "seams/loading.h"
#include "seams/turns.h"
#include "session/game_speed.h"
#include "session/replay.h"
#include "session/simulation_tick.h"
#include "state/map/map_struct.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "world/scenario_info.h"

int32_t GameEndState = NoGame;
bool NetworkGameUnfinished = false;

namespace {

constexpr float RatedFromPollution = 0.1f;
constexpr int64_t CountdownNearTicks = 6000;

bool HasSeveralPeersWithSides() { return IsNetworkGame() && CountSlotPeers() > 1; }

// Being inactive isn't enough: a SurrenderTick of -1 means that no defeat was noted.
bool IsLocalPlayerDefeated() {
    if (IsNetworkGame() || LocalPlayer < 0) return false;
    return !PlayerTable[LocalPlayer].Active && PlayerTable[LocalPlayer].SurrenderTick != -1;
}

bool IsGameDecided(const MapStruct& map, const WorldState& world) {
    // A countdown of -1 means none is running. One set to 12000 is up at tick 12000 itself.
    bool timeIsUp = world.EndGameCountdown != -1 && world.tick >= world.EndGameCountdown;
    return map.GlobalPollution >= 1 || timeIsUp || AreAllPlayersAllied(false) || IsLocalPlayerDefeated();
}

// A scenario has the last word, and ends when its missions do.
bool IsScenarioDecided(MapStruct& map, bool decided) {
    if (decided) {
        // The exchange lets this call happen only on the first decided pass, as CheckGameEnd may
        // come here again before the scenario's end is due.
        if (!std::exchange(map.ScenarioInfo->Finished, true)) RunFinalScripts();
        if (IsLocalPlayerDefeated()) FailOpenObjectives();
        // Keeps the decision standing: on later passes IsGameDecided sees the full pollution and
        // says yes again.
        map.GlobalPollution = 1;
    }
    return map.IsScenarioEndDue();
}

void EndDecidedGame() {
    RunFinalScripts();
    if (IsNetworkGame() && !Session.RatingResultsSent) SendRatingUpdates(false);
    {
        // The scope closes before EndGameAndSaveReplay, which enters the reference world instead.
        HeadWorldScope scope;
        SendGameOver(true);
    }
    NetworkGameUnfinished = false;
    EndGameAndSaveReplay();
}

void WatchPollution(const MapStruct& map) {
    if (IsNetworkGame() && map.GlobalPollution > RatedFromPollution && !Session.RatedGame) SendRatingUpdates(true);
    // The test for -1 keeps a running countdown from being started anew. headWorld isn't checked
    // here; CheckGameEnd has returned already if there is none.
    if (map.GlobalPollution > map.CountdownTrigger && map.TimeToFinish > 0 && headWorld->EndGameCountdown == -1) {
        HeadWorldScope scope;
        SendStartEndCountdown();
    }
}

std::string MakeReplayPath() {
    std::time_t now = std::time(nullptr);
    std::tm local{};
    char path[64];
    std::strftime(path, sizeof path, "Replays/Replay__%Y.%m.%d_%H.%M.bin", localtime_r(&now, &local));
    return path;
}

}  // namespace

void CheckGameEnd() {
    MapStruct& map = *CurrentMap;
    const WorldState& world = *GetCurrentWorld();
    if (world.gameOver) return;
    if (map.GlobalPollution >= 1) Happened.worldPolluted();
    // Whoever loses his seat in this moment is to be among the losers.
    if (!headWorld || IsMessageWaiting(ID_SIDE_CHANGE)) return;

    bool decided = IsGameDecided(map, world);
    if (map.ScenarioInfo) decided = IsScenarioDecided(map, decided);
    if (decided) return EndDecidedGame();
    // A scenario goes on with a single player left and starts no pollution countdown.
    if (map.ScenarioInfo) return;
    WatchPollution(map);
    if (CountActivePlayers() <= 1 && !HasSeveralPeersWithSides()) EndNetworkGame();
}

bool IsEndGameCountdownNear() {
    // With a countdown set to 20000, tick 14000 isn't near yet (6000 left), tick 14001 is.
    return displayWorld && displayWorld->EndGameCountdown != -1 &&
           displayWorld->EndGameCountdown - displayWorld->tick < CountdownNearTicks;
}

// Fewer than two sides, or than one if singleSideCounts, don't make an alliance unless several
// peers hold slots. In a network game the slots of connected and departed peers are added to the
// active players, so an enemy who has left still stands in the way. Each pair is asked in both
// directions.
bool AreAllPlayersAllied(bool singleSideCounts) {
    PlayerSet sides = GetActivePlayerMask();
    if (sides.Count() < (singleSideCounts ? 1 : 2) && !HasSeveralPeersWithSides()) return false;
    if (IsNetworkGame())
        for (const PeerList* peers : {&Session.connectedPeers, &Session.leftPeers})
            for (const NetPeer& peer : *peers) sides.Add(peer.slot);
    for (int player : sides)
        for (int other : sides)
            if (!IsPermanentAllyOf(player, other)) return false;
    return true;
}

void DecideGameOutcome() {
    if (CurrentMap && CurrentMap->ScenarioInfo) {
        GameEndState = IsScenarioFailed(*CurrentMap->ScenarioInfo) ? GameLost : GameWon;
        return;
    }
    auto score = [](const Player& player) { return player.Score + player.ScoreExtra; };
    auto isAhead = [&](const Player& other) { return other.Active && score(other) > score(PlayerTable[LocalPlayer]); };
    // The order matters, because isAhead indexes the table with LocalPlayer. A tie is a win: with
    // 520 points the player loses to an active 521, not to another 520.
    bool lost = LocalPlayer < 0 || !PlayerTable[LocalPlayer].Active ||
                std::ranges::any_of(std::span(PlayerTable).first(PlayerCount), isAhead);
    GameEndState = lost ? GameLost : GameWon;
}

void EndGameAndSaveReplay() {
    Happened.gameEnded();
    if (WorldState* world = referenceWorld) {
        WorldScope scope(world);
        // The final scores and histories are added once, even if the game is ended twice.
        if (!std::exchange(world->gameOver, true) && CurrentMap) {
            CurrentMap->UpdateOccupationScores();
            UpdateStatHistories();
        }
    }
    if (!Session.replayRecorder) return;
    if (referenceWorld) Session.replayRecorder->NoteEnd();
    // The file is written and the entries are detached while the recorder still exists; only then
    // is it dropped.
    Session.replayRecorder->WriteFile(MakeReplayPath().c_str());
    DetachReplayEntries();
    Session.replayRecorder.reset();
}

void RunPendingTicks() {
    while (CanAdvanceReferenceWorld()) StepReferenceTick();
}
