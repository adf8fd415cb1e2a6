/*
 * Paints backgrounds into the sheet and lists the layout offsets. DrawBackdrops makes tints and
 * bands as small canvases with one ink or gradient, and panels as plates; where an element looks
 * like another, Same shares the rectangle. Some of those sources, such as Main2_Button_Square, are
 * put by DrawButtons, so that has to run first. SetOffsets puts no pictures and can run at any
 * time before the sheet is written.
 */
#include <cmath>

#include "palette.h"
#include "plate.h"
#include "skin.h"

// What lies behind things: tints, bands, columns, the title of the menu, the chart's axes.

static double Smooth(double from, double to, double x) {
    // 0 up to the first bound, 1 beyond the second and a soft S between: from 150 to 330, x = 240
    // gives t = 0.5 and 0.25 * 2 = 0.5. The bounds must differ, or this divides by zero.
    const double t = std::clamp((x - from) / (to - from), 0.0, 1.0);
    return t * t * (3 - 2 * t);
}

// A few pixels are enough in a direction in which the paint stays the same, as the element can be
// stretched that way.
static Canvas Band(double width, double height, const Paint& paint) {
    Canvas canvas(width, height);
    canvas.Everywhere(paint);
    return canvas;
}

// GLOBAL WAR under its dial.
static Canvas Title(const Icons& icons, const Face& bold) {
    Canvas canvas(1084, 460);
    const Point o{542, 150};
    canvas.OuterGlow(Disc(o, 118), 4, Faded(kBlack, 0.8));
    canvas.Fill(Disc(o, 118), Hex(0x081117, 0.85));
    for (int i = 0; i < 60; i++) {
        const bool longer = i % 5 == 0;
        // Ticks 1 to 45 remain. The others would lie from 276 to 360 degrees, in the quarter that
        // the four bands below take with -90 to 0.
        if (i > 45 || i == 0) continue;
        canvas.Fill(Rect(o.x - 1.25, o.y - 107, 2.5, longer ? 13 : 7).Turned(i * 6, o),
                    Faded(longer ? kCold : kFrame, 0.85));
    }
    // Each band gets 22.5 degrees less 1.5 at both ends: the first runs from -88.5 to -69, and 3
    // degrees stay open between neighbours.
    for (int i = 0; i < 4; i++)
        canvas.Fill(Band(o, 84, 106, -90 + 22.5 * i + 1.5, -90 + 22.5 * (i + 1) - 1.5),
                    Around(o, 84, Hex(0xB5AB66), 106, Hex(0xD8CE8A)));
    canvas.Fill(Band(o, 114, 118), kCold);
    icons.Draw(canvas, "ballistic_missile", o.x - 60, o.y - 60, 120, kIcon);

    const std::string text = "GLOBAL WAR";
    const double em = 112, spacing = 18, base = 400;
    // Starts half the text's width left of 542, the middle of the canvas. Width and Text need the
    // same em and spacing, or the title moves off centre.
    const Outline letters = bold.Text(text, em, {542 - bold.Width(text, em, spacing) / 2, base}, spacing);
    canvas.Shadow(letters, 4, Faded(kBlack, 0.8), {2, 4});
    // Halfway up the letters, whose height is taken as 0.73 em: from 318.24 to 400, so this is
    // 359.12. The upper gradient reaches its end about here, and the lower one starts anew.
    const double middle = base - em * 0.365;
    canvas.Fill(letters, [=](double, double y) {
        if (y < middle) return Mixed(kWhite, kTitle, (y - base + em * 0.73) / 40);
        return Mixed(Hex(0x8FA6AF), Hex(0xB4C6CC), (y - middle) / 42);
    });
    return canvas;
}

