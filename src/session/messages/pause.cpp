#include "net/messages/pause.h"

#include <algorithm>
#include <cmath>

#include "core/log.h"
#include "core/threads/world_slot.h"
#include "core/ui_clock.h"
#include "net/message_delivery.h"
#include "net/message_queue.h"
#include "net/messages/heartbeat.h"
#include "net/network_layer.h"
#include "net/network_session.h"
#include "seams/turns.h"
#include "session/game_speed.h"
#include "state/world_events.h"
#include "state/world_state.h"

namespace {

// The next tick that the world hasn't begun.
int64_t NextTick(const WorldState& world) { return world.tick + world.tickInProgress; }

// No reference world gets beyond the head world, whatever tick a client names.
int64_t ReachableTick(int64_t named) { return std::min(named, NextTick(*headWorld)); }

int64_t PauseAskedAt = 0;  // UI tick

// Pauses of a moment, one after the other, would hold up the game more than they cost.
bool HasTimeForPause(int player) {
    const int threshold = static_cast<int>(std::round(GetFullPauseBudget() / SpeedDial::PausePerMs * 0.03));
    return GetPauseTimeLeft(player) > threshold;
}

// The game has stood still since he asked.
void ChargeWait(int player) {
    const int64_t ms = (UITick - PauseAskedAt) * 1000 / 60;
    SetPauseBudget(player, static_cast<int>(std::max<int64_t>(GetPauseBudget(player) - ms * SpeedDial::PausePerMs, 0)));
}

// A client learns a budget at once, not at the message's tick.
void NoteBudget(int player, int32_t budget) {
    if (!headWorld) SetPauseBudget(player, budget);
}

constexpr MessageKind PauseBeginsRow() {
    MessageKind row = MessageRow<PauseBegins>("ID_PLAYER_PAUSED", AuthorityMessage);
    row.speaker = FindSpeaker<PauseBegins>;  // whose request it answers
    return row;
}

constexpr MessageKind PauseKinds[] = {
    PauseBeginsRow(),
    MessageRow<PauseEnds>("ID_PLAYER_RESUMED"),
    MessageRow<GameSpeedWish>("ID_PLAYER_GAME_SPEED"),
    MessageRow<PauseWish>("ID_PAUSE_REQUEST"),
    MessageRow<PauseTick>("ID_PAUSE_REPLY", AuthorityMessage),
    MessageRow<PauseConfirmed>("ID_PAUSE_CONFIRM", MemberMessage),
};

}  // namespace

constexpr MessageFamily PauseMessages = PauseKinds;

// ---- The pause itself, and the speed ----

void PauseBegins::Arrive() { NoteBudget(player, budget); }
void PauseBegins::Apply() {
    SetPlayerPause(true, player, limited);
    Session.PausePending = false;
}

void PauseEnds::Arrive() { NoteBudget(player, budget); }
void PauseEnds::Apply() {
    // A client goes on unlimited only where the host finds that he has no time left.
    const bool timeUsedUp = !headWorld && !limited && player == LocalPlayer && IsPlayerPausing(player);
    SetPlayerPause(false, player, limited || timeUsedUp);
    if (timeUsedUp) Happened.pauseTimeUsedUp();
}
void PauseEnds::Answer(const MessageSender&) { SendPlayerResumed(player, limited, false); }

void GameSpeedWish::Arrive() {
    speed = std::clamp<uint8_t>(speed, 1, SpeedDial::Steps);  // 0 would be a pause that costs nothing
    NoteBudget(player, budget);
}
void GameSpeedWish::Apply() { SetPlayerSpeed(player, speed); }
void GameSpeedWish::Answer(const MessageSender&) { SendPlayerGameSpeed(player, speed, false); }

// ---- Agreeing on its tick ----

