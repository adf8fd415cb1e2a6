/*
 * Builds the missions of one player from the state of the map. RegionSurvey takes one region at a
 * time, weighs its owner, neighbours and intruders, and files at most one mission for it: defend,
 * guard, invade or attack. SeaStaging then works on the finished lists and pairs isolated missions
 * with a staging mission, which makes them reachable and raises their weight. It has to wait for
 * the whole survey, because its method depends on whether all attacks and invasions are isolated.
 * Missions out of reach stay with the survey and are only consulted.
 */
#include <map>

#include "ai/missions/planning.h"
#include "ai/missions/sides.h"
#include "ai/plans/tools.h"
#include "ai/strategy/plans_and_invasions.h"
#include "ai/strategy/strategy_record.h"
#include "ai/unit_roles.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/relations.h"
#include "state/world_state.h"

namespace {

// What multiplies a mission's weight.
constexpr float ForcedWeight = 10, SecondaryBorderWeight = 0.25f, HinterlandWeight = 0.1f, OverseasWeight = 0.05f,
                StagedWeight = 10;

// Gives every region that matters its mission.
class RegionSurvey {
  public:
    RegionSurvey(AIMissionSet& set, const AIStrategy& strategy)
        : m_set(set), m_strategy(strategy), m_intruders(set.TargetMask - GetSideMask(strategy.player)) {}

    void File(Region& region) {
        const int player = m_strategy.player;
        const bool forced = Holds(m_strategy.ForcedDefenceRegion, region.Index);
        const bool isTarget = (m_set.TargetMask | m_set.SecondaryMask).Has(region.Owner);
        // A forced region counts as ours even if somebody else owns it, so a region can be ours
        // and a target at once. The order of the branches below settles which mission it gets.
        const bool ours = forced || region.Owner == player;
        if (!ours && !isTarget) return;

        const Surroundings around = LookAround(region);
        const bool entered = bool(m_intruders & region.OccupationBitscale);
        const bool coastal = !region.CoastalWaterAreas.empty();
        const bool approved = IsRegionApproved(m_strategy, region.Index);
        // The first match wins. Intruders in a region of ours come before everything else, then
        // targets that are approved or already hold our units, then our borders and coasts. An
        // inland region of ours with quiet neighbours gets no mission.
        if (ours && entered)
            FileDefence(region, around, forced, true);
        else if (isTarget && (approved || region.HasUnitsOf(player)))
            FileOffence(region, around, approved, true);
        else if (ours && (around.hostile || around.secondary || coastal))
            FileDefence(region, around, forced, false);
        else if (isTarget)
            FileOffence(region, around, false, around.safeBase || coastal);
    }

    MissionList outOfReach;  // they only tell where the enemy's producers stand

  private:
    struct Surroundings {
        bool hostile = false;    // a neighbour belongs to an enemy, or has been entered by one
        bool secondary = false;  // or to one who matters less
        bool safeBase = false;   // or to the player, and is not threatened
    };

    Surroundings LookAround(const Region& region) const {
        Surroundings around;
        for (const RegionLink& link : region.Links) {
            const Region& next = *link.Region;
            const bool own = next.Owner == m_strategy.player;
            // A neighbour of our own that has been entered counts as hostile and no longer as a
            // safe base.
            const bool threatened = own && m_intruders & next.OccupationBitscale;
            around.hostile |= threatened || m_set.HostileMask.Has(next.Owner);
            around.secondary |= m_set.SecondaryMask.Has(next.Owner);
            around.safeBase |= own && !threatened;
        }
        return around;
    }

    void FileDefence(Region& region, const Surroundings& around, bool forced, bool entered) {
        auto mission = EvaluateRegionMission(m_set, m_strategy, region, forced || around.secondary || around.hostile);
        mission->Defensive = true;
        // Being entered isn't enough for a defence: while the peace timer runs, or if the enemy
        // has no main force here, the region is merely guarded.
        if (entered && !IsPeaceTimerActive() && !mission->EnemySide.MainForce().empty()) {
            mission->Kind = DefendMission;
            return m_set.DefendMissions.push_back(std::move(mission));
        }
        mission->Kind = GuardMission;
        // The factors exclude each other, and being forced goes first. A weight of 4 becomes 40 if
        // forced, stays 4 beside an enemy, and falls to 1 on a secondary border and to 0.4
        // elsewhere.
        mission->Weight *= forced             ? ForcedWeight
                           : around.hostile   ? 1
                           : around.secondary ? SecondaryBorderWeight
                                              : HinterlandWeight;
        m_set.GuardMissions.push_back(std::move(mission));
    }

