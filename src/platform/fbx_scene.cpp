/*
 * Turns the bytes of a binary FBX file into a scene of nodes, triangle meshes with bone weights,
 * and animation curves. ReadFbxScene gets the tree of records, then a SceneReader indexes the
 * objects and their connections by id and fills the scene from them. Nodes are read before meshes
 * and animations, which find their nodes through nodeOf. Damaged data and exceeded limits throw a
 * runtime_error, which ends as false with a message. The transforms of a finished scene are
 * computed from its nodes alone, without the records.
 */
#include "platform/fbx_scene.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>
#include <stdexcept>

#include "platform/fbx_records.h"

namespace {

// ---- Transforms ----

constexpr FbxMatrix IdentityMatrix{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};

// One after the other.
FbxMatrix Chain(std::initializer_list<FbxMatrix> steps) {
    // Points are row vectors, so the first step in the list acts first: a scale by 2 and then a
    // move by 5 take x = 1 to 7.
    FbxMatrix all = IdentityMatrix;
    for (const FbxMatrix& step : steps) {
        FbxMatrix product{};
        // Row of all times column of step. For i = 6, row 1 and column 2, it adds up all[4 + k] *
        // step[4 * k + 2].
        for (size_t i = 0; i < product.size(); i++)
            for (size_t k = 0; k < 4; k++) product[i] += all[i / 4 * 4 + k] * step[k * 4 + i % 4];
        all = product;
    }
    return all;
}

FbxMatrix Move(const FbxVector& by, double sign = 1) {
    FbxMatrix matrix = IdentityMatrix;
    for (size_t i = 0; i < 3; i++) matrix[12 + i] = sign * by[i];
    return matrix;
}

FbxMatrix Scale(const FbxVector& by) {
    FbxMatrix matrix = IdentityMatrix;
    // The diagonal is at 0, 5 and 10.
    for (size_t i = 0; i < 3; i++) matrix[5 * i] = by[i];
    return matrix;
}

FbxMatrix TurnAbout(size_t axis, double degrees) {
    // The two axes that turn, in cyclic order, which keeps the sense of rotation the same for all
    // three. About axis 2 they are 0 and 1, and 90 degrees take x to y.
    const size_t first = (axis + 1) % 3, second = (axis + 2) % 3;
    const double angle = degrees * std::numbers::pi / 180;
    FbxMatrix matrix = IdentityMatrix;
    matrix[5 * first] = matrix[5 * second] = std::cos(angle);
    matrix[4 * first + second] = std::sin(angle);
    matrix[4 * second + first] = -std::sin(angle);
    return matrix;
}

constexpr int OrderXYZ = 0, OrderZYX = 5;

FbxMatrix Turn(const FbxVector& degrees, int order = OrderXYZ, double sign = 1) {
    // Each row lists the axes in the order they act; an unknown order counts as XYZ. The angles
    // are still looked up by axis, not by turn.
    constexpr size_t Orders[6][3] = {{0, 1, 2}, {0, 2, 1}, {1, 2, 0}, {1, 0, 2}, {2, 0, 1}, {2, 1, 0}};
    const size_t* axes = Orders[order >= 0 && order <= OrderZYX ? order : OrderXYZ];
    auto about = [&](size_t i) { return TurnAbout(axes[i], sign * degrees[axes[i]]); };
    return Chain({about(0), about(1), about(2)});
}

// ---- Objects and what joins them ----

// A small file can name the same thing again and again. No model needs as much.
constexpr size_t MostCorners = 3'000'000, MostWeights = 4 * MostCorners, MostNodes = 4096;
constexpr int MostLinksFollowed = 10'000'000;
void Limit(size_t count, size_t most, const char* what) {
    // The text in what follows the number directly, so it begins with a space.
    if (count > most) throw std::runtime_error("it has more than " + std::to_string(most) + what);
}

// The places before it describe the property; place 0 holds its name.
constexpr size_t FirstPropertyValue = 4;

const FbxRecord* FindProperty(const FbxRecord& object, std::string_view name) {
    // Properties are told apart by their first value, not by the name of their record. An object
    // without the list yields no children and so no property.
    for (const FbxRecord& property : object["Properties70"].children)
        if (property.Text() == name) return &property;
    return nullptr;
}

double GetNumber(const FbxRecord& object, std::string_view name, double usual) {
    const FbxRecord* property = FindProperty(object, name);
    // The usual value stands in for a missing property only. One that is there but holds no number
    // gives 0.
    return property ? property->Number(FirstPropertyValue) : usual;
}

int GetChoice(const FbxRecord& object, std::string_view name, int usual) {
    const FbxRecord* property = FindProperty(object, name);
    return property ? int(property->Integer(FirstPropertyValue)) : usual;
}

FbxVector GetVector(const FbxRecord& object, std::string_view name, double usual = 0) {
    const FbxRecord* property = FindProperty(object, name);
    FbxVector vector{usual, usual, usual};
    for (size_t i = 0; i < 3 && property; i++) vector[i] = property->Number(FirstPropertyValue + i);
    return vector;
}

// Its class follows behind a zero.
std::string GetName(const FbxRecord& object) {
    // Without a zero, find gives npos and the whole text is kept.
    return std::string(object.Text(1).substr(0, object.Text(1).find('\0')));
}

template <class T>
const T& At(std::span<const T> items, int64_t index) {
    if (index < 0 || size_t(index) >= items.size()) throw std::runtime_error("an index is out of range");
    return items[size_t(index)];
}

FbxVector VectorAt(std::span<const double> numbers, int64_t index, int64_t size) {
    FbxVector vector{};
    // Checks the bare index first, so that the product below can't overflow. Index 2 with size 3
    // then reads places 6 to 8; with size 2 the third number stays 0.
    At(numbers, index);
    for (int64_t i = 0; i < size; i++) vector[size_t(i)] = At(numbers, index * size + i);
    return vector;
}

// A corner of a triangle, by its places in the file's lists.
struct Corner {
    // The point is an index into the vertices, polygonCorner a place in the list of indices, and
    // polygon a running number. A layer can be mapped by any of the three.
    int64_t point, polygonCorner, polygon;
};

// The last index of each polygon is negative.
std::vector<Corner> Triangulate(std::span<const int64_t> indices, size_t most) {
    std::vector<Corner> corners;
    int64_t polygon = 0;
    // A negative index is the complement of the real one: -4 stands for 3.
    auto corner = [&](size_t i) { return Corner{indices[i] < 0 ? ~indices[i] : indices[i], int64_t(i), polygon}; };
    for (size_t i = 0, first = 0; i < indices.size(); i++) {
        // A fan around the polygon's first corner: 0, 1, 2, -4 gives the triangles 0 1 2 and 0 2
        // 3. Polygons with fewer than three corners give none but are still counted, which keeps
        // the numbers right for layers mapped by polygon.
        if (i >= first + 2) corners.insert(corners.end(), {corner(first), corner(i - 1), corner(i)});
        // Here most is what earlier meshes left over, while the message names the limit for the
        // whole file.
        if (corners.size() > most) Limit(MostCorners + 1, MostCorners, " corners of triangles");
        if (indices[i] >= 0) continue;
        first = i + 1;
        polygon++;
    }
    return corners;
}

std::vector<FbxVector> ReadLayer(const FbxRecord& layer, const std::string& name, int size,
                                 const std::vector<Corner>& corners) {
    const std::span<const double> numbers = layer[name].Numbers();
    const std::span<const int64_t> indices = layer[name + "Index"].Integers();
    const std::string_view mapping = layer["MappingInformationType"].Text();
    std::vector<FbxVector> vectors;
    // Either one vector for each corner or none at all, so the result can be read side by side
    // with the positions.
    if (numbers.empty()) return vectors;
    for (const Corner& corner : corners) {
        // A mapping that isn't listed counts as one by point.
        int64_t index = mapping == "ByPolygonVertex" ? corner.polygonCorner
                        : mapping == "ByPolygon"     ? corner.polygon
                        : mapping == "AllSame"       ? 0
                                                     : corner.point;
        if (layer["ReferenceInformationType"].Text() != "Direct" && !indices.empty()) index = At(indices, index);
        // A negative entry in the index list means no value, and the corner gets zeros.
        vectors.push_back(index < 0 ? FbxVector{} : VectorAt(numbers, index, size));
    }
    return vectors;
}

class SceneReader {
  public:
    SceneReader(const FbxRecord& root, FbxScene& scene) : root(root), scene(scene) {
        // The first value of an object is its id. A later object with the same id takes the place
        // of the earlier one.
        for (const FbxRecord& object : root["Objects"].children) objects[object.Integer()] = &object;
        for (const FbxRecord& link : root["Connections"].children) {
            // Value 1 of a link is the id of the child, 2 that of the parent, and 3 the property
            // it feeds, if any. A multimap keeps equal keys in the order they were added, which is
            // that of the file.
            children.emplace(link.Integer(2), &link);
            parents.emplace(link.Integer(1), &link);
        }
    }

