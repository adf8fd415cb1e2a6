/*
 * Paints signs, pointers and line patterns, and hands each finished canvas to the sheet. DrawSigns
 * and DrawCursors work through small local helpers that lay a dark shape first and a coloured one
 * over it, so a sign keeps an edge on a bright ground. Many elements are reached as a first
 * element plus an index, so the tables of icon names must keep the order of the SkinElement
 * values. DrawPatterns stores its strips under a name and a file instead of an element.
 */
#include <cmath>

#include "noise.h"
#include "palette.h"
#include "plate.h"
#include "skin.h"

// Signs that stand alone or on other elements.

void DrawSigns(Sheet& sheet, const Icons& icons, const Face& bold) {
    // The canvas is square and the icon fills it from edge to edge, so size is both the picture's
    // size and the icon's.
    auto sign = [&](SkinElement element, const char* icon, double size, Ink ink) {
        Canvas canvas(size, size);
        icons.Draw(canvas, icon, 0, 0, size, ink);
        sheet.Put(element, canvas);
    };

    // Orders
    const struct {
        // The picture is drawn once for now, and before then shares it through Same.
        SkinElement now, before;
        const char* icon;
    } orders[] = {{Main2_IconMove, Info_MoveIcon, "order_move"},
                  {Main2_IconAttack, Info_AttackIcon, "order_attack"},
                  {Main2_IconFollow, Info_FollowIcon, "order_follow"},
                  {Main2_IconAddMissiles, Info_RefillIcon, "load_missiles"},
                  {Main2_IconAddAircraft, Info_ReplenishIcon, "load_aircraft"},
                  {Main2_IconShiftUp, Info_StateUpIcon, "state_up"},
                  {Main2_IconShiftDown, Info_StateDownIcon, "state_down"},
                  {Main2_IconCancelOrders, Info_CancelOrdersIcon, "order_cancel"}};
    for (const auto& order : orders) {
        sign(order.now, order.icon, 48, kText);
        sheet.Same(order.before, order.now);
    }
    sign(Main2_IconReturnToBase, "order_return", 48, kText);
    sign(Info_SurfaceIcon, "order_surface", 48, kText);
    sign(Info_SubmergeIcon, "order_dive", 48, kText);
    sign(Info_DeleteUnitIcon, "delete", 56, kDanger);
    sign(Trash_Icon, "delete", 48, kText);

    // The unit panel
    sign(Main2_WeaponWeaponIcon, "order_attack", 30, Faded(kFrame, 1));
    sign(Main2_WeaponRadarIcon, "radar_cover", 30, Faded(kFrame, 1));
    sign(Main2_WeaponStockpileIcon, "stockpile", 30, Faded(kFrame, 1));
    auto lamp = [&](SkinElement element, Ink ink) {
        Canvas canvas(20, 20);
        // The dark disc shows as a rim 2.5 wide around the coloured one.
        canvas.Fill(Disc({10, 10}, 8.5), Faded(kInk, 0.85));
        canvas.Fill(Disc({10, 10}, 6), ink);
        sheet.Put(element, canvas);
    };
    lamp(Main2_WeaponOn, kGood);
    lamp(Main2_WeaponOff, kDanger);
    sign(Main2_NuclearIndicator, "radiation", 48, kDanger);
    Canvas arrow(20, 20);
    arrow.Fill(Outline({{4, 2.5}, {16, 10}, {4, 17.5}}), kSand);
    sheet.Put(Main2_CurrentOrderArrow, arrow);
    Canvas small(24, 24);
    small.Fill(Outline({{8, 4}, {17, 12}, {8, 20}}), Faded(kFrame, 0.9));
    sheet.Put(Main2_Journal_Arrow_Right, small);
    // Mirrored from the right arrow, so a change to its shape reaches both.
    sheet.Put(Main2_Journal_Arrow_Left, small.Mirrored());
    Canvas up(96, 32);
    up.Fill(Line({{28, 23}, {48, 9}, {68, 23}}, 5), kText);
    sheet.Put(Main2_Up_Arrow, up);

    Canvas forbidden(94, 94);
    // 17 + 60 + 17 = 94, so the sign sits in the middle with a clear margin.
    icons.Draw(forbidden, "forbidden", 17, 17, 60, Faded(kDanger, 0.9));
    sheet.Put(Green_Disable_Sign, forbidden);
    Canvas close(64, 64);
    // Both dark strokes come before both light ones; otherwise the second dark stroke would cut
    // through the first light one. They are 5 wider, which leaves an edge of 2.5 on either side.
    close.Fill(Line({{16, 16}, {48, 48}}, 12), Faded(kInk, 0.8));
    close.Fill(Line({{48, 16}, {16, 48}}, 12), Faded(kInk, 0.8));
    close.Fill(Line({{17.5, 17.5}, {46.5, 46.5}}, 7), kText);
    close.Fill(Line({{46.5, 17.5}, {17.5, 46.5}}, 7), kText);
    sheet.Put(CES_Close_Sign, close);
    Canvas bracket(64, 64);
    // Under the even-odd rule the area inside both rectangles counts as outside, which leaves a
    // frame 3 wide.
    bracket.Fill(Rect(2, 2, 60, 60).Add(Rect(5, 5, 54, 54)), Faded(kFrame, 0.7), Rule::EvenOdd);
    sheet.Put(CES_Close_Sign_Bracket, bracket);

    // Radiation stands behind its figure, so it is dim.
    Canvas radiation(140, 140);
    const Point o{70, 70};
    radiation.OuterGlow(Disc(o, 64), 2.6, Faded(kBlack, 0.9));
    // The light's centre lies 30 above the disc's. The disc's lowest point is 94 away from it, so
    // a radius of 95 takes the gradient across the whole disc.
    radiation.Fill(Disc(o, 64), Around({70, 40}, 0, Hex(0x2B4B5C, 0.96), 95, Hex(0x152831, 0.96)));
    icons.Draw(radiation, "radiation", 20, 20, 100, Faded(kSand, 0.42));
    // A tick every 30 degrees, starting at radius 60, where the outer ring begins. Those at 0, 90,
    // 180 and 270 degrees are twice as long.
    for (int i = 0; i < 12; i++)
        radiation.Fill(Rect(68.6, 10, 2.8, i % 3 == 0 ? 8 : 4).Turned(i * 30, o), Faded(kFrame, 0.9));
    radiation.Fill(Band(o, 60, 64), kFrame);
    sheet.Put(Main2_Radiation_Sign, radiation);
    sheet.Same(Pollution_Frame, Main2_Radiation_Sign);

    // Kinds of forces
    const struct {
        SkinElement element;
        const char* icon;
    } categories[] = {{Construction_Category_Ground, "tank"},
                      {Construction_Category_Naval, "cruiser"},
                      {Construction_Category_Satellite, "spy_satellite"},
                      {Construction_Category_Airborne, "fighter"},
                      {Construction_Category_Missile, "ballistic_missile"}};
    for (const auto& category : categories) {
        sign(category.element, category.icon, 80, kDim);
        // The second picture of a category lies five values before the first, so the two runs must
        // keep the same order and stay five apart.
        sign(SkinElement(category.element - 5), category.icon, 80, kTitle);
    }

    // Readiness of units, seen on the map
    auto disc = [&](SkinElement element, Ink ink, const char* icon, Ink on) {
        Canvas canvas(56, 56);
        // The rim's strength follows the ink's own alpha, so a half-clear ink gets a rim of 0.375
        // and not a heavy dark ring.
        canvas.Fill(Disc({28, 28}, 26), Faded(kInk, 0.75 * ink.a));
        canvas.Fill(Disc({28, 28}, 22.5), ink);
        // A null icon leaves the bare disc. Otherwise the icon of 32 is centred, as 12 + 32 + 12 =
        // 56.
        if (icon) icons.Draw(canvas, icon, 12, 12, 32, on);
        sheet.Put(element, canvas);
    };
    disc(Signal_Green, kGood, "check", kInk);
    disc(Signal_Red, kDanger, "cross", kInk);
    disc(Signal_YellowHourglasses, kWarning, "waiting", kInk);
    disc(Signal_NoBombers, kDanger, "bomber", kInk);
    disc(Signal_NoWarheads, kDanger, "bomb", kInk);
    sheet.Same(Signal_Waiting, Signal_YellowHourglasses);
    disc(Signal_YellowDisabled, kWarning, "forbidden", kInk);
    Canvas open(56, 56);
    // The dark band reaches 2.5 beyond the green one on both sides, and the middle stays open.
    open.Fill(Band({28, 28}, 16, 26), Faded(kInk, 0.6));
    open.Fill(Band({28, 28}, 18.5, 23.5), Faded(kGood, 0.75));
    sheet.Put(Signal_TranspGreen, open);
    auto alarm = [&](SkinElement element, Ink ink) {
        Canvas canvas(56, 56);
        // The dark copy is drawn 10 larger about the same centre, which makes an edge around the
        // sign. It runs from -1 to 57, so its outermost pixel on each side falls off the canvas.
        icons.Draw(canvas, "warning", -1, -1, 58, Faded(kInk, 0.8));
        icons.Draw(canvas, "warning", 4, 4, 48, ink);
        sheet.Put(element, canvas);
    };
    alarm(Signal_RedWarning, kDanger);
    alarm(Signal_YellowWarning, kWarning);
    Canvas shout(56, 56);
    shout.Fill(Disc({28, 28}, 26), Faded(kInk, 0.75));
    shout.Fill(Disc({28, 28}, 22.5), kDanger);
    // The bar runs from 13 to 32 and the dot from 36 to 42, both centred on 28.
    shout.Fill(Rect(25, 13, 6, 19), kInk);
    shout.Fill(Rect(25, 36, 6, 6), kInk);
    sheet.Put(Signal_ExclamationSign, shout);

    // Ranges that the map shows
    const char* const coverage[] = {"jammer",      "radar_missile",    "radar_air",         "radar_surface",
                                    "sonar",       "radar_space",      "spy_satellite",     "sam",
                                    "interceptor", "tactical_missile", "ballistic_missile", "optics"};
    // The names serve two runs of elements, coloured and grey, in the same order. The bound of 12
    // is written by hand, so a new name needs a higher bound and a new element in both runs.
    for (int i = 0; i < 12; i++) {
        sign(SkinElement(Coverage_Jammers + i), coverage[i], 48, kIcon);
        sign(SkinElement(Coverage_Jammers_Grey + i), coverage[i], 48, Faded(kFrame, 0.65));
    }
    const char* const overlays[] = {"production", "science", "espionage", "territory", "terrain", "population", "city"};
    for (int i = 0; i < 7; i++) sign(SkinElement(Overlay_Production + i), overlays[i], 48, kIcon);

    // What an offer gives and takes: an arrow into a tray and out of it
    auto trade = [&](SkinElement element, bool get, Ink ink) {
        Canvas canvas(48, 48);
        canvas.Fill(Outline({{6, 28}, {11, 28}, {11, 38}, {37, 38}, {37, 28}, {42, 28}, {42, 43}, {6, 43}}),
                    Faded(kText, 0.7));
        // The head's base is at 20 for get and 16 for give, so a tip at 31 points down into the
        // tray and a tip at 5 points up out of it. The shaft, 5 to 21 or 14 to 30, overlaps the
        // head a little, so no seam shows.
        const double head = get ? 31 : 5, shaft = get ? 5 : 14;
        canvas.Fill(Outline({{24, head}, {34, get ? 20.0 : 16.0}, {14, get ? 20.0 : 16.0}}), ink);
        canvas.Fill(Rect(21, shaft, 6, 16), ink);
        sheet.Put(element, canvas);
    };
    trade(Icon_Get, true, kSand);
    trade(Icon_Give, false, kCold);

    // Agreements
    const char* const shares[] = {"science", "radar_cover", "radiation"};
    for (int i = 0; i < 3; i++) {
        // Two runs again: the agreement in colour and the same icon faded, both in the order of
        // shares.
        sign(SkinElement(Share_Science_Icon + i), shares[i], 48, kCold);
        sign(SkinElement(Share_Science_Disabled_Icon + i), shares[i], 48, Faded(kFrame, 0.5));
    }

    // Espionage
    sign(CES_Espionage_Intel_Icon, "espionage", 64, kIcon);
    sign(CES_Espionage_Sabotage_Icon, "mine", 64, kDanger);
    sign(CES_Espionage_Race_Enabled_Sign, "check", 48, kGood);
    sign(CES_Espionage_Race_Disabled_Sign, "cross", 48, kDanger);
    sign(CES_Settings, "settings", 64, kText);
    Canvas unknown(96, 96);
    unknown.Fill(bold.Centred("?", 76, {48, 48}), Faded(kFrame, 0.9));
    sheet.Put(CES_Espionage_Unknown_Sign, unknown);

    // War plans: letters and weapons, told apart at a glance
    const char* const letters[] = {"β", "α", "υ", "ω", "ψ", "δ"};
    sign(Planner_Icon_Nuclear, "radiation", 96, kIcon);
    for (int i = 0; i < 6; i++) {
        Canvas canvas(96, 96);
        // Half the measured width is taken from 48 to centre the letter. The first letter, β, is
        // placed 3 higher than the others.
        canvas.Fill(bold.Text(letters[i], 86, {48 - bold.Width(letters[i], 86) / 2, i == 0 ? 69.0 : 72.0}), kIcon);
        sheet.Put(SkinElement(Planner_Icon_Beta + i), canvas);
    }
    const char* const forces[] = {"carrier", "bomber", "submarine", "bomb", "silo", "ballistic_missile"};
    for (int i = 0; i < 6; i++) sign(SkinElement(Planner_Icon_Carrier + i), forces[i], 96, kIcon);
    for (int i = 0; i < 3; i++) {
        Canvas canvas(96, 96);
        // Picture i carries i + 1 slanted strokes across the upper left corner, each 11 further
        // out. The third has them at 16, 27 and 38, the last running from (4, 42) to (42, 4).
        for (int k = 0; k <= i; k++) {
            const double d = 16 + 11 * k;
            canvas.Fill(Line({{4, 4 + d}, {4 + d, 4}}, 4.5), kTitle);
        }
        sheet.Put(SkinElement(Planner_Priority_1 + i), canvas);
    }

    // Charts: table, score, people, launches, warheads, stock, yield, science, forces, cities lost
    const char* const charts[] = {"journal",   "star",      "population", "rocket", "nuclear_warhead",
                                  "stockpile", "radiation", "science",    "tank",   "city"};
    for (int i = 0; i < 10; i++) sign(SkinElement(Chart_Tab_Button_1 + i), charts[i], 80, kIcon);

    // White shapes that take colours
    Canvas full(64, 64), empty(64, 64), heavy(64, 64), white(8, 8);
    full.Fill(Disc({32, 32}, 31), kWhite);
    // The outer radius of 31 is the same for the full, the thin and the heavy circle, so swapping
    // them doesn't change the outline. The heavy one grows inwards, to 5.5 wide instead of 3.
    empty.Fill(Band({32, 32}, 28, 31), kWhite);
    heavy.Fill(Band({32, 32}, 25.5, 31), kWhite);
    white.Everywhere(Plain(kWhite));
    sheet.Put(White_Circle, full);
    sheet.Put(White_EmptyCircle, empty);
    sheet.Put(White_EmptyBoldCircle, heavy);
    sheet.Put(Main2_PureWhite, white);

    // Brackets of selected units
    auto corners = [&](SkinElement first, double length, double width) {
        Canvas all(80, 80);
        for (int i = 0; i < 4; i++) {
            // One corner is drawn at the upper left and turned about the middle to get the other
            // three. The dark one is 3 wider, 1.5 on each side. 4 + length must stay well below
            // 40, as the picture is cut there.
            const Outline corner = Line({{4, 4 + length}, {4, 4}, {4 + length, 4}}, width + 3).Turned(i * 90, {40, 40});
            all.Fill(corner, Faded(kInk, 0.7));
        }
        for (int i = 0; i < 4; i++)
            all.Fill(Line({{4, 4 + length}, {4, 4}, {4 + length, 4}}, width).Turned(i * 90, {40, 40}), kHovered);
        // i % 2 picks the column and i / 2 the row, so the elements must follow as top left, top
        // right, bottom left, bottom right. For i = 2 the part starts at (0, 40).
        for (int i = 0; i < 4; i++) sheet.Put(SkinElement(first + i), all.Part(i % 2 * 40, i / 2 * 40, 40, 40));
    };
    corners(Selection_Top_Left, 26, 5);
    corners(SelectionAlt_Top_Left, 18, 3.5);

    Canvas final(64, 64), attack(64, 64);
    final.Fill(Band({32, 32}, 20, 30), Faded(kInk, 0.6));
    final.Fill(Band({32, 32}, 23, 27), kCold);
    final.Fill(Disc({32, 32}, 6), kCold);
    sheet.Put(FinalPosition_Mark, final);
    // Fine, as it lies over the target, at up to twice this size.
    attack.Fill(Band({32, 32}, 22, 27), Faded(kInk, 0.4));
    attack.Fill(Band({32, 32}, 23.3, 25.7), kDanger);
    // Each bar runs from radius 31 in to 16, so it crosses the ring and leaves the middle of the
    // target free.
    for (int i = 0; i < 4; i++) attack.Fill(Rect(30.8, 1, 2.4, 15).Turned(i * 90, {32, 32}), kDanger);
    sheet.Put(AttackPosition_Mark, attack);
}

