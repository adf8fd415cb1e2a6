#pragma once

#include <algorithm>
#include <iterator>
#include <list>

#include "core/memory/pool.h"

// For lists and single objects that every tick walks over: those of a type stand close together, apart from everything
// else, so that a walk finds them in the processor's caches.
template <class T>
struct PoolAllocator {
    using value_type = T;

    PoolAllocator() = default;
    template <class U>
    PoolAllocator(const PoolAllocator<U>&) {}

    T* allocate(size_t count) {
        if (count != 1) return std::allocator<T>().allocate(count);
        std::lock_guard hold(Pool().lock);
        return static_cast<T*>(Pool().Take());
    }
    void deallocate(T* items, size_t count) {
        if (count != 1) return std::allocator<T>().deallocate(items, count);
        std::lock_guard hold(Pool().lock);
        Pool().Return(items);
    }

    friend bool operator==(const PoolAllocator&, const PoolAllocator&) { return true; }

  private:
    // Those that fill a line of the processor's cache begin with one: so they lie on as few as can be.
    static constexpr size_t Line = 64, Alignment = sizeof(T) < Line ? alignof(T) : std::max(alignof(T), Line);

    static RawPool& Pool() {
        static RawPool* pool = new RawPool(sizeof(T), Alignment, RawPool::FillLargePage);
        return *pool;  // never destroyed: lists may be static
    }
};

template <class T>
using PooledList = std::list<T, PoolAllocator<T>>;

// What has come and gone leaves the items of a list scattered. Here they move into free places, one beside the other
// where the free items of the pools are sorted.
template <class T>
void MoveTogether(PooledList<T>& list) {
    PooledList<T> moved(std::move_iterator(list.begin()), std::move_iterator(list.end()));
    list.swap(moved);
}
