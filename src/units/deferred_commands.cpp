/*
 * Holds unit commands back in two queues and runs them later. One is shared between threads under
 * deferredLock; its commands are taken out player by player and handed to RunDeferredUnitCommands.
 * The other, tickCommands, has no lock; ApplyQueuedUnitCommands empties it into GiveOrder and then
 * flushes notifications. The per-thread flag only tells callers whether to defer: adding a command
 * doesn't check it.
 */
#include "units/deferred_commands.h"

#include <mutex>

#include "core/threads/world_slot.h"
#include "net/messages/unit_orders.h"
#include "net/messages/unit_settings.h"
#include "net/messages/unit_states.h"
#include "net/messages/unit_supply.h"
#include "state/map/city.h"
#include "state/map/map_struct.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/orders/new_orders.h"
#include "units/tick/reactions.h"
#include "units/traversal.h"

namespace {

thread_local bool defersCommands = false;
std::mutex deferredLock;
std::list<DeferredUnitCommand> deferredCommands;  // oldest first

struct TickCommand {
    Unit* unit;
    OrderList orders;
};
std::list<TickCommand> tickCommands;  // the simulation's own

void Run(DeferredUnitCommand& command) {
    Unit& unit = *command.unit;
    bool flag = command.flag;
    switch (command.code) {
        case DeferredUnitCommand::GiveOrders:
            return GiveOrder(unit, command.orders, flag);
        case DeferredUnitCommand::Cancel:
            return CancelOrders(unit, flag);
        case DeferredUnitCommand::RemoveOrders:
            return RequestOrderRemoval(unit, command.kind);
        case DeferredUnitCommand::RequestOrders:
            return RequestUnitOrder(unit, command.orders, flag);
        case DeferredUnitCommand::RefillStorage:
            return RequestRefillStorage(unit);
        case DeferredUnitCommand::Refill:
            return RequestRefill(unit, flag, false);
        case DeferredUnitCommand::ChangeWeaponConfig:
            return RequestUnitWeaponConfig(unit, command.hostedType, command.config);
        case DeferredUnitCommand::ChangePatrols:
            return RequestPatrolEnabled(unit, command.flag);
        // Here flag carries a player number, not a yes or no, so the bool copy above won't do. The
        // orders must hold at least one entry, whose point is used.
        case DeferredUnitCommand::ChangeKnownPosition:
            return RequestKnownPosition(unit, command.flag, command.orders.front().point);
    }
}

}  // namespace

void DeferUnitCommands(bool defer) { defersCommands = defer; }
bool DefersUnitCommands() { return defersCommands; }

void AddDeferredCommand(DeferredUnitCommand command) {
    std::lock_guard hold(deferredLock);
    deferredCommands.push_back(std::move(command));
}

std::list<DeferredUnitCommand> TakeDeferredCommands(int player) {
    std::list<DeferredUnitCommand> taken;
    std::lock_guard hold(deferredLock);
    for (auto command = deferredCommands.begin(); command != deferredCommands.end();) {
        // Splicing moves the node into the other list, so its successor must be fetched first or
        // the loop would carry on there. The player's commands keep their order.
        auto next = std::next(command);
        int owner = command->code == DeferredUnitCommand::ChangeKnownPosition ? command->flag : command->unit->Owner;
        if (owner == player) taken.splice(taken.end(), deferredCommands, command);
        command = next;
    }
    return taken;
}

void RunDeferredUnitCommands(std::list<DeferredUnitCommand> commands) {
    for (DeferredUnitCommand& command : commands) Run(command);
}

void ClearDeferredCommands(int player) {
    // TakeDeferredCommands locks for itself and the mutex isn't recursive, so this must come
    // before the lock below. A negative player clears everybody's commands.
    if (player >= 0) return void(TakeDeferredCommands(player));
    std::lock_guard hold(deferredLock);
    deferredCommands.clear();
}

void StampDeferredUnits(int slot, int64_t stamp) {
    std::lock_guard hold(deferredLock);
    for (const DeferredUnitCommand& command : deferredCommands) {
        StampUnitAndHostChain(*command.unit, slot, stamp);
        // Orders can name units besides the receiver, so target and subject are stamped too, each
        // with its chain of hosts.
        for (const UnitOrder& order : command.orders)
            for (const Unit* named : {order.target, order.subject})
                if (named) StampUnitAndHostChain(*named, slot, stamp);
    }
}

void ClearTickUnitCommands() { tickCommands.clear(); }

void AppendTickUnitCommand(Unit& unit, OrderList orders) { tickCommands.push_back({&unit, std::move(orders)}); }

std::vector<Unit*> ListQueuedBoardTargets(const Unit& unit) {
    std::vector<Unit*> targets;
    // Looks only at the first order of each queued command; a target queued twice is listed twice.
    for (const auto& [receiver, orders] : tickCommands)
        if (receiver == &unit && !orders.empty() && orders.front().kind == otBoard && orders.front().target)
            targets.push_back(orders.front().target);
    return targets;
}

void ApplyQueuedUnitCommands() {
    if (tickCommands.empty()) return;
    // The queue is emptied before the first order is given, so commands appended while GiveOrder
    // runs wait in the new list for the next call and don't disturb this loop.
    for (TickCommand& command : std::exchange(tickCommands, {})) GiveOrder(*command.unit, command.orders, false);

    auto flush = [](Unit* unit) {
        if (unit && unit->NotifyFlags) FlushNotifications(*unit);
    };
    WorldState& world = *GetCurrentWorld();
    for (const UnitNode& node : world.units) flush(node.unit);
    for (const UnitNode& node : world.missiles) flush(node.unit);
    // Of each city, only the unit of this world's half is flushed.
    if (CurrentMap)
        for (const auto& city : CurrentMap->Cities) flush(city->CityUnit[world.Half()]);
}
