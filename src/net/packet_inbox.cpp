/*
 * Keeps packets of each sender until its messages may be heard, and hears them in the order in
 * which they came. Take stores a packet and tries at once; Hear goes on with what was left over.
 * Both use HearFrom, which stops as soon as the sender has no share left. The host puts out a
 * sender whose backlog grows too large or lasts too long.
 */
#include "net/packet_inbox.h"

#include "net/message_delivery.h"
#include "net/message_queue.h"
#include "net/network_session.h"
#include "net/sender_account.h"

namespace {

constexpr size_t MostUnheardBytes = size_t{4} << 20;
constexpr int64_t MostTicksUnheard = 1800;

}  // namespace

void PacketInbox::Take(uint64_t sender, std::string packet, size_t largestBody) {
    if (IsPutOut(sender)) return PutOut(sender);  // he is here again
    Unheard& unheard = m_senders[sender];
    // The reader's own size counts too, so that many tiny packets also add up. HearFrom takes off
    // the same sum.
    unheard.bytes += packet.size() + sizeof(PacketReader);
    unheard.packets.emplace_back(std::move(packet), largestBody);
    HearFrom(sender, unheard);
    if (unheard.bytes > MostUnheardBytes && Session.layer && Session.isHost) PutOut(sender);
}

void PacketInbox::Hear() {
    for (auto& [sender, unheard] : m_senders) {
        HearFrom(sender, unheard);
        // With the queue last seen empty at tick 5000, the sender has to go from tick 6801 on.
        if (unheard.packets.empty())
            unheard.emptyAt = UITick;
        else if (UITick > unheard.emptyAt + MostTicksUnheard && Session.layer && Session.isHost && !IsPutOut(sender))
            PutOut(sender);
    }
}

// A message may end the session, and the layer with it.
void PacketInbox::HearFrom(uint64_t sender, Unheard& unheard) {
    // Kept only to compare: once a message has replaced or ended the layer, the loop must stop.
    const NetworkLayerLib* layer = Session.layer.get();
    auto isHeard = [&] { return layer && Session.layer.get() == layer && HasShareLeft(sender) && !IsPutOut(sender); };
    while (!unheard.packets.empty() && isHeard()) {
        const OnAccountOf account(sender);
        PacketReader& packet = unheard.packets.front();
        if (const auto message = packet.Next()) {
            DispatchMessage(reinterpret_cast<const uint8_t*>(message->data()), message->size(), sender);
        } else {
            // Has to come before pop_front, which destroys the reader that packet refers to.
            unheard.bytes -= packet.PacketSize() + sizeof packet;
            unheard.packets.pop_front();
        }
    }
}
