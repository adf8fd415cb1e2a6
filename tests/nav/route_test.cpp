/*
 * Makes routes of equal steps along the equator, then cuts them, asks for points on them and sends
 * them through text and bits. Lengths are angles in radians, while map places are fractions of the
 * globe, and Tenth is the length of a step of 0.1, about 0.628.
 */
#include "state/units/route.h"

#include <gtest/gtest.h>

#include "core/files/file.h"
#include "core/memory/bit_stream.h"
#include "core/text/parser.h"
#include "core_folders.h"

// Along the equator, a tenth of the globe a step.
static Route MakeRoute(int steps, float step = 0.1f) {
    Route route;
    route.start = GlobePoint(0.1f, 0.5f);
    route.end = route.start;
    // Each call starts at route.end, which AppendStep moves on; the tags go round 0, 1, 2.
    for (int i = 0; i < steps; i++) route.AppendStep(route.end, GlobePoint(0.1f + step * (i + 1), 0.5f), i % 3);
    return route;
}
constexpr float Tenth = 0.2f * Pi;

TEST(Route, IsCutFromBothEnds) {
    struct {
        const char* name;
        void (*change)(Route&);
        size_t steps;
        // The total counts in steps, startX and endX in map places. Advancing 1.5 steps from 0.1
        // moves the start to 0.1 + 0.15 = 0.25 and leaves 1.5 steps. A route cut down to nothing
        // keeps its start at 0.1 and its end at 0.4.
        float total, startX, endX;
    } cases[] = {
        {"truncated inside a step", [](Route& r) { r.TruncateToLength(1.5f * Tenth); }, 2, 1.5f, 0.1f, 0.25f},
        {"truncated beyond the end", [](Route& r) { r.TruncateToLength(9); }, 3, 3, 0.1f, 0.4f},
        {"truncated to nothing", [](Route& r) { r.TruncateToLength(0); }, 0, 0, 0.1f, 0.4f},
        {"advanced inside a step", [](Route& r) { r.Advance(1.5f * Tenth); }, 2, 1.5f, 0.25f, 0.4f},
        {"advanced to the end", [](Route& r) { r.Advance(r.total); }, 0, 0, 0.1f, 0.4f},
        {"not advanced", [](Route& r) { r.Advance(-1); }, 3, 3, 0.1f, 0.4f},
    };
    for (auto& [name, change, steps, total, startX, endX] : cases) {
        SCOPED_TRACE(name);
        Route route = MakeRoute(3);
        change(route);
        EXPECT_EQ(route.steps.size(), steps);
        EXPECT_NEAR(route.total, total * Tenth, 1e-5f);
        EXPECT_NEAR(route.start.mapX, startX, 1e-5f);
        EXPECT_NEAR(route.end.mapX, endX, 1e-5f);
        // Without steps there is no front or back to look at.
        if (steps == 0) continue;
        EXPECT_NEAR(route.steps.front().arc.start.y, route.start.vector.y, 1e-6f);
        EXPECT_NEAR(route.steps.back().arc.end.y, route.end.vector.y, 1e-6f);
    }
    Vec3 point;
    Route route = MakeRoute(3);
    EXPECT_EQ(route.PointAtLength(1.2f * Tenth, point), &*std::next(route.steps.begin()));
    EXPECT_NEAR(GlobePoint(point).mapX, 0.22f, 1e-5f);
    // Beyond the end there is no step to return, but the point is still set to the end.
    EXPECT_EQ(route.PointAtLength(4 * Tenth, point), nullptr);
    EXPECT_NEAR(GlobePoint(point).mapX, 0.4f, 1e-5f);
}

TEST(Route, ComesBackFromTextAndBits) {
    TestFolders folders;
    for (int steps : {0, 3, 300}) {
        SCOPED_TRACE(steps);
        Route route = MakeRoute(steps, 0.002f);
        route.start.height = 2;
        route.processed = 0.25f;
        FileStruct file;
        file.Open("route", "wt", true);
        route.WriteText(file);
        file.Close();
        BitStream stream;
        route.WriteBits(stream);
        stream.WriteByte(0x5A);  // what follows in the message

        Parser parser;
        ASSERT_TRUE(parser.OpenFile("route"));
        Route fromText, fromBits;
        fromText.ReadText(parser);
        fromBits.ReadBits(stream);
        uint8_t following = 0;
        stream.ReadByte(following);
        // A wrong value here means that ReadBits did not stop where WriteBits did.
        EXPECT_EQ(following, 0x5A);
        EXPECT_EQ(fromText.steps.size(), size_t(steps));
        // The bits hold 255 steps at most, yet the total and the end checked below are still those
        // of the whole route.
        EXPECT_EQ(fromBits.steps.size(), size_t(std::min(steps, 255)));
        for (const Route* back : {&fromText, &fromBits}) {
            EXPECT_NEAR(back->total, route.total, 1e-3f);
            EXPECT_EQ(back->processed, 0.25f);
            EXPECT_EQ(back->start.height, 2);
            EXPECT_NEAR(back->end.mapX, route.end.mapX, 1e-5f);
            if (steps == 3) {
                EXPECT_EQ(back->steps.back().tag, 2);
            }
        }
    }
}
