#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

// Water and land of a movement layer that is being made, a bit a cell. Both directions wrap around.
struct ConnectionGrid {
    // The width is a power of two, the height half of it.
    explicit ConnectionGrid(int columns);

    int Columns() const { return columns; }
    int Rows() const { return rows; }
    bool IsWater(int column, int row) const { return Word(column, row) >> (row & 63) & 1; }
    void SetWater(int column, int row, bool water) {
        uint64_t bit = uint64_t(1) << (row & 63);
        uint64_t& word = words[size_t(column) * wordsPerColumn + row / 64];
        word = water ? word | bit : word & ~bit;
    }
    // Cells that touch others of their kind only across a corner become the other kind: water first, then land.
    void Clean();

    // The rows of a column, 64 to a word; those beyond the last are clear.
    const uint64_t* Column(int column) const { return &words[size_t(column) * wordsPerColumn]; }
    int WordsPerColumn() const { return wordsPerColumn; }

  private:
    uint64_t Word(int column, int row) const { return words[size_t(column) * wordsPerColumn + row / 64]; }
    void FillCorners(bool water);

    int columns, rows, wordsPerColumn;
    std::vector<uint64_t> words;
};
