/*
 * Draws indexed triangles with OpenGL through whatever shader program is current, either straight
 * from memory or from buffers kept on the card. DrawElements does the common part: texture,
 * attributes, blending and the call itself. CardBuffers keeps its data on the card between draws
 * and uploads only after a change. When the resources of a display are dropped, DisplayNumber
 * moves on, and each CardBuffers notices at its next Draw that it needs new buffers.
 */
#include "graph/card_mesh.h"

#include <utility>

#include <allegro5/allegro.h>

#include "graph/batch2d.h"
#include "graph/display.h"
#include "graph/opengl.h"

namespace {

int DisplayNumber = 0;
// The buffers made by all CardBuffers since the last drop, so that DropBuffers can delete them
// without knowing their owners.
std::vector<GLuint> BuffersOfDisplay;

void DropBuffers() {
    if (!BuffersOfDisplay.empty()) glDeleteBuffers(GLsizei(BuffersOfDisplay.size()), BuffersOfDisplay.data());
    BuffersOfDisplay.clear();
    // Makes the number stored in every CardBuffers out of date, so no deleted buffer is bound
    // again.
    DisplayNumber++;
}
// Exists for its side effect: the registration runs when the program starts, and the comma gives
// the variable its value. The first callback is empty because Draw makes buffers when it needs
// them.
[[maybe_unused]] const bool meshesRegistered = (RegisterGpuResources(
                                                    "meshes of threads", [] {}, DropBuffers),
                                                true);

// The program must be the current one, since glUniform calls act on that alone.
void UseTexture(GLuint program, ALLEGRO_BITMAP* texture) {
    auto setInt = [&](const char* name, int value) { glUniform1i(glGetUniformLocation(program, name), value); };
    setInt("al_use_tex", texture != nullptr);
    setInt("al_use_tex_matrix", texture != nullptr);
    setInt("al_alpha_test", 0);
    if (!texture) return;
    // From pixels, counted from the top, to the texture, which stands on its head and may be larger.
    int width, height;
    al_get_opengl_texture_size(texture, &width, &height);
    float across = 1 / float(width), down = 1 / float(height), top = float(al_get_bitmap_height(texture)) * down;
    // Columns come first: across becomes x * across, and down becomes top - y * down. A bitmap 100
    // high in a texture of 128 has a top of 0.78125, so row 0 lands there and row 100 at 0.
    const float matrix[16] = {across, 0, 0, 0, 0, -down, 0, 0, 0, 0, 1, 0, 0, top, 0, 1};
    glUniformMatrix4fv(glGetUniformLocation(program, "al_tex_matrix"), 1, GL_FALSE, matrix);
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(GL_TEXTURE_2D, al_get_opengl_texture(texture));
    setInt("al_tex", 0);
}

void UseBlendMode(BlendMode mode) {
    // Colours come multiplied by opacity, so the usual source factor is one. With GL_MAX the
    // factors have no effect.
    glEnable(GL_BLEND);
    glBlendEquation(mode == BlendMode::Maximum ? GL_MAX : GL_FUNC_ADD);
    glBlendFunc(mode == BlendMode::Multiply ? GL_DST_COLOR : GL_ONE, mode == BlendMode::Additive ? GL_ONE
                                                                     : mode == BlendMode::Replace
                                                                         ? GL_ZERO
                                                                         : GL_ONE_MINUS_SRC_ALPHA);
}

// The addresses count within the buffers that are bound, or in memory without any.
void DrawElements(const VertexLayout& layout, uintptr_t vertices, uintptr_t indices, size_t count,
                  ALLEGRO_BITMAP* texture) {
    GLint program = 0;
    glGetIntegerv(GL_CURRENT_PROGRAM, &program);
    if (!program || (texture && !al_get_opengl_texture(texture))) return;
    UseTexture(GLuint(program), texture);
    std::vector<GLuint> places;
    for (const VertexAttribute& attribute : layout.attributes) {
        const GLint place = glGetAttribLocation(GLuint(program), attribute.name);
        // The program may not use an attribute of the layout; OpenGL then gives -1 and it is
        // skipped.
        if (place < 0) continue;
        // Takes note of the array buffer bound at this moment, so the buffers must be bound before
        // DrawElements is called.
        glVertexAttribPointer(GLuint(place), attribute.floats, GL_FLOAT, GL_FALSE, GLsizei(layout.size),
                              reinterpret_cast<const void*>(vertices + attribute.offset));
        glEnableVertexAttribArray(places.emplace_back(place));
    }
    UseBlendMode(GetBlendMode());
    glDrawElements(GL_TRIANGLES, GLsizei(count), GL_UNSIGNED_INT, reinterpret_cast<const void*>(indices));
    // The equation and the attribute arrays are put back for later drawing; the blend factors stay
    // as set.
    glBlendEquation(GL_FUNC_ADD);
    for (GLuint place : places) glDisableVertexAttribArray(place);
}

void BindBuffers(GLuint vertices, GLuint indices) {
    glBindBuffer(GL_ARRAY_BUFFER, vertices);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, indices);
}

}  // namespace

void DrawTrianglesFromMemory(const VertexLayout& layout, const void* vertices, std::span<const int> indices,
                             ALLEGRO_BITMAP* texture) {
    if (indices.empty()) return;
    // With no buffers bound, OpenGL reads the addresses as plain memory.
    BindBuffers(0, 0);
    DrawElements(layout, uintptr_t(vertices), uintptr_t(indices.data()), indices.size(), texture);
}

void CardBuffers::Draw(const VertexLayout& layout, std::span<const std::byte> vertices, std::span<const int> indices,
                       size_t first, size_t count, ALLEGRO_BITMAP* texture) {
    if (count == 0) return;
    // Done before this mesh binds its own buffers, so sprites already waiting do not meet them.
    FlushSpriteBatch();
    if (display != DisplayNumber) {
        display = DisplayNumber;
        glGenBuffers(2, buffers);
        BuffersOfDisplay.insert(BuffersOfDisplay.end(), buffers, buffers + 2);
        changed = true;
    }
    BindBuffers(buffers[0], buffers[1]);
    // Uploads everything, not just the part being drawn, so later calls can draw other parts
    // without another upload.
    if (std::exchange(changed, false)) {
        glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(vertices.size()), vertices.data(), GL_DYNAMIC_DRAW);
        glBufferData(GL_ELEMENT_ARRAY_BUFFER, GLsizeiptr(indices.size_bytes()), indices.data(), GL_DYNAMIC_DRAW);
    }
    // Vertices start at the beginning of their buffer; first counts indices, so 6 becomes an
    // offset of 24 bytes with ints of four.
    DrawElements(layout, 0, first * sizeof(int), count, texture);
    // Buffers left bound would make later draws from memory take their addresses for offsets.
    BindBuffers(0, 0);
}
