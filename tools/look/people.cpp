/*
 * Paints portraits and emblems as layered flat shapes and saves them as PNG files. DrawPeople
 * drives it all: for each row of the leader table it takes a new canvas, lays the backdrop, paints
 * the figure over it and saves the result under the row's number. A faceless portrait and the
 * tutorial's picture reuse the same backdrop, and a second loop puts the emblem outlines on
 * shields. Nothing is kept between pictures, so what matters is the order of painting within one:
 * later shapes cover earlier ones.
 */
#include <algorithm>

#include "noise.h"
#include "palette.h"
#include "pictures.h"
#include "plate.h"

// Leaders of nations: heads in two planes, lit from the upper left like everything else, before a dark scope.

enum class Hair { Short, Long, Bun, Bald, Curly, Side };
// Hats are painted last, over the hair. Scarf is the one that also has a part behind the head, so
// it appears twice in DrawLeader.
enum class Hat { None, Cap, Beret, Scarf };
// Suit has shapes of its own; the other three share the collar lambda in DrawLeader and differ in
// its ink and reach.
enum class Dress { Suit, Uniform, Coat, Collar };

// The rows of kLeaders fill this by position. The three colours are plain unsigned numbers, so
// reordering them here without the table would still compile and swap, say, hair and dress.
struct Leader {
    unsigned skin, hair, dress;
    Hair style;
    Hat hat;
    Dress clothes;
    bool beard, glasses;
};

// A row's position is its file number: the 16 rows become LEADER_0 to LEADER_15. Add new leaders
// at the end, since a row put in between renumbers the files of those after it.
static const Leader kLeaders[] = {
    {0xE0B79A, 0x3B3330, 0x2F4654, Hair::Short, Hat::None, Dress::Suit, false, false},
    {0xC08A66, 0x1E1B1B, 0x3E4A3C, Hair::Short, Hat::Cap, Dress::Uniform, false, false},
    {0xE8C5AC, 0xB9A58A, 0x4A3446, Hair::Bun, Hat::None, Dress::Collar, false, false},
    {0x8A5A42, 0x1A1718, 0x34424E, Hair::Bald, Hat::None, Dress::Suit, true, true},
    {0xD9A988, 0x6A6D70, 0x2B3A46, Hair::Side, Hat::None, Dress::Suit, false, true},
    {0xE3BC9E, 0x2A2422, 0x574A35, Hair::Long, Hat::None, Dress::Coat, false, false},
    {0x6E4734, 0x141214, 0x5A2F2C, Hair::Curly, Hat::None, Dress::Collar, false, false},
    {0xCF9C78, 0x38302C, 0x39463A, Hair::Short, Hat::Beret, Dress::Uniform, true, false},
    {0xDDB08E, 0xC9CDCE, 0x31414C, Hair::Side, Hat::None, Dress::Suit, true, false},
    {0xB67E5A, 0x201B1A, 0x35586A, Hair::Long, Hat::Scarf, Dress::Coat, false, false},
    {0xE6C2A8, 0x8C4A2C, 0x2E4A44, Hair::Long, Hat::None, Dress::Suit, false, true},
    {0x9C6A4C, 0x1C191A, 0x4A4A52, Hair::Short, Hat::None, Dress::Collar, false, false},
    {0xE9CBB4, 0xD8D2C4, 0x3A3550, Hair::Bun, Hat::None, Dress::Suit, false, true},
    {0xC69470, 0x2C2725, 0x2C3B33, Hair::Bald, Hat::Cap, Dress::Uniform, true, false},
    {0x5E3D2E, 0x121112, 0x40566A, Hair::Short, Hat::None, Dress::Suit, false, true},
    {0xD6A482, 0x191617, 0x6A5A34, Hair::Side, Hat::None, Dress::Coat, false, false},
};

// The outlines below are written in fixed pixels for this size, so changing it does not scale the
// figures.
constexpr double kWidth = 368, kHeight = 512;

