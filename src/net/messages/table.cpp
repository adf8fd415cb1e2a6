/*
 * Finds the description of a message by its id, through a table of 256 pointers that is filled
 * from the families of all message files. A second list holds the families that belong to the
 * room; AddRoomMessages extends both.
 */
#include <algorithm>
#include <array>
#include <vector>

#include "net/messages/kinds.h"

namespace {

using Table = std::array<const MessageKind*, 256>;

// What is said where players meet, before a game and around it.
std::vector<MessageFamily> RoomFamilies{ChatMessages, DepartureMessages, RejoinMessages};

void Add(Table& kinds, MessageFamily family) {
    // The table points into the family, whose entries must therefore outlive it. Ids have to lie
    // from 0 to 255, and a later entry replaces an earlier one with the same id.
    for (const MessageKind& kind : family) kinds[kind.id] = &kind;
}

Table& Kinds() {
    // Built at the first call, whoever makes it.
    static Table table = [] {
        Table kinds{};
        for (MessageFamily family :
             {PauseMessages,       HeartbeatMessages,    ChatMessages,      ReconnectMessages,     RejoinMessages,
              DepartureMessages,   RatingMessages,       UnitOrderMessages, UnitCreationMessages,  UnitSupplyMessages,
              UnitSettingMessages, UnitStateMessages,    ExplosionMessages, ScriptMessages,        AISettingMessages,
              MapMessages,         ConstructionMessages, ReserveMessages,   PlayerSettingMessages, DiplomacyMessages,
              VoteMessages,        EventMessages,        SightMessages,     SiegeMessages})
            Add(kinds, family);
        return kinds;
    }();
    return table;
}

}  // namespace

void AddRoomMessages(MessageFamily family) {
    Add(Kinds(), family);
    RoomFamilies.push_back(family);
}

bool IsMessageOfRoom(int id) {
    return std::ranges::any_of(RoomFamilies, [&](MessageFamily family) {
        return std::ranges::find(family, id, &MessageKind::id) != family.end();
    });
}

// Ids outside the table, such as -1 or 256, give null, as do free places in it.
const MessageKind* FindMessageKind(int id) { return id >= 0 && id < 256 ? Kinds()[id] : nullptr; }