void DrawBackdrops(Sheet& sheet, const Icons& icons, const Face& bold) {
    const Ink clear{0, 0, 0, 0};
    auto flat = [&](SkinElement element, Ink ink, double w = 8, double h = 8) {
        sheet.Put(element, Band(w, h, Plain(ink)));
    };

    // The screen's edges
    sheet.Put(Main2_Bottom,
              Band(8, 190, [](double, double y) { return Faded(kBlack, 0.72 * std::pow(y / 190, 1.6)); }));
    sheet.Put(Main2_BlackTop, Band(8, 8, [](double, double y) { return Faded(kBlack, 0.55 * y / 8); }));
    // The product of two rises fades towards a corner: clear along the left and top edges, the
    // full 0.7 where x is past 150 and y past 70.
    sheet.Put(Main2_SelectedUnit_Tint, Band(192, 96, [](double x, double y) {
                  return Faded(kBlack, 0.7 * Smooth(0, 150, x) * Smooth(0, 70, y));
              }));
    sheet.Put(WindowBack_Tint, Band(128, 128, [](double x, double y) {
                  return Faded(kBlack, 0.62 * Smooth(0, 100, x) * Smooth(0, 100, y));
              }));

    // Screens over the map: the left part stays clear.
    const Ink glass = Hex(0x0A141A, 0.97);
    // Nothing up to x = 150, half the fade at 240 and all of it from 330 on. The rows are alike,
    // so 8 of them do.
    sheet.Put(Main2_Science_Background,
              Band(800, 8, [=](double x, double) { return Faded(glass, Smooth(150, 330, x)); }));
    for (SkinElement e : {CES_Construction_Background, CES_Espionage_Background, CES_Science_Background})
        sheet.Same(e, Main2_Science_Background);
    sheet.Put(Main2_Science_Column, Band(8, 256, Downwards(0, Hex(0x1C3340, 0.34), 256, Hex(0x0C161C, 0.1))));
    sheet.Put(Main2_Science_Column_Div, Band(3, 256, Downwards(0, Faded(kFrame, 0.55), 256, Faded(kFrame, 0))));
    flat(Main2_Science_Back_Top, kCold, 8, 3);
    flat(Main2_Science_Name, Hex(0x2F5064, 0.5));
    flat(Main2_SeparatorLine, Faded(kFrame, 0.55), 64, 3);
    // With alpha 0 nothing shows, but the element still needs a rectangle, since Write ends the
    // program without one.
    flat(Main2_BackgroundHighlight, Hex(0x2F5064, 0), 64, 32);
    flat(Main2_DarkBlueBox, Hex(0x15242D, 0.94), 64, 32);
    // The mark stops at 62, where the bottom line begins, so the two never overlap; with alpha 0
    // it is left out. The right side gets a quarter of the strength: 0.85 becomes 0.2125.
    auto row = [&](SkinElement element, double strength, Ink mark) {
        Canvas canvas(160, 64);
        canvas.Everywhere(Across(0, Hex(0x2F5064, strength), 160, Hex(0x1B3340, strength * 0.25)));
        canvas.Fill(Rect(0, 62, 160, 2), Across(0, Faded(kFrame, 0.5), 160, clear));
        if (mark.a > 0) canvas.Fill(Rect(0, 0, 1.6, 62), mark);
        sheet.Put(element, canvas);
    };
    row(Main2_DiplomacyFactionBackground, 0.34, clear);
    row(Main2_DiplomacyFactionBackgroundSelected, 0.85, kSand);

    // The journal's strip at the upper left and the messages' band at the right
    sheet.Put(Main2_Journal_Background_Center, Band(256, 32, Across(0, Hex(0x0B141A, 0.86), 256, Hex(0x0B141A, 0))));
    sheet.Put(Main2_Journal_Background_Bottom, Band(256, 3, Across(0, Faded(kFrame, 0.75), 256, Faded(kFrame, 0))));
    sheet.Same(Main2_Journal_Background_Top, Main2_Journal_Background_Bottom);
    const Paint band = Downwards(0, Hex(0x1A2B35, 0.9), 92, Hex(0x0B141A, 0.9));
    // The colours change only downwards, so the cuts at 8 and 24 leave no seam, however wide the
    // middle becomes.
    sheet.PutThree(Journal_BlueBackround_Left, Band(8 + 16 + 8, 92, band), 8, 8);

    // The main menu
    sheet.Put(Start_Name, Title(icons, bold));
    sheet.Same(Start_Name_Alt, Start_Name);
    Canvas panel(1136, 240);
    // The plate lies 8 inside the canvas, which leaves room for its shadow. Gradients count in
    // canvas pixels, so the glass runs from 8 to 232, the plate's own top and bottom.
    Plate card;
    card.glass = Downwards(8, Hex(0x1A2B35, 0.9), 232, Hex(0x0B141A, 0.9));
    card.line = Downwards(11, Faded(kCold, 0.8), 35, Faded(kFrame, 0.55));
    card.cut = 26;
    card.cutLine = Faded(kHovered, 0.95);
    card.cutLineWidth = 4.4;
    card.ink = 2.5;
    card.shadow = 8;
    Draw(panel, 8, 8, 1120, 224, card);
    sheet.Put(Start_Menu_Back, panel);
    flat(Start_Left, Hex(0x081117, 0.8));
    flat(Start_Right, Hex(0x081117, 0.8));
    flat(Start_Bottom, Hex(0x081117, 0.8));
    flat(Start_Menu_Frames_Top, Faded(kFrame, 0.75), 8, 3);
    flat(Start_Menu_Frames_Bottom, Faded(kFrame, 0.75), 8, 3);

    // Charts
    flat(Chart_Darken, Hex(0x060C10, 0.985));
    flat(Chart_XAxis, Faded(kCold, 0.85), 64, 4);
    flat(Chart_YAxis, Faded(kCold, 0.85), 4, 64);
    // A bell curve around row 14: 0.35 there, 0.35 / e = 0.13 at 7 rows from it and under 0.01 at
    // the edges, so that no border shows.
    sheet.Put(Chart_XAxis_Glow,
              Band(64, 28, [](double, double y) { return Faded(kEdge, 0.35 * std::exp(-std::pow((y - 14) / 7, 2))); }));
    sheet.Put(Chart_YAxis_Glow,
              Band(28, 64, [](double x, double) { return Faded(kEdge, 0.35 * std::exp(-std::pow((x - 14) / 7, 2))); }));
    sheet.Put(Chart_Info_Layer, Band(8, 230, Downwards(0, Hex(0x15242D, 0.7), 230, Hex(0x0B141A, 0.3))));
    Canvas tabs(36 + 16 + 36, 204);
    // Takes over the card's style and changes the glass alone, whose gradient now ends at 8 + 188
    // = 196.
    Plate strip = card;
    strip.glass = Downwards(8, Hex(0x1A2B35, 0.94), 196, Hex(0x0B141A, 0.94));
    Draw(tabs, 8, 8, tabs.width - 16, 188, strip);
    // Margin and cut reach 8 + 26 = 34, inside the caps of 36, so no corner is stretched with the
    // middle.
    sheet.PutThree(Chart_Tab_Background_Left, tabs, 36, 36);

    // War plans
    auto cell = [&](SkinElement element, unsigned top, unsigned bottom, Ink line) {
        Canvas canvas(96, 96);
        Plate plate;
        plate.glass = Downwards(2, Hex(top), 94, Hex(bottom));
        plate.line = Plain(line);
        plate.cut = 12;
        plate.cutLine = line;
        plate.ink = 2;
        Draw(canvas, 2, 2, 92, 92, plate);
        sheet.Put(element, canvas);
    };
    cell(Planner_Red, 0x5A1B16, 0x2C0D0B, Hex(0xE2483A));
    cell(Planner_Orange, 0x4A3010, 0x241808, Faded(kWarning, 0.9));
    cell(Planner_Yellow, 0x3E3A22, 0x1E1C12, kSand);
    const Paint head = Downwards(0, Hex(0x2F5064, 0.9), 112, Hex(0x1B3340, 0.9));
    sheet.PutThree(Planner_Icon_Background_Left, Band(16 + 16 + 16, 112, head), 16, 16);
    // Painted whole before it is cut, so that the gradient and the bottom line go on through all
    // five pieces. Their widths must add up to the 160.
    Canvas header(16 + 16 + 96 + 16 + 16, 112);
    header.Everywhere(head);
    header.Fill(Rect(0, 109, 160, 3), kEdge);
    sheet.Put(header, {{Planner_HeaderLeft, 0, 0, 16, 112},
                       {Planner_HeaderMidLeft, 16, 0, 16, 112},
                       {Planner_HeaderCenter, 32, 0, 96, 112},
                       {Planner_HeaderMidRight, 128, 0, 16, 112},
                       {Planner_HeaderRight, 144, 0, 16, 112}});

    // Older screens of science and espionage
    sheet.PutThree(CES_TechTreeBack_Left,
                   Band(8 + 16 + 8, 256, Downwards(0, Hex(0x1C3340, 0.34), 256, Hex(0x0C161C, 0.1))), 8, 8);
    // From here on rectangles are only shared. A source that is not yet in the sheet would leave
    // these elements missing too, and Write would end the program.
    sheet.Same(CES_Main_Selector, Main2_Button_Square_Selected);
    sheet.Same(CES_Espionage_Selector, Main2_Button_Square);
    sheet.Same(CES_Espionage_Selector_High, Main2_Button_Square_Selected);
    sheet.Same(CES_Espionage_Element_Size, Main2_Button_Square);
    sheet.Same(CES_Espionage_Element_Gap, Main2_CurrentOrderArrow);
    for (SkinElement e : {CES_Bld_Key_Down, CES_Bld_Key_Down_Selected}) sheet.Same(e, Main2_IconShiftDown);
    for (SkinElement e : {CES_Bld_Key_Up, CES_Bld_Key_Up_Selected}) sheet.Same(e, Main2_IconShiftUp);
    sheet.Same(Construction_Category_Frame_Top, Main2_WindowTop_Center);
    sheet.Same(Construction_Category_Frame_Mid, Main2_WindowMiddle_Center);

    // These stand for their offsets only.
    for (int e = Offset_Info; e <= Offset_Unit_Bar_Top; e++) sheet.Same(SkinElement(e), Main2_PureWhite);
}

