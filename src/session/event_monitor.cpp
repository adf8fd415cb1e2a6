#include "session/event_monitor.h"

#include <algorithm>
#include <cmath>
#include <optional>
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
#include "rules/missiles/targeting.h"
#include "rules/units/availability.h"
#include "rules/units/reach.h"
#include "rules/units/unit_type.h"
#include "seams/journal.h"
#include "session/game_speed.h"
#include "state/map/map_struct.h"
#include "state/relations.h"
#include "state/technology.h"
#include "state/units/unit.h"
#include "state/units/unit_lookup.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "units/combat/weapon_ranges.h"
#include "units/unit_queries.h"

ByPlayer<Relaxed<bool>> AutoPauseOff;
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
    TakerNames,
    RegionName,
    InvaderName,
};
enum Manner {
    Quiet = 0,
    Pauses = 1,
    Sounds = 2,
    Alarm = Pauses | Sounds,
    Category = 4 | Pauses,
    Loss = 8,  // of the player's own
    Where = 16,
    ByWhom = 32,
    WithGuests = 64,
    Fallen = Loss | Where | ByWhom | WithGuests,
    WhoseDeed = 128,  // which of the player's own units did it
};

constexpr int CityLostEvent = 2166, CityTakenEvent = 2168, RegionInvadedEvent = 2171, ShotDownEvent = 2123,
              MissileLostEvent = 2125;

struct CodeRow {
    int code;
    int sound;
    int manner;
    Word first = Nothing, second = Nothing;
};

