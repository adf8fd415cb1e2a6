#pragma once

struct ALLEGRO_BITMAP;
struct Technology;

// One picture with all icons of technologies, for the research tree.
void BuildTechnologyIconAtlas();
void FreeTechnologyIconAtlas();

// The small icon when it is sharp enough at that size, else the image; null without one.
ALLEGRO_BITMAP* GetIconBitmap(Technology& technology, float size);
