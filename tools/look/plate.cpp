/*
 * Builds the cut-cornered plate and paints it in layers. Draw takes its edges from CutGrown, once
 * at full size and once shrunk by the line's width, then works upwards from shadow and glass to
 * the lines. Parts whose size or opacity is zero are left out.
 */
#include "plate.h"

#include <numbers>

#include "palette.h"

Outline CutGrown(double x, double y, double w, double h, double cut, double by) {
    // Keeps the slanted edge as far away as the straight ones: a cut of 20 grown by 10 becomes
    // about 25.9. Square corners stay square.
    const double corner = cut > 0 ? std::max(0.0, cut + by * (2 - std::numbers::sqrt2)) : 0;
    return corner > 0 ? Cut(x - by, y - by, w + 2 * by, h + 2 * by, corner)
                      : Rect(x - by, y - by, w + 2 * by, h + 2 * by);
}

void Draw(Canvas& canvas, double x, double y, double w, double h, const Plate& plate) {
    const Outline body = CutGrown(x, y, w, h, plate.cut, 0);
    const Outline inner = CutGrown(x, y, w, h, plate.cut, -plate.lineWidth);
    // Under the even-odd rule the area inside both outlines cancels out, leaving the band between
    // them.
    auto ring = [](const Outline& outside, const Outline& inside) { return Outline(outside).Add(inside); };

    if (plate.shadow > 0) canvas.OuterGlow(body, plate.shadow * 0.42, Faded(kBlack, 1.15));
    if (plate.ink > 0)
        canvas.Fill(ring(CutGrown(x, y, w, h, plate.cut, plate.ink), body), Faded(kInk, 0.75), Rule::EvenOdd);
    if (plate.glass) canvas.Fill(body, plate.glass);

    const Mask within = canvas.Cover(inner);
    const double top = y + plate.lineWidth, bottom = y + h - plate.lineWidth;
    if (plate.highlight > 0) canvas.FillWithin(within, Rect(x, top, w, 2), Plain(Faded(kHovered, plate.highlight)));
    if (plate.innerShadow > 0)
        canvas.FillWithin(within, Rect(x, top, w, plate.innerShadow),
                          Downwards(top, Faded(kBlack, 0.6), top + plate.innerShadow, Faded(kBlack, 0)));
    if (plate.lamp.a > 0) {
        const double lampTop = bottom - 5.5;
        canvas.FillWithin(within, Rect(x, lampTop - 8, w, 8),
                          Downwards(lampTop - 8, Faded(plate.lamp, 0.05), lampTop, Faded(plate.lamp, 0.26)));
        canvas.FillWithin(within, Rect(x, lampTop, w, 5.5), Plain(plate.lamp));
        // Spills below the plate, so it cannot use the inner mask.
        canvas.Fill(Rect(x + 2, y + h, w - 4, 2.5),
                    Downwards(y + h, Faded(plate.lamp, 0.32), y + h + 2.5, Faded(plate.lamp, 0.08)));
    }
    if (plate.line) canvas.Fill(ring(body, inner), plate.line, Rule::EvenOdd);
    // The stroke is centred on the cut edge at double width; the mask removes its outer half.
    if (plate.cut > 0 && plate.cutLine.a > 0)
        canvas.FillWithin(canvas.Cover(body),
                          Line({{x - 4, y + plate.cut + 4}, {x + plate.cut + 4, y - 4}}, 2 * plate.cutLineWidth),
                          Plain(plate.cutLine));
}
