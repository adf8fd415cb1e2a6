#pragma once

struct BatchVertex;
struct ALLEGRO_BITMAP;

// Draws triangles so that the stronger of each part stays. Allegro knows no such blending and sets its own at each of
// its draws, so this one goes past it, with the shader that is current.
void DrawMaximum(const BatchVertex* vertices, const int* indices, int count, ALLEGRO_BITMAP* texture);