constexpr CodeRow CodeRows[] = {
    {2100, 80, Category},  // research
    {2101, 91, Alarm, TechnologyName},
    {2102, 80, Pauses, TechnologyName},
    {2147, 92, Alarm | Loss, TechnologyName},

    {2104, 78, Category},  // cities and regions
    {QueueEmptyEvent, 87, Alarm, TypeName},
    {2145, 88, Alarm, TypeOrOtherName},
    {2165, 22, Alarm | Loss, CityName},
    {2166, 29, Alarm | Loss, CityName},
    {2167, 78, Quiet, CityName},
    {CityTakenEvent, 78, Quiet, CityName, TakerNames},
    {RegionInvadedEvent, 36, Alarm | Loss, RegionName, InvaderName},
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
    {MissileLostEvent, 78, Loss | Where},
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

constexpr int FormatTextOffset = 100;
enum {
    LostToPeaceText = 4500,
    ReliefText = 4550,  // and those of the further reasons
    TakenByOthersText = 4560,
    WarCauseText = 4600,  // and those of the further causes
    WithdrawnText = 2241,
    NearText = 3552,
    FarFromText = 3553,
    LostToText = 3554,
    ShotDownByText = 3555,
    LostAgainText = 3556,
    RegionCededText = 3142,
    RegionFellText = 3678,
    ShotBeforeTreatyText = 3687,
    InvadedInWarText = 3688,
    InvadedInPeaceText = 3689,
    NuclearStrikeText = 3710,
    ChemicalStrikeText = 3711,
    BiologicalStrikeText = 3712,
    OtherStrikeText = 3713,
    OwnNationText = 3730,
    UnseenKillerText = 3737,
    OwnFireText = 3743,
    WithGuestsText = 3744,
    WithGuestText = 3748,
    OutOfSightText = 4654,
    OutOfReachText = 4656,
    WeaponReachText = 4698,
    UnknownNationText = 4699,
    KillerReachText = 4721,
    OurDeedText = 4722,
    OneBlastText = 4993,
    DefenceGapText = 4994,  // and those of the further gaps
    OutOfMissilesText = 4998,
    NoBaseHadRoomText = 4738,
    FuelSpentText = 4739,
    DroppedText = 4750,
    HomeBaseText = 4901,
    UnknownBaseText = 4902,
    HitByUnseenText = 4903,
    NotReadyText = 4905,
    OutOfArmsText = 4906,
    NoWeaponAgainstText = 4908,
    ShorterReachText = 4909,
    WarheadLostText = 4913,
    DecoyLostText = 4914,
    NoMissilesAgainstText = 4915,
    StrikeByAircraftText = 4946,
    StrikeByMissileText = 4947,
    NoEnemyText = 4990,
    TooFarToHoldText = 4992,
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

bool IsNoEnemy(const Unit& unit) {
    return unit.Owner >= 0 && LocalPlayer >= 0 && !IsAtWarWith(LocalPlayer, unit.Owner);
}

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
            return Spell(OtherType, event) + (other && other->Owner >= 0 ? " - " + OwnerOf(other) : "");
        case OtherOwner:
            return OwnerOf(other);
        case InvaderName:
        case OtherOwnerIfKnown:
            return KnownOwnerOf(other);
        case PlayerName:
            return NameOfPlayer(event.value);
        case PlayerNames:
            return NamesOfPlayers(WarBeginning::OfValue(event.value).enemies);
        case TakerNames:
            return NamesOfPlayers(TakersOfValue(event.value));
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
    const MissileType* carrier = lost && lost->Host ? lost->Host->MissileType : nullptr;
    if (!carrier) return MissileLostEvent + FormatTextOffset;
    return lost->MissileType == carrier->FakeHeadsType ? DecoyLostText : WarheadLostText;
}

// Some events have a second meaning.
int ChooseText(int code, const EventParams& event) {
    if (event.value == CityLostAgain && code == CityLostEvent) return LostAgainText;
    if (event.value == CityLostToPeace && code == CityLostEvent) return LostToPeaceText;
    if (IsReliefNotice(code, event.value)) return ReliefText + int(event.value >> 1 & 3);
    if (event.value && code == CityTakenEvent) return TakenByOthersText;
    if (event.value && code == UnitDismantledEvent) return WithdrawnText;
    if (event.unitType && code == QueueEmptyEvent) return DroppedText;
    if (code == MissileLostEvent) return ChooseMissileLostText(event.unit2);
    if (code == RegionInvadedEvent && event.unit2)
        return IsAtWarWith(LocalPlayer, event.unit2->Owner) ? InvadedInWarText : InvadedInPeaceText;
    if (code == OrdersDoneEvent)
        for (const auto& [end, text] : EndTexts)
            if (event.value == end) return text;
    return code + FormatTextOffset;
}

// What nobody knows any more when the news of the loss come.
struct DeathFacts {
    std::optional<int> nuclearAttacker{};
    const MissileType* weapon = nullptr;  // that hit it; none for a beam
    DefenceGap gap = DefenceGap::Untold;
    bool wasReady = true;  // to fire, and to send out its guests
    std::vector<uint32_t> guestsOut{};
};
struct NotedDeath {
    const Unit* unit;
    DeathFacts facts;
    int64_t tick;
    bool IsRecent() const { return GetCurrentWorld()->tick - tick < 60; }
};
std::vector<NotedDeath> NotedDeaths;

DeathFacts GetDeathFacts(const Unit* unit) {
    const auto death = std::ranges::find(NotedDeaths, unit, &NotedDeath::unit);
    return death != NotedDeaths.end() && death->IsRecent() ? death->facts : DeathFacts{};
}

// A group stands in a wide ring, and whoever comes from one side has few of its guns against him.
enum class Defence { Fought, OutOfReach, OutOfMissiles };
Defence JudgeDefence(const Unit& killer, const GlobePoint& place) {
    constexpr float nearbyKm = 100;
    constexpr RangeQuestion loaded{.loadedOnly = true};
    int armed = 0, fought = 0, spent = 0;
    for (const UnitNode& node : GetCurrentWorld()->units) {
        const Unit& own = *node.unit;
        if (own.Owner != LocalPlayer || !IsOperational(own) || IsFlyingClass(own.Type->UnitClass) ||
            DistanceKmToLocation(own, place) > nearbyKm)
            continue;
        const float distance = DistanceKmToUnit(own, &killer), reach = EvaluateWeaponRange(own, &killer, loaded);
        const bool wouldReach = EvaluateWeaponRange(own, &killer, OwnWeapons) >= distance;
        if (reach < 0 && !wouldReach) continue;  // it couldn't hit him from any place
        armed++;
        fought += reach >= distance;
        spent += reach < distance && wouldReach;
    }
    constexpr int several = 3;
    if (armed < several || 2 * fought >= armed) return Defence::Fought;
    return 2 * spent > armed - fought ? Defence::OutOfMissiles : Defence::OutOfReach;
}

struct KillersArms {
    const MissileType* weapon = nullptr;  // where it tells more than the strength does
    float reach = 0;
};
// Of aircraft the weapon counts, since they come as near as they like.
KillersArms GetArms(const Unit& killer, const Unit* lost) {
    const MissileType* weapon = GetDeathFacts(lost).weapon;
    if (weapon && IsFlyingClass(killer.Type->UnitClass))
        return {weapon, GetEngagementRange(*weapon, &killer, lost, false, false)};
    return {.reach = EvaluateWeaponRange(killer, lost, OwnWeapons)};
}

std::string NameWithArms(const Unit& killer, const KillersArms& arms) {
    if (arms.weapon)
        return FormatText(GetUIString(WeaponReachText), NameOf(killer.Type), NameOf(arms.weapon->CompanionUnitType),
                          std::lround(arms.reach));
    return arms.reach < 1 ? NameOf(killer.Type)
                          : FormatText(GetUIString(KillerReachText), NameOf(killer.Type),
                                       std::lround(GetFullPower(killer)), std::lround(arms.reach));
}

// Why it couldn't fire back. What is switched off counts, and so do the guests: with them it could have. Of the unarmed
// everyone knows that they are; a jammer is no weapon.
std::string AddHelplessness(const std::string& loss, const Unit& lost, const Unit& killer, float killersReach) {
    auto isWeapon = [](const MissileLoadEntry& entry) { return CanBeUsedAgainstClassMask(*entry.type, ~0u); };
    auto mayHitKiller = [&](uint32_t uid) {
        const Unit* guest = FindUnitByUID(uid);
        return guest && EvaluateWeaponRange(*guest, &killer, OwnWeapons) > 0;
    };
    const DeathFacts facts = GetDeathFacts(&lost);
    if (std::ranges::none_of(lost.Missiles, isWeapon) || std::ranges::any_of(facts.guestsOut, mayHitKiller))
        return loss;
    const float distance = DistanceKmToUnit(lost, &killer);
    float loaded = EvaluateWeaponRange(lost, &killer, ReadyWeapons), reach = loaded;
    for (const MissileLoadEntry& weapon : lost.Missiles) {
        if (!IsMissileTypeAvailable(*weapon.type, lost.Owner)) continue;
        const float range = GetEngagementRange(*weapon.type, &lost, &killer, false, true);
        reach = std::max(reach, range);
        if (weapon.Count > 0) loaded = std::max(loaded, range);
    }
    if (reach < 0) return FormatText(GetUIString(NoWeaponAgainstText), loss);
    if (loaded < 0 || (loaded < distance && reach >= distance)) {
        const bool isEmpty = std::ranges::none_of(lost.Missiles, &MissileLoadEntry::Count);
        return FormatText(GetUIString(isEmpty ? OutOfArmsText : NoMissilesAgainstText), loss);
    }
    if (loaded >= distance) return facts.wasReady ? loss : FormatText(GetUIString(NotReadyText), loss);
    const bool isOutranged = std::lround(reach) < std::lround(killersReach);
    return isOutranged && reach >= 1 ? FormatText(GetUIString(ShorterReachText), loss, std::lround(reach)) : loss;
}

// Where aircraft took off, as far as the player knows the place.
std::string AddHomeBase(const std::string& loss, const Unit& killer) {
    if (killer.Type->UnitClass != AirborneClass || !IsAlive(killer) || !killer.Host) return loss;
    const Unit& base = *killer.Host;
    const VisibilityRecord& known = base.Visibility[LocalPlayer];
    if (!known.ghost) return FormatText(GetUIString(UnknownBaseText), loss);
    return FormatText(GetUIString(HomeBaseText), loss, AddPlace(NameOf(base.Type), GetSeenPosition(base, known)));
}

// Fighters help against the one, interceptors against the other.
int ChooseNuclearStrikeText(const MissileType* weapon) {
    if (!weapon) return NuclearStrikeText;
    return weapon->FreeFalling ? StrikeByAircraftText : StrikeByMissileText;
}

std::string AddTreaty(const std::string& text, bool holds) {
    return holds ? FormatText(GetUIString(ShotBeforeTreatyText), text) : text;
}

// Whoever was seen. A nuclear strike is seen by everybody.
std::string AddKiller(const std::string& text, int code, const EventParams& event) {
    const DeathFacts facts = GetDeathFacts(event.unit2);
    if (const std::optional<int> attacker = facts.nuclearAttacker)
        return AddTreaty(FormatText(GetUIString(ChooseNuclearStrikeText(facts.weapon)), text, NameOfPlayer(*attacker)),
                         IsCeaseFireActive(LocalPlayer, *attacker));
    if (!event.value) return text;
    if (event.value == FuelSpentWithoutBase) return FormatText(GetUIString(NoBaseHadRoomText), text);
    if (event.value == FuelSpentOnTheWay) return FormatText(GetUIString(FuelSpentText), text);
    if (const MissileType* weapon = FindMissileTypeById(int32_t(event.value)))
        return FormatText(GetUIString(HitByUnseenText), text, NameOf(weapon->CompanionUnitType),
                          std::lround(GetLongestReach(*weapon)));
    const Unit* killer = event.value == UnseenKiller ? nullptr : FindUnitByUID(uint32_t(event.value));
    if (!killer || killer->Owner < 0) return FormatText(GetUIString(UnseenKillerText), text);
    if (event.unit2 && killer->Owner == event.unit2->Owner)
        return FormatText(GetUIString(OwnFireText), text, NameOf(killer->Type));
    if (code == MissileLostEvent)  // it could do nothing about it
        return FormatText(GetUIString(LostToText), text, NameOf(killer->Type), KnownOwnerOf(killer));
    const bool known = !HidesOwnershipFrom(*killer, LocalPlayer);
    const KillersArms arms = GetArms(*killer, event.unit2);
    std::string loss = FormatText(GetUIString(code == ShotDownEvent ? ShotDownByText : LostToText), text,
                                  NameWithArms(*killer, arms), KnownOwnerOf(killer));
    const bool isThere = IsOperational(*killer), isSeen = isThere && killer->Visibility[LocalPlayer].vis;
    if (isThere && !isSeen) loss = FormatText(GetUIString(OutOfSightText), loss);
    const Defence defence = isSeen ? JudgeDefence(*killer, event.position) : Defence::Fought;
    if (defence == Defence::OutOfReach) loss = FormatText(GetUIString(OutOfReachText), loss);
    if (defence == Defence::OutOfMissiles) loss = FormatText(GetUIString(OutOfMissilesText), loss);
    if (event.unit2 && isSeen && defence == Defence::Fought)
        loss = AddHelplessness(loss, *event.unit2, *killer, arms.reach);
    return AddTreaty(AddHomeBase(loss, *killer), known && IsCeaseFireActive(LocalPlayer, killer->Owner));
}

std::string Counted(const std::string& text, int count) {
    return count > 1 ? FormatText("%s  x%d", text, count) : text;
}

std::string AddStrikers(std::string text, const CityStrikers& strikers) {
    for (const auto& [players, format] :
         {std::pair(strikers.nuclear, NuclearStrikeText), std::pair(strikers.chemical, ChemicalStrikeText),
          std::pair(strikers.biological, BiologicalStrikeText), std::pair(strikers.conventional, OtherStrikeText),
          std::pair(strikers.owner, OwnNationText)})
        if (players) text = FormatText(GetUIString(format), text, NamesOfPlayers(players));
    return AddTreaty(text, strikers.despiteTreaty);
}

// Whoever stands nearest holds a city.
std::string AddIdleDefenders(const std::string& loss, int code, const City* city) {
    const Unit* place = city ? city->CityUnit[CurrentWorldHalf()] : nullptr;
    if (code != CityLostEvent || !place || place->Owner != LocalPlayer) return loss;
    constexpr float nearbyKm = 100;
    const bool isDefended = std::ranges::any_of(GetCurrentWorld()->units, [&](const UnitNode& node) {
        const Unit& unit = *node.unit;
        return unit.Owner == LocalPlayer && IsOperational(unit) && unit.Type->OccupationRadius > 0 &&
               DistanceKmToLocation(unit, place->Position) < nearbyKm;
    });
    return isDefended ? FormatText(GetUIString(TooFarToHoldText), loss) : loss;
}

// An entry of a moment ago that can stand for a new one too.
constexpr size_t EntriesThatCount = 8;
template <class Test>
EventLogEntry* FindLikeEntry(Test&& isLike) {
    constexpr int64_t uiTicks = 600;
    for (size_t i = 0; i < std::min(EntriesThatCount, EventLog.size()); i++) {
        EventLogEntry& entry = EventLog[i];
        if (UITick - entry.postTime <= uiTicks && isLike(entry)) return &entry;
    }
    return nullptr;
}

std::string Compose(const EventLogEntry& entry, const std::string& event) {
    std::string text = AddStrikers(Counted(event, entry.count), entry.strikers);
    if (entry.gap != DefenceGap::Untold) text = FormatText(GetUIString(DefenceGapText + int(entry.gap) - 1), text);
    return entry.oneBlast ? FormatText(GetUIString(OneBlastText), text) : text;
}

void CountInto(EventLogEntry& entry, const std::string& text) {
    entry.count++;
    entry.tick = GetCurrentWorld()->tick;
    entry.postTime = UITick;
    entry.text = Compose(entry, text);
}

// Whoever stands together falls together.
bool FellInOneBlast(const EventParams& lost, const GlobePoint& place) {
    constexpr float blastKm = 8;
    if (lost.value <= 0 || GetDeathFacts(lost.unit2).nuclearAttacker) return false;
    return FindLikeEntry([&](const EventLogEntry& entry) {
        const CodeRow* row = std::ranges::find(CodeRows, entry.code, &CodeRow::code);
        return row != std::end(CodeRows) && row->manner & ByWhom && entry.about.value == lost.value &&
               entry.tick == GetCurrentWorld()->tick && entry.position.DistanceTo(place) * KmPerRadian < blastKm;
    });
}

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

// What is counted adds up. A click shows the latest.
bool JoinWithLikeEvent(int number, const EventParams& params, const GlobePoint& place, bool oneBlast, DefenceGap gap) {
    const CodeRow& row = *std::ranges::find(CodeRows, number, &CodeRow::code);
    const bool adds = row.second == Number || row.second == GroupedNumber;
    const std::string text = FormatEvent(number, params);
    EventLogEntry* like = FindLikeEntry([&](const EventLogEntry& entry) {
        return entry.code == number && (adds ? entry.about.city == params.city : entry.text == Compose(entry, text));
    });
    if (!like) return false;
    like->oneBlast |= oneBlast;
    like->gap = std::max(like->gap, gap);
    EventParams latest = params;
    if (adds) latest.value += like->about.value;
    std::erase_if(EntriesAbout, [&](const auto& about) { return about.second == like; });
    LeadTo(*like, latest, place);
    CountInto(*like, adds ? FormatEvent(number, latest) : text);
    return true;
}

// Those from a saved game have only their ticks.
std::pair<int64_t, int64_t> WhenPosted(const EventLogEntry& entry) { return {entry.postTime, entry.tick}; }

}  // namespace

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
    Codes.assign(std::size(CodeRows), {});
    const EventCode* category = nullptr;
    for (size_t i = 0; i < Codes.size(); i++) {
        const CodeRow& row = CodeRows[i];
        EventCode& code = Codes[i];
        code.code = row.code;
        code.sound = row.sound;
        code.ownSound = row.manner & Sounds;
        code.ownLoss = row.manner & Loss;
        code.pause.fill(row.manner & Pauses && row.code != EventCode::Silent);
        code.ignore.fill(row.code == EventCode::Silent);
        if (row.manner == Category)
            category = &code;
        else
            code.parent = category;
    }
    AutoPauseOff.fill(IsNetworkGame());
}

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
        EventCode* code = FindEventCode(choices.code);
        if (!code) continue;
        take(code->pause, choices.pause);
        take(code->ignore, choices.ignore);
    }
}

