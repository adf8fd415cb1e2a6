// The small panel over a city's name, and the panel of a selected city, which describes its region.
#include <algorithm>
#include <cmath>

#include "core/text/language.h"
#include "core/text/text.h"
#include "core/text/text_format.h"
#include "core/text/tick_text.h"
#include "core/ui_clock.h"
#include "graph/fonts.h"
#include "graph/sprite.h"
#include "hud/units/info_panel_rows.h"
#include "players/economy/city_outputs.h"
#include "players/economy/statistics.h"
#include "players/land/region_control.h"
#include "render/unit_display.h"
#include "session/game_speed_table.h"
#include "state/game_parameters.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/units/unit.h"
#include "ui/texts.h"
#include "units/sieges/siege.h"

using namespace hudkit;

namespace {

// FirstEconomyText starts a run of 21 texts, three levels of seven kinds. GetEconomyProfile gives
// the offset, so the texts have to stand in the order of its enum.
enum {
    RegionPopulationText = 3025,
    FirstEconomyText = 3035,
    RecoversInText = 3247,
    StrikeWorthText = 3724,
    TakenShareText = 4956,
};
constexpr int TicksPerCity = 180, FadeTicks = 12;
constexpr float PictureWidth = 250;

std::string FormatShare(float share) { return FormatText("%3.2f%%", 100 * share); }

// The cities take turns in the picture.
size_t GetPicturedCity(size_t cities) { return size_t(UITick / TicksPerCity) % cities; }

// Gives back the box of the picture, beside which BuildRegionPanel sets the names. A region
// without cities has to leave early, as GetPicturedCity would divide by zero.
Box AddRegionPicture(InfoPanelBuilder& panel, const Region& region) {
    const float width = Sx(PictureWidth) * panel.scale;
    if (region.Cities.empty()) {
        const AtlasSprite picture{region.GetSizeImage(ReferenceStatistics())};
        return AddImage(panel, picture.image ? &picture : nullptr, width);
    }
    // The fade is the distance to the nearer end of the turn: at phase 6 or 174 it is 6 / 12 =
    // 0.5, at phase 0 it is 0. So the next city takes over while the picture is invisible. A
    // single city has nobody to change with and stays opaque.
    const int phase = int(UITick % TicksPerCity);
    const float fade = std::min(float(std::min(phase, TicksPerCity - phase)) / FadeTicks, 1.f);
    return AddImage(panel, region.Cities[GetPicturedCity(region.Cities.size())]->GetSizeImage(), width,
                    region.Cities.size() > 1 ? fade : 1);
}

void AddCityLine(InfoPanelBuilder& panel, const City& city, bool pictured) {
    if (pictured) {
        Box arrow = GetCursorBox(panel, Main2_CurrentOrderArrow);
        arrow.x -= 1.25f * arrow.width;
        arrow.y += (GetRowUnit(panel) - arrow.height) / 2;
        PutSprite(panel, Skin(Main2_CurrentOrderArrow), arrow);
    }
    AddTextLine(panel, FormatText("%s  -  %s  ", city.ShownName, FormatCompactNumber(city.Population.reference)),
                InfoLabelColour, 1);
    if (const Unit* unit = city.CityUnit.reference; unit && unit->BesiegedSince >= 0) {
        // The rows share the panel's state, so the indent is taken back after the timer, or the
        // next city would start further right. The line ends with compact off, whatever it was
        // before.
        panel.compact = true;
        panel.cursorX += Sx(8);
        AddSiegeTimer(panel, *unit);
        panel.cursorX -= Sx(8);
        panel.compact = false;
        AddGap(panel, 0.125f);
    }
    AddGap(panel, 0.25f);
}

void AddFact(InfoPanelBuilder& panel, std::string_view text, const Color& color, int sizeDelta) {
    AddTextLine(panel, text, color, sizeDelta);
    AddGap(panel, 0.5f);
}

void AddRegionFacts(InfoPanelBuilder& panel, const Region& region) {
    const int profile = GetEconomyProfile(region.Production, region.Science, region.Espionage);
    const auto population = double(ReferenceStatistics().population[region.Index]);
    AddFact(panel, GetUIString(FirstEconomyText + profile), InfoLabelColour, 1);
    AddFact(panel, FormatText("%s %s", GetUIString(RegionPopulationText), FormatCompactNumber(population)),
            InfoLabelColour, 0);
    // A besieger who wins the region takes precedence over the share already taken, so at most one
    // of the two rows appears.
    if (const int besieger = FindConquest(region.Cities, GetBesiegerMask).winner; besieger >= 0) {
        const Player& player = PlayerTable[besieger];
        const std::string& name = !player.AI && !player.SecondName.empty() ? player.SecondName : player.DisplayName;
        AddFact(panel, FormatText(GetUIString(FallsToText), "", name), player.CurrentColor, 0);
    } else if (region.IsOwned() && CurrentMap->AllowsConquest()) {
        // The percentage is cut, not rounded: a share of 0.009 gives 0 and no row, and 0.999 shows
        // 99 rather than a full 100.
        const int taken = int(100 * FindConquest(region.Cities, GetTakerMask).share);
        if (taken > 0)
            AddFact(panel,
                    FormatText(GetUIString(TakenShareText), taken, std::lround(100 * CurrentMap->OccupationThreshold)),
                    InfoValueColour, 0);
    }
    if (const int ticks = region.GetOccupationTicksLeft(); ticks > 0) {
        const bool recovers = CurrentMap->TimeToFullProductionAfterOccupation < GameRules::Never;
        AddFact(panel, FormatText("%s %s", GetUIString(RecoversInText), FormatWait(recovers ? ticks : -1, false)),
                InfoValueColour, -1);
    }
}

// What the region gives its owner, in parts of the nation's production, science and espionage.
void AddOutputShares(InfoPanelBuilder& panel, const Region& region) {
    // The order has to match the first index of outputs and ownerOutputs, since kind picks from
    // all three.
    constexpr int Icons[] = {Overlay_Production, Overlay_Science, Overlay_Espionage};
    const StatisticsTable& statistics = ReferenceStatistics();
    const float side = 0.75f * SkinWidth(Overlay_Production) * panel.scale;
    // Measured with 100.00%, the widest share, so the columns hold still while the numbers change.
    const float pitch = 1.75f * side + MeasurePanelText(panel, FormatShare(1));
    for (int kind = 0; kind < 3; kind++) {
        // Without an owner the total stays 0 and the shares show 0.00%: the owner isn't used as an
        // index, and nothing is divided by zero.
        const float total = region.IsOwned() ? statistics.ownerOutputs[kind][region.Owner] : 0;
        const float x = panel.x + pitch * float(kind);
        PutSprite(panel, Skin(Icons[kind]), {x, panel.y, side, side});
        PutText(panel, x + 1.25f * side, panel.y + (side - GetRowUnit(panel)) / 2,
                FormatShare(total > 0 ? statistics.outputs[kind][region.Index] / total : 0), InfoLabelColour);
    }
    WidenPanel(panel, 3 * pitch);
    panel.y += side;
    AddGap(panel, 0.25f);
}

}  // namespace