    void Read() {
        ReadSettings();
        ReadNodes();
        for (const FbxRecord& object : root["Objects"].children) {
            if (object.name == "Model" && object.Text(2) == "Mesh") ReadMesh(object);
            if (object.name == "AnimationStack") ReadAnimation(object);
        }
    }

  private:
    // Of one kind, in the order of the file; with a property only those that feed it.
    std::vector<const FbxRecord*> ListChildren(const FbxRecord& parent, std::string_view kind,
                                               std::string_view property = {}) const {
        std::vector<const FbxRecord*> found;
        for (auto [link, end] = children.equal_range(parent.Integer()); link != end; ++link) {
            // Links that don't match count too, and the count runs over the whole file, because
            // the same object can be listed again from many others.
            Limit(++linksFollowed, MostLinksFollowed, " links to follow");
            auto child = objects.find(link->second->Integer(1));
            // A link may name an id that no object has; it is passed over.
            if (child != objects.end() && child->second->name == kind &&
                (property.empty() || link->second->Text(3) == property))
                found.push_back(child->second);
        }
        return found;
    }
    const FbxRecord* FindChild(const FbxRecord* parent, std::string_view kind, std::string_view property = {}) const {
        // Accepts no parent, so that searches can be nested, as for the texture of a material.
        if (!parent) return nullptr;
        std::vector<const FbxRecord*> found = ListChildren(*parent, kind, property);
        return found.empty() ? nullptr : found.front();
    }
    // The node that the object hangs on, -1 for none.
    int FindParentNode(const FbxRecord& object, std::string_view property = {}) const {
        for (auto [link, end] = parents.equal_range(object.Integer()); link != end; ++link)
            if (auto node = nodeOf.find(link->second->Integer(2));
                node != nodeOf.end() && link->second->Text(3) == property)
                return node->second;
        return -1;
    }

