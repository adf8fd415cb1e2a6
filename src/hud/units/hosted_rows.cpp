// Rows about the units that a unit carries, and the buttons that choose weapon configurations.
#include <algorithm>

#include "core/files/settings.h"
#include "core/text/language.h"
#include "core/text/text_format.h"
#include "graph/batch2d.h"
#include "hud/units/info_panel_rows.h"
#include "hud/units/panel_toggles.h"
#include "rules/missiles/missile_type.h"
#include "rules/missiles/values.h"
#include "rules/units/availability.h"
#include "rules/units/pictures.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "rules/weapons/weapon_config.h"
#include "state/units/unit.h"
#include "ui/icon_button.h"
#include "units/combat/weapon_choice.h"
#include "units/hosting/unit_stock.h"
#include "units/unit_queries.h"

using namespace hudkit;

namespace {

// The first principal entry wins wherever it stands in the list; failing that, the first type
// available to the player, and failing that, the first of all. With A unavailable, B available and
// C principal the icon is C's, and without C's mark it is B's. The early return for an empty list
// also keeps front() from being called on one.
const AtlasSprite* GetIcon(const WeaponConfig& config, int player) {
    const MissileList& missiles = GetMissilesForPlayer(config, player);
    if (missiles.empty()) return SkinSpriteTable[Green_Disable_Sign];
    const MissileType* shown = nullptr;
    for (const MissileLoadEntry& entry : missiles) {
        if (entry.Principal) return GetIconForPlayer(*entry.type, player);
        if (!shown && IsMissileTypeAvailable(*entry.type, player)) shown = entry.type;
    }
    return GetIconForPlayer(shown ? *shown : *missiles.front().type, player);
}

constexpr int FreeRoomText = 2852;
constexpr size_t MaxTypesOnStrip = 5;

InfoPanelContext& Context() { return GetHudInfoPanelContext(); }

struct Guests {
    UnitType* type = nullptr;
    int aboard = 0, launched = 0, limit = 0;
};

// Of the hangar, or of all airways.
std::vector<Guests> ListGuests(const Unit& host, bool hangar) {
    std::vector<Guests> list;
    for (int slot = 0; slot < host.Type->HostingSlotCount; slot++) {
        // The hangar is the slot with the number CarrySlot. A host whose CarrySlot is negative
        // thus gets an empty hangar list, and all its slots count as airways.
        if ((slot == host.Type->CarrySlot) != hangar) continue;
        for (const UnitTypeCountNode& room : host.Type->HostingLists[slot]) {
            if (!hangar && room.count <= 0) continue;
            Guests guests{room.type};
            for (const HostedEntry& hosted : host.Hosted)
                guests.aboard += hosted.unit && hosted.unit->Type == room.type;
            // A unit that is away may have a state variant of the type, so it is matched more
            // loosely than those aboard, which must have the type itself. With room for 12, 7
            // aboard and 3 away the entry holds 7, 3 and 12.
            for (const UnitRefNode& away : host.LaunchedHosted)
                guests.launched += !hangar && away.unit && IsStateVariantOf(*room.type, *away.unit->Type);
            guests.limit = hangar ? guests.aboard : room.count;
            // What is in the hangar is listed even if the type isn't available to the owner; a
            // type that isn't there must be.
            if ((hangar && guests.aboard > 0) || IsAvailableToPlayer(*room.type, host.Owner)) list.push_back(guests);
        }
    }
    return list;
}

void AddFreeRoomLine(InfoPanelBuilder& panel) {
    AddTextLine(panel, FormatText(GetUIString(FreeRoomText), GetFreeHangarSpace(*panel.unit)), InfoGreyColour);
    AddGap(panel, 0.25f);
}

// Small icons, spread over the width.
void AddGuestIcons(InfoPanelBuilder& panel, const std::vector<Guests>& list) {
    constexpr float Size = 0.75f, Gap = 0.1f;
    const Box first = GetCursorBox(panel, Main2_HostedBackground, Size);
    // Five icons 40 wide need 40 * (5 + 0.1 * 4) = 216. In a panel 276 wide the spare 60 is cut
    // into six parts of 10, so that room is left before each icon and after the last. The width no
    // longer grows while drawing, so a panel that is too narrow gives no spare rather than a
    // negative one.
    const float count = float(list.size()), needed = first.width * (count + Gap * (count - 1));
    WidenPanel(panel, needed);
    const float spare = std::max(panel.width - needed, 0.f) / (count + 1);
    for (const Guests& guests : list) {
        panel.cursorX += spare;
        const Box icon = GetCursorBox(panel, Main2_HostedBackground, Size);
        const int total = guests.aboard + guests.launched;
        PutIcon(panel, icon, Main2_HostedBackground, GetIconForPlayer(*guests.type, panel.unit->Owner));
        if (panel.detail)
            PutBadge(panel, icon.Right(), icon.Bottom() - SkinHeight(Main2_WeaponNumberTint_Left) * panel.scale, total,
                     total == 0);
        panel.cursorX += (1 + Gap) * icon.width;
    }
    panel.cursorX = 0;
    panel.y += first.height;
}

// ---- Configurations ----

enum ConfigLook { PlainConfig, NuclearConfig, LackingConfig };

// The result serves as an index into Frames and as an offset from the plain frame in
// AddConfigButton, so the order of ConfigLook must match the order of the skin elements. A lack of
// missiles outranks the middle look.
ConfigLook GetConfigLook(const Unit& unit, const UnitType& type, const WeaponConfig& config) {
    if (!HasMissilesForWeaponConfig(unit, config, &type == unit.Type ? nullptr : &type)) return LackingConfig;
    return FindAvailableBuildableMissile(config, unit.Owner) ? NuclearConfig : PlainConfig;
}

void NoteHoveredType(const InfoPanelBuilder& panel, UnitType& type) {
    Context().hover.unitType = &type;
    Context().anchorY = panel.y;
}

// Strips hang under a cell, and each tucks its upper edge under the one before.
class StripStack {
  public:
    StripStack(const InfoPanelBuilder& builder, const Box& cell)
        : panel(builder),
          x(cell.x + OffsetX(Main2_HostedBackground) * builder.scale),
          y(cell.y + OffsetY(Main2_HostedBackground) * builder.scale) {}

