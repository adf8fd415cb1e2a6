#pragma once

#include "canvas.h"

// The colours of the game's look: words are cold, figures are sand, red means war.
inline const Ink kText = Hex(0xBAD8E0), kHovered = Hex(0xDCFFFF), kCold = Hex(0xA0D1EB), kFrame = Hex(0x5A8A97);
inline const Ink kSand = Hex(0xC2B873), kTitle = Hex(0xFFFDEF), kDim = Hex(0x9CB3BC), kEdge = Hex(0x3D839F);
inline const Ink kInk = Hex(0x04080B), kDanger = Hex(0xFF4A3C), kWarning = Hex(0xFF9400), kGood = Hex(0x25FF45);
inline const Ink kSea = Hex(0x0A1218), kLand = Hex(0x162129), kCoast = Hex(0x2C4551);
inline const Ink kWhite = Hex(0xFFFFFF), kBlack = Hex(0x000000), kIcon = Hex(0xDDEBEF);
