#pragma once

#include <cstdint>
#include <string>

#include "core/geometry/globe.h"
#include "net/messages/message_form.h"

struct City;
struct Technology;
struct Unit;
struct UnitType;

// Entries of the event log, by what they are about.

struct EventNotice {
    int player = 0;
    bool pauses = false;  // every process is stopped at its tick
    int32_t code = 0;     // the number of the text

    void Head(MessageForm& form);
};

struct UnitNotice : EventNotice {
    static constexpr GameMessageId Id = ID_EVENT_NOTIFY;
    Unit* about = nullptr;
    Unit* other = nullptr;
    GlobePoint otherSeenAt{};
    int32_t value = 0;
    GlobePoint place{};

    void Form(MessageForm& form);
    void Apply();
};

struct TypeNotice : EventNotice {
    static constexpr GameMessageId Id = ID_EVENT_NOTIFY_TYPE;
    UnitType* type = nullptr;
    int32_t value = 0;
    GlobePoint place{};

    void Form(MessageForm& form);
    void Apply();
};

struct CityNotice : EventNotice {
    static constexpr GameMessageId Id = ID_EVENT_NOTIFY_CITY;
    City* city = nullptr;
    int32_t value = 0;

    void Form(MessageForm& form);
    void Apply();
};

struct TechnologyNotice : EventNotice {
    static constexpr GameMessageId Id = ID_EVENT_NOTIFY_TECH;
    Technology* technology = nullptr;
    int32_t value = 0;

    void Form(MessageForm& form);
    void Apply();
};

void SendEventNotify(int player, int code, float x, float y, Unit* unit, Unit* unit2, int value);
void SendEventNotifyType(int player, int code, UnitType* type, int value);
void SendEventNotifyCity(int player, int code, City* city, int value);
void SendEventNotifyTech(int player, int code, Technology* technology, int value);

// The value of news that a war has begun: with whom, and what one of the others has to do with it.
struct WarBeginning {
    enum Cause { Untold, AttackedUs, AttackedByUs, DeclaredIt, IsOurAlly };
    PlayerSet enemies;
    Cause cause = Untold;
    int whose = 0;

    constexpr int ToValue() const { return int(enemies.bits) | whose << 16 | cause << 20; }
    static constexpr WarBeginning OfValue(int64_t value) {
        return {PlayerSet::FromBits(uint32_t(value) & 0xffff), Cause(value >> 20 & 7), int(value >> 16 & 15)};
    }
};
constexpr int WarBegunEvent = 2136;

// The value of a loss is the UID of who did it, 0 when nobody saw him, or this.
constexpr int FuelSpent = -1;

// The end of a unit's orders; its value is an OrdersEnd.
constexpr int OrdersDoneEvent = 2111;

// With a type it tells of what has left the queue since it can't be built any more.
constexpr int QueueEmptyEvent = 2105;

// Its value tells whether the reserve has the unit again.
constexpr int UnitDismantledEvent = 2118;

// Of each ally a player hears this once.
constexpr int AllyFiresIntoTerritoryEvent = 2149;

// ---- A client's choices, which the host's simulation goes by ----

// Which events stop the game for the player, or don't interest it.
struct EventFilter {
    static constexpr GameMessageId Id = ID_EVENT_FILTER;
    static constexpr bool Timeless = true;
    int player = 0;
    int32_t code = 0;
    bool pauses = false;
    bool ignored = false;

    void Form(MessageForm& form) {
        form.LongSpeaker(player);
        form(code, pauses, ignored);
    }
    void Answer(const MessageSender& sender);
};

struct EventPauses {
    static constexpr GameMessageId Id = ID_EVENT_AUTOPAUSE;
    static constexpr bool Timeless = true;
    int player = 0;
    bool off = false;

    void Form(MessageForm& form) {
        form.LongSpeaker(player);
        form(off);
    }
    void Answer(const MessageSender& sender);
};

void SendEventFilter(int player, int code, bool pause, bool ignore);
void SendEventAutopause(int player, bool off);
void TellPauseChoices();  // the local player's, to a new host
