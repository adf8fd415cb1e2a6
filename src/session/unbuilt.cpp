#include "core/unbuilt.h"

#include "session/camera_focus.h"
#include "session/event_files.h"
#include "session/event_log_panel.h"
#include "session/event_monitor.h"
#include "session/game_end.h"
#include "session/game_keys.h"
#include "session/game_loop.h"
#include "session/loading.h"
#include "session/map_highlight.h"
#include "session/music_queries.h"
#include "session/order_input.h"
#include "session/replay.h"
#include "session/saved_games.h"
#include "session/unit_placing.h"
#include "session/unit_responses.h"
#include "session/view_input.h"

void FocusViewOnLocation(const GlobePoint&, bool) { UNBUILT(); }
void FocusViewOnUnit(const Unit&, bool) { UNBUILT(); }
void FocusViewOnPoint(float, float) { UNBUILT(); }
void SelectUnitAndShow(Unit&, bool, bool) { UNBUILT(); }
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
void ForgetUnitInLog(const Unit&) { UNBUILT(); }
void CheckRegionControl() { UNBUILT(); }
void CheckRegionInvasions() { UNBUILT(); }
void CheckGameEnd() { UNBUILT(); }
bool IsEndGameCountdownNear() {
    UNBUILT();
    return {};
}
void DecideGameOutcome() { UNBUILT(); }
void EndGameAndSaveReplay() { UNBUILT(); }
void SurrenderPlayer(int) { UNBUILT(); }
bool IsLastHumanPlayer() {
    UNBUILT();
    return {};
}
bool AreAllPlayersAllied(bool) {
    UNBUILT();
    return {};
}
void LeaveNetworkGameOnClose() { UNBUILT(); }
void ShowNetworkLeaveMessage() { UNBUILT(); }
void RunPendingTicks() { UNBUILT(); }
void ReapplyUnitPowers() { UNBUILT(); }
void DrawMapAsBackground() { UNBUILT(); }
bool IsHotkeyPressed(int, int) {
    UNBUILT();
    return {};
}
bool IsHotkeyHeld(int) {
    UNBUILT();
    return {};
}
bool HandleGameKey(int) {
    UNBUILT();
    return {};
}
void HandleGameHotkey(int) { UNBUILT(); }
void RunGame() { UNBUILT(); }
void RunSinglePlayerGame() { UNBUILT(); }
void RunGameLoop() { UNBUILT(); }
bool LoadGameWorld(GameParameters&, const WorldLoad&) {
    UNBUILT();
    return {};
}
void CloseGame() { UNBUILT(); }
void ShowLoadingProgress(const char*, const char*) { UNBUILT(); }
void PumpSteamCallbacksWhileLoading() { UNBUILT(); }
bool IsGameLoading() {
    UNBUILT();
    return {};
}
void ShowNetworkWaitScreen(const char*) { UNBUILT(); }
MapHighlight NewPlaceHighlight(const GlobePoint&, float, int64_t) {
    UNBUILT();
    return {};
}
MapHighlight NewUnitHighlight(Unit&, bool, float, int64_t) {
    UNBUILT();
    return {};
}
void DrawHighlights(MapStruct&) { UNBUILT(); }
MapHighlight ReadHighlight(Parser&) {
    UNBUILT();
    return {};
}
void WriteHighlight(const MapHighlight&, FileStruct&) { UNBUILT(); }
bool IsWarNearLocalPlayer(bool&) {
    UNBUILT();
    return {};
}
void CountResponseMissiles(int&, float&, int&, float&) { UNBUILT(); }
std::list<OrderPreview>& GetOrderPreviews() {
    UNBUILT();
    static std::list<OrderPreview> none;
    return none;
}
void BuildOrderPreview() { UNBUILT(); }
void ClearOrderPreview() { UNBUILT(); }
void ForgetUnitInPreviews(const Unit&) { UNBUILT(); }
void DrawOrderPreviewRoute(const Unit&) { UNBUILT(); }
void IssuePreviewOrders() { UNBUILT(); }
void IssueOrdersAtCursor() { UNBUILT(); }
void GiveOrderToUnitOrHost(Unit&, OrderList, bool) { UNBUILT(); }
int ChooseHostedSlotForOrder(const Unit&, bool&) {
    UNBUILT();
    return {};
}
void ClearUnitSelection() { UNBUILT(); }
void StartReplayRecording() { UNBUILT(); }
bool LoadReplay(const char*) {
    UNBUILT();
    return {};
}
void WriteWorldText(const char*) { UNBUILT(); }
void WriteGameSnapshot(BitStream&) { UNBUILT(); }
bool ReadGameSnapshot(BitStream&) {
    UNBUILT();
    return {};
}
void ResetWorldToSetup(GameParameters&) { UNBUILT(); }
void ApplyScoringMode(int, MapStruct&) { UNBUILT(); }
void PlaceUnitsAtCursor() { UNBUILT(); }
void UpdatePlacementGhost() { UNBUILT(); }
void IssueMoveOrderForUnits(float, float, Unit&, const std::vector<Unit*>&, Unit*, Unit*) { UNBUILT(); }
void PrepareUnitForPlacement(Unit&, Unit*, float, float) { UNBUILT(); }
void PrepareUnitWithoutReserve(Unit&, Unit*, float, float) { UNBUILT(); }
void ShowUnitResponse(const Unit&, int, bool) { UNBUILT(); }
void ResetScrollInput() { UNBUILT(); }
float ProjectInertialZoom(float, float) {
    UNBUILT();
    return {};
}
float GetScrollSpeedFactor() {
    UNBUILT();
    return {};
}
bool IsAtScreenEdge(const ScreenPoint&) {
    UNBUILT();
    return {};
}
bool IsEdgeScrollSuppressed() {
    UNBUILT();
    return {};
}
bool IsMapDragActive() {
    UNBUILT();
    return {};
}
bool IsSelectionBoxActive() {
    UNBUILT();
    return {};
}
bool GetSelectionBox(ScreenPoint&, ScreenPoint&) {
    UNBUILT();
    return {};
}

void (*NetworkWaitBackground)();
GameLoopFlags GameLoop;
std::function<void()> AfterGameFrame;
int32_t GameEndState = NoGame;
int64_t StepCounter;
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
