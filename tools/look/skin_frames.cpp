/*
 * Draws the stretchable frames of panels, lists and buttons and stores them on the sheet in
 * pieces. CardGlass and CardLine supply colours, Card gathers them into a plate, and PlainCard and
 * HeaderCard draw that plate on a canvas; Inset, White and Raised build plates of their own.
 * DrawFrames cuts the canvases, by PutNine or by a written list of pieces, and lets further
 * elements share a picture through Same, after that picture has been put. The corner sizes that
 * shape a canvas return as plain numbers in the cuts, so both must change together.
 */
#include "palette.h"
#include "plate.h"
#include "skin.h"

// Frames for panels: nine pieces, the middle ones stretched.

static Paint CardGlass(double height, double alpha) {
    // The colour runs from light at y 8, the plate's top, to middle at 36, then to deep at height
    // - 36, so the long change fills just the stretched rows. With a height of 136 that is 36 to
    // 100. The height must exceed 72, or the divisor below is zero or negative.
    const Ink light = Hex(0x1A2B35, alpha), middle = Hex(0x15242D, alpha), deep = Hex(0x0B141A, alpha);
    // The inks and the height are captured by value because the paint is called after this
    // function has returned.
    return [=](double, double y) {
        if (y < 36) return Mixed(light, middle, (y - 8) / 28);
        return Mixed(middle, deep, (y - 36) / (height - 72));
    };
}

// Cold above, calm at the sides; the change lies within the corner pieces.
static Paint CardLine(double y) { return Downwards(y + 3, Faded(kCold, 0.8), y + 27, Faded(kFrame, 0.55)); }

// The height is that of the whole canvas, margins included. The line's colours assume a plate
// whose top lies at 8: they change between 11 and 35, inside a corner of 36, so a card drawn at
// another y would get them in the wrong place.
static Plate Card(double height, double alpha, double cut) {
    Plate card;
    card.glass = CardGlass(height, alpha);
    card.line = CardLine(8);
    card.cut = cut;
    card.cutLine = Faded(kHovered, 0.95);
    card.cutLineWidth = 4.4;
    card.ink = 2.5;
    card.shadow = 8;
    return card;
}

static Canvas PlainCard(double alpha, double cut) {
    // Corners of 36 around a middle of 16 by 64 give 88 by 136, and the margin of 8 leaves a plate
    // of 72 by 120.
    Canvas canvas(36 + 16 + 36, 36 + 64 + 36);
    Draw(canvas, 8, 8, canvas.width - 16, canvas.height - 16, Card(canvas.height, alpha, cut));
    return canvas;
}

// A card with a head 64 high above a dark line.
static Canvas HeaderCard(Ink headTop, Ink headBottom, int middleWidth) {
    constexpr double kHead = 64;
    Canvas canvas(36 + middleWidth + 36, 76 + 64 + 36);
    Plate card = Card(canvas.height, 0.94, 26);
    // A copy, since the paint that replaces card.glass below still calls the old one.
    const Paint glass = card.glass;
    const double x = 8, w = canvas.width - 16, h = canvas.height - 16;
    // Rows above 76 take the flat colour of row 36. The 64 stretched rows from 76 to 140 are
    // mapped onto the 104 rows from 36 to 140, so the glass makes its whole change there: row 108
    // gets the colour of row 88.
    card.glass = [=](double u, double v) { return glass(u, v < 76 ? 36 : 36 + (v - 76) * 104 / 64); };
    // The outline waits for the second plate below, as the head's fill would otherwise cover it.
    card.line = nullptr;
    Draw(canvas, x, x, w, h, card);
    // Has the same cut as the card, so the plain rectangles of the head don't spill over the cut
    // corners.
    const Mask body = canvas.Cover(Cut(x, 8, w, h, 26));
    canvas.FillWithin(body, Rect(x, 8, w, kHead), Downwards(8, headTop, 8 + kHead, headBottom));
    // The dark line covers 72 to 74.6 and the faint light one 74.6 to 76. They end where the top
    // pieces end, so neither is stretched.
    canvas.FillWithin(body, Rect(x, 8 + kHead, w, 2.6), Plain(Faded(kInk, 0.85)));
    canvas.FillWithin(body, Rect(x, 10.6 + kHead, w, 1.4), Plain(Faded(kCold, 0.12)));
    // Without glass, shadow and ink this plate adds just the lines, on top of the finished head.
    Plate lines = Card(canvas.height, 0, 26);
    lines.glass = nullptr;
    lines.shadow = lines.ink = 0;
    Draw(canvas, x, 8, w, h, lines);
    return canvas;
}

