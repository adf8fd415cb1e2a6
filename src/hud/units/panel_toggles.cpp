/*
 * Draws the buttons at the panel of the selected unit and turns clicks on them into armed commands
 * or immediate actions. Drawing has to come first: it leaves the button under the mouse in
 * strip.hovered, which the tooltip and the click handler read without testing the mouse
 * themselves. The strip's commands decide whether a button is blank, locked or free, its open and
 * held flags whether it looks armed. A click changes the open flags and leaves the held ones
 * alone.
 */
#include "hud/units/panel_toggles.h"

#include <iterator>

#include "core/usage_counters.h"
#include "graph/fonts.h"
#include "graph/sound.h"
#include "hud/hud_drawing.h"
#include "menus/tutorial/tutorial.h"
#include "ui/cursors.h"
#include "ui/skin_frame.h"

using namespace hudkit;

namespace {

constexpr Color DisabledColour = Rgb(94, 115, 123);
constexpr Color LockedIconTint{0.3f, 0.3f, 0.3f, 0.3f};
constexpr int NoSound = -1;

// By button.
constexpr int HintTexts[StateUpButton] = {2801, 2802, 2803, 2804, 2805, 2806, 2807, 2959};
// NoSound leaves the choice to the command's own sound, as for the launch buttons 3 to 7. The
// length comes from the list, so the assertion below fails when a button is added without an
// entry.
constexpr int OpeningSounds[] = {9, 10, 11, NoSound, NoSound, NoSound, NoSound, NoSound, 18, 19, 16, 17, 20, NoSound};
static_assert(std::size(OpeningSounds) == PanelButtonCount);

// A skin gives the columns their places. In the game's own the first two stand in one line, so none of six is free.
struct SquarePlace {
    PanelButton button;
    int column, row;
};
// Needs an entry for each button from StateUpButton on; one left out would be neither drawn nor
// hovered.
constexpr SquarePlace SquarePlaces[] = {{StopButton, 0, 0},    {RecallButton, 2, 0},   {FillHostedButton, 1, 1},
                                        {StateUpButton, 2, 1}, {ResupplyButton, 1, 2}, {StateDownButton, 2, 2}};

// True for a command in its default state, so a button that was given nothing is not painted.
bool IsBlank(const PanelCommand& command) { return command.locked && command.label.empty() && !command.icon; }

void DrawIcon(const PanelCommand& command, const Box& around) {
    const float side = SkinWidth(Main2_IconMove);
    PaintFitted(command.icon, around.Resized(side, side), command.locked ? LockedIconTint : Color{});
}

void DrawWideButton(const HudPanelToggles& strip, int button, const Box& box) {
    const PanelCommand& command = strip.commands[button];
    if (IsBlank(command)) return;
    const bool armed = strip.IsArmed(button), hovered = strip.hovered == button;
    // Locked wins over armed, and armed over hovered; the mouse changes the colour of the text but
    // not the bar.
    const int bar = command.locked ? Main2_Button_Disabled_Left
                    : armed        ? Main2_Button_Selected_Left
                                   : Main2_Button_Left;
    const Color color = command.locked ? DisabledColour : armed ? PaletteTitle : hovered ? PaletteHovered : PaletteText;
    // The icon gets an area twice this offset wide, which puts the area's middle at the offset.
    // With an offset of 20 the area is 40 wide and the label starts at 40.
    const float iconX = OffsetX(Main2_IconAttack);
    BatchThreeSlice(bar, box.x, box.y, box.width);
    DrawIcon(command, {box.x, box.y, 2 * iconX, box.height});
    FontFaceScope face(FontCondensed);
    Write(box.x + 2 * iconX, box.CentreY() - LineHeight(2) / 2, command.label, 2, color);
}

void DrawSquareButton(const HudPanelToggles& strip, int button, const Box& box) {
    const PanelCommand& command = strip.commands[button];
    if (IsBlank(command)) return;
    Paint(command.locked          ? Main2_Button_Square_Disabled
          : strip.IsArmed(button) ? Main2_Button_Square_Selected
                                  : Main2_Button_Square,
          box);
    DrawIcon(command, box);
}

void DrawSquareLabel(const PanelCommand& command, int button, const Box& box) {
    const Color color = command.locked ? PaletteDim : PaletteTitle;
    if (command.label.empty()) return;
    FinishLayer();
    if (button == StateUpButton || button == StateDownButton) {
        Write(box.Right() + Sx(12), box.CentreY() - LineHeight(4) / 2, command.label, 4, color);
        return;
    }
    // The top of the label. With the button at 500, a gap of 10 and a label 20 high it is 470. A
    // description 32 high in lines of 16 lifts it by 40 to 430, so the description runs from 450
    // to 482, between label and button.
    float y = box.y - OffsetY(Offset_Info_ButtonSpace) - LineHeight(4);
    if (!command.description.empty()) {
        // The spare hundredth keeps a text that fits in one line from being wrapped by rounding.
        const float width = 1.01f * std::min(TextWidth(command.description, 2), ScreenWidth());
        y -= WrappedHeight(width, command.description, 2) + LineHeight(2) / 2;
        WriteWrapped(std::max(box.CentreX() - width / 2, 0.f), y + LineHeight(4), width, command.description, 2,
                     PaletteSand, Centre);
    }
    Write(box.CentreX(), y, command.label, 4, color, Centre);
}

}  // namespace

