#include "core/unbuilt.h"

#include "render/big_texture.h"
#include "render/city_labels.h"
#include "render/globe.h"
#include "render/map_overlays.h"
#include "render/map_render.h"
#include "render/model_mesh.h"
#include "render/terrain.h"
#include "render/territory_drawing.h"
#include "render/unit_model.h"
#include "render/unit_passes.h"

std::shared_ptr<ModelSet> LoadModelSet(const std::string&, bool) {
    UNBUILT();
    return {};
}
UnitModel* GetForPlayer(const ModelSet&, int) {
    UNBUILT();
    return {};
}

void BindShadowMaps() { UNBUILT(); }

MapLights GetMapLights() {
    UNBUILT();
    return {};
}

std::shared_ptr<ModelMesh> ReadPackedMesh(FileStruct&, const ModelMesh*) {
    UNBUILT();
    return nullptr;
}

void DrawMesh(const ModelMesh&, const ModelMesh*, LazyImage*) { UNBUILT(); }

void ResetBoneUniforms() { UNBUILT(); }

void DrawFlatOverlays(MapStruct&) { UNBUILT(); }
void DrawOwnershipOverlay(MapStruct&, bool) { UNBUILT(); }
void DrawRegionValueOverlay(MapStruct&, bool, int) { UNBUILT(); }
void DrawOccupationAreas(MapStruct&) { UNBUILT(); }
void DrawGraticule(MapStruct&) { UNBUILT(); }
void DrawWrappedGlowSpot(const MapStruct&, float, float, float, float, const Color&) { UNBUILT(); }
void DrawWrappedSquare(const MapStruct&, float, float, float, float, const AtlasSprite*) { UNBUILT(); }
void DrawWrappedArrowhead(const MapStruct&, float, float, float, float, float, const Color&) { UNBUILT(); }
void DrawWrappedSoftRing(const MapStruct&, float, float, float, float, float, const Color&) { UNBUILT(); }
void DrawWrappedRing(const MapStruct&, float, float, float, float, float, const Color&) { UNBUILT(); }

int DrawPlayerBorders(MapStruct&, bool) {
    UNBUILT();
    return 0;
}
void DrawBorderSet(MapStruct&, bool, BorderSet&, int, const Color&, float, bool, float) { UNBUILT(); }
void DrawTerritoryLetters(MapStruct&, const LabelLayout&, float, const Color&, const Color&, bool) { UNBUILT(); }

int PickCityLabelFontSize(const MapStruct&, float&) {
    UNBUILT();
    return 1;
}
const MissileType* FindBestStrikeWeapon(const MapStruct&, Unit*&) {
    UNBUILT();
    return nullptr;
}
void LayoutCityLabels(MapStruct&, int, float, const MissileType*, Unit*) { UNBUILT(); }
void DrawCityNames(MapStruct&, int, float) { UNBUILT(); }
void DrawCityBadges(MapStruct&, int) { UNBUILT(); }
float GetCityLabelAlpha(const MapStruct&) {
    UNBUILT();
    return 1;
}
bool CityLabelsFadingIn(const MapStruct&) {
    UNBUILT();
    return false;
}

void PlaceUnits(WorldFrame&) { UNBUILT(); }
void LayOutUnitMarkers(WorldFrame&) { UNBUILT(); }
void DrawShadowsAndMasks(WorldFrame&) { UNBUILT(); }
void DrawPlacementAreas(WorldFrame&) { UNBUILT(); }
void DrawRangeDisplays(WorldFrame&) { UNBUILT(); }
void DrawCityModels(WorldFrame&) { UNBUILT(); }
void DrawSilhouettes(WorldFrame&) { UNBUILT(); }
void DrawUnitGroupFrames(WorldFrame&) { UNBUILT(); }
void DrawZoomHelperMarks(WorldFrame&) { UNBUILT(); }
void DrawUnitHighlights(WorldFrame&) { UNBUILT(); }
void DrawUnitSpritesAndModels(WorldFrame&) { UNBUILT(); }
void DrawUnitIcons(WorldFrame&) { UNBUILT(); }
void DrawEffects(WorldFrame&) { UNBUILT(); }
void DrawSelectionMarks(WorldFrame&) { UNBUILT(); }
void DrawNameplatesOfUnits(WorldFrame&) { UNBUILT(); }
void DrawChosenNameplate(WorldFrame&) { UNBUILT(); }
