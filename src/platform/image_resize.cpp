#include "platform/image_resize.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <vector>

namespace {
// Which source pixels make up each target pixel along one side, and how much of each.
struct Weights {
    struct Span {
        int first;
        int count;
        size_t weights;  // where they begin
    };
    std::vector<Span> spans;
    std::vector<float> weights;
};

constexpr float Lobes = 3;

float Lanczos(float x) {
    x = std::abs(x);
    if (x < 1e-6f) return 1;
    if (x >= Lobes) return 0;
    float angle = std::numbers::pi_v<float> * x;
    return Lobes * std::sin(angle) * std::sin(angle / Lobes) / (angle * angle);
}

Weights ComputeWeights(int source, int target) {
    Weights result;
    float step = float(source) / float(target);
    float stretch = std::max(1.f, step);  // when shrinking, the filter covers more source pixels
    for (int i = 0; i < target; i++) {
        float centre = (float(i) + 0.5f) * step;
        int first = std::max(0, int(std::floor(centre - Lobes * stretch)));
        int end = std::min(source, int(std::ceil(centre + Lobes * stretch)));
        size_t start = result.weights.size();
        float sum = 0;
        for (int j = first; j < end; j++) {
            float weight = Lanczos((float(j) + 0.5f - centre) / stretch);
            result.weights.push_back(weight);
            sum += weight;
        }
        for (size_t j = start; j < result.weights.size(); j++) result.weights[j] /= sum;
        result.spans.push_back({first, end - first, start});
    }
    return result;
}

struct LightTables {
    std::array<float, 256> linear;
    std::array<uint8_t, 4096> encoded;

    LightTables() {
        for (size_t i = 0; i < linear.size(); i++) {
            float c = float(i) / 255;
            linear[i] = c <= 0.04045f ? c / 12.92f : std::pow((c + 0.055f) / 1.055f, 2.4f);
        }
        // Finer steps in the dark: the index is the square root of the light.
        for (size_t i = 0; i < encoded.size(); i++) {
            float root = float(i) / float(encoded.size() - 1), light = root * root;
            float c = light <= 0.0031308f ? light * 12.92f : 1.055f * std::pow(light, 1 / 2.4f) - 0.055f;
            encoded[i] = uint8_t(std::lround(c * 255));
        }
    }
    uint8_t Encode(float light) const {
        return encoded[size_t(std::sqrt(std::clamp(light, 0.f, 1.f)) * float(encoded.size() - 1) + 0.5f)];
    }
};
const LightTables& Tables() {
    static const LightTables tables;
    return tables;
}

struct Light {
    float r, g, b, a;
};

void DecodeRow(const uint8_t* source, int width, bool multiplied, Light* row) {
    const LightTables& tables = Tables();
    for (int x = 0; x < width; x++, source += 4) {
        float a = float(source[3]) / 255;
        if (source[3] == 255 || !multiplied) {
            row[x] = {tables.linear[source[0]] * a, tables.linear[source[1]] * a, tables.linear[source[2]] * a, a};
        } else if (source[3] == 0) {
            row[x] = {tables.linear[source[0]], tables.linear[source[1]], tables.linear[source[2]], 0};
        } else {
            auto part = [&](int i) { return tables.linear[std::min(255, source[i] * 255 / source[3])] * a; };
            row[x] = {part(0), part(1), part(2), a};
        }
    }
}

void EncodeRow(const Light* row, int width, bool multiplied, uint8_t* target) {
    const LightTables& tables = Tables();
    for (int x = 0; x < width; x++, target += 4) {
        Light light = row[x];
        float a = std::clamp(light.a, 0.f, 1.f);
        target[3] = uint8_t(std::lround(a * 255));
        float share = a > 0 ? 1 / a : multiplied ? 1 : 0;
        target[0] = tables.Encode(light.r * share);
        target[1] = tables.Encode(light.g * share);
        target[2] = tables.Encode(light.b * share);
        if (multiplied && target[3] > 0 && target[3] < 255)
            for (int i = 0; i < 3; i++) target[i] = uint8_t((target[i] * target[3] + 127) / 255);
    }
}
}  // namespace

void ResizeImage(const uint8_t* source, int sourceWidth, int sourceHeight, uint8_t* target, int targetWidth,
                 int targetHeight, bool multiplied) {
    Weights across = ComputeWeights(sourceWidth, targetWidth);
    Weights down = ComputeWeights(sourceHeight, targetHeight);

    // Rows are scaled across once, when first needed, and kept while target rows may use them.
    int kept = 1;
    for (const Weights::Span& span : down.spans) kept = std::max(kept, span.count);
    std::vector<Light> decoded(static_cast<size_t>(sourceWidth)), rows(size_t(kept) * size_t(targetWidth)),
        sum(static_cast<size_t>(targetWidth));
    int ready = 0;
    for (int y = 0; y < targetHeight; y++) {
        const Weights::Span& span = down.spans[size_t(y)];
        for (ready = std::max(ready, span.first); ready < span.first + span.count; ready++) {
            DecodeRow(source + size_t(ready) * size_t(sourceWidth) * 4, sourceWidth, multiplied, decoded.data());
            Light* row = &rows[size_t(ready % kept) * size_t(targetWidth)];
            for (int x = 0; x < targetWidth; x++) {
                const Weights::Span& part = across.spans[size_t(x)];
                const float* weight = &across.weights[part.weights];
                const Light* from = &decoded[size_t(part.first)];
                Light light{0, 0, 0, 0};
                for (int i = 0; i < part.count; i++) {
                    light.r += from[i].r * weight[i];
                    light.g += from[i].g * weight[i];
                    light.b += from[i].b * weight[i];
                    light.a += from[i].a * weight[i];
                }
                row[x] = light;
            }
        }
        std::fill(sum.begin(), sum.end(), Light{0, 0, 0, 0});
        for (int i = 0; i < span.count; i++) {
            float weight = down.weights[span.weights + size_t(i)];
            const Light* row = &rows[size_t((span.first + i) % kept) * size_t(targetWidth)];
            for (int x = 0; x < targetWidth; x++) {
                sum[size_t(x)].r += row[x].r * weight;
                sum[size_t(x)].g += row[x].g * weight;
                sum[size_t(x)].b += row[x].b * weight;
                sum[size_t(x)].a += row[x].a * weight;
            }
        }
        EncodeRow(sum.data(), targetWidth, multiplied, target + size_t(y) * size_t(targetWidth) * 4);
    }
}
