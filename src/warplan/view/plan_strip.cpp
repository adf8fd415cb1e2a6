// A round button for each plan, with its menu, and one for a new plan.
#include <algorithm>
#include <cmath>

#include "core/text/language.h"
#include "core/text/text_format.h"
#include "core/text/tick_text.h"
#include "graph/batch2d.h"
#include "graph/fonts.h"
#include "graph/sound.h"
#include "menus/tutorial/tutorial.h"
#include "rules/units/states.h"
#include "seams/plans.h"
#include "seams/turns.h"
#include "session/achievements.h"
#include "session/game_speed_table.h"
#include "session/view/event_log_panel.h"
#include "state/lesson.h"
#include "state/map/region.h"
#include "state/player_kind.h"
#include "state/relations.h"
#include "state/world_state.h"
#include "ui/skin_frame.h"
#include "units/combat/weapon_choice.h"
#include "units/orders/new_orders.h"
#include "units/traversal.h"
#include "units/unit_queries.h"
#include "warplan/gathering.h"
#include "warplan/plan_files.h"
#include "warplan/plan_orders.h"
#include "warplan/strategic_plan.h"
#include "warplan/view/panel_parts.h"
#include "warplan/view/plan_panels.h"

using namespace hudkit;

namespace {

// They go by the numbers of their texts.
enum MenuOption {
    NoOption = 0,
    StartOption = 2612,
    EditOption = 2613,
    StopOption = 2614,
    StartAtOnceOption = 2629,
    DeleteOption = 2782
};
constexpr int NewPlanText = 2611, RunningText = 2622, TimeNeededText = 3567, NoStrikeText = 3661, WaitingText = 3696;
constexpr int ObstacleTexts[] = {0,    3664, 3880, 3881, 3665, 3666, 3667, 3668, 3669, 3670, 3671,
                                 3526, 3882, 4980, 4936, 4760, 4952, 4781, 4820, 4800, 3895};
constexpr int BeginsWarText = 3704, TakesNothingAtPeaceText = 4780, NewPartText = 4927;
constexpr int StartSound = 89;
constexpr int MenuTextSize = 3;

// For so many victims within so many ticks of a plan's start.
constexpr int FirstStrikeAchievement = 10;
constexpr int64_t FirstStrikeVictims = 50'000'000, FirstStrikeTicks = 18000;

struct {
    bool addButton = false;
    MenuOption option = NoOption;  // of the hovered plan
} Hover;
std::vector<std::pair<MenuOption, Box>> Menu;  // of the hovered plan, from below

// ---- Drawing ----

bool HasMouse(const Box& button) { return IsMouseWithin(button.width / 2, button.CentreX(), button.CentreY()); }

// Nobody comes into sight while time stands still.
bool AwaitsFirstSight(const StrategicPlan& plan) {
    return IsPlayerPausing(LocalPlayer) && std::ranges::all_of(plan.SubPlans, [](const auto& subPlan) {
               return subPlan->Obstacle == StrikeObstacle::NoTargets;
           });
}

// While it is planned anew, what held it up before still counts.
bool IsWorkedOut(const PlayerAISubPlan& subPlan) {
    return subPlan.ComputeState == PlayerAISubPlan::Idle || subPlan.Obstacle != StrikeObstacle::None;
}

// It runs, but has nothing to do; not so while its strikes are under way.
bool IsIdle(const StrategicPlan& plan) {
    return std::ranges::all_of(plan.SubPlans, [](const auto& subPlan) {
        if (subPlan->Obstacle == StrikeObstacle::WeaponsBanned || IsPeaceTimerActive()) return true;
        return subPlan->Duration <= 0 && IsWorkedOut(*subPlan) && subPlan->Obstacle != StrikeObstacle::AllUnderAttack;
    });
}

void DrawButton(const StrategicPlan& plan, const Box& box) {
    const bool running = plan.IsRunning();
    if (running)
        BatchGlow(box.CentreX(), box.CentreY(), 0.8f * box.width, 0.8f * box.height,
                  ScaledColor(PaletteRed, Pulse(180, 0)));
    PaintScope(running ? Planner_Icon_Background_Selected : Main2_Research_Button, box, GetIconSprite(plan), 0.55f);
    const float left = plan.GetTimeLeft();
    const bool isWorkedOut =
        std::ranges::all_of(plan.SubPlans, [](const auto& subPlan) { return IsWorkedOut(*subPlan); });
    if (left >= 0 || (isWorkedOut && !running && !AwaitsFirstSight(plan)))
        WritePlate(box.CentreX(), box.Bottom(),
                   left < 0 ? GetUIString(NoStrikeText) : FormatWait(TimeToTicks(left), true), 2,
                   running ? PaletteSand : PaletteText);
    if (ThePlans.HoveredPlan != &plan && (running || left >= 0))
        Write(box.CentreX(), box.y - 1.1f * LineHeight(1),
              GetUIString(!running       ? TimeNeededText
                          : IsIdle(plan) ? WaitingText
                                         : RunningText),
              1, running ? PaletteTitle : PaletteSand, Centre, TextOutlined);
}

std::string GetText(MenuOption option, const StrategicPlan& plan) {
    return FormatText(GetUIString(option), plan.GetDisplayName());
}

// It came to the plan while others ran.
bool AwaitsNextStart(const PlayerAISubPlan& subPlan) {
    return !subPlan.Started && subPlan.Attacker.empty() && subPlan.Obstacle == StrikeObstacle::None &&
           subPlan.ComputeState == PlayerAISubPlan::Idle;
}

// Why it strikes nothing, or a part of it doesn't, as far as it is worked out; empty when it does.
std::string ExplainNoStrike(const StrategicPlan& plan) {
    if (AwaitsFirstSight(plan)) return {};
    const bool hasOrders = plan.GetTimeLeft() >= 0;
    if (hasOrders && IsPeaceTimerActive()) return FormatPeaceCountdownText();
    for (const auto& subPlan : plan.SubPlans) {
        if (subPlan->PlanType == OccupationPlan)
            for (const Unit* target : subPlan->Target)
                if (IsAtPeaceWith(LocalPlayer, target->Owner))
                    return FormatText(GetUIString(TakesNothingAtPeaceText), NameOf(PlayerTable[target->Owner]));
        if (plan.IsRunning() && AwaitsNextStart(*subPlan)) return GetUIString(NewPartText);
        const StrikeObstacle obstacle = subPlan->Obstacle;
        if (obstacle == StrikeObstacle::None) continue;
        if (obstacle == StrikeObstacle::WeaponsBanned && !AreStrikesBanned(*subPlan)) continue;  // since it was planned
        const bool hasOrdersToo = obstacle == StrikeObstacle::WeaponsBanned ||
                                  obstacle == StrikeObstacle::AttackersInOtherPart ||
                                  obstacle == StrikeObstacle::HarmlessShells || obstacle == StrikeObstacle::LandStays;
        if (!hasOrders || hasOrdersToo)
            return FormatText(GetUIString(ObstacleTexts[int(obstacle)]), subPlan->HolderName);
    }
    return {};
}

// True with the mouse on it, or on the way there.
bool LayOutMenu(const StrategicPlan& plan, const Box& button) {
    const std::vector<MenuOption> options = plan.IsRunning()
                                                ? std::vector{EditOption, StopOption}
                                                : std::vector{DeleteOption, EditOption, StartAtOnceOption, StartOption};
    float width = button.width;
    for (MenuOption option : options) width = std::max(width, TextWidth(GetText(option, plan), MenuTextSize) + Sx(64));
    Box place{std::round(std::max(button.CentreX() - width / 2, Sx(12))), button.y, std::round(width),
              SkinHeight(Main2_Button_Left)};
    for (MenuOption option : options) {
        place.y = std::round(place.y - place.height - Sy(12));
        if (place.HasMouse()) Hover.option = option;
        Menu.emplace_back(option, place);
    }
    const float margin = Sx(20);
    return Box{place.x - margin, place.y, place.width + 2 * margin, button.CentreY() - place.y}.HasMouse();
}

void DrawAddButton(const Box& box) {
    PaintScope(Main2_Research_Button, box, Skin(Main2_StrikePlan_Icon), 0.55f);
    Hover.addButton = HasMouse(box);
    if (!Hover.addButton) return;
    Paint(Main2_Research_Add, box);
    const char* text = GetUIString(NewPlanText);
    Write(std::max(box.CentreX() - TextWidth(text, 4) / 2, Sx(12)), box.y - 1.25f * LineHeight(4), text, 4,
          PaletteTitle);
}

// ---- Commands ----

void Edit(StrategicPlan& plan) {
    CloseEventLog();  // it would lie over the plan
    OpenPlanForEdit(plan);
    Play(ClickSound);
}

void Start(StrategicPlan& plan, bool atOnce) {
    for (const auto& subPlan : plan.SubPlans)
        if (atOnce) subPlan->StrikeAtOnce();
    const int slot = GetPlanSlotIndex(plan);
    plan.CommandAll(PlayerAISubPlan::Continue);
    PlaySoundEffect(StartSound, true);
    RaiseTutorialEvent("EXECUTE STRIKE PLAN", slot);
    RaiseTutorialEventInt("EXECUTE STRIKE PLAN", slot, slot);
    AddAchievementTrigger(FirstStrikeAchievement, slot, FirstStrikeVictims, CurrentWorldTick() + FirstStrikeTicks);
}

void Obey(StrategicPlan& plan, MenuOption option) {
    if (option == EditOption) return Edit(plan);
    if (option == StartOption || option == StartAtOnceOption) return Start(plan, option == StartAtOnceOption);
    if (plan.IsRunning() != (option == StopOption)) return;
    RemoveAchievementTrigger(FirstStrikeAchievement, GetPlanSlotIndex(plan));
    option == StopOption ? plan.StopAll(true) : DeletePlanSlot(plan);
}

void AddPlan() {
    CloseEventLog();
    if (const StrategicPlan* plan = OpenNewPlan()) RaiseTutorialEvent("NEW STRIKE PLAN", GetPlanSlotIndex(*plan));
}

// Now, when their units come into sight, or when a treaty or a ban has run out. Where regions are chosen, these are
// their owners and whoever is seen there.
PlayerSet GetPlayersStruck(const SubPlanSettings& strike) {
    const PlayerSet aimedAt = strike.GetPlayersAimedAt();
    if (strike.Targets.Areas.empty()) return aimedAt;
    PlayerSet struck;
    for (const PlayerAIGroupArea& area : strike.Targets.Areas) {
        const Region* region = GetRegionByIndex(area.Region);
        if (!region) return aimedAt;  // anybody may come there
        struck.Add(region->Owner);
    }
    for (const GatheredUnit& target : Gather(strike.Targets, aimedAt)) struck.Add(target.unit->Owner);
    return struck & aimedAt;
}

void ForgetPlanStripHover() {
    Menu.clear();
    ThePlans.HoveredPlan = nullptr;
    Hover = {};
}

}  // namespace

