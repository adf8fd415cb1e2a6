// Rows of slots: the weapons, radars and stores of a unit.
#include <algorithm>
#include <cmath>

#include "graph/variants.h"
#include "hud/units/info_panel_rows.h"
#include "rules/missiles/missile_list.h"
#include "rules/missiles/missile_type.h"
#include "rules/missiles/values.h"
#include "rules/radars/radar_type.h"
#include "rules/technologies/research.h"
#include "rules/units/unit_type.h"
#include "state/units/range_rings.h"
#include "state/units/unit.h"
#include "ui/icon_button.h"
#include "units/combat/weapon_choice.h"

using namespace hudkit;

namespace {

constexpr int RangeHintText = 2830, SwitchHintText = 3391;
// ExplainDimness gives one of these text numbers, or 0 when there is nothing to explain, so 0 must
// not be used for a text.
enum {
    EmptyText = 4740,
    EmptyAircraftText = 4741,
    EmptyOfStockText = 4742,
    EmptyForGoodText = 4743,
    SubmergedText = 4744,
    RangeHiddenText = 4745,
    EmptyTillBuiltText = 4884,
    EmptyAircraftOfStockText = 4886,
};
// The step from slot to slot as a multiple of the slot's width: with slots 50 wide the next one
// starts 56 further on, which leaves a gap of 6.
constexpr float WeaponSlotPitch = 1.12f;
constexpr int SlotsInALine = 5;
constexpr int Endless = 10000;  // from this count on no number is shown

// One row of slots at the builder's cursor.
class SlotRow {
  public:
    explicit SlotRow(InfoPanelBuilder& builder) : panel(builder), left(builder.cursorX) {}

    SlotRow(InfoPanelBuilder& builder, int label) : panel(builder) {
        panel.cursorX += OffsetX(Main2_WeaponWeaponIcon) * panel.scale;
        Box sign = GetCursorBox(panel, label);
        sign.y += (Next().height - sign.height) / 2;
        PutSprite(panel, Skin(label), sign);
        // left is taken behind the sign, so that EndLine brings the cursor back under the first
        // slot and not under the sign.
        left = panel.cursorX += (SkinWidth(Main2_WeaponWeaponIcon) + Sx(4)) * panel.scale;
    }

    Box Add(int frame, const AtlasSprite* icon, const AtlasSprite* overlay = nullptr) {
        const Box slot = Next();
        PutIcon(panel, slot, frame, icon, overlay);
        // Widens only to the slot's right edge. The gap after it is added to the cursor alone, so
        // the last slot leaves no empty margin.
        WidenPanel(panel, panel.cursorX + slot.width);
        panel.cursorX += WeaponSlotPitch * slot.width;
        return slot;
    }

    // It hangs over the lower edge.
    void AddBadge(const Box& slot, int count, bool red) {
        const float height = SkinHeight(Main2_WeaponNumberTint_Left) * panel.scale;
        // A badge 16 high reaches 4 below the slot. The amount is kept for EndLine, which makes
        // the line that much taller, once however many badges it has.
        overhang = height / 4;
        PutBadge(panel, slot.Right(), slot.Bottom() + overhang - height, count, red);
    }

    // Also ties the context's anchor to the current line, so it has to be asked before EndLine
    // moves panel.y.
    bool Hovers(const Box& slot) const {
        if (!IsPointerOver(panel, slot)) return false;
        GetHudInfoPanelContext().anchorY = panel.y;
        return true;
    }

    void EndLine() {
        // Fills the rest of the line with faint empty slots, in the draw pass only. The extra 1
        // lets a last slot fit that is over the edge by no more than a rounding error.
        while (panel.drawPass && panel.cursorX + Next().width <= panel.width + 1) {
            PutSprite(panel, Skin(Main2_WeaponSlotBackground), Next(), 0.4f);
            // The lower bound of 1 keeps the cursor moving, so the loop ends even if the slot's
            // width is 0.
            panel.cursorX += WeaponSlotPitch * std::max(Next().width, 1.f);
        }
        // The overhang is reset here, so a following line without badges does not inherit the
        // extra height. This step happens in each pass, which keeps measured and drawn heights
        // alike.
        panel.y += Next().height + std::exchange(overhang, 0);
        panel.cursorX = left;
    }

  private:
    Box Next() const { return GetCursorBox(panel, Main2_WeaponSlotBackground); }

