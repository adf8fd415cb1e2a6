/*
 * Decides whether a player's spies find something and carries out what they find. RunEspionage
 * draws targets and hands them to RollEspionageEvent, which rolls whether anything happens, picks
 * one possible action by weight and calls PerformEspionageAction. For everything but units in the
 * field, TellResult then books the find through ApplyEspionageResult for the spy and its partners
 * and sends each of them a message. What is learnt goes into SpyTech and SpyUnit, among others,
 * and later rolls read these to see what is still unknown.
 */
#include "players/economy/espionage_actions.h"

#include <algorithm>
#include <vector>

#include "core/random.h"
#include "core/threads/world_slot.h"
#include "net/senders.h"
#include "players/economy/economy.h"
#include "players/economy/research_effects.h"
#include "rules/espionage.h"
#include "rules/missiles/values.h"
#include "rules/technologies/research.h"
#include "rules/units/unit_type.h"
#include "rules/units/values.h"
#include "rules/weapons/weapon_config.h"
#include "seams/leaders.h"
#include "seams/scripts.h"
#include "state/lesson.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/relations.h"
#include "state/technology.h"
#include "state/units/unit.h"
#include "state/units/unit_class.h"
#include "state/world_state.h"

// How players spy on one another. All of it happens in the head world; messages carry the results to the others.

