/*
 * Paints the frames and backgrounds that lie behind icons and puts them on a sheet under their
 * element names. DrawSlots does the work in one pass: it picks a style from the constants, lets
 * Slot, Badge or Scope paint a fresh canvas and hands that to the sheet. Pictures with a build of
 * their own, such as the unit window, the signs and the technology rings, are painted in place.
 * Where several elements look alike, one is put and the others point to it through Same.
 */
#include <cmath>

#include "palette.h"
#include "plate.h"
#include "skin.h"

// Slots hold weapons and units, badges hold figures, scopes hold whatever takes time.

struct SlotStyle {
    // Colours of the glass without alpha, which is kept apart because it holds for both ends of
    // the gradient. Equal values, as in kOff and kBarred, give a flat surface.
    unsigned top, bottom;
    double alpha;
    Ink line, cutLine;
};
static const SlotStyle kOn = {0x264555, 0x172C37, 1, Hex(0xA0D1EB), Hex(0xDCFFFF)};
static const SlotStyle kOff = {0x132027, 0x132027, 0.95, Hex(0x5A8A97, 0.5), Hex(0x9CB3BC, 0.55)};
static const SlotStyle kNuclear = {0x5A1B16, 0x2C0D0B, 1, Hex(0xE2483A), Hex(0xFFB0A4)};
static const SlotStyle kNuclearOff = {0x2C100D, 0x1A0908, 0.95, Hex(0x8E342B), Hex(0xB86A60)};
static const SlotStyle kBarred = {0x10181D, 0x10181D, 0.95, Hex(0x5A8A97, 0.25), Hex(0x5A8A97, 0.2)};
static const SlotStyle kChosen = {0x3A667C, 0x25475A, 1, Hex(0xDCFFFF), Hex(0xFFFFFF)};

// The plate is inset by 2 pixels on each side, so a 94 pixel canvas carries a 90 pixel plate. The
// gradient runs over the same span, from 2 to height - 2, which puts the two colours right on the
// plate's edges.
static Canvas Slot(const SlotStyle& style, double width, double height, double cut) {
    Canvas canvas(width, height);
    Plate plate;
    plate.glass = Downwards(2, Hex(style.top, style.alpha), height - 2, Hex(style.bottom, style.alpha));
    plate.line = Plain(style.line);
    plate.cut = cut;
    plate.cutLine = style.cutLine;
    plate.ink = 2;
    Draw(canvas, 2, 2, width - 4, height - 4, plate);
    return canvas;
}

// The width is written as three parts of 12 because the badge is later handed to PutThree with 12
// and 12. The cut corners end at x = 8 and begin again at x = 28, so the middle part, 12 to 24,
// has no corner in it and looks the same in each column.
static Canvas Badge(unsigned top, unsigned bottom) {
    Canvas canvas(12 + 12 + 12, 34);
    // The dark shape goes first; only what reaches past the badge stays visible, as an outline.
    canvas.Fill(CutGrown(2, 2, 32, 30, 6, 2), Faded(kInk, 0.8));
    canvas.Fill(Cut(2, 2, 32, 30, 6), Downwards(2, Hex(top), 32, Hex(bottom)));
    // A thin strip of light along the top edge. It is held within the badge's own cover, otherwise
    // it would stick out over the cut corners.
    canvas.FillWithin(canvas.Cover(Cut(2, 2, 32, 30, 6)), Rect(2, 2, 32, 1.6), Plain(Faded(kWhite, 0.25)));
    return canvas;
}

struct ScopeStyle {
    unsigned top, bottom;
    Ink rim;
    // Holds for the ticks alone; the rim takes the same ink unfaded.
    double tickAlpha;
};
static const ScopeStyle kScope = {0x2B4B5C, 0x152831, Hex(0x5A8A97), 0.9};
static const ScopeStyle kScopeHovered = {0x3E6E85, 0x25475A, Hex(0xDCFFFF), 1};
static const ScopeStyle kScopeBarred = {0x3A1512, 0x1C0B0A, Hex(0xB43A30), 0.8};