    void ReadSettings() {
        constexpr double FrameRates[] = {30, 120,        100,        60, 50, 48,   30,
                                         30, 29.9700262, 29.9700262, 25, 24, 1000, 23.976};
        const FbxRecord& settings = root["GlobalSettings"];
        scene.upAxis = GetChoice(settings, "UpAxis", 1);
        scene.unitScale = GetNumber(settings, "UnitScaleFactor", 1);
        // The cast makes a negative mode huge, so it falls back to the custom rate like any mode
        // beyond the table. If that isn't above 0, the scene keeps its default of 30.
        const auto mode = size_t(GetChoice(settings, "TimeMode", 0));
        const double rate = mode < std::size(FrameRates) ? FrameRates[mode] : GetNumber(settings, "CustomFrameRate", 0);
        if (rate > 0) scene.frameRate = rate;
    }

    void ReadNodes() {
        scene.nodes.push_back({"RootNode"});
        // Runs parallel to scene.nodes; the null stands for the root, which has no record.
        std::vector<const FbxRecord*> records{nullptr};
        for (const FbxRecord& object : root["Objects"].children) {
            if (object.name != "Model") continue;
            Limit(records.size(), MostNodes, " nodes");
            nodeOf[object.Integer()] = int(records.size());
            records.push_back(&object);
            // The values follow the order of FbxNode's members. The parent is filled in below.
            scene.nodes.push_back({GetName(object), 0, GetVector(object, "Lcl Translation"),
                                   GetVector(object, "Lcl Rotation"), GetVector(object, "Lcl Scaling", 1),
                                   GetVector(object, "RotationOffset"), GetVector(object, "RotationPivot"),
                                   GetVector(object, "PreRotation"), GetVector(object, "PostRotation"),
                                   GetVector(object, "ScalingOffset"), GetVector(object, "ScalingPivot"),
                                   GetChoice(object, "RotationOrder", OrderXYZ)});
        }
        // Needs a pass of its own, since a node can stand in the file before its parent. Nodes
        // without a parent node hang on the root.
        for (size_t i = 1; i < records.size(); i++) scene.nodes[i].parent = std::max(0, FindParentNode(*records[i]));
        constexpr int LongestChain = 250;
        // A circle never reaches the root, so a walk of more than 250 steps is taken for one.
        // GetGlobalTransform relies on this check, or it might not end.
        for (const FbxNode& node : scene.nodes)
            for (int above = node.parent, steps = 0; above > 0; above = scene.nodes[size_t(above)].parent)
                if (++steps > LongestChain) throw std::runtime_error("nodes hang on one another in a circle");
    }

