/*
 * Lays out the technologies of one branch as rows of chains over columns of levels. The
 * constructor hands each one that belongs to Place, which first places a prerequisite and then
 * puts the technology and a chain of its successors into one row. The row table, the cells and the
 * list of placed technologies are filled together there, and Find on the cells also tells what is
 * already placed. Indents come last, when the columns of all prerequisites are known.
 */
#include "hud/economy/research_layout.h"

#include <algorithm>

#include "rules/technologies/registry.h"
#include "state/player.h"
#include "state/technology.h"

ResearchTree::ResearchTree(const Technology* branch, int player, int columns)
    : m_branch(branch), m_player(player), m_columns(std::max(columns, 1)) {
    for (Technology* technology : ::Technologies.all)
        if (Belongs(*technology) && !Find(technology)) Place(*technology);
    for (auto& entry : m_cells)
        entry.second.indented = std::ranges::any_of(entry.first->prerequisites, [&](const TechnologyLink& link) {
            return Find(link.technology) && Find(link.technology)->column == entry.second.column;
        });
}

const ResearchTree::Cell* ResearchTree::Find(const Technology* technology) const {
    const auto found = m_cells.find(technology);
    return found == m_cells.end() ? nullptr : &found->second;
}

bool ResearchTree::Belongs(const Technology& technology) const {
    return technology.points > 0 && !IsDisabledFor(technology, m_player) &&
           std::ranges::count(technology.types, m_branch, &TechnologyLink::technology) > 0 && !IsRemoved(technology);
}

int ResearchTree::GetColumn(const Technology& technology) const {
    // Level 1 is column 0, and levels beyond the last column share it: with 5 columns, level 7
    // gives 4.
    return std::clamp(technology.techLevel - 1, 0, m_columns - 1);
}

std::vector<Technology*> ResearchTree::CollectChain(Technology& first) const {
    std::vector<Technology*> chain{&first};
    for (;;) {
        const Technology& last = *chain.back();
        const auto next = std::ranges::find_if(last.successors, [&](const TechnologyLink& link) {
            // Columns must strictly rise, so a chain never uses a cell twice and comes to an end.
            return Belongs(*link.technology) && !Find(link.technology) && GetColumn(*link.technology) > GetColumn(last);
        });
        if (next == last.successors.end()) return chain;
        chain.push_back(next->technology);
    }
}

// From the prerequisite's row down; Rows() when the chain needs a new one.
int ResearchTree::FindRow(const Cell& prerequisite, int firstColumn, int lastColumn) const {
    for (int row = prerequisite.row; row < Rows(); row++) {
        int firstUsed = m_columns, lastUsed = -1;
        for (int column = 0; column < m_columns; column++) {
            if (!m_rows[row][column]) continue;
            firstUsed = std::min(firstUsed, column);
            lastUsed = column;
        }
        // The prerequisite's own row can be continued only if nothing stands after it. With the
        // prerequisite in column 2, a chain for columns 3 to 4 goes into that row, or into a lower
        // one that is used only up to column 1 or from column 5 on.
        const bool continues = row == prerequisite.row && lastUsed == prerequisite.column;
        if (lastColumn < firstUsed || ((lastUsed < prerequisite.column || continues) && lastUsed < firstColumn))
            return row;
    }
    return Rows();
}

void ResearchTree::Place(Technology& technology) {
    const auto before = std::ranges::find_if(technology.prerequisites,
                                             [&](const TechnologyLink& link) { return Belongs(*link.technology); });
    const bool follows = before != technology.prerequisites.end();
    if (follows && !Find(before->technology)) Place(*before->technology);
    // Placing the prerequisite may have taken this technology along in its chain.
    if (Find(&technology)) return;

    const std::vector<Technology*> chain = CollectChain(technology);
    const int row =
        follows ? FindRow(*Find(before->technology), GetColumn(technology), GetColumn(*chain.back())) : Rows();
    if (row == Rows()) m_rows.emplace_back(m_columns);
    for (Technology* link : chain) {
        m_rows[row][GetColumn(*link)] = link;
        m_cells[link] = {GetColumn(*link), row};
        m_placed.push_back(link);
    }
}
