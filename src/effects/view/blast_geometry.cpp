/*
 * Computes where the sprites of a mushroom cloud are at a given moment and appends them as quads
 * to four layers. Nothing is kept between calls: each place, size and colour follows from the
 * particle's fixed random values, the phase and the time. The base with its stem comes first, then
 * the cap, then the water and rings, and inside a layer the order of appending is the order from
 * back to front. All quads pass through one function, which drops invisible ones and makes up for
 * particles that a low density leaves out.
 */
#include "effects/view/blast_geometry.h"

#include <algorithm>
#include <cmath>

#include "graph/color.h"
#include "graph/movie.h"
#include "rules/explosions/explosion_shape.h"

namespace {

using Particles = std::vector<BlastParticle>;

// From here to phase 2 the blast fades with the square of what is left: at 1.9 half is left, so a
// quarter of the strength.
constexpr float FadePhase = 1.8f;
constexpr float StemSpeed = 0.0325f, RollSpeed = 0.8125f;  // in game time

// The opacity goes down together with the colour, as in the other colours that are scaled here.
Color Grey(float value) { return {value, value, value, value}; }
int CountFrames(const Movie* movie) { return movie ? int(movie->frames.size()) : 0; }

// The quads of one blast at one moment.
class BlastBuilder {
  public:
    // The stem's top rises in a straight line from half of twice the base size at phase 0, that is
    // baseSize, to baseSize times MaxHeightMult at phase 2.
    BlastBuilder(const BlastElements& effect, float phase, float time, float density, BlastQuads& layers)
        : effect(effect),
          shape(effect.shape),
          phase(phase),
          time(time),
          density(density),
          fade(phase > FadePhase ? std::pow((2 - phase) / (2 - FadePhase), 2.0f) : 1),
          stemTop(0.5f * shape.baseSize * (phase * shape.base.MaxHeightMult + 2 - phase)),
          layers(layers) {}

    void AddBase() {
        // The clouds reach full strength at phase 0.25; squared for the surge, they come up more
        // slowly there than in the stem.
        const float size = shape.baseSize, grown = std::min(4 * phase, 1.0f);
        // The far surge and the stem go behind the glow, while the near surge goes into the cloud
        // layer in front of it.
        AddBaseClouds(BehindLayer, effect.surge.back, false, size, grown * grown * fade);
        AddBaseClouds(BehindLayer, effect.stem.front, true, size * shape.base.StemWidthMult, grown * fade);
        AddBaseGlow(effect.surge.back, false, size, fade);
        AddBaseGlow(effect.stem.back, true, 2 * size, 2 * fade);
        AddBaseGlow(effect.stem.front, true, 2 * size, 2 * fade);
        AddBaseGlow(effect.surge.front, false, size, fade);
        AddBaseClouds(CloudLayer, effect.surge.front, false, size, grown * grown * fade);
    }

    void AddHat() {
        const Cap cap = MeasureCap();
        // The fallout is put between the halves, so the near half of the cap covers it and the far
        // half doesn't.
        AddCapHalf(cap, effect.cap.back, false);
        AddFallout(cap);
        AddCapHalf(cap, effect.cap.front, true);
        // These are the two phases at which the sine in AddFireRing is zero, so the ring neither
        // pops up nor vanishes suddenly.
        if (phase <= 0.4f || phase >= 1.25f || GetRingShare() <= 0) return;
        AddFireRing(cap, 0.75f, ScaledColor({1, 0.52f, 0.125f, 1}, 0.45f));
        AddFireRing(cap, 0.4f, ScaledColor({1, 1, 0.52f, 1}, 0.75f));
    }

