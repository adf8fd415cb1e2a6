#pragma once

#include <cstdint>
#include <vector>

struct ModelMesh;

// The triangles for a card that leaves out what it sees from behind. In closed parts their fronts look outwards; those
// of open parts, which have an inside to be seen, come once for each side.
std::vector<uint32_t> MakeOuterFaces(const ModelMesh& mesh);
