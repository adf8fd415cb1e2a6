#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "core/memory/by_player.h"
#include "core/memory/by_world.h"
#include "core/memory/player_set.h"
#include "core/threads/relaxed.h"

struct ALLEGRO_BITMAP;
struct LazyImage;
struct Technology;

struct TechnologyLink {
    Technology* technology = nullptr;
    float value = 0;  // of prerequisites and successors: 1 when the link isn't drawn
};
using TechnologyLinkList = std::vector<TechnologyLink>;

// A link to a technology that is perhaps not defined yet.
struct PendingTechnologyLink {
    std::string name;
    std::string before;  // place among the parent's successors
    bool hidden = false;
};

// Something to research. Without points it is a group, which counts as researched when all its prerequisites are.
struct Technology {
    static constexpr size_t MaxNameLength = 63;

    uint16_t uid = 0;  // never 0 once defined
    std::string name;
    std::string nameKey;
    std::string descriptionKey;
    std::string localizedName;
    std::string localizedDescription;
    LazyImage* image = nullptr;
    ALLEGRO_BITMAP* atlasIcon = nullptr;  // a part of the atlas of icons

    TechnologyLinkList successors;       // in drawing order
    TechnologyLinkList prerequisites;    // all are needed
    std::vector<Technology*> blockedBy;  // who can obtain one of these can't have this one
    std::vector<PendingTechnologyLink> pendingLeadsTo;
    std::vector<PendingTechnologyLink> pendingParents;
    std::vector<PendingTechnologyLink> pendingBlockedBy;

    bool canBeResearched = true;
    float points = 0;             // research points
    float totalCost = 0;          // for the local player, with what is missing before it
    int32_t researchStream = -1;  // -1 until inherited, as the next two
    int32_t techLevel = -1;
    int32_t noAutoUnlockTillLevel = -1;
    uint32_t resetBlockedZoneMask = 0;
    TechnologyLinkList types;  // the [TYPE] technologies that it belongs to
    std::vector<int32_t> achievementProperties;
    int64_t availableFrom = 0;  // tick
    uint8_t reachability = 0;   // for the tree: 3 out of reach, 4 in reach

    ByWorld<Relaxed<uint8_t>> banned;
    ByWorld<ByPlayer<Relaxed<float>>> progress;  // all points: researched
    Relaxed<PlayerSet> disabledMask;             // players who can never have it
};

inline bool IsDisabledFor(const Technology& technology, int player) {
    return PlayerSet(technology.disabledMask).Has(player);
}

// All technologies, in the order in which every walk visits them.
struct TechnologyTable {
    std::vector<Technology*> all;          // [TECHNOLOGY], [LEVEL] and [TYPE]
    std::vector<Technology*> types;        // [TYPE]: the branches of research
    std::vector<Technology*> unitClasses;  // [UNIT_CLASS]: the tabs of production
    std::vector<Technology*> defcon;       // [DEFCON]
    std::vector<Technology*> factions;     // one for each model prefix: its players have it
    TechnologyLinkList removed;            // with their former points
    ByPlayer<Technology*> playerSlots{};   // researched by that player alone
    Technology* blocker = nullptr;         // nobody can have it or what follows from it
    Technology* base = nullptr;
    int iconSize = 128;  // in the atlas
};
inline TechnologyTable Technologies;
