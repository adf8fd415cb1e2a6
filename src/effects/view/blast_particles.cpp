// The particles of a blast.
#include <algorithm>
#include <cmath>
#include <numeric>

#include "core/random.h"
#include "effects/view/blast_geometry.h"
#include "graph/movie.h"
#include "rules/explosions/explosion_shape.h"

namespace {

using Halves = BlastElements::Halves;
// The row builders make detail rows of detail particles for either half, so the cost grows with
// the square: 128 gives 32768.
constexpr int MostDetail = 128;

float RandomBetween(float low, float high) { return low + (high - low) * RandomUnitFloat(); }
// Angle 0 points south, towards the viewer.
Vec2 DirectionAt(float angle) { return {std::sin(angle), std::cos(angle)}; }

BlastParticle MakeParticle(Vec2 direction) {
    return {.direction = direction, .turn = RandomBetween(0, 2 * Pi), .frameShift = RandomBelow(5) - 2};
}

// One of so many directions that are spread over the near or the far half of the circle.
BlastParticle MakeParticle(int index, int count, bool front) {
    // Four directions lie at -67.5, -22.5, 22.5 and 67.5 degrees, so the two halves join without a
    // gap or a double. Turning the sign mirrors them to the far side.
    return MakeParticle(DirectionAt((float(index) - float(count - 1) / 2) * Pi / float(count)) *
                        (front ? 1.0f : -1.0f));
}

// Calls make(row, index, front) row by row, from the far rim to the near one, and within a row in any order.
template <class Make>
void VisitRows(int detail, Make&& make) {
    std::vector<int> order(size_t(detail), 0);
    std::iota(order.begin(), order.end(), 0);
    // With a detail of 3 the far rows come as 2, 1, 0 and the near ones as 0, 1, 2. The lists keep
    // this order, and the base, water and crown are painted in it.
    for (bool front : {false, true})
        for (int step = 0; step < detail; step++) {
            // In a fixed order, neighbours would overlap the same way in every row and show as a
            // pattern.
            std::ranges::shuffle(order, GetRandomEngine());
            for (int index : order) make(front ? step : detail - 1 - step, index, front);
        }
}

std::vector<BlastParticle>& Half(Halves& halves, bool front) { return front ? halves.front : halves.back; }

// Swells or dents what lies in about this direction.
void AddBump(Halves& halves, float strength) {
    constexpr float Width = Pi / 12;
    const Vec2 middle = DirectionAt(RandomBetween(0, 2 * Pi));
    for (bool front : {false, true})
        for (BlastParticle& particle : Half(halves, front)) {
            // Both directions have length 1, so this is the cosine of the angle between them.
            float cosine = particle.direction.x * middle.x + particle.direction.y * middle.y;
            // Full strength in the middle, none 15 degrees away. Rounding can lift the cosine just
            // above 1, where acos would give NaN. Bumps that overlap multiply.
            if (cosine > std::cos(Width))
                particle.bulge *= LerpFloat(strength, 1, std::acos(std::min(cosine, 1.0f)) / Width);
        }
}

// The inner particles climb the stem, the outer ones roll over the ground.
void BuildBaseParticles(BlastElements& effect, const ShapeBase& base) {
    // At least 2, as the index is divided by detail - 1 below. The film is read without a test, so
    // a shape that draws its base must have one.
    const int detail = std::clamp(base.LOD, 2, MostDetail), frames = int(base.ImageMov.movie->frames.size());
    // Rows lie closer together near the stem: with a detail of 10, row 5 is at 0.325, not at 0.55.
    auto reachOfRow = [&](int row) { return 0.1f + 0.9f * std::pow(float(row) / float(detail), 2.0f); };
    int inner = 0;
    VisitRows(detail, [&](int row, int index, bool front) {
        BlastParticle particle = MakeParticle(index, detail, front);
        particle.spin = float(RandomBelow(100) - 50) * base.RotationSpeed * Pi / 500;
        particle.growth = float(RandomBelow(100)) * base.GrowthSpeed * 0.4f / 200;
        particle.frameShift = RandomBelow(frames / 2);
        particle.reach = reachOfRow(row);
        // Moves each particle towards the next row by its index, so the inner rows form a spiral
        // and not separate rings.
        if (particle.reach < 0.5f)
            particle.reach = LerpFloat(particle.reach, reachOfRow(row + 1), float(index) / float(detail - 1));
        // The stem keeps near particles up to 0.8 but far ones only up to 0.5.
        if (particle.reach >= (front ? 0.8f : 0.5f)) {
            particle.size = particle.reach * 0.5f + 0.25f;
            return Half(effect.surge, front).push_back(particle);
        }
        particle.size = 0.5f;
        // Of the near particles, the next line keeps those whose count is a multiple of 4, so
        // every second one kept glows. This has to read the count before it goes up there.
        particle.glows = !front || inner % 8 == 4;
        if (inner++ % (front ? 4 : 8) == 0) Half(effect.stem, front).push_back(particle);
    });
}

void BuildHatParticles(BlastElements& effect, const ShapeHat& hat) {
    const int detail = std::clamp(hat.LOD, 1, MostDetail);
    VisitRows(detail, [&](int row, int index, bool front) {
        BlastParticle& particle = Half(effect.cap, front).emplace_back(MakeParticle(index, detail, front));
        // An angle from the top, below a right angle: row 3 of 9 with a random 0.5 gives 35
        // degrees.
        particle.reach = (float(row) + RandomUnitFloat()) * Pi / float(2 * detail);
    });
    for (int i = 0; i < 36; i++) AddBump(effect.cap, RandomBetween(0.75f, 1.15f));
    // If one of these factors is 0 or less, no fallout is made at all.
    for (int i = 0; i < 4 * detail && hat.FalloutScale > 0 && hat.FalloutZSpeed > 0 && hat.FalloutLengthSpeed > 0;
         i++) {
        BlastParticle& particle = effect.fallout.emplace_back(MakeParticle(DirectionAt(RandomBetween(0, 2 * Pi))));
        particle.size = RandomUnitFloat();
        particle.spin = 3 * RandomBetween(-0.5f, 0.5f);
        // Fallout shows earlier pictures than the cap it falls from.
        particle.frameShift -= 4;
    }
    for (int i = 0; i < 4 * detail && hat.FireRing; i++) {
        // Far and near take turns, two particles for each step of the index, so the single list
        // goes round the whole circle.
        BlastParticle& particle = effect.fireRing.emplace_back(MakeParticle(i / 2, 2 * detail, i % 2));
        particle.size = RandomBetween(0.5f, 1);
        particle.reach = RandomBetween(-0.15f, 0.15f);  // upwards
    }
}

void BuildWaterRingParticles(BlastElements& effect, const ShapeWaterRing& water) {
    const int detail = std::clamp(water.LOD, 1, MostDetail);
    VisitRows(detail, [&](int row, int index, bool front) {
        auto add = [&](Halves& halves) {
            BlastParticle& particle = Half(halves, front).emplace_back(MakeParticle(index, detail, front));
            particle.reach = (RandomUnitFloat() + float(row)) / float(detail);
            particle.spin = float(RandomBelow(100) - 50) * Pi / 200;
        };
        add(effect.water);
        // The crown takes inner rows without the innermost: with a detail of 32 and a CrownSize of
        // 2 the limit is 16, so rows 1 to 15.
        if (row > 0 && float(detail) * water.CrownSize * 0.25f > float(row)) add(effect.crown);
    });
}

void BuildRingParticles(Halves& halves, const ShapeRing& ring) {
    const int detail = std::clamp(ring.LOD, 1, MostDetail);
    // Up to a density of 0.5 every second sprite is left, above that all of them.
    for (bool front : {false, true})
        for (int i = 0; i < detail; i++) {
            // A thinned ring must stay even and whole.
            Half(halves, front).emplace_back(MakeParticle(i, detail, front)).rank = i % 2 ? 0.5f : 0;
        }
    for (int i = 0; i < detail / 8; i++) AddBump(halves, RandomBetween(0.8f, 1.2f));
}

// However few of them are drawn, they are spread evenly, and one is always among them.
void Rank(std::vector<BlastParticle>& particles) {
    constexpr float GoldenSection = 0.618034f;
    // Starts in the middle of the list with rank 0, followed by 0.618, 0.236 and 0.854, so a
    // density of 0.25 keeps the first and third of these. An empty list skips the loop and with it
    // the division by its size.
    for (size_t i = 0; i < particles.size(); i++)
        particles[(i + particles.size() / 2) % particles.size()].rank = std::fmod(float(i) * GoldenSection, 1.0f);
}

}  // namespace

// Keeps a reference to the shape, which must outlive the elements. Parts that the shape doesn't
// draw stay empty, and the builder then adds nothing for them.
BlastElements::BlastElements(const ExplosionShape& shape) : shape(shape) {
    if (shape.drawWaterRing) BuildWaterRingParticles(*this, shape.waterRing);
    if (shape.drawBase) BuildBaseParticles(*this, shape.base);
    if (shape.drawHat) BuildHatParticles(*this, shape.hat);
    for (size_t i = 0; i < shape.rings.size(); i++)
        if (shape.rings[i].draw) BuildRingParticles(rings[i], shape.rings[i]);
    // Ranks depend on the length of a list, so they are given once all particles exist. The rings
    // are left out because they already have their own.
    for (Halves* halves : {&surge, &stem, &cap, &water, &crown})
        for (bool front : {false, true}) Rank(Half(*halves, front));
    Rank(fallout);
    Rank(fireRing);
}
