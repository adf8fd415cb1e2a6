#include "session/reference_step.h"

#include <algorithm>
#include <chrono>
#include <optional>
#include <utility>
#include <vector>

#include "ai/steps.h"
#include "ai/threads.h"
#include "core/clock.h"
#include "core/files/settings.h"
#include "core/log.h"
#include "core/threads/world_slot.h"
#include "core/ui_clock.h"
#include "nav/path_search.h"
#include "net/message_delivery.h"
#include "net/message_queue.h"
#include "net/messages/heartbeat.h"
#include "net/messages/pause.h"
#include "net/network_session.h"
#include "players/economy/economy.h"
#include "players/economy/statistics.h"
#include "players/offers.h"
#include "rules/units/unit_type.h"
#include "seams/turns.h"
#include "session/game_end.h"
#include "session/game_speed.h"
#include "session/game_speed_table.h"
#include "session/head_world.h"
#include "session/replay.h"
#include "session/side_by_side.h"
#include "session/simulation_speed.h"
#include "session/simulation_thread.h"
#include "session/simulation_tick.h"
#include "state/lesson.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/units/unit.h"
#include "state/units/unit_class.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "units/unit_queries.h"
#include "warplan/automatic_actions.h"
#include "warplan/plan_steps.h"
#include "warplan/world_lock.h"

float AutoFlushCountdown = 0, AutoSaveCountdown = 0;
float FrameTimeFraction = 0;

