#include "core/unbuilt.h"

#include "render/unit_model.h"

std::shared_ptr<ModelSet> LoadModelSet(const std::string&, bool) {
    UNBUILT();
    return {};
}
UnitModel* GetForPlayer(const ModelSet&, int) {
    UNBUILT();
    return {};
}
