#include "platform/lan_line.h"

#include <algorithm>
#include <zlib.h>

namespace {

using namespace std::chrono_literals;

// A datagram: the sender's time, that of the newest which has reached him, how long ago it did, the first piece that he
// misses, which later ones have come, and pieces with their number and size. None is larger than any network takes.
constexpr size_t TimeBytes = 4, NumberBytes = 8, PieceSizeBytes = 2;
constexpr size_t LargestPiece = 1100, MostPieceBytes = LargestPiece + NumberBytes + PieceSizeBytes;
constexpr size_t LargestBlock = 65536;  // is compressed at once: nobody unpacks more from a piece
constexpr LanClock::duration SignOfLifePeriod = 100ms, CopyPeriod = 20ms, LongestTrip = 30s;

uint32_t ToMicroseconds(LanClock::duration time) {
    return static_cast<uint32_t>(std::chrono::duration_cast<std::chrono::microseconds>(time).count());
}

LanClock::duration TimeSince(LanClock::time_point then) { return LanClock::now() - then; }

}  // namespace

struct LanLine::Compression {
    Compression() {
        constexpr int RawDeflate = -15;
        deflateInit2(&out, Z_DEFAULT_COMPRESSION, Z_DEFLATED, RawDeflate, MAX_MEM_LEVEL, Z_DEFAULT_STRATEGY);
        inflateInit2(&in, RawDeflate);
    }
    ~Compression() {
        deflateEnd(&out);
        inflateEnd(&in);
    }

    std::string Pack(std::string_view block) {
        constexpr size_t FlushBytes = 16;
        std::string packed(deflateBound(&out, block.size()) + FlushBytes, '\0');
        SetBuffers(out, block, packed);
        deflate(&out, Z_SYNC_FLUSH);
        return packed.substr(0, packed.size() - out.avail_out);
    }
    // False for what nobody has packed, and for more than a block.
    bool Unpack(std::string_view packed, std::string& bytes) {
        std::string block(LargestBlock + 1, '\0');
        SetBuffers(in, packed, block);
        if (inflate(&in, Z_SYNC_FLUSH) != Z_OK || in.avail_in || !in.avail_out) return false;
        bytes.append(block, 0, block.size() - in.avail_out);
        return true;
    }

  private:
    static void SetBuffers(z_stream& stream, std::string_view from, std::string& to) {
        stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(from.data()));
        stream.avail_in = static_cast<uInt>(from.size());
        stream.next_out = reinterpret_cast<Bytef*>(to.data());
        stream.avail_out = static_cast<uInt>(to.size());
    }

    z_stream out{}, in{};
};

LanLine::LanLine() = default;
LanLine::~LanLine() = default;

void LanLine::Begin(uint64_t id, std::string_view secret, SecureDatagrams::Side side) {
    m_id = id;
    m_secure.emplace(secret, side);
    if (!m_compression) m_compression = std::make_unique<Compression>();
    m_newest = 0;
    m_othersTime = 0;
}

// ---- What leaves ----

void LanLine::Add(char kind, std::string_view message) {
    std::string bytes;
    AppendFrame(bytes, kind, message);
    m_waitingBytes += bytes.size();
    m_messages.push_back({std::move(bytes), LanClock::now()});
}

// While the window is full, small messages gather and are compressed together.
void LanLine::CutPieces() {
    std::string block;
    const LanClock::time_point added = m_messages.front().added;
    while (!m_messages.empty() && block.size() < LargestBlock) {
        const std::string& first = m_messages.front().bytes;
        const size_t size = std::min(first.size() - m_cutBytes, LargestBlock - block.size());
        block.append(first, m_cutBytes, size);
        m_cutBytes += size;
        if (m_cutBytes < first.size()) break;
        m_messages.pop_front();
        m_cutBytes = 0;
    }
    const std::string packed = m_compression->Pack(block);
    for (size_t i = 0; i < packed.size(); i += LargestPiece, m_end++)
        m_pieces.push_back({.bytes = packed.substr(i, LargestPiece), .added = added});
    m_waitingBytes += packed.size() - block.size();
}

