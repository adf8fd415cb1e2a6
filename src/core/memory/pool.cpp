#include "core/memory/pool.h"

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <memory>
#include <sys/mman.h>

#include "core/failure.h"
#include "core/log.h"

#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/asan_interface.h>
#else
#define ASAN_POISON_MEMORY_REGION(address, size) ((void)(address), (void)(size))
#define ASAN_UNPOISON_MEMORY_REGION(address, size) ((void)(address), (void)(size))
#endif

void* AllocZeroed(size_t size) {
    void* block = std::calloc(std::max<size_t>(size, 1), 1);
    if (!block) OutOfMemory();
    LatestAllocID.fetch_add(1, std::memory_order_relaxed);
    return block;
}

struct RawPool::Chunk {
    Chunk* next;
};

constexpr size_t LargePage = 2 << 20;

RawPool::RawPool(size_t itemSize, size_t alignment, size_t itemsPerChunk)
    : m_alignment(std::max(alignment, alignof(void*))), m_chunkAlignment(m_alignment), m_itemsPerChunk(itemsPerChunk) {
    size_t size = std::max(itemSize, sizeof(void*));
    m_itemSize = (size + m_alignment - 1) / m_alignment * m_alignment;
    if (itemsPerChunk != FillLargePage) return;
    m_chunkAlignment = LargePage;
    m_itemsPerChunk = (LargePage - std::max(sizeof(Chunk), m_alignment)) / m_itemSize;
}

RawPool::~RawPool() {
    size_t header = std::max(sizeof(Chunk), m_alignment);
    while (Chunk* chunk = m_chunks) {
        m_chunks = chunk->next;
        ASAN_UNPOISON_MEMORY_REGION(chunk, header + m_itemSize * m_itemsPerChunk);
        ::operator delete(chunk, std::align_val_t(m_chunkAlignment));
    }
}

void RawPool::AddChunk() {
    size_t header = std::max(sizeof(Chunk), m_alignment);
    void* block = ::operator new(header + m_itemSize * m_itemsPerChunk, std::align_val_t(m_chunkAlignment));
    if (m_chunkAlignment == LargePage) madvise(block, LargePage, MADV_HUGEPAGE);
    LatestAllocID.fetch_add(1, std::memory_order_relaxed);
    m_chunks = new (block) Chunk{m_chunks};
    char* items = static_cast<char*>(block) + header;
    for (size_t i = m_itemsPerChunk; i-- > 0;) {
        void* item = items + i * m_itemSize;
        *static_cast<void**>(item) = m_free;
        m_free = item;
        ASAN_POISON_MEMORY_REGION(item, m_itemSize);
    }
}

void* RawPool::Take() {
    if (!m_free) AddChunk();
    void* item = m_free;
    ASAN_UNPOISON_MEMORY_REGION(item, m_itemSize);
    m_free = *static_cast<void**>(item);
    ++m_inUse;
    return item;
}

void RawPool::Return(void* item) {
    *static_cast<void**>(item) = m_free;
    m_free = item;
    --m_inUse;
    ASAN_POISON_MEMORY_REGION(item, m_itemSize);
}

void RawPool::Recycle() {
    size_t header = std::max(sizeof(Chunk), m_alignment);
    m_free = nullptr;
    m_inUse = 0;
    for (Chunk* chunk = m_chunks; chunk; chunk = chunk->next) {
        char* items = reinterpret_cast<char*>(chunk) + header;
        for (size_t i = m_itemsPerChunk; i-- > 0;) {
            void* item = items + i * m_itemSize;
            ASAN_UNPOISON_MEMORY_REGION(item, sizeof(void*));
            *static_cast<void**>(item) = m_free;
            m_free = item;
            ASAN_POISON_MEMORY_REGION(item, m_itemSize);
        }
    }
}
