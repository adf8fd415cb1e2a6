#pragma once

struct Region;
struct Unit;

// Lays out the panels that describe a unit, a city or a weapon. A panel is a function that adds its rows, and it runs
// twice: to measure, and once the caller has placed and framed it, to draw.
//
//     InfoPanelBuilder panel = SetUpUnitInfoPanel(unit, 2, 1, leastWidth);
//     BuildUnitInfoPanel(panel);  // now panel.width and panel.height are known
//     panel.BeginDrawing(x, y, z, alpha);
//     BuildUnitInfoPanel(panel);
struct InfoPanelBuilder {
    float scale = 1;      // of sprites and gaps
    float textScale = 1;  // of texts of the size `sizeIndex`
    int sizeIndex = 2;
    float alpha = 1;
    float width = 0;  // grows while measuring
    float height = 0;
    float contentHeight = 0;  // of a list that scrolls, else 0
    Unit* unit = nullptr;
    Region* region = nullptr;  // of a city
    bool drawPass = false;
    bool detail = false;  // the local player knows all about the unit
    bool compact = false;

    float x = 0;  // the left edge
    float y = 0;  // the top of the next row
    float z = 0;
    float cursorX = 0;  // from the left edge

    int weaponCount = 0, radarCount = 0, storedCount = 0;

    void BeginDrawing(float left, float top, float depth = 0, float opacity = 1) {
        drawPass = true;
        x = left;
        y = top;
        z = depth;
        alpha = opacity;
    }
};

// Texts are as high as those of the size `startIndex` times the magnification. The unit may be null.
InfoPanelBuilder SetUpUnitInfoPanel(Unit* unit, int startIndex, float magnification, float width);

// What opens over a nameplate on the map. Each gives the height.
float BuildUnitInfoPanel(InfoPanelBuilder& panel);
float BuildCityInfoPanel(InfoPanelBuilder& panel, bool compact);
