/*
 * Turns a name from the rules into a loaded model. The named file is either a MODEL text, which
 * names a mesh and the parts that have a job, or the mesh itself. GetModel reads the text, opens
 * the mesh and imports it unless ModelCache already holds a model of the same files. Every request
 * also adds an entry to ModelList, so the order of requests decides the index by which a model is
 * found again. LoadModelSet asks once for everybody, then within the scope of a faction that has
 * files of its own.
 */
#include "rules/models/unit_model.h"

#include <algorithm>
#include <map>

#include "core/failure.h"
#include "core/files/factions.h"
#include "core/files/file.h"
#include "core/text/parser.h"
#include "graph/variant_reading.h"
#include "platform/fbx_scene.h"
#include "rules/models/model_import.h"

namespace {

// By the files that they came from. They stay, so that the rules can be read again without importing them anew.
std::map<std::string, std::shared_ptr<UnitModel>> ModelCache;
// ModelCache keeps the models alive, not this list. One model may stand here at several indexes.
std::vector<std::weak_ptr<UnitModel>> ModelList;

ModelPart& ParseModelPart(Parser& reader, ModelPart& part) {
    part.name = reader.ReadString();
    for (;;) {
        // Options may come in any order, and the first other word ends the part. Speed,
        // LaunchLength and TurnAngle fill the same field, so the last one read counts.
        if (reader.MatchKeyword("Axis"))
            part.axis = int(reader.ReadInt());
        else if (reader.MatchKeyword("Speed") || reader.MatchKeyword("LaunchLength") ||
                 reader.MatchKeyword("TurnAngle"))
            part.value = reader.ReadFloat();
        else if (reader.MatchKeyword("HideInStatic"))
            part.hideInStatic = reader.ReadInt() != 0;
        else
            return part;
    }
}

bool ParseModelEntry(Parser& reader, ModelDefinition& definition) {
    if (reader.MatchKeyword("HEAD")) {
        ParseModelPart(reader, definition.head);
    } else if (reader.MatchEitherKeyword("TURREL", "BARREL")) {
        ParseModelPart(reader, definition.barrel);
    } else if (reader.MatchKeyword("ELEMENT")) {
        ParseModelPart(reader, definition.elements.emplace_back());
    } else if (reader.MatchKeyword("MISSILE")) {
        ParseModelPart(reader, definition.missiles.emplace_back());
    } else if (reader.MatchKeyword("EXHAUST")) {
        ParseModelPart(reader, definition.exhausts.emplace_back());
    } else if (reader.MatchKeyword("WING")) {
        // The angle is written in degrees and kept in radians: 45 becomes about 0.785. Without a
        // TurnAngle the default 1 is converted too and means one degree.
        ParseModelPart(reader, definition.wings.emplace_back()).value *= Pi / 180;
    } else if (reader.MatchKeyword("LaunchPoint")) {
        ParseModelPart(reader, definition.launchPoints.emplace_back());
    } else if (reader.MatchKeyword("Animate")) {
        definition.animateMin = ClampFloat(reader.ReadFloat(), 0, 1);
        // The end can't come before the start: 0.6 and 0.2 give 0.6 and 0.6.
        definition.animateMax = ClampFloat(reader.ReadFloat(), definition.animateMin, 1);
    } else {
        return false;
    }
    return true;
}

// Any other file is taken for the mesh itself.
ModelDefinition ReadModelDefinition(const std::string& name, FileStruct& file) {
    ModelDefinition definition;
    definition.meshFileName = name;
    if (!file.Open(name.c_str(), "rb")) return definition;
    Parser reader(file);
    if (!reader.MatchKeyword("MODEL")) return definition;
    definition.meshFileName = reader.ReadString();
    for (int axis = 0; axis < 3; axis++) reader.AddConstant(std::string(1, "xyz"[axis]), axis);
    while (ParseModelEntry(reader, definition)) {
    }
    return definition;
}

FbxScene LoadFbxScene(FileStruct& file) {
    std::vector<uint8_t> bytes(size_t(file.Size()));
    file.Read(bytes.data(), bytes.size());
    FbxScene scene;
    if (std::string error; !ReadFbxScene(bytes, scene, error))
        FatalError("FBX: %s\n", (file.Name() + ": " + error).c_str());
    return scene;
}

// Whether its mesh exists, and that or its text stands in the folder of the thread's faction.
bool FactionHasModelFile(const std::string& name) {
    FileStruct text, mesh;
    // The text is read first, as an argument of mesh.Open, so its faction can be asked for
    // afterwards.
    return mesh.Open(ReadModelDefinition(name, text).meshFileName.c_str(), "rb") && (text.Faction() || mesh.Faction());
}

}  // namespace

std::shared_ptr<UnitModel> GetModel(const std::string& name) {
    FileStruct text, mesh;
    ModelDefinition definition = ReadModelDefinition(name, text);
    mesh.Open(definition.meshFileName.c_str(), "rb", true);
    // A new key makes an empty entry here, which is filled only once the import is done.
    std::shared_ptr<UnitModel>& model = ModelCache[text.Name() + text.Mod() + mesh.Name() + mesh.Mod()];
    if (!model) {
        auto made = std::make_shared<UnitModel>();
        made->definition = std::move(definition);
        ImportFbxScene(LoadFbxScene(mesh), *made);
        model = std::move(made);
    }

    // A model asked for again gets another entry and bears the later index. With entries 0 and 3
    // its listIndex is 3, yet both find it.
    model->listIndex = int(ModelList.size());
    ModelList.push_back(model);
    return model;
}

std::shared_ptr<ModelSet> LoadModelSet(const std::string& name, bool isVariantFile) {
    auto models = std::make_shared<ModelSet>();
    if (isVariantFile) {
        ReadVariantFile(*models, name, GetModel);
        return models;
    }
    // A faction's folder may hold the text, the mesh or both.
    models->standard = GetModel(name);
    for (const Faction& faction : ModelPrefixList()) {
        // Factions count from 1: with two entries made, this is the scope of the third. A faction
        // without files gets a null entry, which keeps the later ones in their places.
        FactionScope scope(int(models->byFaction.size()) + 1);
        models->byFaction.push_back(faction.FolderExists && FactionHasModelFile(name) ? GetModel(name) : nullptr);
    }
    return models;
}

UnitModel* GetForPlayer(const ModelSet& models, int player) { return ChooseVariant(models, player).get(); }

// The models stay in ModelCache; only the numbering starts again from 0.
void ClearModelList() { ModelList.clear(); }

std::shared_ptr<UnitModel> FindModelByIndex(int index) {
    return index >= 0 && size_t(index) < ModelList.size() ? ModelList[size_t(index)].lock() : nullptr;
}
