#include "session/interceptions.h"

#include <algorithm>
#include <unordered_map>

#include "core/threads/world_slot.h"
#include "rules/missiles/missile_type.h"
#include "rules/missiles/targeting.h"
#include "rules/missiles/values.h"
#include "rules/weapons/weapon_config.h"
#include "state/units/unit.h"
#include "state/units/unit_lookup.h"
#include "state/world_state.h"
#include "units/combat/firing.h"
#include "units/combat/weapon_choice.h"
#include "units/unit_queries.h"

namespace {

// Of the missiles that were seen to be launched, by UID: whether the local player fired interceptors at them. Those
// that came with a saved game may have been fired at before.
std::unordered_map<uint32_t, bool> FiredAt;

// Neither air defence is meant, though it hits some missiles that fly low, nor the beams of satellites.
bool IsInterceptorFor(const MissileType& weapon, const Unit& missile) {
    return CanHitMissiles(weapon) && !CanHitAirborne(weapon) && weapon.DrawStyle != MissileType::DrawLaser &&
           CanBeUsedAgainstType(weapon, missile.Type);
}

bool MayBeIntercepted(const Unit& missile) {
    return missile.MissileType->CanBeIntercepted > 0 &&
           std::ranges::any_of(MissileTypes(),
                               [&](const MissileType* weapon) { return IsInterceptorFor(*weapon, missile); });
}

// It stays where it ended until its strike is told.
const Unit* FindStriker(int attacker, const Unit& struck) {
    const Unit* nearest = nullptr;
    float nearestKm = 100;  // farther than any blast reaches
    for (const UnitNode& node : GetCurrentWorld()->missiles) {
        const Unit& missile = *node.unit;
        if (missile.Owner != attacker || !missile.CurrentOrder.empty() || !IsAlive(missile)) continue;
        const float km = DistanceKmToUnit(missile, &struck);
        if (km >= nearestKm) continue;
        nearestKm = km;
        nearest = &missile;
    }
    return nearest;
}

}  // namespace

void NoteLaunch(const Unit& missile, const Unit* target) {
    if (InHeadWorld()) return;
    if (missile.Owner == LocalPlayer) {
        if (target && target->MissileType && IsInterceptorFor(*missile.MissileType, *target))
            FiredAt[target->UID] = true;
        return;
    }
    if (!MayBeIntercepted(missile)) return;
    const Unit* carrier = missile.Host && missile.Host->MissileType ? missile.Host : nullptr;
    const auto before = carrier ? FiredAt.find(carrier->UID) : FiredAt.end();
    if (!carrier || before != FiredAt.end()) FiredAt[missile.UID] = carrier && before->second;
    std::erase_if(FiredAt, [](const auto& known) { return !FindUnitByUID(known.first); });
}

void ForgetLaunches() { FiredAt.clear(); }

DefenceGap FindDefenceGap(int attacker, const Unit& struck) {
    const Unit* missile = attacker == LocalPlayer ? nullptr : FindStriker(attacker, struck);
    if (!missile || !MayBeIntercepted(*missile)) return DefenceGap::Untold;
    const auto known = FiredAt.find(missile->UID);
    if (known != FiredAt.end() && known->second) return DefenceGap::Missed;
    DefenceGap gap = DefenceGap::OutOfReach;
    auto reaches = [&](const Unit& site, const MissileLoadEntry& weapon) {
        return IsInterceptorFor(*weapon.type, *missile) &&
               GetProjectedValue(*weapon.type, RangeProperty, &site) >= DistanceKmToUnit(site, &struck);
    };
    for (const UnitNode& node : GetCurrentWorld()->units) {
        const Unit& site = *node.unit;
        // One that the same strike has destroyed counts.
        if (site.Owner != LocalPlayer || !site.OnMap || site.Withdrawn || !site.ConfigUsed) continue;
        // What has never been loaded isn't among its missiles.
        for (const MissileLoadEntry& weapon : GetMissilesForUnit(*site.ConfigUsed, site))
            if (reaches(site, weapon)) gap = DefenceGap::NotReady;
        for (int i = 0; i < std::ssize(site.Missiles); i++)
            if (site.Missiles[size_t(i)].Count > 0 && reaches(site, site.Missiles[size_t(i)]) &&
                !IsReloading(site, i) && GetLongestActivationDelay(site) <= 0)
                return DefenceGap::Untold;
    }
    return gap == DefenceGap::NotReady && known == FiredAt.end() ? DefenceGap::Untold : gap;
}
