/*
 * Carries the fields of a record to or from text, one layout string serving both directions. Words
 * handles the literal part up to the next %, then Integer or a Plain overload handles the value
 * there, so layout and values advance in step. Whether a file or a reader was given decides the
 * direction at each step.
 */
#include "core/text/text_exchange.h"

#include <algorithm>

#include "core/files/file.h"
#include "core/geometry/vector_math.h"
#include "core/text/parser.h"
#include "core/text/pooled_string.h"

namespace {

constexpr std::string_view Blanks = " \n";

// Takes the next word of the layout; empty before a value and at the end.
std::string_view TakeWord(std::string_view& layout) {
    // A layout of nothing but blanks gives npos here; the clamp turns that into an empty rest
    // instead of a cut beyond the end.
    layout.remove_prefix(std::min(layout.find_first_not_of(Blanks), layout.size()));
    std::string_view word = layout.substr(0, layout.find_first_of(" \n%"));
    layout.remove_prefix(word.size());
    return word;
}

// Neither a quote nor a line end may end the text early.
std::string Quoted(std::string_view text) {
    std::string quoted = "\"";
    for (char character : text) {
        if (character == '"' || character == '\\') quoted += '\\';
        quoted += static_cast<unsigned char>(character) < ' ' ? ' ' : character;
    }
    return quoted + '"';
}

}  // namespace

// The layout is a copy, so the caller still holds the keyword and Line can expect it again.
bool TextExchange::Begins(std::string_view layout) { return m_reader->MatchKeyword(TakeWord(layout), false); }

void TextExchange::Words(std::string_view& layout) {
    const size_t end = std::min(layout.find('%'), layout.size());
    std::string_view words = layout.substr(0, end);
    // The % goes too: "  Tilt % Owner %\n" leaves " Owner %\n" for the next call, and the last
    // call gets the "\n".
    layout.remove_prefix(std::min(end + 1, layout.size()));
    if (Writing()) {
        m_file->Write(words.data(), words.size());
        return;
    }
    for (std::string_view word = TakeWord(words); !word.empty(); word = TakeWord(words)) m_reader->ExpectKeyword(word);
}

void TextExchange::Integer(int64_t& value) {
    if (Writing())
        m_file->Printf("%lld", static_cast<long long>(value));
    else
        value = m_reader->ReadInt();
}

void TextExchange::Plain(float& value) {
    if (Writing())
        m_file->Printf("%f", value);
    else
        value = m_reader->ReadFloat();
}

void TextExchange::Plain(Vec3& value) {
    if (Writing()) {
        m_file->Printf("%f %f %f", value.x, value.y, value.z);
        return;
    }
    value.x = m_reader->ReadFloat();
    value.y = m_reader->ReadFloat();
    value.z = m_reader->ReadFloat();
}

void TextExchange::Plain(std::string& value) {
    if (Writing()) {
        const std::string text = Quoted(value);
        m_file->Write(text.data(), text.size());
    } else {
        value = m_reader->ReadString();
    }
}

void TextExchange::Plain(PooledString& value) {
    std::string text(value.View());
    Plain(text);
    // When writing, the pooled text stays as it was; only reading replaces it.
    if (!Writing()) value = PooledString(text);
}
