#pragma once

#include <cstdarg>
#include <string>

// The log's inner workings, for the failure paths.
std::string FormatList(const char* format, va_list arguments);
// One line "date  time MARK text"; a missing line end is added.
void AppendLogLine(const char* mark, const std::string& text);
void AppendLogText(std::string text);
