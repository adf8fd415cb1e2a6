#pragma once

#include <cstdint>
#include <string>

#include "core/memory/deep_ptr.h"
#include "net/messages/message_form.h"

struct DiplomaticOffer;

struct RelationChange {
    static constexpr GameMessageId Id = ID_RELATION_CHANGE;
    int player = 0;
    int32_t other = -1;     // with whom, -1: the player leaves his alliance
    int32_t level = 0;      // or a cease-fire
    int32_t parameter = 0;  // its ticks

    void Form(MessageForm& form);
    void Apply();
    void Answer(const MessageSender& sender);
    bool Allows(int sender) const;
};

struct AllianceUpdate {
    static constexpr GameMessageId Id = ID_ALLIANCE_UPDATE;
    int32_t alliance = 0;
    uint16_t policies = 0;
    bool renames = false;  // in place of the policies
    std::string name{};

    void Form(MessageForm& form);
    void Apply();
    void Answer(const MessageSender& sender);
};

// Reparations: a part of the payer's output.
struct Payment {
    static constexpr GameMessageId Id = ID_PAYMENT;
    int payer = 0;
    int payee = 0;
    float amount = 0;

    void Form(MessageForm& form) {
        form.Player(payer);
        form.Player(payee);
        form.Share(amount);
    }
    void Apply();
    void Answer(const MessageSender& sender);
    bool Allows(int sender) const;
};

struct AgreementChange {
    static constexpr GameMessageId Id = ID_SET_AGREEMENT;
    int player = 0;
    int other = 0;
    int32_t kind = 0;
    bool on = false;

    void Form(MessageForm& form) {
        form.Player(player);
        form.Player(other);
        form(kind, on);
    }
    void Apply();
    void Answer(const MessageSender& sender);
    bool Allows(int sender) const;
};

// Level 4 is a cease-fire of so many ticks; towards player -1 it leaves its alliance.
constexpr int AnswersAttack = 1;  // the parameter of a war, or of an alliance's end, that somebody's weapons began
void ChangeRelation(int player, int other, int level, int parameter);
void RequestAllianceUpdate(int alliance, int policies, const char* name);  // either the name or the policies
void TransferPayment(int payer, int payee, float amount);
void ChangeAgreement(int player, int other, int kind, bool on);

// What becomes of an offer. The actions are those of players/offers.h.
struct OfferStep {
    static constexpr GameMessageId Id = ID_OFFER;
    static constexpr bool Timeless = true;  // offers belong to no world
    uint32_t action = 0;
    DeepPtr<DiplomaticOffer> offer{};  // a new one
    int32_t subject = 0;               // else the number of a known one, or a type of item that is switched on or off

    void Form(MessageForm& form);
    void Receive(const MessageSender& sender);
    void Answer(const MessageSender& sender);
};
void SubmitOffer(const DiplomaticOffer& offer, uint32_t action);
void SendOffer(const DiplomaticOffer& offer, uint32_t action, bool request);
void SendOfferTypeSwitch(int itemType, uint32_t action);
