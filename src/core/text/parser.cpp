/*
 * Parts a definition text into words and reads keywords, numbers, quoted texts, colours,
 * expressions and directives from it. PartWord finds the next word without moving, and TakePeeked
 * moves behind it; most readers peek, test, and take the word only if it fits. Each move is either
 * committed or left open, so that a failed attempt can go back. The text, constants, character
 * classes and encoding live in Source, which the words point into. Mistakes go through
 * ReportParseError, which may throw, collect or only log, and reading then goes on behind the
 * wrong word.
 */
#include "core/text/parser.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdarg>
#include <cstdio>
#include <cstring>
#include <unordered_map>
#include <utility>

#include "core/color.h"
#include "core/expressions/parser.h"
#include "core/failure.h"
#include "core/files/file.h"
#include "core/files/mods.h"
#include "core/geometry/globe.h"
#include "core/log.h"
#include "core/text/keyword_table.h"
#include "core/text/language.h"
#include "core/text/pooled_string.h"
#include "core/text/text.h"
#include "core/text/text_lines.h"
#include "core/threads/thread_settings.h"

namespace {

using ConstantMap = std::unordered_map<std::string, int64_t, TextHash, std::equal_to<>>;

// A slash may begin a comment; else it is a letter. A zero ends the text, or is a blank within it.
constexpr uint8_t Slash = Parser::Single + 1;
// Both values lie above the public classes, so one comparison in AfterBlanks tells whether a
// character needs a closer look.
constexpr uint8_t Zero = Parser::Single + 2;

constexpr std::array<uint8_t, 256> MakeClasses() {
    std::array<uint8_t, 256> classes{};
    classes[0] = Zero;
    for (int i = 1; i <= ' '; ++i) classes[i] = Parser::Blank;
    classes['/'] = Slash;
    return classes;
}

}  // namespace

// Held by pointer, so moving a Parser leaves the text where it is and words that were handed out
// stay valid. The text must not change after Begin.
struct Parser::Source {
    std::string text;
    std::string name;
    std::string mod, layer;
    int depth = 0;                     // of files that use files
    std::shared_ptr<int64_t> useLeft;  // so many bytes may they still be together
    // Looked up as written, else in capitals.
    ConstantMap constants{{"TRUE", 1}, {"YES", 1}, {"FALSE", 0}, {"NO", 0}};
    std::array<uint8_t, 256> classes = MakeClasses();
    // Decided at the first text with a byte from 128 on, or at once by a byte order mark.
    enum { Unknown, Utf8, CodePage } encoding = Unknown;
    // The lines are counted as far as somebody asked.
    size_t countedTo = 0;
    int line = 1;

    // The same open comment is met on each new peek, but the log should tell it once. It is
    // mutable because finding words is const.
    mutable bool openCommentReported = false;

    void ReportOpenComment(const char* at) const;
    const char* AfterBlanks(const char* at) const;
    const char* AfterWord(const char* at) const;

    const int64_t* Find(std::string_view word) const {
        auto found = constants.find(word);
        if (found == constants.end()) {
            std::string other(word);
            UpperCaseAscii(other);
            found = constants.find(other);
        }
        return found == constants.end() ? nullptr : &found->second;
    }
};

Parser::Parser() = default;
Parser::Parser(Parser&&) noexcept = default;
Parser& Parser::operator=(Parser&&) noexcept = default;
Parser::~Parser() = default;

Parser::Parser(FileStruct& file) {
    // Without an open file there is no source. The reading methods test for that and then give
    // empty words and zeros.
    if (!file.IsOpen()) return;
    // Reads from the present position of the file to its end, so line numbers count from there
    // too.
    std::string text(static_cast<size_t>(std::max<int64_t>(file.Size() - file.Tell(), 0)), 0);
    text.resize(file.ReadUpTo(text.data(), text.size()));
    Begin(std::move(text), file.Name());
    m_source->mod = file.Mod();
    m_source->layer = file.Layer();
}

Parser Parser::FromText(std::string text, std::string name) {
    Parser reader;
    reader.Begin(std::move(text), std::move(name));
    return reader;
}

