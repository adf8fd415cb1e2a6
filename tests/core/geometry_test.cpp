/*
 * Checks the geometry of the globe against values worked out by hand, or against a second way to
 * the same result. Map points have x once round the globe and y from pole to pole, both from 0 to
 * 1; they become unit vectors, and distances come back as radians or as lengths with 40960 to the
 * full circle. Hence a step in x along the equator is worth 2 Pi and a step in y is worth Pi,
 * which most expected numbers here build on. The polygon tests own the segments that Outline makes
 * and hand them back through Free.
 */
#include <utility>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "core/geometry/arc_polygon.h"
#include "core/geometry/globe.h"
#include "core/geometry/great_circle.h"
#include "core/geometry/transform.h"
#include "core/random.h"

static void ExpectNear(const Vec3& a, const Vec3& b, float tolerance = 1e-6f) {
    EXPECT_NEAR(a.x, b.x, tolerance);
    EXPECT_NEAR(a.y, b.y, tolerance);
    EXPECT_NEAR(a.z, b.z, tolerance);
}

TEST(Globe, MapCoordinatesAndVectorsBelongTogether) {
    // Starts just off the pole, because at the pole itself x has no meaning and could not come
    // back.
    for (float y = 0.001f; y < 1; y += 0.0713f) {
        for (float x = 0; x < 1; x += 0.0617f) {
            GlobePoint point(x, y);
            GlobePoint back(point.vector);
            EXPECT_TRUE(ArePointsNearlyEqual(point, back))
                << x << " " << y << " gave " << back.mapX << " " << back.mapY;
            Vec2 yUp = YUpVectorToMapCoords(MapCoordsToYUpVector(x, y));
            EXPECT_TRUE(ArePointsNearlyEqual(yUp, {x, y}));
        }
    }
    ExpectNear(GlobePoint(0.5f, 0.5f).vector, {1, 0, 0});
    // x wraps round, so -0.25 is 0.75, a quarter turn on from the middle of the map.
    ExpectNear(GlobePoint(-0.25f, 0.5f).vector, {0, 1, 0});
    // -1e-9 + 1 rounds to 1 as a float, which is the same meridian as 0 and has to be given as 0.
    // y doesn't wrap but is held at its limit.
    EXPECT_EQ(GlobePoint(-1e-9f, 2).mapX, 0);
    EXPECT_EQ(GlobePoint(-1e-9f, 2).mapY, MaxMapY);
    GlobePoint pole(Vec3{0, 0, 1});
    EXPECT_EQ(pole.mapY, MaxMapY);  // and not at the other pole
    // Half a turn is 0.5 * 40960 = 20480.
    EXPECT_NEAR(GetGlobeDistanceInRangeUnits(GlobePoint(0.1f, 0.5f), GlobePoint(0.6f, 0.5f)), 20480, 0.01);
    // The way leads over the edge of the map: from 0.999 to 0.001 is 0.002 and not 0.998.
    EXPECT_NEAR(GlobePoint(0.999f, 0.5f).DistanceKmToMapCoords(0.001f, 0.5f), 0.002 * 40960, 0.01);
}

TEST(Globe, RandomPointsFillTheCircle) {
    GlobePoint centre(0.3f, 0.7f);
    float farthest = 0;
    Vec3 sum;
    for (int i = 0; i < 4000; ++i) {
        GlobePoint point;
        // Even rounds pass the centre itself as the axis, which is parallel to it and gives no
        // sideways direction by a cross product. Both kinds must fill the circle.
        RandomGlobePointNear(100, centre.vector, i % 2 ? Vec3{0, 0, 1} : centre.vector, point);
        farthest = std::max(farthest, GetGlobeDistanceInRangeUnits(centre, point));
        sum = sum + (point.vector - centre.vector) * KmPerRadian;
    }
    // The margin is for float rounding. Together with the next check it shows that points reach
    // the rim but don't pass it.
    EXPECT_LE(farthest, 100.02f);
    EXPECT_GT(farthest, 95);
    // Offsets in all directions cancel out, so their mean stays near zero; a preferred direction
    // would leave a long one.
    EXPECT_LT(LengthVec3(sum) / 4000, 5);  // in every direction alike
}