// Something that left well after it has arrived. While nothing gets through, nothing is sent again.
bool LanLine::IsLost(const Piece& piece) const { return piece.copies && piece.sent + m_trip / 8 + 5ms < m_seen; }

// What is missing goes first. While little is under way, everything goes twice: then a lost packet delays nothing.
std::string LanLine::ChoosePieces() {
    const LanClock::time_point now = LanClock::now();
    auto underWay = static_cast<double>(std::ranges::count_if(
        m_pieces, [this](const Piece& one) { return one.copies && !one.arrived && !IsLost(one); }));
    if (underWay < m_window && !m_messages.empty() && (m_pieces.empty() || m_pieces.back().copies)) CutPieces();
    const bool roomy = 2 * underWay < m_window && !m_queued;
    m_wasFull |= 2 * underWay >= m_window;
    std::string chosen;
    for (size_t i = 0; i < std::min(m_pieces.size(), MostUnderWay); i++) {
        Piece& piece = m_pieces[i];
        const bool lost = IsLost(piece), due = lost || !piece.copies;
        const bool copy = roomy && piece.copies % 2 == 1 && now > piece.sent + CopyPeriod;
        if (piece.arrived || !(due ? underWay < m_window : copy)) continue;
        if (chosen.size() + NumberBytes + PieceSizeBytes + piece.bytes.size() > MostPieceBytes) continue;
        AppendNumber(chosen, Oldest() + i, NumberBytes);
        AppendNumber(chosen, piece.bytes.size(), PieceSizeBytes);
        chosen += piece.bytes;
        m_lostInRound += lost;
        underWay += due;
        piece.sent = now;
        piece.copies++;
    }
    return chosen;
}

std::string LanLine::WriteHead() {
    std::string head;
    AppendNumber(head, ToMicroseconds(LanClock::now().time_since_epoch()), TimeBytes);
    AppendNumber(head, m_othersTime, TimeBytes);
    AppendNumber(head, ToMicroseconds(TimeSince(m_newestCame)), TimeBytes);
    AppendNumber(head, m_next, NumberBytes);
    std::string early(MostUnderWay / 8, '\0');
    for (const auto& [number, piece] : m_early) early[(number - m_next) / 8] |= char(1 << (number - m_next) % 8);
    return head + early;
}

std::string LanLine::TakeDatagram() {
    if (!m_secure) return {};
    AdaptWindow();
    const std::string pieces = ChoosePieces();
    if (pieces.empty() && !m_answerDue && TimeSince(m_lastSent) < SignOfLifePeriod) return {};
    m_answerDue = false;
    m_lastSent = LanClock::now();
    return m_secure->Close(WriteHead() + pieces);
}

// ---- What comes ----

LanLine::Origin LanLine::Receive(std::string_view datagram) {
    const std::optional<SecureDatagrams::Opened> opened = m_secure ? m_secure->Open(datagram) : std::nullopt;
    if (!opened) return Stranger;
    const bool newest = opened->number > m_newest;
    std::string_view content = opened->plain;
    ReadHead(content, newest);
    m_newest = std::max(m_newest, opened->number);
    while (!content.empty() && !m_damaged) {
        const uint64_t number = TakeNumber(content, NumberBytes);
        const size_t size = TakeNumber(content, PieceSizeBytes);
        TakePiece(number, content.substr(0, size));
        content.remove_prefix(std::min(size, content.size()));
        m_answerDue = true;
    }
    return newest ? OtherEndNow : OtherEnd;
}

