#include "net/messages/diplomacy.h"

#include "core/memory/bit_stream.h"
#include "core/memory/by_player.h"
#include "core/threads/world_slot.h"
#include "net/messages/departure.h"
#include "net/messages/events.h"
#include "net/messages/game_message.h"
#include "net/messages/kinds.h"
#include "players/alliance_members.h"
#include "players/offers.h"
#include "players/relation_changes.h"
#include "state/player_kind.h"
#include "state/player_world_state.h"
#include "state/relations.h"
#include "state/units/schedule.h"
#include "state/world_events.h"
#include "state/world_state.h"

namespace {

constexpr int CeaseFireLevel = 4;  // in place of a relation

// Whoever decides asks first: what comes after a side has given up in the same tick would reach the others behind that.
bool IsTooLateFor(int player, int other) { return IsGivingUp(player) || IsGivingUp(other); }

// ---- Relations ----

// Tells people of war and peace, those among them whom an alliance draws in. Who declares a war knows of it.
class WarNews {
  public:
    WarNews() {
        for (int i = 0; i < PlayerCount; i++) m_enemies[i] = GetEnemyMask(i);
    }
    void Tell(int declarer) const {
        constexpr int warDeclared = 2136, peaceMade = 2162;
        for (int i = 0; i < PlayerCount; i++) {
            if (!IsActiveHuman(i)) continue;
            const uint32_t enemies = GetEnemyMask(i);
            // The value names those whom it concerns.
            if (const uint32_t newEnemies = enemies & ~m_enemies[i]; newEnemies && i != declarer)
                SendEventNotify(i, warDeclared, 0, 0, nullptr, nullptr, int(newEnemies));
            if (const uint32_t former = m_enemies[i] & ~enemies)
                SendEventNotify(i, peaceMade, 0, 0, nullptr, nullptr, int(former));
        }
    }

