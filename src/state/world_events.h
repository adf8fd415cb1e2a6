#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "core/event.h"
#include "core/geometry/vector_math.h"
#include "core/memory/player_set.h"

struct AIMapSurvey;
struct DiplomaticOffer;
struct DiplomaticVote;
struct EventCode;
struct ExplosionType;
struct GlobePoint;
struct LightDamageArea;
struct MapStruct;
struct MissileType;
struct NetPeer;
struct Region;
struct Technology;
struct Unit;
struct UnitType;

// A strike of a player. `credit` is the id of the unit that gets the credit, or 0.
struct StrikeFacts {
    int attacker;
    const ExplosionType* type;
    const MissileType* weapon;  // none for a beam
    uint32_t credit;
};

// What a script tells the player; an empty text takes back the last one.
struct ScriptMessage {
    const std::string& text;
    bool dim, okButton;
    int anchor, textAlignment;
    const std::string& portrait;
};

// In place of a relation: somebody is out of his alliance, in the second case because he attacked a partner.
constexpr int AllianceIsLeft = 4, AllianceIsBetrayed = 5;

// What happens in a war, for whoever shows it: notices, sounds, lessons, achievements, the selection. The world says
// what happened and knows none of them. Where nothing else is said, only the reference world tells.
struct WorldEvents {
    // ---- Units. A missile is one too, and so is a city ----
    Event<const Unit&> unitCreated;
    Event<const Unit&> unitDeployed;
    Event<Unit&> ownUnitDeployed;       // of the local player, from the reserve
    Event<const Unit&> reserveDeploys;  // by itself what the local player left there; a new one's likeness
    Event<Unit&, bool> ownUnitPlaced;   // by the local player; true: it joined a formation
    Event<const Unit&, const UnitType&> unitChangesType;  // to that one
    Event<const Unit&, const Unit&> guestLaunched;        // from a host
    Event<const Unit&, bool> unitSeen;                    // by the local player; true: only a trace of it
    Event<const Unit&> ordersCompleted;                   // in the head world
    Event<const Unit&, const Unit*> missileFired;         // at a unit, or at a place
    Event<const Unit&, const Unit&, int> warheadsSpent;   // by a launcher, with a missile; 0 where it costs nothing
    Event<const Unit&> unitLeftMap;                       // it has gone aboard, into the reserve, or is lost
    Event<const Unit&> unitLost;
    Event<const Unit&> unitDeselected;  // of the local player
    Event<const Unit&> unitFreed;       // main thread, either world: nobody may refer to it any more
    Event<int> selectionGroupGone;
    Event<const Unit&> unitStepped;
    Event<const Unit&, int> unitResponded;  // to a command; with the icon that says how

    // ---- Strikes ----
    Event<const StrikeFacts&, bool, int> blast;                // whether the world was polluted before; whose land
    Event<const StrikeFacts&, const Unit&, int> peopleKilled;  // in a city, so many
    Event<const StrikeFacts&, const Unit&> unitKilled;
    Event<int, const ExplosionType*, int> peopleDiedLater;      // of whose strike, so many
    Event<const StrikeFacts&, const GlobePoint&> nuclearBlast;  // where it spared all cities
    Event<const Unit&, int> massacreReported;                   // in a city of that player
    Event<int, int> allyStruck;                                 // by whom, and whom
    Event<> radiationRose;
    Event<> warheadsAreComing;  // for the local player
    Event<> worldPolluted;

    // ---- Land ----
    Event<const Region&, int, bool> regionChangesHands;  // whose it was, -1 for nobody's; ceded by agreement
    Event<const Region&> regionFell;                     // taken or destroyed; either world
    Event<> landChanged;
    Event<int> regionInvaded;         // of that player; head world
    Event<const Unit&> cityBesieged;  // head world
    Event<const Unit&> cityTaken;

    // ---- Nations. Where a relation changes it is told before, in either world ----
    Event<int, int, int> relationChanges;  // to what (or AllianceIsLeft and so on), for whom, with whom
    Event<int, int, int> agreementMade;    // kind, and between whom
    Event<int, int, int> agreementEnds;
    Event<int, int, float> contributionChanges;  // who pays whom what share
    Event<int, int> contributionEnds;
    Event<int, int> partnershipBegan;
    Event<int, int> partnershipBroken;
    Event<int, int> partnersTornApart;  // they took sides when others broke
    Event<int, int> knowledgeTraded;    // giver, receiver
    Event<const DiplomaticOffer&> offerMade, offerAnswered, offerLapsed;
    Event<const DiplomaticVote&> voteBegan, voteAwaited, voteEnded, voteConcluded;
    Event<int, bool> voteCast;  // by whom, and whether he agrees
    Event<> timeProlonged;
    Event<int, int> alertChanged;    // of whom, to what level
    Event<int, float> scoreChanged;  // of whom, by how much
    Event<int> sideGivenUp;
    Event<int> sideSurrendered;  // in whichever world it does so first
    Event<> ownSideFalls;        // in a network game, where its player goes on as an observer
    Event<const Technology&> technologyBecameAvailable;
    Event<std::string_view, int> built;  // for the local player: the type's name and id
    Event<> missilesOrdered;
    Event<const Unit&> noPortInReach;               // of a ship that was to load there
    Event<const std::string&, int> peaceStopsPlan;  // its name, and with whom

    // ---- The map ----
    Event<const char*> skinChosen;  // for the interface
    Event<MapStruct&> groundChosen;
    Event<MapStruct&, const LightDamageArea&> lightsWentOut;
    Event<MapStruct&> lightsCameBack;
    Event<MapStruct&> shadersNamed;
    Event<MapStruct&, const AIMapSurvey&> aiMapSurveyed;
    Event<> mapRead;
    Event<MapStruct&> mapCloses;
    Event<const std::string&, int> scenarioWon;  // what follows, and how well it went

    // ---- Other players ----
    Event<NetPeer&> selfIntroduced;  // to them; who knows the account adds its id
    Event<> roomChanged;
    Event<int> seatLeft;
    Event<int, int> ratingEarned;  // and the games played

    // ---- Scripts and the journal ----
    Event<const ScriptMessage&> scriptSpeaks;
    Event<> journalConcerned;          // something came that might stand in it
    Event<const Unit*> journalPauses;  // an entry stops the game, for a unit of the local player or none
    Event<EventCode&> journalSounds;
    Event<> journalCleared;

    // ---- The game ----
    Event<> technologiesGo;                         // another set is read
    Event<const char*, const char*> loadingWentOn;  // main thread, with the texts that say how far
    Event<const char*> loadingFailed;
    Event<int> gameSetUp;     // with its technology level
    Event<> worldsOpened;     // all is read but what the player had in hand
    Event<> worldsClosing;    // nobody may refer to their units any more
    Event<int> speedChosen;   // 0: a pause
    Event<> paused, resumed;  // with the player's knowledge
    Event<> tickEnded;
    Event<int> frameStepped;  // main thread, with the ticks that were planned
    Event<> savingIsDue;
    Event<> pauseTimeUsedUp;  // of the local player
    Event<> gameEnded;
};
extern WorldEvents Happened;