namespace {

// Numbers of the event log's texts.
enum EspionageEvent {
    ConstructionRevealedEvent = 2142,
    ProjectRevealedEvent = 2143,
    ReserveRevealedEvent = 2159,
    TechnologyRevealedEvent = 2164,
};

// Kinds of intelligence; how old a player's knowledge is counts for each.
enum IntelligenceKind { KnownTechnologies = 0, KnownReserve = 1, KnownResearch = 2, KnownConstruction = 3 };

// What an action renews, -1 for nothing of the kind.
constexpr int GetRenewedKind(int action) {
    switch (action) {
        case RevealConstruction:
            return KnownConstruction;
        case RevealProject:
            return KnownResearch;
        case StealTechnology:
        case RevealTechnology:
            return KnownTechnologies;
        case RevealUnitInReserve:
            return KnownReserve;
        default:
            return -1;
    }
}

// RollEspionageEvent reads the other bits of the mask by action number: action 2 is the bit of
// value 4.
constexpr uint8_t CounterEspionage = 64;  // a bit of SpyingTypeEnabledBitscale

bool HasType(const UnitTypeCountList& list, const UnitType* type, int32_t count) {
    return std::any_of(list.begin(), list.end(),
                       [&](const UnitTypeCountNode& node) { return node.type == type && node.count == count; });
}

bool Knows(const std::vector<TechnologyLink>& known, const Technology* technology) {
    return std::any_of(known.begin(), known.end(),
                       [&](const TechnologyLink& link) { return link.technology == technology; });
}

// ---- What there is to find out ----

// A unit that the spy has lost sight of, and that may have gone elsewhere.
bool IsHiddenFrom(const Unit& unit, int spy) {
    const VisibilityRecord& known = unit.Visibility[spy];
    if (known.vis != 0 || unit.Type->Slave) return false;
    // A ghost is enough for a unit that can't leave its place: with speed 0 and no time to
    // disassemble it, it isn't hidden. One that could have moved, by its speed or by being taken
    // down, is hidden again as soon as vis is 0. A satellite's speed doesn't count.
    bool mayHaveMoved = (unit.Type->Speed > 0 && unit.Type->UnitClass != SatelliteClass) ||
                        GetDisassembleTime(*unit.Type, unit.Owner) > 0;
    return !known.ghost || mayHaveMoved;
}

std::vector<Unit*> CollectHiddenUnits(int spy, int target) {
    std::vector<Unit*> hidden;
    for (const UnitNode& node : GetCurrentWorld()->units)
        if (node.unit->Owner == target && IsHiddenFrom(*node.unit, spy)) hidden.push_back(node.unit);
    return hidden;
}

// The spy must know of the technology, the target must have it and the spy must not. SpyTech can
// hold what the target is still researching, added after RevealProject, so the target's own state
// is asked too.
std::vector<Technology*> CollectStealable(int spy, int target) {
    std::vector<Technology*> found;
    for (const TechnologyLink& link : StateOf(spy).SpyTech[target])
        if (link.technology->points > 0 && IsTechnologyResearched(*link.technology, target) &&
            !IsTechnologyResearched(*link.technology, spy))
            found.push_back(link.technology);
    return found;
}

std::vector<Technology*> CollectUnknownTechnologies(int spy, int target) {
    std::vector<Technology*> found;
    for (Technology* technology : Technologies.all)
        if (technology->points > 0 && IsTechnologyResearched(*technology, target) &&
            !Knows(StateOf(spy).SpyTech[target], technology))
            found.push_back(technology);
    return found;
}

// Whether the reserve has changed since the spy saw it.
bool IsReserveUnknown(int spy, int target) {
    const PlayerWorldState& there = StateOf(target);
    const UnitTypeCountList& known = StateOf(spy).SpyUnit[target];
    UnitTypeCountList present = there.AvailableUnits;
    // Missiles are listed as their companion unit types, under the same cost condition as in
    // RefreshSpyUnitList. If the two differed, the reserve could seem changed right after it was
    // revealed.
    for (const MissileLoadEntry& entry : there.AvailableMissiles)
        if (GetProjectedValue(*entry.type, ProductionCostProperty, target) > 0)
            present.push_back({entry.type->CompanionUnitType, entry.Count});
    auto isMissingIn = [](const UnitTypeCountList& list) {
        return [&](const UnitTypeCountNode& node) { return node.count > 0 && !HasType(list, node.type, node.count); };
    };
    // Both directions are needed: a type that is new or has another count shows up in the first,
    // one that has gone altogether only in the second. Known 2 against present 3 of a type fails
    // the first, as HasType wants equal counts.
    if (std::any_of(present.begin(), present.end(), isMissingIn(known)) ||
        std::any_of(known.begin(), known.end(), isMissingIn(present)))
        return true;
    // An unchanged reserve is still unknown while the target has a unit whose existence the spy
    // hasn't learnt. RefreshSpyUnitList sets that flag for all of the target's units.
    const UnitList& units = GetCurrentWorld()->units;
    return std::any_of(units.begin(), units.end(), [&](const UnitNode& node) {
        return node.unit->Owner == target && !node.unit->Visibility[spy].know_exists;
    });
}

// ---- Actions ----

std::vector<int> IntelligencePartners(int spy, int target) {
    std::vector<int> partners;
    // The target is left out even when it shares intelligence with the spy, so it isn't told of
    // the action against it.
    for (int i = 0; i < PlayerCount; i++)
        if (i != spy && i != target && SharesIntelligenceWith(spy, i)) partners.push_back(i);
    return partners;
}

// The spy and its partners learn it, each by a message of its own.
void TellResult(int action, int spy, int target, UnitType* type, Technology* technology) {
    std::vector<int> receivers = IntelligencePartners(spy, target);
    receivers.insert(receivers.begin(), spy);
    for (int receiver : receivers) {
        ApplyEspionageResult(action, receiver, target, type, technology);
        Tell(Intelligence{receiver, target, static_cast<uint8_t>(action), type, technology});
    }
}

template <class T>
T* PickAny(const std::vector<T*>& candidates) {
    return candidates.empty() ? nullptr : candidates[RandomBelow(static_cast<int>(candidates.size()))];
}

bool IsArmed(const Unit& unit) {
    const UnitType& type = *unit.Type;
    if (type.AttackerInPlanner || type.HostingSlotCount > 0) return true;
    return std::any_of(type.WeaponConfigs.begin(), type.WeaponConfigs.end(), [&](const WeaponConfig& config) {
        return IsAvailableToPlayer(config, unit.Owner) && HasAvailableMissiles(config, unit.Owner);
    });
}

// Large units are found more easily, and armed ones are looked for.
Unit* PickUnitToReveal(const std::vector<Unit*>& hidden) {
    // A size of 0.04 gives a weight of 40, or 100 for a ship. The sums and the draw below must use
    // the same weights, or the draw wouldn't fit the list.
    auto weightOf = [](const Unit& unit) {
        float weight = std::round(GetSize(*unit.Type, unit.Owner) * 1000);
        bool atSea = IsShipClass(unit.Type->UnitClass);
        return static_cast<int>(atSea ? weight * 2.5f : weight);
    };
    int total = 0, armed = 0;
    for (const Unit* unit : hidden) {
        total += weightOf(*unit);
        if (IsArmed(*unit)) armed += weightOf(*unit);
    }
    // If anything hidden is armed, 70 of 100 draws look at armed units alone.
    bool armedOnly = armed > 0 && RandomBelow(100) >= 30;
    int left = RandomBelow(armedOnly ? armed : total);
    for (Unit* unit : hidden) {
        if (armedOnly && !IsArmed(*unit)) continue;
        // With weights of 40 and 100, draws from 0 to 39 pick the first unit and 40 to 139 the
        // second. If every weight is 0, none brings the draw below 0 and the last unit is taken.
        left -= weightOf(*unit);
        if (left < 0) return unit;
    }
    return hidden.empty() ? nullptr : hidden.back();
}

// Goes without TellResult, unlike the other actions: the mark on the unit serves the spy and its
// partners alike.
void RevealUnits(int spy, int target) {
    Unit* unit = PickUnitToReveal(CollectHiddenUnits(spy, target));
    if (!unit) return;
    unit->ForceRevealNextTurn.Add(spy);
    for (int partner : IntelligencePartners(spy, target)) unit->ForceRevealNextTurn.Add(partner);
}

void RevealFrontConstruction(int spy, int target) {
    const ConstructionQueue& queue = StateOf(target).Construction;
    if (queue.empty()) return;
    const ConstructionItem& item = queue.front();
    UnitType* type = item.unitType ? item.unitType : item.missileType->CompanionUnitType;
    SendEventNotifyType(spy, ConstructionRevealedEvent, type, target);
    TellResult(RevealConstruction, spy, target, type, nullptr);
}

void RevealResearch(int spy, int target) {
    const std::vector<Technology*>& queue = StateOf(target).CurrentResearch;
    if (queue.empty() || !queue.front()) return;
    // The front of the queue may be a distant goal, so what is revealed is the next step the
    // target still needs for it.
    Technology* technology = FindNextPrerequisite(*queue.front(), target);
    SendEventNotifyTech(spy, ProjectRevealedEvent, technology, target);
    TellResult(RevealProject, spy, target, nullptr, technology);
}

void StealResearch(int spy, int target) {
    const std::vector<Technology*> known = CollectStealable(spy, target);
    std::vector<Technology*> candidates = known;
    // Leaves the technologies that are their own next step, which the spy needs nothing else for.
    // The rest stay in known, as goals to which the wanted one may lead.
    std::erase_if(candidates,
                  [&](Technology* technology) { return FindNextPrerequisite(*technology, spy) != technology; });
    Technology* technology = PickAny(candidates);
    // The player is offered the next steps towards what he knows, which he needn't know of by themselves.
    Technology* wanted = StateOf(spy).SpecificTechToSpy;
    const bool leadsOn =
        wanted && IsTechnologyResearched(*wanted, target) &&
        std::ranges::any_of(known, [&](Technology* goal) { return FindNextPrerequisite(*goal, spy) == wanted; });
    // The wish wins in 75 of 100 draws; otherwise the random pick stays, which is null when no
    // candidate was left.
    if (leadsOn && RandomBelow(100) >= 25) technology = wanted;
    if (!technology) return;
    CompleteResearch(*technology, spy, true, true);
    TellResult(StealTechnology, spy, target, nullptr, technology);
}

void RevealOneTechnology(int spy, int target) {
    Technology* technology = PickAny(CollectUnknownTechnologies(spy, target));
    if (!technology) return;
    SendEventNotifyTech(spy, TechnologyRevealedEvent, technology, target);
    TellResult(RevealTechnology, spy, target, nullptr, technology);
}

// ---- Chances ----

constexpr double StrengthOfRate = 100;

// How much of its strength a player turns against spies; it falls with the losses of its cities.
double GetDefenceFactor(int target) {
    if (!CurrentMap || !CurrentMap->ProductionDegradesWithLosses) return StrengthOfRate;
    int64_t total = 0;
    for (const auto& city : CurrentMap->Cities)
        if (city->Owner == target) total += city->OriginalPopulation;
    // With 80 of 100 original people left, the factor is 80 instead of 100. Without original
    // people there is nothing to divide by, and the full strength holds.
    return total > 0 ? StrengthOfRate * GetPopulation(target) / total : StrengthOfRate;
}

void RefreshSpyUnitList(PlayerWorldState& state, int other) {
    WorldState& world = *GetCurrentWorld();
    const PlayerWorldState& there = world.players[other];
    UnitTypeCountList& known = state.SpyUnit[other];
    std::erase_if(known, [](const UnitTypeCountNode& node) { return node.count > 0; });
    known.insert(known.end(), there.AvailableUnits.begin(), there.AvailableUnits.end());
    for (const MissileLoadEntry& entry : there.AvailableMissiles)
        if (entry.Count > 0 && GetProjectedValue(*entry.type, ProductionCostProperty, other) > 0)
            known.push_back(MakeUnitTypeCount(entry.type->CompanionUnitType, entry.Count));
    for (const UnitNode& node : world.units)
        if (node.unit->Owner == other) node.unit->Visibility[state.playerIndex].know_exists = true;
}

void AddAvailableTechnology(PlayerWorldState& state, int fromPlayer, Technology* technology) {
    std::vector<TechnologyLink>& known = state.SpyTech[fromPlayer];
    // Returns before the event for a technology known already, so that scripts and the AI don't
    // hear of it again.
    if (std::any_of(known.begin(), known.end(),
                    [&](const TechnologyLink& link) { return link.technology == technology; }))
        return;
    known.push_back({technology, 1});
    if (!GetCurrentWorld()->isHead) return;
    PostTechnologyEvent(state.playerIndex, ScriptEventTechnologyAvailable, technology, fromPlayer);
    if (!PlayerTable[fromPlayer].AI && PlayerTable[state.playerIndex].AI)
        NoteTechnologySeen(state.playerIndex, technology);
}

}  // namespace

