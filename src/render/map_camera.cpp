/*
 * Turns the map's shift, scale and mode into the matrices, sizes and vectors that drawing and
 * picking read. UpdateView does this in one pass and stores the results in the map.
 * ShiftForMapPoint goes the other way, from a map point to the shift that centres it.
 * ClampViewToRestrictions works with the stored sizes and alters the shift, so UpdateView has to
 * run before it and again after it.
 */
#include "render/map_camera.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "core/text/parser.h"
#include "graph/display.h"
#include "graph/lazy_image.h"
#include "render/big_texture.h"
#include "state/map/map_struct.h"
#include "state/units/unit.h"
#include "ui/game_input.h"

namespace {

Mat4 RotatedAboutYThenX(float aboutY, float aboutX) {
    Mat4 transform;
    al_rotate_transform_3d(&transform, 0, 1, 0, aboutY);
    al_rotate_transform_3d(&transform, 1, 0, 0, aboutX);
    return transform;
}

Mat4 Composed(const Mat4& first, const Mat4& second) {
    Mat4 transform = first;
    al_compose_transform(&transform, &second);
    return transform;
}

// Looks from a point at the screen's centre, whose plane at depth 0 then fills the screen when seen straight.
Mat4 MakeCamera(float x, float y, float z) {
    Mat4 camera;
    al_build_camera_transform(&camera, x, y, z, ScreenWidth() / 2, ScreenHeight() / 2, 0, 0, 1, 0);
    return camera;
}

// The near plane lies at half the eye's distance and is half as wide and high as the screen, so at
// the full distance the view is exactly one screen large. On a screen 1920 wide that is 480 to
// each side at 750 and 960 at 1500, both distances times CameraHeightFactor().
Mat4 MakePerspective() {
    Mat4 projection;
    al_perspective_transform(&projection, -ScreenWidth() / 4, -ScreenHeight() / 4, 750 * CameraHeightFactor(),
                             ScreenWidth() / 4, ScreenHeight() / 4, 3000 * CameraHeightFactor());
    return projection;
}

// How far the view must move along one axis so that the window [low, high], in pixels, fills the screen again.
struct Correction {
    bool needed = false;
    float shift = 0;  // of the view
    bool centred = false;
};

// A window narrower than the screen is centred; otherwise only the side that leaves a gap is
// pulled to the edge. On a screen of 1000, [200, 600] moves by 100, [100, 1400] by -100 and [-300,
// 700] by 300.
Correction FitWindow(float low, float high, float screen) {
    if (low > 0 && high < screen) return {true, screen / 2 - (low + high) / 2, true};
    if (low > 0) return {true, -low};
    if (high < screen) return {true, screen - high};
    return {};
}

// What the correction leaves to later frames, as a drift of the view.
void LetDrift(float& drift, float rest) {
    // A drift under way is kept while it has the same direction and is at least as large: 40 stays
    // with a rest of 30, but gives way to 50 or to -10.
    if (rest == 0 || rest * drift < 0 || std::fabs(drift) < std::fabs(rest)) drift = rest;
}

}  // namespace

