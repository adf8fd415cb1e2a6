#pragma once

struct City;

// What players get and lose points for. Shares are parts of all people or units.
void AddScore(int player, float points);
// For people of a city: a loss where they are a permanent ally's, and nothing for those whom the player has given away.
void AddKillScore(const City& city, int player, float share);
void AddLossScore(int player, float share);
void AddPollutionScore(int player, float pollution);  // as the rules weigh it
void AddScoreExtra(int player, float points);
float GetOccupationScore(float share);
float GetTerritoryLossScore(float share);
