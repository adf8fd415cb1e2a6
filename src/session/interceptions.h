#pragma once

#include <cstdint>

struct Unit;

// Why the local player's interceptors haven't stopped a missile. Of several strikes that are told together the last
// one of these counts.
enum class DefenceGap : uint8_t { Untold, OutOfReach, NotReady, Missed };

void NoteLaunch(const Unit& missile, const Unit* target);
void ForgetLaunches();  // as worlds open
// Asked while a strike of that player hits the unit. Untold unless interceptors can be fired at what he struck with.
DefenceGap FindDefenceGap(int attacker, const Unit& struck);
