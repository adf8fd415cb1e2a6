#pragma once

#include <sys/resource.h>

// Kilobytes: the most that this process has held so far. It never falls, so what a test has used is the difference.
inline long PeakMemory() {
    rusage used{};
    getrusage(RUSAGE_SELF, &used);
    return used.ru_maxrss;
}
