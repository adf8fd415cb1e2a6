#pragma once

#include <vector>

struct OfferItem;

int GetDiplomacyPanelPlayer();  // whom the open panel shows; -1 for nobody
void ShowOfferAnswerInPanel(bool accepted, bool countered);
int GetOfferRowLimit();  // of each side of an offer in the panel

// What `giver` could add to an offer to `receiver` that holds the items.
std::vector<OfferItem> CollectRelationOfferCandidates(int giver, int receiver, const std::vector<OfferItem>& items);
std::vector<OfferItem> CollectAllOfferCandidates(int giver, int receiver, const std::vector<OfferItem>& items);
