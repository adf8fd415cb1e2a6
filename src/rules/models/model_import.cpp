/*
 * Turns an FBX scene into a unit model with skeleton, animation tracks, meshes and measures. Run
 * sets the order: bones come first because tracks and skin weights find theirs through boneOf,
 * meshes then claim the parts that bear their names, and parts left without a mesh are dropped.
 * Measuring comes last, since the first pose of an animated model replaces the bounds that the
 * whole model's size is taken from. Positions and bone places pass through Convert, so that the
 * model has y as up.
 */
#include "rules/models/model_import.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <meshoptimizer.h>

#include "core/failure.h"
#include "core/files/file.h"
#include "core/text/text.h"
#include "graph/lazy_image.h"
#include "rules/models/unit_model.h"

namespace {

Vec3 ToVec3(const FbxVector& vector) { return {float(vector[0]), float(vector[1]), float(vector[2])}; }
Vec3 AxisVector(int axis) { return {float(axis == 0), float(axis == 1), float(axis == 2)}; }
float Along(const Vec3& point, int axis) { return DotVec3(point, AxisVector(axis)); }
bool IsNamed(const ModelPart& part, const std::string& name) { return EqualNoCase(part.name, name); }

// ---- The two ends of a mesh ----

// Moves an end to the middle of the quarter of the mesh that lies at it.
Vec3 CentreEnd(const std::vector<Vec3>& points, const Vec3& end, const Vec3& other, int axis) {
    const Vec3 way = NormalizeVec3(other - end);
    const float depth = LengthVec3(other - end) / 4;
    // The two side directions are square to the way and to each other. The next axis is crossed
    // with it because the way runs roughly along `axis` itself, and a cross product of near
    // parallel vectors has no usable direction.
    const Vec3 firstSide = NormalizeVec3(CrossVec3(way, AxisVector((axis + 1) % 3)));
    Vec3 centre = end;
    for (const Vec3& side : {firstSide, NormalizeVec3(CrossVec3(way, firstSide))}) {
        // Both start at 0, so the end itself belongs to the spread: points 1 to 3 to one side move
        // the centre by 1.5, not by 2.
        float low = 0, high = 0;
        for (const Vec3& point : points) {
            if (DotVec3(point - end, way) >= depth) continue;
            low = std::min(low, DotVec3(point - end, side));
            high = std::max(high, DotVec3(point - end, side));
        }
        centre = centre + side * ((low + high) / 2);
    }
    return centre;
}

// Sets the bounds and both axis ends of the mesh; without points it leaves them untouched.
void ComputeAxisEnds(const std::vector<Vec3>& points, ModelMesh& mesh, int axis) {
    if (points.empty()) return;
    Vec3 &low = mesh.boundsMin, &high = mesh.boundsMax;
    low = high = points[0];
    for (const Vec3& point : points) {
        low = {std::min(low.x, point.x), std::min(low.y, point.y), std::min(low.z, point.z)};
        high = {std::max(high.x, point.x), std::max(high.y, point.y), std::max(high.z, point.z)};
    }
    // The first guess is the middle line of the box: from (0,0,0) to (2,2,10) along axis 2 it runs
    // from (1,1,0) to (1,1,10). A mesh with hardly any volume keeps it.
    const Vec3 extent = high - low, centre = LerpVec3(low, high, 0.5f),
               half = AxisVector(axis) * (Along(extent, axis) / 2);
    mesh.axisStart = centre - half;
    mesh.axisEnd = centre + half;
    constexpr float FlatVolume = 0.01f;
    if (extent.x * extent.y * extent.z < FlatVolume) return;
    auto along = [&](const Vec3& point) { return Along(point, axis); };
    // Begins with the outermost points along the axis, which may lie at a rim; the rounds below
    // draw them to the middle of their ends.
    mesh.axisStart = std::ranges::min(points, {}, along);
    mesh.axisEnd = std::ranges::max(points, {}, along);
    for (int round = 0; round < 5; round++) {
        // The new start is held back until the end has been computed, so both are centred along
        // the same old line.
        const Vec3 start = CentreEnd(points, mesh.axisStart, mesh.axisEnd, axis);
        mesh.axisEnd = CentreEnd(points, mesh.axisEnd, mesh.axisStart, axis);
        mesh.axisStart = start;
    }
}

// Equal vertices become one, in the order that the card reads best.
void IndexVertices(ModelMesh& mesh) {
    // The whole vertex is compared, bone weights and texture place included, so these must be set
    // before. Vertices at one position that differ in the rest stay apart.
    const size_t count = mesh.vertices.size();
    if (count == 0) return;
    // Vertices are compared byte by byte; adding nothing turns a negative zero into a plain one.
    for (MeshVertex& vertex : mesh.vertices) vertex.normal = vertex.normal + Vec3{};
    mesh.indices.resize(count);
    // Without input indices each vertex stands for itself, so the remap table that comes out is
    // the index list already.
    const size_t unique = meshopt_generateVertexRemap(mesh.indices.data(), nullptr, count, mesh.vertices.data(), count,
                                                      sizeof(MeshVertex));
    meshopt_remapVertexBuffer(mesh.vertices.data(), mesh.vertices.data(), count, sizeof(MeshVertex),
                              mesh.indices.data());
    mesh.vertices.resize(unique);
    // Triangles are ordered first, and the vertices then follow their first use. The other way
    // round, reordering the triangles would undo the vertex order.
    meshopt_optimizeVertexCache(mesh.indices.data(), mesh.indices.data(), count, unique);
    meshopt_optimizeVertexFetch(mesh.vertices.data(), mesh.indices.data(), count, mesh.vertices.data(), unique,
                                sizeof(MeshVertex));
}

class Importer {
  public:
    // The folder keeps its last slash. For a name without one, find_last_of gives npos, which plus
    // 1 is 0, and the folder is empty.
    Importer(const FbxScene& scene, UnitModel& model)
        : scene(scene),
          model(model),
          definition(model.definition),
          folder(definition.meshFileName.substr(0, definition.meshFileName.find_last_of("\\/") + 1)) {}

