#include "session/journal/codes.h"

#include <algorithm>

#include "core/memory/bit_stream.h"
#include "core/memory/player_set.h"
#include "net/messages/events.h"
#include "net/network_game.h"

ByPlayer<Relaxed<bool>> AutoPauseOff;

namespace {

using enum EventKind::Word;
using enum EventKind::Manner;

constexpr EventKind Kinds[] = {
    {2100, 80, Category},  // research
    {2101, 91, Alarm, TechnologyName},
    {2102, 80, Pauses, TechnologyName},
    {2147, 92, Alarm | Loss, TechnologyName},

    {2104, 78, Category},  // cities and regions
    {QueueEmptyEvent, 87, Alarm, TypeName},
    {2145, 88, Alarm, TypeOrOtherName},
    {2165, 22, Alarm | Loss, CityName, PlayerNames},
    {2166, 29, Alarm | Loss, CityName, PlayerNames},
    {2167, 78, Quiet, CityName},
    {2168, 78, Quiet, CityName},
    {2171, 36, Alarm | Loss, RegionName, OtherOwnerIfKnown},
    {2108, 78, ByWhom, CityName, GroupedNumber},
    {2150, 85, Alarm | Loss | ByWhom, CityName, GroupedNumber},
    {2106, 78, Loss | ByWhom, CityName, GroupedNumber},
    {2107, 78, ByWhom, CityName, GroupedNumber},

    {2119, 78, Category},  // losses and victories
    {2160, 95, Alarm | Fallen, OtherType},
    {2120, 96, Alarm | Fallen, OtherType},
    {2121, 97, Alarm | Fallen, OtherType},
    {2122, 98, Alarm | Fallen, OtherType},
    {2123, 78, Fallen, OtherType},
    {2124, 78, Fallen, OtherType},
    {2125, 78, Fallen},
    {2126, 93, Alarm | Fallen, OtherType},
    {2127, 78, Pauses | Loss, CityName, Number},
    {2161, 78, Pauses | Where | WhoseDeed, OtherTypeAndOwner},
    {2128, 78, Pauses | Where | WhoseDeed, OtherTypeAndOwner},
    {2129, 78, Pauses | Where | WhoseDeed, OtherTypeAndOwner},
    {2130, 78, Pauses | Where | WhoseDeed, OtherTypeAndOwner},
    {2131, 78, Where | WhoseDeed, OtherTypeAndOwner},
    {2132, 78, Where},
    {2133, 78, Pauses | Where | WhoseDeed, OtherTypeAndOwner},
    {2134, 78, Pauses},
    {2169, 78, Pauses | Loss | Where | WithGuests, OtherName, PlayerName},
    {2170, 78, Quiet, OtherName},

    {2109, 78, Category},  // units and missiles
    {2110, 80, Pauses | Where, UnitName},
    {2111, 80, Pauses, UnitName},
    {2141, 80, Pauses, OtherType},
    {2156, 78, Pauses, UnitName, OtherName},
    {2157, 94, Alarm, UnitName},
    {2158, 90, Alarm, UnitName},
    {2112, 0, Alarm, TypeName},
    {2154, 80, Quiet, TypeName},
    {2140, 80, Quiet, TypeName},
    {2113, 77, Pauses | Where},
    {2163, 77, Pauses | Where},
    {2114, 78, Where},
    {2151, 78, Where},
    {2115, 79, Pauses | Where, OtherType, OtherOwnerIfKnown},
    {2172, 79, Pauses | Where, OtherType, OtherOwnerIfKnown},
    {2173, 79, Pauses | Where, OtherType, OtherOwnerIfKnown},
    {2174, 79, Pauses | Where, OtherType, OtherOwnerIfKnown},
    {2175, 79, Pauses | Where, OtherType, OtherOwnerIfKnown},
    {2176, 79, Pauses | Where, OtherType, OtherOwnerIfKnown},
    {2180, 79, Pauses | Where, OtherType, OtherOwnerIfKnown},
    {2116, 78, Where, OtherType, OtherOwnerIfKnown},
    {2152, 78, Pauses | Where, OtherType, OtherOwnerIfKnown},
    {2155, 78, Where, OtherType, OtherOwnerIfKnown},
    {2177, 78, Where, OtherType, OtherOwnerIfKnown},
    {2178, 78, Where, OtherType, OtherOwnerIfKnown},
    {2179, 78, Where, OtherType, OtherOwnerIfKnown},
    {2117, 78, Pauses | Where, OtherType, OtherOwnerIfKnown},
    {2153, 78, Where, OtherType, OtherOwnerIfKnown},
    {UnitDismantledEvent, 78, Pauses, TypeOrOtherName},

    {2135, 80, Category},  // war and peace
    {WarBegunEvent, 80, Pauses, PlayerNames},
    {2162, 80, Pauses, PlayerNames},
    {AllyFiresIntoTerritoryEvent, 80, Pauses, UnitOwner},

    {2137, 80, Category},  // espionage
    {2103, 78, Pauses, TechnologyName},
    {2159, 78, Quiet, PlayerName},
    {2142, 78, Quiet, PlayerName, TypeName},
    {2143, 78, Quiet, PlayerName, TechnologyName},
    {2164, 78, Quiet, PlayerName, TechnologyName},
    {2138, 80, Quiet, OtherType, OtherOwner},
    {2144, 80, Quiet, TypeName, PlayerName},
    {2146, 80, Pauses | Loss, TypeName, PlayerName},
    {2148, 80, Pauses | Loss, TechnologyName, PlayerName},

    {EventCode::Silent, 80, Category},
};

std::vector<EventCode> Codes;

}  // namespace

