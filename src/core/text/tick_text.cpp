/*
 * Turns tick counts into clock texts by whole division, dropping parts of a second. FormatWait
 * passes waits of a minute or more on to FormatTicksAsTime and words the shorter ones itself.
 */
#include "core/text/tick_text.h"

#include <cstdio>

#include "core/text/language.h"
#include "core/text/text_format.h"

constexpr int64_t Second = 60, Minute = 60 * Second, Hour = 60 * Minute;

std::string FormatTicksAsTime(int64_t ticks, bool capAt100Hours) {
    if (ticks < 0) return "???";
    // 219660 ticks are 1 hour, 1 minute and 1 second, shown as "1:01:01"; leading units that are
    // zero are left out, so 300 ticks give "05".
    int hours = static_cast<int>(ticks / Hour), minutes = static_cast<int>(ticks % Hour / Minute),
        seconds = static_cast<int>(ticks % Minute / Second);
    if (capAt100Hours && hours >= 100) return ">100:00";
    char text[64];
    if (hours > 0)
        std::snprintf(text, sizeof text, "%d:%02d:%02d", hours, minutes, seconds);
    else if (minutes > 0)
        std::snprintf(text, sizeof text, "%d:%02d", minutes, seconds);
    else
        std::snprintf(text, sizeof text, "%02d", seconds);
    return text;
}

std::string FormatWait(int64_t ticks, bool capAt100Hours) {
    constexpr int NeverText = 3660;
    if (ticks < 0) return GetUIString(NeverText);
    // 3599 ticks still show as 59 seconds; 3600 become "1:00".
    return ticks < Minute ? FormatText(GetUIString(SecondsText), ticks / Second)
                          : FormatTicksAsTime(ticks, capAt100Hours);
}

std::string FormatElapsedTicks(int64_t ticks) {
    char text[64];
    std::snprintf(text, sizeof text, "+%02d:%02d:%02d", static_cast<int>(ticks / Hour),
                  static_cast<int>(ticks % Hour / Minute), static_cast<int>(ticks % Minute / Second));
    return text;
}
