/*
 * Answers who has researched, may use or can still obtain a technology, and keeps the progress,
 * bans and disabled masks. Progress and bans exist once for each world half; functions that take
 * no half mostly work on the calling thread's current one. HasResearched is the core: it asks the
 * thread's supposition first, then whether the technology is disabled for the player, then the
 * prerequisites of a group or the stored progress. Bans and masks spread along successor links.
 * WriteResearchState and ReadResearchState carry progress and bans through a stream, but not the
 * masks.
 */
#include <algorithm>

#include "core/files/factions.h"
#include "core/memory/bit_stream.h"
#include "rules/modifiers/projected_property.h"
#include "rules/technologies/registry.h"
#include "rules/technologies/research.h"
#include "rules/technologies/research_supposition.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/relations.h"
#include "state/unit_type_list.h"
#include "state/world_state.h"

// One for each thread, so what one thread supposes stays unseen by the others. It points to the
// caller's object, which must outlive the SupposeResearch that set it.
static thread_local const ResearchSupposition* CurrentSupposition = nullptr;

// Remembers the supposition in force so that scopes can be nested. The inner one replaces the
// outer, it doesn't add to it.
SupposeResearch::SupposeResearch(const ResearchSupposition& supposition) : m_outer(CurrentSupposition) {
    CurrentSupposition = &supposition;
}
SupposeResearch::~SupposeResearch() { CurrentSupposition = m_outer; }

// The technologies that a player has from the start: that of his slot and that of his faction.
static bool BelongsToPlayer(const Technology& technology, int player) {
    if (player < 0 || player >= MaxPlayers) return false;
    // A slot without a technology is null and so matches nothing.
    if (&technology == Technologies.playerSlots[player]) return true;
    int faction = GetPlayerPrefix(player);
    return faction >= 0 && faction < int(Technologies.factions.size()) && Technologies.factions[faction] == &technology;
}

float GetProgress(const Technology& technology, int player) {
    // For anybody, a negative player, the full points are given, as if the research were done.
    return player < 0 ? technology.points : float(technology.progress[CurrentWorldHalf()][player]);
}

void SetTechnologyProgress(Technology& technology, int player, float value) {
    if (player < 0 || player >= MaxPlayers) return;
    if (GetCurrentWorld()) {
        technology.progress[CurrentWorldHalf()][player] = value;
    } else {
        for (auto& world : technology.progress) world[player] = value;
    }
}

bool BannedInCurrentWorld(const Technology& technology) { return technology.banned[CurrentWorldHalf()]; }

// Of groups alone, while all are asked about the rest thousands of times in a tick.
[[gnu::noinline]] static bool AreAllResearched(const TechnologyLinkList& prerequisites, int player, WorldHalf half) {
    // Asks MayUseTechnology, so a banned prerequisite leaves the group unresearched. An empty list
    // counts as all researched.
    return std::ranges::all_of(
        prerequisites, [=](const TechnologyLink& link) { return MayUseTechnology(*link.technology, player, half); });
}

// Whether it is researched, leaving bans aside.
static bool HasResearched(const Technology& technology, int player, WorldHalf half) {
    if (const ResearchSupposition* supposition = CurrentSupposition) {
        // A supposition outweighs everything below, disabling and progress included, and in it
        // missing outweighs researched.
        if (supposition->IsMissing(technology)) return false;
        if (supposition->HasSupposed(technology)) return true;
    }
    if (IsDisabledFor(technology, player)) return false;
    // A group has no progress of its own and follows from its prerequisites at each call.
    if (technology.points <= 0) return AreAllResearched(technology.prerequisites, player, half);
    // The test for a negative player must come first, as the next one uses the player as an index.
    return player < 0 || technology.progress[half][player] >= technology.points || BelongsToPlayer(technology, player);
}

bool IsTechnologyResearched(const Technology& technology, int player) {
    return HasResearched(technology, player, CurrentWorldHalf());
}

