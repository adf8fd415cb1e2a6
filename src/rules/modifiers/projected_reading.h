/*
 * Reads and writes single values of a ProjectedTable in the rows of the calling thread's world.
 * Callers must check the player first, as nothing here does.
 */
#pragma once

#include "rules/modifiers/projected_property.h"
#include "state/world_state.h"

// A tick reads thousands of values.
inline auto& ProjectedRow(auto& table, int player) { return table.rows[CurrentWorldHalf()][size_t(player)]; }
inline float ReadProjectedTableValue(const ProjectedTable& table, int player, int property) {
    return ProjectedRow(table, player)[size_t(property)];
}
inline void WriteProjectedTableValue(ProjectedTable& table, int player, int property, float value) {
    ProjectedRow(table, player)[size_t(property)] = value;
}
