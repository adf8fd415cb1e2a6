#include <unordered_map>

#include "rules/missiles/missile_type.h"
#include "rules/units/availability.h"
#include "state/player.h"
#include "state/units/questions.h"
#include "state/world_state.h"

// Which of the types that only other units can build have such a unit.

namespace {

// Player masks. Nobody goes through them in their order.
using Makers = std::unordered_map<const UnitType*, uint32_t>;

void AddProducts(Makers& makers, const UnitType& producer, uint32_t players) {
    for (const UnitTypeCountNode& node : producer.ProducesUnits)
        if (node.type) makers[node.type] |= players;
    for (const MissileLoadEntry& entry : producer.ProducesMissiles)
        if (entry.type && entry.type->CompanionUnitType) makers[entry.type->CompanionUnitType] |= players;
}

// Other threads may be asking meanwhile, so a flag that stays set is never cleared.
void SetFlags(UnitType& type, const Makers& makers, int half) {
    if (!type.ProducedByAnotherUnit) return;
    auto found = makers.find(&type);
    uint32_t players = found == makers.end() ? 0 : found->second;
    for (int player = 0; player < MaxPlayers; player++) type.ProducibleFlags[half][player] = players >> player & 1;
}

}  // namespace

void UpdateProducibleUnitTypes() {
    Makers makers;
    for (const UnitNode& node : GetCurrentWorld()->units) {
        if (node.unit->Owner < 0 || !IsOperational(*node.unit)) continue;
        AddProducts(makers, *node.unit->Type, 1u << node.unit->Owner);
    }
    constexpr uint32_t Everybody = (1u << MaxPlayers) - 1;
    if (CityUnitType) AddProducts(makers, *CityUnitType, Everybody);

    int half = CurrentWorldHalf();
    for (UnitType* type : UnitTypes()) SetFlags(*type, makers, half);
    for (MissileType* missile : MissileTypes())
        if (missile->CompanionUnitType) SetFlags(*missile->CompanionUnitType, makers, half);
}
