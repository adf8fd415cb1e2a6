#pragma once

#include <algorithm>
#include <limits>
#include <memory>
#include <optional>
#include <utility>

#include "core/memory/bit_stream.h"
#include "net/messages/kinds.h"
#include "state/tick_key.h"

struct GlobePoint;
struct MissileType;
struct Technology;
struct Unit;
struct UnitType;

// Each kind of message is a record whose function Form hands its fields to one of these, which writes or reads them;
// docs/architecture.md tells how to add one. What can't be makes a message void that is read.
class MessageForm {
  public:
    static MessageForm Writer(BitStream& stream) { return {BitExchange::Writer(stream), ID_PING, 0}; }
    // Units are looked up in the current world. Where one is missing that should be there, the host is asked for a new
    // state. The requester is known where a request is answered.
    static MessageForm Reader(BitStream& stream, GameMessageId id, TickKey stamp, const MessageSender* requester = {}) {
        MessageForm form{BitExchange::Reader(stream), id, stamp};
        form.m_requester = requester;
        return form;
    }
    // Only to learn in whose name the message speaks.
    static MessageForm Glance(BitStream& stream) {
        MessageForm form = Reader(stream, ID_PING, 0);
        form.m_glances = true;
        return form;
    }

    bool Writing() const { return m_form.Writing(); }
    bool Glances() const { return m_glances; }
    bool Valid() const { return m_valid && !m_form.Failed(); }
    void MakeVoid() { m_valid = false; }
    void Require(bool right) { m_valid &= right; }
    int SpeakerSaid() const { return m_form.Failed() && m_speaker == NoSpeaker ? UnknownSpeaker : m_speaker; }
    TickKey Stamp() const { return m_stamp; }  // of a message that is read
    const MessageSender* Requester() const { return m_requester; }
    BitExchange& Fields() { return m_form; }
    BitStream& Stream() { return m_form.Stream(); }

    // ---- In whose name it speaks ----
    void Speaker(Unit*& unit);  // in that of its owner
    void Speaker(int& player);
    void LongSpeaker(int& player);                      // whose number takes 32 bits
    void SpeaksFor(int player) { m_speaker = player; }  // which the record found out for itself

    // ---- Plain fields ----
    template <class T>
    void operator()(T& value) {
        m_form(value);
    }
    void operator()(bool& value) { m_form.Bit(value); }
    template <class... Values>
    requires(sizeof...(Values) > 1) void operator()(Values&... values) { ((*this)(values), ...); }
    template <class Wire, class T>
    void As(T& value) {
        m_form.As<Wire>(value);
    }
    void SignedByte(int32_t& value);
    void Peer(uint64_t& peerId) { As<int64_t>(peerId); }
    void Line(std::string& text, size_t longest);  // without breaks
    void Share(float& part);                       // of a whole, 0 to 1
    void Tick(int64_t& tick);                      // of the past or the near future, or -1 for never
    void Player(int& player);
    void Place(GlobePoint& point);      // by its place on the flat map
    void Direction(GlobePoint& point);  // by its vector

    // ---- Things by their numbers: there must be such a one ----
    void operator()(Unit*& unit);
    void operator()(UnitType*& type);
    void operator()(MissileType*& type);
    void operator()(Technology*& technology);
    void Either(UnitType*& unitType, MissileType*& missileType);
    // Or none, but no unknown one.
    void Maybe(Unit*& unit);
    void Maybe(Technology*& technology);
    // Or none; an unknown one counts as none. Gives its number.
    uint32_t IfKnown(Unit*& unit);
    void IfKnown(UnitType*& type);
    void IfKnown(MissileType*& type);
    // Whether the next number is that of a unit.
    bool IsUnitNext(const Unit* unit);

    // Elements behind their count, which has the width of Count; more are left out.
    template <class Count, class List, class Exchange>
    void Several(List& items, Exchange&& exchange) {
        Count count = static_cast<Count>(std::min<size_t>(items.size(), std::numeric_limits<Count>::max()));
        m_form(count);
        Each(items, count, exchange);
    }
    // The same where their count doesn't stand in front of them.
    template <class List, class Exchange>
    void Each(List& items, size_t count, Exchange&& exchange) {
        auto item = items.begin();
        for (size_t i = 0; i < count && Valid(); i++) {
            if (!Writing()) item = items.emplace(items.end());
            exchange(*item++);
        }
    }

  private:
    MessageForm(const BitExchange& form, GameMessageId id, TickKey stamp) : m_form(form), m_stamp(stamp), m_id(id) {}
    Unit* Find(uint32_t uid) const;

    BitExchange m_form;
    TickKey m_stamp;
    const MessageSender* m_requester = nullptr;
    int m_speaker = NoSpeaker;
    GameMessageId m_id;
    bool m_valid = true;
    bool m_glances = false;
};

// ---- Saying it ----

