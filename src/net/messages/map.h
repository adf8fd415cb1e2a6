#pragma once

#include <cstdint>
#include <utility>
#include <vector>

#include "net/messages/message_form.h"

// Regions change hands: announced to all, built by each process, shown by all at one tick.
struct PrepareNewOwners {
    static constexpr GameMessageId Id = ID_MAP_REGION_UPDATE;
    static constexpr int32_t Several = -1;
    int32_t region = Several;
    uint8_t owner = 0;                           // of the one region
    std::vector<std::pair<int, int>> changes{};  // or regions with their owners
    bool alsoOriginal = false;                   // these also become their first owners

    void Form(MessageForm& form) {
        form(region);
        if (region != Several) return form(owner);
        form.Fields().List(
            changes,
            [](BitExchange& fields, std::pair<int, int>& change) {
                fields(change.first);
                fields.As<uint8_t>(change.second);
            },
            40);
        form(alsoOriginal);
    }
    void Apply();
};

// The process has built them.
struct NewOwnersReady {
    static constexpr GameMessageId Id = ID_OWNERSHIP_MAP_READY;
    static constexpr bool Timeless = true;
    uint64_t peerId = 0;

    void Form(MessageForm& form) { form.Peer(peerId); }
    void Answer(const MessageSender& sender);
};

struct SwitchToNewOwners {
    static constexpr GameMessageId Id = ID_MAP_REBUILD;

    void Form(MessageForm&) {}
    void Apply();
};

void SendOwnershipMapReady();
void SendMapRebuild();
