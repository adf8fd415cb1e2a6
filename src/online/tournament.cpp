#include "online/tournament.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <ranges>
#include <tuple>
#include <utility>

#include "core/text/text.h"
#include "menus/setup/map_info.h"
#include "online/online_service.h"
#include "online/tournament_games.h"
#include "online/tournament_state.h"
#include "session/files/map_checksum.h"
#include "state/map/map_struct.h"

std::unique_ptr<Tournament> CurrentTournament;

namespace {

constexpr size_t LongestKey = 255, LongestValue = 511;
constexpr int TournamentMostPlayers = 1024;

int ReadNumber(std::string_view text) { return static_cast<int>(std::strtol(std::string(text).c_str(), nullptr, 10)); }

void TakeItem(Tournament& tournament, const TournamentItem& item) {
    auto is = [&](const char* key) { return EqualNoCase(item.key, key); };
    if (is("name")) tournament.name = item.value;
    if (is("type")) tournament.roundRobin = item.value.starts_with('R') || item.value.starts_with('r');
    if (is("map")) tournament.map = item.value;
    if (is("info")) tournament.info = item.value;
    if (is("ID")) tournament.id = item.Number();
    if (is("winners")) tournament.winners = item.Number();
    if (is("players_per_round")) tournament.playersPerRound = item.Number();
    if (is("inactivity_timeout")) tournament.inactivityTimeoutHours = item.Number();
    if (is("min_start")) tournament.minStart = ParseTournamentDate(item.value);
    if (is("max_start")) tournament.maxStart = ParseTournamentDate(item.value);
    if (is("players")) {
        TournamentSlot empty;
        empty.updated = empty.registered = tournament.minStart;
        tournament.slots.assign(std::clamp(item.Number(), 0, TournamentMostPlayers), empty);
    }
}

// Of so many players, those whom a round's matches send on, and who is too few to lose one.
int CountNextRound(const Tournament& tournament, int players) {
    return tournament.winners * (players / tournament.playersPerRound) +
           std::min(tournament.winners, players % tournament.playersPerRound);
}

// False where the matches would never thin the field out.
bool CountRounds(Tournament& tournament) {
    if (tournament.playersPerRound > TournamentMatch::MostEntries) return false;
    if (tournament.roundRobin) {
        tournament.rounds = tournament.Players() - 1;
        tournament.winners = tournament.Players();
        return tournament.playersPerRound > 1;
    }
    if (tournament.winners < 1 || tournament.playersPerRound <= tournament.winners) return false;
    int inLastRound = tournament.Players();
    for (int left = tournament.Players(); left > tournament.winners; tournament.rounds++) {
        if (tournament.rounds > 0) inLastRound = CountNextRound(tournament, inLastRound);
        left = tournament.winners * (left / tournament.playersPerRound);
    }
    for (; inLastRound > TournamentMatch::MostEntries; tournament.rounds++)
        inLastRound = CountNextRound(tournament, inLastRound);
    return true;
}

bool HaveMet(const TournamentSlot& player, int other) {
    return std::ranges::any_of(player.matches,
                               [other](const TournamentMatch& match) { return match.PositionOf(other) != -1; });
}

int CountOpponentsToMeet(const Tournament& tournament, int slot) {
    int count = 0;
    for (int i = 0; i < tournament.Players(); i++)
        count += i != slot && tournament.slots[i].IsActive() && !HaveMet(tournament.slots[slot], i);
    return count;
}

// When all have met: who has won most, and of these he with the highest scores.
int FindRoundRobinChampion(const Tournament& tournament) {
    int champion = -1;
    if (tournament.HasEmptySlot()) return champion;
    std::pair<int, int64_t> most;
    for (int i = 0; i < tournament.Players(); i++) {
        const TournamentSlot& slot = tournament.slots[i];
        if (!slot.IsActive()) continue;
        if (slot.inProgress || CountOpponentsToMeet(tournament, i) > 0) return -1;
        std::pair<int, int64_t> own;
        for (const TournamentMatch& match : slot.matches) {
            const int position = match.PositionOf(i);
            own.first += position == 0;
            if (position != -1) own.second += match.entries[position].value;
        }
        if (champion == -1 || own > most) std::tie(champion, most) = std::pair(i, own);
    }
    return champion;
}

}  // namespace

int TournamentMatch::PositionOf(int slot) const {
    auto entry = std::ranges::find(entries, slot, &Entry::slot);
    return entry == entries.end() ? -1 : static_cast<int>(entry - entries.begin());
}

const TournamentMatch* TournamentSlot::FindMatchOfRound(int round) const {
    auto match = std::ranges::find(matches, round, &TournamentMatch::round);
    return match == matches.end() ? nullptr : &*match;
}

bool Tournament::HasEmptySlot() const {
    return std::ranges::any_of(slots, [](const TournamentSlot& slot) { return slot.playerId.empty(); });
}

int TournamentItem::Number() const { return ReadNumber(value); }

std::vector<TournamentItem> SplitTournamentItems(std::string_view text) {
    std::vector<TournamentItem> items;
    for (auto piece : std::views::split(text, ';')) {
        std::string_view whole(piece.begin(), piece.end());
        size_t equals = whole.find('=');
        if (equals == whole.npos) break;
        TournamentItem item{std::string(whole.substr(0, equals)), std::string(whole.substr(equals + 1))};
        if (item.value.empty() || item.key.size() > LongestKey || item.value.size() > LongestValue) break;
        StripQuotes(item.key);
        StripQuotes(item.value);
        items.push_back(std::move(item));
    }
    return items;
}

