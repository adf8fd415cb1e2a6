#pragma once

#include <string_view>

// Zones that computer players keep a kind of unit out of. The name's number, 1 to 32, which a new name gets here.
int RegisterBlockedZoneType(std::string_view name);
void ClearBlockedZoneTypes();  // before the definitions are read