    InfoPanelBuilder& panel;
    float left = 0;
    float overhang = 0;
};

// ---- Weapons ----

struct LoadedWeapon {
    // Both pointers lead into vectors owned by the unit and hold only while those stay unchanged,
    // so the list is built anew for each row.
    const RangeRing* ring;
    const MissileLoadEntry* load;
};

// Pairs each weapon ring with the load of the same missile type, in the order of the rings. A load
// without a ring does not appear, nor does a ring without a load or one whose missile is not
// available to the owner.
std::vector<LoadedWeapon> ListLoadedWeapons(const Unit& unit) {
    std::vector<LoadedWeapon> weapons;
    if (!unit.RangeDisplays) return weapons;
    for (const RangeRing& ring : unit.RangeDisplays->rings[WeaponRings]) {
        const auto load = std::ranges::find(unit.Missiles, ring.missile, &MissileLoadEntry::type);
        if (load != unit.Missiles.end() && IsMissileTypeAvailable(*load->type, unit.Owner))
            weapons.push_back({&ring, &*load});
    }
    return weapons;
}

bool CanFire(const Unit& unit, const MissileLoadEntry& load) {
    const bool mustSurface = unit.Type->UnitClass == SubwaterClass && !load.type->SubwaterLaunch;
    // Whether the missile is switched off or its ring hidden plays no part here; AddWeaponSlot
    // shows those by overlay and frame.
    return load.Count > 0 && !mustSurface && IsMissileTypeAllowed(*load.type);
}

int ExplainEmptiness(const Unit& unit, const MissileType& missile) {
    const int unitClass = unit.Type->UnitClass;
    const bool produced = IsProducedWeapon(missile, unit.Owner);
    if (unitClass == AirborneClass) return produced ? EmptyAircraftOfStockText : EmptyAircraftText;
    // Relies on the numeric order of the unit classes: whatever lies above SubwaterClass gets this
    // text, except airborne units, which have left already.
    if (unitClass > SubwaterClass) return EmptyForGoodText;
    if (!produced) return EmptyText;
    return unit.Type->CanAccessWeaponStockpile ? EmptyTillBuiltText : EmptyOfStockText;
}

// 0 for a bright one. A ban is told of anyway.
int ExplainDimness(const Unit& unit, const LoadedWeapon& weapon) {
    const MissileType& missile = *weapon.load->type;
    if (!IsMissileTypeAllowed(missile)) return 0;
    if (weapon.load->Count <= 0) return ExplainEmptiness(unit, missile);
    // An empty load and a ban are ruled out above, so the only reason left in CanFire is a
    // submarine whose missile has no underwater launch.
    if (!CanFire(unit, *weapon.load)) return SubmergedText;
    return weapon.ring->disabled ? RangeHiddenText : 0;
}

int GetWeaponFrame(const MissileType& missile, int owner, bool lit) {
    if (IsProducedWeapon(missile, owner))
        return lit ? Main2_NuclearWeaponSlotBackgroundHigh : Main2_NuclearWeaponSlotBackground;
    return lit ? Main2_WeaponSlotBackgroundHigh : Main2_WeaponSlotBackground;
}

const AtlasSprite* GetBanSign(const MissileType& missile) {
    return IsMissileTypeAllowed(missile) ? nullptr : Skin(Green_Disable_Sign);
}

// A slot that is lit unless the weapon is banned.
Box AddPlainWeaponSlot(SlotRow& row, const MissileType& missile, int owner) {
    const AtlasSprite* ban = GetBanSign(missile);
    return row.Add(ban ? Main2_DisabledWeaponSlotBackground : GetWeaponFrame(missile, owner, true),
                   GetIconForPlayer(missile, owner), ban);
}

void AddWeaponBadge(SlotRow& row, const Box& slot, const Unit& unit, const MissileType& missile, int count) {
    // Other units get a number only for produced weapons. A satellite with an unproduced missile
    // and a count of 0 shows a red 0, while a unit that is neither slave nor satellite shows none
    // for it.
    const bool runsOut = (unit.Type->Slave || unit.Type->UnitClass == SatelliteClass) && count < Endless;
    if (!missile.HideNumberOfMissiles && (runsOut || IsProducedWeapon(missile, unit.Owner)))
        row.AddBadge(slot, count, count < 1);
}

void AddWeaponSwitch(const InfoPanelBuilder& panel, const Box& slot, const MissileLoadEntry& load) {
    const Box lamp = SkinBox(Main2_WeaponOn, slot.x + Sx(2), slot.y + Sy(2), panel.scale);
    PutSprite(panel, Skin(load.Enabled ? Main2_WeaponOn : Main2_WeaponOff), lamp);
    if (!IsPointerOver(panel, slot)) return;
    // Set for the whole slot, so that a right click anywhere on it switches the missile.
    GetPanelHover().switchMissile = load.type;
    if (lamp.HasMouse()) {
        // Takes back the entry that AddWeaponSlot set just before, so a left click on the lamp
        // switches the missile without also toggling its range ring. AddWeaponSwitch must
        // therefore run after the hover part there.
        GetPanelHover().weaponEntry = InfoPanelHover::None;
        ShowShiftHint(UsageCounter::ShiftToMassSwitchMissile);
    } else if (IsHintShown(UsageCounter::RightClickSwitchMissileOnOff)) {
        WriteHint(MouseX() + Sx(16), MouseY() - Sy(36), SwitchHintText, Left);
    }
}

void AddWeaponSlot(const InfoPanelBuilder& panel, SlotRow& row, const LoadedWeapon& weapon) {
    const Unit& unit = *panel.unit;
    const MissileType& missile = *weapon.load->type;
    const int frame = CanFire(unit, *weapon.load) ? GetWeaponFrame(missile, unit.Owner, !weapon.ring->disabled)
                                                  : Main2_DisabledWeaponSlotBackground;
    const AtlasSprite* overlay = GetBanSign(missile);
    // The ban sign goes first; the sign for a switched-off missile appears only on an allowed one.
    if (!overlay && missile.Switchable && !weapon.load->Enabled) overlay = Skin(CES_Close_Sign);
    const Box slot = row.Add(frame, GetIconForPlayer(missile, unit.Owner), overlay);
    if (row.Hovers(slot)) {
        GetPanelHover().weaponEntry = weapon.ring->id;
        GetPanelHover().missileType = &missile;
        GetPanelHover().missileState = ExplainDimness(unit, weapon);
        if (IsHintShown(UsageCounter::RangeSwitch)) WriteHint(slot.CentreX(), slot.Bottom() + Sy(2), RangeHintText);
    }
    if (missile.Switchable) AddWeaponSwitch(panel, slot, *weapon.load);
    AddWeaponBadge(row, slot, unit, missile, weapon.load->Count);
}

// What the unit has room for, then what else it stores.
MissileList ListStoredWeapons(const Unit& unit) {
    MissileList stores;
    auto add = [&](const MissileLoadEntry& entry, int count) {
        if (IsProducedWeapon(*entry.type, unit.Owner) && IsMissileTypeAvailable(*entry.type, unit.Owner))
            AddMissilesToList(stores, entry.type, count);
    };
    // Room is entered with a count of 0, so a type the unit could store is listed even when it has
    // none of it.
    for (const MissileLoadEntry& room : unit.Type->CanStoreMissiles) add(room, 0);
    for (const MissileLoadEntry& stored : unit.StoredMissiles) add(stored, stored.Count);
    return stores;
}

// ---- Radars ----

Box AddRadarSlot(SlotRow& row, const RadarType& radar, const UnitType& bearer, int owner, bool lit, bool blind) {
    const Box slot = row.Add(lit ? Main2_WeaponSlotBackgroundHigh : Main2_WeaponSlotBackground,
                             GetIconForPlayer(radar, owner), blind ? Skin(Green_Disable_Sign) : nullptr);
    // The badge carries the radar's range for this bearer and owner, rounded to the nearest whole
    // number: 149.6 shows as 150.
    row.AddBadge(slot, int(std::lround(GetProjectedValue(radar, RangeProperty, &bearer, owner))), false);
    return slot;
}

}  // namespace

