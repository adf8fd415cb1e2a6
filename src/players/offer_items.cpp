/*
 * Judges, trims and carries out the items of a diplomatic offer. An item is a type and a number
 * whose meaning depends on that type, such as a length, a region, a technology or packed hardware.
 * IsOfferItemPossible judges one item and AreOfferItemsPossible a list, HoldToWhatIsOffered cleans
 * up an offer's two lists, and ApplyOffer sends the items through ApplyItem. The receiving side
 * gives what is in Requests, the offering side what is in Offers. ApplyOffer doesn't ask whether
 * items are possible, so that has to be settled before it is called.
 */
#include "players/offer_items.h"

#include <algorithm>
#include <map>

#include "core/threads/world_slot.h"
#include "net/messages/diplomacy.h"
#include "net/messages/sieges.h"
#include "net/senders.h"
#include "players/economy/economy.h"
#include "players/economy/research_effects.h"
#include "players/forces.h"
#include "players/land/ownership_jobs.h"
#include "players/offers.h"
#include "players/relation_changes.h"
#include "rules/espionage.h"
#include "rules/missiles/missile_list.h"
#include "rules/missiles/missile_type.h"
#include "rules/technologies/registry.h"
#include "rules/technologies/research.h"
#include "rules/units/unit_type.h"
#include "seams/land.h"
#include "seams/turns.h"
#include "state/map/map_struct.h"
#include "state/map/region.h"
#include "state/player.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "units/unit_queries.h"

// What the items of offers need and do. The giver is the side that hands something over.

const char* const OfferItemNames[OfferItemTypes] = {
    "CeaseFire",  "PeaceTreaty",  "Partnership", "Alliance", "CooperationAgreement", "Territory",
    "Technology", "Intelligence", "Hardware",    "War",      "Contributions",        "WithdrawForces"};

namespace {

// Unpacks an item's value into a count and one type. Missiles are looked up first, so at most one
// pointer is set. With both null the value names nothing: IsOfferItemPossible refuses it and
// MoveHardware does nothing.
struct Hardware {
    UnitType* unitType = nullptr;
    MissileType* missileType = nullptr;
    int count;