namespace {

constexpr float CountdownStep = 1.0f / 1200;
constexpr int StatisticsPeriod = 10;
constexpr std::chrono::milliseconds FramePatience(8);   // half a frame
constexpr int64_t ReplayFrameNanoseconds = 40'000'000;  // no head world slows a replay down to keep the frames coming

struct ReferencePace {
    int64_t lastUiTick = -1;
    int64_t lastFrame = 0, frameTime = 1;  // real ticks
    int framesToTick = 0;
    int64_t lastStatisticsTick = INT64_MIN / 2;
    int64_t followedIn = -1;           // UI tick
    int64_t followed = 0;              // ticks beside the head world in that one
    std::vector<int64_t> unthought{};  // ticks of which the computer players haven't heard yet
    int64_t followedBefore = 0;        // and in those since the last whole step
} Reference;

int64_t PlanTicks(int speed, int64_t gap) {
    const int64_t planned = ScaledTicks(speed, Session.SpeedMultiplier);
    if (gap > 200 * speed) return gap > 200 ? 200 : 10 * speed;
    if (gap > 40 * speed) return speed + (gap - speed) / 20;
    if (gap > 40 * planned) return planned + (gap - planned) / 20;
    return planned;
}

// By what he has in hand a client is behind the host: a quarter of a second evens out the line.
int64_t PlanTicksOfClient(int64_t gap, int64_t planned) {
    constexpr int64_t TicksInHand = 15, FewestFrames = 4, MostInAFrame = 200;
    const int64_t frames = std::max(TicksInHand / std::max<int64_t>(Reference.frameTime, 1), FewestFrames);
    return std::max(planned, std::min((gap - planned) / frames, MostInAFrame));
}

float AutoSaveInterval() { return IsNetworkGame() ? AutoSavePeriod / 4 : AutoSavePeriod; }

// Whatever the head world may have got wrong doesn't last.
bool IsRenewalDue() {
    if (ResyncRequested) {
        LogWarning("Resynchronisation at tick %lld: a unit is missing\n", static_cast<long long>(referenceWorld->tick));
        ResyncRequested = false;
        AutoFlushCountdown = 0;
    }
    return AutoFlushPeriod > 0 && AutoFlushCountdown <= 0;
}

// The one place where a running game replaces its head world, or lets a held one go on. For a renewal the head world
// waits until the reference world is level with it: then no process has a message to forget.
void MeetHeadWorld() {
    if (!headWorld || Session.pauseAwaited) return;
    RunWaitingRequests();  // the reference world may show some of them already
    RewindHeadWorldIfPaused();
    const bool renewalDue = IsRenewalDue();
    if (renewalDue && !Session.PauseBarrierActive && !IsPlayerPausing(-1)) HoldHeadWorld();
    if (!Session.PauseBarrierActive || CanAdvanceReferenceWorld()) return;
    ApplyDueMessages();
    if (Session.pauseAwaited || CanAdvanceReferenceWorld()) return;
    if (renewalDue && IsHeadRebuildAllowed()) RebuildHeadWorld();
    Session.PauseBarrierActive = false;
}

void RunReferenceTick(bool besideHeadWorld = false) {
    FrameTimeFraction = 0;
    StepReferenceTick(!besideHeadWorld);
    if (besideHeadWorld) Reference.unthought.push_back(referenceWorld->tick);
    if (CurrentMap) CurrentMap->UpdateNuclearWarning();
    if (AutoSaveCountdown <= -1) AutoSaveCountdown = AutoSaveInterval();
    AutoSaveCountdown -= CountdownStep;
    AutoFlushCountdown -= CountdownStep;
    TickPlans(TickTime);
}

void SaveWhenDue() {
    if (LocalPlayer < 0 || AutoSavePeriod < 1 || AutoSavePeriod > 120 || AutoSaveCountdown > 0) return;
    if (!IsTutorialRunning()) Happened.savingIsDue();
    AutoSaveCountdown = AutoSaveInterval();
}

void UpdateHistory() {
    if (referenceWorld->tick <= Reference.lastStatisticsTick + StatisticsPeriod && !referenceWorld->gameOver) return;
    UpdatePlayerStatistics();
    UpdateStatHistories();
    Reference.lastStatisticsTick = referenceWorld->tick;
}

// Ticks of this frame that are over already.
int64_t CountFollowedTicks() {
    if (std::exchange(Reference.followedIn, UITick) != UITick)
        Reference.followedBefore += std::exchange(Reference.followed, 0);
    return Reference.followed;
}

// Gives the number of ticks that were planned.
int AdvanceReferenceWorld() {
    const Replay* replay = Session.replayPlayer.get();
    if (!CanAdvanceReferenceWorld() || referenceWorld->gameOver || (replay && replay->paused)) {
        Reference.lastUiTick = UITick;
        return 0;
    }
    if (Reference.lastUiTick == UITick) return 0;
    SpeedChoice speed = GetSpeedChoice();
    const int64_t gap = Session.AllowedTick - referenceWorld->tick, now = GetRealTick();
    Reference.frameTime = now - std::exchange(Reference.lastFrame, now);
    int64_t planned = replay ? speed.ticks : PlanTicks(speed.ticks, gap);
    if (!replay && !headWorld && IsNetworkGame()) planned = PlanTicksOfClient(gap, planned);
    if (planned > 1) Reference.framesToTick = 0;
    bool ticked = CountFollowedTicks() + Reference.followedBefore > 0;
    const int64_t start = SteadyClockNow();
    for (int64_t i = Reference.followed; i < planned && CanAdvanceReferenceWorld() && !referenceWorld->gameOver; i++) {
        if (--Reference.framesToTick > 0) {
            FrameTimeFraction += speed.ticks == 1 && speed.divider >= 2 ? TickTime / speed.divider : TickTime;
            break;
        }
        RunReferenceTick();
        ticked = true;
        if (planned <= 1) Reference.framesToTick = speed.divider;
        if (replay && SteadyClockNow() - start > ReplayFrameNanoseconds) break;
    }
    RunAutomaticUnitActions();
    AutoDeployReserve();
    if (!IsPeaceTimerActive()) JoinAlliesInWar();
    if (ticked) UpdateHistory();
    SaveWhenDue();
    Reference.lastUiTick = UITick;
    Reference.followed = 0;
    return static_cast<int>(planned + std::exchange(Reference.followedBefore, 0));
}

// Routes that were only wished for get their way, a few in each frame. One that has none is left as stale.
void ComputeWaitingRoutes() {
    constexpr int MostInAFrame = 8;
    int computed = 0;
    for (const UnitNode& node : referenceWorld->units) {
        if (IsFlyingClass(node.unit->Type->UnitClass)) continue;
        for (Route& route : node.unit->QueuedRoutes)
            if (route.steps.empty() && !route.stale) {
                FindPathForRecord(route, *CurrentMap, node.unit);
                route.stale = route.steps.empty();
                if (++computed == MostInAFrame) return;
            }
    }
}

// Who has used up his time no longer holds the others back.
void EnforceSpeedBudgets() {
    if (!IsNetworkGame() || !headWorld || !TheSpeedDial) return;
    for (int i = 0; i < PlayerCount; i++) {
        if (!PlayerTable[i].Active || PlayerTable[i].AI || GetPauseTimeLeft(i) >= 1) continue;
        if (IsPlayerPausing(i)) i == LocalPlayer ? Happened.pauseTimeUsedUp() : SendPlayerResumed(i, false, true);
        int voted = TheSpeedDial->GetVotedSpeed();
        if (TheSpeedDial->speeds[i] < voted) SendPlayerGameSpeed(i, voted, true);
    }
}

bool HasScripts(const WorldState& world) {
    return std::ranges::any_of(world.players, [](const PlayerWorldState& player) { return bool(player.scriptState); });
}

}  // namespace