std::vector<EventCode>& EventCodes() { return Codes; }

EventCode* FindEventCode(int code) {
    auto found = std::ranges::find(Codes, code, &EventCode::code);
    return found == Codes.end() ? nullptr : &*found;
}

void ClearEventLog() {
    EntriesAbout.clear();
    NotedDeaths.clear();
    EventLog.clear();
    Happened.journalCleared();
}

void ClearEventMonitor() {
    ClearEventLog();
    Codes.clear();
    AutoPauseOff.fill(false);
}

std::string FormatEvent(int code, const EventParams& params) {
    const CodeRow* row = std::ranges::find(CodeRows, code, &CodeRow::code);
    if (row == std::end(CodeRows)) return {};
    const bool isMistake = row->manner & WhoseDeed && params.unit2 && IsNoEnemy(*params.unit2);
    const char* format = GetUIString(isMistake ? int(NoEnemyText) : ChooseText(code, params));
    if (row->second == Number) return FormatText(format, Spell(row->first, params), params.value);
    std::string text = FormatText(format, Spell(row->first, params), Spell(row->second, params));
    if (row->manner & Where && CurrentMap && (params.position.mapX != 0 || params.position.mapY != 0))
        text = AddPlace(text, params.position);
    if (const auto war = WarBeginning::OfValue(params.value); code == WarBegunEvent && war.cause)
        return FormatText(GetUIString(WarCauseText + int(war.cause) - 1), text, NameOfPlayer(war.whose));
    if (const bool fell = params.value == CityLostAsRegionFell;
        code == CityLostEvent && params.city && (fell || params.value == CityLostAsRegionWasCeded))
        if (const Region* region = GetRegionByIndex(params.city->RegionIndex))
            return FormatText("%s: %s", text,
                              FormatText(GetUIString(fell ? RegionFellText : RegionCededText), region->DisplayName,
                                         NameOfPlayer(region->Owner)));
    const bool isSiege = code == CityBesiegedEvent || code == CityLostEvent;
    if (const PlayerSet besiegers = isSiege ? TakersOfValue(params.value) : PlayerSet())
        return AddIdleDefenders(FormatText("%s (%s)", text, NamesOfPlayers(besiegers)), code, params.city);
    if (row->manner & WhoseDeed && params.unit)
        return FormatText(GetUIString(OurDeedText), text, NameOf(params.unit->Type));
    if (LocalPlayer < 0) return text;
    if (code == MissileLostEvent) return AddKiller(text, code, params);
    if (const int guests = row->manner & WithGuests && params.unit2 ? CountKnownGuests(*params.unit2) : 0; guests > 0)
        text = FormatText(GetUIString(guests > 1 ? WithGuestsText : WithGuestText), text, guests);
    return row->manner & ByWhom ? AddKiller(text, code, params) : text;
}

