#pragma once

#include "rules/units/availability.h"
#include "rules/units/unit_type.h"

// Units that carry units, and units that build units.
enum HostRequirement { MobileHost = 1, AirborneHost = 2, ShipHost = 4, SubwaterHost = 8 };

uint8_t GetHostedTypeOrdinal(const UnitType& type, const UnitType* hosted);  // from 1; 0 when it isn't hosted
UnitType* GetNthHostedType(const UnitType& type, uint8_t n);
UnitType* FindHostFor(UnitType& type, int player, const UnitType& guest);  // itself or something that it hosts
bool CanHostThroughChain(const UnitType& type, const UnitType* guest, int player, int requirements);
bool HostsTypeNested(const UnitType& type, const UnitType& guest);
bool CanCarryType(const UnitType& type, const UnitType& guest);
bool ProducesUnitType(const UnitType& type, const UnitType& produced);
float GetTotalProductionCost(const UnitType& type, int player);  // -1: the base cost
float GetCostWithoutMissiles(const UnitType& type, int player);  // for who gets it alone
MissileList ListPaidMissiles(const UnitType& type, int player);  // those that this cost is also for
float GetDoubledProductionCost(const UnitType& type, int player);
int32_t GetTotalHangarCapacity(const UnitType& type);
void ComputeHostsReportedType(UnitType& type);
int RemoveHostingSlot(UnitType& type, int slot);  // gives how many are left

// Hosted types that launch, without the cargo in the hangar.
template <class Visit>
void ForEachHosted(const UnitType& type, int player, Visit&& visit) {
    for (int slot = 0; slot < type.HostingSlotCount; slot++)
        if (slot != type.CarrySlot)
            for (const UnitTypeCountNode& node : type.HostingLists[slot])
                if (IsAvailableToPlayer(*node.type, player)) visit(node, slot);
}
