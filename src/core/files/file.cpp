/*
 * Reads files out of the data layers and writes files into the user folder. FindFile gives either
 * a path or the bytes of a packed file, and FileStruct offers both through the same calls. A file
 * opened with "w" grows under a temporary name until Finish, called by Close or the destructor,
 * renames it over the old one. Failures end in FatalError with errno as the reason, which is why
 * methods set errno before they try. Close a written file explicitly if its failure must count:
 * the destructor merely logs it.
 */
#include "core/files/file.h"

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <cmath>
#include <cstdarg>
#include <cstring>
#include <exception>
#include <fcntl.h>
#include <locale.h>
#include <mutex>
#include <optional>
#include <span>
#include <sys/stat.h>
#include <unistd.h>
#include <unordered_set>
#include <utility>

#include "core/failure.h"
#include "core/files/factions.h"
#include "core/files/folders.h"
#include "core/files/layers.h"
#include "core/files/mods.h"
#include "core/files/paths.h"
#include "core/files/unsafe_writing.h"
#include "core/log.h"
#include "core/log_line.h"

// Finish reads this, so an UnsafeWriting must be alive when the file is closed, not when it is
// opened.
static thread_local bool WaitsForDisk = true;

UnsafeWriting::UnsafeWriting() : m_outer(std::exchange(WaitsForDisk, false)) {}
UnsafeWriting::~UnsafeWriting() { WaitsForDisk = m_outer; }

struct FileStruct::Opened {
    FILE* file = nullptr;        // none for a packed file
    std::vector<uint8_t> bytes;  // of a packed file
    size_t position = 0;
    std::string target, part;  // a new file is written as `part` and becomes `target`
    // Compared in the destructor of FileStruct. A file opened while an exception is already under
    // way is thus not taken for a broken one.
    int exceptions = std::uncaught_exceptions();

    // Finish empties both fields when it succeeds, so this closes and deletes just what was left
    // unfinished.
    ~Opened() {
        if (file) std::fclose(file);
        if (!part.empty()) unlink(part.c_str());
    }
};

FileStruct::FileStruct() = default;
FileStruct::FileStruct(FileStruct&&) noexcept = default;
FileStruct& FileStruct::operator=(FileStruct&& other) noexcept {
    // A new file that this object is still writing is dropped here, not finished; call Close first
    // to keep it.
    m_opened = std::move(other.m_opened);
    m_name = std::move(other.m_name);
    m_mod = std::move(other.m_mod);
    m_layer = std::move(other.m_layer);
    m_faction = other.m_faction;
    return *this;
}

FileStruct::~FileStruct() {
    if (!m_opened || m_opened->part.empty()) return;
    // An exception broke the writing off: what there is of the new file goes, the old one stays.
    if (std::uncaught_exceptions() > m_opened->exceptions) return;
    // FatalError may throw, and an exception that leaves a destructor ends the program, so a
    // failure is logged here.
    if (!Finish()) LogWarning("Error writing file %s - %s\n", m_name.c_str(), std::strerror(errno));
}

bool FileStruct::Open(const char* name, const char* mode, bool mustOpen) {
    // Comes before the name changes, so that an error names the file it belongs to.
    Close();
    m_name = name;
    // Plain reading searches the layers. "r+", "w" and "a" go to the user folder.
    const bool opened = mode[0] == 'r' && !std::strchr(mode, '+') ? OpenLayer(name, {}) : OpenForWriting(name, mode);
    if (!opened && mustOpen) FailFileOperation(*this, "open");
    return opened;
}

bool FileStruct::OpenLayer(const char* name, const LayerChoice& choice) {
    Close();
    m_name = name;
    // Gives the message a reason when the search finds nothing without a failing system call.
    errno = ENOENT;
    FoundFile found = FindFile(name, choice);
    if (!found) return false;
    auto opened = std::make_unique<Opened>();
    if (!found.packed && !(opened->file = std::fopen(found.path.c_str(), "rbe"))) return false;
    opened->bytes = std::move(found.bytes);
    m_opened = std::move(opened);
    m_name = std::move(found.name);
    m_mod = std::move(found.mod);
    m_layer = std::move(found.layer);
    m_faction = found.faction;
    return true;
}

// The path that a file of the user folder has or will have; its folders are made.
static std::string PlaceInUserFolder(const char* name) {
    const std::string clean = CleanName(name);
    if (clean.empty()) return "";
    if (std::string existing = FindBelow(UserFolder(), clean); !existing.empty()) return existing;
    const size_t slash = clean.rfind('/');
    if (slash == std::string::npos) return UserFolder() + clean;
    std::string folder = UserFolder();
    // Goes folder by folder, taking what exists and making the rest. For "saves/a/b.txt" the last
    // slash is at 7: the steps are "saves" from 0 and "a" from 6, then start is 8 and the loop
    // ends.
    for (size_t start = 0; start <= slash;) {
        const size_t end = clean.find('/', start);
        const std::string step = clean.substr(start, end - start);
        const std::string existing = FindBelow(folder, step);
        folder = (existing.empty() ? folder + step : existing) + "/";
        if (existing.empty()) mkdir(folder.c_str(), 0755);
        start = end + 1;
    }
    return folder + clean.substr(slash + 1);
}

