#version 120
#include "map_place"
#include "border_strip"
