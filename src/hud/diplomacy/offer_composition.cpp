/*
 * Keeps the offer being put together as two lists, what the local player gives and what it gets,
 * and puts offers into words. Adding and removing treat mutual items on both sides at once and
 * clear the mark of a received offer. LoadIntoPanel spreads a DiplomaticOffer over the lists, and
 * InitFromPanel makes a new one from them with the local player as sender.
 */
#include "hud/diplomacy/offer_composition.h"

#include <algorithm>

#include "ai/diplomacy/offer_candidates.h"
#include "core/text/language.h"
#include "core/text/text_format.h"
#include "core/text/tick_text.h"
#include "hud/diplomacy/panel.h"
#include "rules/technologies/registry.h"
#include "rules/units/unit_type.h"
#include "session/game_speed_table.h"
#include "state/alliance.h"
#include "state/map/region.h"
#include "state/player.h"
#include "state/relations.h"
#include "state/world_state.h"
#include "ui/texts.h"

namespace {

enum {
    WarOnText = 3130,
    ReparationsText = 3131,
    CeaseFireForText = 3682,
    PeaceForText = 3151,
    LeaveLandText = 3563,
};

void AddItem(OfferComposition& offer, OfferSide side, OfferItem item) {
    OfferItemList& list = offer.lists[side];
    // Hardware of a type already in the list joins that entry: 2 more of a type that stands at 3
    // make 5. This relies on the count lying in the low part of the packed value, where a plain
    // sum reaches it.
    const auto same = item.type == OfferHardware ? FindHardware(list, UnpackTypeIndex(item.value)) : list.end();
    if (same != list.end())
        list[same - list.begin()].value += UnpackCount(item.value);
    else
        list.push_back(item);
    OfferItemList& other = offer.lists[1 - side];
    // The count keeps a mutual item from standing twice on the other side when it is there
    // already.
    if (IsMutualOfferItem(item.type) && std::ranges::count(other, item) == 0) other.push_back(item);
    offer.received = false;
}

std::string NameHardware(int32_t value) {
    const UnitType* type = FindUnitTypeById(TypeIdFromGlobalIndex(UnpackTypeIndex(value)));
    return FormatText("%s x %d", type ? hudkit::NameOf(*type) : "?", UnpackCount(value));
}

}  // namespace

std::string FormatOfferItem(const OfferItem& item) {
    constexpr int TicksAMinute = 3600;
    const int value = item.value;
    switch (item.type) {
        case OfferCeaseFire:
            // Whole minutes, rounded down: 7200 ticks read as 2, 7199 as 1.
            return FormatText(GetUIString(PeaceForText), value / TicksAMinute);
        case OfferPeaceTreaty:
            return FormatText(GetUIString(CeaseFireForText), value / TicksAMinute);
        case OfferCooperationAgreement:
            // The value becomes part of a text number, so it is held within the captions of the
            // agreements.
            return FormatText(GetUIString(ShareText),
                              GetUIString(FirstAgreementText + std::clamp(value, 0, AgreementKinds - 1)));
        case OfferTerritory:
            return GetRegionByIndex(value) ? GetRegionByIndex(value)->DisplayName : "";
        case OfferTechnology: {
            const Technology* technology = FindTechnologyByUID(uint16_t(value), false);
            return technology ? technology->localizedName : "tech not found";
        }
        case OfferHardware:
            return NameHardware(value);
        case OfferWar:
            return FormatText(GetUIString(WarOnText),
                              value >= 0 && value < PlayerCount ? hudkit::NameOf(PlayerTable[value]) : "");
        case OfferContributions:
            return FormatText(GetUIString(ReparationsText), value);
        case OfferWithdrawForces:
            return GetUIString(LeaveLandText);
    }
    // Types without a case of their own have a fixed caption found by number; a type outside the
    // range gives an empty text.
    return item.type >= 0 && item.type < OfferItemTypes ? GetUIString(FirstOfferItemText + item.type) : "";
}

