/*
 * Carries what scripts have done to the other processes: changed statements and variables,
 * actions, rests, and missiles that are barred. A Send function writes the message id and the
 * fields into a bit stream and broadcasts it; the Decode function of that id puts them into the
 * general fields of a GameMessage, from which the Apply function with the same ending takes them.
 * Both ends spell out the layout by hand, so a field that changes in a Send function must change
 * in its Decode function too, in the same order and width. What int0 to int3 hold differs from
 * message to message.
 */
#include "net/messages/scripts.h"

#include <algorithm>

#include "core/memory/bit_stream.h"
#include "net/message_queue.h"
#include "net/messages/game_message.h"
#include "net/messages/kinds.h"
#include "rules/missiles/missile_type.h"
#include "script/published_actions.h"
#include "script/script_context.h"
#include "session/world_state.h"
#include "units/unit.h"
#include "units/unit_queries.h"

namespace {

// As plain ints they compare directly with the action byte, which travels in the message and waits
// in int2.
constexpr int MissionAction = int(ScriptAction::Mission), MessageAction = int(ScriptAction::Message);

// ---- Statements ----

void DecodeState(GameMessage& message, BitStream& stream) {
    uint32_t length = 0;
    message.int1 = ReadMessagePlayer(message, stream);
    // The length is checked before the buffer grows, so a count that cannot be read ends the
    // message without an allocation.
    if (!stream.ReadCount(length, 8)) return stream.Fail();
    message.blob.resize(length);
    if (length) stream.ReadAlignedBytes(message.blob.data(), length);
}

// The blob is a bit stream of its own, which the script context of the player reads; here its
// content stays opaque.
void ApplyState(GameMessage& message) {
    BitStream changes(message.blob.data(), message.blob.size());
    GetScriptContext(message.int1).ApplyStateMessage(changes);
}

// ---- Variables ----

void DecodeSlot(GameMessage& message, BitStream& stream) {
    // The shared beginning of the messages about one variable: the player goes to int1, the slot
    // to int0. Whatever follows is read by the caller.
    message.int1 = ReadMessagePlayer(message, stream);
    stream.ReadInt32(message.int0);
}

void DecodeSetVariable(GameMessage& message, BitStream& stream) {
    DecodeSlot(message, stream);
    BitExchange form = BitExchange::Reader(stream);
    // The value needs a ScriptVariable around it to travel in the message. Of that variable
    // nothing but the Value is filled in, and ApplySetVariable takes nothing else from it.
    if (!ExchangeTypedValue(form, message.scriptVariables.emplace_back(MakeDeep<ScriptVariable>())->Value))
        stream.Fail();
}

void ApplySetVariable(GameMessage& message) {
    // Find counts from 1 where the message counts from 0: slot 4 is looked up as 5. The sum is
    // made in 64 bits, so the highest int32 slot does not overflow. If there is no such variable
    // here, the message changes nothing.
    if (ScriptVariable* variable = GetScriptContext(message.int1).Variables.Find(int64_t(message.int0) + 1))
        variable->Assign(std::move(message.scriptVariables[0]->Value));
}

void DecodeVariableRefs(GameMessage& message, BitStream& stream) {
    DecodeSlot(message, stream);
    // The references that are left, not the number that went away.
    stream.ReadInt32(message.int2);
}

void ApplyVariableRefs(GameMessage& message) {
    GetScriptContext(message.int1).Variables.ReleaseSlot(message.int0, message.int2);
}

// Each variable has its slot and its references among the values.
void DecodeAddVariables(GameMessage& message, BitStream& stream) {
    uint16_t count = 0;
    message.int1 = ReadMessagePlayer(message, stream);
    stream.ReadUInt16(count);
    // The form reads from the same stream as the direct calls below, so the two may alternate, but
    // only in the order in which SendScriptAddVariables writes them.
    BitExchange form = BitExchange::Reader(stream);
    for (int i = 0; i < count; i++) {
        int32_t slot = 0, references = 0;
        // A slot has to lie from 0 to MaxSlots - 1, since ApplyAddVariables uses it without a
        // further test. The first bad entry fails the whole message.
        if (!ExchangeVariable(form, *message.scriptVariables.emplace_back(MakeDeep<ScriptVariable>()), true) ||
            !stream.ReadInt32(slot) || !stream.ReadInt32(references) || slot < 0 || slot >= VariableArray::MaxSlots)
            return stream.Fail();
        // Two values for each variable keep the lists in step: variable 3 has its slot in
        // values[6] and its references in values[7]. A count below 1 is raised to 1, so that a
        // variable that has just come is not held by nobody.
        message.values.insert(message.values.end(), {slot, std::max(references, 1)});
    }
}

void ApplyAddVariables(GameMessage& message) {
    VariableArray& variables = GetScriptContext(message.int1).Variables;
    for (size_t i = 0; i < message.scriptVariables.size(); i++)
        variables.SetSlot(int(message.values[2 * i]), std::move(*message.scriptVariables[i]),
                          int(message.values[2 * i + 1]));
}

// ---- Actions ----

constexpr bool TakesTwoValues(ScriptAction action) {
    // These actions have a second value on the wire and are to be sent with SendScriptAction2, the
    // other ones of computer players with SendScriptAction. Neither sender checks it. With the
    // wrong one the decoder would read 32 bits too many, or leave 32 unread.
    return action == ScriptAction::Invasion || action == ScriptAction::DisableCategories ||
           action == ScriptAction::EnableCategories;
}

void DecodeAction(GameMessage& message, BitStream& stream) {
    // The action byte decides how the rest is laid out and what the fields mean. A mission has its
    // name in text, the command in int0 and the value in int1. A message has dim in int0, noOK in
    // flag, position in int1, justification in int3 and the portrait in text2. For computer
    // players int1 is the player, int0 the value and int3 the second value.
    uint8_t action = 0;
    stream.ReadByte(action);
    message.int2 = action;
    if (action == MissionAction) {
        uint8_t parameter = 0;
        stream.ReadString(message.text);
        stream.ReadByte(parameter);
        message.int0 = parameter;
        stream.ReadInt32(message.int1);
    } else if (action == MessageAction) {
        // A cleared bit ends the message here. The text stays empty, and ApplyAction passes it on
        // like that.
        if (!stream.ReadBit()) return;
        uint8_t position = 0, justify = 0;
        stream.ReadString(message.text);
        message.int0 = stream.ReadBit();
        message.flag = stream.ReadBit();
        stream.ReadByte(position);
        stream.ReadByte(justify);
        message.int1 = position;
        message.int3 = justify;
        if (stream.ReadBit()) stream.ReadString(message.text2);
    } else {
        message.int1 = ReadMessagePlayer(message, stream);
        stream.ReadInt32(message.int0);
        if (TakesTwoValues(ScriptAction(action))) stream.ReadInt32(message.int3);
    }
}

void ApplyAction(GameMessage& message) {
    // The branches must be the same as in DecodeAction, because int0, int1 and int3 mean something
    // else in each of them.
    if (message.int2 == MissionAction)
        ApplyScriptMissionAction(message.text, message.int0, message.int1);
    else if (message.int2 == MessageAction)
        ApplyScriptMessageAction(message.text, message.int0 != 0, message.flag, message.int1, message.int3,
                                 message.text2);
    else
        ApplyScriptAIAction(message.int2, message.int1, message.int0, message.int3);
}

// ---- Rest for units and computer players ----

void DecodeSuspend(GameMessage& message, BitStream& stream) {
    uint16_t count = 0, players = 0;
    uint8_t activity = 0;
    stream.ReadUInt16(count);
    // The count comes from the wire, so the loop also ends when the stream has run out.
    for (int i = 0; i < count && !stream.Exhausted(); i++) {
        uint32_t uid = 0;
        stream.ReadUInt32(uid);
        // A unit that this world does not have is left out, but its id has been read by then, so
        // the fields behind the list stay in place.
        if (Unit* unit = FindUnitByUID(uid)) message.unitRefs.push_back({.unit = unit, .value = 0, .uid = 0});
    }
    stream.ReadUInt16(players);
    message.int1 = players;
    message.int0 = stream.ReadBit();
    stream.ReadByte(activity);
    message.int2 = activity;
}

void ApplySuspend(GameMessage& message) {
    const bool suspend = message.int0 != 0;
    const auto players = static_cast<uint32_t>(message.int1);
    // The listed units rest or go on whatever the activity is; players and activity concern only
    // the calls below.
    for (const UnitRefNode& node : message.unitRefs) node.unit->AISuspended = suspend;
    SuspendPlayers(players, message.int2, suspend);
    // Activity 0 stands for all of them, so the units of these players follow too. With a single
    // activity they are left as they are.
    if (message.int2 == 0) SuspendUnitsOf(players, suspend);
    // Only a suspension drops the queued transports, and only one of this very activity: 0 does
    // not do it, nor does going on.
    if (message.int2 == int(ScriptValueKind::Transport) && suspend) DropQueuedTransports(players);
}

// ---- Missiles that players may not have ----

void DecodeMissileAvailability(GameMessage& message, BitStream& stream) {
    int32_t id = 0;
    uint16_t players = 0;
    stream.ReadInt32(id);
    message.missileType = FindMissileTypeById(id);
    // An unknown type makes the message invalid, yet the remaining fields are still read.
    // ApplyMissileAvailability dereferences the type without a test and so must run for valid
    // messages only.
    if (!message.missileType) message.valid = false;
    stream.ReadUInt16(players);
    message.int1 = players;
    message.int0 = stream.ReadBit();
}

void ApplyMissileAvailability(GameMessage& message) {
    SetMissileTypeDisabled(*message.missileType, static_cast<uint32_t>(message.int1), message.int0 != 0);
}

// The message table keeps pointers to these entries, so the array has to last as long as the
// program.
constexpr MessageKind ScriptKinds[] = {
    {.id = ID_SCRIPT_STATE,
     .name = "ID_SCRIPT_STATE",
     .flags = BlockingMessage | AuthorityMessage,
     .decode = DecodeState,
     .apply = ApplyState},
    {.id = ID_SCRIPT_ACTION,
     .name = "ID_SCRIPT_ACTION",
     .flags = BlockingMessage | AuthorityMessage,
     .decode = DecodeAction,
     .apply = ApplyAction},
    {.id = ID_SCRIPT_SUSPEND,
     .name = "ID_SCRIPT_SUSPEND",
     .flags = AuthorityMessage,
     .decode = DecodeSuspend,
     .apply = ApplySuspend},
    {.id = ID_SCRIPT_SET_VARIABLE,
     .name = "ID_SCRIPT_SET_VARIABLE",
     .flags = BlockingMessage | AuthorityMessage,
     .decode = DecodeSetVariable,
     .apply = ApplySetVariable},
    {.id = ID_SCRIPT_VARIABLE_REFS,
     .name = "ID_SCRIPT_VARIABLE_REFS",
     .flags = BlockingMessage | AuthorityMessage,
     .decode = DecodeVariableRefs,
     .apply = ApplyVariableRefs},
    {.id = ID_SCRIPT_ADD_VARIABLES,
     .name = "ID_SCRIPT_ADD_VARIABLES",
     .flags = BlockingMessage | AuthorityMessage,
     .decode = DecodeAddVariables,
     .apply = ApplyAddVariables},
    {.id = ID_SCRIPT_FLAGS,
     .name = "ID_SCRIPT_FLAGS",
     .flags = AuthorityMessage,
     .decode = DecodeMissileAvailability,
     .apply = ApplyMissileAvailability},
};

}  // namespace

