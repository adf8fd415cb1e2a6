#include "session/view/leaving.h"

#include "core/text/language.h"
#include "core/text/text_format.h"
#include "core/threads/thread_settings.h"
#include "core/ui_clock.h"
#include "hud/hud.h"
#include "menus/save_games.h"
#include "menus/single_player.h"
#include "menus/tutorial/tutorial.h"
#include "net/messages/chat.h"
#include "net/messages/departure.h"
#include "net/messages/pause.h"
#include "net/network_game.h"
#include "net/network_session.h"
#include "session/game_end.h"
#include "session/game_speed.h"
#include "session/journal/log.h"
#include "session/network_frame.h"
#include "session/simulation_thread.h"
#include "session/view/game_loop.h"
#include "state/game_parameters.h"
#include "ui/message_popup.h"
#include "ui/texts.h"

namespace {

enum {
    SaveText = 1166,
    LeaveNetworkGameText = 2058,
    LeaveTutorialText = 2365,
    CountsAsDefeatText = 2715,
    EndForEverybodyText = 2716,
    StopWatchingText = 2717,
    GiveUpSideText = 2718,
    RestartTutorialText = 2730,
};

int CountActiveHumans() { return (GetActivePlayerMask() - GetActiveAIPlayerMask()).Count(); }

MessagePopup& AskToLeave(std::string_view question, std::function<void()> leave) {
    MessagePopup& popup = ShowNoticePopup(question);
    popup.cancelButton = true;
    popup.okLabel = GetUIString(LeaveText);
    popup.cancelLabel = GetUIString(StayText);
    popup.onOk = WhenWorldIsFree(std::move(leave));
    return popup;
}

void LeaveTutorial() {
    EndTutorial();
    LeaveGame();
}

void RestartTutorial() {
    NextTutorialMission = CurrentTutorialMission;
    GameEndState = GameWon;
    LeaveTutorial();
}

void LeaveOrEndNetworkGame() {
    if (!IsLastHumanPlayer() || LocalPlayer < 0)
        LeaveGame();
    else if (Session.isHost)
        EndNetworkGame();
    else
        RequestGameEnd();
}

void GiveUpSide() {
    if (IsNetworkGame()) RequestLeaveSlot(GetOwnPeerId());
}

bool CountsAsDefeat() {
    return GameLoop.networkGameAtStart && GetSessionSetup().RatedMatch && CountActiveHumans() > 1 &&
           Session.RatedGame && !Session.RatingResultsSent;
}

}  // namespace

void LeaveGame() {
    NetworkGameUnfinished = false;
    GameLoop.exitRequested = true;
}

void AskToLeaveTutorial() {
    const bool timeRuns = LocalPlayer >= 0 && !IsPlayerPausing(LocalPlayer);
    if (timeRuns) RequestPause(false);
    MessagePopup& popup = AskToLeave(GetUIString(LeaveTutorialText), LeaveTutorial);
    if (timeRuns) popup.onCancel = [] { RequestResume(false); };
    popup.thirdLabel = GetUIString(RestartTutorialText);
    popup.onThird = WhenWorldIsFree(RestartTutorial);
}

void AskToLeaveNetworkGame() {
    const bool last = IsLastHumanPlayer(), watching = LocalPlayer < 0;
    std::string question = GetUIString(last ? EndForEverybodyText : StopWatchingText);
    if (!last && !watching)
        question =
            FormatText(GetUIString(LeaveNetworkGameText), CountsAsDefeat() ? GetUIString(CountsAsDefeatText) : "");
    MessagePopup& popup = AskToLeave(question, [last] {
        const bool leftAloneMeanwhile = !last && IsLastHumanPlayer();
        leftAloneMeanwhile ? AskToLeaveNetworkGame() : LeaveOrEndNetworkGame();
    });
    if (!last && !watching) {
        popup.thirdLabel = GetUIString(GiveUpSideText);
        popup.onThird = WhenWorldIsFree(GiveUpSide);
    }
    popup.fourthLabel = GetUIString(SaveText);
    popup.onFourth = WhenWorldIsFree([] { SaveGameWithDialog(true); });
}

bool IsLastHumanPlayer() {
    int humans = CountActiveHumans();
    return GameLoop.networkGameAtStart && humans <= 1 && (LocalPlayer >= 0 || (humans == 0 && CountValidPeers() <= 1));
}

void LeaveNetworkGameOnClose() {
    if (!IsMainThread() || GameEndState != GameInProgress || !IsNetworkGame()) return;
    if (!Session.isHost || IsLastHumanPlayer()) return;
    StopSimulationThread();
    SendClientDisconnected();
    GameLoop.exitRequested = NetworkGameUnfinished = true;
    GameLoop.rejoinAllowed = false;
    for (int i = 0; i < 10; i++) PumpNetworkCallbacks();
    ClearEventMonitor();
    LeaveNetworkSession();
}

void ShowNetworkLeaveMessage() {
    constexpr int InputPause = 30;
    ShowNoticePopup(GetUIString(ConnectionLostText)).blockUntil = UITick + InputPause;
}