// The pointer, and rings with a sign within.
void DrawCursors(Sheet& sheet, const Icons& icons) {
    Canvas pointer(64, 64);
    const Outline shape({{3, 3}, {47, 21}, {27.5, 27.5}, {21, 47}});
    pointer.Shadow(shape, 2, Faded(kBlack, 0.6), {3, 3});
    // A larger arrow behind the white one gives it a dark edge; it must come after the shadow and
    // before the white shape.
    pointer.Fill(Outline({{0.5, 0.5}, {53, 21.3}, {30, 30}, {21.3, 53}}), kInk);
    pointer.Fill(shape, kWhite);
    sheet.Put(cursor_Standard, pointer);

    const Point o{32, 32};
    auto ring = [&](Canvas& canvas, double radius, Ink ink) {
        // The dark band is 9.6 wide and the coloured one 4.6, so 2.5 of dark remains inside and
        // outside. The dark part reaches radius + 4.8, so a radius above 27.2 would be cut off by
        // the canvas of 64.
        canvas.Fill(Band(o, radius - 4.8, radius + 4.8), Faded(kInk, 0.75));
        canvas.Fill(Band(o, radius - 2.3, radius + 2.3), ink);
    };
    auto order = [&](SkinElement element, const char* icon, Ink ink, double size = 30) {
        Canvas canvas(64, 64);
        canvas.Fill(Disc(o, 24), Faded(kInk, 0.35));
        ring(canvas, 26, ink);
        // Half the size is taken from the centre at 32, so another size stays centred; 30 starts
        // at 17.
        icons.Draw(canvas, icon, 32 - size / 2, 32 - size / 2, size, ink);
        sheet.Put(element, canvas);
    };
    order(cursor_Return, "order_return", kIcon);
    order(cursor_Follow, "order_follow", kIcon);
    order(cursor_Submerge, "state_down", kCold);
    order(cursor_Surface, "state_up", kCold);
    order(cursor_Disabled, "cross", kDanger);
    order(cursor_Disassemble, "order_move", kSand);

    // Four marks cross the ring of a launch; they turn on the ring of a target.
    auto marked = [&](Ink ink, double turn, double radius) {
        Canvas canvas(64, 64);
        canvas.Fill(Disc(o, 22), Faded(kInk, 0.3));
        ring(canvas, radius, ink);
        for (int i = 0; i < 4; i++) {
            // Each mark is laid dark and then coloured, 1 smaller on every side. From radius 31.5
            // to 17 it passes right across the ring, which lies between 18.2 and 27.8 at a radius
            // of 23.
            canvas.Fill(Rect(29, 0.5, 6, 14.5).Turned(i * 90 + turn, o), Faded(kInk, 0.75));
            canvas.Fill(Rect(30, 1.5, 4, 12.5).Turned(i * 90 + turn, o), ink);
        }
        return canvas;
    };
    Canvas launch = marked(kSand, 0, 23);
    icons.Draw(launch, "ballistic_missile", 19, 19, 26, kSand);
    sheet.Put(cursor_Launch, launch);
    for (int i = 0; i < 8; i++) {
        // Eight pictures turn the marks by 11.25 degrees each, from 0 to 78.75. Four marks look
        // alike after 90 degrees, so the next step is the first picture again and the turn has no
        // jump. Dividing by 8.0 keeps the fraction; whole numbers would give 11 for the second
        // picture.
        Canvas target = marked(kDanger, i * 90 / 8.0, 23);
        target.Fill(Disc(o, 4.4), kDanger);
        sheet.Put(SkinElement(cursor_Target_0 + i), target);
    }

    // These breathe.
    for (int i = 0; i < 10; i++) {
        Canvas path(64, 64);
        // One full sine over ten pictures: the eleventh would equal the first, so the movement
        // closes on itself. The radius stays between 22 and 26, and with the dark band the ring
        // ends below 31, inside the canvas.
        const double breath = std::sin(i / 10.0 * 2 * std::acos(-1));
        path.Fill(Disc(o, 24), Faded(kInk, 0.3));
        ring(path, 24 + 2 * breath, kCold);
        path.Fill(Disc(o, 4.6), kCold);
        sheet.Put(SkinElement(cursor_SelectPath_0 + i), path);

        Canvas select(64, 64);
        // Dividing by 9 makes the last picture reach exactly 10, so the brackets move from 6 to 10
        // towards the middle. Unlike the ring above, this runs one way and doesn't return to its
        // start.
        const double out = 6 + 4 * i / 9.0;
        // The first pass lays the four dark corners, the second the narrower bright ones over
        // them.
        for (int pass = 0; pass < 2; pass++)
            for (int k = 0; k < 4; k++)
                select.Fill(Line({{out, out + 14}, {out, out}, {out + 14, out}}, pass ? 4.6 : 8.4).Turned(k * 90, o),
                            pass ? kHovered : Faded(kInk, 0.75));
        sheet.Put(SkinElement(cursor_Select_0 + i), select);
    }
}

