/*
 * Turns events of the game into the local player's news log, with the pauses and sounds that go
 * with them. A constant table gives each event code its sound, its manner and the words for its
 * text; BuildEventCodeTree makes from it the codes that carry the players' pause and ignore
 * choices, and must run before events are posted. PostEvent then joins an event with a recent like
 * entry or puts a new one at the front. Entries point to units, so a separate index from units to
 * entries lets those pointers be cleared when a unit goes.
 */
#include "session/event_monitor.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "core/memory/bit_stream.h"
#include "core/text/language.h"
#include "core/text/text.h"
#include "core/text/text_format.h"
#include "core/threads/world_slot.h"
#include "core/ui_clock.h"
#include "net/messages/events.h"
#include "net/network_frame.h"
#include "rules/explosions/explosion_type.h"
#include "rules/missiles/missile_type.h"
#include "rules/units/availability.h"
#include "rules/units/unit_type.h"
#include "seams/journal.h"
#include "session/game_speed.h"
#include "state/map/map_struct.h"
#include "state/technology.h"
#include "state/units/unit.h"
#include "state/units/unit_lookup.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "units/unit_queries.h"

ByPlayer<Relaxed<bool>> AutoPauseOff;
// New entries go to the front, which leaves the addresses of the others valid. EntriesAbout relies
// on that, so erasing from the middle would leave it with dangling pointers.
std::deque<EventLogEntry> EventLog;