// Covers the whole canvas, so it has to come before anything else is painted.
static void Backdrop(Canvas& canvas) {
    canvas.Everywhere(Around({130, 130}, 0, Hex(0x35596C), 470, Hex(0x0C171D)));
    // The scope's centre lies halfway across the width (368 / 2 = 184) and somewhat above the
    // middle of the height, behind the head.
    const Point o{184, 214};
    canvas.Fill(Band(o, 161, 164), Faded(kCold, 0.28));
    // Each tick is made upright above the centre and then turned about it: 60 steps of 6 degrees
    // close the circle. When i divides by 5 the tick is 13 long instead of 6, which gives 12 long
    // ones. They start at radius 157, just inside the ring, and point inwards.
    for (int i = 0; i < 60; i++)
        canvas.Fill(Rect(o.x - 1.25, o.y - 157, 2.5, i % 5 ? 6 : 13).Turned(i * 6, o), Faded(kCold, 0.2));
}

// The face seen a little from the left: its right part lies in the shade.
static Outline HeadShape() {
    // Both DrawLeader and Shadow use this outline, so a change here moves the faceless portrait
    // too. Brows, eyes, glasses and hats are placed by their own numbers and would have to be
    // moved by hand.
    Outline::Loop loop{{124, 176}, {128, 128}, {152, 96},  {188, 88},  {224, 98},  {246, 130}, {249, 178},
                       {243, 222}, {226, 258}, {198, 282}, {174, 281}, {147, 256}, {129, 220}};
    return Softened(Outline(loop), 26);
}

