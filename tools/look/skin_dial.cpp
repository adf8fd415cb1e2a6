#include <cmath>

#include "palette.h"
#include "plate.h"
#include "skin.h"

// The dial of the game's speed: two rings, four segments on the upper left, a button in the middle. It stands in the
// lower right corner of the screen, its centre 210 from both edges.
constexpr double kSize = 420;
static const Point kCentre{kSize / 2, kSize / 2};

static Outline SegmentShape(int step, Point centre) {
    return Band(centre, 138, 184, -90 + 22.5 * step + 1.5, -90 + 22.5 * (step + 1) - 1.5);
}
static Point SegmentMiddle(int step, Point centre) {
    const double a = (-90 + 22.5 * (step + 0.5)) * std::acos(-1) / 180;
    return {centre.x + 161 * std::sin(a), centre.y - 161 * std::cos(a)};
}

void DrawDial(Sheet& sheet, const Face& bold) {
    Canvas back(kSize, kSize);
    back.OuterGlow(Disc(kCentre, 197), 5, Faded(kBlack, 0.9));
    back.Fill(Disc(kCentre, 197), Around(kCentre, 90, Hex(0x1C303B, 0.96), 200, Hex(0x0C161C, 0.96)));
    back.Fill(Band(kCentre, 191, 195), kFrame);
    back.Fill(Band(kCentre, 122, 134), Faded(kInk, 0.85));
    back.Fill(Band(kCentre, 125, 128), kEdge);
    back.Fill(Disc(kCentre, 125), Around(kCentre, 0, Hex(0x1E3541), 125, Hex(0x122029)));
    sheet.Put(Clock2_Background, back);

    // Turns once in 100 seconds; the ticks lie below the segments.
    Canvas ticks(kSize, kSize);
    for (int i = 0; i < 60; i++) {
        const bool longer = i % 5 == 0;
        const Outline tick =
            Rect(kCentre.x - (longer ? 1.5 : 1.25), kCentre.y - 187, longer ? 3 : 2.5, longer ? 17 : 7);
        ticks.Fill(tick.Turned(i * 6, kCentre), longer ? kCold : Faded(kFrame, 0.8));
    }
    sheet.Put(Clock2_RotatingLines, ticks);

    Canvas top(kSize, kSize);
    const Ink well = Hex(0x15252E);
    top.Fill(Band(kCentre, 134, 189, -91.5, 1.5), well);
    for (int i = 0; i < 4; i++) {
        top.Fill(SegmentShape(i, kCentre), Around(kCentre, 138, Hex(0x1C343F), 184, Hex(0x2A4A59)));
        top.Fill(bold.Centred(std::to_string(i + 1), 31, SegmentMiddle(i, kCentre)), kText);
    }
    sheet.Put(Clock2_Background_Top, top);

    // The lit segments: the quarter whose lower right corner is the dial's centre.
    Canvas lit(195, 195);
    const Point corner{195, 195};
    for (int i = 0; i < 4; i++) {
        const Outline shape = SegmentShape(i, corner);
        lit.Fill(shape, Around(corner, 138, Hex(0xB5AB66), 184, Hex(0xD8CE8A)));
        lit.Fill(Band(corner, 181, 184, -90 + 22.5 * i + 1.5, -90 + 22.5 * (i + 1) - 1.5), Faded(kTitle, 0.7));
        lit.Fill(bold.Centred(std::to_string(i + 1), 31, SegmentMiddle(i, corner)), kInk);
    }
    sheet.Put(Clock2_Ticks_High, lit);

    // Turns once in 20 seconds around the button.
    Canvas inner(256, 256);
    const Point o{128, 128};
    for (int i = 0; i < 30; i++) inner.Fill(Rect(o.x - 1.25, o.y - 118, 2.5, 9).Turned(i * 12, o), Faded(kFrame, 0.8));
    inner.Fill(Outline({{o.x, o.y - 94}, {o.x - 9, o.y - 111}, {o.x + 9, o.y - 111}}), kSand);
    sheet.Put(Clock2_Rotating_Inner, inner);

    auto button = [&](SkinElement element, const std::vector<Outline>& signs) {
        Canvas canvas(180, 180);
        const Point m{90, 90};
        canvas.OuterGlow(Disc(m, 86), 2, Faded(kBlack, 0.8));
        canvas.Fill(Disc(m, 86), Around({90, 60}, 0, Hex(0x34586D), 115, Hex(0x1E3947)));
        canvas.Fill(Band(m, 83, 86), Mixed(kCold, kFrame, 0.3));
        for (const Outline& sign : signs) canvas.Fill(sign, kIcon);
        sheet.Put(element, canvas);
    };
    button(Clock2_Pause_Button, {Rect(65, 59, 19, 62), Rect(97, 59, 19, 62)});
    button(Clock2_Play_Button, {Outline({{70, 56}, {126, 90}, {70, 124}})});

    // A strip of dark under the time at the bottom of the screen.
    Canvas strip(256, 96);
    strip.Everywhere([](double x, double y) {
        const double across = std::exp(-std::pow((x - 128) / 34, 2)), down = std::min(1.0, y / 80);
        return Faded(kBlack, 0.75 * across * down * down);
    });
    sheet.Put(Clock2_Timer_Tint, strip);

    Canvas tint(640, 640);
    tint.Everywhere([](double x, double y) {
        const double d = std::hypot(x - 430, y - 430) / 430;
        return Faded(kBlack, 0.72 * std::pow(std::max(0.0, 1 - d), 0.8));
    });
    sheet.Put(Clock2_Tint, tint);

    // What is left of the pauses
    Canvas frame(360, 48), filler(360, 48);
    Plate plate;
    plate.glass = Plain(Hex(0x0A1318, 0.9));
    plate.line = Plain(Faded(kFrame, 0.85));
    plate.cut = 10;
    Draw(frame, 1, 1, 358, 46, plate);
    filler.Fill(CutGrown(5, 5, 350, 38, 8, 0), kWhite);
    sheet.Put(Clock_Pause_Frame, frame);
    sheet.Put(Clock_Pause_Filler, filler);

    // Older names; the marks of the other players stand as far from the centre as half of these are wide.
    for (SkinElement e : {Clock_Backround, Clock_Backround_Bottom, Clock_Background_Circle})
        sheet.Same(e, Clock2_Background);
    Canvas ring(398, 398);
    ring.Fill(Band({199, 199}, 195, 198), Faded(kEdge, 0.6));
    sheet.Put(Clock_Blue, ring);
    sheet.Same(Clock_Red, Clock_Blue);
    sheet.Same(Clock_Green, Clock_Blue);
    sheet.Same(Clock_Pause, Clock2_Pause_Button);
    sheet.Same(Clock_Play, Clock2_Play_Button);
    sheet.Same(Clock_Ticks, Clock2_RotatingLines);
    sheet.Same(Clock_Ticks_High, Clock2_Ticks_High);
    sheet.Same(Clock_Runner, Clock2_Rotating_Inner);
}
