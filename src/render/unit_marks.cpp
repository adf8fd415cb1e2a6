/*
 * Draws the marks that belong to a unit on the map: rings, discs, selection brackets, icons,
 * signals, darts and counts of guests. DrawLabelMarks is the way in for those around a label: it
 * gives units of other owners the darts, and the local player's own the order icon, signals and
 * counts. What a signal shows is chosen apart from its drawing, with NoSignal for nothing. Sizes
 * and places derive from the unit's box on the screen, so the marks grow and shrink with it.
 */
#include "render/unit_marks.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "graph/batch2d.h"
#include "graph/display.h"
#include "graph/fonts.h"
#include "graph/movie.h"
#include "graph/picture_pairs.h"
#include "graph/text.h"
#include "hud/hud.h"
#include "render/pulse.h"
#include "render/unit_display.h"
#include "rules/missiles/missile_type.h"
#include "rules/units/pictures.h"
#include "seams/plans.h"
#include "state/relations.h"
#include "state/units/unit_class.h"
#include "ui/hud_skin.h"
#include "units/combat/weapon_choice.h"
#include "units/hosting/hosting.h"
#include "units/hosting/unit_stock.h"
#include "units/unit_queries.h"
#include "warplan/unit_plan_state.h"

namespace {

constexpr int NoSignal = -1;

void DrawHighlightRing(const Unit& unit, const Color& color) {
    if (!IsOnScreen(unit)) return;
    int unitClass = unit.Type->UnitClass;
    // Ships and aircraft get a smaller ring: a box 100 high gives 40, for them about 30.
    bool slim = IsShipClass(unitClass) || unitClass == AirborneClass;
    Box box = BoxInView(unit);
    BatchSoftRing(box.Centre().x, box.Centre().y, unit.DrawState.lift, 0.4f * box.height / (slim ? 1.35f : 1), color,
                  3 * UIScale.x);
}

// In the right third of the box.
void DrawCornerIcon(const AtlasSprite* icon, const Box& box, float left) {
    float natural = icon && icon->image ? GetSpriteNaturalWidth(icon) : 0, width = box.width / 3;
    // A natural width of 0 stands for no picture and would also be a division by zero. The height
    // keeps the proportions: 60 by 40 in a box 90 wide becomes 30 by 20.
    if (natural > 0) BatchSpriteQuad(icon, left, box.y, 0, width, width * GetSpriteNaturalHeight(icon) / natural);
}

void DrawStateIcon(const Unit& unit, const Box& box) {
    AtlasSprite icon{unit.Type->StateIcon};
    if (IsDetected(unit)) DrawCornerIcon(&icon, box, box.Right() - box.width / 3);
}

void DrawOrderIcon(const Unit& unit, const Box& box) {
    if (unit.CurrentOrder.empty()) return;
    const UnitOrder& order = unit.CurrentOrder.front();
    AtlasSprite change{order.kind == otStateUp ? unit.Type->ToHighStateIcon : unit.Type->ToLowStateIcon};
    // One third further left than the state icon, so both fit: in a box from 0 to 90 this one
    // takes 30 to 60 and the other 60 to 90.
    float left = box.Right() - 2 * box.width / 3;
    // With compl_ at zero or below, an attack or wait order shows nothing.
    if ((order.kind == otAttack || order.kind == otWait) && order.compl_ > 0)
        DrawCornerIcon(SkinSpriteTable[Signal_Waiting], box, left);
    else if (order.kind == otStateUp || order.kind == otStateDown)
        DrawCornerIcon(&change, box, left);
}

struct Signal {
    int element = NoSignal;
    bool pulses = false;
};

// The first case that applies wins. While a unit of a Slave type is being placed, hosts answer
// whether they can take it, and that hides even a siege.
Signal ChooseSignal(const Unit& unit, bool planShown) {
    const Unit* placed = GetPlacementUnit();
    if (placed && placed->Type->Slave && unit.Type->HostingSlotCount > 0)
        return {CanHostUnitType(unit, *placed->Type, false, false) ? Signal_Green : Signal_Red, true};
    if (unit.BesiegedSince >= 0) return {Signal_ExclamationSign, true};
    if (HasOrderOfKind(unit, otSelfDestruct)) return {Info_DeleteUnitIcon, true};
    if (unit.Type->ShowDisabledOnDeploymentMarker &&
        std::ranges::count(unit.Delays, WeaponDelay::Activation, &WeaponDelay::O))
        return {Signal_YellowDisabled, true};
    int32_t text = 0;
    bool ready = !HasOrderOfKind(unit, otAttack) && HasUsableWeapon(unit, true) && !FindSpentDefence(unit);
    // Units without weapons of their own are judged by what they host. The hint's text isn't used
    // here, only its element.
    int element = ready                              ? int(Signal_TranspGreen)
                  : unit.Type->WeaponConfigs.empty() ? GetHostedWeaponWarning(unit)
                                                     : GetStatusHint(unit, text);
    if (element != Signal_TranspGreen) return {element, false};
    // With a plan open the pulsing ready mark is left out; ChooseSecondSignal then shows the
    // plan's own mark.
    return planShown ? Signal{} : Signal{element, true};
}

// Of the plan, or of a unit that doesn't look after itself.
int ChooseSecondSignal(const Unit& unit, const ShownPlan* plan) {
    // One bit for each plan slot: at slot 2 a value of 4 gives red and a value of 3 green.
    if (plan && plan->Uses(unit)) return unit.ExcludedFromStrikePlan >> plan->slot & 1 ? Signal_Red : Signal_Green;
    bool passiveHost = unit.Type->HostingSlotCount > 0 && !(unit.AutoFlags & AutoEngage);
    return passiveHost || unit.State & (WaitsForGuests | WaitsForMissiles) ? int(Signal_YellowWarning) : NoSignal;
}

// On the left rim, where they leave the unit to be seen.
void DrawSignals(const Unit& unit, const Box& box, const ShownPlan* plan) {
    const float size = std::min(float(GetSpriteWidth(SkinSpriteTable[Signal_TranspGreen])), 0.4f * box.width);
    const float left = box.x - 0.15f * size;
    Signal first = ChooseSignal(unit, plan && plan->slot >= 0);
    // The element can come from other functions, so it is checked before it serves as an index;
    // this also sorts out NoSignal.
    if (first.element >= 0 && first.element < SkinElementCount) {
        // Squaring keeps the mark dim for longer: 0.5 becomes 0.25.
        float pulse = first.pulses ? QuickPulse(120) * QuickPulse(120) : 1;
        BatchSpriteSizedTinted(SkinSpriteTable[first.element], left, box.y, size, size,
                               ScaledColor(PaletteWhite, pulse));
    }
    // Keeps its place one size lower, even when there is no first signal.
    if (int second = ChooseSecondSignal(unit, plan); second != NoSignal)
        BatchSpriteSized(SkinSpriteTable[second], left, box.y + size, size, size);
}

bool IsWithinCheckedReach(const Unit& unit) {
    // A negative CheckedIndex has no bit. The mask keeps the shift below 32, so index 33 reads the
    // same bit as index 1.
    for (const TargetingCheck& check : unit.Type->CheckTargeting)
        for (const MissileLoadEntry& weapon : check.Weapons)
            if (weapon.type->CheckedIndex >= 0 &&
                uint32_t(unit.InRangeBitscale) >> (weapon.type->CheckedIndex & 31) & 1)
                return true;
    return false;
}

// Around an enemy that weapons of the player's side can reach; red when it is seen well enough to be hit.
void DrawReachDarts(const Unit& unit, const Box& box) {
    // The test for a player comes first because LocalPlayer is an index into Visibility below.
    if (LocalPlayer < 0 || !IsWithinCheckedReach(unit) || !IsDetected(unit) ||
        !IsNotAlliedWith(LocalPlayer, unit.Owner))
        return;
    bool locked = unit.Visibility[size_t(LocalPlayer)].precise & 1;
    float size = (box.width + box.height) / 2, turn = locked ? 0 : Phase(180) * Pi;
    // For a size of 100, locked darts move between 6.25 at pulse 0 and 25 at pulse 1; the others
    // circle at 25.
    float distance = (locked ? SlowPulse(180) * 0.375f + 0.125f : 0.5f) * size * 0.5f;
    const Color color = locked ? PaletteRed : Rgb(149, 149, 149);
    for (int i = 0; i < 4; i++) {
        // Counted clockwise from the top, so without a turn the first dart stands at the upper
        // right.
        float angle = Pi / 4 + float(i) * Pi / 2 + turn, sine = std::sin(angle), cosine = std::cos(angle);
        BatchDart(box.Centre().x + sine * distance, box.Centre().y - cosine * distance, 0, 0.1f * box.width,
                  0.05f * box.width, sine, cosine, color);
    }
}

void DrawHostedTypeCounts(const Unit& unit, const Box& box) {
    constexpr size_t MostTypes = 5;
    constexpr int LargestSize = 6;
    if (unit.Hosted.empty() || !unit.Type->HostsReportedType) return;
    // Set before the first measuring, since heights and widths below depend on the face.
    FontFaceScope face(FontCondensed);
    if (box.height <= float(GetFontLineHeight(0))) return;
    // The largest size whose line fits into a quarter of the box; 0 is taken even if it doesn't
    // fit.
    int size = 0;
    while (size < LargestSize && float(GetFontLineHeight(size + 1)) <= box.height / 4) size++;
    std::vector<HostedTypeCount> guests = CollectReportedHostedTypes(unit, MostTypes);
    const float line = std::max(float(GetFontLineHeight(size)), box.height / 4), gap = 4 * UIScale.x;
    // Five guests in a box 100 wide get pictures of at most 17. The 1 avoids a division by zero
    // when no type is reported.
    const float width = std::min(line, 0.85f * box.width / float(std::max<size_t>(guests.size(), 1)));
    // Each guest adds a gap, but the last needs none after it.
    float length = -gap;
    for (const HostedTypeCount& guest : guests)
        length += width + float(GetTextWidth(std::to_string(guest.count), size)) + gap;
    // A row that is longer than the box reaches out on both sides alike, not over a name on the right.
    float x = std::min(box.x + 0.05f * box.width, std::round(box.Centre().x - length / 2)), y = box.Bottom() - line;
    for (const HostedTypeCount& guest : guests) {
        const Movie* movie = GetAbstractMovieForPlayer(*guest.type, unit.Owner);
        BatchSpriteSized(GetMovieFrameForSize(movie, 0, width), x, y + (line - width) / 2, width, width);
        std::string count = std::to_string(guest.count);
        QueueOutlinedTextColored(x + width, y, count, PaletteSand, PaletteBlack, size);
        // The same step as in the sum above; if they differ, the row is no longer centred.
        x += width + float(GetTextWidth(count, size)) + gap;
    }
}

}  // namespace