namespace {

// What can fill the placeholders of an event's text. "Other" is its second unit.
enum Word {
    Nothing,
    TechnologyName,
    CityName,
    Number,
    GroupedNumber,
    TypeName,
    TypeOrOtherName,
    UnitName,
    UnitOwner,
    OtherName,
    OtherType,
    OtherTypeAndOwner,
    OtherOwner,
    OtherOwnerIfKnown,
    PlayerName,
    PlayerNames,
    RegionName,
};
enum Manner {
    Quiet = 0,
    Pauses = 1,
    Sounds = 2,
    Alarm = Pauses | Sounds,
    // Marks a heading. BuildEventCodeTree compares the whole value, so a row with further flags
    // would no longer be one.
    Category = 4 | Pauses,
    Loss = 8,  // of the player's own
    Where = 16,
    ByWhom = 32,
    WithGuests = 64,
    Fallen = Loss | Where | ByWhom | WithGuests,
    WhoseDeed = 128,  // which of the player's own units did it
};

constexpr int MissileLostEvent = 2125;

struct CodeRow {
    int code;
    int sound;
    int manner;
    Word first = Nothing, second = Nothing;
};

// Order matters: rows belong to the heading above them. Each code should stand here once, as
// look-ups take the first match. A second word of Number or GroupedNumber also makes repeated news
// add up instead of being counted.
constexpr CodeRow CodeRows[] = {
    {2100, 80, Category},  // research
    {2101, 91, Alarm, TechnologyName},
    {2102, 80, Pauses, TechnologyName},
    {2147, 92, Alarm | Loss, TechnologyName},

    {2104, 78, Category},  // cities and regions
    {QueueEmptyEvent, 87, Alarm, TypeName},
    {2145, 88, Alarm, TypeOrOtherName},
    {2165, 22, Alarm | Loss, CityName, PlayerNames},
    {2166, 29, Alarm | Loss, CityName, PlayerNames},
    {2167, 78, Quiet, CityName},
    {2168, 78, Quiet, CityName},
    {2171, 36, Alarm | Loss, RegionName, OtherOwnerIfKnown},
    {2108, 78, Quiet, CityName, GroupedNumber},
    {2150, 85, Alarm | Loss, CityName, GroupedNumber},
    {2106, 78, Loss, CityName, GroupedNumber},
    {2107, 78, Quiet, CityName, GroupedNumber},

    {2119, 78, Category},  // losses and victories
    {2160, 95, Alarm | Fallen, OtherType},
    {2120, 96, Alarm | Fallen, OtherType},
    {2121, 97, Alarm | Fallen, OtherType},
    {2122, 98, Alarm | Fallen, OtherType},
    {2123, 78, Fallen, OtherType},
    {2124, 78, Fallen, OtherType},
    {MissileLostEvent, 78, Fallen},
    {2126, 93, Alarm | Fallen, OtherType},
    {2127, 78, Pauses | Loss, CityName, Number},
    {2161, 78, Pauses | Where | WhoseDeed, OtherTypeAndOwner},
    {2128, 78, Pauses | Where | WhoseDeed, OtherTypeAndOwner},
    {2129, 78, Pauses | Where | WhoseDeed, OtherTypeAndOwner},
    {2130, 78, Pauses | Where | WhoseDeed, OtherTypeAndOwner},
    {2131, 78, Where | WhoseDeed, OtherTypeAndOwner},
    {2132, 78, Where},
    {2133, 78, Pauses | Where | WhoseDeed, OtherTypeAndOwner},
    {2134, 78, Pauses},
    {2169, 78, Pauses | Loss | Where | WithGuests, OtherName, PlayerName},
    {2170, 78, Quiet, OtherName},

    {2109, 78, Category},  // units and missiles
    {2110, 80, Pauses | Where, UnitName},
    {2111, 80, Pauses, UnitName},
    {2141, 80, Pauses, OtherType},
    {2156, 78, Pauses, UnitName, OtherName},
    {2157, 94, Alarm, UnitName},
    {2158, 90, Alarm, UnitName},
    {2112, 0, Alarm, TypeName},
    {2154, 80, Quiet, TypeName},
    {2140, 80, Quiet, TypeName},
    {2113, 77, Pauses | Where},
    {2163, 77, Pauses | Where},
    {2114, 78, Where},
    {2151, 78, Where},
    {2115, 79, Pauses | Where, OtherType, OtherOwnerIfKnown},
    {2172, 79, Pauses | Where, OtherType, OtherOwnerIfKnown},
    {2173, 79, Pauses | Where, OtherType, OtherOwnerIfKnown},
    {2174, 79, Pauses | Where, OtherType, OtherOwnerIfKnown},
    {2175, 79, Pauses | Where, OtherType, OtherOwnerIfKnown},
    {2176, 79, Pauses | Where, OtherType, OtherOwnerIfKnown},
    {2180, 79, Pauses | Where, OtherType, OtherOwnerIfKnown},
    {2116, 78, Where, OtherType, OtherOwnerIfKnown},
    {2152, 78, Pauses | Where, OtherType, OtherOwnerIfKnown},
    {2155, 78, Where, OtherType, OtherOwnerIfKnown},
    {2177, 78, Where, OtherType, OtherOwnerIfKnown},
    {2178, 78, Where, OtherType, OtherOwnerIfKnown},
    {2179, 78, Where, OtherType, OtherOwnerIfKnown},
    {2117, 78, Pauses | Where, OtherType, OtherOwnerIfKnown},
    {2153, 78, Where, OtherType, OtherOwnerIfKnown},
    {UnitDismantledEvent, 78, Pauses, TypeOrOtherName},

    {2135, 80, Category},  // war and peace
    {WarBegunEvent, 80, Pauses, PlayerNames},
    {2162, 80, Pauses, PlayerNames},
    {AllyFiresIntoTerritoryEvent, 80, Pauses, UnitOwner},

    {2137, 80, Category},  // espionage
    {2103, 78, Pauses, TechnologyName},
    {2159, 78, Quiet, PlayerName},
    {2142, 78, Quiet, PlayerName, TypeName},
    {2143, 78, Quiet, PlayerName, TechnologyName},
    {2164, 78, Quiet, PlayerName, TechnologyName},
    {2138, 80, Quiet, OtherType, OtherOwner},
    {2144, 80, Quiet, TypeName, PlayerName},
    {2146, 80, Pauses | Loss, TypeName, PlayerName},
    {2148, 80, Pauses | Loss, TechnologyName, PlayerName},

    {EventCode::Silent, 80, Category},
};

// An event's text normally has the number of its code plus this: 2101 is worded by text 2201.
constexpr int FormatTextOffset = 100;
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
    {TargetEscaped, 3676},   {SentHomeByPeace, 3680}, {GivenUpByPeace, 3681},  {TargetAtPeace, 3850},
    {OutOfAmmunition, 3851}, {NoWayThere, 3852},      {NoLandingThere, 3853},  {NoRoomAboard, 3854},
    {PartnerMissing, 3855},  {StoppedToFire, 3856},   {NewPlaceLost, 3857},    {NoSuppliesThere, 3858},
    {TargetShutOff, 4970},   {LeaderFallen, 4850},    {HostLost, 4954},        {ShortOfFuel, 4958},
    {StoppedByPeace, 4976},  {TargetTaken, 4561},     {TargetAbandoned, 4562}, {TooFarToLand, 4793},
};

