#pragma once

#include <cstdint>
#include <deque>
#include <string>

#include "platform/lan_link.h"

// What one program says to another, whatever links carry it: everything waits until it has arrived, so a new link goes
// on where the old one broke off.
class LanLine {
  public:
    void Add(char kind, std::string_view body);
    void Send(LanLink& link);  // as much as it has room for
    // A link has come, and so much had arrived there by then.
    void GoOn(uint64_t arrived);
    void NoteArrived(uint64_t arrived);

    bool HasUnsent() const { return m_sent < m_waiting.size(); }
    size_t WaitingBytes() const { return m_waitingBytes; }
    // Since the oldest frame that hasn't arrived was added.
    LanClock::duration Delay() const;

    uint64_t id = 0;        // the same at both ends; 0 before the first link
    uint64_t received = 0;  // frames
    LanClock::time_point lastLinked = LanClock::now();

  private:
    struct Waiting {
        char kind;
        std::string body;
        LanClock::time_point since;
    };
    std::deque<Waiting> m_waiting;
    size_t m_sent = 0, m_waitingBytes = 0;
    uint64_t m_arrived = 0;  // of all that was added
};
