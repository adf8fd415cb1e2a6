#include "session/journal/log.h"

#include <algorithm>
#include <unordered_map>

#include "core/text/language.h"
#include "core/text/text_format.h"
#include "core/threads/world_slot.h"
#include "core/ui_clock.h"
#include "net/messages/events.h"
#include "rules/explosions/explosion_type.h"
#include "seams/journal.h"
#include "session/game_speed.h"
#include "state/map/city.h"
#include "state/player.h"
#include "state/units/unit.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "units/unit_queries.h"

std::deque<EventLogEntry> EventLog;

namespace {

std::unordered_multimap<const Unit*, EventLogEntry*> EntriesAbout;  // they keep their addresses
const EventLogEntry* Latest = nullptr;                              // of this run

// Nobody knows it any more when the news of the loss come.
struct NotedDeath {
    const Unit* unit;
    PlayerSet attackers;
    const MissileType* weapon;
    int64_t tick;
    bool IsRecent() const { return GetCurrentWorld()->tick - tick < 60; }
};
std::vector<NotedDeath> NotedDeaths;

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

std::string Counted(const std::string& text, int count) {
    return count > 1 ? FormatText("%s  x%d", text, count) : text;
}

// Like news are counted, and figures add up to one sum.
EventLogEntry& Write(int code, const std::string& text, EventLogEntry* sum = nullptr) {
    EventLogEntry* entry = sum;
    if (!entry)
        entry = FindLikeEntry(
            [&](const EventLogEntry& like) { return like.code == code && like.text == Counted(text, like.count); });
    if (!entry)
        entry = &EventLog.emplace_front();
    else if (!sum)
        entry->count++;
    entry->code = code;
    entry->text = Counted(text, entry->count);
    entry->tick = GetCurrentWorld()->tick;
    entry->postTime = UITick;
    Latest = entry;
    return *entry;
}

// A click shows the latest.
void LeadTo(EventLogEntry& entry, const EventParams& event) {
    if (entry.about.unit || entry.about.unit2)
        std::erase_if(EntriesAbout, [&](const auto& about) { return about.second == &entry; });
    entry.kind = event.technology              ? EventLogEntry::OfTechnology
                 : event.city                  ? EventLogEntry::OfCity
                 : event.unitType              ? EventLogEntry::OfUnitType
                 : (event.unit || event.unit2) ? EventLogEntry::OfUnit
                                               : EventLogEntry::Plain;
    entry.about = event;
    // A file holds the place alone.
    const bool isAtCity = event.city && event.position.mapX == 0 && event.position.mapY == 0;
    entry.position = isAtCity ? event.city->Position : event.position;
    for (const Unit* unit : {event.unit, event.unit2})
        if (unit) EntriesAbout.emplace(unit, &entry);
}

EventLogEntry* FindSum(const EventCode& code, const City* city) {
    if (code.second != EventKind::Number && code.second != EventKind::GroupedNumber) return nullptr;
    return FindLikeEntry(
        [&](const EventLogEntry& entry) { return entry.code == code.code && entry.about.city == city; });
}

// ---- What the reference world tells ----

void NoteDeath(const StrikeFacts& strike, const Unit& unit) {
    if (InHeadWorld() || unit.Owner != LocalPlayer) return;
    std::erase_if(NotedDeaths, [](const NotedDeath& death) { return !death.IsRecent(); });
    const bool isNuclear = strike.type && strike.type->Kilotons > 0;
    NotedDeaths.push_back(
        {&unit, isNuclear ? PlayerSet(strike.attacker) : PlayerSet(), strike.weapon, GetCurrentWorld()->tick});
}

// The news of a strike on a city has come in this tick, and only this tells whose it was.
void NoteStriker(const StrikeFacts& strike, const Unit& unit, int) {
    if (InHeadWorld()) return;
    EventLogEntry* news = FindLikeEntry([&](const EventLogEntry& entry) {
        const EventCode* code = FindEventCode(entry.code);
        return code && code->second == EventKind::GroupedNumber && entry.about.city == unit.City &&
               entry.tick == GetCurrentWorld()->tick;
    });
    if (!news) return;
    EventParams& about = news->about;
    about.weapon = !about.attackers || about.weapon == strike.weapon ? strike.weapon : nullptr;
    about.attackers.Add(strike.attacker);
    news->text = FormatEvent(*FindEventCode(news->code), about);
}

void NoteNuclearBlast(const StrikeFacts& strike, const GlobePoint& place) {
    constexpr int NuclearBlastText = 3714;
    if (!InHeadWorld())
        NoteInJournal(FormatText(GetUIString(NuclearBlastText), PlayerTable[strike.attacker].ResolvedName), place);
}

void NoteDeployment(const Unit& unit) {
    constexpr int DeployedText = 3690;
    NoteInJournal(FormatText(GetUIString(DeployedText), GetDisplayName(unit)), unit.Position);
}

void NoteLackOfPorts(const Unit& ship) {
    constexpr int NoPortText = 4974;
    NoteInJournal(FormatText(GetUIString(NoPortText), GetDisplayName(ship)));
}

void NoteStoppedPlan(const std::string& plan, int player) {
    constexpr int PlanStopsText = 4730;
    NoteInJournal(FormatText(GetUIString(PlanStopsText), plan, PlayerTable[player].ResolvedName));
}

}  // namespace

