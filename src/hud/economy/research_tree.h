#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "hud/hud_drawing.h"

struct MissileType;
struct Technology;

void PaintTechnology(Technology& technology, const Box& box, float alpha = 1);  // its picture

// The research screen. Gives what the mouse is over: a branch of the list, a technology or a level.
Technology* DrawResearchScreen(float x, float y, Technology* branch, int player, ScrolledList& scrolling,
                               bool& closeHovered);

// Before a game, technologies are bought: the trees show prices in place of times.
struct TechnologyShop {
    int64_t budget = 0;
    std::function<bool(const Technology&)> isForSale;  // none: all are
};

// The trees of all branches, one below the other; y moves below the last. Gives the technology under the mouse. The
// costs shown are those of ComputeTechnologyTotalCosts.
Technology* DrawStackedResearchTrees(float x, float& y, float width, int player, const TechnologyShop* shop = nullptr);

// The types that carry a missile, as a technology's card names them. Those that come with the technology `besides`
// itself are left out.
struct Launchers {
    std::string names;
    bool anyKnown = false;
};
Launchers ListLaunchers(const MissileType& missile, int player, const Technology* besides = nullptr);