// Each call becomes one Offset line, in this order, after all the elements. Nothing checks them:
// an element left out gets no line, and one named twice gets two.
void SetOffsets(Sheet& sheet) {
    auto at = [&](SkinElement element, int x, int y) { sheet.Offset(element, x, y); };
    at(Info_HealthBarStart, 6, 5);

    // The selected unit's panel, its orders and rows
    at(Main2_WindowTop_Left, 12, -290);
    at(Main2_WindowBottom_Right, 856, 284);
    at(Main2_Button_Left, -10, -10);
    at(Main2_Button_Center, 690, 0);
    at(Main2_Button48_Left, -160, -2);
    at(Main2_IconAddAircraft, 86, 82);
    at(Main2_IconCancelOrders, 0, 74);
    at(Main2_IconMove, 0, 82);
    at(Main2_IconAttack, 46, 0);
    at(Main2_WeaponWeaponIcon, 18, 0);
    at(Main2_HostedBackground, 0, 120);
    at(Main2_HostedConfig, 0, 8);
    at(Main2_HostedConfigHangar, 0, 8);
    at(Info_CheckBoxFrame, 560, 0);
    // The same pair as Main2_WindowTop_Left above. Nothing ties the two, so a change to one does
    // not reach the other.
    at(Offset_Info, 12, -290);
    at(Offset_Info_VerticalSpace, 0, 12);
    at(Offset_Info_LeftText, 20, 0);
    at(Offset_Info_RightText, -20, 0);
    at(Offset_Info_ButtonSpace, 8, 8);
    at(Offset_Info_ButtonCenter, 38, 38);
    at(Offset_Info_HeaderCenter, 0, 40);
    at(Offset_Info_HostedConfigActiveFrame, 0, 8);
    at(Offset_Info_UnitConfigActiveFrame, 0, 8);
    at(Offset_Info_HostedConfigFrameStep, 0, 52);
    at(Offset_Info_UnitConfigFrameStep, 105, 0);
    at(Offset_Info_Additional_UnitFrame, 20, 84);
    at(Offset_Info_Additional_RightText, -20, 0);
    at(Offset_Info_Additional_NameCenter, 0, 40);
    at(Offset_Missiles_Bar_Top, 0, 178);
    at(Offset_Unit_Bar_Top, 0, 166);

    // Lower right corner: the dial and the bar of map modes
    at(Clock2_Rotating_Inner, -338, -338);
    at(Clock2_Play_Button, -300, -300);
    at(Clock2_Pause_Button, -300, -300);
    at(Clock2_Ticks_High, -405, -405);
    at(Clock_Pause_Frame, 940, 60);
    at(MiniMenu2_Background, -953, -192);
    at(MiniMenu2_Background_Center, 526, 0);
    at(MiniMenu2_Button, 29, 20);
    at(MiniMenu2_Button_Selected, 96, 0);
    at(Main2_Research_Button, -163, -26);
    at(Main2_Construction_Icon, 172, 0);
    at(Main_Button_Bar_Background, 0, 44);

    // Upper corners: the journal, messages, radiation
    at(Main2_Journal_Background_Top, 860, 0);
    at(Main2_Journal_Background_Center, 860, 148);
    at(Main2_Journal_Icon, 14, 12);
    at(Main2_Journal_Arrow_Right, 78, 24);
    at(Journal_Open_Button, 21, 0);
    at(Main2_Radiation_Sign, -72, 72);

    // Marks, science, charts, the menu
    at(Selection_Top_Left, 120, 0);
    at(CES_Tech_Description_Top, 0, -500);
    at(Main2_Science_Name, 1400, 112);
    at(Main2_SP_Controller_Slider, 40, 0);
    at(Chart_XAxis, 160, 470);
    at(Chart_YAxis, 220, 230);
    at(Chart_Info_Layer, 0, 450);
    at(Chart_Button_Background, 0, 350);
    at(Chart_Tab_Background_Left, 0, 208);
    at(Info_CheckBoxRoundFrame, 0, 0);
    at(Start_Menu_Back, 1040, 240);
    // Start_Name_Alt shares this picture, but Same copies no offsets, so the line holds for
    // Start_Name alone.
    at(Start_Name, 24, 24);
}
