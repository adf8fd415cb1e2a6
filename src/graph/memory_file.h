#pragma once

#include <cstdint>
#include <memory>
#include <vector>

struct ALLEGRO_FILE;
struct ALLEGRO_FILE_INTERFACE;

using SharedBytes = std::shared_ptr<const std::vector<uint8_t>>;

// Bytes as a file that Allegro's readers take. Closing it lets go of them. Never null.
ALLEGRO_FILE* OpenMemoryFile(std::vector<uint8_t> bytes);
ALLEGRO_FILE* OpenMemoryFile(SharedBytes bytes);

// While one lives, the files that Allegro opens by name on this thread, for reading, are those of the game's data.
class DataFileScope {
  public:
    DataFileScope();
    ~DataFileScope();
    DataFileScope(const DataFileScope&) = delete;
    DataFileScope& operator=(const DataFileScope&) = delete;

  private:
    const ALLEGRO_FILE_INTERFACE* before;
};
