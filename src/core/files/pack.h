#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

// One file in a pack archive.
struct PackEntry {
    std::string name;  // as it was packed
    const std::string* dataPath = nullptr;
    uint64_t offset = 0;
    uint32_t storedSize = 0;
    uint32_t size = 0;
    uint32_t crc = 0;  // of the file itself
    bool compressed = false;

    // The file itself; a damaged entry gives false and a line in the log.
    bool Read(std::vector<uint8_t>& bytes) const;
};

// An open archive: an encrypted index NAME.k9i and the data NAME.k9p.
class PackArchive {
  public:
    // Null when there is no such archive or when it is damaged, which the log then tells.
    static std::unique_ptr<PackArchive> Open(const std::string& path);
    PackArchive(const PackArchive&) = delete;
    PackArchive& operator=(const PackArchive&) = delete;

    // In any letter case and with either slash; null without one. Valid as long as the archive is open.
    const PackEntry* FindEntry(std::string_view name) const;
    const std::unordered_map<std::string, PackEntry>& Entries() const { return m_entries; }  // by folded name

  private:
    PackArchive() = default;
    std::string m_dataPath;
    std::unordered_map<std::string, PackEntry> m_entries;
};

// Makes the archive `path` of the files below a folder; the key has 32 hexadecimal digits. Throws std::runtime_error.
void WritePackArchive(const std::string& folder, const std::string& path, const std::string& key);

void OpenDataPacks();                  // the base pack "Pack150"
void CloseDataPacks();                 // the base pack and the map's
void OpenMapPack(const char* folder);  // the pack "map" in that folder takes the place of the last map's
const PackArchive* DataPack();         // the base pack, or null
const PackArchive* MapPack();          // or null
