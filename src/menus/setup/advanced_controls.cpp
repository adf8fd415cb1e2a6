/*
 * Draws the column of rule controls in the advanced settings dialog and puts the changed rules
 * into m_rules, the dialog's own copy. The drawing methods take their rows off the top of one
 * shared column box, so the order of calls in DrawControls is the order on screen, and the
 * distance that the top has moved is the height reported for scrolling. Clicks are registered
 * while drawing, and those that edit go through Editing, which swaps them for a refusal sound in a
 * read-only dialog. Some sliders take their lower bound from a rule whose slider is drawn just
 * before them, so those pairs must keep their order.
 */
#include <cmath>
#include <type_traits>

#include "core/text/language.h"
#include "core/text/text_format.h"
#include "core/text/tick_text.h"
#include "graph/color.h"
#include "menus/setup/advanced_settings.h"
#include "menus/setup/summary.h"
#include "menus/setup/teams.h"
#include "menus/setup/texts.h"
#include "online/player_rating.h"
#include "session/distribution.h"
#include "session/game_limits.h"
#include "session/rule_editing.h"
#include "state/map/map_settings.h"
#include "ui/input.h"
#include "ui/texts.h"

namespace {

enum {
    TimeToFinishText = 2437,
    CountdownText = 2441,
    PasswordText = 2442,
    LeastRatingText = 2473,
    AutoDeployText = 2729,
    TeamText = 3242,
    FullProductionText = 3248,
    NeverText = 3249,
    CeasefireText = 3335,
    PeaceTreatyText = 3336,
    PartnershipText = 3337,
    AutoSurrenderText = 3357,
    RegionDestructionText = 3453,
};

float RowHeight() { return MenuUnits(52); }

// Both are cut to whole timer steps, so a value within the last step counts as the longest. With
// steps of 100 ticks, 1250 reaches a longest of 1290 as both give 12, while 1190 gives 11 and does
// not.
bool ReachesLongest(float ticks, float longest) { return int(ticks / TimerStepTicks) >= int(longest / TimerStepTicks); }

std::string PercentOrNone(float share) { return share > 0 ? FormatSetupPercent(share) : GetUIString(NoneText); }

void DrawGroupCaption(Box& column, int text) {
    DrawMenuCaption(column.TakeTop(RowHeight(), MenuUnits(8)), GetUIString(text), 3);
}

// DrawCheckBoxes leaves out InNetworkGames switches for a new game, AloneOnly ones otherwise, and
// WithRegions ones when the set-up has no regions.
enum class Shown { Always, AloneOnly, InNetworkGames, WithRegions };
struct RuleSwitch {
    int label, tooltip;
    // A pointer to a member, so the same table works on the dialog's rules and on the trial copy
    // in CanBeOn.
    bool GameRules::*value;
    Shown shown = Shown::Always;
};
// The order here is the order on screen. Entries without a fourth value are shown in both kinds of
// game.
constexpr RuleSwitch RuleSwitches[] = {
    {3424, 3425, &GameRules::AggressiveAISettings},
    {2721, 3379, &GameRules::RatedMatch, Shown::InNetworkGames},
    {2439, 3380, &GameRules::AllowObservers, Shown::InNetworkGames},
    {2654, 3381, &GameRules::AutoSlowDownAllowed, Shown::AloneOnly},
    {2909, 3382, &GameRules::DisableMaxRangeOptimization, Shown::InNetworkGames},
    {2446, 3383, &GameRules::EqualizePopulation},
    {2895, 3384, &GameRules::EqualizeGDP, Shown::WithRegions},
    {2741, 3385, &GameRules::ProductionDegradesWithLosses},
    {3456, 3457, &GameRules::LimitedProductionBenefitFromExpansion},
    {2470, 3386, &GameRules::RandomSide, Shown::InNetworkGames},
    {3202, 3387, &GameRules::AllowAlliances},
    {2401, 3388, &GameRules::StartInAlliance},
    {2784, 3389, &GameRules::AllowBuildingOnAlliedTerritory},
    {3410, 3411, &GameRules::AllowInstantTechSharing},
    {3448, 3449, &GameRules::GenevaRequiresConsensus},
    {2653, 3390, &GameRules::PredefinedTeams},
};

// Whether the other switches let it be on.
bool CanBeOn(GameRules rules, bool GameRules::*value) {
    // The rules came by value, so this trial leaves the caller's untouched. If enforcing the
    // dependencies turns the switch off again, the others forbid it.
    rules.*value = true;
    EnforceRuleDependencies(rules);
    return rules.*value;
}

// Turns a colour slot back into the side that has it: if side 2 has slot 5, then 5 gives 2. A slot
// that no side has is returned as it is.
int FindSideOfColourSlot(int slot) {
    for (int side = 0; side < PlayerCount; side++)
        if (PlayerTable[side].ColorRemap == slot) return side;
    return slot;
}

}  // namespace

