#pragma once

#include <array>
#include <cstdint>
#include <deque>
#include <string>
#include <vector>

#include "core/geometry/globe.h"
#include "core/memory/by_player.h"
#include "core/memory/player_set.h"
#include "core/threads/relaxed.h"

class BitExchange;
struct City;
struct MissileType;
struct StrikeFacts;
struct Technology;
struct Unit;
struct UnitType;

// Tells the local player what happens, and pauses the game for what he wants to see. Main thread, but for the flags.

// A kind of event. Its number is that of the UI text that names it; 100 further stands the format of its entries.
struct EventCode {
    static constexpr int First = 2100, Last = 2180;
    static constexpr int Silent = 2139;  // nobody hears of it

    int32_t code = 0;
    int32_t sound = -1;
    bool ownSound = false;  // heard also when it doesn't pause
    bool ownLoss = false;
    // By player.
    ByPlayer<Relaxed<bool>> pause{};
    ByPlayer<Relaxed<bool>> ignore{};
    int64_t lastSoundTime = 0;          // UI tick
    const EventCode* parent = nullptr;  // its category
};
void BuildEventCodeTree();  // with the usual choices of what pauses the game; in a network game nothing does yet
void ExchangePauseChoices(BitExchange& form);
std::vector<EventCode>& EventCodes();  // categories, each followed by its members; empty outside a game
EventCode* FindEventCode(int code);

extern ByPlayer<Relaxed<bool>> AutoPauseOff;  // by player
void ClearEventMonitor();

struct EventParams {
    Unit* unit = nullptr;
    Unit* unit2 = nullptr;
    UnitType* unitType = nullptr;
    City* city = nullptr;
    Technology* technology = nullptr;
    int64_t value = 0;
    GlobePoint position{};  // all 0: none
};
// True when it paused the game.
bool PostEvent(int code, const GlobePoint& position, const EventParams& params, bool mayPause = true);
std::string FormatEvent(int code, const EventParams& params);
std::string AddPlace(const std::string& text, const GlobePoint& point);  // by the nearest city
// What has no code: it stops nothing. With a place the text says where, and a click leads there.
void NoteInJournal(const std::string& news, const GlobePoint& place = {});

struct EventLogEntry {
    enum Kind { Plain, OfUnit, OfUnitType, OfCity, OfTechnology };  // what a click shows

    Kind kind = Plain;
    std::string text;
    int64_t tick = 0;
    EventParams about;
    GlobePoint position;                  // all 0: none
    int64_t postTime = 0;                 // UI tick
    int32_t code = 0;                     // 0: none
    int count = 1;                        // of like events that it stands for
    PlayerSet strikers{};                 // of a city
    const MissileType* weapon = nullptr;  // that all of them used

    bool HasPosition() const { return position.mapX != 0 || position.mapY != 0; }
};
extern std::deque<EventLogEntry> EventLog;  // newest first, but for those that stand for a later event too

const EventLogEntry& GetLatestNews();  // of a log that isn't empty
// The news of a strike on a city that has come in this tick, or null. Only what follows tells whose it was.
EventLogEntry* FindNewsOfStrike(const City& city);
void AddStriker(EventLogEntry& news, const StrikeFacts& strike);
void NoteDeath(const StrikeFacts& strike, const Unit& unit);  // before the news of the loss, which then say how
void ClearEventLog();
