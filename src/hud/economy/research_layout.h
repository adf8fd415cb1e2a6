#pragma once

#include <map>
#include <vector>

struct Technology;

// Where the technologies of a branch stand in its tree: a column for each level, and in a row chains that lead to each
// other.
class ResearchTree {
  public:
    struct Cell {
        int column = 0, row = 0;
        bool indented = false;  // it needs something of its own column
    };

    // Without a player, -1, nothing is left out.
    ResearchTree(const Technology* branch, int player, int columns);

    int Columns() const { return m_columns; }
    int Rows() const { return int(m_rows.size()); }
    const std::vector<Technology*>& Technologies() const { return m_placed; }
    const Cell* Find(const Technology* technology) const;
    const Cell* At(int column, int row) const { return Find(m_rows[row][column]); }

  private:
    bool Belongs(const Technology& technology) const;
    int GetColumn(const Technology& technology) const;
    std::vector<Technology*> CollectChain(Technology& first) const;
    int FindRow(const Cell& prerequisite, int firstColumn, int lastColumn) const;
    void Place(Technology& technology);

    const Technology* m_branch;
    int m_player, m_columns;
    std::vector<std::vector<Technology*>> m_rows;
    std::vector<Technology*> m_placed;
    std::map<const Technology*, Cell> m_cells;
};