// Replaces the whole reader, so added constants, changed classes and open conditions of the former
// text are gone.
bool Parser::OpenFile(const char* name) {
    FileStruct file;
    file.Open(name, "rb");
    *this = Parser(file);
    return !Failed();
}

bool FileBeginsWithWord(const std::string& path, const char* word) {
    constexpr size_t HeadBytes = 16384;  // room for comments
    FileStruct file;
    if (!file.Open(path.c_str(), "rb")) return false;
    std::string head(HeadBytes, '\0');
    // Only this head is parsed. A word behind more than 16384 bytes of comments isn't found.
    head.resize(file.ReadUpTo(head.data(), head.size()));
    return Parser::FromText(head, path).MatchKeyword(word);
}

void Parser::Begin(std::string text, std::string name) {
    m_source = std::make_unique<Source>();
    m_source->text = std::move(text);
    m_source->name = std::move(name);
    // The UTF-8 mark is three bytes long. Reading starts behind it, else it would stick to the
    // first word.
    if (m_source->text.starts_with("\xEF\xBB\xBF")) {
        m_source->encoding = Source::Utf8;
        m_position = m_committed = 3;
    }
}

// Both readers need a source. Constants and classes are copies, so what a used file adds doesn't
// come back to its user, while useLeft is shared and all nested files draw on one allowance.
void Parser::CopySettings(const Parser& other) {
    m_source->constants = other.m_source->constants;
    m_source->classes = other.m_source->classes;
    m_source->depth = other.m_source->depth + 1;
    m_source->useLeft = other.m_source->useLeft;
}

void Parser::Close() { *this = Parser(); }

const std::string& Parser::FileName() const {
    static const std::string none;
    return m_source ? m_source->name : none;
}

int Parser::LineNumber() const {
    if (!m_source) return 0;
    Source& source = *m_source;
    // Counting goes on from where the last question ended, so asking at 1000 and then at 1500
    // looks at only 500 more bytes. After a step back it starts over from the first line.
    if (m_position < source.countedTo) {
        source.countedTo = 0;
        source.line = 1;
    }
    for (; source.countedTo < m_position; ++source.countedTo) source.line += source.text[source.countedTo] == '\n';
    return source.line;
}

std::string Parser::Place() const {
    return "(" + NameWithMod(FileName(), m_source ? m_source->mod : "") + ", " + std::to_string(LineNumber()) + ")";
}

// --- Parting words ---

inline const char* Parser::Source::AfterBlanks(const char* at) const {
    // The zero that ends every std::string has a class of its own, so the inner loops need no test
    // for the end. A zero met before the end counts as a blank.
    const char* end = text.data() + text.size();
    while (true) {
        while (classes[static_cast<uint8_t>(*at)] == Blank) ++at;
        uint8_t kind = classes[static_cast<uint8_t>(*at)];
        if (kind < Slash || at == end) return at;
        if (kind == Zero) {
            ++at;
        } else if (at[1] == '/') {
            // Stops at the line break and not behind it; the next round passes that as a blank.
            at = static_cast<const char*>(std::memchr(at, '\n', end - at));
            if (!at) return end;
        } else if (at[1] == '*') {
            size_t close = text.find("*/", at + 2 - text.data());
            if (close == text.npos) {
                ReportOpenComment(at);
                return end;
            }
            at = text.data() + close + 2;
        } else {
            return at;
        }
    }
}

// At the end of the text the word is empty, which AtEnd relies on.
inline const char* Parser::Source::AfterWord(const char* at) const {
    if (classes[static_cast<uint8_t>(*at)] == Single) return at + 1;
    while (true) {
        while (classes[static_cast<uint8_t>(*at)] == Letter) ++at;
        // A slash ends the word only where a comment begins: "a/b" is one word, but "a//b" ends
        // after "a".
        if (classes[static_cast<uint8_t>(*at)] != Slash || at[1] == '/' || at[1] == '*') return at;
        ++at;
    }
}

void Parser::Source::ReportOpenComment(const char* at) const {
    if (!std::exchange(openCommentReported, true))
        LogWarning("(%s, %d) A comment has no end\n", name.c_str(),
                   static_cast<int>(std::count(text.data(), at, '\n')) + 1);
}

size_t Parser::AfterBlanks(size_t position) const {
    const char* text = m_source->text.data();
    return m_source->AfterBlanks(text + position) - text;
}