    void AddRingsAndWater() {
        // A ring with BothPositive has its far half drawn along with the near one, later in the
        // order, so it covers what would otherwise hide it.
        auto addBack = [&](size_t i) {
            if (!shape.rings[i].BothPositive) AddRingHalf(i, effect.rings[i].back);
        };
        auto addFront = [&](size_t i) {
            if (shape.rings[i].BothPositive) AddRingHalf(i, effect.rings[i].back);
            AddRingHalf(i, effect.rings[i].front);
        };
        AddWaterSurface(effect.water.back);
        AddWaterSurface(effect.water.front);
        addBack(0);
        addBack(1);
        AddWaterCrown(effect.crown.back);
        addBack(2);
        addFront(0);
        AddWaterCrown(effect.crown.front);
        addFront(1);
        addFront(2);
    }

  private:
    // Ranks stay below 1, so a density of 1 shows every particle and a density of 0 none.
    bool Shows(const BlastParticle& particle) const { return particle.rank < density; }
    // Among very many blasts the rings, which can't be thinned much, fade.
    float GetRingShare() const { return std::clamp((density - 0.05f) / 0.1f, 0.0f, 1.0f); }
    // Derived from the time and not added up, so the frame rate has no influence.
    float TurnOf(const BlastParticle& particle) const { return particle.turn + time * particle.spin; }

    void Add(BlastLayer layer, Vec2 ground, float height, float size, float turn, Color color, const Movie* movie,
             int frame) {
        // Past this test the opacity is above 0 and the film has a frame, which the division and
        // the clamp below rely on. The correction gives one particle the opacity of the several it
        // stands for: at density 0.5 an opacity of 0.75 becomes 1 - 0.25 * 0.25 = 0.9375, so the
        // colour is scaled by 1.25. Light simply adds up, so it takes the inverse density, up to
        // 8.
        if (!(color.a > 0) || !(size > 0) || CountFrames(movie) == 0) return;
        // Fewer particles must each cover more.
        if (density < 1 && layer != RingLayer)
            ScaleColor(color, layer == GlowLayer ? std::min(1 / density, 8.0f)
                                                 : (1 - std::pow(1 - std::min(color.a, 1.0f), 1 / density)) / color.a);
        // Callers may pass frames before the start or past the end of the film; these hold its
        // first or last picture. The quad points into the movie, which must outlive it.
        const AtlasSprite* sprite = &movie->frames[size_t(std::clamp(frame, 0, CountFrames(movie) - 1))];
        layers[layer].push_back({{ground.x, ground.y, height}, size, turn, color, sprite});
    }

    // ---- The stem and the surge around its foot ----

    struct BasePlace {
        Vec2 ground;
        float height, size;
        float wave;  // below 0 in the trough around the stem, which is darker
    };
    float GetStemStretch() const { return 0.75f + shape.base.MaxHeightMult * (phase - 0.25f); }
    BasePlace Place(const BlastParticle& particle, bool climbs) const {
        constexpr float Innermost = 0.1f, Fall = 0.4f;
        // Stem particles are drawn inwards over time, and as the middle is the highest part, that
        // makes them climb.
        float reach = particle.reach - (climbs ? StemSpeed * time : 0);
        // One that has come too far in starts again further out, between 0.1 and 0.5: a reach of
        // 0.05 becomes 0.45, and -0.4 becomes 0.4 after two jumps.
        if (reach < Innermost) reach += Fall * std::ceil((Innermost - reach) / Fall);
        // The cosine of the squared reach shapes the whole base: 1 in the middle for the stem,
        // below 0 between reaches of 0.5 and about 0.87 for the trough, and 1 again at the rim for
        // the surge. The divisor in the height keeps that outer hump low: 9.5 at reach 1 against
        // 1.4 at 0.1.
        const float radius = shape.baseSize * (1 + 0.25f * std::sqrt(phase)), wave = std::cos(2 * Pi * reach * reach);
        return {particle.direction * (radius * reach * reach),
                radius * GetStemStretch() * std::max(wave, 0.0f) / (9 * reach + 0.5f),
                particle.size + (climbs ? 0 : time * particle.growth), wave};
    }

