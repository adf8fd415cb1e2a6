#pragma once

#include <atomic>
#include <stdexcept>
#include <string>

#include "core/event.h"

// What FatalError throws while a load is guarded. Whoever began the load catches it and shows what().
struct DataError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// Never returns: throws a DataError while the calling thread's loads are guarded; otherwise logs the message, saves a
// crash replay, stops the background threads and ends the program with code 3.
[[noreturn]] void FatalError(const char* format, ...) __attribute__((format(printf, 1, 2)));

// Logs the state of the heap and ends the program like a fatal error, also during a guarded load.
[[noreturn]] void OutOfMemory();
// From now on every `new` that fails leads there.
void WatchForOutOfMemory();

// Ends the program because its window was closed: every thread is stopped, the code is 3.
[[noreturn]] void ExitAfterDisplayClose();

// While one lives, FatalError throws on this thread. Guards nest; one made with false lifts the outer ones.
class GuardedLoad {
  public:
    explicit GuardedLoad(bool guarded = true);
    ~GuardedLoad();
    GuardedLoad(const GuardedLoad&) = delete;
    GuardedLoad& operator=(const GuardedLoad&) = delete;

  private:
    bool m_outer;
};
bool IsLoadGuarded();

// Writes a readable report with a stack trace, whose file name carries the text, into the user folder and goes on.
void WriteInfoDump(const char* text);

// Called by FatalError to save what led here as a replay; gives false when there is nothing to save.
using CrashReplayWriter = bool (*)(const char* path);
void SetCrashReplayWriter(CrashReplayWriter writer);

// Set as soon as the program ends by any road; long waits give up on it.
extern std::atomic<bool> ProgramExiting;
// What the player should know of a mistake in the data, once there is an interface. Main thread.
extern Event<const std::string&> MistakeFound;
// Set once the display, the fonts and the desktop exist: from then on errors can be shown in a popup.
extern std::atomic<bool> InterfaceReady;
