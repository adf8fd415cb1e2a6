#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/lan_socket.h"

// A connection that carries frames whole and in order: a length of four bytes, a kind, the body.
class LanLink {
  public:
    struct Frame {
        char kind = 0;
        std::string body;
    };

    explicit LanLink(Socket socket);

    void Send(char kind, std::string_view body = {});
    void Transfer();  // what the system takes or has now
    std::optional<Frame> TakeFrame();
    // Sends what waits, then ends.
    void Close();

    // Ended by the other side, by an error, by a frame above the limit or by silence.
    bool IsOver() const;
    bool WasRefused() const { return m_refused; }  // the machine was reached, and nobody listens there
    bool IsClosing() const { return m_closing; }
    bool HasOutput() const { return m_sent < m_output.size(); }
    int Descriptor() const { return m_socket.Descriptor(); }

    size_t largestFrame = 1024;
    LanClock::duration longestSilence = std::chrono::seconds(15);

  private:
    void Write();
    void Read();

    Socket m_socket;
    std::string m_output, m_input;
    size_t m_sent = 0, m_taken = 0;
    bool m_ended = false, m_refused = false, m_closing = false;
    LanClock::time_point m_lastHeard, m_closingEnd, m_nextSignOfLife;
};
