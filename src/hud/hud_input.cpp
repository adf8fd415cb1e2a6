// Which part of the HUD takes an event: the order here is that in which they lie over each other.
#include "hud/hud_input.h"

#include <allegro5/keycodes.h>

#include "hud/diplomacy/panel.h"
#include "hud/hud.h"
#include "hud/hud_parts.h"
#include "hud/unit_filter.h"
#include "hud/units/group_selection.h"
#include "menus/tutorial/tutorial.h"
#include "net/messages/votes.h"
#include "online/chat_panel.h"
#include "session/game_speed.h"
#include "session/view/event_log_panel.h"
#include "state/map/map_struct.h"
#include "state/world_state.h"
#include "ui/cursors.h"
#include "ui/event_pump.h"
#include "ui/input.h"
#include "units/selection_group.h"
#include "warplan/view/plan_panels.h"
#include "world/scenario_info.h"

using namespace hudkit;

namespace {

// Offers each mouse, wheel or key event to the parts of the HUD in turn until one takes it, and
// answers false when the event is left for the map. Most handlers do no hit testing of their own
// but act on the hover notes that the last drawn frame left in the HUD's record. A press mainly
// grabs scroll bars and records where it began; the release then counts as the click, and is
// swallowed if its press doesn't fit. Mouse, wheel and keys each have their own order of
// precedence, so moving a line can change which part wins.
bool IsGameOver() { return displayWorld && displayWorld->gameOver; }
bool IsMouseOverChat() { return IsChatPanelOpen() && ChatPanelHitTest(false) != OutsideChat; }
bool IsMouseOverJournal() { return IsEventLogShown() && HandleEventLogClick(false) != NotOverEventLog; }
bool IsNameBeingTyped(const GameHud& hud) { return hud.rename || hud.diplomacy.nameEdit; }

// As in every window.
bool ClosesWindow(const InputRecord& event) {
    return event.IsKeyPress(ALLEGRO_KEY_ESCAPE) || event.IsKeyPress(ALLEGRO_KEY_ENTER) ||
           event.IsKeyPress(ALLEGRO_KEY_PAD_ENTER);
}

// Counts a mouse button's release but not its press, so that one click turns one page and not two.
bool TurnsSlide(const InputRecord& event) {
    return ClosesWindow(event) || event.IsKeyPress(ALLEGRO_KEY_SPACE) ||
           (event.kind == MouseInput && event.Is(LeftUp | RightUp));
}

// Those with a bar.
std::vector<ScrolledList*> ListScrolledLists(GameHud& hud) {
    // A list with a bar that is missing here would never have its drag ended by ReleaseScrollBars.
    return {&hud.results.cities, &hud.production.units,       &hud.production.queue,      &hud.research.tree,
            &hud.research.queue, &hud.diplomacy.chooser.list, &hud.diplomacy.picker.list, &hud.diplomacy.votes};
}

// True when that ends the drag of a scroll bar, which is no click.
bool ReleaseScrollBars(GameHud& hud) {
    bool dragged = false;
    for (ScrolledList* list : ListScrolledLists(hud)) {
        // Has to be read before the drag is ended. The loop runs through all lists even after a
        // hit, so that no bar stays grabbed.
        dragged |= list->bar.dragging;
        EndScrollBarDrag(list->bar);
    }
    return dragged;
}

// What slides in isn't yet where the player sees it.
bool IsPanelArriving(const GameHud& hud) {
    constexpr int NearlyThere = 8;
    // With 9 ticks left a panel still counts as arriving, with 8 it no longer does. A panel that
    // is closing isn't open and doesn't count.
    auto arrives = [](const SlidePanel& panel) { return panel.open && panel.ticksLeft > NearlyThere; };
    return arrives(hud.leftPanel) || arrives(hud.rightPanel) || arrives(hud.bottomPanel);
}

void GrabScrollBar(GameHud& hud) {
    // The two queues hang under the budget slider and can be grabbed as soon as a side panel is
    // open, while the lists below wait until their own panel stands still.
    if (IsSidePanelOpen()) {
        hud.production.queue.GrabBar();
        hud.research.queue.GrabBar();
    }
    if (hud.rightPanel.StandsOpen()) hud.production.units.GrabBar();
    if (hud.leftPanel.StandsOpen()) hud.research.tree.GrabBar();
    if (hud.bottomPanel.StandsOpen()) GrabDiplomacyScrollBar(hud.diplomacy);
}

bool HandleJournalMouse(const MouseButtons& buttons) {
    if (!IsEventLogShown()) return false;
    const EventLogAnswer answer = HandleEventLogClick(buttons.click);
    if (answer == EventLogRefused && (buttons.click || buttons.rightClick)) ShowTutorialBlockedMessage();
    if (answer == EventLogCloseButton && buttons.click) CloseEventLogAndResume();
    // Takes whatever happens over the log, even a press that did nothing, so that it doesn't reach
    // the map behind.
    return answer != NotOverEventLog;
}

bool HandleDiplomacyMouse(GameHud& hud, const MouseButtons& buttons) {
    // A hovered button goes first: the event is declined here and reaches HandleButtonClick at the
    // end of the chain.
    if (!hud.diplomacy.hover.inside || !buttons.click || hud.hoveredButton != HudButton::None) return false;
    if (hud.closeHovered) {
        Play(ClickSound);
        CloseBottomPanel();
    } else if (hud.bottomPanel.StandsOpen()) {
        // While the panel is still sliding the click is taken but has no effect.
        HandleDiplomacyPanelClick(hud.diplomacy, buttons.doubleClick);
    }
    // The click may have closed or changed the panel, so the old notes are dropped until the next
    // frame makes new ones.
    hud.diplomacy.hover = {};
    return true;
}

// The objectives, or the scores with the votes under them.
bool HandleRightPanelClick(GameHud& hud) {
    if (hud.hoveredScoreRow >= 0) {
        // The click on a score row counts as taken even when diplomacy may not be opened.
        if (MayOpenDiplomacy()) OpenDiplomacyPanel();
    } else if (hud.objectivesHovered) {
        Play(SwitchSound);
        CurrentMap->ScenarioInfo->Shown = !CurrentMap->ScenarioInfo->Shown;
    } else if (const int vote = std::exchange(hud.diplomacy.hover.vote, 0)) {
        Play(SwitchSound);
        // The sign carries the answer: -3 is a no to vote 3, and 3 is a yes. The exchange has
        // already zeroed the note, so a second click before the next frame can't cast it again.
        CastVote(std::abs(vote), vote > 0);
    } else {
        return false;
    }
    return true;
}

bool HandlePlannerMouse(const MouseButtons& buttons) {
    // With a side panel shown the planner gets nothing, just as the open plan isn't drawn then.
    if (IsAnySidePanelShown() || (!IsPlanStripHovered() && !IsPlanOpen())) return false;
    if (!HandlePlanStripInput(buttons.press, buttons.click, buttons.rightClick)) return false;
    Play(ClickSound);
    return true;
}

bool HandleFilterMouse(const GameHud& hud, const MouseButtons& buttons) {
    // The filter is dereferenced only once the dialog is known to be under the mouse. The sound
    // marks a click that had an effect, yet the dialog takes other events over it too.
    if (hud.filter.inside && buttons.click && HandleClick(*CurrentMap->UnitFilter, hud.filter)) Play(ClickSound);
    return hud.filter.inside;
}

bool HandleButtonClick(GameHud& hud) {
    if (hud.hoveredButton == HudButton::None) return false;
    ActivateHoveredHudButton(hud);
    return true;
}

// What only somebody with a nation has.
bool HandlePlayersMouse(GameHud& hud, const MouseButtons& buttons) {
    // The unit panel's toggles are skipped during placement, when that panel isn't drawn.
    if (!hud.placement.ghost && HandleUnitPanelToggleClick(hud.toggles, buttons.click)) return true;
    if (!hud.diplomacy.hover.inside && HandlePlannerMouse(buttons)) return true;
    if (buttons.click && hud.hoveredGroup >= 0) {
        SelectSelectionGroup(hud.hoveredGroup);
        return true;
    }
    // A busy unit panel takes presses and right clicks as well, so this must stand before the line
    // that turns away everything but left clicks.
    if (hud.selectedUnit && IsInfoPanelBusy()) {
        HandleUnitPanelMouse(hud, buttons);
        return true;
    }
    if (!buttons.click) return false;
    if (hud.placement.hoveredType) {
        HandleReserveClick(hud);
        return true;
    }
    // A spot that refuses the unit takes the click and gives the reason, so that the click goes no
    // further.
    if (!hud.placement.refusal.empty()) {
        Play(RefusedSound);
        RefuseClick(hud.placement.refusal);
        return true;
    }
    // A hovered button is left to HandleButtonClick. Otherwise an economy panel takes every click
    // that gets this far, whether or not it hits a control.
    if (hud.placement.ghost || !IsLeftOrRightPanelShown() || hud.hoveredButton != HudButton::None) return false;
    HandleEconomyClick(hud);
    return true;
}

}  // namespace

