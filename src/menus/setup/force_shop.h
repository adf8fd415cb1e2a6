#pragma once

#include <vector>

#include "session/distribution.h"

// The selected side's purchases while they are edited: what may be bought, and for how much. Prices are as shown.
class ForceShop {
  public:
    ForceShop(const GameParameters& setup, float budget);

    DistributionLists lists;
    int Side() const { return m_side; }
    float PointsLeft() const;

    // The next ones need the side's research as the purchases make it.
    void Suppose(ScratchResearch& research) const;
    std::vector<UnitType*> UnitsOnOffer() const;
    std::vector<MissileType*> MissilesOnOffer() const;
    int PriceOf(const UnitType& type) const;
    int PriceOf(const MissileType& type) const;
    int PriceOf(const Technology& technology) const;

    // With what is missing before it. False, and nothing is bought, when all that is too dear or can't be had.
    bool BuyTechnology(Technology& technology);
    // With whatever needs it.
    void SellTechnology(const Technology& technology);

  private:
    const GameParameters& m_setup;
    int m_side;
    float m_budget;
};
