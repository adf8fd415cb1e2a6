#include "hud/offer_composition.h"

#include <algorithm>
#include <cstdlib>

#include "core/language.h"
#include "core/text_format.h"
#include "core/world_slot.h"
#include "hud/diplomacy_panel.h"
#include "players/relations.h"
#include "rules/missile_type.h"
#include "rules/research.h"
#include "rules/technology.h"
#include "rules/unit_availability.h"
#include "rules/unit_type.h"
#include "session/game_speed_table.h"
#include "session/world_state.h"
#include "world/map_struct.h"

namespace {

enum Text {
    FirstItemText = 3101,
    WarOnText = 3130,
    ReparationsText = 3131,
    CeaseFireForText = 3140,
    FirstAgreementText = 3145,
    PeaceForText = 3151,
    ShareText = 3152,
};
constexpr int NoValue = -1;
constexpr int32_t UnlimitedBuildCount = 1000000;

const PlayerWorldState& StateOf(int player) { return GetCurrentWorld()->players[player]; }
bool HoldsType(const OfferItemList& list, int type) { return std::ranges::count(list, type, &OfferItem::type) > 0; }

OfferItemList::const_iterator FindHardware(const OfferItemList& list, int typeIndex) {
    return std::ranges::find_if(list, [&](const OfferItem& item) {
        return item.type == OfferHardware && UnpackTypeIndex(item.value) == typeIndex;
    });
}

// Two nations, and what one might give the other.
struct Dealing {
    int giver, receiver;
    const OfferItemList& list;
    bool asKnown;

    bool AtWar() const { return IsAtWarWith(giver, receiver); }
    bool InFullPeace() const { return !AtWar() && !IsCeaseFireActive(giver, receiver); }

    bool CanExtendCeaseFire() const {
        return !AtWar() && !IsPermanentAllyOf(giver, receiver) &&
               StateOf(giver).CeaseFire[receiver] < GetCurrentWorld()->tick + CurrentMap->PeaceTreatyTimeout / 4;
    }

    bool CanPayReparations() const {
        return !AtWar() && GetReparationAmount(StateOf(giver), receiver) <= 0 &&
               GetReparationAmount(StateOf(receiver), giver) <= 0;
    }

    std::vector<int> ListAgreements() const {
        std::vector<int> kinds;
        for (int kind = 0; kind < AgreementKinds && InFullPeace(); kind++)
            if (!HasAgreementWith(giver, receiver, kind)) kinds.push_back(kind);
        return kinds;
    }

    std::vector<int> ListRegions() const {
        std::vector<Region*> regions;
        CurrentMap->CollectFrontRegionsOfPlayers(giver, receiver, regions);
        CurrentMap->CollectIsolatedRegions(giver, regions);
        CurrentMap->CollectRegionsWithFlag(giver, receiver, regions);
        std::vector<int> indexes;
        for (const Region* region : regions) indexes.push_back(region->Index);
        return indexes;
    }

    std::vector<int> ListTechnologies() const {
        std::vector<int> ids;
        if (CanShareTechInstantlyWith(giver, receiver)) return ids;
        const TechnologyLinkList& known = StateOf(receiver).SpyTech[giver];
        for (const Technology* technology : Technologies.all)
            if (technology->points > 0 && IsTechnologyResearched(*technology, giver) &&
                !IsTechnologyResearched(*technology, receiver) &&
                (!asKnown || std::ranges::count(known, technology, &TechnologyLink::technology) > 0))
                ids.push_back(technology->uid);
        return ids;
    }

    // Of each type what the list doesn't hold yet.
    UnitTypeCountList ListHardware(bool withMissiles) const {
        UnitTypeCountList stock;
        for (const UnitTypeCountNode& node : asKnown ? StateOf(receiver).SpyUnit[giver] : StateOf(giver).AvailableUnits)
            AddUnitTypeCount(stock, node.type, node.count);
        if (withMissiles && !asKnown)
            for (const MissileLoadEntry& entry : StateOf(giver).AvailableMissiles)
                AddUnitTypeCount(stock, entry.type->CompanionUnitType, entry.Count);
        for (UnitTypeCountNode& node : stock)
            if (const auto item = FindHardware(list, GetGlobalTypeIndex(*node.type)); item != list.end())
                node.count -= UnpackCount(item->value);
        std::erase_if(stock, [&](const UnitTypeCountNode& node) {
            const bool limited =
                !node.type->CompanionMissile && GetRemainingBuildCount(*node.type, receiver) < UnlimitedBuildCount;
            return node.count <= 0 || limited || !IsAvailableToPlayer(*node.type, receiver);
        });
        return stock;
    }

    std::vector<int> ListSingleUnits() const {
        std::vector<int> values;
        for (const UnitTypeCountNode& node : ListHardware(true))
            values.push_back(PackUnitTypeCount(GetGlobalTypeIndex(*node.type), 1));
        return values;
    }

    std::vector<int> ListVictims() const {
        std::vector<int> players;
        for (int other = 0; other < PlayerCount && !IsMutualDefenceAlly(giver, receiver); other++)
            if (PlayerTable[other].Active && other != receiver && !IsAtWarWith(giver, other) &&
                !IsPermanentAllyOf(giver, other) && !IsCeaseFireActive(giver, other))
                players.push_back(other);
        return players;
    }

