// What the local player knows of another nation, from the bottom up: technologies, forces, relations.
#include <algorithm>
#include <cmath>

#include "core/text/language.h"
#include "core/text/text_format.h"
#include "graph/fonts.h"
#include "hud/diplomacy/pages.h"
#include "hud/game_hud.h"
#include "hud/icon_grids.h"
#include "rules/missiles/missile_type.h"
#include "rules/technologies/research.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "state/relations.h"
#include "state/technology.h"
#include "state/units/unit.h"
#include "state/world_state.h"

using namespace hudkit;

namespace {

// Draws the page for a nation other than the local player's, as bands stacked from the bottom edge
// upwards. The List functions gather technologies, units and relations from the world state,
// filtered by the switches in DiplomacyPanel; a band function then draws each list and hands back
// its upper edge for the next band to stand on. What the mouse is over goes into panel.hover,
// which the panel's click handler acts on. A negative LocalPlayer means a watcher, who sees the
// nation's real state and gets neither filters nor the offer area above the bands.
enum {
    SeenText = 2698,
    KnownText = 2699,
    OtherNationReserveText = 2700,
    TechnologiesText = 2701,
    NoUnitsText = 2702,
    NoTechnologiesText = 2703,
    OnlyMissingText = 3089,
    OtherNationUnitsText = 3090,
    MissilesText = 3091,
    TitleText = 3092,
    OtherNationCeaseFireText = 3102,
    AtWarText = 3143,
    PaysText = 3144,
};
constexpr std::pair<AgreementKind, int> AgreementLines[] = {{TradeAgreementKind, 3153},
                                                            {ResearchAgreementKind, 3154},
                                                            {IntelligenceAgreementKind, 3155},
                                                            {RadarDataAgreementKind, 3163},
                                                            {NuclearAssetsAgreementKind, 3156}};
constexpr float LargestIcon = 96;

// ---- What is known ----

std::vector<Technology*> ListKnownTechnologies(const DiplomacyPanel& panel) {
    std::vector<Technology*> technologies;
    // A watcher or an ally looks at the nation's own research. For anyone else the list comes from
    // what the local player's SpyTech holds on that nation.
    if (LocalPlayer < 0 || IsAlliedWith(LocalPlayer, panel.player)) {
        std::ranges::copy_if(Technologies.all, std::back_inserter(technologies), [&](const Technology* technology) {
            return IsTechnologyResearched(*technology, panel.player);
        });
    } else {
        for (const TechnologyLink& link : GetLocalPlayerState().SpyTech[panel.player])
            technologies.push_back(link.technology);
    }
    // Technologies without positive points drop out for everybody. With the filter on, so does
    // what the local player has researched; LocalPlayer is tested before that call because a
    // watcher has no player number to ask with.
    std::erase_if(technologies, [&](const Technology* technology) {
        return technology->points <= 0 ||
               (panel.onlyMissingTechnologies && LocalPlayer >= 0 && IsTechnologyResearched(*technology, LocalPlayer));
    });
    return technologies;
}

UnitTypeCountList ListKnownUnits(const DiplomacyPanel& panel) {
    const bool watching = LocalPlayer < 0;
    const PlayerWorldState& state = displayWorld->players[panel.player];
    UnitTypeCountList units;
    // Types with a CompanionMissile obey the missiles filter, the others the reserve filter.
    for (const UnitTypeCountNode& node : watching ? state.AvailableUnits : GetLocalPlayerState().SpyUnit[panel.player])
        if (node.type->CompanionMissile ? panel.missiles : panel.reserveUnits)
            AddUnitTypeCount(units, node.type, node.count);
    if (watching)
        for (const MissileLoadEntry& entry : state.AvailableMissiles)
            AddUnitTypeCount(units, entry.type->CompanionUnitType, entry.Count);
    for (const UnitNode& node : displayWorld->units) {
        const Unit& unit = *node.unit;
        if (unit.Owner != panel.player) continue;
        // To a watcher every unit counts as seen, which also keeps the next condition from reading
        // Visibility at a negative index.
        const bool seen = watching || unit.Visibility[LocalPlayer].vis != 0;
        // A unit in sight depends on seenUnits alone; one out of sight needs both knownUnits and
        // know_exists. Counting by base state type puts two units of one type in different states
        // under a single icon.
        if (seen ? panel.seenUnits : panel.knownUnits && unit.Visibility[LocalPlayer].know_exists)
            AddUnitTypeCount(units, GetBaseStateType(*unit.Type), 1);
    }
    std::erase_if(units, [](const UnitTypeCountNode& node) { return node.count <= 0; });
    std::ranges::sort(units, {}, [](const UnitTypeCountNode& node) { return GetGlobalTypeIndex(*node.type); });
    return units;
}

struct RelationLine {
    int title;
    std::string names;
};

std::vector<RelationLine> ListRelations(int player) {
    const PlayerWorldState& state = displayWorld->players[player];
    std::vector<RelationLine> lines;
    // Joins a name to the last line if the title is the same, so the names of one title have to be
    // added in succession: wars with A and B give one line, "A,  B".
    auto add = [&](int title, const std::string& name) {
        if (lines.empty() || lines.back().title != title)
            lines.push_back({title, name});
        else
            lines.back().names += ",  " + name;
    };
    auto addPlayers = [&](int title, PlayerSet players) {
        for (int other = 0; other < PlayerCount; other++)
            if (other != player && PlayerTable[other].Active && players.Has(other))
                add(title, NameOf(PlayerTable[other]));
    };
    addPlayers(AtWarText, GetEnemyMask(player));
    addPlayers(OtherNationCeaseFireText, GetCeaseFireMask(state));
    // The amount is a fraction of one: 0.15 is written as 15%.
    for (const Reparation& debt : state.Reparations)
        add(PaysText, FormatText("%s: %d%%", NameOf(PlayerTable[debt.creditor]), std::lround(100 * debt.amount)));
    for (const auto& [kind, title] : AgreementLines) addPlayers(title, GetAgreementMask(state, kind));
    return lines;
}

// ---- Bands; each stands on the given lower edge and gives its upper one ----

float GetHeadHeight() { return SkinHeight(Info_CheckBoxFrame) + Sy(16); }

// The height follows from the grid, so the grid has to be fitted before the band is drawn. Without
// icons the extra 20 units of margin fall away and emptyTitle is written dimmed.
Box DrawBand(const Box& page, float bottom, const IconGrid& grid, int title, int emptyTitle) {
    const float height = GetHeadHeight() + grid.GetHeight() + (grid.count > 0 ? Sy(20) : 0);
    const Box band{page.x, bottom - height, page.width, height};
    FontFaceScope face(FontBold);
    Paint(Main2_Science_Name, band);
    Write(band.x + Sx(24), band.y + (GetHeadHeight() - LineHeight(3)) / 2,
          GetUIString(grid.count > 0 ? title : emptyTitle), 3, grid.count > 0 ? PaletteTitle : PaletteDim);
    return band;
}

// From the right end of the band's head.
void DrawFilters(const Box& band, std::initializer_list<std::pair<bool*, int>> filters, DiplomacyHover& hover) {
    if (LocalPlayer < 0) return;
    float x = band.Right();
    // Each filter is placed left of the one before, so the first in the list stands rightmost. The
    // hover keeps the address of the switch itself, which a click flips later; the switches must
    // therefore outlive the drawing, as those in the panel do.
    for (const auto& [state, text] : filters) {
        x -= SkinWidth(Info_CheckBoxFrame) + TextWidth(GetUIString(text), 2) + Sx(48);
        if (DrawCheckBox(x, band.y + Sy(8), *state, text, 2)) hover.filter = state;
    }
}

float DrawTechnologies(const Box& page, float bottom, float room, DiplomacyPanel& panel) {
    const std::vector<Technology*> technologies = ListKnownTechnologies(panel);
    const IconGrid grid = IconGrid::Fit(int(technologies.size()), page.width, room, Sx(LargestIcon));
    const Box band = DrawBand(page, bottom, grid, TechnologiesText, NoTechnologiesText);
    DrawFilters(band, {{&panel.onlyMissingTechnologies, OnlyMissingText}}, panel.hover);
    if (Technology* hovered = DrawIconGrid(technologies, grid, band.x, band.y + GetHeadHeight()))
        panel.hover.technology = hovered;
    return band.y;
}

float DrawUnits(const Box& page, float bottom, float room, DiplomacyPanel& panel) {
    const UnitTypeCountList units = ListKnownUnits(panel);
    const IconGrid grid = IconGrid::Fit(int(units.size()), page.width, room, Sx(LargestIcon));
    const Box band = DrawBand(page, bottom, grid, OtherNationUnitsText, NoUnitsText);
    DrawFilters(band,
                {{&panel.missiles, MissilesText},
                 {&panel.reserveUnits, OtherNationReserveText},
                 {&panel.knownUnits, KnownText},
                 {&panel.seenUnits, SeenText}},
                panel.hover);
    if (UnitType* hovered = DrawUnitCountGrid(units, panel.player, grid, band.x, band.y + GetHeadHeight()))
        panel.hover.unitType = hovered;
    return band.y;
}

float DrawRelations(const Box& page, float bottom, const std::vector<RelationLine>& lines) {
    // Without relations the given edge comes back unchanged and no band is painted.
    if (lines.empty()) return bottom;
    const float x = page.x + Sx(24), indent = Sx(400), width = page.width - indent - Sx(48);
    // The 24 units are split into 12 above and 12 below the lines. Width and text size must match
    // those used for writing further down, or the names would run out of the painted band.
    float height = Sy(24);
    for (const RelationLine& line : lines) height += WrappedHeight(width, line.names, 2);
    Paint(Main2_Science_Name, {page.x, bottom - height, page.width, height});
    float y = bottom - height + Sy(12);
    for (const RelationLine& line : lines) {
        Write(x, y, GetUIString(line.title), 2, PaletteTitle);
        y += WriteWrapped(x + indent, y, width, line.names, 2);
    }
    return bottom - height;
}

}  // namespace

