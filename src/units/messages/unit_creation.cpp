/*
 * Brings new units, groups and units from the reserve into the players' worlds by messages. A
 * Request function either acts at once or asks; Answer then decides in the head world, makes the
 * change and tells it, and Apply repeats it where the telling arrives. A unit read from a telling
 * waits in PendingCreatedUnits until Apply takes it out or DropNewUnit frees it. A new unit that a
 * remote player asks for is tested twice, by MayCreate while the message is read and by MayAppear
 * in Answer. One refused in Answer is freed, and counted back into its owner's AvailableUnits
 * unless a reserve credit was used for it.
 */
#include "net/messages/unit_creation.h"

#include <algorithm>
#include <ranges>

#include "core/threads/world_slot.h"
#include "net/messages/reserve.h"
#include "net/network_session.h"
#include "rules/units/availability.h"
#include "rules/units/unit_type.h"
#include "rules/units/values.h"
#include "seams/scripts.h"
#include "seams/units.h"
#include "state/count_limits.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/unit_type_list.h"
#include "state/units/dummy_units.h"
#include "state/units/queued_units.h"
#include "state/units/unit.h"
#include "state/units/unit_group.h"
#include "state/units/unit_lookup.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "units/combat/firing.h"
#include "units/hosting/hosting.h"
#include "units/hosting/supply.h"
#include "units/orders/new_orders.h"
#include "units/placement.h"
#include "units/ranges/rings.h"
#include "units/unit_forms.h"
#include "units/unit_group.h"
#include "units/unit_life.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"
#include "units/unit_removal.h"
#include "units/units_on_map.h"

// Filled by ReadNewUnit with units from tellings, not from requests. Apply leaves them in;
// DropNewUnit takes a unit out before freeing it, so that no entry points at freed memory.
std::vector<Unit*> RecentlyCreatedUnits;
// Set by UnitGroupComes::Answer before reserve credits are looked at, so it may be a unit that is
// then held back.
Unit* LastCreatedGroupLeader = nullptr;