    void Run() {
        BuildSkeleton();
        LoadAnimations();
        for (const FbxMesh& mesh : scene.meshes) BuildMesh(mesh);
        // Has to wait until the last mesh is built, because BindParts sets these indices mesh by
        // mesh.
        for (std::vector<ModelPart>* parts : {&definition.missiles, &definition.exhausts, &definition.launchPoints})
            std::erase_if(*parts, [](const ModelPart& part) { return part.index < 0; });
        if (!scene.animations.empty()) MeasureFirstPose();
        MeasureModel();
    }

  private:
    // The scene's up becomes y.
    Vec3 Convert(const Vec3& v) const {
        // With z up, (0,0,1) becomes (0,1,0); with x up, (1,0,0) does. Both are pure rotations, so
        // triangles keep their winding.
        return scene.upAxis == 2 ? Vec3{v.x, v.z, -v.y} : scene.upAxis == 0 ? Vec3{-v.y, v.x, v.z} : v;
    }
    BonePlace Convert(const BonePlace& place) const {
        // The first three numbers of a quaternion lie along its axis and turn like a vector; w
        // holds the angle and stays.
        const Vec3 axis = Convert(Vec3{place.rotation.x, place.rotation.y, place.rotation.z});
        return {Convert(place.position), {axis.x, axis.y, axis.z, place.rotation.w}};
    }

    // ---- Bones ----

    FbxMatrix FindBindTransform(int node) const {
        // The skin's own record of where the bone was when it was bound comes first, and the first
        // cluster found decides. A node that no skin uses has just its place in the scene.
        for (const FbxMesh& mesh : scene.meshes)
            for (const FbxCluster& cluster : mesh.skin)
                if (cluster.link == node) return cluster.linkTransform;
        return scene.GetGlobalTransform(node);
    }

