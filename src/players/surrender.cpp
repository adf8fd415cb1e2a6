#include "players/surrender.h"

#include <algorithm>
#include <cmath>

#include "core/memory/bit_stream.h"
#include "net/messages/departure.h"
#include "net/network_session.h"
#include "players/economy/economy.h"
#include "seams/scripts.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/units/unit.h"
#include "state/world_state.h"

namespace {

struct KnownPopulation {
    int percent = -1;
    int64_t since = 0;  // tick
};
ByPlayer<KnownPopulation> KnownPopulations;

bool OwnsUnit(int player) {
    return std::ranges::any_of(GetCurrentWorld()->units,
                               [&](const UnitNode& node) { return node.unit->Owner == player; });
}

int GetPercentOfFormerPeople(int player, int64_t people) {
    return int(std::lround(100.0 * double(people) / PlayerTable[player].ReferencePopulation));
}

// Whether something came of it.
bool CheckPopulation(int player, int64_t people, bool scriptsAllowed) {
    const int64_t now = GetCurrentWorld()->tick;
    const int percent = GetPercentOfFormerPeople(player, people);
    KnownPopulation& known = KnownPopulations[player];
    constexpr int64_t FirstCheck = 1;
    if (known.percent < 0 && now > FirstCheck) known = {percent, 0};  // whoever decided before has told of it
    if (percent == known.percent && known.since < now) {
        const bool isGone = people < 1 && PlayerTable[player].NoSurrender == Player::NeverSurrenders;
        if (isGone) SurrenderPlayer(player);
        return isGone;
    }
    known = {percent, now};
    if (scriptsAllowed) PostPopulationEvent(player, percent);
    if (MustGiveUpWith(player, people)) SurrenderPlayer(player);
    return true;
}

}  // namespace

bool MustGiveUpWith(int player, int64_t people) {
    const long threshold = std::lround(CurrentMap->AutoSurrenderThreshold * 100);
    return threshold > 0 && PlayerTable[player].ReferencePopulation > 0 &&
           GetPercentOfFormerPeople(player, people) <= threshold;
}

void SurrenderPlayer(int player) {
    const Player& side = PlayerTable[player];
    if (side.NoSurrender == Player::SurrendersByOrder ||
        (side.NoSurrender == Player::NeverSurrenders && OwnsUnit(player)))
        return;
    if (!side.AI && IsNetworkGame()) {
        if (const NetPeer* peer = FindPeerOfSlot(player)) RequestLeaveSlot(peer->peerId);
        return;
    }
    BroadcastPlayerSurrender(player);
}

void CheckPopulationEvents(bool scriptsAllowed) {
    if (!CurrentMap) return;
    ByPlayer<int64_t> people = GetCityPopulations(WorldHalf::Head);
    for (int player = 0; player < PlayerCount; player++) {
        const Player& nation = PlayerTable[player];
        if ((nation.Active || nation.SurrenderTick != -1) && nation.ReferencePopulation > 0 &&
            CheckPopulation(player, people[player], scriptsAllowed))
            people = GetCityPopulations(WorldHalf::Head);
    }
}

void ExchangeKnownPopulations(BitExchange& form) {
    for (KnownPopulation& known : KnownPopulations) {
        form(known.percent);
        form(known.since);
    }
}

void ForgetKnownPopulations() { KnownPopulations = {}; }