std::string DescribePlan(const StrategicPlan& plan) {
    std::string words = ExplainNoStrike(plan);
    if (plan.IsRunning()) return words;
    PlayerSet struck;
    for (const auto& subPlan : plan.SubPlans)
        if (subPlan->PlanType == StrikePlan) struck |= GetPlayersStruck(*subPlan);
    std::string names;
    for (int player : struck)
        if (IsAtPeaceWith(LocalPlayer, player)) names += (names.empty() ? "" : ", ") + NameOf(PlayerTable[player]);
    if (!names.empty()) words += (words.empty() ? "" : ". ") + FormatText(GetUIString(BeginsWarText), names);
    return words;
}

float DrawPlanStrip(float x, float radius) {
    StrategicPlan* hovered = ThePlans.HoveredPlan;
    ForgetPlanStripHover();
    if (IsPlanOpen()) return 0;
    const FontFaceScope face(FontCondensed);
    const std::vector<StrategicPlan*> plans = ThePlans.List();
    // On a narrow screen the buttons for research and production stand in the way, and the strip goes above them.
    const float end = x + 2.2f * radius * float(std::min(plans.size() + 1, size_t(PlanSlotCount)));
    const bool crowded = end > ScreenWidth() + OffsetX(MiniMenu2_Background) + OffsetX(Main2_Research_Button) -
                                   OffsetX(Main2_Construction_Icon);
    const float lift = crowded ? 2.4f * radius : 0, y = ScreenHeight() - Sy(71) - radius - lift;
    auto placeOf = [&](size_t position) {
        return SquareAround(std::round(x + radius * (1 + 2.2f * float(position))), std::round(y), 2 * radius);
    };
    for (size_t i = 0; i < plans.size(); i++)
        if (HasMouse(placeOf(i))) hovered = plans[i];
    ThePlans.HoveredPlan = hovered;
    for (size_t i = 0; i < plans.size(); i++) DrawButton(*plans[i], placeOf(i));
    if (plans.size() < PlanSlotCount) DrawAddButton(placeOf(plans.size()));

    const Box button = placeOf(size_t(std::ranges::find(plans, hovered) - plans.begin()));
    if (hovered && !Hover.addButton && (LayOutMenu(*hovered, button) || HasMouse(button)))
        hovered->HighlightAttackers();
    else
        ThePlans.HoveredPlan = nullptr;
    return lift;
}

