#pragma once

#include <string>
#include <vector>

// The coasts of the Earth as closed rings. Points are map coordinates: u from 0 to 1 eastwards, v from 0 to 1
// southwards. A ring that crosses the date line runs beyond 0 or 1 and stands in the list once more on the other side.
struct Outlines {
    struct Point {
        double u, v;
    };
    std::vector<std::vector<Point>> rings;
};
Outlines ReadOutlines(const std::string& topology);

// How much of each pixel is land, at one width of the whole map.
class Coverage {
  public:
    Coverage(const Outlines& outlines, int width);
    // A row of shares from 0 to 1, from column `first` on; columns wrap.
    void FillRow(int y, int first, int count, float* shares) const;

  private:
    static constexpr int Lines = 4;  // lines looked at in each row of pixels
    int m_width;
    std::vector<std::vector<float>> m_crossings;  // where each line meets the outlines, from west to east
};
