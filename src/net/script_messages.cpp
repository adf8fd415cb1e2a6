/*
 * Broadcasts what a script does to the game and carries it out where the message arrives. A sender
 * writes its fields to a BitStream, the decoder named in Kinds reads them into a GameMessage, and
 * the matching apply function acts on that. The fields carry no marks in the stream, so a sender
 * and its decoder must keep the same order and widths and change together. What int0 to int3 hold
 * depends on the kind of message, and for script actions on the action's number as well.
 */
#include "net/script_messages.h"

#include <algorithm>

#include "ai/strategy_record.h"
#include "ai/strategy_settings.h"
#include "core/bit_stream.h"
#include "core/world_slot.h"
#include "net/game_message.h"
#include "net/message_kinds.h"
#include "net/message_queue.h"
#include "players/player.h"
#include "rules/missile_type.h"
#include "script/published_actions.h"
#include "session/world_state.h"
#include "units/unit.h"
#include "units/unit_queries.h"
#include "world/map_struct.h"
#include "world/scenario_info.h"

namespace {

// Numbers of the script language's actions.
enum Action {
    MissionAction = 1,
    AttackUnitAction = 4,
    LimitedAttackAction = 5,
    BlockAttackAction = 6,
    AllowAttackAction = 7,
    BlockInvasionAction = 8,
    AllowInvasionAction = 9,
    AttackFactionAction = 10,
    StopAttackAction = 11,
    GlobalAttackAction = 12,
    InvasionAction = 13,
    DefendAction = 14,
    MessageAction = 26,
    DisableAction = 49,
    EnableAction = 50,
    ShowAction = 51,
    HideAction = 52,
};

// These actions carry a second value behind the first. DecodeAction reads it for them alone, so
// they have to go out through SendScriptAction2 and the other strategy actions through
// SendScriptAction; otherwise the decoder would leave a value unread or ask for one that isn't
// there.
constexpr bool TakesTwoValues(int action) {
    return action == InvasionAction || action == DisableAction || action == EnableAction;
}

// The action's number comes first and decides the layout of the rest. A mission fills text, int0
// with the command and int1 with its value; a message fills text, two bits, int1 and int3 with its
// placement, and perhaps text2; everything else puts the player in int1, the value in int0 and a
// second value in int3. ApplyAction takes them apart in the same way.
void DecodeAction(GameMessage& message, BitStream& stream) {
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
        // A clear bit means an empty text, and SendScriptMessage writes nothing behind it. Reading
        // on would run past the end of the message.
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
        if (TakesTwoValues(action)) stream.ReadInt32(message.int3);
    }
}

void ShowElements(int value, bool show) {
    if (!CurrentMap || !CurrentMap->ScenarioInfo) return;
    int32_t& shown = CurrentMap->ScenarioInfo->DrawPopulationBitscale;
    // Showing sets the bits of the value and hiding clears them, the others stay: with 6 shown,
    // hiding 2 leaves 4, and showing 1 then gives 5.
    shown = show ? shown | value : shown & ~value;
}

// The region in the lower bits, whether it goes above them.
void DefendRegion(int player, int value) {
    constexpr int RegionBits = 0xFFFFF, RemoveBit = 1 << 30;
    // A negative value passes region -1 and never the remove flag; the sign has to be tested
    // first, since negative numbers can have bit 30 set too. 0x40000005 means region 5 with the
    // flag, plain 5 the same region without it.
    SetForcedDefenceRegion(player, value < 0 ? -1 : value & RegionBits, value >= 0 && value & RemoveBit);
}

