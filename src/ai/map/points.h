#pragma once

#include <cstdint>
#include <map>
#include <span>
#include <vector>

#include "core/geometry/globe.h"
#include "rules/placement_categories.h"

struct AIPoint;

// The places where computer players put, defend, attack from and land their forces. Each is filed under two sides and
// a category. The sides are regions in the map's own table, and players in the table that a game works with.

constexpr int AISideCount = 255;
constexpr int NoAISide = 255;

struct AIListId {
    int first, second, category;
    auto operator<=>(const AIListId&) const = default;
};

// A point's identity in files, plans and links: its list, and its place there.
using AIPointKey = uint64_t;
constexpr AIPointKey MakeAIPointKey(AIListId list, size_t serial) {
    return AIPointKey(serial & 0xFFFF) << 40 | AIPointKey(list.first) << 24 | AIPointKey(list.second) << 8 |
           AIPointKey(list.category);
}
constexpr AIListId GetAIListOfKey(AIPointKey key) {
    return {int(key >> 24 & 0xFFFF), int(key >> 8 & 0xFFFF), int(key & 0xFF)};
}

// Old files packed a key into 32 bits, with sides of four bits at first and of eight in the later form.
AIPointKey ConvertOldAIPointKey(uint32_t key, bool formB);

// Also a node of a list of weighted candidates.
struct AIPointLink {
    AIPoint* Target = nullptr;  // never null in a point's links
    float Weight = 0;
    int32_t Category = PlacementNotSet;
    uint16_t Side = NoAISide;
};

struct AIPoint {
    AIPointKey Key = 0;
    float X = 0, Y = 0;
    Vec3 Normal{0, 0, 1};           // of an orbit's plane
    float Score = 0;                // draws are in proportion to it; with those of the points that it stands in for
    float OwnScore = 0;             // as the map has it
    int32_t ReachDistance = 0;      // range units: offered for tasks that reach at least so far
    uint16_t Side1 = 0, Side2 = 0;  // the regions, also once the point is filed under players
    bool IsCopy = false;            // it stands in the border defence table
    bool IsLinkTarget = false;
    AIPoint* StandIn = nullptr;      // itself when it stands in a player's list, or another at the same place
    std::vector<AIPointLink> Links;  // to points of the map, which may stand in no player's list

    GlobePoint Position() const { return {X, Y}; }
    AIPoint* InPlayersLists() const { return StandIn ? StandIn->StandIn : nullptr; }
    int Category() const { return GetAIListOfKey(Key).category; }
};

using AIPointList = std::vector<AIPoint*>;

// Owns the points that were made in it, and lists any. One that is taken out of its list stays valid.
class AIPointTable {
  public:
    AIPointTable() = default;
    AIPointTable(AIPointTable&&) = default;
    AIPointTable& operator=(AIPointTable&&) = default;

    // Empty for sides and categories that don't exist.
    std::span<AIPoint* const> List(int first, int second, int category) const;
    AIPoint* Find(AIPointKey key) const;

    // In the order of first side, second side and category.
    std::map<AIListId, AIPointList>& Lists() { return m_lists; }
    const std::map<AIListId, AIPointList>& Lists() const { return m_lists; }
    AIPoint& Append(AIListId list, const AIPoint& point);
    // Gives every point the key of its list and place.
    void Renumber();

  private:
    static constexpr size_t BlockLength = 1024;

    std::vector<std::vector<AIPoint>> m_blocks;  // none ever grows beyond its length, so that points stay in place
    std::map<AIListId, AIPointList> m_lists;
};

// By players; regions without an owner stand under NoOwner. The lists of those who win or lose land are made anew: read
// them inside the AI gate, and keep no point beyond it but in a plan, whose references are reset then.
extern AIPointTable AIPlayerPointTable;
// The border defence points by the region they lie in and the region they face.
extern AIPointTable AIBorderDefenceCopyTable;
// By regions, as the map brings it.
extern AIPointTable AIRegionPointTable;

void ClearAIPointTables();
AIPoint* FindAIPointByKey(AIPointKey key);
AIPoint* FindBorderDefenceCopyByKey(AIPointKey key);