void LanLine::ReadHead(std::string_view& datagram, bool newest) {
    const auto time = static_cast<uint32_t>(TakeNumber(datagram, TimeBytes));
    const auto seen = static_cast<uint32_t>(TakeNumber(datagram, TimeBytes));
    const auto held = static_cast<uint32_t>(TakeNumber(datagram, TimeBytes));
    if (newest) {
        m_othersTime = time;
        m_newestCame = LanClock::now();
        const uint32_t since = ToMicroseconds(m_newestCame.time_since_epoch()) - seen;
        if (seen) MeasureTrip(std::chrono::microseconds(since), std::chrono::microseconds(held));
    }
    const uint64_t next = TakeNumber(datagram, NumberBytes);
    m_damaged |= next > m_end || datagram.size() < MostUnderWay / 8;
    if (m_damaged) return;
    for (uint64_t number = Oldest(); number < next; number++) NoteArrived(number);
    for (uint64_t i = 0; i < MostUnderWay; i++)
        if (datagram[i / 8] >> i % 8 & 1) NoteArrived(next + i);
    datagram.remove_prefix(MostUnderWay / 8);
    for (; !m_pieces.empty() && m_pieces.front().arrived; m_pieces.pop_front())
        m_waitingBytes -= m_pieces.front().bytes.size();
}

void LanLine::NoteArrived(uint64_t number) {
    if (number < Oldest() || number >= m_end || std::exchange(m_pieces[number - Oldest()].arrived, true)) return;
    m_lastArrival = LanClock::now();
    m_arrivedInRound++;
}

void LanLine::TakePiece(uint64_t number, std::string_view piece) {
    if (number < m_next) return;  // once more
    m_damaged |= number - m_next >= MostUnderWay || piece.empty();
    if (m_damaged) return;
    m_early.try_emplace(number, piece);
    while (!m_early.empty() && m_early.begin()->first == m_next && !m_damaged) {
        m_damaged = !m_compression->Unpack(m_early.begin()->second, m_input.bytes);
        m_early.erase(m_early.begin());
        m_next++;
    }
}

std::optional<LanFrame> LanLine::TakeMessage(size_t largest) { return m_input.Take(largest); }

// ---- How fast ----

void LanLine::MeasureTrip(LanClock::duration sinceSent, LanClock::duration held) {
    const LanClock::duration trip = std::max<LanClock::duration>(sinceSent - held, 1us);
    if (trip > LongestTrip) return;
    const bool first = m_trip == 0s;
    m_seen = std::max(m_seen, LanClock::now() - sinceSent);
    m_trip = first ? trip : (7 * m_trip + trip) / 8;
    m_shortestTrip = first ? trip : std::min(m_shortestTrip, trip);
    m_shortestInRound = std::min(m_shortestInRound, trip);
}

void LanLine::AdaptWindow() {
    const LanClock::time_point now = LanClock::now();
    if (now < m_roundEnd) return;
    constexpr double LeastWindow = 8;
    const LanClock::duration wait = m_shortestInRound < LongestTrip ? m_shortestInRound - m_shortestTrip : 0ms;
    m_queued = wait > m_shortestTrip / 4 + 10ms;
    const bool crowded = wait > m_shortestTrip / 2 + 150ms || m_lostInRound > 2 + m_arrivedInRound / 4;
    if (crowded || m_wasFull)
        m_window = std::clamp(m_window * (crowded ? 0.75 : 1.5), LeastWindow, double{MostUnderWay});
    m_shortestTrip += m_shortestTrip / 1024;  // the way may have changed
    m_shortestInRound = LongestTrip;
    m_arrivedInRound = m_lostInRound = 0;
    m_wasFull = false;
    m_roundEnd = now + std::max<LanClock::duration>(m_trip, 1ms);
}

LanClock::duration LanLine::Delay() const { return m_pieces.empty() ? Backlog() : TimeSince(m_pieces.front().added); }

LanClock::duration LanLine::Backlog() const {
    const auto unsent = std::ranges::find(m_pieces, 0, &Piece::copies);
    if (unsent != m_pieces.end()) return TimeSince(unsent->added);
    return m_messages.empty() ? LanClock::duration() : TimeSince(m_messages.front().added);
}

LanClock::duration LanLine::Standstill() const { return std::min(Delay(), TimeSince(m_lastArrival)); }