// Serves both the briefing and the outcome, hence both flags. CurrentMap and its ScenarioInfo must
// exist, as neither is checked here.
void DismissBriefing(GameHud& hud) {
    Play(ClickSound);
    hud.briefingShown = hud.continueHovered = false;
    hud.results.outcomeShown = false;
    CurrentMap->ScenarioInfo->Shown = true;
}

bool HandleHudMouseEvent(const InputRecord* event) {
    if (!HudExists() || !event) return false;
    GameHud& hud = TheHud();
    // Filled by position, so the order must match the fields of MouseButtons: press, click,
    // doubleClick, rightClick. Swapping two of those fields would still compile.
    const MouseButtons buttons{event->Is(LeftDown), event->Is(LeftUp), event->Is(DoubleClick), event->Is(RightUp)};
    if (!buttons.press && !buttons.click && !buttons.rightClick) return false;
    // Comes before all else, because the end of a drag may lie over any other control and would
    // otherwise click it.
    if (buttons.click && ReleaseScrollBars(hud)) return true;
    if (buttons.press) {
        GrabScrollBar(hud);
        hud.pressedOnMovingPanel = IsPanelArriving(hud);
        // A press within the grace after an automatic pause doesn't count as one on the journal,
        // so its release over the journal is swallowed below.
        hud.pressedOnJournal = IsMouseOverJournal() && !IsInAutoPauseGrace();
    }
    // Swallows a release whose press was meant for something else: one made on a panel still
    // sliding in, or one made on the map before the journal appeared under the mouse.
    if (buttons.click && (hud.pressedOnMovingPanel || (IsMouseOverJournal() && !hud.pressedOnJournal))) return true;

    // Must be tested before briefingHovered, which takes every event over the popup and would
    // swallow its button too.
    if (hud.continueHovered && buttons.click) {
        DismissBriefing(hud);
        return true;
    }
    if (hud.briefingHovered) return true;
    // From here on a finished game hands everything to the results screen, and none of the parts
    // below are asked.
    if (IsGameOver()) return HandleResultsMouse(hud, buttons);
    // The chat and the journal lie above the open plan, so over them the event goes on to their
    // own handlers.
    if (IsMouseOverOpenPlan() && !IsMouseOverChat() && !IsMouseOverJournal()) return HandlePlannerMouse(buttons);
    if (HandleSpeedDialClick(buttons.click, hud.hoveredSnapshot)) return true;
    if (IsChatPanelOpen() && HandleChatPanelMouse(buttons.click)) return true;
    if (HandleJournalMouse(buttons) || HandleDiplomacyMouse(hud, buttons) || HandleFilterMouse(hud, buttons))
        return true;
    if (buttons.click && hud.hoveredButton == HudButton::None && HandleRightPanelClick(hud)) return true;
    if (LocalPlayer >= 0 && !IsBriefingPending() && HandlePlayersMouse(hud, buttons)) return true;
    // Reached by spectators as well. A press or right click that nobody took ends here as false
    // and is left to the map.
    return buttons.click && HandleButtonClick(hud);
}

