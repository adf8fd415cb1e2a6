#pragma once

// "players" answers. Land changes hands a while after that is decided.

#include <optional>

// Whose the region will be, -1 for nobody's; none while it stays with its owner. Where the game is decided.
std::optional<int> FindNextOwner(int region);
