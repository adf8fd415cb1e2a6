/*
 * Ages the explosion effects on a unit by dt, deals their doses when a dose tick comes and drops
 * those whose time has run out.
 */
#include "units/damage/unit_damage.h"
#include "units/tick/step_tools.h"
#include "units/tick/unit_tick.h"

void ApplyLastingExplosionEffects(Unit& unit, float dt) {
    constexpr int64_t dosePeriod = 60;
    if (unit.AffectedByExplosion.list.empty()) return;  // nobody but the thread that steps the world changes the list
    std::lock_guard guard(unit.AffectedByExplosion.lock);
    auto& effects = unit.AffectedByExplosion.list;
    bool isDose = IsWorldTick(dosePeriod, 0);
    for (LastingExplosionEffect& effect : effects) {
        // The dose comes before the time is taken off, so an effect that ends in this step still
        // gives its last one.
        if (isDose && effect.lastingDamage != 0) ApplyLastingDamage(unit, effect, effect.value);
        effect.value -= dt;
    }
    erase_if(effects, [&](const LastingExplosionEffect& effect) {
        const bool isOver = effect.value <= 0;
        if (isOver && unit.ContactSchedule && RefersTo(*unit.Type, effect.type))
            unit.ContactSchedule->RescanRequested = true;
        return isOver;
    });
}
