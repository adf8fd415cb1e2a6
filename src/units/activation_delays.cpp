/*
 * Fills a new unit's delay list from its type and finds the longest wait in it. Entries are told
 * apart by key and by kind, and only the activation kind is touched here.
 */
#include <algorithm>

#include "rules/units/unit_type.h"
#include "state/missile_list.h"
#include "state/player_kind.h"
#include "state/units/unit.h"
#include "units/combat/firing.h"

// What a new unit can't use at once: its weapons, the aircraft aboard, its sensors.

// Of two delays of the same thing the longer one counts.
static void AddActivationDelay(WeaponDelayList& delays, int32_t key, float time) {
    // Zero or less means usable at once and needs no entry.
    if (time <= 0) return;
    auto same = std::ranges::find_if(
        delays, [&](const WeaponDelay& delay) { return delay.key == key && delay.O == WeaponDelay::Activation; });
    if (same != delays.end())
        same->time = std::max(same->time, time);
    else
        delays.insert(delays.begin(), {key, time, WeaponDelay::Activation});
}

void StartActivationDelays(Unit& unit) {
    const UnitType& type = *unit.Type;
    for (size_t i = 0; i < unit.Missiles.size(); i++) {
        // The multiplier applies to the weapon's own time, not to the fixed part: 0.5 * 10 + 3 =
        // 8, which a modifier of 2 then makes 16.
        float time = type.WeaponsActivationDelayMult * unit.Missiles[i].Time + type.WeaponsActivationDelay;
        AddActivationDelay(unit.Delays, WeaponDelay::WeaponKey(int(i)), time * GlobalMissileLaunchDelayModifier);
    }
    for (int slot = 0; slot < type.HostingSlotCount; slot++)
        AddActivationDelay(unit.Delays, WeaponDelay::HostingKey(slot),
                           type.OnDeployLaunchHostedDelay * GlobalMissileLaunchDelayModifier);
    // Only for players that aren't the computer, and without the global launch modifier.
    if (!IsComputerPlayer(unit.Owner))
        AddActivationDelay(unit.Delays, WeaponDelay::SensorsKey, type.SensorsActivationDelay);
}

// Gives 0 when nothing is waiting.
float GetLongestActivationDelay(const Unit& unit) {
    float longest = 0;
    for (const WeaponDelay& delay : unit.Delays)
        if (delay.O == WeaponDelay::Activation) longest = std::max(longest, delay.time);
    return longest;
}