void RunEspionage(int spy, const ByPlayer<float>& espionageShares, int activePlayers) {
    if (IsTutorialRunning()) return;
    double strength = espionageShares[spy] * StrengthOfRate;
    // Not defending frees strength for spying: a share of 0.2 gives 20 with counter-espionage and
    // 27 without.
    if (!(StateOf(spy).SpyingTypeEnabledBitscale & CounterEspionage)) strength *= 1.35;

    std::vector<int> targets;
    int others = 0;
    for (int i = 0; i < PlayerCount; i++) {
        if (i == spy || !PlayerTable[i].Active) continue;
        // Counts active players the spy leaves alone as well, so the number of rolls doesn't
        // depend on how many targets it has: with five others and one target, that one is rolled
        // for five times.
        others++;
        if (StateOf(spy).SpyingOn.Has(i) && !IsPermanentAllyOf(spy, i)) targets.push_back(i);
    }
    if (targets.empty()) return;
    for (int round = 0; round < others; round++) {
        int target = targets[RandomBelow(static_cast<int>(targets.size()))];
        bool defends = StateOf(target).SpyingTypeEnabledBitscale & CounterEspionage;
        double defence = defends ? espionageShares[target] * GetDefenceFactor(target) : 0;
        // Nothing on either side would make the ratio 0 / 0.
        if (defence <= 0 && strength <= 0) continue;
        // Rises from 0 through 1 at equal strength up to 3: 10 against 20 gives 0.5, 20 against 10
        // gives 2, and a target without defence 3.
        double ratio = strength > defence ? 3 - 2 * defence / strength : strength / defence;
        RollEspionageEvent(spy, target, ratio, 0.5, activePlayers);
    }
}

