#pragma once

#include <cstddef>
#include <span>
#include <vector>

struct ALLEGRO_BITMAP;

// Triangles that go past the graphics library, which knows neither the maximum as a way of blending nor positions of
// four and texture coordinates of three numbers. They are drawn with the current shader and blend mode. Main thread.

struct VertexAttribute {
    const char* name;  // in the shader
    int floats;
    size_t offset;
};

struct VertexLayout {
    size_t size;
    std::vector<VertexAttribute> attributes;
};

void DrawTrianglesFromMemory(const VertexLayout& layout, const void* vertices, std::span<const int> indices,
                             ALLEGRO_BITMAP* texture);

// What a thread has built: plain memory, which goes to the card when it is first drawn.
template <class Vertex>
struct Triangles {
    std::vector<Vertex> vertices;
    std::vector<int> indices;
};

class CardBuffers {
  public:
    CardBuffers(const CardBuffers&) = delete;

  protected:
    CardBuffers() = default;
    ~CardBuffers() = default;
    void Draw(const VertexLayout& layout, std::span<const std::byte> vertices, std::span<const int> indices,
              size_t first, size_t count, ALLEGRO_BITMAP* texture);
    bool changed = true;

  private:
    unsigned buffers[2] = {};
    int display = -1;  // that they were made for; they go with it
};

// For meshes that live as long as the program and are filled again and again.
template <class Vertex>
class CardMesh : CardBuffers {
  public:
    void Fill(Triangles<Vertex> triangles) {
        contents = std::move(triangles);
        changed = true;
    }
    bool IsEmpty() const { return contents.indices.empty(); }

    void Draw(ALLEGRO_BITMAP* texture) { Draw(texture, 0, contents.indices.size()); }
    void Draw(ALLEGRO_BITMAP* texture, size_t firstIndex, size_t count) {
        CardBuffers::Draw(Vertex::Layout(), std::as_bytes(std::span(contents.vertices)), contents.indices, firstIndex,
                          count, texture);
    }

  private:
    Triangles<Vertex> contents;
};