// ---- Sliders ----

template <class Number>
void AdvancedSettingsDialog::SettingSlider(Box& column, int label, int tooltip, Number& value, Range range,
                                           const ValueText& text) {
    // The slider works on a float copy, so one template serves whole and fractional rules. The
    // caption is made before the slider runs, so it shows a drag from the next drawing on.
    float moved = float(value);
    // The column as it was before the caption took its part. From its top down to the slider's top
    // is the caption, and the tooltip belongs to that strip alone.
    const Box rest = column;
    Box place = SliderCaption(column, GetUIString(label), text(moved));
    Tooltip(Box(rest).TakeTop(place.y - rest.y).HasMouse(), tooltip);
    // A lower bound taken from another rule can exceed the upper one: 500 to 400 becomes 500 to
    // 500 instead of a reversed range.
    Slider(place, moved, range.least, std::max(range.least, range.most), range.step);
    // Whole-number rules are rounded, as a plain conversion would turn 2.9 into 2.
    value = Number(std::is_integral_v<Number> ? std::round(moved) : moved);
}

void AdvancedSettingsDialog::DrawStartSliders(Box& column) {
    constexpr float PointsStep = 2.5f, PointsSnap = 5;
    const GameLimitValues& limits = GameLimits;
    GameRules& rules = m_rules;
    SettingSlider(column, PointsText, 3364, rules.TotalPointsToDistribute, {0, rules.MaxPointsToDistribute, PointsStep},
                  [](float points) { return std::to_string(ShownPoints(points)); });
    // The set-up's own total may lie between two steps of 2.5, where the slider could not return
    // to it. Within 5 points it snaps there: with a total of 101, a slider at 105 gives 101.
    if (std::fabs(rules.TotalPointsToDistribute - m_setup.TotalPointsToDistribute) <= PointsSnap)
        rules.TotalPointsToDistribute = m_setup.TotalPointsToDistribute;
    if (!m_newGame)
        SettingSlider(column, PauseTimeText, 3365, rules.PauseTime, {0, 120000, 100}, [](float milliseconds) {
            // The rule is in milliseconds and the text in whole seconds, so 2500 is shown as 2.
            return FormatText(GetUIString(SecondsText), int(milliseconds / 1000));
        });
    SettingSlider(column, AutoDeployText, 3366, rules.TimeToAutoDeploy,
                  {limits.MinAutoDeployTime, limits.MaxAutoDeployTime, limits.StepAutoDeployTime}, [&](float ticks) {
                      // At the far end the text is that of a zero timer, while the rule itself
                      // keeps the longest value.
                      return FormatSetupTimer(ReachesLongest(ticks, limits.MaxAutoDeployTime) ? 0 : ticks);
                  });
    SettingSlider(column, PeaceTimerText, 3367, rules.PeaceTimer,
                  {limits.MinPeaceTimer, limits.MaxPeaceTimer, limits.StepPeaceTimer}, FormatSetupTimer);
    // Its lower bound is the peace timer, which the slider above has just settled; drawn before
    // it, this one would use an outdated bound.
    SettingSlider(column, NoNukesTimerText, 3368, rules.NoNukesTimer,
                  {float(rules.PeaceTimer), limits.MaxNoNukesTimer, limits.StepNoNukesTimer}, FormatSetupTimer);
    // Whether the button is hovered is kept for DrawAdvancedSettings, which draws the preview of
    // banned weapons once the page is finished.
    m_limitsHovered = Button(column.TakeTop(MenuButtonHeight(), MenuUnits(24)), BannedWeaponsText,
                             Editing([this] { RunWeaponLimitsDialog(m_rules.DisabledMissiles); }));
}