bool MayUseTechnology(const Technology& technology, int player, WorldHalf half) {
    return !technology.banned[half] && HasResearched(technology, player, half);
}

bool IsResearchedByAnyPlayer(const Technology& technology) {
    // Groups pass without a look at their prerequisites.
    if (technology.points <= 0) return true;
    for (int player = 0; player < PlayerCount; player++)
        if (IsTechnologyResearched(technology, player)) return true;
    return false;
}

// Looks at each technology once, however many ways lead to it.
class ObtainableSearch {
  public:
    // A null stream means that any will do. The pointer is kept, so the value must live as long as
    // the search.
    ObtainableSearch(int player, const int* stream) : m_player(player), m_stream(stream) {}

    bool IsObtainable(const Technology& technology) {
        if (m_answers.size() <= technology.uid) m_answers.resize(technology.uid + 1, Unknown);
        if (m_answers[technology.uid] == Unknown) {
            // Search comes back here and may resize m_answers, so the answer is taken first and
            // the slot looked up again. The slot stays Unknown meanwhile: the prerequisites
            // followed must not form a ring.
            bool answer = Search(technology);
            m_answers[technology.uid] = answer ? Yes : No;
        }
        return m_answers[technology.uid] == Yes;
    }

  private:
    enum Answer : uint8_t { Unknown, Yes, No };

    bool Search(const Technology& technology) {
        if (technology.points > 0) {
            // Disabling counts only when a stream is given. ComputeTechnologyDisabledMasks relies
            // on this, since it asks IsObtainable without a stream while the masks are still being
            // built.
            if (m_stream && IsDisabledFor(technology, m_player)) return false;
            // What the player has already needs no look at its prerequisites. For a negative
            // player GetProgress gives the full points, so this holds at once.
            if (BelongsToPlayer(technology, m_player) || GetProgress(technology, m_player) >= technology.points)
                return true;
            if (!technology.canBeResearched || (m_stream && technology.researchStream != *m_stream)) return false;
        }
        // Groups come straight here, and one without prerequisites is obtainable.
        return std::ranges::all_of(technology.prerequisites,
                                   [this](const TechnologyLink& link) { return IsObtainable(*link.technology); });
    }

    int m_player;
    const int* m_stream;
    std::vector<Answer> m_answers;
};

bool IsObtainable(const Technology& technology, int player) {
    return ObtainableSearch(player, nullptr).IsObtainable(technology);
}

bool IsObtainableInStream(const Technology& technology, int player, int stream) {
    return ObtainableSearch(player, &stream).IsObtainable(technology);
}

int64_t TicksUntilAvailable(const Technology& technology) {
    // With availableFrom 500, tick 480 gives 20 and tick 600 gives 0. Without a current world
    // there is nothing to wait for.
    return GetCurrentWorld() ? std::max<int64_t>(technology.availableFrom - CurrentWorldTick(), 0) : 0;
}

static void RaiseTicksUntilAvailable(const Technology& technology, int64_t& ticks, std::vector<bool>& seen) {
    if (seen.size() <= technology.uid) seen.resize(technology.uid + 1);
    if (seen[technology.uid]) return;
    seen[technology.uid] = true;
    // The waits run side by side, so the longest counts and not their sum: 20 and 50 make 50.
    ticks = std::max(ticks, TicksUntilAvailable(technology));
    for (const TechnologyLink& link : technology.prerequisites) RaiseTicksUntilAvailable(*link.technology, ticks, seen);
}

int64_t MaxTicksUntilAvailable(const Technology& technology) {
    int64_t ticks = 0;
    std::vector<bool> seen;
    RaiseTicksUntilAvailable(technology, ticks, seen);
    return ticks;
}

static void ClearProgress(Technology& technology) {
    for (auto& world : technology.progress) world.fill(0.0f);
}

