#include "platform/lan_line.h"

#include <algorithm>

namespace {

using namespace std::chrono_literals;

// A piece: its number, the kind of its message with a mark when another piece of it follows, and the part itself.
constexpr size_t NumberBytes = 8, PieceHeadBytes = NumberBytes + 1;
constexpr char MoreFollows = 0x40;
constexpr uint64_t MostEarlyPieces = 65536;
constexpr size_t MostDoubled = 32768, MostTripled = 6144;  // bytes that wait

}  // namespace

void LanLine::Add(char kind, std::string_view message) {
    do {
        const std::string_view part = message.substr(0, LargestPiece - PieceHeadBytes);
        message.remove_prefix(part.size());
        std::string bytes;
        for (size_t i = 0; i < NumberBytes; i++) bytes += static_cast<char>(m_end >> 8 * i);
        bytes += static_cast<char>(message.empty() ? kind : kind | MoreFollows);
        bytes += part;
        m_waitingBytes += bytes.size();
        m_unsentBytes += bytes.size();
        m_pieces.push_back({.bytes = std::move(bytes), .added = LanClock::now()});
        m_end++;
    } while (!message.empty());
}

void LanLine::Give(uint64_t number, LanLink& link, Load& load) {
    Piece& piece = *Find(number);
    piece.sent = LanClock::now();
    piece.carriers.push_back(&load);
    link.Send(PieceFrame, piece.bytes);
    load.parts.push_back({number, piece.bytes.size()});
    load.bytes += piece.bytes.size();
}

bool LanLine::IsOverdue() const {
    return Begin() < m_unsent && LanClock::now() > m_pieces.front().sent + m_usualTime * 3 / 2;
}

void LanLine::Send(LanLink& link, Load& load) {
    constexpr uint64_t MostAgain = 64;
    if (IsOverdue()) {
        const LanClock::time_point late = LanClock::now() - m_usualTime * 3 / 2;
        for (uint64_t number = Begin(); number < std::min(m_unsent, Begin() + MostAgain) && link.HasRoom(); number++) {
            const Piece& piece = *Find(number);
            if (!piece.arrived && piece.sent < late && !piece.IsWith(load)) Give(number, link, load);
        }
    }
    for (; m_unsent < m_end && link.HasRoom(); m_unsent++) {
        m_unsentBytes -= Find(m_unsent)->bytes.size();
        Give(m_unsent, link, load);
    }
    const size_t copies = m_waitingBytes < MostTripled ? 3 : m_waitingBytes < MostDoubled ? 2 : 1;
    m_sparse = std::max(m_sparse, Begin());
    auto wantsMore = [&](const Piece& piece) { return !piece.arrived && piece.carriers.size() < copies; };
    for (uint64_t number = m_sparse; number < m_unsent && link.HasRoom(); number++)
        if (const Piece& piece = *Find(number); wantsMore(piece) && !piece.IsWith(load)) Give(number, link, load);
    while (m_sparse < m_unsent && !wantsMore(*Find(m_sparse))) m_sparse++;
}

void LanLine::NoteTaken(Load& load, uint64_t taken) {
    size_t arrivedBytes = 0;
    for (; load.taken < taken && !load.parts.empty(); load.taken++) {
        const Load::Part part = load.parts.front();
        load.parts.pop_front();
        load.bytes -= part.bytes;
        Piece* const piece = Find(part.number);
        if (!piece) continue;
        if (!piece->carriers.empty() && piece->carriers.back() == &load) {
            constexpr LanClock::duration Shortest = 200ms;
            m_usualTime = std::max(Shortest, std::min(m_usualTime + m_usualTime / 64, LanClock::now() - piece->sent));
        }
        if (!std::exchange(piece->arrived, true)) arrivedBytes += part.bytes;
        m_lastArrival = LanClock::now();
    }
    while (!m_pieces.empty() && m_pieces.front().arrived) {
        m_waitingBytes -= m_pieces.front().bytes.size();
        m_pieces.pop_front();
    }
    MeasureSpeed(arrivedBytes);
}

void LanLine::Lose(Load& load) {
    for (const Load::Part& part : load.parts)
        if (Piece* piece = Find(part.number); piece && std::erase(piece->carriers, &load) && piece->carriers.empty())
            piece->sent = {};
}

// Only a line that always had something to send shows how fast it is.
void LanLine::MeasureSpeed(size_t arrivedBytes) {
    const std::chrono::duration<double> time = LanClock::now() - m_measuredSince;
    m_measuredBytes += arrivedBytes;
    m_wasIdle |= m_unsent == m_end;
    if (time < 1s) return;
    const double speed = static_cast<double>(std::exchange(m_measuredBytes, 0)) / time.count();
    m_speed = m_wasIdle ? std::max(m_speed, speed) : (std::min(m_speed, 2 * speed) + speed) / 2 + 1;
    m_measuredSince = LanClock::now();
    m_wasIdle = false;
}

bool LanLine::Take(std::string_view piece, size_t largestMessage) {
    if (piece.size() < PieceHeadBytes) return false;
    uint64_t number = 0;
    for (size_t i = 0; i < NumberBytes; i++) number |= uint64_t{static_cast<uint8_t>(piece[i])} << 8 * i;
    if (number < m_next) return true;  // came over another link already
    if (number - m_next > MostEarlyPieces) return false;
    piece.remove_prefix(NumberBytes);
    if (m_early.try_emplace(number, piece).second) m_earlyBytes += piece.size();
    while (!m_early.empty() && m_early.begin()->first == m_next) {
        const std::string bytes = std::move(m_early.extract(m_early.begin()).mapped());
        m_earlyBytes -= bytes.size();
        m_next++;
        m_message.append(bytes, 1);
        if (!(bytes[0] & MoreFollows)) m_messages.push_back({bytes[0], std::exchange(m_message, {})});
    }
    return m_message.size() <= largestMessage && m_earlyBytes <= 2 * largestMessage;
}

std::optional<LanLink::Frame> LanLine::TakeMessage() {
    if (m_messages.empty()) return std::nullopt;
    LanLink::Frame message = std::move(m_messages.front());
    m_messages.pop_front();
    return message;
}

LanClock::duration LanLine::Delay() const {
    return m_pieces.empty() ? LanClock::duration() : LanClock::now() - m_pieces.front().added;
}

LanClock::duration LanLine::Standstill() const {
    return m_pieces.empty() ? LanClock::duration() : LanClock::now() - std::max(m_pieces.front().added, m_lastArrival);
}

std::chrono::duration<double> LanLine::TimeLeft() const {
    return std::chrono::duration<double>(static_cast<double>(m_unsentBytes) / m_speed);
}
