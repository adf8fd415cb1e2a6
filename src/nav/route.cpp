/*
 * Builds, shortens and moves along a route of great-circle arcs, and writes and reads it as text
 * or bits. The total stands for the sum of the steps' angles, and PointAtLength, TruncateToLength
 * and Advance measure against it. Clear empties the steps but leaves start, end and processed, so
 * callers set these themselves. The text keeps the total; the bits leave it out, and the reader
 * adds it up again.
 */
#include "state/units/route.h"

#include <algorithm>
#include <iterator>

#include "core/files/file.h"
#include "core/memory/bit_stream.h"
#include "core/text/parser.h"

void Route::Clear() {
    steps.clear();
    total = 0;
    stale = false;
}

void Route::ResetToPoint(const GlobePoint& point) {
    Clear();
    start = end = point;
}

void Route::SetStraight(const GlobePoint& from, const GlobePoint& to) {
    GlobePoint begin = from;  // it may be the route's own end
    Clear();
    AppendStep(begin, to, 0);
    if (total <= 0) steps.clear();  // who is there already isn't under way
    // Set after AppendStep has read to, which may be the route's own start.
    start = begin;
}

void Route::AppendStep(const GlobePoint& from, const GlobePoint& to, int tag) {
    steps.push_back({tag, GreatCircleArc(from.vector, to.vector)});
    total += steps.back().arc.angle;
    end = to;
}

void Route::SetStepTags(int tag) {
    for (RouteStep& step : steps) step.tag = tag;
}

// Moves the steps over without copying them. processed and stale stay this route's own, so
// WaitForPathJob resets stale itself.
void Route::TakeOver(Route* other) {
    steps.clear();
    if (!other) return;
    steps = std::move(other->steps);
    other->steps.clear();
    total = other->total;
    start = other->start;
    end = other->end;
}

// Without deep only the ends and figures are taken, no steps. Copied steps get tag 0.
void Route::Copy(const Route& source, bool deep) {
    start = source.start;
    end = source.end;
    total = source.total;
    processed = source.processed;
    stale = false;
    PooledList<RouteStep> copied;
    if (deep)
        for (const RouteStep& step : source.steps) copied.push_back({0, step.arc});
    steps = std::move(copied);
}

// Takes off step after step until the length runs out. With steps of 0.3 and 0.5 and a length of
// 0.4, the second step leaves -0.4, so the point lies (0.5 - 0.4) / 0.5 = 0.2 along it. From total
// on, the result is null and the point is the end.
const RouteStep* Route::PointAtLength(float length, Vec3& point) const {
    if (length < total) {
        for (const RouteStep& step : steps) {
            // Steps without length would divide by zero below.
            if (step.arc.angle <= 0) continue;
            length -= step.arc.angle;
            if (length > 0) continue;
            point = step.arc.PointAt((step.arc.angle + length) / step.arc.angle);
            return &step;
        }
    }
    point = steps.empty() ? end.vector : steps.back().arc.end;
    return nullptr;
}

void Route::TruncateToLength(float length) {
    if (length <= 0) return Clear();
    if (length >= total) return;
    Vec3 point;
    const RouteStep* last = PointAtLength(length, point);
    // Rounded sums can fall short of total; the route then stays whole.
    if (!last) return;
    while (&steps.back() != last) steps.pop_back();
    steps.back().arc.Set(last->arc.start, point);
    total = length;
    end.SetFromVector(point);
}

void Route::Advance(float distance) {
    if (distance <= 0) return;
    if (distance >= total) return Clear();
    for (auto step = steps.begin(); step != steps.end(); ++step) {
        float angle = step->arc.angle;
        if (angle <= 0) continue;
        distance -= angle;
        if (distance >= 0) continue;
        Vec3 point = step->arc.PointAt((angle + distance) / angle);
        step->arc.Set(point, step->arc.end);
        start.SetFromVector(point);
        // Drops the steps that are wholly behind; this one stays, now the first.
        steps.erase(steps.begin(), step);
        // Kept up by differences, the total would come to depend on how often the route was sent.
        total = 0;
        for (const RouteStep& left : steps) total += left.arc.angle;
        if (total > 0) return;
        break;  // what is left rounds to nothing
    }
    Clear();
}

// ---- Text ----