// What both sides do stands alone, the rest says who does it.
std::vector<std::string> ListOfferItems(const DiplomaticOffer& offer) {
    // The words are those of the receiver: Offers are what we get, Requests what we give.
    std::vector<std::string> lines;
    auto add = [&](const OfferItem& item, int side) {
        lines.push_back(GetUIString(side) + std::string(": ") + FormatOfferItem(item));
    };
    for (const OfferItem& item : offer.Offers)
        if (IsMutualOfferItem(item.type))
            lines.push_back(FormatOfferItem(item));
        else
            add(item, WeGetText);
    // A mutual item can stand in both lists but is told once. Values are compared just for types
    // that need one; for the others the same type is enough.
    auto isToldAlready = [&](const OfferItem& item) {
        return IsMutualOfferItem(item.type) && std::ranges::any_of(offer.Offers, [&](const OfferItem& offered) {
                   return offered.type == item.type && (!NeedsValue(item.type) || offered.value == item.value);
               });
    };
    for (const OfferItem& item : offer.Requests)
        if (!isToldAlready(item)) add(item, WeGiveText);
    return lines;
}

bool MeansWarIfRefused(const DiplomaticOffer& offer) { return offer.StartWarIfRejected && !IsPeaceTimerActive(); }

static bool AllowsAttackIfRefused(const DiplomaticOffer& offer) {
    const int sender = offer.OfferingSide, receiver = offer.ReceivingSide;
    return offer.IsDemand() && !IsAtWarWith(sender, receiver) && !IsAlliedWith(sender, receiver) &&
           !IsAttackBlockedWith(sender, receiver);
}

std::string WarnOfRefusal(const DiplomaticOffer& offer) {
    constexpr int MeansWarText = 3888, AllowsAttackText = 4957;
    // The threat of war goes before the mere right to attack when both apply.
    const bool meansWar = MeansWarIfRefused(offer);
    if (!meansWar && !AllowsAttackIfRefused(offer)) return "";
    // Past the deadline the wait is 0 rather than negative, as with a timeout at tick 900 and the
    // world at 1000.
    return FormatText(GetUIString(meansWar ? MeansWarText : AllowsAttackText),
                      FormatWait(std::max<int64_t>(offer.TimeoutTick - displayWorld->tick, 0), true));
}

void AddGiveItem(OfferComposition& offer, OfferItem item) { AddItem(offer, GiveSide, item); }
void AddGetItem(OfferComposition& offer, OfferItem item) { AddItem(offer, GetSide, item); }

void RemoveOfferItem(OfferComposition& offer, OfferSide side, int position) {
    if (position < 0 || position >= std::ssize(offer.lists[side])) return;
    // A copy, because the comparison below still needs the item after it is erased.
    const OfferItem item = offer.lists[side][position];
    offer.lists[side].erase(offer.lists[side].begin() + position);
    // Reparations were the price of the offer as it stood.
    for (OfferItemList& list : offer.lists)
        std::erase_if(list, [&](const OfferItem& other) {
            // Goes over both lists: reparations fall away whatever was removed, and a mutual item
            // takes its twin on the other side with it.
            return other.type == OfferContributions || (IsMutualOfferItem(item.type) && other == item);
        });
    offer.received = false;
}

void LoadIntoPanel(OfferComposition& composition, const DiplomaticOffer& offer) {
    composition = {};
    composition.loadedOffer = offer.GlobalOfferID;
    composition.received = offer.ReceivingSide == LocalPlayer;
    composition.needsAllies = offer.RequiresConfirmationFromAllies;
    // The lists are seen from the local player: what a sender offers us is what we get, while in
    // an offer of our own it is what we give.
    composition.lists[GetSide] = composition.received ? offer.Offers : offer.Requests;
    composition.lists[GiveSide] = composition.received ? offer.Requests : offer.Offers;
}

DiplomaticOffer InitFromPanel(const OfferComposition& composition, int otherPlayer) {
    DiplomaticOffer offer =
        MakeOffer(LocalPlayer, otherPlayer, composition.lists[GiveSide], composition.lists[GetSide]);
    // Worked out afresh here, without regard to needsAllies. Confirmation takes a count of at
    // least 2 from CountAllies and a request for partnership; a count of 1 asks for none.
    offer.RequiresConfirmationFromAllies = CountAllies(otherPlayer) > 1 && offer.RequestsItem(OfferPartnership);
    return offer;
}
