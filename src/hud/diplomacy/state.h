#pragma once

#include <memory>
#include <optional>

#include "hud/choosers.h"
#include "players/offers.h"
#include "ui/text_field.h"

struct Technology;

// The two lists of an offer, as the local player sees them.
enum OfferSide { GetSide, GiveSide };

// The offer that the local player is putting together, or looking at.
struct OfferComposition {
    OfferItemList lists[2];  // by side
    int loadedOffer = -1;
    bool received = false;  // as the other nation made it; any change makes it a counter-offer
    bool needsAllies = false;

    // While the value of a new item is being chosen.
    int choosing = -1;  // its type
    OfferSide choosingSide = GetSide;
    OfferItemList choices;  // in the order of their rows, with those that have been picked

    bool IsEmpty() const { return lists[GetSide].empty() && lists[GiveSide].empty(); }
};

// The types of items that could be added to the lists. To find that out takes long, so it is kept for some frames.
struct PossibleItemTypes {
    int player = -1, relation = -1;
    OfferItemList lists[2];
    int64_t uiTick = 0;
    std::vector<int> types[2];  // by side
};

struct AllianceNameEdit {
    char text[64] = {};
    TextField field;
    Vec2 place;
    bool drawn = false;  // in this frame
};

// Tabs and buttons go by the numbers of their captions.
enum DiplomacyTab { AgreementsTab = 3164, AllianceTab = 3174, TreatiesTab = 3175 };
enum OfferButton {
    NoOfferButton = 0,
    WithdrawOfferButton = 2419,
    AlliesAreVotingButton = 2840,
    SendOfferButton = 3098,
    AcceptOfferButton = 3099,
    DeclineOfferButton = 3100,
    AskAlliesButton = 3209,
};
// Columns of the overview of agreements, behind one for each kind.
enum AgreementColumn { WePayColumn = 5, TheyPayColumn = 6, AllianceColumn = 7, AgreementColumns };

// What a click would do.
struct DiplomacyHover {
    bool inside = false;
    int player = -1;  // of the list
    int tab = 0;
    bool* filter = nullptr;  // a check box of the other nation's page
    Technology* technology = nullptr;
    UnitType* unitType = nullptr;

    int itemType[2] = {-1, -1};  // buttons, by side
    int item[2] = {-1, -1};      // positions in the lists
    int closedItem = -1;         // one that can't be offered now
    std::optional<int> choice;   // in the open list
    bool closeChoice = false;
    OfferButton offerButton = NoOfferButton;
    bool declareWar = false;

    int spyTarget = PlayerChooser::Nothing;
    int spyOption = -1;
    std::optional<Technology*> spyTechnology;
    int defconLevel = -1;
    int agreementPlayer = -1, agreementColumn = 0;

    bool allianceName = false;
    int policy = -1;
    bool leaveAlliance = false;
    int proposal = -1;  // a VoteType whose subject must be picked
    int vote = 0;       // its id; below 0 for "no"
};

struct DiplomacyPanel {
    int player = -1;  // whose page is shown
    DiplomacyTab tab = AgreementsTab;
    OfferComposition offer;
    PossibleItemTypes possibleTypes;
    // Of our offer that the nation has answered with one of its own, as lines, while that one is open.
    ByPlayer<std::vector<std::string>> counteredTerms;
    PickList chooser;   // of an item's value, or of the technology to steal
    Vec2 answerPlace;   // where the other nation's answer appears
    int proposal = -1;  // the VoteType whose subject is being picked
    PickList picker;
    int markedAlliance = -1;  // its bracket pulses
    ScrolledList votes;
    std::unique_ptr<AllianceNameEdit> nameEdit;

    // What the other nation's page lists.
    bool onlyMissingTechnologies = false;
    bool seenUnits = true, knownUnits = true, reserveUnits = true, missiles = false;

    DiplomacyHover hover;
};
