#include "net/messages/player_settings.h"

#include <algorithm>

#include "core/memory/bit_stream.h"
#include "core/threads/world_slot.h"
#include "net/message_queue.h"
#include "net/messages/construction.h"
#include "net/messages/game_message.h"
#include "net/messages/kinds.h"
#include "players/economy/economy.h"
#include "players/economy/espionage_actions.h"
#include "players/economy/research_effects.h"
#include "players/player_status.h"
#include "rules/espionage.h"
#include "rules/technologies/research.h"
#include "rules/units/unit_type.h"
#include "rules/units/values.h"
#include "state/awaited_answers.h"
#include "state/player.h"
#include "state/technology.h"
#include "state/units/displays.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/contacts/contacts.h"

namespace {

bool IsRequest() { return !GetCurrentWorld()->isHead; }

// Null for 0. An unknown one makes the message void.
Technology* ReadTechnology(GameMessage& message, BitStream& stream) {
    uint16_t uid = 0;
    if (!stream.ReadUInt16(uid) || !uid) return nullptr;
    Technology* technology = FindTechnologyByUID(uid, false);
    if (!technology) message.valid = false;
    return technology;
}

// ---- How the output is divided ----

void DecodeAPSplit(GameMessage& message, BitStream& stream) {
    message.int1 = ReadMessagePlayer(message, stream);
    for (float* share : {&message.vec2.x, &message.vec2.y, &message.vec2.z}) *share = ReadMessageShare(message, stream);
}

void ApplyAPSplit(GameMessage& message) {
    NoteAnswer(message.int1, EconomyChoice::Shares);
    SetAPDistribution(message.int1, message.vec2.x, message.vec2.y, message.vec2.z, false);
}

// With the shares go the queues that they pay for.
void HandleAPSplitRequest(BitStream& stream, const MessageSender& sender) {
    auto message = TakeRequest(stream, sender);
    if (!message) return;
    ApplyAPSplit(*message);
    int player = message->int1;
    SendAPSplit(player, false);
    SendConstructionQueue(player, StateOf(player).Construction, false, false);
    SendResearchUpdate(player, StateOf(player).CurrentResearch, false);
    SendEspionageSettings(player, false);
}

// ---- Espionage ----

void DecodeEspionageSettings(GameMessage& message, BitStream& stream) {
    message.int1 = ReadMessagePlayer(message, stream);
    uint8_t kinds = 0;
    stream.ReadInt32(message.int2);
    stream.ReadByte(kinds);
    message.int0 = kinds;
    if (Technology* wanted = ReadTechnology(message, stream)) message.technologies.push_back({wanted, 0});
}

void ApplyEspionageSettings(GameMessage& message) {
    PlayerWorldState& state = StateOf(message.int1);
    state.SpyingOn = static_cast<uint32_t>(message.int2);
    state.SpyingTypeEnabledBitscale = static_cast<uint8_t>(message.int0);
    state.SpecificTechToSpy = message.technologies.empty() ? nullptr : message.technologies.front().technology;
}

void HandleEspionageSettingsRequest(BitStream& stream, const MessageSender& sender) {
    auto message = TakeRequest(stream, sender);
    if (!message) return;
    ApplyEspionageSettings(*message);
    SendEspionageSettings(message->int1, false);
}

enum IntelligenceForm { ResultForm = 0 };  // else the source player plus 1

void DecodeIntelligence(GameMessage& message, BitStream& stream) {
    message.int1 = ReadMessagePlayer(message, stream);
    message.int0 = ReadMessagePlayer(message, stream);
    uint8_t kind = 0, source = 0;
    stream.ReadByte(kind);
    message.int2 = kind;
    if (stream.ReadBit()) {
        stream.ReadByte(source);
        message.int3 = source;
        if (source < 1 || source > PlayerCount) message.valid = false;
        return;
    }
    message.int3 = ResultForm;
    bool hasType = stream.ReadBit(), hasTechnology = stream.ReadBit();
    if (hasType) {
        int32_t id = 0;
        stream.ReadInt32(id);
        message.unitType = FindUnitTypeById(id);
    }
    if (!hasTechnology) return;
    if (Technology* technology = ReadTechnology(message, stream)) message.technologies.push_back({technology, 1});
}

Technology* TechnologyOf(const GameMessage& message) {
    return message.technologies.empty() ? nullptr : message.technologies.front().technology;
}

void ApplyIntelligence(GameMessage& message) {
    if (message.int3 == ResultForm)
        ApplyEspionageResult(message.int2, message.int1, message.int0, message.unitType, TechnologyOf(message));
    else
        CopyIntelligence(message.int2, message.int1, message.int0, message.int3 - 1);
}

void HandleIntelligenceRequest(BitStream& stream, const MessageSender& sender) {
    auto message = TakeRequest(stream, sender);
    if (!message) return;
    ApplyIntelligence(*message);
    SendIntelligenceUpdate(message->int1, message->int0, message->int2, message->unitType, TechnologyOf(*message),
                           message->int3 - 1, false);
}

// ---- Research: the queue, and how far each technology on the way has come ----

void DecodeResearch(GameMessage& message, BitStream& stream) {
    message.int1 = ReadMessagePlayer(message, stream);
    uint8_t queue = 0;
    uint16_t entries = 0;
    stream.ReadByte(queue);
    stream.ReadUInt16(entries);
    if (queue != 0 || entries > Technologies.all.size()) message.valid = false;
    for (int i = 0; i < entries && message.valid && !stream.Exhausted(); i++) {
        uint8_t records = 0;
        stream.ReadByte(records);
        for (int record = 0; record < records && !stream.Exhausted(); record++) {
            Technology* technology = ReadTechnology(message, stream);
            float progress = 0;
            stream.ReadFloat(progress);
            if (!technology) {
                message.valid = false;
                return;
            }
            if (record == 0) message.queue.push_back(technology);
            message.technologies.push_back({technology, progress});
        }
    }
}

void RefreshUnitAfterResearch(Unit& unit, int player) {
    if (unit.Owner == player) {
        RefreshWeaponRanges(unit);
        RebuildRadarRings(unit);
        if (player == LocalPlayer) ForgetCoverageEntries(unit);
    }
    for (const HostedEntry& guest : unit.Hosted)
        if (guest.unit) RefreshUnitAfterResearch(*guest.unit, player);
}

void ApplyResearch(GameMessage& message) {
    int player = message.int1;
    PlayerWorldState& state = StateOf(player);
    NoteAnswer(player, EconomyChoice::Research);
    state.CurrentResearch = std::move(message.queue);
    bool completed = false;
    for (const TechnologyLink& record : message.technologies) {
        Technology& technology = *record.technology;
        bool before = IsTechnologyResearched(technology, player);
        SetTechnologyProgress(technology, player, record.value);
        if (before || !IsTechnologyResearched(technology, player)) continue;
        completed = true;
        if (state.SpecificTechToSpy == &technology) state.SpecificTechToSpy = nullptr;
    }
    if (!completed) return;
    RecomputeProjectedValues(player);
    for (const UnitNode& node : GetCurrentWorld()->units) RefreshUnitAfterResearch(*node.unit, player);
}

bool HoldResearchToRules(GameMessage& message, int player) {
    std::erase_if(message.queue, [&](const Technology* wanted) { return !IsObtainable(*wanted, player); });
    return true;
}

// The head world knows better how far its research has come: what it has finished or banned since is asked for no more.
// Each technology goes out with all that leads to it, so it stands in the queue once.
void HandleResearchUpdateRequest(BitStream& stream, const MessageSender& sender) {
    auto message = TakeRequest(stream, sender);
    if (!message) return;
    std::vector<Technology*>& research = StateOf(message->int1).CurrentResearch;
    research.clear();
    for (Technology* wanted : message->queue)
        if (!IsTechnologyResearched(*wanted, message->int1) && !BannedInCurrentWorld(*wanted) &&
            !std::ranges::count(research, wanted))
            research.push_back(wanted);
    SendResearchUpdate(message->int1, research, false);
}

// ---- DEFCON ----

void DecodeTargetDefcon(GameMessage& message, BitStream& stream) {
    message.int1 = ReadMessagePlayer(message, stream);
    uint8_t level = 0;
    stream.ReadByte(level);
    message.int0 = level;
}

void ApplyTargetDefcon(GameMessage& message) { SetTargetDefcon(StateOf(message.int1), message.int0); }

void HandleTargetDefconRequest(BitStream& stream, const MessageSender& sender) {
    auto message = TakeRequest(stream, sender);
    if (!message) return;
    ApplyTargetDefcon(*message);
    SendTargetDefcon(message->int1, message->int0, false);
}

constexpr MessageKind PlayerSettingKinds[] = {
    {.id = ID_SET_AP_SPLIT,
     .name = "ID_SET_AP_SPLIT",
     .decode = DecodeAPSplit,
     .apply = ApplyAPSplit,
     .onHost = HandleAPSplitRequest,
     .speaker = FirstPlayer},
    {.id = ID_ESPIONAGE_SETTINGS,
     .name = "ID_ESPIONAGE_SETTINGS",
     .decode = DecodeEspionageSettings,
     .apply = ApplyEspionageSettings,
     .onHost = HandleEspionageSettingsRequest,
     .speaker = FirstPlayer},
    {.id = ID_RESEARCH_UPDATE,
     .name = "ID_RESEARCH_UPDATE",
     .decode = DecodeResearch,
     .apply = ApplyResearch,
     .onHost = HandleResearchUpdateRequest,
     .speaker = FirstPlayer,
     .allows = HoldResearchToRules},
    {.id = ID_INTELLIGENCE_UPDATE,
     .name = "ID_INTELLIGENCE_UPDATE",
     .flags = AuthorityMessage,
     .decode = DecodeIntelligence,
     .apply = ApplyIntelligence,
     .onHost = HandleIntelligenceRequest,
     .speaker = FirstPlayer},
    {.id = ID_SET_TARGET_DEFCON,
     .name = "ID_SET_TARGET_DEFCON",
     .flags = BlockingMessage,
     .decode = DecodeTargetDefcon,
     .apply = ApplyTargetDefcon,
     .onHost = HandleTargetDefconRequest,
     .speaker = FirstPlayer},
};

}  // namespace