    Box Take(int frame) {
        const Box strip = SkinBox(frame, x, y, panel.scale);
        // A strip 40 high with an offset of 6 moves the next one down by 34, so 6 of that one lie
        // under this strip. Bottom adds an offset back to reach the visible lower edge.
        y += strip.height - OffsetY(frame) * panel.scale;
        return strip;
    }
    // The tucked-in upper part doesn't count, or a pointer there would be over two strips at once.
    // The result is false while measuring.
    bool Hovers(Box strip) const {
        const float hidden = OffsetY(Main2_HostedConfig) * panel.scale;
        return IsPointerOver(panel, {strip.x, strip.y + hidden, strip.width, strip.height - hidden});
    }
    float Bottom() const { return y + OffsetY(Main2_HostedConfig) * panel.scale; }

  private:
    const InfoPanelBuilder& panel;
    float x, y;
};

// What a guest carries in turn.
void DrawHostedTypeStrip(const InfoPanelBuilder& panel, const Box& strip, const Unit& guest) {
    PutSprite(panel, Skin(Main2_HostedConfigHangar), strip);
    if (!panel.drawPass || guest.Hosted.empty()) return;
    const std::vector<HostedTypeCount> cargo = ListHostedUnitTypes(guest, MaxTypesOnStrip, false, true);
    Box room{strip.x + 0.025f * strip.width, strip.y + 0.27f * strip.height, 0, 0.66f * strip.height};
    // Should the list come back empty, the divisor is still 1. A strip 200 wide with 4 types gives
    // each of them 47.5.
    room.width = 0.95f * strip.width / float(std::max<size_t>(cargo.size(), 1));
    for (const HostedTypeCount& entry : cargo) {
        const AtlasSprite* image = GetIconForPlayer(*entry.type, guest.Owner);
        const Box icon = FitSprite(image, room);
        const int size = std::max(panel.sizeIndex - 2, 0);
        PutSprite(panel, image, icon);
        if (entry.count > 1)
            Write(room.Right(), icon.Bottom() - LineHeight(size), FormatText("x%d", entry.count), size, PaletteWhite,
                  Right, TextOutlined);
        room.x += room.width;
    }
}

void AddCargoStrips(const InfoPanelBuilder& panel, StripStack& stack, UnitType& type) {
    const bool expanded = Context().expandedHostedType == &type;
    // This runs in both passes, as Take is what makes the stack longer. Unless the type is
    // expanded, the first guest stands for the rest.
    for (Unit* guest : GroupHostedOfType(*panel.unit, type)) {
        const Box strip = stack.Take(Main2_HostedConfigHangar);
        const bool hovered = stack.Hovers(strip);
        DrawHostedTypeStrip(panel, strip.Scaled(hovered && expanded ? 1.1f : 1), *guest);
        if (hovered) {
            NoteHoveredType(panel, type);
            Context().hover.hostedUnit = guest;
        }
        if (!expanded) break;
    }
}

Box AddHostedConfigButton(const InfoPanelBuilder& panel, StripStack& stack, UnitType& type, WeaponConfig& config,
                          bool expanded) {
    constexpr int Frames[] = {Main2_HostedConfig, Main2_HostedConfigNuclear, Main2_HostedConfigDisabled};
    // Taken before the pass is tested, so that the measured height includes the button.
    const Box button = stack.Take(Main2_HostedConfig);
    if (!panel.drawPass) return button;
    // Tested against the box in its plain size: the enlarged one would hold on to the pointer
    // beyond the button's edge.
    const bool hovered = stack.Hovers(button);
    const int frame = Frames[GetConfigLook(*panel.unit, type, config)];
    const Box shown = button.Scaled(hovered && expanded ? 1.1f : 1);
    FlushSpriteBatch();
    DrawIconOnBackground(shown.x, shown.y, panel.z, GetIcon(config, panel.unit->Owner), Skin(frame), true,
                         GetScaleOf(frame, shown), false);
    if (!hovered) return button;
    NoteHoveredType(panel, type);
    Context().hover.config = &config;
    if (expanded && IsHintShown(UsageCounter::ShiftToMassReload) &&
        ListAvailableConfigs(type, panel.unit->Owner).size() > 1)
        WriteHint(button.CentreX(), button.Bottom(), GetShiftHintText());
    return button;
}

void AddHostedConfigButtons(const InfoPanelBuilder& panel, StripStack& stack, UnitType& type) {
    WeaponConfig* current = GetHostedTypeConfig(*panel.unit, type, true);
    if (!current) return;
    InfoPanelContext& context = Context();
    const bool expanded = context.expandedConfigType == &type;
    // The current configuration comes first, expanded or not, and the loop below leaves it out so
    // that it doesn't show twice.
    const Box first = AddHostedConfigButton(panel, stack, type, *current, expanded);
    if (!expanded) return;
    const std::vector<WeaponConfig*> configs = ListAvailableConfigs(type, panel.unit->Owner);
    // Up to this number the others hang below as buttons. Beyond it they take no room in the
    // stack: the draw pass just notes the type and a place to the left of the first button in the
    // shared context.
    if (std::ssize(configs) <= MaxLoadoutsToShowAsDropdown) {
        for (WeaponConfig* config : configs)
            if (config != current) AddHostedConfigButton(panel, stack, type, *config, true);
    } else if (panel.drawPass) {
        context.dropdownConfigType = &type;
        context.dropdownX = first.x - 0.75f * SkinWidth(Main2_HeaderWindowTop_Left) * panel.scale - first.width;
        context.dropdownY = first.y + (configs.size() < 5 ? Sy(96) : 0);
    }
}

// ---- The grid ----

// The launch button that sends the type; -1 without one.
int FindLaunchButton(const Unit& host, const UnitType& type) {
    // The buttons follow the order of this list, so its third type gets FirstLaunchButton + 2.
    const std::vector<HostedTypeCount> types = ListHostedUnitTypes(host, LaunchButtonCount, true, false);
    const auto found = std::ranges::find(types, &type, &HostedTypeCount::type);
    return found == types.end() ? -1 : FirstLaunchButton + int(found - types.begin());
}

void DrawHostedTypeCell(const InfoPanelBuilder& panel, const Box& cell, const Guests& guests) {
    HudPanelToggles& toggles = GetHudPanelToggles();
    const int button = FindLaunchButton(*panel.unit, *guests.type);
    const bool armed = button >= 0 && toggles.IsArmed(button) && !toggles.IsLocked(button);
    // None aboard outranks armed. Units that are away don't count here, but they do for the colour
    // of the number: 0+3/12 has the disabled frame without the red.
    const int frame = guests.aboard < 1 ? Main2_HostedDisabled : armed ? Main2_HostedSelected : Main2_HostedBackground;
    const AtlasSprite* icon = GetIconForPlayer(*guests.type, panel.unit->Owner);
    PutSprite(panel, Skin(frame), cell);
    PutSprite(panel, icon, FitSprite(icon, Box{cell.x, cell.y, cell.width, 0.78f * cell.height}.Scaled(0.85f)));

    const std::string count = guests.launched > 0 ? FormatText("%d+%d/%d", guests.aboard, guests.launched, guests.limit)
                                                  : FormatText("%d/%d", guests.aboard, guests.limit);
    PutText(panel, cell.CentreX() - MeasurePanelText(panel, count) / 2, cell.Bottom() - 1.1f * GetRowUnit(panel), count,
            guests.aboard + guests.launched == 0 ? PaletteRed : InfoLabelColour);

    if (!cell.HasMouse()) return;
    NoteHoveredType(panel, *guests.type);
    // The configuration buttons of this cell were handled before it, so hover.config is set if the
    // pointer is on one of them, and the launch button must then not react as well.
    if (Context().hover.config || button < 0) return;
    toggles.hovered = button;
    DrawUnitPanelToggleTooltip(toggles, cell.x, cell.y - 1.5f * LineHeight(0), cell.width);
}

// Side by side from the cursor to the right edge.
void AddHostedTypeCells(InfoPanelBuilder& panel, const std::vector<Guests>& list) {
    if (list.empty()) return;
    const float cellWidth = SkinWidth(Main2_HostedBackground) * panel.scale, count = float(list.size());
    WidenPanel(panel, panel.cursorX + count * (cellWidth + Sx(8) * panel.scale));
    // Each cell gets an equal share of the width and stands in its middle. From a cursor at 100 to
    // a width of 500, four cells have a pitch of 100, and a cell 80 wide starts 10 further in. The
    // count can't be 0 here, as an empty list has left above.
    const float pitch = (panel.width - panel.cursorX) / count;
    float bottom = panel.y;
    panel.cursorX += (pitch - cellWidth) / 2;
    for (const Guests& guests : list) {
        const Box cell = GetCursorBox(panel, Main2_HostedBackground);
        StripStack stack(panel, cell);
        if (guests.type->CarrySlot >= 0) AddCargoStrips(panel, stack, *guests.type);
        AddHostedConfigButtons(panel, stack, *guests.type);
        if (panel.drawPass) DrawHostedTypeCell(panel, cell, guests);
        // The strips can reach below the cell, and the next row must clear the longest column.
        bottom = std::max({bottom, cell.Bottom(), stack.Bottom()});
        panel.cursorX += pitch;
    }
    panel.y = bottom;
}

// The types that the hangar could hold but doesn't, small. Gives their height.
float AddAbsentTypes(InfoPanelBuilder& panel, const std::vector<Guests>& absent, int lines) {
    const float pitch = 0.55f * SkinWidth(Main2_HostedDisabled) * panel.scale;
    for (int i = 0; i < std::ssize(absent); i++) {
        const Box icon = SkinBox(Main2_HostedDisabled, panel.x + pitch * float(i / lines),
                                 panel.y + pitch * float(i % lines), 0.5f * panel.scale);
        PutIcon(panel, icon, Main2_HostedDisabled, GetIconForPlayer(*absent[i].type, panel.unit->Owner));
        panel.cursorX = pitch * float(i / lines + 1);
    }
    WidenPanel(panel, panel.cursorX);
    return absent.empty() ? 0 : pitch * float(lines);
}

void AddHangarGrid(InfoPanelBuilder& panel) {
    std::vector<Guests> present, absent;
    for (const Guests& guests : ListGuests(*panel.unit, true)) (guests.aboard > 0 ? present : absent).push_back(guests);
    if (present.empty() && absent.empty()) return;  // what it could carry isn't researched
    if (GetLatestOrders(*panel.unit).empty()) AddGap(panel, 0.75f);
    AddFreeRoomLine(panel);
    const float top = panel.y;
    // One line just when nothing is aboard and fewer than six types are absent: five stand in a
    // row, six make two lines of three.
    const float absentHeight = AddAbsentTypes(panel, absent, present.empty() && absent.size() < 6 ? 1 : 2);
    AddHostedTypeCells(panel, present);
    // The cells may be shorter than the block of icons, or there may be none, and then panel.y
    // hasn't moved at all.
    panel.y = std::max(panel.y, top + absentHeight);
    // AddHostedUnitsGrid goes on with the airways from cursorX, so it must be back at the left
    // edge.
    panel.cursorX = 0;
}

}  // namespace

