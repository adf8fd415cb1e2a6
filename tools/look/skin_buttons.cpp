/*
 * Builds the pictures of the buttons. Button turns a state into the style of a plate, MakeButton
 * draws that plate on a canvas of its own, and PutRow cuts such a canvas into left, middle and
 * right pieces. DrawButtons puts the results in the sheet, adds icons where they are needed and
 * lets other elements share finished buttons through Same, which works only after the Put it
 * copies from.
 */
#include "palette.h"
#include "plate.h"
#include "skin.h"

// Buttons: a body 72 high with a margin of 2 for its dark line. Rows take their caps from both ends of one button.

enum class State { Idle, Hovered, Pressed, Disabled, Selected, Glass };

// The two numbers are the canvas rows where the glass gradient starts and ends, so they must match
// the place where the plate is drawn. The values set first hold for each state whose case does not
// replace them: Selected, for one, keeps the cut line.
static Plate Button(State state, double top, double bottom) {
    Plate plate;
    plate.cut = 14;
    plate.ink = 2;
    plate.cutLine = kHovered;
    plate.highlight = 0.14;
    auto fill = [&](unsigned from, unsigned to, double alpha = 1) {
        plate.glass = Downwards(top, Hex(from, alpha), bottom, Hex(to, alpha));
    };
    switch (state) {
        case State::Idle:
            fill(0x213742, 0x14232C);
            plate.line = Plain(Faded(kFrame, 0.75));
            plate.cutLine = Faded(kText, 0.95);
            break;
        case State::Hovered:
            fill(0x3A667C, 0x25475A);
            plate.line = Plain(kCold);
            plate.lamp = kHovered;
            plate.highlight = 0.2;
            break;
        // Sunk instead of raised: darker above than below, the other way round from Idle, with a
        // shadow inside and no highlight.
        case State::Pressed:
            fill(0x0B161C, 0x13242D);
            plate.line = Plain(Faded(kCold, 0.8));
            plate.lamp = Faded(kHovered, 0.6);
            plate.innerShadow = 12;
            plate.highlight = 0;
            break;
        // One colour at both ends of the gradient, and neither dark line nor highlight, so the
        // button looks flat.
        case State::Disabled:
            fill(0x10191F, 0x10191F, 0.6);
            plate.line = Plain(Faded(kFrame, 0.28));
            plate.cutLine = Faded(kFrame, 0.2);
            plate.ink = plate.highlight = 0;
            break;
        case State::Selected:
            fill(0x2F5064, 0x1F3C4C);
            plate.line = Plain(kCold);
            plate.lamp = kSand;
            plate.highlight = 0.2;
            break;
        case State::Glass:
            fill(0x0B141A, 0x0B141A, 0.5);
            plate.line = Plain(Faded(kFrame, 0.42));
            plate.cutLine = Faded(kFrame, 0.75);
            plate.ink = plate.highlight = 0;
            break;
    }
    return plate;
}

// Sizes include the margin on both sides: a height of 76 gives a plate of 72, with its gradient
// from 2 to 74.
static Canvas MakeButton(State state, double width, double height) {
    Canvas canvas(width, height);
    Draw(canvas, 2, 2, width - 4, height - 4, Button(state, 2, height - 2));
    return canvas;
}

// Margin and cut reach 2 + 14 = 16, inside the caps of 20, so only the plain 24 in the middle are
// stretched. The three elements must follow one another in SkinElement.
static void PutRow(Sheet& sheet, SkinElement first, State state, double height = 76) {
    sheet.PutThree(first, MakeButton(state, 20 + 24 + 20, height), 20, 20);
}

