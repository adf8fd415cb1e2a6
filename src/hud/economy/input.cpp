// What clicks on the screens of production and research do. The displayed queue changes at once, so that the player
// needn't wait for whoever decides the game.
#include "ui/input.h"

#include <algorithm>

#include "core/text/language.h"
#include "core/ui_clock.h"
#include "core/usage_counters.h"
#include "hud/economy/research_queue.h"
#include "hud/hud.h"
#include "hud/hud_parts.h"
#include "menus/tutorial/tutorial.h"
#include "net/messages/construction.h"
#include "net/messages/player_settings.h"
#include "players/economy/economy.h"
#include "players/economy/production.h"
#include "rules/construction_items.h"
#include "rules/technologies/registry.h"
#include "rules/technologies/research.h"
#include "rules/units/availability.h"
#include "rules/units/unit_type.h"
#include "state/awaited_answers.h"
#include "state/construction_queue.h"
#include "state/world_state.h"
#include "ui/cursors.h"

using namespace hudkit;

namespace {

// Turns a click into a request to whoever decides the game and into the matching change of the
// local state. HandleEconomyClick picks one target from what the screens have marked as hovered
// and passes it on. Orders, queue edits, research and the slider first ask whether the tutorial
// allows them. Construction requests are sent before the local queue changes, whereas research and
// shares are changed locally first and then sent from that state.
constexpr int SeveralCount = 5;  // with Alt

void OrderType(ProductionScreen& screen, UnitType& type) {
    if (!CheckTutorialControlAllowed(TutorialControl::ConstructUnit)) return;
    screen.orderedType = &type;
    screen.orderedTick = UITick;
    Play(OrderSound);
    const bool toFront = IsShiftDown();
    if (toFront) CountUsage(UsageCounter::NewUnitShift);
    if (IsAltDown()) CountUsage(UsageCounter::NewUnitAlt);

    MissileType* missile = type.CompanionMissile;
    // With Alt, a remaining count of 9 gives 5 and one of 3 gives 3. The lower bound of 1 means
    // that a request goes out even when nothing remains. Missiles have no such count and get all
    // 5.
    const int allowed = missile ? SeveralCount : std::clamp(GetRemainingBuildCount(type, LocalPlayer), 1, SeveralCount);
    const int count = IsAltDown() ? allowed : 1;
    ConstructionItem item = missile ? InitMissileConstructionItem(missile, LocalPlayer, true)
                                    : InitUnitConstructionItem(&type, LocalPlayer, true);
    RequestConstruction(LocalPlayer, item, toFront, count);
    for (int i = 0; i < count; i++) {
        if (i > 0) item = CopyConstructionItem(item);
        item.hold = true;  // it only stands in until the real queue arrives
        AppendConstructionItem(LocalPlayer, item);
        RaiseTutorialEventText("CQADDED", type.Name, item.id);
        if (toFront) MoveConstructionItemToFront(LocalPlayer, item.id);
    }
}

void EditOrder(int id) {
    const ConstructionQueue& queue = GetLocalPlayerState().Construction;
    const auto found = std::ranges::find(queue, id, &ConstructionItem::id);
    // The item may have left the queue since the mouse was over it; then the click does nothing.
    if (found == queue.end() || !CheckTutorialControlAllowed(TutorialControl::DeleteCQ)) return;
    const bool toFront = IsShiftDown();
    Play(toFront ? MoveOrderSound : CancelOrderSound);
    if (toFront || IsAltDown()) CountUsage(toFront ? UsageCounter::CQShift : UsageCounter::CQAlt);
    const ConstructionItem* item = &*found;
    // Both helpers hand back the item to go on with, and null ends the loop early when fewer than
    // five are left. With Shift and Alt together the items are moved, not cancelled.
    for (int left = IsAltDown() ? SeveralCount : 1; left > 0 && item; left--) {
        if (toFront) {
            // The request must go first, since the local change may move or destroy the item that
            // the pointer refers to.
            RequestConstructionMove(LocalPlayer, *item);
            RaiseTutorialEvent("CQMOVED", item->id);
            RaiseTutorialEventInt("CQMOVED", item->id, item->id);
            item = MoveConstructionItemToFront(LocalPlayer, item->id);
        } else {
            RequestConstructionRemove(LocalPlayer, *item);
            item = RemoveConstructionItem(LocalPlayer, item->id);
        }
    }
}

void EditResearchQueue(Technology& technology) {
    TechnologyList& queue = GetLocalPlayerState().CurrentResearch;
    AwaitAnswer(LocalPlayer, EconomyChoice::Research);
    Play(ClickSound);
    if (IsShiftDown()) {
        MoveResearchTargetToFront(queue, technology, LocalPlayer);
        CountUsage(UsageCounter::MoveTechQueueHead);
    } else {
        RemoveFromResearchQueue(queue, technology, LocalPlayer);
    }
    // Takes no queue as argument, so the local list must already be changed when this is called.
    RequestLocalResearchUpdate();
}

void ChooseTechnology(Technology& technology) {
    TechnologyList& queue = GetLocalPlayerState().CurrentResearch;
    AwaitAnswer(LocalPlayer, EconomyChoice::Research);
    Play(ResearchSound);
    // Clicking something already researched stops all research. The remark has to come before the
    // clearing, because it is made only if something was queued.
    if (IsTechnologyResearched(technology, LocalPlayer)) {
        constexpr int AllStoppedText = 4896;
        if (!queue.empty()) CommentClick(GetUIString(AllStoppedText));
        queue.clear();
    } else if (IsAltDown()) {
        // Alt throws away the whole queue in favour of this one target, and wins over Shift when
        // both are held.
        queue = {&technology};
        CountUsage(UsageCounter::TechReplace);
    } else if (IsShiftDown()) {
        MoveResearchTargetToFront(queue, technology, LocalPlayer);
        CountUsage(UsageCounter::TechShift);
    } else {
        AddTechnologyToQueueIfNew(queue, technology, LocalPlayer);
    }
    RequestLocalResearchUpdate();
    RaiseTutorialEventText("RESEARCH CLICKED", technology.name, technology.uid);
}

void ClickResearch(ResearchScreen& screen) {
    if (!CheckTutorialControlAllowed(TutorialControl::Science)) return;
    if (screen.hoveredInQueue) return EditResearchQueue(*screen.hoveredInQueue);
    // An entry that is a technology type isn't researched: a click opens its branch, with the tree
    // scrolled back to its start.
    if (!IsTechnologyType(screen.hovered)) return ChooseTechnology(*screen.hovered);
    Play(ClickSound);
    screen.chosenBranch = screen.hovered;
    screen.tree.offset = 0;
}

}  // namespace