    std::vector<int> ListValues(int type) const {
        auto once = [&](bool possible, std::vector<int> values = {NoValue}) {
            return possible && !HoldsType(list, type) ? values : std::vector<int>();
        };
        const int ceaseFire = CurrentMap->CeasefireTimeout, treaty = CurrentMap->PeaceTreatyTimeout;
        switch (type) {
            case OfferCeaseFire:
                return once(AtWar(), {ceaseFire, 2 * ceaseFire, 3 * ceaseFire, ceaseFire * 45 / 10, 6 * ceaseFire});
            case OfferPeaceTreaty:
                return once(CanExtendCeaseFire(), {treaty, 2 * treaty, 4 * treaty});
            case OfferPartnership:
                return once(CurrentMap->AllowAlliances && InFullPeace() && !IsAlliedWith(giver, receiver));
            case OfferAlliance:
                return once(IsOfferItemPossible(type, NoValue, giver, receiver));
            case OfferCooperationAgreement:
                return ListAgreements();
            case OfferTerritory:
                return ListRegions();
            case OfferTechnology:
                return ListTechnologies();
            case OfferIntelligence:
                return once(true);
            case OfferHardware:
                return ListSingleUnits();
            case OfferWar:
                return ListVictims();
            case OfferContributions:
                return once(CanPayReparations(), {5, 10, 15, 20, 25});
            case OfferWithdrawForces:
                return once(!AtWar() && !IsWithdrawingFrom(giver, receiver) &&
                            HasForeignUnitsInTerritory(receiver, giver, false));
        }
        return {};
    }
};

// Computer players ask for technologies that they can use at once, and for any number of units.
OfferItemList CollectCandidates(int firstType, int lastType, int giver, int receiver, const OfferItemList& list) {
    OfferItemList candidates;
    for (int type = firstType; type <= lastType; type++) {
        if (type == OfferHardware) {
            for (const UnitTypeCountNode& node : Dealing{giver, receiver, list, false}.ListHardware(false))
                candidates.push_back(
                    {type, PackUnitTypeCount(GetGlobalTypeIndex(*node.type), std::rand() % node.count + 1)});
            continue;
        }
        for (const OfferItem& item : ListPossibleItems(type, giver, receiver, list, false)) {
            Technology* technology =
                type == OfferTechnology ? FindTechnologyByUID(uint16_t(item.value), false) : nullptr;
            if (!technology || FindNextPrerequisite(*technology, receiver) == technology) candidates.push_back(item);
        }
    }
    return candidates;
}

std::string NameHardware(int32_t value) {
    const UnitType* type = FindUnitTypeById(TypeIdFromGlobalIndex(UnpackTypeIndex(value)));
    return FormatText("%s x %d", type ? hudkit::NameOf(*type) : "?", UnpackCount(value));
}

}  // namespace

std::string FormatOfferItem(const OfferItem& item) {
    const int value = item.value;
    switch (item.type) {
        case OfferCeaseFire:
            return FormatText(GetUIString(PeaceForText), FormatTicksAsTime(value, false));
        case OfferPeaceTreaty:
            return FormatText(GetUIString(CeaseFireForText), FormatTicksAsTime(value, false));
        case OfferCooperationAgreement:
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
    }
    return item.type >= 0 && item.type < OfferItemTypes ? GetUIString(FirstItemText + item.type) : "";
}

OfferItemList ListPossibleItems(int type, int giver, int receiver, const OfferItemList& list, bool asKnown) {
    OfferItemList items;
    for (int value : Dealing{giver, receiver, list, asKnown}.ListValues(type))
        if (type == OfferHardware || std::ranges::count(list, OfferItem{type, value}) == 0)
            items.push_back({type, value});
    return items;
}

OfferItemList CollectRelationOfferCandidates(int giver, int receiver, const OfferItemList& items) {
    return CollectCandidates(OfferPeaceTreaty, OfferHardware, giver, receiver, items);
}

OfferItemList CollectAllOfferCandidates(int giver, int receiver, const OfferItemList& items) {
    return CollectCandidates(OfferCeaseFire, OfferWithdrawForces, giver, receiver, items);
}

void AddOfferItem(OfferComposition& offer, OfferSide side, OfferItem item) {
    OfferItemList& list = offer.lists[side];
    const auto same = item.type == OfferHardware ? FindHardware(list, UnpackTypeIndex(item.value)) : list.end();
    if (same != list.end())
        list[same - list.begin()].value += UnpackCount(item.value);
    else
        list.push_back(item);
    OfferItemList& other = offer.lists[1 - side];
    if (IsMutualOfferItem(item.type) && std::ranges::count(other, item) == 0) other.push_back(item);
    offer.received = false;
}

void RemoveOfferItem(OfferComposition& offer, OfferSide side, int position) {
    if (position < 0 || position >= std::ssize(offer.lists[side])) return;
    const OfferItem item = offer.lists[side][position];
    offer.lists[side].erase(offer.lists[side].begin() + position);
    // Reparations were the price of the offer as it stood.
    for (OfferItemList& list : offer.lists)
        std::erase_if(list, [&](const OfferItem& other) {
            return other.type == OfferContributions || (IsMutualOfferItem(item.type) && other == item);
        });
    offer.received = false;
}

void LoadOffer(OfferComposition& composition, const DiplomaticOffer& offer) {
    composition = {};
    composition.loadedOffer = offer.GlobalOfferID;
    composition.received = offer.ReceivingSide == LocalPlayer;
    composition.needsAllies = offer.RequiresConfirmationFromAllies;
    composition.lists[GetSide] = composition.received ? offer.Offers : offer.Requests;
    composition.lists[GiveSide] = composition.received ? offer.Requests : offer.Offers;
}

DiplomaticOffer BuildOffer(const OfferComposition& composition, int otherPlayer) {
    DiplomaticOffer offer =
        MakeOffer(LocalPlayer, otherPlayer, composition.lists[GiveSide], composition.lists[GetSide]);
    offer.RequiresConfirmationFromAllies = CountAllies(otherPlayer) > 1 && offer.RequestsItem(OfferPartnership);
    return offer;
}
