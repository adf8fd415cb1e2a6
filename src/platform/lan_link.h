#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "platform/lan_socket.h"
#include "platform/secure_stream.h"

struct z_stream_s;

// A connection between two players that carries frames whole and in order: a length of four bytes, a kind, the body.
class LanLink {
  public:
    struct Frame {
        char kind = 0;
        std::string body;
    };

    LanLink(Socket socket, const SecureIdentity& own, SecureStream::Side side);
    ~LanLink();
    LanLink(const LanLink&) = delete;
    LanLink& operator=(const LanLink&) = delete;

    // Empty until the other one has proved who he is; nothing leaves and nothing arrives before.
    const std::string& OtherKey() const { return m_stream.OtherKey(); }
    const std::string& Name() const { return m_stream.Name(); }  // the same at both ends, and of no other link

    // Leaves with the next transfer. What comes when there is no room is better kept by whoever sends it.
    void Send(char kind, std::string_view body = {});
    bool HasRoom() const { return m_output.empty() && m_waiting.size() < MostWaiting; }
    void Transfer();  // what the system takes or has now
    std::optional<Frame> TakeFrame();
    // Sends what waits, then ends.
    void Close();
    // From now on both directions are compressed as a whole: the other end has to say the same at this frame.
    void Compress();

    // Ended by the other side, by an error, by a frame above the limit or by silence.
    bool IsOver() const { return m_ended; }
    bool WasRefused() const { return m_refused; }  // the machine was reached, and nobody listens there
    bool IsClosing() const { return m_closing; }
    bool HasOutput() const { return !m_output.empty() || (!m_waiting.empty() && !OtherKey().empty()); }
    LanClock::duration Silence() const { return LanClock::now() - m_lastHeard; }
    int Descriptor() const { return m_socket.Descriptor(); }

    size_t largestFrame = 1024;
    LanClock::duration longestSilence = std::chrono::seconds(15);
    // Each end tells the other, with its signs of life, how many of its frames have come. Whoever uses the link counts.
    uint64_t taken = 0, takenByOther = 0;

  private:
    static constexpr size_t MostWaiting = 4096;
    struct Compression;

    void Write();
    void WriteOutput();
    void Read();
    void SendSignOfLife();
    std::string TakePiece();
    std::optional<Frame> TakeFrom(std::string& bytes, size_t& used, size_t largest);
    void Unpack(std::string_view packed);

    Socket m_socket;
    SecureStream m_stream;
    std::unique_ptr<Compression> m_compression;
    std::string m_waiting;            // frames
    std::string m_output;             // as it leaves
    std::string m_input, m_unpacked;  // frames, and those that came compressed in one
    size_t m_waitingUsed = 0, m_inputUsed = 0, m_unpackedUsed = 0;
    bool m_ended = false, m_refused = false, m_closing = false;
    uint64_t m_takenTold = 0;
    LanClock::time_point m_lastHeard, m_closingEnd, m_lastSign;
};
