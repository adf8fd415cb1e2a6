#pragma once

// Smooth random relief in space, so that it doesn't stretch towards the poles. Has a mean of 0 and a standard
// deviation of 1; features are about one unit apart. The same seed gives the same noise everywhere.
float GradientNoise(float x, float y, float z, unsigned seed);
// Random values at whole numbers, blended between; from -1 to 1.
float ValueNoise(float x, float y, float z, unsigned seed);
