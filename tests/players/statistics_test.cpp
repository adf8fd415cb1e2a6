/*
 * Checks how production, science and espionage rates follow from conquests, treaties, difficulty,
 * technologies and idle queues, and how counter-espionage thins out what spies find. The fixture
 * reduces the map to three equal nations, and Rates() recomputes the statistics before it reads
 * those of player 0. The table test piles its changes up and compares each result with the
 * untouched start. The MapData tests do without the fixture and use the headless game as it comes.
 * After a change UpdatePlayerStatistics() has to run before a rate is read.
 */
#include "players/economy/statistics.h"

#include "core/random.h"
#include "headless_game.h"
#include "players/economy/espionage_actions.h"
#include "players/economy/production.h"
#include "rules/espionage.h"
#include "rules/technologies/registry.h"
#include "state/map/region.h"

namespace {

// Three nations of one region each, all alike, whose queues aren't empty.
class Statistics : public testing::Test {
  protected:
    Statistics() {
        // All regions lose their owner first, so that only the three handed out below count for
        // anybody.
        for (const auto& region : CurrentMap->Regions) region->Owner = region->OriginalOwner = -1;
        for (int player = 0; player < 3; player++) {
            Region& region = *CurrentMap->Regions[player];
            region.Owner = region.OriginalOwner = player;
            region.Production = region.Science = region.Espionage = 1;
            PlayerTable[player].AI = false;
            // One entry per queue is enough. With an empty queue that rate drops to 0 and its
            // output goes to the other kinds, as the last steps of the table show.
            referenceWorld->players[player].Construction = {ConstructionItem()};
            referenceWorld->players[player].CurrentResearch = {Technologies.all.front()};
        }
        CurrentMap->LimitedProductionBenefitFromExpansion = false;
    }

    // The order of the three values has to match that of the factors in the table.
    static std::array<float, 3> Rates() {
        UpdatePlayerStatistics();
        const PlayerWorldState& own = referenceWorld->players[0];
        return {own.productionRate, own.scienceRate, own.espionageRate};
    }

    // Progress equal to the full points of the technology makes it a finished one for that player.
    static void Research(const char* name, int player) {
        Technology& technology = *FindTechnologyByName(name, true);
        SetTechnologyProgress(technology, player, technology.points);
    }

    HeadlessGame game;
};

TEST_F(Statistics, SharesConquestsTreatiesAndDifficultyChangeTheRates) {
    PlayerWorldState &own = referenceWorld->players[0], &other = referenceWorld->players[1];
    Region& foreign = *CurrentMap->Regions[1];
    // Science carries a further 1.075 for a computer player: 0.65 * 1.075 = 0.69875 at the lowest
    // difficulty and 1.75 * 1.075 = 1.88125 at the highest.
    auto leftToComputer = [](int difficulty) { PlayerTable[0].AI = true, CurrentMap->Difficulty.Give(difficulty); };
    // Each on top of those before it; the factors are those of production, science and espionage.
    const struct {
        const char* what;
        std::function<void()> change;
        // With nothing to build, the output of production is halved between the other two, 1 + 0.5
        // = 1.5 each, without the 1.15 of industry. With no research either, espionage gets all
        // three units, and the boost of 3 makes that 9.
        std::array<float, 3> factors;
    } steps[] = {
        {"trade", [&] { SetAgreement(own, 2, TradeAgreementKind, true); }, {1.03f, 1, 1}},
        {"reparations", [&] { ClearAgreementsWith(own, 2), SetReparation(other, 0, 0.2f); }, {1.2f, 1, 1}},
        {"a fresh conquest", [&] { foreign.Owner = 0, foreign.OccupiedSince = 0; }, {1, 1, 1}},
        {"an old one", [&] { foreign.OccupiedSince = -1; }, {2, 2, 2}},
        {"damped, half way to all",
         [] {
             CurrentMap->LimitedProductionBenefitFromExpansion = true;
             // This region keeps Owner -1, so it adds nothing to a rate directly. The gain from
             // the conquest falls from 1 to 0.5.
             Region& fourth = *CurrentMap->Regions[3];
             fourth.OriginalOwner = 2;
             fourth.Production = fourth.Science = fourth.Espionage = 2;
         },
         {1.5f, 1.5f, 1.5f}},
        {"the easiest",
         [&] { foreign.Owner = 1, other.Reparations = {}, leftToComputer(0); },
         {0.65f, 0.69875f, 0.65f}},
        {"the hardest", [&] { leftToComputer(5); }, {1.75f, 1.88125f, 1.75f}},
        {"industry and the neighbour's universities",
         [&] { PlayerTable[0].AI = false, Research("E_HeavyIndustry", 0), Research("E_Universities", 1); },
         {1.15f, 1, 1}},
        {"nothing to build", [&] { own.Construction.clear(); }, {0, 1.5f, 1.5f}},
        {"nor to research", [&] { own.CurrentResearch.clear(); }, {0, 0, 3}},
        {"in a game of spies", [] { CurrentMap->GlobalEspionageBoost.Give(3); }, {0, 0, 9}},
    };
    // Taken before the first change. The factors are ratios to it, so the absolute size of the
    // rates doesn't matter.
    const std::array<float, 3> plain = Rates();
    for (const auto& step : steps) {
        // Nothing is undone between steps, so a step moved or inserted changes what the later ones
        // must expect.
        step.change();
        const std::array<float, 3> rates = Rates();
        for (int i = 0; i < 3; i++) EXPECT_NEAR(rates[i] / plain[i], step.factors[i], 1e-3) << step.what << ' ' << i;
    }
}

TEST(MapData, EachNationsHomeCountsAsOne) {
    HeadlessGame game;
    UpdatePlayerStatistics();
    for (int player = 0; player < PlayerCount; player++)
        for (const auto& output : CurrentStatistics().ownerOutputs) EXPECT_NEAR(output[player], 1, 1e-3) << player;
}

TEST(MapData, SpiesFindLessWhereOthersAreOnTheLookout) {
    constexpr int Spy = 0, Target = 1, CounterEspionage = 64;
    HeadlessGame game;
    UpdatePlayerStatistics();
    auto countSecrets = [](int stance) {
        const HeadWorldScope scope;
        // The target knows everything, so the spy can't run out of secrets for want of
        // technologies.
        for (Technology* technology : Technologies.all) SetTechnologyProgress(*technology, Target, technology->points);
        UpdatePlayerStatistics();
        ByPlayer<PlayerWorldState>& players = headWorld->players;
        players[Spy].SpyingOn = PlayerSet(Target);
        players[Spy].SpyingTypeEnabledBitscale = 1 << RevealTechnology;
        players[Target].SpyingTypeEnabledBitscale = uint8_t(stance);
        // The first call leaves its finds here, and the second would count them again.
        players[Spy].SpyTech[Target].clear();
        ByPlayer<float> rates{};
        for (int i = 0; i < PlayerCount; i++) rates[i] = players[i].espionageRate;
        // Both calls start from the same seed, so that the stance of the target is what differs
        // between them.
        GetRandomEngine().seed(1);
        for (int i = 0; i < 400; i++) RunEspionage(Spy, rates, PlayerCount);
        return players[Spy].SpyTech[Target].size();
    };
    const size_t open = countSecrets(0), guarded = countSecrets(CounterEspionage);
    EXPECT_GT(open, 2 * guarded);
    // Being on the lookout more than halves the finds but doesn't end them.
    EXPECT_GT(guarded, 0u);
}

}  // namespace
