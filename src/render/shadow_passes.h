#pragma once

#include "core/geometry/transform.h"

struct WorldFrame;

// Three pictures that the shaders of the ground read: the shadows, seen from the light, and two masks, seen from above:
// scorched and lit ground in the first, pollution in the second. One without anything in it costs nothing.

void DrawMasksAndShadows(WorldFrame& frame);  // before the ground
// Gives them to the current shader, with their transforms.
void BindMasksAndShadows();
bool AreShadowsDrawn();
int GetShadowVersion();  // another for each picture of shadows; -1 without one
bool AreMasksDrawn();
void ForgetMasksAndShadows();

// Left-handed: z grows away from the eye.
Mat4 MakeLookAtTransform(const Vec3& eye, const Vec3& target, const Vec3& up);