  private:
    ByPlayer<uint32_t> m_enemies;
};

void ApplyRelation(int player, int other, int level, int parameter) {
    if (level == CeaseFireLevel) return ExtendCeaseFire(player, other, parameter);
    const WarNews news;
    bool sharesContacts = true;
    if (other == -1) {
        Happened.relationChanges(AllianceIsLeft, player, level == RelationPeace ? player : -1);
        LeaveAlliance(player);
    } else {
        sharesContacts = IsAlliedWith(player, other) != (level >= RelationPartnership);
        Happened.relationChanges(level, player, other);
        SetRelation(player, other, level, parameter, false);
    }
    if (sharesContacts) ResetContactSchedules();
    ResetOccupationContacts();  // pairs at peace aren't kept
    if (InHeadWorld()) news.Tell(player);
}

void DecodeRelationChange(GameMessage& message, BitStream& stream) {
    message.int1 = ReadMessagePlayer(message, stream);
    uint8_t other = 0;
    stream.ReadByte(other);
    message.int0 = static_cast<int8_t>(other);
    stream.ReadInt32(message.int2);
    stream.ReadInt32(message.int3);
    if (message.int0 < -1 || message.int0 >= PlayerCount || message.int2 < RelationWar || message.int2 > CeaseFireLevel)
        message.valid = false;
}
void ApplyRelationChange(GameMessage& message) {
    ApplyRelation(message.int1, message.int0, message.int2, message.int3);
}

// Alone a player can leave his alliance and declare war. All else takes an offer, which the host carries out.
bool MayChangeRelation(GameMessage& message, int player) {
    if (message.int0 == -1) return GetAllyMask(player);
    return message.int2 == RelationWar && CanDeclareWar(player, message.int0);
}

void HandleRelationChangeRequest(BitStream& stream, const MessageSender& sender) {
    auto message = TakeRequest(stream, sender);
    if (!message || IsTooLateFor(message->int1, message->int0)) return;
    ApplyRelationChange(*message);
    SendRelationChange(message->int1, message->int0, message->int2, message->int3, false);
}

// ---- Alliances ----

void DecodeAllianceUpdate(GameMessage& message, BitStream& stream) {
    uint16_t alliance = 0, policies = 0;
    stream.ReadUInt16(alliance);
    stream.ReadUInt16(policies);
    message.int1 = static_cast<int16_t>(alliance);
    message.int0 = policies;
    message.flag = stream.ReadBit();
    if (message.flag) stream.ReadString(message.text);
    message.valid = message.int1 >= 0 && message.int1 < static_cast<int>(GetCurrentWorld()->alliances.size());
}

void ApplyAllianceUpdate(GameMessage& message) {
    if (message.flag)
        RenameAlliance(message.int1, message.text);
    else
        SetAlliancePolicies(message.int1, static_cast<uint16_t>(message.int0));
}

void HandleAllianceUpdateRequest(BitStream& stream, const MessageSender& sender) {
    auto message = TakeRequest(stream, sender);
    if (!message) return;
    ApplyAllianceUpdate(*message);
    SendAllianceUpdate(message->int1, message->int0, message->flag ? message->text.c_str() : nullptr, false);
}

// ---- Reparations ----

void DecodePayment(GameMessage& message, BitStream& stream) {
    message.int1 = ReadMessagePlayer(message, stream);
    message.int0 = ReadMessagePlayer(message, stream);
    message.real0 = ReadMessageShare(message, stream);
}

void ApplyPayment(GameMessage& message) {
    if (message.real0 > 0)
        Happened.contributionChanges(message.int1, message.int0, message.real0);
    else
        Happened.contributionEnds(message.int1, message.int0);
    SetReparation(StateOf(message.int1), message.int0, message.real0);
}

// Either side may end payments and agreements. Beginning them takes an offer.
bool TakesPart(const GameMessage& message, int player) { return message.int1 == player || message.int0 == player; }
bool MayEndPayment(GameMessage& message, int player) { return TakesPart(message, player) && message.real0 == 0; }
bool MayEndAgreement(GameMessage& message, int player) { return TakesPart(message, player) && !message.flag; }

void HandlePaymentRequest(BitStream& stream, const MessageSender& sender) {
    auto message = TakeRequest(stream, sender);
    if (!message || IsTooLateFor(message->int1, message->int0)) return;
    ApplyPayment(*message);
    SendPayment(message->int1, message->int0, message->real0, false);
}

// ---- Agreements ----

void DecodeAgreement(GameMessage& message, BitStream& stream) {
    message.int1 = ReadMessagePlayer(message, stream);
    message.int0 = ReadMessagePlayer(message, stream);
    stream.ReadInt32(message.int2);
    message.int2 &= 15;
    message.flag = stream.ReadBit();
}

void ApplyAgreement(GameMessage& message) {
    (message.flag ? Happened.agreementMade : Happened.agreementEnds)(message.int2, message.int1, message.int0);
    SetAgreement(StateOf(message.int1), message.int0, message.int2, message.flag);
    SetAgreement(StateOf(message.int0), message.int1, message.int2, message.flag);
}

void HandleAgreementRequest(BitStream& stream, const MessageSender& sender) {
    auto message = TakeRequest(stream, sender);
    if (!message) return;
    ApplyAgreement(*message);
    SendAgreement(message->int1, message->int0, message->int2, message->flag, false);
}

// ---- Offers: they belong to no world and carry no time stamp ----

void AnswerOffer(BitStream& stream, const MessageSender& sender) {
    if (sender.remote && sender.slot < 0) return;
    stream.SetReadPosition(8);
    HandleOfferMessage(stream, sender.remote ? sender.slot : -1);
}
void FollowOffer(BitStream& stream, const MessageSender&) {
    stream.SetReadPosition(8);
    HandleOfferMessage(stream, -1);
}

constexpr MessageKind DiplomacyKinds[] = {
    {.id = ID_RELATION_CHANGE,
     .name = "ID_RELATION_CHANGE",
     .flags = BlockingMessage,
     .decode = DecodeRelationChange,
     .apply = ApplyRelationChange,
     .onHost = HandleRelationChangeRequest,
     .speaker = FirstPlayer,
     .allows = MayChangeRelation},
    {.id = ID_ALLIANCE_UPDATE,
     .name = "ID_ALLIANCE_UPDATE",
     .flags = AuthorityMessage,
     .decode = DecodeAllianceUpdate,
     .apply = ApplyAllianceUpdate,
     .onHost = HandleAllianceUpdateRequest},
    {.id = ID_PAYMENT,
     .name = "ID_PAYMENT",
     .flags = BlockingMessage,
     .decode = DecodePayment,
     .apply = ApplyPayment,
     .onHost = HandlePaymentRequest,
     .allows = MayEndPayment},
    {.id = ID_OFFER, .name = "ID_OFFER", .flags = MemberMessage, .onHost = AnswerOffer, .onClient = FollowOffer},
    {.id = ID_SET_AGREEMENT,
     .name = "ID_SET_AGREEMENT",
     .decode = DecodeAgreement,
     .apply = ApplyAgreement,
     .onHost = HandleAgreementRequest,
     .allows = MayEndAgreement},
};

}  // namespace