bool IsRadarListed(const RadarType& radar, int owner) {
    return radar.shown && (!radar.Tech || IsTechnologyResearched(*radar.Tech, owner));
}

// The cost is the projected one for this owner, so the same missile can count as produced for one
// player and not for another. Frames, badges and the list of stores all depend on this answer.
bool IsProducedWeapon(const MissileType& missile, int owner) {
    return GetProjectedValue(missile, ProductionCostProperty, owner) > 0;
}

void AddWeaponRow(InfoPanelBuilder& panel, bool force) {
    const std::vector<LoadedWeapon> weapons = ListLoadedWeapons(*panel.unit);
    // Written before the early return, so a unit without weapons records 0 too.
    panel.weaponCount = int(weapons.size());
    if (weapons.empty() && !force) return;
    SlotRow row(panel, Main2_WeaponWeaponIcon);
    for (size_t i = 0; i < weapons.size(); i++) {
        // The line is closed before the sixth weapon and not after the fifth: seven weapons give
        // lines of five and two, and exactly five leave no empty second line.
        if (i > 0 && i % SlotsInALine == 0) {
            row.EndLine();
            panel.y += Sy(3);
        }
        AddWeaponSlot(panel, row, weapons[i]);
    }
    row.EndLine();
}

void AddRadarRow(InfoPanelBuilder& panel, bool force) {
    const Unit& unit = *panel.unit;
    std::vector<const RangeRing*> rings;
    if (unit.RangeDisplays)
        for (const RangeRing& ring : unit.RangeDisplays->rings[RadarRings])
            if (ring.radar && IsRadarListed(*ring.radar, unit.Owner)) rings.push_back(&ring);
    panel.radarCount = int(rings.size());
    if (rings.empty() && !force) return;

    // One delay entry for the sensors puts the disable sign on all radars of the row; their rings
    // still decide which are lit.
    const bool warmingUp = FindDelayEntry(unit, WeaponDelay::SensorsKey, 1);
    SlotRow row(panel, Main2_WeaponRadarIcon);
    for (const RangeRing* ring : rings) {
        const Box slot = AddRadarSlot(row, *ring->radar, *unit.Type, unit.Owner, !ring->disabled, warmingUp);
        if (!row.Hovers(slot)) continue;
        GetPanelHover().radarType = ring->radar;
        GetPanelHover().radarEntry = ring->id;
        DrawUsageHint(slot.CentreX(), slot.y);
    }
    row.EndLine();
}