    void AddBaseClouds(BlastLayer layer, const Particles& particles, bool climb, float size, float strength) {
        const Movie* movie = shape.base.ImageMov.movie;
        // The film has run through at phase 1; after that the last picture stays, as Add limits
        // the frame.
        const int frame = int(std::lround(float(CountFrames(movie)) * phase));
        for (const BlastParticle& particle : particles) {
            if (!Shows(particle)) continue;
            const BasePlace place = Place(particle, climb);
            // At the bottom of the trough, with a wave of -1, the colour falls to a fifth while
            // the opacity stays, so the cloud gets darker and not thinner.
            const float shade = strength / 2 * (place.wave < 0 ? 0.8f * place.wave + 1 : 1);
            Add(layer, place.ground, place.height, size * place.size, climb ? particle.turn : TurnOf(particle),
                {shade, shade, shade, strength / 2}, movie, frame + particle.frameShift);
        }
    }

    void AddBaseGlow(const Particles& particles, bool climb, float size, float strength) {
        // Early in the blast the stretch can be near or below 0; without the lower limit, dividing
        // by its square would blow up the glow.
        const float stretch = std::max(1.0f, GetStemStretch());
        // As light it counts by its opacity once more.
        const Color color = ScaledColor({0.05f, 0.045f, 0.035f, 0.05f}, strength * GlowShare(0.05f * strength));
        for (const BlastParticle& particle : particles) {
            if (!Shows(particle) || !particle.glows) continue;
            const BasePlace place = Place(particle, climb);
            Add(GlowLayer, place.ground, place.height, 2 * size * place.size / (stretch * stretch), 0, color,
                shape.base.WhiteMov.movie, 0);
        }
    }
    static float GlowShare(float opacity) { return std::min(opacity, 1.0f); }

    // ---- The cap ----

    struct Cap {
        float top, radius;
        float flatness;  // its height in radii
        // The glow goes below 0 once the cap has cooled; users must clamp it.
        float glow, glowSize;
        int frame;
    };
    Cap MeasureCap() const {
        const ShapeHat& hat = shape.hat;
        // Risen is 0 at phase 0.25 and 1 at phase 1. The heat starts at 1.35, passes 1 at phase
        // 1/6 and 0 at about 0.64. At phase 1/6 both formulas for the glow give 1, so it passes
        // smoothly from flaring up to cooling.
        const float risen = (phase - 0.25f) / 0.75f, heat = (33 - 63 * risen) / 40, young = 4 * phase;
        const int frames = CountFrames(shape.hat.ImageMov.movie);
        Cap cap{stemTop,
                1,
                LerpFloat(1, hat.XYRatio, phase * phase / 4),
                heat > 1 ? 6 * phase : heat,
                heat > 1 ? heat * heat * heat : 1,
                std::max(int(float(frames + 15) * std::max(risen, 0.0f)) - 15, 5)};
        // Until phase 0.25 the cap shoots up to the stem's top, ever more slowly, while its radius
        // grows from 0.05 to 1, the value it keeps from then on.
        if (young < 1) {
            cap.top -= hat.GoUpSpeed * 1.75f * (1 - young) * (1 - young);
            cap.radius = 0.95f * std::pow(young, 0.25f) + 0.05f;
        } else {
            // What flattening takes from the height is added to the centre, so the crown of the
            // cap doesn't sink as it spreads.
            cap.top += risen * hat.GoUpSpeed + 1 - cap.flatness;
        }
        return cap;
    }