    void FileOffence(Region& region, const Surroundings& around, bool approved, bool inReach) {
        const bool invades = approved && !IsPeaceTimerActive() && !MustKeepPeace(m_strategy.player, region.Owner);
        // A blocked owner is spared attack missions, but an invasion that has passed the tests
        // above goes ahead.
        if (!invades && m_strategy.BlockedInvasionBitscale.Has(region.Owner)) return;
        auto mission = EvaluateRegionMission(m_set, m_strategy, region, around.safeBase);
        mission->Kind = invades ? InvadeMission : AttackMission;
        // This lowers an attack to a twentieth. If it is paired with a staging mission later, the
        // factor of 10 there brings it back to half of its first weight.
        if (!invades && !mission->Reachable) mission->Weight *= OverseasWeight;
        (invades ? m_set.InvadeMissions : inReach ? m_set.AttackMissions : outOfReach).push_back(std::move(mission));
    }

    AIMissionSet& m_set;
    const AIStrategy& m_strategy;
    const PlayerSet m_intruders;  // partners may stand where they like
};

// Isolated lands whose owners can't build troops there are easy prey.
std::vector<AIRegionMission*> CollectAttackMissionsWithoutProducers(const AIMissionSet& set,
                                                                    const MissionList& outOfReach) {
    // An empty result means that the caller stages no attacks on this ground.
    if (GetGameDifficulty() <= EasyDifficulty || !AISupport.mainForceNeedsProducers) return {};
    RegionClusterCache blocks;
    BuildRegionClusters(blocks, -1);
    auto blockOf = [&](const AIRegionMission& mission) { return blocks.cluster[mission.Region->Index]; };

    std::vector<AIRegionMission*> all = ListMissions(set);
    std::map<int, bool> covered;
    // A land block counts as covered if it has a mission that isn't an isolated attack. Missions
    // out of reach are added after this loop, so they can name producers but don't cover a block.
    for (const AIRegionMission* mission : all)
        if (mission->Kind != AttackMission || !mission->Isolated) covered[blockOf(*mission)] = true;
    for (const auto& mission : outOfReach) all.push_back(mission.get());

    std::vector<AIRegionMission*> uncovered;
    for (const auto& attack : set.AttackMissions) {
        auto supplies = [&](const AIRegionMission* other) {
            return blockOf(*other) == blockOf(*attack) && other->EnemySide.ProducerCount > 0 &&
                   other->Region->IsOwned() && CanBuildOnTerritoryOf(other->Region->Owner, attack->Region->Owner);
        };
        // One answer serves the whole block: it is worked out for its first attack and reused for
        // the later ones. Blocks marked above are never examined.
        auto [block, isNew] = covered.try_emplace(blockOf(*attack));
        if (isNew) block->second = std::ranges::any_of(all, supplies);
        if (!block->second) uncovered.push_back(attack.get());
    }
    return uncovered;
}

void PairWithStagingMission(AIRegionMission& mission, AIRegionMission& staging) {
    // Also keeps the weight from being multiplied twice, as a mission can be offered here more
    // than once.
    if (mission.Reachable) return;
    mission.Reachable = true;
    mission.Weight *= StagedWeight;
    mission.StagingMission = &staging;
    mission.Opponent = staging.Region->Owner;
    // Adds main force and transit units as nearby ones, leaving out those that the receiving side
    // already lists as nearby or away.
    auto lend = [](const MissionSide& from, MissionSide& to) {
        for (const auto* units : {&from.MainForce(), &from.TransitUnits})
            for (Unit* unit : *units)
                if (!Holds(to.NearbyUnits, unit) && !Holds(to.AwayUnits, unit)) to.NearbyUnits.push_back(unit);
    };
    // The loans run in opposite directions: our units at the staging coast count for the mission
    // overseas, and the enemies there count against the coast.
    lend(staging.OwnSide, mission.OwnSide);
    lend(mission.EnemySide, staging.EnemySide);
}

// Links regions beyond the sea to the own coasts from which they are reached.
class SeaStaging {
  public:
    SeaStaging(AIMissionSet& set, AIStrategy& strategy) : m_set(set), m_strategy(strategy) {}

