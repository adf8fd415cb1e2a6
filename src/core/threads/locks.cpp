#include "core/threads/locks.h"

#include <thread>

namespace {

void Pause() {
#if defined(__x86_64__) || defined(__i386__)
    __builtin_ia32_pause();
#endif
}

}  // namespace

void SpinLock::Wait() {
    for (int pauses = 1; !try_lock();) {
        if (pauses <= 16) {
            for (int i = 0; i < pauses; ++i) Pause();
            pauses *= 2;
        } else {
            std::this_thread::yield();
        }
    }
}

void QueuingLock::lock() {
    uint32_t ticket = m_next.fetch_add(1, std::memory_order_relaxed);
    while (true) {
        uint32_t served = m_served.load(std::memory_order_acquire);
        if (served == ticket) return;
        m_served.wait(served, std::memory_order_acquire);
    }
}

bool QueuingLock::try_lock() {
    uint32_t served = m_served.load(std::memory_order_acquire);
    return m_next.compare_exchange_strong(served, served + 1, std::memory_order_acquire);
}

void QueuingLock::unlock() {
    m_served.fetch_add(1, std::memory_order_release);
    m_served.notify_all();
}
