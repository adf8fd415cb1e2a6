/*
 * Draws the small controls and cuts those that change their length into end pieces and a middle.
 * The helpers each return a finished canvas for one kind of part, and DrawControls adds marks to
 * it, cuts it and puts it in the sheet. Grooves and what fills them are separate elements, so
 * their sizes and cuts have to agree. The same goes for the larger check boxes and the marks laid
 * over them.
 */
#include "palette.h"
#include "plate.h"
#include "skin.h"

// Check boxes, scroll bars, sliders, bars, list lines and edit fields.

static Canvas Box(double size, bool lit, double cut) {
    // The lit and the plain box differ in colours only, so one can take the other's place without
    // a shift.
    Canvas canvas(size, size);
    Plate box;
    box.glass = Plain(lit ? Hex(0x12242D, 0.95) : Hex(0x0A1318, 0.85));
    box.line = Plain(lit ? kCold : Faded(kFrame, 0.6));
    box.cut = cut;
    box.cutLine = lit ? kHovered : Faded(kFrame, 0.8);
    box.cutLineWidth = 3;
    Draw(canvas, 1, 1, size - 2, size - 2, box);
    return canvas;
}

static void Tick(Canvas& canvas, double size, Ink ink) {
    // The points are given for a box of 36 and grow with it: at 52 the unit is 1.44, so the line
    // is 4.2 * 1.44 = 6.1 wide.
    const double u = size / 36;
    canvas.Fill(Line({{9.5 * u, 18.5 * u}, {15.5 * u, 25 * u}, {27 * u, 11.5 * u}}, 4.2 * u), ink);
}

static Canvas Field(bool lit) {
    Canvas canvas(24 + 24 + 24, 72);
    Plate field;
    field.glass = Plain(Hex(0x060C10, 0.92));
    field.line = Plain(lit ? kCold : Faded(kFrame, 0.7));
    field.cut = 14;
    field.cutLine = lit ? kHovered : Faded(kFrame, 0.9);
    field.innerShadow = 8;
    Draw(canvas, 1, 1, canvas.width - 2, 70, field);
    // Drawn across the field before it is cut, so the bar goes on through all three pieces, with 5
    // left free at the outer ends.
    if (lit) canvas.Fill(Rect(5, 61.5, canvas.width - 10, 4), kHovered);
    return canvas;
}

// A groove, the part that is full, and a knob. Heights count: the bars' lengths are stretched.
static Canvas Groove(double width, double height, double cut) {
    Canvas canvas(width, height);
    Plate groove;
    groove.glass = Plain(Hex(0x04080B, 0.9));
    groove.line = Plain(Faded(kFrame, 0.6));
    groove.lineWidth = 2.5;
    groove.cut = cut;
    Draw(canvas, 0.5, 0.5, width - 1, height - 1, groove);
    return canvas;
}

static Canvas Filled(double width, double height, Ink ink) {
    Canvas canvas(width, height);
    // Plain edges without a plate, so the bar can be cut anywhere along its length and the pieces
    // still fit together.
    canvas.Fill(Rect(0, 0, width, height), Downwards(0, Mixed(ink, kWhite, 0.12), height, Mixed(ink, kBlack, 0.1)));
    return canvas;
}

static Canvas Handle(double width, double height, bool upright) {
    Canvas canvas(width, height);
    Plate handle;
    // Across an upright handle the colours stay the same along its height, so its middle piece can
    // be stretched without a seam.
    handle.glass =
        upright ? Across(0, Hex(0x3A667C), width, Hex(0x2A4F62)) : Downwards(0, Hex(0x3A667C), height, Hex(0x25475A));
    handle.line = Plain(kCold);
    handle.cut = 8;
    handle.ink = 1.5;
    Draw(canvas, 1.5, 1.5, width - 3, height - 3, handle);
    return canvas;
}

static Canvas ListLine(Ink left, Ink right, Ink mark) {
    Canvas canvas(16 + 32 + 16, 56);
    canvas.Fill(Rect(0, 2, 64, 52), Across(0, left, 64, right));
    // At 5 wide the mark lies wholly in the left cap of 16 and keeps its width when the line is
    // stretched. Alpha 0 means no mark.
    if (mark.a > 0) canvas.Fill(Rect(0, 2, 5, 52), mark);
    canvas.Fill(Rect(0, 52.5, 64, 1.5), Faded(kInk, 0.6));
    return canvas;
}

