/*
 * Keeps the one HUD object of a running game and carries out what other code asks of it: creating
 * and destroying it, sliding the panels, holding the ghosts of units being placed, and telling
 * what the mouse is over. A panel is opened through one helper, which first ends any placement and
 * closes the other panels, so that no two of the three are open together. The slider strip is
 * shared by research and production and is moved along with them. ResetHud must have run before a
 * single panel is opened, closed or toggled, since those functions use the HUD without testing for
 * it.
 */
#include "hud/game_hud.h"

#include <algorithm>

#include "core/ui_clock.h"
#include "hud/diplomacy/panel.h"
#include "hud/hud.h"
#include "hud/hud_parts.h"
#include "hud/news.h"
#include "menus/tutorial/tutorial.h"
#include "rules/units/unit_type.h"
#include "seams/units.h"
#include "session/game_speed.h"
#include "session/view/event_log_panel.h"
#include "state/map/map_struct.h"
#include "state/technology.h"
#include "state/units/unit.h"
#include "state/units/unit_class.h"
#include "state/world_state.h"
#include "ui/message_popup.h"
#include "units/hosting/stores.h"
#include "units/hosting/supply.h"
#include "units/unit_life.h"
#include "units/unit_queries.h"
#include "world/scenario_info.h"

using namespace hudkit;

bool LeaveGameRequested = false;

namespace {

std::unique_ptr<GameHud> Hud;

// Where the panels wait while closed. They are worked out on each call, so they follow the present
// screen size; the open position of every panel is {0, 0}.
Vec2 LeftHome() { return {-ScreenWidth(), 0}; }
Vec2 RightHome() { return {ScreenWidth(), 0}; }
Vec2 BottomHome() { return {0, ScreenHeight()}; }
Vec2 StripHome() { return {-Sx(SliderStripWidth), 0}; }

// Does nothing for a panel that is closed already. Otherwise closing the left panel would also
// take the strip away from an open right one.
void CloseWithStrip(SlidePanel& panel, Vec2 home) {
    if (!panel.open) return;
    panel.MoveTo(home, false, ScreenWidth());
    Hud->strip.MoveTo(StripHome(), false, ScreenWidth());
}

// False when it is open already.
bool Open(SlidePanel& panel, Sound sound, float fullLength) {
    if (panel.open) return false;
    EndPlacement(true);  // the map is out of sight now
    // This may send the strip home, so the callers give the strip its new target only after Open
    // has returned.
    CloseAllSidePanels();
    CloseEventLog();  // it would lie over the panel
    if (CurrentMap) CurrentMap->FilterDialog = false;
    Play(sound);
    panel.MoveTo({0, 0}, true, fullLength);
    return true;
}

}  // namespace

// ---- Life ----

GameHud& TheHud() { return *Hud; }
bool HudExists() { return Hud != nullptr; }

void ResetHud() {
    // Goes through DestroyHud because replacing the object alone would leave the placement ghosts
    // unfreed.
    DestroyHud();
    Hud = std::make_unique<GameHud>();
    Hud->leftPanel.PlaceAt(LeftHome());
    Hud->rightPanel.PlaceAt(RightHome());
    Hud->bottomPanel.PlaceAt(BottomHome());
    Hud->strip.PlaceAt(StripHome());
}

void DestroyHud() {
    ClearNews();
    if (!Hud) return;
    // Must come before the reset: the ghosts are held by plain pointers, which the HUD's
    // destructor doesn't free, and EndPlacement does nothing once the HUD is gone.
    EndPlacement(true);
    Hud.reset();
    if (IsMessagePopupOpen()) CloseMessagePopup();
}

void HudDisplayResized(int oldWidth, int oldHeight) {
    // The old sizes are divisors below, so zero must not get through.
    if (!Hud || oldWidth <= 0 || oldHeight <= 0) return;
    // The factor is new size over old. From 1000 to 1600 pixels wide it is 1.6, which takes a
    // panel waiting at -1000 to -1600, again just off the screen.
    for (SlidePanel* panel : {&Hud->leftPanel, &Hud->rightPanel, &Hud->bottomPanel, &Hud->strip})
        panel->Rescale(ScreenWidth() / float(oldWidth), ScreenHeight() / float(oldHeight));
    for (ScrolledList* list : {&Hud->selectionList, &Hud->production.units, &Hud->production.queue, &Hud->research.tree,
                               &Hud->research.queue})
        list->offset = 0;
}

Box GetRightPanelPlace() { return Hud ? Hud->rightPanelPlace : Box(); }

