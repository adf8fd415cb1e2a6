#pragma once

#include <vector>

// Something that happens now and then, with its facts. Who wants to hear of it says so while the program starts;
// everybody is told at once, on the thread where it happens.
template <class... Facts>
class Event {
  public:
    using Listener = void (*)(Facts...);

    void Tell(Listener listener) { m_listeners.push_back(listener); }
    void operator()(Facts... facts) const {
        for (Listener listener : m_listeners) listener(facts...);
    }

  private:
    std::vector<Listener> m_listeners;
};
