#include "net/messages/ai_settings.h"

#include "ai/strategy/settings.h"
#include "ai/strategy/strategy_record.h"
#include "core/memory/bit_stream.h"
#include "net/message_queue.h"
#include "net/messages/game_message.h"
#include "net/messages/kinds.h"
#include "net/messages/unit_states.h"
#include "state/player.h"

namespace {

// Two numbers behind the player, or one.
void DecodePair(GameMessage& message, BitStream& stream) {
    message.int1 = ReadMessagePlayer(message, stream);
    stream.ReadInt32(message.int0);
    stream.ReadInt32(message.int2);
}

void DecodeMask(GameMessage& message, BitStream& stream) {
    message.int1 = ReadMessagePlayer(message, stream);
    stream.ReadInt32(message.int0);
}

void DecodeForceSetting(GameMessage& message, BitStream& stream) {
    message.int1 = ReadMessagePlayer(message, stream);
    message.int2 = stream.ReadBit();
    stream.ReadInt32(message.int0);
    message.flag = stream.ReadBit();
}

template <class Change>
void ChangeStrategy(const GameMessage& message, Change&& change) {
    if (AIStrategy* strategy = GetStrategy(message.int1)) change(*strategy);
}

void ApplyDisabledWeapons(GameMessage& message) {
    if (message.int2 < 0 || message.int2 >= MaxPlayers) return;
    ChangeStrategy(message, [&](AIStrategy& strategy) {
        strategy.DisabledWeaponCategoriesBitscale = static_cast<uint32_t>(message.int0);
    });
}

void ApplyAttackers(GameMessage& message) {
    ChangeStrategy(message, [&](AIStrategy& strategy) {
        NationOf(strategy).AttackersBitscale = static_cast<uint32_t>(message.int0);
    });
}

void ApplyForceSetting(GameMessage& message) {
    ChangeStrategy(message, [&](AIStrategy& strategy) {
        if (message.int2 == GlobalAttackSetting)
            strategy.ForceGlobalAttackBitscale = static_cast<uint32_t>(message.int0);
        else
            EditRegionList(strategy.ForcedInvasionRegion, message.int0, message.flag);
    });
}

void ApplyLimitedAttack(GameMessage& message) {
    ChangeStrategy(message,
                   [&](AIStrategy& strategy) { strategy.LimitedAttackBitscale = static_cast<uint32_t>(message.int0); });
}

void ApplyBlocked(GameMessage& message) {
    ChangeStrategy(message, [&](AIStrategy& strategy) {
        NationOf(strategy).BlockedAttackBitscale = static_cast<uint32_t>(message.int0);
        strategy.BlockedInvasionBitscale = static_cast<uint32_t>(message.int2);
    });
}

constexpr MessageKind AiSettingKinds[] = {
    {.id = ID_AI_SET_DISABLED_WEAPONS,
     .name = "ID_AI_SET_DISABLED_WEAPONS",
     .flags = AuthorityMessage,
     .decode = DecodePair,
     .apply = ApplyDisabledWeapons},
    {.id = ID_AI_SET_ATTACKERS,
     .name = "ID_AI_SET_ATTACKERS",
     .flags = AuthorityMessage,
     .decode = DecodeMask,
     .apply = ApplyAttackers},
    {.id = ID_AI_SET_FORCE_SETTING,
     .name = "ID_AI_SET_FORCE_SETTING",
     .flags = AuthorityMessage,
     .decode = DecodeForceSetting,
     .apply = ApplyForceSetting},
    {.id = ID_AI_SET_LIMITED_ATTACK,
     .name = "ID_AI_SET_LIMITED_ATTACK",
     .flags = AuthorityMessage,
     .decode = DecodeMask,
     .apply = ApplyLimitedAttack},
    {.id = ID_AI_SET_BLOCKED_ATTACK,
     .name = "ID_AI_SET_BLOCKED_ATTACK",
     .flags = AuthorityMessage,
     .decode = DecodePair,
     .apply = ApplyBlocked},
};

void Send(GameMessageId id, int player, int32_t value) {
    BitStream stream;
    StartMessage(stream, id);
    stream.WriteByte(static_cast<uint8_t>(player));
    stream.WriteUInt32(static_cast<uint32_t>(value));
    BroadcastMessage(stream);
}

void SendPair(GameMessageId id, int player, int32_t first, int32_t second) {
    BitStream stream;
    StartMessage(stream, id);
    stream.WriteByte(static_cast<uint8_t>(player));
    stream.WriteUInt32(static_cast<uint32_t>(first));
    stream.WriteUInt32(static_cast<uint32_t>(second));
    BroadcastMessage(stream);
}

}  // namespace

constexpr MessageFamily AISettingMessages = AiSettingKinds;

void SendAIDisabledWeapons(int player, int index, int32_t categories) {
    SendPair(ID_AI_SET_DISABLED_WEAPONS, player, categories, index);
}
void SendAIAttackers(int player, int32_t players) { Send(ID_AI_SET_ATTACKERS, player, players); }
void SendAILimitedAttack(int player, int32_t players) { Send(ID_AI_SET_LIMITED_ATTACK, player, players); }
void SendAIBlocked(int player, int32_t blockedAttack, int32_t blockedInvasion) {
    SendPair(ID_AI_SET_BLOCKED_ATTACK, player, blockedAttack, blockedInvasion);
}

void SendAIForceSetting(int player, AIForceSetting kind, int32_t value, bool remove) {
    BitStream stream;
    StartMessage(stream, ID_AI_SET_FORCE_SETTING);
    stream.WriteByte(static_cast<uint8_t>(player));
    stream.WriteBit(kind != GlobalAttackSetting);
    stream.WriteUInt32(static_cast<uint32_t>(value));
    stream.WriteBit(remove);
    BroadcastMessage(stream);
}

void SendAIForcedDefenceRegion(int player, int region, bool remove) {
    constexpr uint32_t ForcedDefenceRegionKind = 3;  // of the further changes
    BitStream stream;
    StartMessage(stream, ID_MISC_UPDATE);
    stream.WriteUInt32(ForcedDefenceRegionKind);
    stream.WriteByte(static_cast<uint8_t>(player));
    stream.WriteUInt32(static_cast<uint32_t>(region));
    stream.WriteBit(remove);
    BroadcastMessage(stream);
}