// Messages of the session itself carry no time stamp and count as they come:
//     static constexpr bool Timeless = true;
template <class Message>
constexpr bool IsTimeless = requires {
    Message::Timeless;
};

// As it goes out. Another stamp than that of the current world names the tick at which it counts.
template <class Message>
BitStream Encode(Message message, std::optional<TickKey> stamp = {}) {
    BitStream stream;
    if constexpr (IsTimeless<Message>)
        stream.WriteByte(Message::Id);
    else
        stamp ? StartMessage(stream, Message::Id, *stamp) : StartMessage(stream, Message::Id);
    MessageForm form = MessageForm::Writer(stream);
    message.Form(form);
    return stream;
}

// A request goes to whoever decides, which may be this process; anything else has happened and goes to all.
template <class Message>
void Say(Message message, bool request) {
    BitStream stream = Encode(std::move(message));
    DeliverMessage(stream, request);
}
template <class Message>
void Tell(Message message) {
    Say(std::move(message), false);
}
template <class Message>
void Ask(Message message) {
    Say(std::move(message), true);
}
// In the head world it has happened, elsewhere it is asked for.
bool IsRequest();
template <class Message>
void TellOrAsk(Message message) {
    Say(std::move(message), IsRequest());
}

// ---- Hearing it ----

template <class Message>
bool ReadMessage(Message& message, MessageForm form) {
    message.Form(form);
    if (!form.Valid()) return false;
    if constexpr (requires { message.Arrive(); }) message.Arrive();
    return true;
}

template <class Message>
struct HeardRecord final : HeardMessage {
    Message message;
    void Apply() override { message.Apply(); }
};

template <class Message>
std::unique_ptr<HeardMessage> HearMessage(BitStream& stream, TickKey stamp) {
    auto heard = std::make_unique<HeardRecord<Message>>();
    if (!ReadMessage(heard->message, MessageForm::Reader(stream, Message::Id, stamp))) return nullptr;
    if constexpr (requires { heard->message.unit; }) heard->unit = heard->message.unit;
    return heard;
}

template <class Message>
int FindSpeaker(BitStream& stream) {
    stream.SetReadPosition(IsTimeless<Message> ? StampBit : PayloadBit);
    Message message;
    MessageForm form = MessageForm::Glance(stream);
    message.Form(form);
    return form.SpeakerSaid();
}

void NoteUselessRequest(GameMessageId id, const char* handler);  // the log names the handler if there is one

template <class Message>
bool ReadFromStart(Message& message, BitStream& stream, const MessageSender* requester) {
    TickKey stamp = 0;
    stream.SetReadPosition(StampBit);
    if (!IsTimeless<Message>) stream.ReadInt64(stamp);
    return ReadMessage(message, MessageForm::Reader(stream, Message::Id, stamp, requester));
}

template <class Message>
void AnswerMessage(BitStream& stream, const MessageSender& sender) {
    Message message;
    if (!ReadFromStart(message, stream, &sender)) {
        if constexpr (requires { Message::NameInLog; }) return NoteUselessRequest(Message::Id, Message::NameInLog);
        return NoteUselessRequest(Message::Id, nullptr);
    }
    if constexpr (requires { message.Allows(0); })
        if (sender.remote && !message.Allows(sender.slot)) return NoteRefusal(Message::Id, sender);
    message.Answer(sender);
}

template <class Message>
void ReceiveMessage(BitStream& stream, const MessageSender& sender) {
    Message message;
    if (ReadFromStart(message, stream, nullptr)) message.Receive(sender);
}

// A row of a family. Besides its form a record has what its kind needs:
//     void Apply();                        changes the current world; `unit` is the one in whose step it is due
//     void Answer(const MessageSender&);   takes a request where the game is decided, in the head world
//     void Receive(const MessageSender&);  everywhere else, in place of waiting for its turn
//     bool Allows(int player);             takes out what he may not have; false when nothing is left
//     void Arrive();                       what counts at once, before its turn comes
// The worlds of others are some ticks behind, so Allows takes out only what could never have been allowed, or what
// nobody will miss. A request whose bytes differ from what is told is a record of its own.
template <class Message, class Request = Message>
constexpr MessageKind MessageRow(const char* name, uint8_t flags = 0) {
    MessageKind kind{.id = Message::Id, .name = name, .flags = flags};
    if constexpr (!IsTimeless<Message>) kind.hear = HearMessage<Message>;
    if (!(flags & AuthorityMessage)) kind.speaker = FindSpeaker<Request>;
    if constexpr (requires(Request request, const MessageSender& sender) { request.Answer(sender); })
        kind.onHost = AnswerMessage<Request>;
    if constexpr (requires(Message message, const MessageSender& sender) { message.Receive(sender); })
        kind.onClient = ReceiveMessage<Message>;
    kind.limited = requires(Request request) { request.Allows(0); };
    return kind;
}
