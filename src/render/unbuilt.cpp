/*
 * Gives functions for models and meshes bodies that do no work: each calls UNBUILT() and hands
 * back null, false or zero where a value is due. Callers have to cope with having no model set and
 * no mesh.
 */
#include "core/unbuilt.h"

#include "render/big_texture.h"
#include "render/city_labels.h"
#include "render/globe.h"
#include "render/map_overlays.h"
#include "render/map_render.h"
#include "render/marker_groups.h"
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

std::shared_ptr<ModelMesh> ReadPackedMesh(FileStruct&, const ModelMesh*) {
    UNBUILT();
    return nullptr;
}

void DrawMesh(const ModelMesh&, const ModelMesh*, LazyImage*) { UNBUILT(); }

void ResetBoneUniforms() { UNBUILT(); }

bool HasTurningPart(const UnitModel&) {
    UNBUILT();
    return false;
}
// The last argument is left as it was, so its content means nothing after false.
bool FindModelLaunchPoint(const Unit&, int, const GlobePoint&, GlobePoint&) {
    UNBUILT();
    return false;
}

int GetLaunchPointCount(const UnitModel&) {
    UNBUILT();
    return 0;
}

float GetModelTallness(const UnitModel&) {
    UNBUILT();
    return 0;
}
