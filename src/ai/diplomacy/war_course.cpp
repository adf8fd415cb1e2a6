/*
 * Keeps a record of how one player fares in a war against another and reads a verdict from it.
 * BeginWar clears the record, takes a first sample and carries over the events counted beforehand.
 * SampleWar then appends a balance of strength when one is due, and AssessTrend fits lines through
 * those samples. HasIntensified looks at the event counts instead. The record belongs to an
 * ordered pair of players, so each side has its own.
 */
#include "ai/diplomacy/war_course.h"

#include <algorithm>

#include "ai/diplomacy/strength.h"
#include "core/geometry/vector_math.h"
#include "core/threads/world_slot.h"
#include "seams/leaders.h"
#include "state/player.h"
#include "state/world_state.h"

namespace {

constexpr int64_t TicksBetweenSamples = 1800;

WarStat& StatOf(int player, int other) { return PlayerTable[player].WarStats[other]; }

// -1 to 1; 0 when neither has anything.
float Lead(float own, float others) { return own + others > 0 ? (own - others) / (own + others) : 0; }

}  // namespace

void BeginWar(int player, int other) {
    WarStat& stat = StatOf(player, other);
    ClearWar(stat);
    // Called before the lock is taken here, since SampleWar locks the same record itself.
    SampleWar(player, other);
    std::lock_guard hold(stat.lock);
    for (int kind = 0; kind < WarEventKinds; kind++) {
        stat.ev[kind] = stat.pev[kind];
        stat.pev[kind] = 0;
        if (stat.ev[kind]) stat.eventMask |= 1u << kind;
    }
}

void SampleWar(int player, int other) {
    WarStat& stat = StatOf(player, other);
    int64_t tick = GetCurrentWorld()->tick;
    {
        std::lock_guard hold(stat.lock);
        if (tick < stat.NextSample) return;
    }
    float conventional = Lead(GetCachedStrength(player, other, 0), GetCachedStrength(other, player, 0));
    float strategic = Lead(GetCachedStrength(player, other, 1), GetCachedStrength(other, player, 1));
    // The weight runs from 0.2 to 4: strategic strength makes up a sixth of the sample at tension
    // 0 and four fifths at tension 1. Dividing by weight + 1 keeps the result within -1 to 1.
    float weight = GetGlobalTension() * 3.8f + 0.2f;
    std::lock_guard hold(stat.lock);
    stat.war_progress.push_back((strategic * weight + conventional) / (weight + 1));
    stat.NextSample = tick + TicksBetweenSamples;
}

WarTrend AssessTrend(WarStat& stat) {
    constexpr size_t Recent = 10;
    std::lock_guard hold(stat.lock);
    const std::vector<float>& samples = stat.war_progress;
    if (samples.size() < 2) return WarTrendUnknown;
    const LineFit whole = FitLeastSquares(samples);
    const float slope = whole.slope;

    const size_t start = samples.size() > Recent ? samples.size() - Recent : 0;
    // Up to 13 samples, the last ten are nearly the whole series, so its slope alone decides.
    if (start <= 3) return slope > 0.01f ? WarTurnsFor : slope < -0.01f ? WarTurnsAgainst : WarIsSteady;

    const float recent = FitLeastSquares({samples.begin() + start, samples.end()}).slope;
    auto anyRecent = [&](auto test) {
        return std::any_of(whole.residuals.begin() + start, whole.residuals.end(), test);
    };
    const bool anyAbove = anyRecent([](float residual) { return residual > 0; });
    const bool anyBelow = anyRecent([](float residual) { return residual < 0; });
    if (slope <= 0) {
        if (recent >= 0) return WarIsSteady;
        if (recent < slope) return anyAbove ? WarTurnsAgainst : WarTurnsAgainstFast;
        return anyBelow ? WarTurnsAgainst : WarIsSteady;
    }
    // With a slope of 0.02, a recent -0.03 outweighs the gain and turns against; -0.01 is merely
    // steady.
    if (recent < 0) return recent < -slope ? WarTurnsAgainst : WarIsSteady;
    if (recent > slope) return anyBelow ? WarTurnsFor : WarTurnsForFast;
    return anyAbove ? WarTurnsFor : WarIsSteady;
}

bool HasIntensified(const WarStat& stat) {
    constexpr uint32_t Grave =
        1u << StrategicHitOnCity | 1u << KeyUnitTargeted | 1u << StrategicMissileSeen | 1u << RegionLost;
    // One grave event is enough, while lost key units and strategic hits count from the second.
    return (stat.eventMask & Grave) || stat.ev[KeyUnitLost] > 1 || stat.ev[StrategicHit] > 1;
}