const EventLogEntry& GetLatestNews() {
    const auto end = EventLog.begin() + ptrdiff_t(std::min(EntriesThatCount, EventLog.size()));
    return *std::ranges::max_element(EventLog.begin(), end, {}, WhenPosted);
}

EventLogEntry* FindNewsOfStrike(const City& city) {
    return FindLikeEntry([&](const EventLogEntry& entry) {
        const CodeRow* row = std::ranges::find(CodeRows, entry.code, &CodeRow::code);
        return row != std::end(CodeRows) && row->second == GroupedNumber && entry.about.city == &city &&
               entry.tick == GetCurrentWorld()->tick;
    });
}

void AddStriker(EventLogEntry& news, int attacker, const ExplosionType* type) {
    CityStrikers& strikers = news.strikers;
    const int kind = type ? type->Type : int(ExplosionConventional);
    PlayerSet& players = kind == ExplosionNuclear             ? strikers.nuclear
                         : kind == ExplosionChemical          ? strikers.chemical
                         : kind == ExplosionBiological        ? strikers.biological
                         : attacker == news.about.city->Owner ? strikers.owner
                                                              : strikers.conventional;
    players.Add(attacker);
    strikers.despiteTreaty |= news.about.city->Owner == LocalPlayer && IsCeaseFireActive(LocalPlayer, attacker);
    news.text = Compose(news, FormatEvent(news.code, news.about));
}

