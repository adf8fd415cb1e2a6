/*
 * Paints eight flickering flames into one shared atlas and draws engine flames as textured meshes
 * cut from it. RenderExhaustFlicker picks the cell size from the longest flame of the frame,
 * advances the flicker and repaints the atlas. BatchExhaustFlame then reads the same atlas and
 * cell size, so it must come after that call and before the next one.
 */
#include "effects/view/exhaust.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include <allegro5/allegro.h>

#include "core/random.h"
#include "core/ui_clock.h"
#include "graph/batch_mesh.h"
#include "graph/bitmap.h"
#include "graph/display.h"
#include "graph/shader.h"

namespace {

constexpr int Columns = 4, Rows = 2, Flames = Columns * Rows, LargestCell = 256;
constexpr int Bulges = 8;
constexpr Color StartColor = Rgb(128, 202, 255, 50), EndColors[] = {Rgb(255, 84, 33, 50), Rgb(128, 42, 16, 25)};

// A swelling of a flame that comes and goes.
struct FlickerEntry {
    // The zero period makes the first Step choose random values, so it never divides by zero.
    float place = 0, width = 0, strength = 0;
    int period = 0, counter = 0;

    // Gives how far it has come, from 0 over 1 to 0.
    float Step() {
        if (++counter >= period)
            *this = {0.25f + 0.5f * RandomUnitFloat(), 0.01f + 0.1f * RandomUnitFloat(), RandomUnitFloat() - 0.5f,
                     30 + RandomBelow(60)};
        // With a period of 60 this gives 0 at counter 0, 1 at 30 and about 0.03 at 59, so a bulge
        // has nearly vanished when it is replaced.
        return 1 - std::fabs(float(counter - period / 2)) / float(period / 2);
    }
};

struct ExhaustFlicker {
    FlickerEntry entries[Bulges];
    int timeOffset = RandomShort();
};

ALLEGRO_BITMAP* Atlas = nullptr;
int CellHeight = LargestCell;  // twice the width; no larger than the flames of the frame
// Sets the pointer to null as the bitmap is destroyed, so that the next RenderExhaustFlicker
// creates a new one.
[[maybe_unused]] const bool registered =
    (RegisterGpuResources(
         "flames", [] {}, [] { DestroyVideoBitmap(std::exchange(Atlas, nullptr)); }),
     true);

// With cells 64 high, flame 5 lies in the second column and row, at 32, 64.
Vec2 GetCell(int index) {
    return {float(index % Columns * CellHeight / 2), float(index / Columns % Rows * CellHeight)};
}

void PaintFlame(int index, ExhaustFlicker& flicker, bool shown) {
    float bulges[Bulges][4];
    for (int i = 0; i < Bulges; i++) {
        FlickerEntry& entry = flicker.entries[i];
        // Steps before the check of shown, so that a flame nobody uses keeps flickering instead of
        // standing still.
        bulges[i][3] = entry.Step();
        bulges[i][0] = entry.place;
        bulges[i][1] = entry.width;
        bulges[i][2] = entry.strength;
    }
    if (!shown) return;
    auto wave = [&](int period) {
        return std::sin(Pi * float((UITick + flicker.timeOffset) % period) / float(period));
    };
    const Vec2 cell = GetCell(index);
    const float width = float(CellHeight) / 2, height = float(CellHeight);
    const float rectangle[] = {cell.x, cell.y, width, height}, waves[] = {wave(37), wave(90), wave(63), wave(125)};
    SetShaderUniform("DestinationShift", rectangle, 4);
    SetShaderUniform("sin_mod", waves, 4);
    SetShaderUniform("thrust_mod", 1.0f);
    SetShaderUniform("StartCol", StartColor);
    SetShaderUniform("EndCol", EndColors[index == 1]);
    SetShaderUniform("XAmplifier", bulges[0], 4, Bulges);
    BatchFilledRect(cell.x, cell.y, cell.x + width - 1, cell.y + height - 1, PaletteWhite);
    // The rectangle must be drawn while this flame's uniforms are set; the next flame overwrites
    // them.
    FlushSpriteBatch();
}

}  // namespace

void RenderExhaustFlicker(const std::vector<ExhaustFlame>& flames) {
    static ExhaustFlicker flickers[Flames];
    static Shader* const shader = CreateShader("exhaust_f", "exhaust_v");
    if (!Atlas)
        Atlas = CreateBitmapWithFallback(Columns * LargestCell / 2, Rows * LargestCell, ALLEGRO_NO_PRESERVE_TEXTURE);
    if (!Atlas) return;
    float longest = 0;
    for (const ExhaustFlame& flame : flames)
        longest = std::max(longest, std::hypot(flame.tip.x - flame.base.x, flame.tip.y - flame.base.y));
    // Doubles from 32 up to 256 until the longest flame fits: 100 pixels give 128. Smaller cells
    // use only a part of the atlas.
    for (CellHeight = 32; CellHeight < LargestCell && float(CellHeight) < longest;) CellHeight *= 2;
    // What is batched so far belongs to the old target and must be drawn before the target
    // changes.
    FlushBatchAndSetTexture(nullptr);
    FlushSpriteBatch();
    ALLEGRO_BITMAP* screen = al_get_target_bitmap();
    al_set_target_bitmap(Atlas);
    al_clear_to_color({0, 0, 0, 0});
    UseShader(shader);
    for (int i = 0; i < Flames; i++)
        PaintFlame(i, flickers[i], std::ranges::any_of(flames, [&](const ExhaustFlame& flame) {
                       return int(flame.index % Flames) == i;
                   }));
    UseShader(nullptr);
    al_set_target_bitmap(screen);
}

void BatchExhaustFlame(const ExhaustFlame& flame) {
    if (!Atlas) return;
    const Vec2 base = flame.base, tip = flame.tip;
    const Vec2 cell = GetCell(int(flame.index % Flames)), way = tip - base,
               side = Vec2{-way.y, way.x} * flame.halfWidth;
    // Five corners and nine indices: a quad from nozzle to tip, and a triangle that closes the
    // flame a tenth of its length behind the nozzle.
    BatchMesh mesh(5, 9, Atlas);
    auto add = [&](Vec2 point, float across, float along) {
        // The insets keep the coordinates within the cell, away from the neighbouring flames.
        return mesh.Add(point.x, point.y, 0, PaletteWhite, cell.x + across * (float(CellHeight) / 2 - 1),
                        cell.y + 1 + along * 0.95f * float(CellHeight));
    };
    const int left = add(base - side, 0, 0), right = add(base + side, 1, 0);
    const int tipRight = add(tip + side, 1, 1), tipLeft = add(tip - side, 0, 1);
    mesh.Quad(left, right, tipRight, tipLeft);
    mesh.Triangle(left, add(base - way * 0.1f, 0.5f, 0), right);
}
