// From the curves of an FBX file to keys that a pose lies between.
#include <algorithm>
#include <cmath>

#include "rules/models/model_import.h"

namespace {

constexpr double ResampleStep = 1.0 / 30;  // seconds
// Bounds the filling between keys, not the keys themselves. At 30 steps a second it is reached
// after about 55 minutes, so a stray key far out can't make the list grow without end.
constexpr size_t MostKeys = 100000;

// One channel's value at any time.
class Channel {
  public:
    // A curve without keys stays empty and gives `usual` at every time. Otherwise points at 0 and
    // at `length` are added: keys at 0.5 and 2 with length 3 give points at 0, 0.5, 2 and 3.
    Channel(const FbxCurve& curve, double usual, double length) : usual(usual) {
        if (curve.seconds.empty()) return;
        first = curve.seconds.front();
        last = curve.seconds.back();
        // A spline lies level before its first key and behind its last.
        if (first > 0) Add(0, curve.values.front());
        for (size_t i = 0; i < curve.seconds.size(); i++) Add(curve.seconds[i], curve.values[i]);
        Add(length, curve.values.back());
        // Filled with zeros, so for a curve that isn't cubic the bending term in At vanishes and
        // straight lines remain.
        bends.resize(times.size());
        if (curve.cubic) SolveNaturalSpline();
    }

    double At(double time) const {
        if (times.size() < 2) return times.empty() ? usual : values[0];
        // `first` and `last` are the real keys, not the added points, so the value stays level
        // outside them.
        time = std::clamp(time, first, last);
        // Leaving the first and last point out of the search keeps `to` between 1 and the last
        // index, so `from` is valid even at the very end.
        const auto to = size_t(std::upper_bound(times.begin() + 1, times.end() - 1, time) - times.begin()),
                   from = to - 1;
        const double span = times[to] - times[from], ahead = (time - times[from]) / span, behind = 1 - ahead;
        auto bulge = [](double share) { return share * share * share - share; };
        return behind * values[from] + ahead * values[to] +
               (bulge(behind) * bends[from] + bulge(ahead) * bends[to]) * span * span / 6;
    }

  private:
    // Times must rise strictly, or a span of 0 would divide by zero. Of two keys at one time the
    // first stays.
    void Add(double time, double value) {
        if (!times.empty() && time <= times.back()) return;
        times.push_back(time);
        values.push_back(value);
    }

    // The second derivatives, 0 at both ends.
    void SolveNaturalSpline() {
        // Solves the spline's equations in one pass forward and one back. Values 0, 1, 0 at times
        // 0, 1, 2 give a kink of -2 and a pivot of 4, so the middle bend is -3 and At(0.5) is
        // 0.6875 instead of 0.5.
        std::vector<double> factors(times.size());
        for (size_t i = 1; i + 1 < times.size(); i++) {
            const double before = times[i] - times[i - 1], after = times[i + 1] - times[i];
            const double kink = (values[i + 1] - values[i]) / after - (values[i] - values[i - 1]) / before;
            const double pivot = 2 * (before + after) - before * factors[i - 1];
            factors[i] = after / pivot;
            bends[i] = (6 * kink - before * bends[i - 1]) / pivot;
        }
        for (size_t i = times.size() - 1; i-- > 1;) bends[i] -= factors[i] * bends[i + 1];
    }

    double usual, first = 0, last = 0;
    std::vector<double> times, values, bends;
};

// Where any channel has a key, and with curves that bend also in between.
std::vector<double> ChooseKeyTimes(const std::array<FbxCurve, 6>& channels) {
    std::vector<double> merged, times;
    for (const FbxCurve& curve : channels) merged.insert(merged.end(), curve.seconds.begin(), curve.seconds.end());
    std::ranges::sort(merged);
    merged.erase(std::unique(merged.begin(), merged.end()), merged.end());
    if (std::ranges::none_of(channels, &FbxCurve::cubic)) return merged;
    for (double time : merged) {
        // Keys at 0 and 0.05 get one more at 0.033. The keys themselves are kept, so their values
        // are met exactly.
        while (!times.empty() && times.back() + ResampleStep < time && times.size() < MostKeys)
            times.push_back(times.back() + ResampleStep);
        times.push_back(time);
    }
    return times;
}

}  // namespace

AnimationTrack SampleBoneCurves(const FbxNode& node, const std::array<FbxCurve, 6>& channels, double length) {
    AnimationTrack track;
    // Also catches a length that is not a number, and keeps the division by `length` below valid.
    if (!(length > 0)) return track;
    std::vector<Channel> curves;
    for (size_t i = 0; i < channels.size(); i++)
        curves.emplace_back(channels[i], i < 3 ? node.translation[i] : node.rotation[i - 3], length);
    for (double time : ChooseKeyTimes(channels)) {
        auto vector = [&](size_t i) {
            return FbxVector{curves[i].At(time), curves[i + 1].At(time), curves[i + 2].At(time)};
        };
        track.push_back({ToBonePlace(node.EvaluateLocal(vector(0), vector(3), {1, 1, 1})),
                         float(std::clamp(time / length, 0.0, 1.0))});
    }
    return track;
}
