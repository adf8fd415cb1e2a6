/*
 * Keeps each player's alliance index and the world's list of alliances in step as players join,
 * leave and split. Membership is stored in the players' `MyAlliance`, with -1 for none, and member
 * sets are gathered from there. An alliance that loses its members stays in the list, so the
 * indices of the others hold. Policies are bits that become mutual agreements among the members;
 * taking a bit away ends no agreement here.
 */
#include "players/alliance_members.h"

#include <algorithm>

#include "core/text/language.h"
#include "core/text/text_format.h"
#include "core/threads/world_slot.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/player_world_state.h"
#include "state/relations.h"
#include "state/world_state.h"

namespace {

bool IsAlliance(int alliance) {
    return alliance >= 0 && alliance < static_cast<int>(GetCurrentWorld()->alliances.size());
}

int NewAlliance(int founder) {
    auto& alliances = GetCurrentWorld()->alliances;
    InitAlliance(alliances.emplace_back(), founder);
    return static_cast<int>(alliances.size()) - 1;
}

void MoveMembers(PlayerSet players, int alliance) {
    for (int player : players) StateOf(player).MyAlliance = alliance;
}

PlayerSet GetMembers(int alliance) {
    return PlayersWhere([&](int player) { return StateOf(player).MyAlliance == alliance; });
}

// Of the greater one the name and policies stay, unless neither is greater and the policies differ.
void MergeAlliances(int player, int other) {
    // With sizes of 2 against 3 the other's alliance survives. With 2 against 2 the player's does,
    // but its policies are cleared if they differed.
    int survivor = StateOf(player).MyAlliance, loser = StateOf(other).MyAlliance;
    int ownSize = CountPartners(player), otherSize = CountPartners(other);
    if (ownSize < otherSize) std::swap(survivor, loser);
    auto& alliances = GetCurrentWorld()->alliances;
    bool differ = alliances[survivor].Policies != alliances[loser].Policies;
    // Only after the comparison above, since this wipes one of the compared values.
    alliances[loser].Policies = 0;
    if (differ && ownSize == otherSize) alliances[survivor].Policies = 0;
    MoveMembers(GetMembers(loser), survivor);
    ApplyAlliancePoliciesToMembers(survivor);
}

}  // namespace

void InitAlliance(Alliance& alliance, int founder) {
    alliance = {};
    // LocalizedName goes with the colour, which a nation may have from another one.
    alliance.name = FormatText(GetUIString(2317), PlayerTable[founder].ResolvedName).substr(0, Alliance::MaxNameLength);
    alliance.founder = static_cast<uint8_t>(founder);
}

int JoinOrCreateAlliance(int player) {
    if (player < 0 || player >= PlayerCount) return -1;
    const PlayerSet members = GetSideMask(player);
    int alliance = -1;
    // If the members are in different alliances, the last one in the set's order decides.
    for (int member : members)
        if (IsAlliance(StateOf(member).MyAlliance)) alliance = StateOf(member).MyAlliance;
    if (alliance < 0) alliance = NewAlliance(player);
    MoveMembers(members, alliance);
    return alliance;
}

void ApplyAlliancePolicies(int player) {
    PlayerWorldState& state = StateOf(player);
    if (!IsAlliance(state.MyAlliance)) return;
    uint16_t policies = GetCurrentWorld()->alliances[state.MyAlliance].Policies;
    for (int i = 0; i < PlayerCount; i++) {
        if (i == player || StateOf(i).MyAlliance != state.MyAlliance) continue;
        for (int kind = 0; kind < AgreementKinds; kind++) {  // the first policies have the same numbers
            // Bit `kind` stands for agreement `kind`: policies of 5 grant kinds 0 and 2, in both
            // directions.
            if (!(policies >> kind & 1)) continue;
            SetAgreement(state, i, kind, true);
            SetAgreement(StateOf(i), player, kind, true);
        }
    }
}

void ApplyAlliancePoliciesToMembers(int alliance) {
    if (!IsAlliance(alliance)) return;
    for (int i = 0; i < PlayerCount; i++)
        if (StateOf(i).MyAlliance == alliance) ApplyAlliancePolicies(i);
}

bool IsVisibleName(std::string_view name) { return name.find_first_not_of(' ') != name.npos; }

