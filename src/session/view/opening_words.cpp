/*
 * Puts together the popup text of a war's start from localized strings and the state of world, map
 * and player, and keeps a copy by which the closing call knows its own popup.
 */
#include "session/view/opening_words.h"

#include "core/text/language.h"
#include "core/text/text_format.h"
#include "core/text/tick_text.h"
#include "session/game_speed_table.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/world_state.h"
#include "ui/message_popup.h"

namespace {

enum { YouLeadText = 2478, FirstStepsText = 3570, PeaceEndsText = 3571, WhatWinsText = 3572 };

std::string Words;  // as long as they may be shown

const char* DescribeScoring(int mode) {
    constexpr int StandardText = 2402, ConquestText = 3362;
    // Text ids follow the modes upward from ScoringDefault, so one above it gives 2403; conquest
    // lies outside that run.
    return GetUIString(mode == ScoringConquest ? ConquestText : StandardText + mode - ScoringDefault);
}

}  // namespace

void ShowOpeningWords() {
    const WorldState& world = *GetCurrentWorld();
    Words = GetUIString(FirstStepsText);
    // The timer holds the tick at which peace ends: 500 at tick 200 leaves 300 to format.
    if (IsPeaceTimerActive())
        Words += "\n\n" + FormatText(GetUIString(PeaceEndsText), FormatWait(world.peaceTimer - world.tick, true));
    Words += "\n\n" + FormatText(GetUIString(WhatWinsText), DescribeScoring(CurrentMap->ScoringMode));
    ShowMessagePopup(Words, false);
    MessagePopup& popup = MessagePopupState;
    popup.title = FormatText(GetUIString(YouLeadText), PlayerTable[LocalPlayer].ResolvedName);
    popup.okButton = popup.compact = popup.gameOnly = popup.keysPass = popup.wheelPasses = true;
    popup.textAlignment = 0;
}

void CloseOpeningWords() {
    // Another message may have replaced this one, and differing text leaves it open.
    if (!Words.empty() && MessagePopupState.text == Words) CloseMessagePopup();
    Words.clear();
}
