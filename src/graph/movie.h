#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "graph/sprite.h"

// Animations. The file ends in ".midx" and is text, read like the other definition files:
//
//     MOVIE
//     Atlas "tank.png" 512       the image beside it that holds the frames, and their drawn size (1 = full size)
//     ...
//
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