// Remembers the place the word was parted from, so a peek can be told from one made elsewhere. The
// position itself doesn't move. A word is a view into the text.
void Parser::PartWord() {
    m_peekedFrom = m_position;
    m_peeked = {};
    if (!m_source) return;
    const char* text = m_source->text.data();
    const char* first = m_source->AfterBlanks(text + m_position);
    const char* end = m_source->AfterWord(first);
    m_peekedEnd = end - text;
    m_peeked = {first, static_cast<size_t>(end - first)};
}

// Needs a word that was peeked from the present position, since it jumps to the end stored then.
void Parser::TakePeeked(bool commit) {
    if (m_source) m_position = m_peekedEnd;
    if (commit) Commit();
}

bool Parser::AtEnd() { return PeekWord().empty(); }

// The move isn't committed and the bytes are as in the file. ReadName commits, recodes and returns
// a copy.
std::string_view Parser::ReadWord() {
    std::string_view word = PeekWord();
    TakePeeked(false);
    return word;
}

std::string Parser::ReadName() {
    std::string name(ReadWord());
    Commit();
    RecodeText(name);
    return name;
}

void Parser::SkipWord() {
    std::string_view word = PeekWord();
    // A quoted text is skipped as one piece, so that an ENDIF or another keyword inside it isn't
    // taken for a real one. Without a closing quote only the word goes.
    if (word.starts_with('"')) {
        size_t first = m_peekedEnd - word.size();
        if (size_t end = AfterQuoted(first, '"', nullptr)) {
            m_position = end;
            return Commit();
        }
    }
    TakePeeked(true);
}

// Passes blanks and comments first and doesn't commit, unlike TakeChar, which takes the very next
// character whatever it is. Both give 0 at the end.
char Parser::ReadChar() {
    if (!m_source) return 0;
    m_position = AfterBlanks(m_position);
    return m_position < m_source->text.size() ? m_source->text[m_position++] : 0;
}

char Parser::TakeChar(bool commit) {
    if (!m_source || m_position >= m_source->text.size()) return 0;
    char character = m_source->text[m_position];
    if (commit) {
        ++m_position;
        Commit();
    }
    return character;
}

// --- Keywords ---

bool Parser::MatchWord(std::string_view keyword, bool commit) {
    // At the end of the text the word is empty, so an empty keyword would match there.
    if (keyword.empty() || !EqualNoCase(PeekWord(), keyword)) return false;
    if (commit) TakePeeked(true);
    return true;
}

bool Parser::MatchEitherKeyword(std::string_view keyword, std::string_view other, bool commit) {
    return MatchKeyword(keyword, commit) || MatchKeyword(other, commit);
}

bool Parser::ExpectKeyword(std::string_view keyword, bool report) {
    if (MatchKeyword(keyword)) return true;
    std::string found(PeekWord());
    // The wrong word is taken as well, so that a caller in a loop gets on.
    TakePeeked(true);
    if (report && m_source)
        ReportParseError(*this, "Expected %s, found %s", std::string(keyword).c_str(), found.c_str());
    return false;
}

bool Parser::MatchChar(char character, bool commit) {
    size_t before = m_position;
    // ReadChar gives 0 at the end, so a search for 0 is refused instead of matching there.
    if (character && ReadChar() == character) {
        if (commit)
            Commit();
        else
            m_position = before;
        return true;
    }
    m_position = before;
    return false;
}

bool Parser::ExpectChar(char character, bool report) {
    char found = ReadChar();
    Commit();
    if (found == character) return true;
    if (report && m_source) ReportParseError(*this, "Expected '%c', found '%c'", character, found ? found : ' ');
    return false;
}

// What was skipped stays skipped, even if the keyword never comes. Without commit the keyword
// itself is left to be read.
bool Parser::SkipTo(std::string_view keyword, bool commit) {
    while (!AtEnd()) {
        if (MatchKeyword(keyword, commit)) return true;
        SkipWord();
    }
    return false;
}

std::optional<int> Parser::MatchOneOf(std::span<const char* const> keywords, bool commit) {
    for (size_t i = 0; i < keywords.size(); ++i)
        if (MatchKeyword(keywords[i], commit)) return static_cast<int>(i);
    return std::nullopt;
}

