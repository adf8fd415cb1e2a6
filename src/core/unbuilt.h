#pragma once

#include <atomic>

void ReportUnbuilt(const char* function);

// Opens the body of a function that another part of the game already calls but that nobody has built yet. Says so
// once in the log.
#define UNBUILT()                                          \
    do {                                                   \
        static std::atomic_flag said;                      \
        if (!said.test_and_set()) ReportUnbuilt(__func__); \
    } while (false)
