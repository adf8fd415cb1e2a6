/*
 * Tests the conditions of waiting statements, either against an event that has happened or by
 * polling. DeliverScriptEvent goes through the main list and the call lists, and Match walks the
 * condition tree of each waiting statement with an Evaluation. At the leaves the values of the
 * event are held against the filters of the script by a row of matchers chosen by event type.
 * Parts that are met by an event are emptied, so progress is stored in the condition itself. Poll
 * uses the same walk with no event and empties nothing.
 */
#include <algorithm>

#include "core/text/text.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "script/operand_selection.h"
#include "script/script_runtime.h"
#include "script/script_set.h"
#include "state/map/region.h"
#include "state/relations.h"
#include "state/technology.h"
#include "state/units/unit.h"
#include "state/units/unit_lookup.h"
#include "state/world_state.h"
#include "units/movement/motion.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"

// Offers what happened to the conditions of waiting statements.

using enum ScriptValueKind;

namespace {

// ---- Whether a filter accepts a value of an event ----

// Whether the expression gives the thing, or a set with it.
bool Names(const ScriptValue& filter, const ExprValue& thing, bool tolerant = false) {
    const ExprValue given = filter.Evaluate();
    if (given.type == ScriptVariableType::Set) return SetContains(given, thing, tolerant);
    // A single value takes on the type of the thing before the two are compared.
    return ExprValue::Equal(given.ConvertTo(thing.type), thing, tolerant);
}

bool NamesUnit(const ScriptValue& filter, int32_t uid) {
    // As a set, a single unit and a list of them go the same way.
    const ExprValue given = filter.Evaluate().ConvertTo(ScriptVariableType::Set);
    return std::ranges::any_of(given.elements, [uid](const ExprValue& element) {
        // Both sides are compared as unsigned 32-bit numbers, since a large UID is negative in an
        // int32_t: -1 and 4294967295 are the same unit. A text is taken as the name of a unit.
        return uint32_t(uid) == (element.type == ScriptVariableType::String ? GetUnitUIDOrZero(element.GetUnit())
                                 : element.type == ScriptVariableType::Unit ? uint32_t(element.integer)
                                                                            : uint32_t(element.GetInt()));
    });
}

bool MatchFaction(const ScriptValue& value, const ScriptValue& filter) {
    if (filter.Is(Anyone) || filter.Is(Globally)) return true;
    // Where the value holds no player, only AnyoneElse fits, apart from the two filters above that
    // take everybody.
    if (!value.Is(PlayerValue)) return filter.Is(AnyoneElse);
    if (filter.Is(Expression)) return GetPlayersOf(filter.Evaluate()).Has(value.PlayerIndex);
    return StandsToPlayerAs(filter, GetScriptPlayer(), value.PlayerIndex);
}

// A player's value carries the region where it happened.
bool MatchPlaceOrFaction(const ScriptValue& value, const ScriptValue& filter) {
    if (!filter.Is(RegionValue)) return MatchFaction(value, filter);
    // A negative index means no region, and must not match a filter that gives the same negative
    // number.
    return value.Index >= 0 && value.Index == filter.GetRegion();
}

bool MatchUnit(const ScriptValue& value, const ScriptValue& filter) {
    if (filter.Is(Anything)) return true;
    // From here on the value has to be a unit or a city. The filter may be an expression, one
    // certain unit or a type, tried in that order.
    if (!value.Is(UnitValue) && !value.Is(CityValue)) return false;
    if (filter.Is(Expression)) return NamesUnit(filter, value.Index);
    if (filter.Is(CityValue) || filter.Is(UnitValue)) return value.Index == filter.Index;
    return AcceptsUnitType(filter, value.UnitType);
}

bool MatchPlace(const ScriptValue& value, const ScriptValue& filter) {
    if (!value.Is(RegionValue)) return MatchUnit(value, filter);
    if (!filter.Is(Expression)) return filter.Is(Anything) || filter.GetRegion() == value.Index;
    const Region* region = GetRegionByIndex(value.Index);
    // An expression knows regions by name, so the name is compared and not the index.
    return region && Names(filter, ExprValue::OfText(region->Name), true);
}

bool MatchName(const ScriptValue& value, const ScriptValue& filter) {
    if (filter.Is(Expression)) return Names(filter, ExprValue::OfText(value.Text.View()), true);
    return filter.Is(Anything) || EqualNoCase(value.Text.View(), filter.Text.View());
}

bool MatchMission(const ScriptValue& value, const ScriptValue& filter) {
    // For these two filters the event carries the number of the kind in Bits; for others the
    // mission goes by its name.
    return filter.Is(AnyPrimary) || filter.Is(AnySecondary) ? uint64_t(filter.Kind) == value.Bits
                                                            : MatchName(value, filter);
}

bool MatchOutcome(const ScriptValue& value, const ScriptValue& filter) {
    return filter.Is(Anything) || filter.Is(value.Kind);
}

bool MatchTechnology(const ScriptValue& value, const ScriptValue& filter) {
    if (filter.Is(Expression)) return value.Technology && Names(filter, ExprValue::OfText(value.Technology->name));
    return filter.Is(Anything) || filter.Technology == value.Technology;
}

bool MatchReached(const ScriptValue& value, const ScriptValue& filter) {
    // The limit itself counts as reached: with a filter of 100, 100 passes and 99 doesn't.
    // MatchBelow is the exact opposite, so 100 is not below 100.
    return int64_t(value.Bits) >= filter.GetInteger();
}
bool MatchBelow(const ScriptValue& value, const ScriptValue& filter) { return !MatchReached(value, filter); }
bool MatchBuilt(const ScriptValue& value, const ScriptValue& filter) { return AcceptsUnitType(filter, value.UnitType); }

using Matcher = bool (*)(const ScriptValue& value, const ScriptValue& filter);
using Matchers = std::array<Matcher, 3>;  // null accepts all

// The place in the row is the place of the parameter in the condition, and the event must give its
// values in the same order. Entries left out are null and accept everything, so for a type without
// a case the type alone decides.
Matchers GetMatchers(ScriptEventType type) {
    switch (type) {
        case ScriptEventMission:
            return {MatchMission, MatchOutcome};
        case ScriptEventTime:
        case ScriptEventTick:
            return {MatchReached};
        case ScriptEventAttacked:
        case ScriptEventDamaged:
        case ScriptEventDestroyed:
        case ScriptEventDestroyedInactive:
            return {MatchUnit, MatchesWeapon, MatchFaction};
        case ScriptEventDestroyedOf:
            return {MatchUnit, MatchFaction, MatchesWeapon};
        case ScriptEventCasualties:
            return {MatchUnit, nullptr, MatchFaction};
        case ScriptEventVisible:
        case ScriptEventLaunchedHosted:
        case ScriptEventBoarded:
            return {MatchUnit, MatchUnit, MatchFaction};
        case ScriptEventTechnologyResearched:
        case ScriptEventTechnologyAvailable:
            return {MatchTechnology, MatchFaction};
        case ScriptEventNuclearAttack:
            return {MatchPlaceOrFaction, MatchFaction};
        case ScriptEventCustom:
            return {MatchName};
        case ScriptEventLaunched:
            return {MatchesWeapon, MatchUnit, MatchPlaceOrFaction};
        case ScriptEventExploded:
            return {MatchesWeapon, MatchPlaceOrFaction, MatchFaction};
        case ScriptEventOrdersDone:
        case ScriptEventInactive:
        case ScriptEventUnitDeployed:
            return {MatchUnit};
        case ScriptEventBuilt:
            return {MatchBuilt};
        case ScriptEventPopulation:
            return {MatchBelow, MatchFaction};
        case ScriptEventBesieged:
        case ScriptEventDeoccupied:
        case ScriptEventOccupied:
        case ScriptEventRegionOccupied:
        case ScriptEventRegionInvaded:
            return {MatchPlace, MatchPlaceOrFaction, MatchFaction};
        case ScriptEventRegionLiberated:
        case ScriptEventRegionDestroyed:
            return {MatchPlace, MatchPlaceOrFaction};
        case ScriptEventSurrendered:
            return {MatchFaction};
        default:
            return {};
    }
}

bool Accepts(const ScriptCondition& leaf, const std::array<ScriptValue, 3>& values) {
    const auto& filters = leaf.Params;
    // These events have two equal sides, so the filters may fit either way round: filters for A
    // and B also accept B and A. The test needs the enumerators from war to alliance to stay
    // together.
    if (leaf.EventType >= ScriptEventWarStarted && leaf.EventType <= ScriptEventAllianceFormed)
        return (MatchFaction(values[0], filters[0]) && MatchFaction(values[1], filters[1])) ||
               (MatchFaction(values[0], filters[1]) && MatchFaction(values[1], filters[0]));
    const Matchers matchers = GetMatchers(leaf.EventType);
    for (size_t i = 0; i < matchers.size(); i++)
        if (matchers[i] && !matchers[i](values[i], filters[i])) return false;
    return true;
}

void BindEventValues(const ScriptCondition& leaf, const std::array<ScriptValue, 3>& values) {
    for (size_t i = 0; i < values.size(); i++) {
        const int64_t id = leaf.Params[i].BoundVariable;
        // The value is converted to the type the variable already has. The lookup depends on
        // ScriptRuntime.embedded, which Match and Poll set for the statement at hand.
        if (ScriptVariable* variable = IsEmbeddedVariable(id) ? FindScriptVariable(id) : nullptr)
            variable->Assign(values[i].ToVariable(variable->Type()));
    }
}

// All of them that stand in the player's territory are held up.
bool AreBlocked(const ScriptCondition& leaf, const ScriptStatement& statement) {
    constexpr float LookAhead = 3 * TickTime;
    // A unit outside the territory answers true so that it doesn't hold back the rest. The result
    // is therefore also true when no unit is selected or none stands in the territory.
    return std::ranges::all_of(SelectUnits(statement, leaf.Params[0], leaf.Params[1]), [](const Unit* unit) {
        if (GetTerritoryOwner(*unit) != GetScriptPlayer()) return true;
        Vec3 ahead;
        PredictPositionVector(*unit, LookAhead, ahead);
        return IsMoveBlocked(*unit, unit->Position, GlobePoint(ahead));
    });
}

// ---- Conditions ----

// With an occurrence, what is met latches: it becomes an empty leaf. Without, the condition is polled.
struct Evaluation {
    using Result = ScriptStatement::TriggerStates;
    static constexpr Result Met = ScriptStatement::Triggered, NotMet = ScriptStatement::Waiting;

