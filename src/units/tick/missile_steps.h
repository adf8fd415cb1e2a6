#pragma once

#include <cstddef>

struct Unit;

// One tick of all missiles in the head world.
//
// Most missiles only fly on. In a large war they do so before all others have their steps, side by side, while no unit
// moves. What becomes of one then mustn't depend on those in front of it in the list: so whoever looks at others in
// the course of the steps says it first, and the flights that might come out differently are taken back. Those missiles
// fly when it is their turn.
void StepMissiles(float dt);

// Before the missile is looked at by another one, or hurt.
void TakeBackFlight(const Unit& missile);
// A unit was hit: that may change the flights that it started or is the target of.
void TakeBackFlightsAfterHit(const Unit& unit);

inline size_t ManyMissiles = 1000;           // so many are worth it
constexpr float FarthestFlightAheadKm = 10;  // in a tick: who flies further waits for his turn
