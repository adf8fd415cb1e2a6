#include "net/messages/map.h"

#include "core/memory/bit_stream.h"
#include "net/message_queue.h"
#include "net/messages/game_message.h"
#include "net/messages/kinds.h"
#include "net/network_session.h"
#include "players/land/ownership_jobs.h"
#include "seams/turns.h"
#include "session/head_world.h"
#include "state/units/schedule.h"
#include "state/world_state.h"

namespace {

constexpr int32_t SeveralRegions = -1;

void ExchangeChange(BitExchange& form, RegionOwnerChange& change) {
    form(change.region);
    form(change.owner);
}

// `flag`: the new owners also become the first ones.
void ExchangeRegionUpdate(BitExchange form, GameMessage& message) {
    form(message.int0);
    if (message.int0 != SeveralRegions) return form.As<uint8_t>(message.int1);
    form.List(message.regionChanges, ExchangeChange, 40);
    form.Bit(message.flag);
}

void SendRegionUpdate(GameMessage& message) {
    BitStream stream;
    StartMessage(stream, ID_MAP_REGION_UPDATE);
    ExchangeRegionUpdate(BitExchange::Writer(stream), message);
    BroadcastMessage(stream);
}

void ApplyRegionUpdateMessage(int region, int owner) { SetPendingOwnershipJob({{{region, owner}}, false, false}); }

void ApplyRegionUpdateBatch(const std::vector<RegionOwnerChange>& changes, bool setsOriginalOwner) {
    OwnershipMapJob job{{}, true, setsOriginalOwner};
    for (const RegionOwnerChange& change : changes) job.changes.emplace_back(change.region, change.owner);
    if (!job.changes.empty()) SetPendingOwnershipJob(std::move(job));
}

void ApplyRegionUpdate(GameMessage& message) {
    if (message.int0 == SeveralRegions) return ApplyRegionUpdateBatch(message.regionChanges, message.flag);
    ApplyRegionUpdateMessage(message.int0, message.int1);
}

void ApplyMapRebuild(GameMessage&) {
    ApplyOwnershipJob();
    if (!headWorld) return;
    HeadWorldScope scope;
    ResetOccupationContacts();  // cities have other enemies now
}

constexpr MessageKind MapKinds[] = {
    {.id = ID_MAP_REGION_UPDATE,
     .name = "ID_MAP_REGION_UPDATE",
     .flags = BlockingMessage | AuthorityMessage,
     .decode = [](GameMessage& message,
                  BitStream& stream) { ExchangeRegionUpdate(BitExchange::Reader(stream), message); },
     .apply = ApplyRegionUpdate},
    {.id = ID_OWNERSHIP_MAP_READY,
     .name = "ID_OWNERSHIP_MAP_READY",
     .flags = BlockingMessage | MemberMessage,
     .onHost = [](BitStream&, const MessageSender& sender) { AddOwnershipAck(sender.steamId); }},
    {.id = ID_MAP_REBUILD,
     .name = "ID_MAP_REBUILD",
     .flags = BlockingMessage | AuthorityMessage,
     .decode = [](GameMessage&, BitStream&) {},
     .apply = ApplyMapRebuild},
};

}  // namespace

constexpr MessageFamily MapMessages = MapKinds;

void SendRegionOwnerChange(int region, int owner) {
    GameMessage message;
    message.int0 = region;
    message.int1 = owner;
    SendRegionUpdate(message);
}

void SendRegionOwnerChanges(const std::vector<std::pair<int, int>>& regionsAndOwners, bool alsoOriginal) {
    GameMessage message;
    message.int0 = SeveralRegions;
    message.flag = alsoOriginal;
    for (auto [region, owner] : regionsAndOwners)
        message.regionChanges.push_back({region, static_cast<uint8_t>(owner)});
    SendRegionUpdate(message);
}

void SendOwnershipMapReady() {
    if (headWorld) return AddOwnershipAck(GetOwnSteamId());
    BitStream stream;
    stream.WriteByte(ID_OWNERSHIP_MAP_READY);
    stream.WriteInt64(static_cast<int64_t>(GetOwnSteamId()));
    SendToHost(stream);
}

void SendMapRebuild() {
    HeadWorldScope scope;
    HoldHeadWorld();
    BitStream stream;
    StartMessage(stream, ID_MAP_REBUILD);
    BroadcastMessage(stream);
}