void AdvancedSettingsDialog::DrawWarSliders(Box& column) {
    const GameLimitValues& limits = GameLimits;
    GameRules& rules = m_rules;
    SettingSlider(column, ContaminationText, 3369, rules.ContaminationSpeed, {limits.MinPollution, limits.MaxPollution},
                  FormatSetupPercent);
    SettingSlider(column, ProductionBoostText, 3462, rules.GlobalProductionBoost,
                  {limits.MinGlobalProductionBoost, limits.MaxGlobalProductionBoost}, FormatSetupPercent);
    SettingSlider(column, ScienceBoostText, 3464, rules.GlobalScienceBoost,
                  {limits.MinGlobalScienceBoost, limits.MaxGlobalScienceBoost}, FormatSetupPercent);
    SettingSlider(column, CountdownText, 3370, rules.CountdownTrigger, {limits.MinCountdown, limits.MaxCountdown},
                  FormatSetupPercent);
    SettingSlider(column, TimeToFinishText, 3371, rules.TimeToFinish,
                  {limits.MinCountdownTime, limits.MaxCountdownTime, limits.StepCountdownTime}, FormatSetupTimer);
    // The constructor sets this when some unit type has an occupation radius above 0; without one,
    // these two rules get no slider.
    if (m_hasOccupation) {
        SettingSlider(column, OccupationThresholdText, 3372, rules.OccupationThreshold, {0.5f, 1},
                      FormatOccupationThreshold);
        SettingSlider(column, FullProductionText, 3373, rules.TimeToFullProductionAfterOccupation,
                      {limits.MinFullProductionAfterOccupation, limits.MaxFullProductionAfterOccupation,
                       limits.StepFullProductionAfterOccupation},
                      [&](float ticks) -> std::string {
                          // The last step of the range reads as never, although the rule still
                          // holds a number of ticks.
                          if (ReachesLongest(ticks, limits.MaxFullProductionAfterOccupation))
                              return GetUIString(NeverText);
                          return FormatSetupTimer(ticks);
                      });
    }
    SettingSlider(column, RegionDestructionText, 3454, rules.RegionDestructionThreshold, {0, 0.5f}, PercentOrNone);
    SettingSlider(column, AutoSurrenderText, 3374, rules.AutoSurrenderThreshold, {0, 0.75f}, PercentOrNone);
}

void AdvancedSettingsDialog::DrawTreatySliders(Box& column) {
    const GameLimitValues& limits = GameLimits;
    GameRules& rules = m_rules;
    SettingSlider(column, CeasefireText, 3375, rules.CeasefireTimeout,
                  {limits.MinCeasefireTimer, limits.MaxCeasefireTimer, limits.StepCeasefireTimer}, FormatSetupTime);
    // The ceasefire time is the lower bound, so this slider has to follow the one that sets it.
    SettingSlider(column, PeaceTreatyText, 3376, rules.PeaceTreatyTimeout,
                  {float(rules.CeasefireTimeout), limits.MaxPeaceTreatyTimer, limits.StepPeaceTreatyTimer},
                  FormatSetupTime);
    SettingSlider(
        column, PartnershipText, 3377, rules.MinPartnershipTimeToPermanentAlliance,
        {limits.MinPermanentAllianceTimer, limits.MaxPermanentAllianceTimer, limits.StepPermanentAllianceTimer},
        FormatSetupTime);
    if (!m_newGame)
        SettingSlider(column, LeastRatingText, 3378, rules.MinAllowedRating, {-5, 500, 5}, [](float rating) {
            // The single step below 0 means that any rating will do. From 0 on, ShownRatingBase is
            // added for display only, and the rule keeps the plain number.
            return rating < 0 ? GetUIString(AnyRatingText) : std::to_string(int(rating) + ShownRatingBase);
        });
}

