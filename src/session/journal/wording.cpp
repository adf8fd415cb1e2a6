/*
 * Puts the sentence together that the player reads about an event. FormatEvent picks a format
 * through ChooseText, fills it with the words that Spell finds in the parameters, then lays
 * further formats around the finished sentence, each of which takes the sentence so far as its
 * first argument. Details that are absent come out as empty strings, so the helpers accept null
 * units, types and cities. What is told of owners, guests and home bases depends on what
 * LocalPlayer knows.
 */
#include "session/journal/wording.h"

#include <algorithm>
#include <cmath>

#include "core/text/language.h"
#include "core/text/text.h"
#include "core/text/text_format.h"
#include "core/threads/world_slot.h"
#include "net/messages/events.h"
#include "rules/missiles/missile_type.h"
#include "rules/units/availability.h"
#include "rules/units/unit_type.h"
#include "session/journal/codes.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/technology.h"
#include "state/units/order.h"
#include "state/units/unit.h"
#include "state/units/unit_lookup.h"
#include "units/unit_queries.h"

namespace {

using enum EventKind::Word;
using enum EventKind::Manner;

constexpr int MissileLostEvent = 2125;

// Added to an event's code to get its text: 2125 reads text 2225.
constexpr int FormatTextOffset = 100;
// Some of these replace the event's own text (WithdrawnText, DroppedText and the two for lost
// missile heads), UnknownNationText stands for a name, and the others are laid around a sentence
// or name that is already finished.
enum {
    WarCauseText = 4600,  // and those of the further causes
    WithdrawnText = 2241,
    NearText = 3552,
    FarFromText = 3553,
    HitByText = 3554,
    WithGuestsText = 3744,
    WithGuestText = 3748,
    UnknownNationText = 4699,
    OurDeedText = 4722,
    FuelSpentText = 4739,
    DroppedText = 4750,
    HomeBaseText = 4901,
    WarheadLostText = 4913,
    DecoyLostText = 4914,
};

// What is said of orders that haven't been carried out.
constexpr std::pair<OrdersEnd, int> EndTexts[] = {
    {TargetEscaped, 3676},   {SentHomeByPeace, 3680}, {GivenUpByPeace, 3681}, {TargetAtPeace, 3850},
    {OutOfAmmunition, 3851}, {NoWayThere, 3852},      {NoLandingThere, 3853}, {NoRoomAboard, 3854},
    {PartnerMissing, 3855},  {StoppedToFire, 3856},   {NewPlaceLost, 3857},   {NoSuppliesThere, 3858},
    {TargetShutOff, 4970},   {HostLost, 4954},        {ShortOfFuel, 4958},    {StoppedByPeace, 4976},
    {TargetTaken, 4561},     {TargetAbandoned, 4562}, {TooFarToLand, 4793},
};

// The range test lets callers pass a raw event value or the owner -1; both give an empty name.
std::string NameOfPlayer(int64_t player) {
    return player >= 0 && player < PlayerCount ? PlayerTable[player].ResolvedName : "";
}
std::string NamesOfPlayers(PlayerSet players) {
    std::string names;
    for (int player : players) names += (names.empty() ? "" : ", ") + NameOfPlayer(player);
    return names;
}
std::string OwnerOf(const Unit* unit) { return unit ? NameOfPlayer(unit->Owner) : ""; }
// A null unit gives an empty string, not the text for an unknown nation, so AddAttacker can leave
// it out.
std::string KnownOwnerOf(const Unit* unit) {
    return unit && HidesOwnershipFrom(*unit, LocalPlayer) ? GetUIString(UnknownNationText) : OwnerOf(unit);
}
std::string NameOf(const Unit* unit) { return unit ? GetDisplayName(*unit) : ""; }
std::string NameOf(const UnitType* type) { return !type ? "" : type->Tech ? type->Tech->localizedName : type->Name; }

// What event.value means depends on the word: a plain number, a player's index, a set of players
// as bits, or a region's index. A kind must therefore ask only for words that suit the value its
// event carries.
std::string Spell(EventKind::Word word, const EventParams& event) {
    const Unit* other = event.unit2;
    switch (word) {
        case Nothing:
            break;
        case TechnologyName:
            return event.technology ? event.technology->localizedName : "";
        case CityName:
            return event.city ? event.city->ShownName : "";
        case Number:
            return std::to_string(event.value);
        case GroupedNumber:
            return FormatThousands(event.value);
        case TypeName:
            return NameOf(event.unitType);
        case TypeOrOtherName:
            return event.unitType ? NameOf(event.unitType) : NameOf(other);
        case UnitName:
            return NameOf(event.unit);
        case UnitOwner:
            return OwnerOf(event.unit);
        case OtherName:
            return NameOf(other);
        case OtherType:
            return NameOf(other ? other->Type : nullptr);
        case OtherTypeAndOwner:
            // An owner below 0 leaves out the dash as well, so the type's name stands alone.
            return Spell(OtherType, event) + (other && other->Owner >= 0 ? " - " + OwnerOf(other) : "");
        case OtherOwner:
            return OwnerOf(other);
        case OtherOwnerIfKnown:
            return KnownOwnerOf(other);
        case PlayerName:
            return NameOfPlayer(event.value);
        case PlayerNames:
            return NamesOfPlayers(PlayerSet::FromBits(uint32_t(event.value)));
        case RegionName:
            if (const Region* region = GetRegionByIndex(static_cast<int>(event.value))) return region->DisplayName;
    }
    // Reached by Nothing, and by a region index for which no region is found.
    return {};
}

// Bases hold aircraft that aren't researched yet, and show none of them.
int CountKnownGuests(const Unit& host) {
    return int(std::ranges::count_if(
        host.Hosted, [](const HostedEntry& guest) { return IsAvailableToPlayer(*guest.unit->Type, LocalPlayer); }));
}

// What flies on from a missile that has divided. Its owner knows which of them carry a warhead.
int ChooseMissileLostText(const Unit* lost) {
    // The host of a lost head is the missile it came from. Without such a host the event keeps its
    // ordinary text, 2225.
    const MissileType* carrier = lost && lost->Host ? lost->Host->MissileType : nullptr;
    if (!carrier) return MissileLostEvent + FormatTextOffset;
    return lost->MissileType == carrier->FakeHeadsType ? DecoyLostText : WarheadLostText;
}

// Some events have a second meaning.
int ChooseText(int code, const EventParams& event) {
    // The special meanings are tested first, as the last line would give any code its ordinary
    // text. An OrdersDoneEvent whose value isn't in EndTexts also ends up there.
    if (event.value && code == UnitDismantledEvent) return WithdrawnText;
    if (event.unitType && code == QueueEmptyEvent) return DroppedText;
    if (code == MissileLostEvent) return ChooseMissileLostText(event.unit2);
    if (code == OrdersDoneEvent)
        for (const auto& [end, text] : EndTexts)
            if (event.value == end) return text;
    return code + FormatTextOffset;
}

// Where aircraft took off, as far as the player knows the place.
std::string AddHomeBase(const std::string& attacker, const Unit& killer) {
    // The name comes back unchanged unless the killer is a living aircraft with a host.
    if (killer.Type->UnitClass != AirborneClass || !IsAlive(killer) || !killer.Host) return attacker;
    const Unit& base = *killer.Host;
    // LocalPlayer is used as an index here, so it must not be negative; FormatEvent returns before
    // it gets this far when it is.
    const VisibilityRecord& known = base.Visibility[LocalPlayer];
    if (!known.ghost) return attacker;
    return FormatText(GetUIString(HomeBaseText), attacker, AddPlace(NameOf(base.Type), GetSeenPosition(base, known)));
}

// The nation, the unit and its weapon, as far as they are known.
std::string AddAttacker(const std::string& text, const EventParams& event) {
    // Must come before the lookup: here the value is a reason, and below it is taken for the
    // killer's UID.
    if (event.unit2 && event.value == FuelSpent) return FormatText(GetUIString(FuelSpentText), text);
    // With unit2 the value names the killer. Without it there is no killer to look up, and the
    // nations come from the attackers set.
    const Unit* killer = event.unit2 ? FindUnitByUID(uint32_t(event.value)) : nullptr;
    std::string attacker;
    // Up to three parts joined by commas. Empty ones are skipped, so an unknown weapon leaves no
    // stray comma behind.
    for (const std::string& name :
         {killer ? KnownOwnerOf(killer) : NamesOfPlayers(event.attackers), NameOf(killer ? killer->Type : nullptr),
          NameOf(event.weapon ? event.weapon->CompanionUnitType : nullptr)})
        if (!name.empty()) attacker += (attacker.empty() ? "" : ", ") + name;
    if (killer) attacker = AddHomeBase(attacker, *killer);
    return attacker.empty() ? text : FormatText(GetUIString(HitByText), text, attacker);
}

}  // namespace