// The middle share stays at a third while the outer two trade, so the sum is always 1. A value of
// 0 gives a third to each, 0.5 gives 1/2, 1/3 and 1/6, and 1 gives 2/3, 1/3 and 0.
void ShareOutput(float value) {
    if (!CheckTutorialControlAllowed(TutorialControl::APSplitter)) return;
    Play(SliderSound);
    AwaitAnswer(LocalPlayer, EconomyChoice::Shares);
    SetAPDistribution(LocalPlayer, (1 + value) / 3, 1.f / 3, (1 - value) / 3, true);
    RequestAPSplit(LocalPlayer);
}

void HandleEconomyClick(GameHud& hud) {
    ProductionScreen& production = hud.production;
    if (production.hoveredType) {
        OrderType(production, *production.hoveredType);
    } else if (production.hoveredClass) {
        Play(ClickSound);
        production.chosenClass = production.hoveredClass;
        production.units.offset = 0;
    } else if (production.hoveredItem >= 0) {
        // The hovered id is reset as it is taken, so a further click can't hit the same id until
        // the screen has marked an item again.
        EditOrder(std::exchange(production.hoveredItem, -1));
    } else if (hud.research.hoveredInQueue || hud.research.hovered) {
        ClickResearch(hud.research);
    } else if (hud.closeHovered) {
        Play(ClickSound);
        CloseAllSidePanels();
    } else if (const std::optional<float> value = GetBudgetSliderValueAtMouse(hud)) {
        ShareOutput(*value);
    }
}
