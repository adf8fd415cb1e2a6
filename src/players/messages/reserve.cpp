/*
 * Adds units and missiles to a player's reserve and takes them out again, keeping what other
 * players know of it in step. ReserveChange covers both directions by the sign of its count, while
 * ReserveTaken is for a single piece. A unit that is taken on request goes through AwaitTakenUnit
 * first, and NoteTakenUnit can then keep the returning message from taking a second one.
 * Statistics, news and plans are touched outside the head world alone.
 */
#include "net/messages/reserve.h"

#include <algorithm>

#include "core/threads/world_slot.h"
#include "net/network_session.h"
#include "rules/missiles/missile_list.h"
#include "rules/missiles/missile_type.h"
#include "rules/missiles/values.h"
#include "rules/units/hosting.h"
#include "rules/units/unit_type.h"
#include "seams/leaders.h"
#include "seams/plans.h"
#include "state/awaited_answers.h"
#include "state/player.h"
#include "state/unit_type_list.h"
#include "state/units/unit.h"
#include "state/units/unit_class.h"
#include "state/units/unit_ids.h"
#include "state/world_events.h"
#include "state/world_state.h"

namespace {

// Others no longer know of what the player gave out. Gives who did.
PlayerSet ForgetInIntelligence(int owner, const UnitType* type, int count) {
    PlayerSet spies;
    for (int i = 0; i < PlayerCount; i++)
        if (RemoveUnitTypeCount(GetCurrentWorld()->players[i].SpyUnit[owner], type, count)) spies.Add(i);
    return spies;
}

void AddUnits(int player, UnitType& type, int count) {
    PlayerWorldState& state = GetCurrentWorld()->players[player];
    if (PlayerTable[player].AI || type.NoAutoDeploy)
        AddUnitTypeCount(state.AvailableUnits, &type, count);
    else
        AddUnitTypeCountAtCurrentTick(state.AvailableUnits, &type, count);  // they deploy themselves after a while
    if (InHeadWorld()) return;  // what follows belongs to no world, and counts once
    if (player == LocalPlayer) Happened.built(type.Name, type.Id);
    if (type.UnitClass == NavalClass && type.HostingSlotCount > 0)
        PlayerTable[player].Stats.achievementCount += static_cast<uint16_t>(count);
    // Satellites are not counted as flying here, so one that gives support to its own side still
    // asks for new plans.
    const bool flies = IsFlyingClass(type.UnitClass) && type.UnitClass != SatelliteClass;
    if (type.SupportType.own && !flies) RequestReplan(player);
}

// They are in the price of a unit that has come just before them.
bool ComeWithUnit(int player, const MissileType& type, int count) {
    return std::ranges::any_of(StateOf(player).AvailableUnits, [&](const UnitTypeCountNode& unit) {
        // The unit must have entered the reserve in this very tick and the number must match
        // exactly. If its price includes 4 missiles, a delivery of 4 counts as part of it and one
        // of 5 does not. So the unit has to be added before its missiles.
        return unit.tick == CurrentWorldTick() &&
               std::ranges::any_of(ListPaidMissiles(*unit.type, player), [&](const MissileLoadEntry& paid) {
                   return paid.type == &type && paid.Count == count;
               });
    });
}

void AddMissiles(int player, MissileType& type, int count) {
    AddMissilesToList(GetCurrentWorld()->players[player].AvailableMissiles, &type, count);
    if (InHeadWorld()) return;
    // Counts while the player has no megatons to his name, which Strike::CountExplosion ends with
    // his first nuclear explosion. A type with no heads still counts as 1.
    if (PlayerStats& stats = PlayerTable[player].Stats; stats.megatons <= 0)
        stats.achievementValue += std::max(1, static_cast<int>(GetProjectedValue(type, HeadsProperty, player)));
    if (player != LocalPlayer) return;
    Happened.built(type.Name, type.Id);
    if (!ComeWithUnit(player, type, count)) RequestRefillFromStockpile(count);
}

// One by one: a person's deliveries may stand here in other entries than where it was decided.
void TakeUnits(int player, const UnitType& type, int count) {
    UnitTypeCountList& reserve = GetCurrentWorld()->players[player].AvailableUnits;
    // Stops as soon as nothing is left to remove: with 3 in the reserve and 5 to take, it takes 3.
    for (int left = count; left > 0 && RemoveUnitTypeCount(reserve, &type, 1); left--) continue;
    ForgetInIntelligence(player, &type, count);
}

void TakeMissiles(int player, const MissileType& type, int count) {
    RemoveMissilesFromList(GetCurrentWorld()->players[player].AvailableMissiles, &type, count);
    ForgetInIntelligence(player, type.CompanionUnitType, count);
}

constexpr MessageKind ReserveKinds[] = {
    MessageRow<ReserveChange>("ID_RESERVE_CHANGE", AuthorityMessage),
    MessageRow<ReserveTaken>("ID_TAKE_RESERVE_UNIT", BlockingMessage),
};

}  // namespace