float DrawPlanMenu() {
    float top = ScreenHeight();
    if (!ThePlans.HoveredPlan) return top;
    const FontFaceScope face(FontCondensed);
    FinishLayer();
    if (!Menu.empty()) {
        const Box &lowest = Menu.front().second, &highest = Menu.back().second;
        top = highest.y - Sx(8);
        Fill(Box{lowest.x, highest.y, lowest.width, lowest.Bottom() - highest.y}.Inset(-Sx(8)),
             ScaledColor(PaletteInk, 0.9f));
        if (const std::string words = DescribePlan(*ThePlans.HoveredPlan); !words.empty()) {
            const float width = std::min(1.01f * TextWidth(words, MenuTextSize), ScreenWidth() / 2);
            const float height = WrappedHeight(width, words, MenuTextSize), margin = LineHeight(MenuTextSize) / 4;
            const Box line{std::min(highest.x, ScreenWidth() - width - Sx(32)),
                           highest.y - Sy(16) - height - 2 * margin, width + Sx(32), height + 2 * margin};
            top = line.y;
            Fill(line, ScaledColor(PaletteInk, 0.9f));
            FinishLayer();
            WriteWrapped(line.x + Sx(16), line.y + margin, width, words, MenuTextSize, PaletteWarning, Centre);
        }
        FinishLayer();
    }
    for (const auto& [option, place] : Menu) {
        const bool hovered = option == Hover.option;
        DrawThreeSlice(hovered ? Main2_Button_Selected_Left : Main2_Button_Left, place.x, place.y, place.width);
        WriteCentred(place, GetText(option, *ThePlans.HoveredPlan), MenuTextSize, hovered ? PaletteTitle : PaletteText);
    }
    return top;
}