void AddRadiationPulse() {
    constexpr int PulseTicks = 60;
    // Stores the tick at which the pulse ends: one added at tick 100 is kept as 160. Each call
    // adds its own entry, so pulses may overlap.
    if (Hud) Hud->radiationPulses.push_back(UITick + PulseTicks);
}

PlayerWorldState& GetLocalPlayerState() { return displayWorld->players[LocalPlayer]; }
// A negative LocalPlayer settles the answer before CurrentMap is read; otherwise a map must be
// loaded.
bool IsBriefingPending() { return LocalPlayer >= 0 && CurrentMap->ScenarioInfo && !CurrentMap->ScenarioInfo->Shown; }

// ---- The sliding panels ----

float GameHud::GetPush() const {
    // The home positions cancel out. On a screen of 1600 x 900 with all closed it is 1600 - 1600 +
    // 900 - 900 = 0. Research open gives 1600, production open |-1600| = 1600, diplomacy open 900.
    return std::abs(rightPanel.position.x + leftPanel.position.x + ScreenHeight() - bottomPanel.position.y);
}

// `suspended` picks the player's flag that applies. The tutorial is asked last, so it has nothing
// to tell when one of the earlier conditions has already refused.
static bool MayOpenEconomy(TutorialControl control, bool Player::*suspended, bool tells) {
    return LocalPlayer >= 0 && !(PlayerTable[LocalPlayer].*suspended) && !IsBriefingPending() &&
           CheckTutorialControlAllowed(TutorialControl::SCE, tells) && CheckTutorialControlAllowed(control, tells);
}

bool MayOpenProduction(bool tells) {
    return MayOpenEconomy(TutorialControl::ConstructUnit, &Player::AIProductionSuspended, tells);
}

bool MayOpenResearch(bool tells) {
    return MayOpenEconomy(TutorialControl::Science, &Player::AIScienceSuspended, tells);
}

// Needs no local player, unlike the two above: without one no briefing is pending, and only the
// tutorial can refuse.
bool MayOpenDiplomacy(bool tells) {
    if (!CheckTutorialControlAllowed(TutorialControl::Diplomacy, tells)) return false;
    const bool mustRead = IsBriefingPending();
    if (mustRead && tells) Play(NotNowSound);
    return !mustRead;
}

void OpenLeftPanel() {
    if (!Open(Hud->leftPanel, ScienceSound, ScreenWidth())) return;
    Hud->strip.MoveTo({ScreenWidth() - Sx(SliderStripWidth), 0}, true, ScreenWidth());
    RaiseTutorialEvent("RESEARCH CLICKED");
    RaiseTutorialEvent("SCIENCE SCREEN");
}

void OpenRightPanel() {
    if (!Open(Hud->rightPanel, ProductionSound, ScreenWidth())) return;
    const float x = GetReserveColumnWidth();
    // From its home the strip travels its own width plus x. While the research panel is still in
    // view the strip comes from further off, so the whole screen width is given instead.
    Hud->strip.MoveTo({x, 0}, true, Hud->leftPanel.IsShown() ? ScreenWidth() : Sx(SliderStripWidth) + x);
    RaiseTutorialEvent("AP SPLITTER");
    RaiseTutorialEvent("CONSTRUCTION SCREEN");
}

void OpenDiplomacyPanel() {
    if (!Open(Hud->bottomPanel, DiplomacySound, ScreenHeight())) return;
    ChooseFirstDiplomacyPage(Hud->diplomacy, Hud->hoveredScoreRow);
    RaiseTutorialEvent("DIPLOMACY SCREEN");
}

void OpenResearchPanelOn(Technology* technology) {
    if (!Hud || LocalPlayer < 0) return;
    // Null, or a technology without types, keeps the branch chosen before. With the panel open
    // already, only the branch changes.
    if (technology && !technology->types.empty()) Hud->research.chosenBranch = technology->types.front().technology;
    OpenLeftPanel();
}

void CloseLeftPanel() { CloseWithStrip(Hud->leftPanel, LeftHome()); }
void CloseRightPanel() { CloseWithStrip(Hud->rightPanel, RightHome()); }
void CloseBottomPanel() {
    if (Hud->bottomPanel.open) Hud->bottomPanel.MoveTo(BottomHome(), false, ScreenHeight());
}

void CloseAllSidePanels() {
    if (!Hud) return;
    CloseLeftPanel();
    CloseRightPanel();
    CloseBottomPanel();
}