    // Behind its parent.
    int AddBone(int node) {
        // Each node gets one bone however often it is asked for. The parent is added before the
        // bone itself, so a parent's index is always lower than its child's.
        if (auto known = boneOf.find(node); known != boneOf.end()) return known->second;
        const FbxNode& source = scene.nodes[size_t(node)];
        ModelBone bone;
        bone.name = source.name;
        if (source.parent >= 0) {
            const BonePlace bind = Convert(ToBonePlace(FindBindTransform(node)));
            bone.parent = AddBone(source.parent);
            // The rest place is relative to the parent: without rotations, a parent bound at
            // height 2 and a bone at height 5 give 3. The root keeps the default places.
            bone.rest = model.skeleton[size_t(bone.parent)].inverseBind.Carry(bind);
            bone.inverseBind = bind.Inverse();
        }
        model.skeleton.push_back(std::move(bone));
        return boneOf[node] = int(model.skeleton.size()) - 1;
    }

    void BuildSkeleton() {
        AddBone(0);
        for (const FbxMesh& mesh : scene.meshes) {
            for (const FbxCluster& cluster : mesh.skin)
                if (cluster.link >= 0) AddBone(cluster.link);
            // A mesh's node becomes a bone too, since vertices without skin weights are tied to
            // it.
            AddBone(mesh.node);
        }
        // Animated nodes must be known before LoadAnimations, whose lookup in the map would
        // quietly make a missing node bone 0.
        for (const FbxAnimation& animation : scene.animations)
            for (const FbxAnimation::NodeCurves& curves : animation.nodes) AddBone(curves.node);
        // Names match regardless of case, and of several bones with the same name the last one
        // counts. A part without a match keeps its index.
        auto bind = [&](ModelPart& part) {
            for (size_t i = 0; i < model.skeleton.size(); i++)
                if (IsNamed(part, model.skeleton[i].name)) part.index = int(i);
        };
        bind(definition.head);
        bind(definition.barrel);
        std::ranges::for_each(definition.elements, bind);
        std::ranges::for_each(definition.wings, bind);
    }

    // The latest key of each animation is its end.
    void LoadAnimations() {
        const size_t count = std::min(scene.animations.size(), MostAnimations);
        // Every bone gets a place for each animation, so a bone that an animation doesn't move has
        // an empty track there.
        for (ModelBone& bone : model.skeleton) bone.tracks.resize(count);
        for (size_t i = 0; i < count; i++) {
            const FbxAnimation& animation = scene.animations[i];
            if (!animation.seconds) FatalError("Unsupported animation in %s\n", folder.c_str());
            // An animation that rounds to no frame is skipped and leaves its tracks empty: at 30
            // frames a second, anything under 1/60 second.
            if (std::floor(*animation.seconds * scene.frameRate + 0.5) <= 0) continue;
            // One end for the whole animation keeps the bones in step, as each track stores its
            // times as shares of it. When no key lies after 0, the stated duration is used.
            double end = 0;
            for (const auto& [node, channels] : animation.nodes)
                for (const FbxCurve& curve : channels)
                    end = std::max(end, curve.seconds.empty() ? 0 : curve.seconds.back());
            for (const auto& [node, channels] : animation.nodes) {
                AnimationTrack& track = model.skeleton[size_t(boneOf[node])].tracks[i];
                track = SampleBoneCurves(scene.nodes[size_t(node)], channels, end > 0 ? end : *animation.seconds);
                // Converted after sampling, because the rotation curves turn about the scene's own
                // axes.
                for (AnimationKey& key : track) key.place = Convert(key.place);
            }
        }
    }

    // ---- Meshes ----

    LazyImage* FindTexture(const std::string& file) const {
        // Just the file name counts; the path stored in the scene is dropped. An empty name is
        // refused, as it would leave the folder itself to be looked up.
        const std::string name = file.substr(file.find_last_of("\\/") + 1);
        for (const char* below : {"", "tex/", "textures/"})
            if (std::string path = folder + below + name; !name.empty() && FileExists(path.c_str()))
                return GetLazyImage(path);
        return nullptr;
    }