// ---- Choices and switches ----

void AdvancedSettingsDialog::DrawRadioOption(Box& column, int label, int tooltip, int32_t& choice, int value) {
    Box row = column.TakeTop(RowHeight());
    // The action holds a reference to the choice, so callers must pass something that outlives the
    // drawing, such as a field of m_rules.
    Tooltip(ListRow(row, GetUIString(label), 3, choice == value, Editing([&choice, value] { choice = value; })),
            tooltip);
}

void AdvancedSettingsDialog::DrawRadioGroups(Box& column) {
    constexpr struct {
        int mode, tooltip;
    } ScoringOptions[] = {
        {ScoringDefault, 2402}, {ScoringSurvival, 2403}, {ScoringGenocide, 2404}, {ScoringConquest, 3362}};
    DrawGroupCaption(column, ScoringText);
    // The mode is passed both as the label and as the value to store, so the scoring constants
    // have to be text numbers as well.
    for (auto [mode, tooltip] : ScoringOptions) DrawRadioOption(column, mode, tooltip, m_rules.ScoringMode, mode);
    column.TakeTop(MenuUnits(20));
    DrawGroupCaption(column, DifficultyText);
    // Labels and tooltips are numbered in a row: level 2 uses FirstDifficultyText + 2 and the
    // tooltip at the same distance.
    for (int level = 0; level < GameRules::Difficulties; level++)
        DrawRadioOption(column, FirstDifficultyText + level, FirstDifficultyTooltip + level, m_rules.AIDifficulty,
                        level);
    DrawMenuSeparator(column.TakeTop(MenuUnits(40)));
}

void AdvancedSettingsDialog::DrawSettingCheckbox(const Box& row, bool& value, int label, int tooltip, bool enabled) {
    CheckBox(row, GetUIString(label), value, Editing([&value] { value = !value; }), enabled);
    // The tooltip does not depend on `enabled`, so a switch that can't be used still explains
    // itself.
    Tooltip(row.HasMouse(), tooltip);
}

void AdvancedSettingsDialog::DrawCheckBoxes(Box& column) {
    // Done at each drawing, since a click or a loaded preset may have changed a switch that others
    // depend on. The boxes below then show a consistent set.
    EnforceRuleDependencies(m_rules);
    for (const RuleSwitch& rule : RuleSwitches) {
        if (rule.shown == (m_newGame ? Shown::InNetworkGames : Shown::AloneOnly)) continue;
        if (rule.shown == Shown::WithRegions && m_setup.Regions.empty()) continue;
        DrawSettingCheckbox(column.TakeTop(RowHeight()), m_rules.*rule.value, rule.label, rule.tooltip,
                            CanBeOn(m_rules, rule.value));
    }
}

void AdvancedSettingsDialog::DrawPasswordRow(Box& column) {
    column.TakeTop(MenuUnits(20));
    DrawGroupCaption(column, PasswordText);
    // Kept in a member because EditInPlace stores its address, and that address tells below
    // whether the field is open here.
    m_passwordPlace = column.TakeTop(MenuUnits(72)).Inset(MenuUnits(8));
    bool hovered = OnClick(m_passwordPlace.HasMouse(), ClickSound, Editing([this] { EditLobbyPassword(); }));
    DrawMenuInset(m_passwordPlace);
    // The open text field shows the password, so the text is left out beneath it.
    if (m_editedPlace == &m_passwordPlace) return;
    const std::string& password = Session.lobbyPassword;
    DrawMenuText(m_passwordPlace, password.empty() ? GetUIString(UnsetText) : password, 3,
                 password.empty() && !hovered ? PaletteDim : MenuRowColor(hovered, false), TextAlign::Centre);
}