namespace {

void EnterWorld(Unit& unit) {
    StartActivationDelays(unit);
    AddUnitToWorldList(unit);
}

// A guest passes EnterWorld by: it gets no StartActivationDelays and no AddUnitToWorldList here,
// which is why HashUnit is called for it separately.
void BoardAsBuilt(Unit& host, Unit& unit) {
    constexpr int BoardingAsBuilt = 3;
    SetHost(unit, &host);
    EnterHost(host, unit, InHeadWorld(), BoardingAsBuilt);
    HashUnit(*GetCurrentWorld(), &unit);
}

// ---- Requests of other players' programs ----

// The player took the unit from a reserve that had none left: it doesn't appear.
bool UseReserveCredit(const Unit& unit) {
    // A true result spends one credit, so this is no mere test: put each unit to it once. The
    // Answer methods ask either through ReturnToReserve or after MayAppear, not both. Without a
    // peer in the owner's slot there is no credit.
    NetPeer* peer = FindPeerOfSlot(unit.Owner);
    return peer && RemoveUnitTypeCount(peer->reserveCredits, unit.Type, 1);
}

// Excess guests go before the descent, so the recursion visits those that stay, down to guests of
// guests.
void KeepToHangarRoom(Unit& unit) {
    DismissExcessGuests(unit);
    for (const HostedEntry& guest : unit.Hosted) KeepToHangarRoom(*guest.unit);
}

// Another player's program places what it has taken from the reserve, with what the hangars hold.
bool MayCreate(Unit& unit, const MessageSender& sender) {
    if (!sender.remote) return true;
    if (unit.Owner != sender.slot || unit.MissileType) return false;
    if (!IsUnitVector(unit.HeadingNormal) || !IsUnitVector(unit.SatelliteTraverseVector)) return false;
    const auto isOwn = [&](const Unit* held) { return held->Owner == sender.slot; };
    // Held back units wait in DummyUnits without passing through EnterWorld, so they need a limit
    // of their own beside that of the world.
    if (GetCurrentWorld()->units.size() >= MostUnits || std::ranges::count_if(DummyUnits.head, isOwn) >= MostHeldBack)
        return false;
    NetPeer* peer = FindPeerOfSlot(sender.slot);
    // The last test that can refuse, since it also takes the type out of unitsToPlace: a unit
    // turned down above leaves that count as it was.
    if (!peer || !RemoveUnitTypeCount(peer->unitsToPlace, unit.Type, 1)) return false;
    KeepToHangarRoom(unit);
    OrderList orders = std::exchange(unit.CurrentOrder, {});  // none has begun yet
    HoldToRules(unit, orders);
    unit.CurrentOrder = std::move(orders);
    const float usual = GetElevation(*unit.Type, unit.Owner);
    const float lowest = unit.Type->UnitClass == SatelliteClass ? GetMinElevation(*unit.Type, unit.Owner) : 0;
    // The usual elevation may be below 0, and clamp needs its bounds in order. For a type that is
    // no satellite, a usual height of 10 allows 0 to 10, so 25 becomes 10; a usual height of -2
    // allows -2 to 0, so 3 becomes 0.
    unit.Position.height = std::clamp(unit.Position.height, std::min(lowest, usual), std::max(lowest, usual));
    return true;
}

bool MayAppearAt(const UnitType& type, const GlobePoint& place, int player) {
    if (type.UnitClass == SatelliteClass) return true;
    const int landlord = GetTerritoryOwnerAt(place.mapX, place.mapY);
    // The territory's owner is handed to the search for a dominant enemy, so both tests judge the
    // same place for the same player.
    return MayHaveBeenPlacedAt(type, place, player) && !GetDominantEnemyAt(place.mapX, place.mapY, player, landlord);
}

// What the panel hasn't offered a player his program doesn't get.
bool MayAppear(const Unit& unit, const Unit* host, const MessageSender& sender) {
    // For a local sender a place on the map isn't tested at all and a host gets the three-argument
    // check. A remote one must pass MayAppearAt, or have a host that may also draw on the reserve.
    if (!sender.remote) return !host || CanHostUnit(*host, unit, true);
    return host ? CanHostUnit(*host, unit) && MayDrawOnReserve(*host)
                : MayAppearAt(*unit.Type, unit.Position, unit.Owner);
}

void ReturnToReserve(Unit& unit, const MessageSender& sender) {
    // With a credit the reserve gave nothing for this unit, so nothing goes back. Otherwise one is
    // added here and told to the others, so that their counts agree.
    if (!UseReserveCredit(unit)) {
        AddUnitTypeCountAtCurrentTick(StateOf(unit.Owner).AvailableUnits, unit.Type, 1);
        Tell(ReserveChange{.player = unit.Owner, .unitType = unit.Type, .count = 1});
    }
    NoteRefusal(ID_CREATE_UNIT, sender);
    // The pointer is dead from here on; callers must return or take it out of their lists.
    FreeUnit(&unit);
}

void HoldBack(Unit& unit) { DummyUnits.head.push_back(&unit); }

// ---- Units in messages ----

// A request makes the unit, if its sender may have it. One that has happened makes a copy, which waits.
Unit* ReadNewUnit(MessageForm& form, Unit* leader) {
    const MessageSender* requester = form.Requester();
    // A request is read as of the reader's present tick, a telling as of the tick in its stamp.
    Unit* unit = ReadUnitMessageBits(form.Stream(), requester ? CurrentWorldTick() : TickOfKey(form.Stamp()), leader);
    // Valid comes first, so a broken message doesn't use up an entry of unitsToPlace in MayCreate.
    if (requester && unit && !(form.Valid() && MayCreate(*unit, *requester))) FreeUnit(std::exchange(unit, nullptr));
    unit = ResolveDummyUnit(unit);
    if (!unit || requester) return unit;
    PendingCreatedUnits.Add(unit, form.Stamp());
    RecentlyCreatedUnits.push_back(unit);
    return unit;
}

void ExchangeNewUnit(MessageForm& form, Unit*& unit, Unit* leader) {
    if (form.Writing()) return WriteMessageBits(*unit, form.Stream());
    unit = ReadNewUnit(form, leader);
    // A null unit makes the whole message invalid, and the Form methods then drop whatever else
    // was read.
    form.Require(unit);
}

// A message that turns out useless leaves no unit behind.
void DropNewUnit(Unit*& unit) {
    if (!unit) return;
    PendingCreatedUnits.Remove(unit);
    std::erase(RecentlyCreatedUnits, unit);
    FreeUnit(std::exchange(unit, nullptr));
}

void FindSpeakerOfNewUnit(MessageForm& form) {
    // The owner is looked up from the read position without building a unit, so Form must call
    // this exactly where the unit's record begins: after `counted` in UnitComes, at the start in
    // UnitGroupComes.
    form.SpeaksFor(ReadMessageOwner(form.Stream(), form.Stream().ReadPosition()));
}

// ---- What others make of it ----

bool IsLocal(const Unit& unit) { return unit.Owner >= 0 && unit.Owner == LocalPlayer; }

void TellDeployed(Unit& unit, bool script) {
    Happened.unitDeployed(unit);
    if (script) PostUnitEvent(unit.Owner, ScriptEventUnitDeployed, unit);
}

// What the player has placed is selected, with the formation that it joined.
void ShowNewUnit(Unit& unit, bool regroup) {
    if (!unit.Selected) return;
    if (!IsLocal(unit)) {
        unit.Selected = false;
        return;
    }
    // The groups are rebuilt before the event, so whoever hears it finds the formation in place.
    if (regroup) RebuildUnitGroups(LocalPlayer);
    Happened.ownUnitPlaced(unit, regroup);
}

constexpr MessageKind UnitCreationKinds[] = {
    MessageRow<UnitComes>("ID_CREATE_UNIT", BlockingMessage),
    MessageRow<UnitGroupComes>("ID_CREATE_UNIT_GROUP", BlockingMessage),
    MessageRow<UnitDeploys>("ID_UNIT_DEPLOY"),
};

}  // namespace

