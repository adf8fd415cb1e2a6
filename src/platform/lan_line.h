#pragma once

#include <cstdint>
#include <deque>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "platform/lan_frame.h"
#include "platform/lan_socket.h"
#include "platform/secure_datagrams.h"

// What two programs say to each other, in datagrams that nobody else can read or make. Messages are compressed as one
// stream, which travels in numbered pieces. Every datagram tells which of the other end's have come, and what something
// later has overtaken is sent again. So messages arrive whole, once and in order, however long the line was cut.
class LanLine {
  public:
    LanLine();
    ~LanLine();

    // What was said before waits for it. The secret is known at both ends alone.
    void Begin(uint64_t id, std::string_view secret, SecureDatagrams::Side side);
    uint64_t Id() const { return m_id; }  // the same at both ends; 0 before it begins

    void Add(char kind, std::string_view message);
    std::optional<LanFrame> TakeMessage(size_t largest);

    std::string TakeDatagram();  // the next that is due; empty when there is none
    // Only the newest of the other end shows that he lives, and where: anybody can send a copy.
    enum Origin { Stranger, OtherEnd, OtherEndNow };
    Origin Receive(std::string_view datagram);
    bool IsDamaged() const { return m_damaged || m_input.IsOversized(); }  // no honest program has sent this

    size_t WaitingBytes() const { return m_waitingBytes; }
    LanClock::duration Delay() const;       // of the oldest message that hasn't arrived
    LanClock::duration Backlog() const;     // of the oldest that hasn't left
    LanClock::duration Standstill() const;  // while something waits

    LanClock::time_point lastLinked = LanClock::now();

  private:
    static constexpr size_t MostUnderWay = 256;  // pieces; the other end keeps no more that come early
    struct Compression;
    struct Message {
        std::string bytes;
        LanClock::time_point added;
    };
    struct Piece {
        std::string bytes;
        LanClock::time_point added, sent{};
        int copies = 0;
        bool arrived = false;
    };
    uint64_t Oldest() const { return m_end - m_pieces.size(); }
    bool IsLost(const Piece& piece) const;
    void CutPieces();
    std::string ChoosePieces();
    std::string WriteHead();
    void ReadHead(std::string_view& datagram, bool newest);
    void NoteArrived(uint64_t number);
    void TakePiece(uint64_t number, std::string_view piece);
    void MeasureTrip(LanClock::duration sinceSent, LanClock::duration held);
    void AdaptWindow();

    uint64_t m_id = 0;
    std::optional<SecureDatagrams> m_secure;
    std::unique_ptr<Compression> m_compression;

    std::deque<Message> m_messages;  // that haven't been cut
    size_t m_cutBytes = 0;           // of the first of them
    std::deque<Piece> m_pieces;      // from the oldest that hasn't arrived on
    uint64_t m_end = 0;              // the number of the next
    size_t m_waitingBytes = 0;
    LanClock::time_point m_lastArrival, m_lastSent;
    LanClock::time_point m_seen;  // when the newest datagram left that is known to have arrived

    // How long an answer takes, and how many pieces may be under way: more until they get lost or wait somewhere.
    LanClock::duration m_trip{}, m_shortestTrip{}, m_shortestInRound = LanClock::duration::max();
    double m_window = 32;
    LanClock::time_point m_roundEnd;
    size_t m_arrivedInRound = 0, m_lostInRound = 0;
    bool m_wasFull = false, m_queued = false;  // in the last round

    uint64_t m_newest = 0;      // datagram
    uint32_t m_othersTime = 0;  // in it
    LanClock::time_point m_newestCame;
    bool m_answerDue = false, m_damaged = false;
    std::map<uint64_t, std::string> m_early;  // came before one that is missing
    uint64_t m_next = 0;
    LanFrameReader m_input;
};
