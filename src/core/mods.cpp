#include "core/mods.h"

#include "core/unbuilt.h"

static std::vector<std::unique_ptr<ModRecord>> Mods;

const std::vector<std::unique_ptr<ModRecord>>& ModList() { return Mods; }
ModRecord* FindMod(const char*) { return nullptr; }
bool IsModActive(const ModRecord* mod) { return mod && !mod->Disabled; }
bool ModsAllowAchievements() { return true; }
void RescanMods(const char*) { UNBUILT(); }
bool WriteModConfig(const char*) { return true; }
ModRecord* MountDataLayer(const char*, bool) {
    UNBUILT();
    return nullptr;
}
bool UnmountDataLayer(ModRecord*) { return false; }
ModRecord* LoadMapSpecificMod(const char*, const MapStruct*, bool) {
    UNBUILT();
    return nullptr;
}
void UnmountMapMods(const MapStruct*) {}
void FreeMods() { Mods.clear(); }
