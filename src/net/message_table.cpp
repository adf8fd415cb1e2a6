#include <array>

#include "net/message_kinds.h"

const MessageKind* FindMessageKind(int id) {
    using Table = std::array<const MessageKind*, 256>;
    static const Table table = [] {
        Table kinds{};
        for (MessageFamily family :
             {PauseMessages,      HeartbeatMessages,   ChatMessages,         RoomMessages,      ReconnectMessages,
              RejoinMessages,     DepartureMessages,   RatingMessages,       UnitOrderMessages, UnitCreationMessages,
              UnitSupplyMessages, UnitSettingMessages, UnitStateMessages,    ExplosionMessages, ScriptMessages,
              AISettingMessages,  MapMessages,         ConstructionMessages, ReserveMessages,   PlayerSettingMessages,
              DiplomacyMessages,  VoteMessages,        EventMessages})
            for (const MessageKind& kind : family) kinds[kind.id] = &kind;
        return kinds;
    }();
    return id >= 0 && id < 256 ? table[id] : nullptr;
}
