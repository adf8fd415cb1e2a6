#include "net/messages/events.h"

#include <optional>
#include <string>

#include "core/threads/world_slot.h"
#include "net/message_delivery.h"
#include "net/message_queue.h"
#include "net/network_session.h"
#include "rules/missiles/missile_type.h"
#include "rules/technologies/registry.h"
#include "rules/units/unit_type.h"
#include "seams/turns.h"
#include "session/game_speed.h"
#include "session/head_world.h"
#include "session/journal/log.h"
#include "state/map/city.h"
#include "state/player.h"
#include "state/units/unit.h"
#include "state/units/unit_lookup.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "units/unit_queries.h"

namespace {

// Somebody leads the side, is in the game already, and has time left for pauses.
bool MayPause(int player) {
    if (!IsNetworkGame()) return player == LocalPlayer;
    if (GetPauseTimeLeft(player) < 1) return false;
    auto peer = std::ranges::find(Session.connectedPeers, player, &NetPeer::slot);
    return peer != Session.connectedPeers.end() && peer->started;
}

// Every process is stopped at the tick of an event that pauses the game. None when there is nothing to tell.
std::optional<EventNotice> StartNotice(int player, int number) {
    const EventCode* code = FindEventCode(number);
    if (player < 0 || player >= PlayerCount || !code) return std::nullopt;
    const bool pauses = InHeadWorld() && MayPause(player) && code->pause[player] && !AutoPauseOff[player];
    if (pauses) HoldHeadWorld();
    return EventNotice{player, pauses, number};
}

void ApplyNotice(const EventNotice& notice, const GlobePoint& place, const EventParams& params) {
    const bool mayPause = notice.pauses || !IsNetworkGame();  // where several play, all stand still or nobody does
    const bool paused = notice.player == LocalPlayer && PostEvent(notice.code, place, params, mayPause);
    if (notice.pauses && !paused) SetPlayerPause(true, notice.player, true);
}

void SetFilter(int player, int number, bool pause, bool ignore) {
    EventCode* code = FindEventCode(number);
    if (!code || player < 0 || player >= MaxPlayers) return;
    code->pause[player] = pause;
    code->ignore[player] = ignore;
}

constexpr MessageKind EventKinds[] = {
    MessageRow<UnitNotice>("ID_EVENT_NOTIFY", AuthorityMessage),
    MessageRow<TypeNotice>("ID_EVENT_NOTIFY_TYPE", AuthorityMessage),
    MessageRow<CityNotice>("ID_EVENT_NOTIFY_CITY", AuthorityMessage),
    MessageRow<TechnologyNotice>("ID_EVENT_NOTIFY_TECH", AuthorityMessage),
    MessageRow<EventFilter>("ID_EVENT_FILTER"),
    MessageRow<EventPauses>("ID_EVENT_AUTOPAUSE"),
};

}  // namespace

constexpr MessageFamily EventMessages = EventKinds;

// ---- Entries of the log ----

void EventNotice::Head(MessageForm& form) {
    constexpr uint8_t PauseMark = 0x80;  // beside the player's number
    uint8_t head = static_cast<uint8_t>(player | (pauses ? PauseMark : 0));
    form(head, code);
    player = head & ~PauseMark;
    pauses = head & PauseMark;
    form.Require(player < PlayerCount);
}

void UnitNotice::Form(MessageForm& form) {
    Head(form);
    form.IfKnown(about);
    if (form.IfKnown(other)) form.Place(otherSeenAt);
    form(value);
    form.Place(place);
}
void UnitNotice::Apply() { ApplyNotice(*this, place, {.unit = about, .unit2 = other, .value = value}); }

void SendEventNotify(int player, int code, float x, float y, Unit* unit, Unit* unit2, int value) {
    const auto head = StartNotice(player, code);
    if (!head) return;
    UnitNotice notice{*head, unit, unit2};
    if (unit2) notice.otherSeenAt = GetSeenPosition(*unit2, player);
    notice.value = value;
    notice.place.mapX = x;
    notice.place.mapY = y;
    Tell(notice);
}

void TypeNotice::Form(MessageForm& form) {
    Head(form);
    form.IfKnown(type);
    form(value);
    form.Place(place);
}
void TypeNotice::Apply() { ApplyNotice(*this, place, {.unitType = type, .value = value}); }

void SendEventNotifyType(int player, int code, UnitType* type, int value) {
    if (const auto head = StartNotice(player, code)) Tell(TypeNotice{*head, type, value});
}

void CityNotice::Form(MessageForm& form) {
    Head(form);
    uint32_t uid = city ? city->UID : 0;
    form(uid, value);
    if (!form.Writing()) city = FindCityByUID(uid);
}
void CityNotice::Apply() {
    ApplyNotice(*this, {}, city ? EventParams{.city = city, .value = value} : EventParams{.unitType = CityUnitType});
}

void SendEventNotifyCity(int player, int code, City* city, int value) {
    if (const auto head = StartNotice(player, code)) Tell(CityNotice{*head, city, value});
}

void TechnologyNotice::Form(MessageForm& form) {
    Head(form);
    std::string name = technology ? technology->name : "";
    form(name, value);
    if (!form.Writing()) technology = FindTechnologyByName(name, false);
}
void TechnologyNotice::Apply() {
    if (technology && player == LocalPlayer) Happened.technologyBecameAvailable(*technology);
    ApplyNotice(*this, {}, {.technology = technology, .value = value});
}

void SendEventNotifyTech(int player, int code, Technology* technology, int value) {
    if (const auto head = StartNotice(player, code)) Tell(TechnologyNotice{*head, technology, value});
}

// ---- A client's choices ----

void EventFilter::Answer(const MessageSender&) { SetFilter(player, code, pauses, ignored); }

void SendEventFilter(int player, int code, bool pause, bool ignore) {
    SetFilter(player, code, pause, ignore);
    if (!headWorld) SendToHost(Encode(EventFilter{player, code, pause, ignore}));
}

void EventPauses::Answer(const MessageSender&) { AutoPauseOff[player] = off; }

void SendEventAutopause(int player, bool off) {
    if (LocalPlayer < 0) return;
    AutoPauseOff[player] = off;
    if (!headWorld) SendToHost(Encode(EventPauses{LocalPlayer, off}));
}

void TellPauseChoices() {
    if (LocalPlayer < 0) return;
    for (const EventCode& code : EventCodes())
        SendEventFilter(LocalPlayer, code.code, code.pause[LocalPlayer], code.ignore[LocalPlayer]);
    SendEventAutopause(LocalPlayer, AutoPauseOff[LocalPlayer]);
}