std::string AddPlace(const std::string& text, const GlobePoint& point) {
    constexpr float near = 300, step = 100;
    // Without a map, or at the point 0, 0 that means no place, the text stays as it is.
    if (!CurrentMap || (point.mapX == 0 && point.mapY == 0)) return text;
    const City* nearest = nullptr;
    float distance = 0;
    for (const auto& city : CurrentMap->Cities)
        if (const float km = city->Position.DistanceTo(point) * KmPerRadian; !nearest || km < distance) {
            nearest = city.get();
            distance = km;
        }
    if (!nearest) return text;
    // Below 300 km the city is named without a distance. From there on it is rounded to whole
    // hundreds: 349 km is told as 300, and 350 as 400.
    if (distance < near) return FormatText(GetUIString(NearText), text, nearest->ShownName);
    return FormatText(GetUIString(FarFromText), text, int(std::lround(distance / step) * long(step)),
                      nearest->ShownName);
}

std::string FormatEvent(const EventKind& kind, const EventParams& event) {
    const char* format = GetUIString(ChooseText(kind.code, event));
    // The value goes in as a number instead of a string, for the format's sake, and the sentence
    // ends here: place, guests and attacker aren't added to such kinds.
    if (kind.second == Number) return FormatText(format, Spell(kind.first, event), event.value);
    std::string text = FormatText(format, Spell(kind.first, event), Spell(kind.second, event));
    // The place goes in first, so that the later formats enclose the sentence together with it.
    if (kind.manner & Where) text = AddPlace(text, event.position);
    // Causes count from 1 and their texts follow one another: cause 1 reads 4600, cause 3 reads
    // 4602. Cause 0 adds nothing.
    if (const auto war = WarBeginning::OfValue(event.value); kind.code == WarBegunEvent && war.cause)
        return FormatText(GetUIString(WarCauseText + int(war.cause) - 1), text, NameOfPlayer(war.whose));
    if (kind.manner & WhoseDeed && event.unit)
        return FormatText(GetUIString(OurDeedText), text, NameOf(event.unit->Type));
    // Guests and attackers are told by what the local player knows, so without one the sentence
    // ends here.
    if (LocalPlayer < 0) return text;
    if (const int guests = kind.manner & WithGuests && event.unit2 ? CountKnownGuests(*event.unit2) : 0; guests > 0)
        text = FormatText(GetUIString(guests > 1 ? WithGuestsText : WithGuestText), text, guests);
    return kind.manner & ByWhom ? AddAttacker(text, event) : text;
}
