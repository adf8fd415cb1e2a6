#include "core/unbuilt.h"

#include "players/economy.h"
#include "players/player_block.h"
#include "players/player_names.h"

float EstimateCityStrikeValueForPlayer(const City&, int, MissileType*, int) {
    UNBUILT();
    return 0;
}

void AssignRandomPortraits() { UNBUILT(); }
void ResolveNationName(Player&) { UNBUILT(); }
void ResolveDisplayName(Player&, const RenameList&) { UNBUILT(); }
void UpdateDisplayName(Player&) { UNBUILT(); }

void ReadPlayerBlock(Player&, Parser&, const RenameList*, int, bool, int) { UNBUILT(); }
void WritePlayerBlock(const Player&, FileStruct&, bool) { UNBUILT(); }
bool ChecksumPlayerBlock(Player&, Parser&, BitStream&, int64_t) {
    UNBUILT();
    return false;
}
void ReadAlliance(Alliance&, Parser&) { UNBUILT(); }
void WriteAlliance(const Alliance&, FileStruct&) { UNBUILT(); }
