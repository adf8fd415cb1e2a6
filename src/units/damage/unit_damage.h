#pragma once

#include <cstdint>
#include <vector>

#include "rules/units/lasting_effect.h"
#include "units/damage/explosion_hit.h"

struct ExplosionType;
struct Unit;

// ---- Explosions ----
// In the head world: whom the explosions of the unit or missile reach, and what is left of them. The target is whom the
// strike was aimed at, or null.
void ResolveExplosionDamage(Unit& exploding, Unit* target);
// While one lives, as when missiles have their steps, no unit on the map moves and no player learns anything about one:
// in large wars that makes explosions much quicker.
class UnitsStandStill {
  public:
    UnitsStandStill();
    ~UnitsStandStill();
    UnitsStandStill(const UnitsStandStill&) = delete;
    UnitsStandStill& operator=(const UnitsStandStill&) = delete;
};
// `hits`: whom each explosion of the missile reached. Without explosions the unit is just dead.
void Explode(Unit& unit, bool withExplosions, const std::vector<std::vector<ExplosionHit>>& hits, Unit* target);
void ResolveDirectHit(Unit& target, Unit& missile);
LastingExplosionEffect* AddLastingExplosionEffect(Unit& target, Unit* source, ExplosionType& type, int player);
void ApplyLastingDamage(Unit& unit, const LastingExplosionEffect& effect, float timeLeft, bool headWorld);
const LastingExplosionEffect* FindAffectingExplosion(const Unit& unit, const ExplosionType& type);
void CheckCarrierRetreat(Unit& unit);  // after damage that it survived
void PostLossNotices(const Unit& unit);
