/*
 * Turns a model into the tree of records of an FBX file. MakeFbx fills one Document, whose objects
 * and connections are separate lists: an object is added first, and the id it gets then ties it to
 * a parent or to a property. A piece becomes a node, with its mesh and the shared material joined
 * to it, and one that raises gets an animation too. Parents must come before their children among
 * the pieces, since a child looks up its parent's id while the list of nodes is still growing.
 */
#include "platform/fbx_scene.h"
#include "workshop.h"

namespace {

using namespace std::string_literals;
using Integers = std::vector<int64_t>;
using Numbers = std::vector<double>;

constexpr auto OneSecond = int64_t(FbxTicksPerSecond);

// FBX wants four strings before the values: UpAxis becomes its name, its kind, two empty strings
// and then the 1.
FbxRecord Property(const std::string& name, const std::string& kind, std::vector<FbxValue> values) {
    values.insert(values.begin(), {name, kind, ""s, ""s});
    return {"P", values};
}

// One entry per corner, without an index: entry n belongs to corner n of PolygonVertexIndex, so
// both must be filled in the same order.
FbxRecord Layer(const std::string& kind, const std::string& name, const Numbers& numbers) {
    return {kind,
            {int64_t(0)},
            {{"MappingInformationType", {"ByPolygonVertex"s}},
             {"ReferenceInformationType", {"Direct"s}},
             {name, {numbers}}}};
}

std::vector<FbxRecord> DescribeGeometry(const Piece& piece) {
    Numbers points, normals, uvs;
    Integers corners;
    for (const Piece::Face& face : piece.faces) {
        for (const Vec3& corner : face.corners) {
            const Vec3 point = corner - piece.pivot;
            corners.push_back(int64_t(corners.size()));
            points.insert(points.end(), {point.x, point.y, point.z});
            normals.insert(normals.end(), {face.normal.x, face.normal.y, face.normal.z});
            // Aims at the middle of the paint's column in the palette, away from its neighbours:
            // Plain is 1 of 4, so u = 1.5 / 4 = 0.375.
            uvs.insert(uvs.end(), {(double(face.paint) + 0.5) / double(PaintCount), 0.5});
        }
        // The complement marks the last corner of a polygon: a first square is written as 0, 1, 2,
        // -4.
        corners.back() = ~corners.back();
    }
    return {{"Vertices", {points}},
            {"PolygonVertexIndex", {corners}},
            Layer("LayerElementNormal", "Normals", normals),
            Layer("LayerElementUV", "UV", uvs)};
}

struct Document {
    FbxRecord objects{"Objects"}, connections{"Connections"};

    // Gives its id.
    int64_t Add(const std::string& kind, const std::string& name, const std::string& subKind,
                std::vector<FbxRecord> contents) {
        // 1000, 1001 and so on. No object gets 0, which Join takes for the scene itself.
        const auto id = int64_t(objects.children.size()) + 1000;
        // The suffix s keeps the zero byte, at which a plain literal would end.
        objects.children.push_back({kind, {id, name + "\0\1"s + kind, subKind}, std::move(contents)});
        return id;
    }
    void Join(int64_t child, int64_t parent) { connections.children.push_back({"C", {"OO"s, child, parent}}); }
    void Feed(int64_t child, int64_t parent, const std::string& property) {
        connections.children.push_back({"C", {"OP"s, child, parent, property}});
    }

    void AddRaising(int64_t node, float degrees) {
        const int64_t stack = Add("AnimationStack", "Raise", "", {}), layer = Add("AnimationLayer", "Layer", "", {});
        const int64_t curves = Add("AnimationCurveNode", "R", "", {});
        constexpr int64_t Linear = 4;
        Join(layer, stack);
        Join(curves, layer);
        Feed(curves, node, "Lcl Rotation");
        // A negative turn about x lifts what lies ahead: 70 degrees give the keys 0 and -70, one
        // second apart.
        Feed(Add("AnimationCurve", "", "",
                 {{"KeyTime", {Integers{0, OneSecond}}},
                  {"KeyValueFloat", {Numbers{0, -degrees}}},
                  {"KeyAttrFlags", {Integers{Linear}}}}),
             curves, "d|X");
    }
};

}  // namespace

FbxRecord MakeFbx(const Model& model) {
    Document document;
    const int64_t material = document.Add("Material", "Paint", "", {});
    document.Feed(document.Add("Texture", "Palette", "", {{"RelativeFilename", {std::string(PaletteFile)}}}), material,
                  "DiffuseColor");
    std::vector<int64_t> nodes;
    for (const Piece& piece : model.pieces) {
        // A node's place counts from its parent's pivot. The Tank's gun at (0, 2.45, 1.7) on a
        // turret at (0, 1.9, 0.2) gets (0, 0.55, 1.5).
        const Vec3 offset = piece.pivot - (piece.parent < 0 ? Vec3() : model.pieces[size_t(piece.parent)].pivot);
        const FbxRecord place =
            Property("Lcl Translation", "Lcl Translation", {double(offset.x), double(offset.y), double(offset.z)});
        const int64_t node =
            nodes.emplace_back(document.Add("Model", piece.name, "Mesh", {{"Properties70", {}, {place}}}));
        document.Join(node, piece.parent < 0 ? 0 : nodes[size_t(piece.parent)]);
        document.Join(document.Add("Geometry", piece.name, "Mesh", DescribeGeometry(piece)), node);
        document.Join(material, node);
        if (piece.raisesBy != 0) document.AddRaising(node, piece.raisesBy);
    }
    const FbxRecord settings{"Properties70",
                             {},
                             {Property("UpAxis", "int", {int64_t(1)}), Property("UnitScaleFactor", "double", {1.0}),
                              Property("TimeSpanStop", "KTime", {OneSecond})}};
    return {"", {}, {{"GlobalSettings", {}, {settings}}, document.objects, document.connections}};
}