std::vector<EventCode> Codes;
std::unordered_multimap<const Unit*, EventLogEntry*> EntriesAbout;  // they keep their addresses

// Numbers outside the table, such as the -1 of an unknown attacker, give an empty name, which
// callers leave out.
std::string NameOfPlayer(int64_t player) {
    return player >= 0 && player < PlayerCount ? PlayerTable[player].ResolvedName : "";
}
std::string NamesOfPlayers(PlayerSet players) {
    std::string names;
    for (int player : players) names += (names.empty() ? "" : ", ") + NameOfPlayer(player);
    return names;
}
std::string OwnerOf(const Unit* unit) { return unit ? NameOfPlayer(unit->Owner) : ""; }
std::string KnownOwnerOf(const Unit* unit) {
    return unit && HidesOwnershipFrom(*unit, LocalPlayer) ? GetUIString(UnknownNationText) : OwnerOf(unit);
}
std::string NameOf(const Unit* unit) { return unit ? GetDisplayName(*unit) : ""; }
std::string NameOf(const UnitType* type) { return !type ? "" : type->Tech ? type->Tech->localizedName : type->Name; }

// Gives an empty string when the event lacks the part asked for, so that a text can be formed from
// incomplete events.
std::string Spell(Word word, const EventParams& event) {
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
            // Adds the owner behind a dash, but not for a unit that belongs to nobody.
            return Spell(OtherType, event) + (other && other->Owner >= 0 ? " - " + OwnerOf(other) : "");
        case OtherOwner:
            return OwnerOf(other);
        case OtherOwnerIfKnown:
            return KnownOwnerOf(other);
        case PlayerName:
            return NameOfPlayer(event.value);
        case PlayerNames:
            // Here the value is a set of players held as bits, while PlayerName reads it as a
            // single player's number.
            return NamesOfPlayers(PlayerSet::FromBits(uint32_t(event.value)));
        case RegionName:
            if (const Region* region = GetRegionByIndex(static_cast<int>(event.value))) return region->DisplayName;
    }
    return {};
}

// Bases hold aircraft that aren't researched yet, and show none of them.
int CountKnownGuests(const Unit& host) {
    return int(std::ranges::count_if(
        host.Hosted, [](const HostedEntry& guest) { return IsAvailableToPlayer(*guest.unit->Type, LocalPlayer); }));
}

// What flies on from a missile that has divided. Its owner knows which of them carry a warhead.
int ChooseMissileLostText(const Unit* lost) {
    // Without a host that is itself a missile, the loss is an ordinary one and gets the usual
    // text.
    const MissileType* carrier = lost && lost->Host ? lost->Host->MissileType : nullptr;
    if (!carrier) return MissileLostEvent + FormatTextOffset;
    return lost->MissileType == carrier->FakeHeadsType ? DecoyLostText : WarheadLostText;
}

// Some events have a second meaning.
int ChooseText(int code, const EventParams& event) {
    if (event.value && code == UnitDismantledEvent) return WithdrawnText;
    if (event.unitType && code == QueueEmptyEvent) return DroppedText;
    if (code == MissileLostEvent) return ChooseMissileLostText(event.unit2);
    // An ending that isn't in the table falls through to the usual text of the code.
    if (code == OrdersDoneEvent)
        for (const auto& [end, text] : EndTexts)
            if (event.value == end) return text;
    return code + FormatTextOffset;
}

// What nobody knows any more when the news of the loss come.
struct NotedDeath {
    // Serves for comparison alone and is not followed, since the unit may be gone by then. Records
    // count for 60 ticks, so an old one can't be taken for a later unit at the same address for
    // long.
    const Unit* unit;
    int attacker;               // -1 unless everybody sees whose strike it was
    const MissileType* weapon;  // none for a beam
    int64_t tick;
    bool IsRecent() const { return GetCurrentWorld()->tick - tick < 60; }
};
std::vector<NotedDeath> NotedDeaths;

