/*
 * Turns the map's shift and scale into the sizes, matrices and direction vectors of the view, for
 * the flat map and for the globe. UpdateView does this in one go: sizes first, then rotations,
 * camera and projection, then the view's centre and axes. The shift is measured differently in the
 * two views, and ShiftForMapPoint holds both formulas. ClampViewToRestrictions and CentreOnUnit
 * change the shift, relying on sizes worked out before.
 */
#include <algorithm>
#include <cmath>

#include "core/text/parser.h"
#include "graph/display.h"
#include "graph/lazy_image.h"
#include "render/big_texture.h"
#include "state/map/map_struct.h"
#include "state/units/unit.h"
#include "ui/game_input.h"

float CameraHeightFactor = 1;

namespace {

// What a screen at least measures, so that nothing divides by 0 before there is a display.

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

// The near plane lies at half the eye's usual height and spans half the screen, so at the full
// distance, 1500 times CameraHeightFactor, the view spans exactly the screen. That factor must be
// set before this call.
Mat4 MakePerspective() {
    Mat4 projection;
    al_perspective_transform(&projection, -ScreenWidth() / 4, -ScreenHeight() / 4, 750 * CameraHeightFactor,
                             ScreenWidth() / 4, ScreenHeight() / 4, 3000 * CameraHeightFactor);
    return projection;
}

// How far the view must move along one axis so that the window [low, high], in pixels, fills the screen again.
struct Correction {
    bool needed = false;
    float shift = 0;  // of the view
    bool centred = false;
};

// On a screen of 1000, [100, 700] is smaller than the screen and is centred by a shift of 100;
// [50, 1200] moves by -50 and [-300, 900] by 100. A window that reaches over both edges needs
// nothing.
Correction FitWindow(float low, float high, float screen) {
    if (low > 0 && high < screen) return {true, screen / 2 - (low + high) / 2, true};
    if (low > 0) return {true, -low};
    if (high < screen) return {true, screen - high};
    return {};
}

// What the correction leaves to later frames, as a drift of the view.
void LetDrift(float& drift, float rest) {
    // With a drift of 8, a rest of 5 changes nothing, while 12, -5 or 0 replaces it.
    if (rest == 0 || rest * drift < 0 || std::fabs(drift) < std::fabs(rest)) drift = rest;
}

}  // namespace

void MapStruct::UpdateView() {
    if (std::isnan(MapShiftX)) MapShiftX = 0;
    if (std::isnan(MapShiftY)) MapShiftY = 0;
    int textureWidth = 2, textureHeight = 1;
    if (TextureImage) GetLazyImageSize(TextureImage, textureWidth, textureHeight);
    float width = ScreenWidth(), height = ScreenHeight();
    FlatMapWidth = width * MapScale;
    // The 64-bit product can't overflow, and the division is in whole numbers. A texture of 16384
    // by 8192 on a screen 1920 wide gives 960, which is then multiplied by MapScale.
    FlatMapHeight =
        static_cast<int64_t>(textureHeight) * static_cast<int>(width) / std::max(1, textureWidth) * MapScale;
    FlatMapOffsetY = (height * MapScale - FlatMapHeight) / 2;
    GlobeRadius = FlatMapHeight * 0.5f * 0.75f;
    TerrainView = Texture && LevelHasRelief(*Texture, FlatMapWidth);

    // A shift by the whole map width is one full turn, and by the whole height half a turn.
    float turnX = MapShiftX / FlatMapWidth * 2 * Pi, turnY = MapShiftY / FlatMapHeight * Pi;
    GlobeRotation = RotatedAboutYThenX(turnX, -turnY);
    // The opposite turns in the opposite order undo GlobeRotation.
    GlobeInverseRotation = Mat4();
    al_rotate_transform_3d(&GlobeInverseRotation, 1, 0, 0, turnY);
    al_rotate_transform_3d(&GlobeInverseRotation, 0, 1, 0, -turnX);
    SunRotation = RotatedAboutYThenX(Pi - turnX, turnY);

    Mat4 camera;
    BuildFlatCamera(camera, Projection);
    Vec3 upperVector;
    float centreX, centreY;
    if (GlobeView) {
        GlobeModel = RotatedAboutYThenX(Pi + turnX, -turnY);
        al_translate_transform_3d(&GlobeModel, width / 2, height / 2, -GlobeRadius);
        // Taken here with the perspective projection, before the branch below may replace
        // Projection.
        CameraProjection = Composed(camera, Projection);
        if (!TerrainView) {
            Projection = Mat4();
            al_orthographic_transform(&Projection, -width / 2, -height / 2, -GlobeRadius - 1500 * CameraHeightFactor,
                                      width / 2, height / 2, GlobeRadius - 1500 * CameraHeightFactor);
        }
        // The inverse has to be taken between the two steps, while ViewProjection holds only model
        // and camera; the projection is added afterwards.
        ViewProjection = Composed(GlobeModel, camera);
        InverseModelView = InvertMat4(ViewProjection);
        al_compose_transform(&ViewProjection, &Projection);
        OverlayTransform = Mat4();
        if (TerrainView) {
            al_scale_transform_3d(&OverlayTransform, 1, 1, GlobeRadius);
            al_translate_transform_3d(&OverlayTransform, 0, 0, -GlobeRadius);
            al_compose_transform(&OverlayTransform, &camera);
            al_compose_transform(&OverlayTransform, &Projection);
            CameraProjection = OverlayTransform;
        } else {
            al_orthographic_transform(&OverlayTransform, 0, 0, -1, width, height, 1);
        }
        ScreenToGlobeVector(width / 2, height / 2, ViewCentreVector);
        ScreenToGlobeVector(width / 2, height / 4, upperVector);
    } else {
        InverseModelView = InvertMat4(camera);
        ViewProjection = CameraProjection = Composed(camera, Projection);
        GlobeModel = Mat4();
        ScreenToMap(width / 2, height / 2, true, centreX, centreY);
        ViewCentreVector = MapCoordsToYUpVector(centreX, centreY);
        ScreenToMap(width / 2, height / 4, true, centreX, centreY);
        upperVector = MapCoordsToYUpVector(centreX, centreY);
    }
    // The second point lies a quarter of the screen height above the centre. Crossing twice leaves
    // the part of its vector that is perpendicular to the centre vector, with the opposite sign.
    ViewRightVector = NormalizeVec3(CrossVec3(ViewCentreVector, upperVector));
    ViewUpVector = NormalizeVec3(CrossVec3(ViewCentreVector, ViewRightVector));
    // Asked again because the flat branch has overwritten the coordinates with the upper point and
    // the globe branch never set them.
    ScreenToMap(width / 2, height / 2, true, centreX, centreY);
    ViewCentre.SetFromMapCoords(centreX, centreY);
}

