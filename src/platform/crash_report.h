#pragma once

#include <string>

// Writes a report "PREFIX + date + .txt" with a stack trace when the program crashes.
void InstallCrashReports(const std::string& prefix);
