#include "core/unbuilt.h"

#include "net/game_info.h"
#include "net/queued_units.h"
#include "net/senders.h"

bool IsNetworkGame() {
    UNBUILT();
    return {};
}
void ProcessNetworkFrame() { UNBUILT(); }
void PumpNetworkCallbacks() { UNBUILT(); }
void SendConstructionQueue(int, const ConstructionQueue&, bool, bool) { UNBUILT(); }
void SendReserveChange(int, UnitType*, MissileType*, int, bool) { UNBUILT(); }
void SendTakeReserveUnit(int, UnitType*, bool, bool) { UNBUILT(); }
void SendResearchUpdate(int, const std::vector<Technology*>&, bool) { UNBUILT(); }
void SendIntelligenceUpdate(int, int, int, UnitType*, Technology*, int, bool) { UNBUILT(); }
void RequestUnitWeaponConfig(Unit&, UnitType*, WeaponConfig*) { UNBUILT(); }
void SendUnitVisibility(Unit&, int) { UNBUILT(); }
void SendEventNotify(int, int, float, float, Unit*, Unit*, int) { UNBUILT(); }
void SendEventNotifyType(int, int, UnitType*, MissileType*, bool, int) { UNBUILT(); }
void SendEventNotifyCity(int, int, City*, int) { UNBUILT(); }
void SendEventNotifyTech(int, int, Technology*, int) { UNBUILT(); }
void SendRegionOwnerChange(int, int) { UNBUILT(); }
void SendRegionOwnerChanges(const std::vector<std::pair<int, int>>&, bool) { UNBUILT(); }
void SendOwnershipMapReady() { UNBUILT(); }
void SendMapRebuild() { UNBUILT(); }
void RequestForceWithdraw(int, int) { UNBUILT(); }
void WriteGameInfo(BitStream&, bool, bool) { UNBUILT(); }
Unit* FindQueuedUnit(uint32_t, bool) {
    UNBUILT();
    return nullptr;
}
bool IsWorldBeingReceived() {
    UNBUILT();
    return false;
}