std::optional<int> Parser::MatchOneOf(const KeywordTable& keywords) {
    const std::string_view word = PeekWord();
    const int index = word.empty() ? -1 : keywords.Find(word);
    if (index < 0) return std::nullopt;
    TakePeeked(true);
    return index;
}

std::optional<int> Parser::SkipToOneOf(std::span<const char* const> keywords) {
    while (!AtEnd()) {
        if (const std::optional<int> found = MatchOneOf(keywords)) return found;
        SkipWord();
    }
    return std::nullopt;
}

// Takes the word before it reports, because the report may throw, and so that the same word isn't
// met again.
void Parser::ReportUnexpected() {
    if (!m_source) return;
    std::string word(PeekWord());
    TakePeeked(true);
    ReportParseError(*this, "Unexpected ident found: %s\n", word.c_str());
}

// --- Numbers ---

bool Parser::TryReadInt(int64_t& value, bool commit) {
    std::string_view word = PeekWord();
    if (word.empty() || !ParseNumber(word, value)) return false;
    if (commit) TakePeeked(true);
    return true;
}

bool Parser::TryReadInt(int& value, bool commit) {
    int64_t read;
    if (!TryReadInt(read, commit)) return false;
    // Larger numbers keep their low 32 bits: 4294967295 becomes -1.
    value = static_cast<int>(read);
    return true;
}

// Tries a number, then a constant. Any other word is left unread if the number is optional;
// otherwise it is reported and taken, and the result is 0.
int64_t Parser::ReadInt(bool optional) {
    int64_t value;
    if (TryReadInt(value)) return value;
    if (const int64_t* constant = FindConstant(PeekWord())) {
        TakePeeked(true);
        return *constant;
    }
    if (!optional) ReportUnexpected();
    return 0;
}

bool Parser::TryReadFloat(float& value, bool commit) {
    std::string_view word = PeekWord();
    double read;
    if (word.empty() || !ParseNumber(word, read)) return false;
    value = static_cast<float>(read);
    if (!commit) return true;
    TakePeeked(true);
    // "-nan(ind)", where the bracket is a word of its own
    if (std::isnan(value) && m_position < m_source->text.size() && m_source->text[m_position] == '(') {
        size_t close = m_source->text.find(')', m_position);
        if (close != std::string::npos) m_position = close + 1;
        Commit();
    }
    return true;
}

float Parser::ReadFloat() {
    float value;
    if (TryReadFloat(value)) return value;
    if (const int64_t* constant = FindConstant(PeekWord())) {
        TakePeeked(true);
        return static_cast<float>(*constant);
    }
    ReportUnexpected();
    return 0;
}

bool Parser::TryReadBool(bool& value, bool commit) {
    static const KeywordTable words{"false", "no", "0", "true", "yes", "1"};
    std::string_view word = PeekWord();
    int index = word.empty() ? -1 : words.Find(word);
    if (index < 0) return false;
    // The first three words of the table mean false: "no" is at 1, "yes" at 4.
    value = index > 2;
    if (commit) TakePeeked(true);
    return true;
}

bool Parser::ReadBoolValue() {
    bool value;
    // What isn't one of the six words may still be a number or a constant, so 5 counts as true. An
    // unknown word is reported and gives false.
    return TryReadBool(value) ? value : ReadInt() != 0;
}

// The word is taken even if nobody knows it, and nothing is reported; the caller sees its own
// value for "unknown".
int64_t Parser::ReadConstant(int64_t unknown) {
    const int64_t* constant = FindConstant(PeekWord());
    int64_t value = constant ? *constant : unknown;
    TakePeeked(true);
    return value;
}

// Replaces an older value. Only a name in capitals is found in any case: SPEED answers to "speed",
// but Speed only to "Speed".
void Parser::AddConstant(std::string_view name, int64_t value) {
    if (m_source) m_source->constants.insert_or_assign(std::string(name), value);
}

const int64_t* Parser::FindConstant(std::string_view name) const { return m_source ? m_source->Find(name) : nullptr; }

// --- Texts ---