    explicit Hardware(int32_t value) : count(UnpackCount(value)) {
        int32_t id = TypeIdFromGlobalIndex(UnpackTypeIndex(value));
        missileType = FindMissileTypeById(id);
        if (!missileType) unitType = FindUnitTypeById(id);
    }
    // Sums over the whole list because one type may have several entries: 3 and 2 give 5. The
    // pointer tests keep the kind that isn't set from matching an entry without a type.
    int CountIn(const PlayerWorldState& state) const {
        int total = 0;
        for (const UnitTypeCountNode& node : state.AvailableUnits)
            if (unitType && node.type == unitType) total += node.count;
        for (const MissileLoadEntry& entry : state.AvailableMissiles)
            if (missileType && entry.type == missileType) total += entry.Count;
        return total;
    }
};

Technology* FindOfferedTechnology(int32_t uid) {
    // The range is tested before the cast, since 65537 would otherwise become 1 and could find a
    // different technology.
    return uid > 0 && uid <= 0xFFFF ? FindTechnologyByUID(static_cast<uint16_t>(uid), false) : nullptr;
}

// ---- What the items do ----

void GrantTechnology(Technology& technology, int player) {
    if (IsTechnologyResearched(technology, player)) return;
    // Completes one prerequisite after another until the technology itself is the next. Getting
    // the same one twice in a row means there is no progress, and the loop ends instead of running
    // forever.
    for (const Technology* last = nullptr;;) {
        Technology* next = FindNextPrerequisite(technology, player);
        CompleteResearch(*next, player, false, true);
        if (next == &technology || next == last) return;
        last = next;
    }
}

// The receiver sees what the giver sees, and learns what its spies know.
void ShareIntelligence(int giver, int receiver) {
    for (const UnitNode& node : GetCurrentWorld()->units) {
        Unit& unit = *node.unit;
        VisibilityRecord& learnt = unit.Visibility[receiver];
        // The giver must have the unit in sight now; one that he knows only as a ghost isn't
        // passed on.
        if (unit.Owner == giver || unit.Owner == receiver || !unit.Visibility[giver].vis || learnt.vis) continue;
        LearnsOf(receiver, unit);
        // vis stays false, so the receiver gets a ghost at a remembered place and no live view.
        learnt.ghost = learnt.know_exists = true;
        RememberPlace(learnt, unit);
        // Sent last, because the message is built from the finished record.
        SendUnitVisibility(unit, receiver);
    }
    constexpr int Kinds = 4;
    for (int third = 0; third < PlayerCount; third++) {
        if (third == giver || third == receiver) continue;
        const auto& age = StateOf(third).SpyUpdateOnMeOrder;
        for (int kind = 0; kind < Kinds; kind++) {
            // The lower number wins: with 2 for the giver and 5 for the receiver the kind is
            // shared, while equal numbers cause no request.
            if (age[giver][kind] < age[receiver][kind]) RequestShareIntelligence(receiver, third, kind, giver);
        }
    }
    Happened.knowledgeTraded(giver, receiver);
}

// A person's reserve has an entry for each delivery, and a change takes from the first alone.
void TakeFromReserve(int player, UnitType* type, int count) {
    UnitTypeCountList& reserve = StateOf(player).AvailableUnits;
    while (count > 0) {
        auto entry = std::ranges::find(reserve, type, &UnitTypeCountNode::type);
        // Takes no more than the first entry holds: from a count of 5 and an entry of 3 it takes 3
        // and leaves 2 for the next round. The lower limit of 1 lets the loop advance past an
        // entry of 0, and without an entry the whole rest goes in one step.
        const int taken = entry == reserve.end() ? count : std::clamp(entry->count, 1, count);
        RemoveUnitTypeCount(reserve, type, taken);
        // What the players' SpyUnit lists hold about this reserve shrinks by the same amount, to
        // keep them in step with it.
        for (int i = 0; i < PlayerCount; i++) RemoveUnitTypeCount(StateOf(i).SpyUnit[player], type, taken);
        Tell(ReserveChange{.player = player, .unitType = type, .count = -taken});
        count -= taken;
    }
}

// The receiver gains before the giver loses, and each change is told with a signed count: 10
// missiles go out as 10 and -10. Units are taken through TakeFromReserve, which may tell of
// several smaller losses.
void MoveHardware(const Hardware& hardware, int giver, int receiver) {
    PlayerWorldState& to = StateOf(receiver);
    if (MissileType* missile = hardware.missileType) {
        AddMissilesToList(to.AvailableMissiles, missile, hardware.count);
        Tell(ReserveChange{.player = receiver, .missileType = missile, .count = hardware.count});
        RemoveMissilesFromList(StateOf(giver).AvailableMissiles, missile, hardware.count);
        Tell(ReserveChange{.player = giver, .missileType = missile, .count = -hardware.count});
    } else if (UnitType* type = hardware.unitType) {
        // What a person gets may deploy by itself later on.
        if (!PlayerTable[receiver].AI && !type->NoAutoDeploy)
            AddUnitTypeCountAtCurrentTick(to.AvailableUnits, type, hardware.count);
        else
            AddUnitTypeCount(to.AvailableUnits, type, hardware.count);
        Tell(ReserveChange{.player = receiver, .unitType = type, .count = hardware.count});
        TakeFromReserve(giver, type, hardware.count);
    }
}

void ApplyItem(const OfferItem& item, int giver, int receiver, std::vector<std::pair<int, int>>& territory) {
    switch (item.type) {
        case OfferCeaseFire:
            return ChangeRelation(giver, receiver, RelationPeace, item.value);
        case OfferPeaceTreaty:
            return ChangeRelation(giver, receiver, 4, item.value);
        case OfferPartnership:
            return ChangeRelation(giver, receiver, RelationPartnership, 0);
        case OfferAlliance:
            return ChangeRelation(giver, receiver, RelationAlliance, 0);
        case OfferCooperationAgreement:
            return ChangeAgreement(giver, receiver, item.value, true);
        case OfferTerritory:
            // Regions are only gathered here; ApplyOffer queues them together once both lists are
            // done.
            if (GetRegionByIndex(item.value)) territory.emplace_back(item.value, receiver);
            return;
        case OfferTechnology:
            if (Technology* technology = FindOfferedTechnology(item.value)) GrantTechnology(*technology, receiver);
            return;
        case OfferIntelligence:
            return ShareIntelligence(giver, receiver);
        case OfferHardware:
            return MoveHardware(Hardware(item.value), giver, receiver);
        case OfferWar:
            // The value names the enemy, so the receiver plays no part in this call.
            return ChangeRelation(giver, item.value, RelationWar, 0);
        case OfferContributions:
            // The value counts hundredths: 25 becomes 0.25.
            return TransferPayment(giver, receiver, static_cast<float>(item.value) / 100);
        case OfferWithdrawForces:
            OrderWithdrawal(giver, receiver);
            return RequestForceWithdraw(giver, receiver);
        default:
            return;
    }
}

}  // namespace

