#pragma once

#include "rules/modifiers/projected_property.h"
#include "state/world_state.h"

// The half of the tables that belongs to the calling thread's world. A tick reads thousands of values.
inline auto& ProjectedRow(auto& table, int player) {
    return table.rows[size_t(player + InHeadWorld() * ProjectedTable::Players)];
}
inline float ReadProjectedTableValue(const ProjectedTable& table, int player, int property) {
    return ProjectedRow(table, player)[size_t(property)];
}
inline void WriteProjectedTableValue(ProjectedTable& table, int player, int property, float value) {
    ProjectedRow(table, player)[size_t(property)] = value;
}
