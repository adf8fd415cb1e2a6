/*
 * Turns the plain numbers of a script's action back into enums and carries the action out on
 * missions, messages, computer players, units and missile types. The Apply functions serve one
 * mission, message or AI order at a time, while the others work on a whole set of players. A
 * scenario, mission or unit that isn't there makes the action pass without effect.
 * ChangesWhatIsPaidFor has to be asked before SuspendPlayers, because it compares the very flags
 * that SuspendPlayers overwrites.
 */
#include "script/published_actions.h"

#include <algorithm>

#include "ai/strategy/plans_and_invasions.h"
#include "ai/strategy/settings.h"
#include "ai/strategy/strategy_record.h"
#include "ai/transport/queue.h"
#include "graph/lazy_image.h"
#include "rules/missiles/missile_type.h"
#include "script/script_grammar.h"
#include "state/map/map_struct.h"
#include "state/units/unit.h"
#include "state/units/unit_lookup.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "units/contacts/contacts.h"
#include "units/unit_queries.h"
#include "world/scenario_info.h"

namespace {

using Kind = ScriptValueKind;

ScenarioInfo* GetScenario() { return CurrentMap ? CurrentMap->ScenarioInfo.get() : nullptr; }

// The unit is revealed to the player even when there is no strategy to take the target.
void SetPriorityTargetOf(int player, uint32_t uid) {
    Unit* unit = FindUnitByUID(uid);
    if (!unit) return;
    RevealNextTick(*unit, PlayerSet(player));
    if (AIStrategy* strategy = GetStrategy(player)) SetPriorityTarget(*strategy, uid, GetCurrentWorld()->tick);
}

void ShowPopulations(PlayerSet players, bool show) {
    if (ScenarioInfo* scenario = GetScenario())
        show ? scenario->DrawPopulationBitscale |= players : scenario->DrawPopulationBitscale -= players;
}

// Finds the flag by the activity's distance from Production, so the table must keep the order of
// these kinds in ScriptValueKind; Production itself gives index 0. Nothing checks the range here,
// so callers make sure first that the kind is one of the five.
bool& RestOf(Player& player, Kind activity) {
    constexpr bool Player::*flags[] = {&Player::AIProductionSuspended, &Player::AIScienceSuspended,
                                       &Player::AIEspionageSuspended, &Player::AIDiplomacySuspended,
                                       &Player::AITransportSuspended};
    return player.*flags[int(activity) - int(Kind::Production)];
}

// None stands for the whole computer player. Suspending it also puts diplomacy to rest, while
// resuming it clears Suspended alone and leaves the flags of the activities as they were.
void SuspendPlayer(Player& player, Kind activity, bool suspend) {
    if (activity == Kind::None) {
        player.Suspended = suspend;
        if (suspend) player.AIDiplomacySuspended = true;
    }
    if (IsAIActivity(activity)) RestOf(player, activity) = suspend;
}

}  // namespace

bool ApplyScriptMissionAction(const std::string& name, int parameter, int value) {
    ScenarioMission* mission = GetScenario() ? GetScenario()->FindMission(name.c_str()) : nullptr;
    if (!mission) return false;
    // Failure and success count only for a running mission, so a later statement can't overturn an
    // outcome here.
    const bool open = mission->Status == MissionRunning;
    switch (const auto kind = Kind(parameter)) {
        case Kind::Fail:
        case Kind::FailType1:
        case Kind::FailType2:
            // The distance from Fail tells the sort of failure, 0 for Fail itself, so the order of
            // these kinds matters.
            if (open) mission->SetStatus(MissionFailed, parameter - int(Kind::Fail));
            break;
        case Kind::Success:
        case Kind::FinalSuccess:
            if (!open) break;
            // Progress is never lowered: 3 of 5 becomes 5, but 7 of 5 stays 7.
            mission->CurrentCompletion = std::max(mission->CurrentCompletion, mission->ValueToComplete);
            mission->SetStatus(MissionCompleted, kind == Kind::FinalSuccess);
            break;
        case Kind::Unhide:
            mission->Hidden = false;
            break;
        case Kind::Timer:
            mission->SetTimer(value);
            break;
        case Kind::SetValue:
            mission->Value = mission->ValueToComplete = value;
            mission->CurrentCompletion = 0;
            break;
        case Kind::Points:
            mission->ProductionPoints = value;
            break;
        default:
            mission->AddProgress(value);
    }
    return true;
}

