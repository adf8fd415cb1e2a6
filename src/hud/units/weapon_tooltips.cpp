// What opens beside the panel of the selected unit while the mouse rests on one of its slots.
#include <algorithm>
#include <cmath>

#include "core/text/language.h"
#include "core/text/text_format.h"
#include "hud/economy/description_panels.h"
#include "hud/units/info_panel_rows.h"
#include "render/unit_display.h"
#include "rules/missiles/missile_type.h"
#include "rules/missiles/targeting.h"
#include "rules/missiles/values.h"
#include "rules/radars/radar_type.h"
#include "rules/units/pictures.h"
#include "rules/units/unit_type.h"
#include "rules/units/values.h"
#include "state/units/unit.h"
#include "ui/texts.h"
#include "units/combat/weapon_choice.h"
#include "units/hosting/unit_stock.h"
#include "units/unit_queries.h"

using namespace hudkit;

namespace {

enum {
    NotLoadedText = 2062,
    AboardText = 2953,
    HeightText = 2980,
    GuidesWeaponsText = 2981,
    FindsLaunchesText = 2982,
    HearsSubmarinesText = 2983,
    SeesUnderIceText = 2984,
    AboardUntilThenText = 4735,
};
// A height of 3000 or more counts as no limit and gets no row. The lower bound depends on the
// caller: a missile needs more than 0, a unit type at least 1, while a radar's 0 is shown.
constexpr float AnyHeight = 3000;

// The icon in its window, and the rows to the right of it.
template <class AddRows>
void AddWindowColumn(InfoPanelBuilder& panel, const AtlasSprite* icon, AddRows addRows) {
    AddGap(panel, 0.25f);
    // The initialisers run from left to right, so top is read before AddUnitWindow moves panel.y
    // and bottom after it. Going back to top lets the rows start level with the window instead of
    // below it.
    const float top = panel.y, windowWidth = AddUnitWindow(panel, icon).width, bottom = panel.y;
    panel.y = top;
    panel.cursorX = windowWidth + Sx(20) * panel.scale;
    addRows();
    // What follows must clear both columns: if the window ends at 90 and the rows at 70, panel.y
    // becomes 90, but rows that reach 120 keep it at 120.
    panel.y = std::max(panel.y, bottom);
    panel.cursorX = 0;
}

void AddMissileValues(InfoPanelBuilder& panel, const MissileType& missile) {
    const Unit* launcher = panel.unit;
    auto valueOf = [&](int property) { return GetProjectedValue(missile, property, launcher); };
    if (const float height = valueOf(MaxElevationProperty); height > 0 && height < AnyHeight)
        AddNumberLine(panel, HeightText, height);
    // A launcher that moves by itself shows the engagement range worked out for it, any other the
    // missile's projected range.
    AddNumberLine(panel, RangeText,
                  MovesByItself(*launcher->Type) ? GetEngagementRange(missile, launcher, nullptr, true, false)
                                                 : valueOf(RangeProperty));
    if (const float least = valueOf(MinRangeProperty); least > 0) AddNumberLine(panel, LeastRangeText, least);
    const float speed = valueOf(SpeedProperty) / GlobalMissileSpeedModifier;
    if (missile.DrawStyle < MissileType::DrawLaser && speed > 0) AddNumberLine(panel, SpeedText, speed);
}

// An armed guest of the type, or else one that a guest carries.
const Unit* FindArmedGuest(const Unit& host, const UnitType& type, bool searchDeeper) {
    // The direct guests are all tried before anything they carry, and the first match in the order
    // of Hosted wins. An entry may hold no unit, and a guest without a ConfigUsed doesn't count as
    // armed.
    for (const HostedEntry& hosted : host.Hosted) {
        const Unit* guest = hosted.unit;
        if (guest && guest->Type == &type && guest->ConfigUsed &&
            !GetMissilesForPlayer(*guest->ConfigUsed, host.Owner).empty())
            return guest;
    }
    // The inner call passes false, so the search ends two levels down: if the host holds B, B
    // holds C and C holds D, then C can be found but D can't.
    for (const HostedEntry& hosted : host.Hosted)
        if (const Unit* guest = searchDeeper && hosted.unit ? FindArmedGuest(*hosted.unit, type, false) : nullptr)
            return guest;
    return nullptr;
}

// Looks at direct guests only and takes the first of the type that has priority. On null
// BuildHostedTypeTooltip shows no cargo.
const Unit* FindPreferredGuest(const Unit& host, const UnitType& type) {
    for (const HostedEntry& hosted : host.Hosted)
        if (hosted.unit && hosted.unit->Type == &type && hosted.priority) return hosted.unit;
    return nullptr;
}

void AddTypeValues(InfoPanelBuilder& panel, const UnitType& type) {
    const int owner = panel.unit->Owner;
    const float speed = GetSpeed(type, owner) / GlobalSpeedModifier, height = GetElevation(type, owner);
    if (speed > 0) AddNumberLine(panel, SpeedText, speed);
    // The type's own Range decides whether there is a row, but the number in it is the one that
    // holds for the owner.
    if (type.Range > 0) AddNumberLine(panel, FlightLengthText, GetRange(type, owner));
    if (height >= 1 && height < AnyHeight) AddNumberLine(panel, HeightText, height);
}

void AddCargo(InfoPanelBuilder& panel, const Unit& carrier) {
    AddGap(panel, 0.25f);
    AddTextLine(panel, GetUIString(AboardText), InfoGreyColour);
    Box icon;
    for (const Unit* cargo : GroupHostedForDisplay(carrier)) {
        icon = GetCursorBox(panel, Main2_HostedBackground, 0.75f);
        PutIcon(panel, icon, Main2_HostedBackground, GetImage(*cargo));
        WidenPanel(panel, panel.cursorX + icon.width);
        panel.cursorX += 1.1f * icon.width;
    }
    // The last icon gives the row its height, so there must be cargo to show; the caller checks
    // Hosted first. cursorX stays behind that icon, as the caller ends the panel right after.
    panel.y += icon.height;
}

// A new unit brings them though it can't fire them before they are researched.
void AddUnknownMissiles(InfoPanelBuilder& panel) {
    // The counts are those the unit itself has aboard, so BuildConfigTooltip calls this only for
    // the unit's own type and the config in use.
    const Unit& unit = *panel.unit;
    for (const MissileLoadEntry& load : unit.Missiles)
        if (load.Count > 0 && IsProducedWeapon(*load.type, unit.Owner) && IsYetToResearch(*load.type, unit.Owner))
            AddTextLine(panel, FormatText(GetUIString(AboardUntilThenText), load.Count, NameOf(*load.type)),
                        InfoValueColour);
}

}  // namespace

