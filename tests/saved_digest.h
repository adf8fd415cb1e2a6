#pragma once

// What a save gives back of the game that it was made of.

#include <cmath>
#include <vector>

#include "ai/strategy/definition.h"
#include "rules/units/values.h"
#include "state/units/unit.h"
#include "units/movement/motion.h"
#include "units/unit_place.h"
#include "world_digest.h"

class SavedDigest {
  public:
    SavedDigest() : m_digest(DigestAfterLoading()) { m_keepStrategy = PlayersWhere(KeepsStrategy); }

    // Empty when the loaded game is the same.
    std::string DescribeDifferences(const WorldDigest& loaded) const {
        constexpr double InText = 1e-3;  // what the text rounds
        auto differences = m_digest.ListDifferences(loaded, InText);
        std::erase_if(differences, [this](const auto& difference) {
            const auto [player, topic] = difference.first;
            return topic == WorldDigest::Plans && !m_keepStrategy.Has(player);
        });
        return WorldDigest::Describe(differences);
    }

  private:
    static Vec3 AsTextTellsIt(const Vec3& vector) {
        auto rounded = [](double value) { return float(std::round(value * 1e6) / 1e6); };
        return {rounded(vector.x), rounded(vector.y), rounded(vector.z)};
    }

    // One that a ban has spoilt gives way to another.
    static bool KeepsStrategy(int player) {
        const auto& strategy = PlayerTable[player].AIStrategy;
        return strategy && strategy->definition->IsPlayableBy(player);
    }

    // A load puts ships that stand on the shore into the water, and gives nobody more than the rules allow now.
    static WorldDigest DigestAfterLoading() {
        struct Kept {
            Unit* unit;
            GlobePoint place;
            float power, range;
        };
        std::vector<Kept> units;
        for (const UnitNode& node : referenceWorld->units) {
            Unit& unit = *node.unit;
            units.push_back({&unit, unit.Position, unit.power, unit.RangeLeft});
            unit.Position.SetFromVector(AsTextTellsIt(unit.Position.vector));  // perhaps into the next cell
            SnapToWater(unit);
            unit.power = std::min(unit.power, GetPowerForUnit(*unit.Type, unit));
            unit.RangeLeft = std::min(unit.RangeLeft, GetRangeForUnit(*unit.Type, unit));
        }
        const WorldDigest digest(*referenceWorld, WorldDigest::OfSave);
        for (const Kept& kept : units) {
            kept.unit->power = kept.power;
            kept.unit->RangeLeft = kept.range;
            if (kept.unit->Position.vector == kept.place.vector) continue;
            kept.unit->Position = kept.place;
            ResetPlaceCache(*kept.unit);
        }
        return digest;
    }

    const WorldDigest m_digest;
    PlayerSet m_keepStrategy;
};
