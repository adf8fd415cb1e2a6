#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <iterator>
#include <new>
#include <type_traits>
#include <utility>

// A vector of plain records that takes the room of one pointer in its owner, and none elsewhere while it is empty: for
// lists that most of thousands of owners have nothing in. How many it holds stands in front of the items.
template <class T>
class SlimVector {
  public:
    using value_type = T;
    using size_type = size_t;
    using difference_type = ptrdiff_t;
    using reference = T&;
    using const_reference = const T&;
    using iterator = T*;
    using const_iterator = const T*;

    SlimVector() = default;
    SlimVector(std::initializer_list<T> items) { assign(items.begin(), items.end()); }
    template <std::input_iterator Iterator>
    SlimVector(Iterator first, Iterator last) {
        assign(first, last);
    }
    SlimVector(const SlimVector& other) { assign(other.begin(), other.end()); }
    SlimVector(SlimVector&& other) noexcept : m_items(std::exchange(other.m_items, nullptr)) {}
    SlimVector& operator=(SlimVector other) noexcept {
        swap(other);
        return *this;
    }
    ~SlimVector() { clear(); }
    void swap(SlimVector& other) noexcept { std::swap(m_items, other.m_items); }

    bool empty() const { return !m_items; }
    size_t size() const { return m_items ? GetCounts().size : 0; }
    T* data() { return m_items; }
    const T* data() const { return m_items; }
    T* begin() { return m_items; }
    const T* begin() const { return m_items; }
    T* end() { return m_items + size(); }
    const T* end() const { return m_items + size(); }
    T& operator[](size_t i) { return m_items[i]; }
    const T& operator[](size_t i) const { return m_items[i]; }
    T& front() { return *m_items; }
    const T& front() const { return *m_items; }
    T& back() { return end()[-1]; }
    const T& back() const { return end()[-1]; }

    void clear() {
        if (m_items) ::operator delete(&GetCounts());
        m_items = nullptr;
    }
    template <class Iterator>
    void assign(Iterator first, Iterator last) {
        clear();
        if (first != last) MakeRoom(size_t(std::distance(first, last)));
        for (; first != last; ++first) push_back(*first);
    }
    void resize(size_t count) {
        while (size() < count) push_back({});
        erase(begin() + count, end());
    }
    T* insert(const T* place, T item) {
        const ptrdiff_t index = place - m_items;
        MakeRoom(size() + 1);
        std::copy_backward(m_items + index, end(), end() + 1);
        GetCounts().size++;
        m_items[index] = item;
        return m_items + index;
    }
    void push_back(const T& item) { insert(end(), item); }
    T* emplace(const T* place) { return insert(place, {}); }
    T& emplace_back() { return *emplace(end()); }
    T* erase(const T* first, const T* last) {
        const ptrdiff_t index = first - m_items;
        if (first == last) return m_items + index;
        std::copy(last, std::as_const(*this).end(), m_items + index);
        GetCounts().size -= uint32_t(last - first);
        if (GetCounts().size == 0) clear();
        return m_items + (m_items ? index : 0);
    }
    T* erase(const T* place) { return erase(place, place + 1); }
    void pop_back() { erase(end() - 1); }

    template <class Condition>
    friend size_t erase_if(SlimVector& vector, Condition condition) {
        const size_t before = vector.size();
        vector.erase(std::remove_if(vector.begin(), vector.end(), condition), vector.end());
        return before - vector.size();
    }

  private:
    static_assert(std::is_trivially_copyable_v<T>);
    struct alignas(T) Counts {
        uint32_t size, capacity;
    };

    Counts& GetCounts() const { return reinterpret_cast<Counts*>(m_items)[-1]; }

    void MakeRoom(size_t count) {
        if (m_items && GetCounts().capacity >= count) return;
        SlimVector old;
        old.swap(*this);
        const Counts counts{uint32_t(old.size()), uint32_t(std::max(count, 2 * old.size()))};
        auto* block = static_cast<Counts*>(::operator new(sizeof(Counts) + counts.capacity * sizeof(T)));
        *block = counts;
        m_items = reinterpret_cast<T*>(block + 1);
        std::copy(old.begin(), old.end(), m_items);
    }

    T* m_items = nullptr;
};
