#pragma once

#include <atomic>

// A number that one thread writes while others read it. It reads and copies like a plain one; nothing is promised about
// the order in which several of them change.
template <class T>
class Relaxed {
  public:
    Relaxed(T value = T()) : m_value(value) {}
    Relaxed(const Relaxed& other) : m_value(T(other)) {}
    Relaxed& operator=(const Relaxed& other) { return *this = T(other); }
    Relaxed& operator=(T value) {
        m_value.store(value, std::memory_order_relaxed);
        return *this;
    }
    operator T() const { return m_value.load(std::memory_order_relaxed); }

    void SetBits(T bits) { m_value.fetch_or(bits, std::memory_order_relaxed); }
    void ClearBits(T bits) { m_value.fetch_and(~bits, std::memory_order_relaxed); }

  private:
    std::atomic<T> m_value;
};
