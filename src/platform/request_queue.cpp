/*
 * Runs each request on a thread of its own and lets the asker collect the answer later. One lock
 * guards the list; a worker fills in its delivery, and Update takes an answered request out of the
 * list before running it.
 */
#include "platform/request_queue.h"

#include <algorithm>
#include <chrono>

void RequestQueue::Issue(std::function<Delivery()> work) {
    std::lock_guard hold(m_lock);
    Request& request = m_requests.emplace_back();
    // The worker can't get the lock before Issue returns, so `request.worker` is set before anyone
    // can take the request.
    request.worker = std::jthread([this, &request, work = std::move(work)] {
        Delivery delivery = work();
        std::lock_guard hold(m_lock);
        request.delivery = std::move(delivery);
        m_answered.notify_all();
    });
}

bool RequestQueue::Update() {
    for (;;) {
        std::list<Request> taken;
        {
            std::lock_guard hold(m_lock);
            auto answered = std::ranges::find_if(m_requests, &Request::IsOwnAnswer);
            if (answered == m_requests.end()) return std::ranges::any_of(m_requests, &Request::IsOwn);
            taken.splice(taken.end(), m_requests, answered);
        }
        // Run without the lock, so a delivery may issue new requests.
        taken.front().delivery();
    }
}

void RequestQueue::WaitForAnswer() {
    std::unique_lock hold(m_lock);
    m_answered.wait_for(hold, std::chrono::milliseconds(20),
                        [this] { return std::ranges::any_of(m_requests, &Request::IsOwnAnswer); });
}

void RequestQueue::Drop() {
    std::list<Request> dropped;  // their workers are joined behind the lock
    std::lock_guard hold(m_lock);
    dropped.swap(m_requests);
}
