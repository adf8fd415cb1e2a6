/*
 * Turns the bytes of a binary FBX file into a tree of records, and such a tree back into bytes.
 * Reading runs through one RecordReader, whose position only moves forward; whatever doesn't fit
 * throws a runtime_error, which ReadFbxRecords turns into false and a message. Writing runs
 * through one RecordWriter, which appends to a single buffer and goes back to fill in the lengths
 * that are known only after the contents. The lookups at the end let callers walk a tree without
 * checking each step.
 */
#include "platform/fbx_records.h"

#include <algorithm>
#include <cstring>
#include <stdexcept>
#include <zlib.h>

namespace {

// The length is spelled out because the text holds zero bytes, at which a conversion from the bare
// literal would stop.
constexpr std::string_view Signature{"Kaydara FBX Binary  \0\x1a\0", 23};
// From WideOffsetsVersion on, the three numbers at the head of a record take 64 bits instead of
// 32. The writer puts 32-bit ones, so WrittenVersion has to stay below it.
constexpr uint32_t WrittenVersion = 7400, WideOffsetsVersion = 7500;
constexpr int DeepestNesting = 64;
constexpr uint64_t BestCompression = 1100;  // no packed array can be larger than this many times its bytes
constexpr uint64_t MostNumbers = 1 << 24;   // in all arrays together: some two million triangles

class RecordReader {
  public:
    explicit RecordReader(std::span<const uint8_t> bytes) : bytes(bytes) {}

    void ReadFile(FbxRecord& root) {
        if (bytes.size() < Signature.size() || TakeText(Signature.size()) != Signature)
            throw std::runtime_error("not a binary file");
        wide = Take<uint32_t>() >= WideOffsetsVersion;
        ReadChildren(root, bytes.size(), 0);
    }

  private:
    const uint8_t* Skip(uint64_t count) {
        // Compares with what is left instead of adding to the position, so a huge count can't wrap
        // around. With 10 bytes and position 8, a count of 3 is more than 2 and throws.
        if (count > bytes.size() - position) throw std::runtime_error("the file is cut short");
        position += count;
        return bytes.data() + position - count;
    }
    template <class T>
    T Take() {
        T value;
        // A copy, because values stand at any address in the file, aligned or not.
        std::memcpy(&value, Skip(sizeof value), sizeof value);
        return value;
    }
    uint64_t TakeOffset() { return wide ? Take<uint64_t>() : Take<uint32_t>(); }
    std::string TakeText(uint64_t length) { return {reinterpret_cast<const char*>(Skip(length)), length}; }

    template <class Stored, class Kept>
    std::vector<Kept> TakeArray() {
        const uint64_t count = Take<uint32_t>(), packed = Take<uint32_t>(), length = Take<uint32_t>();
        const uint8_t* source = Skip(length);
        uLongf size = count * sizeof(Stored);
        // Checked before memory is set aside for the items: 10 packed bytes may claim up to 11000
        // bytes, which is 1375 doubles. Unpacked items must fill the length exactly.
        if (packed ? size > length * BestCompression : size != length)
            throw std::runtime_error("an array has a wrong length");
        // Counts over the whole file, since many arrays could each pass the check above and still
        // fill the memory together.
        if ((numbers += count) > MostNumbers)
            throw std::runtime_error("its arrays hold more than " + std::to_string(MostNumbers) + " numbers");
        std::vector<Stored> items(count);
        auto* target = reinterpret_cast<uint8_t*>(items.data());
        // uncompress sets size to what it really wrote, so a stream that ends early is caught by
        // the second comparison.
        if (!packed)
            std::copy_n(source, length, target);
        else if (count > 0 && (uncompress(target, &size, source, length) != Z_OK || size != count * sizeof(Stored)))
            throw std::runtime_error("an array can't be unpacked");
        return {items.begin(), items.end()};
    }

    // A letter tells the kind. Smaller integers widen to int64_t and floats to double, so callers
    // deal with just the five kinds of FbxValue.
    FbxValue TakeValue() {
        // clang-format off
        switch (Take<char>()) {
            case 'C': return int64_t(Take<uint8_t>());
            case 'Y': return int64_t(Take<int16_t>());
            case 'I': return int64_t(Take<int32_t>());
            case 'L': return Take<int64_t>();
            case 'F': return double(Take<float>());
            case 'D': return Take<double>();
            case 'S': case 'R': return TakeText(Take<uint32_t>());
            case 'b': case 'c': return TakeArray<uint8_t, int64_t>();
            case 'i': return TakeArray<int32_t, int64_t>();
            case 'l': return TakeArray<int64_t, int64_t>();
            case 'f': return TakeArray<float, double>();
            case 'd': return TakeArray<double, double>();
        }
        // clang-format on
        throw std::runtime_error("unknown kind of value");
    }

    // Up to the empty record that closes the list.
    void ReadChildren(FbxRecord& parent, uint64_t listEnd, int depth) {
        if (depth > DeepestNesting) throw std::runtime_error("records are nested too deeply");
        while (position < listEnd) {
            // The end counts from the start of the file, not from this record.
            const uint64_t end = TakeOffset(), count = TakeOffset();
            TakeOffset();  // the values' length
            std::string name = TakeText(Take<uint8_t>());
            // The closing record has been taken whole by now, so the position stands where the
            // parent's end should be.
            if (end == 0) return;
            FbxRecord& record = parent.children.emplace_back(FbxRecord{std::move(name)});
            for (uint64_t i = 0; i < count; i++) record.values.push_back(TakeValue());
            if (end > listEnd) throw std::runtime_error("the file is cut short");
            // A record without children is already at its end here, so the call returns at once. A
            // list inside a record may also stop at that end without a closing record; the
            // outermost one may not.
            ReadChildren(record, end, depth + 1);
            if (position != end) throw std::runtime_error("a record has a wrong length");
        }
        if (depth == 0) throw std::runtime_error("the file is cut short");
    }