static void WritePoint(FileStruct& file, const GlobePoint& point) {
    file.Printf("%f %f %f %f ", point.vector.x, point.vector.y, point.vector.z, point.height);
}

static Vec3 ReadVector(Parser& parser) {
    Vec3 vector;
    for (float* value : {&vector.x, &vector.y, &vector.z}) *value = parser.ReadFloat();
    return vector;
}

static void ReadPoint(Parser& parser, const char* keyword, GlobePoint& point) {
    parser.ExpectKeyword(keyword);
    point.SetFromVector(ReadVector(parser));
    point.height = parser.ReadFloat();
}

void Route::WriteText(FileStruct& file) const {
    file.Printf("Route start ");
    WritePoint(file, start);
    file.Printf("end ");
    WritePoint(file, end);
    file.Printf("total %f processed %f", total, processed);
    for (const RouteStep& step : steps) {
        const Vec3 &from = step.arc.start, &to = step.arc.end;
        file.Printf(" step %f %f %f %f %f %f", from.x, from.y, from.z, to.x, to.y, to.z);
        if (step.tag != 0) file.Printf(" ts %d", step.tag);
    }
    file.Printf("\n");
}

void Route::ReadText(Parser& parser) {
    *this = Route();
    parser.ExpectKeyword("Route");
    ReadPoint(parser, "start", start);
    ReadPoint(parser, "end", end);
    parser.ExpectKeyword("total");
    total = parser.ReadFloat();
    parser.ExpectKeyword("processed");
    processed = parser.ReadFloat();
    while (parser.MatchKeyword("step")) {
        RouteStep& step = steps.emplace_back();
        // Read on its own first, as C++ doesn't fix the order in which arguments are evaluated.
        Vec3 from = ReadVector(parser);
        step.arc.Set(from, ReadVector(parser));
        if (parser.MatchKeyword("ts")) step.tag = static_cast<int32_t>(parser.ReadInt());
    }
}

// ---- Bits ----

void Route::WriteBits(BitStream& stream) const {
    constexpr size_t MostSteps = 255;
    bool heights = start.height > 0 || end.height > 0;
    size_t count = std::min(steps.size(), MostSteps);
    stream.WriteBit(heights);
    stream.WriteBit(processed > 0);
    stream.WriteByte(static_cast<uint8_t>(count));
    stream.WriteVec3(start.vector);
    if (heights) stream.WriteFloat(start.height);
    if (processed > 0) stream.WriteFloat(processed);
    size_t written = 0;
    for (const RouteStep& step : steps) {
        if (++written > count) break;
        // Steps beyond 255 don't fit the count byte, so the last one sent goes straight to the
        // route's end. Starts aren't sent: the reader begins each step where the one before it
        // ended.
        stream.WriteVec3(written == count ? steps.back().arc.end : step.arc.end);
        // Two bits hold tags 0 to 3, the high one first: 2 goes out as 1, 0.
        stream.WriteBit(step.tag >> 1 & 1);
        stream.WriteBit(step.tag & 1);
    }
    if (steps.empty()) stream.WriteVec3(end.vector);
    if (heights) stream.WriteFloat(end.height);
}

void Route::ReadBits(BitStream& stream) {
    Clear();
    bool heights = stream.ReadBit(), travelled = stream.ReadBit();
    uint8_t count = 0;
    stream.ReadByte(count);
    Vec3 point{0, 0, 0};
    stream.ReadVec3(point);
    start.SetFromVector(point);
    if (heights)
        stream.ReadFloat(start.height);
    else
        start.height = 0;
    if (travelled)
        stream.ReadFloat(processed);
    else
        processed = 0;
    // A stream that ends early cuts the route short instead of filling it up with empty steps.
    for (int i = 0; i < count && !stream.Exhausted(); i++) {
        Vec3 next{0, 0, 0};
        stream.ReadVec3(next);
        // Two statements, so that the high bit is surely read first.
        int tag = stream.ReadBit() << 1;
        tag |= stream.ReadBit();
        steps.push_back({tag, GreatCircleArc(point, next)});
        total += steps.back().arc.angle;
        point = next;
    }
    if (count == 0) stream.ReadVec3(point);
    end.SetFromVector(point);
    if (heights)
        stream.ReadFloat(end.height);
    else
        end.height = 0;
}
