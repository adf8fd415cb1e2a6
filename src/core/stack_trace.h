#pragma once

#include <string>

// The calling thread's functions, innermost first, a line each.
std::string StackTrace();

constexpr int MostStackFrames = 64;
// The same for what backtrace has found, without the first so many.
std::string DescribeFrames(void* const* frames, int count, int skip);