// Lines on the map: each pattern repeats along its line and takes the line's colour.
// Lines are two to ten pixels wide, so a pattern is small, and much longer than high.
void DrawPatterns(Sheet& sheet) {
    // A common height for the strips; each pattern has a length of its own.
    constexpr double kHigh = 8;
    auto save = [&](const char* name, const char* file, const Canvas& canvas) {
        sheet.PutPattern(name, std::string("UI/Lines/") + file, canvas);
    };
    // A light that runs along the line and leaves a tail.
    auto run = [&](const char* name, const char* file, double length, double base) {
        Canvas canvas(length, kHigh);
        canvas.Everywhere([&](double x, double) {
            const double t = x / length;
            // The light climbs slowly to its peak at 0.86 of the length and drops off between 0.86
            // and 0.94, so the steep end is the front and the slow climb is the tail.
            const double light = t < 0.86 ? std::pow(t / 0.86, 2.2) : 1 - Rise(0.86, 0.94, t);
            // The base is the alpha that remains where there is no light, and the light fills the
            // rest up to 1. With a base of 0.75, halfway up the tail the light is 0.5 to the power
            // 2.2, about 0.22, and the alpha about 0.8.
            return Faded(kWhite, base + (1 - base) * light);
        });
        save(name, file, canvas);
    };
    // Dashes: where one begins and how long it is.
    auto dashes = [&](const char* name, const char* file, double length, double base,
                      const std::vector<std::pair<double, double>>& places) {
        Canvas canvas(length, kHigh);
        // The base fills the whole strip first, so with 0 the gaps are clear and with 0.3 the line
        // stays faintly visible between its dashes.
        canvas.Everywhere(Plain(Faded(kWhite, base)));
        for (auto [start, size] : places) canvas.Fill(Rect(start, 0, size, kHigh), kWhite);
        save(name, file, canvas);
    };
    run("path/direction", "direction.png", 80, 0.75);
    dashes("path/direction_err", "direction_err.png", 24, 0, {{3, 12}});
    dashes("path/attack", "attack.png", 48, 0, {{6, 30}});
    // A long and a short dash, 5 to 35 and 45 to 55. The gaps are 10 between them and 14 across
    // the repeat, 9 at the end and 5 at the start.
    dashes("path/attack nuclear", "attack_nuclear.png", 64, 0, {{5, 30}, {45, 10}});
    dashes("path/follow", "follow.png", 24, 0, {{8, 8}});
    dashes("path/patrol path", "patrol_path.png", 48, 0.3, {{6, 28}});
    run("path/PatrolPoints", "patrol_points.png", 64, 0.35);
    dashes("path/PatrolPointsLand", "patrol_points_land.png", 40, 0.25, {{5, 24}});

    Canvas arrows(32, kHigh);
    arrows.Everywhere(Plain(Faded(kWhite, 0.3)));
    // The arrowhead takes the full height and runs from 8 to 22, which leaves 18 of faint line
    // before the next one.
    arrows.Fill(Outline({{8, 0}, {22, kHigh / 2}, {8, kHigh}}), kWhite);
    save("path/launch STD", "launch.png", arrows);
}
