#include "net/messages/peer_forms.h"

#include <algorithm>

#include "core/memory/bit_stream.h"
#include "core/text/text.h"
#include "net/message_queue.h"
#include "net/network_layer.h"
#include "state/player.h"

namespace {

void ExchangeIntroduction(BitExchange& form, NetPeer& peer) {
    for (std::string* text : {&peer.name, &peer.idText}) {
        form(*text);
        *text = TakeLine(*text, LongestPeerText);
    }
    for (int32_t* rating : {&peer.baseRating, &peer.rating, &peer.shownRating}) {
        form(*rating);
        *rating = std::clamp(*rating, -1, HighestRating);
    }
    form(peer.gamesCount);
    peer.gamesCount = std::clamp(peer.gamesCount, 0, HighestRating);
}

}  // namespace

bool IsSlotOrNone(int slot) { return slot >= -1 && slot < MaxPlayers; }

bool ExchangePeer(BitExchange& form, NetPeer& peer) {
    form.As<int64_t>(peer.peerId);
    ExchangeIntroduction(form, peer);
    form.Bit(peer.ready);
    form(peer.slot);
    form(peer.secondSlot);
    return !form.Failed() && IsSlotOrNone(peer.slot) && IsSlotOrNone(peer.secondSlot);
}

void Introduction::Form(MessageForm& form) {
    ExchangeIntroduction(form.Fields(), peer);
    form(peer.accountId);
}

void Introduction::Identify(const MessageSender& sender) {
    peer.peerId = sender.peerId;
    peer.accountId = Session.layer ? Session.layer->GetAccount(sender.peerId) : "";
    if (peer.name.find_first_not_of(' ') == peer.name.npos)
        peer.name = "???";  // else it could pass for the game itself in the chat
}
