#pragma once

#include <cstdint>

struct DiplomaticOffer;

// Level 4 is a cease-fire of so many ticks; towards player -1 it leaves its alliance.
void ChangeRelation(int player, int other, int level, int parameter);
void RequestAllianceUpdate(int alliance, int policies, const char* name);  // either the name or the policies
void TransferPayment(int payer, int payee, float amount);
void ChangeAgreement(int player, int other, int kind, bool on);

void SendRelationChange(int player, int other, int level, int parameter, bool request);
void SendAllianceUpdate(int alliance, int policies, const char* name, bool request);
void SendPayment(int payer, int payee, float amount, bool request);
void SendAgreement(int player, int other, int kind, bool on, bool request);

enum OfferMessageKind : uint32_t {
    NewOffer = 0,
    AcceptOffer = 1,
    DeclineOffer = 2,
    WithdrawOffer = 3,
    AlliesConfirmedOffer = 4,
    ReplaceOffer = 5,
    DisableOfferType = 6,
    EnableOfferType = 7,
};
void SubmitOffer(DiplomaticOffer* offer, OfferMessageKind kind);
void SendOffer(const DiplomaticOffer& offer, OfferMessageKind kind, bool request);
void SendOfferTypeSwitch(int itemType, OfferMessageKind kind);
