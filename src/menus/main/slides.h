#pragma once

#include "core/color.h"

// The pictures behind the menus. Time spent playing unlocks the later ones.

void LoadMenuSlides();  // and chooses one
// Covers the screen. Gives the width of the slide's glass at the right, on which the menu's buttons stand.
float DrawSlideBackdrop(const Color& tint = {});
void AdvanceSlideProgress();  // in every frame of a game

// Over the background of the statistics chart.
void DrawChartGridPattern();
