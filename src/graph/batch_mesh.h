#pragma once

#include <span>

#include "graph/batch2d.h"

// What the shapes of the batch are made of. The numbers of vertices and indices are upper limits; without a texture the
// mesh shows its colours alone.
class BatchMesh {
  public:
    BatchMesh(int maxVertices, int maxIndices, ALLEGRO_BITMAP* texture = nullptr);
    ~BatchMesh();
    BatchMesh(const BatchMesh&) = delete;

    int Add(float x, float y, float z, const Color& color, float u = PlainTexel, float v = PlainTexel) {
        room.vertices[vertices] = {x, y, z, u, v, alpha == 1 ? color : ScaledColor(color, alpha)};
        return room.base + vertices++;
    }
    void Triangle(int a, int b, int c) {
        int* index = room.indices + indices;
        index[0] = a;
        index[1] = b;
        index[2] = c;
        indices += 3;
    }
    void Quad(int a, int b, int c, int d) {
        Triangle(a, b, c);
        Triangle(a, c, d);
    }

  private:
    // Marks vertices that show their colour alone while a texture is on.
    static constexpr float PlainTexel = -65536;

    BatchRoom room;
    int vertices = 0, indices = 0;
    bool plain;
    float alpha;
};

struct ShapePoint {
    float x, y;
};

// Half a pixel on either side of an edge is where it fades.
constexpr float EdgeSoftness = 0.5f;

// The segments that make an arc look round.
int CountArcSegments(float radius, float sweep);

// A filled convex outline with the colour inside; from the outline minus `inner` to the outline plus `outer` the rim's
// colour fades to nothing.
void BatchConvexShape(std::span<const ShapePoint> outline, const Color& color, const Color& rim, float z,
                      float inner = EdgeSoftness, float outer = EdgeSoftness);
