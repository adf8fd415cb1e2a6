#include "strokes.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <span>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

#include <allegro5/allegro_primitives.h>

#include "core/files/crc32.h"
#include "graph/opengl.h"
#include "graph/shader.h"
#include "screen_tour.h"

Strokes Strokes::now;

namespace {

// Colours and flags stand among the numbers as bytes.
double ReadNumber(const char* word) {
    float value;
    std::memcpy(&value, word, sizeof value);
    if (value == 0 || (std::fabs(value) > 1e-12f && std::fabs(value) < 1e12f)) return double(value);
    uint32_t bytes;
    std::memcpy(&bytes, word, sizeof bytes);
    return bytes;
}

uint32_t SumRecords(const void* records, size_t size, size_t count) {
    RoughSum sum;
    for (size_t i = 0; i < count; i++) sum.Add(static_cast<const char*>(records) + i * size, size);
    return sum.Get();
}

uint32_t Mix(std::initializer_list<uint32_t> numbers) {
    return ComputeCrc32(numbers.begin(), numbers.size() * sizeof(uint32_t));
}

Strokes::Stroke& Current() {
    const Shader* shader = GetCurrentShader();
    return Strokes::now.ofShaders[shader ? shader->pixelName : "plain"];
}

uint32_t SumTransforms() {
    const ALLEGRO_TRANSFORM *model = al_get_current_transform(), *view = al_get_current_projection_transform();
    return Mix({SumRecords(model->m, sizeof model->m, 1), SumRecords(view->m, sizeof view->m, 1)});
}

// Among few corners a small change counts.
int PartOfScreen(const ALLEGRO_VERTEX& corner) {
    constexpr float Width = 160, Height = 90, Last = 7;
    return int(std::clamp(corner.y / Height, 0.0f, Last)) * 8 + int(std::clamp(corner.x / Width, 0.0f, Last));
}

// Of the batch, as far as it uses the library's own form.
template <class CornerAt>
void AddCorners(const ALLEGRO_VERTEX_DECL* form, int count, CornerAt&& cornerAt) {
    Strokes::Stroke& stroke = Current();
    if (form) stroke.corners += size_t(count);
    if (form) return;
    const uint32_t transforms = SumTransforms();
    for (int i = 0; i < count; i++) {
        const ALLEGRO_VERTEX& corner = cornerAt(i);
        if (corner.color.a == 0 && corner.x == 0 && corner.y == 0) continue;  // it only brings a texture to the card
        stroke.corners++;
        stroke.transformed[{transforms, PartOfScreen(corner)}].Add(&corner, sizeof corner);
        stroke.placed++;
        stroke.across += double(corner.x);
        stroke.down += double(corner.y);
    }
}

void AddSetting(std::string_view name, std::span<const float> values) {
    if (!ScreenTour::IsSeen()) return;
    Current().sum += Mix({ComputeCrc32(name.data(), name.size()), SumRecords(values.data(), values.size_bytes(), 1)});
}
void AddSetting(std::string_view name, float value) { AddSetting(name, {&value, 1}); }

// What the card's buffers hold, and the part that is being written.
struct BufferContents {
    size_t size = 0;  // of a record
    uint32_t sum = 0;
    const void* part = nullptr;
    size_t records = 0;
};
std::unordered_map<const ALLEGRO_VERTEX_BUFFER*, BufferContents> Buffers;
std::unordered_map<const ALLEGRO_VERTEX_DECL*, size_t> SizesOfForms = {{nullptr, sizeof(ALLEGRO_VERTEX)}};

void AddBuffer(ALLEGRO_VERTEX_BUFFER* buffer, int from, int to) {
    Strokes::Stroke& stroke = Current();
    stroke.corners += size_t(to - from);
    stroke.sum += Mix({Buffers[buffer].sum, uint32_t(from), uint32_t(to), SumTransforms()});
}

// The corners of triangles that go past the graphics library, in its own buffers or in memory.
uint32_t SumElements(size_t count, const void* indices) {
    GLint vertexBuffer = 0, indexBuffer = 0;
    glGetIntegerv(GL_ARRAY_BUFFER_BINDING, &vertexBuffer);
    glGetIntegerv(GL_ELEMENT_ARRAY_BUFFER_BINDING, &indexBuffer);
    std::vector<int> numbers(count);
    if (indexBuffer)
        glGetBufferSubData(GL_ELEMENT_ARRAY_BUFFER, GLintptr(indices), GLsizeiptr(count * sizeof(int)), numbers.data());
    else
        std::memcpy(numbers.data(), indices, count * sizeof(int));
    GLint program = 0, stride = 0;
    glGetIntegerv(GL_CURRENT_PROGRAM, &program);
    const auto place = GLuint(glGetAttribLocation(GLuint(program), "al_pos"));  // with which each record begins
    void* start = nullptr;
    glGetVertexAttribPointerv(place, GL_VERTEX_ATTRIB_ARRAY_POINTER, &start);
    glGetVertexAttribiv(place, GL_VERTEX_ATTRIB_ARRAY_STRIDE, &stride);
    if (stride <= 0 || numbers.empty()) return 0;
    auto* first = static_cast<const char*>(start);
    const size_t size = size_t(stride);
    std::vector<char> contents;
    if (vertexBuffer) {
        contents.resize((size_t(std::ranges::max(numbers)) + 1) * size);
        glGetBufferSubData(GL_ARRAY_BUFFER, 0, GLsizeiptr(contents.size()), contents.data());
        first = contents.data();
    }
    RoughSum sum;
    for (const int number : numbers) sum.Add(first + size_t(number) * size, size);
    return sum.Get();
}

}  // namespace

