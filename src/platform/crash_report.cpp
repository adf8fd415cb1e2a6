#include "platform/crash_report.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <execinfo.h>
#include <fcntl.h>
#include <signal.h>
#include <unistd.h>

#include "core/stack_trace.h"

static char ReportPrefix[4096];

static void Put(int file, const char* text) {
    if (write(file, text, std::strlen(text)) < 0) return;
}

[[maybe_unused]] static void HandleCrash(int signal) {
    ::signal(signal, SIG_DFL);
    // The readable part needs memory, which the crash may have left locked: the alarm then ends the wait.
    ::signal(SIGALRM, SIG_DFL);
    alarm(3);

    void* frames[MostStackFrames];
    const int count = backtrace(frames, MostStackFrames);
    char path[sizeof ReportPrefix + 32];
    const time_t now = std::time(nullptr);
    std::snprintf(path, sizeof path, "%s%lld.txt", ReportPrefix, static_cast<long long>(now));
    const int file = open(path, O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0644);
    if (file >= 0) {
        Put(file, "The program crashed: ");
        Put(file, sigdescr_np(signal));
        Put(file, "\n\n");
        backtrace_symbols_fd(frames, count, file);
        Put(file, "\n");
        Put(file, DescribeFrames(frames, count, 1).c_str());
        close(file);
    }
    alarm(0);
    raise(signal);
}

void InstallCrashReports(const std::string& prefix) {
    std::snprintf(ReportPrefix, sizeof ReportPrefix, "%s", prefix.c_str());
    void* frame;
    backtrace(&frame, 1);  // loads what it needs now, not while crashing
#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)
    // A stack of its own, for crashes that have used up the thread's.
    static char stack[64 * 1024];
    const stack_t other{stack, 0, sizeof stack};
    sigaltstack(&other, nullptr);
    struct sigaction action {};
    action.sa_handler = HandleCrash;
    action.sa_flags = SA_ONSTACK | SA_RESETHAND;
    for (int signal : {SIGSEGV, SIGBUS, SIGILL, SIGFPE, SIGABRT}) sigaction(signal, &action, nullptr);
#endif
}
