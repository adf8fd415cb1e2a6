#include "core/unbuilt.h"

#include "net/ai_setting_messages.h"
#include "net/chat_messages.h"
#include "net/construction_messages.h"
#include "net/event_messages.h"
#include "net/explosion_messages.h"
#include "net/game_info.h"
#include "net/map_messages.h"
#include "net/network_session.h"
#include "net/player_setting_messages.h"
#include "net/queued_units.h"
#include "net/rating_messages.h"
#include "net/reconnect_messages.h"
#include "net/reserve_messages.h"
#include "net/room_messages.h"
#include "net/script_messages.h"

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

void SendRegionOwnerChange(int, int) { UNBUILT(); }
void SendRegionOwnerChanges(const std::vector<std::pair<int, int>>&, bool) { UNBUILT(); }
void SendOwnershipMapReady() { UNBUILT(); }
void SendMapRebuild() { UNBUILT(); }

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

void WriteGameInfo(BitStream&, bool, bool) { UNBUILT(); }

bool IsWorldBeingReceived() {
    UNBUILT();
    return {};
}

void DrawNetworkOverlay() { UNBUILT(); }
