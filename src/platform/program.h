#pragma once

#include <string>

// The folder of the running program; ends with a slash.
std::string ProgramFolder();
