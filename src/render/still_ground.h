#pragma once

#include <functional>

struct MapStruct;

// Draws the ground. While the view stands still and nothing moves there, it is one picture.
void DrawStillGround(MapStruct& map, const std::function<void()>& paint);