    void ReadSkin(const FbxRecord& geometry, const std::vector<Corner>& corners, FbxMesh& mesh) {
        const FbxRecord* skin = FindChild(&geometry, "Deformer");
        if (!skin) return;
        // Weights are given by point, but triangles share no corners. A point used by six corners
        // passes its weight to all six.
        std::multimap<int64_t, int> cornersOfPoint;
        for (size_t i = 0; i < corners.size(); i++) cornersOfPoint.emplace(corners[i].point, int(i));
        for (const FbxRecord* record : ListChildren(*skin, "Deformer")) {
            if (record->Text(2) != "Cluster") continue;
            FbxCluster& cluster = mesh.skin.emplace_back(FbxCluster{-1, IdentityMatrix, {}});
            // A cluster without a bone keeps -1. The lookup can't fail, because ReadNodes has
            // entered each Model by its id.
            if (const FbxRecord* link = FindChild(record, "Model")) cluster.link = nodeOf.at(link->Integer());
            // A matrix of any other size is ignored and leaves the identity.
            if (auto numbers = (*record)["TransformLink"].Numbers(); numbers.size() == IdentityMatrix.size())
                std::ranges::copy(numbers, cluster.linkTransform.begin());
            const std::span<const int64_t> points = (*record)["Indexes"].Integers();
            for (size_t i = 0; i < points.size(); i++)
                for (auto [corner, end] = cornersOfPoint.equal_range(points[i]); corner != end; ++corner) {
                    // The count isn't reset between meshes, so the limit holds for the file.
                    Limit(++weights, MostWeights, " weights of bones");
                    cluster.weights.emplace_back(corner->second, At((*record)["Weights"].Numbers(), int64_t(i)));
                }
        }
    }

    void ReadMesh(const FbxRecord& model) {
        FbxMesh& mesh = scene.meshes.emplace_back();
        mesh.node = nodeOf.at(model.Integer());
        // Applies to the mesh alone: EvaluateLocal leaves it out, so child nodes don't inherit it.
        mesh.geometricTransform =
            Chain({Scale(GetVector(model, "GeometricScaling", 1)), Turn(GetVector(model, "GeometricRotation")),
                   Move(GetVector(model, "GeometricTranslation"))});
        if (const FbxRecord* texture = FindChild(FindChild(&model, "Material"), "Texture", "DiffuseColor")) {
            mesh.textureFile = (*texture)["RelativeFilename"].Text();
            if (mesh.textureFile.empty()) mesh.textureFile = (*texture)["FileName"].Text();
        }
        const FbxRecord* geometry = FindChild(&model, "Geometry");
        // The mesh stays in the scene without positions.
        if (!geometry) return;
        const std::vector<Corner> corners = Triangulate((*geometry)["PolygonVertexIndex"].Integers(), cornersLeft);
        // Several models can share one geometry, and each use takes its corners from what is left.
        cornersLeft -= corners.size();
        for (const Corner& corner : corners)
            mesh.positions.push_back(VectorAt((*geometry)["Vertices"].Numbers(), corner.point, 3));
        mesh.normals = ReadLayer((*geometry)["LayerElementNormal"], "Normals", 3, corners);
        mesh.uvs = ReadLayer((*geometry)["LayerElementUV"], "UV", 2, corners);
        ReadSkin(*geometry, corners, mesh);
    }