void UpdateView(MapStruct& map) {
    if (std::isnan(map.MapShiftX)) map.MapShiftX = 0;
    if (std::isnan(map.MapShiftY)) map.MapShiftY = 0;
    int textureWidth = 2, textureHeight = 1;
    if (map.TextureImage) GetLazyImageSize(map.TextureImage, textureWidth, textureHeight);
    float width = ScreenWidth(), height = ScreenHeight();
    map.FlatMapWidth = width * map.MapScale;
    map.FlatMapHeight =
        static_cast<int64_t>(textureHeight) * static_cast<int>(width) / std::max(1, textureWidth) * map.MapScale;
    map.FlatMapOffsetY = (height * map.MapScale - map.FlatMapHeight) / 2;
    map.GlobeRadius = map.FlatMapHeight * 0.5f * 0.75f;
    map.TerrainView = map.Texture && LevelHasRelief(*map.Texture, map.FlatMapWidth);

    float turnX = map.MapShiftX / map.FlatMapWidth * 2 * Pi, turnY = map.MapShiftY / map.FlatMapHeight * Pi;
    map.GlobeRotation = RotatedAboutYThenX(turnX, -turnY);
    // The same turns with opposite signs and in the opposite order, which undoes GlobeRotation.
    map.GlobeInverseRotation = Mat4();
    al_rotate_transform_3d(&map.GlobeInverseRotation, 1, 0, 0, turnY);
    al_rotate_transform_3d(&map.GlobeInverseRotation, 0, 1, 0, -turnX);
    map.SunRotation = RotatedAboutYThenX(Pi - turnX, turnY);

    Mat4 camera;
    BuildFlatCamera(map, camera, map.Projection);
    Vec3 upperVector;
    float centreX, centreY;
    if (map.GlobeView) {
        map.GlobeModel = RotatedAboutYThenX(Pi + turnX, -turnY);
        al_translate_transform_3d(&map.GlobeModel, width / 2, height / 2, -map.GlobeRadius);
        if (!map.TerrainView) {
            // al_orthographic_transform multiplies into the matrix it is given, so the perspective
            // left by BuildFlatCamera must go first.
            map.Projection = Mat4();
            al_orthographic_transform(&map.Projection, -width / 2, -height / 2,
                                      -map.GlobeRadius - 1500 * CameraHeightFactor(), width / 2, height / 2,
                                      map.GlobeRadius - 1500 * CameraHeightFactor());
        }
        // Holds only model and camera for now: the inverse has to be taken before the projection
        // is composed in.
        map.ViewProjection = Composed(map.GlobeModel, camera);
        map.InverseModelView = InvertMat4(map.ViewProjection);
        al_compose_transform(&map.ViewProjection, &map.Projection);
        map.OverlayTransform = Mat4();
        if (map.TerrainView) {
            // Depth 1 of an overlay then lies at the globe's nearest point, and depth 0 as deep as
            // its centre.
            al_scale_transform_3d(&map.OverlayTransform, 1, 1, map.GlobeRadius);
            al_translate_transform_3d(&map.OverlayTransform, 0, 0, -map.GlobeRadius);
            al_compose_transform(&map.OverlayTransform, &camera);
            al_compose_transform(&map.OverlayTransform, &map.Projection);
        } else {
            al_orthographic_transform(&map.OverlayTransform, 0, 0, -1, width, height, 1);
        }
        ScreenToGlobeVector(map, width / 2, height / 2, map.ViewCentreVector);
        ScreenToGlobeVector(map, width / 2, height / 4, upperVector);
    } else {
        map.InverseModelView = InvertMat4(camera);
        map.ViewProjection = Composed(camera, map.Projection);
        map.GlobeModel = Mat4();
        ScreenToMap(map, width / 2, height / 2, true, centreX, centreY);
        map.ViewCentreVector = MapCoordsToYUpVector(centreX, centreY);
        ScreenToMap(map, width / 2, height / 4, true, centreX, centreY);
        upperVector = MapCoordsToYUpVector(centreX, centreY);
    }
    // The upper point gives only a direction. The cross products turn it into two unit vectors at
    // right angles to the view centre and to each other, the second pointing away from the upper
    // point.
    map.ViewRightVector = NormalizeVec3(CrossVec3(map.ViewCentreVector, upperVector));
    map.ViewUpVector = NormalizeVec3(CrossVec3(map.ViewCentreVector, map.ViewRightVector));
    ScreenToMap(map, width / 2, height / 2, true, centreX, centreY);
    map.ViewCentre.SetFromMapCoords(centreX, centreY);
}

void BuildFlatCamera(const MapStruct& map, Mat4& camera, Mat4& projection) {
    float blend = GetZoomBlendFactor(map);
    // At blend 0 the eye stands straight before the screen's centre. At 1 its y is half a screen
    // larger and it is turned by 18 degrees about the x axis, while it still looks at the centre,
    // which tilts the ground.
    Vec3 eye{ScreenWidth() / 2, ScreenHeight() / 2 * blend + ScreenHeight() / 2, 1500 * CameraHeightFactor()};
    Mat4 tilt;
    al_rotate_transform_3d(&tilt, 1, 0, 0, -0.1f * Pi * blend);
    eye = tilt.RotateVec3(eye);
    camera = MakeCamera(eye.x, eye.y, eye.z);
    projection = MakePerspective();
}

float GetMaxUsefulScale(const MapStruct& map) {
    return map.Texture ? GetReliefStartWidth(*map.Texture) * 0.5f / ScreenWidth() : map.MaxScale * 2;
}

// Stays 0 up to the start scale, then rises linearly to 1 at MaxScale: with a start of 10 and a
// MaxScale of 20, scale 15 gives 0.5. Without a texture the start is twice MaxScale, so scales up
// to MaxScale keep the camera upright.
float GetZoomBlendFactor(const MapStruct& map) {
    float start = GetMaxUsefulScale(map);
    if (map.MapScale <= start) return 0;
    return map.MaxScale > start ? std::min(1.0f, (map.MapScale - start) / (map.MaxScale - start)) : 1;
}

float GetUnitZoomFactor(const MapStruct& map) {
    if (!map.GlobeView || map.TerrainView || map.MapScale < 5) return 1;
    float end = GetMaxUsefulScale(map);
    return end > 5 ? std::min(10.0f, 1 + 9 * (map.MapScale - 5) / (end - 5)) : 10;
}

float GetDiscolorFactor(const MapStruct& map) {
    if (map.MaxDiscolorZoom < map.MapScale) return 0;
    if (map.MapScale < map.MinDiscolorZoom) return 1;
    return map.MaxDiscolorZoom > map.MinDiscolorZoom
               ? (map.MaxDiscolorZoom - map.MapScale) / (map.MaxDiscolorZoom - map.MinDiscolorZoom)
               : 1;
}

float LengthToScreenPixels(const MapStruct& map, float angle, bool takeRoot) {
    float scale = takeRoot && map.MapScale > 1 ? std::sqrt(map.MapScale) : map.MapScale;
    return scale * angle * ScreenWidth() / (2 * Pi);
}

