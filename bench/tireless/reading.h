/*
 * Turns what the game shows a player into values that a program can test: pointer and tooltip, the
 * answer to a click, and short lines about units. Messages are recognised by the number of their
 * game text, so the checks follow whatever wording GetUIString returns. Pointer, tooltip and popup
 * are state shared with the game: reading the pointer resets the tooltip around itself, while a
 * click is read in two steps, Forget before it and Read after it. The unit helpers judge own,
 * friend and treaty from the side of LocalPlayer.
 */
#pragma once

#include <cmath>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "core/text/language.h"
#include "core/text/text_format.h"
#include "rules/units/unit_type.h"
#include "session/view/game_cursor.h"
#include "state/map/city.h"
#include "state/player.h"
#include "state/player_kind.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "ui/cursors.h"
#include "ui/message_popup.h"
#include "units/hosting/hosting.h"
#include "units/orders/cursor.h"
#include "units/orders/forms.h"
#include "units/unit_queries.h"

// What the tireless player reads on the screen, and how he names what he sees.

inline std::string Km(float km) { return std::to_string(std::lround(km)) + " km"; }
inline float KmBetween(const GlobePoint& a, const GlobePoint& b) { return a.DistanceTo(b) * KmPerRadian; }

// Whether the words are that text of the game, whatever fills its placeholders.
inline bool Says(const std::string& words, int text) {
    // The fixed pieces between placeholders must occur in this order, each one after the end of
    // the last. Other text may stand around them, so "War with %s now" is found in "Note: War with
    // Spain now!". A format without fixed pieces matches anything.
    size_t from = 0;
    const std::string_view format = GetUIString(text);
    for (size_t at = 0; at < format.size();) {
        const size_t end = std::min(format.find('%', at), format.size());
        const size_t found = words.find(format.substr(at, end - at), from);
        if (found == words.npos) return false;
        from = found + end - at;
        // Steps over the percent sign and one letter, so a placeholder has to be two characters
        // long: "%02d" would leave "2d" to be searched for as fixed text.
        at = end + 2;
    }
    return true;
}

enum { MeansWarText = 3515, HitMeansWarText = 3830 };
inline bool WarnsOfWar(const std::string& words) { return Says(words, MeansWarText) || Says(words, HitMeansWarText); }
// With that nation, when its people are hit beside the place. A partner may begin one too.
inline bool WarnsOfHits(const std::string& words, int owner) {
    // The name is filled in before the search, so the sentence must match in one piece. Says would
    // accept it with any nation's name.
    return words.find(FormatText(GetUIString(HitMeansWarText), PlayerTable[owner].ResolvedName)) != words.npos;
}

inline bool TellsOfOwnHits(const std::string& words) {
    enum { HitsOwnText = 3814, HitsPartnerText = 3815 };
    return Says(words, HitsOwnText) || Says(words, HitsPartnerText);
}
inline bool TellsOfClosedLand(const std::string& words) {
    enum { FirstPeaceText = 2814, TreatyText = 3513 };
    return Says(words, FirstPeaceText) || Says(words, TreatyText);
}

struct PointerWords {
    int shape = CursorStandard;
    std::string text{};

    static PointerWords Read() {
        // ChooseCursor works on the shared tooltip, so lines left from an earlier choice are
        // cleared first, and its own lines are cleared once they are copied.
        ClearCursorTooltip();
        ChooseCursor();
        PointerWords words{GetMouseCursor()};
        for (const std::string* line : {&CursorTooltip.line1, &CursorTooltip.line2, &CursorTooltip.hint})
            if (!line->empty()) words.text += (words.text.empty() ? "" : " | ") + *line;
        ClearCursorTooltip();
        return words;
    }
    bool OffersAnOrder() const { return shape != CursorStandard && shape != CursorSelect && shape != CursorDisabled; }
    // In ticks, -1 without one.
    int64_t GetArrival() const {
        constexpr int ArrivalText = 2024;
        const std::string_view format = GetUIString(ArrivalText);
        // The fixed words before the first placeholder mark where the time begins in the tooltip.
        const std::string_view start = format.substr(0, format.find('%'));
        const size_t at = text.find(start);
        if (at == text.npos) return -1;
        int64_t seconds = 0, part = 0;
        // Reads a clock of any number of parts and stops at the first other character. For
        // "1:02:03" the seconds grow from 60 to 3720, the last part is 3, and the result is 3723 *
        // 60 = 223380 ticks.
        for (const char letter : text.substr(at + start.size())) {
            if (letter == ':')
                seconds = (seconds + std::exchange(part, 0)) * 60;
            else if (letter >= '0' && letter <= '9')
                part = part * 10 + letter - '0';
            else
                break;
        }
        return (seconds + part) * 60;
    }
};

