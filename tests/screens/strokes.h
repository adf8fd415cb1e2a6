#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <string>
#include <utility>

// Adds records of numbers up, in whatever order they come, and so roughly that a last digit changes nothing.
class RoughSum {
  public:
    void Add(const void* record, size_t size);
    uint32_t Get() const;

  private:
    std::array<double, 48> m_totals{}, m_sizes{};
};

// All that the graphics card is told to draw in a frame, also what is neither text nor a picture of the skin: triangles
// with their places, colours and transformations, and what their shaders are set to. Nobody need look at pixels.
struct Strokes {
    struct Stroke {
        size_t corners = 0, placed = 0;
        double across = 0, down = 0;  // of those that stand in pixels
        std::map<std::pair<uint32_t, int>, RoughSum>
            transformed;   // these, by their transformations and parts of the screen
        uint32_t sum = 0;  // of all others, and of settings
    };
    std::map<std::string, Stroke> ofShaders;

    // "CORNERS@ACROSS/DOWN#SUM" for each shader.
    std::map<std::string, std::string> Describe() const;

    static Strokes now;  // while a frame is drawn
};