void DrawControls(Sheet& sheet, const Icons& icons) {
    Canvas on = Box(36, true, 8);
    Tick(on, 36, kSand);
    sheet.Put(Main2_CheckboxPressed, on);
    sheet.Put(Main2_CheckboxEmpty, Box(36, false, 8));
    sheet.Same(Main2_Checkbox2Pressed, Main2_CheckboxPressed);
    sheet.Same(Main2_Checkbox2Empty, Main2_CheckboxEmpty);
    sheet.Same(Small_Check_Blue_Win, Main2_CheckboxEmpty);

    // Larger boxes whose marks are drawn apart.
    sheet.Put(Info_CheckBoxFrame, Box(52, true, 11));
    sheet.Put(Info_CheckBoxRoundFrame, Box(52, false, 11));
    // As large as the frames above, with the marks drawn around the centre at 26, 26, so that they
    // sit in the middle when laid over a frame at the same place.
    Canvas filler(52, 52), reject(52, 52), missing(52, 52);
    Tick(filler, 52, kSand);
    sheet.Put(Info_CheckBoxFiller, filler);
    sheet.Same(Info_CheckBoxAccept, Info_CheckBoxFiller);
    reject.Fill(Line({{17, 17}, {35, 35}}, 5), kDanger);
    reject.Fill(Line({{35, 17}, {17, 35}}, 5), kDanger);
    sheet.Put(Info_CheckBoxReject, reject);
    missing.Fill(Rect(16, 23.5, 20, 5), Faded(kDim, 0.6));
    sheet.Put(Info_CheckBoxMissing, missing);

    // Upright scroll bar: groove and handle in three pieces each.
    const Canvas track = Groove(26, 20 + 16 + 20, 7);
    // Listed by hand because the pieces lie one below the other, and PutThree cuts only along the
    // width.
    sheet.Put(track, {{Unit_Scroll_Background_Top, 0, 0, 26, 20},
                      {Unit_Scroll_Background_Middle, 0, 20, 26, 16},
                      {Unit_Scroll_Background_Bottom, 0, 36, 26, 20}});
    const Canvas handle = Handle(26, 20 + 16 + 20, true);
    sheet.Put(handle, {{Unit_Scroll_Handler_Top, 0, 0, 26, 20},
                       {Unit_Scroll_Handler_Middle, 0, 20, 26, 16},
                       {Unit_Scroll_Handler_Bottom, 0, 36, 26, 20}});

    // Level slider: the part left of the knob is full.
    const Canvas level = Groove(12 + 24 + 12, 20, 6);
    // By their x these are the left, middle and right pieces, whatever their names say.
    sheet.Put(level, {{Settings_Scroll_Background_Top, 0, 0, 12, 20},
                      {Settings_Scroll_Background_Middle, 12, 0, 24, 20},
                      {Settings_Scroll_Background_Bottom, 36, 0, 12, 20}});
    Canvas full(48, 20);
    // The same canvas size and cuts as the groove, so that the filler fits it piece by piece. It
    // begins at 3.5, which leaves the groove's rim free on the left.
    full.Fill(CutGrown(3.5, 4.5, 44.5, 11, 4, 0), Downwards(4, Mixed(kEdge, kWhite, 0.1), 16, kEdge));
    sheet.Put(full, {{Settings_Scroll_Filler_Top, 0, 0, 12, 20},
                     {Settings_Scroll_Filler_Middle, 12, 0, 24, 20},
                     {Settings_Scroll_Filler_Bottom, 36, 0, 12, 20}});
    Canvas knob = Handle(28, 44, false);
    knob.Fill(Rect(12, 13, 4, 18), kSand);
    sheet.Put(Settings_Scroll_Handler, knob);

    // Health: a frame as wide as a unit's window and the bar within.
    Canvas health = Groove(288, 26, 6);
    sheet.Put(Info_HealthFrame, health);
    // 276 wide in a frame of 288 leaves 6 on each side, which is the x that SetOffsets gives
    // Info_HealthBarStart. A change of either width needs a new offset there.
    const Canvas bar = Filled(2 + 272 + 2, 15, Mixed(kCold, kBlack, 0.04));
    sheet.Put(bar, {{Info_HealthBarStart, 0, 0, 2, 15},
                    {Info_HealthBarMiddle, 2, 0, 272, 15},
                    {Info_HealthBarEnd, 274, 0, 2, 15}});
    sheet.Put(Main2_HealthBarFull, bar);

    // Progress
    sheet.PutThree(Main2_ProgressBarFrame_Left, Groove(8 + 16 + 8, 18, 5), 8, 8);
    sheet.PutThree(Main2_ProgressBarFrame_H_Left, Groove(8 + 16 + 8, 18, 5), 8, 8);
    Canvas progress(32, 18);
    // Keeps 4 columns free at both ends and 4.5 rows above and below, so the rim of the frame,
    // which is also 32 by 18, stays visible around it.
    progress.Fill(Rect(4, 4.5, 24, 9), Downwards(4, Mixed(kSand, kWhite, 0.12), 14, kSand));
    sheet.PutThree(Main2_ProgressBar_Left, progress, 8, 8);

    // The share of science and production: cold on the left, sand on the right.
    Canvas share(24 + 16 + 16 + 24, 24);
    share.Draw(Groove(80, 24, 7), 0, 0);
    // The cold half runs from 4 to 40 and the sand half from 40 to 76, so they meet in the middle
    // of the 80.
    share.Fill(CutGrown(4, 4.5, 36, 15, 5, 0), Downwards(4, Mixed(kCold, kWhite, 0.1), 20, Mixed(kCold, kBlack, 0.1)));
    share.Fill(Rect(40, 4.5, 36, 15), Downwards(4, Mixed(kSand, kWhite, 0.1), 20, Mixed(kSand, kBlack, 0.1)));
    // The two centre pieces end at 39 and begin at 41, leaving out the columns beside the seam.
    // Otherwise a stretched piece could pick up the colour of the other half, as the sheet adds
    // margins around whole pictures only.
    sheet.Put(share, {{Main2_SP_Controller_Science_Left, 0, 0, 24, 24},
                      {Main2_SP_Controller_Science_Center, 24, 0, 15, 24},
                      {Main2_SP_Controller_Production_Center, 41, 0, 15, 24},
                      {Main2_SP_Controller_Production_Right, 56, 0, 24, 24}});
    Canvas slider = Handle(40, 64, false);
    // Three grips around 20, the middle of the knob. Comparing doubles is exact here, since 20
    // comes straight from the list.
    for (double x : {14.0, 20.0, 26.0}) slider.Fill(Rect(x - 1.4, 20, 2.8, 24), x == 20 ? kSand : Faded(kHovered, 0.5));
    sheet.Put(Main2_SP_Controller_Slider, slider);

    sheet.PutThree(Chat_Edit_Left, Field(false), 24, 24);
    sheet.PutThree(Chat_Edit_Selected_Left, Field(true), 24, 24);

    // Lines of lists
    sheet.PutThree(Green_Line_Left, ListLine(Hex(0x2F5064, 0.9), Hex(0x25475A, 0.9), kSand), 16, 16);
    // The ink of zeros has alpha 0, so this line gets no mark at its left end.
    sheet.PutThree(Blue_Line_Left, ListLine(Hex(0x1B3340, 0.8), Hex(0x15242D, 0.8), {0, 0, 0, 0}), 16, 16);
    sheet.PutThree(Transp_Line_Left, ListLine(Hex(0x15242D, 0.45), Hex(0x15242D, 0.45), {0, 0, 0, 0}), 16, 16);
    sheet.Put(Disabled_Line, ListLine(Hex(0x0B1318, 0.6), Hex(0x0B1318, 0.6), {0, 0, 0, 0}));

    // Title bars
    Canvas title(16 + 16 + 16, 60);
    title.Fill(Rect(0, 0, 48, 60), Downwards(0, Hex(0x2F5064, 0.62), 60, Hex(0x1B3340, 0.62)));
    title.Fill(Rect(0, 57.5, 48, 2.5), kEdge);
    sheet.PutThree(Blue_Back_Left, title, 16, 16);

    // Colour boxes: a frame whose middle takes a nation's colour.
    Canvas colour(56, 56);
    colour.Fill(Rect(2, 2, 52, 52), Faded(kInk, 0.85));
    // Under the even-odd rule the area inside both squares counts twice and stays empty, so only a
    // ring 3 wide is painted, from 2 to 5. The dark fill from before still shows in the middle.
    colour.Fill(Rect(2, 2, 52, 52).Add(Rect(5, 5, 46, 46)), Faded(kWhite, 0.75), Rule::EvenOdd);
    sheet.Put(Blue_Box, colour);
    Canvas clear(56, 56);
    // The same ring without a fill beneath, so the middle stays fully clear.
    clear.Fill(Rect(2, 2, 52, 52).Add(Rect(5, 5, 46, 46)), Faded(kFrame, 0.4), Rule::EvenOdd);
    sheet.Put(Transp_Box, clear);

    auto mark = [&](SkinElement element, const char* icon, Ink ink) {
        Canvas canvas(48, 48);
        icons.Draw(canvas, icon, 4, 4, 40, ink);
        sheet.Put(element, canvas);
    };
    mark(Up_Mark, "up", kSand);
    mark(Down_Mark, "down", kSand);
    // The coloured disc is 2.5 smaller in radius than the dark one, which leaves a dark rim around
    // it. The icon of 28 starts at 10, as (48 - 28) / 2 = 10 centres it.
    auto lamp = [&](SkinElement element, const char* icon, Ink ink) {
        Canvas canvas(48, 48);
        canvas.Fill(Disc({24, 24}, 22), Faded(kInk, 0.7));
        canvas.Fill(Disc({24, 24}, 19.5), ink);
        icons.Draw(canvas, icon, 10, 10, 28, kInk);
        sheet.Put(element, canvas);
    };
    lamp(Accept_Mark, "check", kGood);
    lamp(Cancel_Mark, "cross", kDanger);
    lamp(Ready_Mark, "check", kGood);
    lamp(NotReady_Mark, "waiting", kWarning);
}