// The radius leaves 4 pixels for the glow outside the disc: a size of 148 gives r = 70, one of 150
// gives 71. The parameter rim is the ring's width, style.rim its ink.
static Canvas Scope(double size, const ScopeStyle& style, double rim = 4) {
    Canvas canvas(size, size);
    const Point o{size / 2, size / 2};
    const double r = size / 2 - 4;
    canvas.OuterGlow(Disc(o, r), 2.6, Faded(kBlack, 0.95));
    const Ink light = Hex(style.top, 0.97), dark = Hex(style.bottom, 0.97);
    // Light falls from above: the gradient's centre lies 0.35 r over the middle. At the middle the
    // share of dark is 0.35 / 1.25 = 0.28, at the top edge 0.65 / 1.25 = 0.52, and it grows
    // further towards the bottom.
    canvas.Fill(Disc(o, r), [=](double x, double y) {
        const double dx = (x - o.x) / r, dy = (y - o.y + r * 0.35) / r;
        return Mixed(light, dark, std::sqrt(dx * dx + dy * dy) / 1.25);
    });
    for (int i = 0; i < 12; i++) {
        // Twelve ticks 30 degrees apart; those at 0, 90, 180 and 270 are longer. With r = 70 they
        // measure 9.8 and 5.6 pixels.
        const double length = i % 3 == 0 ? 0.14 : 0.08;
        // Each tick is built at twelve o'clock, starting at the rim's inner edge, and then turned
        // about the centre into its place.
        canvas.Fill(Rect(o.x - 1.4, o.y - r + rim, 2.8, r * length).Turned(i * 30, o),
                    Faded(style.rim, style.tickAlpha));
    }
    canvas.Fill(Band(o, r - rim, r), style.rim);
    return canvas;
}