void RoughSum::Add(const void* record, size_t size) {
    const size_t words = std::min(size / sizeof(float), m_totals.size() / 2);
    const auto add = [&](size_t place, double value) {
        m_totals[place] += value;
        m_sizes[place] += std::fabs(value);
    };
    double before = 1;
    for (size_t i = 0; i < words; i++) {
        const double value = ReadNumber(static_cast<const char*>(record) + i * sizeof(float));
        add(2 * i, value);
        add(2 * i + 1, value * std::exchange(before, value));  // what belongs together
    }
}

uint32_t RoughSum::Get() const {
    constexpr int Digits = 15;  // binary ones
    uint32_t sum = 0;
    for (size_t i = 0; i < m_totals.size(); i++) {
        if (m_sizes[i] == 0) continue;
        const int exponent = std::ilogb(m_sizes[i]);
        const int64_t rounded[] = {std::llround(std::ldexp(m_totals[i], Digits - exponent)), exponent, int64_t(i)};
        UpdateCrc32(rounded, sizeof rounded, sum);
    }
    return sum;
}

std::map<std::string, std::string> Strokes::Describe() const {
    std::map<std::string, std::string> texts;
    for (const auto& [shader, stroke] : ofShaders) {
        uint32_t all = stroke.sum;
        for (const auto& [place, sum] : stroke.transformed)
            all += Mix({place.first, uint32_t(place.second), sum.Get()});
        char text[64];
        const double placed = std::max(1.0, double(stroke.placed));
        std::snprintf(text, sizeof text, "%zu@%.0f/%.0f#%04x", stroke.corners, stroke.across / placed,
                      stroke.down / placed, all & 0xFFFF);
        texts[shader] = text;
    }
    return texts;
}

// ---- The linker sends the program's calls here. They are painted only when PICTURES names a folder for it ----