void ApplyStrategyAction(int player, int action, int value, int second) {
    // The value travelled in a signed field, and the cast gives its bits back as unsigned: a UID
    // of 0xFFFFFFFE arrives as -2 and is 4294967294 again here. Regions and shown elements go on
    // using the signed value.
    auto players = static_cast<uint32_t>(value);
    switch (action) {
        case AttackUnitAction:
            // The unit may not exist in this world, and then nothing happens. Otherwise the
            // player's bit is added to those already set: player 3 adds 8.
            if (Unit* unit = FindUnitByUID(players)) unit->ForceRevealNextTurn |= 1 << player;
            return;
        case LimitedAttackAction:
            return SetLimitedAttack(player, players);
        case BlockAttackAction:
        case AllowAttackAction:
            return BlockAttack(player, players, action == BlockAttackAction);
        case BlockInvasionAction:
        case AllowInvasionAction:
            return BlockInvasion(player, players, action == BlockInvasionAction);
        case AttackFactionAction:
        case GlobalAttackAction:
            return AddForceGlobalAttack(player, players);
        case StopAttackAction:
            return RemoveForceGlobalAttack(player, players);
        case InvasionAction:
            return SetForcedInvasionRegion(player, value, second != 0);
        case DefendAction:
            return DefendRegion(player, value);
        case DisableAction:
        case EnableAction:
            return SetDisabledWeaponCategories(player, second, players);
        case ShowAction:
        case HideAction:
            return ShowElements(value, action == ShowAction);
    }
}

// Whatever is neither a mission nor a message goes to ApplyStrategyAction, whose switch passes
// over numbers it doesn't know.
void ApplyAction(GameMessage& message) {
    if (message.int2 == MissionAction)
        ApplyScriptMissionAction(message.text, message.int0, message.int1);
    else if (message.int2 == MessageAction)
        ApplyScriptMessageAction(message.text, message.int0 != 0, message.flag, message.int1, message.int3,
                                 message.text2);
    else
        ApplyStrategyAction(message.int1, message.int2, message.int0, message.int3);
}

// ---- Rest for units and computer players ----

struct Activity {
    int number;
    bool Player::*suspended;
};
// Ties the activity's number in the message to the player's flag that it switches, so a new
// activity needs only a new row. These numbers belong to ID_SCRIPT_SUSPEND alone: 49 here has
// nothing to do with DisableAction. Activity 0 has no row, because SuspendPlayer treats it as the
// player's whole rest.
constexpr Activity Activities[] = {{49, &Player::AIProductionSuspended},
                                   {50, &Player::AIScienceSuspended},
                                   {51, &Player::AIEspionageSuspended},
                                   {52, &Player::AIDiplomacySuspended},
                                   {53, &Player::AITransportSuspended}};

void DecodeSuspend(GameMessage& message, BitStream& stream) {
    uint16_t count = 0, players = 0;
    uint8_t activity = 0;
    stream.ReadUInt16(count);
    // The count comes from the message, so the loop also ends when the stream runs out.
    for (int i = 0; i < count && !stream.Exhausted(); i++) {
        uint32_t uid = 0;
        stream.ReadUInt32(uid);
        // A unit that this world doesn't have is left out. Its UID has been read by then, so the
        // fields behind the list still line up.
        if (Unit* unit = FindUnitByUID(uid)) message.unitRefs.push_back({.unit = unit, .value = 0, .uid = 0});
    }
    stream.ReadUInt16(players);
    message.int1 = players;
    message.int0 = stream.ReadBit();
    stream.ReadByte(activity);
    message.int2 = activity;
}

// Where the game is decided the players rest already.
void SuspendPlayer(Player& player, int activity, bool suspend) {
    if (headWorld) return;
    if (activity == 0) {
        player.Suspended = suspend;
        // A full rest also stops diplomacy, but ending it leaves that flag as it is; activity 52
        // switches it by itself.
        if (suspend) player.AIDiplomacySuspended = true;
    }
    for (const Activity& known : Activities)
        if (known.number == activity) player.*known.suspended = suspend;
}

