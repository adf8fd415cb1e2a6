#pragma once

#include <atomic>
#include <cstdint>

// One byte that a record can hold. For a few instructions at a time; whoever waits spins, then gives way.
// A copied record gets a free lock. Use it through std::lock_guard or std::unique_lock.
class SpinLock {
  public:
    SpinLock() = default;
    SpinLock(const SpinLock&) {}
    SpinLock& operator=(const SpinLock&) { return *this; }

    void lock() {
        if (!try_lock()) Wait();
    }
    bool try_lock() {
        return !m_held.load(std::memory_order_relaxed) && !m_held.exchange(1, std::memory_order_acquire);
    }
    void unlock() { m_held.store(0, std::memory_order_release); }

  private:
    void Wait();
    std::atomic<uint8_t> m_held{0};
};

// Serves its waiters in the order in which they came. Use it through std::lock_guard or std::unique_lock.
class QueuingLock {
  public:
    QueuingLock() = default;
    QueuingLock(const QueuingLock&) {}
    QueuingLock& operator=(const QueuingLock&) { return *this; }

    void lock();
    bool try_lock();
    void unlock();

  private:
    std::atomic<uint32_t> m_next{0};
    std::atomic<uint32_t> m_served{0};
};
