/*
 * Carries what a script does in one world to the others, as a family of messages. The Form of a
 * message both writes and reads its fields, so both sides must take the same branches in the same
 * order; each branch therefore depends on fields that have already gone through. Apply then brings
 * the result into the receiving world, through the player's script context for statements and
 * variables, or through the published actions for the rest.
 */
#include "net/messages/scripts.h"

#include <algorithm>

#include "core/memory/bit_stream.h"
#include "script/published_actions.h"
#include "script/script_context.h"
#include "state/units/unit.h"
#include "state/world_state.h"

namespace {

// Both sides work this out from the action, which goes first, so the form needs no flag for the
// second value.
constexpr bool TakesTwoValues(ScriptAction action) {
    return action == ScriptAction::Invasion || action == ScriptAction::DisableCategories ||
           action == ScriptAction::EnableCategories;
}

constexpr MessageKind ScriptKinds[] = {
    MessageRow<StatementsChange>("ID_SCRIPT_STATE", BlockingMessage | AuthorityMessage),
    MessageRow<ScriptActs>("ID_SCRIPT_ACTION", BlockingMessage | AuthorityMessage),
    MessageRow<SuspensionChange>("ID_SCRIPT_SUSPEND", AuthorityMessage),
    MessageRow<VariableChanges>("ID_SCRIPT_SET_VARIABLE", BlockingMessage | AuthorityMessage),
    MessageRow<VariableIsReleased>("ID_SCRIPT_VARIABLE_REFS", BlockingMessage | AuthorityMessage),
    MessageRow<VariablesCome>("ID_SCRIPT_ADD_VARIABLES", BlockingMessage | AuthorityMessage),
    MessageRow<MissileAvailability>("ID_SCRIPT_FLAGS", AuthorityMessage),
};

}  // namespace

constexpr MessageFamily ScriptMessages = ScriptKinds;

// ---- Statements ----

void StatementsChange::Form(MessageForm& form) {
    BitStream& stream = form.Stream();
    auto length = static_cast<uint32_t>(changes.size());
    form.Player(player);
    if (form.Writing()) {
        form(length);
        return stream.WriteAlignedBytes(changes.data(), length);
    }
    // The length is checked before the buffer is sized by it.
    if (!stream.ReadCount(length, 8)) return stream.Fail();
    changes.resize(length);
    if (length) stream.ReadAlignedBytes(changes.data(), length);
}
// The bytes stay unread until now, because it takes the player's script context to make sense of
// them.
void StatementsChange::Apply() {
    BitStream stream(changes.data(), changes.size());
    GetScriptContext(player).ApplyStateMessage(stream);
}

// ---- Variables ----

void VariableChanges::Form(MessageForm& form) {
    form.Player(player);
    form(slot);
    form.Require(ExchangeTypedValue(form.Fields(), value));
}
void VariableChanges::Apply() {
    // Slots count from 0 and ids from 1. A change for an empty slot is dropped, and Assign keeps
    // the variable's own type.
    if (ScriptVariable* variable = GetScriptContext(player).Variables.Find(int64_t(slot) + 1))
        variable->Assign(std::move(value));
}

void VariableIsReleased::Apply() { GetScriptContext(player).Variables.ReleaseSlot(slot, references); }

void VariablesCome::Form(MessageForm& form) {
    form.Player(player);
    form.Several<uint16_t>(variables, [&](Addition& added) {
        // A reader starts with additions that hold no variable yet, and ExchangeVariable needs one
        // to fill.
        if (!added.variable) added.variable = MakeDeep<ScriptVariable>();
        form.Require(ExchangeVariable(form.Fields(), *added.variable, true));
        form(added.slot, added.references);
        // SetSlot grows the table to whatever slot it is given, so the bound must hold before
        // Apply.
        form.Require(added.slot >= 0 && added.slot < VariableArray::MaxSlots);
    });
}
// What the slot held is replaced, and a count below 1 is raised to 1, since a variable without
// references would count as an empty slot.
void VariablesCome::Apply() {
    for (Addition& added : variables)
        GetScriptContext(player).Variables.SetSlot(added.slot, std::move(*added.variable),
                                                   std::max(added.references, 1));
}

// ---- Actions ----

void ScriptActs::Form(MessageForm& form) {
    form(action);
    const auto kind = ScriptAction(action);
    // Missions and messages return before the player is exchanged; they are not tied to one.
    if (kind == ScriptAction::Mission) return form(text, change, value);
    if (kind == ScriptAction::Message) {
        // An empty text goes as isShown alone. Otherwise hasPortrait travels with the other
        // fields, and the portrait follows only if there is one.
        bool isShown = !text.empty(), hasPortrait = !portrait.empty();
        form(isShown);
        if (isShown) form(text, dims, withoutOK, position, justification, hasPortrait);
        if (isShown && hasPortrait) form(portrait);
        return;
    }
    form.Player(player);
    form(value);
    if (TakesTwoValues(kind)) form(second);
}
void ScriptActs::Apply() {
    const auto kind = ScriptAction(action);
    if (kind == ScriptAction::Mission)
        ApplyScriptMissionAction(text, change, value);
    else if (kind == ScriptAction::Message)
        ApplyScriptMessageAction(text, dims, withoutOK, position, justification, portrait);
    else
        ApplyScriptAIAction(action, player, value, second);
}

// ---- Rest for units and computer players ----

void SuspensionChange::Form(MessageForm& form) {
    form.Several<uint16_t>(units, [&](Unit*& unit) { form.IfKnown(unit); });
    // A unit that this world doesn't know is read as null, and Apply would dereference it.
    if (!form.Writing()) std::erase(units, nullptr);
    form(players, suspended, activity);
}
void SuspensionChange::Apply() {
    for (Unit* unit : units) unit->AISuspended = suspended;
    SuspendPlayers(players, activity, suspended);
    // Activity 0 is ScriptValueKind::None: no single activity is meant, so the players' units are
    // suspended or resumed too.
    if (activity == 0) SuspendUnitsOf(players, suspended);
    // Resuming transports does not bring the dropped ones back.
    if (activity == int(ScriptValueKind::Transport) && suspended) DropQueuedTransports(players);
}

// ---- Missiles that players may not have ----

void MissileAvailability::Apply() { SetMissileTypeDisabled(*type, players, disabled); }
