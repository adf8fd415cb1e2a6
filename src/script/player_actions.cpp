/*
 * Carries out the script actions that concern a player as a whole: orders to a computer player's
 * strategy, suspension, diplomacy, missions, messages, missile types and game speed.
 * ExecutePlayerAction sorts them by ranges of the action's number and then by a switch. Most
 * results leave as messages through Tell, while relations and surrender go through functions of
 * their own. The players come from the statement's operands, and hostile orders leave out the
 * script player's own permanent side.
 */
#include <algorithm>

#include "ai/strategy/strategy_record.h"
#include "core/random.h"
#include "net/senders.h"
#include "players/surrender.h"
#include "rules/missiles/missile_type.h"
#include "script/operand_selection.h"
#include "script/published_actions.h"
#include "script/script_runtime.h"
#include "script/script_steps.h"
#include "script/statement_actions.h"
#include "seams/turns.h"
#include "state/map/map_struct.h"
#include "state/player_kind.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "world/scenario_info.h"

namespace {

using Action = ScriptAction;
using Kind = ScriptValueKind;

constexpr PlayerSet Everybody = PlayerSet::FromBits(0xFFFF);  // as messages and saves have it
// Both go into ChangeRelation in place of its usual arguments: the first where a relation stands,
// the second where a player's number does.
constexpr int PeaceTreatyLevel = 4, LeavingAlliance = -1;

PlayerSet SubjectPlayers(const ScriptStatement& statement) { return ResolveFactionMask(statement, statement.Subject); }
PlayerSet OwnSide() { return GetPermanentSideMask(GetScriptPlayer()); }
// What value holds depends on the action: a set of players, a region or a unit's id. A region of
// -1 survives the way through uint32_t and back to int32_t.
void Send(uint32_t value, ScriptAction action, int second = 0) {
    Tell(ScriptActs{.action = uint8_t(action), .player = GetScriptPlayer(), .value = int32_t(value), .second = second});
}
void Send(PlayerSet players, ScriptAction action) { Send(players.bits, action); }

// ---- Computer players ----

// Lifts the blocks against these players, also one that is still on its way to the strategy.
void AllowAttacks(PlayerSet players) {
    // Without a strategy nothing is sent, so Negotiate can call this for any script player.
    if (GetStrategy(GetScriptPlayer())) Send(players - OwnSide(), Action::AllowAttack);
}

void StartWars(PlayerSet players) {
    for (int other : players - OwnSide()) ChangeRelation(other, GetScriptPlayer(), RelationWar, 0);
}

// Blocks are lifted only for the players named by the statement, while war and the order reach
// everyone in attacked, which may be a larger set.
void StartAttack(PlayerSet named, PlayerSet attacked, ScriptAction action) {
    AllowAttacks(named);
    StartWars(attacked);
    Send(attacked - OwnSide(), action);
}

int ChooseInvasionRegion(const ScriptStatement& statement) {
    // A region given outright is used as it is, and no block is lifted for it.
    if (statement.Subject.Is(Kind::Cancel) || statement.Subject.Is(Kind::RegionValue))
        return statement.Subject.GetRegion();
    const PlayerSet players = SubjectPlayers(statement);
    AllowAttacks(players);
    std::vector<Region*> front;
    CurrentMap->CollectFrontRegions(players - OwnSide(), OwnSide(), front);
    // One of the regions at the front with these players is drawn at random; -1 says that there is
    // none.
    return front.empty() ? -1 : front[RandomBelow(int(front.size()))]->Index;
}

void SteerStrategy(const ScriptStatement& statement, const AIStrategy& strategy) {
    const ScriptAction action = statement.Action;
    // Lives to the end of the function and so covers the Send calls in the return statements as
    // well.
    const auto deferring = DeferScriptEvents();
    switch (action) {
        case Action::LimitedAttack:
        case Action::AttackFaction: {
            const PlayerSet named = SubjectPlayers(statement);
            // A new attack joins those under way: with player bit 2 named and bit 4 already
            // attacked, 6 is sent.
            return StartAttack(named, named | strategy.LimitedAttackBitscale, action);
        }
        case Action::GlobalAttack:
            // The stop has to go ahead of the new order; sent behind it, it would meet the attack
            // just ordered.
            if (strategy.ForceGlobalAttackBitscale & OwnSide()) Send(OwnSide(), Action::StopAttack);
            return StartAttack(Everybody, Everybody, action);
        case Action::BlockAttack:
            // The message carries the whole set, those blocked before included, so earlier blocks
            // aren't lost.
            return Send((SubjectPlayers(statement) | NationOf(strategy).BlockedAttackBitscale) - OwnSide(), action);
        case Action::AllowAttack:
            return AllowAttacks(SubjectPlayers(statement));
        case Action::Invasion:
            // The second number is 1 for a cancelled invasion and 0 for a new one.
            return Send(ChooseInvasionRegion(statement), action, statement.Param(0).Is(Kind::Cancel));
        case Action::Defend: {
            const int region = statement.Subject.GetRegion();
            // The region's number and the bit that ends its defence share one value. A negative
            // region must not be combined with that bit, so it is replaced by DefendNothing.
            return Send(
                region < 0 ? DefendNothing : region | (statement.Param(3).Is(Kind::Cancel) ? DefendNoLongerBit : 0),
                action);
        }
        default:
            return Send(SubjectPlayers(statement), action);
    }
}

void SetSuspended(const ScriptStatement& statement, bool suspend) {
    const ScriptValue& what = statement.Param(0);
    // An operand that is neither empty, Anything nor an activity names units; only those are then
    // changed, and no player's settings.
    if (!what.Is(Kind::None) && !what.Is(Kind::Anything) && !IsAIActivity(what.Kind)) {
        const std::vector<Unit*> units = SelectUnits(statement, what, statement.Subject);
        for (Unit* unit : units) unit->AISuspended = suspend;
        return Tell(SuspensionChange{.units = units, .suspended = suspend});
    }
    const PlayerSet players = SubjectPlayers(statement);
    // Zero stands for all activities, and the kind's own number for a single one. That number
    // travels as a uint8_t and must fit.
    const int activity = IsAIActivity(what.Kind) ? int(what.Kind) : 0;
    if (!players) return;
    // Only a full suspension reaches the units; suspending one activity leaves them alone.
    if (!activity) SuspendUnitsOf(players, suspend);
    // The worlds share what a nation pays for, so that changes while they stand at one tick.
    if (ChangesWhatIsPaidFor(players, activity, suspend)) HoldHeadWorld();
    Tell(SuspensionChange{.players = SlimPlayerSet(players), .suspended = suspend, .activity = uint8_t(activity)});
}

// ---- Diplomacy ----

void Negotiate(const ScriptStatement& statement) {
    const auto atOnce = DeferScriptEvents(false);
    const int player = GetScriptPlayer();
    // Handled before the players are worked out, since leaving concerns no other player in
    // particular.
    if (statement.Action == Action::LeaveAlliance) return ChangeRelation(player, LeavingAlliance, RelationPeace, 0);
    const PlayerSet players = SubjectPlayers(statement);
    if (statement.Action == Action::DeclareWar) {
        AllowAttacks(players);
        return StartWars(players);
    }
    const int ceaseFire =
        statement.Params.empty() ? CurrentMap->CeasefireTimeout.Value : int(statement.Params[0].GetInteger());
    // The map's timeout is the least that a treaty lasts. If it is 100, a script's 40 gives a
    // cease-fire of 40 and a treaty of 100, while 300 gives 300 for both.
    const int treaty = std::max<int>(CurrentMap->PeaceTreatyTimeout, statement.Params.empty() ? 0 : ceaseFire);
    for (int other : players - OwnSide()) {
        if (statement.Action == Action::CreateAlliance) {
            if (TakesPartInScripts(other) && !IsAlliedWith(player, other))
                ChangeRelation(other, player, RelationPartnership, 0);
        } else if (statement.Action == Action::CeaseFire || TakesPartInScripts(other)) {
            // Peace goes by steps: between players at war it brings only the cease-fire, and the
            // treaty needs a statement that runs when they are no longer at war. A cease-fire also
            // reaches players who take no part in scripts.
            if (IsAtWarWith(player, other))
                ChangeRelation(other, player, RelationPeace, ceaseFire);
            else if (statement.Action == Action::Peace)
                ChangeRelation(other, player, PeaceTreatyLevel, treaty);
        }
    }
}

// ---- The scenario ----

void ChangeMission(const std::string& name, Kind change, int value) {
    // The message goes out only if the change was accepted here.
    if (ApplyScriptMissionAction(name, int(change), value))
        Tell(ScriptActs{.action = uint8_t(Action::Mission), .text = name, .change = uint8_t(change), .value = value});
}

void ChangeMission(const ScriptStatement& statement) {
    const ScriptValue& change = statement.Param(0);
    // A statement without a change does nothing.
    if (!change.Is(Kind::None))
        ChangeMission(statement.Subject.Evaluate().GetString(), change.Kind, int(change.Evaluate().GetInt()));
}

void ShowMessage(const ScriptStatement& statement) {
    // Gives the first parameter of a kind, or null; for dimming and the missing OK button it is
    // enough that one is there.
    auto option = [&](Kind kind) -> const ScriptValue* {
        auto found = std::ranges::find(statement.Params, kind, &ScriptValue::Kind);
        return found == statement.Params.end() ? nullptr : &*found;
    };
    constexpr int Centred = 1;
    int position = 0, justification = Centred;
    // If one of these is given twice, the last one counts.
    for (const ScriptValue& value : statement.Params) {
        if (value.Is(Kind::WindowPosition)) position = int(value.Bits);
        if (value.Is(Kind::Justification)) justification = int(value.Bits);
    }
    const ScriptValue* portrait = option(Kind::Portrait);
    Tell(ScriptActs{.action = uint8_t(Action::Message),
                    .text = statement.Subject.Evaluate().GetString(),
                    .dims = option(Kind::Dim) != nullptr,
                    .withoutOK = option(Kind::NoOK) != nullptr,
                    .position = uint8_t(position),
                    .justification = uint8_t(justification),
                    .portrait = portrait ? portrait->Evaluate().GetString() : ""});
}

// Only computer players can be denied a weapon.
void SetMissileTypesEnabled(const ScriptStatement& statement, bool enable) {
    PlayerSet players = ResolveFactionMask(statement, statement.Param(0));
    // The limit applies to disabling alone; enabling works for every player in the operand.
    if (!enable) players &= PlayersWhere(IsComputerPlayer);
    for (MissileType* type : MissileTypes())
        if (SelectsMissileType(statement.Subject, *type) && SetMissileTypeDisabled(*type, players, !enable))
            Tell(MissileAvailability{type, SlimPlayerSet(players), !enable});
}

void SetSpeed(int64_t speed) {
    const auto deferring = DeferScriptEvents();
    // Speeds from 1 to GameSpeedSteps are requested; negative and larger ones are ignored.
    if (speed >= 1 && speed <= GameSpeedSteps) RequestGameSpeed(int(speed));
    // Zero asks for a pause. It is only noted as wanted, and not when there is no local player or
    // he is pausing already.
    if (speed == 0 && LocalPlayer >= 0 && !IsPlayerPausing(LocalPlayer)) ScriptRuntime.pauseWanted = true;
}

}  // namespace

