/*
 * Turns the flags gathered in a unit's step into messages and hands a taken unit to its besieger.
 * FlushNotifications goes from the message that covers most to the narrower ones, and a change of
 * owner comes last.
 */
#include <utility>

#include "net/messages/events.h"
#include "net/messages/sieges.h"
#include "net/messages/unit_orders.h"
#include "net/messages/unit_states.h"
#include "state/player_kind.h"
#include "state/units/unit.h"
#include "units/sieges/siege.h"
#include "units/tick/reactions.h"
#include "units/unit_removal.h"

// The other worlds learn what a unit's step has changed.

static void NotifyHuman(int player, int text, Unit& unit, int winner) {
    if (IsHuman(player)) SendEventNotify(player, text, unit.Position.mapX, unit.Position.mapY, &unit, &unit, winner);
}

static void HandOverUnit(Unit& unit) {
    constexpr int lostNotice = 2169, takenNotice = 2170;
    // Negative if nobody besieges the unit; then, or if the winner already owns it, nothing
    // happens.
    int winner = FirstPlayerOfMask(GetBesiegerMask(unit, false));
    if (winner < 0 || winner == unit.Owner) return;
    // Both notices go out before ChangeOwner, while unit.Owner still names the loser.
    NotifyHuman(unit.Owner, lostNotice, unit, winner);
    NotifyHuman(winner, takenNotice, unit, winner);
    unit.KillFlags |= ChangesHands;
    ChangeOwner(unit, winner, nullptr);
}

void FlushNotifications(Unit& unit) {
    // Cleared before anything is sent, so flags raised during the handover stay for the next
    // flush.
    int32_t flags = std::exchange(unit.NotifyFlags, 0);
    if (flags & (NotifyOrders | NotifyRoute)) {
        Tell(UnitPathAndOrders{&unit});
        // With NotifyRoute and NotifyLastAttacked both set, only the path and orders are sent.
        flags &= ~(NotifyLastAttacked | NotifyRouteAlone);
    }
    if (flags & NotifyRouteAlone) SendUnitPath(unit);
    if (flags & NotifyDelays) Tell(UnitDelays{&unit, unit.Delays});
    if (flags & NotifyLastAttacked) Tell(LastAttackers{&unit, unit.LastAttacked});
    if (flags & NotifySiege) Tell(BesiegedSince{&unit, unit.BesiegedSince});
    if (flags & NotifyCityTaken) Tell(FurtherChange{.kind = FurtherChange::CityTaken, .unit = &unit});
    if (flags & NotifyUnitTaken) HandOverUnit(unit);
}