constexpr MessageFamily DiplomacyMessages = DiplomacyKinds;

void ChangeRelation(int player, int other, int level, int parameter) {
    if (player < 0 || player >= PlayerCount || other < -1 || other >= PlayerCount) return;
    if (level != CeaseFireLevel && other != -1 && StateOf(player).Relations[other] == level) return;
    if (InHeadWorld()) {
        if (IsTooLateFor(player, other)) return;
        ApplyRelation(player, other, level, parameter);
    }
    SendRelationChange(player, other, level, parameter, !InHeadWorld());
}

void RequestAllianceUpdate(int alliance, int policies, const char* name) {
    SendAllianceUpdate(alliance, policies, name, !InHeadWorld());
}

void TransferPayment(int payer, int payee, float amount) {
    if (InHeadWorld()) {
        if (IsTooLateFor(payer, payee)) return;
        SetReparation(StateOf(payer), payee, amount);
    }
    SendPayment(payer, payee, amount, !InHeadWorld());
}

void ChangeAgreement(int player, int other, int kind, bool on) {
    if (InHeadWorld()) {
        if (HasAgreementWith(player, other, kind) == on) return;
        SetAgreement(StateOf(player), other, kind, on);
        SetAgreement(StateOf(other), player, kind, on);
    }
    SendAgreement(player, other, kind, on, !InHeadWorld());
}

void SendRelationChange(int player, int other, int level, int parameter, bool request) {
    BitStream stream;
    StartMessage(stream, ID_RELATION_CHANGE);
    stream.WriteByte(static_cast<uint8_t>(player));
    stream.WriteByte(static_cast<uint8_t>(other));
    stream.WriteUInt32(static_cast<uint32_t>(level));
    stream.WriteUInt32(static_cast<uint32_t>(parameter));
    DeliverMessage(stream, request);
}

void SendAllianceUpdate(int alliance, int policies, const char* name, bool request) {
    BitStream stream;
    StartMessage(stream, ID_ALLIANCE_UPDATE);
    stream.WriteUInt16(static_cast<uint16_t>(alliance));
    stream.WriteUInt16(static_cast<uint16_t>(policies));
    stream.WriteBit(name);
    if (name) stream.WriteString(name);
    DeliverMessage(stream, request);
}

void SendPayment(int payer, int payee, float amount, bool request) {
    BitStream stream;
    StartMessage(stream, ID_PAYMENT);
    stream.WriteByte(static_cast<uint8_t>(payer));
    stream.WriteByte(static_cast<uint8_t>(payee));
    stream.WriteFloat(amount);
    DeliverMessage(stream, request);
}

void SendAgreement(int player, int other, int kind, bool on, bool request) {
    BitStream stream;
    StartMessage(stream, ID_SET_AGREEMENT);
    stream.WriteByte(static_cast<uint8_t>(player));
    stream.WriteByte(static_cast<uint8_t>(other));
    stream.WriteUInt32(static_cast<uint32_t>(kind));
    stream.WriteBit(on);
    DeliverMessage(stream, request);
}

// Whoever decides the game numbers offers and answers for their state, so this is a request even there.
void SubmitOffer(const DiplomaticOffer& offer, uint32_t action) { SendOffer(offer, action, true); }

void SendOffer(const DiplomaticOffer& offer, uint32_t action, bool request) {
    BitStream stream;
    stream.WriteByte(ID_OFFER);
    stream.WriteUInt32(action);
    if (action == SubmitNewOffer)
        WriteOfferBits(offer, stream);
    else
        stream.WriteUInt32(static_cast<uint32_t>(offer.GlobalOfferID));
    DeliverMessage(stream, request);
}

void SendOfferTypeSwitch(int itemType, uint32_t action) {
    BitStream stream;
    stream.WriteByte(ID_OFFER);
    stream.WriteUInt32(action);
    stream.WriteUInt32(static_cast<uint32_t>(itemType));
    DeliverMessage(stream, false);
}
