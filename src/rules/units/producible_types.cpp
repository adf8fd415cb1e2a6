#include <unordered_map>

#include "rules/missiles/missile_type.h"
#include "rules/units/availability.h"
#include "state/player.h"
#include "state/units/questions.h"
#include "state/world_state.h"

// Which of the types that only other units can build have such a unit.

namespace {

// Who makes a type. Nobody goes through them in their order.
using Makers = std::unordered_map<const UnitType*, PlayerSet>;

void AddProducts(Makers& makers, const UnitType& producer, PlayerSet players) {
    for (const UnitTypeCountNode& node : producer.ProducesUnits)
        if (node.type) makers[node.type] |= players;
    for (const MissileLoadEntry& entry : producer.ProducesMissiles)
        if (entry.type && entry.type->CompanionUnitType) makers[entry.type->CompanionUnitType] |= players;
}

// Other threads may be asking meanwhile, so a flag that stays set is never cleared.
void SetFlags(UnitType& type, const Makers& makers, int half) {
    if (!type.ProducedByAnotherUnit) return;
    auto found = makers.find(&type);
    PlayerSet players = found == makers.end() ? PlayerSet() : found->second;
    for (int player = 0; player < MaxPlayers; player++) type.ProducibleFlags[half][player] = players.Has(player);
}

}  // namespace

void UpdateProducibleUnitTypes() {
    Makers makers;
    for (const UnitNode& node : GetCurrentWorld()->units) {
        if (node.unit->Owner < 0 || !IsOperational(*node.unit)) continue;
        AddProducts(makers, *node.unit->Type, PlayerSet(node.unit->Owner));
    }
    if (CityUnitType) AddProducts(makers, *CityUnitType, PlayerSet::Everybody);

    int half = CurrentWorldHalf();
    for (UnitType* type : UnitTypes()) SetFlags(*type, makers, half);
    for (MissileType* missile : MissileTypes())
        if (missile->CompanionUnitType) SetFlags(*missile->CompanionUnitType, makers, half);
}
