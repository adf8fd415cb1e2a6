// One frame of the HUD: what is drawn, and in which order.
#include <algorithm>

#include "core/files/settings.h"
#include "core/ui_clock.h"
#include "graph/fonts.h"
#include "hud/diplomacy/panel.h"
#include "hud/economy/description_panels.h"
#include "hud/economy/research_tree.h"
#include "hud/hud.h"
#include "hud/hud_input.h"
#include "hud/hud_parts.h"
#include "hud/news.h"
#include "hud/units/group_selection.h"
#include "hud/units/selection.h"
#include "hud/world_notices.h"
#include "menus/main/slides.h"
#include "net/chat_log.h"
#include "net/network_session.h"
#include "online/chat_panel.h"
#include "players/economy/statistics.h"
#include "rules/level_rules.h"
#include "rules/technologies/registry.h"
#include "rules/technologies/research.h"
#include "rules/units/pictures.h"
#include "session/view/event_log_panel.h"
#include "state/lesson.h"
#include "state/map/map_struct.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "ui/box.h"
#include "ui/message_popup.h"
#include "units/selection_group.h"
#include "warplan/automatic_actions.h"
#include "warplan/view/plan_editing.h"
#include "warplan/view/plan_panels.h"
#include "world/scenario_info.h"

using namespace hudkit;

