#pragma once

#include <string>
#include <string_view>
#include <vector>

// Zones that computer players keep a kind of unit out of. The name's number, 1 to 32, which a new name gets here.
int RegisterBlockedZoneType(std::string_view name);
void ClearBlockedZoneTypes();                        // before the definitions are read
const std::vector<std::string>& BlockedZoneTypes();  // in the order of their numbers
