#pragma once

#include <vector>

#include "state/game_parameters.h"

// Before a game every side spends points on units, missiles and technologies.

// Of one piece, whatever has been researched.
float GetDistributionCost(const UnitType& type);
float GetDistributionCost(const MissileType& type);
// Of the research that is not granted: the price that is shown. What is charged is less by the granted amount.
float GetOutstandingCost(const Technology& technology, int side, const TechnologyLinkList& granted);
float GetDistributionCost(const Technology& technology, int side, const TechnologyLinkList& granted);
// What the lists cost a side. Technologies among `granted` are paid out instead.
float ComputeDistributionCost(const DistributionLists& lists, int side, const TechnologyLinkList& granted = {});
float WorkingDistributionCost(const GameParameters& setup);
// Points are shown twice as large as they are kept.
int ShownPoints(float points);

// The next two need a world.
// Removes what can't be bought: what the set-up bans, whatever lacks its research, and what is beyond its number.
void ValidateDistributionLists(DistributionLists& lists, const GameParameters& setup);
// Validates, then drops entries until the set-up's points are enough.
void FitSideDistribution(const GameParameters& setup, int side, DistributionLists& lists);

DistributionLists GetMapDefaultLists();  // empty without a map
bool IsGrantedAtTechLevel(const Technology& technology, int level);
bool IsMissileBanned(const GameRules& rules, const MissileType& type);
// The value of the technology's first entry, 0 without one.
float FindTechnologyAmount(const TechnologyLinkList& list, const Technology* technology);

// Lets set-up screens ask "what if": a player's research may be marked freely and is as before at the end of the scope.
// Meanwhile he is the local player.
class ScratchResearch {
  public:
    explicit ScratchResearch(int player);
    ~ScratchResearch();
    ScratchResearch(const ScratchResearch&) = delete;
    ScratchResearch& operator=(const ScratchResearch&) = delete;

    void Set(Technology& technology, float progress) const;
    void MarkResearched(Technology& technology) const { Set(technology, technology.points); }
    void MarkResearched(const TechnologyLinkList& list) const;
    void Ban(const TechnologyLinkList& list);
    // The values of unit and missile types follow the marks, and follow again when the marks go.
    void Project();

  private:
    int m_player, m_localPlayer;
    std::vector<Technology*> m_banned;
    std::vector<float> m_before;
    bool m_projected = false;
};
