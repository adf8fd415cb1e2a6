/*
 * Chooses by how much a batch of head world ticks is shortened, and measures what the machine then
 * achieves. ChoosePace adapts the last multiplier to the time that the last batch took, lowers it
 * while certain missiles fly and holds it to the pace of the slowest machine. MeasureBatch closes
 * the circle at the end of a batch with the time for the next choice. NoteFrame hands over the
 * main thread's UI clock, by which the slow spell for missiles is counted.
 */
#include "session/simulation_speed.h"

#include <algorithm>
#include <cmath>

#include "core/clock.h"
#include "core/files/settings.h"
#include "core/threads/world_slot.h"
#include "core/ui_clock.h"
#include "nav/path_search.h"
#include "net/message_queue.h"
#include "net/network_session.h"
#include "players/economy/economy.h"
#include "players/offers.h"
#include "rules/missiles/missile_type.h"
#include "rules/units/unit_type.h"
#include "seams/turns.h"
#include "session/game_end.h"
#include "session/game_speed.h"
#include "session/game_speed_table.h"
#include "session/threats.h"
#include "state/lesson.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/units/unit.h"
#include "state/units/unit_lookup.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "units/unit_queries.h"
#include "warplan/automatic_actions.h"

namespace {

Relaxed<int64_t> FrameUiTick;  // of the main thread's last step

// The window fields gather from batch to batch until a second is full; ticksPerSecond and
// busyShare keep the result of the last full one. lastBatchEnd is 0 until a batch has been
// measured.
struct Pace {
    Relaxed<float> lastBatchMs = 10;
    int64_t lastBatchEnd = 0;
    double windowMs = 0;
    int windowTicks = 0;
    Relaxed<int32_t> ticksPerSecond = 0;
    Relaxed<float> busyShare = 0;
    double busyMs = 0;
} Speed;

// A slow machine keeps its frame rate and plays slower.
float AdaptMultiplier(float multiplier, int ticks) {
    // Up to 40 ms the multiplier climbs by 5 percent, above that it falls in three grades: 0.8
    // becomes 0.68 after a batch of 150 ms. The floor still leaves one tick.
    float ms = Speed.lastBatchMs;
    if (ms <= 40) return std::min(1.0f, multiplier * 1.05f);
    multiplier *= ms > 200 ? 0.65f : ms > 100 ? 0.85f : 0.95f;
    return std::max(multiplier, 1.0f / ticks);
}

// Without an active human every missile of such a type counts, else one that a human owns or that
// threatens one. The owner can be negative, so that is checked before it indexes the table.
bool IsSlowDownMissile(const Unit& missile, bool noHuman) {
    if (!missile.MissileType || !missile.MissileType->AutoSlowDown) return false;
    bool ofHuman = missile.Owner >= 0 && !PlayerTable[missile.Owner].AI;
    return noHuman || ofHuman || MissileThreatensVisibleHuman(missile);
}

// While certain missiles fly the player gets time to see them, and for some seconds after.
constexpr int SlowTicks = 3, RecoveryTicks = 300;
float SlowDownForMissiles(float multiplier, int ticks) {
    if (!CurrentMap->AutoSlowDownAllowed || LocalPlayer < 0 || IsNetworkGame()) return multiplier;
    int planned = ScaledTicks(ticks, multiplier);
    bool noHuman = GetActivePlayerMask() == GetActiveAIPlayerMask();
    for (const UnitNode& node : GetCurrentWorld()->missiles)
        if (IsSlowDownMissile(*node.unit, noHuman)) {
            // Renewed in each batch that finds such a missile, so the recovery counts from the
            // last of them.
            Session.LastSlowDownUiTick = FrameUiTick;
            Session.SlowingMissile = node.unit->UID;
            // 20 planned ticks at multiplier 1 give 0.15, which ScaledTicks turns into 3.
            return planned > SlowTicks ? multiplier * SlowTicks / planned : multiplier;
        }
    int64_t since = FrameUiTick - Session.LastSlowDownUiTick;
    if (Session.LastSlowDownUiTick < 0 || since >= RecoveryTicks) return multiplier;
    // The cap slides from SlowTicks to the full batch: 75 UI ticks after the last missile a batch
    // of 20 may have 20 * 0.25 + 0.75 * 3 = 7.25 ticks.
    float recovered = static_cast<float>(since) / RecoveryTicks;
    float cap = static_cast<float>(ticks) * recovered + (1 - recovered) * SlowTicks;
    return cap < planned ? multiplier * cap / planned : multiplier;
}

}  // namespace

