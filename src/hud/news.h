#pragma once

#include <string>

#include "core/color.h"

// News of the world: a few quiet lines where no panel has its content. What concerns the player's own nation comes
// first, the same news counts up, and what finds no room waits a little.

enum class NewsOf { Others, Us };
void ShowNews(const std::string& text, const Color& lamp, NewsOf whom);
// Gives whether one that begins so stands or waits.
bool AddToNews(const std::string& beginning, const std::string& more);
void WithdrawNews(const std::string& text);                                 // it is out of date
void ShowPauseNews(const std::string& text);                                // until time runs again
void RewordPauseNews(const std::string& text, const std::string& newText);  // if that is what it says
void WithdrawPauseNews();
void ClearNews();
