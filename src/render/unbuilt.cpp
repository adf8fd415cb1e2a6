#include "core/unbuilt.h"

#include "render/big_texture.h"
#include "render/map_render.h"
#include "render/model_mesh.h"
#include "render/unit_model.h"

std::shared_ptr<ModelSet> LoadModelSet(const std::string&, bool) {
    UNBUILT();
    return {};
}
UnitModel* GetForPlayer(const ModelSet&, int) {
    UNBUILT();
    return {};
}

BigTexture* OpenBigTexture(const char*, bool) {
    UNBUILT();
    return nullptr;
}

void InvalidateBigTextureArea(BigTexture&, const GlobePoint&, float) { UNBUILT(); }

bool HasLightDamageArea(const BigTexture&, const GlobePoint&, float) {
    UNBUILT();
    return false;
}

void DropQueuedTextureUpdates(BigTexture&) { UNBUILT(); }

void ResetLightDamage(BigTexture&) { UNBUILT(); }

void DestroyRenderResources(MapStruct&) { UNBUILT(); }

void SetWaterUniforms(float, float, float) { UNBUILT(); }

Shader* GetDefaultMapShader(const MapStruct&, bool) {
    UNBUILT();
    return nullptr;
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
