#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "state/game_parameters.h"

// The lists of a set-up in a bit stream. Readers drop the entries that the game's data don't know,
// and what a game doesn't hold.

constexpr int32_t DataVersion = 101027;  // of streams that are kept in files

void WriteUnitCountList(BitStream& stream, const UnitTypeCountList& list);
void WriteMissileCountList(BitStream& stream, const MissileList& list);
void WriteTechnologyList(BitStream& stream, const TechnologyLinkList& list, bool withValues);
void ReadUnitCountList(BitStream& stream, UnitTypeCountList& list);
void ReadMissileCountList(BitStream& stream, MissileList& list);
// False when it dropped a name.
bool ReadTechnologyList(BitStream& stream, TechnologyLinkList& list, bool withValues);

// All three lists of a side, the technologies with their values.
void WriteDistributionLists(BitStream& stream, const DistributionLists& lists);
void ReadDistributionLists(BitStream& stream, DistributionLists& lists);

// The missile types that are kept out of the game, for snapshots.
void WriteMissileMarks(BitStream& stream);
void ReadMissileMarks(BitStream& stream);
