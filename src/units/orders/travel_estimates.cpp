/*
 * Picks who should strike a target, and estimates how long strikes and shared journeys take.
 * ChooseBestAttacker ranks candidates, and EstimateTimeToStrike steps through the approach of one
 * unit. The three tick estimates for a route share GetTicksOfBoth, which has MeasureWayOverShore
 * split a route with a landing into sea and land parts; they differ in how they combine the two
 * times.
 */
#include <algorithm>
#include <cmath>

#include "rules/missiles/values.h"
#include "rules/units/availability.h"
#include "rules/units/values.h"
#include "state/units/unit.h"
#include "units/combat/weapon_ranges.h"
#include "units/movement/reach.h"
#include "units/tick/step_tools.h"
#include "units/unit_queries.h"

Unit* ChooseBestAttacker(const Unit* target, const std::vector<Unit*>& candidates, bool checkReach,
                         bool checkEngageRange) {
    Unit* best = nullptr;
    float bestScore = 0;
    for (Unit* candidate : candidates) {
        if (!IsAvailableToPlayer(*candidate->Type, candidate->Owner) || (candidate->State & CalledBack)) continue;
        // The engagement range matters solely when reach is checked too, as both tests need the
        // distance.
        if (checkReach) {
            float distance = DistanceKmToUnit(*candidate, target);
            if (checkEngageRange && distance > candidate->Type->MaxAutoEngageRange) continue;
            if (!CanReachAndReturnWithExtra(*candidate, distance)) continue;
        }
        float firepower = EstimateFirepowerWithGuests(*candidate, target, candidate->Hosted, true, false);
        float score = CompareFirepower(firepower, *candidate, target, true);
        bool faster = best && GetSpeed(*candidate) > GetSpeed(*best);
        // At equal scores the faster candidate wins; if the speeds are equal too, the earlier one
        // in the list stays. Without a usable candidate the result is null.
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
        // Turning takes one tick per step and the unit moves meanwhile: while it still faces away
        // the cosine is negative and the distance grows.
        for (; turn > 0 && angle > turn && distance > range; approach += TickTime) {
            angle -= turn;
            distance -= std::cos(angle) * speed * TickTime;
        }
        if (distance > range) {
            approach += (distance - range) / speed;
            distance = range;
        }
    }
    float missileSpeed = GetProjectedValue(missile, SpeedProperty, unit, &target);
    // Waiting and approaching overlap, so the longer one counts. At distance 300 with range 100,
    // speed 10, a head-on course, delay 5 and missile speed 50 this gives max(5, 20) + 100 / 50 =
    // 22.
    return std::max(delay, approach) + (missileSpeed > 0 ? distance / missileSpeed : 0);
}

enum { WaterLeg = 0, LandingLeg = 1, LandLeg = 2 };  // the tags of a route's steps

WayOverShore MeasureWayOverShore(const Route& route) {
    WayOverShore way;
    Vec3 water = route.start.vector, land = water;
    for (const RouteStep& step : route.steps) {
        if (step.tag == WaterLeg) water = step.arc.end;
        if (step.tag == LandingLeg)
            land = AngularDistance(step.arc.start, water) > AngularDistance(step.arc.end, water) ? step.arc.start
                                                                                                 : step.arc.end;
        if (step.tag == LandLeg) way.ashore += step.arc.angle;
    }
    const float reach = GetMapSettings().BOARD_TOLERANCE * RadiansPerKm;
    for (const RouteStep& step : route.steps) {
        if (step.tag != WaterLeg) continue;
        if (AngularDistance(step.arc.end, land) > reach) {
            way.atSea += step.arc.angle;
            continue;
        }
        // Halves the arc towards the first point within reach of the landing, to 1/1024 of its
        // length. If reach begins at 0.7, then 0.5 is outside, 0.75 inside, 0.625 outside, and so
        // on.
        float before = 0, reached = 1;
        for (int halving = 0; halving < 10; halving++) {
            const float middle = (before + reached) / 2;
            (AngularDistance(step.arc.PointAt(middle), land) > reach ? before : reached) = middle;
        }
        way.atSea += reached * step.arc.angle;
        break;
    }
    return way;
}

// What each has to do of the way. One over a shore is shared by the ship and those whom it puts ashore or fetches.
static std::pair<float, float> GetTicksOfBoth(const Unit& unit, const Unit& other, const Route& route) {
    auto ticks = [](const Unit& mover, float angle) {
        float speed = GetMarchSpeed(mover);
        return speed > 0 ? angle * 400 * KmPerRadian / speed : 0;
    };
    // Without a landing the other covers the whole route and the unit stays.
    if (std::ranges::count(route.steps, LandingLeg, &RouteStep::tag) == 0) return {0, ticks(other, route.total)};
    const auto [atSea, ashore] = MeasureWayOverShore(route);
    const bool isShip = IsShipClass(unit.Type->UnitClass);
    return {ticks(unit, isShip ? atSea : ashore), ticks(other, isShip ? ashore : atSea)};
}

// Both move at the same time, so the slower decides: 300 and 500 ticks give 500, where
// EstimateRouteTicks gives 800.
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

// Fills places in pairs from the outside in: width 60 and count 4 give 60, -60, 30, -30. An odd
// count puts place 0 in the middle and spreads the rest as an even count; for count 1 the early
// return also avoids a division by zero.
float GetSpreadOffset(int32_t place, int32_t count, float width) {
    if (count % 2) {
        if (place == 0) return 0;
        place--;
        count--;
    }
    float offset = width - float(place / 2) * (2 * width / float(count));
    return place % 2 ? -offset : offset;
}
