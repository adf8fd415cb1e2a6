#include "core/unbuilt.h"

#include "net/ai_setting_messages.h"
#include "net/chat_messages.h"
#include "net/construction_messages.h"
#include "net/diplomacy_messages.h"
#include "net/event_messages.h"
#include "net/explosion_messages.h"
#include "net/game_info.h"
#include "net/heartbeat_messages.h"
#include "net/map_messages.h"
#include "net/network_session.h"
#include "net/pause_messages.h"
#include "net/player_setting_messages.h"
#include "net/queued_units.h"
#include "net/rating_messages.h"
#include "net/reconnect_messages.h"
#include "net/reserve_messages.h"
#include "net/room_messages.h"
#include "net/script_messages.h"
#include "net/unit_creation_messages.h"
#include "net/unit_order_messages.h"
#include "net/unit_setting_messages.h"
#include "net/unit_state_messages.h"
#include "net/unit_supply_messages.h"
#include "net/vote_messages.h"

void SendAIDisabledWeapons(int, int, int32_t) { UNBUILT(); }
void SendAIAttackers(int, int32_t) { UNBUILT(); }
void SendAIForceSetting(int, AIForceSetting, int32_t, bool) { UNBUILT(); }
void SendAILimitedAttack(int, int32_t) { UNBUILT(); }
void SendAIBlocked(int, int32_t, int32_t) { UNBUILT(); }
void SendAIForcedDefenceRegion(int, int, bool) { UNBUILT(); }

void SendKeepAlive() { UNBUILT(); }
void SendChat(uint64_t, int, int, std::string_view, bool) { UNBUILT(); }
void SendGameOver(int) { UNBUILT(); }
void RequestGameEnd() { UNBUILT(); }
void EndNetworkGame() { UNBUILT(); }
void SendMapCellArea(int, int, int, int, int) { UNBUILT(); }

void SendConstructionQueue(int, const ConstructionQueue&, bool, bool) { UNBUILT(); }
void RequestConstruction(int, const ConstructionItem&, bool, int) { UNBUILT(); }
void RequestConstructionRemove(int, const ConstructionItem&) { UNBUILT(); }
void RequestConstructionMove(int, const ConstructionItem&) { UNBUILT(); }
void AppendConstructionItems(const ConstructionQueue&) { UNBUILT(); }

void SendEventNotify(int, int, float, float, Unit*, Unit*, int) { UNBUILT(); }
void SendEventNotifyType(int, int, UnitType*, MissileType*, bool, int) { UNBUILT(); }
void SendEventNotifyCity(int, int, City*, int) { UNBUILT(); }
void SendEventNotifyTech(int, int, Technology*, int) { UNBUILT(); }
void SendEventFilter(int, int, bool, bool) { UNBUILT(); }
void SendEventAutopause(int, bool) { UNBUILT(); }

void SendExplosionResult(Unit&, const Explosion&, const std::vector<ExplosionHit>&, Unit*, bool) { UNBUILT(); }

void SendTickHeartbeat(int64_t, float, int32_t) { UNBUILT(); }
void SendRollback(TickKey) { UNBUILT(); }
void SendStartEndCountdown() { UNBUILT(); }
void StartEndCountdown() { UNBUILT(); }

void SendRegionOwnerChange(int, int) { UNBUILT(); }
void SendRegionOwnerChanges(const std::vector<std::pair<int, int>>&, bool) { UNBUILT(); }
void SendOwnershipMapReady() { UNBUILT(); }
void SendMapRebuild() { UNBUILT(); }

void RequestPause(bool) { UNBUILT(); }
void RequestResume(bool) { UNBUILT(); }
void RequestGameSpeed(int) { UNBUILT(); }
void SendPlayerPaused(int, int64_t, bool) { UNBUILT(); }
void SendPlayerResumed(int, bool, bool) { UNBUILT(); }
void SendPlayerGameSpeed(int, int, bool) { UNBUILT(); }
void CompletePauseIfConfirmed() { UNBUILT(); }

