#pragma once

struct Color;
struct EventLogEntry;
struct Unit;

// The panel of the game screen that lists the events.

bool IsEventLogOpen();
bool HasEventLogStoppedTime();  // as it opened
bool IsEventLogShown();         // open, or sliding out; a panel of the whole screen hides it
void ToggleEventLog();
void CloseEventLog();
void CloseEventLogAndResume();
void OpenEventLogForPause(const Unit* ownUnit);  // an event stops the game
void ForgetAutoPausedUnit();                     // an order to it no longer ends a pause
void ResetEventLogPanel();

// The game was stopped a moment ago: a click was probably meant for what was on the screen before.
bool IsInAutoPauseGrace();
// An order to the unit whose event stopped the game lets it go on.
void ResumeAfterOrderTo(const Unit& unit);

// Null: the newest. False when it has nothing to show.
bool JumpToLogEntry(const EventLogEntry* entry);
float ScrollEventLog(float amount);  // pixels; gives the offset

Color GetEventColour(const EventLogEntry& entry, const Color& usual);  // own losses stand out
// While it is shown: a bar at the upper edge, and the entries from `highest` or below the bar down to `lowest` at most.
// Notes what lies under the mouse.
void DrawEventLog(float highest, float lowest);
void DrawEventLogBehindReserve();  // the glass between the two
void ResetEventLogHover();
enum EventLogAnswer {
    NotOverEventLog = 0,
    OverEventLog = 1,
    EventLogJumped = 2,
    EventLogCloseButton = 4,
    EventLogRefused = 6,  // by the tutorial
    EventLogHandled = 7,
};
EventLogAnswer HandleEventLogClick(bool click);
