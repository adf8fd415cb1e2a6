#include "core/pack.h"

#include "core/unbuilt.h"

size_t PackEntry::ReadRaw(std::vector<uint8_t>&) const {
    UNBUILT();
    return 0;
}
bool PackEntry::Read(std::vector<uint8_t>&) const { return false; }
std::unique_ptr<PackArchive> PackArchive::Open(const std::string&) { return nullptr; }
const PackEntry* PackArchive::FindEntry(std::string_view) const { return nullptr; }
void OpenDataPacks() { UNBUILT(); }
void CloseDataPacks() {}
void OpenMapPack(const char*) { UNBUILT(); }
const PackArchive* DataPack() { return nullptr; }
const PackArchive* MapPack() { return nullptr; }