bool FileStruct::OpenForWriting(const char* name, const char* mode) {
    // The reason reported for a name of which CleanName leaves nothing.
    errno = EACCES;
    const std::string path = PlaceInUserFolder(name);
    if (path.empty()) return false;
    auto opened = std::make_unique<Opened>();
    const bool fresh = mode[0] == 'w';
    if (fresh) {
        opened->target = path;
        // The process id keeps two running games from writing into the same temporary file.
        opened->part = path + "." + std::to_string(getpid()) + PartEnding;
    }
    opened->file = std::fopen((fresh ? opened->part : path).c_str(), mode);
    if (!opened->file) {
        // Nothing was made, so the destructor has nothing to delete.
        opened->part.clear();
        return false;
    }
    m_opened = std::move(opened);
    m_mod.clear();
    m_layer.clear();
    m_faction = 0;
    return true;
}

bool FileStruct::IsOpen() const { return m_opened != nullptr; }

size_t FileStruct::ReadUpTo(void* buffer, size_t size) {
    if (!m_opened) return 0;
    if (m_opened->file) return std::fread(buffer, 1, size, m_opened->file);
    const size_t count = std::min(size, m_opened->bytes.size() - m_opened->position);
    // An empty vector may have a null data pointer, which memcpy must not get even for 0 bytes.
    if (count > 0) std::memcpy(buffer, m_opened->bytes.data() + m_opened->position, count);
    m_opened->position += count;
    return count;
}

void FileStruct::Read(void* buffer, size_t size) {
    // The end of a file sets no errno. It stays 0, and FailFileOperation then says that the file
    // is too short.
    errno = 0;
    if (ReadUpTo(buffer, size) != size) FailFileOperation(*this, "read");
}

void FileStruct::Write(const void* data, size_t size) {
    if (!m_opened || size == 0) return;
    errno = 0;
    if (!m_opened->file || std::fwrite(data, 1, size, m_opened->file) != size) FailWriting();
}

// Drops the new file first: the program may end in the failure.
void FileStruct::FailWriting() {
    // Closing and deleting the file may overwrite errno, so the first reason is carried across.
    const int reason = errno;
    m_opened.reset();
    errno = reason;
    // The message appends "ing" to the operation, hence the odd stem.
    FailFileOperation(*this, "writ");
}

// The conversions of which a saved game consists, at a fifth of the time. Gives the length; nothing where there are
// others, or no room.
static std::optional<size_t> FormatPlainly(std::span<char> line, const char* format, va_list arguments) {
    char *to = line.data(), *const end = to + line.size();
    auto convert = [&](auto... number) {
        const std::to_chars_result result = std::to_chars(to, end, number...);
        to = result.ptr;
        return result.ec == std::errc();
    };
    for (const char* from = format; *from; from++) {
        if (*from != '%') {
            // No closing zero is written; the caller goes by the length.
            if (to == end) return std::nullopt;
            *to++ = *from;
        } else if (*++from == 'f') {
            const double value = va_arg(arguments, double);
            // Six fixed decimals are what printf gives for %f: 0.5 becomes "0.500000". Infinity
            // and NaN are left to vsnprintf.
            if (!std::isfinite(value) || !convert(value, std::chars_format::fixed, 6)) return std::nullopt;
        } else if (*from == 'd') {
            if (!convert(va_arg(arguments, int))) return std::nullopt;
        } else if (std::string_view(from).starts_with("lld")) {
            if (!convert(va_arg(arguments, long long))) return std::nullopt;
            // Moves to the "d"; the loop steps past it.
            from += 2;
        } else if (*from == 's') {
            const char* text = va_arg(arguments, const char*);
            if (!text || std::cmp_less(end - to, std::strlen(text))) return std::nullopt;
            to = std::ranges::copy(std::string_view(text), to).out;
        } else {
            // Also reached by a width, by "%%" and by a lone % at the end, where going on would
            // run past the format.
            return std::nullopt;
        }
    }
    return to - line.data();
}

