#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "state/units/explosion_hit.h"
#include "state/units/lasting_effect.h"

struct ExplosionType;
struct Unit;

// ---- Explosions ----
// In the head world: whom the explosions of the unit or missile reach, and what is left of them. The target is whom the
// strike was aimed at, or null.
void ResolveExplosionDamage(Unit& exploding, Unit* target);
// Lives while missiles have their steps, in the order of their list: no unit on the map moves then, no missile but by
// its own step or its flight ahead, and no player learns anything about one. In large wars that makes explosions much
// quicker.
class UnitsStandStill {
  public:
    UnitsStandStill();
    ~UnitsStandStill();
    UnitsStandStill(const UnitsStandStill&) = delete;
    UnitsStandStill& operator=(const UnitsStandStill&) = delete;
    void NoteStep(const Unit& missile);  // after each
    void PassOver() { m_steps++; }       // instead, for one that had flown ahead

    // Explosions look at everybody as soon as there is one. Where there will be some it can be done beforehand, by
    // several threads: at each missile, and at the units in so many parts as the beginning gives.
    size_t BeginLook(const std::vector<Unit*>& missiles);
    void LookAtMissile(size_t place);
    void LookAtUnits(size_t part);
    void EndLook();

  private:
    size_t m_steps = 0;
};
// `hits`: whom each explosion of the missile reached. Without explosions the unit is just dead.
void Explode(Unit& unit, bool withExplosions, const std::vector<std::vector<ExplosionHit>>& hits, Unit* target);
void ResolveDirectHit(Unit& target, Unit& missile);
LastingExplosionEffect* AddLastingExplosionEffect(Unit& target, Unit* source, ExplosionType& type, int player);
void ApplyLastingDamage(Unit& unit, const LastingExplosionEffect& effect, float timeLeft);
const LastingExplosionEffect* FindAffectingExplosion(const Unit& unit, const ExplosionType& type);
void CheckCarrierRetreat(Unit& unit);  // after damage that it survived
void PostLossNotices(const Unit& unit);