void DrawOtherNationPage(const Box& page, DiplomacyPanel& panel) {
    FontFaceScope face(FontCondensed);
    const std::vector<RelationLine> relations = ListRelations(panel.player);
    // The relations are listed before anything is drawn because their number decides how much room
    // the icons get. On a page 1000 high each grid gets 130, or 90 once there are more than three
    // lines; a watcher's grids get 300, as no offer area is needed.
    const float gap = Sy(20), room = page.height * (LocalPlayer < 0 ? 0.3f : relations.size() > 3 ? 0.09f : 0.13f);
    float top = DrawTechnologies(page, page.Bottom() + Sy(40), room, panel);
    top = DrawUnits(page, top - gap, room, panel);
    top = DrawRelations(page, top - gap, relations);
    DrawPageTitle(page, page.y - LineHeight(8) - Sy(24),
                  LocalPlayer < 0 ? NameOf(PlayerTable[panel.player]) : GetUIString(TitleText));
    if (LocalPlayer < 0) return;
    // The offer area takes what is left above the bands, up to 58% of the page. With the page at
    // 200 and 1000 high, a gap of 20 and the bands ending at 900, 660 would be free and 580 are
    // used.
    DrawOfferComposition({page.x, page.y, page.width, std::min(top - 2 * gap - page.y, 0.58f * page.height)}, panel);
}