    void Run(const MissionList& outOfReach) {
        auto isIsolated = [](const auto& mission) { return mission->Isolated; };
        // The test for an empty set is needed because all_of is true of an empty list; without it,
        // having no missions would pass for having just isolated ones.
        const bool onlyOverseas = (!m_set.AttackMissions.empty() || !m_set.InvadeMissions.empty()) &&
                                  std::ranges::all_of(m_set.AttackMissions, isIsolated) &&
                                  std::ranges::all_of(m_set.InvadeMissions, isIsolated);
        for (const auto& invasion : m_set.InvadeMissions)
            if (invasion->Isolated) Stage(*invasion);
        if (onlyOverseas) return StageNearestOfEachLand();
        for (AIRegionMission* attack : CollectAttackMissionsWithoutProducers(m_set, outOfReach)) Stage(*attack);
    }

  private:
    struct Crossing {
        AIRegionMission* mission = nullptr;
        AIRegionMission* staging = nullptr;
        float distance = 0;
    };

    // Finds the staging mission and records the crossing under each land area of the region.
    // Returns null, and records nothing, if there is no staging mission or no land area.
    AIRegionMission* NoteCrossing(AIRegionMission& mission) {
        Crossing crossing{&mission};
        crossing.staging = FindStagingMission(m_set, mission, crossing.distance);
        if (!crossing.staging || mission.Region->LandAreas.empty()) return nullptr;
        for (int area : mission.Region->LandAreas) {
            // The first crossing to an area is inserted, later ones replace it only if shorter. Of
            // 0.3, 0.2 and 0.2 the second stays.
            Crossing& shortest = m_shortest.try_emplace(area, crossing).first->second;
            if (crossing.distance < shortest.distance) shortest = crossing;
        }
        return crossing.staging;
    }

    void Stage(AIRegionMission& mission) {
        if (AIRegionMission* staging = NoteCrossing(mission)) PairWithStagingMission(mission, *staging);
    }

    // Troops that have landed in numbers won't be called back.
    void ApproveBridgehead(AIRegionMission& attack) {
        const Region& region = *attack.Region;
        const size_t landed = attack.OwnSide.TransitUnits.size() + attack.OwnSide.MainForce().size();
        // Approval is requested last, so diplomacy isn't troubled unless enough troops have
        // landed, peace needn't be kept and the region isn't approved yet. With three cities it
        // takes three units, in transit or main force.
        attack.AttackApproved = landed >= region.Cities.size() && !MustKeepPeace(m_strategy.player, region.Owner) &&
                                !IsRegionApproved(m_strategy, region.Index) &&
                                m_strategy.diplomacy.RequestAttackApproval(region.Owner, ApproveMissions);
    }

    void StageNearestOfEachLand() {
        for (const auto& attack : m_set.AttackMissions) {
            // All attacks are noted before any is paired, since the shortest crossing to an area
            // is known only at the end. Invasions were noted earlier by Run and compete here too.
            NoteCrossing(*attack);
            ApproveBridgehead(*attack);
        }
        RegionFlags nextToLanding{};
        for (const auto& [area, crossing] : m_shortest) {
            // Does nothing for an invasion that Run has already staged, or for a region that was
            // paired under another of its areas.
            PairWithStagingMission(*crossing.mission, *crossing.staging);
            for (const RegionLink& link : crossing.mission->Region->Links) nextToLanding[link.Region->Index] = 1;
        }
        // Extends a landing to the attacks right beside it. The flags aren't updated here, so it
        // doesn't spread to their neighbours in turn.
        for (const auto& attack : m_set.AttackMissions)
            if (!attack->StagingMission && nextToLanding[attack->Region->Index]) Stage(*attack);
    }

    AIMissionSet& m_set;
    AIStrategy& m_strategy;
    std::map<int, Crossing> m_shortest;  // by land area
};

}  // namespace

void EnumerateRegionMissions(AIMissionSet& set, AIStrategy& strategy) {
    RegionSurvey survey(set, strategy);
    for (const auto& region : CurrentMap->Regions) survey.File(*region);
    // The survey must outlive this call, as it owns the missions out of reach. With transport
    // suspended, missions overseas keep the weight and reach that the survey gave them.
    if (!PlayerTable[strategy.player].AITransportSuspended) SeaStaging(set, strategy).Run(survey.outOfReach);
}
