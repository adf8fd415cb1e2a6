/*
 * Keeps the way that a missile has flown as a list of points, and thins it where the loss shows
 * least. ExtendTrail appends at once or, while a TrailsGrowTogether lives on its thread, only
 * notes missile and position; the destructor then shares the noted growths out. Append measures
 * distance and bend around the newest points, and by these drops the oldest points of a trail that
 * is too long and the straightest of one that has too many. The points and bends must always match
 * index for index.
 */
#include "effects/trail.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "core/files/settings.h"
#include "core/text/text_exchange.h"
#include "rules/missiles/missile_type.h"
#include "state/units/questions.h"
#include "state/units/unit_fetch.h"
#include "state/world_state.h"

namespace {

// Works out what a point knows of its neighbours.
void Measure(Trail& trail, size_t index) {
    Trail::Point& point = trail.points[index];
    const bool last = index + 1 == trail.points.size();
    // The old distance comes off and the new one goes on, so length stays the sum of all toNext
    // without another pass.
    trail.length -= point.toNext;
    point.toNext = last ? 0 : AngularDistance(point.place.vector, trail.points[index + 1].place.vector);
    trail.length += point.toNext;
    double& bend = trail.bends[index];
    bend = 1;
    if (last || index == 0) return;
    const Vec3 back = trail.points[index - 1].place.vector - point.place.vector;
    const Vec3 ahead = trail.points[index + 1].place.vector - point.place.vector;
    auto dot = [](const Vec3& a, const Vec3& b) { return double(a.x) * b.x + double(a.y) * b.y + double(a.z) * b.z; };
    // Two points in the same place have no direction between them; the bend stays 1 then.
    if (double lengths = std::sqrt(dot(back, back) * dot(ahead, ahead)); lengths > 0) bend = dot(back, ahead) / lengths;
}

// The first point between the ends with the lowest bend. Eight are compared at once: one after the other, each would
// wait for the one before, and every missile asks in each tick.
size_t FindStraightest(const std::vector<double>& bends) {
    const auto begin = bends.begin() + 1, end = bends.end() - 1;
    std::array<double, 8> lowest;
    // Above any cosine, so slots that no bend has reached cannot win.
    lowest.fill(2);
    auto next = begin;
    for (; end - next >= std::ssize(lowest); next += std::ssize(lowest))
        for (size_t i = 0; i < lowest.size(); i++) lowest[i] = std::min(lowest[i], next[ptrdiff_t(i)]);
    for (; next != end; ++next) lowest[0] = std::min(lowest[0], *next);
    // If no bend is a number, the comparisons leave the 2 standing and nothing is found. Point 1
    // goes then, so that the loop in Append still ends.
    const auto found = std::find(begin, end, *std::ranges::min_element(lowest));
    return found == end ? 1 : size_t(found - bends.begin());  // damaged ones may be no numbers
}

void Remove(Trail& trail, size_t index) {
    trail.length -= trail.points[index].toNext;
    trail.points.erase(trail.points.begin() + ptrdiff_t(index));
    trail.bends.erase(trail.bends.begin() + ptrdiff_t(index));
    // The point before now has a new neighbour ahead and the one after a new neighbour behind, so
    // both are measured again. A new first point only needs the bend of an end.
    if (index > 0) {
        Measure(trail, index - 1);
        Measure(trail, index);
    } else if (!trail.bends.empty()) {
        trail.bends.front() = 1;
    }
}

}  // namespace

void Trail::Append(const GlobePoint& place, const TrailSettings& settings) {
    // The sum is no number as soon as one of the three is none.
    if (std::isnan(place.vector.x + place.vector.y + place.vector.z)) return;
    // A missile that stands still adds no points.
    if (!points.empty() && IsWithinManhattanDistance(points.back().place.vector, place.vector, 1e-8f)) return;
    points.push_back({place});
    bends.push_back(1);
    // The former last point now has a neighbour ahead; the new one keeps the values of an end.
    if (points.size() > 1) Measure(*this, points.size() - 2);
    while (length > settings.MaxLength && points.size() > 2) Remove(*this, 0);
    while (int(points.size()) > std::max(2, settings.MaxPoints)) Remove(*this, FindStraightest(bends));
}

// One for each thread, so a group never collects what other threads extend.
static thread_local TrailsGrowTogether* growing = nullptr;

TrailsGrowTogether::TrailsGrowTogether() { growing = this; }

TrailsGrowTogether::~TrailsGrowTogether() {
    growing = nullptr;
    // Nothing else in a tick reads the trails: while one grows, the next ones are on their way. Beyond the end others
    // are at work.
    ShareOut(m_growths.size(), [&](size_t first, size_t end) {
        auto trailOf = [&](size_t i) -> const Trail* {
            return i < end ? m_growths[i].missile->Trajectory.get() : nullptr;
        };
        for (size_t i = first; i < end; i++) {
            // Each stage needs what the one before has brought: nine ahead the pointer to the
            // trail, six ahead the trail, three ahead the ends of its vectors.
            constexpr size_t nearest = 3, next = 6, later = 9;
            if (i + later < end) Fetch(&m_growths[i + later].missile->Trajectory);
            Fetch(trailOf(i + next));
            if (const Trail* trail = trailOf(i + nearest); trail && !trail->points.empty()) {
                Fetch(&trail->points.back());
                Fetch(trail->bends.data());
                Fetch(&trail->bends.back());
            }
            const auto& [missile, place] = m_growths[i];
            if (missile->Trajectory) missile->Trajectory->Append(place, missile->MissileType->Trajectory);
        }
    });
}

void ExtendTrail(Unit& missile) {
    const MissileType& type = *missile.MissileType;
    if (!type.Trajectory.Enabled || !DrawTraces || (!type.Ballistic && !IsKnown(missile))) return;
    if (!missile.Trajectory) missile.Trajectory = MakeDeep<Trail>();
    // The growths are shared out later, so a missile should be extended at most once while the
    // group lives.
    if (growing)
        growing->m_growths.push_back({&missile, missile.Position});
    else
        missile.Trajectory->Append(missile.Position, type.Trajectory);
}

void ExchangeTrail(TextExchange& form, Unit& missile) {
    constexpr std::string_view layout = "p % % ";
    if (!form.Optional(bool(missile.Trajectory), "Trajectory ")) return;
    Vec3 vector;
    float height = 0;
    if (form.Writing()) {
        for (const Trail::Point& point : missile.Trajectory->points)
            form.Line(layout, vector = point.place.vector, height = point.place.height / Trail::GlobeRadiusKm);
    } else {
        // Lines of a missile without a trail are still read, so that the text behind them stays in
        // step.
        const bool wanted = missile.MissileType && missile.MissileType->Trajectory.Enabled;
        if (wanted) missile.Trajectory = MakeDeep<Trail>();
        while (form.Optional(false, layout, vector, height)) {
            GlobePoint place(NormalizeVec3(vector));
            place.height = height * Trail::GlobeRadiusKm;
            // Going through Append rebuilds bends and length and applies the type's present
            // limits.
            if (wanted) missile.Trajectory->Append(place, missile.MissileType->Trajectory);
        }
    }
    form.Line("\n");
}
