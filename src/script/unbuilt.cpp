#include "core/unbuilt.h"

#include "script/script_events.h"

void PostScriptEvent(int, int, std::initializer_list<const ScriptValue*>, Unit*) { UNBUILT(); }
void PostTechnologyEvent(int, int, Technology*, int) { UNBUILT(); }
void InitPropertySlotTypes() { UNBUILT(); }
void ResetScriptVariables() { UNBUILT(); }
void RegisterScriptKeywords(Parser&) { UNBUILT(); }
