#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

class BitExchange;
class GpuBuffer;
struct ALLEGRO_BITMAP;
struct ALLEGRO_VERTEX_DECL;

// The ground of a tile: x from 0 to 512 to the east, y from 0 to 256 to the south, z is the height.
struct HeightMesh {
    struct Vertex {
        float x, y, z;
    };
    static constexpr int MaxVertices = 1 << 17, MaxIndices = 3 << 17;

    std::vector<Vertex> vertices;
    std::vector<uint32_t> indices;  // triangles
    // On the card, made when first drawn.
    std::shared_ptr<GpuBuffer> vertexBuffer, indexBuffer, steepBuffer;

    // Of a tile's relief, after SurveyRelief.
    std::vector<float> heights;          // at the points of a grid
    std::vector<uint32_t> steepIndices;  // the triangles that may turn from the light, all wound one way
    float HeightAt(float x, float y) const;
};

// Where the globe shows the tile, its slopes to the east and to the south are so many times as steep as its own.
void SurveyRelief(HeightMesh& mesh, float eastFactor, float southFactor);

// A flat one of so many cells.
HeightMesh MakeTileGrid(int columns, int rows);

struct HeightMeshCounts {
    int32_t vertices = 0, indices = 0;
};

// The packed form. Meshes of tiles don't tell their counts, their level's list does.
struct HeightMeshForm {
    bool exactX = false;        // as a full number, else a whole one
    bool exactYZ = false;       // the same; else z in steps of 1/81
    HeightMeshCounts counts{};  // 0: told by the file
};
void Exchange(BitExchange& form, HeightMesh& mesh, HeightMeshForm& packing);

// A missing or damaged file is a fatal error. Safe on any thread.
std::shared_ptr<HeightMesh> ReadHeightMesh(const std::string& file, HeightMeshCounts counts = {});

// Three floats a vertex.
ALLEGRO_VERTEX_DECL* GetPositionDeclaration();
// With the current shader, which places the tile by "vertex_shift" and "texture_shift".
void DrawHeightMesh(HeightMesh& mesh, ALLEGRO_BITMAP* texture);
void DrawSteepTriangles(HeightMesh& mesh);
// The whole map around the globe.
void DrawWholeGlobeMesh(HeightMesh& mesh, ALLEGRO_BITMAP* texture);