void AddRadarsOfType(InfoPanelBuilder& panel, const UnitType& type) {
    const int owner = panel.unit->Owner;
    const RadarReferenceList* radars = SelectRadarEntryForPlayer(type, owner);
    auto isListed = [&](const RadarReference& reference) { return IsRadarListed(*reference.radar, owner); };
    // Has to be settled before the row is made, since EndLine would move the panel down by a line
    // even without a slot.
    if (!radars || std::ranges::none_of(*radars, isListed)) return;
    SlotRow row(panel);
    for (const RadarReference& reference : *radars)
        if (isListed(reference)) AddRadarSlot(row, *reference.radar, type, owner, true, false);
    row.EndLine();
}

void AddStoredMissilesRow(InfoPanelBuilder& panel) {
    const Unit& unit = *panel.unit;
    if (unit.Type->CanAccessWeaponStockpile) return;
    const MissileList stores = ListStoredWeapons(unit);
    panel.storedCount = int(stores.size());
    if (stores.empty()) return;
    SlotRow row(panel, Main2_WeaponStockpileIcon);
    for (const MissileLoadEntry& store : stores) {
        const Box slot = AddPlainWeaponSlot(row, *store.type, unit.Owner);
        if (row.Hovers(slot)) GetPanelHover().missileType = store.type;
        AddWeaponBadge(row, slot, unit, *store.type, store.Count);
    }
    row.EndLine();
}

void AddLoadedMissileRow(InfoPanelBuilder& panel) {
    const Unit& unit = *panel.unit;
    const std::vector<LoadedWeapon> weapons = ListLoadedWeapons(unit);
    if (weapons.empty()) return;
    AddGap(panel, 0.5f);
    SlotRow row(panel);
    for (const auto& [ring, load] : weapons) {
        const MissileType& missile = *load->type;
        // A produced weapon stays lit here even when its ring is hidden.
        const bool lit = !ring->disabled || IsProducedWeapon(missile, unit.Owner);
        // Only the detailed panel tells of weapons that cannot fire, of bans and of counts.
        // Otherwise an empty load looks like a full one.
        const int frame = panel.detail && !CanFire(unit, *load) ? Main2_DisabledWeaponSlotBackground
                                                                : GetWeaponFrame(missile, unit.Owner, lit);
        const Box slot =
            row.Add(frame, GetIconForPlayer(missile, unit.Owner), panel.detail ? GetBanSign(missile) : nullptr);
        if (panel.detail) AddWeaponBadge(row, slot, unit, missile, load->Count);
    }
    row.EndLine();
}

void AddMissileList(InfoPanelBuilder& panel, const MissileList& missiles, const UnitType& carrier, bool withNames) {
    const int owner = panel.unit->Owner;
    const float left = panel.cursorX;
    SlotRow row(panel);
    for (const MissileLoadEntry& entry : missiles) {
        const MissileType& missile = *entry.type;
        if (missile.Hidden || !IsMissileTypeAvailable(missile, owner)) continue;
        const Box slot = AddPlainWeaponSlot(row, missile, owner);
        const bool counted = IsProducedWeapon(missile, owner) || !carrier.CanAccessWeaponStockpile;
        // A single missile gets no number, so badges run from 2 to 9999.
        if (counted && !missile.HideNumberOfMissiles && entry.Count > 1 && entry.Count < Endless)
            row.AddBadge(slot, entry.Count, false);
        if (!withNames) continue;
        const float nameX = left + 1.175f * slot.width;
        PutText(panel, panel.x + nameX, slot.CentreY() - GetRowUnit(panel) / 2, NameOf(missile), InfoLabelColour);
        WidenPanel(panel, nameX + MeasurePanelText(panel, NameOf(missile)));
        // With names each missile has a line of its own, so the step to the right made by Add is
        // undone and panel.y moves on instead.
        panel.cursorX = left;
        panel.y += WeaponSlotPitch * slot.height;
    }
    // With names the loop has already moved past the last line, and EndLine would add another one.
    if (!withNames) row.EndLine();
}
