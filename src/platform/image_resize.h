#pragma once

#include <cstdint>

// Scales a picture of 8-bit red, green, blue and opacity with a Lanczos filter, in linear light and with colours
// weighed by their opacity. Rows follow each other without gaps. `multiplied` tells whether the colours are multiplied
// by their opacity, before and after.
void ResizeImage(const uint8_t* source, int sourceWidth, int sourceHeight, uint8_t* target, int targetWidth,
                 int targetHeight, bool multiplied);