constexpr MessageFamily ReserveMessages = ReserveKinds;

// The first field that is set decides: a unit, then a unit type, else the missile type, which must
// then be there. A count of -2 takes two away, and the sign is turned because the Take functions
// expect a positive number.
void ReserveChange::Apply() {
    if (unit)
        unit->Withdrawn = true;
    else if (unitType && count > 0)
        AddUnits(player, *unitType, count);
    else if (unitType)
        TakeUnits(player, *unitType, -count);
    else if (count > 0)
        AddMissiles(player, *missileType, count);
    else
        TakeMissiles(player, *missileType, -count);
}

void ReserveChange::Answer(const MessageSender&) {
    // A change that names a unit is not carried out on request; it takes effect through Apply
    // alone.
    if (unit) return;
    Apply();
    Tell(*this);
}

void ReserveTaken::Apply() {
    // With taken set, the player has removed the unit on his own side already. If NoteTakenUnit
    // recognises it, removing another here would cost him two.
    if (taken && unitType && NoteTakenUnit(player, *unitType)) return;
    if (unitType)
        TakeUnits(player, *unitType, 1);
    else
        TakeMissiles(player, *missileType, 1);
}

void ReserveTaken::Answer(const MessageSender& sender) {
    if (!unitType) return;
    const bool held = RemoveUnitTypeCount(StateOf(player).AvailableUnits, unitType, 1);
    if (NetPeer* peer = FindPeerOfSlot(player)) {
        if (sender.remote) AddUnitTypeCount(peer->unitsToPlace, unitType, 1);
        // A unit that the reserve does not hold is not refused: it is noted as a credit of the
        // peer, and the message goes out all the same.
        if (!held) AddUnitTypeCount(peer->reserveCredits, unitType, 1);
    }
    ForgetInIntelligence(player, unitType, 1);
    Tell(*this);
}

void ChangeMissileReserve(int player, MissileType& type, int count) {
    // Changes the bare list, without the statistics and news of AddMissiles. ChangeUnitReserve
    // changes nothing by itself and leaves it to the message.
    if (!IsRequest()) AddMissilesToList(StateOf(player).AvailableMissiles, &type, count);
    TellOrAsk(ReserveChange{.player = player, .missileType = &type, .count = count});
}

void ChangeUnitReserve(int player, UnitType& type, int count) {
    TellOrAsk(ReserveChange{.player = player, .unitType = &type, .count = count});
}

PlayerSet RequestTakeReserveUnit(int player, UnitType& type, const GlobePoint* place) {
    // Done before the request, because AwaitTakenUnit is given the set of players who have just
    // lost their knowledge of the unit.
    const PlayerSet spies = ForgetInIntelligence(player, &type, 1);
    if (IsRequest()) AwaitTakenUnit(player, type, spies, place);
    TellOrAsk(ReserveTaken{.unitType = &type, .player = player, .taken = IsRequest()});
    return spies;
}
