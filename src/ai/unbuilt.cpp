#include "core/unbuilt.h"

#include "ai/ai_map.h"
#include "ai/ai_strategy.h"
#include "ai/ai_threads.h"
#include "ai/blocked_zones.h"
#include "ai/force_group_queries.h"
#include "ai/transport_job.h"
#include "core/parser.h"
#include "core/vector_math.h"

void ClearBlockedZones(int, uint32_t) { UNBUILT(); }
void NoteResearchDone(int) { UNBUILT(); }
void NoteConstructionDone(int) { UNBUILT(); }
void NoteTechnologySeen(int, Technology*) { UNBUILT(); }

void CreateAIMaps(Parser&, MapStruct&) { UNBUILT(); }
void WriteAICache(const char*) { UNBUILT(); }
void ReadAICache(const char*) { UNBUILT(); }
void MoveAIPointsToRegionTable() { UNBUILT(); }
void DeriveAIPlayerPointTables(const MapStruct&, int) { UNBUILT(); }
void RefreshAIPointCells(const MapStruct&) { UNBUILT(); }
std::vector<Vec2> CollectAILandPoints(int, int) {
    UNBUILT();
    return {};
}
void CollectNavalBaseWaterAreas(const MapStruct&, int, std::vector<int32_t>&) { UNBUILT(); }
void MoveCitiesOntoLand(MapStruct&) { UNBUILT(); }
void ReadAIVotingEntries(Parser& reader) {
    UNBUILT();
    while (reader.MatchKeyword("AIVoting")) reader.ReadString();
}
void WriteAIVotingEntries(FileStruct&) { UNBUILT(); }
void AddDefaultEnemy(int, int) { UNBUILT(); }
void ReadAIStrategy(Player&, Parser& reader, int) {
    UNBUILT();
    reader.ReadString();
}
void WriteAIStrategy(const Player&, FileStruct&) { UNBUILT(); }
void CreateDefaultAIStrategy(Player&, int) { UNBUILT(); }
void CreateInitialPlans(Player&) { UNBUILT(); }
void RunTransportJob(TransportJob&) { UNBUILT(); }
bool ParkAIThread() {
    UNBUILT();
    return false;
}
void UnparkAIThread() { UNBUILT(); }
bool GetForceGroupDestination(const Unit&, GlobePoint&) {
    UNBUILT();
    return false;
}