void ForgetPlanHover() {
    ForgetPlanStripHover();
    if (ThePlans.OpenPlan) GetPanelState(*ThePlans.OpenPlan).hover = {};
}

bool IsPlanStripHovered() { return ThePlans.HoveredPlan || Hover.addButton || IsMouseOverOpenPlan(); }

bool HandlePlanStripInput(bool press, bool click, bool rightClick) {
    if (StrategicPlan* open = ThePlans.OpenPlan) {
        if (click || rightClick) return HandlePanelClick(*open, rightClick);
        if (press) HandlePanelPress(GetPanelState(*open));
        return false;
    }
    StrategicPlan* plan = ThePlans.HoveredPlan;
    if (rightClick && plan) Edit(*plan);
    if (rightClick) return plan || Hover.addButton;
    if (!click || !(Hover.addButton || (plan && Hover.option != NoOption))) return false;
    const auto [addButton, option] = std::exchange(Hover, {});
    if (!CheckTutorialControlAllowed(TutorialControl::StrikePlanner)) return true;
    if (addButton)
        AddPlan();
    else if (CheckTutorialControlAllowed(TutorialControl::StrikePlannerExec))
        Obey(*plan, option);
    return true;
}

std::vector<PlanBadge> ListPlansUsingType(const UnitType& type) {
    auto hasType = [&](const auto& subPlan) { return IsInTypeList(type, subPlan->Attackers.AllowedTypes); };
    std::vector<PlanBadge> badges;
    for (const StrategicPlan* plan : ThePlans.List())
        if (std::ranges::any_of(plan->SubPlans, hasType))
            badges.insert(badges.begin(), {GetPlanSlotIndex(*plan), std::max(plan->Icon, 0), plan->GetDisplayName()});
    return badges;
}

void ApplyPlanExclusions() {
    for (StrategicPlan* plan : ThePlans.List()) {
        for (const auto& subPlan : plan->SubPlans) subPlan->ReleaseLeftOut(GetPlanSlotIndex(*plan));
        plan->ReplanCountdown = 0;
    }
    WriteReconnectPlans();
}