void DrawButtons(Sheet& sheet, const Icons& icons) {
    PutRow(sheet, Main2_Button_Left, State::Idle);
    PutRow(sheet, Main2_Button_Selected_Left, State::Selected);
    PutRow(sheet, Main2_Button_Disabled_Left, State::Disabled);
    sheet.Put(Main2_Button_Square, MakeButton(State::Idle, 76, 76));
    sheet.Put(Main2_Button_Square_Selected, MakeButton(State::Selected, 76, 76));
    sheet.Put(Main2_Button_Square_Disabled, MakeButton(State::Disabled, 76, 76));
    // 52 with both margins, so the body is 48 high.
    PutRow(sheet, Main2_Button48_Left, State::Idle, 52);
    PutRow(sheet, Main2_Button48_Disabled_Left, State::Disabled, 52);

    // Takes three entries at once: left cap, middle and right cap.
    sheet.Same(Message_Button_Left, Main2_Button_Left, 3);
    PutRow(sheet, Message_Button_Blue_Left, State::Hovered);
    PutRow(sheet, Message_Button_Selected_Left, State::Pressed);

    sheet.Same(Info_ButtonFrame, Main2_Button_Square);
    sheet.Same(Info_ButtonFrame_Left, Main2_Button_Left, 3);
    sheet.Same(Info_ButtonFramePressed, Main2_Button_Square_Selected);
    sheet.Same(Info_ButtonFramePressed_Left, Main2_Button_Selected_Left, 3);
    sheet.Same(Info_DisabledButtonFrame, Main2_Button_Square_Disabled);
    sheet.Put(Info_SmallButtonFrame, MakeButton(State::Idle, 52, 52));
    sheet.Put(Info_SmallButtonFramePressed, MakeButton(State::Selected, 52, 52));
    sheet.Put(Info_SmallDisabledButtonFrame, MakeButton(State::Disabled, 52, 52));

    // The main menu: buttons are only glass until the pointer comes.
    sheet.Put(Start_Button, MakeButton(State::Glass, 640, 96));
    sheet.Put(Start_Button_Highlighted, MakeButton(State::Hovered, 640, 96));
    sheet.Put(Start_Button_Disabled, MakeButton(State::Disabled, 640, 96));
    sheet.Same(Start_Button_Disabled_New, Start_Button_Disabled);
    sheet.Put(Start_Button_Disabled_Green, MakeButton(State::Selected, 640, 96));
    sheet.Put(Start_Button_Small, MakeButton(State::Idle, 248, 60));
    sheet.Put(Start_Button_Small_Highlighted, MakeButton(State::Hovered, 248, 60));

    // The journal's buttons.
    sheet.PutThree(Journal_CloseAndContinue_Button_Left, MakeButton(State::Idle, 64, 96), 20, 20);
    sheet.PutThree(Journal_CloseAndContinue_Button_Selected_Left, MakeButton(State::Hovered, 64, 96), 20, 20);
    sheet.Put(Journal_CloseAndContinue_Button, MakeButton(State::Idle, 360, 96));
    sheet.Put(Journal_CloseAndContinue_Button_Selected, MakeButton(State::Hovered, 360, 96));
    // Centres the icon on the button: size 76 and icon 44 leave (76 - 44) / 2 = 16 on each side.
    auto with = [&](State state, double size, const char* icon, double iconSize, Ink ink) {
        Canvas canvas = MakeButton(state, size, size);
        icons.Draw(canvas, icon, (size - iconSize) / 2, (size - iconSize) / 2, iconSize, ink);
        return canvas;
    };
    sheet.Put(Journal_Open_Button, with(State::Idle, 76, "message", 44, kText));
    sheet.Put(Journal_Open_Button_Selected, with(State::Hovered, 76, "message", 44, kHovered));
    sheet.Put(Journal_Close_Button, with(State::Idle, 52, "cross", 32, kText));
    sheet.Put(Journal_Close_Button_Selected, with(State::Hovered, 52, "cross", 32, kHovered));
    sheet.Put(Main2_Journal_Icon, with(State::Idle, 72, "journal", 44, kText));

    // The bar of map modes. The chosen button wears the sand lamp.
    sheet.Put(MiniMenu2_Button, MakeButton(State::Selected, 84, 84));
    sheet.Put(MiniMenu2_Button_Selected, MakeButton(State::Idle, 84, 84));
    const struct {
        SkinElement lit;
        const char* icon;
    } modes[] = {{MiniMenu2_Icon_Diplomacy, "diplomacy"},
                 {MiniMenu2_Icon_Filter, "filter"},
                 {MiniMenu2_Icon_Ownership, "ownership"},
                 {MiniMenu2_Icon_Radars, "radar_cover"},
                 {MiniMenu2_Icon_GlobeView, "globe"}};
    // In step with the table above: the same index takes the same icon in both.
    const SkinElement old[] = {Main_Button_Diplomacy, Main_Button_Splitter, Main_Button_Territory, Main_Button_Radar,
                               Main_Button_Globe};
    for (int i = 0; i < 5; i++) {
        Canvas lit(52, 52), idle(52, 52);
        icons.Draw(lit, modes[i].icon, 2, 2, 48, kTitle);
        icons.Draw(idle, modes[i].icon, 2, 2, 48, kText);
        sheet.Put(modes[i].lit, lit);
        // The counterpart of each element is five further on, so both groups must keep the order
        // of the table. Here the lit icon has the lower number; among the old buttons below it is
        // the idle one.
        sheet.Put(SkinElement(modes[i].lit + 5), idle);
        sheet.Put(old[i], with(State::Idle, 76, modes[i].icon, 48, kText));
        sheet.Put(SkinElement(old[i] + 5), with(State::Selected, 76, modes[i].icon, 48, kTitle));
    }
    // The plate is 80 by 108 and lies 8 inside for its shadow. Margin and cut reach 8 + 20 = 28,
    // within the caps of 36.
    Canvas bar(36 + 24 + 36, 124);
    Plate card;
    card.glass = Downwards(8, Hex(0x1A2B35, 0.9), 116, Hex(0x0B141A, 0.9));
    card.line = Downwards(11, Faded(kCold, 0.8), 35, Faded(kFrame, 0.55));
    card.cut = 20;
    card.cutLine = Faded(kHovered, 0.95);
    card.cutLineWidth = 4.4;
    card.ink = 2.5;
    card.shadow = 8;
    Draw(bar, 8, 8, bar.width - 16, 108, card);
    sheet.PutThree(MiniMenu2_Background_Left, bar, 36, 36);
    // The whole bar goes in as a second block, because the entries made by the line above cover
    // only its three parts.
    sheet.Put(MiniMenu2_Background, bar);
    sheet.Same(Main_Button_Bar_Background, MiniMenu2_Background);

    // Joining and leaving
    Canvas join(248, 60);
    // Begins as an idle button and changes colours only, so cut, dark line and highlight stay like
    // the others'. Both gradients run from 2 to 58, the plate's top and bottom on a canvas 60
    // high.
    Plate red = Button(State::Idle, 2, 58);
    red.glass = Downwards(2, Hex(0x5A1B16), 58, Hex(0x2C0D0B));
    red.line = Plain(Hex(0xE2483A));
    red.cutLine = Hex(0xFF9A8C);
    Draw(join, 2, 2, 244, 56, red);
    sheet.Put(Red_Join_Button, join);
}
