#pragma once

#include <cmath>

// A colour's component as files write it.
inline int ColorByte(float component) { return static_cast<int>(std::lround(component * 255)); }
