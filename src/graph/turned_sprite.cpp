/*
 * Draws a sprite as a turned quad of two triangles in a batch mesh, and draws nothing for a null
 * sprite or one whose image yields no bitmap.
 */
#include "graph/turned_sprite.h"

#include "graph/batch_mesh.h"
#include "graph/drawing_events.h"
#include "graph/lazy_image.h"

void BatchTurnedSprite(const AtlasSprite* sprite, float x, float y, float width, float height, float turn,
                       const Color& color, float z) {
    ALLEGRO_BITMAP* bitmap = sprite && sprite->image ? GetLazyImageBitmap(sprite->image) : nullptr;
    if (!bitmap) return;
    Drawn.picture(*sprite, x, y, width, height, color);
    SpriteQuadVertex corners[4];
    MakeSpriteQuad(sprite, x, y, 0, width, height, turn, color, corners);
    BatchMesh mesh(4, 6, bitmap);
    int index[4];
    for (int i = 0; i < 4; i++) index[i] = mesh.Add(corners[i].x, corners[i].y, z, color, corners[i].u, corners[i].v);
    // Quad takes the corners as 0, 1, 3, 2, so the last two from MakeSpriteQuad change places.
    mesh.Quad(index[0], index[1], index[3], index[2]);
}