void MapStruct::BuildFlatCamera(Mat4& camera, Mat4& projection) const {
    float blend = GetZoomBlendFactor();
    CameraHeightFactor = ScreenHeight() * 1.1f / 1080;
    Vec3 eye{ScreenWidth() / 2, ScreenHeight() / 2 * blend + ScreenHeight() / 2, 1500 * CameraHeightFactor};
    Mat4 tilt;
    // At blend 0 the camera looks straight at the map. At 1 the eye has been moved by half a
    // screen height and turned by 18 degrees about the horizontal axis, while it still looks at
    // the screen's centre.
    al_rotate_transform_3d(&tilt, 1, 0, 0, -0.1f * Pi * blend);
    eye = tilt.RotateVec3(eye);
    camera = MakeCamera(eye.x, eye.y, eye.z);
    projection = MakePerspective();
}

Mat4 BuildPreviewCamera(float offsetX, float offsetY) {
    CameraHeightFactor = ScreenHeight() * 1.1f / 1080;
    return Composed(MakeCamera(ScreenWidth() / 2 + offsetX, ScreenHeight() / 2 + offsetY, 1500 * CameraHeightFactor),
                    MakePerspective());
}

float MapStruct::GetMaxUsefulScale() const {
    return Texture ? GetReliefStartWidth(*Texture) * 0.5f / ScreenWidth() : MaxScale * 2;
}

float MapStruct::GetZoomBlendFactor() const {
    float start = GetMaxUsefulScale();
    if (MapScale <= start) return 0;
    // With a start of 4 and a MaxScale of 12, a scale of 6 gives 0.25. If MaxScale isn't above the
    // start, the blend jumps to 1, which also avoids dividing by 0.
    return MaxScale > start ? std::min(1.0f, (MapScale - start) / (MaxScale - start)) : 1;
}

float MapStruct::GetUnitZoomFactor() const {
    if (!GlobeView || TerrainView || MapScale < 5) return 1;
    float end = GetMaxUsefulScale();
    // Grows from 1 at scale 5 to 10 at the end: with an end of 14, scale 8 gives 4.
    return end > 5 ? std::min(10.0f, 1 + 9 * (MapScale - 5) / (end - 5)) : 10;
}