void ApplyScriptMessageAction(const std::string& text, bool dim, bool noOK, int position, int justify,
                              const std::string& portrait) {
    // A position or justification past the end of its name table becomes 0.
    Happened.scriptSpeaks({.text = text,
                           .dim = dim,
                           .okButton = !noOK,
                           .anchor = position < std::ssize(WindowPositionNames) ? position : 0,
                           .textAlignment = justify < std::ssize(JustificationNames) ? justify : 0,
                           .portrait = portrait});
}

// What value means depends on the action: a unit's UID, a set of players or a region, for
// instance. The set is made up front, but is used just by the cases that expect one.
void ApplyScriptAIAction(int number, int player, int value, int second) {
    using Action = ScriptAction;
    const auto players = PlayerSet::FromBits(uint32_t(value));
    switch (const auto action = Action(number)) {
        case Action::AttackUnit:
            return SetPriorityTargetOf(player, uint32_t(value));
        case Action::LimitedAttack:
            return SetLimitedAttack(player, players);
        case Action::BlockAttack:
        case Action::AllowAttack:
            return ChangeBlockedAttack(player, players, action == Action::BlockAttack);
        case Action::BlockInvasion:
        case Action::AllowInvasion:
            return ChangeBlockedInvasion(player, players, action == Action::BlockInvasion);
        case Action::AttackFaction:
        case Action::GlobalAttack:
            return AddForceGlobalAttack(player, players);
        case Action::StopAttack:
            return ClearForceGlobalAttack(player, players);
        case Action::Invasion:
            return SetForcedInvasionRegion(player, value, second != 0);
        case Action::Defend:
            // Negative values, DefendNothing among them, become -1. The sign is tested for the
            // flag as well, because a number such as -1 has bit 30 set too. For example, (1 << 30)
            // | 5 gives region 5 and true.
            return SetForcedDefenceRegion(player, value < 0 ? -1 : value & DefendRegionBits,
                                          value >= 0 && value & DefendNoLongerBit);
        case Action::DisableCategories:
        case Action::EnableCategories:
            return SetDisabledWeapons(player, second, uint32_t(value));
        case Action::ShowPopulation:
        case Action::HidePopulation:
            return ShowPopulations(players, action == Action::ShowPopulation);
        default:
            return;
    }
}

void SuspendPlayers(PlayerSet players, int activity, bool suspend) {
    for (int player : players) SuspendPlayer(PlayerTable[player], Kind(activity), suspend);
}

// True if the flag of at least one player would really change, so an order that already holds for
// all of them gives false.
bool ChangesWhatIsPaidFor(PlayerSet players, int activity, bool suspend) {
    const auto kind = Kind(activity);
    if (kind != Kind::Production && kind != Kind::Science && kind != Kind::Espionage) return false;
    return std::ranges::any_of(players, [&](int player) { return RestOf(PlayerTable[player], kind) != suspend; });
}

void DropQueuedTransports(PlayerSet players) {
    for (int player : players)
        if (AIStrategy* strategy = GetStrategy(player)) ClearTransportQueue(*strategy);
}

void SuspendUnitsOf(PlayerSet players, bool suspend) {
    for (const UnitNode& node : GetCurrentWorld()->units)
        if (players.Has(node.unit->Owner)) node.unit->AISuspended = suspend;
}

// The head world and the other worlds keep separate sets. If player 1 is disabled, disabling 1 and
// 2 gives both and true; doing it again gives false.
bool SetMissileTypeDisabled(MissileType& type, PlayerSet players, bool disable) {
    Relaxed<SlimPlayerSet>& disabled = type.DisabledForPlayers[GetCurrentWorld()->isHead];
    const SlimPlayerSet before = disabled, concerned(players);
    disabled = disable ? before | concerned : before - concerned;
    return before != disabled;
}
