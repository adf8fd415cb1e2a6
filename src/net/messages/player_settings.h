#pragma once

#include <vector>

struct Technology;
struct UnitType;

// What the player set in the current world becomes true in all.
void RequestAPSplit(int player);
void RequestEspionageSettings();
void RequestLocalResearchUpdate();
void RequestResearchUpdate(int player, const std::vector<Technology*>& technologies);
void RequestTargetDefcon(int level);
void RequestShareIntelligence(int receiver, int target, int kind, int source);

void SendAPSplit(int player, bool request);
void SendEspionageSettings(int player, bool request);
void SendResearchUpdate(int player, const std::vector<Technology*>& technologies, bool request);
// With a source, else -1, the receiver learns what that player knows of the target.
void SendIntelligenceUpdate(int receiver, int target, int kind, UnitType* type, Technology* technology, int source,
                            bool request);
void SendTargetDefcon(int player, int level, bool request);