// Other files reach the family through its declaration in kinds.h. Without that, a constexpr
// variable at namespace scope would be local to this file.
constexpr MessageFamily ScriptMessages = ScriptKinds;

void SendScriptState(int player, std::span<const uint8_t> events) {
    BitStream stream;
    StartPlayerMessage(stream, ID_SCRIPT_STATE, player);
    stream.WriteUInt32(static_cast<uint32_t>(events.size()));
    stream.WriteAlignedBytes(events.data(), events.size());
    BroadcastMessage(stream);
}

void SendScriptVariable(int player, int slot, const ScriptVariable& variable) {
    BitStream stream;
    StartPlayerMessage(stream, ID_SCRIPT_SET_VARIABLE, player);
    stream.WriteUInt32(static_cast<uint32_t>(slot));
    BitExchange form = BitExchange::Writer(stream);
    // The exchange functions serve reader and writer alike and therefore take a reference that is
    // not const, hence the cast.
    ExchangeTypedValue(form, const_cast<ExprValue&>(variable.Value));
    BroadcastMessage(stream);
}

void SendScriptVariableRefs(int player, int slot, int references) {
    BitStream stream;
    StartPlayerMessage(stream, ID_SCRIPT_VARIABLE_REFS, player);
    stream.WriteUInt32(static_cast<uint32_t>(slot));
    stream.WriteUInt32(static_cast<uint32_t>(references));
    BroadcastMessage(stream);
}

