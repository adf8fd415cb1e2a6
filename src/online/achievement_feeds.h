#pragma once

#include <cstdint>

struct ExplosionType;
struct Unit;

// What happens in the reference world, as far as the local player's achievements count it.

void CountTickForAchievements();
void CountUnitStepForAchievements(const Unit& unit);
void CountDefconForAchievements(int player, int level);
void CountCaptureForAchievements(const Unit& cityUnit);

void CountShotForAchievements(const Unit& missile, const Unit* target);
void CountLaunchForAchievements(const Unit& launcher, const Unit& missile,
                                int warheads);  // of one that costs something

// The host whose own achievements count what it launches, or null.
const Unit* FindCreditedHost(const Unit& exploding);

// An explosion of a player; `credit` is the id of the unit that gets the credit, or 0.
struct AchievementStrike {
    int attacker;
    const ExplosionType* type;
    uint32_t credit;

    void CountExplosion(bool pollutedAlready, int landOwner) const;
    void CountCasualties(const Unit& cityUnit, int killed) const;
    void CountKill(const Unit& victim) const;
};
// Also of those that an explosion takes long after it.
void CountDeadForAchievements(int attacker, const ExplosionType* type, int dead);
