/*
 * Draws one sheet of 1920 x 1080 with shapes, pictures, lines and texts, and passes if enough of
 * it is lit. A Grid places each drawing in a cell and queues its name below; the parts beneath
 * start at heights worked out from the rows above them. Shapes and pictures are flushed part by
 * part, while texts, the labels among them, wait until FlushAllTextLayers at the end. The draw
 * colour is shared, so code that changes it sets it back to white.
 */
#include <fstream>
#include <iterator>

#include "build_folders.h"
#include "graph/batch2d.h"
#include "graph/fonts.h"
#include "graph/movie.h"
#include "graph/shader.h"
#include "graph/text.h"
#include "graph/thick_polyline.h"
#include "test_display.h"

namespace {
// A drawing is 96 wide with 16 free on each side, which makes the 128 of a cell.
constexpr float CellWidth = 128, RowHeight = 132, Left = 40;

// Places drawings side by side, each with its name below.
class Grid {
  public:
    explicit Grid(float top) : y(top) {}
    template <class Draw>
    void Add(const char* label, Draw draw) {
        draw(x + 16, y, 96.f);
        SetDrawColor(PaletteDim);
        QueueText(x + 64 - float(GetTextWidth(label, 0)) / 2, y + 98, label, 0);
        SetDrawColor(PaletteWhite);
        x += 131.5f;
        // Cells start at 40, 171.5 and so on. The 14th ends at 1749.5 + 128 = 1877.5 and a 15th
        // would pass 1890, so a row holds 14.
        if (x + CellWidth > 1890) {
            x = Left;
            y += RowHeight;
        }
    }

