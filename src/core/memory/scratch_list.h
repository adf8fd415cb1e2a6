#pragma once

#include <utility>
#include <vector>

// A list for a moment, in memory that an earlier one of the thread has left. For what a tick needs thousands of times.
template <class T>
class ScratchList {
  public:
    ScratchList() : items(std::exchange(Spare(), {})) { items.clear(); }
    ~ScratchList() {
        if (items.capacity() > Spare().capacity()) Spare().swap(items);
    }
    ScratchList(ScratchList&&) = default;
    ScratchList& operator=(ScratchList&&) = delete;

    auto begin() const { return items.begin(); }
    auto end() const { return items.end(); }

    std::vector<T> items;

  private:
    static std::vector<T>& Spare() {
        static thread_local std::vector<T> spare;
        return spare;
    }
};
