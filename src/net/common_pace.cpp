#include "net/common_pace.h"

#include <algorithm>
#include <deque>

#include "core/clock.h"
#include "core/text/language.h"
#include "core/text/text_format.h"
#include "net/message_delivery.h"
#include "net/message_queue.h"
#include "net/messages/chat.h"
#include "net/network_layer.h"
#include "net/network_session.h"
#include "net/sender_account.h"
#include "state/world_state.h"

namespace {

// In real ticks.
constexpr int64_t ReportPeriod = 6, LongestMemory = 1800;
constexpr int64_t SlownessBeforeNotice = 300, NoticePeriod = 7200, LongestSilence = 90;

// When the host's world began each tick, and when a client last told its own.
struct Passed {
    int64_t tick, at;
};
std::deque<Passed> Lately;
Passed LastReport{-1, 0};
int64_t LastFullPace = 0, NextNotice = 0;

void RememberTick(int64_t tick, int64_t now) {
    if (!Lately.empty() && Lately.back().tick > tick) Lately.clear();  // of another game
    if (Lately.empty() || Lately.back().tick < tick) Lately.push_back({tick, now});
    while (Lately.size() > 1 && Lately.front().at < now - LongestMemory) Lately.pop_front();
}

// Since the host's world left the tick at which the player's is.
float GetSecondsBehind(const NetPeer& peer, int64_t now) {
    const auto next = std::ranges::upper_bound(Lately, peer.reachedTick, {}, &Passed::tick);
    return next == Lately.end() ? 0 : static_cast<float>(now - next->at) / 60;
}

// What waits for his line shows at once that it is too slow; that his world stays behind shows anything else, but late.
float GetPaceOf(const NetPeer& peer, int64_t now) {
    if (peer.peerId == Session.hostPeerId || !peer.IsWaitedFor() || peer.reachedTick == -1) return 1;
    if (!HasShareLeft(peer.peerId)) return 1;  // what he told of it may wait here
    auto fall = [](float seconds, float from, float to) {
        return std::clamp((to - seconds) / (to - from), 0.0f, 1.0f);
    };
    return std::min(fall(Session.layer->GetBacklog(peer.peerId), 0.1f, 0.5f),
                    fall(GetSecondsBehind(peer, now), 1.0f, 2.0f));
}

void SetPaceForSlowest() {
    const int64_t now = GetRealTick();
    RememberTick(referenceWorld->tick, now);
    float pace = 1;
    const NetPeer* slowest = nullptr;
    for (NetPeer& peer : Session.connectedPeers) {
        const float own = GetPaceOf(peer, now);
        if (own > 0) peer.lastFollowed = now;
        if (own < pace) pace = own, slowest = &peer;
    }
    Session.paceOfSlowest = pace;
    constexpr int SlowerText = 4710;
    // Who isn't heard has lost the connection, which the screen tells.
    if (pace > 0.5f || slowest->lastHeard + LongestSilence < now) LastFullPace = now;
    if (now < LastFullPace + SlownessBeforeNotice || now < NextNotice) return;
    NextNotice = now + NoticePeriod;
    SendSystemChat(FormatText(GetUIString(SlowerText), slowest->name));
}

void TellReachedTick() {
    const int64_t now = GetRealTick(), tick = referenceWorld->tick;
    if (Session.joinPhase != JoinedNormally || tick == LastReport.tick || now < LastReport.at + ReportPeriod) return;
    LastReport = {tick, now};
    SendToHost(Encode(Pong{tick}));
}

}  // namespace

void KeepCommonPace() {
    if (referenceWorld && Session.sessionState == InGame) Session.isHost ? SetPaceForSlowest() : TellReachedTick();
}

bool CannotFollow(const NetPeer& peer) {
    constexpr int64_t LongestWait = 3600;
    return peer.lastFollowed != -1 && peer.lastFollowed + LongestWait < GetRealTick();
}

// A world never goes back, whatever its program says.
void NoteReachedTick(uint64_t peerId, int64_t tick) {
    NetPeer* peer = FindConnectedPeer(peerId);
    if (peer && referenceWorld)
        peer->reachedTick = std::max({peer->reachedTick, std::min(tick, referenceWorld->tick), int64_t{0}});
}