void FailOpenObjectives() {
    // Holds for the whole loop, so that each mission is read and changed within the same world.
    HeadWorldScope scope;
    // Only primary missions still running fail; those already decided keep their result.
    for (const ScenarioMission& mission : CurrentMap->ScenarioInfo->Primary())
        if (mission.Status == MissionRunning) ChangeMission(mission.Name, Kind::Fail, 0);
}

void ExecutePlayerAction(ScriptStatement& statement) {
    const ScriptAction action = statement.Action;
    // Goes by the order of ScriptAction, as does the test for diplomacy below: a new action placed
    // inside a range is sent to that range's function.
    if (action >= Action::LimitedAttack && action <= Action::Defend) {
        // Orders for a player without a strategy are dropped silently.
        if (AIStrategy* strategy = GetStrategy(GetScriptPlayer())) SteerStrategy(statement, *strategy);
        return;
    }
    if (action >= Action::DeclareWar && action <= Action::LeaveAlliance) return Negotiate(statement);
    switch (action) {
        case Action::AttackUnit:
            // When no unit fits, nothing is sent.
            if (const Unit* unit = PickOneUnit(statement, statement.Subject, statement.Param(0)))
                Send(unit->UID, action);
            return;
        case Action::Suspend:
        case Action::Resume:
            return SetSuspended(statement, action == Action::Suspend);
        case Action::Surrender:
            return SurrenderPlayer(GetScriptPlayer());
        case Action::Mission:
            return ChangeMission(statement);
        case Action::Message:
            return ShowMessage(statement);
        case Action::DisableMissiles:
        case Action::EnableMissiles:
            return SetMissileTypesEnabled(statement, action == Action::EnableMissiles);
        case Action::ShowPopulation:
        case Action::HidePopulation:
            return Send(SubjectPlayers(statement), action);
        case Action::SetGameSpeed:
            // The only action here whose subject is a plain number and not players, units or text.
            return SetSpeed(statement.Subject.GetInteger());
        default:
            return;
    }
}
