#version 120
// The ground as "map" draws it, with slopes that catch the light.
#include "ground"
#include "slopes"