void RequestAPSplit(int) { UNBUILT(); }
void RequestEspionageSettings() { UNBUILT(); }
void RequestLocalResearchUpdate() { UNBUILT(); }
void RequestResearchUpdate(int, const std::vector<Technology*>&) { UNBUILT(); }
void RequestTargetDefcon(int) { UNBUILT(); }
void RequestShareIntelligence(int, int, int, int) { UNBUILT(); }
void SendAPSplit(int, bool) { UNBUILT(); }
void SendEspionageSettings(int, bool) { UNBUILT(); }
void SendResearchUpdate(int, const std::vector<Technology*>&, bool) { UNBUILT(); }
void SendIntelligenceUpdate(int, int, int, UnitType*, Technology*, int, bool) { UNBUILT(); }
void SendTargetDefcon(int, int, bool) { UNBUILT(); }

void NotifyDeparture(uint64_t, bool, bool) { UNBUILT(); }
void SendClientDisconnected() { UNBUILT(); }
void SendPeerLagging(uint64_t, bool) { UNBUILT(); }
void PublishOwnRating() { UNBUILT(); }

void RequestFullSync() { UNBUILT(); }
void WriteUnitSync(BitStream&) { UNBUILT(); }
void SendUnitSyncToPeer(uint64_t) { UNBUILT(); }

void SendReserveChange(int, UnitType*, MissileType*, int, bool) { UNBUILT(); }
void ChangeMissileReserve(int, MissileType&, int) { UNBUILT(); }
void ChangeUnitReserve(int, UnitType&, int) { UNBUILT(); }
void SendUnitWithdrawn(int, Unit&) { UNBUILT(); }
void RequestTakeReserveUnit(int, UnitType&) { UNBUILT(); }
void SendTakeReserveUnit(int, UnitType*, bool, bool) { UNBUILT(); }

void RequestPlayerSlot(int) { UNBUILT(); }
void RequestLeaderPortrait(int, int) { UNBUILT(); }
void RequestMapSide(int, int) { UNBUILT(); }
void SendSideSetup(int) { UNBUILT(); }
void SendPlayerReady(bool) { UNBUILT(); }
void GiveSlotToComputer(int) { UNBUILT(); }
void CloseGameRoom() { UNBUILT(); }

void SendScriptState(int, std::span<const uint8_t>) { UNBUILT(); }
void SendScriptAction(int, int, int) { UNBUILT(); }
void SendScriptAction2(int, int, int, int) { UNBUILT(); }
void SendMissionCommand(std::string_view, int, int) { UNBUILT(); }
void SendScriptMessage(std::string_view, bool, bool, int, int, std::string_view) { UNBUILT(); }
void SendScriptSuspend(const std::vector<Unit*>&, bool, uint32_t, int) { UNBUILT(); }
void SendScriptVariable(int, int, const ScriptVariable&) { UNBUILT(); }
void SendScriptVariableRefs(int, int, int) { UNBUILT(); }
void SendScriptAddVariables(int, const std::vector<AddedScriptVariable>&) { UNBUILT(); }
void SendMissileAvailability(MissileType&, uint32_t, bool) { UNBUILT(); }

void RequestCreate(Unit&, Unit*, bool) { UNBUILT(); }
void RequestCreateGroup(Unit&, const std::vector<Unit*>&) { UNBUILT(); }
void RequestDeploy(Unit&) { UNBUILT(); }
void SendCreateUnit(Unit&, Unit*, bool, bool) { UNBUILT(); }
void SendCreateUnitGroup(Unit&, const std::vector<Unit*>&, bool) { UNBUILT(); }
void SendUnitDeploy(Unit&, bool) { UNBUILT(); }

void RequestUnitOrder(Unit&, bool) { UNBUILT(); }
void SendUnitOrder(Unit&, bool, bool) { UNBUILT(); }
void SendUnitPathAndOrders(Unit&) { UNBUILT(); }
void SendUnitPath(Unit&) { UNBUILT(); }
void WriteMovementState(Unit&, BitStream&, bool, bool, bool) { UNBUILT(); }
void ReadMovementState(Unit&, BitStream&, bool, int64_t) { UNBUILT(); }
void ReadMovementState(GameMessage&, BitStream&, bool, int64_t) { UNBUILT(); }