// stateText is the id of a line for the foot of the tooltip, or 0 for none. As in the other
// builders, what BeginPanel returns must be handed to EndPanel.
float BuildMissileTypeTooltip(InfoPanelBuilder& panel, const MissileType& missile, int stateText) {
    const float top = BeginPanel(panel);
    AddWindowColumn(panel, GetIconForPlayer(missile, panel.unit->Owner), [&] {
        if (!IsMissileTypeAllowed(missile)) {
            AddTextLine(panel, GetUIString(BannedByTreatyText), PaletteRed);
            AddGap(panel, 0.5f);
        }
        // HideRange holds back all the values, height and speed as well as the ranges.
        if (!missile.HideRange) AddMissileValues(panel, missile);
    });
    if (stateText) AddTextLine(panel, GetUIString(stateText), InfoValueColour);
    return EndPanel(panel, top);
}

float BuildRadarTypeTooltip(InfoPanelBuilder& panel, const RadarType& radar) {
    const float top = BeginPanel(panel);
    AddWindowColumn(panel, GetIconForPlayer(radar, panel.unit->Owner), [&] {
        AddNumberLine(panel, RangeText, GetProjectedValue(radar, RangeProperty, panel.unit));
        if (const float height = GetProjectedValue(radar, MaxElevationProperty, panel.unit); height < AnyHeight)
            AddNumberLine(panel, HeightText, height);
        if (radar.PreciseTargeting) AddTextLine(panel, GetUIString(GuidesWeaponsText), InfoValueColour);
        if (radar.CanCalculateLaunchPosition) AddTextLine(panel, GetUIString(FindsLaunchesText), InfoLabelColour);
        if (CanDetectClass(radar, SubwaterClass)) AddTextLine(panel, GetUIString(HearsSubmarinesText), InfoLabelColour);
        if (radar.CanSeeUnderIce) AddTextLine(panel, GetUIString(SeesUnderIceText), InfoLabelColour);
    });
    return EndPanel(panel, top);
}