    // The four heaviest bones of each vertex; one without any goes with its own node.
    void ComputeSkinWeights(const FbxMesh& source, ModelMesh& mesh) {
        // A bone beyond the number that can be posed is replaced by bone 0.
        auto posedBone = [&](int node) {
            return size_t(boneOf.at(node)) < MostPosedBones ? float(boneOf.at(node)) : 0;
        };
        // Clusters name vertices by their place in the source mesh, so this must run before
        // IndexVertices merges and reorders them.
        std::vector<std::vector<std::pair<float, float>>> influences(mesh.vertices.size());
        for (const FbxCluster& cluster : source.skin)
            for (auto [corner, weight] : cluster.weights)
                if (cluster.link >= 0 && weight > 0)
                    influences[size_t(corner)].emplace_back(float(weight), posedBone(cluster.link));
        for (size_t i = 0; i < mesh.vertices.size(); i++) {
            MeshVertex& vertex = mesh.vertices[i];
            std::vector<std::pair<float, float>>& bones = influences[i];
            if (bones.empty()) bones.emplace_back(1, posedBone(source.node));
            // Heaviest first; of equal weights the higher bone index comes first.
            std::ranges::sort(bones, std::ranges::greater());
            // Cuts the list to the vertex's slots or fills it up with weight 0 and bone -1. The
            // next line reads that -1: a single vertex with a second bone makes the model skinned.
            bones.resize(vertex.boneIndex.size(), {0, -1});
            model.skinned |= bones[1].second >= 0;
            // Dividing by the kept sum makes the weights add up to 1 again: 4, 2, 1, 1, 1 loses
            // its last and becomes 0.5, 0.25, 0.125, 0.125. The sum is above 0, as just positive
            // weights got in.
            const float sum = bones[0].first + bones[1].first + bones[2].first + bones[3].first;
            for (size_t slot = 0; slot < bones.size(); slot++) {
                vertex.boneWeight[slot] = bones[slot].first / sum;
                vertex.boneIndex[slot] = bones[slot].second;
            }
        }
    }

    void PlaceVertices(const FbxMesh& source, ModelMesh& mesh) const {
        // Texture places are stored in pixels and counted from the top: in a texture of 512 by
        // 256, (0.5, 0.25) becomes (256, 192). Without a texture the size of 1 leaves them as
        // shares.
        int width = 1, height = 1;
        if (mesh.texture) GetLazyImageSize(mesh.texture, width, height);
        Mat4 place = ToMat4(source.geometricTransform), global = ToMat4(scene.GetGlobalTransform(source.node));
        // The mesh's own offset applies first and the node's place in the scene after it.
        al_compose_transform(&place, &global);
        mesh.vertices.resize(source.positions.size());
        for (size_t i = 0; i < mesh.vertices.size(); i++) {
            MeshVertex& vertex = mesh.vertices[i];
            Vec3 point = ToVec3(source.positions[i]) * float(scene.unitScale);
            al_transform_coordinates_3d(&place, &point.x, &point.y, &point.z);
            vertex.position = Convert(point);
            if (!source.uvs.empty())
                vertex.texCoord = {float(width * source.uvs[i][0]), float(height * (1 - source.uvs[i][1]))};
            if (!source.normals.empty())
                vertex.normal = Convert(NormalizeVec3(place.RotateVec3(ToVec3(source.normals[i]))));
        }
        // A mesh without normals gets flat ones, one direction for each three corners. This relies
        // on the vertices still standing in threes, and on their converted positions.
        for (auto corner = mesh.vertices.begin(); source.normals.empty() && corner != mesh.vertices.end(); corner += 3)
            corner[0].normal = corner[1].normal = corner[2].normal = NormalizeVec3(
                CrossVec3(corner[1].position - corner[0].position, corner[2].position - corner[1].position));
    }

    // Gives the part whose axis counts: an exhaust before a launch point before a missile.
    ModelPart* BindParts(const std::string& name, int index) {
        // Each list that has the name gets the index, but the last match is returned, so the order
        // of the lists makes the precedence. Within a list the first part of that name is taken.
        ModelPart* bound = nullptr;
        for (std::vector<ModelPart>* parts : {&definition.missiles, &definition.launchPoints, &definition.exhausts}) {
            auto part =
                std::ranges::find_if(*parts, [&](const ModelPart& candidate) { return IsNamed(candidate, name); });
            if (part != parts->end()) (bound = &*part)->index = index;
        }
        return bound;
    }