// The units named in the message take the new state whatever the activity is. The players come as
// bits of int1, so 5 means players 0 and 2.
void ApplySuspend(GameMessage& message) {
    bool suspend = message.int0 != 0;
    for (const UnitRefNode& node : message.unitRefs) node.unit->AISuspended = suspend;
    for (int i = 0; i < PlayerCount; i++)
        if (message.int1 >> i & 1) SuspendPlayer(PlayerTable[i], message.int2, suspend);
    // Only a full rest, activity 0, reaches the units that the chosen players own; a single
    // activity such as 50 stops here.
    if (message.int2 != 0) return;
    // The owner is tested first because a shift by a negative number is undefined.
    for (const UnitNode& node : GetCurrentWorld()->units)
        if (node.unit->Owner >= 0 && message.int1 >> node.unit->Owner & 1) node.unit->AISuspended = suspend;
}

// ---- Missiles that players may not have ----

void DecodeMissileAvailability(GameMessage& message, BitStream& stream) {
    int32_t id = 0;
    uint16_t players = 0;
    stream.ReadInt32(id);
    message.missileType = FindMissileTypeById(id);
    // An unknown id marks the message as invalid, while the remaining fields are still read.
    // ApplyMissileAvailability follows the pointer without a test, so it counts on invalid
    // messages not being applied.
    if (!message.missileType) message.valid = false;
    stream.ReadUInt16(players);
    message.int1 = players;
    message.int0 = stream.ReadBit();
}

void ApplyMissileAvailability(GameMessage& message) {
    // The head world and the other one each have their own mask, picked by isHead, so a change in
    // one doesn't show in the other.
    Relaxed<uint16_t>& disabled = message.missileType->DisabledForPlayers[GetCurrentWorld()->isHead];
    auto players = static_cast<uint16_t>(message.int1);
    // Adds the players or takes them out: with 3 disabled, allowing 2 leaves 1. The arithmetic
    // runs in int, where ~players has its upper bits set, hence the cast back to 16 bits.
    disabled = static_cast<uint16_t>(message.int0 ? disabled | players : disabled & ~players);
}

// Designated initializers must follow the order in which MessageKind declares its members, though
// some may be left out. A kind without decode and apply keeps the defaults for both.
constexpr MessageKind Kinds[] = {
    {.id = ID_SCRIPT_STATE, .name = "ID_SCRIPT_STATE", .flags = BlockingMessage | AuthorityMessage},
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
    {.id = ID_SCRIPT_SET_VARIABLE, .name = "ID_SCRIPT_SET_VARIABLE", .flags = BlockingMessage | AuthorityMessage},
    {.id = ID_SCRIPT_VARIABLE_REFS, .name = "ID_SCRIPT_VARIABLE_REFS", .flags = BlockingMessage | AuthorityMessage},
    {.id = ID_SCRIPT_ADD_VARIABLES, .name = "ID_SCRIPT_ADD_VARIABLES", .flags = BlockingMessage | AuthorityMessage},
    {.id = ID_SCRIPT_FLAGS,
     .name = "ID_SCRIPT_FLAGS",
     .flags = AuthorityMessage,
     .decode = DecodeMissileAvailability,
     .apply = ApplyMissileAvailability},
};

}  // namespace

constexpr MessageFamily ScriptMessages = Kinds;

void SendScriptAction(int player, int value, int action) {
    BitStream stream;
    StartMessage(stream, ID_SCRIPT_ACTION);
    stream.WriteByte(static_cast<uint8_t>(action));
    stream.WriteByte(static_cast<uint8_t>(player));
    stream.WriteUInt32(static_cast<uint32_t>(value));
    BroadcastMessage(stream);
}

// For the actions that TakesTwoValues names; the second value ends up in int3.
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
    // This bit lets DecodeAction stop early when there is no text. The portrait has such a bit of
    // its own further down, as it may be missing from a message with text.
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
    // The count has 16 bits, so at most 65535 units go out and the rest of a longer list is
    // dropped. Count and loop share the limit; a wrapped count would make the decoder read UIDs as
    // the players.
    size_t count = std::min<size_t>(units.size(), UINT16_MAX);
    stream.WriteUInt16(static_cast<uint16_t>(count));
    for (size_t i = 0; i < count; i++) stream.WriteUInt32(units[i]->UID);
    // Only the lower 16 bits travel, so players are limited to numbers 0 to 15.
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