    std::span<const uint8_t> bytes;
    uint64_t position = 0, numbers = 0;
    bool wide = false;
};

struct RecordWriter {
    std::vector<uint8_t> bytes;

    void PutBytes(const void* data, size_t size) {
        const auto* first = static_cast<const uint8_t*>(data);
        std::copy_n(first, size, std::back_inserter(bytes));
    }
    template <class... Values>
    void Put(Values... values) {
        (PutBytes(&values, sizeof values), ...);
    }
    void Patch(size_t place, size_t value) {
        const auto narrow = uint32_t(value);
        std::memcpy(&bytes[place], &narrow, sizeof narrow);
    }
    template <class T>
    void PutArray(char kind, const std::vector<T>& items) {
        uLongf length = compressBound(items.size() * sizeof(T));
        std::vector<uint8_t> packed(length);
        compress(packed.data(), &length, reinterpret_cast<const uint8_t*>(items.data()), items.size() * sizeof(T));
        Put(kind, uint32_t(items.size()), uint32_t(1), uint32_t(length));
        PutBytes(packed.data(), length);
    }

    void PutValue(int64_t value) { Put('L', value); }
    void PutValue(double value) { Put('D', value); }
    void PutValue(const std::string& text) {
        Put('S', uint32_t(text.size()));
        PutBytes(text.data(), text.size());
    }
    void PutValue(const std::vector<double>& items) { PutArray('d', items); }
    void PutValue(const std::vector<int64_t>& items) {
        // One item beyond 32 bits makes the whole array wide: 3000000000 would come back as
        // -1294967296. The reader gives int64_t for both kinds.
        if (std::ranges::any_of(items, [](int64_t item) { return item != int32_t(item); })) return PutArray('l', items);
        PutArray('i', std::vector<int32_t>(items.begin(), items.end()));
    }

    void PutChildren(const FbxRecord& parent) {
        for (const FbxRecord& record : parent.children) {
            const size_t head = bytes.size();
            // The end stands at head + 0, the number of values at 4, their length at 8 and the
            // name's length at 12. The first and third are zero until patched.
            Put(uint32_t(0), uint32_t(record.values.size()), uint32_t(0), uint8_t(record.name.size()));
            PutBytes(record.name.data(), record.name.size());
            const size_t values = bytes.size();
            for (const FbxValue& value : record.values) std::visit([&](const auto& held) { PutValue(held); }, value);
            Patch(head + 8, bytes.size() - values);
            if (!record.children.empty()) PutChildren(record);
            // Comes after the children, because the end covers them and their closing record. It
            // is a place in the buffer, so the signature and version must already be in it.
            Patch(head, bytes.size());
        }
        Put(uint32_t(0), uint32_t(0), uint32_t(0), uint8_t(0));
    }
};

template <class T>
const T* Find(const FbxRecord& record, size_t index) {
    return index < record.values.size() ? std::get_if<T>(&record.values[index]) : nullptr;
}

}  // namespace

const FbxRecord& FbxRecord::operator[](std::string_view child) const {
    // Outlives the call and has no children itself, so lookups can be chained through missing
    // records. Its empty name tells it from a real one.
    static const FbxRecord none;
    auto found = std::ranges::find(children, child, &FbxRecord::name);
    return found == children.end() ? none : *found;
}

// Takes an integer too, while Integer gives 0 for a double.
double FbxRecord::Number(size_t index) const {
    const double* number = Find<double>(*this, index);
    return number ? *number : double(Integer(index));
}

int64_t FbxRecord::Integer(size_t index) const {
    const int64_t* integer = Find<int64_t>(*this, index);
    return integer ? *integer : 0;
}

// The view points into the record and must not outlive it; the same goes for the spans below.
std::string_view FbxRecord::Text(size_t index) const {
    const std::string* text = Find<std::string>(*this, index);
    return text ? std::string_view(*text) : std::string_view();
}

std::span<const double> FbxRecord::Numbers() const {
    const auto* items = Find<std::vector<double>>(*this, 0);
    return items ? std::span(*items) : std::span<const double>();
}

std::span<const int64_t> FbxRecord::Integers() const {
    const auto* items = Find<std::vector<int64_t>>(*this, 0);
    return items ? std::span(*items) : std::span<const int64_t>();
}

bool ReadFbxRecords(std::span<const uint8_t> bytes, FbxRecord& root, std::string& error) try {
    RecordReader(bytes).ReadFile(root);
    return true;
} catch (const std::runtime_error& failure) {
    // The root keeps the records that were read before the failure.
    error = failure.what();
    return false;
}

std::vector<uint8_t> WriteFbxRecords(const FbxRecord& root) {
    RecordWriter writer;
    writer.PutBytes(Signature.data(), Signature.size());
    writer.Put(WrittenVersion);
    writer.PutChildren(root);
    return std::move(writer.bytes);
}
