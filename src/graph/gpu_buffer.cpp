/*
 * Keeps vertex and index data in plain memory and copies it to the card when it is drawn. Lock and
 * Unlock, from any thread, record which items changed; Vertices and Indices then create the card's
 * buffer or upload the changed range. A registry knows the living buffers, so that DropAll can
 * take them off the card before their contents bring them back. Card buffers of a GpuBuffer that
 * dies on another thread wait there as orphans until the main thread destroys them.
 */
#include "graph/gpu_buffer.h"

#include <algorithm>
#include <cstring>
#include <mutex>
#include <set>
#include <vector>

#include <allegro5/allegro.h>
#include <allegro5/allegro_primitives.h>

#include "core/threads/thread_settings.h"
#include "graph/display.h"

struct GpuBuffer::State {
    ALLEGRO_VERTEX_DECL* declaration = nullptr;  // null for indices
    bool dynamic = false;
    // The full copy, from which the card's buffer can be rebuilt at any time.
    std::vector<uint8_t> contents;
    std::mutex lock;
    // True while a caller writes into contents. The mutex is not held during that time, so this
    // flag alone keeps uploads and a second Lock away.
    bool locked = false;
    int lockedFirst = 0, lockedEnd = 0;
    // Half open, like the locked range; equal ends mean that nothing waits.
    int changedFirst = 0, changedEnd = 0;  // since the last upload
    ALLEGRO_VERTEX_BUFFER* vertices = nullptr;
    ALLEGRO_INDEX_BUFFER* indices = nullptr;

    void DropCardSide() {
        if (vertices) al_destroy_vertex_buffer(vertices);
        if (indices) al_destroy_index_buffer(indices);
        vertices = nullptr;
        indices = nullptr;
    }
};

namespace {
struct CardSide {
    ALLEGRO_VERTEX_BUFFER* vertices;
    ALLEGRO_INDEX_BUFFER* indices;
};

// Every buffer, and what other threads left of theirs on the card.
struct Registry {
    std::mutex lock;
    std::vector<CardSide> orphans;
    std::set<GpuBuffer*> buffers;
};
Registry& AllBuffers() {
    static auto* registry = new Registry;  // buffers may outlive static objects
    return *registry;
}

void DestroyOrphans() {
    std::vector<CardSide> orphans;
    {
        std::lock_guard guard(AllBuffers().lock);
        // Taken out under the lock but destroyed after it, so other threads don't wait for the
        // card.
        orphans.swap(AllBuffers().orphans);
    }
    for (const CardSide& orphan : orphans) {
        if (orphan.vertices) al_destroy_vertex_buffer(orphan.vertices);
        if (orphan.indices) al_destroy_index_buffer(orphan.indices);
    }
}
}  // namespace

GpuBuffer::GpuBuffer(ALLEGRO_VERTEX_DECL* declaration, int itemSize, int count, bool dynamic)
    : itemSize(itemSize), count(count), state(new State) {
    state->declaration = declaration;
    state->dynamic = dynamic;
    state->contents.resize(size_t(itemSize) * size_t(count));
    std::lock_guard guard(AllBuffers().lock);
    AllBuffers().buffers.insert(this);
}

void GpuBuffer::DropAll() {
    DestroyOrphans();
    std::lock_guard guard(AllBuffers().lock);
    // The registry's lock keeps a buffer from being destroyed during the walk, since the
    // destructor needs it to leave the set. The pointers become null, and the next draw creates
    // the buffers anew.
    for (GpuBuffer* buffer : AllBuffers().buffers) buffer->state->DropCardSide();
}

namespace {
// The comma expression gives the constant a value, so that the registration runs as a static
// initializer. Bringing buffers back needs no work here, as Vertices and Indices create what is
// missing.
[[maybe_unused]] const bool buffersRegistered = (RegisterGpuResources(
                                                     "buffers", [] {}, GpuBuffer::DropAll),
                                                 true);
}

std::shared_ptr<GpuBuffer> GpuBuffer::OfVertices(ALLEGRO_VERTEX_DECL* declaration, int stride, int count,
                                                 bool dynamic) {
    return std::shared_ptr<GpuBuffer>(new GpuBuffer(declaration, stride, count, dynamic));
}

std::shared_ptr<GpuBuffer> GpuBuffer::OfIndices(int indexSize, int count, bool dynamic) {
    return std::shared_ptr<GpuBuffer>(new GpuBuffer(nullptr, indexSize, count, dynamic));
}

