#include "net/messages/sieges.h"

#include "core/threads/world_slot.h"
#include "players/relation_changes.h"
#include "players/strike_reactions.h"
#include "seams/leaders.h"
#include "state/map/city.h"
#include "state/player.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "units/sieges/siege.h"

// Sieges of cities, what nations make of them, and orders to leave a country.

namespace {

constexpr MessageKind SiegeKinds[] = {
    MessageRow<BesiegedSince>("ID_UNIT_CHANGE_OCCUPIED_SINCE", AuthorityMessage),
    MessageRow<FurtherChange>("ID_MISC_UPDATE", MemberMessage),
};

}  // namespace

constexpr MessageFamily SiegeMessages = SiegeKinds;

void BesiegedSince::Apply() {
    Unit& city = *unit;
    city.BesiegedSince = tick;
    city.BesiegedBy = {};
    if (city.City && tick < 0) city.City->ToldAsTaken.reference = false;
    int owner = city.Owner;
    if (!headWorld || !city.City || city.BesiegedSince <= 0 || owner < 0 || !PlayerTable[owner].Active) return;
    int besieger = FirstPlayerOfMask(GetBesiegerMask(city, false));
    if (besieger < 0 || besieger == owner || IsAttackBlockedWith(owner, besieger)) return;
    bool allied = IsAlliedWith(owner, besieger);
    if (!allied && IsInAttackersBitscale(owner, besieger)) return;
    if (allied && IsPermanentAllyOf(besieger, owner)) return;
    NoteAttackingPlayer(owner, besieger, false, city.City->RegionIndex);
    if (allied)
        PunishTreason(besieger, owner);
    else
        QueueRelationChange(owner, besieger, RelationWar, 0);
}

// ---- Further changes ----

void FurtherChange::Form(MessageForm& form) {
    form(kind);
    if (kind == CityTaken) {
        form(unit);
        if (!form.Writing()) form.Require(unit && unit->City);
    } else if (kind == ForceWithdraw) {
        form.Player(player);
        form.Player(other);
    } else if (kind == ForcedDefenceRegion) {
        form.Player(player);
        form(region, remove);
    } else {
        form.MakeVoid();
    }
}

void FurtherChange::Apply() {
    if (kind == CityTaken) {
        if (!std::exchange(unit->City->ToldAsTaken.reference, true)) Happened.cityTaken(*unit);
    } else if (kind == ForceWithdraw) {
        OrderWithdrawal(player, other);
    } else {
        EditForcedDefenceRegions(player, region, remove);
    }
}

// Of other players' processes nothing is needed: the host sees for itself what they tell of.
void FurtherChange::Answer(const MessageSender& sender) {
    if (sender.remote || kind != ForceWithdraw) return;
    Apply();
    Tell(*this);
}

// A client's own change in its reference world is enough there; the host makes it for all others.
void RequestForceWithdraw(int player, int other) {
    FurtherChange change{.kind = FurtherChange::ForceWithdraw, .player = player, .other = other};
    change.Apply();
    TellOrAsk(change);
}
