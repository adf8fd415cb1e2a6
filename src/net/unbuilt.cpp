#include "core/unbuilt.h"

#include "net/event_messages.h"
#include "net/script_messages.h"

void SendEventNotify(int, int, float, float, Unit*, Unit*, int) { UNBUILT(); }
void SendEventNotifyType(int, int, UnitType*, MissileType*, bool, int) { UNBUILT(); }
void SendEventNotifyCity(int, int, City*, int) { UNBUILT(); }
void SendEventNotifyTech(int, int, Technology*, int) { UNBUILT(); }
void SendEventFilter(int, int, bool, bool) { UNBUILT(); }
void SendEventAutopause(int, bool) { UNBUILT(); }

void SendScriptState(int, std::span<const uint8_t>) { UNBUILT(); }
void SendScriptVariable(int, int, const ScriptVariable&) { UNBUILT(); }
void SendScriptVariableRefs(int, int, int) { UNBUILT(); }
void SendScriptAddVariables(int, const std::vector<AddedScriptVariable>&) { UNBUILT(); }