// Joins what is known with commas and skips the rest. All unknown gives an empty string, on which
// AddAttacker leaves the text as it was.
std::string NameAttacker(const std::string& nation, const UnitType* type, const MissileType* weapon) {
    std::string names;
    for (const std::string& name : {nation, NameOf(type), NameOf(weapon ? weapon->CompanionUnitType : nullptr)})
        if (!name.empty()) names += (names.empty() ? "" : ", ") + name;
    return names;
}

// Where aircraft took off, as far as the player knows the place.
std::string AddHomeBase(const std::string& attacker, const Unit& killer) {
    if (killer.Type->UnitClass != AirborneClass || !IsAlive(killer) || !killer.Host) return attacker;
    const Unit& base = *killer.Host;
    // The place comes from the player's own record of the base. Without a ghost there he doesn't
    // know it, and the text stays without it.
    const VisibilityRecord& known = base.Visibility[LocalPlayer];
    if (!known.ghost) return attacker;
    return FormatText(GetUIString(HomeBaseText), attacker, AddPlace(NameOf(base.Type), GetSeenPosition(base, known)));
}

std::string AddAttacker(const std::string& loss, const EventParams& event) {
    // Must come first: any other value is taken for the UID of the killer.
    if (event.value == FuelSpent) return FormatText(GetUIString(FuelSpentText), loss);
    const auto noted = std::ranges::find(NotedDeaths, event.unit2, &NotedDeath::unit);
    const NotedDeath death =
        noted != NotedDeaths.end() && noted->IsRecent() ? *noted : NotedDeath{nullptr, -1, nullptr, 0};
    const Unit* killer = FindUnitByUID(uint32_t(event.value));
    // A killer that still exists names its owner, as far as the player may know him. Otherwise the
    // noted death does, which has a nation for nuclear strikes alone. The weapon comes from the
    // note in both cases.
    std::string attacker = NameAttacker(killer ? KnownOwnerOf(killer) : NameOfPlayer(death.attacker),
                                        killer ? killer->Type : nullptr, death.weapon);
    if (killer) attacker = AddHomeBase(attacker, *killer);
    return attacker.empty() ? loss : FormatText(GetUIString(HitByText), loss, attacker);
}

std::string Counted(const std::string& text, int count) {
    return count > 1 ? FormatText("%s  x%d", text, count) : text;
}

// An entry of a moment ago that can stand for a new one too.
constexpr size_t EntriesThatCount = 8;
// Looks at the first 8 entries and takes the first that matches and was posted or renewed within
// 600 UI ticks. A renewed entry keeps its place, so the front one isn't necessarily the latest.
template <class Test>
EventLogEntry* FindLikeEntry(Test&& isLike) {
    constexpr int64_t uiTicks = 600;
    for (size_t i = 0; i < std::min(EntriesThatCount, EventLog.size()); i++) {
        EventLogEntry& entry = EventLog[i];
        if (UITick - entry.postTime <= uiTicks && isLike(entry)) return &entry;
    }
    return nullptr;
}

// Builds the text from the bare event, then the count, then the strikers. Callers must pass the
// event without either, or they would appear twice.
std::string Compose(const EventLogEntry& entry, const std::string& event) {
    const std::string text = Counted(event, entry.count);
    return entry.strikers ? FormatText(GetUIString(HitByText), text,
                                       NameAttacker(NamesOfPlayers(entry.strikers), nullptr, entry.weapon))
                          : text;
}

// It stands for a later event too.
void Renew(EventLogEntry& entry, const std::string& text) {
    // A changed count must be set before this is called, as the text is composed from it.
    entry.tick = GetCurrentWorld()->tick;
    entry.postTime = UITick;
    entry.text = Compose(entry, text);
}

// The first part present decides: an event with both a technology and a unit leads to the
// technology.
EventLogEntry::Kind KindOf(const EventParams& event) {
    if (event.technology) return EventLogEntry::OfTechnology;
    if (event.city) return EventLogEntry::OfCity;
    if (event.unitType) return EventLogEntry::OfUnitType;
    return event.unit || event.unit2 ? EventLogEntry::OfUnit : EventLogEntry::Plain;
}

// What a click on the entry shows.
void LeadTo(EventLogEntry& entry, const EventParams& event, const GlobePoint& place) {
    entry.kind = KindOf(event);
    entry.about = event;
    entry.position = place;
    for (const Unit* unit : {event.unit, event.unit2})
        if (unit) EntriesAbout.emplace(unit, &entry);
}

