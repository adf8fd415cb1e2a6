#pragma once

#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <memory>
#include <string>
#include <vector>

// Which of the layers that hold a file an opening may look at.
struct LayerChoice {
    enum Kind {
        All,       // the first that holds it
        Original,  // the game's own data, no mods
        Previous,  // those behind the one named by `mod`, a FileStruct::Layer; Original for the game's own data
        Mod,       // the mod or mounted folder named by `mod` alone
        User,      // the user folder alone
    };
    Kind kind = All;
    std::string mod;
};

// A file opened by its name in the game's data: "Units/Units.txt", in any letter case and with either slash.
// Reading looks through the faction folder, the user folder, the mods in their order, the map's pack, the base pack and
// the data folder; a mod's pack comes before its folder. Writing goes to the user folder: a new file is written beside
// the old one and takes its place when it is closed, so a failure half-way leaves the old one.
class FileStruct {
  public:
    FileStruct();
    ~FileStruct();
    FileStruct(FileStruct&&) noexcept;
    FileStruct& operator=(FileStruct&&) noexcept;

    // Modes as for fopen. Gives false when the file can't be opened; with mustOpen that is a fatal error.
    bool Open(const char* name, const char* mode, bool mustOpen = false);
    bool OpenLayer(const char* name, const LayerChoice& choice);  // for reading
    bool IsOpen() const;

    // Exactly `size` bytes, else a fatal error.
    void Read(void* buffer, size_t size);
    void Write(const void* data, size_t size);
    size_t ReadUpTo(void* buffer, size_t size);
    // Numbers have a decimal point whatever the system's locale says.
    void Printf(const char* format, ...) __attribute__((format(printf, 2, 3)));
    void Seek(int64_t offset, int origin = SEEK_SET);
    int64_t Tell() const;
    int64_t Size() const;

    void Close();

    // These stay after closing.
    const std::string& Name() const { return m_name; }    // as it was found
    const std::string& Mod() const { return m_mod; }      // the mod it came from; empty for the game's own data
    const std::string& Layer() const { return m_layer; }  // names that mod, the user folder or a mounted folder's part
    int Faction() const { return m_faction; }  // the faction whose folder it was found in, 1 and up; 0 for none

  private:
    struct Opened;
    bool OpenForWriting(const char* name, const char* mode);
    bool Finish();
    [[noreturn]] void FailWriting();

    std::unique_ptr<Opened> m_opened;
    std::string m_name;
    std::string m_mod, m_layer;
    int m_faction = 0;
};

// Ends the program, or the guarded load, with "Error %sing file %s - %s\n". The operation is "open", "read", "writ"
// or "seek".
[[noreturn]] void FailFileOperation(const FileStruct& file, const char* operation);
[[noreturn]] void FailFileOperation(const char* name, const char* operation);

bool FileExists(const char* name, const char* mod = nullptr);
// The whole of a file; false when there is none.
bool ReadWholeFile(const char* name, std::vector<uint8_t>& bytes);
// Removes a file of the user folder; false when there was none.
bool DeleteUserFile(const char* name);

// The names of a folder's files, or of its sub-folders, over all layers, each once, sorted without regard to case.
std::vector<std::string> ListDataFolderFiles(const char* folder, bool folders = false);
