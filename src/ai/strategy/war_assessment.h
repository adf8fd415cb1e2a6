#pragma once

#include <cstdint>
#include <vector>

struct AIMissionSet;
struct AIRegionMission;

// How a computer player sees another player.
struct WarAssessment {
    int32_t player = -1, opponent = -1;
    bool engaged = false;  // its missions involve the opponent
    int32_t losingAttacks = 0;
    float defenceSum = 0;
    int32_t winningDefences = 0;
    std::vector<int32_t> lostRegions;  // that the player can't keep
    const AIRegionMission* keyMission = nullptr;
    int32_t keyRegion = -1;  // the target of that mission
    int32_t lostOwn = 0, lostTheirs = 0;
    float ownForce = 0, enemyForce = 0;
    float advantage = 0.5f;  // the share in the forces of both sides' missions; -1 when not engaged
    float balance = 0.5f;    // the share in both sides' nuclear strength
    int32_t warTrend = 0;    // as AssessTrend gives it, 0 in peace
    float forceRatio = -1;   // -1 until asked for
    bool intruders = false;  // units of the opponent stand in the player's territory
    bool contested = false;
    // What follows from it
    bool stopWar = false;
    bool globalAttack = false;
    bool pressOn = false;
    bool openFront = false;

    float GetForceRatio();  // the player's share of both sides' strength, with their allies
    float GetAdvantage();
    bool IsRegionLost(int region) const;
    bool Claims() const { return pressOn || openFront; }
};

// What the missions, the course of the war and the forces say about it.
void JudgeFronts(WarAssessment& assessment, const AIMissionSet& set, bool atWar);
// False while the player's strategy is busy with its plans.
bool AssessWar(WarAssessment& assessment, int player, int opponent, bool withIntruders, bool lookAtThirdParties);
