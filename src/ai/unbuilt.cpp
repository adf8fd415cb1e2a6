#include "core/unbuilt.h"

#include "ai/ai_strategy.h"
#include "ai/blocked_zones.h"

void ClearBlockedZones(int, uint32_t) { UNBUILT(); }
void NoteResearchDone(int) { UNBUILT(); }
void NoteConstructionDone(int) { UNBUILT(); }
void NoteTechnologySeen(int, Technology*) { UNBUILT(); }
