/*
 * Gives four senders of script state and variables a body that consists of UNBUILT() alone.
 */
#include "core/unbuilt.h"

#include "net/script_messages.h"

void SendScriptState(int, std::span<const uint8_t>) { UNBUILT(); }
void SendScriptVariable(int, int, const ScriptVariable&) { UNBUILT(); }
void SendScriptVariableRefs(int, int, int) { UNBUILT(); }
void SendScriptAddVariables(int, const std::vector<AddedScriptVariable>&) { UNBUILT(); }