void ResetTechnologyResearchState() {
    for (auto* list : {&Technologies.all, &Technologies.defcon}) {
        for (Technology* technology : *list) {
            technology->banned.fill(uint8_t(0));
            technology->disabledMask = PlayerSet();
            ClearProgress(*technology);
        }
    }
}

void ResetTechnologyProgress() {
    // Leaves bans, masks and the defcon list alone, unlike ResetTechnologyResearchState.
    for (Technology* technology : Technologies.all) ClearProgress(*technology);
}

void CopyResearchToHeadWorld() {
    for (auto* list : {&Technologies.all, &Technologies.defcon})
        for (Technology* technology : *list) {
            // The masks need no copy, as they are not kept by world half.
            technology->progress.head = technology->progress.reference;
            technology->banned.head = technology->banned.reference;
        }
}

void BanWithSuccessors(Technology& technology, WorldHalf half) {
    // Set before going on, so the walk ends where links meet or lead back. A successor that is
    // banned already is passed over with all that follows from it, on the footing that those were
    // banned along with it.
    technology.banned[half] = 1;
    for (const TechnologyLink& link : technology.successors)
        if (!link.technology->banned[half]) BanWithSuccessors(*link.technology, half);
}

static bool HasBannedPrerequisite(const Technology& technology, WorldHalf half) {
    return std::ranges::any_of(technology.prerequisites,
                               [half](const TechnologyLink& link) { return link.technology->banned[half] != 0; });
}

// A group is banned only as long as something in it is.
static void UnbanGroup(Technology& technology, WorldHalf half) {
    // A technology with points keeps its ban and stops the spread. A group of T and U, both
    // banned, stays banned when T is freed and is freed with U.
    if (technology.points > 0 || HasBannedPrerequisite(technology, half)) return;
    technology.banned[half] = 0;
    for (const TechnologyLink& link : technology.successors)
        if (link.technology->banned[half]) UnbanGroup(*link.technology, half);
}

void UnbanWithPrerequisites(Technology& technology, WorldHalf half) {
    technology.banned[half] = 0;
    // Prerequisites go before successors, so that UnbanGroup finds them free when it checks a
    // group that contains both. Successors with points stay banned.
    for (const TechnologyLink& link : technology.prerequisites)
        if (link.technology->banned[half]) UnbanWithPrerequisites(*link.technology, half);
    for (const TechnologyLink& link : technology.successors)
        if (link.technology->banned[half]) UnbanGroup(*link.technology, half);
}

// Who can't have a technology can't have what follows from it.
static void PropagateDisabledMask(Technology& technology) {
    for (const TechnologyLink& link : technology.successors) {
        const PlayerSet before = link.technology->disabledMask, players = before | technology.disabledMask;
        // Masks only grow here, so the recursion ends where nothing is added. A successor with
        // players 1 that follows from one with 1 and 2 gets both and passes them on.
        if (players == before) continue;
        link.technology->disabledMask = players;
        PropagateDisabledMask(*link.technology);
    }
}

static void DisableFor(Technology& technology, PlayerSet players) {
    // Replaces the mask instead of adding to it, so a caller that wants to keep earlier players
    // must include them.
    technology.disabledMask = players;
    if (players) PropagateDisabledMask(technology);
}

void ComputeTechnologyDisabledMasks() {
    // Everything is emptied first, because the spreading below can add players but not take them
    // away.
    for (auto* list : {&Technologies.all, &Technologies.defcon})
        for (Technology* technology : *list) technology->disabledMask = PlayerSet();

    // A faction is closed to players who are not active and to those who can't obtain it, and so
    // is what follows from it.
    for (Technology* faction : Technologies.factions)
        DisableFor(*faction, PlayersWhere([&](int player) {
            return !PlayerTable[player].Active || !IsObtainable(*faction, player);
        }));
    for (int player = 0; player < PlayerCount; player++)
        if (Technology* slot = Technologies.playerSlots[player])
            DisableFor(*slot, PlayerSet::Everybody - PlayerSet(player));
    if (Technologies.blocker) DisableFor(*Technologies.blocker, PlayerSet::Everybody);

    // Whoever can obtain a blocker loses the technology. If players 1 and 3 can obtain it and the
    // mask held 2, it becomes 1, 2 and 3. Starting from the old mask keeps what was spread to it
    // before.
    for (Technology* technology : Technologies.all) {
        const PlayerSet before = technology->disabledMask;
        PlayerSet players = before;
        for (const Technology* blocker : technology->blockedBy)
            players |= PlayersWhere([&](int player) { return IsObtainable(*blocker, player); });
        if (players != before) DisableFor(*technology, players);
    }
}

