/*
 * Checks range rings in two stages: how given rings look once drawn, and which rings the game
 * gathers for its units. The drawing tests build rings by hand, show them on a black screen and
 * read back the red channel. The gathering tests place ships and look at the ring lists, without
 * reading pixels.
 */
#include "game_on_screen.h"
#include "render/map_camera.h"
#include "render/range_collection.h"
#include "render/range_display.h"
#include "units/ranges/rings.h"

namespace {

class Ranges : public GameOnScreen {
  protected:
    static PlacedRing Ring(const GlobePoint& centre, float radius, float hole = 0) {
        // With green and blue at zero, the red channel alone tells on a black screen whether a
        // pixel is tinted.
        return {{radius, hole, {0.25f, 0, 0, 0.25f}}, centre.mapX, centre.mapY};
    }
    Pixels Show(const RingsOfAFrame& groups) {
        al_clear_to_color(al_map_rgb(0, 0, 0));
        DrawRangeDisplays(map, groups);
        return TestDisplay::Screen();
    }
    int RedAt(const Pixels& screen, const GlobePoint& point) const {
        return screen.At(int(OnScreen(point).x), int(OnScreen(point).y))[0];
    }
};

TEST_F(Ranges, ExactlyWhatLiesInRangeIsTinted) {
    const PlacedRing rings[] = {Ring(Place(10, 40), 3000, 1000), Ring(Place(175, -20), 2500),  // over the date line
                                Ring(Place(-30, 75), 4000),                                    // over a pole
                                Ring(Place(20, 10), 13240, 7240)};                             // over both
    for (bool globe : {false, true})
        for (const PlacedRing& placed : rings) {
            SCOPED_TRACE(std::to_string(placed.ring.radius) + (globe ? " on the globe" : ""));
            // The globe shows one side of the earth, so there the view goes to the ring's own
            // centre; the flat map keeps one fixed view.
            LookAt(globe ? GlobePoint(placed.mapX, placed.mapY) : Place(0, 0), 1, globe);
            Pixels screen = Show({{placed}});
            int wrong = 0, tinted = 0;
            for (int y = 2; y < screen.height; y += 9)
                for (int x = 2; x < screen.width; x += 9) {
                    float mapX, mapY;
                    if (!ScreenToMap(map, float(x), float(y), false, mapX, mapY)) continue;
                    float km = GlobePoint(mapX, mapY).DistanceKmToMapCoords(placed.mapX, placed.mapY);
                    // Pixels within 250 km of either edge are left out, since one pixel can
                    // straddle the edge there. For the 3000 km ring with a 1000 km hole, a point
                    // at 1200 km is skipped and one at 1300 km has to be tinted.
                    float margin =
                        std::min(std::fabs(km - placed.ring.radius), std::fabs(km - placed.ring.innerRadius));
                    if (margin < 250 || (globe && km > 9000)) continue;
                    bool inside = km < placed.ring.radius && km > placed.ring.innerRadius;
                    wrong += inside != (screen.At(x, y)[0] > 0);
                    tinted += inside;
                }
            EXPECT_EQ(wrong, 0);
            EXPECT_GT(tinted, 10);
        }
}

TEST_F(Ranges, RingsOfAGroupMeltAndGroupsAddUp) {
    // Four degrees of longitude at 40 north are about 340 km, so the point halfway is some 170 km
    // from both centres and well inside both rings.
    const PlacedRing west = Ring(Place(10, 40), 400), east = Ring(Place(14, 40), 400);
    const int once = RedAt(Show({{west}}), Place(12, 40));
    EXPECT_EQ(RedAt(Show({{west, east}}), Place(12, 40)), once);
    EXPECT_GT(RedAt(Show({{west}, {east}}), Place(12, 40)), once + 20);
}

TEST_F(Ranges, CoverageGathersRingsByColourAndLeavesOutEmptyWeapons) {
    KnowEverything(0);
    Unit &first = Put("Destroyer", 0, Place(2, 47)), &second = Put("Destroyer", 0, Place(4, 47));
    Put("Destroyer", 1, Place(12, 43));
    auto countRed = [&] {
        Draw();
        CollectMapRangeRings();
        for (const std::vector<PlacedRing>& group : TakeCollectedRings())
            if (group.front().ring.color.g == 0 && group.front().ring.color.b == 0) return group.size();
        return size_t(0);
    };
    for (Unit* unit : {&first, &second})
        for (MissileLoadEntry& weapon : unit->Missiles) weapon.Count = 1;
    map.CoverageBitScale = ~0;
    EXPECT_EQ(countRed(), 0u);
    map.DrawRadarCoverage = true;
    const size_t both = countRed();
    EXPECT_GE(both, 2u);
    // The two ships are of one type and add equally many rings, so emptying one has to leave
    // exactly half of the group.
    for (MissileLoadEntry& weapon : second.Missiles) weapon.Count = 0;
    EXPECT_EQ(countRed(), both / 2);
}

TEST_F(Ranges, OnlyTheLongestWeaponShowsAtFirst) {
    KnowEverything(0);
    const std::vector<RangeRing>& rings = GetRangeDisplays(Put("Destroyer", 0, Place(5, 39))).rings[WeaponRings];
    float longest = 0;
    for (const RangeRing& ring : rings)
        if (!ring.disabled && IsMissileTypeAvailable(*ring.missile, 0)) longest = std::max(longest, ring.ring.radius);
    // With a single ring the last check would hold whatever was chosen.
    ASSERT_GT(rings.size(), 1u);
    ASSERT_GT(longest, 0);
    for (const RangeRing& ring : rings) EXPECT_TRUE(ring.disabled || ring.ring.radius >= longest) << ring.missile->Name;
}

}  // namespace