void ResetSimulationPacing() {
    FreeWorlds();
    Reference = {.lastUiTick = UITick - 1};
    AutoFlushCountdown = AutoFlushPeriod;
    AutoSaveCountdown = std::min(AutoSaveCountdown, AutoSaveInterval());  // a look into the menu doesn't put it off
    FrameTimeFraction = 0;
}

// In a network game the main thread has the others to hear as well, and the scripts of the head world change all kinds
// of things that both worlds share.
bool MayFollowBatch() {
    return !Session.layer && headWorld && !headWorld->gameOver && !HasScripts(*headWorld) && !IsPlayerPausing(-1) &&
           ScaledTicks(GetSpeedChoice().ticks, Session.SpeedMultiplier) > 1;
}

void FollowBatch(Follower& follower) {
    const int64_t planned = ScaledTicks(GetSpeedChoice().ticks, Session.SpeedMultiplier);
    Reference.framesToTick = 0;
    for (CountFollowedTicks(); Reference.followed < planned && !referenceWorld->gameOver; Reference.followed++) {
        if (!follower.AwaitNextTick(planned - Reference.followed)) return;
        RunReferenceTick(true);
    }
}

void FollowHeadWorld() {
    if (Reference.lastUiTick == UITick || GameInputPending || !IsBatchGoingOn()) return;
    const auto deadline = std::chrono::steady_clock::now() + FramePatience;
    while (DiplomacyAICycle.running && !DiplomacyAICycle.IsIdle()) {
        if (std::chrono::steady_clock::now() > deadline) return;
        SleepForMilliseconds(1);
    }
    {
        const AIHold hold(AIHold::IfIdle);
        if (!hold) return;
        const PlanWorldHold plans;
        Follower follower(deadline);
        if (!follower) return;
        FollowBatch(follower);
    }
    AwaitFreeWorlds(deadline);
}

// What had to wait for the end of a batch.
static void TakeUpWhatWaited() {
    RunWaitingRequests();
    for (int64_t tick : std::exchange(Reference.unthought, {})) LetComputersThink(tick);
}

void StepReferenceWorld() {
    int32_t turn = MainTurn;
    if (!StepHandoff.compare_exchange_strong(turn, MainSteps) && SimulationThreadRunning) return;
    AIHold hold(AIHold::ForStep);
    if (!hold) {
        StepHandoff = MainTurn;
        return;
    }
    const PlanWorldHold plans;
    NoteFrame();
    TakeUpWhatWaited();
    int planned = AdvanceReferenceWorld();
    MeetHeadWorld();
    UpdatePlans();
    DispatchPlanRequests();
    ComputeWaitingRoutes();
    Happened.frameStepped(planned);
    EnforceSpeedBudgets();
    if (referenceWorld->lastStatisticsTick != referenceWorld->tick) UpdatePlayerStatistics();
    CheckGameEnd();
    displayWorld = referenceWorld;
    UpdateOffers();
    FreeWorlds();
    if (StrategyAICycle.running) StrategyAICycle.BeginAnyway();
}

void CatchUpWithHeadWorld() {
    std::optional<AIHold> thinkers;
    do thinkers.emplace(AIHold::ForStep);
    while (!*thinkers);
    const PlanWorldHold plans;
    TakeUpWhatWaited();
    if (headWorld && !Session.pauseAwaited) {
        const int64_t allowed = Session.AllowedTick;
        const int64_t last = Session.PauseBarrierActive ? DelayPastBlockingMessages(allowed) : headWorld->tick;
        if (last > allowed) SendTickHeartbeat(last, Session.SpeedMultiplier, -1);
    }
    while (CanAdvanceReferenceWorld() && !referenceWorld->gameOver) RunReferenceTick();
    ApplyDueMessages();  // while time stands still no tick does it
}