// The globe measures its shift from the middle of the map, the flat map from its left and upper
// edge, so a shift must be computed anew when the mode changes. The flat case reads
// FlatMapOffsetY, which must match the scale.
void ShiftForMapPoint(const MapStruct& map, float x, float y, float& shiftX, float& shiftY) {
    if (map.GlobeView) {
        shiftX = (x - 0.5f) * -map.FlatMapWidth;
        shiftY = (y - 0.5f) * -map.FlatMapHeight;
    } else {
        shiftX = ScreenWidth() / 2 - map.FlatMapWidth * x;
        shiftY = ScreenHeight() / 2 - map.FlatMapOffsetY - y * map.FlatMapHeight;
    }
}

void CentreOnUnit(MapStruct& map, const Unit& unit) {
    ShiftForMapPoint(map, unit.Position.mapX, unit.Position.mapY, map.MapShiftX, map.MapShiftY);
    map.FlatMapOffsetY = (ScreenHeight() * map.MapScale - map.FlatMapHeight) / 2;
    NormaliseView(map);
    // Back from a restricted map's border at once: a drift would begin anew whenever it has ended.
    map.MapShiftX += std::exchange(map.CameraFlight.DriftX, 0.0f);
    map.MapShiftY += std::exchange(map.CameraFlight.DriftY, 0.0f);
    UpdateView(map);
}

void ClampViewToRestrictions(MapStruct& map) {
    if (map.ShiftX >= 1) return;
    float width = ScreenWidth(), height = ScreenHeight();
    bool globe = map.GlobeView;
    if (globe) {
        float x, y;
        ScreenToGlobeMapCoords(map, width / 2, height / 2, x, y);
        // The window is fitted in flat pixels, and ShiftForMapPoint picks its formula by this
        // flag. The end of the method sets it back, so nothing in between may return.
        map.GlobeView = false;
        ShiftForMapPoint(map, x, y, map.MapShiftX, map.MapShiftY);
    }

    // Only a small step in one frame; the rest follows as a drift, unless the window came in from the other side.
    float right = (map.CenterX + map.ShiftX) * map.FlatMapWidth + map.MapShiftX,
          left = (map.CenterX - map.ShiftX) * map.FlatMapWidth + map.MapShiftX;
    // The map repeats after its width, so a window that lies off to one side is replaced by its
    // copy: with a width of 4000, a right edge at -200 becomes 3800.
    float wrap = right < 0 ? map.FlatMapWidth : right >= map.FlatMapWidth ? -map.FlatMapWidth : 0;
    Correction horizontal = FitWindow(left + wrap, right + wrap, width);
    if (horizontal.needed) {
        if (horizontal.centred) {
            map.MapShiftX = width / 2 - map.FlatMapWidth * map.CenterX;
            if (!map.CameraFlight.Active) map.CameraFlight.DriftX = 0;
        } else {
            float target = map.MapShiftX + wrap + horizontal.shift;
            // Without a wrap, all but the last twentieth of the screen is corrected at once: on
            // 1000 pixels a correction of 300 moves the view by 250 now and leaves 50 to drift.
            float rest = std::clamp(target - map.MapShiftX, -0.05f * width, 0.05f * width);
            map.MapShiftX = wrap != 0 ? target : target - rest;
            if (!map.CameraFlight.Active) LetDrift(map.CameraFlight.DriftX, wrap != 0 ? -rest : rest);
        }
        SetInertialVelocityX(0);
    }

    float top = (map.CenterY - map.ShiftY) * map.FlatMapHeight + map.MapShiftY + map.FlatMapOffsetY;
    float bottom = (map.CenterY + map.ShiftY) * map.FlatMapHeight + map.MapShiftY + map.FlatMapOffsetY;
    Correction vertical = FitWindow(top, bottom, height);
    if (vertical.needed) {
        if (vertical.centred) {
            map.MapShiftY = height / 2 - map.FlatMapOffsetY - map.FlatMapHeight * map.CenterY;
            if (!map.CameraFlight.Active) map.CameraFlight.DriftY = 0;
        } else {
            float rest = std::clamp(vertical.shift, -0.05f * height, 0.05f * height);
            map.MapShiftY += vertical.shift - rest;
            if (!map.CameraFlight.Active) LetDrift(map.CameraFlight.DriftY, rest);
        }
        SetInertialVelocityY(0);
    }

    if (globe) {
        float x = WrapMapX((width / 2 - map.MapShiftX) / map.FlatMapWidth);
        // The flat formula of ShiftForMapPoint solved for the point at the screen's centre; the
        // limits keep it just off the poles.
        float y =
            std::clamp((height / 2 - map.FlatMapOffsetY - map.MapShiftY) / map.FlatMapHeight, 1.0f / 2048, 0.99975586f);
        map.GlobeView = true;
        ShiftForMapPoint(map, x, y, map.MapShiftX, map.MapShiftY);
    }
}