// Paints from back to front: rear hair and scarf, bust, ear and face, features, beard, glasses,
// front hair, hat. The backdrop must already be on the canvas. Moving a step changes what hides
// what.
static void DrawLeader(Canvas& canvas, const Leader& l) {
    // A little cold blue in the skin ties the warm tones of the table to the backdrop.
    const Ink skin = Mixed(Hex(l.skin), Hex(0x9FC3D4), 0.12), hair = Hex(l.hair), dress = Hex(l.dress);
    // Can be applied twice for a stronger light, as the lapels and the uniform's collar do.
    auto lit = [](Ink ink) { return Mixed(ink, Hex(0xE8F4F8), 0.14); };
    // Translucent, so that one ink can darken skin and cloth alike and still let their colours
    // through.
    const Ink shade = Hex(0x0A2430, 0.42);

    // Hair behind the head
    if (l.style == Hair::Long)
        canvas.Fill(Softened(Outline({{104, 150},
                                      {130, 84},
                                      {190, 64},
                                      {246, 84},
                                      {268, 150},
                                      {272, 300},
                                      {240, 330},
                                      {128, 330},
                                      {100, 300}}),
                             30),
                    Mixed(hair, kBlack, 0.15));
    // The disc reaches from y = 40 to 108 while the head begins at 88, so its lower part
    // disappears behind the face and front hair and the knot stands out on top.
    if (l.style == Hair::Bun) canvas.Fill(Disc({206, 74}, 34), hair);
    if (l.style == Hair::Curly) {
        // A fixed seed, so the curls do not depend on what was drawn before.
        Dice dice(9);
        for (int i = 0; i < 26; i++) {
            // The angle counts from straight up and grows by 0.21 a step, from -2.7 to 2.55. The
            // curls thus run from the lower left over the crown to the lower right and leave a gap
            // below for the neck.
            const double a = -2.7 + i * 0.14 * 1.5;
            canvas.Fill(Disc({187 + 78 * std::sin(a), 158 - 82 * std::cos(a)}, dice.Between(22, 30)), hair);
        }
    }
    // The rear cloth of the scarf. It must lie under the neck and face; the front part follows in
    // the hat switch.
    if (l.hat == Hat::Scarf)
        canvas.Fill(Softened(Outline({{100, 170},
                                      {118, 90},
                                      {186, 58},
                                      {256, 90},
                                      {276, 180},
                                      {284, 330},
                                      {220, 380},
                                      {130, 380},
                                      {88, 330}}),
                             34),
                    lit(dress));

    // Neck and shoulders, on a taller canvas that is laid a little higher
    constexpr int kLift = 26;
    // The bust has its own coordinates: a y here ends up 26 higher in the portrait. The additional
    // 26 rows fill the bottom edge, which the lift would otherwise leave bare.
    Canvas bust(kWidth, kHeight + kLift);
    const Outline neck({{150, 236}, {226, 236}, {230, 350}, {146, 350}});
    bust.Fill(neck, Mixed(skin, kBlack, 0.16));
    // The shade's polygon is wider than the neck on purpose; the mask cuts it off at the neck's
    // edge.
    bust.FillWithin(bust.Cover(neck), Outline({{196, 230}, {236, 230}, {236, 360}, {176, 360}}), Plain(shade));
    const Outline body = Softened(
        Outline(
            {{16, 540}, {30, 404}, {76, 360}, {140, 326}, {188, 372}, {236, 326}, {300, 360}, {342, 404}, {356, 540}}),
        20);
    // The gradient ends at 538, the full height of the taller canvas (512 + 26).
    bust.Fill(body, Downwards(320, lit(dress), 538, Mixed(dress, kBlack, 0.25)));
    const Mask onBody = bust.Cover(body);
    // Starts at the dip of the neckline and takes the half of the body right of x = 188, away from
    // the light.
    bust.FillWithin(onBody, Outline({{188, 372}, {236, 326}, {380, 340}, {380, 540}, {188, 540}}), Plain(shade));
    // Two flaps that meet at (188, 374). The reach moves their tips outwards and, half as much
    // again, down: 18 puts them at (170, 401) and (206, 401). The right one is darkened because it
    // lies in the shade.
    auto collar = [&](Ink ink, double reach) {
        bust.Fill(Outline({{140, 322}, {188, 374}, {188 - reach, 374 + reach * 1.5}, {124, 346}}), ink);
        bust.Fill(Outline({{236, 322}, {188, 374}, {188 + reach, 374 + reach * 1.5}, {252, 346}}),
                  Mixed(ink, Hex(0x0A2430), 0.42));
    };
    switch (l.clothes) {
        case Dress::Suit:
            // Shirt first, then the tie, then both lapels, whose inner edges cover the shirt's
            // sides and narrow it to a wedge.
            bust.Fill(Outline({{142, 322}, {188, 360}, {234, 322}, {214, 440}, {188, 540}, {162, 440}}), Hex(0xD5E2E6));
            bust.Fill(Outline({{180, 366}, {196, 366}, {202, 440}, {188, 540}, {174, 440}}), Hex(0x8C3A34));
            bust.Fill(Outline({{140, 320}, {188, 470}, {188, 540}, {110, 400}, {122, 338}}), lit(lit(dress)));
            bust.Fill(Outline({{236, 320}, {188, 470}, {188, 540}, {266, 400}, {254, 338}}),
                      Mixed(dress, kBlack, 0.25));
            break;
        case Dress::Uniform:
            collar(lit(lit(dress)), 18);
            bust.Fill(Rect(186.5, 392, 3, 148), Mixed(dress, kBlack, 0.45));
            // The 424.0 keeps the sum a double; an int computed from i would be a narrowing
            // conversion inside the braces. The buttons sit at 424, 460, 496 and 532, and after
            // the lift the last one is still in the picture at 506.
            for (int i = 0; i < 4; i++) bust.Fill(Disc({176, 424.0 + i * 36}, 4.6), kSand);
            for (int i = 0; i < 3; i++)
                bust.Fill(Rect(236 + i * 17, 420, 14, 9), i == 0 ? kSand : i == 1 ? kDanger : kCold);
            // Each shoulder strap is turned about its own middle, in opposite directions, to
            // follow the slope of the shoulders.
            bust.Fill(Rect(46, 378, 46, 9).Turned(-38, {69, 382}), kSand);
            bust.Fill(Rect(280, 378, 46, 9).Turned(38, {303, 382}), Mixed(kSand, kBlack, 0.3));
            break;
        case Dress::Coat:
            collar(Mixed(dress, kWhite, 0.22), 34);
            break;
        case Dress::Collar:
            collar(Hex(0xDCE7EA), 16);
            break;
    }

    // Has to come before the head, so that the face covers the top of the neck.
    canvas.Draw(bust, 0, -kLift);

    // The head in two planes
    const Outline face = HeadShape();
    // The ear is centred at the face's right edge and painted first, so the face hides its inner
    // half.
    canvas.Fill(Ellipse({250, 190}, 11, 20), Mixed(skin, kBlack, 0.35));
    canvas.Fill(face, lit(skin));
    // This mask clips the shade, the features and the beard, which lets their outlines run past
    // the face without spilling onto the backdrop.
    const Mask head = canvas.Cover(face);
    // The jagged left side, between x = 176 and 200, is the border between the lit and the dark
    // plane of the face. The straight right side lies beyond the cheek and is cut by the mask.
    canvas.FillWithin(
        head,
        Outline(
            {{200, 80}, {262, 80}, {262, 300}, {176, 300}, {196, 256}, {190, 232}, {200, 216}, {184, 200}, {196, 158}}),
        Plain(shade));
    canvas.FillWithin(head, Rect(138, 163, 38, 5), Plain(Faded(hair, 0.75)));  // brows
    // Denser than the left brow, so that it still stands out on the shaded side.
    canvas.FillWithin(head, Rect(200, 163, 38, 5), Plain(Faded(hair, 0.85)));
    for (double x : {157.0, 218.0}) canvas.FillWithin(head, Ellipse({x, 182}, 8.5, 4), Plain(Hex(0x1A2226, 0.85)));
    canvas.FillWithin(head, Rect(168, 247, 36, 3.6), Plain(Hex(0x5A2A26, 0.7)));
    // The beard's upper edge lies at y = 236 in the middle, above the mouth at 247, and so paints
    // over it. That is why a second mouth line follows.
    if (l.beard) {
        const Outline beard(
            {{124, 208}, {142, 222}, {160, 236}, {210, 236}, {232, 222}, {250, 200}, {250, 300}, {124, 300}});
        canvas.FillWithin(head, Outline(beard), Plain(Faded(hair, 0.92)));
        canvas.FillWithin(head, Rect(166, 246, 40, 4), Plain(Mixed(skin, kBlack, 0.45)));
    }
    // The lenses reach from 134 to 180 and from 193 to 239. The bridge, from 179 to 194, overlaps
    // each by one pixel so that no gap shows. The rim comes after the tinted glass to keep its
    // inner edge crisp.
    if (l.glasses) {
        for (double x : {157.0, 216.0}) {
            const Outline rim = Line(RoundedRect(x - 23, 168, 46, 30, 10).loops[0], 3.6, true);
            canvas.Fill(RoundedRect(x - 23, 168, 46, 30, 10), Hex(0xBAD8E0, 0.16));
            canvas.Fill(rim, Hex(0x11191D));
        }
        canvas.Fill(Rect(179, 178, 15, 3.4), Hex(0x11191D));
    }

    // Hair before the head
    const Ink sheen = Mixed(hair, kCold, 0.18);
    // Each outline runs over the crown and comes back along the hairline, leaving the face open.
    // The sheen is on the left, where the light comes from. Short and Curly share one shape, since
    // the curls are already behind the head.
    switch (l.style) {
        case Hair::Short:
        case Hair::Curly:
            canvas.Fill(Softened(Outline({{118, 170},
                                          {116, 112},
                                          {146, 76},
                                          {190, 66},
                                          {236, 78},
                                          {260, 118},
                                          {256, 176},
                                          {246, 150},
                                          {238, 126},
                                          {206, 114},
                                          {160, 118},
                                          {134, 132},
                                          {128, 160}}),
                                 12),
                        Across(116, sheen, 250, hair));
            break;
        case Hair::Side:
            canvas.Fill(Softened(Outline({{118, 168},
                                          {114, 104},
                                          {150, 70},
                                          {210, 62},
                                          {256, 92},
                                          {260, 170},
                                          {246, 146},
                                          {236, 118},
                                          {180, 132},
                                          {142, 112},
                                          {130, 138}}),
                                 12),
                        Across(116, sheen, 250, hair));
            break;
        case Hair::Long:
        case Hair::Bun:
            canvas.Fill(Softened(Outline({{112, 200},
                                          {110, 116},
                                          {150, 74},
                                          {192, 66},
                                          {240, 78},
                                          {266, 124},
                                          {262, 204},
                                          {250, 160},
                                          {232, 124},
                                          {196, 102},
                                          {152, 126},
                                          {130, 160}}),
                                 16),
                        Across(112, sheen, 256, hair));
            break;
        // The hair colour still matters here: brows and beard are painted with it.
        case Hair::Bald:
            break;
    }
    switch (l.hat) {
        case Hat::Cap:
            canvas.Fill(
                Softened(Outline({{96, 104}, {112, 52}, {190, 30}, {268, 52}, {282, 104}, {256, 122}, {120, 122}}), 14),
                Across(96, lit(dress), 282, Mixed(dress, kBlack, 0.3)));
            // The band covers the lower edge of the crown, and the peak, painted next, overlaps
            // the band by two pixels.
            canvas.Fill(Rect(118, 102, 142, 22), Mixed(dress, kBlack, 0.5));
            canvas.Fill(Softened(Outline({{110, 122}, {262, 122}, {248, 142}, {186, 150}, {124, 142}}), 10),
                        Hex(0x0E1316));
            canvas.Fill(Outline({{188, 62}, {198, 84}, {188, 98}, {178, 84}}), kSand);
            break;
        case Hat::Beret:
            // The beret has fixed reds and does not follow the leader's dress colour.
            canvas.Fill(
                Softened(
                    Outline(
                        {{110, 126}, {104, 84}, {160, 48}, {250, 48}, {292, 82}, {284, 118}, {256, 112}, {150, 118}}),
                    22),
                Across(104, Hex(0xA84A40), 290, Hex(0x4E201D)));
            canvas.Fill(Disc({146, 92}, 8), kSand);
            break;
        case Hat::Scarf:
            // Frames the face and hides most of the front hair; together with the cloth painted
            // behind the head it closes the scarf.
            canvas.Fill(Softened(Outline({{106, 210},
                                          {106, 112},
                                          {150, 66},
                                          {192, 58},
                                          {242, 72},
                                          {272, 124},
                                          {270, 212},
                                          {252, 160},
                                          {230, 116},
                                          {190, 98},
                                          {150, 116},
                                          {128, 164}}),
                                 18),
                        Across(106, Mixed(lit(dress), kWhite, 0.12), 270, Mixed(dress, kBlack, 0.25)));
            break;
        case Hat::None:
            break;
    }
}

