#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// A small text file whose every line stands for itself: settings, texts, lists. Words are separated by blanks; a word
// in double quotes keeps its blanks and may hold \" \\ and \n. "//" starts a comment.
struct TextLine {
    int number = 0;
    std::vector<std::string> words;
};

struct TextLines {
    std::string name;
    std::vector<TextLine> lines;

    // Names file and line in the log; reading goes on.
    void Complain(const TextLine& line, const std::string& what) const;
};

TextLines SplitTextLines(std::string name, std::string_view text);
std::string QuoteText(std::string_view text);