void ListenForJournal() {
    Happened.unitKilled.Tell(NoteDeath);
    Happened.peopleKilled.Tell(NoteStriker);
    Happened.nuclearBlast.Tell(NoteNuclearBlast);
    Happened.reserveDeploys.Tell(NoteDeployment);
    Happened.noPortInReach.Tell(NoteLackOfPorts);
    Happened.peaceStopsPlan.Tell(NoteStoppedPlan);
}

void ClearEventLog() {
    EntriesAbout.clear();
    Latest = nullptr;
    NotedDeaths.clear();
    EventLog.clear();
    Happened.journalCleared();
}

void ClearEventMonitor() {
    ClearEventLog();
    ClearEventCodes();
}

const EventLogEntry& GetLatestNews() {
    // Those from a saved game have only their ticks.
    return Latest ? *Latest : *std::ranges::max_element(EventLog, {}, &EventLogEntry::tick);
}

EventLogEntry* NoteInJournal(const std::string& news, const GlobePoint& place) {
    if (LocalPlayer < 0 || !GetCurrentWorld()) return nullptr;
    EventLogEntry& entry = Write(0, AddPlace(news, place));
    entry.position = place;
    return &entry;
}

bool PostEvent(int number, const GlobePoint& position, const EventParams& event, bool mayPause) {
    EventCode* code = FindEventCode(number);
    if (!code || LocalPlayer < 0) return false;
    Happened.journalConcerned();
    if (code->ignore[LocalPlayer]) return false;
    EventParams params = event;
    params.position = position;
    EventLogEntry* sum = FindSum(*code, params.city);
    if (sum) {
        params.value += sum->about.value;
        params.attackers = sum->about.attackers;
        params.weapon = sum->about.weapon;
    }
    const auto death = std::ranges::find(NotedDeaths, params.unit2, &NotedDeath::unit);
    if (death != NotedDeaths.end() && death->IsRecent()) {
        params.attackers = death->attackers;
        params.weapon = death->weapon;
    }
    const bool isQuiet = number == EventCode::Silent;
    EventLogEntry& entry = Write(isQuiet ? 0 : number, FormatEvent(*code, params), sum);
    LeadTo(entry, params);
    if (number == AllyFiresIntoTerritoryEvent && params.unit && params.unit->Owner >= 0)
        GetCurrentWorld()->players[LocalPlayer].allyEntryReported[params.unit->Owner] = true;
    if (isQuiet) return false;
    const bool pauses = mayPause && code->pause[LocalPlayer] && !AutoPauseOff[LocalPlayer];
    if (pauses) Happened.journalPauses(params.unit && params.unit->Owner == LocalPlayer ? params.unit : nullptr);
    if (pauses) SetPlayerPause(true, LocalPlayer, true);
    if (pauses || code->manner & EventKind::Sounds) Happened.journalSounds(*code);
    return pauses;
}

void ForgetUnitInLog(const Unit& unit) {
    while (auto found = EntriesAbout.extract(&unit)) {
        EventLogEntry& entry = *found.mapped();
        entry.about.unit = entry.about.unit2 = nullptr;
        entry.kind = EventLogEntry::Plain;
    }
}