float BuildConfigTooltip(InfoPanelBuilder& panel, const WeaponConfig& config, const UnitType& type) {
    const Unit& unit = *panel.unit;
    const float top = BeginPanel(panel);
    AddGap(panel, 0.25f);
    AddMissileList(panel, GetMissilesForUnitType(config, unit.Owner, type), type, true);
    if (const std::string unknown = NameWeaponsToResearch(type, unit.Owner, &config); !unknown.empty())
        AddTextLine(panel, unknown, PaletteWarning);
    if (&type == unit.Type && &config == unit.ConfigUsed) AddUnknownMissiles(panel);
    // Null stands for the unit's own type; a different type has to be passed on, or the check
    // would be made for the wrong one.
    if (!HasMissilesForWeaponConfig(unit, config, &type == unit.Type ? nullptr : &type))
        AddTextLine(panel, GetUIString(NotLoadedText), PaletteRed);
    return EndPanel(panel, top);
}

float BuildHostedTypeTooltip(InfoPanelBuilder& panel, const UnitType& type, const Unit* hostedUnit) {
    const Unit& host = *panel.unit;
    const float top = BeginPanel(panel);
    AddWindowColumn(panel, GetIconForPlayer(type, host.Owner), [&] {
        // The weapons are those of an armed guest, which need not be hostedUnit. Without such a
        // guest the column holds only the radars of the type.
        if (const Unit* guest = FindArmedGuest(host, type, true)) {
            if (!IsFullyLoaded(*guest, true)) AddTextLine(panel, GetUIString(NotLoadedText), PaletteRed);
            AddMissileList(panel, GetMissilesForUnit(*guest->ConfigUsed, *guest), type, false);
            AddGap(panel, 0.25f);
        }
        AddRadarsOfType(panel, type);
    });
    AddGap(panel, 0.25f);
    AddTypeValues(panel, type);
    // Only the cargo row depends on hostedUnit, so a caller without a certain guest in mind may
    // pass null.
    if (!hostedUnit) hostedUnit = FindPreferredGuest(host, type);
    if (hostedUnit && !hostedUnit->Hosted.empty()) AddCargo(panel, *hostedUnit);
    return EndPanel(panel, top);
}

float BuildUnitTypeConfigTooltip(InfoPanelBuilder& panel, UnitType& type) {
    const float top = BeginPanel(panel);
    AddGap(panel, 0.25f);
    const std::vector<WeaponConfig*> configs = ListAvailableConfigs(type, panel.unit->Owner);
    // Both the division and the root are cut to whole numbers: 20 configs give 10, then 3.16, so 3
    // columns. Short lists still get 2, which also keeps the divisions below from dividing by 0.
    const int count = int(configs.size()), columns = std::max(2, int(std::sqrt(count / 2)));
    const Box size = SkinBox(Main2_ConfigBackground, 0, 0, panel.scale);
    const float across = size.width + Sx(8) * panel.scale, down = size.height + Sy(8) * panel.scale;
    for (int i = 0; i < count; i++) {
        const Box button{panel.x + across * float(i % columns), panel.y + down * float(i / columns), size.width,
                         size.height};
        if (IsPointerOver(panel, button)) GetHudInfoPanelContext().hover = {};  // of the panel that lies below
        AddConfigButton(panel, button.x, button.y, type, *configs[i], false, false);
    }
    WidenPanel(panel, across * float(columns - 1) + size.width);
    // Rounds up to whole rows: 20 configs in 3 columns make 22 / 3 = 7 rows, and an empty list
    // makes 1 / 2 = 0, so it adds no height.
    panel.y += down * float((count + columns - 1) / columns);
    return EndPanel(panel, top);
}
