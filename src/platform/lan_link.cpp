#include "platform/lan_link.h"

#include <algorithm>
#include <cerrno>
#include <sys/socket.h>
#include <zlib.h>

namespace {

using namespace std::chrono_literals;

constexpr size_t HeadBytes = 5, CountBytes = 8;
enum OwnFrame : char { SignOfLife = 0, Packed = 1 };
constexpr LanClock::duration SignOfLifePeriod = 1s, TakenPeriod = 50ms, LongestClosing = 1s;
constexpr size_t MostBytesAtOnce = size_t{4} << 20;  // then the other links have their turn
constexpr size_t LargestPiece = 65536;               // of what is compressed: nobody unpacks more than that at once
constexpr int MostPiecesAtOnce = 2;
constexpr int RawDeflate = -15;

bool MustWait() { return errno == EAGAIN || errno == EINTR; }

void AppendNumber(std::string& bytes, uint64_t number, size_t width) {
    for (size_t i = 0; i < width; i++) bytes += static_cast<char>(number >> 8 * i);
}

uint64_t ReadNumber(std::string_view bytes) {
    uint64_t number = 0;
    for (size_t i = 0; i < bytes.size(); i++) number |= uint64_t{static_cast<uint8_t>(bytes[i])} << 8 * i;
    return number;
}

void AppendFrame(std::string& bytes, char kind, std::string_view body) {
    AppendNumber(bytes, body.size(), 4);
    bytes += kind;
    bytes += body;
}

}  // namespace

struct LanLink::Compression {
    Compression() {
        deflateInit2(&out, Z_DEFAULT_COMPRESSION, Z_DEFLATED, RawDeflate, MAX_MEM_LEVEL, Z_DEFAULT_STRATEGY);
        inflateInit2(&in, RawDeflate);
    }
    ~Compression() {
        deflateEnd(&out);
        inflateEnd(&in);
    }

    std::string Pack(std::string_view piece) {
        std::string packed(deflateBound(&out, piece.size()) + FlushBytes, '\0');
        SetBuffers(out, piece, packed);
        deflate(&out, Z_SYNC_FLUSH);
        std::string frame;
        AppendFrame(frame, Packed, std::string_view(packed).substr(0, packed.size() - out.avail_out));
        return frame;
    }
    // False for what nobody has packed, and for more than a piece.
    bool Unpack(std::string_view packed, std::string& frames) {
        std::string piece(LargestPiece + 1, '\0');
        SetBuffers(in, packed, piece);
        if (inflate(&in, Z_SYNC_FLUSH) != Z_OK || in.avail_in || !in.avail_out) return false;
        frames.append(piece, 0, piece.size() - in.avail_out);
        return true;
    }

  private:
    static constexpr size_t FlushBytes = 16;
    static void SetBuffers(z_stream& stream, std::string_view from, std::string& to) {
        stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(from.data()));
        stream.avail_in = static_cast<uInt>(from.size());
        stream.next_out = reinterpret_cast<Bytef*>(to.data());
        stream.avail_out = static_cast<uInt>(to.size());
    }

    z_stream out{}, in{};
};

LanLink::LanLink(Socket socket, const SecureIdentity& own, SecureStream::Side side)
    : m_socket(std::move(socket)),
      m_stream(own, side),
      m_output(m_stream.TakeOutput()),
      m_ended(!m_socket),
      m_lastHeard(LanClock::now()),
      m_lastSign(LanClock::now()) {}

LanLink::~LanLink() = default;

void LanLink::Send(char kind, std::string_view body) {
    if (!m_ended && !m_closing) AppendFrame(m_waiting, kind, body);
}

void LanLink::Compress() {
    while (!m_waiting.empty()) m_stream.Send(TakePiece());
    m_output += m_stream.TakeOutput();
    m_compression = std::make_unique<Compression>();
}

void LanLink::Close() {
    if (m_closing) return;
    m_closing = true;
    m_closingEnd = LanClock::now() + LongestClosing;
    Write();
}

