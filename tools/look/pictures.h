#pragma once

#include <string>

#include "icons.h"

// Pictures that stand alone, each into its own file below the data folder.
void DrawBlasts(const std::string& data);
void DrawPlaces(const std::string& data);
void DrawPeople(const std::string& data, const Icons& icons, const Face& bold);
void DrawSlides(const std::string& root, const std::string& data);
void DrawOddments(const std::string& data, const Icons& icons, const Face& bold);