extern "C" {
int __real_al_draw_prim(const void* vertices, const ALLEGRO_VERTEX_DECL* form, ALLEGRO_BITMAP* texture, int from,
                        int to, int type);
int __wrap_al_draw_prim(const void* vertices, const ALLEGRO_VERTEX_DECL* form, ALLEGRO_BITMAP* texture, int from,
                        int to, int type) {
    const auto* corners = static_cast<const ALLEGRO_VERTEX*>(vertices);
    if (ScreenTour::IsSeen()) AddCorners(form, to - from, [&](int i) { return corners[from + i]; });
    return ScreenTour::IsPainted() ? __real_al_draw_prim(vertices, form, texture, from, to, type) : 0;
}

int __real_al_draw_indexed_prim(const void* vertices, const ALLEGRO_VERTEX_DECL* form, ALLEGRO_BITMAP* texture,
                                const int* indices, int count, int type);
int __wrap_al_draw_indexed_prim(const void* vertices, const ALLEGRO_VERTEX_DECL* form, ALLEGRO_BITMAP* texture,
                                const int* indices, int count, int type) {
    const auto* corners = static_cast<const ALLEGRO_VERTEX*>(vertices);
    if (ScreenTour::IsSeen()) AddCorners(form, count, [&](int i) { return corners[indices[i]]; });
    return ScreenTour::IsPainted() ? __real_al_draw_indexed_prim(vertices, form, texture, indices, count, type) : 0;
}

ALLEGRO_VERTEX_DECL* __real_al_create_vertex_decl(const ALLEGRO_VERTEX_ELEMENT* elements, int size);
ALLEGRO_VERTEX_DECL* __wrap_al_create_vertex_decl(const ALLEGRO_VERTEX_ELEMENT* elements, int size) {
    ALLEGRO_VERTEX_DECL* form = __real_al_create_vertex_decl(elements, size);
    SizesOfForms[form] = size_t(size);
    return form;
}
ALLEGRO_VERTEX_BUFFER* __real_al_create_vertex_buffer(ALLEGRO_VERTEX_DECL* form, const void* data, int count,
                                                      int flags);
ALLEGRO_VERTEX_BUFFER* __wrap_al_create_vertex_buffer(ALLEGRO_VERTEX_DECL* form, const void* data, int count,
                                                      int flags) {
    ALLEGRO_VERTEX_BUFFER* buffer = __real_al_create_vertex_buffer(form, data, count, flags);
    const size_t size = SizesOfForms[form];
    Buffers[buffer] = {size, data ? SumRecords(data, size, size_t(count)) : 0};
    return buffer;
}
void* __real_al_lock_vertex_buffer(ALLEGRO_VERTEX_BUFFER* buffer, int first, int count, int flags);
void* __wrap_al_lock_vertex_buffer(ALLEGRO_VERTEX_BUFFER* buffer, int first, int count, int flags) {
    void* part = __real_al_lock_vertex_buffer(buffer, first, count, flags);
    BufferContents& contents = Buffers[buffer];
    contents.part = part;
    contents.records = size_t(count);
    return part;
}
void __real_al_unlock_vertex_buffer(ALLEGRO_VERTEX_BUFFER* buffer);
void __wrap_al_unlock_vertex_buffer(ALLEGRO_VERTEX_BUFFER* buffer) {
    BufferContents& contents = Buffers[buffer];
    if (contents.part) contents.sum = SumRecords(contents.part, contents.size, contents.records);
    __real_al_unlock_vertex_buffer(buffer);
}

int __real_al_draw_vertex_buffer(ALLEGRO_VERTEX_BUFFER* vertices, ALLEGRO_BITMAP* texture, int from, int to, int type);
int __wrap_al_draw_vertex_buffer(ALLEGRO_VERTEX_BUFFER* vertices, ALLEGRO_BITMAP* texture, int from, int to, int type) {
    if (ScreenTour::IsSeen()) AddBuffer(vertices, from, to);
    return ScreenTour::IsPainted() ? __real_al_draw_vertex_buffer(vertices, texture, from, to, type) : 0;
}
int __real_al_draw_indexed_buffer(ALLEGRO_VERTEX_BUFFER* vertices, ALLEGRO_BITMAP* texture,
                                  ALLEGRO_INDEX_BUFFER* indices, int from, int to, int type);
int __wrap_al_draw_indexed_buffer(ALLEGRO_VERTEX_BUFFER* vertices, ALLEGRO_BITMAP* texture,
                                  ALLEGRO_INDEX_BUFFER* indices, int from, int to, int type) {
    if (ScreenTour::IsSeen()) AddBuffer(vertices, from, to);
    return ScreenTour::IsPainted() ? __real_al_draw_indexed_buffer(vertices, texture, indices, from, to, type) : 0;
}
void __real_glDrawElements(unsigned mode, int count, unsigned type, const void* indices);
void __wrap_glDrawElements(unsigned mode, int count, unsigned type, const void* indices) {
    if (ScreenTour::IsSeen()) {
        Current().corners += size_t(count);
        Current().sum += Mix({SumElements(size_t(count), indices), SumTransforms()});
    }
    if (ScreenTour::IsPainted()) __real_glDrawElements(mode, count, type, indices);
}

bool __real_al_set_shader_int(const char* name, int value);
bool __wrap_al_set_shader_int(const char* name, int value) {
    AddSetting(name, float(value));
    return __real_al_set_shader_int(name, value);
}
bool __real_al_set_shader_bool(const char* name, bool value);
bool __wrap_al_set_shader_bool(const char* name, bool value) {
    AddSetting(name, float(value));
    return __real_al_set_shader_bool(name, value);
}
bool __real_al_set_shader_float(const char* name, float value);
bool __wrap_al_set_shader_float(const char* name, float value) {
    AddSetting(name, value);
    return __real_al_set_shader_float(name, value);
}
bool __real_al_set_shader_matrix(const char* name, const ALLEGRO_TRANSFORM* value);
bool __wrap_al_set_shader_matrix(const char* name, const ALLEGRO_TRANSFORM* value) {
    AddSetting(name, {&value->m[0][0], 16});
    return __real_al_set_shader_matrix(name, value);
}
bool __real_al_set_shader_float_vector(const char* name, int size, const float* values, int count);
bool __wrap_al_set_shader_float_vector(const char* name, int size, const float* values, int count) {
    AddSetting(name, {values, size_t(size * count)});
    return __real_al_set_shader_float_vector(name, size, values, count);
}
}
