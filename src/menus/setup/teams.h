#pragma once

#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "state/game_parameters.h"

// The team of each side. A team has the number of its lowest member.
using TeamTable = decltype(GameParameters::SideTeams);

// The team that holds all sides in the game, or all but one; else -1.
int FindDominantTeam(const TeamTable& teams);
// The colour slots of its sides in the game.
PlayerSet GetTeamMemberMask(const TeamTable& teams, int team);
// The sides in the game by team, then the others.
std::vector<int> OrderSidesByTeam(const TeamTable& teams);
// To itself: a team of its own.
void MoveSideToTeamOf(TeamTable& teams, int side, int target);

// "2v2", "1v1", "4".
std::string FormatMatchSize(const GameParameters& setup);

// A square for each colour slot but the hidden ones; gives the one under the mouse, or -1.
int DrawTeamPicker(float x, float y, PlayerSet hidden, std::string_view title);
