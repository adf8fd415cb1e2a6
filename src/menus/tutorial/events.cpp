#include "menus/tutorial/tutorial.h"
#include "players/offers.h"
#include "players/votes.h"
#include "rules/units/unit_type.h"
#include "state/map/city.h"
#include "state/map/region.h"
#include "state/player.h"
#include "state/technology.h"
#include "state/units/unit.h"
#include "state/world_events.h"

// What a lesson may wait for, of all that happens in the world.

namespace {

int UidOf(const Unit& unit) { return static_cast<int>(unit.UID); }

void RaiseForUnit(const char* event, const char* eventOfType, const Unit& unit) {
    RaiseTutorialEventText(eventOfType, unit.Type->Name, UidOf(unit));
    RaiseTutorialEventInt(event, unit.UID, UidOf(unit));
}

void NoteSight(const Unit& unit, bool onlyTrace) {
    if (!onlyTrace) return RaiseForUnit("VISIBLE", "VISIBLE TYPE", unit);
    RaiseTutorialEventTextText("VISIBLE TYPE", unit.Type->Name, "GHOST", UidOf(unit));
    RaiseTutorialEventIntText("VISIBLE", unit.UID, "GHOST", UidOf(unit));
}

void NoteStateChange(const Unit& unit, const UnitType& next) {
    if (unit.Owner != LocalPlayer) return;
    if (&next == unit.Type->HighState) RaiseTutorialEventInt("STATE RAISED", unit.UID, next.Id);
    if (&next == unit.Type->LowState) RaiseTutorialEventInt("STATE LOWERED", unit.UID, next.Id);
}

void NoteOffer(const DiplomaticOffer& offer) {
    if (offer.OfferingSide != LocalPlayer) return;
    RaiseTutorialEvent("OFFER SENT", offer.ReceivingSide);
    RaiseTutorialEventInt("OFFER SENT", offer.ReceivingSide, offer.GlobalOfferID);
}

void NoteAboutCity(const char* event, int player, const Unit& cityUnit) {
    RaiseTutorialEventInt(event, player, UidOf(cityUnit));
    RaiseTutorialEventText(event, cityUnit.City->Name, UidOf(cityUnit));
}

}  // namespace

void ListenForTutorial() {
    Happened.unitDeployed.Tell([](const Unit& unit) {
        if (unit.Owner >= 0 && unit.Owner == LocalPlayer) RaiseForUnit("DEPLOYED", "DEPLOYED", unit);
    });
    Happened.unitChangesType.Tell(NoteStateChange);
    Happened.guestLaunched.Tell([](const Unit& host, const Unit& guest) {
        for (int64_t launcher : {int64_t(host.Owner), int64_t(host.UID)})
            RaiseTutorialEventIntText("LAUNCHED", launcher, guest.Type->Name, UidOf(guest));
    });
    Happened.unitSeen.Tell(NoteSight);
    Happened.ordersCompleted.Tell([](const Unit& unit) {
        RaiseTutorialEvent("ORDERS COMPLETED", UidOf(unit));
        RaiseForUnit("ORDERS COMPLETED", "ORDERS COMPLETED", unit);
    });
    Happened.unitLost.Tell([](const Unit& unit) { RaiseForUnit("DESTROYED", "DESTROYED TYPE", unit); });
    Happened.massacreReported.Tell(
        [](const Unit& cityUnit, int victim) { NoteAboutCity("KILLED POPULATION", victim, cityUnit); });

    Happened.regionFell.Tell(
        [](const Region& region) { RaiseTutorialEventText("REGION OCCUPIED", region.Name, region.Index); });
    Happened.cityBesieged.Tell([](const Unit& cityUnit) { NoteAboutCity("CITY BESIEGED", cityUnit.Owner, cityUnit); });
    Happened.cityTaken.Tell(
        [](const Unit& cityUnit) { RaiseTutorialEventText("CITY OCCUPIED", cityUnit.City->Name, UidOf(cityUnit)); });

    Happened.partnershipBegan.Tell([](int player, int other) {
        if (player == LocalPlayer) RaiseTutorialEvent("ALLIANCE FORMED", other);
        if (other == LocalPlayer) RaiseTutorialEvent("ALLIANCE FORMED", player);
    });
    Happened.offerMade.Tell(NoteOffer);
    Happened.voteBegan.Tell([](const DiplomaticVote& vote) {
        if (vote.proposer == LocalPlayer) RaiseTutorialEvent("VOTING STARTED", vote.type);
    });
    Happened.voteConcluded.Tell([](const DiplomaticVote& vote) {
        if (vote.proposer == LocalPlayer) RaiseTutorialEvent("VOTING FINISHED", vote.type);
    });
    Happened.technologyBecameAvailable.Tell([](const Technology& technology) {
        RaiseTutorialEventText("TECH AVAILABLE", technology.name, technology.uid);
    });
    Happened.built.Tell([](std::string_view name, int id) { RaiseTutorialEventText("BUILT", name, id); });

    Happened.speedChosen.Tell([](int step) {
        RaiseTutorialEvent("GAME SPEED CHANGED", step);
        RaiseTutorialEventInt("GAME SPEED CHANGED", step, step);
    });
    Happened.paused.Tell([] { RaiseTutorialEvent("PAUSED"); });
    Happened.resumed.Tell([] { RaiseTutorialEvent("UNPAUSED"); });
    Happened.gameEnded.Tell([] { RaiseTutorialEvent("END GAME"); });
}
