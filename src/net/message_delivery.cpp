#include <algorithm>
#include <mutex>
#include <utility>
#include <vector>

#include "ai/ai_threads.h"
#include "core/bit_stream.h"
#include "core/log.h"
#include "core/thread_settings.h"
#include "core/world_slot.h"
#include "hud/game_speed.h"
#include "net/chat_messages.h"
#include "net/message_kinds.h"
#include "net/message_queue.h"
#include "net/network_layer.h"
#include "net/network_session.h"
#include "net/rating_messages.h"
#include "session/head_world.h"
#include "session/replay.h"
#include "session/world_state.h"
#include "units/unit.h"
#include "units/unit_queries.h"
#include "warplan/world_lock.h"

namespace {

constexpr size_t PayloadBit = 72;
constexpr int LocalEventCode = 2139;  // concerns nobody else

bool Receiving = false;  // a message may load a map, whose progress screen comes here again

std::mutex WaitingLock;
std::vector<std::pair<BitStream, MessageSender>> Waiting;

MessageSender LocalSender() { return {.steamId = GetOwnSteamId(), .slot = LocalPlayer, .remote = false}; }

int MessageId(const BitStream& stream) { return stream.ByteCount() ? stream.Data()[0] : -1; }

void AnswerLater(const BitStream& stream, const MessageSender& sender) {
    std::lock_guard lock(WaitingLock);
    Waiting.emplace_back(stream, sender);
}

// A client may stand at the pause's tick already. The head world can go back to it once the reference world is there.
bool IsPauseAhead() {
    return IsNetworkGame() && IsPlayerPausing(-1) && !referenceWorld->gameOver &&
           referenceWorld->tick + referenceWorld->tickInProgress < Session.AllowedTick &&
           headWorld->tick > Session.AllowedTick;
}

void AnswerRequest(BitStream& stream, const MessageSender& sender) {
    const MessageKind* kind = FindMessageKind(MessageId(stream));
    if (!kind || !kind->onHost) return;
    if (IsPauseAhead()) return AnswerLater(stream, sender);
    HeadWorldScope scope;
    stream.SetReadPosition(0);
    kind->onHost(stream, sender);
}

void QueueForReferenceWorld(BitStream& stream) {
    WorldScope scope(referenceWorld);
    stream.SetReadPosition(0);
    QueueGameMessage(stream);
}

bool StaysHere(BitStream& stream) {
    if (MessageId(stream) != ID_EVENT_NOTIFY) return false;
    uint8_t player = 0;
    int32_t code = 0;
    stream.SetReadPosition(PayloadBit);
    return stream.ReadByte(player) && stream.ReadInt32(code) && code == LocalEventCode;
}

// In the game room there is no world that the game's own messages could be about.
bool MakesSenseWithoutGame(const MessageKind& kind) {
    for (MessageFamily family : {RoomMessages, ChatMessages, DepartureMessages, RejoinMessages})
        if (std::ranges::count(family, kind.id, &MessageKind::id)) return !kind.decode;
    return false;
}

// A request that speaks for somebody else than its sender is refused.
bool MaySpeak(const MessageKind& kind, BitStream& stream, const MessageSender& sender) {
    if (!sender.remote || !kind.speaker) return true;
    WorldScope scope(headWorld ? headWorld : GetCurrentWorld());
    int speaker = kind.speaker(stream);
    return speaker < 0 || speaker == sender.slot;
}

}  // namespace

void StartMessage(BitStream& stream, GameMessageId id) {
    const WorldState& world = *GetCurrentWorld();
    stream.WriteByte(id);
    stream.WriteInt64(MakeTickKey(world.tick, world.tickInProgress));
}