  private:
    float x = Left, y;
};

std::string Fixture(const std::string& name) {
    std::ifstream file(std::string(SourceFolder) + "/tests/graph/images/" + name, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

// The 21 cells fill one row of 14 and half of the next, which is why the pictures start two rows
// down; more than 28 would run into them. Within a cell, later calls cover earlier ones.
void AddShapes(Grid& grid) {
    auto& c = PaletteCold;
    grid.Add("rectangle", [&](float x, float y, float s) { BatchFilledRect(x, y, x + s, y + s, PaletteFrame); });
    grid.Add("outline", [&](float x, float y, float s) { BatchRectOutline(x, y, x + s, y + s, c, 3); });
    grid.Add("shaded", [&](float x, float y, float s) {
        BatchShadedRect(x, y, x + s, y + s, Rgb(58, 102, 124), Rgb(20, 35, 44));
    });
    grid.Add("gradient", [&](float x, float y, float s) {
        BatchGradientRectHorizontal(x, y, x + s, y + s / 2 - 4, c, PaletteClear);
        BatchGradientRectVertical(x, y + s / 2 + 4, x + s, y + s, PaletteSand, PaletteClear);
    });
    grid.Add("rounded", [&](float x, float y, float s) { BatchRoundedRect(x, y, x + s, y + s, 18, PaletteEdge); });
    grid.Add("panel", [&](float x, float y, float s) {
        // The half clear black goes first, moved by 5, so that the panel leaves only a rim of it
        // to the right and below as a shadow.
        BatchRoundedRect(x + 5, y + 5, x + s + 5, y + s + 5, 8, Rgb(0, 0, 0, 128));
        BatchGradientPanel(x, y, x + s, y + s, 8, 8, Rgb(47, 80, 100), PaletteEdge);
    });
    grid.Add("glow frame", [&](float x, float y, float s) {
        BatchFilledRect(x + 16, y + 16, x + s - 16, y + s - 16, PaletteInk);
        BatchGlowFrame(x + 16, y + 16, x + s - 16, y + s - 16, 14, PaletteSand);
    });
    grid.Add("glow", [&](float x, float y, float s) { BatchGlow(x + s / 2, y + s / 2, s / 2, s / 2, PaletteSand); });
    grid.Add("triangle", [&](float x, float y, float s) { BatchTriangle(x + s / 2, y, x + s, y + s, x, y + s, c); });
    grid.Add("fading", [&](float x, float y, float s) {
        BatchFadingTriangle(x + s / 2, y, x + s, y + s, x, y + s, 0, PaletteHovered);
    });
    grid.Add("lines", [&](float x, float y, float s) {
        // Six lines from one point, each ending 17 lower than the last, grow from 0.5 to 0.5 + 5 *
        // 0.8 = 4.5 thick.
        for (int i = 0; i < 6; i++) BatchThickLine(x, y + 4, x + s, y + 4 + float(i) * 17, c, 0.5f + float(i) * 0.8f);
    });
    grid.Add("line gradient", [&](float x, float y, float s) {
        BatchThickLineGradient(x + 6, y + s - 8, x + s - 4, y + 8, PaletteSand, PaletteClear, 9);
        BatchLine(x, y, x + s * 0.7f, y, PaletteWhite, PaletteClear);
        BatchLine(x, y, x, y + s * 0.7f, PaletteWhite, PaletteClear);
    });
    grid.Add("arrow head", [&](float x, float y, float s) {
        BatchArrowHead(x + s / 2, y + 10, 0, -1, 44, 76, 4, c, c);
        BatchArrowHead(x + s / 2, y + s - 6, 0, 1, 22, 40, 4, PaletteFrame, PaletteFrame);
    });
    grid.Add("pointer",
             [&](float x, float y, float s) { BatchPointerArrow(x + s, y + s / 2, 1, 0, s, 13, 0, PaletteSand); });
    grid.Add("darts", [&](float x, float y, float s) {
        for (int i = 0; i < 4; i++) {
            // Angles run clockwise from straight up, as y grows downwards: the first, Pi / 4,
            // moves the dart 12.7 right and 12.7 up.
            float angle = Pi / 4 + float(i) * Pi / 2, sine = std::sin(angle), cosine = std::cos(angle);
            BatchDart(x + s / 2 + sine * 18, y + s / 2 - cosine * 18, 0, 22, 10, sine, cosine, PaletteRed);
        }
    });
    grid.Add("diamond",
             [&](float x, float y, float s) { BatchSoftDiamond(x + s / 2, y + s / 2, s / 2, 0, PaletteHovered); });
    grid.Add("soft disc",
             [&](float x, float y, float s) { BatchSoftDisc(x + s / 2, y + s / 2, 0, s / 2, PaletteGood, 18); });
    grid.Add("soft ring",
             [&](float x, float y, float s) { BatchSoftRing(x + s / 2, y + s / 2, 0, s / 2 - 10, PaletteWarning, 8); });
    grid.Add("ellipses", [&](float x, float y, float s) {
        BatchSoftEllipseRing(x + s / 2, y + s / 2, 0, s / 2 - 4, s / 3, PaletteSand, 4);
        BatchEllipseRing(x + s / 2, y + s / 2, 0, s / 3, s / 6, c, 3);
    });
    grid.Add("sector", [&](float x, float y, float s) {
        BatchSoftDisc(x + s / 2, y + s / 2, 0, s / 2 - 1, Rgb(43, 75, 92), 1);
        BatchEllipseSector(x + s / 2, y + s / 2, 0, s / 2 - 1, s / 2 - 1, -Pi / 2, 4, Rgb(0, 0, 0, 190));
    });
    grid.Add("arc bands", [&](float x, float y, float s) {
        BatchArcBand(x + s / 2, y + s / 2, s / 2 - 14, s / 2 - 3, -2.5f, 2.6f, PaletteEdge, PaletteHovered, 1.5f, true);
        BatchArcBand(x + s / 2, y + s / 2, s / 2 - 14, s / 2 - 3, 0.6f, 2.6f, PaletteClear, c, 1.5f, false);
    });
}

void AddPictures(Grid& grid, const TestDisplay& display) {
    for (const char* name : {"planet.png", "planet.jpg", "planet.webp", "planet.jxl", "plane.svg"}) {
        display.Put(name, Fixture(name));
        AtlasSprite sprite{GetLazyImage(name)};
        grid.Add(strchr(name, '.') + 1, [&](float x, float y, float s) { BatchSpriteSized(&sprite, x, y, s, s); });
    }
    AtlasSprite planet{GetLazyImage("planet.png")}, plane{GetLazyImage("plane.svg")};
    AtlasSprite missing{GetLazyImage("missing.png")}, skin{GetLazyImage("UI/skin.png"), 208, 2132, 138, 94};
    grid.Add("tinted", [&](float x, float y, float s) { BatchSpriteSizedTinted(&plane, x, y, s, s, PaletteSand); });
    grid.Add("faded, mirrored", [&](float x, float y, float s) {
        // A negative width counted from the right edge, x + s, mirrors the picture within the same
        // cell.
        BatchSpriteSizedTinted(&planet, x + s, y, -s, s, ScaledColor(PaletteWhite, 0.5f));
    });
    grid.Add("turned", [&](float x, float y, float s) {
        // What waits in the batch is drawn first, so that the turned sprite keeps its place in the
        // order.
        FlushSpriteBatch();
        DrawSpriteRotated(&plane, x + s / 2, y + s / 2, 0.85f, 0.7f, PaletteWhite);
    });
    // Adds a cell drawn with one shader. The scope must stand before the uniforms are set, as they
    // go to the shader in use, and it ends with the cell, so later cells are drawn without it.
    auto shaded = [&](const char* name, Shader* shader, const AtlasSprite& sprite, const Color& tint) {
        grid.Add(name, [&](float x, float y, float s) {
            ShaderScope scope(shader);
            SetShaderUniform("tint", tint);
            SetShaderUniform("alpha_mult", 1.f);
            SetShaderUniform("border_squared", 0.9025f);
            DrawSpriteSized(&sprite, x, y, s, s);
        });
    };
    AtlasSprite photo{GetLazyImage("planet.jpg")};
    shaded("grey", ShaderSet.grayscale, planet, PaletteWhite);
    shaded("silhouette", ShaderSet.silhouette, plane, PaletteCold);
    shaded("cut", ShaderSet.cutter, photo, PaletteWhite);
    grid.Add("missing", [&](float x, float y, float s) { BatchSpriteSized(&missing, x, y, s, s); });
    grid.Add("skin", [&](float x, float y, float s) { BatchSpriteSized(&skin, x, y + 14, s, s * 94 / 138); });
}

void AddLines(float top) {
    const char* patterns[] = {nullptr, "direction.png", "attack.png", "follow.png", "patrol_path.png", "launch.png"};
    const Color colors[] = {PaletteCold,          Rgb(31, 174, 246), Rgb(255, 0, 0, 128),
                            Rgb(32, 128, 32, 64), Rgb(169, 81, 210), Rgb(253, 190, 68)};
    for (int i = 0; i < 6; i++) {
        std::vector<Vec2> points;
        float x = Left + 306 * float(i);
        // 41 points make a smooth wave 180 wide, a little over one full turn as 40 / 6 is 6.67;
        // the two points after it add sharp corners. The lines start 306 apart, and the last ends
        // at 1840.
        for (int j = 0; j <= 40; j++) points.push_back({x + float(j) * 4.5f, top + 36 + 30 * std::sin(float(j) / 6)});
        points.push_back({x + 230, top + 5});
        points.push_back({x + 270, top + 65});
        AtlasSprite pattern{patterns[i] ? GetLazyImage(std::string("UI/Lines/") + patterns[i]) : nullptr};
        BatchThickPolyline(points, colors[i], 11, 0, 1, patterns[i] ? &pattern : nullptr);
    }
}

void AddTexts(float top) {
    // Each face takes its name from here by number, so FontFaceCount may not pass five.
    const char* names[] = {"Basic", "Italic", "Bold", "Condensed", "Alternative"};
    float y = top;
    for (int face = 0; face < FontFaceCount; face++) {
        FontFaceScope scope(face);
        float x = Left;
        SetDrawColor(PaletteSand);
        QueueText(x, y + 64 - float(GetFontTable().sizes[1].ascent), names[face], 1);
        x += 130;
        SetDrawColor(PaletteText);
        for (int size = 0; size < FontSizeCount && x < 1800; size++) {
            // Larger sizes get shorter text, so that more of them fit before 1800. The escapes are
            // UTF-8 letters beyond ASCII, two bytes each.
            const char* text = size < 4   ? "Flotte \xD0\x9C\xD0\xB8\xD1\x80 \xCE\xA9 42"
                               : size < 9 ? "R\xC3\xB6n 7"
                                          : "Ag";
            // Taking off the ascent puts every size on one baseline at y + 64: with an ascent of
            // 20 the text starts at y + 44.
            float down = y + 64 - float(GetFontTable().sizes[size].ascent);
            QueueText(x, down, text, size);
            x += float(GetTextWidth(text, size)) + 14;
        }
        y += 96;
    }
    SetDrawColor(PaletteWhite);
    SetTextEffectColor(PaletteBlack);
    QueueOutlinedText(1560, top + 4, "Outlined", 4);
    QueueShadowedText(1560, top + 40, "Shadowed", 4);
    QueueWrappedTextCentered(1560, top + 84,
                             "A text that is wrapped into its width and centred, with a band behind it.", 300, 1, false,
                             true);
    QueueWrappedTextRight(1560, top + 190, "And one that ends at the right side of its box, word by word.", 300, 2);
}

// One picture of everything that draws, to be looked at; here only its calls are counted.
TEST(SheetTest, ShowsEverything) {
    TestDisplay display(1920, 1080);
    // The green of the background is 18, under the limit of 60 used below, so empty parts do not
    // count as lit.
    al_clear_to_color(al_map_rgb(10, 18, 24));
    Grid grid(24);
    AddShapes(grid);
    FlushSpriteBatch();
    FlushLineBatch();
    Grid pictures(24 + 2 * RowHeight);
    AddPictures(pictures, display);
    AddLines(24 + 3 * RowHeight + 14);
    FlushSpriteBatch();
    AddTexts(24 + 3 * RowHeight + 110);
    FlushAllTextLayers();
    Pixels screen = TestDisplay::Screen("sheet");
    int lit = 0;
    // Looks at the green byte of each pixel. The 150000 asked for are about 7 in 100 of the
    // 2073600 pixels.
    for (size_t i = 0; i < screen.data.size(); i += 4) lit += screen.data[i + 1] > 60;
    EXPECT_GT(lit, 150000);
}
}  // namespace
