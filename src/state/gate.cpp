/*
 * Implements the gate with a single atomic number, which counts the shared holders or is -1 while
 * one exclusive holder is inside.
 */
#include "state/gate.h"

#include <atomic>

#include "core/clock.h"

namespace {
constexpr int Exclusive = -1;
std::atomic<int> Holders;  // how many are inside in shared mode
}  // namespace

bool EnterAIGateShared() {
    // A failed exchange loads the current count into holders, so the loop retries with it and
    // gives up only on reading Exclusive.
    for (int holders = Holders; holders != Exclusive;)
        if (Holders.compare_exchange_weak(holders, holders + 1)) return true;
    return false;
}

// Only after a successful entry: one decrement too many would turn 0 into -1, which reads as
// Exclusive.
void LeaveAIGateShared() { Holders--; }

AwaitedAIGate::AwaitedAIGate() {
    while (!EnterAIGateShared()) SleepForMilliseconds(1);
}

void EnterAIGateExclusive() {
    // A failed exchange overwrites nobody with the count found, hence the reset to 0 before the
    // next try.
    for (int nobody = 0; !Holders.compare_exchange_strong(nobody, Exclusive); nobody = 0) SleepForMilliseconds(2);
}

void LeaveAIGateExclusive() { Holders = 0; }