std::vector<WeaponConfig*> ListAvailableConfigs(UnitType& type, int owner) {
    // The pointers lead into type.WeaponConfigs and hold as long as that container isn't changed.
    // The rows compare them with the current configuration by address.
    std::vector<WeaponConfig*> configs;
    for (WeaponConfig& config : type.WeaponConfigs)
        if (IsAvailableToPlayer(config, owner)) configs.push_back(&config);
    return configs;
}

void AddHangarRow(InfoPanelBuilder& panel) {
    std::vector<Guests> list = ListGuests(*panel.unit, true);
    // The hangar's list also has types that are available but not there, which this row doesn't
    // show.
    std::erase_if(list, [](const Guests& guests) { return guests.aboard == 0; });
    if (list.empty()) return;
    AddGap(panel, 0.5f);
    if (panel.detail) AddFreeRoomLine(panel);
    AddGuestIcons(panel, list);
}

void AddHostableTypesRow(InfoPanelBuilder& panel) {
    const std::vector<Guests> list = ListGuests(*panel.unit, false);
    // Airways with none of their units stay in the list, and a detailed panel gives them a red 0.
    if (list.empty()) return;
    AddGap(panel, 0.5f);
    AddGuestIcons(panel, list);
}

void AddHostedUnitsGrid(InfoPanelBuilder& panel) {
    panel.cursorX = 0;
    if (panel.unit->Type->CarrySlot >= 0) AddHangarGrid(panel);
    const std::vector<Guests> aircraft = ListGuests(*panel.unit, false);
    if (!aircraft.empty()) AddGap(panel, 1);
    AddHostedTypeCells(panel, aircraft);
}