void SendScriptAddVariables(int player, std::span<const AddedScriptVariable> variables) {
    // The count has 16 bits, so a longer list goes out in several messages: 70000 variables become
    // one message of 65535 and one of 4465. An empty list still sends a message, with count 0.
    const auto now = variables.first(std::min<size_t>(variables.size(), UINT16_MAX));
    BitStream stream;
    StartPlayerMessage(stream, ID_SCRIPT_ADD_VARIABLES, player);
    stream.WriteUInt16(static_cast<uint16_t>(now.size()));
    BitExchange form = BitExchange::Writer(stream);
    for (const AddedScriptVariable& added : now) {
        ExchangeVariable(form, const_cast<ScriptVariable&>(*added.variable), true);
        stream.WriteUInt32(static_cast<uint32_t>(added.slot));
        stream.WriteUInt32(static_cast<uint32_t>(added.references));
    }
    BroadcastMessage(stream);
    // The rest follows after the broadcast, so the parts are sent in the order of the list.
    if (now.size() < variables.size()) SendScriptAddVariables(player, variables.subspan(now.size()));
}

void SendScriptAction(int player, int value, int action) {
    BitStream stream;
    StartMessage(stream, ID_SCRIPT_ACTION);
    stream.WriteByte(static_cast<uint8_t>(action));
    // Here the player stands behind the action byte, not at the start as StartPlayerMessage would
    // put him, because DecodeAction must know the action first.
    stream.WriteByte(static_cast<uint8_t>(player));
    stream.WriteUInt32(static_cast<uint32_t>(value));
    BroadcastMessage(stream);
}

