#pragma once

#include <array>
#include <optional>

#include "nav/polygons.h"

struct TriangleMesh {
    std::vector<PlanePoint> points;                 // each once
    std::vector<std::array<int32_t, 3>> triangles;  // all turned the same way
};

// Fills an area, by the even-odd rule, with triangles that are as little pointed as its outline allows. The inner
// points become corners too. Rings may touch but not cross: else there is no mesh, and RepairArea helps.
std::optional<TriangleMesh> TriangulateArea(const PlaneArea& area, const PlaneRing& innerPoints = {});
