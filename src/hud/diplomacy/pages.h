#pragma once

#include "hud/diplomacy/state.h"

struct DiplomaticVote;

// The pages of the diplomacy panel, beside its list of nations.

void DrawOwnNationPage(const Box& page, DiplomacyPanel& panel);
void DrawAlliancePage(const Box& page, DiplomacyPanel& panel);
void DrawVotePage(const Box& page, DiplomacyPanel& panel);
void DrawOtherNationPage(const Box& page, DiplomacyPanel& panel);
void DrawOfferComposition(const Box& area, DiplomacyPanel& panel);

void HandleOwnPageClick(DiplomacyPanel& panel);  // espionage, the level of alert, and ending agreements
void HandleProposalClick(DiplomacyPanel& panel);
void HandleOfferClick(DiplomacyPanel& panel);
void BeginAllianceNameEdit(DiplomacyPanel& panel);

bool IsDiplomacyAllowed();  // a scenario may keep the local player from it
void DrawPageTitle(const Box& page, float y, std::string_view title);
void DrawBlinkingMarker(int element, const Box& box);
// Draws the list, and notes in the panel's hover what a click would pick.
void OfferChoice(DiplomacyPanel& panel, PickList& list, const Box& box, const std::vector<PickEntry>& entries,
                 const char* title = nullptr);

// An entry of the diplomacy panel's list; gives its height. `choice`: 1 with the mouse over "yes", -1 over "no", else
// 0.
float Draw(const DiplomaticVote& vote, float x, float y, float width, int& choice);
