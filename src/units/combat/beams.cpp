#include "units/combat/beams.h"

#include <algorithm>

#include "core/random.h"
#include "effects/effect_steps.h"
#include "effects/live_explosions.h"
#include "net/messages/explosions.h"
#include "rules/explosions/explosion_type.h"
#include "rules/missiles/targeting.h"
#include "rules/missiles/values.h"
#include "seams/scripts.h"
#include "state/explosion.h"
#include "state/map/city.h"
#include "state/units/unit_lookup.h"
#include "state/world_state.h"
#include "units/damage/city_strikes.h"
#include "units/damage/unit_damage.h"
#include "units/tick/outlook.h"
#include "units/tick/step_tools.h"
#include "units/unit_queries.h"

// Weapons that don't fly: the beam stands for some ticks, and on its last one it hits or misses.

float GetBeamWidth(const MissileType& type) { return type.DrawScale * 0.25f * 0.125f; }

void AddBeam(MissileType& type, Unit& host, Unit* target, const GlobePoint& point) {
    Beam beam;
    beam.step = type.DrawSteps;
    beam.cycles = type.DrawCycles;
    beam.target = target;
    beam.host = &host;
    beam.targetPoint = point;
    beam.missileType = &type;
    beam.width = GetBeamWidth(type);
    GetCurrentWorld()->beams.push_front(beam);
}

Beam CopyBeam(const Beam& source) {
    Beam copy = source;
    if (source.host) copy.host = FindUnitByUID(source.host->UID);
    if (source.target) copy.target = FindUnitByUID(source.target->UID);
    return copy;
}

static double HitTarget(const Beam& beam, const ExplosionType& explosion, float draw, float chance) {
    Unit& target = *beam.target;
    const MissileType& type = *beam.missileType;
    if (target.City && beam.host) {
        const float radius = GetCityRadius(GetPopulationScale(target.City->Population.head));
        const float distance = radius * (chance > 0 ? draw / chance : draw);
        const DamageProfile profile = GetDamageProfile(explosion, &target, beam.host, distance, radius);
        return ApplyPopulationLoss(*target.City, explosion.MinCasualties, profile.fullFraction, profile.fullDamage,
                                   profile.ringFraction, profile.ringDamage);
    }
    target.power -= beam.host ? GetExplosionDamage(type, *beam.host, &target, explosion) : 1;
    if (target.power > 0) {
        CheckCarrierRetreat(target);
    } else {
        NoteLeaver(target);
        target.DestroyedByThisUnit = beam.host;
        target.DestroyedByThisMissileType = beam.missileType;
    }
    return target.power;
}

static void Strike(const Beam& beam) {
    Unit* target = beam.target;
    if (!InHeadWorld() || !beam.host || !target || !IsOperational(*target)) return;
    const MissileType& type = *beam.missileType;
    const float draw = RandomUnitFloat();
    const float chance = GetValueAgainstTarget(type, PrecisionProperty, *beam.host, target, false);
    if (chance < draw) return;
    const Unit& carrier = GetTopCarrier(*beam.host);
    const int32_t lightGroup = &carrier == beam.host ? 0 : int32_t(carrier.UID);
    for (ExplosionType* explosionType : type.Explosions) {
        if (!explosionType) continue;
        const std::vector<ExplosionHit> hits{{target, HitTarget(beam, *explosionType, draw, chance)}};
        const GlobePoint& place = target->Position;
        Explosion& explosion =
            *CreateExplosion(lightGroup, place.mapX, place.mapY, place.height, explosionType, SpaceVariant);
        explosion.visibleTo.Add(beam.host->Owner);
        AddExplosionViewers(explosion, target);
        const int owner = beam.host->Owner;
        if (GetProjectedValue(*explosionType, LastingEffectProperty, owner) > 0 &&
            (target->Owner != owner || explosionType->Collateral))
            AddLastingExplosionEffect(*target, beam.host, *explosionType, owner);
        constexpr int64_t remembered = 8000;
        if (explosionType->Kilotons > 0 || explosionType->PollutionSize > 0 || explosionType->TriggerResponse)
            target->AttackedByNukeCutoffTime = int32_t(CurrentWorldTick() + remembered);
        PostExplodedEvents(carrier, beam.missileType, explosion);
        SendExplosionResult(*beam.host, explosion, hits, target, true);
    }
}

// True when the beam has ended.
static bool StepBeam(Beam& beam) {
    if (beam.step <= 1 && beam.cycles <= 1) {
        Strike(beam);
        return true;
    }
    if (beam.step > 1) {
        beam.step--;
    } else {
        beam.cycles--;
        beam.step = beam.missileType->DrawSteps;
    }
    return false;
}

void UpdateBeams() { GetCurrentWorld()->beams.remove_if(StepBeam); }