static Canvas Shadow(const Face& bold, const char* sign) {
    Canvas canvas(kWidth, kHeight);
    Backdrop(canvas);
    // The shoulders of DrawLeader's body with the lift of 26 already taken off, as in 540 - 26 =
    // 514. The dip in the middle is shallower, because no neck is painted here.
    canvas.Fill(Softened(Outline({{16, 514},
                                  {30, 378},
                                  {76, 334},
                                  {140, 300},
                                  {188, 318},
                                  {236, 300},
                                  {300, 334},
                                  {342, 378},
                                  {356, 514}}),
                         20),
                Hex(0x14252E));
    canvas.Fill(HeadShape(), Hex(0x1C323D));
    canvas.Fill(bold.Centred(sign, 120, {187, 186}), Faded(kFrame, 0.8));
    return canvas;
}

// A star or sun: points between two radii.
static Outline Star(Point o, int points, double outer, double inner) {
    Outline::Loop loop;
    // Two corners for each point, outer radius on even steps and inner on odd. Five points give
    // ten corners 36 degrees apart. The first has angle 0 and so stands straight above the centre,
    // since y grows downwards.
    for (int i = 0; i < points * 2; i++) {
        const double a = i * std::acos(-1) / points, r = i % 2 ? inner : outer;
        loop.push_back({o.x + r * std::sin(a), o.y - r * std::cos(a)});
    }
    return Outline(loop);
}

