#include "ai/diplomacy/offer_candidates.h"

#include <algorithm>
#include <cstdlib>

#include "core/threads/world_slot.h"
#include "players/forces.h"
#include "players/offer_items.h"
#include "rules/missiles/missile_type.h"
#include "rules/technologies/registry.h"
#include "rules/technologies/research.h"
#include "rules/units/availability.h"
#include "rules/units/unit_type.h"
#include "state/map/map_struct.h"
#include "state/relations.h"
#include "state/world_state.h"

Relaxed<int32_t> OfferRowLimit = 6;

OfferItemList::const_iterator FindHardware(const OfferItemList& list, int typeIndex) {
    return std::ranges::find_if(list, [&](const OfferItem& item) {
        return item.type == OfferHardware && UnpackTypeIndex(item.value) == typeIndex;
    });
}

namespace {

constexpr int NoValue = -1;
constexpr int32_t UnlimitedBuildCount = 1000000;

bool HoldsType(const OfferItemList& list, int type) { return std::ranges::count(list, type, &OfferItem::type) > 0; }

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
        return !AtWar() && IsOfferItemPossible(OfferContributions, 0, giver, receiver) &&
               GetReparationAmount(StateOf(giver), receiver) <= 0 && GetReparationAmount(StateOf(receiver), giver) <= 0;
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
        for (int other = 0; other < PlayerCount; other++)
            if (other != giver && other != receiver && IsOfferItemPossible(OfferWar, other, giver, receiver))
                players.push_back(other);
        return players;
    }

    std::vector<int> ListValues(int type) const {
        auto once = [&](bool possible, std::vector<int> values = {NoValue}) {
            return possible && !HoldsType(list, type) ? values : std::vector<int>();
        };
        switch (type) {
            case OfferCeaseFire:
                return once(AtWar(), ListOfferedSizes(type));
            case OfferPeaceTreaty:
                return once(CanExtendCeaseFire(), ListOfferedSizes(type));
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
                return once(CanPayReparations(), ListOfferedSizes(type));
            case OfferWithdrawForces:
                return once(!AtWar() && !IsWithdrawingFrom(giver, receiver) &&
                            HasForeignUnitsInTerritory(receiver, giver, false));
        }
        return {};
    }
};

// Computer players ask for technologies that they can use at once, and for any number of units.
void CollectOfferCandidates(int type, int giver, int receiver, const OfferItemList& list, OfferItemList& candidates) {
    if (type == OfferHardware) {
        for (const UnitTypeCountNode& node : Dealing{giver, receiver, list, false}.ListHardware(false))
            candidates.push_back(
                {type, PackUnitTypeCount(GetGlobalTypeIndex(*node.type), std::rand() % node.count + 1)});
        return;
    }
    for (const OfferItem& item : ListPossibleItems(type, giver, receiver, list, false)) {
        Technology* technology = type == OfferTechnology ? FindTechnologyByUID(uint16_t(item.value), false) : nullptr;
        if (!technology || FindNextPrerequisite(*technology, receiver) == technology) candidates.push_back(item);
    }
}

}  // namespace

OfferItemList ListPossibleItems(int type, int giver, int receiver, const OfferItemList& list, bool asKnown) {
    OfferItemList items;
    for (int value : Dealing{giver, receiver, list, asKnown}.ListValues(type))
        if (type == OfferHardware || std::ranges::count(list, OfferItem{type, value}) == 0)
            items.push_back({type, value});
    return items;
}

OfferItemList CollectCandidates(int firstType, int lastType, int giver, int receiver, const OfferItemList& list) {
    OfferItemList candidates;
    for (int type = firstType; type <= lastType; type++)
        CollectOfferCandidates(type, giver, receiver, list, candidates);
    return candidates;
}
