#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

#include "net/messages/message_form.h"
#include "net/network_game.h"

class BitStream;
struct Unit;

// Messages wait until the reference world reaches their tick. One thread at a time uses the queue: who steps the
// reference world, or between its steps the simulation thread.

// Null for a message that can't be used: an unknown kind, a unit that isn't there, a stream that ends too early.
std::unique_ptr<HeardMessage> HearGameMessage(BitStream& stream);

void QueueGameMessage(BitStream& stream);  // unless it can't be used
void ClearMessageQueue();
void DropQueuedMessagesAfter(TickKey key);  // the head world starts anew there
void DetachReplayEntries();                 // before the recorder goes

// What the calling thread queues from now on goes there in place of the queue; null ends it. For the simulation thread,
// while the main thread uses the queue.
using SentMessages = std::vector<uint8_t>;  // one behind the other, each with its length in front
void KeepSentMessagesIn(SentMessages* place);
bool KeepsSentMessages();
void QueueSentMessages(const SentMessages& messages);

// What the head world sent while it stepped its units it will send again if it is set back. The rest it won't: answers
// to requests, and all else that was done to it between two ticks. Such messages block, as do the kinds that say so.
bool IsHeadRebuildAllowed();                      // no blocking message and no new unit waits
int64_t DelayPastBlockingMessages(int64_t tick);  // the first tick from this one on that has none behind it

// What is due is applied to the current world.
void ApplyDueMessages();
void ApplyDueMessagesOfUnit(Unit& unit);
void ApplyDueVisibilityMessages();
bool IsApplyingMessages();
bool IsMessageWaiting(int id, const std::function<bool(const HeardMessage&)>& isMeant = {});
template <class Message, class Test>
bool IsMessageWaiting(Test isMeant) {
    return IsMessageWaiting(Message::Id, [&](const HeardMessage& heard) {
        return isMeant(static_cast<const HeardRecord<Message>&>(heard).message);
    });
}
