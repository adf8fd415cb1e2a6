#pragma once

#include <cstdint>
#include <list>
#include <vector>

#include "state/units/order.h"

struct Unit;
struct UnitType;
struct WeaponConfig;

// A command that waits.
struct DeferredUnitCommand {
    enum Code {
        GiveOrders,
        Cancel,
        RemoveOrders,
        RequestOrders,
        RefillStorage,
        Refill,
        ChangeWeaponConfig,
        ChangePatrols,
        ChangeKnownPosition,
    };

    Unit* unit = nullptr;
    OrderList orders;  // to give, or one with the known position
    Code code = GiveOrders;
    OrderKind kind = otNone;  // to remove
    uint8_t flag = 0;         // what the command's function takes; of a known position the player
    UnitType* hostedType = nullptr;
    WeaponConfig* config = nullptr;
};

// The calling thread's commands wait from now on. Computer players think on such a thread.
void DeferUnitCommands(bool defer);
bool DefersUnitCommands();
void AddDeferredCommand(DeferredUnitCommand command);
// Takes a player's commands out of the queue, in the order in which they came.
std::list<DeferredUnitCommand> TakeDeferredCommands(int player);
void RunDeferredUnitCommands(std::list<DeferredUnitCommand> commands);
void ClearDeferredCommands(int player = -1);       // -1: of all
void StampDeferredUnits(int slot, int64_t stamp);  // what the commands name

// Orders that the simulation gives while it steps units wait for the end of the list of units.
void AppendTickUnitCommand(Unit& unit, OrderList orders);
std::vector<Unit*> ListQueuedBoardTargets(const Unit& unit);
void ApplyQueuedUnitCommands();
void ClearTickUnitCommands();  // with the head world
