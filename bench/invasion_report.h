/*
 * Prints to the standard output how the invasions of the computer players fare. Look compares the
 * given-up invasions of each strategy with those it remembers and tells the new ones, so it needs
 * one object that lives through the match. TellPlans keeps nothing and can be called at any
 * moment: it lists the running invasions, and for each attack that isn't one yet the obstacle in
 * its way. Both only read the strategies, and both describe a mission with the same line.
 */
#pragma once

#include <algorithm>
#include <cstdio>
#include <map>
#include <string>

#include "ai/missions/invasion.h"
#include "ai/missions/priority.h"
#include "ai/plans/tools.h"
#include "ai/strategy/definition.h"
#include "ai/strategy/strategy_record.h"
#include "ai/unit_roles.h"
#include "state/map/map_struct.h"
#include "state/relations.h"
#include "state/world_state.h"

// Tells why computer players give their invasions up, and what they wait for before they begin one.
class InvasionReport {
  public:
    // After every frame.
    void Look() {
        for (int player = 0; player < PlayerCount; player++) {
            const AIStrategy* strategy = PlayerTable[player].Active ? GetStrategy(player) : nullptr;
            if (!strategy) continue;
            // The remembered value is replaced and compared in one step, so an entry is told once,
            // and again only when its value changes. A region not seen before starts from 0.
            for (const auto& [region, until] : strategy->givenUpInvasions)
                if (std::exchange(m_givenUp[{player, region}], until) != until) TellEnd(*strategy, region);
        }
    }

    static void TellPlans() {
        for (int player = 0; player < PlayerCount; player++)
            if (const AIStrategy* strategy = PlayerTable[player].Active ? GetStrategy(player) : nullptr)
                TellPlans(*strategy);
    }

  private:
    // Gives for example "5+2 there, 3 coming, 1 near", where 5 is the main force and 2 are in
    // transit.
    static std::string Count(const MissionSide& side) {
        return std::to_string(side.MainForce().size()) + "+" + std::to_string(side.TransitUnits.size()) + " there, " +
               std::to_string(side.AwayUnits.size()) + " coming, " + std::to_string(side.NearbyUnits.size()) + " near";
    }

    static std::string Describe(const AIRegionMission& mission) {
        // Longer text is cut off at the end of the buffer, not written past it. The shares are
        // added one by one to the string, so their number doesn't matter here.
        char text[400];
        std::snprintf(text, sizeof text, "%s%s (%s, %d cities): own %s; enemy %s; ratio %.2f, shares",
                      mission.Region->Name.c_str(), mission.Isolated ? " over the sea" : "",
                      mission.Region->IsOwned() ? PlayerTable[mission.Region->Owner].Id.c_str() : "nobody",
                      static_cast<int>(mission.Region->Cities.size()), Count(mission.OwnSide).c_str(),
                      Count(mission.EnemySide).c_str(), mission.KeepRatio);
        std::string line = text;
        for (float share : mission.OwnShare) {
            std::snprintf(text, sizeof text, " %.1f", share);
            line += text;
        }
        return line;
    }

    static void TellEnd(const AIStrategy& strategy, int region) {
        // Prints only if the region's mission is still among the invasions when Look comes by;
        // otherwise nothing is told.
        for (const auto& invasion : strategy.GetMissionSet().InvadeMissions)
            if (invasion->Region->Index == region)
                std::printf("%7lld %s gives up %s\n", static_cast<long long>(referenceWorld->tick),
                            PlayerTable[strategy.player].Id.c_str(), Describe(*invasion).c_str());
    }

    // Gives the first obstacle that applies, so the order of the tests decides what is told: an
    // attack under a cease-fire with too few units counts as "cease-fire". The last answer is what
    // remains when no test here has caught anything.
    static std::string Obstacle(const AIRegionMission& mission, const AIStrategy& strategy) {
        const int player = strategy.player, owner = mission.Region->Owner;
        const AISupportRow& row = strategy.definition->InvasionSupport.Row(MainForce, mission.Isolated);
        if (MustKeepPeace(player, owner)) return "cease-fire";
        if (strategy.givenUpInvasions.contains(mission.Region->Index)) return "given up";
        if (!strategy.GetMissionSet().HostileMask.Has(owner)) return "not hostile";
        // At least one unit for each city is asked for: 2 units against a region of 3 cities are
        // too few.
        if (CountSideUnitsInRegion(mission, mission.OwnSide) < std::ssize(mission.Region->Cities)) return "too few";
        if (mission.OwnShare[MainForce] < row.limits.CriticalThreshold) return "share too small";
        if (GetAttackNeed(mission, MainForce) <= NeedSlack)
            return "need " + std::to_string(GetAttackNeed(mission, MainForce));
        return "support, deterrence or approval";
    }

    static void TellPlans(const AIStrategy& strategy) {
        const AIMissionSet& set = strategy.GetMissionSet();
        std::printf("    %s: %s, %zu defended, hostile %x, target %x, lacking %x\n",
                    PlayerTable[strategy.player].Id.c_str(), strategy.job.invasionGo ? "may invade" : "won't invade",
                    set.DefendMissions.size(), set.HostileMask.bits, set.TargetMask.bits,
                    strategy.PrioritizeDefenceBuildBitscale);
        for (const auto& invasion : set.InvadeMissions) std::printf("      invades %s\n", Describe(*invasion).c_str());
        // Attacks out of reach are only counted, by the first five letters of their obstacle. That
        // drops the figure after "need ", so all of those fall together, while the other obstacles
        // still differ: "too f", "not h", "share".
        std::map<std::string, int> others;
        for (const auto& attack : set.AttackMissions) {
            const std::string obstacle = Obstacle(*attack, strategy);
            if (attack->Reachable)
                std::printf("      %s: %s\n", obstacle.c_str(), Describe(*attack).c_str());
            else
                others[obstacle.substr(0, 5)]++;
        }
        for (const auto& [obstacle, count] : others)
            std::printf("      out of reach, %s: %d\n", obstacle.c_str(), count);
    }

    std::map<std::pair<int, int>, int64_t> m_givenUp;  // by player and region
};
