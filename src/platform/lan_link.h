#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/lan_frame.h"
#include "platform/lan_socket.h"
#include "platform/secure_stream.h"

// A connection in which two players prove who they are, and tell that they come and go. What they say all the time
// takes another way, which no lost packet holds up: see LanLine.
class LanLink {
  public:
    LanLink(Socket socket, const SecureIdentity& own, SecureStream::Side side);

    // Empty until the other one has proved who he is; nothing leaves and nothing arrives before.
    const std::string& OtherKey() const { return m_stream.OtherKey(); }
    const std::string& Name() const { return m_stream.Name(); }  // a secret of both ends, and of no other link

    void Send(char kind, std::string_view body = {});  // with the next transfer
    void Transfer();                                   // what the system takes or has now
    std::optional<LanFrame> TakeFrame();
    // Sends what waits, then ends.
    void Close();
    void NoteSignOfLife() { m_lastHeard = LanClock::now(); }

    // Ended by the other side, by an error, by a frame above the limit or by silence.
    bool IsOver() const { return m_ended; }
    bool WasRefused() const { return m_refused; }  // the machine was reached, and nobody listens there
    bool IsClosing() const { return m_closing; }
    bool HasOutput() const { return !m_output.empty() || (!m_waiting.empty() && !OtherKey().empty()); }
    LanClock::duration Silence() const { return LanClock::now() - m_lastHeard; }
    const Socket& GetSocket() const { return m_socket; }

    LanClock::duration longestSilence = std::chrono::seconds(15);

  private:
    void Write();
    void Read();

    Socket m_socket;
    SecureStream m_stream;
    std::string m_waiting;  // frames
    std::string m_output;   // as it leaves
    LanFrameReader m_input;
    bool m_ended = false, m_refused = false, m_closing = false;
    LanClock::time_point m_lastHeard, m_closingEnd;
};
