#include "core/unbuilt.h"

#include "session/event_files.h"
#include "session/event_log_panel.h"
#include "session/event_monitor.h"
#include "session/music_queries.h"
#include "session/replay.h"

void WriteEventJournal(FileStruct&) { UNBUILT(); }
void ReadEventJournal(Parser&) { UNBUILT(); }
std::vector<AutopauseEntry> ReadAutopauseSettings() {
    UNBUILT();
    return {};
}
void WriteAutopauseSettings(const std::vector<AutopauseEntry>&) { UNBUILT(); }
void ReadAutopauseConfig() { UNBUILT(); }
bool IsEventLogOpen() {
    UNBUILT();
    return {};
}
bool IsEventLogShown() {
    UNBUILT();
    return {};
}
void ToggleEventLog() { UNBUILT(); }
void CloseEventLog() { UNBUILT(); }
void CloseEventLogAndResume() { UNBUILT(); }
void DismissEventLog() { UNBUILT(); }
void OpenEventLogForPause(const Unit*) { UNBUILT(); }
void ResetEventLogPanel() { UNBUILT(); }
bool IsInAutoPauseGrace() {
    UNBUILT();
    return {};
}
void ResumeAfterOrderTo(const Unit&) { UNBUILT(); }
bool JumpToLogEntry(const EventLogEntry*) {
    UNBUILT();
    return {};
}
float ScrollEventLog(float) {
    UNBUILT();
    return {};
}
void DrawEventLog() { UNBUILT(); }
void ResetEventLogHover() { UNBUILT(); }
EventLogAnswer HandleEventLogClick(bool) {
    UNBUILT();
    return {};
}
void BuildEventCodeTree() { UNBUILT(); }
std::vector<EventCode>& EventCodes() {
    UNBUILT();
    static std::vector<EventCode> none;
    return none;
}
EventCode* FindEventCode(int) {
    UNBUILT();
    return {};
}
void ResetEventLogFilters() { UNBUILT(); }
void ClearEventMonitor() { UNBUILT(); }
bool PostEvent(int, const GlobePoint&, const EventParams&) {
    UNBUILT();
    return {};
}
std::string FormatEvent(int, const EventParams&) {
    UNBUILT();
    return {};
}
void ClearEventLog() { UNBUILT(); }
void ForgetUnitInLog(const Unit&) { UNBUILT(); }
bool IsWarNearLocalPlayer(bool&) {
    UNBUILT();
    return {};
}
void CountResponseMissiles(int&, float&, int&, float&) { UNBUILT(); }
void StartReplayRecording() { UNBUILT(); }
bool LoadReplay(const char*) {
    UNBUILT();
    return {};
}

std::array<Relaxed<bool>, 10> AutoPauseOff;
std::deque<EventLogEntry> EventLog;
ReplayBlock* Replay::AddBlock(std::span<const uint8_t>) {
    UNBUILT();
    return nullptr;
}
bool Replay::WriteFile(const char*) {
    UNBUILT();
    return false;
}
void Replay::Feed() { UNBUILT(); }
void Replay::TakeSeekPoint() { UNBUILT(); }
void Replay::Seek() { UNBUILT(); }

// Of the neighbours; theirs take the place of these.
struct AIStrategy;
[[gnu::weak]] void RequestReplan(AIStrategy&) { UNBUILT(); }
[[gnu::weak]] void EnterAIGateExclusive() { UNBUILT(); }
[[gnu::weak]] void LeaveAIGateExclusive() { UNBUILT(); }
