#pragma once

// Without the headers of X11, which take names such as Region and None for themselves.
#define ALLEGRO_EXCLUDE_GLX
#include <allegro5/allegro.h>
#include <allegro5/allegro_opengl.h>