constexpr MessageFamily PlayerSettingMessages = PlayerSettingKinds;

void RequestAPSplit(int player) { SendAPSplit(player, IsRequest()); }
void RequestEspionageSettings() { SendEspionageSettings(LocalPlayer, IsRequest()); }
void RequestLocalResearchUpdate() { RequestResearchUpdate(LocalPlayer, StateOf(LocalPlayer).CurrentResearch); }
void RequestResearchUpdate(int player, const std::vector<Technology*>& technologies) {
    SendResearchUpdate(player, technologies, IsRequest());
}

void RequestTargetDefcon(int level) {
    if (!IsRequest()) SetTargetDefcon(StateOf(LocalPlayer), level);
    SendTargetDefcon(LocalPlayer, level, IsRequest());
}

void RequestShareIntelligence(int receiver, int target, int kind, int source) {
    if (!IsRequest()) CopyIntelligence(kind, receiver, target, source);
    SendIntelligenceUpdate(receiver, target, kind, nullptr, nullptr, source, IsRequest());
}

void SendAPSplit(int player, bool request) {
    BitStream stream;
    StartPlayerMessage(stream, ID_SET_AP_SPLIT, player);
    for (float share : StateOf(player).APValue) stream.WriteFloat(share);
    DeliverMessage(stream, request);
}

