#pragma once

#include <atomic>

// The log "Fatal.txt" in the user folder. Every line begins with date and time. Callable from any thread, also before
// start-up and while the program ends. A text that comes from a file or a peer goes in through "%s".
void LogInfo(const char* format, ...) __attribute__((format(printf, 1, 2)));
void LogWarning(const char* format, ...) __attribute__((format(printf, 1, 2)));

// Logs the heap's totals and its largest free block; precedes the fatal error "Out of memory\n".
void ReportHeapUsage();

// Counts the allocations that went through AllocZeroed and the pools; fatal errors name it.
extern std::atomic<int> LatestAllocID;
