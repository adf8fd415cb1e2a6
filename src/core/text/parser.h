#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

struct Color;
class ExprNode;
class FileStruct;
class KeywordTable;
struct GlobePoint;

// Reads the words of a definition file, a saved game's text or a script. Keywords are compared without regard to case;
// "//" and "/* */" are comments. Reading is tentative until Commit; Rewind goes back to the last commit. All functions
// but ReadWord, ReadChar and those that are told otherwise commit what they read.
// A reader whose file can't be opened has Failed() and finds nothing.
class Parser {
  public:
    Parser();
    explicit Parser(FileStruct& file);  // what is left of an open file
    Parser(Parser&&) noexcept;
    Parser& operator=(Parser&&) noexcept;
    ~Parser();
    static Parser FromText(std::string text, std::string name);

    bool OpenFile(const char* name);
    bool Failed() const { return !m_source; }
    void Close();
    bool AtEnd();  // no word is left

    const std::string& FileName() const;
    int LineNumber() const;     // of the last word read, from 1
    std::string Place() const;  // "(file, line)", for messages; names the mod too

    // Words
    std::string_view ReadWord();                        // tentative; empty at the end. Good until the reader closes
    std::string ReadName();                             // one word in the program's code page
    std::string_view NextWord() { return PeekWord(); }  // which stays unread
    void SkipWord();
    char ReadChar();                    // the next character that is no blank, tentative; 0 at the end
    char TakeChar(bool commit = true);  // the very next character
    void Commit() { m_committed = m_position; }
    void Rewind() { m_position = m_committed; }

    // Keywords. With commit off a match is a look ahead.
    bool MatchKeyword(std::string_view keyword, bool commit = true) {
        return PeekWord().size() == keyword.size() && MatchWord(keyword, commit);
    }
    bool MatchEitherKeyword(std::string_view keyword, std::string_view other, bool commit = true);
    bool ExpectKeyword(std::string_view keyword, bool report = true);  // takes the word whatever it is
    bool MatchChar(char character, bool commit = true);
    bool ExpectChar(char character, bool report = true);
    bool SkipTo(std::string_view keyword, bool commit = true);
    // Which of the keywords comes next, from 0; nothing when none of them does.
    std::optional<int> MatchOneOf(std::span<const char* const> keywords, bool commit = true);
    std::optional<int> MatchOneOf(const KeywordTable& keywords);
    std::optional<int> SkipToOneOf(std::span<const char* const> keywords);  // skips other words

    // Numbers: each may also be the name of a constant.
    int64_t ReadInt(bool optional = false);  // another word is reported and gives 0; when optional it stays unread
    bool TryReadInt(int64_t& value, bool commit = true);  // digits only
    bool TryReadInt(int& value, bool commit = true);
    float ReadFloat();
    bool TryReadFloat(float& value, bool commit = true);
    bool ReadBoolValue();
    bool TryReadBool(bool& value, bool commit = true);  // true, yes, 1, false, no, 0
    int64_t ReadConstant(int64_t unknown);              // a constant's name, else this value

    // Later numbers of this reader and of files it uses may be written so; the latest registration counts.
    void AddConstant(std::string_view name, int64_t value);
    const int64_t* FindConstant(std::string_view name) const;

    // Texts, between quotes. \" is a quote, \n a line end, \\ a backslash.
    std::string ReadString(char quote = '"');  // empty when none follows
    bool TryReadString(std::string& text, char quote = '"', bool commit = true);
    std::string ReadLine();                 // the rest of the line
    std::string ReadUntil(char character);  // which stays unread
    // All entries that begin with the keyword: ID and the number of a UI text, a text, or a language code and a text.
    // The current language wins, else the first. Gives the last number, or -1.
    int ReadLocalizedText(std::string_view keyword, std::string& text);
    std::string ReadVariableName();  // letters, digits and underlines

    // RGB r g b, RGBA r g b a (0 to 255) or #rrggbb[aa]
    bool ReadColor(Color& color, float defaultAlpha = 1);
    void ReadGlobePosition(GlobePoint& point);  // map x, map y and height

    // Expressions. ReadExpression gives null and rewinds when there is none.
    enum ExpressionFlags { AnyExpression = 0, BooleanExpression = 1, CoerceToBoolean = 2 };
    std::unique_ptr<ExprNode> ReadExpression(int flags = AnyExpression);
    std::unique_ptr<ExprNode> ReadExpressionReporting(int flags = AnyExpression);

    // USE [ORIGINAL | PREVIOUS | MOD "mod"] [REPLACE] "file": a reader on that file, or null when no USE follows.
    std::unique_ptr<Parser> ReadUseDirective();
    // As it was written, or so that it means the same in a file of another layer.
    const std::string& LastUseDirective() const { return m_useDirective; }
    // Handles one IF condition, ELSE or ENDIF; false when none follows.
    bool SkipConditionals() { return (m_openConditions > 0 || PeekWord().size() == 2) && HandleCondition(); }

    // How characters part words. A single is a word of its own.
    enum CharacterClass : uint8_t { Letter, Blank, Single };
    CharacterClass GetCharacterClass(char character) const;
    void SetCharacterClass(char character, CharacterClass characterClass);
    void SetSeparatorCharacters(std::string_view characters);  // each ends a word, as blanks do

    void RecodeText(std::string& text) const;  // from the file's code page to the program's

  private:
    struct Source;
    void Begin(std::string text, std::string name);
    void CopySettings(const Parser& other);  // constants and character classes
    size_t AfterBlanks(size_t position) const;
    size_t AfterQuoted(size_t first, char quote, std::string* text) const;
    void PartWord();
    std::string_view PeekWord() {
        if (m_peekedFrom != m_position) PartWord();
        return m_peeked;
    }
    void TakePeeked(bool commit);
    bool MatchWord(std::string_view keyword, bool commit);
    bool HandleCondition();
    bool SkipBranch(bool orElse);
    void ReportUnexpected();
    std::unique_ptr<ExprNode> ReadExpression(int flags, std::string* error, bool withConstants);

    std::unique_ptr<Source> m_source;
    size_t m_position = 0;
    size_t m_committed = 0;
    // The word after m_peekedFrom, so that a row of keyword tests parts it but once.
    static constexpr size_t Nowhere = ~size_t{0};
    size_t m_peekedFrom = Nowhere;
    size_t m_peekedEnd = 0;
    std::string_view m_peeked;
    int m_openConditions = 0;
    std::string m_useDirective;
};

// Reads only the beginning of the file, which can be huge.
bool FileBeginsWithWord(const std::string& path, const char* word);

// Reports an error in what a reader reads: "(file, line) " and the message. While ParseErrorList collects, the text
// goes there; else it is logged and shown, and thrown as a DataError while the load is guarded. When this returns,
// reading goes on.
void ReportParseError(const Parser& reader, const char* format, ...) __attribute__((format(printf, 2, 3)));
void ReportParseErrorText(const std::string& text);
// Tells the log of a word that is accepted and changes nothing.
void ReportIdleWord(const Parser& reader, std::string_view word);

// Collects the parse errors of the calling thread until the end of the scope.
class ParseErrorList {
  public:
    explicit ParseErrorList(bool collects = true);  // with false they are errors again, whatever the outer scopes do
    ~ParseErrorList();
    ParseErrorList(const ParseErrorList&) = delete;
    ParseErrorList& operator=(const ParseErrorList&) = delete;

    std::vector<std::string> texts;

  private:
    friend void ReportParseErrorText(const std::string& text);
    ParseErrorList* m_outer;
};
