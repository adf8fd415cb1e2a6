/*
 * Saves the computer players' table of places to a cache file and loads it again. The writer
 * gathers the whole content in memory before the file is opened; the reader builds a table of its
 * own, which replaces the current ones only after everything has been read. Both send a point
 * through VisitFields, which keeps their field order the same. Links are stored as keys and become
 * pointers once all lists are read, since a target may come later in the file.
 */
#include <algorithm>
#include <cstring>
#include <string_view>

#include "ai/map/places.h"
#include "ai/map/points.h"
#include "core/failure.h"
#include "core/files/file.h"
#include "core/files/layers.h"
#include "core/log.h"

// The file that a map names as AICache: every list of the table in order, empty ones too. Little-endian throughout.

namespace {

constexpr std::string_view Magic = "AICC";
// The length of a list is stored in 16 bits.
constexpr size_t LongestList = 0xFFFF;

// What differs between the versions.
struct CacheForm {
    enum Keys { Wide, OldFormA, OldFormB };
    // The file holds sides * sides * categories lists: 7 sides and 12 categories make 588.
    int sides, categories;
    Keys keys;
};

// Between a point's key and its links.
template <class Point, class Field>
void VisitFields(Point& point, int category, Field&& field) {
    // This order is the layout of the file, so changing it makes existing files unreadable.
    field(point.Score);
    field(point.ReachDistance);
    field(point.X);
    field(point.Y);
    if (category == PlacementOrbit) field(point.Normal);
}

class CacheWriter {
  public:
    // Copies the value's bytes as they are: the type of the argument decides the width in the
    // file, hence the casts at the calls.
    template <class Value>
    void operator()(const Value& value) {
        bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
    }

    void WriteAIPointList(std::span<AIPoint* const> list, int category) {
        // Links to points that are cut off here are still written; ReadTable drops a link whose
        // key finds no point.
        if (list.size() > LongestList) {
            LogWarning("A list of %zu AI points is cut to %zu\n", list.size(), LongestList);
            list = list.first(LongestList);
        }
        (*this)(uint16_t(list.size()));
        for (const AIPoint* point : list) {
            (*this)(point->Key);
            VisitFields(*point, category, *this);
            (*this)(uint32_t(point->Links.size()));
            for (const AIPointLink& link : point->Links) {
                (*this)(link.Target->Key);
                (*this)(link.Category);
                (*this)(link.Side);
            }
        }
    }

    std::string bytes{Magic};
};

class CacheReader {
  public:
    explicit CacheReader(const char* name) : m_name(name) {
        if (!ReadWholeFile(name, m_bytes)) FailFileOperation(name, "open");
        m_form = ReadForm();
        // One side more than WriteAICache writes is accepted; ListUnderOwners later passes over
        // the lists of that side.
        if (m_form.sides > AISideCount + 1 || m_form.categories > AIPointCategoryCount) Refuse();
    }

    AIPointTable ReadTable() {
        // Lists carry no id in the file, so these loops must run in the same order as those of
        // WriteAICache.
        for (int first = 0; first < m_form.sides; first++)
            for (int second = 0; second < m_form.sides; second++)
                for (int category = 0; category < m_form.categories; category++)
                    ReadAIPointList({first, second, category});
        // The stored pointers require that points stay where they are while others are appended.
        for (auto& [point, key, link] : m_links)
            if ((link.Target = m_table.Find(key))) point->Links.push_back(link);
        return std::move(m_table);
    }

  private:
    [[noreturn]] void Refuse() const { FatalError("Damaged AI map in %s\n", m_name); }

    template <class Value>
    Value Take() {
        Value value;
        // The position never passes the end, because it moves only after a check, so this
        // subtraction can't wrap around.
        if (m_bytes.size() - m_position < sizeof value) Refuse();
        std::memcpy(&value, &m_bytes[m_position], sizeof value);
        m_position += sizeof value;
        return value;
    }

    bool TakeMagic(std::string_view magic) {
        // Leaves the position alone on a mismatch, so that the next form can be tried from the
        // start.
        if (m_bytes.size() < magic.size() || !std::equal(magic.begin(), magic.end(), m_bytes.begin())) return false;
        m_position = magic.size();
        return true;
    }

    CacheForm ReadForm() {
        // Values in braces are evaluated from left to right, which makes the sides come before the
        // categories.
        if (TakeMagic(Magic)) return {Take<uint16_t>(), Take<uint16_t>(), CacheForm::Wide};
        if (TakeMagic("AICB")) return {Take<uint8_t>(), 13, CacheForm::OldFormB};
        if (TakeMagic("AICA")) return {Take<uint8_t>(), 12, CacheForm::OldFormA};
        // Without a known beginning there is no header at all: the lists start at the first byte.
        return {7, 12, CacheForm::OldFormA};
    }

    AIPointKey TakeKey() {
        if (m_form.keys == CacheForm::Wide) return Take<AIPointKey>();
        return ConvertOldAIPointKey(Take<uint32_t>(), m_form.keys == CacheForm::OldFormB);
    }

    void ReadAIPointList(AIListId list) {
        for (int count = Take<uint16_t>(); count > 0; count--) {
            AIPoint& point = m_table.Append(list, {});
            point.Key = TakeKey();
            // The sides aren't stored separately; they come out of the key.
            point.Side1 = uint16_t(GetAIListOfKey(point.Key).first);
            point.Side2 = uint16_t(GetAIListOfKey(point.Key).second);
            point.Normal = {};
            VisitFields(point, list.category, [&]<class Value>(Value& value) { value = Take<Value>(); });
            // Written so that a coordinate that is not a number fails as well. The limit on the
            // sides keeps them within the arrays that KeepBest indexes with them.
            bool onMap = point.X >= 0 && point.X <= 1 && point.Y >= 0 && point.Y <= 1;
            if (!onMap || point.Side1 > NoAISide || point.Side2 > NoAISide) Refuse();
            for (int32_t links = Take<int32_t>(); links > 0; links--) {
                StoredLink& stored = m_links.emplace_back(StoredLink{&point, TakeKey(), {}});
                stored.link.Category = Take<int32_t>();
                stored.link.Side = m_form.keys == CacheForm::Wide ? Take<uint16_t>() : Take<uint8_t>();
            }
        }
    }

    struct StoredLink {
        AIPoint* from;
        AIPointKey target;
        AIPointLink link;
    };

    const char* m_name;
    std::vector<uint8_t> m_bytes;
    size_t m_position = 0;
    CacheForm m_form;
    AIPointTable m_table;
    std::vector<StoredLink> m_links;
};

}  // namespace

void WriteAICache(const char* name) {
    // Links are written as their targets' keys, so the keys must be up to date before anything is
    // written.
    AIPlayerPointTable.Renumber();
    CacheWriter writer;
    writer(uint16_t(AISideCount));
    writer(uint16_t(AIPointCategoryCount));
    for (int first = 0; first < AISideCount; first++)
        for (int second = 0; second < AISideCount; second++)
            for (int category = 0; category < AIPointCategoryCount; category++)
                writer.WriteAIPointList(AIPlayerPointTable.List(first, second, category), category);
    FileStruct file;
    CheckNameFromMap(name);
    file.Open(name, "wb", true);
    file.Write(writer.bytes.data(), writer.bytes.size());
    file.Close();
}

void ReadAICache(const char* name) {
    AIPointTable table = CacheReader(name).ReadTable();
    ClearAIPointTables();
    AIPlayerPointTable = std::move(table);
}