TEST(Globe, DegreesCarry) {
    DegreesMinutes latitude, longitude;
    // x 0.25 is (0.25 - 0.5) * 360 = -90 and y 0.75 is (0.75 - 0.5) * 180 = 45. The sign goes into
    // the hemisphere text, so the degrees are positive.
    MapCoordsToDegreesMinutes(0.25f, 0.75f, latitude, longitude);
    EXPECT_EQ(latitude.degrees, 45);
    EXPECT_EQ(latitude.hemisphereText, 3307);
    EXPECT_EQ(longitude.degrees, 90);
    EXPECT_EQ(longitude.hemisphereText, 3308);
    // The 30 rounds 59 minutes up to 60, which must carry to 12 degrees 0 minutes.
    DegreesMinutes nearly{11, 59, 30, 0};
    nearly.RoundToMinute();
    EXPECT_EQ(nearly.degrees, 12);
    EXPECT_EQ(nearly.minutes, 0);
}

TEST(GreatCircle, MeasuresFromPointToArc) {
    GreatCircleArc arc(MapCoordsToVector(0.5f, 0.5f), MapCoordsToVector(0.6f, 0.5f));
    const struct {
        float x, y, distance;
        ArcPart part;
    } cases[] = {
        {0.55f, 0.52f, 0.02f * Pi, ArcPart::Inside},
        {0.47f, 0.5f, 0.03f * 2 * Pi, ArcPart::Start},
        {0.64f, 0.5f, 0.04f * 2 * Pi, ArcPart::End},
        {0.05f, 0.5f, 0.45f * 2 * Pi, ArcPart::Start},  // behind the globe
    };
    for (const auto& c : cases) {
        ArcPart part;
        EXPECT_NEAR(arc.NearestPart(MapCoordsToVector(c.x, c.y), part), c.distance, 1e-5) << c.x;
        EXPECT_EQ(part, c.part) << c.x;
    }
    // Halfway is x 0.55, and (0.55 - 0.5) * 2 Pi = 0.1 Pi.
    EXPECT_NEAR(arc.LatLonAt(0.5f).longitude, 0.1f * Pi, 1e-6);
    ExpectNear(arc.PointAt(1), arc.end);
    // The start stays fixed, so a length of 0.1 doubled puts the end at 0.5 + 0.2 = 0.7.
    arc.ScaleLength(2);
    ExpectNear(arc.end, MapCoordsToVector(0.7f, 0.5f));
    // An arc without length has no plane, as its cross product is zero, yet the distance must be a
    // number.
    GreatCircleArc none({0, 1, 0}, {0, 1, 0});
    EXPECT_EQ(none.DistanceToPoint({0, 1, 0}), 0);
}

// A path that meets a coast line, wherever it does, never slips between two of its segments.
TEST(GreatCircle, CrossingsAreFoundAtJointsToo) {
    Vec3 crossing;
    Vec3 joint = MapCoordsToVector(0.3f, 0.6f);
    GreatCircleArc first(MapCoordsToVector(0.28f, 0.61f), joint);
    GreatCircleArc second(joint, MapCoordsToVector(0.33f, 0.62f));
    for (int i = 0; i < 2000; ++i) {
        Vec3 from = MapCoordsToVector(0.29f + 0.02f * RandomUnitFloat(), 0.55f);
        // Aims at the mirror image of the start beyond the joint, so the path goes through the
        // joint or misses it by a hair, a little differently in each round.
        GreatCircleArc path(from, NormalizeVec3(joint * 2 - from * (1 + 1e-7f * i)));
        // Exactly one of the two segments must report the crossing: neither would be a gap, and
        // both would count it twice.
        EXPECT_NE(GreatCircleArc::Intersect(path, first, crossing), GreatCircleArc::Intersect(path, second, crossing));
    }
    // Two great circles meet at two opposite points. The arc on the far side has the same plane,
    // so this checks that the wrong one of the two is turned down.
    GreatCircleArc opposite(-first.start, -first.end);
    GreatCircleArc across(MapCoordsToVector(0.29f, 0.55f), MapCoordsToVector(0.29f, 0.65f));
    EXPECT_TRUE(GreatCircleArc::Intersect(across, first, crossing));
    EXPECT_LT(first.DistanceToPoint(crossing), 1e-6f);
    EXPECT_FALSE(GreatCircleArc::Intersect(across, opposite, crossing));
}

