#pragma once

#include <string>
#include <string_view>
#include <vector>

// A new name for a region or a player, by its key name.
struct NamePair {
    std::string From;
    std::string To;
};
// The newest first: the first entry of a name counts.
using NamePairList = std::vector<NamePair>;

// The entry of a key name, without regard to case, or null.
const NamePair* FindRename(const NamePairList& renames, std::string_view from);