// Emblems of nations, flat and in one colour on a dark shield.
static std::vector<Outline> Emblems() {
    // The common centre on the 128 pixel icon, about which the stars, arrows and wheel are built.
    const Point o{64, 62};
    Outline waves, peaks, chevrons, arrows, tower, wings, wheel, rings, tree;
    for (int row = 0; row < 3; row++) {
        Outline::Loop line;
        // A step of 0.785 is about an eighth of a turn, so 24 steps make three full waves between
        // x = 34 and 94.
        for (int i = 0; i <= 24; i++) line.push_back({34 + i * 2.5, 46.0 + row * 17 + 5 * std::sin(i * 0.785)});
        waves.Add(Line(line, 7));
    }
    peaks = Outline({{28, 86}, {52, 40}, {64, 62}, {76, 48}, {100, 86}});
    for (double y : {36.0, 56.0, 76.0}) chevrons.Add(Line({{38, y + 14}, {64, y}, {90, y + 14}}, 8));
    // One upright arrow, shaft and tip, turned both ways about the centre to make a crossed pair.
    for (double turn : {-45.0, 45.0})
        arrows.Add(Rect(60.5, 34, 7, 60).Turned(turn, o)).Add(Outline({{64, 22}, {77, 40}, {51, 40}}).Turned(turn, o));
    tower = Outline({{44, 92},
                     {48, 54},
                     {42, 54},
                     {42, 34},
                     {51, 34},
                     {51, 42},
                     {59, 42},
                     {59, 34},
                     {69, 34},
                     {69, 42},
                     {77, 42},
                     {77, 34},
                     {86, 34},
                     {86, 54},
                     {80, 54},
                     {84, 92}});
    wings = Outline({{64, 96},
                     {56, 66},
                     {26, 58},
                     {24, 40},
                     {54, 48},
                     {58, 32},
                     {70, 32},
                     {74, 48},
                     {104, 40},
                     {102, 58},
                     {72, 66}});
    wheel = Band(o, 27, 34);
    // Each bar passes through the centre and ends inside the rim, so four bars 45 degrees apart
    // make eight spokes.
    for (int i = 0; i < 4; i++) wheel.Add(Rect(61, 30, 6, 64).Turned(i * 45, o));
    rings = Band({50, 52}, 14, 20).Add(Band({78, 52}, 14, 20)).Add(Band({64, 76}, 14, 20));
    tree = Outline({{64, 22},
                    {80, 46},
                    {72, 46},
                    {88, 68},
                    {78, 68},
                    {94, 88},
                    {69, 88},
                    {69, 100},
                    {59, 100},
                    {59, 88},
                    {34, 88},
                    {50, 68},
                    {40, 68},
                    {56, 46},
                    {48, 46}});
    // The order here gives the file numbers, ICON_0 to ICON_11; append new emblems rather than
    // inserting them.
    return {Star(o, 5, 36, 15), waves, peaks, Star(o, 12, 36, 25), chevrons, arrows, tower, wings, wheel,
            Star(o, 4, 38, 11), rings, tree};
}

