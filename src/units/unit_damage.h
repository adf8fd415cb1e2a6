#pragma once

#include <cstdint>
#include <vector>

#include "rules/lasting_effect.h"

struct ExplosionType;
struct Unit;

// ---- Explosions ----
void ResolveExplosionDamage(Unit& exploding, bool withExplosions);
// `hits`: by explosion of the missile, whom it reached. Without explosions the unit is just dead.
void Explode(Unit& unit, bool withExplosions, const std::vector<std::vector<Unit*>>& hits, Unit* attacker);
void ResolveDirectHit(Unit& target, Unit& missile);
LastingExplosionEffect* AddLastingExplosionEffect(Unit& target, Unit* source, ExplosionType& type, int player);
void ApplyLastingDamage(Unit& unit, const LastingExplosionEffect& effect, float timeLeft, bool headWorld);
const LastingExplosionEffect* FindAffectingExplosion(const Unit& unit, const ExplosionType& type);
void CheckCarrierRetreat(Unit& unit);  // after damage that it survived
void PostLossNotices(const Unit& unit);
void PostEventForUnitAndGuests(const Unit& unit);
