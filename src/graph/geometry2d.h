#pragma once

// Whether the point lies in the triangle or within about 0.001 of an edge. The corners' order decides which side of
// the edges is inside.
bool PointInTriangle(float ax, float ay, float bx, float by, float cx, float cy, float x, float y);
