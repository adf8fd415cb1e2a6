#pragma once

#include <vector>

#include "hud/hud_drawing.h"

struct DiplomacyPanel;
struct DiplomaticOffer;
struct InputRecord;
struct OfferItem;

// ---- For the offers ----
int GetDiplomacyPanelPlayer();                     // whom the open panel shows; -1 for nobody
void ShowOfferAnswerInPanel(int state, int hint);  // of the offer; a text, 0 for none
void NoteEndOfOffer(const DiplomaticOffer& offer);

// ---- For the HUD ----
void ChooseFirstDiplomacyPage(DiplomacyPanel& panel, int player);  // -1: whatever waits for an answer
void DrawDiplomacyPanel(float top, bool& closeHovered, DiplomacyPanel& panel);
void HandleDiplomacyPanelClick(DiplomacyPanel& panel, bool doubleClick);
bool HandleDiplomacyPanelKey(DiplomacyPanel& panel, const InputRecord& event);
bool ScrollDiplomacyPanel(DiplomacyPanel& panel, float distance);
void GrabDiplomacyScrollBar(DiplomacyPanel& panel);

// What the nation is known to build, from x on, and to research, in front of x.
void DrawProductionAndResearchIcons(int player, float x, float centreY, float side, DiplomacyPanel& panel);

enum VoteChoice { AllianceVotes, GlobalVotes, UnansweredVotes };
void DrawVoteList(const Box& box, VoteChoice choice, DiplomacyPanel& panel);

// The local player first, and behind each nation its allies; each run of allies is one list.
std::vector<std::vector<int>> OrderNationsByAlliance();