std::string LanLink::TakePiece() {
    std::string piece = m_waiting.substr(m_waitingUsed, LargestPiece);
    m_waitingUsed += piece.size();
    if (2 * m_waitingUsed >= m_waiting.size()) m_waiting.erase(0, std::exchange(m_waitingUsed, 0));
    return piece;
}

// While the system takes no more, small frames gather here and are compressed together.
void LanLink::Write() {
    WriteOutput();
    for (int pieces = 0; pieces < MostPiecesAtOnce && m_output.empty() && HasOutput(); pieces++) {
        const std::string piece = TakePiece();
        m_stream.Send(m_compression ? m_compression->Pack(piece) : piece);
        m_output = m_stream.TakeOutput();
        WriteOutput();
    }
    if (m_closing && m_output.empty() && m_waiting.empty()) shutdown(Descriptor(), SHUT_WR);
}

// An error shows in reading, after all that had come before it.
void LanLink::WriteOutput() {
    size_t written = 0;
    while (written < m_output.size()) {
        const ssize_t sent = send(Descriptor(), m_output.data() + written, m_output.size() - written, MSG_NOSIGNAL);
        if (sent < 0 && MustWait()) break;
        if (sent < 0) {
            m_refused |= errno == ECONNREFUSED;
            shutdown(Descriptor(), SHUT_RD);
        }
        written = sent < 0 ? m_output.size() : written + static_cast<size_t>(sent);
    }
    m_output.erase(0, written);
}

void LanLink::Read() {
    char bytes[16384];
    // A stranger is heard to the end of what he may say, no further.
    for (size_t total = 0; total < MostBytesAtOnce && m_input.size() <= largestFrame + HeadBytes;) {
        const ssize_t size = recv(Descriptor(), bytes, sizeof bytes, 0);
        if (size <= 0) {
            m_ended = size == 0 || !MustWait();
            m_refused |= size < 0 && errno == ECONNREFUSED;
            return;
        }
        total += static_cast<size_t>(size);
        if (m_closing) continue;
        m_lastHeard = LanClock::now();
        if (!m_stream.Receive({bytes, static_cast<size_t>(size)}, m_input)) {
            m_ended = true;
            return;
        }
        m_output += m_stream.TakeOutput();
    }
}

void LanLink::SendSignOfLife() {
    const auto since = LanClock::now() - m_lastSign;
    if (since < (taken == m_takenTold ? SignOfLifePeriod : TakenPeriod)) return;
    std::string count;
    AppendNumber(count, m_takenTold = taken, CountBytes);
    Send(SignOfLife, count);
    m_lastSign = LanClock::now();
}

void LanLink::Transfer() {
    if (m_ended) return;
    Read();
    if (LanClock::now() > (m_closing ? m_closingEnd : m_lastHeard + longestSilence)) m_ended = true;
    if (HasRoom() && !OtherKey().empty()) SendSignOfLife();
    Write();
}

std::optional<LanLink::Frame> LanLink::TakeFrom(std::string& bytes, size_t& used, size_t largest) {
    const std::string_view rest = std::string_view(bytes).substr(used);
    const uint64_t size = rest.size() < HeadBytes ? 0 : ReadNumber(rest.substr(0, 4));
    if (size > largest) {
        m_ended = true;
        bytes.clear();
        used = 0;
    } else if (rest.size() < HeadBytes + size) {
        bytes.erase(0, std::exchange(used, 0));
    } else {
        used += HeadBytes + size;
        return Frame{rest[4], std::string(rest.substr(HeadBytes, size))};
    }
    return std::nullopt;
}

std::optional<LanLink::Frame> LanLink::TakeFrame() {
    while (!m_closing) {
        std::optional<Frame> frame = TakeFrom(m_unpacked, m_unpackedUsed, largestFrame);
        if (!frame) frame = TakeFrom(m_input, m_inputUsed, m_compression ? 2 * LargestPiece : largestFrame);
        if (!frame) break;
        if (frame->kind == Packed && m_compression) {
            if (m_compression->Unpack(frame->body, m_unpacked)) continue;
            m_ended = true;
            break;
        }
        if (frame->kind != SignOfLife || frame->body.size() != CountBytes) return frame;
        takenByOther = ReadNumber(frame->body);
    }
    return std::nullopt;
}
