/*
 * Rebuilds, at most once per world tick, a table of a player's operational units that can carry
 * others themselves or through the types they host, with the attack radius of each such type.
 */
#include "ai/transport/reach.h"

#include "ai/plans/tools.h"
#include "rules/units/availability.h"
#include "rules/units/reach.h"
#include "rules/units/unit_type.h"
#include "units/unit_queries.h"

// Availability is tested for hosted types only; the type the search starts from is taken as it is.
static void CollectCarrierTypes(int player, UnitType& type, std::vector<UnitType*>& types) {
    if (type.CarrySlot >= 0) types.push_back(&type);
    for (UnitType* hosted : ListHostedTypes(type))
        if (IsAvailableToPlayer(*hosted, player)) CollectCarrierTypes(player, *hosted, types);
}

void UpdateCarrierReachTable(CarrierReachTable& table, int player) {
    if (table.BuiltTick == CurrentWorldTick()) return;
    table.BuiltTick = CurrentWorldTick();
    table.Entries.clear();
    for (Unit* unit : ListUnitsOf(player)) {
        if (unit->Type->Slave || !IsOperational(*unit)) continue;
        CarrierReachEntry entry;
        entry.Host = unit;
        CollectCarrierTypes(player, *unit->Type, entry.CarrierTypes);
        // Reaches runs parallel to CarrierTypes, index by index.
        for (const UnitType* type : entry.CarrierTypes)
            entry.Reaches.push_back(GetEffectiveAttackRadius(*type, player));
        if (!entry.CarrierTypes.empty()) table.Entries.push_back(std::move(entry));
    }
}