    // Its particles roll from the top to the rim, shrink there and come up again.
    void AddCapHalf(const Cap& cap, const Particles& particles, bool front) {
        std::vector<std::pair<float, const BlastParticle*>> rolled;
        // The angle runs from 0 at the top to a right angle at the rim and then starts over.
        for (const BlastParticle& particle : particles)
            if (Shows(particle)) rolled.emplace_back(std::fmod(particle.reach + RollSpeed * time, Pi / 2), &particle);
        // Rolling changes the order all the time, so it is sorted anew for each build. The near
        // half is painted from the top down to the rim, the far half from the rim up.
        std::ranges::sort(rolled);
        if (!front) std::ranges::reverse(rolled);
        const float light = std::sqrt(std::max(cap.glow, 0.0f));
        const Color glow =
            ScaledColor({1, 1, LerpFloat(0.9f, 0.28f, shape.hat.YellowTint), 1}, light * GlowShare(light));
        for (auto [angle, particle] : rolled) {
            const float up = std::cos(angle), radius = cap.radius * particle->bulge;
            // With a ScalingFrame of 0.5, a particle at a height of 0.25 has half of its strength
            // left and 0.84 of its size. At the rim both reach 0, which hides the jump back to the
            // top.
            const float left = up < shape.hat.ScalingFrame ? up / shape.hat.ScalingFrame : 1,
                        size = std::pow(left, 0.25f);
            const Vec2 ground = particle->direction * (radius * std::sin(angle));
            const float height = cap.top + up * cap.flatness * radius;
            Add(GlowLayer, ground, height, 0.8f * cap.glowSize * size, 0, ScaledColor(glow, left),
                shape.hat.WhiteMov.movie, 0);
            Add(CloudLayer, ground, height, size, particle->turn, Grey(0.75f * fade * left), shape.hat.ImageMov.movie,
                cap.frame + particle->frameShift);
        }
    }

    void AddFallout(const Cap& cap) {
        const ShapeHat& hat = shape.hat;
        for (const BlastParticle& particle : effect.fallout) {
            if (!Shows(particle)) continue;
            // For fallout the random size serves as a speed: the same value drives how far it
            // drifts, how deep it falls and how large it gets.
            const float fallen = particle.size * phase;
            Add(CloudLayer, particle.direction * (0.5f * fallen * hat.FalloutLengthSpeed * cap.radius),
                cap.top - 1.15f * fallen * hat.FalloutZSpeed * cap.flatness * cap.radius,
                0.55f * fallen * hat.FalloutScale, TurnOf(particle), Grey(0.5f * fade), shape.hat.ImageMov.movie,
                cap.frame + particle.frameShift);
        }
    }

    void AddFireRing(const Cap& cap, float size, const Color& color) {
        // Swells from phase 0.4 to its peak at 0.825 and is gone at 1.25.
        const float strength = fade * std::sin((phase - 0.4f) * Pi / 0.85f) * GetRingShare(),
                    radius = 0.75f * cap.radius;
        // The near side, where y is 1, has full strength, the far side about a fifth; the 1.1
        // keeps the root's argument above 0.
        for (const BlastParticle& particle : effect.fireRing)
            if (Shows(particle))
                Add(CloudLayer, particle.direction * radius, cap.top + (particle.reach + 0.51f) * cap.flatness * radius,
                    size * particle.size, particle.turn,
                    ScaledColor(color, strength * std::sqrt((particle.direction.y + 1.1f) / 2.1f)),
                    shape.hat.WhiteMov.movie, 0);
    }

    // ---- Water and rings ----

    static constexpr int WaterFrame = 5;
    // Comes in from a tenth at phase 0 to full at 0.2.
    float GetWaterFade() const { return fade * std::min(1.0f, phase / 0.2f * 0.9f + 0.1f); }
    // Reaches are squared to give distances, so with this root the wave runs outwards at an even
    // pace: a quarter of the way at phase 0.5, the rim at 2.
    float GetWaveFront() const { return std::sqrt(phase / 2); }

