#pragma once

#include <string>

// Where the system keeps things. These are real paths; names in the game's data go through core/files/file.h.
std::string ProgramFolder();                  // of the running program; ends with a slash
std::string UserFolder();                     // ends with a slash
std::string DataFolder();                     // ends with a slash
std::string UserPath(const char* name);       // the name inside the user folder; refuses to leave it
void SetUserFolder(const std::string& path);  // empty: the system's own place
void SetDataFolder(const std::string& path);  // empty: "data" beside the program