// Figures add up, and other news are counted. A click shows the latest.
EventLogEntry* JoinWithLikeEvent(int number, const EventParams& params, const GlobePoint& place) {
    // Dereferenced unchecked: the code must be in the table, which PostEvent has made sure of
    // through Codes.
    const CodeRow& row = *std::ranges::find(CodeRows, number, &CodeRow::code);
    const bool adds = row.second == Number || row.second == GroupedNumber;
    const std::string text = FormatEvent(number, params);
    EventLogEntry* like = FindLikeEntry([&](const EventLogEntry& entry) {
        // Figures join by city, because their texts differ. Other news join by text, composed with
        // the old entry's own count and strikers: a new "Lost" matches an entry that reads "Lost
        // x2", which then becomes "Lost  x3".
        return entry.code == number && (adds ? entry.about.city == params.city : entry.text == Compose(entry, text));
    });
    if (!like) return nullptr;
    EventParams latest = params;
    // The entry's value is the sum so far: 300 followed by 200 is told as 500, and the next event
    // adds to that.
    if (adds) latest.value += like->about.value;
    // Links to the earlier event's units must go, or the end of one of them would later wipe what
    // the entry says about the latest event.
    std::erase_if(EntriesAbout, [&](const auto& about) { return about.second == like; });
    LeadTo(*like, latest, place);
    like->count += !adds;
    Renew(*like, adds ? FormatEvent(number, latest) : text);
    return like;
}

// Those from a saved game have only their ticks.
std::pair<int64_t, int64_t> WhenPosted(const EventLogEntry& entry) { return {entry.postTime, entry.tick}; }

}  // namespace

// Below 300 km the text says near the closest city; beyond that it gives the distance in steps of
// 100 km, so 340 becomes 300 and 360 becomes 400. A map without cities leaves the text unchanged.
// CurrentMap must be set.
std::string AddPlace(const std::string& text, const GlobePoint& point) {
    constexpr float near = 300, step = 100;
    const City* nearest = nullptr;
    float distance = 0;
    for (const auto& city : CurrentMap->Cities)
        if (const float km = city->Position.DistanceTo(point) * KmPerRadian; !nearest || km < distance) {
            nearest = city.get();
            distance = km;
        }
    if (!nearest) return text;
    if (distance < near) return FormatText(GetUIString(NearText), text, nearest->ShownName);
    return FormatText(GetUIString(FarFromText), text, int(std::lround(distance / step) * long(step)),
                      nearest->ShownName);
}

void BuildEventCodeTree() {
    // Sized at once, since the parents set below point into this vector and growing it would
    // invalidate them.
    Codes.assign(std::size(CodeRows), {});
    const EventCode* category = nullptr;
    for (size_t i = 0; i < Codes.size(); i++) {
        const CodeRow& row = CodeRows[i];
        EventCode& code = Codes[i];
        code.code = row.code;
        code.sound = row.sound;
        code.ownSound = row.manner & Sounds;
        code.ownLoss = row.manner & Loss;
        // Silent events never start with a pause and are ignored by all players until somebody
        // chooses otherwise.
        code.pause.fill(row.manner & Pauses && row.code != EventCode::Silent);
        code.ignore.fill(row.code == EventCode::Silent);
        if (row.manner == Category)
            category = &code;
        else
            code.parent = category;
    }
    // In a network game nobody starts with automatic pauses.
    AutoPauseOff.fill(IsNetworkGame());
}

// Serves both directions. The list is filled from the present choices in either case; when
// writing, that is all, and when reading, the entries are applied afterwards by code. The codes
// must therefore have been built before reading.
void ExchangePauseChoices(BitExchange& form) {
    struct Choices {
        int32_t code = 0;  // 0 for the switch
        SlimPlayerSet pause, ignore;
    };
    auto maskOf = [](const ByPlayer<Relaxed<bool>>& marks) {
        SlimPlayerSet players;
        for (int player = 0; player < MaxPlayers; player++)
            if (marks[player]) players.Add(player);
        return players;
    };
    auto take = [](ByPlayer<Relaxed<bool>>& marks, SlimPlayerSet players) {
        for (int player = 0; player < MaxPlayers; player++) marks[player] = players.Has(player);
    };
    std::vector<Choices> list{{0, maskOf(AutoPauseOff), {}}};
    for (const EventCode& code : Codes) list.push_back({code.code, maskOf(code.pause), maskOf(code.ignore)});
    constexpr size_t Bits = 64;
    form.List(
        list,
        [](BitExchange& form, Choices& choices) {
            form(choices.code);
            form(choices.pause);
            form(choices.ignore);
        },
        Bits);
    if (form.Writing()) return;
    for (const Choices& choices : list) {
        if (choices.code == 0) take(AutoPauseOff, choices.pause);
        // Codes are matched by number, not position: one that the table doesn't have is skipped,
        // and one that the stream doesn't mention keeps its present choices.
        EventCode* code = FindEventCode(choices.code);
        if (!code) continue;
        take(code->pause, choices.pause);
        take(code->ignore, choices.ignore);
    }
}

