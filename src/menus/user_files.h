#pragma once

#include <functional>
#include <string>
#include <string_view>

class FileStruct;

// Files that the menus keep for the player. One that can't be written costs a line in the log, not the program; the
// old one then stands, and the result is false.
bool TryWriting(const std::function<void()>& write);  // for writers that open their files themselves
bool WriteUserFile(const std::string& name, const std::function<void(FileStruct& file)>& write);
bool WriteUserText(const std::string& name, std::string_view text);

// Tells the player so, and why.
void ShowWriteFailure(const std::string& name);