    ScriptStatement& statement;
    const ScriptEventOccurrence* occurrence = nullptr;
    bool changed = false;  // some part was met
    bool fired = false;    // and no AND failed behind it

    Result Evaluate(ScriptCondition& condition) {
        // An empty condition is met but sets neither flag, so what was met by earlier events isn't
        // taken for progress made by this one.
        if (condition.IsEmpty()) return Met;
        const Result result = condition.Op == ScriptConditionOp::Leaf ? EvaluateLeaf(condition) : Combine(condition);
        // Passed on unchanged, because CheckedNotTriggered at the top of a trigger differs from
        // merely waiting.
        if (result != Met) return result;
        changed = fired = true;
        // The next event finds this part empty and thus met, and doesn't have to fulfil it again.
        if (occurrence) condition = {};
        return Met;
    }

  private:
    bool IsMet(ScriptCondition& condition) { return Evaluate(condition) == Met; }

    Result EvaluateLeaf(const ScriptCondition& leaf) {
        if (leaf.EventType == ScriptEventCustomBool) {
            // If this is the whole trigger, the statement leaves the Waiting state and
            // DeliverToStatements passes it over from then on. Below AND, OR or a negation it just
            // counts as not met.
            if (!leaf.Params[0].Expr || !leaf.Params[0].Expr->EvalBool()) return ScriptStatement::CheckedNotTriggered;
        } else if (!occurrence) {
            // In polling there is no event to compare, so among the event types only a blocked
            // move can be met.
            return leaf.EventType == ScriptEventBlocked && AreBlocked(leaf, statement) ? Met : NotMet;
        } else if (leaf.EventType != occurrence->type || !Accepts(leaf, occurrence->values)) {
            return NotMet;
        }
        if (occurrence) BindEventValues(leaf, occurrence->values);
        return Met;
    }

