#pragma once

#include <string>

// Shows a web page in the user's browser. Only addresses that begin with http:// or https:// are opened; false for all
// others and when the system has no way to open them.
bool OpenLink(const std::string& address);
bool IsWebLink(const std::string& address);
