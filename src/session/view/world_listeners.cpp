/*
 * Connects events of the world to the code that shows or reports them: HUD, event log, renderer,
 * menus, lobby and saving. ListenToWorld registers the handlers group by group, and from then on
 * each one runs when its event is told. A function that fits its event is registered directly;
 * lambdas stand where arguments have to be adapted or several calls belong together. ShowNewUnit
 * decides whether a new unit may take over the player's selection.
 */
#include "session/view/world_listeners.h"

#include <utility>

#include "core/failure.h"
#include "core/files/mods.h"
#include "core/ui_clock.h"
#include "hud/economy/technology_icons.h"
#include "hud/hud.h"
#include "hud/units/group_selection.h"
#include "hud/units/selection.h"
#include "hud/world_notices.h"
#include "menus/main/campaign.h"
#include "menus/main/main_menu.h"
#include "menus/save_games.h"
#include "menus/tutorial/tutorial.h"
#include "net/network_game.h"
#include "net/network_session.h"
#include "online/achievement_feeds.h"
#include "online/lobby_data.h"
#include "online/online_service.h"
#include "online/player_rating.h"
#include "online/room_messages.h"
#include "render/ai_map_overlay.h"
#include "render/big_texture.h"
#include "render/map_drawing.h"
#include "render/map_render.h"
#include "render/path_images.h"
#include "render/unit_display.h"
#include "session/journal/log.h"
#include "session/view/camera_focus.h"
#include "session/view/event_log_panel.h"
#include "session/view/loading_screen.h"
#include "session/view/order_input.h"
#include "session/view/placement_cursor.h"
#include "session/view/view_input.h"
#include "state/lesson.h"
#include "state/map/map_struct.h"
#include "state/unit_responses.h"
#include "state/units/unit.h"
#include "state/world_events.h"
#include "ui/hud_skin.h"
#include "ui/message_popup.h"
#include "warplan/view/plan_editing.h"

namespace {

// A freed unit must leave nothing behind that still points to it. HoveredMarkerUnit is a plain
// pointer and would dangle.
void ForgetUnit(const Unit& unit) {
    ForgetHudUnit(unit);
    if (HoveredMarkerUnit == &unit) HoveredMarkerUnit = nullptr;
    if (!unit.MadeInHeadWorld) ForgetUnitInPreviews(unit);
}

// What the player has placed is selected and shown, with the formation that it joined, but not what the reserve deploys
// by itself, nor when he has chosen somebody else since his click. Others leave him the unit that he is busy with; what
// a lesson adds is his to select. The map stays where it is while he places further ones, or his next click would put
// them elsewhere.
void ShowNewUnit(Unit& unit, bool inFormation) {
    const Arrival arrival = FindOutArrival(unit);
    const bool isPlaced = arrival == Arrival::PlacedByHand;
    // While ArrivalIsSelected holds, the present selection is itself an earlier arrival, and a
    // further placed unit may replace it: after placing A and then B, B is selected. With the flag
    // down and C selected, C stays and the new unit is left unselected.
    const Unit* busyWith = isPlaced && ArrivalIsSelected ? nullptr : GetSelectedUnit();
    const bool isBusy = busyWith ? busyWith != &unit : !isPlaced && IsTutorialRunning();
    if (arrival == Arrival::LeftReserveByItself || isBusy) {
        unit.Selected = false;
        return;
    }
    SelectUnitAndShow(unit, false, isPlaced && !GetPlacementUnit());
    ArrivalIsSelected = true;
    // A camera flight that starts in this same tick is put down to the selection just made, not to
    // a wish of the player.
    if (CurrentMap && CurrentMap->CameraFlight.StartTick == UITick) CurrentMap->CameraFlight.Unasked = true;
    if (inFormation && unit.Group) SelectMembers(*unit.Group);
}

void ListenForHud() {
    Happened.worldsOpened.Tell(ResetHud);
    // Worlds may close while no HUD exists, hence the test before it is destroyed.
    Happened.worldsClosing.Tell([] {
        ClearOrderPreview();
        if (HudExists()) DestroyHud();
    });
    Happened.ownSideFalls.Tell([] {
        CloseAllSidePanels();
        EndPlacement(true);
        EndPlanEdit(false);
        ClearUnitSelection();
        ClearOrderPreview();
    });
    Happened.unitFreed.Tell(ForgetUnit);
    Happened.unitDeselected.Tell(ForgetHudUnit);
    Happened.reserveDeploys.Tell([](const Unit& unit) { NoteComingUnit(*unit.Type, false); });
    Happened.ownUnitPlaced.Tell(ShowNewUnit);
    // A deployed unit is selected without the tests that ShowNewUnit makes, even if the player is
    // busy with another.
    Happened.ownUnitDeployed.Tell([](Unit& unit) { SelectUnitAndShow(unit, false, false); });
    Happened.unitResponded.Tell([](const Unit& unit, int icon) { ShowUnitResponse(unit, icon, true); });
    Happened.selectionGroupGone.Tell(CloseRenameForGroup);
    Happened.radiationRose.Tell(AddRadiationPulse);
    Happened.landChanged.Tell(ResetScrollInput);
}

void ListenForLogPanel() {
    Happened.journalConcerned.Tell(ForgetAutoPausedUnit);
    Happened.resumed.Tell(ForgetAutoPausedUnit);
    Happened.journalPauses.Tell(OpenEventLogForPause);
    Happened.journalCleared.Tell(ResetEventLogPanel);
    Happened.pauseTimeUsedUp.Tell(CloseEventLogAndResume);
}

void ListenForPictures() {
    ListenForGround();
    Happened.skinChosen.Tell(LoadHudSkin);
    Happened.mapRead.Tell(LoadPathImages);
    Happened.mapCloses.Tell(DestroyRenderResources);
    Happened.shadersNamed.Tell([](MapStruct& map) { CreateShaders(map); });
    Happened.aiMapSurveyed.Tell(PrepareAIMapOverlay);
    Happened.technologiesGo.Tell(FreeTechnologyIconAtlas);
}

void ListenForOtherPlayers() {
    ListenForGameRoom();
    Happened.selfIntroduced.Tell([](NetPeer& peer) { peer.accountId = GetOnlinePlayerId(); });
    Happened.roomChanged.Tell(WriteLobbyPlayers);
    Happened.ratingEarned.Tell(SendPlayerRating);
}

}  // namespace

void ListenToWorld() {
    // Registering again could make one event run its handlers twice, so only the first call gets
    // past this flag.
    static bool listening = false;
    if (std::exchange(listening, true)) return;
    // The text is passed as an argument, not as the format: a percent sign in it, as in "50% off",
    // would otherwise be read as a conversion.
    MistakeFound.Tell([](const std::string& text) { ShowErrorPopup("%s", text.c_str()); });
    DataLayersChanged.Tell(OnDataLayersChanged);
    ListenForLoading();
    ListenForHud();
    ListenForJournal();
    ListenForLogPanel();
    ListenForPictures();
    ListenForDiplomacyNotices();
    ListenForWorldNotices();
    ListenForTutorial();
    ListenForAchievements();
    ListenForCampaign();
    ListenForOtherPlayers();
    Happened.frameStepped.Tell(TickTutorial);
    // The event brings a number that this call has no use for.
    Happened.frameStepped.Tell([](int) { TellOfFailedAutoSave(); });
    // Whether this is a network game is asked at each save, not once at registration, because
    // handlers stay registered from one game to the next.
    Happened.savingIsDue.Tell([] { AutoSave(IsNetworkGame()); });
}
