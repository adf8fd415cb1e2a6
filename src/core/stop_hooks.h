#pragma once

#include <functional>

// Background work that has to end before the program may. Whoever starts a thread adds how to stop it; when the program
// ends without a shut-down, the hooks run in this order.
enum class StopOrder {
    HandOver,  // first of all, nobody may wait for the main thread any more
    Sound,
    TextureStreaming,
    Effects,
    WarPlans,
    Territory,
    PathWorkers,
    Tasks,
};

// A hook of the same name takes the place of the old one. It may run on any thread, also on the one that it stops: then
// it doesn't wait.
void AddStopHook(StopOrder order, const char* name, std::function<void()> stop);
// Each hook runs once, whatever the others do.
void RunStopHooks();
