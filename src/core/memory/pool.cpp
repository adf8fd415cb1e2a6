#include "core/memory/pool.h"

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <sys/mman.h>
#include <utility>
#include <vector>

#include "core/failure.h"
#include "core/log.h"
#include "core/memory/fetch.h"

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

namespace {

struct LargePagePools {
    std::mutex lock;
    std::vector<RawPool*> pools;
};
LargePagePools& PoolsOfLargePages() {
    static auto* pools = new LargePagePools;  // never destroyed, like most of the pools
    return *pools;
}

}  // namespace

RawPool::RawPool(size_t itemSize, size_t alignment, size_t itemsPerChunk)
    : m_alignment(std::max(alignment, alignof(void*))), m_chunkAlignment(m_alignment), m_itemsPerChunk(itemsPerChunk) {
    size_t size = std::max(itemSize, sizeof(void*));
    m_itemSize = (size + m_alignment - 1) / m_alignment * m_alignment;
    if (itemsPerChunk != FillLargePage) return;
    m_chunkAlignment = LargePage;
    m_itemsPerChunk = (LargePage - std::max(sizeof(Chunk), m_alignment)) / m_itemSize;
    std::lock_guard hold(PoolsOfLargePages().lock);
    PoolsOfLargePages().pools.push_back(this);
}

RawPool::~RawPool() {
    if (m_chunkAlignment == LargePage) {
        std::lock_guard hold(PoolsOfLargePages().lock);
        std::erase(PoolsOfLargePages().pools, this);
    }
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
    m_fresh = static_cast<char*>(block) + header;
    m_freshItems = m_itemsPerChunk;
    ASAN_POISON_MEMORY_REGION(m_fresh, m_itemSize * m_itemsPerChunk);
}

void* RawPool::Take() {
    if (!m_free) {
        if (!m_freshItems) AddChunk();
        --m_freshItems;
        void* item = std::exchange(m_fresh, m_fresh + m_itemSize);
        ASAN_UNPOISON_MEMORY_REGION(item, m_itemSize);
        return item;
    }
    void* item = m_free;
    ASAN_UNPOISON_MEMORY_REGION(item, m_itemSize);
    m_free = *static_cast<void**>(item);
    FetchToWrite<1>(m_free);  // the next one taken
    return item;
}

void RawPool::Return(void* item) {
    *static_cast<void**>(item) = m_free;
    m_free = item;
    ASAN_POISON_MEMORY_REGION(item, m_itemSize);
}

void RawPool::SortFreeItems() {
    std::vector<void*> items;
    for (void* item = m_free; item; item = *static_cast<void**>(item)) {
        ASAN_UNPOISON_MEMORY_REGION(item, sizeof(void*));
        items.push_back(item);
    }
    std::ranges::sort(items, std::greater());
    m_free = nullptr;
    for (void* item : items) {
        *static_cast<void**>(item) = std::exchange(m_free, item);
        ASAN_POISON_MEMORY_REGION(item, m_itemSize);
    }
}

void SortFreeItemsOfLargePages() {
    std::lock_guard hold(PoolsOfLargePages().lock);
    for (RawPool* pool : PoolsOfLargePages().pools) {
        std::lock_guard holdPool(pool->lock);
        pool->SortFreeItems();
    }
}

void PutHeapIntoLargePages() {
#ifndef MADV_COLLAPSE
    constexpr int MADV_COLLAPSE = 25;
#endif
    std::ifstream areas("/proc/self/maps");
    for (std::string line; std::getline(areas, line);) {
        uintptr_t begin = 0, end = 0;
        if (!line.ends_with("[heap]") || std::sscanf(line.c_str(), "%lx-%lx", &begin, &end) != 2) continue;
        begin = (begin + LargePage - 1) / LargePage * LargePage;
        end = end / LargePage * LargePage;
        if (begin >= end) continue;
        madvise(reinterpret_cast<void*>(begin), end - begin, MADV_HUGEPAGE);
        madvise(reinterpret_cast<void*>(begin), end - begin, MADV_COLLAPSE);
    }
}