// 0 when the quoted text has no end.
size_t Parser::AfterQuoted(size_t first, char quote, std::string* text) const {
    const std::string& all = m_source->text;
    const char* end = all.data() + all.size();
    for (const char* from = all.data() + first + 1;;) {
        const char* stop = from;
        while (stop < end && *stop != quote && *stop != '\\') ++stop;
        if (stop == end) return 0;
        if (text) text->append(from, stop);
        if (*stop == quote) return stop + 1 - all.data();
        char escaped = stop[1];
        // An unknown escape keeps its backslash, and the character after it is looked at again as
        // usual. So "maps\big" stays as it is, while in "maps\new" the "\n" becomes a line break.
        // A known pair is passed whole, which keeps an escaped quote from ending the text.
        bool known = escaped == quote || escaped == '\\' || escaped == 'n';
        if (text) *text += !known ? '\\' : escaped == 'n' ? '\n' : escaped;
        from = stop + 1 + known;
    }
}

bool Parser::TryReadString(std::string& text, char quote, bool commit) {
    if (!m_source) return false;
    size_t first = AfterBlanks(m_position);
    if (first >= m_source->text.size() || m_source->text[first] != quote) return false;
    std::string read;
    size_t end = AfterQuoted(first, quote, &read);
    if (end == 0) {
        ReportParseError(*this, "A text has no closing quote\n");
        // The rest of the line is taken as the text, so a forgotten quote spoils one line and not
        // the remaining file.
        end = std::min(m_source->text.find('\n', first), m_source->text.size());
        read = m_source->text.substr(first + 1, end - first - 1);
    }
    // The position moves even without commit. A caller that only tries has to put it back, as
    // ReadColor does.
    m_position = end;
    if (commit) Commit();
    RecodeText(read);
    text = std::move(read);
    return true;
}

std::string Parser::ReadString(char quote) {
    std::string text;
    TryReadString(text, quote);
    return text;
}

// Starts at the present position, so after a word it gives the rest of that line, which may be
// empty. Comments stay in it.
std::string Parser::ReadLine() {
    if (!m_source) return {};
    const std::string& text = m_source->text;
    size_t end = std::min(text.find('\n', m_position), text.size());
    size_t first = std::min(text.find_first_not_of(" \t", m_position), end);
    std::string line = text.substr(first, end - first);
    if (line.ends_with('\r')) line.pop_back();
    // Goes behind the line break; the last line may have none, hence the limit.
    m_position = std::min(end + 1, text.size());
    Commit();
    RecodeText(line);
    return line;
}

// Leaves the character itself unread and the comments out. If it never comes, everything up to the
// end is read.
std::string Parser::ReadUntil(char character) {
    if (!m_source) return {};
    const std::string& text = m_source->text;
    std::string read;
    size_t at = AfterBlanks(m_position);
    while (at < text.size() && text[at] != character) {
        if (text.compare(at, 2, "//") == 0) {
            at = std::min(text.find('\n', at), text.size());
        } else if (text.compare(at, 2, "/*") == 0) {
            // For an open comment find gives npos, so the minimum is the size less 2, and adding 2
            // lands exactly at the end.
            at = std::min(text.find("*/", at + 2), text.size() - 2) + 2;
        } else {
            read += text[at++];
        }
    }
    m_position = at;
    Commit();
    RecodeText(read);
    return read;
}

// Reads a run of entries that repeat the keyword: an ID with a number, a text, or a language code
// with a text. The last ID is returned, or -1, and `text` keeps its old value if nothing was
// found.
int Parser::ReadLocalizedText(std::string_view keyword, std::string& text) {
    int number = -1;
    bool any = false;
    while (MatchKeyword(keyword)) {
        if (MatchKeyword("ID")) {
            number = static_cast<int>(ReadInt());
            if (HasUIString(number)) {
                // A UI string replaces what was read before it, and only a text of the current
                // language replaces it afterwards.
                text = GetUIString(number);
                any = true;
            }
            continue;
        }
        std::string entry;
        bool current = false;
        if (!TryReadString(entry)) {
            current = EqualNoCase(ReadName(), CurrentLanguageCode());
            if (!TryReadString(entry)) {
                ReportUnexpected();
                break;
            }
        }
        // The first text stands in until one of the current language comes. From the entries
        // "Tank" and GER "Panzer" a player with GER gets "Panzer" and others get "Tank".
        if (!any || current) text = entry;
        any = true;
    }
    return number;
}