    Result Combine(ScriptCondition& node) {
        switch (node.Op) {
            case ScriptConditionOp::And: {
                const bool left = IsMet(*node.Left);
                // With an event the right side is tried even if the left fails, so that it can
                // latch. For A AND B, a B that comes first empties the right side, and a later A
                // then completes the whole. Polling latches nothing and can stop at the left.
                if ((left || occurrence) && IsMet(*node.Right) && left) return Met;
                // Takes back what a part that was met has just set: half an AND is progress, but
                // doesn't set off the statement.
                fired = false;
                return NotMet;
            }
            case ScriptConditionOp::Or:
                return IsMet(*node.Left) || IsMet(*node.Right) ? Met : NotMet;
            case ScriptConditionOp::Then:
                // An empty left side means the first stage is over, and only the second one
                // listens.
                if (node.Left->IsEmpty()) return Evaluate(*node.Right);
                // The event that completes the first stage isn't offered to the second, whose
                // timers start at the current tick.
                if (IsMet(*node.Left) && occurrence) node.Right->StartTimers(GetCurrentWorld()->tick);
                return NotMet;
            default:
                // Negation. Once an event has met the inner part, that part stays empty and the
                // negation can't be met any more.
                return IsMet(*node.Left) ? NotMet : Met;
        }
    }
};

void NoteAggressor(ScriptStatement& statement, const ScriptEventOccurrence& occurrence) {
    if (occurrence.type == ScriptEventTechnologyResearched || occurrence.type == ScriptEventTechnologyAvailable) {
        const int researcher = occurrence.values[1].PlayerIndex;
        // For technology the other side is the researcher in the second value. The script's own
        // player is not recorded as an aggressor.
        if (researcher != GetScriptPlayer()) statement.AggressorPlayer = uint8_t(researcher);
    } else if (occurrence.actorUID != ScriptStatement::NoUnit) {
        statement.AggressorUID = occurrence.actorUID;
        statement.AggressorPlayer = occurrence.actorPlayer;
    }
}

// True when the statement has moved on, so that ON EACH needs a fresh one.
bool Match(ScriptStatement& statement, const ScriptEventOccurrence& occurrence) {
    // Evaluating may run script code that raises further events. DeliverToStatements skips busy
    // statements, so this one isn't entered a second time.
    ScopedValue busy(statement.Busy, true);
    ScopedValue embedded(ScriptRuntime.embedded, &statement.EmbeddedVariables);
    if (statement.DeleteWhen) {
        Evaluation deletion{statement, &occurrence};
        // Deletion comes before the trigger, so an event that meets both deletes the statement.
        // False keeps the caller from putting a fresh one in its place.
        if (deletion.Evaluate(*statement.DeleteWhen) == Evaluation::Met) {
            statement.Reset();
            return false;
        }
        if (deletion.changed) statement.MarkChanged();
    }
    Evaluation trigger{statement, &occurrence};
    statement.TriggerState = trigger.Evaluate(statement.Trigger);
    const bool triggered = statement.TriggerState == ScriptStatement::Triggered;
    if (trigger.changed || triggered) NoteAggressor(statement, occurrence);
    // A latched part changes the statement even while it goes on waiting, so it is marked for that
    // too.
    if (trigger.changed || statement.TriggerState != ScriptStatement::Waiting) statement.MarkChanged();
    // In A THEN B, an A leaves the trigger waiting for B but sets fired. With ON EACH a fresh
    // statement can then listen for the next A while this one waits for its B.
    return triggered || trigger.fired;
}

StatementList Rearm(ScriptStatement& statement) {
    // Needs an Original. It passes on to the copy, which can be rearmed in its turn.
    const DeepPtr<ScriptStatement> original = std::move(statement.Original);
    StatementList fresh{*original};
    fresh.front().Original = original;
    // ReadStatementList sets these flags on the statement itself, so they are taken from there and
    // not from the Original.
    fresh.front().ForAI = statement.ForAI;
    fresh.front().ForPlayer = statement.ForPlayer;
    return fresh;
}

void DeliverToStatements(StatementList& statements, const ScriptEventOccurrence& occurrence, ScriptContext& context) {
    // The cost of the whole list is asked for at once; if it is refused, no statement in it sees
    // the event.
    if (!MayScriptHandle(statements.size() * BytesOfAStep)) return;
    ScopedValue place(context.Current, {&statements, statements.begin()});
    for (auto next = statements.begin(); next != statements.end();) {
        // Moved on before the match, so that a fresh statement lands between this one and the
        // next. The loop doesn't visit it, and the same event can't set it off. The iterator must
        // stay valid when the list grows.
        context.Current.statement = next++;
        ScriptStatement& statement = *context.Current.statement;
        if (statement.TriggerState != ScriptStatement::Waiting || statement.Busy) continue;
        // One that is for the other kind of player is never run, so it stands for all that would follow it.
        if (Match(statement, occurrence) && statement.Original && context.Applies(statement))
            context.Insert(statements, next, Rearm(statement));
    }
}

}  // namespace