void DeliverMessage(BitStream& stream, bool request) {
    if (!request) {
        BroadcastMessage(stream);
    } else if (!headWorld) {
        SendToHost(stream);
    } else if (MayUseHeadWorld()) {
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
    if (headWorld)
        for (auto& [stream, sender] : requests) AnswerRequest(stream, sender);
}

std::unique_ptr<GameMessage> TakeRequest(BitStream& stream) {
    RewindHeadWorldIfPaused();
    std::unique_ptr<GameMessage> message = DecodeGameMessage(stream);
    if (!message)
        if (const MessageKind* kind = FindMessageKind(MessageId(stream)))
            LogWarning("%s: a request for something that isn't there\n", kind->name);
    return message;
}

int ReadMessagePlayer(GameMessage& message, BitStream& stream) {
    uint8_t player = MaxPlayers;
    stream.ReadByte(player);
    if (player < PlayerCount) return player;
    message.valid = false;
    return 0;
}

static int OwnerOfUnitAt(BitStream& stream, size_t bit) {
    uint32_t uid = 0;
    stream.SetReadPosition(bit);
    const Unit* unit = stream.ReadUInt32(uid) ? FindUnitByUID(uid) : nullptr;
    return unit ? unit->Owner : -1;
}

int OwnerOfFirstUnit(BitStream& stream) { return OwnerOfUnitAt(stream, PayloadBit); }
int OwnerOfUnitBehindBit(BitStream& stream) { return OwnerOfUnitAt(stream, PayloadBit + 1); }

int FirstPlayer(BitStream& stream) {
    uint8_t player = 0;
    stream.SetReadPosition(PayloadBit);
    return stream.ReadByte(player) ? player : -1;
}

void BroadcastMessage(BitStream& stream) {
    if (headWorld) QueueForReferenceWorld(stream);
    if (Session.layer && !StaysHere(stream)) Session.layer->SendToAll(stream);
}

void SendToHost(const BitStream& stream) {
    if (Session.layer && Session.hostSteamId != Session.layer->ownSteamId)
        Session.layer->SendToPeer(stream, Session.hostSteamId);
}

void SendToPeer(uint64_t steamId, BitStream& stream) {
    if (headWorld && steamId == Session.hostSteamId)
        QueueForReferenceWorld(stream);
    else if (Session.layer && Session.isHost)
        Session.layer->SendToPeer(stream, steamId);
}

void DispatchMessage(const uint8_t* bytes, size_t length, uint64_t senderSteamId) {
    const MessageKind* kind = length ? FindMessageKind(bytes[0]) : nullptr;
    MessageSender sender;
    if (!kind || !IdentifySender(kind->id, senderSteamId, length, sender)) return;
    if (!referenceWorld && !MakesSenseWithoutGame(*kind)) return;
    BitStream stream(bytes, length);
    if (!Session.isHost) {
        if (kind->onClient)
            kind->onClient(stream, sender);
        else
            QueueGameMessage(stream);
        return;
    }
    if (kind->flags & AuthorityMessage || !MaySpeak(*kind, stream, sender)) {
        LogWarning("%s from player %d refused\n", kind->name, sender.slot);
        return;
    }
    stream.SetReadPosition(0);
    if (!kind->onHost) {
        QueueGameMessage(stream);
    } else if (headWorld) {
        AnswerRequest(stream, sender);
    } else {
        kind->onHost(stream, sender);
    }
}

void PumpNetworkCallbacks() {
    if (IsMainThread() && !Receiving) Session.retiredLayer.reset();
}

void ProcessNetworkFrame() {
    PumpNetworkCallbacks();
    if (!IsMainThread() || !MayUseHeadWorld()) return;  // the simulation fills the queue
    if (Receiving) return;
    if (Session.layer) {
        Receiving = true;
        Session.layer->Receive();
        Receiving = false;
        if (!Session.layer) return;
        if (Session.sessionState == InGame) PublishOwnRating();
        if (Session.isHost && Session.keepAliveEnabled) SendKeepAlive();
    }
    const WorldState* world = GetCurrentWorld();
    if (!world || world->isHead) return;
    AIHold hold(AIHold::IfIdle);
    if (!hold) return;
    const PlanWorldHold plans;
    FeedReplay();
    ApplyDueMessages();
}