void BuildEventCodeTree() {
    Codes.assign(std::begin(Kinds), std::end(Kinds));
    const EventCode* category = nullptr;
    for (EventCode& code : Codes) {
        code.pause.fill(code.manner & Pauses && code.code != EventCode::Silent);
        code.ignore.fill(code.code == EventCode::Silent);
        if (code.manner == Category)
            category = &code;
        else
            code.parent = category;
    }
    AutoPauseOff.fill(IsNetworkGame());
}

void ExchangePauseChoices(BitExchange& form) {
    struct Choices {
        int32_t code = 0;  // 0 for the switch
        SlimPlayerSet pause, ignore;
    };
    auto maskOf = [](const ByPlayer<Relaxed<bool>>& marks) {
        SlimPlayerSet players;
        for (int player = 0; player < MaxPlayers; player++)
            if (marks[player]) players.Add(player);
        return players;
    };
    auto take = [](ByPlayer<Relaxed<bool>>& marks, SlimPlayerSet players) {
        for (int player = 0; player < MaxPlayers; player++) marks[player] = players.Has(player);
    };
    std::vector<Choices> list{{0, maskOf(AutoPauseOff), {}}};
    for (const EventCode& code : Codes) list.push_back({code.code, maskOf(code.pause), maskOf(code.ignore)});
    constexpr size_t Bits = 64;
    form.List(
        list,
        [](BitExchange& form, Choices& choices) {
            form(choices.code);
            form(choices.pause);
            form(choices.ignore);
        },
        Bits);
    if (form.Writing()) return;
    for (const Choices& choices : list) {
        if (choices.code == 0) take(AutoPauseOff, choices.pause);
        EventCode* code = FindEventCode(choices.code);
        if (!code) continue;
        take(code->pause, choices.pause);
        take(code->ignore, choices.ignore);
    }
}

std::vector<EventCode>& EventCodes() { return Codes; }

EventCode* FindEventCode(int code) {
    auto found = std::ranges::find(Codes, code, &EventCode::code);
    return found == Codes.end() ? nullptr : &*found;
}

void ClearEventCodes() {
    Codes.clear();
    AutoPauseOff.fill(false);
}
