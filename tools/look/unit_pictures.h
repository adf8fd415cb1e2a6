#pragma once

#include <string>

#include "icons.h"

// Draws the pictures and map symbols of everything in the starter list.
void DrawUnitPictures(const std::string& list, const std::string& data, const Icons& icons);
