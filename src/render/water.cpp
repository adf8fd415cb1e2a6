/*
 * Moves a repeating field of waves on a thread of its own and gives it to the water shader as a
 * texture. InitWater reads and paints the first field, then starts the thread. SetWaterUniforms
 * counts down the time and, when a step is due, uploads the picture that is ready and orders the
 * next, so drawing does not wait for the calculation. Only pictures pass between the threads.
 */
#include "render/water.h"

#include <algorithm>
#include <cmath>

#include "core/files/file.h"
#include "core/files/settings.h"
#include "core/stop_hooks.h"
#include "core/threads/latest_job_thread.h"
#include "core/ui_clock.h"
#include "graph/bitmap.h"
#include "graph/display.h"
#include "graph/lazy_image.h"
#include "graph/pixels.h"
#include "graph/shader.h"
#include "render/map_render.h"

namespace {

constexpr float WaveStrength = 200, EnvironmentScale = 0.3f, StepFactor = 0.035f;
constexpr double StepTime = 1.0 / 60;

WaveField waves;  // belongs to the thread while that runs
// Seconds left; below 0 a step is due.
double untilStep = 0;
Pixels shown;                     // the waves that the card has
ALLEGRO_BITMAP* noise = nullptr;  // there

void MakeNoise() {
    if (!noise) noise = MakeBitmap(shown, false, true);
}
void DropNoise() {
    DestroyVideoBitmap(noise);
    noise = nullptr;
}

// Slopes from -1 to 1 fill the byte, and steeper ones are cut off. A slope of 0 gives 127.
uint8_t ToByte(float slope) { return uint8_t(std::clamp(slope * 0.5f + 0.5f, 0.0f, 1.0f) * 255); }

Pixels PaintWaves() {
    Pixels pixels(WaveField::Side, WaveField::Side);
    pixels.multiplied = true;
    for (size_t i = 0; i < waves.cells.size(); i++) {
        pixels.data[i * 4 + 1] = ToByte(waves.cells[i].v);
        pixels.data[i * 4 + 2] = ToByte(waves.cells[i].u);
    }
    return pixels;
}

// A job carries nothing, because each step goes on from the field that the last one left in waves.
struct NextWaves {};
Pixels MoveWaves(const NextWaves&) {
    waves.Step(StepFactor);
    return PaintWaves();
}
auto& WaveThread = *new LatestJobThread<NextWaves, Pixels>("waves", MoveWaves);

// What has been made ready since the last step.
void ShowNextWaves() {
    // Without a finished picture the card keeps the old waves. The bitmap exists here, since the
    // caller asks for a blend above 0 first.
    if (std::optional<Pixels> next = WaveThread.Take()) {
        shown = std::move(*next);
        WriteBitmapPixels(noise, shown);
    }
    WaveThread.Submit({});
}

}  // namespace

// Works in place, so a cell mostly meets new values to its left and above and old ones to its
// right and below; another order of the loops gives other waves. Adding Side - 1 instead of
// subtracting 1 keeps the index from going negative: column 0 has column 255 as its left
// neighbour.
void WaveField::Step(float factor) {
    for (int row = 0; row < Side; row++) {
        Cell* line = &cells[size_t(row) * Side];
        const Cell* above = &cells[size_t((row + Side - 1) % Side) * Side];
        const Cell* below = &cells[size_t((row + 1) % Side) * Side];
        for (int column = 0; column < Side; column++) {
            const Cell &left = line[(column + Side - 1) % Side], &right = line[(column + 1) % Side];
            Cell& cell = line[column];
            cell.u += factor * ((right.v - left.v) + (below[column].u - above[column].u));
            cell.v += factor * ((right.u - left.u) - (below[column].v - above[column].v));
        }
    }
}

void InitWater() {
    WaveThread.Forget();
    FileStruct file;
    file.Open("Images/WaterBuffer.bin", "rb", true);
    file.Read(waves.cells.data(), sizeof waves.cells);
    // Painted here while the thread is not yet running, and before MakeNoise, which fills the
    // bitmap from shown, can be called.
    shown = PaintWaves();
    RegisterGpuResources("waves", MakeNoise, DropNoise);
    WaveThread.Start();
    WaveThread.Submit({});
    AddStopHook(StopOrder::Effects, "waves", [] { WaveThread.Stop(); });
}

void ReleaseWaterResources() {
    WaveThread.Stop();
    UnregisterGpuResources("waves");
    DropNoise();
}

float GetWaterBlend(float zoom) {
    constexpr float FirstZoom = 10, FullZoom = 40;
    // Zoom 25 gives (25 - 10) / 30 = 0.5. With the setting off or no bitmap it is 0, which also
    // stops the steps.
    return DrawWater && noise ? std::clamp((zoom - FirstZoom) / (FullZoom - FirstZoom), 0.0f, 1.0f) : 0;
}

void SetWaterUniforms(float zoom, float targetZoom) {
    float blend = GetWaterBlend(zoom);
    untilStep -= LastFrameTime;
    if (untilStep < 0) {
        // The overshoot shortens the next wait, but a frame makes one step at most: after 0.1 s
        // the wait is cut to 0 rather than five more steps being owed.
        untilStep = std::max(0.0, untilStep + StepTime);
        if (blend > 0) ShowNextWaves();
    }
    SetShaderUniform("water_coeff_blend", blend);
    // The shader has been told of the 0 by now, so it needs no textures.
    if (blend <= 0) return;
    static LazyImage* environment = GetLazyImage("#wrap#1#images/water/seamless3.jpg");
    SetShaderTexture("env_tex", GetLazyImageBitmap(environment), EnvironmentTextureUnit);
    SetShaderUniform("env_scale", zoom * EnvironmentScale);
    SetShaderTexture("g_NoiseTexture", noise, NoiseTextureUnit);
    // Flattens with the fourth root of the zoom aimed at: 10 at zoom 1, 5 at zoom 16.
    SetShaderUniform("g_waveScale", WaveStrength * 0.025f * 2 / std::pow(targetZoom, 0.25f));
}
