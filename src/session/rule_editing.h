#pragma once

#include <string>

#include "state/game_parameters.h"

// What the advanced settings do to a set-up, apart from their screen.

// With everything that needs it.
void BanTechnology(TechnologyLinkList& banned, Technology& technology);
// With everything that it needs.
void UnbanTechnology(TechnologyLinkList& banned, const Technology& technology);
bool IsTechnologyListed(const TechnologyLinkList& list, const Technology& technology);

// Switches that exclude one another.
void EnforceRuleDependencies(GameRules& rules);
// With the points that the map's forces cost at this level.
void ChooseTechLevel(GameParameters& setup, int level);
// Times are rounded, and the player's forces are fitted to the new rules.
void ApplyAdvancedSettings(const GameRules& rules, GameParameters& setup);
// Once no rule changes any more: the player's side begins with what he chose, the others with what the rules leave of
// the map's forces.
void DealForces(GameParameters& setup);

// Where all of these sides that have land are in one team, each is alone again.
void KeepOpponents(GameParameters& setup, PlayerSet sides);

// Both change the rules and leave who plays, and where, as it is.
void LoadStandardSettings(GameParameters& setup);
bool LoadSettingsPreset(GameParameters& setup, const std::string& path);

// The loaded map shows these owners, and the sides take these names.
void ShowRegionLayout(const RegionList& regions, const NamePairList& renames);