void RollEspionageEvent(int spy, int target, double ratio, double factor, int activePlayers) {
    if (activePlayers < 2) return;
    const EspionageRules& rules = TheEspionageRules;
    // The ratio counts squared, so 3 gives nine times the chance of 1. The last factor makes up
    // for the fewer rounds in RunEspionage when fewer players are active; the test above keeps its
    // divisor from being 0.
    double chance = rules.EventProbability * factor * ratio * ratio * (PlayerCount - 1) / (activePlayers - 1);
    // The draw reaches 32766 * 3.846, about 126018, so chance is on that scale and a higher one
    // passes whatever is drawn. A chance of 0 never passes.
    if (chance <= RandomBelow(32767) * 3.846) return;

    std::array<bool, EspionageActionCount> eligible{};
    // Possible actions that the player has switched off are summed apart. With 60 switched on and
    // 40 off, the first draw is below 80, and 20 of those 80 end the event without a find.
    int sum = 0, blocked = 0;
    for (int action = 0; action < EspionageActionCount; action++) {
        if (!IsEspionageActionPossible(spy, target, action)) continue;
        eligible[action] = StateOf(spy).SpyingTypeEnabledBitscale >> action & 1;
        (eligible[action] ? sum : blocked) += rules.weight[action];
    }
    if (sum <= 0) return;
    // What could be found out but isn't looked for takes half its share of the chances.
    if (RandomBelow(sum + blocked / 2) < blocked / 2) return;

    int left = RandomBelow(sum);
    for (int action = 0; action < EspionageActionCount; action++) {
        if (!eligible[action]) continue;
        left -= rules.weight[action];
        if (left >= 0) continue;
        // A failed roll ends the event too; no other action is tried in its place.
        if (RandomBelow(100) < rules.success_rate[action]) PerformEspionageAction(spy, target, action);
        return;
    }
}

