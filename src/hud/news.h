#pragma once

#include <string>

#include "core/color.h"

struct EventLogEntry;

// News of the world: a few quiet lines where no panel has its content. What concerns the player's own nation comes
// first, the same news counts up, and what finds no room waits a little.

enum class NewsOf { Others, Us };
void ShowNews(const std::string& text, const Color& lamp, NewsOf whom);
void ShowNews(const EventLogEntry* entry, const Color& lamp);  // of us, as the journal has it
// Gives whether one that begins so stands or waits.
bool AddToNews(const std::string& beginning, const std::string& more);
void WithdrawNews(const std::string& text);       // it is out of date
void ShowPauseNews(const EventLogEntry* reason);  // until time runs again; null: the player wants it
void WithdrawPauseNews();
void ClearNews();
