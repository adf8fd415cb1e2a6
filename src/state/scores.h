#pragma once

// What players get and lose points for. Shares are parts of all people or units.
void AddScore(int player, float points);
void AddKillScore(int player, float share);
void AddLossScore(int player, float share);
void AddPollutionScore(int player, float pollution);  // as the rules weigh it
void AddScoreExtra(int player, float points);
float GetOccupationScore(float share);
float GetTerritoryLossScore(float share);
