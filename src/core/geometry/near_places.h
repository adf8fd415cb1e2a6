#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <limits>
#include <span>
#include <vector>

#include "core/geometry/globe.h"

// For two places on the globe that are so near it is never false. It may also be true a little beyond, and far beyond
// when the way is longer than the globe's radius. Much quicker than the distance, so that those who look for neighbours
// ask it first; a loop over many places compares several at once.
inline bool MayBeWithinKm(const Vec3& a, const Vec3& b, float km) {
    const Vec3 chord = a - b;
    const float angle = km * RadiansPerKm * 1.0001f;
    return (km >= 0) & (DotVec3(chord, chord) <= angle * angle);
}

// The globe in bands of equal area, from pole to pole: the one of a place, of which it takes the third coordinate. Mods
// and damaged games can give places any value, also none that is a number.
inline size_t GetBand(float z, size_t bands) {
    return std::min(bands - 1, size_t(std::max(0.0f, std::min(2.0f, z + 1) / 2 * float(bands))));
}

// The same of a place's direction seen from the pole: as many sectors. Not all are equally wide.
inline size_t GetSector(const Vec3& place, size_t sectors) {
    const float sum = std::fabs(place.x) + std::fabs(place.y);
    const float part = sum > 0 ? place.x / sum : 0;  // from -1 to 1 and, on the other side of the globe, back
    return GetBand(place.y < 0 ? (1 + part) / 2 - 1 : (1 - part) / 2, sectors);
}

// Many places close together, so that the compiler makes a few instructions of the looks at sixteen. Where those that
// follow one another are neighbours, most sixteens are passed over at once.
class PlaceTable {
  public:
    void Clear() {
        m_count = 0;
        m_boxes.clear();
    }
    void Add(const Vec3& place) {
        if (m_count / Size >= m_groups.size()) m_groups.emplace_back();
        if (m_count / Size >= m_boxes.size()) m_boxes.emplace_back();
        m_boxes.back().Include(place);
        Group& group = m_groups[m_count / Size];
        group.x[m_count % Size] = place.x;
        group.y[m_count % Size] = place.y;
        group.z[m_count % Size] = place.z;
        m_count++;
    }

    // The action gets the numbers from `begin` to before `end` whose places may be within so many km of any centre.
    template <class Action>
    void ForEachNear(size_t begin, size_t end, std::span<const Vec3> centres, float km, Action&& action) const {
        for (size_t first = begin / Size * Size; first < end; first += Size) {
            const Box& box = m_boxes[first / Size];
            if (std::ranges::none_of(
                    centres, [&](const Vec3& centre) { return MayBeWithinKm(centre, box.GetNearest(centre), km); }))
                continue;
            const Group& group = m_groups[first / Size];
            std::array<uint32_t, Size> isNear{};
            uint32_t any = 0;
            for (const Vec3& centre : centres)
                for (size_t i = 0; i < Size; i++)
                    any |= isNear[i] |= uint32_t(MayBeWithinKm(centre, {group.x[i], group.y[i], group.z[i]}, km));
            if (!any) continue;
            for (size_t i = std::max(first, begin); i < std::min(first + Size, end); i++)
                if (isNear[i - first]) action(i);
        }
    }

  private:
    static constexpr size_t Size = 16;
    struct Group {
        std::array<float, Size> x{}, y{}, z{};
    };
    // Around a group's places, but for those that are no numbers.
    struct Box {
        static constexpr float Far = std::numeric_limits<float>::infinity();
        Vec3 least{Far, Far, Far}, most{-Far, -Far, -Far};

        void Include(const Vec3& place) {
            least = {std::min(least.x, place.x), std::min(least.y, place.y), std::min(least.z, place.z)};
            most = {std::max(most.x, place.x), std::max(most.y, place.y), std::max(most.z, place.z)};
        }
        Vec3 GetNearest(const Vec3& to) const {
            auto clamp = [](float value, float low, float high) { return std::max(low, std::min(value, high)); };
            return {clamp(to.x, least.x, most.x), clamp(to.y, least.y, most.y), clamp(to.z, least.z, most.z)};
        }
    };

    std::vector<Group> m_groups;
    std::vector<Box> m_boxes;  // of those in use
    size_t m_count = 0;
};
