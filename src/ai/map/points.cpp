/*
 * Keeps the points in fixed blocks and lists pointers to them by two sides and a category. Points
 * are appended first; Renumber then gives them the keys by which Find looks them up.
 */
#include "ai/map/points.h"

#include <algorithm>

AIPointTable AIPlayerPointTable, AIBorderDefenceCopyTable, AIRegionPointTable;

std::span<AIPoint* const> AIPointTable::List(int first, int second, int category) const {
    auto found = m_lists.find({first, second, category});
    if (found == m_lists.end()) return {};
    return found->second;
}

AIPoint* AIPointTable::Find(AIPointKey key) const {
    AIListId id = GetAIListOfKey(key);
    std::span<AIPoint* const> list = List(id.first, id.second, id.category);
    // Compares whole keys, so a point is found even if its place has shifted since the last
    // Renumber.
    auto found = std::ranges::find(list, key, &AIPoint::Key);
    return found == list.end() ? nullptr : *found;
}

AIPoint& AIPointTable::Append(AIListId list, const AIPoint& point) {
    if (m_blocks.empty() || m_blocks.back().size() == BlockLength) m_blocks.emplace_back().reserve(BlockLength);
    // The copy keeps the key of its source until Renumber is called.
    AIPoint& added = m_blocks.back().emplace_back(point);
    m_lists[list].push_back(&added);
    return added;
}

void AIPointTable::Renumber() {
    for (auto& [id, list] : m_lists)
        for (size_t i = 0; i < list.size(); i++) list[i]->Key = MakeAIPointKey(id, i);
}

void ClearAIPointTables() {
    AIPlayerPointTable = {};
    AIBorderDefenceCopyTable = {};
    AIRegionPointTable = {};
}

AIPoint* FindAIPointByKey(AIPointKey key) { return AIPlayerPointTable.Find(key); }
AIPoint* FindBorderDefenceCopyByKey(AIPointKey key) { return AIBorderDefenceCopyTable.Find(key); }

AIPointKey ConvertOldAIPointKey(uint32_t key, bool formB) {
    AIListId list{int(key >> 8 & 15), int(key >> 4 & 15), int(key & 15)};
    if (!formB) return MakeAIPointKey(list, key >> 12);
    // The top byte holds the upper halves of the sides: 0x12345678 gives category 8, sides 22 and
    // 39, and place 837.
    list.first |= int(key >> 28 & 15) << 4;
    list.second |= int(key >> 24 & 15) << 4;
    return MakeAIPointKey(list, key >> 12 & 0xFFF);
}