// Empty when there is no partnership, otherwise the ticks still to wait. From tick 1000 with a
// minimum of 500, it gives 200 at tick 1300 and 0 from 1500 on. An empty result doesn't equal 0,
// so IsOfferItemPossible refuses an alliance then too.
std::optional<int64_t> GetTicksToAlliance(int player, int other) {
    const int64_t from = StateOf(player).PartnershipFrom[other];
    if (from <= 0 || from == PlayerWorldState::NoPartnership) return {};
    return std::max<int64_t>(from + CurrentMap->MinPartnershipTimeToPermanentAlliance - GetCurrentWorld()->tick, 0);
}

// Weighs one item on its own against the present state; AreOfferItemsPossible adds what several
// lots need together. The null test of CurrentMap must stay ahead of the line that reads
// AllowAlliances.
bool IsOfferItemPossible(int type, int value, int giver, int receiver) {
    if (type < 0 || type >= OfferItemTypes || IsOfferTypeDisabled(type) || !CurrentMap) return false;
    const bool atWar = IsAtWarWith(giver, receiver), alliances = CurrentMap->AllowAlliances;
    switch (type) {
        case OfferCeaseFire:
            return atWar;
        case OfferPeaceTreaty:
            return !atWar && !IsPermanentAllyOf(giver, receiver);
        case OfferPartnership:
            return alliances && !atWar && !IsAlliedWith(giver, receiver);
        case OfferAlliance:
            return alliances && IsAlliedWith(giver, receiver) && !IsPermanentAllyOf(giver, receiver) &&
                   GetTicksToAlliance(giver, receiver) == 0;
        case OfferCooperationAgreement:
            return value >= 0 && value < AgreementKinds && !atWar && !HasAgreementWith(giver, receiver, value);
        case OfferTerritory: {
            const Region* region = GetRegionByIndex(value);
            // A region for which FindNextOwner finds somebody is refused even while the giver
            // still owns it.
            return region && region->Owner == giver && !FindNextOwner(value);
        }
        case OfferTechnology: {
            const Technology* technology = FindOfferedTechnology(value);
            return technology && !IsTechnologyResearched(*technology, receiver) &&
                   !CanShareTechInstantlyWith(giver, receiver);
        }
        case OfferIntelligence:
            return true;
        case OfferHardware: {
            const Hardware hardware(value);
            // A person must hold the full lot, but for an AI giver a known type is enough here.
            return (hardware.unitType || hardware.missileType) &&
                   (PlayerTable[giver].AI || hardware.CountIn(StateOf(giver)) >= hardware.count);
        }
        case OfferWar:
            // The range test comes first because the value then indexes PlayerTable.
            return value >= 0 && value < PlayerCount && PlayerTable[value].Active && CanDeclareWar(giver, value) &&
                   !IsMutualDefenceAlly(giver, receiver);
        case OfferContributions:
            // The value is in hundredths but the total is a fraction: a giver at 0.3 or more can
            // promise nothing further.
            return value <= 100 && GetReparationTotal(giver) < 0.3f;
        case OfferWithdrawForces:
            return !IsAtWarWith(giver, receiver) && !IsAtWarWith(giver, value) &&
                   HasForeignUnitsInTerritory(receiver, giver, false);
        default:
            return false;
    }
}

// With asked set, an AI giver must have its hardware in stock just as a person must; without it,
// its stock isn't counted.
bool AreOfferItemsPossible(const OfferItemList& items, int giver, int receiver, bool asked) {
    std::map<int, int> lots;  // so many of a type are needed
    return std::ranges::all_of(items, [&](const OfferItem& item) {
        if (!IsOfferItemPossible(item.type, item.value, giver, receiver)) return false;
        if (item.type != OfferHardware || (PlayerTable[giver].AI && !asked)) return true;
        const Hardware lot(item.value);
        // Keeps a running sum for each type, starting at 0. Lots of 3 and 4 of one type need 3 and
        // then 7 in stock, so a giver with 5 fails at the second although either lot alone would
        // pass.
        return lot.CountIn(StateOf(giver)) >= (lots[UnpackTypeIndex(item.value)] += lot.count);
    });
}

