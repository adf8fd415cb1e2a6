/*
 * Builds one wave ring from 24 wedges whose light climbs from nothing at the centre to a crest at
 * the current radius and falls back to nothing a tenth further out.
 */
#include "effects/explosion_drawing.h"

#include <cmath>

#include "core/vector_math.h"
#include "graph/batch_mesh.h"

void DrawWaveRing(float x, float y, float radius, float progress, const Color& color) {
    constexpr int Segments = 24;
    if (progress >= 1) return;
    const Color crest = ScaledColor(color, color.a * (1 - progress) * (1 - progress));
    BatchMesh mesh(1 + 2 * (Segments + 1), 9 * Segments);
    const int centre = mesh.Add(x, y, 0, PaletteClear);
    for (int i = 0; i <= Segments; i++) {
        float angle = 2 * Pi * float(i) / Segments;
        Vec2 out = Vec2{std::cos(angle), std::sin(angle)} * (radius * progress);
        int inner = mesh.Add(x + out.x, y + out.y, 0, crest);
        int outer = mesh.Add(x + 1.1f * out.x, y + 1.1f * out.y, 0, PaletteClear);
        // The first pass only lays the pair of points to which the next wedge joins.
        if (i == 0) continue;
        mesh.Triangle(centre, inner - 2, inner);
        mesh.Quad(inner - 2, outer - 2, outer, inner);
    }
}
