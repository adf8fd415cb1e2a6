#include "core/unbuilt.h"

#include "net/chat_messages.h"
#include "net/departure_messages.h"
#include "net/event_messages.h"
#include "net/game_info.h"
#include "net/network_session.h"
#include "net/queued_units.h"
#include "net/rating_messages.h"
#include "net/room_messages.h"
#include "net/script_messages.h"

void SendKeepAlive() { UNBUILT(); }
void SendChat(uint64_t, int, int, std::string_view, bool) { UNBUILT(); }
void SendGameOver(int) { UNBUILT(); }
void RequestGameEnd() { UNBUILT(); }
void EndNetworkGame() { UNBUILT(); }
void SendMapCellArea(int, int, int, int, int) { UNBUILT(); }

void SendEventNotify(int, int, float, float, Unit*, Unit*, int) { UNBUILT(); }
void SendEventNotifyType(int, int, UnitType*, MissileType*, bool, int) { UNBUILT(); }
void SendEventNotifyCity(int, int, City*, int) { UNBUILT(); }
void SendEventNotifyTech(int, int, Technology*, int) { UNBUILT(); }
void SendEventFilter(int, int, bool, bool) { UNBUILT(); }
void SendEventAutopause(int, bool) { UNBUILT(); }

void NotifyDeparture(uint64_t, bool, bool) { UNBUILT(); }
void SendClientDisconnected() { UNBUILT(); }
void SendPeerLagging(uint64_t, bool) { UNBUILT(); }
void PublishOwnRating() { UNBUILT(); }
void RequestLeaveSlot(uint64_t) { UNBUILT(); }
void BroadcastPlayerSurrender(int) { UNBUILT(); }
void SendRatingUpdates(bool) { UNBUILT(); }
void ResetNetworkSession() { UNBUILT(); }
void LeaveNetworkSession() { UNBUILT(); }
void ComputeDataChecksums() { UNBUILT(); }
bool ReadGameInfo(BitStream&) {
    UNBUILT();
    return false;
}

void RequestPlayerSlot(int) { UNBUILT(); }
void RequestLeaderPortrait(int, int) { UNBUILT(); }
void RequestMapSide(int, int) { UNBUILT(); }
void SendSideSetup(int) { UNBUILT(); }
void SendPlayerReady(bool) { UNBUILT(); }
void GiveSlotToComputer(int) { UNBUILT(); }
void CloseGameRoom() { UNBUILT(); }

void SendScriptState(int, std::span<const uint8_t>) { UNBUILT(); }
void SendScriptVariable(int, int, const ScriptVariable&) { UNBUILT(); }
void SendScriptVariableRefs(int, int, int) { UNBUILT(); }
void SendScriptAddVariables(int, const std::vector<AddedScriptVariable>&) { UNBUILT(); }

void WriteGameInfo(BitStream&, bool, bool) { UNBUILT(); }

bool IsWorldBeingReceived() {
    UNBUILT();
    return {};
}
