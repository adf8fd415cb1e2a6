#include "core/text/pooled_string.h"

#include <cstdlib>
#include <cstring>
#include <utility>

#include "core/memory/pool.h"

// The heap keeps small blocks by size and thread already, so no store of our own stands before it.

PooledString& PooledString::operator=(PooledString&& other) noexcept {
    std::swap(m_text, other.m_text);
    return *this;
}

char* PooledString::AllocBuffer(size_t length) {
    Clear();
    m_text = static_cast<char*>(AllocZeroed(length + 1));
    return m_text;
}

void PooledString::DuplicateText(std::string_view text) {
    char* old = std::exchange(m_text, nullptr);  // the text may be a part of it
    if (!text.empty()) std::memcpy(AllocBuffer(text.size()), text.data(), text.size());
    std::free(old);
}

void PooledString::Assign(const PooledString& other) {
    if (this != &other) DuplicateText(other.m_text);
}

void PooledString::Clear() {
    std::free(m_text);
    m_text = nullptr;
}