void PauseWish::Answer(const MessageSender& sender) {
    if (!headWorld || (sender.remote && !HasTimeForPause(player))) return;
    Session.PauseRequester = player;
    Session.PauseLimited = limited;
    const int64_t agreed = std::max(ReachableTick(tick), DelayPastBlockingMessages(NextTick(*referenceWorld)));
    Session.AllowedTick = agreed;
    Session.PauseBarrierActive = true;
    Session.pauseAwaited = true;
    PauseAskedAt = UITick;
    for (NetPeer& peer : Session.connectedPeers)
        peer.confirmedTick = peer.peerId == GetOwnPeerId() ? agreed : peer.IsWaitedFor() ? -1 : NextTick(*headWorld);
    Tell(PauseTick{agreed});
    CompletePauseIfConfirmed();
}

void PauseTick::Receive(const MessageSender&) {
    if (!referenceWorld) return;
    tick = std::max(tick, NextTick(*referenceWorld));
    Session.AllowedTick = tick;
    Session.PausePending = true;
    SendToHost(Encode(PauseConfirmed{GetOwnPeerId(), tick}));
}

void PauseConfirmed::Answer(const MessageSender& sender) {
    if (!headWorld) return;
    if (NetPeer* peer = FindConnectedPeer(sender.peerId))
        peer->confirmedTick = std::max<int64_t>(ReachableTick(tick), 0);
    if (Session.pauseAwaited) CompletePauseIfConfirmed();
}

void RequestPause(bool limited) {
    if (LocalPlayer < 0 || (limited && !HasTimeForPause(LocalPlayer))) return;
    const int64_t tick = NextTick(*referenceWorld);
    if (!headWorld) Session.AllowedTick = tick;  // a client stands still at once
    Ask(PauseWish{tick, LocalPlayer, limited});
}

void RequestResume(bool limited) {
    if (LocalPlayer < 0 && (limited || !IsNetworkGame())) return;
    SendPlayerResumed(LocalPlayer, limited, !InHeadWorld());
}

void RequestGameSpeed(int speed) {
    if (LocalPlayer >= 0) SendPlayerGameSpeed(LocalPlayer, speed, !InHeadWorld());
}

void SendPlayerPaused(int player, int64_t tick, bool limited) {
    BitStream stream = Encode(PauseBegins{player, limited, GetPauseBudget(player)}, MakeTickKey(tick, false));
    BroadcastMessage(stream);
}

void SendPlayerResumed(int player, bool limited, bool request) {
    Say(PauseEnds{player, GetPauseBudget(player), limited}, request);
}

void SendPlayerGameSpeed(int player, int speed, bool request) {
    Say(GameSpeedWish{player, static_cast<uint8_t>(speed), GetPauseBudget(player)}, request);
}

// What stays silent can't have gone beyond the head world, so it finds the pause before it.
void EndPauseWait() {
    constexpr int64_t LongestWait = 300;
    if (!Session.pauseAwaited || !headWorld || UITick < PauseAskedAt + LongestWait) return;
    HeadWorldScope scope;
    for (NetPeer& peer : Session.connectedPeers)
        if (peer.confirmedTick == -1) {
            LogWarning("%s has not confirmed the pause\n", peer.name.c_str());
            peer.confirmedTick = NextTick(*headWorld);
        }
    CompletePauseIfConfirmed();
}

void CompletePauseIfConfirmed() {
    int64_t tick = Session.AllowedTick;
    if (Session.layer)
        for (const NetPeer& peer : Session.connectedPeers) {
            if (!IsValidPeerId(peer.peerId)) continue;
            if (peer.confirmedTick == -1) return;
            tick = std::max(tick, peer.confirmedTick);
        }
    Session.pauseAwaited = false;
    ChargeWait(Session.PauseRequester);
    SetPlayerPause(true, Session.PauseRequester, Session.PauseLimited);
    tick = DelayPastBlockingMessages(tick);
    SendTickHeartbeat(tick, Session.SpeedMultiplier, -1);
    SendPlayerPaused(Session.PauseRequester, tick, Session.PauseLimited);
}
