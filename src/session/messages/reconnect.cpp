#include "net/messages/reconnect.h"

#include <algorithm>
#include <cmath>

#include "core/log.h"
#include "core/threads/world_slot.h"
#include "net/message_delivery.h"
#include "net/message_queue.h"
#include "net/network_session.h"
#include "rules/units/unit_type.h"
#include "rules/units/values.h"
#include "session/worlds.h"
#include "state/units/unit.h"
#include "state/units/unit_class.h"
#include "state/world_state.h"
#include "units/movement/motion.h"

namespace {

bool CanMove(const Unit& unit) {
    return IsSatellite(unit) || unit.Type->Speed > 0 ||
           GetProjectedValue(*unit.Type, DisassembleTimeProperty, unit.Owner) > 0;
}

UnitStateRecord StateOfUnit(Unit& unit) {
    // Every copy of the unit gets a route that begins where it stands.
    if (!unit.Route) unit.Route = std::make_unique<Route>();
    if (unit.Route->steps.empty()) unit.Route->ResetToPoint(unit.Position);
    UnitStateRecord state;
    state.UID = unit.UID;
    state.heading = unit.HeadingNormal;
    state.targetHeading = unit.TargetHeadingNormal;
    state.tilt = unit.Tilt;
    state.isSatellite = IsSatellite(unit);
    state.satelliteProgress = unit.SatelliteTraverseProgress;
    state.satelliteVector = unit.SatelliteTraverseVector;
    state.usedRange = unit.Type->Range > 0 && unit.RangeLeft != GetRangeForUnit(*unit.Type, unit);
    state.rangeLeft = unit.RangeLeft;
    return state;
}

void ExchangeRoute(MessageForm& form, Route& route, bool stands) {
    if (!stands) return form.Writing() ? route.WriteBits(form.Stream()) : route.ReadBits(form.Stream());
    GlobePoint place = route.start;
    form.Direction(place);
    bool isRaised = place.height != 0;
    form(isRaised);
    if (isRaised) form(place.height);
    if (!form.Writing()) route.ResetToPoint(place);
}

// The route of the unit itself, or of the record that is read.
void Exchange(MessageForm& form, UnitStateRecord& state, Route& route) {
    bool turns = !IsSameDirection(state.heading, state.targetHeading), stands = route.steps.empty();
    bool tilts = state.tilt != 0;
    form(state.heading, turns, stands, tilts, state.isSatellite);
    if (turns)
        form(state.targetHeading);
    else
        state.targetHeading = state.heading;
    if (tilts) form(state.tilt);
    if (state.isSatellite) form(state.satelliteProgress, state.satelliteVector);
    ExchangeRoute(form, route, stands);
    form(state.usedRange);
    if (state.usedRange) form(state.rangeLeft);
}

void AddFullSyncRequest(uint64_t peerId) {
    auto& waiting = Session.fullSyncRequests;
    if (std::ranges::find(waiting, peerId) == waiting.end()) waiting.push_back(peerId);
}

constexpr MessageKind ReconnectKinds[] = {
    MessageRow<UnitSyncWish>("ID_FULL_SYNC_REQUEST", MemberMessage),
    MessageRow<UnitSync>("ID_FULL_SYNC", AuthorityMessage),
};

}  // namespace

constexpr MessageFamily ReconnectMessages = ReconnectKinds;

void UnitSync::Form(MessageForm& form) {
    uint32_t uid = 0;
    constexpr uint32_t End = UINT32_MAX;
    if (form.Writing()) {
        for (const UnitNode& node : GetCurrentWorld()->units) {
            if (!CanMove(*node.unit)) continue;
            UnitStateRecord state = StateOfUnit(*node.unit);
            form(state.UID);
            Exchange(form, state, *node.unit->Route);
        }
        uid = End;
        return form(uid);
    }
    tick = TickOfKey(form.Stamp());
    for (form(uid); uid != End && form.Valid(); form(uid)) {
        UnitStateRecord& state = units.emplace_back();
        state.UID = uid;
        Exchange(form, state, state.route);
    }
}

void UnitSync::Arrive() { Session.DesyncCount = 0; }

void UnitSync::Apply() {
    WorldState& world = *GetCurrentWorld();
    world.tick = tick - world.tickInProgress;
    ApplyUnitStateRecords(world, units);
    Session.DesyncCount = 0;
    Session.FullSyncRequested = false;
}

void UnitSyncWish::Answer(const MessageSender& sender) {
    LogWarning("Resynchronisation of %s\n", GetPeerName(sender.peerId).c_str());
    AddFullSyncRequest(sender.peerId);
}

void RequestFullSync() {
    if (Session.FullSyncRequested) return;
    LogWarning("Resynchronisation at tick %lld: the units have drifted\n",
               static_cast<long long>(referenceWorld->tick));
    if (Session.isHost) return AddFullSyncRequest(Session.hostPeerId);
    Session.FullSyncRequested = true;
    SendToHost(Encode(UnitSyncWish{GetOwnPeerId()}));
}

void SendUnitSyncToPeer(uint64_t peerId) {
    BitStream stream = Encode(UnitSync{});
    SendToPeer(peerId, stream);
}