// Because types is used while slot is initialised, it has to be declared before slot in the class.
ShownPlan::ShownPlan() : slot(MarkOpenPlanAttackerTypes(*types.Get())) {}

void DrawSelectionRing(Unit& unit) { DrawHighlightRing(unit, Rgb(31, 174, 246, 32)); }
void DrawTargetRing(Unit& unit) { DrawHighlightRing(unit, Rgb(200, 0, 0, 32)); }

void DrawSelectionBrackets(const Box& box, bool secondary) {
    AtlasSprite* const* corners = SkinSpriteTable + (secondary ? SelectionAlt_Top_Left : Selection_Top_Left);
    // The main brackets pulse but keep at least 0.15 of their brightness at pulse 0; secondary
    // ones stay at a steady 0.4.
    Color tint = ScaledColor(PaletteWhite, secondary ? 0.4f : QuickPulse(320) * 0.85f + 0.15f);
    float reference = float(SkinOffsetTable[Selection_Top_Left].x) * UIScale.x;
    // Brackets shrink with a narrow box: a reference of 40 and a box of 20 give half size.
    float scale = reference > box.width ? box.width / reference : 1;
    float width = float(GetSpriteWidth(corners[0])) * scale, height = float(GetSpriteHeight(corners[0])) * scale;
    // Bit 0 means right and bit 1 means bottom, so the skin's elements must follow as top left,
    // top right, bottom left, bottom right.
    for (int i = 0; i < 4; i++)
        BatchSpriteSizedTinted(corners[i], i & 1 ? box.Right() - width : box.x, i & 2 ? box.Bottom() - height : box.y,
                               width, height, tint);
}

void AddMarkerDisc(PicturePairs& discs, const Unit& unit, float strength, const Color& color) {
    if (!IsOnScreen(unit)) return;
    const Box box = BoxInView(unit);
    // A square as wide as the box, centred on its height. The unit's own colour takes over the
    // alpha of the other, so both fade together.
    discs.Add(box.x, box.Centre().y - box.width / 2, unit.DrawState.lift, box.width, box.width,
              ScaledColor(color, strength), ScaledColor(GetDrawColor(unit), color.a * strength));
}

void DrawLabelMarks(const Unit& unit, const Box& box, const ShownPlan* plan) {
    if (!box.OverlapsScreen()) return;
    DrawStateIcon(unit, box);
    // Units of other owners end here, so their orders, signals and guests stay undrawn.
    if (unit.Owner != LocalPlayer) return DrawReachDarts(unit, box);
    if (unit.MissileType || unit.City) return;
    DrawOrderIcon(unit, box);
    DrawSignals(unit, box, plan);
    DrawHostedTypeCounts(unit, box);
}