// Keep each list in rising order, since HasOfferedSize takes its first and last entries as limits.
// An empty list means that the type has no limits.
std::vector<int> ListOfferedSizes(int type) {
    const int ceaseFire = CurrentMap->CeasefireTimeout, treaty = CurrentMap->PeaceTreatyTimeout;
    switch (type) {
        case OfferCeaseFire:
            // The fourth length is four and a half times the first, in whole numbers: a timeout of
            // 100 gives 100, 200, 300, 450 and 600.
            return {ceaseFire, 2 * ceaseFire, 3 * ceaseFire, ceaseFire * 45 / 10, 6 * ceaseFire};
        case OfferPeaceTreaty:
            return {treaty, 2 * treaty, 4 * treaty};
        case OfferContributions:
            return {5, 10, 15, 20, 25};
        default:
            return {};
    }
}

// Whether they are one thing, whatever its value where that names nothing.
static bool IsSame(const OfferItem& item, const OfferItem& other) {
    switch (item.type) {
        case OfferHardware:
            return false;  // lots add up
        case OfferCooperationAgreement:
        case OfferTerritory:
        case OfferTechnology:
        case OfferWar:
            return item == other;
        default:
            // Only the type counts for the rest, so two cease-fires of different lengths are the
            // same thing.
            return item.type == other.type;
    }
}

static bool Holds(const OfferItemList& items, const OfferItem& item) {
    return std::ranges::any_of(items, [&](const OfferItem& other) { return IsSame(item, other); });
}

// Computer players also choose lengths between those that are listed.
static bool HasOfferedSize(const OfferItem& item) {
    // Hardware has no listed sizes, so without this line a lot of 0 would pass.
    if (item.type == OfferHardware) return UnpackCount(item.value) > 0;
    const std::vector<int> sizes = ListOfferedSizes(item.type);
    // A contribution of 7 passes because it lies between 5 and 25; 30 does not.
    return sizes.empty() || (item.value >= sizes.front() && item.value <= sizes.back());
}

// Which is how they are weighed.
static void AddWhatBothDo(const OfferItemList& from, OfferItemList& to) {
    // Copies mutual items into the other side's list unless one of the same kind is there, so the
    // second call in HoldToWhatIsOffered doesn't copy back what the first has added.
    for (const OfferItem& item : from)
        if (IsMutualOfferItem(item.type) && !Holds(to, item)) to.push_back(item);
}

// Rebuilds both lists without repeats, sizes outside the limits and technologies that their giver
// hasn't researched, then puts mutual items on both sides. The offer is changed in place.
void HoldToWhatIsOffered(DiplomaticOffer& offer) {
    // The scope must be open before the loop, as research is looked up in the world that is
    // current.
    const HeadWorldScope inHeadWorld;
    for (auto [items, giver] : {std::pair(&offer.Requests, offer.ReceivingSide), {&offer.Offers, offer.OfferingSide}}) {
        OfferItemList sound;
        for (const OfferItem& item : *items) {
            const Technology* technology = item.type == OfferTechnology ? FindOfferedTechnology(item.value) : nullptr;
            // A number that finds no technology isn't dropped here; IsOfferItemPossible refuses
            // it.
            const bool unknown = technology && !IsTechnologyResearched(*technology, giver);
            // The first of several like items stays, so a cease-fire of another length further
            // down is lost. Hardware lots are all kept, provided their count is above 0.
            if (!unknown && !Holds(sound, item) && HasOfferedSize(item)) sound.push_back(item);
        }
        *items = std::move(sound);
    }
    AddWhatBothDo(offer.Requests, offer.Offers);
    AddWhatBothDo(offer.Offers, offer.Requests);
}

// Mutual items stand in both lists after HoldToWhatIsOffered, so ApplyItem meets them once in each
// direction.
void ApplyOffer(const DiplomaticOffer& offer) {
    HeadWorldScope inHeadWorld;
    std::vector<std::pair<int, int>> territory;
    for (const OfferItem& item : offer.Requests) ApplyItem(item, offer.ReceivingSide, offer.OfferingSide, territory);
    for (const OfferItem& item : offer.Offers) ApplyItem(item, offer.OfferingSide, offer.ReceivingSide, territory);
    // One call covers the regions from both sides, and an offer without territory queues nothing.
    if (!territory.empty()) QueueRegionOwnerChanges(territory, false);
}
