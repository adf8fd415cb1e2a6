/*
 * Orders the corners of a mesh's triangles so that their fronts can be told from their backs. The
 * constructor first joins corners by place and lists the faces at every edge; only then can
 * AddPart spread from a face over its neighbours, as it relies on the complete lists. Each part
 * found this way is turned as a whole by the sign of its volume, or added in both directions when
 * that is zero.
 */
#include "rules/models/outer_faces.h"

#include <array>
#include <map>
#include <utility>

#include "rules/models/model_mesh.h"

namespace {

struct Face {
    std::array<uint32_t, 3> corners;
    std::array<int, 3> points;  // the same for corners at the same place
    bool turned = false;        // against the way in which it came
    bool found = false;
};
struct FaceSide {
    size_t face;
    bool forward;  // from the lower point to the higher one
};

class OuterFaces {
  public:
    explicit OuterFaces(const ModelMesh& mesh) : mesh(mesh) {
        // Places must match exactly. Vertices that differ only in texture or normal become one
        // point, so a seam in the texture does not open a part.
        std::map<std::array<float, 3>, int> points;
        auto pointOf = [&](uint32_t corner) {
            const Vec3& place = mesh.vertices[corner].position;
            return points.try_emplace({place.x, place.y, place.z}, int(points.size())).first->second;
        };
        for (size_t i = 0; i + 2 < mesh.indices.size(); i += 3) {
            Face face{{mesh.indices[i], mesh.indices[i + 1], mesh.indices[i + 2]}, {}};
            for (size_t k = 0; k < 3; k++) face.points[k] = pointOf(face.corners[k]);
            const auto [a, b, c] = face.points;
            if (a == b || b == c || c == a) continue;  // nothing to see
            // The face is not yet in the list, so its number is the current size. Points 4, 7, 2
            // give the edges (4,7) forward, (2,7) backward and (2,4) forward.
            for (int k = 0; k < 3; k++) edges[EdgeOf(face, k)].push_back({faces.size(), IsForward(face, k)});
            faces.push_back(face);
        }
        for (size_t i = 0; i < faces.size(); i++)
            if (!faces[i].found) AddPart(i);
    }

    std::vector<uint32_t> indices;

  private:
    static std::pair<int, int> EdgeOf(const Face& face, int side) {
        return std::minmax({face.points[size_t(side)], face.points[size_t(side + 1) % 3]});
    }
    static bool IsForward(const Face& face, int side) {
        return face.points[size_t(side)] < face.points[size_t(side + 1) % 3];
    }

    // All that hangs together with the face, turned alike.
    void AddPart(size_t first) {
        // Both the queue and the result: it grows while the loop walks it, which is why the loop
        // counts and holds no iterator.
        std::vector<size_t> part{first};
        bool closed = faces[first].found = true;
        for (size_t i = 0; i < part.size(); i++) {
            const Face& face = faces[part[i]];
            for (int side = 0; side < 3; side++) {
                const std::vector<FaceSide>& sharing = edges[EdgeOf(face, side)];
                // One face at an edge means a rim, and three or more leave no clear inside.
                closed = closed && sharing.size() == 2;
                for (const FaceSide& other : sharing) {
                    if (other.face == part[i]) continue;
                    // Neighbours that turn alike run along their edge in opposite ways.
                    const bool turned = face.turned != (other.forward == IsForward(face, side));
                    Face& neighbour = faces[other.face];
                    if (std::exchange(neighbour.found, true)) {
                        // A neighbour reached twice with different turns, as on a Möbius strip,
                        // has no outside, so the part counts as open.
                        closed = closed && neighbour.turned == turned;
                    } else {
                        neighbour.turned = turned;
                        part.push_back(other.face);
                    }
                }
            }
        }
        const float volume = closed ? GetVolume(part) : 0;
        for (size_t i : part) {
            // Above zero the fronts already look outwards, below zero all are reversed. Zero, for
            // open or flat parts, passes both tests and adds each face twice.
            if (volume >= 0) Add(faces[i], false);
            if (volume <= 0) Add(faces[i], true);
        }
    }

    float GetVolume(const std::vector<size_t>& part) const {
        // Measuring from a corner of the part keeps the numbers small and the rounding with them;
        // for a closed part the choice does not change the sum.
        const Vec3 origin = mesh.vertices[faces[part[0]].corners[0]].position;
        float volume = 0;
        for (size_t i : part) {
            auto corner = [&](size_t k) { return mesh.vertices[faces[i].corners[k]].position - origin; };
            const float piece = DotVec3(corner(0), CrossVec3(corner(1), corner(2)));
            // Six times the volume of a tetrahedron, of which only the sign counts.
            volume += faces[i].turned ? -piece : piece;
        }
        return volume;
    }

    void Add(const Face& face, bool turn) {
        const auto [a, b, c] = face.corners;
        // Swapping two corners reverses a face; two reversals cancel out.
        if (face.turned != turn)
            indices.insert(indices.end(), {a, c, b});
        else
            indices.insert(indices.end(), {a, b, c});
    }

    const ModelMesh& mesh;
    std::vector<Face> faces;
    std::map<std::pair<int, int>, std::vector<FaceSide>> edges;
};

}  // namespace

std::vector<uint32_t> MakeOuterFaces(const ModelMesh& mesh) { return OuterFaces(mesh).indices; }