void WriteResearchState(BitStream& stream) {
    for (const Technology* technology : Technologies.all) {
        // Groups need no entry: their research follows from their prerequisites, and their bans
        // return when the reader bans with successors.
        if (technology->points <= 0) continue;
        const PlayerSet researched =
            PlayersWhere([&](int player) { return IsTechnologyResearched(*technology, player); });
        // Players who are done are told by a bit alone, as the reader gives them the full points;
        // only the others need a number.
        const PlayerSet inProgress =
            PlayersWhere([&](int player) { return GetProgress(*technology, player) > 0; }) - researched;
        bool banned = BannedInCurrentWorld(*technology);
        // No entry means no progress and no ban, which is the state that the reader starts from.
        if (!researched && !inProgress && !banned) continue;
        stream.WriteUInt16(technology->uid);
        stream.WriteUInt16(uint16_t(researched.bits));
        stream.WriteUInt16(uint16_t(inProgress.bits));
        stream.WriteBit(banned);
        // The reader takes these numbers by rising player number, so they must be written in that
        // order.
        for (int player : inProgress) stream.WriteFloat(GetProgress(*technology, player));
    }
    // No record from NewTechnology has UID 0, so it can end the list.
    stream.WriteUInt16(0);
}

bool ReadResearchState(BitStream& stream) {
    struct Entry {
        Technology* technology;
        bool banned;
        std::vector<std::pair<int, float>> progress;
    };
    // Entries are gathered here and applied only after the whole stream was read, so that an early
    // return leaves the state untouched.
    std::vector<Entry> entries;
    uint16_t uid = 0;
    // A UID that can't be read ends the loop as the closing 0 does, hence the check of the stream
    // before anything is applied.
    while (stream.ReadUInt16(uid) && uid) {
        // Null for an unknown UID. Its entry is read through all the same, or the next one would
        // start at the wrong place.
        Technology* technology = FindTechnologyByUID(uid, false);
        SlimPlayerSet researched, inProgress;
        bool banned = false;
        if (!stream.ReadUInt16(researched.bits) || !stream.ReadUInt16(inProgress.bits) || !stream.ReadBit(banned))
            return false;
        Entry& entry = entries.emplace_back(Entry{technology, banned, {}});
        for (int player = 0; player < PlayerCount; player++) {
            if (technology && researched.Has(player)) entry.progress.emplace_back(player, technology->points);
            if (!inProgress.Has(player)) continue;
            float progress = 0;
            if (!stream.ReadFloat(progress)) return false;
            entry.progress.emplace_back(player, progress);
        }
    }
    if (stream.Exhausted()) return false;

    // Nothing below returns false. The old state goes first, as the stream names only technologies
    // with something to tell.
    ResetTechnologyProgress();
    for (Technology* technology : Technologies.all) technology->banned.fill(uint8_t(0));
    for (const Entry& entry : entries) {
        if (!entry.technology) continue;  // of other rules
        for (WorldHalf half : BothWorlds)
            if (entry.banned) BanWithSuccessors(*entry.technology, half);  // groups among them, which have no entry
        // Progress goes to the current world, or to both when there is none, while bans were set
        // in both either way.
        for (auto [player, progress] : entry.progress) SetTechnologyProgress(*entry.technology, player, progress);
    }
    return true;
}
