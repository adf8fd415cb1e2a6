#include "effects/effect_steps.h"
#include "effects/live_explosions.h"
#include "effects/trail.h"
#include "effects/view/blast_drawing.h"
#include "effects/view/blast_geometry.h"
#include "effects/view/effect_queue.h"
#include "effects/view/explosion_drawing.h"
#include "effects/view/trail_drawing.h"
#include "game_on_screen.h"
#include "net/messages/explosions.h"
#include "render/big_texture.h"
#include "rules/explosions/explosion_type.h"
#include "rules/missiles/missile_type.h"
#include "state/explosion.h"
#include "state/units/unit_ids.h"
#include "units/hosting/launch.h"
#include "units/tick/unit_tick.h"

namespace {

class Effects : public GameOnScreen {
  protected:
    static Explosion& Detonate(const char* type, const GlobePoint& point) {
        return *CreateExplosion(0, point.mapX, point.mapY, 0, FindExplosionTypeByName(type), GroundVariant);
    }
    static size_t CountShownBlasts() {
        return size_t(std::ranges::count_if(
            referenceWorld->blasts, [](const Explosion& blast) { return !blast.doNotDraw && !blast.effect->culled; }));
    }
    static float MeasureRings(const BlastElements& blast, float phase) {
        BlastQuads layers;
        blast.Build(phase, 0, 1, layers);
        float radius = 0;
        for (const BlastQuad& quad : layers[RingLayer])
            radius = std::max(radius, std::hypot(quad.centre.x, quad.centre.y));
        return radius;
    }
    static void Pass(float time) {
        UITick += 100;  // flashes are over
        for (; time > 0; time -= 0.05f) UpdateExplosions(0.05f);
    }
};

TEST_F(Effects, ANuclearBlastSpreadsRisesAndLeavesMarkedGroundOnMapAndGlobe) {
    const BlastElements blast(*FindExplosionTypeByName("nuke_100")->shape);
    EXPECT_GT(MeasureRings(blast, 1.2f), 1.1f * MeasureRings(blast, 0.4f));

    const GlobePoint place = Place(3, 31);
    for (bool globe : {false, true}) {
        SCOPED_TRACE(globe);
        referenceWorld->pollutionClouds.clear();
        referenceWorld->settledFallout.clear();
        LookAt(Place(6, 33), 10, globe);
        const Vec2 foot = OnScreen(place), cap = foot + Vec2{0, -70}, beside = foot + Vec2{200, 0};
        Pixels before = Picture();
        Detonate("nuke_100", place);
        Pass(2);
        EXPECT_GT(CountChanges(before, Picture(), cap, 10), 300);

        Pass(40);
        Pixels after = Picture();
        EXPECT_TRUE(referenceWorld->blasts.empty());
        EXPECT_GT(CountChanges(before, after, foot, 5), 100);
        EXPECT_EQ(CountChanges(before, after, cap, 10) + CountChanges(before, after, beside, 10), 0);

        DrawScorchMarks = false;
        DrawPollution = false;
        EXPECT_EQ(CountChanges(before, Picture(), foot, 5), 0);
        DrawScorchMarks = true;
        DrawPollution = true;
    }
    EXPECT_EQ(map.Lights.AffectedAreas.size(), 2u);
}

TEST_F(Effects, OnlyTheWarheadsOfOneMissileShareALight) {
    const auto countLights = [&](uint32_t credited) {
        referenceWorld->blasts.clear();
        ExplosionResult strike;
        strike.type = FindExplosionTypeByName("nuke_100");
        strike.credited = credited;
        for (float east : {3.0f, 60.0f}) {
            strike.place = Place(east, 31);
            strike.Apply();
        }
        return std::ranges::count_if(referenceWorld->blasts,
                                     [](const Explosion& blast) { return blast.lightCount > 0; });
    };
    EXPECT_EQ(countLights(Put("MissileSubmarine", 0, Place(5, 39)).UID), 2);
    EXPECT_EQ(countLights(MakeMissileUID(MissileTypes().front()->Id)), 1);
}

TEST_F(Effects, AtTheRimOfTheGlobeCloudsPointOutwards) {
    LookAt(Place(0, 0), 1, true);
    const Pixels before = Picture();
    const std::pair<GlobePoint, Vec2> rims[] = {
        {Place(80, 0), {1, 0}}, {Place(-80, 0), {-1, 0}}, {Place(0, -80), {0, 1}}};
    map.ExplosionScaling = 4;
    for (const auto& [place, outwards] : rims) Detonate("nuke_1000", place);
    Pass(3);
    const Pixels after = Picture("rim");
    for (const auto& [place, outwards] : rims)
        EXPECT_GT(CountChanges(before, after, Vec2{640, 360} + outwards * (map.GlobeRadius + 12), 3), 25) << outwards.x;
}

TEST_F(Effects, TheirThreadsBringThePictureThatTheFrameWouldMake) {
    Unit& silo = Put("MissileSilo", 0, Place(3, 36));
    silo.AttackReadiness = 1000;
    Unit& missile = *LaunchMissile(&silo, FindMissileTypeByName("IntercontinentalMissile", true), Place(40, 45),
                                   nullptr, nullptr, 2000, 0, 0);
    while (missile.Position.DistanceTo(silo.Position) < 0.1f) ReferenceWorldStep(missile, TickTime);
    Detonate("nuke_100", Place(14, 38));
    Pass(2);
    Settle();
    const int64_t moment = UITick;
    const Pixels alone = Picture();

    ForgetBlasts();
    ForgetTrails();
    StartExplosionEffectThread();
    StartTrailThread();
    do Draw();
    while (AreBlastsOnTheirWay() || AreTrailsOnTheirWay());
    UITick = moment;
    EXPECT_LT(CountChanges(alone, Picture(), {640, 360}, 640), 50);
    StopExplosionEffectThread();
    StopTrailThread();
}

TEST_F(Effects, OnlyThoseWhoSawAnExplosionAreShownIt) {
    const GlobePoint sea = Place(18, 36);
    Pixels before = Picture();
    Explosion& explosion = Detonate("conventional_small", sea);
    EXPECT_EQ(CountChanges(before, Picture(), OnScreen(sea), 8), 0);
    explosion.visibleTo.Add(0);
    EXPECT_GT(CountChanges(before, Picture(), OnScreen(sea), 8), 100);
}

TEST_F(Effects, TwinBlastsMergeAndTooManyAreCulledForGood) {
    Explosion &first = Detonate("nuke_100", Place(3, 31)), &twin = Detonate("nuke_100", Place(3, 31));
    Detonate("nuke_1000", Place(3, 31));
    Draw(2);
    EXPECT_EQ(CountShownBlasts(), 2u);
    EXPECT_TRUE(twin.doNotDraw);
    EXPECT_EQ(first.lightCount, 2);

    Pass(2);
    for (int i = 0; i < int(MostBlasts); i++) Detonate("nuke_1000", Place(float(i % 32) * 5, float(i / 32) * 5));
    Draw();
    EXPECT_EQ(CountShownBlasts(), MostBlasts);
    EXPECT_TRUE(first.effect->culled);  // the old ones go first
    referenceWorld->blasts.resize(4);
    Draw();
    EXPECT_EQ(CountShownBlasts(), 1u);

    Detonate("nuke_100", Place(50, 31));
    Pass(2);
    const Explosion& later = Detonate("nuke_100", Place(50, 31));
    Draw(2);
    EXPECT_FALSE(later.doNotDraw) << "it strikes again";
}

TEST(Flash, RisesQuicklyAndFallsSlowly) {
    ExplosionType type;
    Explosion explosion;
    explosion.type = &type;
    for (auto [left, intensity] : {std::pair{15, 0.0f}, {13, 0.25f}, {11, 1.0f}, {0, 0.0f}, {-3, 0.0f}}) {
        explosion.flashEnd = UITick + left;
        EXPECT_FLOAT_EQ(GetFlashIntensity(explosion), intensity) << left;
    }
}

TEST(Trails, KeepTheirBendsAndTheirLength) {
    TrailSettings settings;
    settings.MaxPoints = 10;
    const GlobePoint corner(0.55f, 0.5f);
    Trail trail;
    for (int i = 0; i <= 100; i++) trail.Append({0.5f + 0.0005f * float(i), 0.5f}, settings);
    for (int i = 0; i <= 100; i++) trail.Append({0.55f, 0.5f + 0.001f * float(i)}, settings);
    EXPECT_EQ(trail.points.size(), 10u);
    EXPECT_TRUE(
        std::ranges::any_of(trail.points, [&](const auto& point) { return point.place.DistanceTo(corner) < 1e-3f; }));
    EXPECT_NEAR(trail.length, 0.2f * Pi, 1e-3f);

    settings.MaxLength = 0.2f;
    trail.Append({0.55f, 0.601f}, settings);
    EXPECT_LE(trail.length, 0.2f);
    EXPECT_FLOAT_EQ(trail.points.back().place.mapY, 0.601f);
}

}  // namespace
