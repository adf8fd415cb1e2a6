#pragma once

#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>
#include <type_traits>

// A value for a placeholder.
class TextArgument {
  public:
    TextArgument(const char* text) : m_kind(Text), m_text(text ? text : "") {}
    TextArgument(const std::string& text) : m_kind(Text), m_text(text) {}
    TextArgument(std::string_view text) : m_kind(Text), m_text(text) {}
    template <class T>
    requires std::is_integral_v<T> || std::is_enum_v<T> TextArgument(T value)
        : m_kind(Integer), m_integer(static_cast<int64_t>(value)) {}
    template <class T>
    requires std::is_floating_point_v<T> TextArgument(T value) : m_kind(Real), m_real(value) {}

    enum Kind { Integer, Real, Text };
    Kind GetKind() const { return m_kind; }
    int64_t AsInteger() const;
    double AsReal() const;
    std::string AsText() const;

  private:
    Kind m_kind;
    int64_t m_integer = 0;
    double m_real = 0;
    std::string_view m_text;
};

// Fills the placeholders of a text that comes from a language file or a mod: %s, %d, %f and their kin with flags,
// width and precision. Each takes the next value, whatever its type; one without a value stands as it is written.
std::string FormatTextWith(std::string_view format, std::initializer_list<TextArgument> arguments);

template <class... Arguments>
std::string FormatText(std::string_view format, const Arguments&... arguments) {
    return FormatTextWith(format, {TextArgument(arguments)...});
}
