#pragma once

#include <cstdint>
#include <vector>

#include "core/geometry/vector_math.h"

// The ground that units hold: their discs, cut back where enemies contest them, and joined between allies.

// A unit that claims the ground around it.
struct OccupationSource {
    float mapX = 0;
    Vec3 position;
    int owner = 0;
    int territoryOwner = 0;
    bool defender = false;             // stands on its own side's ground
    float radius = 0;                  // range units
    std::vector<int> enemies, allies;  // the sources in the same territory that it stands close to
};

struct OccupationVertex {
    Vec3 position;
    bool front = false;  // at an edge that an enemy contests
};

struct OccupationMesh {
    std::vector<OccupationVertex> vertices;
    std::vector<int32_t> indices;
};

struct OccupationGroup {
    int firstSource = 0;
    OccupationMesh fill;  // of occupiers alone
    OccupationMesh band;  // with teeth, along the inside of the fronts
};

// A group whose outline can't be filled with triangles is left without them.
std::vector<OccupationGroup> BuildOccupationAreas(const std::vector<OccupationSource>& sources);