TEST(Vectors, RotationsAgree) {
    Vec3 axis = NormalizeVec3({1, 2, 3});
    Vec3 v{0.3f, -0.7f, 0.2f};
    // A quaternion holds half the angle, so 0.4 here is the turn by 0.8 below.
    Quaternion turn{axis.x * std::sin(0.4f), axis.y * std::sin(0.4f), axis.z * std::sin(0.4f), std::cos(0.4f)};
    ExpectNear(RotateVec3Copy(v, axis, 0.8f), turn.RotateVec3(v));
    ExpectNear(RotateVec3Copy({1, 0, 0}, {0, 0, 1}, Pi / 2), {0, 1, 0});
    ExpectNear(MultiplyQuaternions(turn, turn).RotateVec3(v), RotateVec3Copy(v, axis, 1.6f));

    // Near half a turn the scalar part of the quaternion approaches zero, and the conversion from
    // a matrix must then work from the largest diagonal element. The different axes make that
    // another element each time.
    for (float angle : {0.8f, 3.0f, 3.14159f}) {
        for (Vec3 about : {axis, Vec3{1, 0, 0}, Vec3{0, 1, 0}, Vec3{0, 0, 1}}) {
            Mat4 transform;
            for (int i = 0; i < 3; ++i) {
                // Row i takes the image of unit vector i, as the matrix is applied to row vectors.
                Vec3 to = RotateVec3Copy({float(i == 0), float(i == 1), float(i == 2)}, about, angle);
                transform.m[i][0] = to.x;
                transform.m[i][1] = to.y;
                transform.m[i][2] = to.z;
            }
            // A shift must not affect RotateVec3, but the inverse has to undo it.
            transform.m[3][0] = 5;
            ExpectNear(transform.RotateVec3(v), RotateVec3Copy(v, about, angle));
            ExpectNear(MakeQuaternionFromMat4(transform).RotateVec3(v), transform.RotateVec3(v), 1e-5f);
            Mat4 inverse = InvertMat4(transform);
            float x = 1, y = 2, z = 3;
            al_transform_coordinates_3d(&transform, &x, &y, &z);
            al_transform_coordinates_3d(&inverse, &x, &y, &z);
            ExpectNear({x, y, z}, {1, 2, 3}, 1e-5f);
        }
    }
    Mat4 singular;
    singular.m[1][1] = 0;
    EXPECT_EQ(InvertMat4(singular).m[0][0], 1);
    for (Vec3 parallel : {Vec3{1, 0, 0}, Vec3{0, 0, 1}, axis}) {
        // Parallel vectors have a zero cross product, so some other direction must be chosen,
        // still of length 1 and at a right angle.
        Vec3 across = PerpendicularAxis(parallel, parallel * -2);
        EXPECT_NEAR(LengthVec3(across), 1, 1e-6);
        EXPECT_NEAR(DotVec3(across, parallel), 0, 1e-6);
    }
}

TEST(Vectors, CirclesShareTheLensBetweenThem) {
    // The arguments are the two radii and the distance of the centres. At 3 = 1 + 2 the circles
    // just touch; at 0.5 the smaller lies wholly inside and its full area, Pi, is shared.
    EXPECT_EQ(CircleIntersectionArea(1, 2, 3), 0);
    EXPECT_FLOAT_EQ(CircleIntersectionArea(1, 2, 0.5f), Pi);
    EXPECT_FLOAT_EQ(CircleIntersectionArea(1, 1, 1), 2 * Pi / 3 - std::sqrt(3.0f) / 2);
    // Almost inside: the smaller circle's centre lies beyond the chord.
    EXPECT_NEAR(CircleIntersectionArea(2, 10, 8.01f) / (4 * Pi), 0.9998, 1e-4);
    EXPECT_FLOAT_EQ(CircleIntersectionArea(2, 10, 8.01f), CircleIntersectionArea(10, 2, 8.01f));
}

TEST(Vectors, SegmentsMeet) {
    // A shared end counts as meeting. Segments on one line meet only if they overlap, and in the
    // last case just their y ranges tell them apart.
    const struct {
        Vec2 a, b, c, d;
        bool meet;
    } cases[] = {
        {{0, 0}, {2, 2}, {0, 2}, {2, 0}, true},  {{0, 0}, {1, 1}, {1, 1}, {3, 0}, true},
        {{0, 0}, {1, 1}, {2, 2}, {3, 3}, false}, {{0, 0}, {2, 2}, {1, 1}, {3, 3}, true},
        {{0, 0}, {2, 0}, {0, 1}, {2, 1}, false}, {{0, 0}, {1, 0}, {2, -1}, {2, 1}, false},
        {{1, 0}, {1, 2}, {1, 3}, {1, 4}, false},
    };
    for (const auto& c : cases) EXPECT_EQ(SegmentsIntersect(c.a, c.b, c.c, c.d), c.meet) << &c - cases;
    LineFit fit = FitLeastSquares({1, 3, 5, 7.5f}, 1);
    EXPECT_NEAR(fit.slope, 2.15, 1e-6);
    // The first value belongs to position 1, so the line there is intercept + slope.
    EXPECT_NEAR(fit.residuals[0], 1 - (fit.intercept + fit.slope), 1e-6);
    EXPECT_FALSE(FitLeastSquares({1}).valid);
}

