/*
 * Tells whether a missile's current order aims at a human player who sees it, judged first by the
 * target's owner, then by whose land the point lies in.
 */
#include "session/threats.h"

#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/units/unit.h"

bool MissileThreatensVisibleHuman(const Unit& missile) {
    if (missile.CurrentOrder.empty()) return false;
    const UnitOrder& order = missile.CurrentOrder.front();
    auto isThreatened = [&](int player) {
        return player >= 0 && player < PlayerCount && !PlayerTable[player].AI && missile.Visibility[player].vis;
    };
    if (order.target && isThreatened(order.target->Owner)) return true;
    return isThreatened(GetTerritoryOwnerAt(order.point.mapX, order.point.mapY));
}
