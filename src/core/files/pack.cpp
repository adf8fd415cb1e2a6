/*
 * Stores many files in one archive, as an encrypted index beside a data file that isn't encrypted,
 * and reads them back. Opening decrypts and checks the whole index once and keeps it as a table by
 * folded name; the data file is opened again for each file that is read, through the path that its
 * entry points to. The writer lays out the index in just the order in which the opener takes it
 * apart, so the two must change together. The base pack and the current map's pack are held here
 * and exchanged under the layers' lock, since lookups run on other threads.
 */
#include "core/files/pack.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <mutex>
#include <stdexcept>
#include <sys/stat.h>
#include <zlib.h>

#include <openssl/evp.h>
#include <openssl/hmac.h>

#include "core/files/file.h"
#include "core/files/folders.h"
#include "core/files/layers.h"
#include "core/files/paths.h"
#include "core/files/settings.h"
#include "core/log.h"

// The index file: 16 bytes of initialisation vector, then encrypted: the mark, the number of entries, the entries,
// and a checksum of all that. Numbers are little-endian.
constexpr char IndexMark[4] = {'K', '9', 'I', '1'};
constexpr size_t BlockSize = 16;
// Deflate can't shrink data further than about 1032 to 1, so an index that claims more is damaged.
constexpr uint32_t MaxDeflateRatio = 1032;

using Key = std::array<uint8_t, 16>;

static bool ParseKey(const std::string& text, Key& key) {
    // With length and digits checked first, std::stoi below can't throw. On false the key is left
    // as it was.
    if (text.size() != 2 * key.size() || text.find_first_not_of("0123456789abcdefABCDEF") != std::string::npos)
        return false;
    // Two digits make one byte: "0f" gives 15.
    for (size_t i = 0; i < key.size(); ++i) key[i] = uint8_t(std::stoi(text.substr(2 * i, 2), nullptr, 16));
    return true;
}

// Encrypts or decrypts; an empty result means that key and data don't belong together.
static std::string RunCipher(const std::string& data, const Key& key, const uint8_t* vector, bool encrypt) {
    // Encrypting pads the data to a whole number of blocks and adds a full block when it already
    // is one: 32 bytes become 48. The spare block leaves room for that.
    std::string result(data.size() + BlockSize, '\0');
    const std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> cipher(EVP_CIPHER_CTX_new(),
                                                                                 EVP_CIPHER_CTX_free);
    auto* const out = reinterpret_cast<uint8_t*>(result.data());
    int length = 0, last = 0;
    // The last step checks the padding when it decrypts. A wrong key mostly fails there but can
    // pass by chance, which is why Open also compares the mark and the checksum.
    if (!EVP_CipherInit_ex(cipher.get(), EVP_aes_128_cbc(), nullptr, key.data(), vector, encrypt) ||
        !EVP_CipherUpdate(cipher.get(), out, &length, reinterpret_cast<const uint8_t*>(data.data()),
                          int(data.size())) ||
        !EVP_CipherFinal_ex(cipher.get(), out + length, &last))
        return "";
    result.resize(length + last);
    return result;
}

static uint32_t Checksum(const void* data, size_t size) { return crc32_z(0, static_cast<const Bytef*>(data), size); }

namespace {
// Takes numbers and texts off the front of the index; one that isn't whole makes it fail for good.
class IndexReader {
  public:
    // Only a view is kept, so the decrypted text must outlive the reader.
    explicit IndexReader(std::string_view data) : m_data(data) {}

    template <class T>
    T Number() {
        // Zero when the bytes run out, so callers may read a whole entry and ask Failed()
        // afterwards. The copy is needed because numbers in the index aren't aligned.
        T value = 0;
        if (const std::string_view bytes = Bytes(sizeof value); !m_failed)
            std::memcpy(&value, bytes.data(), sizeof value);
        return value;
    }
    std::string_view Bytes(size_t size) {
        // Once set, the failure stays, even if a later, smaller request would still fit.
        m_failed = m_failed || size > m_data.size();
        if (m_failed) return {};
        const std::string_view bytes = m_data.substr(0, size);
        m_data.remove_prefix(size);
        return bytes;
    }
    bool Failed() const { return m_failed; }

