#pragma once

#include <algorithm>
#include <bitset>
#include <cmath>

// Marks on coarse cells of the map, so that what lies far from all marked places needn't be drawn.
class MapCells {
  public:
    // In map coordinates; x may lie beyond the date line. Cells beside the area are marked too.
    void Mark(float minX, float maxX, float minY, float maxY) {
        VisitCells(minX, maxX, minY, maxY, 1, [&](size_t cell) { marked.set(cell); });
    }
    bool Touch(float minX, float maxX, float minY, float maxY) const {
        bool found = false;
        VisitCells(minX, maxX, minY, maxY, 0, [&](size_t cell) { found |= marked.test(cell); });
        return found;
    }

  private:
    static constexpr int Columns = 64, Rows = 32;

    template <class Visit>
    static void VisitCells(float minX, float maxX, float minY, float maxY, int margin, Visit&& visit) {
        const int left = int(std::floor(minX * Columns)) - margin;
        const int right = std::min(int(std::floor(maxX * Columns)) + margin, left + Columns - 1);
        const int top = std::clamp(int(std::floor(minY * Rows)) - margin, 0, Rows - 1);
        const int bottom = std::clamp(int(std::floor(maxY * Rows)) + margin, 0, Rows - 1);
        for (int row = top; row <= bottom; row++)
            for (int column = left; column <= right; column++)
                visit(size_t(row * Columns + (column % Columns + Columns) % Columns));
    }

    std::bitset<size_t(Columns) * Rows> marked;
};
