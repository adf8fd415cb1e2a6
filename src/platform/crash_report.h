#pragma once

#include <string>

// The calling thread's functions, innermost first, a line each.
std::string StackTrace();

// Writes a report "PREFIX + date + .txt" with a stack trace when the program crashes.
void InstallCrashReports(const std::string& prefix);
