#pragma once

#include <string>
#include <string_view>
#include <vector>

// A name from the game's data with single forward slashes. Empty when it would leave the data: "..", a drive letter or
// an absolute path other than one inside the user folder or the data folder.
std::string CleanName(std::string_view name);

// The form in which names are compared: cleaned and without regard to case.
std::string FoldName(std::string_view name);

// The real path of a name below a folder, whatever the case of its letters on disk; empty when there is none.
std::string FindBelow(const std::string& folder, const std::string& cleanName);

// The whole of a file of the disk.
bool ReadDiskFile(const std::string& path, std::string& text);
// The names of a disk folder's sub-folders, in the order of the alphabet.
std::vector<std::string> ListDiskFolders(const std::string& path);
