#pragma once

#include <cstdint>
#include <string_view>

#include "core/memory/player_set.h"

struct Alliance;

// Membership of the alliances in the calling thread's world.

void InitAlliance(Alliance& alliance, int founder);
// The alliance that the player's allies have, else a new one; all of them belong to it then. -1 for nobody.
int JoinOrCreateAlliance(int player);
// The members grant each other what the policies name.
void ApplyAlliancePolicies(int player);
void ApplyAlliancePoliciesToMembers(int alliance);
bool IsVisibleName(std::string_view name);  // without a letter nobody could click on it
void RenameAlliance(int alliance, std::string_view name);
void SetAlliancePolicies(int alliance, uint16_t policies);  // new ones take effect at once
PlayerSet GetAllianceMemberMask(int alliance);              // active players
bool AnyAllianceSharesResearchInstantly();

// When two players have become allies.
void JoinAlliances(int player, int other);
// When a player is out of the game. Whoever is left alone in it is in no alliance either.
void DropFromAlliance(int player);
// When two players are allies no more, and the sides that they lead were formed.
void RegroupAlliancesAfterSplit(PlayerSet side, PlayerSet otherSide, int player, int other);
