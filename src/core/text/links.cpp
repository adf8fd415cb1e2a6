/*
 * Finds links in a text and either cuts them out or covers them with stars. FindLinks splits the
 * text at blanks, brackets and similar signs, and asks the caller's test whether a whole word is a
 * link. If it isn't, an address with a scheme may still begin inside the word. The callbacks get
 * positions in the unchanged text.
 */
#include <algorithm>
#include <cctype>
#include <cstring>

#include "core/text/text.h"

// Web addresses in texts that players write.

namespace {

// The cast keeps bytes from 128 on, which may be negative as char, from counting as blanks.
bool IsLinkEnd(char c) { return static_cast<uint8_t>(c) <= ' ' || std::strchr(",;\"'<>()[]{}|", c); }

bool StartsWithNoCase(std::string_view text, std::string_view start) {
    return text.size() >= start.size() && EqualNoCase(text.substr(0, start.size()), start);
}

bool IsHostCharacter(char c) { return std::isalnum(static_cast<uint8_t>(c)) || c == '-' || c == '.'; }

// "example.com": labels between dots, the last one of at least two small letters.
bool IsDottedHost(std::string_view word) {
    if (StartsWithNoCase(word, "www.")) return true;
    // Only the host counts: "example.com/a?b" is judged as "example.com".
    std::string_view host = word.substr(0, word.find_first_of("/:?#"));
    while (!host.empty() && (host.back() == '.' || host.back() == '!')) host.remove_suffix(1);
    size_t dot = host.rfind('.');
    if (dot == host.npos || dot == 0 || host[0] == '.' || host.find("..") != host.npos) return false;
    std::string_view last = host.substr(dot + 1);
    // "Hello.World" fails through its capital letter and "v1.2" through its digit.
    return last.size() >= 2 && std::all_of(host.begin(), host.end(), IsHostCharacter) &&
           std::all_of(last.begin(), last.end(), [](char c) { return c >= 'a' && c <= 'z'; });
}

bool BeginsAddress(std::string_view text) {
    for (const char* scheme : {"http://", "https://", "ftp://", "ftps://"})
        if (StartsWithNoCase(text, scheme)) return true;
    return false;
}

// Calls onLink(first, size) for each link; an address may stand inside a word.
template <class IsLinkWord, class OnLink>
void FindLinks(std::string_view text, IsLinkWord isLinkWord, OnLink onLink) {
    for (size_t i = 0; i < text.size();) {
        if (IsLinkEnd(text[i])) {
            ++i;
            continue;
        }
        size_t end = i;
        while (end < text.size() && !IsLinkEnd(text[end])) ++end;
        size_t first = i;
        if (!isLinkWord(text.substr(i, end - i)))
            while (first < end && !BeginsAddress(text.substr(first, end - first))) ++first;
        if (first < end) onLink(first, end - first);
        i = end;
    }
}

}  // namespace

void RemoveUrls(std::string& text) {
    std::string kept;
    size_t from = 0;
    FindLinks(text, IsDottedHost, [&](size_t first, size_t size) {
        // Keeps what stands between the last link and this one. The rest after the last link
        // follows below.
        kept.append(text, from, first - from);
        from = first + size;
    });
    kept.append(text, from);
    text = std::move(kept);
}

void MaskLinksInText(std::string& text) {
    // Each byte becomes one star, so the length stays the same and writing during the search moves
    // no position.
    FindLinks(
        text, [](std::string_view word) { return StartsWithNoCase(word, "http") || StartsWithNoCase(word, "www"); },
        [&](size_t first, size_t size) { std::fill_n(&text[first], size, '*'); });
}