// Goes by letters, digits and underscores and not by the character classes. Without a name the
// position stays, even before the blanks.
std::string Parser::ReadVariableName() {
    if (!m_source) return {};
    const std::string& text = m_source->text;
    size_t first = AfterBlanks(m_position);
    size_t end = first;
    while (end < text.size() && (std::isalnum(static_cast<uint8_t>(text[end])) || text[end] == '_')) ++end;
    if (end > first) {
        m_position = end;
        Commit();
    }
    return text.substr(first, end - first);
}

void Parser::RecodeText(std::string& text) const {
    if (!m_source) return;
    uint8_t bits = 0;
    // One pass of OR shows whether any byte is above 127. ASCII texts, which need no recoding,
    // leave here without the encoding being settled.
    for (char c : text) bits |= static_cast<uint8_t>(c);
    if (bits < 0x80) return;
    // The whole text is judged, and only once, so all its words share one answer.
    if (m_source->encoding == Source::Unknown)
        m_source->encoding = IsValidUtf8(m_source->text) ? Source::Utf8 : Source::CodePage;
    if (m_source->encoding == Source::CodePage) text = ::RecodeText(text);
}

// --- Colours and places ---

bool Parser::ReadColor(Color& color, float defaultAlpha) {
    // From here on the form is settled: components from 0 to 255 are read, 51 giving 0.2, and the
    // result is true even if one of them was reported as wrong.
    bool withAlpha = MatchKeyword("RGBA");
    if (withAlpha || MatchKeyword("RGB")) {
        auto component = [&] { return static_cast<float>(ReadInt()) / 255; };
        color.r = component();
        color.g = component();
        color.b = component();
        color.a = withAlpha ? component() : defaultAlpha;
        return true;
    }
    // The hexadecimal form may stand with or without quotes and "#". Anything else puts the
    // position back, so the caller can read the word in another way.
    size_t before = m_position;
    std::string text;
    if (!TryReadString(text, '"', false)) text = ReadWord();
    std::string_view digits = text;
    if (digits.starts_with('#')) digits.remove_prefix(1);
    bool isColor = (digits.size() == 6 || digits.size() == 8) &&
                   digits.find_first_not_of("0123456789abcdefABCDEF") == digits.npos &&
                   ParseHexColour(text.c_str(), color, defaultAlpha);
    if (isColor)
        Commit();
    else
        m_position = before;
    return isColor;
}

void Parser::ReadGlobePosition(GlobePoint& point) {
    float x = ReadFloat();
    float y = ReadFloat();
    point.height = ReadFloat();
    point.SetFromMapCoords(x, y);
}

// --- Character classes ---

Parser::CharacterClass Parser::GetCharacterClass(char character) const {
    uint8_t kind = m_source ? m_source->classes[static_cast<uint8_t>(character)] : uint8_t{Letter};
    // Callers see only the public classes; the two inner ones pass as what they are outside of
    // comments and the end.
    return kind == Slash ? Letter : kind == Zero ? Blank : static_cast<CharacterClass>(kind);
}

void Parser::SetCharacterClass(char character, CharacterClass characterClass) {
    // The class of the zero is fixed, since the loops over words stop by it.
    if (!m_source || !character) return;
    // A slash set to Letter can still begin a comment. With another class it can't, and comments
    // are then read as words.
    m_source->classes[static_cast<uint8_t>(character)] =
        character == '/' && characterClass == Letter ? Slash : uint8_t{characterClass};
    // The word peeked last was parted by the old classes, so it has to be parted anew.
    m_peekedFrom = Nowhere;
}

void Parser::SetSeparatorCharacters(std::string_view characters) {
    for (char character : characters) SetCharacterClass(character, Blank);
}

// --- Directives and expressions ---

