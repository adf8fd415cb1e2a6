#include "core/threads/thread_settings.h"

#include <thread>

namespace {

const std::thread::id MainThread = std::this_thread::get_id();  // static initialisation runs on it

}  // namespace

constinit thread_local ThreadLocalSettings TheThreadSettings;

bool IsMainThread() { return std::this_thread::get_id() == MainThread; }