// A sunken box: lists, edit fields, pictures.
static Canvas Inset(double corner, double cut, double alpha) {
    // Leaves a middle of 16 by 32 between the corners. The cut must stay smaller than the corner,
    // or it would reach into the stretched pieces.
    Canvas canvas(corner * 2 + 16, corner * 2 + 32);
    Plate box;
    box.glass = Plain(Hex(0x060C10, alpha));
    box.line = Plain(Faded(kFrame, 0.75));
    box.cut = cut;
    box.cutLine = Faded(kFrame, 0.9);
    box.innerShadow = 6;
    Draw(canvas, 1, 1, canvas.width - 2, canvas.height - 2, box);
    return canvas;
}

static Canvas White(double corner, double cut, double line) {
    Canvas canvas(corner * 2 + 8, corner * 2 + 8);
    Plate plate;
    // A width above zero gives an outline with an empty inside, zero a filled shape.
    if (line > 0) {
        plate.line = Plain(kWhite);
        plate.lineWidth = line;
    } else {
        plate.glass = Plain(kWhite);
    }
    plate.cut = cut;
    Draw(canvas, 0.5, 0.5, canvas.width - 1, canvas.height - 1, plate);
    return canvas;
}

// Buttons and list entries that stretch both ways.
static Canvas Raised(Ink top, Ink bottom, Ink line, Ink cutLine, Ink lamp) {
    Canvas canvas(24 + 16 + 24, 24 + 40 + 24);
    Plate plate;
    // The gradient spans 4 to 84 on the canvas 88 high, nearly the whole plate, so it stretches
    // along with the middle pieces.
    plate.glass = Downwards(4, top, canvas.height - 4, bottom);
    plate.line = Plain(line);
    plate.cut = 14;
    plate.cutLine = cutLine;
    plate.ink = 2;
    plate.lamp = lamp;
    Draw(canvas, 3, 3, canvas.width - 6, canvas.height - 6, plate);
    return canvas;
}