void AddConfigButton(InfoPanelBuilder& panel, float x, float y, UnitType& type, WeaponConfig& config, bool expanded,
                     bool small) {
    if (!panel.drawPass) return;
    const int plainFrame = small ? Main2_SmallConfigBackground : Main2_ConfigBackground;
    const Box button = SkinBox(plainFrame, x, y, panel.scale);
    PutIcon(panel, button.Scaled(expanded && button.HasMouse() ? 1.05f : 1),
            plainFrame + int(GetConfigLook(*panel.unit, type, config)), GetIcon(config, panel.unit->Owner));
    if (!button.HasMouse()) return;
    NoteHoveredType(panel, type);
    Context().hover.config = &config;
}

void AddConfigButtons(InfoPanelBuilder& panel, float gap) {
    Unit& unit = *panel.unit;
    // A unit with neither configuration gets no row and not even the gap.
    WeaponConfig* current = unit.ChosenConfig ? unit.ChosenConfig : unit.ConfigUsed;
    if (!current) return;
    const bool expanded = Context().expandedConfigType == unit.Type;
    panel.y += gap;
    AddConfigButton(panel, panel.x, panel.y, *unit.Type, *current, expanded, false);
    panel.y += SkinHeight(Main2_ConfigBackground) * panel.scale;
    if (!expanded) return;

    // They stay under the window: the slots stand to the right of it.
    const Box small = SkinBox(Main2_SmallConfigBackground, 0, 0, panel.scale);
    const float room = 1.12f * SkinWidth(Main2_UnitWindow) * panel.scale;
    float x = 0;
    panel.y += gap;
    for (WeaponConfig* config : ListAvailableConfigs(*unit.Type, unit.Owner)) {
        if (config == current) continue;
        // With a room of 224 and buttons 60 wide the step is 67.2: the third button ends at 194.4
        // and fits, the fourth would end at 261.6 and starts a new line.
        if (x + small.width > room) {
            x = 0;
            panel.y += small.height + gap;
        }
        AddConfigButton(panel, panel.x + x, panel.y, *unit.Type, *config, true, true);
        x += 1.12f * small.width;
    }
    // The loop adds a line's height when it moves on to the next, so the last line is added here.
    panel.y += small.height;
}
