/*
 * Keeps named functions that end background work in one sorted map and runs them one after
 * another. The map sorts by StopOrder and then by name, and a single mutex guards it, so threads
 * may add hooks at the same time.
 */
#include "core/stop_hooks.h"

#include <exception>
#include <map>
#include <mutex>
#include <string>
#include <utility>

#include "core/log.h"

namespace {
std::mutex lock;
std::map<std::pair<StopOrder, std::string>, std::function<void()>>& Hooks() {
    static auto* hooks = new std::map<std::pair<StopOrder, std::string>, std::function<void()>>;  // outlives statics
    return *hooks;
}
}  // namespace

void AddStopHook(StopOrder order, const char* name, std::function<void()> stop) {
    std::lock_guard guard(lock);
    Hooks()[{order, name}] = std::move(stop);
}

void RunStopHooks() {
    for (;;) {
        std::pair<std::pair<StopOrder, std::string>, std::function<void()>> next;
        {
            // The mutex is held only while a hook is taken out, so a running hook may call
            // AddStopHook without a deadlock.
            std::lock_guard guard(lock);
            auto first = Hooks().begin();
            if (first == Hooks().end()) return;
            next = {first->first, std::move(first->second)};
            Hooks().erase(first);
        }
        try {
            next.second();
        } catch (const std::exception& error) {
            LogWarning("Stopping %s: %s\n", next.first.second.c_str(), error.what());
        }
    }
}