void DrawFrames(Sheet& sheet) {
    const Ink headTop = Hex(0x2F5064, 0.75), headBottom = Hex(0x1B3340, 0.75);
    sheet.PutNine(Main2_WindowTop_Left, PlainCard(0.985, 26), 36, 36, 36, 36);
    sheet.PutNine(Main2_HeaderWindowTop_Left, HeaderCard(headTop, headBottom, 16), 36, 76, 36, 36);
    sheet.PutNine(Main2_SkewedWindow_Top_Left, PlainCard(0.985, 22), 36, 36, 36, 36);
    // The count of 9 takes over the whole frame, where a call without a count further down takes a
    // single piece.
    sheet.Same(Win_Back_Top_Left, Main2_WindowTop_Left, 9);
    sheet.Same(Journal_Background_Top_Left, Main2_SkewedWindow_Top_Left, 9);
    sheet.PutNine(Blue_Win_Back_Top_Left, Inset(20, 12, 0.85), 20, 20, 20, 20);

    // The box of scores takes its width from the middle piece.
    Canvas score(36 + 352 + 36, 36 + 64 + 36);
    // The middle piece is 352 wide, so the plate measures 408 by 120.
    Draw(score, 8, 8, score.width - 16, score.height - 16, Card(score.height, 0.82, 22));
    sheet.PutNine(Score_Frame_Top_Left, score, 36, 36, 36, 36);

    // City names lie on a dark plate without lines; a whisper of an edge keeps it off the ground.
    Canvas name(24, 24);
    name.Fill(Softened(Rect(0.5, 0.5, 23, 23), 2), Hex(0x060C10, 0.74));
    sheet.PutNine(City_Name_Frame_Top_Left, name, 8, 8, 8, 8);

    sheet.PutNine(Main2_WhiteWindowTop_Left, White(24, 14, 0), 24, 24, 24, 24);
    sheet.PutNine(Main2_WhiteEmptyWindowTop_Left, White(24, 14, 4), 24, 24, 24, 24);
    sheet.PutNine(Main2_WhiteEmptyBoldWindowTop_Left, White(24, 14, 8), 24, 24, 24, 24);

    sheet.PutNine(Main2_NuclearWindowTop_Left,
                  Raised(Hex(0x5A1B16), Hex(0x2C0D0B), Hex(0xE2483A), Hex(0xFF9A8C), {0, 0, 0, 0}), 24, 24, 24, 24);
    const Canvas idle = Raised(Hex(0x213742), Hex(0x14232C), Faded(kFrame, 0.75), Faded(kText, 0.85), {0, 0, 0, 0});
    const Canvas chosen = Raised(Hex(0x2F5064), Hex(0x1F3C4C), kCold, kHovered, kSand);
    const Canvas hovered = Raised(Hex(0x3A667C), Hex(0x25475A), kCold, kHovered, kHovered);
    sheet.PutNine(Info_Button_Top_Left, idle, 24, 24, 24, 24);
    sheet.PutNine(Info_Button_Hi_Top_Left, hovered, 24, 24, 24, 24);
    sheet.PutNine(Info_Button_Filler_Top_Left,
                  Raised(Hex(0x10191F, 0.6), Hex(0x10191F, 0.6), Faded(kFrame, 0.28), {0, 0, 0, 0}, {0, 0, 0, 0}), 24,
                  24, 24, 24);
    sheet.PutNine(Main2_Button_SelectedTop_Left, chosen, 24, 24, 24, 24);
    sheet.PutNine(Black_Team_Button_Top_Left, idle, 24, 24, 24, 24);

    // Boxes whose rows are laid edge to edge: a head of their own, red for bad news.
    auto additional = [&](SkinElement top, Ink from, Ink to) {
        const Canvas box = HeaderCard(from, to, 16);
        const int middle = box.width - 72;
        // The next two elements are reached by adding to the first, so they must follow it as
        // left, centre, right. The cut lies at 80, four rows below the head's lines.
        sheet.Put(box, {{top, 0, 0, 36, 80},
                        {SkinElement(top + 1), 36, 0, middle, 80},
                        {SkinElement(top + 2), 36 + middle, 0, 36, 80}});
        return box;
    };
    // Just the top row is stored for the red head; the returned box is dropped.
    additional(Info_AdditionalFrame_Top_Red_Left, Hex(0x5A1B16, 0.9), Hex(0x3A120F, 0.9));
    const Canvas box = additional(Info_AdditionalFrame_Top_Left, headTop, headBottom);
    // 176 - 36 = 140, which leaves 60 rows for the middle pieces. The columns at 36 and 52 rely on
    // the middle width of 16 given to HeaderCard.
    const int bottom = box.height - 36;
    sheet.Put(box, {{Info_AdditionalFrame_Middle_Left, 0, 80, 36, bottom - 80},
                    {Info_AdditionalFrame_Middle_Center, 36, 80, 16, bottom - 80},
                    {Info_AdditionalFrame_Middle_Right, 52, 80, 36, bottom - 80},
                    {Info_AdditionalFrame_Bottom_Left, 0, bottom, 36, 36},
                    {Info_AdditionalFrame_Bottom_Center, 36, bottom, 16, 36},
                    {Info_AdditionalFrame_Bottom_Right, 52, bottom, 36, 36}});

    // Panels of a fixed width, made of a top, a stretched middle and a bottom.
    Canvas wide(912 + 16, 76 + 64 + 36);
    Draw(wide, 8, 8, wide.width - 16, wide.height - 16, Card(wide.height, 0.94, 26));
    auto strip = [&](SkinElement top, SkinElement middle, SkinElement low) {
        // 76, 64 and 36 add up to the canvas height of 176, so the three pieces meet without gap
        // or overlap.
        sheet.Put(wide, {{top, 0, 0, wide.width, 76}, {middle, 0, 76, wide.width, 64}, {low, 0, 140, wide.width, 36}});
    };
    strip(Info_Top, Info_Middle, Info_Bottom);
    sheet.Same(Info_Middle_Background, Info_Middle);
    sheet.Same(Info_Middle_Background_Full, Info_Middle);
    sheet.Same(CES_Main_Top, Info_Top);
    sheet.Same(CES_Main_Middle, Info_Middle);
    sheet.Same(CES_Main_Bottom, Info_Bottom);
    sheet.Same(CES_Tech_Description_Top, Info_Top);
    sheet.Same(CES_Tech_Description_Middle, Info_Middle);
    sheet.Same(CES_Tech_Description_Bottom, Info_Bottom);

    Canvas bar(176, 36 + 178 + 36);
    Draw(bar, 8, 8, bar.width - 16, bar.height - 16, Card(bar.height, 0.82, 22));
    const std::vector<Sheet::Piece> pieces = {
        {Missile_Bar_Top, 0, 0, 176, 36}, {Missile_Bar_Middle, 0, 36, 176, 178}, {Missile_Bar_Bottom, 0, 214, 176, 36}};
    sheet.Put(bar, pieces);
    for (SkinElement first : {Unit_Bar_Top, Unit_Bar_Top_Mask, Construction_Unit_Bar_Top})
        sheet.Same(first, Missile_Bar_Top, 3);

    // Lone pieces of lines and corners.
    Canvas cross(36, 36);
    // Centred on 18, with the same ink that CardLine reaches at its lower end, so the cross
    // matches the sides of a card.
    cross.Fill(Rect(16.5, 0, 3, 36), Faded(kFrame, 0.55));
    cross.Fill(Rect(0, 16.5, 36, 3), Faded(kFrame, 0.55));
    sheet.Put(Frame_Cross, cross);
    sheet.Same(Frame_Left_Top_Left, Main2_WindowTop_Left);
    sheet.Same(Frame_Right_Top_Top, Main2_WindowTop_Center);
    sheet.Same(Frame_Right_Top_Right, Main2_WindowTop_Right);
    sheet.Same(Frame_Right_Bottom_Left, Main2_WindowBottom_Left);
    sheet.Same(Frame_Right_Bottom_Bottom, Main2_WindowBottom_Center);
    sheet.Same(Frame_Left_Bottom_Right, Main2_WindowBottom_Right);
}
