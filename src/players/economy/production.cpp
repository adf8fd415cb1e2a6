/*
 * Spends production points on the construction queue from the front, passing on to the next item
 * what a finished one leaves over. Finished items leave the queue in whichever world runs this,
 * but only the head world checks whether they can still be produced, delivers them and notifies
 * the player. It sends the queue once at the end if something has left it.
 */
#include "players/economy/production.h"

#include <atomic>

#include "core/files/file.h"
#include "core/memory/bit_stream.h"
#include "core/text/parser.h"
#include "core/text/text.h"
#include "core/threads/world_slot.h"
#include "net/senders.h"
#include "rules/construction_items.h"
#include "rules/missiles/values.h"
#include "rules/units/availability.h"
#include "rules/units/hosting.h"
#include "rules/units/pictures.h"
#include "seams/leaders.h"
#include "seams/plans.h"
#include "seams/scripts.h"
#include "state/player.h"
#include "state/units/unit_ids.h"
#include "state/world_state.h"

namespace {

// Numbers of the event log's texts.
enum ProductionEvent {
    UnitProducedEvent = 2112,
    MissileProducedEvent = 2140,
    AircraftProducedEvent = 2154,
};

constexpr int UrgentPriority = 255;  // of the queue's first item, until something is finished

// Pays part of the price and follows a price that has fallen meanwhile, keeping the share still
// owed. With 60 of 100 left, 10 points make it 50, and a new price of 80 turns that into 40 of 80.
// A higher price changes nothing.
void SpendOn(ConstructionItem& item, float points, int player) {
    item.remainingCost -= points;
    float cost = GetPresentCost(item, player);
    if (cost <= 0 || cost >= item.totalCost) return;
    item.remainingCost *= cost / item.totalCost;
    item.totalCost = cost;
}

// Where another unit has to produce it, that unit may be gone.
bool CanStillBeProduced(const ConstructionItem& item, int player) {
    const UnitType& type = item.unitType ? *item.unitType : *item.missileType->CompanionUnitType;
    return !type.ProducedByAnotherUnit || CanBeBuilt(type, player);
}

void DeliverUnit(UnitType& type, int player, PlayerWorldState& state) {
    // The current tick is noted only for a human player's type without NoAutoDeploy.
    bool isAI = PlayerTable[player].AI;
    if (isAI || type.NoAutoDeploy)
        AddUnitTypeCount(state.AvailableUnits, &type, 1);
    else
        AddUnitTypeCountAtCurrentTick(state.AvailableUnits, &type, 1);
    Tell(ReserveChange{.player = player, .unitType = &type, .count = 1});
    // Behind it the missiles in its price, which it takes out of the stock when it is placed.
    for (const MissileLoadEntry& paid : ListPaidMissiles(type, player))
        ChangeMissileReserve(player, *paid.type, paid.Count);
    PostBuiltEvent(player, type);
    if (!isAI)
        SendEventNotifyType(player, type.UnitClass == AirborneClass ? AircraftProducedEvent : UnitProducedEvent, &type,
                            0);
}

void DeliverMissile(MissileType& type, int player) {
    ChangeMissileReserve(player, type, 1);
    if (type.CompanionUnitType) PostBuiltEvent(player, *type.CompanionUnitType);
    if (!PlayerTable[player].AI) SendEventNotifyType(player, MissileProducedEvent, type.CompanionUnitType, 0);
}

// Uses the same event number as TellOfEmptyQueue; here the type says what was dropped, there it is
// null.
void TellOfDropped(const ConstructionItem& item, int player) {
    UnitType* type = item.unitType ? item.unitType : item.missileType->CompanionUnitType;
    if (!PlayerTable[player].AI) SendEventNotifyType(player, QueueEmptyEvent, type, 0);
}

// Unless somebody orders more by himself.
void TellOfEmptyQueue(const ConstructionItem& last, int player) {
    if (PlayerTable[player].AI) return;
    // After a unit the automatic producers count, after a missile the automatic refill.
    if (last.unitType ? PlayerHasAutoProductionUnit(player) : PlayerHasAutoRefillUnit(player)) return;
    SendEventNotifyType(player, QueueEmptyEvent, nullptr, 0);
}

}  // namespace

void RunConstructionQueue(int player, float points) {
    WorldState& world = *GetCurrentWorld();
    PlayerWorldState& state = world.players[player];
    ConstructionQueue& queue = state.Construction;
    bool changed = false;
    // An item on hold also stops everything behind it. With 10 points, an item that lacks 4 is
    // finished and the next one gets 6.
    while (!queue.empty() && points > 0 && !queue.front().hold) {
        ConstructionItem& item = queue.front();
        const bool possible = !world.isHead || CanStillBeProduced(item, player);
        if (possible && points < item.remainingCost) {
            SpendOn(item, points, player);
            break;
        }
        // Copied first, as pop_front ends the life of what item refers to.
        const ConstructionItem finished = item;
        queue.pop_front();
        changed = true;
        if (state.ConstructionQueueItemPriority == UrgentPriority) state.ConstructionQueueItemPriority = 0;
        // A dropped item costs nothing, so all the points go on to the next.
        if (possible) points -= finished.remainingCost;
        if (!world.isHead) continue;
        if (!possible)
            TellOfDropped(finished, player);
        else if (finished.unitType)
            DeliverUnit(*finished.unitType, player, state);
        else if (finished.missileType)
            DeliverMissile(*finished.missileType, player);
        if (queue.empty()) TellOfEmptyQueue(finished, player);
    }
    // Progress alone sends nothing; the message goes out only when an item has left the queue.
    if (!changed || !world.isHead) return;
    NoteConstructionDone(player);
    SendConstructionQueue(player, queue, false, false);  // with what the next item has got
}