void FileStruct::Printf(const char* format, ...) {
    if (!m_opened) return;
    char line[512];
    va_list plainly;
    va_start(plainly, format);
    // A failed attempt has used up part of its argument list, so the slow way starts a new one.
    // Its half-filled line is simply overwritten.
    const std::optional<size_t> written = FormatPlainly(line, format, plainly);
    va_end(plainly);
    if (written) return Write(line, *written);

    // Some locales write a decimal comma, which would change the file's format. uselocale affects
    // this thread alone, and the outer locale is put back before Write, which may throw.
    static const locale_t plain = newlocale(LC_NUMERIC_MASK, "C", nullptr);
    const locale_t outer = uselocale(plain);
    va_list arguments;
    va_start(arguments, format);
    const int length = std::vsnprintf(line, sizeof line, format, arguments);
    va_end(arguments);
    // vsnprintf gives the full length without the closing zero, so 511 characters still fit and
    // 512 don't.
    if (length >= int(sizeof line)) {
        va_start(arguments, format);
        const std::string text = FormatList(format, arguments);
        va_end(arguments);
        uselocale(outer);
        Write(text.data(), text.size());
        return;
    }
    uselocale(outer);
    if (length > 0) Write(line, length);
}

void FileStruct::Seek(int64_t offset, int origin) {
    if (!m_opened) return;
    errno = EINVAL;
    if (m_opened->file) {
        if (fseeko(m_opened->file, offset, origin) != 0) FailFileOperation(*this, "seek");
        return;
    }
    // With 10 bytes, an offset of -4 from SEEK_END leads to 6. The position just past the last
    // byte is allowed, which keeps the subtraction in ReadUpTo from going below zero.
    const int64_t base = origin == SEEK_SET ? 0 : origin == SEEK_CUR ? m_opened->position : m_opened->bytes.size();
    if (base + offset < 0 || base + offset > int64_t(m_opened->bytes.size())) FailFileOperation(*this, "seek");
    m_opened->position = base + offset;
}

int64_t FileStruct::Tell() const {
    if (!m_opened) return 0;
    return m_opened->file ? ftello(m_opened->file) : m_opened->position;
}

int64_t FileStruct::Size() const {
    if (!m_opened) return 0;
    if (!m_opened->file) return m_opened->bytes.size();
    struct stat state {};
    // Bytes still in the buffer would be missing from the size that fstat gives.
    std::fflush(m_opened->file);
    return fstat(fileno(m_opened->file), &state) == 0 ? state.st_size : 0;
}

// Puts a new file in the old one's place, once it is on the disk: a power cut costs at most the new one.
bool FileStruct::Finish() {
    Opened& opened = *m_opened;
    const bool waits = WaitsForDisk && !opened.part.empty();
    if (waits && (std::fflush(opened.file) != 0 || fsync(fileno(opened.file)) != 0)) return false;
    // fclose releases the file even when it fails, so the pointer is cleared to keep ~Opened from
    // closing it twice.
    if (std::fclose(std::exchange(opened.file, nullptr)) != 0) return false;
    if (opened.part.empty()) return true;
    // rename replaces the old file in one step. If it fails, the part's name is kept and ~Opened
    // deletes it.
    if (std::rename(opened.part.c_str(), opened.target.c_str()) != 0) return false;
    opened.part.clear();
    return true;
}

void FileStruct::Close() {
    if (!m_opened) return;
    errno = 0;
    if (m_opened->file && !Finish()) FailWriting();
    m_opened.reset();
}

void FailFileOperation(const char* name, const char* operation) {
    const char* reason = errno ? std::strerror(errno) : "the file is too short";
    FatalError("Error %sing file %s - %s\n", operation, name, reason);
}

void FailFileOperation(const FileStruct& file, const char* operation) {
    FailFileOperation(file.Name().c_str(), operation);
}

bool FileExists(const char* name, const char* mod) {
    const LayerChoice choice = mod ? LayerChoice{LayerChoice::Mod, mod} : LayerChoice{};
    return bool(FindFile(name, choice, false));
}

bool ReadWholeFile(const char* name, std::vector<uint8_t>& bytes) {
    FoundFile found = FindFile(name);
    if (!found) return false;
    if (found.packed) {
        bytes = std::move(found.bytes);
        return true;
    }
    FILE* const file = std::fopen(found.path.c_str(), "rbe");
    if (!file) return false;
    struct stat state {};
    fstat(fileno(file), &state);
    bytes.resize(state.st_size);
    // A file that became shorter since fstat gives false, though the vector has been resized by
    // then.
    const bool whole = std::fread(bytes.data(), 1, bytes.size(), file) == bytes.size();
    std::fclose(file);
    return whole;
}

bool DeleteUserFile(const char* name) {
    const std::string clean = CleanName(name);
    // Searches the user folder alone, so the game's own data can't be deleted by a name that
    // exists in both.
    const std::string path = clean.empty() ? "" : FindBelow(UserFolder(), clean);
    return !path.empty() && unlink(path.c_str()) == 0;
}

std::vector<std::string> ListDataFolderFiles(const char* folder, bool folders) {
    return folders ? ListLayerFolders(folder, {}) : ListLayerFiles(folder, {});
}

static std::shared_mutex KnownNamesLock;
static std::unordered_set<std::string> KnownNames;
