#pragma once

#include <string>
#include <string_view>

#include "core/color.h"
#include "state/map/renames.h"

struct Player;

// After a change of the record or of the language, in this order.
void ResolveNationName(Player& player);
void ResolveDisplayName(Player& player, const NamePairList& renames);
void UpdateDisplayName(Player& player);

// In texts: a nation that the computer leads is called by its name alone.
const std::string& GetNameInTexts(const Player& player);
// What the display name would be if the player were called so.
std::string FormatDisplayName(const Player& player, std::string_view name);
// All names again, in a new language.
void RelocalizePlayerNames();

// For text over the player's colour.
struct LabelColors {
    Color text;
    Color contrast;
};
LabelColors GetLabelColors(Player& player);
