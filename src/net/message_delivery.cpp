#include "net/message_delivery.h"

#include <algorithm>
#include <deque>
#include <limits>
#include <mutex>
#include <optional>
#include <utility>
#include <vector>

#include "core/clock.h"
#include "core/log.h"
#include "core/memory/bit_stream.h"
#include "core/threads/thread_settings.h"
#include "core/threads/world_slot.h"
#include "core/ui_clock.h"
#include "net/message_queue.h"
#include "net/messages/construction.h"
#include "net/messages/kinds.h"
#include "net/messages/message_form.h"
#include "net/messages/pause.h"
#include "net/network_layer.h"
#include "net/network_session.h"
#include "net/sender_account.h"
#include "seams/turns.h"
#include "state/units/unit.h"
#include "state/units/unit_lookup.h"
#include "state/world_state.h"

namespace {

constexpr int LocalEventCode = 2139;  // concerns nobody else

std::mutex WaitingLock;
std::vector<std::pair<BitStream, MessageSender>> Waiting;

// Of a client, the oldest first.
struct UnansweredRequest {
    BitStream stream;
    int64_t askedAt;  // UI tick
};
std::deque<UnansweredRequest> Unanswered;

thread_local size_t ToldBytes = 0;

MessageSender LocalSender() { return {.peerId = GetOwnPeerId(), .slot = LocalPlayer, .remote = false}; }

int MessageId(const BitStream& stream) { return stream.ByteCount() ? stream.Data()[0] : -1; }

void AnswerRequest(BitStream& stream, const MessageSender& sender) {
    const MessageKind* kind = FindMessageKind(MessageId(stream));
    if (!kind || !kind->onHost) return;
    if (kind->id == ID_PAUSE_REQUEST && Session.pauseAwaited) return AnswerLater(stream, sender);  // one at a time
    HeadWorldScope scope;
    stream.SetReadPosition(0);
    kind->onHost(stream, sender);
}

int SpeakerOf(const MessageKind& kind, BitStream& stream) { return kind.speaker ? kind.speaker(stream) : NoSpeaker; }

bool EditsConstruction(int id) {
    return id == ID_CONSTRUCTION_QUEUE || id == ID_CONSTRUCTION_APPEND || id == ID_CONSTRUCTION_REQUEST ||
           id == ID_CONSTRUCTION_REMOVE || id == ID_CONSTRUCTION_MOVE;
}

// The host answers in order, with a message of the same kind but for a pause. All that is asked about the production is
// answered with one queue.
void NoteAnswer(const MessageKind& kind, BitStream& stream) {
    constexpr int64_t LongestAnswerTicks = 300;  // what a host takes longer for while he is heard was refused
    while (!Session.newHostAwaited && !Unanswered.empty() && Unanswered.front().askedAt < UITick - LongestAnswerTicks)
        Unanswered.pop_front();
    if (Unanswered.empty()) return;
    // The answer may hold less than the request that the speaker is read from.
    BitStream copy(stream.Data(), stream.ByteCount());
    const int speaker = SpeakerOf(kind, copy);
    if (speaker != NoSpeaker && speaker != LocalPlayer) return;
    const int asked = kind.id == ID_PLAYER_PAUSED ? ID_PAUSE_REQUEST : kind.id;
    auto isAnswered = [&](const UnansweredRequest& request) { return MessageId(request.stream) == asked; };
    if (kind.id == ID_CONSTRUCTION_QUEUE)
        std::erase_if(Unanswered,
                      [](const UnansweredRequest& asked) { return EditsConstruction(MessageId(asked.stream)); });
    else if (auto request = std::ranges::find_if(Unanswered, isAnswered); request != Unanswered.end())
        Unanswered.erase(request);
}

void QueueForReferenceWorld(BitStream& stream) {
    if (KeepsSentMessages()) return QueueGameMessage(stream);
    WorldScope scope(referenceWorld);
    stream.SetReadPosition(0);
    QueueGameMessage(stream);
}

bool StaysHere(BitStream& stream) {
    // A client that repeats what the host did has nothing to tell.
    if (!Session.isHost) return FindMessageKind(MessageId(stream))->flags & AuthorityMessage;
    if (MessageId(stream) != ID_EVENT_NOTIFY) return false;
    uint8_t player = 0;
    int32_t code = 0;
    stream.SetReadPosition(PayloadBit);
    return stream.ReadByte(player) && stream.ReadInt32(code) && code == LocalEventCode;
}

// In the game room there is no world that the game's own messages could be about.
bool MakesSenseWithoutGame(const MessageKind& kind) { return !kind.hear && IsMessageOfRoom(kind.id); }

// Of another player's process. What else he may not have is left out as the request is taken.
bool MaySend(const MessageKind& kind, BitStream& stream, const MessageSender& sender) {
    if (kind.flags & AuthorityMessage) return false;
    if (kind.flags & MemberMessage) return true;
    if (sender.slot < 0) return false;
    WorldScope scope(headWorld ? headWorld : GetCurrentWorld());
    const int speaker = SpeakerOf(kind, stream);
    if (speaker == NoSpeaker) return kind.limited;
    return speaker == UnknownSpeaker || speaker == sender.slot;
}

}  // namespace