void SendScriptAction2(int player, int value, int value2, int action) {
    BitStream stream;
    StartMessage(stream, ID_SCRIPT_ACTION);
    stream.WriteByte(static_cast<uint8_t>(action));
    stream.WriteByte(static_cast<uint8_t>(player));
    stream.WriteUInt32(static_cast<uint32_t>(value));
    stream.WriteUInt32(static_cast<uint32_t>(value2));
    BroadcastMessage(stream);
}

void SendMissionCommand(std::string_view mission, int command, int value) {
    BitStream stream;
    StartMessage(stream, ID_SCRIPT_ACTION);
    stream.WriteByte(MissionAction);
    stream.WriteString(mission);
    stream.WriteByte(static_cast<uint8_t>(command));
    stream.WriteUInt32(static_cast<uint32_t>(value));
    BroadcastMessage(stream);
}

void SendScriptMessage(std::string_view text, bool dim, bool noOK, int position, int justify,
                       std::string_view portrait) {
    BitStream stream;
    StartMessage(stream, ID_SCRIPT_ACTION);
    stream.WriteByte(MessageAction);
    // Without a text this one bit is all that follows the action, and the other arguments are
    // ignored.
    stream.WriteBit(!text.empty());
    if (!text.empty()) {
        stream.WriteString(text);
        stream.WriteBit(dim);
        stream.WriteBit(noOK);
        stream.WriteByte(static_cast<uint8_t>(position));
        stream.WriteByte(static_cast<uint8_t>(justify));
        stream.WriteBit(!portrait.empty());
        if (!portrait.empty()) stream.WriteString(portrait);
    }
    BroadcastMessage(stream);
}

void SendScriptSuspend(const std::vector<Unit*>& units, bool suspend, uint32_t players, int activity) {
    BitStream stream;
    StartMessage(stream, ID_SCRIPT_SUSPEND);
    // The written count must equal the number of ids that follow, so both use the same limit.
    size_t count = std::min<size_t>(units.size(), UINT16_MAX);
    stream.WriteUInt16(static_cast<uint16_t>(count));
    for (size_t i = 0; i < count; i++) stream.WriteUInt32(units[i]->UID);
    // Only the lower 16 bits of the set travel.
    stream.WriteUInt16(static_cast<uint16_t>(players));
    stream.WriteBit(suspend);
    stream.WriteByte(static_cast<uint8_t>(activity));
    BroadcastMessage(stream);
}

void SendMissileAvailability(MissileType& type, uint32_t players, bool disable) {
    BitStream stream;
    StartMessage(stream, ID_SCRIPT_FLAGS);
    stream.WriteUInt32(static_cast<uint32_t>(type.Id));
    stream.WriteUInt16(static_cast<uint16_t>(players));
    stream.WriteBit(disable);
    BroadcastMessage(stream);
}