float MapStruct::GetDiscolorFactor() const {
    if (MaxDiscolorZoom < MapScale) return 0;
    if (MapScale < MinDiscolorZoom) return 1;
    // Falls linearly between the limits: with 2 and 6, scale 3 gives 0.75.
    return MaxDiscolorZoom > MinDiscolorZoom ? (MaxDiscolorZoom - MapScale) / (MaxDiscolorZoom - MinDiscolorZoom) : 1;
}

float MapStruct::LengthToScreenPixels(float angle, bool takeRoot) const {
    float scale = takeRoot && MapScale > 1 ? std::sqrt(MapScale) : MapScale;
    return scale * angle * ScreenWidth() / (2 * Pi);
}

void MapStruct::ShiftForMapPoint(float x, float y, float& shiftX, float& shiftY) const {
    if (GlobeView) {
        shiftX = (x - 0.5f) * -FlatMapWidth;
        shiftY = (y - 0.5f) * -FlatMapHeight;
    } else {
        shiftX = ScreenWidth() / 2 - FlatMapWidth * x;
        shiftY = ScreenHeight() / 2 - FlatMapOffsetY - y * FlatMapHeight;
    }
}

void MapStruct::CentreOnUnit(const Unit& unit) {
    ShiftForMapPoint(unit.Position.mapX, unit.Position.mapY, MapShiftX, MapShiftY);
    FlatMapOffsetY = (ScreenHeight() * MapScale - FlatMapHeight) / 2;
    NormaliseView();
}

void MapStruct::ClampViewToRestrictions() {
    if (ShiftX >= 1) return;
    float width = ScreenWidth(), height = ScreenHeight();
    bool globe = GlobeView;
    if (globe) {
        float x, y;
        ScreenToGlobeMapCoords(width / 2, height / 2, x, y);
        // The limits are worked out in flat coordinates. ShiftForMapPoint looks at GlobeView, so
        // the flag must be off until the result is turned back into a globe shift at the end.
        GlobeView = false;
        ShiftForMapPoint(x, y, MapShiftX, MapShiftY);
    }

    // Only a small step in one frame; the rest follows as a drift, unless the window came in from the other side.
    float right = (CenterX + ShiftX) * FlatMapWidth + MapShiftX, left = (CenterX - ShiftX) * FlatMapWidth + MapShiftX;
    // With a width of 4000, a right edge at -200 counts as 3800, because the map repeats sideways.
    float wrap = right < 0 ? FlatMapWidth : right >= FlatMapWidth ? -FlatMapWidth : 0;
    Correction horizontal = FitWindow(left + wrap, right + wrap, width);
    if (horizontal.needed) {
        if (horizontal.centred) {
            MapShiftX = width / 2 - FlatMapWidth * CenterX;
            if (!CameraFlight.Active) CameraFlight.DriftX = 0;
        } else {
            float target = MapShiftX + wrap + horizontal.shift;
            // At most a twentieth of the screen width is left to the drift and the remainder is
            // applied at once: on a screen of 1000, a correction of 200 moves the view by 150 and
            // leaves 50. After a wrap the whole target is taken.
            float rest = std::clamp(target - MapShiftX, -0.05f * width, 0.05f * width);
            MapShiftX = wrap != 0 ? target : target - rest;
            if (!CameraFlight.Active) LetDrift(CameraFlight.DriftX, wrap != 0 ? -rest : rest);
        }
        SetInertialVelocityX(0);
    }

    float top = (CenterY - ShiftY) * FlatMapHeight + MapShiftY + FlatMapOffsetY;
    float bottom = (CenterY + ShiftY) * FlatMapHeight + MapShiftY + FlatMapOffsetY;
    Correction vertical = FitWindow(top, bottom, height);
    if (vertical.needed) {
        if (vertical.centred) {
            MapShiftY = height / 2 - FlatMapOffsetY - FlatMapHeight * CenterY;
            if (!CameraFlight.Active) CameraFlight.DriftY = 0;
        } else {
            float rest = std::clamp(vertical.shift, -0.05f * height, 0.05f * height);
            MapShiftY += vertical.shift - rest;
            if (!CameraFlight.Active) LetDrift(CameraFlight.DriftY, rest);
        }
        SetInertialVelocityY(0);
    }

    if (globe) {
        float x = WrapMapX((width / 2 - MapShiftX) / FlatMapWidth);
        // Keeps y strictly between 0 and 1, off the two poles.
        float y = std::clamp((height / 2 - FlatMapOffsetY - MapShiftY) / FlatMapHeight, 1.0f / 2048, 0.99975586f);
        GlobeView = true;
        ShiftForMapPoint(x, y, MapShiftX, MapShiftY);
    }
}
