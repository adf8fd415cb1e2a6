#include "platform/lan_link.h"

#include <cerrno>
#include <sys/socket.h>
#include <utility>

namespace {

using namespace std::chrono_literals;

constexpr LanClock::duration LongestClosing = 1s;
constexpr size_t LargestFrame = 1024, MostBytesAtOnce = 65536;

bool MustWait() { return errno == EAGAIN || errno == EINTR; }

}  // namespace

LanLink::LanLink(Socket socket, const SecureIdentity& own, SecureStream::Side side)
    : m_socket(std::move(socket)),
      m_stream(own, side),
      m_output(m_stream.TakeOutput()),
      m_ended(!m_socket),
      m_lastHeard(LanClock::now()) {}

void LanLink::Send(char kind, std::string_view body) {
    if (!m_ended && !m_closing) AppendFrame(m_waiting, kind, body);
}

void LanLink::Close() {
    if (m_closing) return;
    m_closing = true;
    m_closingEnd = LanClock::now() + LongestClosing;
    Write();
}

// An error shows in reading, after all that had come before it.
void LanLink::Write() {
    if (!OtherKey().empty()) {
        m_stream.Send(std::exchange(m_waiting, {}));
        m_output += m_stream.TakeOutput();
    }
    while (!m_output.empty()) {
        const ssize_t sent = send(m_socket.Descriptor(), m_output.data(), m_output.size(), MSG_NOSIGNAL);
        if (sent < 0 && MustWait()) return;
        if (sent < 0) {
            m_refused |= errno == ECONNREFUSED;
            shutdown(m_socket.Descriptor(), SHUT_RD);
        }
        m_output.erase(0, sent < 0 ? m_output.size() : static_cast<size_t>(sent));
    }
    if (m_closing && m_waiting.empty()) shutdown(m_socket.Descriptor(), SHUT_WR);
}

void LanLink::Read() {
    char bytes[4096];
    // A stranger is heard to the end of what he may say, no further.
    for (size_t total = 0; total < MostBytesAtOnce && m_input.bytes.size() <= LargestFrame;) {
        const ssize_t size = recv(m_socket.Descriptor(), bytes, sizeof bytes, 0);
        if (size <= 0) {
            m_ended = size == 0 || !MustWait();
            m_refused |= size < 0 && errno == ECONNREFUSED;
            return;
        }
        total += static_cast<size_t>(size);
        if (m_closing) continue;
        NoteSignOfLife();
        if (!m_stream.Receive({bytes, static_cast<size_t>(size)}, m_input.bytes)) {
            m_ended = true;
            return;
        }
        m_output += m_stream.TakeOutput();
    }
}

void LanLink::Transfer() {
    if (m_ended) return;
    Read();
    if (LanClock::now() > (m_closing ? m_closingEnd : m_lastHeard + longestSilence)) m_ended = true;
    Write();
}

std::optional<LanFrame> LanLink::TakeFrame() {
    if (m_closing) return std::nullopt;
    std::optional<LanFrame> frame = m_input.Take(LargestFrame);
    m_ended |= m_input.IsOversized();
    return frame;
}
