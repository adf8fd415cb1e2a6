#pragma once

#include "hud/diplomacy/state.h"

// The pages of the diplomacy panel, beside its list of nations.

void DrawOwnNationPage(const hudkit::Box& page, DiplomacyPanel& panel);
void DrawAlliancePage(const hudkit::Box& page, DiplomacyPanel& panel);
void DrawVotePage(const hudkit::Box& page, DiplomacyPanel& panel);
void DrawOtherNationPage(const hudkit::Box& page, DiplomacyPanel& panel);
void DrawOfferComposition(const hudkit::Box& area, DiplomacyPanel& panel);

void HandleOwnPageClick(DiplomacyPanel& panel);  // espionage, the level of alert, and ending agreements
void HandleProposalClick(DiplomacyPanel& panel);
void HandleOfferClick(DiplomacyPanel& panel);
void BeginAllianceNameEdit(DiplomacyPanel& panel);

// What could be proposed in a vote of this type; the button for it is there when something could.
std::vector<PickEntry> ListVoteSubjects(int voteType);

bool IsDiplomacyAllowed();  // a scenario may keep the local player from it
void DrawPageTitle(const hudkit::Box& page, float y, std::string_view title);
void DrawBlinkingMarker(int element, const hudkit::Box& box);
// Draws the list, and notes in the panel's hover what a click would pick.
void OfferChoice(DiplomacyPanel& panel, PickList& list, const hudkit::Box& box, const std::vector<PickEntry>& entries,
                 const char* title = nullptr);
