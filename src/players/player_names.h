#pragma once

#include <string_view>

#include "world/renames.h"

struct Player;

// Gives each player without a portrait a random unused one.
void AssignRandomPortraits();

// After a change of the record or of the language, in this order.
void ResolveNationName(Player& player);
void ResolveDisplayName(Player& player, const RenameList& renames);
void UpdateDisplayName(Player& player);