std::unique_ptr<Parser> Parser::ReadUseDirective() {
    size_t before = m_position;
    if (!MatchKeyword("USE")) return nullptr;
    LayerChoice choice;
    if (MatchKeyword("ORIGINAL")) {
        choice.kind = LayerChoice::Original;
    } else if (MatchKeyword("PREVIOUS")) {
        choice.kind = LayerChoice::Previous;
        // The previous layer is meant from where this file was found.
        choice.mod = m_source->layer;
    } else if (MatchKeyword("MOD")) {
        choice.kind = LayerChoice::Mod;
        choice.mod = ReadString();
    }
    MatchKeyword("REPLACE");  // definitions that come later replace earlier ones anyway
    std::string name;
    if (!TryReadString(name)) ReportParseError(*this, "USE needs the name of a file between quotes\n");
    // Keeps the directive as it was written, from USE to the closing quote, without the blanks
    // before it.
    m_useDirective = m_source->text.substr(before, m_position - before);
    m_useDirective.erase(0, m_useDirective.find_first_not_of(" \t\r\n"));

    auto used = std::make_unique<Parser>();
    constexpr int DeepestUse = 32;
    // Each used file is one deeper than its user, so files that use each other in a circle end
    // here.
    if (m_source->depth >= DeepestUse) {
        ReportParseError(*this, "%s is used by files that it uses itself\n", name.c_str());
        return used;
    }
    // Thirty files that each use the next one twice would take years.
    constexpr int64_t MostUsedBytes = int64_t{64} << 20, LeastBytesOfAFile = 4096;
    // The first USE creates the allowance and CopySettings hands it on. Once it is below zero,
    // further directives give empty readers without another report.
    if (!m_source->useLeft) m_source->useLeft = std::make_shared<int64_t>(MostUsedBytes);
    int64_t& left = *m_source->useLeft;
    if (name.empty() || left < 0) return used;
    FileStruct file;
    if (!file.OpenLayer(name.c_str(), choice)) {
        LogWarning("%s The file %s can't be opened\n", Place().c_str(), name.c_str());
        return used;
    }
    // Small files count as 4096 bytes, so 64 MB allow at most 16384 of them, even if they are
    // empty.
    left -= std::max(file.Size(), LeastBytesOfAFile);
    if (left < 0) {
        ReportParseError(*this, "More than %d MB of files are used\n", int(MostUsedBytes >> 20));
        return used;
    }
    // PREVIOUS has a meaning only in the layer of this file, so the stored directive names the
    // place where the file was really found.
    if (choice.kind == LayerChoice::Previous)
        m_useDirective =
            "USE " + (file.Mod().empty() ? "ORIGINAL" : "MOD " + QuoteText(file.Mod())) + " " + QuoteText(name);
    *used = Parser(file);
    // Has to follow the assignment, which gives the reader its source.
    used->CopySettings(*this);
    return used;
}

std::unique_ptr<ExprNode> Parser::ReadExpression(int flags) { return ReadExpression(flags, nullptr, false); }

// Never gives null: after a mistake the result is a node with the Error operator that carries the
// message.
std::unique_ptr<ExprNode> Parser::ReadExpressionReporting(int flags) {
    std::string error;
    std::unique_ptr<ExprNode> node = ReadExpression(flags, &error, false);
    if (node) return node;
    ReportParseError(*this, "%s\n", error.c_str());
    node = std::make_unique<ExprNode>(ExprValue::OfText(error));
    node->op = ExprOperator::Error;
    return node;
}

// Without `error` the caller goes on with something else, but what is too deep can only be an expression.
std::unique_ptr<ExprNode> Parser::ReadExpression(int flags, std::string* error, bool withConstants) {
    if (error) *error = "expected expression";
    if (!m_source) return nullptr;
    ExpressionParser expression;
    expression.text = m_source->text;
    expression.position = AfterBlanks(m_position);
    if (withConstants) expression.findConstant = [this](std::string_view name) { return FindConstant(name); };

    std::unique_ptr<ExprNode> node = expression.Parse();
    // With flags only comparisons and logical operators pass as they are. The test depends on
    // their standing together in the enum, from Equal to Or.
    if (node && flags != AnyExpression && !(node->op >= ExprOperator::Equal && node->op <= ExprOperator::Or)) {
        // A name that nobody knows may be the word of something else than an expression.
        bool unknown = node->op == ExprOperator::Operand && node->value.type >= ScriptVariableType::Name &&
                       node->value.integer == 0;
        // A plain value such as `a + 1` becomes `a + 1` not equal to 0 if the caller allows it.
        if (flags & CoerceToBoolean && !unknown)
            node = std::make_unique<ExprNode>(ExprOperator::NotEqual, std::move(node),
                                              std::make_unique<ExprNode>(ExprValue::OfInt(0)));
        else
            node = nullptr;
        // The comparison with 0 puts one more level on top, so a tree that was just within the
        // limit may now be beyond it.
        if (node && node->IsTooDeep()) expression.error = TooDeepExpression, node = nullptr;
    }
    if (!node && error) *error = expression.error;
    if (!error && expression.error == TooDeepExpression) ReportParseError(*this, "%s\n", TooDeepExpression);
    if (node) {
        m_position = expression.position;
        Commit();
    } else {
        Rewind();
    }
    return node;
}

