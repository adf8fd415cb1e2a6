/*
 * Works out how a unit is shown: its picture, its size on the map, its angle on the screen and the
 * frame of its movie. Sizes follow the map's scale and fall back to the icon's where there is no
 * model or it would be too small. Angles come from projecting two nearby points of the globe onto
 * CurrentMap. UpdateModelFrame turns such an angle into a frame and a remaining turn and keeps
 * both in the unit's DrawState.
 */
#include <algorithm>
#include <cmath>

#include "core/ui_clock.h"
#include "graph/display.h"
#include "graph/movie.h"
#include "render/map_camera.h"
#include "render/unit_display.h"
#include "render/unit_view.h"
#include "rules/distortion_table.h"
#include "rules/missiles/values.h"
#include "rules/units/pictures.h"
#include "rules/units/states.h"
#include "rules/units/values.h"
#include "state/map/map_struct.h"
#include "state/technology.h"
#include "state/units/unit.h"
#include "units/movement/motion.h"
#include "units/unit_queries.h"

float FrameTickFraction = 0;
Unit* HoveredMarkerUnit = nullptr;

float GetAnimationFraction(const Unit& unit) {
    float delay = GetAttackDelayForUnit(*unit.Type, unit);
    if (delay <= 0) return 0;
    float step = std::max(FrameTickFraction, 0.0f) * TickTime;
    // Readiness runs away from its base, upwards above it and downwards below, and rests when
    // equal. With base 0, readiness 1, step 0.1 and delay 2 the result is 0.55.
    if (unit.AttackReadiness < unit.AttackReadinessBase) step = -step;
    if (unit.AttackReadiness == unit.AttackReadinessBase) step = 0;
    return std::clamp((unit.AttackReadiness + step) / delay, 0.0f, 1.0f);
}

const AtlasSprite* GetIcon(const Unit& unit) { return GetIconForPlayer(*unit.Type, unit.Owner); }
const Movie* GetMovie(const Unit& unit) { return GetAbstractMovieForPlayer(*unit.Type, unit.Owner); }

const AtlasSprite* GetImage(const Unit& unit) {
    if (unit.City) return unit.City->GetSizeImage();
    return unit.MissileType ? GetIcon(unit) : GetMovieIconForPlayer(*unit.Type, unit.Owner);
}

// ---- Sizes ----

float GetIconDrawSize(const Unit& unit, const MapStruct& map) {
    return GetUnitZoomScale(map, unit.MissileType) * unit.Type->PixelDrawSize;
}

float GetDrawSize(const Unit& unit, const MapStruct& map) {
    if (!GetModelForUnit(*unit.Type, unit) || IsTooSmallToDraw(unit, map)) return GetIconDrawSize(unit, map);
    return GetModelScreenSize(*unit.Type) * map.MapScale;
}

bool IsTooSmallToDraw(const Unit& unit, const MapStruct& map) {
    // Where the relief begins before the cities' dots end, pictures stay as long as those, whatever their size.
    if (GetMaxUsefulScale(map) <= map.ZoomFadeLimit) return map.MapScale <= map.ZoomFadeLimit;
    if (map.TerrainView) return false;
    constexpr float smallest = 0.02f;
    // A missile that leaves its launcher is a part of the launcher's model.
    const Unit& shown = unit.MissileAnimationData && unit.Host ? *unit.Host : unit;
    // On a display 2000 wide, a model of less than 40 is too small.
    return GetModelScreenSize(*shown.Type) * map.MapScale < smallest * float(DisplaySize.width);
}

// ---- Directions on the screen, from the right over the top ----

static float ScreenAngle(const GlobePoint& from, const GlobePoint& to) {
    if (!CurrentMap) return 0;
    Vec3 start, end;
    ProjectSegmentContinuous(*CurrentMap, from, to, start, end);
    // Screen y grows downwards, hence the swapped difference. Straight down gives -pi/2, which
    // becomes 3/2 pi below.
    float angle = std::atan2(start.y - end.y, end.x - start.x);
    return angle < 0 ? angle + 2 * Pi : angle;
}

constexpr float ShortWay = 0.0015339808f;  // radians

float ScreenAngleOfDirection(const GlobePoint& point, const Vec3& direction, float climb) {
    GlobePoint ahead = point;
    ahead.SetFromVector(RotateVec3Copy(point.vector, direction, ShortWay));
    // The climb belongs to the distance ShortWay, about 0.088 degrees; measured over another
    // distance it would tilt the angle wrongly.
    ahead.height = point.height + climb;
    return ScreenAngle(point, ahead);
}

float GetScreenHeading(const Unit& unit, const GlobePoint& place, const Vec3& heading) {
    if (unit.Type->FixedRotationAngle) return Pi / 2;
    if (unit.BBez || unit.MissileAnimationData) return GetScreenFlightAngle(unit);
    return ScreenAngleOfDirection(place, heading, GetElevationAhead(unit, ShortWay) - unit.Position.height);
}

float GetScreenFlightAngle(const Unit& unit) {
    if (unit.Type->FixedRotationAngle) return Pi / 2;
    GlobePoint ahead = unit.Position;
    Vec3 place;
    PredictPosition(unit, 4 * TickTime, place, ahead.height);
    constexpr float StraightUp = 1e-5f;  // radians
    // With hardly any movement over the ground the two points give no usable direction, so the
    // heading decides.
    if (AngularDistance(place, unit.Position.vector) < StraightUp)
        return ScreenAngleOfDirection(unit.Position, unit.HeadingNormal);
    ahead.SetFromVector(place);
    return ScreenAngle(unit.Position, ahead);
}

static int FrameFor(float angle) {
    // Brings any whole degree into 0 to 359, also negative ones: -90 becomes 270.
    return GetFrameForDirection((int(std::lround(angle * 180 / Pi)) % 360 + 360) % 360);
}

void UpdateModelFrame(Unit& unit, float angle) {
    UnitDrawState& draw = unit.DrawState;
    const Movie* movie = GetMovie(unit);
    if (!movie || movie->frames.empty()) {
        draw.movieFrame = 0;
        // Without frames the one picture has to make the whole turn.
        draw.heading = draw.frameTurn = angle;
        return;
    }
    // Small movements to and fro don't make the picture flicker.
    constexpr float degree = Pi / 180;
    const int count = int(movie->frames.size()), frame = std::min(FrameFor(angle), count - 1);
    // The heading kept here is that of the last change of frame, not the present one; otherwise
    // slow turns would never add up to a degree.
    if (frame != draw.movieFrame && std::fabs(angle - draw.heading) > degree) {
        draw.movieFrame = frame;
        draw.heading = angle;
    }
    // With 16 frames, frame 2 stands for 45 degrees, so an angle of 50 leaves a turn of 5. The
    // remainder takes the shorter way round: 350 degrees at frame 0 gives -10.
    draw.frameTurn = std::remainder(angle - 2 * Pi * float(draw.movieFrame) / float(count), 2 * Pi);
}
