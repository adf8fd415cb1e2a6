#pragma once

#include <chrono>
#include <condition_variable>
#include <mutex>

// Wakes a thread that has nothing to do until something changes. A ring that comes before the thread waits counts too.
class Bell {
  public:
    void Ring() {
        {
            std::lock_guard guard(m_state.lock);
            m_state.rung = true;
        }
        m_state.changed.notify_one();
    }

    void Await(std::chrono::milliseconds most) {
        std::unique_lock guard(m_state.lock);
        m_state.changed.wait_for(guard, most, [&] { return m_state.rung; });
        m_state.rung = false;
    }

  private:
    struct State {
        std::mutex lock;
        std::condition_variable changed;
        bool rung = false;
    };
    State& m_state = *new State;  // never destroyed: the program may end while the thread still waits
};
