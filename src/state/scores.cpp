#include "state/scores.h"

#include "state/map/city.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/relations.h"
#include "state/world_events.h"

void AddScore(int player, float points) {
    PlayerTable[player].Score += points;
    Happened.scoreChanged(player, points);
}

static const MapSettings& ScoreRules() {
    static const MapSettings normal;
    return CurrentMap ? *CurrentMap : normal;
}

void AddKillScore(const City& city, int player, float share) {
    if (city.OriginalOwner == player) return;
    if (IsPermanentAllyOf(city.Owner, player)) share = -share;
    AddScore(player, share * 2000 * ScoreRules().ScoreByKillCoeff);
}
void AddLossScore(int player, float share) { AddScore(player, -share * 1000 * ScoreRules().ScoreByLossCoeff); }

void AddPollutionScore(int player, float pollution) {
    AddScore(player, -pollution * 0.0125f * ScoreRules().ScoreByPollutionCoeff);
}

void AddScoreExtra(int player, float points) { PlayerTable[player].ScoreExtra += points; }
float GetOccupationScore(float share) { return share * 2500 * ScoreRules().ScoreByOccupationCoeff; }
float GetTerritoryLossScore(float share) { return share * 1000 * ScoreRules().ScoreByTerritoryLossCoeff; }