namespace {

// Draws the HUD back to front and, while drawing, notes what lies under the mouse for the input
// code to act on. DrawHud first clears the last frame's notes, then takes the path for a finished
// game or for a running one, which splits into a player's HUD and a reduced one. The order of
// calls matters twice over: later layers cover earlier ones, and later parts read notes and sizes
// that earlier parts have just left. Some sizes, such as that of the unit panel, also carry over
// into the next frame.
constexpr int UnitPanelSlideFrames = 15;

void PaintAlongBottom(int element) {
    Paint(element, {0, ScreenHeight() - SkinHeight(element), ScreenWidth(), SkinHeight(element)});
}

// Darkens the map behind the corners' controls.
void DrawBackdrop(const GameHud& hud) {
    // Still the last frame's value, because the backdrop is painted before anything below resets
    // or renews it.
    const Vec2 size = hud.unitPanelSize;
    PaintAt(Clock2_Tint, ScreenWidth() - SkinWidth(Clock2_Tint), ScreenHeight() - SkinHeight(Clock2_Tint));
    // The width is negative, so the box reaches back to the left edge: with size.x = 400 it starts
    // at 600 and spans 600 leftwards, to 0.
    if (size.x > 0) Paint(Main2_SelectedUnit_Tint, {1.5f * size.x, ScreenHeight() - size.y, -1.5f * size.x, size.y});
    PaintAlongBottom(Main2_Bottom);
    FinishLayer();
}

// Naming a base class as the argument binds the reference to that part of the object alone, so
// Renew<HudHover>(hud) leaves the rest of the HUD as it was.
template <class Hover>
void Renew(Hover& hover) {
    hover = {};
}

// But for what a part must know of its last frame.
void ForgetHover(GameHud& hud) {
    Renew<HudHover>(hud);
    Renew<PlacementHover>(hud.placement);
    Renew<ProductionHover>(hud.production);
    Renew<ResearchHover>(hud.research);
    Renew(hud.diplomacy.hover);
    Renew(hud.results.hover);
    Renew(hud.filter);
    hud.toggles.hovered = -1;
    // Just the flag is cleared: the scroll offset and the state of the bar must outlive the frame.
    for (ScrolledList* list : {&hud.selectionList, &hud.production.queue, &hud.research.queue}) list->hovered = false;
    // Whichever part shows the field has to set this again during the frame, or
    // CloseUnseenTextFields closes the field at its end.
    if (hud.rename) hud.rename->drawn = false;
    if (hud.diplomacy.nameEdit) hud.diplomacy.nameEdit->drawn = false;
}

// A field that went with its unit, its group or its page would go on swallowing the keys unseen.
void CloseUnseenTextFields(GameHud& hud) {
    if (hud.rename && !hud.rename->drawn) CloseRenameBox();
    if (hud.diplomacy.nameEdit && !hud.diplomacy.nameEdit->drawn) hud.diplomacy.nameEdit.reset();
}

void DrawDiplomacySlide(GameHud& hud) {
    if (!hud.bottomPanel.IsShown()) return;
    DrawDiplomacyPanel(hud.bottomPanel.position.y, hud.closeHovered, hud.diplomacy);
    // Copied out because DrawPanelTooltips draws from the HUD's own fields, later and in a layer
    // above the panels.
    hud.tooltipTechnology = hud.diplomacy.hover.technology;
    hud.tooltipUnitType = hud.diplomacy.hover.unitType;
    FinishLayer();
}

// Above the lower edge, beside the unit panel. Gives how far down the reserve may reach.
float DrawPlansAndGroups(GameHud& hud) {
    const float radius = SkinHeight(Main2_Research_Button) / 2;
    // Moves the strip and the groups along with the unit panel: at width 300 and slide 5 of 15 the
    // shift is 100. The clamp turns the -1 of a hidden panel into 0, and the conversion to float
    // keeps the division from truncating.
    const float shift =
        hud.unitPanelSize.x * float(std::clamp(hud.unitPanelSlide, 0, UnitPanelSlideFrames)) / UnitPanelSlideFrames;
    const float lift = DrawPlanStrip(shift + radius / 2, radius);
    // The group list is left out here. The full screen height means no limit, since the caller
    // takes the minimum.
    if (IsPlanStripHovered() || IsPlanOpen()) return ScreenHeight();
    return DrawSelectionGroupList(shift + radius / 2, -2.5f * radius - lift) - Sy(16);
}

// The times that they show are those that hold once something is ordered.
void DrawEconomyPanels(GameHud& hud) {
    if (hud.rightPanel.IsShown()) {
        // The object needs its name: an unnamed temporary would be destroyed before the panel is
        // drawn.
        const RatePreview preview(ProductionAlways);
        DrawNewUnitPanel(hud);
    }
    if (hud.leftPanel.IsShown()) {
        const RatePreview preview(ScienceAlways);
        // The exchange stores the current tick and yields the previous one, so an open panel
        // computes the totals once per tick: with 40 stored and tick 41 it computes, and the next
        // frame at 41 skips it. While the panel is still sliding it computes on every frame.
        if (std::exchange(hud.research.costsTick, displayWorld->tick) != displayWorld->tick ||
            !hud.leftPanel.StandsOpen())
            ComputeTechnologyTotalCosts();
        const Vec2 place = hud.leftPanel.position;
        Technology* hovered = DrawResearchScreen(place.x, place.y, hud.research.chosenBranch, LocalPlayer,
                                                 hud.research.tree, hud.closeHovered);
        // The two tests are independent, so one technology may be noted in both places. Where this
        // one fails, the tooltip keeps what the diplomacy panel noted earlier in the frame.
        if (!IsTechnologyType(hovered)) hud.tooltipTechnology = hovered;
        if (!IsTechLevelTechnology(hovered)) hud.research.hovered = hovered;
    }
    const RatePreview preview(NormalStatistics);
    DrawBudgetSlider(hud);
}

bool IsMapCovered(const GameHud& hud) {
    return hud.diplomacy.hover.inside || hud.filter.inside || IsPlanStripHovered() ||
           (IsEventLogShown() && HandleEventLogClick(false) != NotOverEventLog);
}

void NoteShownUnit(GameHud& hud, const Unit& unit) {
    // A slide of -1 means that no unit panel was shown in the last frame, so even the same unit
    // passes this test after a side panel has covered it, and its panel slides in anew.
    if (hud.unitPanelSlide >= 0 && hud.shownUnitUID == unit.UID) return;
    // Stepping through a selection doesn't make the panel slide in again.
    if (hud.unitPanelSlide < 0 || hud.selection.empty()) {
        hud.unitPanelSlide = 0;
        hud.selectionList.offset = 0;
    }
    hud.shownUnitUID = unit.UID;
    CloseAllHudPanels();
}

// With no panel over the map. Gives how far down the reserve may reach.
float DrawMapControls(GameHud& hud, bool pointerOverHud) {
    float limit = ScreenHeight();
    if (Unit* unit = hud.selectedUnit) {
        NoteShownUnit(hud, *unit);
        limit = DrawSelectedUnitPanel(hud, *unit);
    }
    if (CurrentMap->FilterDialog && !IsPlanOpen()) DrawUnitFilterDialog(hud.filter);
    // The filter dialog was drawn over the unit panel, so under the mouse it withdraws the notes
    // that the panel has just made.
    if (hud.filter.inside) {
        hud.info.hover = {};
        hud.toggles.hovered = -1;
    }
    Unit* target = IsMapCovered(hud) ? nullptr : ChooseHoverTarget(hud, pointerOverHud);
    // The selected unit isn't highlighted again unless it has a City. The target may outlast the
    // mouse's move onto the HUD, hence the separate test of pointerOverHud.
    if (target && (target != hud.selectedUnit || target->City) && !IsInfoPanelBusy() && !pointerOverHud)
        hud.highlightedUnit = target;
    return limit;
}

// With the research of that player.
void DrawPanelTooltips(const GameHud& hud, int shownPlayer) {
    const bool production = hud.rightPanel.StandsOpen(), mouseOnLeft = MouseX() < ScreenWidth() / 2;
    if (shownPlayer < 0) return;
    FinishLayer();
    // A unit's panel stands to the left of its x.
    const float unitX = production ? hud.production.lastColumnX : mouseOnLeft ? MouseX() + Sx(800) : Sx(1124);
    if (ShowUnitDescription || LocalPlayer < 0) DrawUnitTypeTooltip(hud.tooltipUnitType, shownPlayer, unitX, Sy(320));
    // On a screen 1600 wide the technology tooltip goes to 800 beside the production panel. With
    // the diplomacy panel it goes to 400 while the mouse is on the right half and to 1200 while it
    // is on the left, so that it stays clear of the mouse.
    const float part = production ? 0.5f : hud.bottomPanel.StandsOpen() && !mouseOnLeft ? 0.25f : 0.75f;
    DrawTechnologyTooltip(hud.tooltipTechnology, part * ScreenWidth(),
                          ScreenHeight() / 2 + OffsetY(CES_Tech_Description_Top), shownPlayer);
}

// Builds one bit per channel. The bit for allies needs at least one allied player who isn't an AI,
// as nobody else could read the message.
uint32_t GetChatChannels() {
    if (LocalPlayer < 0) return 1 << ChatToAll | 1 << ChatToSpectators;
    uint32_t channels = 1 << ChatToAll | 1 << ChatToPlayers | 1 << PrivateChat;
    for (int other = 0; other < PlayerCount; other++)
        if (other != LocalPlayer && !PlayerTable[other].AI && IsAlliedWith(LocalPlayer, other))
            channels |= 1 << ChatToAllies;
    return channels;
}

void DrawChat(GameHud& hud) {
    // Outside a network game the chat appears only when the session has a log with something in
    // it.
    if (!IsNetworkGame() && Session.chatLog.empty()) return;
    ChatChannelMask = GetChatChannels();
    FinishLayer();
    if (IsChatPanelShown())
        DrawChatPanel(0, ScreenHeight() / 2, Sx(768), float(ChatLinesToShow + 3) * LineHeight(4) + Sy(64), true, true);
    else if (!IsAnySidePanelShown())
        DrawJournalOpenButton(hud);
}

// Needs the plan menu's height from DrawPlayersControls, so it comes after it. The open log ends
// above the taller neighbour: on a screen 1080 high, with a unit panel of 200 and a plan menu of
// 260, that is at 820. It replaces both the strip and the line of the latest event.
void DrawJournal(GameHud& hud) {
    FinishLayer();
    // Under the reserve: whoever takes units from it finds them where they were.
    if (IsEventLogShown())
        return DrawEventLog(hud.placement.barBottom,
                            ScreenHeight() - std::max(hud.unitPanelSize.y, hud.planMenuHeight));
    DrawJournalStrip(hud);
    DrawLatestEventLine(hud);
}

// All but the open plan, which lies over it.
void DrawPlayersControls(GameHud& hud, bool pointerOverHud) {
    RefillFromStockpileIfRequested(hud.selectedUnit);
    UpdateHudSelection();
    const bool panelShown = IsAnySidePanelShown(), unitShown = hud.selectedUnit && !panelShown && !hud.placement.ghost;
    // The lowest point that the reserve may reach. Each part below can only raise it: from 900, a
    // group list at 850 and a unit panel at 700 leave 700 for DrawDeploymentBar.
    float limit = ScreenHeight() + OffsetY(MiniMenu2_Background) + OffsetY(Main2_Research_Button) - Sy(64);
    if (panelShown)
        ForgetPlanHover();
    else
        limit = std::min(limit, DrawPlansAndGroups(hud));
    // Resets the slide so that the next unit shown slides in from the start, and the size so that
    // neither the journal nor the next frame's backdrop leaves room for a panel that isn't there.
    if (!unitShown) {
        hud.unitPanelSlide = -1;
        hud.unitPanelSize = {};
        hud.info.hover = {};
    }

    DrawDiplomacySlide(hud);
    if (!hud.placement.ghost && IsLeftOrRightPanelShown()) DrawEconomyPanels(hud);
    DrawSpeedDial(hud);
    // While a unit is being placed the map controls are skipped, so the hovered unit has to be
    // looked up directly.
    if (hud.placement.ghost)
        hud.hoveredUnit = FindHoveredUnit();
    else if (!panelShown)
        limit = std::min(limit, DrawMapControls(hud, pointerOverHud));

    FinishLayer();
    // Must precede the deployment bar, which is to lie on top of it. The log itself follows in
    // DrawJournal.
    if (IsEventLogShown()) DrawEventLogBehindReserve();
    DrawDeploymentBar(hud, limit);
    if (!IsPlanOpen()) DrawRightPanel(hud);  // the plan would hide half of it
    DrawModeButtonBar(hud);
    // The indicator answers true with the mouse over it, and the stockpile strip then gives way
    // for that frame.
    if (!DrawRadiationIndicator(hud)) DrawStockpileStrip(hud);
    FinishLayer();
    // DrawPlanMenu gives the menu's upper edge: 980 on a screen 1080 high makes a height of 100.
    hud.planMenuHeight = ScreenHeight() - DrawPlanMenu();
}

void DrawPlayersHud(GameHud& hud, bool pointerOverHud) {
    const bool panelShown = IsAnySidePanelShown();
    // Has to come before the test of IsMouseOverOpenPlan below. With the mouse over the plan, the
    // controls beneath it are drawn as if there were no mouse and so can't claim the hover.
    if (!panelShown) NoteMouseOverOpenPlan();
    auto drawControls = [&] { DrawPlayersControls(hud, pointerOverHud); };
    IsMouseOverOpenPlan() ? DrawWithoutMouse(drawControls) : drawControls();
    panelShown ? DrawPanelTooltips(hud, LocalPlayer) : DrawOpenPlan();  // it waits behind a panel
}

// For who only watches, and behind a briefing.
void DrawHudReduced(GameHud& hud) {
    hud.info.hover = {};
    DrawDiplomacySlide(hud);
    DrawSpeedDial(hud);
    DrawRightPanel(hud);
    DrawModeButtonBar(hud);
    if (!DrawRadiationIndicator(hud)) DrawStockpileStrip(hud);
    // Spectators have no research of their own, so the tooltips use that of the player whose
    // diplomacy page is open.
    if (hud.bottomPanel.IsShown()) return DrawPanelTooltips(hud, hud.diplomacy.player);
    if (CurrentMap->FilterDialog) DrawUnitFilterDialog(hud.filter);
    if (hud.hoveredButton != HudButton::None || hud.filter.inside) return;
    // The first finder with a result wins, in the order unit, missile, city marker. The later ones
    // are then no longer called.
    for (auto find : {FindHoveredUnit, FindHoveredMissile, FindHoveredCityMarker})
        if (!hud.hoveredUnit) hud.highlightedUnit = hud.hoveredUnit = find();
}

void DrawRunningGame(GameHud& hud, bool pointerOverHud) {
    hud.results.tab = ResultsTableTab;
    // Cleared on every running frame, so that DrawEndOfGame finds a fresh state and reports the
    // outcome once.
    hud.results.evaluated = hud.results.outcomeReported = false;
    if (IsBriefingPending()) CloseBottomPanel();
    // Advances the panels by elapsed ticks instead of frames, which keeps their speed independent
    // of the frame rate: after 3 ticks each panel moves three steps.
    for (int ticks = UITickAdvanced ? GetTicksOfLastFrame() : 0; ticks > 0; ticks--)
        for (SlidePanel* panel : {&hud.bottomPanel, &hud.leftPanel, &hud.rightPanel, &hud.strip}) panel->Advance();

    if (LocalPlayer >= 0 && !IsBriefingPending())
        DrawPlayersHud(hud, pointerOverHud);
    else
        DrawHudReduced(hud);
    DrawRadiationPulses(hud);
    DrawNews(hud);
    if (LocalPlayer >= 0 || IsEventLogShown()) DrawJournal(hud);
    DrawChat(hud);
    if (IsBriefingPending()) DrawBriefingPopup(hud, false);
}

// Runs on every frame after the end, so whatever is reopened in the meantime is closed again by
// the next one.
void DrawEndOfGame(GameHud& hud) {
    EndPlacement(true);
    CloseAllSidePanels();
    CloseEventLog();
    CloseChatPanel();
    EndPlanEdit(false);
    CurrentMap->FilterDialog = false;
    ClearNews();
    if (MessagePopupState.gameOnly && !IsTutorialRunning()) CloseMessagePopup();  // the outcome has outdated it
    hud.hoveredButton = HudButton::None;
    hud.info.hover = {};
    hud.unitPanelSize = {};
    // The outcome is reported once. outcomeShown is kept apart from outcomeReported so that
    // dismissing the popup doesn't bring it back on the next frame. A replay shows the outcome but
    // writes no result.
    if (ScenarioInfo* scenario = CurrentMap->ScenarioInfo.get(); scenario && !hud.results.outcomeReported) {
        hud.results.outcomeReported = hud.results.outcomeShown = true;
        if (!Session.replayPlayer) scenario->WriteResult();
    }
    DrawResultsScreen(hud);
    if (hud.results.outcomeShown) DrawBriefingPopup(hud, true);
}

}  // namespace

void DrawHud(bool pointerOverHud) {
    if (!HudExists() || !displayWorld || !CurrentMap) return;
    GameHud& hud = TheHud();
    FontFaceScope face(FontBasic);
    AdvanceSlideProgress();
    DrawBackdrop(hud);
    ForgetHover(hud);
    if (displayWorld->gameOver)
        DrawEndOfGame(hud);
    else
        DrawRunningGame(hud, pointerOverHud);
    // Only after all drawing can a field that nobody drew be told from one that is still on
    // screen.
    CloseUnseenTextFields(hud);
    DrawHints();
    PaintAlongBottom(Main2_BlackTop);
    FinishLayer();
}
