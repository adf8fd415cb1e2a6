#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "core/memory/player_set.h"
#include "core/threads/relaxed.h"

class BitExchange;
class FileStruct;
class Parser;

// The numbers are stored and sent.
enum OfferItemType : int32_t {
    OfferCeaseFire = 0,             // value: its length in ticks
    OfferPeaceTreaty = 1,           // likewise
    OfferPartnership = 2,           //
    OfferAlliance = 3,              // a permanent one
    OfferCooperationAgreement = 4,  // its kind
    OfferTerritory = 5,             // a region
    OfferTechnology = 6,            // its id
    OfferIntelligence = 7,          //
    OfferHardware = 8,              // PackUnitTypeCount
    OfferWar = 9,                   // against a player
    OfferContributions = 10,        // hundredths of the production
    OfferWithdrawForces = 11,       //
    OfferItemTypes = 12,
};
// As definition files and saves call them.
extern const char* const OfferItemNames[OfferItemTypes];
constexpr bool IsMutualOfferItem(int type) { return type >= OfferCeaseFire && type <= OfferCooperationAgreement; }

struct OfferItem {
    int32_t type = 0;
    int32_t value = 0;
    bool operator==(const OfferItem&) const = default;
};
using OfferItemList = std::vector<OfferItem>;
bool HasItem(const OfferItemList& items, int type);

// So many units or missiles of a type, by its joint index.
constexpr int32_t PackUnitTypeCount(int typeIndex, int count) { return typeIndex << 16 | (count & 0xFFFF); }
constexpr int UnpackTypeIndex(int32_t value) { return value >> 16; }
constexpr int UnpackCount(int32_t value) { return value & 0xFFFF; }

enum OfferState : int32_t {
    OfferOpen = 0,
    OfferAccepted = 1,
    OfferDeclined = 2,
    OfferCancelled = 3,
    OfferCountered = 5,
};
// What players do with offers. 1, 2, 3 and 5 lead to the state of that number.
enum OfferAction : uint32_t {
    SubmitNewOffer = 0,
    AcceptOffer = 1,
    DeclineOffer = 2,
    CancelOffer = 3,
    ConfirmOfferByAllies = 4,
    CounterOffer = 5,
    DisableOfferType = 6,
    EnableOfferType = 7,
};

// What one player proposes to another. Offers belong to no world: each process keeps them all.
struct DiplomaticOffer {
    static constexpr int NoAttackIfRejected = 2;
    static constexpr int64_t JustArrived = 0;

    Relaxed<int32_t> State = OfferOpen;
    int32_t GlobalOfferID = -1;  // given by whoever decides the game
    int32_t OfferingSide = -1;
    int32_t ReceivingSide = -1;
    OfferItemList Requests;    // what the receiving side gives
    OfferItemList Offers;      // what the offering side gives
    float Value = 0;           // to the computer player that receives it
    bool AsksTooMuch = false;  // for something that it wouldn't give at any price
    Relaxed<bool> RequiresConfirmationFromAllies = false;
    // Those who needn't be asked whether the two may become partners. Nobody: not known yet. Neither sent nor stored.
    Relaxed<PlayerSet> Agreed;
    bool IsCounterOffer = false;
    // The kind of attack that a refusal justifies (see AIDiplomacy).
    int32_t AllowsAttackIfRejected = NoAttackIfRejected;
    bool StartWarIfRejected = false;
    bool ForcedAccept = false;         // a computer player accepts without a thought
    int64_t TimeoutTick = -1;          // of the world
    int64_t NoticeTick = JustArrived;  // UI tick of its arrival; -1 once the receiver has looked at it
    bool IsAnswered = false;           // by the local player

    const OfferItem* FindOfferedItem(int type) const;
    bool RequestsItem(int type) const;
    bool IsStillPossible() const;
    // Or an answer to one: a refusal may mean an attack.
    bool IsDemand() const { return AllowsAttackIfRejected != NoAttackIfRejected; }
};
using OfferRef = std::shared_ptr<DiplomaticOffer>;

// The pending offers in order of arrival. Any thread may ask.
std::vector<OfferRef> GetOffers();
void AppendOffer(OfferRef offer);
int GetNextOfferId();      // where the game is decided: the id that the next new offer gets
void NoteOfferId(int id);  // later offers get higher ones
// For scripts, which make an offer and then fill it. Does nothing without such an offer.
void AddOfferItem(int id, OfferItem item, bool requested);
OfferRef FindOfferById(int id);
OfferRef FindOfferFromTo(int offering, int receiving);  // an open one, as the next two
OfferRef FindOpenDemand(int proposer, int other);       // or what was answered to it
OfferRef FindOpenOfferBetween(int player, int other);
OfferRef FindOfferOffering(int type, int offering, int receiving);
OfferRef FindOfferRequesting(int type, int offering, int receiving);
OfferRef FindOfferToShow(int player);
int CountOpenOffersTo(int player);
void ForgetOffers();
void ClearOffers();  // with what is disabled
void TellOffers();   // whoever decides the game now sends those that are open

// In the calling thread's world.
bool IsOfferItemPossible(int type, int value, int giver, int receiver);
// How long partners must still wait before they can become allies; none for those whom only others made partners.
std::optional<int64_t> GetTicksToAlliance(int player, int other);
bool IsOfferTypeDisabled(int type);
void SetOfferTypeDisabled(int type, bool disabled);

// A tutorial may overrule the computer players.
enum DiplomacyOverride {
    DiplomacyNormal = 0,
    ComputersAcceptAll = 1,
    ComputersDeclineAll = 2,
    DiplomacyFrozen = 3,
};
extern Relaxed<int32_t> CurrentDiplomacyOverride;

DiplomaticOffer MakeOffer(int offering, int receiving, OfferItemList offers, OfferItemList requests);
DiplomaticOffer MakeCounterOffer(const DiplomaticOffer& offer);
// When a person accepts: all others of both sides but demands, which nobody escapes by another agreement.
void CancelOffersBeside(const DiplomaticOffer& accepted);
void WithdrawOffersTo(int offering, int receiving);

// Once in each step of the game: finished offers take effect and go, open ones are checked and answered.
void UpdateOffers();

// Of a message. The sender is the player who asks, -1 whoever decides the game; what a player may not do is passed
// over.
struct OfferStep;
void HandleOfferStep(const OfferStep& step, int sender);

void ExchangeOffers(BitExchange& form);  // the open ones, and which kinds are disabled
void ExchangeOffer(BitExchange& form, DiplomaticOffer& offer);
// In a save.
void WriteOffersSection(FileStruct& file);
void ReadOffersSection(Parser& reader);