// Of another process one request of a kind waits, the newest.
void AnswerLater(const BitStream& stream, const MessageSender& sender) {
    std::lock_guard lock(WaitingLock);
    auto isOvertaken = [&](const auto& waiting) {
        return waiting.second.peerId == sender.peerId && MessageId(waiting.first) == MessageId(stream);
    };
    if (sender.remote) std::erase_if(Waiting, isOvertaken);
    Waiting.emplace_back(stream, sender);
}

void StartMessage(BitStream& stream, GameMessageId id, TickKey stamp) {
    stream.WriteByte(id);
    stream.WriteInt64(stamp);
}

void StartMessage(BitStream& stream, GameMessageId id) {
    const WorldState& world = *GetCurrentWorld();
    StartMessage(stream, id, MakeTickKey(world.tick, world.tickInProgress));
}

void DeliverMessage(BitStream& stream, bool request) {
    if (!request) {
        BroadcastMessage(stream);
    } else if (!headWorld) {
        Unanswered.push_back({stream, UITick});
        SendToHost(stream);
    } else if (ClaimHeadWorld()) {
        AnswerRequest(stream, LocalSender());
    } else {
        AnswerLater(stream, LocalSender());
    }
}

void RunWaitingRequests() {
    decltype(Waiting) requests;
    {
        std::lock_guard lock(WaitingLock);
        requests.swap(Waiting);
    }
    for (auto& [stream, sender] : requests) {
        if (!headWorld) return;
        std::optional<OnAccountOf> account;
        if (sender.remote) account.emplace(sender.peerId);
        AnswerRequest(stream, sender);
    }
}

void ClearWaitingRequests() {
    std::lock_guard lock(WaitingLock);
    Waiting.clear();
    Unanswered.clear();
}

bool IsAnswerAwaited(int id, const Unit& unit) {
    auto isMeant = [&](BitStream stream) {
        uint32_t uid = 0;
        stream.SetReadPosition(PayloadBit);
        return MessageId(stream) == id && stream.ReadUInt32(uid) && uid == unit.UID;
    };
    if (IsMessageWaiting(id, [&](const HeardMessage& heard) { return heard.unit == &unit; })) return true;
    if (std::ranges::any_of(Unanswered, isMeant, &UnansweredRequest::stream)) return true;
    std::lock_guard lock(WaitingLock);
    return std::ranges::any_of(Waiting,
                               [&](const auto& waiting) { return !waiting.second.remote && isMeant(waiting.first); });
}

void AskNewHost() {
    for (UnansweredRequest& request : std::exchange(Unanswered, {})) DeliverMessage(request.stream, true);
    Unanswered.clear();  // once is enough
}

void NoteRefusal(GameMessageId id, const MessageSender& sender) {
    if (sender.remote && NoteRefusedKind(sender.peerId, id))
        LogWarning("%s from player %d refused\n", FindMessageKind(id)->name, sender.slot);
}

void NoteUselessRequest(GameMessageId id, const char* handler) {
    if (handler)
        LogWarning("%s - unit not found!\n", handler);
    else
        LogWarning("%s: a request for something that isn't there\n", FindMessageKind(id)->name);
}

size_t CountToldBytes() { return ToldBytes; }

void BroadcastMessage(BitStream& stream) {
    constexpr size_t BytesOfAMessage = 256;  // in the queue and in the replay
    ToldBytes += stream.ByteCount() + BytesOfAMessage;
    CountWords(stream.ByteCount(), Everybody);
    if (headWorld) QueueForReferenceWorld(stream);
    if (Session.layer && !StaysHere(stream)) Session.layer->SendToAll(stream);
}

void SendToHost(const BitStream& stream) {
    if (Session.layer && Session.hostPeerId != Session.layer->ownPeerId)
        Session.layer->SendToPeer(stream, Session.hostPeerId);
}

void SendToPeer(uint64_t peerId, BitStream& stream) {
    CountWords(stream.ByteCount(), peerId);
    if (headWorld && peerId == Session.hostPeerId)
        QueueForReferenceWorld(stream);
    else if (Session.layer && Session.isHost)
        Session.layer->SendToPeer(stream, peerId);
}

void DispatchMessage(const uint8_t* bytes, size_t length, uint64_t senderPeerId) {
    const MessageKind* kind = length ? FindMessageKind(bytes[0]) : nullptr;
    MessageSender sender;
    if (!kind || !IdentifySender(kind->id, senderPeerId, sender))
        return void(length && Session.isHost && NoteRefusedKind(senderPeerId, bytes[0]));
    if (!referenceWorld && !MakesSenseWithoutGame(*kind)) return;
    BitStream stream(bytes, length);
    if (!Session.isHost) {
        NoteAnswer(*kind, stream);
        if (kind->onClient)
            kind->onClient(stream, sender);
        else
            QueueGameMessage(stream);
        return;
    }
    if (!MaySend(*kind, stream, sender)) return NoteRefusal(kind->id, sender);
    stream.SetReadPosition(0);
    if (!kind->onHost) {
        QueueGameMessage(stream);
    } else if (headWorld) {
        AnswerRequest(stream, sender);
    } else {
        kind->onHost(stream, sender);
    }
}