// Asks the same collectors as the actions do, so that an action with nothing to find gets no
// weight in the draw.
bool IsEspionageActionPossible(int spy, int target, int action) {
    switch (action) {
        case RevealUnit:
            return !CollectHiddenUnits(spy, target).empty();
        case RevealConstruction:
            return !StateOf(target).Construction.empty();
        case RevealProject:
            return !StateOf(target).CurrentResearch.empty() && StateOf(target).CurrentResearch.front();
        // Something known isn't always within reach: StealResearch may still end with nothing when
        // none of it is a next step for the spy.
        case StealTechnology:
            return !CollectStealable(spy, target).empty();
        case RevealUnitInReserve:
            return IsReserveUnknown(spy, target);
        case RevealTechnology:
            return !CollectUnknownTechnologies(spy, target).empty();
        default:
            return false;
    }
}

void PerformEspionageAction(int spy, int target, int action) {
    switch (action) {
        case RevealUnit:
            RevealUnits(spy, target);
            break;
        case RevealConstruction:
            RevealFrontConstruction(spy, target);
            break;
        case RevealProject:
            RevealResearch(spy, target);
            break;
        case StealTechnology:
            StealResearch(spy, target);
            break;
        case RevealUnitInReserve:
            SendEventNotifyType(spy, ReserveRevealedEvent, nullptr, target);
            TellResult(RevealUnitInReserve, spy, target, nullptr, nullptr);
            break;
        case RevealTechnology:
            RevealOneTechnology(spy, target);
            break;
    }
}

void ApplyEspionageResult(int action, int observer, int target, UnitType* type, Technology* technology) {
    PlayerWorldState& state = StateOf(observer);
    RaiseSpyPriority(StateOf(target), observer, GetRenewedKind(action));
    switch (action) {
        case RevealConstruction:
            state.LastKnownConstruction[target] = type;
            break;
        case RevealProject:
            // The project also enters the known technologies below. The target may not have it
            // yet, which CollectStealable checks before it can be stolen.
            state.LastKnownResearch[target] = technology;
            [[fallthrough]];
        case StealTechnology:
        case RevealTechnology:
            if (technology) AddAvailableTechnology(state, target, technology);
            break;
        case RevealUnitInReserve:
            RefreshSpyUnitList(state, target);
            break;
    }
}

void CopyIntelligence(int kind, int receiver, int target, int source) {
    if (kind < KnownTechnologies || kind > KnownConstruction) return;
    auto& ages = StateOf(target).SpyUpdateOnMeOrder;
    // The age goes along with the knowledge, so the receiver's is as old as its source's. Ages are
    // kept in the target's state, by who knows and by kind.
    ages[receiver][kind] = ages[source][kind];
    PlayerWorldState& to = StateOf(receiver);
    const PlayerWorldState& from = StateOf(source);
    switch (kind) {
        case KnownTechnologies:
            // Merged, not replaced: the receiver keeps what it knew, and AddAvailableTechnology
            // skips duplicates. The kinds below are overwritten.
            for (const TechnologyLink& link : from.SpyTech[target]) AddAvailableTechnology(to, target, link.technology);
            break;
        case KnownReserve:
            // Copies the list but not the units' know_exists flags, so IsReserveUnknown can still
            // be true for the receiver.
            to.SpyUnit[target] = from.SpyUnit[target];
            break;
        case KnownResearch:
            to.LastKnownResearch[target] = from.LastKnownResearch[target];
            break;
        case KnownConstruction:
            to.LastKnownConstruction[target] = from.LastKnownConstruction[target];
            break;
    }
}
