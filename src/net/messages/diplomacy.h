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

// The actions are those of players/offers.h.
void SubmitOffer(const DiplomaticOffer& offer, uint32_t action);
void SendOffer(const DiplomaticOffer& offer, uint32_t action, bool request);
void SendOfferTypeSwitch(int itemType, uint32_t action);