// The second element of each Same call has been put further up in this function; keep it so when
// groups are moved or added.
void DrawSlots(Sheet& sheet, const Icons& icons) {
    auto weapon = [&](SkinElement element, const SlotStyle& style) { sheet.Put(element, Slot(style, 94, 94, 12)); };
    weapon(Main2_WeaponSlotBackground, kOff);
    weapon(Main2_WeaponSlotBackgroundHigh, kOn);
    weapon(Main2_NuclearWeaponSlotBackground, kNuclearOff);
    weapon(Main2_NuclearWeaponSlotBackgroundHigh, kNuclear);
    weapon(Main2_DisabledWeaponSlotBackground, kBarred);
    sheet.Same(Info_MissileFrame, Main2_WeaponSlotBackground);
    sheet.Same(Info_MissileFrameCheck, Main2_WeaponSlotBackgroundHigh);
    sheet.Same(Info_MissileFrameNuclear, Main2_NuclearWeaponSlotBackground);
    sheet.Same(Info_MissileFrameNuclearCheck, Main2_NuclearWeaponSlotBackgroundHigh);
    sheet.Same(Info_MissileFrameDisabled, Main2_DisabledWeaponSlotBackground);
    sheet.Same(Missile_Frame, Main2_WeaponSlotBackgroundHigh);

    auto hosted = [&](SkinElement element, const SlotStyle& style) { sheet.Put(element, Slot(style, 128, 128, 16)); };
    hosted(Main2_HostedBackground, kOn);
    hosted(Main2_HostedDisabled, kOff);
    hosted(Main2_HostedSelected, kChosen);
    sheet.Same(Info_HostedFrame, Main2_HostedBackground);
    sheet.Same(Info_HostedActiveFrame, Main2_HostedSelected);
    sheet.Same(Info_HostedDisabledFrame, Main2_HostedDisabled);
    sheet.Same(Unit_Frame, Main2_HostedBackground);
    sheet.Same(Unit_FrameDisabled, Main2_HostedDisabled);
    sheet.Same(Construction_Unit_Frame, Main2_HostedBackground);

    // Loadouts hang below the unit that carries them.
    auto strip = [&](SkinElement element, const SlotStyle& style) { sheet.Put(element, Slot(style, 128, 60, 0)); };
    // As wide as the hosted frames, 128, and with a cut of 0, so a strip lines up with the frame
    // above it.
    strip(Main2_HostedConfig, kOn);
    strip(Main2_HostedConfigNuclear, kNuclear);
    strip(Main2_HostedConfigDisabled, kBarred);
    strip(Main2_HostedConfigHangar, kOff);
    sheet.Same(Info_HostedConfigFrame, Main2_HostedConfig);
    sheet.Same(Info_HostedNuclearConfigFrame, Main2_HostedConfigNuclear);
    sheet.Same(Info_HostedDisabledConfigFrame, Main2_HostedConfigDisabled);
    sheet.Same(Info_HostedHangarFrame, Main2_HostedConfigHangar);

    sheet.Put(Main2_ConfigBackground, Slot(kOn, 138, 94, 12));
    sheet.Put(Main2_NuclearConfigBackground, Slot(kNuclear, 138, 94, 12));
    sheet.Put(Main2_DisabledConfigBackground, Slot(kBarred, 138, 94, 12));
    sheet.Put(Main2_SmallConfigBackground, Slot(kOn, 94, 64, 10));
    sheet.Put(Main2_SmallNuclearConfigBackground, Slot(kNuclear, 94, 64, 10));
    sheet.Put(Main2_SmallDisabledConfigBackground, Slot(kBarred, 94, 64, 10));
    sheet.Same(Info_UnitWConfigFrame, Main2_ConfigBackground);
    sheet.Same(Info_UnitConfigFrame, Main2_ConfigBackground);
    sheet.Same(Info_UnitConfigNuclearFrame, Main2_NuclearConfigBackground);
    sheet.Same(Info_UnitConfigDisabledFrame, Main2_DisabledConfigBackground);

    // The window in which a unit stands: light above the horizon, dark ground below.
    Canvas window(288, 228);
    Plate pane;
    // Only y counts, which keeps the bands level. The upper gradient runs from y = 4 to 144 and
    // the lower from 144 to 224; each divisor is the length of its span, so moving the horizon
    // means changing both.
    pane.glass = [](double, double y) {
        return y < 144 ? Mixed(Hex(0x25495B), Hex(0x12252F), (y - 4) / 140)
                       : Mixed(Hex(0x0A161C), Hex(0x081117), (y - 144) / 80);
    };
    pane.line = Plain(Faded(kFrame, 0.9));
    pane.cut = 16;
    pane.cutLine = kHovered;
    pane.ink = 2;
    Draw(window, 2, 2, 284, 224, pane);
    sheet.Put(Main2_UnitWindow, window);
    sheet.Same(Info_UnitFrame, Main2_UnitWindow);

    sheet.PutThree(Main2_WeaponNumberTint_Left, Badge(0xD9CF8B, 0xB0A660), 12, 12);
    sheet.PutThree(Main2_WeaponNumberRedTint_Left, Badge(0xFF6A5C, 0xD8352A), 12, 12);
    // Three parts of 16 again, matching the 16 and 16 given to PutThree below. The plate is inset
    // by 1 pixel: 46 by 42 on 48 by 44.
    Canvas time(16 + 16 + 16, 44);
    Plate plate;
    plate.glass = Plain(Hex(0x0A1318, 0.92));
    plate.line = Plain(Faded(kFrame, 0.85));
    plate.lineWidth = 2.5;
    plate.cut = 8;
    Draw(time, 1, 1, 46, 42, plate);
    sheet.PutThree(Main2_HostedNumberTint_Left, time, 16, 16);

    sheet.Put(Main2_Research_Button, Scope(148, kScope));
    sheet.Put(CES_Bld_Frame, Scope(150, kScope));
    sheet.Put(CES_Bld_Frame_Highlight, Scope(150, kScopeHovered));
    sheet.Put(CES_Bld_Frame_Disabled, Scope(150, kScopeBarred));
    sheet.Same(Planner_Icon_Background_Selected, CES_Bld_Frame_Disabled);
    sheet.Same(Chart_Button_Background, CES_Bld_Frame);

    // Overlays of scopes: light from within and a plus at the upper right.
    Canvas add(148, 148);
    // Made to fit the scope of 148: centre 74 and radius 70 are what Scope works out for that
    // size, and the band from 66 to 70 covers its rim of 4. Change them together.
    add.Fill(Disc({74, 74}, 70), Around({74, 50}, 0, Faded(kHovered, 0.22), 90, Faded(kHovered, 0.05)));
    add.Fill(Band({74, 74}, 66, 70), kHovered);
    // The dark disc is larger by 3 pixels and parts the sand one from the ring beneath. The plus,
    // 28 wide from 104 and 14, has its centre at 118, 28 like the discs.
    add.Fill(Disc({118, 28}, 24), Faded(kInk, 0.85));
    add.Fill(Disc({118, 28}, 21), kSand);
    icons.Draw(add, "plus", 104, 14, 28, kInk);
    sheet.Put(Main2_Research_Add, add);
    // Icon and discs share the centre 28, 28: the icon starts at 12 and is 32 wide.
    auto sign = [&](SkinElement element, Ink disc, const char* icon, Ink ink) {
        Canvas canvas(56, 56);
        canvas.Fill(Disc({28, 28}, 27), Faded(kInk, 0.85));
        canvas.Fill(Disc({28, 28}, 24), disc);
        icons.Draw(canvas, icon, 12, 12, 32, ink);
        sheet.Put(element, canvas);
    };
    sign(CES_Bld_Add_Sign, kSand, "plus", kInk);
    sign(CES_Bld_Delete_Sign, kDanger, "cross", kInk);
    sign(CES_Bld_Move_Up_Sign, kCold, "up", kInk);
    auto on = [&](SkinElement element, const char* icon) {
        Canvas canvas(96, 96);
        icons.Draw(canvas, icon, 0, 0, 96, kIcon);
        sheet.Put(element, canvas);
    };
    on(Main2_Construction_Icon, "production");
    on(Main2_Research_Icon, "science");
    on(Main2_StrikePlan_Icon, "order_attack");

    // Technologies are round; the ring tells their state.
    auto ring = [&](SkinElement element, Ink line, double width, double glow) {
        Canvas canvas(128, 128);
        const Point o{64, 64};
        // A dark bed for the line, 3.5 pixels wider inside and 2 outside. For a width of 4 the
        // line spans 57.5 to 61.5 and the bed 54 to 63.5.
        canvas.Fill(Band(o, 58 - width, 63.5), Faded(kInk, 0.7));
        // The glow rises from nothing at radius 30 to its full strength at 60, where the line
        // painted next covers its edge. Zero means no glow.
        if (glow > 0) canvas.Fill(Disc(o, 60), Around(o, 30, Faded(line, 0), 60, Faded(line, glow)));
        canvas.Fill(Band(o, 61.5 - width, 61.5), line);
        sheet.Put(element, canvas);
    };
    ring(CES_Tech_Frame_Blue, kCold, 4, 0);
    ring(CES_Tech_Frame_Blue_Selected, kHovered, 5, 0.35);
    ring(CES_Tech_Frame_Green, Mixed(kGood, kFrame, 0.35), 4, 0);
    ring(CES_Tech_Frame_Green_Selected, kGood, 5, 0.35);
    ring(CES_Tech_Frame_Gray, Faded(kFrame, 0.7), 4, 0);
    ring(CES_Tech_Frame_Gray_Selected, kSand, 5, 0);
    sheet.Put(CES_Selector_Window, Slot(kChosen, 128, 128, 16));
    sheet.Put(CES_Tech_Frame_Small, Slot(kOn, 72, 72, 10));
}
