#include "core/unbuilt.h"

#include "script/player_events.h"
#include "script/published_actions.h"
#include "script/script_events.h"
#include "script/script_steps.h"

void StampScriptUnits(int, int, int64_t) { UNBUILT(); }

void PostTechnologyEvent(int, int, Technology*, int) { UNBUILT(); }
void RegisterScriptKeywords(Parser&) { UNBUILT(); }
void PostMissionEvent(const std::string&, bool, bool, int) { UNBUILT(); }
void ReadPlayerEvents(PlayerWorldState&, Parser&, int) { UNBUILT(); }
void ReadPlayerEventsFile(PlayerWorldState&, const char*, int) { UNBUILT(); }
void WritePlayerEvents(const PlayerWorldState&, FileStruct&) { UNBUILT(); }
void ResetPlayerEvents(PlayerWorldState&, int) { UNBUILT(); }
void WritePlayerEventsStream(const PlayerWorldState&, BitStream&) { UNBUILT(); }
void ReadPlayerEventsStream(PlayerWorldState&, BitStream&, int) { UNBUILT(); }
void PostRelationEvent(int, int, int) { UNBUILT(); }

void CheckPopulationEvents(bool) { UNBUILT(); }
void DrainDeferredScriptEvents() { UNBUILT(); }
void RunPlayerScripts(int) { UNBUILT(); }
void PostCasualtiesEvent(int, Unit&, int, int) { UNBUILT(); }
void PostNuclearAttackEvent(int, int, int) { UNBUILT(); }
void ApplyScriptMissionAction(const std::string&, int, int) { UNBUILT(); }
void ApplyScriptMessageAction(const std::string&, bool, bool, int, int, const std::string&) { UNBUILT(); }
void PostScriptEvent(int, int) { UNBUILT(); }
void PostSurrenderEvent(int) { UNBUILT(); }
void PostRegionEvent(int, int, int, int, int) { UNBUILT(); }
void PostUnitEvent(int, int, const Unit&) { UNBUILT(); }
void PostUnitPairEvent(int, int, const Unit&, const Unit*) { UNBUILT(); }
void PostSiegeEvent(int, int, const Unit&, int) { UNBUILT(); }
void PostDestroyedEvents(const Unit&) { UNBUILT(); }
void PostLaunchEvent(Unit&, const Unit&, const Unit*, float, float) { UNBUILT(); }
void PostDamageEvent(const Unit&, const Unit&, const Unit&) { UNBUILT(); }
void PostExplodedEvents(const Unit&, const MissileType*, const Explosion&) { UNBUILT(); }
void InstallScriptNames() { UNBUILT(); }
void RunFinalScripts() { UNBUILT(); }
void DiscardDeferredScriptEvents() { UNBUILT(); }
void ResolveAllScriptNames() { UNBUILT(); }
