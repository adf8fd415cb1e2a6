#include "platform/lan_link.h"

#include <cerrno>
#include <sys/socket.h>

namespace {

using namespace std::chrono_literals;

constexpr size_t HeadBytes = 5;
constexpr char SignOfLife = 0;
constexpr auto SignOfLifePeriod = 1s, LongestClosing = 1s;
constexpr size_t MostWaitingOutput = size_t{256} << 20;
constexpr size_t MostBytesAtOnce = size_t{4} << 20;  // then the other links have their turn

bool MustWait() { return errno == EAGAIN || errno == EINTR; }

}  // namespace

LanLink::LanLink(Socket socket)
    : m_socket(std::move(socket)),
      m_ended(!m_socket),
      m_lastHeard(LanClock::now()),
      m_nextSignOfLife(LanClock::now() + SignOfLifePeriod) {}

void LanLink::Send(char kind, std::string_view body) {
    if (m_output.size() - m_sent > MostWaitingOutput) m_ended = true;
    if (m_ended || m_closing) return;
    for (int shift = 0; shift < 32; shift += 8) m_output += static_cast<char>(body.size() >> shift);
    m_output += kind;
    m_output += body;
    m_nextSignOfLife = LanClock::now() + SignOfLifePeriod;
    Write();
}

void LanLink::Close() {
    if (m_closing) return;
    m_closing = true;
    m_closingEnd = LanClock::now() + LongestClosing;
    Write();
}

// An error shows in reading, after all that had come before it.
void LanLink::Write() {
    while (HasOutput()) {
        ssize_t sent = send(Descriptor(), m_output.data() + m_sent, m_output.size() - m_sent, MSG_NOSIGNAL);
        if (sent < 0 && MustWait()) return;
        if (sent < 0) shutdown(Descriptor(), SHUT_RD);
        m_sent = sent < 0 ? m_output.size() : m_sent + static_cast<size_t>(sent);
    }
    m_output.clear();
    m_sent = 0;
    if (m_closing) shutdown(Descriptor(), SHUT_WR);
}

void LanLink::Read() {
    m_input.erase(0, std::exchange(m_taken, 0));
    char bytes[65536];
    for (size_t total = 0; total < MostBytesAtOnce;) {
        ssize_t size = recv(Descriptor(), bytes, sizeof bytes, 0);
        if (size <= 0) {
            m_ended = size == 0 || !MustWait();
            m_refused = size < 0 && errno == ECONNREFUSED;
            return;
        }
        total += static_cast<size_t>(size);
        if (m_closing) continue;
        m_input.append(bytes, static_cast<size_t>(size));
        m_lastHeard = LanClock::now();
    }
}

void LanLink::Transfer() {
    if (m_ended) return;
    Read();
    if (LanClock::now() > (m_closing ? m_closingEnd : m_lastHeard + longestSilence)) m_ended = true;
    if (LanClock::now() > m_nextSignOfLife) Send(SignOfLife);
    if (HasOutput()) Write();
}

std::optional<LanLink::Frame> LanLink::TakeFrame() {
    while (!m_closing && m_input.size() - m_taken >= HeadBytes) {
        std::string_view rest = std::string_view(m_input).substr(m_taken);
        size_t size = 0;
        for (int i = 3; i >= 0; i--) size = size << 8 | static_cast<uint8_t>(rest[i]);
        if (size > largestFrame) m_ended = true;
        if (size > largestFrame || rest.size() < HeadBytes + size) break;
        m_taken += HeadBytes + size;
        if (rest[4] != SignOfLife) return Frame{rest[4], std::string(rest.substr(HeadBytes, size))};
    }
    return std::nullopt;
}

bool LanLink::IsOver() const { return m_ended; }
