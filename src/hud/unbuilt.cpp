// Bodies that somebody calls but that nobody has built yet.
#include "core/unbuilt.h"

#include "hud/diplomacy_panel.h"
#include "hud/hud_input.h"
#include "hud/selection.h"
#include "players/offers.h"

bool IsMouseOverHud() {
    UNBUILT();
    return false;
}
Unit* GetSelectedUnit() {
    UNBUILT();
    return nullptr;
}
std::vector<Unit*> GetSelectedUnitList() {
    UNBUILT();
    return {};
}
void ForgetUnitInHud(const Unit&) { UNBUILT(); }
int GetDiplomacyPanelPlayer() {
    UNBUILT();
    return -1;
}
void ShowOfferAnswerInPanel(bool, bool) { UNBUILT(); }
int GetOfferRowLimit() {
    UNBUILT();
    return 6;
}
std::vector<OfferItem> CollectRelationOfferCandidates(int, int, const std::vector<OfferItem>&) {
    UNBUILT();
    return {};
}
std::vector<OfferItem> CollectAllOfferCandidates(int, int, const std::vector<OfferItem>&) {
    UNBUILT();
    return {};
}
