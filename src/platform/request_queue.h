#pragma once

#include <condition_variable>
#include <functional>
#include <list>
#include <mutex>
#include <thread>

// Requests are worked on beside the threads that make them. Each answer waits for the thread that asked, and is handed
// over when that thread polls.
class RequestQueue {
  public:
    using Delivery = std::function<void()>;

    ~RequestQueue() { Drop(); }

    // `work` runs on a thread of its own and gives what is to run on the caller's.
    void Issue(std::function<Delivery()> work);
    // Hands over the calling thread's answers. True while it has requests open.
    bool Update();
    // Until one of the calling thread's answers is there, but only for a moment.
    void WaitForAnswer();
    // Waits for all work; nobody gets an answer.
    void Drop();

  private:
    struct Request {
        std::thread::id asker = std::this_thread::get_id();
        Delivery delivery;  // empty while it is worked on
        std::jthread worker;

        bool IsOwn() const { return asker == std::this_thread::get_id(); }
        bool IsOwnAnswer() const { return IsOwn() && delivery; }
    };

    std::mutex m_lock;
    std::condition_variable m_answered;
    std::list<Request> m_requests;
};