void RenameAlliance(int alliance, std::string_view name) {
    if (!IsAlliance(alliance)) return;
    std::string shown(name.substr(0, Alliance::MaxNameLength));
    // Bytes of 128 and above stay as they are, thanks to the unsigned comparison.
    for (char& character : shown)
        if (static_cast<unsigned char>(character) < ' ' || character == '"') character = ' ';
    // Checked after the replacement, so a name of nothing but tabs counts as blank and the old
    // name stays.
    if (IsVisibleName(shown)) GetCurrentWorld()->alliances[alliance].name = shown;
}

void SetAlliancePolicies(int alliance, uint16_t policies) {
    if (!IsAllianceActive(alliance)) return;
    uint16_t& current = GetCurrentWorld()->alliances[alliance].Policies;
    // From 1 to 3 the new bit is 2, so agreements are made; from 3 to 1 nothing is new.
    bool grantsMore = policies & ~current;
    current = policies;
    if (grantsMore) ApplyAlliancePoliciesToMembers(alliance);
}

PlayerSet GetAllianceMemberMask(int alliance) {
    return IsAlliance(alliance) ? GetMembers(alliance) & GetActivePlayerMask() : PlayerSet();
}

bool AnyAllianceSharesResearchInstantly() {
    if (!CurrentMap || !CurrentMap->AllowInstantTechSharing) return false;
    for (int i = 0; i < PlayerCount; i++)
        if (PlayerTable[i].Active && AllianceHasPolicy(i, PolicyInstantResearchSharing)) return true;
    return false;
}

void JoinAlliances(int player, int other) {
    // References into the players' states, not into the list of alliances, which may move its
    // entries when NewAlliance makes it grow.
    int &own = StateOf(player).MyAlliance, &others = StateOf(other).MyAlliance;
    if (!IsAlliance(own) && !IsAlliance(others)) {
        own = others = NewAlliance(player);
    } else if (!IsAlliance(own)) {
        own = others;
        // Enough for the newcomer alone, as it grants both to and from the other members.
        ApplyAlliancePolicies(player);
    } else if (!IsAlliance(others)) {
        others = own;
        ApplyAlliancePolicies(other);
    } else if (own != others) {
        MergeAlliances(player, other);
    }
}

void DropFromAlliance(int player) {
    // The player leaves first, so the count is of those who remain: two go on, a single one is
    // moved out too.
    const int alliance = std::exchange(StateOf(player).MyAlliance, -1);
    if (!IsAlliance(alliance) || GetMembers(alliance).Count() > 1) return;
    MoveMembers(GetMembers(alliance), -1);
    GetCurrentWorld()->alliances[alliance].Policies = 0;
}

void RegroupAlliancesAfterSplit(PlayerSet side, PlayerSet otherSide, int player, int other) {
    int size = side.Count(), otherSize = (otherSide - side).Count();
    auto& alliances = GetCurrentWorld()->alliances;
    int alliance = StateOf(player).MyAlliance;
    if (!IsAlliance(alliance) || alliance != StateOf(other).MyAlliance) alliance = JoinOrCreateAlliance(player);

    // A side of one is no alliance. If the other side has two or more, it keeps alliance and
    // policies; otherwise control goes on below, where `other` leaves as well.
    if (size < 2) {
        StateOf(player).MyAlliance = -1;
        if (otherSize >= 2) return;
        alliances[alliance].Policies = 0;
    }
    if (otherSize < 2) {
        StateOf(other).MyAlliance = -1;
        return;
    }

    // Both sides go on as alliances. The founder's side keeps the old one, else the greater.
    int founder = alliances[alliance].founder;
    // With a founder who is neither `player` nor `other`, 2 against 3 moves the first side, 3
    // against 3 the second.
    bool firstMoves = founder == other || (founder != player && otherSize > size);
    int movingFounder = firstMoves ? player : other;
    int moved = 0;
    // An inactive alliance of the same founder is taken up again before the list grows.
    while (moved < static_cast<int>(alliances.size()) &&
           (alliances[moved].founder != movingFounder || IsAllianceActive(moved)))
        moved++;
    if (moved == static_cast<int>(alliances.size())) moved = NewAlliance(movingFounder);
    MoveMembers(firstMoves ? side : otherSide, moved);
}