bool IsMouseOverHud() {
    if (!HudExists()) return false;
    const GameHud& hud = TheHud();
    // While a name is being typed the whole screen counts as HUD, wherever the mouse is.
    if (hud.briefingHovered || IsNameBeingTyped(hud) || IsMouseOverChat()) return true;
    if (IsGameOver()) return hud.results.tab != ResultsTableTab || hud.results.hover.tab >= 0;
    if (IsMouseOverJournal() || hud.filter.inside || hud.diplomacy.hover.inside) return true;
    if (hud.placement.overBar || hud.hoveredButton != HudButton::None || hud.hoveredScoreRow >= 0) return true;
    if (hud.objectivesHovered || hud.diplomacy.hover.vote != 0) return true;
    // During placement side panels and groups don't count, otherwise the unit couldn't be put down
    // on the map where they would lie.
    return !hud.placement.ghost && (IsAnySidePanelShown() || IsInfoPanelBusy() || hud.hoveredGroup >= 0 ||
                                    IsPlanStripHovered() || IsMouseOverSpeedDial());
}

bool IsGroupListUnderMouse() { return HudExists() && TheHud().hoveredGroup >= 0 && !IsPlanStripHovered(); }

bool RouteWheelToLogs(int delta) {
    // A war of an hour fills a hundred panels: a step of the wheel turns half of one.
    constexpr float JournalFactor = 6;
    if (IsEventLogOpen() && IsMouseOverJournal())
        ScrollEventLog(-JournalFactor * ScaleScrollDelta(delta));  // it counts upwards
    else if (IsMouseOverChat())
        ScrollChatLog(ScaleScrollDelta(delta));
    else
        return false;
    return true;
}