    void AddWaterSurface(const Particles& particles) {
        for (const BlastParticle& particle : particles) {
            // The particles of the surface don't travel; they light up as the front passes,
            // strongest where it is, and are dark from one FrameWidth away.
            const float crest = 1 - std::fabs((particle.reach - GetWaveFront()) / shape.waterRing.FrameWidth);
            if (Shows(particle) && crest > 0)
                Add(RingLayer, particle.direction * (particle.reach * particle.reach), 0,
                    0.5f * shape.waterRing.ElementSizeMult * std::sqrt(crest), TurnOf(particle),
                    Grey(GetWaterFade() * crest), shape.waterRing.ImageMov.movie, WaterFrame);
        }
    }

    void AddWaterCrown(const Particles& particles) {
        const float front = GetWaveFront(), spread = 2.5f * front + 1;
        // The crown is highest at phase 0.5, where the front is 0.5 and the sine 1, and has sunk
        // back to 0.5 at phase 2.
        const float height = 3 * std::sin(Pi * front) * shape.waterRing.CrownHeight + 0.5f;
        for (const BlastParticle& particle : particles)
            if (Shows(particle))
                Add(RingLayer, particle.direction * (particle.reach * particle.reach * spread), height * particle.reach,
                    2.5f * std::min(front, 0.5f) * std::max(particle.reach, 0.25f), TurnOf(particle),
                    Grey(GetWaterFade()), shape.waterRing.ImageMov.movie, WaterFrame);
    }

    Color GetRingColor(const ShapeRing& ring) const {
        float strength = fade;
        // If it appears at 0.2 and is full at 0.4, a ring has a quarter of its strength at 0.3.
        // The division is reached only when FirstAppearFrame lies below FadeInFrame.
        if (phase < ring.FadeInFrame)
            strength =
                phase <= ring.FirstAppearFrame
                    ? 0
                    : std::pow((phase - ring.FirstAppearFrame) / (ring.FadeInFrame - ring.FirstAppearFrame), 2.0f);
        float warmth = 1;
        // Red and green fall to 0.85 by phase 1 and stay there, while blue rises slightly. A
        // negative start means the ring has this colour from the beginning.
        if (phase > ring.StartDecolorFrame)
            warmth = phase < 1 && ring.StartDecolorFrame >= 0
                         ? 1 - (phase - ring.StartDecolorFrame) * 0.15f / (1 - ring.StartDecolorFrame)
                         : 0.85f;
        return ScaledColor({warmth, warmth, 1 - 0.1f * warmth, 1}, strength * ring.Intensity * GetRingShare());
    }

    void AddRingHalf(size_t index, const Particles& particles) {
        const ShapeRing& ring = shape.rings[index];
        const Color color = GetRingColor(ring);
        // With a ShrinkSpeed of 1 the sprites go from twice their size at phase 0 to 0.75 of it at
        // phase 2.
        const float shrunk = ring.ShrinkSpeed > 0 ? LerpFloat(1, 2 - 1.25f * GetWaveFront(), ring.ShrinkSpeed) : 1;
        const float radius = ring.size * (1 + ring.SpeedMult * std::sqrt(phase));
        for (const BlastParticle& particle : particles)
            if (Shows(particle))
                Add(RingLayer, particle.direction * radius, stemTop + ring.shiftY,
                    2 * ring.size * ring.ElementMult * shrunk * particle.bulge, 0, color,
                    shape.rings[index].WhiteMov.movie, 0);
    }

    // stemTop is computed from the member shape, and members are set up in the order of their
    // declaration, so shape must stay ahead of it.
    const BlastElements& effect;
    const ExplosionShape& shape;
    const float phase, time, density;
    const float fade, stemTop;
    BlastQuads& layers;
};

}  // namespace

void BlastElements::Build(float phase, float time, float density, BlastQuads& layers) const {
    // The roots and the fade above need a phase from 0 to 2.
    BlastBuilder builder(*this, std::clamp(phase, 0.0f, 2.0f), time, density, layers);
    // The base must come before the cap, as both append to the cloud layer and the cap is to lie
    // over the near surge.
    builder.AddBase();
    builder.AddHat();
    builder.AddRingsAndWater();
}