  private:
    std::string_view m_data;
    bool m_failed = false;
};
}  // namespace

template <class T>
static void Append(std::string& data, T value) {
    // The type of the value decides how many bytes are written, so it has to match the type that
    // Open gives to Number: hence the casts at the calls.
    data.append(reinterpret_cast<const char*>(&value), sizeof value);
}

std::unique_ptr<PackArchive> PackArchive::Open(const std::string& path) {
    std::string index;
    // Most folders need no archive, so a missing index is no error and isn't logged.
    if (!ReadDiskFile(path + ".k9i", index)) return nullptr;
    const auto damaged = [&path](const char* reason) {
        LogWarning("The archive %s can't be used: %s\n", path.c_str(), reason);
        return nullptr;
    };

    Key key;
    if (!ParseKey(PackKey, key)) return damaged("the setting PackKey isn't 32 hexadecimal digits");
    // One block for the vector and at least one that is encrypted.
    if (index.size() < 2 * BlockSize) return damaged("the index is cut off");
    const std::string plain =
        RunCipher(index.substr(BlockSize), key, reinterpret_cast<const uint8_t*>(index.data()), false);
    // The least is 12 bytes: the mark, the number of entries and the checksum, 4 each.
    if (plain.size() < 12 || plain.compare(0, 4, IndexMark, 4) != 0)
        return damaged("the index is damaged or has another key");
    // All but the last 4 bytes, which hold the checksum. The mark is part of what is summed.
    const std::string_view body(plain.data(), plain.size() - 4);
    if (IndexReader(std::string_view(plain).substr(body.size())).Number<uint32_t>() !=
        Checksum(body.data(), body.size()))
        return damaged("the index is damaged");

    std::unique_ptr<PackArchive> pack(new PackArchive);
    // Set before the entries, which point to this string. The archive stays at its place on the
    // heap when its owner changes, so the pointers hold.
    pack->m_dataPath = path + ".k9p";
    struct stat state {};
    if (stat(pack->m_dataPath.c_str(), &state) != 0) return damaged("its data file is missing");

    IndexReader reader(body.substr(4));
    const uint32_t count = reader.Number<uint32_t>();
    // A number larger than the entries that follow stops at the first failed read, and the test
    // after the loop then rejects the archive.
    for (uint32_t i = 0; i < count && !reader.Failed(); ++i) {
        const std::string_view name = reader.Bytes(reader.Number<uint16_t>());
        PackEntry entry;
        entry.name = CleanName(name);
        entry.dataPath = &pack->m_dataPath;
        entry.offset = reader.Number<uint64_t>();
        entry.storedSize = reader.Number<uint32_t>();
        entry.size = reader.Number<uint32_t>();
        entry.crc = reader.Number<uint32_t>();
        entry.compressed = reader.Number<uint8_t>() != 0;
        const uint64_t room = uint64_t(state.st_size);
        // Compared by subtraction, because a sum of offset and size could wrap around. With 100
        // bytes of data, offset 90 and size 20, 20 exceeds the 10 left.
        if (entry.offset > room || entry.storedSize > room - entry.offset) return damaged("its data file is cut off");
        // The added 1 allows for rounding and small streams. For 10 stored bytes the limit is 11:
        // a size of 12383 gives 11 and passes, 12384 gives 12 and is refused. A file that isn't
        // compressed must have the same size twice.
        if (entry.compressed ? entry.size / MaxDeflateRatio > entry.storedSize + 1 : entry.size != entry.storedSize)
            return damaged("the index is damaged");
        // A name that would leave the data folds to nothing and is left out. Of two names that
        // differ only in case, the first stays.
        if (std::string folded = FoldName(name); !folded.empty()) pack->m_entries.emplace(std::move(folded), entry);
    }
    if (reader.Failed()) return damaged("the index is cut off");
    return pack;
}