// Must run before a click is handled, since it starts by forgetting the old hovered button.
// Without allowHover none is found, and clicks pass the strip by.
void DrawUnitPanelToggles(HudPanelToggles& strip, float x, float y, float width, bool allowHover) {
    strip.hovered = -1;
    Box boxes[PanelButtonCount];
    for (int button = MoveButton; button <= FollowButton; button++) {
        // The sum is rounded, not the step, so errors don't add up: steps of 30.4 from 0 give 0,
        // 30 and 61.
        boxes[button] = {x + OffsetX(Main2_Button_Left),
                         std::round(y + OffsetY(Main2_Button_Left) + OffsetY(Main2_IconMove) * float(button)),
                         OffsetX(Main2_Button_Center) + width - OffsetX(Main2_WindowBottom_Right),
                         SkinHeight(Main2_Button_Center)};
        if (allowHover && boxes[button].HasMouse()) strip.hovered = button;
        DrawWideButton(strip, button, boxes[button]);
    }

    const float left = x + width + OffsetX(Main2_Button48_Left), top = y + OffsetY(Main2_Button48_Left);
    const float middleX = left + OffsetX(Main2_IconCancelOrders), middleY = top + OffsetY(Main2_IconCancelOrders);
    // Each offset counts from the column before: from 100, offsets of 50 and 48 give 100, 150 and
    // 198.
    const float columns[] = {left, middleX, middleX + OffsetX(Main2_IconAddAircraft)};
    const float rows[] = {top - Sy(8), middleY, middleY + OffsetY(Main2_IconAddAircraft)};
    for (const auto& [button, column, row] : SquarePlaces) {
        boxes[button] = SkinBox(Main2_Button_Square, columns[column], rows[row]);
        if (allowHover && boxes[button].HasMouse()) strip.hovered = button;
        DrawSquareButton(strip, button, boxes[button]);
    }

    // Labels and hints wait until the buttons are painted, so that no button of the strip is
    // painted over them.
    if (strip.hovered < 0) return;
    const Box& hovered = boxes[strip.hovered];
    if (strip.hovered >= StateUpButton)
        DrawSquareLabel(strip.commands[strip.hovered], strip.hovered, hovered);
    else
        DrawUnitPanelToggleTooltip(strip, hovered.x, hovered.Bottom() - LineHeight(0), hovered.width);
}

void DrawUnitPanelToggleTooltip(const HudPanelToggles& strip, float x, float y, float width) {
    const int button = strip.hovered;
    if (button < 0 || button >= StateUpButton || strip.IsLocked(button)) return;
    // The counters from Move on must keep the order of the buttons: FollowButton, 2, reads the
    // counter two after Move and shows text 2803.
    if (IsHintShown(UsageCounter(int(UsageCounter::Move) + button)))
        WriteHint(x + width / 2, y + LineHeight(0) / 2, HintTexts[button]);
}

// Reports true even without a click or when the tutorial forbids it, so the caller knows that the
// mouse belongs to the strip.
bool HandleUnitPanelToggleClick(HudPanelToggles& strip, bool click) {
    const int button = strip.hovered;
    if (button < 0) return false;
    if (!click || !CheckTutorialControlAllowed(TutorialControl::Shifter)) return true;

    const PanelCommand& command = strip.commands[button];
    // Clears all open flags and keeps the old one of this button. With attack open, a click on
    // move disarms attack and arms move; a second click on move finds it open and just disarms it.
    const bool wasOpen = std::exchange(strip.open, {})[button];
    if (command.locked || wasOpen) {
        Play(command.locked ? RefusedSound : DisarmSound);
        if (command.locked) RefuseClick(command.refusal);
        return true;
    }
    const int sound = OpeningSounds[button] != NoSound ? OpeningSounds[button] : command.sound;
    if (sound != NoSound) PlaySoundEffect(sound, true, true);
    // An action runs at once and leaves nothing open; without one the button stays armed.
    if (command.action)
        command.action();
    else
        strip.open[button] = true;
    return true;
}