// An outline of map points, land on the left.
static ArcPolygon Outline(const std::vector<Vec2>& points) {
    ArcPolygon polygon;
    // Goes backwards because each segment is put at the head, which leaves the list in the order
    // of the points. The test comes before the decrement, so the unsigned index never wraps inside
    // the loop.
    for (size_t i = points.size(); i-- > 0;) {
        Vec2 a = points[i];
        Vec2 b = points[(i + 1) % points.size()];
        CoastSegment* segment = NewCoastSegment();
        segment->arc.SetStartMapCoords(a.x, a.y);
        segment->arc.SetEndMapCoords(b.x, b.y);
        segment->next = std::exchange(polygon.head, segment);
    }
    // Needs the finished list, since the closing segment, from the last point to the first, is the
    // first one made.
    polygon.UpdateClosure();
    polygon.ComputeCorners();
    return polygon;
}

static void Free(ArcPolygon& polygon) {
    while (CoastSegment* segment = polygon.head) {
        // The next pointer must be taken before the segment is freed.
        polygon.head = segment->next;
        FreeCoastSegment(segment);
    }
}

TEST(ArcPolygon, KnowsItsCornersAndArea) {
    // A square bay cut into a square, across the map's edge.
    std::vector<Vec2> points{{0.98f, 0.5f}, {0.02f, 0.5f}, {0.02f, 0.54f}, {0.0f, 0.52f}, {0.98f, 0.54f}};
    ArcPolygon polygon = Outline(points);
    ASSERT_TRUE(polygon.closing);
    EXPECT_EQ(polygon.count, 5);
    // The square in radians, 0.04 of a turn wide and 0.04 of the way between the poles high. The
    // bay is a triangle of half its height, 0.04 * 0.02 / 2, a quarter of the square, which leaves
    // 0.75.
    float cell = 0.04f * 2 * Pi * 0.04f * Pi;
    EXPECT_NEAR(polygon.SignedArea(), cell * 0.75f, cell * 0.01f);
    EXPECT_EQ(polygon.MarkConvexCorners(false, false), 4);
    EXPECT_EQ(polygon.MarkConvexCorners(false, true), 1);
    for (CoastSegment* segment = polygon.head; segment; segment = segment->next) {
        GlobePoint out(NormalizeVec3(segment->arc.start + segment->startCornerDirection * 0.001f));
        // The exact comparison works because the corner was set from the same map coordinates.
        bool inBay = segment->arc.start == MapCoordsToVector(0, 0.52f);
        float fromMiddle = AngularDistance(out.vector, MapCoordsToVector(0, 0.51f));
        float cornerFromMiddle = AngularDistance(segment->arc.start, MapCoordsToVector(0, 0.51f));
        EXPECT_GT(fromMiddle, cornerFromMiddle) << inBay;
        EXPECT_EQ(segment->startCornerRecomputed, inBay);
    }
    polygon.Reverse();
    // Running the other way round puts the land on the other side, so the area changes its sign.
    EXPECT_NEAR(polygon.SignedArea(), -cell * 0.75f, cell * 0.01f);
    Free(polygon);
}

TEST(ArcPolygon, SimplifyDropsWhatBarelyShows) {
    std::vector<Vec2> points;
    for (int i = 0; i < 200; ++i) {
        float turn = i * Pi / 100;
        // 0.02 in x and 0.04 in y are the same angle, so this is a circle on the globe.
        points.push_back({0.5f + 0.02f * std::cos(turn), 0.5f + 0.04f * std::sin(turn)});
    }
    ArcPolygon polygon = Outline(points);
    float area = polygon.SignedArea();
    polygon.Simplify(0.0005f);
    EXPECT_LT(polygon.count, 60);
    EXPECT_TRUE(polygon.closing);
    EXPECT_NEAR(polygon.SignedArea(), area, area * 0.02f);
    // Even a tolerance larger than the globe must leave four segments.
    polygon.Simplify(10);
    EXPECT_EQ(polygon.count, 4);
    Free(polygon);
}
