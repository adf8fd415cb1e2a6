#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>

class FileStruct;
class Parser;
class PooledString;
struct Vec3;

// Writes the lines of a record into the text of a saved game or reads them, so that one function over the fields tells
// the form in both directions:
//     form.Line("  Tilt % Owner %\n", unit.Tilt, unit.Owner);
// Each % stands for the next value, the words are keywords; blanks and line ends are only looks. Texts stand in quotes.
class TextExchange {
  public:
    explicit TextExchange(FileStruct& file) : m_file(&file) {}
    explicit TextExchange(Parser& reader) : m_reader(&reader) {}

    bool Writing() const { return m_file; }
    FileStruct& File() { return *m_file; }
    Parser& Reader() { return *m_reader; }

    template <class... Values>
    void Line(std::string_view layout, Values&... values) {
        ((Words(layout), Value(values)), ...);
        Words(layout);
    }
    // Written when `present` says so; when reading, a line that doesn't begin here leaves the values alone. Tells
    // whether it was there.
    template <class... Values>
    bool Optional(bool present, std::string_view layout, Values&... values) {
        if (Writing() ? !present : !Begins(layout)) return false;
        Line(layout, values...);
        return true;
    }
    // A keyword that is there or not.
    void Flag(std::string_view layout, bool& value) { value = Optional(value, layout); }
    // Items that each begin with the keyword; item(value) exchanges one, with its keyword.
    template <class List, class Item>
    void Items(List& list, std::string_view keyword, Item item) {
        if (!Writing()) {
            list.clear();
            while (Begins(keyword)) item(list.emplace_back());
        } else {
            for (auto& value : list) item(value);
        }
    }
    bool Begins(std::string_view layout);  // whether the layout's first word is the next one; it stays unread

  private:
    void Words(std::string_view& layout);  // up to the next value
    template <class T>
    void Value(T& value) {
        if constexpr (std::is_integral_v<T>) {
            int64_t number = std::is_unsigned_v<T> && sizeof(T) == 4 ? int32_t(value) : int64_t(value);
            Integer(number);
            if (!Writing()) value = static_cast<T>(number);
        } else {
            Plain(value);
        }
    }
    void Integer(int64_t& value);
    void Plain(float& value);
    void Plain(Vec3& value);
    void Plain(std::string& value);
    void Plain(PooledString& value);

    FileStruct* m_file = nullptr;
    Parser* m_reader = nullptr;
};
