/*
 * Sorts items into Side * Side cells of the screen by their boxes, so that a search looks at a few
 * cells instead of at everything. An item is stored once in each cell its box touches, so a
 * visitor may meet it several times. Remove needs the box that the item was added with, and the
 * same display size.
 */
#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "graph/display.h"
#include "render/unit_view.h"

// Things by coarse cells of the screen, so that only neighbours are compared.
template <class Item, int Side>
class ScreenCells {
  public:
    void Clear() {
        for (std::vector<Item>& cell : cells) cell.clear();
    }
    // Calls visit(cell) for each cell under the box. False when the box lies beside the screen.
    template <class Visit>
    bool ForEachCell(const Box& box, Visit&& visit) {
        int left = Cell(box.x, DisplaySize.width), right = Cell(box.Right(), DisplaySize.width);
        int top = Cell(box.y, DisplaySize.height), bottom = Cell(box.Bottom(), DisplaySize.height);
        if (right < 0 || left >= Side || bottom < 0 || top >= Side) return false;
        for (int row = std::max(top, 0); row <= std::min(bottom, Side - 1); row++)
            for (int column = std::max(left, 0); column <= std::min(right, Side - 1); column++)
                visit(cells[size_t(row * Side + column)]);
        return true;
    }
    bool Add(const Box& box, const Item& item) {
        return ForEachCell(box, [&](std::vector<Item>& cell) { cell.push_back(item); });
    }
    void Remove(const Box& box, const Item& item) {
        ForEachCell(box, [&](std::vector<Item>& cell) { std::erase(cell, item); });
    }
    template <class Test>
    void RemoveIf(const Test& test) {
        for (std::vector<Item>& cell : cells) std::erase_if(cell, test);
    }

  private:
    static int Cell(float position, int size) {
        // Clamped before the cast, since a huge float does not fit an int; -1 and Side stand for
        // beside the screen. With 10 cells on 1000 pixels, 250 gives 2 and -5 gives -1.
        return int(std::clamp(std::floor(position * Side / float(std::max(1, size))), -1.0f, float(Side)));
    }
    std::array<std::vector<Item>, Side * Side> cells;
};