void SendEspionageSettings(int player, bool request) {
    const PlayerWorldState& state = StateOf(player);
    BitStream stream;
    StartPlayerMessage(stream, ID_ESPIONAGE_SETTINGS, player);
    stream.WriteUInt32(state.SpyingOn);
    stream.WriteByte(state.SpyingTypeEnabledBitscale);
    stream.WriteUInt16(state.SpecificTechToSpy ? state.SpecificTechToSpy->uid : 0);
    DeliverMessage(stream, request);
}

void SendResearchUpdate(int player, const std::vector<Technology*>& technologies, bool request) {
    BitStream stream;
    StartPlayerMessage(stream, ID_RESEARCH_UPDATE, player);
    stream.WriteByte(0);
    stream.WriteUInt16(static_cast<uint16_t>(technologies.size()));
    for (const Technology* technology : technologies) {
        int records = technology ? CountResearchTreeEntries(*technology, player, true) : 0;
        if (records > UINT8_MAX) {
            // Its own progress alone: the rest is no news.
            stream.WriteByte(1);
            stream.WriteUInt16(technology->uid);
            stream.WriteFloat(GetProgress(*technology, player));
            continue;
        }
        stream.WriteByte(static_cast<uint8_t>(records));
        if (technology) WriteResearchTree(stream, *technology, player, true);
    }
    DeliverMessage(stream, request);
}

void SendIntelligenceUpdate(int receiver, int target, int kind, UnitType* type, Technology* technology, int source,
                            bool request) {
    BitStream stream;
    StartPlayerMessage(stream, ID_INTELLIGENCE_UPDATE, receiver);
    stream.WriteByte(static_cast<uint8_t>(target));
    stream.WriteByte(static_cast<uint8_t>(kind));
    stream.WriteBit(source >= 0);
    if (source >= 0) {
        stream.WriteByte(static_cast<uint8_t>(source + 1));
    } else {
        stream.WriteBit(type);
        stream.WriteBit(technology);
        if (type) stream.WriteUInt32(static_cast<uint32_t>(type->Id));
        if (technology) stream.WriteUInt16(technology->uid);
    }
    DeliverMessage(stream, request);
}

void SendTargetDefcon(int player, int level, bool request) {
    BitStream stream;
    StartPlayerMessage(stream, ID_SET_TARGET_DEFCON, player);
    stream.WriteByte(static_cast<uint8_t>(level));
    DeliverMessage(stream, request);
}
