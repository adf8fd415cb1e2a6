#pragma once

#include <algorithm>
#include <cstdint>
#include <deque>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "platform/lan_link.h"

// What two programs say to each other, over several links at once: one that has lost a packet stands still for a while,
// and then the others carry what it owes. Messages travel in numbered pieces, and arrive whole, once and in order even
// when every link breaks and new ones come.
class LanLine {
  public:
    // What a link carries that isn't known to have arrived.
    struct Load {
        struct Part {
            uint64_t number;
            size_t bytes;
        };
        std::deque<Part> parts;
        size_t bytes = 0;
        uint64_t taken = 0;
    };

    void Add(char kind, std::string_view message);
    bool HasWork() const { return m_unsent < m_end || m_sparse < m_end || IsOverdue(); }
    // Gives the link what it has room for: what is overdue elsewhere, what nobody has carried yet, and while that is
    // little, what too few others carry: then a packet that gets lost delays nothing.
    void Send(LanLink& link, Load& load);
    void NoteTaken(Load& load, uint64_t taken);
    void Lose(Load& load);  // its link has ended

    // False for a piece that the other end can't have sent, or when a message gets larger than allowed.
    bool Take(std::string_view piece, size_t largestMessage);
    std::optional<LanLink::Frame> TakeMessage();

    size_t WaitingBytes() const { return m_waitingBytes; }
    LanClock::duration Delay() const;                // of the oldest piece that hasn't arrived
    LanClock::duration Standstill() const;           // while something waits
    std::chrono::duration<double> TimeLeft() const;  // until the links can take what none has had

    uint64_t id = 0;  // the same at both ends; 0 before the first link
    LanClock::time_point lastLinked = LanClock::now();

    static constexpr char PieceFrame = 2;
    static constexpr size_t LargestPiece = 8192;

  private:
    struct Piece {
        std::string bytes;
        LanClock::time_point added, sent{};
        std::vector<const Load*> carriers{};
        bool arrived = false;

        bool IsWith(const Load& load) const { return std::ranges::count(carriers, &load) > 0; }
    };
    uint64_t Begin() const { return m_end - m_pieces.size(); }
    Piece* Find(uint64_t number) { return number >= Begin() && number < m_end ? &m_pieces[number - Begin()] : nullptr; }
    bool IsOverdue() const;
    void Give(uint64_t number, LanLink& link, Load& load);
    void MeasureSpeed(size_t arrivedBytes);

    std::deque<Piece> m_pieces;  // from the oldest that hasn't arrived on
    uint64_t m_end = 0;          // the number of the next that is added
    uint64_t m_unsent = 0;       // of the first that no link has had
    uint64_t m_sparse = 0;       // of the first that could do with more
    size_t m_waitingBytes = 0, m_unsentBytes = 0;
    LanClock::time_point m_lastArrival;
    LanClock::duration m_usualTime = std::chrono::milliseconds(200);  // in which a piece arrives when nothing is lost

    double m_speed = 1e6;  // bytes a second; of a line that was never full a guess
    LanClock::time_point m_measuredSince = LanClock::now();
    size_t m_measuredBytes = 0;
    bool m_wasIdle = true;  // since then

    std::map<uint64_t, std::string> m_early;  // came before one that is missing
    size_t m_earlyBytes = 0;
    uint64_t m_next = 0;
    std::string m_message;  // as far as it has come
    std::deque<LanLink::Frame> m_messages;
};