// Gives 0 to 20, the level times seven plus the kind. With 0.12, 0.12 and 0.04 the sum is 0.28, so
// the level is 2; no part exceeds 45%, but the first two make 86%, which is IndustryAndScience, 1.
// The result is 2 * 7 + 1 = 15.
int GetEconomyProfile(float production, float science, float espionage) {
    enum {
        IndustryAndEspionage,
        IndustryAndScience,
        ScienceAndEspionage,
        Espionage,
        Industry,
        Science,
        Balanced,
        Kinds
    };
    const float sum = production + science + espionage;
    const int wealth = sum > 0.25f ? 2 : sum < 0.2f ? 0 : 1;
    // The single outputs are tested before the pairs, because one with more than 45% can pass the
    // test for a pair as well. The comparisons are strict, so a sum of 0 ends as Balanced.
    auto kind = [&] {
        if (production > 0.45f * sum) return Industry;
        if (science > 0.45f * sum) return Science;
        if (espionage > 0.45f * sum) return Espionage;
        if (production + science > 0.8f * sum) return IndustryAndScience;
        if (production + espionage > 0.8f * sum) return IndustryAndEspionage;
        return science + espionage > 0.8f * sum ? ScienceAndEspionage : Balanced;
    };
    return wealth * Kinds + kind();
}

// Serves a measuring and a drawing pass, and both must add the same rows. The unit has to be that
// of a city, as City is followed without a test.
float BuildCityInfoPanel(InfoPanelBuilder& panel, bool compact) {
    const City& city = *panel.unit->City;
    const float top = BeginPanel(panel);
    panel.compact = compact;
    if (!compact) {
        SelectAltFont();
        AddImage(panel, GetImage(*panel.unit), Sx(PictureWidth) * panel.scale);
        AddGap(panel, 0.25f);
    }
    // They are wrapped to the width that the other rows need, so they are measured last.
    if (panel.drawPass) AddThreatRows(panel);
    AddTextGap(panel);
    AddLabelValueLine(panel, std::string(GetUIString(PopulationText)) + " ",
                      FormatCompactNumber(city.Population.reference));
    AddTextGap(panel);
    AddLabelValueLine(panel, std::string(GetUIString(ProductionText)) + " ", FormatShare(GetOutputShare(city)));
    if (city.Marker.BadgeShown) {  // the number beside it
        AddTextGap(panel);
        AddLabelValueLine(panel, std::string(GetUIString(StrikeWorthText)) + " ",
                          std::to_string(city.Marker.StrikeEstimate));
    }
    AddIncomingAttackCount(panel);
    if (!panel.drawPass) AddThreatRows(panel);
    return EndPanel(panel, top);
}

float BuildRegionPanel(InfoPanelBuilder& panel) {
    const float top = BeginPanel(panel);
    if (!panel.region) return EndPanel(panel, top);
    const Region& region = *panel.region;
    AddGap(panel, 0.25f);
    const Box picture = AddRegionPicture(panel, region);

    // Back up to the top edge of the picture, so that the cities are listed beside it, not below.
    panel.y = picture.y;
    panel.cursorX = picture.width + Sx(40) * panel.scale;
    for (size_t i = 0; i < region.Cities.size(); i++)
        AddCityLine(panel, *region.Cities[i], i == GetPicturedCity(region.Cities.size()));
    // A long list may reach below the picture and a short one end above its edge; what follows
    // starts under the lower of both, at the left margin again.
    panel.y = std::max(panel.y, picture.Bottom());
    panel.cursorX = 0;
    AddGap(panel, 1);

    AddRegionFacts(panel, region);
    AddOutputShares(panel, region);
    return EndPanel(panel, top);
}
