#include <cstdio>

#include "core/unbuilt.h"

void ReportUnbuilt(const char* function) { std::fprintf(stderr, "Not built yet: %s\n", function); }