void ToggleLeftPanel() { IsLeftPanelOpen() ? CloseLeftPanel() : OpenLeftPanel(); }
void ToggleRightPanel() { IsRightPanelOpen() ? CloseRightPanel() : OpenRightPanel(); }
void ToggleBottomPanel() { IsBottomPanelOpen() ? CloseBottomPanel() : OpenDiplomacyPanel(); }

bool IsLeftPanelOpen() { return Hud && Hud->leftPanel.open; }
bool IsRightPanelOpen() { return Hud && Hud->rightPanel.open; }
bool IsBottomPanelOpen() { return Hud && Hud->bottomPanel.open; }
bool IsSidePanelOpen() { return Hud && (Hud->leftPanel.StandsOpen() || Hud->rightPanel.StandsOpen()); }
bool IsLeftOrRightPanelShown() { return Hud && (Hud->leftPanel.IsShown() || Hud->rightPanel.IsShown()); }
bool IsAnySidePanelShown() { return IsLeftOrRightPanelShown() || (Hud && Hud->bottomPanel.IsShown()); }
float GetDiplomacyPanelTop() { return Hud ? Hud->bottomPanel.position.y : ScreenHeight(); }

// ---- Placement ----

Unit* GetPlacementUnit() { return Hud ? Hud->placement.ghost : nullptr; }
UnitType* GetPlacementType() { return Hud ? Hud->placement.hoveredType : nullptr; }

// The empty static list lets a reference be returned without a HUD. Otherwise it refers to the
// live list, which EndPlacement empties, so don't end the placement while walking through it.
const std::vector<Unit*>& GetPlacementUnitList() {
    static const std::vector<Unit*> none;
    return Hud ? Hud->placement.companions : none;
}

Unit* NewPlacementUnit(UnitType& type) {
    // Its guests were paid for with it. Weapons are taken from the stockpile only once it is really placed.
    Unit* unit = NewUnit(&type, LocalPlayer, nullptr, {.contacts = false, .refill = false});
    FillHostedUnits(*unit, {.direct = true, .contacts = false, .armed = false});
    return unit;
}

void StartPlacementGhost(UnitType* type) {
    if (!Hud || !type) return;
    // Frees the ghosts of an earlier placement before their pointer is overwritten, and clears the
    // map flags that are set anew below.
    EndPlacement(true);
    Unit* ghost = Hud->placement.ghost = NewPlacementUnit(*type);
    if (type->UnitClass == SatelliteClass) {
        ghost->SatelliteTraverseProgress = 0;
        ghost->SatelliteTraverseVector = ghost->Position.vector;
    }
    CurrentMap->NavalPlacement = IsShipClass(type->UnitClass);
    CurrentMap->OtherPlacement = !CurrentMap->NavalPlacement;
}

void EndPlacement(bool destroy) {
    if (!Hud) return;
    // The HUD lets go of the ghosts in either case, and before any is freed, so none can be
    // reached through it afterwards. A caller that passes false must have fetched the pointers
    // beforehand, or they are lost.
    std::vector<Unit*> ghosts = std::exchange(Hud->placement.companions, {});
    ghosts.push_back(std::exchange(Hud->placement.ghost, nullptr));
    if (CurrentMap) CurrentMap->NavalPlacement = CurrentMap->OtherPlacement = false;
    if (!destroy) return;
    for (Unit* ghost : ghosts)
        if (ghost) FreeUnit(ghost);
}

// ---- What the mouse is over ----

Unit* GetHoveredHudUnit() { return Hud ? Hud->hoveredUnit : nullptr; }
Unit* GetHighlightedUnit() { return Hud ? Hud->highlightedUnit : nullptr; }

Unit* GetLiveHoveredHudUnit() {
    Unit* unit = GetHoveredHudUnit();
    // A city's unit passes without the test for being alive.
    return unit && (unit->City || IsAlive(*unit)) ? unit : nullptr;
}

void SetHoveredSelectionGroup(int number) {
    if (Hud) Hud->hoveredGroup = number;
}

bool IsInfoPanelBusy() {
    if (!Hud) return false;
    const InfoPanelHover& hover = Hud->info.hover;
    return hover.panelUnit || hover.listPart != InfoPanelHover::OffList || hover.groupRow != InfoPanelHover::None ||
           hover.groupDelete != InfoPanelHover::None;
}

InfoPanelContext& GetHudInfoPanelContext() { return Hud->info; }
HudPanelToggles& GetHudPanelToggles() { return Hud->toggles; }

// Clears every toggle and counts those that were set in the old value, so the result tells whether
// anything was open.
bool CloseAllHudPanels() { return Hud && std::ranges::count(std::exchange(Hud->toggles.open, {}), true) > 0; }