    static FbxCurve ReadCurve(const FbxRecord& record) {
        constexpr int64_t CubicFlag = 8;
        FbxCurve curve;
        for (int64_t ticks : record["KeyTime"].Integers()) {
            // The number of seconds so far is the place of this key, so the value has to be pushed
            // first. A key without a value throws.
            curve.values.push_back(At(record["KeyValueFloat"].Numbers(), int64_t(curve.seconds.size())));
            curve.seconds.push_back(double(ticks) / FbxTicksPerSecond);
        }
        if (!std::ranges::is_sorted(curve.seconds)) throw std::runtime_error("keys are out of order");
        // The flags of the first key decide for the whole curve.
        curve.cubic = !record["KeyAttrFlags"].Integers().empty() && record["KeyAttrFlags"].Integers()[0] & CubicFlag;
        return curve;
    }

    std::optional<double> FindLength(std::string name) const {
        constexpr std::string_view Prefix = "AnimStack::";
        for (const FbxRecord& take : root["Takes"].children)
            if (take.name == "Take" && (take.Text() == name || std::string(Prefix) + std::string(take.Text()) == name))
                return (take["LocalTime"].Number(1) - take["LocalTime"].Number(0)) / FbxTicksPerSecond;
        // An empty name means the record is missing; then the length stays unknown instead of 0.
        if (root["GlobalSettings"].name.empty()) return {};
        return GetNumber(root["GlobalSettings"], "TimeSpanStop", 0) / FbxTicksPerSecond;
    }

    void ReadAnimation(const FbxRecord& stack) {
        FbxAnimation& animation = scene.animations.emplace_back();
        animation.seconds = FindLength(GetName(stack));
        const FbxRecord* layer = FindChild(&stack, "AnimationLayer");
        if (!layer) return;
        for (const FbxRecord* curves : ListChildren(*layer, "AnimationCurveNode"))
            for (auto [property, first] : {std::pair{"Lcl Translation", 0u}, std::pair{"Lcl Rotation", 3u}}) {
                const int node = FindParentNode(*curves, property);
                if (node < 0) continue;
                // Translation and rotation come from separate curve nodes, so the second one has
                // to find the entry that the first one made.
                auto entry = std::ranges::find(animation.nodes, node, &FbxAnimation::NodeCurves::node);
                if (entry == animation.nodes.end()) entry = animation.nodes.insert(entry, {node, {}});
                for (size_t axis = 0; axis < 3; axis++)
                    if (const FbxRecord* curve = FindChild(curves, "AnimationCurve", std::string("d|") + "XYZ"[axis]))
                        entry->channels[first + axis] = ReadCurve(*curve);
            }
    }

    const FbxRecord& root;
    FbxScene& scene;
    // The pointers lead into the tree under root, which has to outlive the reader.
    std::map<int64_t, const FbxRecord*> objects;
    std::multimap<int64_t, const FbxRecord*> children, parents;  // connections, by the id at their other end
    std::map<int64_t, int> nodeOf;
    size_t cornersLeft = MostCorners, weights = 0;
    // Mutable because the const searches count here.
    mutable size_t linksFollowed = 0;
};

}  // namespace

FbxMatrix FbxNode::EvaluateLocal(const FbxVector& moved, const FbxVector& turned, const FbxVector& scaled) const {
    // Scaling happens around its pivot, then the turns around theirs, and the move comes last.
    // Turning by the negative angles in the opposite order, ZYX, undoes postRotation, which is
    // meant as XYZ.
    return Chain({Move(scalingPivot, -1), Scale(scaled), Move(scalingPivot), Move(scalingOffset),
                  Move(rotationPivot, -1), Turn(postRotation, OrderZYX, -1), Turn(turned, rotationOrder),
                  Turn(preRotation), Move(rotationPivot), Move(rotationOffset), Move(moved)});
}

FbxMatrix FbxScene::GetGlobalTransform(int index) const {
    FbxMatrix all = IdentityMatrix;
    // Goes from the node upwards, so that its own transform acts first and its ancestors' after
    // it. The root adds nothing, and 0 or a negative index gives the identity.
    for (; index > 0; index = nodes[size_t(index)].parent) {
        const FbxNode& node = nodes[size_t(index)];
        all = Chain({all, node.EvaluateLocal(node.translation, node.rotation, node.scaling)});
    }
    return all;
}

bool ReadFbxScene(std::span<const uint8_t> bytes, FbxScene& scene, std::string& error) try {
    FbxRecord root;
    if (!ReadFbxRecords(bytes, root, error)) return false;
    // On a failure the scene keeps what was read up to then.
    SceneReader(root, scene).Read();
    return true;
} catch (const std::runtime_error& failure) {
    error = failure.what();
    return false;
}
