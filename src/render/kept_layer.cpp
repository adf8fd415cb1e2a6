#include "render/kept_layer.h"

#include <allegro5/allegro.h>

#include "graph/batch2d.h"
#include "graph/bitmap.h"
#include "graph/color.h"
#include "graph/display.h"
#include "graph/opengl.h"
#include "graph/shader.h"
#include "render/scene.h"

static int LayerCount = 0;

KeptLayer::KeptLayer() : name("layer " + std::to_string(LayerCount++)) {
    RegisterGpuResources(
        name, [] {}, [this] { Drop(); });
}
KeptLayer::~KeptLayer() { UnregisterGpuResources(name); }

// Its pixels lie on those of the screen.
static void ReadWithoutBlending(ALLEGRO_BITMAP* bitmap) {
    GLint bound = 0;
    glGetIntegerv(GL_TEXTURE_BINDING_2D, &bound);
    glBindTexture(GL_TEXTURE_2D, al_get_opengl_texture(bitmap));
    for (GLenum filter : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER})
        glTexParameteri(GL_TEXTURE_2D, filter, GL_NEAREST);
    glBindTexture(GL_TEXTURE_2D, GLuint(bound));
}

void KeptLayer::Drop() {
    DestroyVideoBitmap(std::exchange(bitmap, nullptr));
    painted = false;
}

// False when the card has no room for it.
bool KeptLayer::Begin(bool toStay) {
    const int width = DisplaySize.width, height = DisplaySize.height;
    if (bitmap && (al_get_bitmap_width(bitmap) != width || al_get_bitmap_height(bitmap) != height)) Drop();
    if (!bitmap) {
        al_set_new_bitmap_depth(24);
        bitmap = CreateBitmapWithFallback(width, height, ALLEGRO_NO_PRESERVE_TEXTURE);
        al_set_new_bitmap_depth(0);
        if (bitmap) ReadWithoutBlending(bitmap);
    }
    if (!bitmap || !al_get_opengl_texture(bitmap)) return false;
    FlushSpriteBatch();
    // A driver without a card takes a picture for unfinished, and waits for all that was drawn whenever somebody reads
    // it, until the list of commands that painted it is used again. With nothing on its way that is the next frame.
    if (toStay) glFinish();
    screen = al_get_target_bitmap();
    al_set_target_bitmap(bitmap);
    al_set_render_state(ALLEGRO_WRITE_MASK, ALLEGRO_MASK_RGBA);
    al_clear_to_color({0, 0, 0, 0});
    return true;
}

void KeptLayer::End() {
    FlushSpriteBatch();
    al_set_target_bitmap(screen);
    painted = true;
}

void KeptLayer::Show() const {
    RestoreScreenProjection();
    SetBlendMode(BlendMode::Normal);
    UseShader(ShaderSet.mixed);  // faster than the usual one, which tests the opacity of each pixel
    BatchBitmapQuadTinted(bitmap, PaletteWhite, 0, 0, 0, float(DisplaySize.width), float(DisplaySize.height));
    FlushBatchAndSetTexture(nullptr);
    UseShader(nullptr);
}
