#pragma once

#include <deque>
#include <string>

#include "session/journal/codes.h"
#include "session/journal/wording.h"

// Tells the local player what happens, and pauses the game for what he wants to see. Main thread.

struct EventLogEntry {
    enum Kind { Plain, OfUnit, OfUnitType, OfCity, OfTechnology };  // what a click shows

    Kind kind = Plain;
    std::string text;
    int64_t tick = 0;
    EventParams about;
    GlobePoint position;   // all 0: none
    int64_t postTime = 0;  // UI tick
    int32_t code = 0;      // 0: none
    int count = 1;         // of like events that it stands for

    bool HasPosition() const { return position.mapX != 0 || position.mapY != 0; }
};
extern std::deque<EventLogEntry> EventLog;  // newest first, but for those that stand for a later event too

// True when it paused the game.
bool PostEvent(int code, const GlobePoint& position, const EventParams& params, bool mayPause = true);
// What has no code: it stops nothing. With a place the text says where, and a click leads there. Null for who watches.
EventLogEntry* NoteInJournal(const std::string& news, const GlobePoint& place = {});
const EventLogEntry& GetLatestNews();  // of a log that isn't empty
void ClearEventLog();
void ClearEventMonitor();
void ListenForJournal();
