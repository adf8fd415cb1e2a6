#include "core/unbuilt.h"

#include "script/player_events.h"
#include "script/published_actions.h"
#include "script/script_events.h"
#include "script/script_steps.h"

void StampScriptUnits(int, int, int64_t) { UNBUILT(); }

void PostScriptEvent(int, int, std::initializer_list<const ScriptValue*>, Unit*) { UNBUILT(); }
void PostTechnologyEvent(int, int, Technology*, int) { UNBUILT(); }
void PostLaunchEvent(Unit&, const Unit&, const Unit*) { UNBUILT(); }
void PostDamageEvent(Unit&, Unit&, const MissileType*) { UNBUILT(); }
void PostExplodedEvents(Unit&, const MissileType*, const Explosion&) { UNBUILT(); }
void InitPropertySlotTypes() { UNBUILT(); }
void ResetScriptVariables() { UNBUILT(); }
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
void PostUnitEvent(int, int, Unit&) { UNBUILT(); }
void PostCasualtiesEvent(int, Unit&, int, int) { UNBUILT(); }
void PostNuclearAttackEvent(int, int, int) { UNBUILT(); }
void ApplyScriptMissionAction(const std::string&, int, int) { UNBUILT(); }
void ApplyScriptMessageAction(const std::string&, bool, bool, int, int, const std::string&) { UNBUILT(); }
