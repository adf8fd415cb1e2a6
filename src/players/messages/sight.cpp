/*
 * Carries what one player sees of one unit between processes. SendUnitVisibility packs the unit's
 * UID and that player's flags; on arrival DecodeVisibility unpacks them into a SightChange, and
 * ApplyVisibility stores them in the unit's record for the player. In the head world a unit that
 * comes into sight is first checked as an incoming missile, so the player can react to it.
 * SightKinds ties the decoder and the applier to the message ID.
 */
#include "net/messages/sight.h"

#include "core/memory/bit_stream.h"
#include "core/threads/world_slot.h"
#include "net/message_delivery.h"
#include "net/message_queue.h"
#include "net/messages/kinds.h"
#include "players/strike_reactions.h"
#include "rules/missiles/ai_categories.h"
#include "rules/missiles/values.h"
#include "rules/units/unit_type.h"
#include "seams/leaders.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/relations.h"
#include "state/units/questions.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "units/contacts/visibility_records.h"

// Who sees a unit, and what nations make of what they see coming.

namespace {

// The reads keep the order in which SendUnitVisibility writes: the UID, then the flags, which also
// yield the player's number.
Unit* DecodeVisibility(SightChange& change, BitStream& stream) {
    uint32_t uid = 0;
    stream.ReadUInt32(uid);
    VisibilityRecord record;
    change.player = ReadVisibilityFlags(stream, record);
    change.vis = record.vis;
    change.precise = record.precise;
    change.ghost = record.ghost;
    change.know_exists = record.know_exists;
    Unit* unit = FindMessageUnit(uid, ID_UNIT_VISIBILITY);
    // A number of PlayerCount or more gives null, because ApplyVisibility uses it as an index
    // without a test of its own.
    return change.player < PlayerCount ? unit : nullptr;
}

// The host's players answer to what they see coming.
void AnswerIncomingMissile(const Unit& missile, int player) {
    // The test for an empty order list has to precede the call of front() below.
    if (!missile.MissileType || missile.Owner < 0 || missile.CurrentOrder.empty()) return;
    const MissileType& type = *missile.MissileType;
    if (GetProjectedValue(type, ProductionCostProperty, missile.Owner) <= 0 || !HasTriggerResponseExplosion(type))
        return;
    const UnitOrder& order = missile.CurrentOrder.front();
    if (missile.IsPardoned && !IsAtWarWith(player, missile.Owner)) return;
    // The point aimed at decides who answers: a player who doesn't own the territory there does
    // nothing, however well he sees the missile.
    if (order.kind != otAttack || GetTerritoryOwnerAt(order.point.mapX, order.point.mapY) != player) return;
    bool strategic = IsInAICategory(type, StrategicCategory);
    if (strategic) AddWarStatEvent(player, missile.Owner, StrategicMissileSeen);
    // A strategic missile aimed at such a unit adds two events, a tactical one only this second
    // one.
    if ((strategic || IsInAICategory(type, TacticalCategory)) && order.target && order.target->Type->AttackIfDestroyed)
        AddWarStatEvent(player, missile.Owner, KeyUnitTargeted);
    AnswerNuclearStrike(player, missile.Owner, order.point, order.target);
}

void ApplyVisibility(Unit& unit, const SightChange& now) {
    const int player = now.player;
    VisibilityRecord& record = unit.Visibility[player];
    // Needs the old record.vis, so it must run before the overwrite; a repeated message with vis
    // already set brings no second answer.
    if (headWorld && !record.vis && now.vis) AnswerIncomingMissile(unit, player);
    bool appeared = !record.ghost && now.ghost;
    LearnsOf(player, unit);
    record.vis = now.vis;
    record.ghost = now.ghost;
    record.precise = now.precise;
    record.know_exists = now.know_exists;
    record.rattack.clear();
    record.rfollow.clear();
    if (now.vis || now.ghost) {
        RememberPlace(record, unit);
        record.ftseen = 0;
    }
    if (appeared && PlayerTable[player].AI && PlayerTable[player].AIStrategy) RecordSightedDefence(player, unit);
    if (player == LocalPlayer && (now.vis || now.ghost)) Happened.unitSeen(unit, !now.vis);
}

constexpr MessageKind SightKinds[] = {
    {.id = ID_UNIT_VISIBILITY,
     .name = "ID_UNIT_VISIBILITY",
     .flags = AuthorityMessage,
     .decodeSight = DecodeVisibility,
     .applySight = ApplyVisibility},
};

}  // namespace

constexpr MessageFamily SightMessages = SightKinds;

// Sends the record as it stands, so change unit.Visibility[player] before the call, as
// ShareIntelligence does.
void SendUnitVisibility(Unit& unit, int player) {
    BitStream stream;
    StartMessage(stream, ID_UNIT_VISIBILITY);
    stream.WriteUInt32(unit.UID);
    WriteVisibilityFlags(unit.Visibility[player], stream, player);
    BroadcastMessage(stream);
}