int ScaledTicks(int ticks, float multiplier) {
    return std::max(1, static_cast<int>(std::lround(static_cast<float>(ticks) * multiplier)));
}

float ChoosePace(int ticks) {
    // RunHeadWorldBatch stores the result in Session.SpeedMultiplier, so with KeepFPS a cut for
    // missiles is also where the next adaptation starts.
    const float own = SlowDownForMissiles(KeepFPS ? AdaptMultiplier(Session.SpeedMultiplier, ticks) : 1, ticks);
    return std::min(own, std::max<float>(Session.paceOfSlowest, 1.0f / ticks));
}

void CountHeadTick() { Speed.windowTicks++; }

void MeasureBatch(int64_t start) {
    int64_t end = SteadyClockNow();
    double ms = static_cast<double>(end - start) / 1e6;
    Speed.lastBatchMs = static_cast<float>(ms);
    Speed.busyMs += ms;
    // The window runs from end to end and so includes the pauses between batches. The first batch
    // has no earlier end and adds to busyMs alone, which is why the share is limited to 1.
    if (Speed.lastBatchEnd) Speed.windowMs += static_cast<double>(end - Speed.lastBatchEnd) / 1e6;
    Speed.lastBatchEnd = end;
    if (Speed.windowMs < 1000) return;
    Speed.ticksPerSecond = static_cast<int32_t>(Speed.windowTicks * 1000 / Speed.windowMs);
    Speed.busyShare = static_cast<float>(std::min(1.0, Speed.busyMs / Speed.windowMs));
    Speed.windowTicks = 0;
    Speed.windowMs = Speed.busyMs = 0;
}

void NoteFrame() {
    FrameUiTick = UITick;
    // A frame of 4 ticks moves the moment back by 3, and the recovery goes on as if they had been
    // counted.
    Session.LastSlowDownUiTick = Session.LastSlowDownUiTick - (GetTicksOfLastFrame() - 1);  // those that it lost
}

int64_t SimulationUiTick() { return FrameUiTick; }

const Unit* FindSlowingMissile() {
    const int64_t last = Session.LastSlowDownUiTick;
    // At SlowTicks or fewer a batch isn't shortened, so no missile is named then.
    const bool isSlowed =
        last >= 0 && UITick - last < RecoveryTicks && GetSpeedChoice().ticks > SlowTicks && !IsPlayerPausing(-1);
    const Unit* missile = isSlowed ? FindUnitByUID(Session.SlowingMissile) : nullptr;
    return missile && IsAlive(*missile) ? missile : nullptr;  // those that have hit are found too
}

bool GetAchievedSpeedRatio(SimulationSpeed& speed) {
    if (!headWorld || IsNetworkGame()) return false;
    SpeedChoice choice = GetSpeedChoice();
    // For 2 ticks with divider 1 the level asks for 120 ticks a second; 90 achieved make a factor
    // of 0.75.
    speed = {.multiplier = Session.SpeedMultiplier,
             .ticksPerSecond = Speed.ticksPerSecond,
             .share = Speed.busyShare,
             .factor = choice.ticks > 0 ? Speed.ticksPerSecond / (60.0f * choice.ticks / choice.divider) : 0};
    return true;
}
