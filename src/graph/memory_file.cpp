/*
 * Lets Allegro read files out of memory, through a table of callbacks that act on a MemoryFile
 * kept as the handle's user data. Handles come about in two ways: OpenMemoryFile wraps bytes that
 * the caller has, and while a DataFileScope lives Allegro opens names through OpenByName, which
 * reads the whole file first. Handles may share the same bytes, but each has its own position.
 */
#include "graph/memory_file.h"

#include <algorithm>
#include <cstring>

#include <allegro5/allegro.h>

#include "core/files/file.h"

namespace {

struct MemoryFile {
    SharedBytes bytes;
    size_t position = 0;
    bool pastEnd = false;
};

MemoryFile& Contents(ALLEGRO_FILE* file) { return *static_cast<MemoryFile*>(al_get_file_userdata(file)); }

void* OpenByName(const char* name, const char* mode) {
    std::vector<uint8_t> bytes;
    if (strchr(mode, 'w') || strchr(mode, 'a') || !ReadWholeFile(name, bytes)) return nullptr;
    return new MemoryFile{std::make_shared<const std::vector<uint8_t>>(std::move(bytes))};
}

bool Close(ALLEGRO_FILE* file) {
    delete &Contents(file);
    return true;
}

size_t Read(ALLEGRO_FILE* file, void* buffer, size_t size) {
    MemoryFile& contents = Contents(file);
    // Read and Seek keep the position within the size, so the subtraction can't wrap.
    size_t count = std::min(size, contents.bytes->size() - contents.position);
    if (count) memcpy(buffer, contents.bytes->data() + contents.position, count);
    contents.position += count;
    // As with feof, reading the last byte doesn't set it, but asking for one more does.
    contents.pastEnd = count < size;
    return count;
}

size_t Write(ALLEGRO_FILE*, const void*, size_t) { return 0; }
bool Flush(ALLEGRO_FILE*) { return true; }
int64_t Tell(ALLEGRO_FILE* file) { return int64_t(Contents(file).position); }

bool Seek(ALLEGRO_FILE* file, int64_t offset, int whence) {
    MemoryFile& contents = Contents(file);
    int64_t size = int64_t(contents.bytes->size());
    int64_t from = whence == ALLEGRO_SEEK_SET ? 0 : whence == ALLEGRO_SEEK_CUR ? int64_t(contents.position) : size;
    // Tested before adding, so the sum can't overflow: with 10 bytes and position 4, offsets of -4
    // to 6 from there pass, and 7 leaves the position alone.
    if (offset < -from || offset > size - from) return false;
    contents.position = size_t(from + offset);
    contents.pastEnd = false;
    return true;
}

bool AtEnd(ALLEGRO_FILE* file) { return Contents(file).pastEnd; }
int Error(ALLEGRO_FILE*) { return 0; }
const char* ErrorText(ALLEGRO_FILE*) { return ""; }
void ClearError(ALLEGRO_FILE* file) { Contents(file).pastEnd = false; }
off_t Size(ALLEGRO_FILE* file) { return off_t(Contents(file).bytes->size()); }

const ALLEGRO_FILE_INTERFACE MemoryInterface = {OpenByName, Close, Read,      Write,      Flush,   Tell, Seek,
                                                AtEnd,      Error, ErrorText, ClearError, nullptr, Size};

}  // namespace

ALLEGRO_FILE* OpenMemoryFile(std::vector<uint8_t> bytes) {
    return OpenMemoryFile(std::make_shared<const std::vector<uint8_t>>(std::move(bytes)));
}

ALLEGRO_FILE* OpenMemoryFile(SharedBytes bytes) {
    return al_create_file_handle(&MemoryInterface, new MemoryFile{std::move(bytes)});
}

DataFileScope::DataFileScope() : before(al_get_new_file_interface()) { al_set_new_file_interface(&MemoryInterface); }
// Scopes can nest as long as they end in reverse order, on the thread that began them.
DataFileScope::~DataFileScope() { al_set_new_file_interface(before); }
