#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>

// A text that a record owns, one pointer wide. An empty text has no buffer, and its Text() is null.
class PooledString {
  public:
    PooledString() = default;
    PooledString(const char* text) { DuplicateText(text); }
    PooledString(std::string_view text) { DuplicateText(text); }
    PooledString(const std::string& text) { DuplicateText(std::string_view(text)); }
    PooledString(const PooledString& other) { Assign(other); }
    PooledString(PooledString&& other) noexcept : m_text(other.m_text) { other.m_text = nullptr; }
    ~PooledString() { Clear(); }
    PooledString& operator=(const PooledString& other) {
        Assign(other);
        return *this;
    }
    PooledString& operator=(PooledString&& other) noexcept;

    void DuplicateText(const char* text) { DuplicateText(text ? std::string_view(text) : std::string_view()); }
    void DuplicateText(std::string_view text);
    void Assign(const PooledString& other);
    void Clear();
    // Room for `length` bytes and the end; the caller writes them.
    char* AllocBuffer(size_t length);

    const char* Text() const { return m_text; }                 // null when empty
    const char* c_str() const { return m_text ? m_text : ""; }  // never null
    std::string_view View() const { return c_str(); }
    bool Empty() const { return !m_text; }
    explicit operator bool() const { return m_text; }

    friend bool operator==(const PooledString& a, const PooledString& b) { return a.View() == b.View(); }
    template <class Text>
    requires std::is_convertible_v<const Text&, std::string_view>
    friend bool operator==(const PooledString& a, const Text& b) { return a.View() == std::string_view(b); }

  private:
    char* m_text = nullptr;
};