bool AcceptsUnitType(const ScriptValue& filter, const UnitType* type) {
    if (filter.Is(Anything)) return true;
    if (!type) return false;
    // Bits holds one bit for each class, and the type's class has to be among them. A filter with
    // a single type also takes the state variants of that type.
    if (filter.Is(UnitClassSet)) return filter.Bits & ClassBit(type->UnitClass);
    return filter.UnitType && IsStateVariantOf(*type, *filter.UnitType);
}

bool MatchesWeapon(const ScriptValue& weapon, const ScriptValue& filter) {
    if (filter.Is(Anything)) return true;
    // One bit in common is enough: 6 (110) passes a filter of 4 (100), but not one of 1 (001).
    if (filter.Is(Weapon) && filter.Bits) return weapon.Is(Weapon) && weapon.Bits & filter.Bits;
    // A missile is judged by its type. Without one, only a filter of kind Weapon that names no
    // missile type is left to fit.
    return weapon.MissileType ? NamesMissileType(filter, *weapon.MissileType)
                              : filter.Is(Weapon) && !filter.MissileType;
}

bool Poll(ScriptCondition& condition, ScriptStatement& statement) {
    ScopedValue busy(statement.Busy, true);
    ScopedValue embedded(ScriptRuntime.embedded, &statement.EmbeddedVariables);
    // Without an occurrence nothing latches, no timers start and no event values are bound, so the
    // same condition can be polled again and again.
    return Evaluation{statement}.Evaluate(condition) == Evaluation::Met;
}

void DeliverScriptEvent(const ScriptEventOccurrence& occurrence, ScriptContext& context) {
    ScriptScope scope(context);
    DeliverToStatements(context.Statements, occurrence, context);
    // The size is read afresh on each round and the lists are reached by index, so call lists
    // added during delivery are visited too.
    for (size_t i = 0; i < context.CallLists.size(); i++)
        DeliverToStatements(*context.CallLists[i], occurrence, context);
}