const PackEntry* PackArchive::FindEntry(std::string_view name) const {
    const auto found = m_entries.find(FoldName(name));
    return found == m_entries.end() ? nullptr : &found->second;
}

// Opens the file anew for each call, so threads that read at once don't share a position.
static bool ReadStored(const PackEntry& entry, uint8_t* to) {
    FILE* const file = std::fopen(entry.dataPath->c_str(), "rbe");
    if (!file) return false;
    // A read that merely meets the end of the file doesn't set errno; zero then tells it from a
    // disk error. The value is put back below because fclose may change it.
    errno = 0;
    const bool whole = fseeko(file, off_t(entry.offset), SEEK_SET) == 0 &&
                       std::fread(to, 1, entry.storedSize, file) == entry.storedSize;
    const int reason = errno;
    std::fclose(file);
    errno = reason;
    return whole;
}

static bool Inflate(const std::vector<uint8_t>& stored, std::vector<uint8_t>& bytes) {
    z_stream stream{};
    // The negative size means a bare deflate stream without header or checksum, as Deflate writes
    // it. The checksum in the index takes that part.
    if (inflateInit2(&stream, -MAX_WBITS) != Z_OK) return false;
    stream.next_in = const_cast<Bytef*>(stored.data());
    stream.avail_in = uInt(stored.size());
    stream.next_out = bytes.data();
    stream.avail_out = uInt(bytes.size());
    // The stream must end and also fill the buffer exactly; a file shorter or longer than its
    // entry says is damaged.
    const bool whole = inflate(&stream, Z_FINISH) == Z_STREAM_END && stream.avail_out == 0;
    inflateEnd(&stream);
    return whole;
}

bool PackEntry::Read(std::vector<uint8_t>& bytes) const {
    constexpr uint32_t LargestUnpacked = uint32_t{512} << 20;
    // Tested before memory is taken for the result. A file that isn't compressed needs no such
    // limit, since Open found its size within the data file.
    if (compressed && size > LargestUnpacked) {
        LogWarning("A file in the archive %s would unpack to more than %u MB\n", dataPath->c_str(),
                   LargestUnpacked >> 20);
        return false;
    }
    std::vector<uint8_t> stored(storedSize);
    bool whole = ReadStored(*this, stored.data());
    if (whole && compressed) {
        bytes.resize(size);
        whole = Inflate(stored, bytes);
    } else {
        bytes = std::move(stored);
    }
    // Taken over the unpacked bytes, so it covers the reading and the unpacking alike. On failure
    // the caller's vector may already hold partial data.
    whole = whole && Checksum(bytes.data(), bytes.size()) == crc;
    if (!whole) LogWarning("A file in the archive %s is damaged\n", dataPath->c_str());
    return whole;
}

static std::string Deflate(const std::string& data) {
    z_stream stream{};
    if (deflateInit2(&stream, Z_BEST_COMPRESSION, Z_DEFLATED, -MAX_WBITS, 9, Z_DEFAULT_STRATEGY) != Z_OK)
        throw std::runtime_error("not enough memory to compress");
    // With the room that deflateBound names, one call finishes the stream, so no loop is needed.
    std::string packed(deflateBound(&stream, data.size()), '\0');
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(data.data()));
    stream.avail_in = uInt(data.size());
    stream.next_out = reinterpret_cast<Bytef*>(packed.data());
    stream.avail_out = uInt(packed.size());
    deflate(&stream, Z_FINISH);
    packed.resize(stream.total_out);
    deflateEnd(&stream);
    return packed;
}

