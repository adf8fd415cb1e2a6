/*
 * Ends the program after a fatal error, a lack of memory or a closed window. These roads meet in
 * BeginEnding, which lets one thread through and starts a watchdog; then the stop hooks run and
 * _Exit leaves without running static destructors. A flag for each thread turns FatalError into an
 * exception while a load is guarded.
 */
#include "core/failure.h"

#include <cstdarg>
#include <cstdlib>
#include <ctime>
#include <fstream>
#include <new>
#include <sys/mman.h>
#include <thread>
#include <unistd.h>
#include <utility>

#include "core/files/folders.h"
#include "core/log.h"
#include "core/log_line.h"
#include "core/stack_trace.h"
#include "core/stop_hooks.h"

std::atomic<bool> ProgramExiting{false};
Event<const std::string&> MistakeFound;
std::atomic<bool> InterfaceReady{false};

static thread_local bool LoadGuarded = false;
static std::atomic<CrashReplayWriter> WriteCrashReplay{nullptr};

GuardedLoad::GuardedLoad(bool guarded) : m_outer(LoadGuarded) { LoadGuarded = guarded; }
GuardedLoad::~GuardedLoad() { LoadGuarded = m_outer; }
bool IsLoadGuarded() { return LoadGuarded; }

void SetCrashReplayWriter(CrashReplayWriter writer) { WriteCrashReplay = writer; }

static void SaveCrashReplay() {
    // Read once, so that the pointer tested is also the one called.
    const CrashReplayWriter writer = WriteCrashReplay;
    if (!writer) return;
    const time_t now = std::time(nullptr);
    tm local{};
    localtime_r(&now, &local);
    char name[64];
    std::snprintf(name, sizeof name, "Crash_Replay_%4d.%.2d.%.2d_%.2d_%.2d.bin", local.tm_year + 1900, local.tm_mon + 1,
                  local.tm_mday, local.tm_hour, local.tm_min);
    if (writer(name)) LogInfo("Crash Replay saved: %s\n", name);
}

// Ends the program even if a thread can't end any more.
static void EndInAnyCase(const char* lastLine) {
    // The thread keeps the bare pointer, so the text must stay valid until the program is gone.
    std::thread([lastLine] {
        std::this_thread::sleep_for(std::chrono::seconds(8));
        LogWarning("A thread didn't stop in time\n");
        if (lastLine) LogInfo("%s", lastLine);
        std::_Exit(3);
    }).detach();
}

// The roads that end the program at once lead through here; only the first thread to come passes.
static void BeginEnding(const char* lastLine) {
    static std::atomic<bool> ending{false};
    static thread_local bool endingHere = false;
    // A stop hook or the replay writer may itself call FatalError. Waiting below would then block
    // the very thread that has to finish.
    if (endingHere) std::_Exit(3);  // the ending itself failed
    // Later threads must not return, since their callers promise not to. A signal ends pause,
    // hence the loop.
    if (ending.exchange(true))
        for (;;) pause();
    endingHere = true;
    ProgramExiting = true;
    EndInAnyCase(lastLine);
}

void FatalError(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    const std::string message = FormatList(format, arguments);
    va_end(arguments);

    AppendLogText("LatestAllocID :: " + std::to_string(LatestAllocID) + "\n");
    AppendLogLine("::", message);
    // Thrown before BeginEnding, so a guarded failure leaves the program running and a later
    // ending can still pass.
    if (LoadGuarded) throw DataError(message);

    std::fputs(message.c_str(), stderr);  // whoever started the game in a terminal sees why it went
    BeginEnding(nullptr);
    SaveCrashReplay();
    RunStopHooks();
    std::_Exit(3);
}

// The ending needs memory itself: for the log, the crash replay and a thread. Untouched, the reserve costs only
// addresses.
constexpr size_t ReserveBytes = 64 << 20;
static std::atomic<void*> Reserve{MAP_FAILED};

void OutOfMemory() {
    static thread_local bool failedBefore = false;
    // Running short again during the ending would lead back here without end.
    if (std::exchange(failedBefore, true)) std::_Exit(3);
    if (void* reserve = Reserve.exchange(MAP_FAILED); reserve != MAP_FAILED) munmap(reserve, ReserveBytes);
    // Without this an outer guard would make FatalError throw instead of ending the program.
    const GuardedLoad final(false);
    ReportHeapUsage();
    FatalError("Out of memory\n");
}

void WatchForOutOfMemory() {
    Reserve = mmap(nullptr, ReserveBytes, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    std::set_new_handler(OutOfMemory);
}

void ExitAfterDisplayClose() {
    // Lives on the stack of a function that doesn't return, so the watchdog can still read it.
    constexpr char lastLine[] = "Display close exit\n\n";
    BeginEnding(lastLine);
    RunStopHooks();
    LogInfo(lastLine);
    std::_Exit(3);
}

void WriteInfoDump(const char* text) {
    std::string name = "info_";
    // With "info_" counted, up to 75 characters of the text fit. "a/b c" becomes "a_b_c", which
    // can't lead into another folder.
    for (const char* c = text; *c && name.size() < 80; ++c)
        name += std::isalnum(static_cast<unsigned char>(*c)) ? *c : '_';
    name += "_" + std::to_string(std::time(nullptr)) + ".txt";
    const std::string path = UserPath(name.c_str());
    std::ofstream file(path);
    file << text << "\n\n" << StackTrace();
    file.close();
    // Tested after close, because buffered text may fail to reach the disk only then.
    if (file)
        LogInfo("Info dump created: %s\n", path.c_str());
    else
        LogWarning("Info dump %s can't be written\n", path.c_str());
}
