#include "menus/setup/summary.h"

#include <cmath>

#include "core/text/language.h"
#include "core/text/text_format.h"
#include "graph/color.h"
#include "graph/fonts.h"
#include "graph/text.h"
#include "menus/screen_parts.h"
#include "menus/setup/side_widgets.h"
#include "menus/setup/texts.h"
#include "rules/level_rules.h"
#include "session/game_limits.h"
#include "state/game_parameters.h"
#include "ui/hud_skin.h"
#include "ui/tooltip.h"

namespace {

// Lines one below the other, of which the one under the mouse is explained.
struct Summary {
    SideListWidget& sides;
    float top;
    float height = 0;

    void Add(int label, std::string_view value, int explanation = -1) {
        const float line = DrawSetupSummaryLine(sides.x, top + height, label, value, SummaryTextSize);
        if (explanation >= 0 && Box{sides.x, top + height, sides.width, line}.HasMouse())
            sides.hoveredRule = explanation;
        height += line;
    }
};

const Technology* FindLevel(int level) {
    return level >= 0 && level < int(TechLevelRules.Level.size()) ? GetTechLevelTechnology(level) : nullptr;
}

}  // namespace

std::string FormatSetupTime(float ticks) {
    int seconds = int(ticks / TimerStepTicks) * 20;
    return FormatText(GetUIString(MinutesAndSecondsText), seconds / 60, seconds % 60);
}

std::string FormatSetupTimer(float ticks) {
    return ticks >= TimerStepTicks ? FormatSetupTime(ticks) : GetUIString(NoneText);
}

std::string FormatSetupPercent(float factor) { return FormatText("%d%%", std::lround(100 * factor)); }

std::string FormatOccupationThreshold(float threshold) {
    return threshold > 0.5f ? FormatSetupPercent(threshold) : GetUIString(NoneText);
}

float DrawSetupSummaryLine(float x, float y, int labelText, std::string_view value, int size) {
    const std::string label = FormatText("%s  ", GetUIString(labelText));
    x = std::round(x);
    y = std::round(y);
    SelectBoldFont();
    QueueTextColored(x, y, 0, label, PaletteText, size);
    x += float(GetTextWidth(label, size));
    SelectCondensedFont();
    QueueTextColored(x, y, 0, value, PaletteSand, size);
    SelectBasicFont();
    return 1.25f * float(GetFontLineHeight(size));
}

static float DrawSetupRulesSummary(SideListWidget& sides, const GameParameters& setup, float y) {
    Summary lines{sides, y};
    lines.Add(ScoringText, GetUIString(setup.ScoringMode));
    lines.Add(DifficultyText, GetUIString(FirstDifficultyText + setup.AIDifficulty),
              FirstDifficultyTooltip + setup.AIDifficulty);
    if (!setup.AllowAlliances)
        lines.Add(AlliancesText, GetUIString(NoText), 3387);
    else if (setup.StartInAlliance)
        lines.Add(StartInAllianceText, GetUIString(YesText), 3388);
    if (!setup.AllowInstantTechSharing) lines.Add(TechSharingText, GetUIString(NoText));
    if (!setup.GenevaRequiresConsensus) lines.Add(ConsensusText, GetUIString(NoText));
    return lines.height;
}

static float DrawSetupTimersSummary(SideListWidget& sides, const GameParameters& setup, float y) {
    Summary lines{sides, y};
    lines.Add(PeaceTimerText, FormatSetupTimer(float(setup.PeaceTimer)), 3367);
    lines.Add(NoNukesTimerText, FormatSetupTimer(float(setup.NoNukesTimer)), 3368);
    lines.Add(OccupationThresholdText, FormatOccupationThreshold(setup.OccupationThreshold), 3372);
    lines.Add(ContaminationText, FormatSetupPercent(setup.ContaminationSpeed), 3369);
    lines.Add(ProductionBoostText, FormatSetupPercent(setup.GlobalProductionBoost));
    lines.Add(ScienceBoostText, FormatSetupPercent(setup.GlobalScienceBoost));
    return lines.height;
}

void DrawSidesAndSummary(SideListWidget& sides, const GameParameters& setup, bool singlePlayer, Box& column) {
    sides.x = column.x;
    sides.y = column.y;
    sides.width = column.width;
    sides.rowHeight = MenuUnits(singlePlayer ? 64 : 60);
    sides.hoveredRule = -1;
    column.TakeTop(DrawSideList(sides, setup, singlePlayer), MenuUnits(singlePlayer ? 16 : 12));
    column.TakeTop(DrawSetupTimersSummary(sides, setup, column.y));
    column.TakeTop(DrawSetupRulesSummary(sides, setup, column.y));
}

float DrawTechLevelChooser(const GameParameters& setup, float x, float y, int size, int& hoveredLevel) {
    constexpr int Columns = 5;
    const Technology* current = FindLevel(setup.TechLevel);
    float line = DrawSetupSummaryLine(x, y, TechLevelText, current ? current->localizedName : "", size);
    if (TechLevelRules.Level.empty()) return line;

    const float top = std::round(1.5f * float(GetFontLineHeight(size))), side = MenuUnits(100), pitch = MenuUnits(115);
    int cells = 0;
    for (int level = 0; const Technology* technology = FindLevel(level); level++) {
        if (!technology->image) continue;
        Box cell{std::round(x) + float(cells % Columns) * MenuUnits(150),
                 std::round(y) + top + float(cells / Columns) * pitch, side, side};
        cells++;
        if (cell.HasMouse()) hoveredLevel = level;
        bool lit = cell.HasMouse() || level == setup.TechLevel;
        Color shade = ScaledColor(PaletteWhite, level > setup.TechLevel && !lit ? 0.3f : 1);
        DrawMenuSprite(SkinSpriteTable[lit ? Main2_HostedSelected : Main2_HostedBackground], cell, shade);
        DrawMenuImage(technology->image, cell.Inset(MenuUnits(10)), shade);
    }
    return top + float((cells + Columns - 1) / Columns) * pitch;
}

void DrawTechLevelTooltip(int level) {
    if (const Technology* technology = FindLevel(level))
        DrawTooltip(
            {.text = technology->localizedDescription, .width = MenuUnits(640), .heading = technology->localizedName});
}
