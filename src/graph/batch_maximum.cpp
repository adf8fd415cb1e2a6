/*
 * Draws indexed triangles with plain OpenGL calls, keeping the greater value of each colour
 * channel. It feeds the current program the uniforms and attributes under Allegro's names, reads
 * vertices straight from the caller's memory, then puts the blend equation back and disables the
 * arrays it enabled.
 */
#include "graph/batch_maximum.h"

#include <allegro5/allegro.h>
#include <allegro5/allegro_opengl.h>

#include "graph/batch2d.h"

void DrawMaximum(const BatchVertex* vertices, const int* indices, int count, ALLEGRO_BITMAP* texture) {
    GLint program = 0;
    glGetIntegerv(GL_CURRENT_PROGRAM, &program);
    // Without a current program there is nothing to set or draw with.
    if (!program) return;
    auto setInt = [&](const char* name, int value) { glUniform1i(glGetUniformLocation(GLuint(program), name), value); };
    setInt("al_use_tex", texture != nullptr);
    setInt("al_use_tex_matrix", texture != nullptr);
    setInt("al_alpha_test", 0);
    if (texture) {
        // From pixels, counted from the top, to the texture, which stands on its head and may be larger.
        int width, height;
        al_get_opengl_texture_size(texture, &width, &height);
        float across = 1 / float(width), down = 1 / float(height), top = float(al_get_bitmap_height(texture)) * down;
        // Column by column: u becomes u * across, v becomes top - v * down. For a bitmap 100 high
        // in a texture of 128, v = 0 gives 0.78125 and v = 100 gives 0.
        const float matrix[16] = {across, 0, 0, 0, 0, -down, 0, 0, 0, 0, 1, 0, 0, top, 0, 1};
        glUniformMatrix4fv(glGetUniformLocation(GLuint(program), "al_tex_matrix"), 1, GL_FALSE, matrix);
        glActiveTexture(GL_TEXTURE0);
        glBindTexture(GL_TEXTURE_2D, al_get_opengl_texture(texture));
        setInt("al_tex", 0);
    }

    struct Attribute {
        const char* name;
        int size;
        const float* data;
    };
    const Attribute attributes[] = {
        {"al_pos", 3, &vertices->x}, {"al_texcoord", 2, &vertices->u}, {"al_color", 4, &vertices->color.r}};
    // With a buffer bound, OpenGL would take the pointers below as offsets into it instead of
    // addresses.
    glBindBuffer(GL_ARRAY_BUFFER, 0);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, 0);
    for (const Attribute& attribute : attributes) {
        GLint place = glGetAttribLocation(GLuint(program), attribute.name);
        // The program may not use every attribute; those it lacks have no location.
        if (place < 0) continue;
        glVertexAttribPointer(GLuint(place), attribute.size, GL_FLOAT, GL_FALSE, sizeof(BatchVertex), attribute.data);
        glEnableVertexAttribArray(GLuint(place));
    }
    glEnable(GL_BLEND);
    glBlendEquation(GL_MAX);
    // GL_MAX ignores these factors: 0.3 drawn over 0.7 leaves 0.7.
    glBlendFunc(GL_ONE, GL_ONE);
    glDrawElements(GL_TRIANGLES, count, GL_UNSIGNED_INT, indices);
    glBlendEquation(GL_FUNC_ADD);
    for (const Attribute& attribute : attributes) {
        GLint place = glGetAttribLocation(GLuint(program), attribute.name);
        if (place >= 0) glDisableVertexAttribArray(GLuint(place));
    }
}