// Marks may be changed through this, but adding or removing codes would break the parent pointers.
std::vector<EventCode>& EventCodes() { return Codes; }

EventCode* FindEventCode(int code) {
    auto found = std::ranges::find(Codes, code, &EventCode::code);
    return found == Codes.end() ? nullptr : &*found;
}

void ClearEventLog() {
    // The index points into the log, so the two must be emptied together.
    EntriesAbout.clear();
    NotedDeaths.clear();
    EventLog.clear();
    Happened.journalCleared();
}

void ClearEventMonitor() {
    ClearEventLog();
    // From here on PostEvent finds no code and returns false, until the tree is built again.
    Codes.clear();
    AutoPauseOff.fill(false);
}

std::string FormatEvent(int code, const EventParams& params) {
    const CodeRow* row = std::ranges::find(CodeRows, code, &CodeRow::code);
    if (row == std::end(CodeRows)) return {};
    const char* format = GetUIString(ChooseText(code, params));
    // The format takes this number as an integer rather than as a string. Nothing is appended to
    // such texts, neither place nor attacker.
    if (row->second == Number) return FormatText(format, Spell(row->first, params), params.value);
    std::string text = FormatText(format, Spell(row->first, params), Spell(row->second, params));
    // Coordinates 0, 0 stand for an event without a place.
    if (row->manner & Where && CurrentMap && (params.position.mapX != 0 || params.position.mapY != 0))
        text = AddPlace(text, params.position);
    // The same value that names the players also tells the cause. Cause 1 takes text 4600, cause 2
    // text 4601, and 0 leaves the plain text.
    if (const auto war = WarBeginning::OfValue(params.value); code == WarBegunEvent && war.cause)
        return FormatText(GetUIString(WarCauseText + int(war.cause) - 1), text, NameOfPlayer(war.whose));
    if (row->manner & WhoseDeed && params.unit)
        return FormatText(GetUIString(OurDeedText), text, NameOf(params.unit->Type));
    // Guests and home bases are told by what the local player knows, so without one the text ends
    // here.
    if (LocalPlayer < 0) return text;
    if (const int guests = row->manner & WithGuests && params.unit2 ? CountKnownGuests(*params.unit2) : 0; guests > 0)
        text = FormatText(GetUIString(guests > 1 ? WithGuestsText : WithGuestText), text, guests);
    return row->manner & ByWhom ? AddAttacker(text, params) : text;
}

// The log must not be empty. The first 8 entries are enough: just these can be renewed, and
// whatever pushes one further back is newer. Among entries of the same UI time the later game tick
// wins.
const EventLogEntry& GetLatestNews() {
    const auto end = EventLog.begin() + ptrdiff_t(std::min(EntriesThatCount, EventLog.size()));
    return *std::ranges::max_element(EventLog.begin(), end, {}, WhenPosted);
}

// Finds the entry with this city's figures that was posted or renewed in the current tick, so that
// AddStriker can name who struck. Null if there is none.
EventLogEntry* FindNewsOfStrike(const City& city) {
    return FindLikeEntry([&](const EventLogEntry& entry) {
        const CodeRow* row = std::ranges::find(CodeRows, entry.code, &CodeRow::code);
        return row != std::end(CodeRows) && row->second == GroupedNumber && entry.about.city == &city &&
               entry.tick == GetCurrentWorld()->tick;
    });
}

