#pragma once

#include <initializer_list>
#include <memory>
#include <vector>

// A list that is empty nearly always: then it takes the room of one pointer.
template <class T>
class RareVector {
  public:
    RareVector() = default;
    RareVector(std::initializer_list<T> items)
        : m_items(items.size() ? std::make_unique<std::vector<T>>(items) : nullptr) {}
    RareVector(const RareVector& other)
        : m_items(other.empty() ? nullptr : std::make_unique<std::vector<T>>(*other.m_items)) {}
    RareVector(RareVector&&) noexcept = default;
    RareVector& operator=(RareVector other) noexcept {
        m_items.swap(other.m_items);
        return *this;
    }

    bool empty() const { return !m_items || m_items->empty(); }
    void clear() { m_items.reset(); }
    const std::vector<T>& Get() const {
        static const std::vector<T> none;
        return m_items ? *m_items : none;
    }
    // For changes.
    std::vector<T>& Use() {
        if (!m_items) m_items = std::make_unique<std::vector<T>>();
        return *m_items;
    }

  private:
    std::unique_ptr<std::vector<T>> m_items;
};
