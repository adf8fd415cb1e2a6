#pragma once

#include <array>

#include "core/geometry/transform.h"

struct WorldFrame;

// Three pictures that the shaders of the ground read: the shadows, seen from the light, and two masks, seen from above:
// scorched and lit ground in the first, pollution in the second. One without anything in it costs nothing.

void DrawMasksAndShadows(WorldFrame& frame);  // before the ground
// Gives them to the current shader, with their transforms.
void BindMasksAndShadows();
bool AreShadowsDrawn();
bool AreMasksDrawn();
std::array<int, 3> GetMaskAndShadowVersions();  // another for each new picture; -1 without one
void ForgetMasksAndShadows();

// Left-handed: z grows away from the eye.
Mat4 MakeLookAtTransform(const Vec3& eye, const Vec3& target, const Vec3& up);