void WritePackArchive(const std::string& folder, const std::string& path, const std::string& keyText) {
    namespace fs = std::filesystem;
    Key key;
    if (!ParseKey(keyText, key)) throw std::runtime_error("The key must have 32 hexadecimal digits");
    std::vector<std::string> names;
    for (const auto& file : fs::recursive_directory_iterator(folder))
        if (file.is_regular_file()) names.push_back(file.path().lexically_relative(folder).generic_string());
    // A folder is listed in no fixed order; sorting keeps the archive the same for the same files.
    std::sort(names.begin(), names.end());

    std::ofstream data(path + ".k9p", std::ios::binary);
    std::string index(IndexMark, sizeof IndexMark);
    Append(index, uint32_t(names.size()));
    uint64_t offset = 0;
    for (const std::string& name : names) {
        std::string bytes;
        if (!ReadDiskFile((fs::path(folder) / name).string(), bytes)) throw std::runtime_error("Can't read " + name);
        // The index has 32 bits for a size and 16 for a name's length. This must come before the
        // casts below, which would cut larger values short.
        if (bytes.size() > UINT32_MAX || name.size() > UINT16_MAX) throw std::runtime_error("Too large: " + name);
        std::string packed = Deflate(bytes);
        // Kept only when it saves space. An empty file, which deflate would lengthen, is stored as
        // it is.
        const bool compressed = packed.size() < bytes.size();
        const std::string& stored = compressed ? packed : bytes;
        data.write(stored.data(), std::streamsize(stored.size()));
        Append(index, uint16_t(name.size()));
        index += name;
        Append(index, offset);
        Append(index, uint32_t(stored.size()));
        Append(index, uint32_t(bytes.size()));
        Append(index, Checksum(bytes.data(), bytes.size()));
        Append(index, uint8_t(compressed));
        // Counts stored bytes, not unpacked ones: after a first file stored in 100 bytes, the
        // second begins at 100.
        offset += stored.size();
    }
    // Computed before it is appended, so it doesn't include itself.
    Append(index, Checksum(index.data(), index.size()));

    // Drawn from the content, so that the same files give the same archive.
    uint8_t vector[EVP_MAX_MD_SIZE];
    HMAC(EVP_sha256(), key.data(), int(key.size()), reinterpret_cast<const uint8_t*>(index.data()), index.size(),
         vector, nullptr);
    std::ofstream file(path + ".k9i", std::ios::binary);
    // The hash has 32 bytes, of which the first 16 serve as the vector. It goes in front
    // unencrypted, as Open needs it to decrypt the rest.
    file.write(reinterpret_cast<const char*>(vector), BlockSize);
    const std::string encrypted = RunCipher(index, key, vector, true);
    file.write(encrypted.data(), std::streamsize(encrypted.size()));
    // Closing writes out what is still buffered, so a full disk may show only now; the test has to
    // follow.
    data.close();
    file.close();
    if (!data || !file) throw std::runtime_error("Can't write " + path);
}

static std::unique_ptr<PackArchive> BasePack, CurrentMapPack;

const PackArchive* DataPack() { return BasePack.get(); }
const PackArchive* MapPack() { return CurrentMapPack.get(); }

// Other threads look files up meanwhile.
static void Replace(std::unique_ptr<PackArchive>& pack, std::unique_ptr<PackArchive> next) {
    const std::unique_lock lock(LayersLock());
    // The old archive leaves with the parameter, after the lock is released. Entries taken from it
    // are invalid from then on.
    pack.swap(next);
}

// The archive is read before Replace takes the lock, so lookups don't wait for the disk.
void OpenDataPacks() { Replace(BasePack, PackArchive::Open(DataFolder() + "Pack150")); }

void CloseDataPacks() {
    Replace(CurrentMapPack, nullptr);
    Replace(BasePack, nullptr);
}

void OpenMapPack(const char* folder) {
    // Goes first, so that a folder without a pack doesn't keep the last map's.
    Replace(CurrentMapPack, nullptr);
    const std::string index = FindFilePath((std::string(folder) + "/map.k9i").c_str());
    // Open adds the ending itself, so the 4 characters of ".k9i" are cut off: "x/map.k9i" becomes
    // "x/map".
    if (!index.empty()) Replace(CurrentMapPack, PackArchive::Open(index.substr(0, index.size() - 4)));
}
