#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

struct ALLEGRO_VERTEX_BUFFER;
struct ALLEGRO_INDEX_BUFFER;
struct ALLEGRO_VERTEX_DECL;
struct ALLEGRO_BITMAP;

// A vertex or index buffer that any thread may fill. Its contents stay in memory, so that a new display gets them
// again.
class GpuBuffer {
  public:
    // Vertices of the declaration's form. The declaration must outlive the buffer.
    static std::shared_ptr<GpuBuffer> OfVertices(ALLEGRO_VERTEX_DECL* declaration, int stride, int count,
                                                 bool dynamic = false);
    static std::shared_ptr<GpuBuffer> OfIndices(int indexSize, int count, bool dynamic = false);
    GpuBuffer(const GpuBuffer&) = delete;
    ~GpuBuffer();

    // Memory for items first to first + count - 1, or null when they reach beyond the buffer or it is locked already.
    void* Lock(int first, int count);
    // What was locked reaches the card with the next draw.
    void Unlock();

    int Count() const { return count; }

    // For drawing, on the main thread: the buffer with its latest contents, or null when the card has no room.
    ALLEGRO_VERTEX_BUFFER* Vertices();
    ALLEGRO_INDEX_BUFFER* Indices();

    // Takes all buffers off the card; drawing brings them back.
    static void DropAll();

  private:
    struct State;
    GpuBuffer(ALLEGRO_VERTEX_DECL* declaration, int itemSize, int count, bool dynamic);
    int itemSize;
    int count;
    std::unique_ptr<State> state;
};

template <class T>
void CopyToCard(GpuBuffer& buffer, const std::vector<T>& items) {
    if (void* target = buffer.Lock(0, int(items.size()))) {
        std::ranges::copy(items, static_cast<T*>(target));
        buffer.Unlock();
    }
}

// Draws triangles of two buffers with the current shader. All indices from the first when count is negative.
void DrawGpuTriangles(GpuBuffer& vertices, GpuBuffer& indices, ALLEGRO_BITMAP* texture = nullptr, int first = 0,
                      int count = -1);
