/*
 * Splits a text into lines of words and quotes words for such a text. SplitTextLines walks each
 * line once, leaving quoted words to TakeQuoted, which undoes the escapes that QuoteText writes.
 * Errors are logged and the words read so far are kept.
 */
#include "core/text/text_lines.h"

#include "core/log.h"

void TextLines::Complain(const TextLine& line, const std::string& what) const {
    LogWarning("(%s, %d) %s\n", name.c_str(), line.number, what.c_str());
}

static bool IsBlank(char c) { return c == ' ' || c == '\t' || c == '\r'; }

// The rest of the text behind the quoted word; `ended` tells whether its closing quote was there.
static std::string_view TakeQuoted(std::string_view rest, std::string& word, bool& ended) {
    size_t i = 1;
    for (; i < rest.size() && rest[i] != '"'; ++i) {
        if (rest[i] == '\\' && i + 1 < rest.size()) {
            // An unknown escape keeps its backslash, so "\d" stays two characters.
            const char next = rest[++i];
            if (next == 'n')
                word += '\n';
            else if (next == '"' || next == '\\')
                word += next;
            else
                (word += '\\') += next;
        } else {
            word += rest[i];
        }
    }
    ended = i < rest.size();
    return rest.substr(ended ? i + 1 : i);
}

TextLines SplitTextLines(std::string name, std::string_view text) {
    TextLines file{std::move(name), {}};
    // A UTF-8 byte order mark would otherwise become part of the first word.
    if (text.substr(0, 3) == "\xef\xbb\xbf") text.remove_prefix(3);
    // Empty and comment lines count too, so that the number in a complaint matches the file.
    for (int number = 1; !text.empty(); ++number) {
        const size_t end = text.find('\n');
        std::string_view rest = text.substr(0, end);
        text.remove_prefix(end == std::string_view::npos ? text.size() : end + 1);

        TextLine line{number, {}};
        bool ended = true;
        while (!rest.empty()) {
            if (IsBlank(rest[0])) {
                rest.remove_prefix(1);
            } else if (rest.substr(0, 2) == "//") {
                // This is tested only where a word would begin: "a//b" stays one word, while "a
                // //b" ends after "a".
                break;
            } else if (rest[0] == '"') {
                // The word is added before it is read, so "" gives an empty word rather than none.
                rest = TakeQuoted(rest, line.words.emplace_back(), ended);
            } else {
                size_t length = 0;
                while (length < rest.size() && !IsBlank(rest[length])) ++length;
                line.words.emplace_back(rest.substr(0, length));
                rest.remove_prefix(length);
            }
        }
        if (!ended) file.Complain(line, "The text has no closing quote");
        if (!line.words.empty()) file.lines.push_back(std::move(line));
    }
    return file;
}

std::string QuoteText(std::string_view text) {
    std::string quoted = "\"";
    for (const char c : text) {
        if (c == '"' || c == '\\') quoted += '\\';
        if (c == '\n')
            quoted += "\\n";
        else
            quoted += c;
    }
    return quoted + "\"";
}