bool HandleHudMouseWheel(int delta) {
    if (!HudExists()) return false;
    GameHud& hud = TheHud();
    const float distance = ScaleScrollDelta(delta);
    // Answers true so that each branch below can scroll and take the event in one return.
    auto scroll = [&](ScrolledList& list, float factor) {
        list.Scroll(distance * factor);
        return true;
    };
    if (IsGameOver())
        return hud.results.tab == DestroyedCitiesTab && scroll(hud.results.cities, HudWheelFactors.DestroyedCities);
    // The hovered lists go before the open panels. The panels scroll wherever the mouse is, so in
    // the reverse order the wheel over a queue would move the tree or the unit list instead.
    if (hud.production.queue.hovered) return scroll(hud.production.queue, HudWheelFactors.ConstructionQueue);
    if (hud.research.queue.hovered) return scroll(hud.research.queue, HudWheelFactors.ResearchQueue);
    if (hud.selectionList.hovered) return scroll(hud.selectionList, HudWheelFactors.AvailableUnits);
    if (hud.leftPanel.StandsOpen()) return scroll(hud.research.tree, HudWheelFactors.TechTree);
    if (hud.rightPanel.StandsOpen()) return scroll(hud.production.units, HudWheelFactors.ConstructionUnits);
    if (hud.bottomPanel.StandsOpen()) return ScrollDiplomacyPanel(hud.diplomacy, distance);
    return IsPlanOpen() && ForwardWheelToOpenPlan(distance);
}

bool HandleHudKey(const InputRecord& event) {
    if (!HudExists()) return false;
    GameHud& hud = TheHud();
    if (HandleChatKey(event)) return true;
    // Page 0 means that no slide show is running. During one every event is taken, including those
    // that don't turn the page.
    if (hud.results.slidePage > 0) {
        if (TurnsSlide(event)) hud.results.slidePage++;
        return true;
    }
    // What the chat has declined goes back to the caller, so Escape or Enter can't dismiss a
    // briefing while the chat is open.
    if (IsChatPanelOpen()) return false;
    if (hud.briefingShown && ClosesWindow(event)) {
        DismissBriefing(hud);
        return true;
    }
    if (hud.bottomPanel.open && HandleDiplomacyPanelKey(hud.diplomacy, event)) return true;
    // Takes mouse events too, whatever HandleRenameEvent makes of them, so a click elsewhere
    // doesn't reach the map while a unit is being renamed.
    if (hud.rename) {
        HandleRenameEvent(hud, event);
        return true;
    }
    return event.kind == KeyInput && IsPlanOpen() && !IsAnySidePanelShown() && HandleOpenPlanKey(event);
}