void NoteDeath(const StrikeFacts& strike, const Unit& unit) {
    if (InHeadWorld() || unit.Owner != LocalPlayer) return;
    std::erase_if(NotedDeaths, [](const NotedDeath& death) { return !death.IsRecent(); });
    DeathFacts facts{.weapon = strike.weapon, .gap = FindDefenceGap(strike.attacker, unit)};
    if (strike.type && strike.type->Kilotons > 0) facts.nuclearAttacker = strike.attacker;
    facts.wasReady = std::ranges::none_of(unit.Delays, [](const WeaponDelay& delay) {
        return delay.O == WeaponDelay::Activation && delay.key != WeaponDelay::SensorsKey;
    });
    for (const UnitRefNode& guest : unit.LaunchedHosted) facts.guestsOut.push_back(guest.unit->UID);
    NotedDeaths.push_back({&unit, facts, GetCurrentWorld()->tick});
}

void NoteInJournal(const std::string& news, const GlobePoint& place, const std::string& remark) {
    if (LocalPlayer < 0 || !GetCurrentWorld()) return;
    const bool isSomewhere = CurrentMap && (place.mapX != 0 || place.mapY != 0);
    const std::string text = (isSomewhere ? AddPlace(news, place) : news) + (remark.empty() ? "" : ". " + remark);
    EventLogEntry* like = FindLikeEntry(
        [&](const EventLogEntry& entry) { return entry.code == 0 && entry.text == Counted(text, entry.count); });
    if (like) {
        like->position = place;
        return CountInto(*like, text);
    }
    EventLog.push_front({EventLogEntry::Plain, text, GetCurrentWorld()->tick, {}, place, UITick});
}

