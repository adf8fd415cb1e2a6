#include <algorithm>
#include <cmath>

#include "rules/missiles/values.h"
#include "rules/units/availability.h"
#include "rules/units/values.h"
#include "state/units/unit.h"
#include "units/combat/weapon_ranges.h"
#include "units/movement/reach.h"
#include "units/unit_queries.h"

Unit* ChooseBestAttacker(const Unit* target, const std::vector<Unit*>& candidates, bool checkReach,
                         bool checkEngageRange) {
    Unit* best = nullptr;
    float bestScore = 0;
    for (Unit* candidate : candidates) {
        if (!IsAvailableToPlayer(*candidate->Type, candidate->Owner) || (candidate->State & CalledBack)) continue;
        if (checkReach) {
            float distance = DistanceKmToUnit(*candidate, target);
            if (checkEngageRange && distance > candidate->Type->MaxAutoEngageRange) continue;
            if (!CanReachAndReturnWithExtra(*candidate, distance)) continue;
        }
        float firepower = EstimateFirepowerWithGuests(*candidate, target, candidate->Hosted, true, false);
        float score = CompareFirepower(firepower, *candidate, target, true);
        bool faster = best && GetSpeed(*candidate) > GetSpeed(*best);
        if (best && (score < bestScore || (score == bestScore && !faster))) continue;
        best = candidate;
        bestScore = score;
    }
    return best;
}

float EstimateTimeToStrike(const Unit& unit, const Unit& target, const MissileType& missile, float range, float delay) {
    const UnitType& type = *unit.Type;
    float speed = GetSpeedForUnit(type, unit), turn = GetTurnSpeedForUnit(type, unit) * TickTime;
    float distance = DistanceKmToUnit(unit, &target), approach = 0;
    if (distance > range && speed > 0) {
        float angle = std::fabs(GetSignedHeadingAngleTo(unit, target.Position.vector));
        for (; turn > 0 && angle > turn && distance > range; approach += TickTime) {
            angle -= turn;
            distance -= std::cos(angle) * speed * TickTime;
        }
        if (distance > range) {
            approach += (distance - range) / speed;
            distance = range;
        }
    }
    float missileSpeed = GetValueForUnitAgainstUnit(missile, SpeedProperty, unit, &target);
    return std::max(delay, approach) + (missileSpeed > 0 ? distance / missileSpeed : 0);
}

// The way of the first on one kind of steps, of the second on the other.
static std::pair<float, float> GetTicksOfBoth(const Unit& unit, const Unit& other, const Route& route) {
    auto ticks = [](const Unit& mover, float angle) {
        float speed = GetSpeed(mover);
        return speed > 0 ? angle * 400 * KmPerRadian / speed : 0;
    };
    constexpr int ownLeg = 2, othersLeg = 0;
    std::pair<float, float> sums{0, 0};
    for (const RouteStep& step : route.steps) {
        if (step.tag == ownLeg) sums.first += ticks(unit, step.arc.angle);
        if (step.tag == othersLeg) sums.second += ticks(other, step.arc.angle);
    }
    return sums;
}

int32_t EstimateRendezvousTicks(const Unit& unit, const Unit& other, const Route& route) {
    auto [own, others] = GetTicksOfBoth(unit, other, route);
    return int32_t(std::lround(std::max(own, others)));
}

int32_t EstimateFlightTicks(const Unit& unit, const Unit& other, const Route& route) {
    return int32_t(std::lround(GetTicksOfBoth(unit, other, route).second));
}

int32_t EstimateRouteTicks(const Unit& unit, const Unit& other, const Route& route) {
    auto [own, others] = GetTicksOfBoth(unit, other, route);
    return int32_t(std::lround(own + others));
}

float GetSpreadOffset(int32_t place, int32_t count, float width) {
    if (count % 2) {
        if (place == 0) return 0;
        place--;
        count--;
    }
    float offset = width - float(place / 2) * (2 * width / float(count));
    return place % 2 ? -offset : offset;
}