constexpr MessageFamily UnitCreationMessages = UnitCreationKinds;

// ---- One unit ----

void UnitComes::Form(MessageForm& form) {
    form(counted);
    if (form.Glances()) return FindSpeakerOfNewUnit(form);
    ExchangeNewUnit(form, unit, nullptr);
    // A UID of 0 stands for no host.
    uint32_t uid = GetUnitUIDOrZero(host);
    form(uid);
    if (form.Writing()) return;
    if (uid) host = FindMessageUnit(uid, Id);
    // In a telling, a host that can't be found fails the message and drops the unit. A request
    // goes on with a null host, and Answer then tests the place instead.
    form.Require(host || !uid || form.Requester());  // whose host is gone it appears by itself
    if (!form.Valid()) DropNewUnit(unit);
}

void UnitComes::Apply() {
    if (counted && unit->Owner >= 0) {
        PendingRequestCounters& counters = PlayerTable[unit->Owner].WarPlanCounters;
        // Takes back what RequestCreate added. Apply also runs in programs that haven't asked,
        // where 0 - 1 would give -1; max keeps the count at 0.
        counters.PendingCreates = std::max(0, counters.PendingCreates - 1);
        counters.PendingAge = 0;
    }
    PendingCreatedUnits.Remove(unit);
    EquipNewUnit(*unit);
    if (host) {
        BoardAsBuilt(*host, *unit);
        // The counterpart of AddUnitTypeCount in RequestCreate. A guest then leaves early: no
        // unitCreated, no range displays and no selection.
        RemoveUnitTypeCount(host->PendingHostedRequests, unit->Type, 1);
        return;
    }
    Happened.unitCreated(*unit);
    if (!unit->RangeDisplays) RebuildRangeDisplays(*unit);
    EnterWorld(*unit);
    ShowNewUnit(*unit, !unit->CurrentOrder.empty() && unit->CurrentOrder.front().kind == otFollow);
}

// The others are told first.
static void CreateInHeadWorld(Unit& unit, Unit* host, bool counted) {
    Tell(UnitComes{counted, &unit, host});
    if (headWorld) TellDeployed(unit, true);
    EquipNewUnit(unit);
    host ? BoardAsBuilt(*host, unit) : EnterWorld(unit);
}

void UnitComes::Answer(const MessageSender& sender) {
    // A remote player can't board another owner's unit. The request isn't refused for that: with
    // the host dropped, the unit must pass MayAppear as one placed on the map.
    if (host && sender.remote && host->Owner != unit->Owner) host = nullptr;
    if (!MayAppear(*unit, host, sender)) return ReturnToReserve(*unit, sender);
    UseReserveCredit(*unit) ? HoldBack(*unit) : CreateInHeadWorld(*unit, host, counted);
}

void RequestCreate(Unit& unit, Unit* host, bool counted) {
    if (!IsRequest()) return CreateInHeadWorld(unit, host, counted);
    if (host) AddUnitTypeCount(host->PendingHostedRequests, unit.Type, 1);
    if (counted && LocalPlayer >= 0) {
        PlayerTable[LocalPlayer].WarPlanCounters.PendingCreates++;
        PlayerTable[LocalPlayer].WarPlanCounters.PendingAge = 0;
    }
    // Lets ShowNewUnit select the unit when it comes back as created.
    unit.Selected = true;
    Ask(UnitComes{counted, &unit, host});
}

// ---- A unit with others that follow it ----

void UnitGroupComes::Form(MessageForm& form) {
    if (form.Glances()) return FindSpeakerOfNewUnit(form);
    ExchangeNewUnit(form, unit, nullptr);
    // The leader has to be read first, as each companion is read with it.
    form.Several<uint16_t>(companions, [&](Unit*& companion) { ExchangeNewUnit(form, companion, unit); });
    // One bad unit spoils the group. DropNewUnit passes over null entries, so units that couldn't
    // be read do no harm here.
    if (form.Valid()) return;
    DropNewUnit(unit);
    for (Unit*& companion : companions) DropNewUnit(companion);
}