bool PostEvent(int number, const GlobePoint& position, const EventParams& event, bool mayPause) {
    EventParams params = event;
    params.position = position;
    EventCode* code = FindEventCode(number);
    if (!code || LocalPlayer < 0) return false;
    Happened.journalConcerned();
    if (code->ignore[LocalPlayer]) return false;
    WorldState& world = *GetCurrentWorld();
    // A file holds the place alone.
    const bool isAtCity = params.city && position.mapX == 0 && position.mapY == 0;
    const GlobePoint& place = isAtCity ? params.city->Position : position;
    const bool isQuiet = number == EventCode::Silent || IsReliefNotice(number, params.value);
    const bool oneBlast = code->ownLoss && FellInOneBlast(params, place);
    const DefenceGap gap = code->ownLoss ? GetDeathFacts(params.unit2).gap : DefenceGap::Untold;
    if (!JoinWithLikeEvent(number, params, place, oneBlast, gap)) {
        EventLog.push_front({EventLogEntry::Plain, "", world.tick, {}, {}, UITick, isQuiet ? 0 : number});
        EventLogEntry& entry = EventLog.front();
        entry.oneBlast = oneBlast;
        entry.gap = gap;
        entry.text = Compose(entry, FormatEvent(number, params));
        LeadTo(entry, params, place);
    }
    if (number == AllyFiresIntoTerritoryEvent && params.unit && params.unit->Owner >= 0)
        world.players[LocalPlayer].allyEntryReported[params.unit->Owner] = true;

    if (number == OrdersDoneEvent && (params.value == StoppedToFire || params.value == NewPlaceLost))
        Happened.relocationFailed(FormatEvent(number, params));
    if (isQuiet) return false;
    const bool pauses = mayPause && code->pause[LocalPlayer] && !AutoPauseOff[LocalPlayer];
    if (pauses) Happened.journalPauses(params.unit && params.unit->Owner == LocalPlayer ? params.unit : nullptr);
    if (pauses) SetPlayerPause(true, LocalPlayer, true);
    if (pauses || code->ownSound) Happened.journalSounds(*code);
    return pauses;
}

void ForgetUnitInLog(const Unit& unit) {
    while (auto found = EntriesAbout.extract(&unit)) {
        EventLogEntry& entry = *found.mapped();
        entry.about.unit = entry.about.unit2 = nullptr;
        entry.kind = EventLogEntry::Plain;
    }
}