void DrawPeople(const std::string& data, const Icons& icons, const Face& bold) {
    int number = 0;
    for (const Leader& leader : kLeaders) {
        Canvas canvas(kWidth, kHeight);
        Backdrop(canvas);
        DrawLeader(canvas, leader);
        SavePng(canvas, data + "/Images/Leaders/LEADER_" + std::to_string(number++) + ".png");
    }
    SavePng(Shadow(bold, "?"), data + "/Images/Missing_Portrait.png");

    // The voice of the tutorial is no person.
    Canvas guide(kWidth, kHeight);
    Backdrop(guide);
    // At 220 wide from x = 74 and y = 104, the icon's middle is (184, 214), the centre of the
    // scope.
    icons.Draw(guide, "command_post", 74, 104, 220, kIcon);
    guide.Fill(bold.Centred("HEADQUARTERS", 38, {184, 430}, 3), kText);
    SavePng(guide, data + "/Images/TUTORIAL_PORTRAIT.png");

    // Starts again at 0, because the icons are numbered apart from the leaders.
    number = 0;
    for (const Outline& emblem : Emblems()) {
        Canvas canvas(128, 128);
        const Outline shield({{20, 12}, {108, 12}, {108, 78}, {64, 120}, {20, 78}});
        // The shield covers the inner half of this 7 wide line and the cold line of 3 covers a
        // little more, which leaves about two dark pixels around the edge.
        canvas.Fill(Line(shield.loops[0], 7, true), kInk);
        canvas.Fill(shield, Downwards(12, Hex(0x2F5064), 120, Hex(0x122029)));
        canvas.Fill(Line(shield.loops[0], 3, true), kCold);
        // Shrinking by 0.86 moves the centre towards the origin; the shift of 9 brings it back to
        // x = 64, and the smaller one of 5 leaves it slightly high, where the shield is widest.
        canvas.Fill(emblem.Scaled(0.86).Moved(9, 5), kSand);
        SavePng(canvas, data + "/Images/Faction_Icons/ICON_" + std::to_string(number++) + ".png");
    }
}
