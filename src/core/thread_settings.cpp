/*
 * Gives each thread its own settings object and recognises the main thread by its stored id.
 */
#include "core/thread_settings.h"

#include <thread>

namespace {

const std::thread::id MainThread = std::this_thread::get_id();  // static initialisation runs on it
thread_local ThreadLocalSettings Settings;

}  // namespace

ThreadLocalSettings& ThreadSettings() { return Settings; }

bool IsMainThread() { return std::this_thread::get_id() == MainThread; }
