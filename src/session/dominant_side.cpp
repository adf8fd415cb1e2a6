/*
 * Finds which players' attackers hold a point against its defenders, as a mask with one bit per
 * player. Distances are divided by each unit's occupation radius, so a large unit reaches further.
 * An attacker counts if it is relatively closer than the closest defender and within its own
 * radius.
 */
#include <algorithm>
#include <array>

#include "players/player.h"
#include "rules/unit_type.h"
#include "session/placement.h"
#include "units/unit.h"
#include "units/unit_queries.h"

int32_t GetDominantSideAt(const GlobePoint& point, const std::vector<Unit*>& defenders,
                          const std::vector<Unit*>& attackers, bool wantAll) {
    // Below 1 within the unit's radius.
    auto relativeDistance = [&](const Unit& unit) {
        const float radius = unit.Type->OccupationRadius;
        // A unit without a radius gets 1, which can't beat the starting value of `held`.
        return radius > 0 ? DistanceKmToLocation(unit, point) / radius : 1;
    };
    float held = 1;
    for (const Unit* defender : defenders) held = std::min(held, relativeDistance(*defender));
    std::array<float, MaxPlayers> strength{};
    for (const Unit* attacker : attackers)
        if (attacker->Owner >= 0 && attacker->Owner < MaxPlayers && relativeDistance(*attacker) < held)
            strength[attacker->Owner] += attacker->power;
    int32_t all = 0;
    for (int player = 0; player < MaxPlayers; player++) all |= int32_t(strength[player] > 0) << player;
    // Equal strengths go to the lowest player number, since max_element returns the first.
    const auto strongest = std::ranges::max_element(strength);
    return wantAll || !all ? all : 1 << (strongest - strength.begin());
}