std::time_t ParseTournamentDate(std::string_view text) {
    auto field = [&](size_t first, size_t length) {
        return first < text.size() ? ReadNumber(text.substr(first, length)) : 0;
    };
    std::tm date{};
    date.tm_year = field(0, 4) - 1900;
    date.tm_mon = field(5, 2) - 1;
    date.tm_mday = field(8, 2);
    date.tm_hour = field(11, 2);
    date.tm_min = field(14, 2);
    return timegm(&date);
}

std::string FormatTournamentDate(std::time_t time, bool localTime) {
    std::tm date{};
    localTime ? localtime_r(&time, &date) : gmtime_r(&time, &date);
    char text[64];
    std::snprintf(text, sizeof text, "%4d/%.2d/%.2d %.2d:%.2d", date.tm_year + 1900, date.tm_mon + 1, date.tm_mday,
                  date.tm_hour, date.tm_min);
    return text;
}

std::unique_ptr<Tournament> ParseTournamentDescription(std::string_view text) {
    auto tournament = std::make_unique<Tournament>();
    tournament->minStart = ParseTournamentDate("2000/01/01 00:00");
    tournament->maxStart = ParseTournamentDate("2200/01/01 00:00");
    for (const TournamentItem& item : SplitTournamentItems(text)) TakeItem(*tournament, item);
    if (tournament->slots.empty() || !CountRounds(*tournament)) return nullptr;
    tournament->shownMap = ReadMapDisplayName(tournament->map.c_str()) ? ReadMapInfo(tournament->map).name : "???";
    return tournament;
}

void ReadTournamentDescription(std::string_view text) {
    CurrentTournament = ParseTournamentDescription(text);
    if (CurrentTournament && RefreshTournament(*CurrentTournament, false)) SaveTournamentState(*CurrentTournament);
}

int ReadTournamentId(std::string_view description) {
    Tournament tournament;
    for (const TournamentItem& item : SplitTournamentItems(description)) TakeItem(tournament, item);
    return tournament.id;
}

void ReleaseTournament() { CurrentTournament.reset(); }
bool HasCurrentTournament() { return CurrentTournament != nullptr; }

TournamentPhase GetTournamentPhase(const Tournament& tournament, std::time_t now) {
    constexpr int Minute = 60;
    if (now / Minute < tournament.minStart / Minute) return TournamentPhase::NotBegun;
    return now / Minute <= tournament.maxStart / Minute ? TournamentPhase::Open : TournamentPhase::RegistrationClosed;
}

int FindTournamentSlot(const Tournament& tournament, std::string_view playerId) {
    for (int i = 0; i < tournament.Players(); i++)
        if (tournament.slots[i].IsActive() && tournament.slots[i].playerId == playerId) return i;
    return -1;
}

int FindLocalTournamentSlot(const Tournament& tournament) {
    return FindTournamentSlot(tournament, GetOnlinePlayerId());
}

int FindTournamentChampion(const Tournament& tournament) {
    if (tournament.roundRobin) return FindRoundRobinChampion(tournament);
    for (int i = 0; i < tournament.Players(); i++) {
        const TournamentSlot& slot = tournament.slots[i];
        if (slot.CompletedRounds() >= tournament.rounds && slot.matches.back().PositionOf(i) == 0) return i;
    }
    return -1;
}

bool LostNewestMatch(const Tournament& tournament, int slot) {
    const TournamentSlot& player = tournament.slots[slot];
    return !player.matches.empty() && !player.inProgress &&
           player.matches.back().PositionOf(slot) >= tournament.winners;
}

bool IsSlotStillInTournament(const Tournament& tournament, int slot) {
    if (slot == -1 || tournament.slots[slot].inProgress) return false;
    if (tournament.roundRobin) return CountOpponentsToMeet(tournament, slot) > 0;
    return !LostNewestMatch(tournament, slot) && tournament.slots[slot].Round() < tournament.rounds;
}

bool MayMeet(const Tournament& tournament, int slot, int other) {
    const TournamentSlot &one = tournament.slots[slot], &two = tournament.slots[other];
    return slot != other && (tournament.roundRobin ? !HaveMet(one, other) : one.Round() == two.Round());
}

// Fewer than usual when nobody else can reach the local player's round any more.
int CountExpectedTournamentPlayers(const Tournament& tournament) {
    const int own = FindLocalTournamentSlot(tournament), usual = tournament.playersPerRound;
    if (own == -1) return usual;
    if (tournament.roundRobin) return std::min(usual, 1 + CountOpponentsToMeet(tournament, own));
    const int round = tournament.slots[own].Round();
    const bool isLast = round == tournament.rounds - 1;
    int inRound = 0;
    for (int i = 0; i < tournament.Players(); i++) {
        const TournamentSlot& slot = tournament.slots[i];
        if (!slot.IsActive() || LostNewestMatch(tournament, i)) continue;
        if (slot.CompletedRounds() < round) return isLast ? -1 : usual;
        inRound += slot.Round() == round;
    }
    return isLast ? inRound : std::min(usual, inRound);
}
