/*
 * Reads the land from a topology in JSON as closed rings, then measures how much of each pixel
 * they cover. ReadOutlines joins shared lines into rings and unwraps them at the date line.
 * Coverage notes once where the rings cross each scan line, and FillRow takes the sorted crossings
 * in pairs, land lying between the first and second of each. Holes need no mark of their own, as
 * their crossings simply end one stretch and begin the next.
 */
#include "outlines.h"

#include <algorithm>
#include <cmath>
#include <fstream>
#include <stdexcept>

#include <json/json.h>

#include "core/threads/parallel.h"

namespace {

using Ring = std::vector<Outlines::Point>;

// Lines are stored once, as steps from point to point; a negative number is the line ~n backwards.
struct Topology {
    Json::Value root;
    std::vector<Ring> lines;

    explicit Topology(const std::string& name) {
        std::ifstream file(name);
        if (!file) throw std::runtime_error("The coasts are missing: " + name);
        file >> root;
        const Json::Value& scale = root["transform"]["scale"];
        const Json::Value& origin = root["transform"]["translate"];
        for (const Json::Value& arc : root["arcs"]) {
            Ring line;
            // Each line starts its sums anew, and the steps are added up before scaling.
            double x = 0, y = 0;
            for (const Json::Value& step : arc) {
                x += step[0].asDouble();
                y += step[1].asDouble();
                double longitude = x * scale[0].asDouble() + origin[0].asDouble();
                double latitude = y * scale[1].asDouble() + origin[1].asDouble();
                line.push_back({longitude / 360 + 0.5, 0.5 - latitude / 180});
            }
            lines.push_back(std::move(line));
        }
    }

    Ring ReadRing(const Json::Value& numbers) const {
        Ring ring;
        for (const Json::Value& number : numbers) {
            int n = number.asInt();
            Ring line = lines.at(size_t(n < 0 ? ~n : n));
            if (n < 0) std::reverse(line.begin(), line.end());
            // Lines that follow one another share a point, so it is left out of all but the first.
            ring.insert(ring.end(), line.begin() + (ring.empty() ? 0 : 1), line.end());
        }
        return ring;
    }
};

// A ring that jumps from one edge of the map to the other goes on beyond the edge instead. One that goes round the
// pole is closed along it.
void Unwrap(Ring& ring) {
    // Whole turns added so far: after 0.99 a raw u of 0.01 becomes 1.01. Comparisons use the raw
    // u, not the shifted one.
    double turn = 0;
    double last = ring.front().u;
    for (Outlines::Point& point : ring) {
        double u = point.u;
        if (u - last > 0.5) turn -= 1;
        if (last - u > 0.5) turn += 1;
        last = u;
        point.u = u + turn;
    }
    // A closed ring ends where it began unless it went round a pole; then its ends lie a whole
    // turn apart.
    if (std::abs(ring.back().u - ring.front().u) > 0.5) {
        double pole = ring.front().v > 0.5 ? 1 : 0;
        ring.push_back({ring.back().u, pole});
        ring.push_back({ring.front().u, pole});
    }
}

}  // namespace

Outlines ReadOutlines(const std::string& name) {
    Topology topology(name);
    Outlines outlines;
    for (const Json::Value& shape : topology.root["objects"]["land"]["geometries"]) {
        for (const Json::Value& polygon : shape["arcs"]) {
            for (const Json::Value& numbers : polygon) {
                Ring ring = topology.ReadRing(numbers);
                if (ring.size() < 4) continue;
                Unwrap(ring);
                auto [west, east] = std::minmax_element(ring.begin(), ring.end(),
                                                        [](const auto& a, const auto& b) { return a.u < b.u; });
                // A ring from -0.1 to 0.2 is stored again from 0.9 to 1.2.
                double shift = west->u < 0 ? 1 : east->u > 1 ? -1 : 0;
                outlines.rings.push_back(ring);
                if (shift != 0) {
                    for (Outlines::Point& point : ring) point.u += shift;
                    outlines.rings.push_back(std::move(ring));
                }
            }
        }
    }
    return outlines;
}

Coverage::Coverage(const Outlines& outlines, int width) : m_width(width), m_crossings(size_t(width) / 2 * Lines) {
    int lines = int(m_crossings.size());
    for (const Ring& ring : outlines.rings) {
        for (size_t i = 0; i < ring.size(); i++) {
            Outlines::Point a = ring[i], b = ring[(i + 1) % ring.size()];
            if (a.v > b.v) std::swap(a, b);
            int first = std::max(0, int(std::ceil(a.v * lines - 0.5)));
            int end = std::min(lines, int(std::ceil(b.v * lines - 0.5)));
            for (int line = first; line < end; line++) {
                double share = ((line + 0.5) / lines - a.v) / (b.v - a.v);
                m_crossings[size_t(line)].push_back(float((a.u + (b.u - a.u) * share) * width));
            }
        }
    }
    ParallelFor(0, m_crossings.size(), 64, [&](size_t first, size_t end) {
        for (size_t line = first; line < end; line++) std::sort(m_crossings[line].begin(), m_crossings[line].end());
    });
}

void Coverage::FillRow(int y, int first, int count, float* shares) const {
    std::fill(shares, shares + count, 0.f);
    // The stretch of land from a to b, in columns counted from `first`.
    auto cover = [&](float a, float b) {
        a = std::max(a, 0.f);
        b = std::min(b, float(count));
        if (a >= b) return;
        int left = int(a), right = int(b);
        if (left == right) {
            shares[left] += (b - a) / Lines;
            return;
        }
        // From 1.5 to 3.25, column 1 gets a half, column 2 a whole and column 3 a quarter, each
        // divided by Lines.
        shares[left] += (float(left + 1) - a) / Lines;
        for (int x = left + 1; x < right; x++) shares[x] += 1.f / Lines;
        // A stretch cut off at `count` has its right end one past the last share, where nothing
        // may be written.
        if (right < count) shares[right] += (b - float(right)) / Lines;
    };
    for (int line = y * Lines; line < (y + 1) * Lines; line++) {
        const std::vector<float>& crossings = m_crossings[size_t(line)];
        for (size_t i = 0; i + 1 < crossings.size(); i += 2) {
            // What lies beyond the map is cut off, since the ring's second copy covers it;
            // otherwise the turns below would count it twice.
            float a = std::clamp(crossings[i], 0.f, float(m_width)),
                  b = std::clamp(crossings[i + 1], 0.f, float(m_width));
            // Tries the land one map width to either side too, so that with `first` at -1 the
            // first share comes from the map's last column.
            for (int turn = -m_width; turn <= m_width; turn += m_width)
                cover(a - float(first) + float(turn), b - float(first) + float(turn));
        }
    }
}
