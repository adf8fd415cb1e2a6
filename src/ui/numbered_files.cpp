/*
 * Lists, marks and numbers files whose names differ only in a running number. A search ends at the
 * first number without a file, so deleting overwrites the beginning of a file and leaves the file
 * in place. A file whose name can't be read, or is empty, counts as deleted.
 */
#include "ui/numbered_files.h"

#include <cstring>
#include <limits>

#include "core/files/file.h"
#include "core/text/parser.h"

namespace {

constexpr size_t BinaryNameBytes = 64;
// Eight bytes, as many as SaveName has, so the mark covers just that keyword and ReadTextName no
// longer finds it.
constexpr char DeletedMark[] = "deleted ";

std::string MakePath(const char* prefix, int number, const char* suffix) {
    return prefix + std::to_string(number) + suffix;
}

std::string ReadTextName(const std::string& path) {
    Parser reader;
    if (!reader.OpenFile(path.c_str()) || !reader.MatchKeyword("SaveName")) return {};
    return reader.ReadString();
}

std::string ReadBinaryName(const std::string& path) {
    FileStruct file;
    char name[BinaryNameBytes] = {};
    if (!file.Open(path.c_str(), "rb")) return {};
    file.ReadUpTo(name, sizeof name);
    // A name that fills all 64 bytes has no zero at its end, so the length is bounded.
    return std::string(name, strnlen(name, sizeof name));
}

}  // namespace

std::vector<SavedFileEntry> ListNumberedFiles(const char* prefix, const char* suffix, bool textFile) {
    std::vector<SavedFileEntry> entries;
    for (int number = 1; number < std::numeric_limits<int>::max(); number++) {
        std::string path = MakePath(prefix, number, suffix);
        if (!FileExists(path.c_str())) break;
        SavedFileEntry entry;
        InitSavedFileEntry(entry, path, textFile);
        if (!entry.deleted) entries.push_back(std::move(entry));
    }
    return entries;
}

void InitSavedFileEntry(SavedFileEntry& entry, const std::string& path, bool textFile) {
    entry = {.displayName = textFile ? ReadTextName(path) : ReadBinaryName(path), .path = path, .textFile = textFile};
    entry.deleted = entry.displayName.empty();
}

void MarkSavedEntryDeleted(SavedFileEntry& entry) {
    // Set first, so the entry counts as deleted even if the file can't be opened below.
    entry.deleted = true;
    FileStruct file;
    if (!file.OpenLayer(entry.path.c_str(), {LayerChoice::User, {}})) return;
    std::string bytes(size_t(file.Size()), '\0');
    file.Read(bytes.data(), bytes.size());
    const std::string mark = entry.textFile ? DeletedMark : std::string(BinaryNameBytes, '\0');
    // The rest of the file is written back unchanged. A binary file shorter than 64 bytes grows to
    // that length.
    bytes.replace(0, mark.size(), mark);
    // In the old one's place: that may be a link to somebody's letters.
    file.Open(entry.path.c_str(), "wb", true);
    file.Write(bytes.data(), bytes.size());
    file.Close();
}

int FindFreeNumberedFile(const char* prefix, const char* suffix) {
    for (int number = 1; number < std::numeric_limits<int>::max(); number++) {
        // A file marked as deleted still exists, so its number isn't given out again.
        if (!FileExists(MakePath(prefix, number, suffix).c_str())) return number;
    }
    return -1;
}