void UnitGroupComes::Apply() {
    auto enter = [](Unit& unit) {
        PendingCreatedUnits.Remove(&unit);
        EquipNewUnit(unit);
        EnterWorld(unit);
        Happened.unitCreated(unit);
    };
    enter(*unit);
    for (Unit* companion : companions) {
        enter(*companion);
        companion->Selected = false;  // unless the first one is shown, and they with it
    }
    ShowNewUnit(*unit, !companions.empty());
}

static void TellGroup(Unit& leader, const std::vector<Unit*>& companions) {
    Tell(UnitGroupComes{&leader, companions});
    if (!headWorld) return;
    TellDeployed(leader, true);
    // The script event goes out for the leader and the first companion; unitDeployed is raised for
    // every one.
    for (Unit* companion : companions) TellDeployed(*companion, companion == companions.front());
}

void UnitGroupComes::Answer(const MessageSender& sender) {
    std::vector<Unit*> units = std::move(companions);
    // The leader stays at the front from here on, which the refusal below and
    // LastCreatedGroupLeader rely on.
    units.insert(units.begin(), unit);
    if (!MayAppear(*unit, nullptr, sender)) {
        // Backwards, so that the leader is freed after those that follow it.
        for (Unit* refused : units | std::views::reverse)
            ReturnToReserve(*refused, sender);  // they follow the first one
        return;
    }
    std::erase_if(units, [&](Unit* placed) {
        if (MayAppear(*placed, nullptr, sender)) return false;
        // This frees the unit, so the true that follows must take its pointer out of the list.
        ReturnToReserve(*placed, sender);
        return true;
    });
    LastCreatedGroupLeader = units.front();
    for (Unit*& placed : units) {
        // Credits go by type and in list order: with one credit and three units of that type, the
        // first is held back and the other two enter.
        if (UseReserveCredit(*placed)) {
            HoldBack(*placed);
            placed = nullptr;
        } else {
            EquipNewUnit(*placed);
            EnterWorld(*placed);
        }
    }
    std::erase(units, nullptr);
    // If the leader was held back, the next one leads the message: of A, B and C without A, B goes
    // out with C as companion.
    if (!units.empty()) TellGroup(*units.front(), {units.begin() + 1, units.end()});
}

void RequestCreateGroup(Unit& leader, const std::vector<Unit*>& companions) {
    auto prepare = [](Unit& unit) {
        // A request changes nothing in the world yet. Otherwise all units are equipped and entered
        // before TellGroup sends them.
        if (IsRequest()) {
            unit.Selected = true;
            return;
        }
        EquipNewUnit(unit);
        EnterWorld(unit);
    };
    prepare(leader);
    for (Unit* companion : companions) prepare(*companion);
    if (IsRequest())
        Ask(UnitGroupComes{&leader, companions});
    else
        TellGroup(leader, companions);
}

// ---- Back on the map ----

static bool IsInReserve(const Unit& unit) {
    // An ownerless unit has no player state to look in. PutOnMap takes the unit out of this list,
    // so a second deployment of the same unit does nothing.
    return unit.Owner >= 0 && std::ranges::count(StateOf(unit.Owner).DisassembledUnits, &unit);
}

static void PutOnMap(const UnitDeploys& change) {
    Unit& unit = *change.unit;
    unit.OnMap = true;
    unit.Withdrawn = false;
    unit.Position = change.place;
    unit.HeadingNormal = change.heading;
    unit.TargetHeadingNormal = change.targetHeading;
    // After Position is set and before EnterWorld, so nothing works with what was cached for the
    // old place.
    ResetPlaceCache(unit);
    EnterWorld(unit);
    std::erase(StateOf(unit.Owner).DisassembledUnits, &unit);
}

void UnitDeploys::Apply() {
    if (!IsInReserve(*unit)) return;
    PutOnMap(*this);
    if (IsLocal(*unit))
        Happened.ownUnitDeployed(*unit);
    else
        unit->Selected = false;
}

bool UnitDeploys::Allows(int player) const {
    // PutOnMap copies these three into the unit unchanged, so they are tested here.
    for (const Vec3& direction : {place.vector, heading, targetHeading})
        if (!IsUnitVector(direction)) return false;
    return MayAppearAt(*unit->Type, place, player);
}

void UnitDeploys::Answer(const MessageSender&) {
    if (!IsInReserve(*unit)) return;
    PutOnMap(*this);
    Tell(*this);
}

void RequestDeploy(Unit& unit) {
    // The place and headings are the unit's present ones: set them before calling this.
    TellOrAsk(UnitDeploys{&unit, unit.Position, unit.HeadingNormal, unit.TargetHeadingNormal});
}
