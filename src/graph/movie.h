#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "graph/sprite.h"

// An animation. Its file ends in ".midx" and is text like the other definition files:
//
//     MOVIE
//     Level 0                              the frames in full size; they come first
//     Image "tank.png"                     holds the frames that follow, up to the next Image
//     Anchor 0.1                           frames that follow are drawn lower by this part of their height; starts as 0
//     Frame 0 0 256 192                    a frame: x, y, width, height in the image
//     Frames 30 8 0 192 256 192            30 frames in rows of 8, the first at 0 192, each 256 x 192
//     Level 128                            the same frames again, drawn for 128 pixels (and 64, 32): as many, and
//     Image "tank_small.png"               of the same shape
//     Frames 31 8 0 0 128 96
//     Overlay "dish.png" 0 0 64 64 120     turns above the frames, once in 120 ticks
//     [END]
//
// An image whose name has no folder lies beside the file. Levels and the overlay may be absent. A ".png" or other image
// in place of a ".midx" file is an animation of one frame.
struct Movie {
    std::string name;
    std::vector<AtlasSprite> frames;  // full size
    struct Level {
        int size;  // the frames' longer side in pixels
        std::vector<AtlasSprite> frames;
    };
    std::vector<Level> levels;  // pre-scaled, smallest first
    AtlasSprite overlay;        // turns above the frames; no image for none
    int overlayPeriod = 0;      // ticks of a turn
};

// The animation of the file, read on first use and kept. A missing file ends the program.
const Movie* GetMovie(const std::string& file);
// The frame at the pre-scaled level that suits the drawn width best; indexes beyond the last give the last one. Null
// for an empty movie.
const AtlasSprite* GetMovieFrameForSize(const Movie* movie, int frame, float drawnWidth);

// The table of animations is emptied when the data folder is read again.
void CreateMovieTable();
void FreeMovieTable();