GpuBuffer::~GpuBuffer() {
    {
        std::lock_guard guard(AllBuffers().lock);
        AllBuffers().buffers.erase(this);
        // The state dies with this object, so the card's handles must move to the registry first.
        // On the main thread they are destroyed right below.
        if (state->vertices || state->indices) AllBuffers().orphans.push_back({state->vertices, state->indices});
    }
    if (IsMainThread()) DestroyOrphans();
}

void* GpuBuffer::Lock(int first, int items) {
    std::lock_guard guard(state->lock);
    // Comparing with count - first avoids the overflow that first + items could have. Of 100
    // items, 11 from 90 on are refused, and a first beyond the end leaves a negative rest that
    // refuses even 0 items.
    if (state->locked || first < 0 || items < 0 || items > count - first) return nullptr;
    state->locked = true;
    state->lockedFirst = first;
    state->lockedEnd = first + items;
    return state->contents.data() + size_t(first) * size_t(itemSize);
}

void GpuBuffer::Unlock() {
    std::lock_guard guard(state->lock);
    if (!state->locked) return;
    state->locked = false;
    bool fresh = state->changedFirst == state->changedEnd;
    // Two changes merge into one range that covers both: 10 to 20 and 40 to 50 upload 10 to 50.
    // The items between are right as well, since they come from contents.
    state->changedFirst = fresh ? state->lockedFirst : std::min(state->changedFirst, state->lockedFirst);
    state->changedEnd = fresh ? state->lockedEnd : std::max(state->changedEnd, state->lockedEnd);
}

ALLEGRO_VERTEX_BUFFER* GpuBuffer::Vertices() {
    std::lock_guard guard(state->lock);
    // Contents may be half written now, so the card's older state is drawn, or nothing when there
    // is none yet. The changed range stays for a later draw.
    if (state->locked) return state->vertices;
    if (!state->vertices) {
        int flags = state->dynamic ? ALLEGRO_PRIM_BUFFER_DYNAMIC : ALLEGRO_PRIM_BUFFER_STATIC;
        state->vertices = al_create_vertex_buffer(state->declaration, state->contents.data(), count, flags);
    } else if (int changed = state->changedEnd - state->changedFirst; changed > 0) {
        void* target = al_lock_vertex_buffer(state->vertices, state->changedFirst, changed, ALLEGRO_LOCK_WRITEONLY);
        // The changed range is kept, so the next draw tries again.
        if (!target) return nullptr;
        memcpy(target, state->contents.data() + size_t(state->changedFirst) * size_t(itemSize),
               size_t(changed) * size_t(itemSize));
        al_unlock_vertex_buffer(state->vertices);
    }
    // Creation has copied the whole contents, so a waiting range is settled in that case too.
    state->changedFirst = state->changedEnd = 0;
    return state->vertices;
}

ALLEGRO_INDEX_BUFFER* GpuBuffer::Indices() {
    std::lock_guard guard(state->lock);
    // The same rules as in Vertices hold here.
    if (state->locked) return state->indices;
    if (!state->indices) {
        int flags = state->dynamic ? ALLEGRO_PRIM_BUFFER_DYNAMIC : ALLEGRO_PRIM_BUFFER_STATIC;
        state->indices = al_create_index_buffer(itemSize, state->contents.data(), count, flags);
    } else if (int changed = state->changedEnd - state->changedFirst; changed > 0) {
        void* target = al_lock_index_buffer(state->indices, state->changedFirst, changed, ALLEGRO_LOCK_WRITEONLY);
        if (!target) return nullptr;
        memcpy(target, state->contents.data() + size_t(state->changedFirst) * size_t(itemSize),
               size_t(changed) * size_t(itemSize));
        al_unlock_index_buffer(state->indices);
    }
    state->changedFirst = state->changedEnd = 0;
    return state->indices;
}

void DrawGpuTriangles(GpuBuffer& vertices, GpuBuffer& indices, ALLEGRO_BITMAP* texture, int first, int count) {
    ALLEGRO_VERTEX_BUFFER* vertexSide = vertices.Vertices();
    ALLEGRO_INDEX_BUFFER* indexSide = indices.Indices();
    // The end is exclusive and cut to the buffer: first 6 and count 30 of 32 indices end at 32. An
    // empty range or a missing buffer draws nothing.
    int end = count < 0 ? indices.Count() : std::min(first + count, indices.Count());
    if (vertexSide && indexSide && first >= 0 && first < end)
        al_draw_indexed_buffer(vertexSide, texture, indexSide, first, end, ALLEGRO_PRIM_TRIANGLE_LIST);
}
