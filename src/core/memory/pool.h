#pragma once

#include <cstddef>
#include <cstdint>
#include <mutex>
#include <new>
#include <utility>

#include "core/threads/locks.h"

// Zero-filled memory from the heap, for free(). Running out of memory is fatal, so it never gives null.
void* AllocZeroed(size_t size);

// Raw items of one size, cut from chunks that live as long as the pool.
class RawPool {
  public:
    // As many items to a chunk as fill a large page of memory, which the processor finds at once.
    static constexpr size_t FillLargePage = 0;

    RawPool(size_t itemSize, size_t alignment, size_t itemsPerChunk);
    ~RawPool();
    RawPool(const RawPool&) = delete;
    RawPool& operator=(const RawPool&) = delete;

    void* Take();
    void Return(void* item);
    // Those taken next stand in the order of memory, closely, whatever has come and gone before.
    void SortFreeItems();

    SpinLock lock;  // for those that share the pool between threads

  private:
    struct Chunk;
    void AddChunk();

    size_t m_itemSize;
    size_t m_alignment;
    size_t m_chunkAlignment;
    size_t m_itemsPerChunk;
    void* m_free = nullptr;
    char* m_fresh = nullptr;  // in the newest chunk: never taken yet
    size_t m_freshItems = 0;
    Chunk* m_chunks = nullptr;
};

// Of all pools that fill large pages.
void SortFreeItemsOfLargePages();

// What the heap holds moves into large pages, and what it takes from now on stands there; where the system has none,
// all stays as it is. It takes some tenths of a second after much was loaded.
void PutHeapIntoLargePages();

// A pool of records of one type, for any thread. Alloc gives a freshly constructed record, never null; Free destroys
// it.
template <class T>
class ObjectPool {
  public:
    explicit ObjectPool(size_t itemsPerChunk = 256) : m_pool(sizeof(T), alignof(T), itemsPerChunk) {}

    template <class... Args>
    T* Alloc(Args&&... args) {
        void* place;
        {
            std::lock_guard hold(m_pool.lock);
            place = m_pool.Take();
        }
        return new (place) T{std::forward<Args>(args)...};
    }
    void Free(T* item) {
        if (!item) return;
        item->~T();
        std::lock_guard hold(m_pool.lock);
        m_pool.Return(item);
    }

  private:
    RawPool m_pool;
};