    void BuildMesh(const FbxMesh& source) {
        // Taken before the mesh is added, so it is the mesh's own place in the list.
        const int index = int(model.meshes.size());
        const ModelPart* part = BindParts(scene.nodes[size_t(source.node)].name, index);
        // One entry per mesh, in step with model.meshes, because MeasureFirstPose reads it by the
        // same index. A part without an axis from 0 to 2, or no part at all, means axis 2.
        const int axis = axes.emplace_back(part && part->axis >= 0 && part->axis < 3 ? part->axis : 2);
        ModelMesh& mesh = model.meshes.emplace_back();
        // Comes before PlaceVertices, which needs the texture's size.
        mesh.texture = FindTexture(source.textureFile);
        PlaceVertices(source, mesh);
        std::vector<Vec3> points;
        for (const MeshVertex& vertex : mesh.vertices) points.push_back(vertex.position);
        ComputeAxisEnds(points, mesh, axis);
        const Vec3 extent = mesh.boundsMax - mesh.boundsMin;
        // Half the exhaust's greater width as a share of its length: 2 wide and 4 long gives 0.25.
        // A length of 0 is left out, as it would divide by zero.
        for (ModelPart& exhaust : definition.exhausts)
            if (exhaust.index == index && Along(extent, axis) > 0)
                exhaust.value =
                    0.5f * std::max(Along(extent, (axis + 1) % 3), Along(extent, (axis + 2) % 3)) / Along(extent, axis);
        ComputeSkinWeights(source, mesh);
        IndexVertices(mesh);
    }

    // An animated model is measured as its animation begins.
    void MeasureFirstPose() {
        const ModelPose pose = model.Pose({});
        for (size_t i = 0; i < model.meshes.size(); i++) {
            ModelMesh& mesh = model.meshes[i];
            // The first vertex is needed further down, so an empty mesh is passed over.
            if (mesh.vertices.empty()) continue;
            std::vector<Vec3> points;
            for (size_t k = 0; k < mesh.vertices.size(); k++)
                points.push_back(TransformByMeshBones(mesh, pose, mesh.vertices[k].position, k));
            ComputeAxisEnds(points, mesh, axes[i]);
            // The ends are found in the posed model but stored as they lie before posing, so they
            // are taken back through the heaviest bone of the first vertex. The bounds stay as
            // posed, which is what MeasureModel needs.
            const BonePlace back = pose[size_t(mesh.vertices[0].boneIndex[0])].Inverse();
            mesh.axisStart = back.Apply(mesh.axisStart);
            mesh.axisEnd = back.Apply(mesh.axisEnd);
        }
    }

    void MeasureModel() {
        // Two opposite corners of each mesh's box are enough to span the whole. Empty meshes are
        // left out, since their bounds were never measured.
        std::vector<Vec3> corners;
        for (const ModelMesh& mesh : model.meshes)
            if (!mesh.vertices.empty()) corners.insert(corners.end(), {mesh.boundsMin, mesh.boundsMax});
        ModelMesh all;
        ComputeAxisEnds(corners, all, 2);
        model.size = all.boundsMax - all.boundsMin;
        model.minY = all.boundsMin.y;
    }

    const FbxScene& scene;
    UnitModel& model;
    ModelDefinition& definition;
    const std::string folder;
    std::map<int, int> boneOf;  // by node
    std::vector<int> axes;      // by mesh
};

}  // namespace

Mat4 ToMat4(const FbxMatrix& matrix) {
    Mat4 transform;
    // Row by row: number 13 lands in m[3][1], and the fourth row holds the position that
    // ToBonePlace reads.
    for (size_t i = 0; i < matrix.size(); i++) transform.m[i / 4][i % 4] = float(matrix[i]);
    return transform;
}

BonePlace ToBonePlace(const FbxMatrix& matrix) {
    Mat4 transform = ToMat4(matrix);
    // Takes the scale out first, since a quaternion can be made from pure rotation alone; a bone
    // place holds no scale.
    NormalizeMat4Axes(transform);
    return {{transform.m[3][0], transform.m[3][1], transform.m[3][2]}, MakeQuaternionFromMat4(transform)};
}

// The model's definition must already hold the mesh file name and the named parts, because the
// import reads both and fills in the indices.
void ImportFbxScene(const FbxScene& scene, UnitModel& model) { Importer(scene, model).Run(); }