// ---- Teams ----

void AdvancedSettingsDialog::DrawTeamEditor(Box& column) {
    const TeamTable& teams = m_rules.SideTeams;
    const int dominant = FindDominantTeam(teams);
    int above = -1;
    for (int side : OrderSidesByTeam(teams)) {
        // This relies on OrderSidesByTeam putting the inactive sides last.
        if (!PlayerTable[side].Active) break;
        // A side in the same team as the row above gets no gap and is tied to it by a bar, so
        // members must come one after another in the order.
        const bool joined = above >= 0 && teams[above] == teams[side];
        column.TakeTop(joined ? 0 : MenuUnits(12));
        Box row = column.TakeTop(RowHeight());
        row.TakeLeft(MenuUnits(56));
        // Nobody may join the last opponent of all others, and so he can't be moved either.
        const bool movable = CountActivePlayers() > 2 && (dominant == -1 || teams[side] == dominant);
        // Setting m_pickedSide is what opens the picker, which DrawTeamPickerIfOpen then draws to
        // the right of where the mouse was.
        bool hovered = OnClick(row.HasMouse() && movable, ToggleSound, Editing([this, side] {
                                   m_pickedSide = side;
                                   m_pickerX = float(Input.mouse.x) + MenuUnits(64);
                                   m_pickerY = float(Input.mouse.y) - MenuUnits(32);
                               }));
        Box swatch = row.TakeLeft(row.height, MenuUnits(16));
        // The bar begins one row up and is two rows high: with rows of 52 and a swatch at y 200 it
        // runs from 148 to 252, beside both swatches.
        if (joined)
            FillMenuRect({swatch.x - MenuUnits(12), swatch.y - row.height, MenuUnits(6), 2 * row.height}, PaletteCold);
        DrawColourSwatch(swatch.Inset(MenuUnits(2)), PlayerTable[side].CurrentColor, hovered);
        DrawMenuText(row, PlayerTable[side].ResolvedName, 3, MenuRowColor(hovered, side == m_pickedSide));
        above = side;
    }
}

void AdvancedSettingsDialog::DrawTeamPickerIfOpen() {
    if (m_pickedSide < 0) return;
    TeamTable& teams = m_rules.SideTeams;
    const int dominant = FindDominantTeam(teams);
    PlayerSet hidden = GetTeamMemberMask(teams, dominant);
    for (int side = 0; side < PlayerCount; side++)
        if (!PlayerTable[side].Active) hidden.Add(PlayerTable[side].ColorRemap);
    // Removed last, because the steps above may have hidden the picked side's own slot, which has
    // to stay on offer.
    hidden.Remove(PlayerTable[m_pickedSide].ColorRemap);
    int slot = DrawTeamPicker(m_pickerX, m_pickerY, hidden, GetUIString(TeamText));
    // The condition is true wherever the mouse is, so a click beside the slots just closes the
    // picker. Editing isn't needed here, as the picker only opens through an action that passed
    // it.
    OnClick(true, ToggleSound, [this, &teams, slot] {
        // The picker answers with a colour slot, while the team table goes by side.
        if (slot >= 0) MoveSideToTeamOf(teams, m_pickedSide, FindSideOfColourSlot(slot));
        m_pickedSide = -1;
    });
}

float AdvancedSettingsDialog::DrawControls(Box column) {
    const float top = column.y;
    DrawStartSliders(column);
    DrawWarSliders(column);
    DrawTreatySliders(column);
    DrawRadioGroups(column);
    DrawCheckBoxes(column);
    // DrawCheckBoxes has enforced the dependencies by now, so the editor doesn't appear for a
    // switch that they turned off.
    if (m_rules.PredefinedTeams) DrawTeamEditor(column);
    if (!m_newGame) DrawPasswordRow(column);
    return column.y - top;
}