struct Answer {
    bool accepted = false, refused = false, asks = false;
    std::string text{};  // beside the pointer, or a question

    static void Forget() {
        // A popup still open from before would make the next Read report a question that the new
        // click did not raise.
        InitMouseCursors();
        CloseMessagePopup();
    }
    static Answer Read() {
        const ClickAnswer shown = GetClickAnswer();
        Answer answer{shown.accepted, shown.refused, IsMessagePopupOpen(), shown.words};
        if (answer.asks) answer.text += "[" + MessagePopupState.text + "]";
        return answer;
    }
};

// ---- Units ----

inline bool IsOwn(const Unit& unit) { return unit.Owner == LocalPlayer; }
inline bool IsFriend(int owner) {
    // IsPlayer comes first, so an owner who is no player does not reach the relation lookup.
    return IsPlayer(owner) && (owner == LocalPlayer || IsAlliedWith(LocalPlayer, owner));
}
inline bool HasTreaty(int owner) {
    return IsPlayer(owner) && owner != LocalPlayer && IsCeaseFireActive(LocalPlayer, owner);
}

// Missiles are units of the world too and are left out, as are units that are not operational. The
// result points at the world's units rather than at copies.
inline std::vector<Unit*> ListUnits(auto&& isWanted) {
    std::vector<Unit*> units;
    for (const UnitNode& node : referenceWorld->units)
        if (IsOperational(*node.unit) && !node.unit->MissileType && isWanted(*node.unit)) units.push_back(node.unit);
    return units;
}

inline std::string NameOf(const Unit& unit) {
    const std::string name = unit.City ? "city " + unit.City->ShownName : GetDisplayName(unit);
    return unit.Owner == LocalPlayer ? "own " + name
           : IsPlayer(unit.Owner)    ? PlayerTable[unit.Owner].ResolvedName + "'s " + name
                                     : name;
}

inline const char* const OrderNames[] = {"move", "attack",   "follow",   "launch",        "up",
                                         "down", "traverse", "relocate", "patrol",        "redirect",
                                         "wait", "board",    "prepare",  "self-destruct", "none"};
// Describe indexes the names by order kind. This checks their number but not their sequence, so a
// new kind needs its name at the matching place.
static_assert(std::size(OrderNames) == otNone + 1);

// With what it is doing.
inline std::string Describe(const Unit& unit) {
    std::string text = GetDisplayName(unit) + " (" + unit.Type->Name;
    if (!unit.OnMap && unit.Host) text += ", aboard " + GetDisplayName(*unit.Host);
    // Names just the first guest as a sample beside the count.
    if (!unit.Hosted.empty())
        text += ", carries " + std::to_string(unit.Hosted.size()) + " as " + GetDisplayName(*unit.Hosted.front().unit);
    if (!unit.LaunchedHosted.empty()) text += ", has sent off " + std::to_string(unit.LaunchedHosted.size());
    for (const UnitOrder& order : GetLatestOrders(unit)) {
        text += std::string(", ") + OrderNames[order.kind];
        if (order.subject) text += " " + GetDisplayName(*order.subject);
        if (order.target)
            text += " -> " + GetDisplayName(*order.target) + " " + Km(KmBetween(order.target->Position, unit.Position));
        // A patrol point is listed without its distance.
        if (order.kind != otPatrolPoint) text += " " + Km(KmBetween(order.point, unit.Position)) + " away";
        if (const int options = PackOptions(order)) text += " option " + std::to_string(options);
    }
    return text + ")";
}

inline std::string DescribeArms(const Unit& unit) {
    std::string text;
    for (const MissileLoadEntry& entry : unit.Missiles)
        text += " " + entry.type->Name + " " + std::to_string(entry.Count);
    // Goes down through guests of guests, so a carrier's line also holds the arms of what it
    // carries.
    for (const HostedEntry& guest : unit.Hosted) text += ", " + guest.unit->Type->Name + DescribeArms(*guest.unit);
    return text;
}

// Counts the unit's own missiles and those of its guests at every depth: 4 aboard a ship and 2 on
// each of two hosted aircraft make 8.
inline int CountRounds(const Unit& unit) {
    int rounds = 0;
    for (const MissileLoadEntry& entry : unit.Missiles) rounds += entry.Count;
    for (const HostedEntry& guest : unit.Hosted) rounds += CountRounds(*guest.unit);
    return rounds;
}
