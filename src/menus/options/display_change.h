#pragma once

#include <array>
#include <vector>

#include "graph/display.h"

// Width and height, as the setting ScreenSize holds them.
using DisplayMode = std::array<int, 2>;
constexpr DisplayMode DesktopMode{0, 0};

int CountMonitors();
// The desktop's entry, then the wide ones among the modes, each once and the largest first.
std::vector<DisplayMode> BuildDisplayModeList(std::vector<DisplayMode> modes);
std::vector<DisplayMode> ListMonitorModes(int monitor);

// What was laid out for a display of another size.
void FitToDisplaySize(Size2 old);
// Makes the display anew as the settings say, or in its old size when that fails; a loaded game goes on in it.
void RecreateDisplay();
// Also renames everything in a loaded game.
void ChangeLanguage(int index);