void RequestPatrolEnabled(Unit&, uint8_t) { UNBUILT(); }
void RequestPatrolPoints(Unit&, const GlobePoint*) { UNBUILT(); }
void RequestAutoState(Unit&, uint8_t) { UNBUILT(); }
void RequestStateUpdate(Unit&) { UNBUILT(); }
void RequestSetName(Unit&) { UNBUILT(); }
void SendPatrolEnabled(Unit&, uint8_t, bool) { UNBUILT(); }
void SendPatrolPoints(Unit&, const GlobePoint*, bool) { UNBUILT(); }
void SendAutoState(Unit&, uint8_t, bool) { UNBUILT(); }
void SendUnitState(Unit&, bool) { UNBUILT(); }
void SendUnitName(Unit&, bool) { UNBUILT(); }
void SendUnitChangeType(Unit&) { UNBUILT(); }

void SendUnitLeaveHost(Unit&, Unit&, WeaponConfig*) { UNBUILT(); }
void SendUnitEnterHost(Unit&, Unit&) { UNBUILT(); }
void SendUnitChangeHost(Unit&, Unit*, bool) { UNBUILT(); }
void SendUnitVisibility(Unit&, int) { UNBUILT(); }
void SendDelays(Unit&) { UNBUILT(); }
void SendUnitFire(Unit&, Unit&, int, int, int) { UNBUILT(); }
void SendBeamStart(MissileType&, Unit&, Unit*, const GlobePoint&, int, float, int) { UNBUILT(); }
void SendInRangeChange(Unit&, int32_t, int32_t) { UNBUILT(); }
void SendBlockerChange(Unit&, Unit&, bool) { UNBUILT(); }
void SendOccupiedSince(Unit&, int64_t) { UNBUILT(); }
void SendHealth(Unit&) { UNBUILT(); }
void SendUnitMissileSetting(Unit&, MissileType&, int) { UNBUILT(); }
void SendCityOccupied(Unit&) { UNBUILT(); }
void RequestDestroy(Unit&) { UNBUILT(); }
void PublishLastAttacked(Unit&) { UNBUILT(); }
void RequestKnownPosition(Unit&, int, const GlobePoint&) { UNBUILT(); }
void RequestForceWithdraw(int, int) { UNBUILT(); }
void SendUnitDestroy(Unit&, bool) { UNBUILT(); }
void SendLastAttacked(Unit&, bool) { UNBUILT(); }
void SendKnownPosition(Unit&, int, const GlobePoint&, bool) { UNBUILT(); }
void SendForceWithdraw(int, int, bool) { UNBUILT(); }

void RequestUnitWeaponConfig(Unit&, UnitType*, WeaponConfig*, bool) { UNBUILT(); }
void RequestRefillStorage(Unit&, bool) { UNBUILT(); }
void RequestRefill(Unit&, bool, bool) { UNBUILT(); }
void RequestSwitchMissile(Unit&, MissileType&, bool) { UNBUILT(); }
void RequestDefaultMissile(int, UnitType&, MissileType&, bool) { UNBUILT(); }
void SendUnitWeaponConfig(Unit&, UnitType*, WeaponConfig*, bool, bool) { UNBUILT(); }
void SendRefillStorage(Unit&, bool, bool) { UNBUILT(); }
void SendRefill(Unit&, bool, bool, bool) { UNBUILT(); }
void SendSwitchMissile(Unit&, MissileType&, bool, bool) { UNBUILT(); }
void SendDefaultMissile(int, UnitType&, MissileType&, bool, bool) { UNBUILT(); }

void WriteGameInfo(BitStream&, bool, bool) { UNBUILT(); }

bool IsWorldBeingReceived() {
    UNBUILT();
    return {};
}

void DrawNetworkOverlay() { UNBUILT(); }
