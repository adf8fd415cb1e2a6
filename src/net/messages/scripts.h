#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

struct MissileType;
struct ScriptVariable;
struct Unit;

// What scripts changed in the head world.
void SendScriptState(int player, std::span<const uint8_t> events);
void SendScriptAction(int player, int value, int action);
void SendScriptAction2(int player, int value, int value2, int action);
void SendMissionCommand(std::string_view mission, int command, int value);
void SendScriptMessage(std::string_view text, bool dim, bool noOK, int position, int justify,
                       std::string_view portrait);
void SendScriptSuspend(const std::vector<Unit*>& units, bool suspend, uint32_t players, int activity);
void SendScriptVariable(int player, int slot, const ScriptVariable& variable);
void SendScriptVariableRefs(int player, int slot, int references);
struct AddedScriptVariable {
    const ScriptVariable* variable = nullptr;
    int32_t slot = 0;
    int32_t references = 0;
};
void SendScriptAddVariables(int player, std::span<const AddedScriptVariable> variables);
void SendMissileAvailability(MissileType& type, uint32_t players, bool disable);