void AddStriker(EventLogEntry& news, const StrikeFacts& strike) {
    // Decided before the striker is added, since an empty set marks the first strike. The weapon
    // stays as long as all strikes share it: after A and A it is A, and a following B leaves none.
    news.weapon = !news.strikers || news.weapon == strike.weapon ? strike.weapon : nullptr;
    news.strikers.Add(strike.attacker);
    news.text = Compose(news, FormatEvent(news.code, news.about));
}

// Keeps for a loss of the local player's what AddAttacker will need when the news is worded, so it
// has to run before that. Records that are no longer recent are dropped on the way.
void NoteDeath(const StrikeFacts& strike, const Unit& unit) {
    if (InHeadWorld() || unit.Owner != LocalPlayer) return;
    std::erase_if(NotedDeaths, [](const NotedDeath& death) { return !death.IsRecent(); });
    const bool isNuclear = strike.type && strike.type->Kilotons > 0;
    NotedDeaths.push_back({&unit, isNuclear ? strike.attacker : -1, strike.weapon, GetCurrentWorld()->tick});
}

// Logs free text under code 0, without links to units. The same text within a moment raises the
// count of the earlier entry and moves its place to the latest one.
void NoteInJournal(const std::string& news, const GlobePoint& place) {
    if (LocalPlayer < 0 || !GetCurrentWorld()) return;
    const bool isSomewhere = CurrentMap && (place.mapX != 0 || place.mapY != 0);
    const std::string text = isSomewhere ? AddPlace(news, place) : news;
    EventLogEntry* like = FindLikeEntry(
        [&](const EventLogEntry& entry) { return entry.code == 0 && entry.text == Counted(text, entry.count); });
    if (like) {
        like->position = place;
        like->count++;
        return Renew(*like, text);
    }
    EventLog.push_front({EventLogEntry::Plain, text, GetCurrentWorld()->tick, {}, place, UITick});
}

// Returns whether the game was paused for this event. Unknown codes, ignored ones and a missing
// local player leave no entry.
bool PostEvent(int number, const GlobePoint& position, const EventParams& event, bool mayPause) {
    EventParams params = event;
    params.position = position;
    EventCode* code = FindEventCode(number);
    if (!code || LocalPlayer < 0) return false;
    if (code->ignore[LocalPlayer]) {
        Happened.journalConcerned(nullptr);
        return false;
    }
    WorldState& world = *GetCurrentWorld();
    // A file holds the place alone.
    const bool isAtCity = params.city && position.mapX == 0 && position.mapY == 0;
    const GlobePoint& place = isAtCity ? params.city->Position : position;
    const bool isQuiet = number == EventCode::Silent;
    EventLogEntry* entry = JoinWithLikeEvent(number, params, place);
    if (!entry) {
        // The entry goes into the log before LeadTo, which stores its address in the index.
        EventLog.push_front({EventLogEntry::Plain, FormatEvent(number, params), world.tick, {}, {}, UITick});
        entry = &EventLog.front();
        // Silent events are kept under code 0, like the notes of NoteInJournal.
        entry->code = isQuiet ? 0 : number;
        LeadTo(*entry, params, place);
    }
    Happened.journalConcerned(entry);
    if (number == AllyFiresIntoTerritoryEvent && params.unit && params.unit->Owner >= 0)
        world.players[LocalPlayer].allyEntryReported[params.unit->Owner] = true;
    // The entry stays in the log, but a silent event neither pauses nor sounds.
    if (isQuiet) return false;
    // The caller, the player's choice for this code and his general switch must all allow the
    // pause.
    const bool pauses = mayPause && code->pause[LocalPlayer] && !AutoPauseOff[LocalPlayer];
    if (pauses) Happened.journalPauses(params.unit && params.unit->Owner == LocalPlayer ? params.unit : nullptr);
    if (pauses) SetPlayerPause(true, LocalPlayer, true);
    // A pause is heard even when the code has no sound of its own.
    if (pauses || code->ownSound) Happened.journalSounds(*code);
    return pauses;
}

// Has to be called before the unit's address becomes invalid. Each pass takes one link out of the
// index, until no entry refers to the unit. The text remains, but the entry forgets both its
// units; a link left for the other one does no harm, as it clears the same pointers again.
void ForgetUnitInLog(const Unit& unit) {
    while (auto found = EntriesAbout.extract(&unit)) {
        EventLogEntry& entry = *found.mapped();
        entry.about.unit = entry.about.unit2 = nullptr;
        entry.kind = EventLogEntry::Plain;
    }
}
