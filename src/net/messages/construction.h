#pragma once

#include <cstdint>

#include "net/messages/message_form.h"
#include "state/construction_item.h"

// ---- What a nation builds. A counted message answers one of the requests that the player has in flight ----

struct ProductionItems {
    int player = 0;
    ConstructionQueue items{};
    bool counted = false;

    void Form(MessageForm& form);
};

// The whole queue. Whoever decides changes it and sends it to all.
struct ProductionQueue : ProductionItems {
    static constexpr GameMessageId Id = ID_CONSTRUCTION_QUEUE;

    void Apply();
    void Answer(const MessageSender& sender);
    bool Allows(int sender);
};

struct ProductionAddition : ProductionItems {
    static constexpr GameMessageId Id = ID_CONSTRUCTION_APPEND;

    void Apply();
    void Answer(const MessageSender& sender);
    bool Allows(int sender);
};

// ---- Edits by the panel: only asked for, the answer is the whole queue ----

struct BuildWish {
    static constexpr GameMessageId Id = ID_CONSTRUCTION_REQUEST;
    static constexpr bool Timeless = true;
    int player = 0;
    UnitType* unitType = nullptr;  // one of the two
    MissileType* missileType = nullptr;
    bool front = false;
    uint8_t count = 0;

    void Form(MessageForm& form) {
        form.Speaker(player);
        form.Either(unitType, missileType);
        form(front, count);
    }
    void Answer(const MessageSender& sender);
};

// Items have no common id: they are named by their type and their place among those of the same.
struct ItemEdit {
    static constexpr bool Timeless = true;
    int player = 0;
    int32_t typeId = 0;
    uint16_t ordinal = 0;

    void Form(MessageForm& form) {
        form.Speaker(player);
        form(typeId, ordinal);
    }
};

struct ItemLeaves : ItemEdit {
    static constexpr GameMessageId Id = ID_CONSTRUCTION_REMOVE;

    void Answer(const MessageSender& sender);
};

struct ItemComesFirst : ItemEdit {
    static constexpr GameMessageId Id = ID_CONSTRUCTION_MOVE;

    void Answer(const MessageSender& sender);
};

void SendConstructionQueue(int player, const ConstructionQueue& items, bool answer, bool request);
void RequestConstruction(int player, const ConstructionItem& item, bool front, int count);
void RequestConstructionRemove(int player, const ConstructionItem& item);  // one of the player's queue
void RequestConstructionMove(int player, const ConstructionItem& item);    // to the front
// Items that the local player's queue has got already.
void AppendConstructionItems(const ConstructionQueue& items);
void AnswerConstructionRequests();  // of other players' programs, after all that they sent
