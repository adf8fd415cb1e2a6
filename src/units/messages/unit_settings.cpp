/*
 * Carries changes of a unit's settings between worlds: patrol switches and points, auto flags,
 * state, type and name. The Request functions send a message that either asks for a change or
 * announces it; patrol switches may be deferred first. Answer handles a wish by changing the unit
 * and telling the outcome, while Apply takes over what was told. Patrol switches and auto flags
 * are held twice, as confirmed and as requested values, so that an incoming message leaves
 * unanswered clicks alone.
 */
#include "net/messages/unit_settings.h"

#include <algorithm>

#include "core/text/text.h"
#include "core/threads/world_slot.h"
#include "net/messages/peer_forms.h"
#include "rules/units/states.h"
#include "rules/units/unit_type.h"
#include "state/player.h"
#include "state/units/unit.h"
#include "state/units/unit_class.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "units/deferred_commands.h"
#include "units/movement/motion.h"
#include "units/orders/cursor.h"
#include "units/orders/new_orders.h"
#include "units/selection_group.h"
#include "units/unit_queries.h"

namespace {

constexpr MessageKind UnitSettingKinds[] = {
    MessageRow<EnablePatrols>("ID_UNIT_PATROL_ENABLED_STATE"),
    MessageRow<SetAutoFlags>("ID_UNIT_SET_AUTO_STATE"),
    MessageRow<SetUnitState>("ID_UNIT_UPDATE_STATE", BlockingMessage),
    MessageRow<SetPatrolPoints, WishPatrolPoint>("ID_UNIT_SET_PATROL_POINTS"),
    MessageRow<TurnIntoType>("ID_UNIT_CHANGE_TYPE", AuthorityMessage),
    MessageRow<NameUnit>("ID_UNIT_SET_NAME"),
    MessageRow<SelectionGroupChanges>("ID_SELECTION_GROUP"),
};

}  // namespace

constexpr MessageFamily UnitSettingMessages = UnitSettingKinds;

// The panel may already ask for more than has been confirmed.
void EnablePatrols::Apply() {
    const uint8_t old = unit->PatrolEnabledBitscale;
    // Only bits that this message changes reach the requested ones. With old 011 and patrols 001
    // the mask is 001 | ~011, which clears bit 1 and leaves a still unanswered bit 2 as it is.
    if (patrols & ~old)
        unit->RequestedPatrolBitscale |= patrols & ~old;
    else
        unit->RequestedPatrolBitscale &= static_cast<uint8_t>(patrols | ~old);
    unit->PatrolEnabledBitscale = patrols;
}
void EnablePatrols::Answer(const MessageSender&) {
    unit->PatrolEnabledBitscale = unit->RequestedPatrolBitscale = patrols;
    Tell(*this);
}

void SetPatrolPoints::Apply() { unit->PatrolPoints = std::move(points); }
// The reply is a SetPatrolPoints with the whole resulting list, not the wish itself.
void WishPatrolPoint::Answer(const MessageSender&) {
    if (none)
        unit->PatrolPoints.clear();
    else
        SetPatrolPointsFromOrders(*unit, point);
    Tell(SetPatrolPoints{unit, unit->PatrolPoints});
}

void SetAutoFlags::Apply() {
    // Read before the flags change, since KeepPatrolInPlace needs the base from before and after
    // the switch.
    const Unit* before = GetPatrolBase(*unit, unit->Host);
    // Of what has been switched since the request nothing is taken back: the next click sends all of them.
    const int changed = unit->AutoFlags ^ flags;
    // With AutoFlags 01, requested 11 and flags 00 only bit 0 has changed: the requested value
    // becomes 10 and keeps the pending bit 1.
    unit->RequestedAutoFlags = uint8_t((unit->RequestedAutoFlags & ~changed) | (flags & changed));
    unit->AutoFlags = flags;
    KeepPatrolInPlace(*unit, before, GetPatrolBase(*unit, unit->Host));
}
void SetAutoFlags::Answer(const MessageSender&) {
    Apply();
    Tell(*this);
}

void SetUnitState::Apply() { unit->State = state; }
// The form that it fights in is no wish, but takes its time.
bool SetUnitState::Allows(int) {
    // Permission is never refused here; instead the message itself is trimmed to the flags that
    // may be wished for.
    state &= WaitsForGuests | WaitsForMissiles | CalledBack;
    return true;
}
void SetUnitState::Answer(const MessageSender&) {
    if (!unit->OnMap) state &= ~CalledBack;  // it has landed meanwhile
    Apply();
    Tell(*this);
}

void TurnIntoType::Form(MessageForm& form) {
    form(unit, type);
    // Either pointer can be null after reading, so both are tested before CanTurnInto looks at the
    // types.
    if (!form.Writing() && unit && type) form.Require(CanTurnInto(*unit->Type, *type));
}
void TurnIntoType::Apply() {
    // Raised while the unit still has its old type, so listeners can compare the two.
    Happened.unitChangesType(*unit, *type);
    ChangeType(*unit, type);
}

void NameUnit::Form(MessageForm& form) {
    form.Speaker(unit);
    form.Line(name, LongestPeerText);
}
void NameUnit::Apply() { unit->OwnName = name; }
void NameUnit::Answer(const MessageSender&) {
    Apply();
    Tell(*this);
}

void RequestPatrolEnabled(Unit& unit, uint8_t patrols) {
    if (DefersUnitCommands()) {
        DeferredUnitCommand command;
        command.unit = &unit;
        command.code = DeferredUnitCommand::ChangePatrols;
        command.flag = patrols;
        AddDeferredCommand(std::move(command));
        return;
    }
    TellOrAsk(EnablePatrols{&unit, patrols});
}

// A null point asks for clearing. When telling, the point is ignored and the unit's present list
// goes out, so the caller must have changed that list already.
void RequestPatrolPoints(Unit& unit, const GlobePoint* point) {
    if (IsRequest())
        Ask(WishPatrolPoint{&unit, !point, point ? point->vector : Vec3{}});
    else
        Tell(SetPatrolPoints{&unit, unit.PatrolPoints});
}

void RequestStateUpdate(Unit& unit) { TellOrAsk(SetUnitState{&unit, unit.State}); }
void RequestSetName(Unit& unit) { TellOrAsk(NameUnit{&unit, unit.OwnName.c_str()}); }
