#pragma once

#include <cstddef>
#include <cstdint>

class Parser;

// The most that a game holds of each, whoever names the number: a file, a script or another player's program.
constexpr int32_t MostInReserve = 10'000;   // of a type
constexpr int32_t MostAboard = 1'000;       // of a type, in one hangar
constexpr int32_t MostGroupsOfAKind = 500;  // that a computer player wants
constexpr size_t MostConstructionItems = 2'000;
constexpr int MostOpenVotes = 100;      // that a player began
constexpr size_t MostOfferItems = 200;  // of an offer
constexpr size_t MostRemembered = 200;  // that another player's program says its unit has attacked
constexpr int MostHeldBack = 200;       // units of a player that his reserve lacked
constexpr int MostSelectionGroups = 100;
constexpr size_t MostSelected = 2'000;  // units in such a group of another player
constexpr size_t MostChatLines = 1'000;
constexpr size_t MostCarried = 2'000;  // by one unit, with what its guests carry
constexpr size_t MostUnits = 20'000;   // of a world

// Of a number in a file, which may be below 0 where that means something. One beyond `most` is reported.
int32_t LimitCount(const Parser& reader, int64_t count, int32_t most);
int32_t ReadCount(Parser& reader, int32_t most);
