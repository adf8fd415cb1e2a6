#pragma once

#include <functional>
#include <string>
#include <type_traits>
#include <vector>

#include "core/color.h"
#include "core/geometry/globe.h"
#include "core/text/keyword_table.h"
#include "core/text/parser.h"
#include "core/text/pooled_string.h"

// Units of the definition files, each the factor to what the game computes with.
constexpr float AsWritten = 1;
constexpr float SecondsAsGameTime = 60 * 0.0025f;
constexpr float Kilometres = RadiansPerKm;

// Says the form of a definition once: a row for each keyword, with the field it fills.
//     const DefinitionFormat<RadarType> RadarFormat{
//         {"Range", &RadarType::Range, Kilometres},
//         {"Name", &RadarType::Name},
//         {"Weapon", [](Parser& reader, RadarType& radar) { ... }},
//     };
//     RadarFormat.Read(reader, radar);
template <class Record>
class DefinitionFormat {
  public:
    using Handler = std::function<void(Parser& reader, Record& record)>;

    struct Row {
        template <class Field, class Part>
        requires std::is_base_of_v<Part, Record> Row(const char* word, Field Part::*field, float unit = AsWritten)
            : keyword(word),
              read([field, unit](Parser& reader, Record& record) { ReadField(reader, record.*field, unit); }) {}
        template <class Function>
        requires std::is_invocable_v<Function, Parser&, Record&> Row(const char* word, Function handler)
            : keyword(word), read(std::move(handler)) {}

        // A word that is accepted with its number or text and changes nothing, which the log tells.
        static Row Idle(const char* word) {
            return {word, [word](Parser& reader, Record&) {
                        ReportIdleWord(reader, word);
                        if (std::string text; !reader.TryReadString(text)) reader.SkipWord();
                    }};
        }
        // Likewise, but its number counts for the checksum that peers compare.
        static Row Idle(const char* word, float Record::*field, float unit = AsWritten) {
            return {word, [word, field, unit](Parser& reader, Record& record) {
                        ReportIdleWord(reader, word);
                        ReadField(reader, record.*field, unit);
                    }};
        }

        const char* keyword;
        Handler read;
    };

    DefinitionFormat(std::initializer_list<Row> rows) : m_rows(rows), m_keywords(Keywords(m_rows)) {}

    // Reads one keyword with its value; false when the next word is no keyword, which stays unread.
    bool ReadOne(Parser& reader, Record& record) const {
        const std::optional<int> row = reader.MatchOneOf(m_keywords);
        if (!row) return false;
        m_rows[*row].read(reader, record);
        return true;
    }
    // Keywords in any order, with conditions between them, up to the first word that is none.
    void Read(Parser& reader, Record& record) const {
        while (reader.SkipConditionals() || ReadOne(reader, record)) {
        }
    }

  private:
    static std::vector<std::string> Keywords(const std::vector<Row>& rows) {
        std::vector<std::string> keywords;
        for (const Row& row : rows) keywords.push_back(row.keyword);
        return keywords;
    }
    template <class Field>
    static void ReadField(Parser& reader, Field& field, float unit) {
        if constexpr (std::is_same_v<Field, bool>) {
            field = reader.ReadBoolValue();
        } else if constexpr (std::is_floating_point_v<Field>) {
            field = static_cast<Field>(reader.ReadFloat() * unit);
        } else if constexpr (std::is_integral_v<Field> || std::is_enum_v<Field>) {
            field = static_cast<Field>(unit == AsWritten ? reader.ReadInt() : std::llround(reader.ReadFloat() * unit));
        } else if constexpr (std::is_same_v<Field, GlobePoint>) {
            reader.ReadGlobePosition(field);
        } else if constexpr (std::is_same_v<Field, std::string> || std::is_same_v<Field, PooledString>) {
            field = reader.ReadString();
        } else {
            reader.ReadColor(field);
        }
    }

    std::vector<Row> m_rows;
    KeywordTable m_keywords;
};
