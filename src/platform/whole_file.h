#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

// Small files by their real path, read and written in one piece.

std::optional<std::string> ReadSmallFile(const std::string& path, size_t mostBytes);
// Writes beside the old file and swaps it in. Only the user can read it.
bool ReplaceSmallFile(const std::string& path, std::string_view bytes);
