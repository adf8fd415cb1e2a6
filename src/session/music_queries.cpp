#include "session/music_queries.h"

#include <algorithm>

#include "rules/explosions/explosion_type.h"
#include "rules/missiles/missile_type.h"
#include "rules/missiles/values.h"
#include "rules/units/unit_type.h"
#include "state/explosion.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/sieges/siege.h"
#include "units/unit_place.h"

static bool IsIntruderThatConcernsLocalPlayer(const Unit& unit) {
    if (!CanOccupy(*unit.Type) || unit.Owner < 0) return false;
    const int land = GetTerritoryOwner(unit);
    return land < PlayerCount && !IsAlliedWith(unit.Owner, land) &&
           (unit.Owner == LocalPlayer || IsAlliedWith(LocalPlayer, land));
}

bool IsWarNearLocalPlayer() {
    return referenceWorld && CurrentMap && LocalPlayer >= 0 &&
           std::ranges::any_of(referenceWorld->units,
                               [](const UnitNode& node) { return IsIntruderThatConcernsLocalPlayer(*node.unit); });
}

bool IsStrikeUnderWay() {
    if (!referenceWorld) return false;
    return std::ranges::any_of(referenceWorld->missiles,
                               [](const UnitNode& node) {
                                   const Unit& missile = *node.unit;
                                   return missile.MissileType && !missile.CurrentOrder.empty() &&
                                          HasTriggerResponseExplosion(*missile.MissileType) &&
                                          GetTotalKilotons(*missile.MissileType, missile.Owner) >= 1;
                               }) ||
           std::ranges::any_of(referenceWorld->blasts, [](const Explosion& explosion) {
               return explosion.type->TriggerResponse && explosion.type->Kilotons > 0;
           });
}