// True if a directive was dealt with, so the caller should look again. For a false IF the first
// branch is skipped and the one behind ELSE is read; for a true one the first branch is read and
// meeting ELSE skips the second.
bool Parser::HandleCondition() {
    if (MatchKeyword("IF")) {
        std::string error;
        std::unique_ptr<ExprNode> condition = ReadExpression(AnyExpression, &error, true);
        if (!condition) ReportParseError(*this, "IF: %s\n", error.c_str());
        if (!condition || !condition->EvalBool()) {
            // Without an ELSE the whole condition is already passed, so nothing stays open. A
            // condition that can't be read counts as false.
            if (!SkipBranch(true)) return true;
        }
        ++m_openConditions;
        return true;
    }
    // Outside of a condition ELSE and ENDIF are ordinary words, left to the caller.
    if (m_openConditions == 0) return false;
    if (MatchKeyword("ELSE")) {
        SkipBranch(false);
        --m_openConditions;
        return true;
    }
    if (!MatchKeyword("ENDIF")) return false;
    --m_openConditions;
    return true;
}

// Goes behind the ENDIF that closes the branch, or behind its ELSE, which gives true.
bool Parser::SkipBranch(bool orElse) {
    // Noted now, since a missing ENDIF shows only at the end of the text, where the line would be
    // of no help.
    int line = LineNumber();
    // Counts nested conditions, so an inner ELSE or ENDIF doesn't end the outer branch.
    for (int depth = 1; !AtEnd();) {
        if (MatchKeyword("IF")) {
            ++depth;
        } else if (MatchKeyword("ENDIF")) {
            if (--depth == 0) return false;
        } else if (orElse && depth == 1 && MatchKeyword("ELSE")) {
            return true;
        } else {
            SkipWord();
        }
    }
    ReportParseError(*this, "The condition of line %d has no ENDIF\n", line);
    return false;
}

// --- Errors ---

namespace {

// One for each thread, so a list collects only the mistakes of the thread that made it.
thread_local ParseErrorList* ErrorList = nullptr;

}  // namespace

// Lists nest: each takes the place of the outer one and gives it back at its end, so they have to
// end in reverse order and on the same thread. One that doesn't collect hides the outer list.
ParseErrorList::ParseErrorList(bool collects) : m_outer(ErrorList) { ErrorList = collects ? this : nullptr; }
ParseErrorList::~ParseErrorList() { ErrorList = m_outer; }

void ReportParseError(const Parser& reader, const char* format, ...) {
    char message[1024];
    va_list arguments;
    va_start(arguments, format);
    // Longer messages are cut to 1023 bytes.
    std::vsnprintf(message, sizeof message, format, arguments);
    va_end(arguments);
    ReportParseErrorText(reader.Place() + " " + message);
}

void ReportIdleWord(const Parser& reader, std::string_view word) {
    LogWarning("%s %s changes nothing\n", reader.Place().c_str(), std::string(word).c_str());
}

// Logs each mistake and then takes the first way that applies: the list of this thread, an
// exception during a guarded load, or a notice on the main thread once the interface is ready. It
// may therefore not return, so callers should have the reader in order before they call it.
void ReportParseErrorText(const std::string& text) {
    LogWarning("Error parsing file: %s%s", text.c_str(), text.ends_with('\n') ? "" : "\n");
    if (ErrorList)
        ErrorList->texts.push_back(text);
    else if (IsLoadGuarded())
        throw DataError(text);
    else if (InterfaceReady && IsMainThread())
        MistakeFound(text);
}
