/*
 * Saves a computer player's strategy as keyword text, reads it back, and exchanges parts of it in
 * binary form through a BitExchange. WriteAIStrategy and ReadAIStrategy go through the same
 * sections in the same order: masks, intentions, plans, lessons and diplomacy. Most keys are
 * optional but are looked for at a fixed place, so a key that moves in the writer must move in the
 * reader too. FinishLoading comes after the reading, when it resolves what the plans and blocked
 * zones refer to. The two exchange functions serve both directions with one sequence of calls,
 * which keeps writer and reader in step.
 */
#include "ai/plans/text.h"

#include <cinttypes>

#include "ai/plans/members.h"
#include "ai/plans/points.h"
#include "ai/strategy/definition.h"
#include "ai/strategy/loading.h"
#include "ai/strategy/plans_and_invasions.h"
#include "ai/strategy/strategy_record.h"
#include "ai/strategy/tools.h"
#include "ai/threads.h"
#include "core/clock.h"
#include "core/files/file.h"
#include "core/memory/bit_stream.h"
#include "core/text/parser.h"
#include "core/text/text.h"
#include "rules/technologies/registry.h"
#include "seams/leaders.h"
#include "seams/turns.h"
#include "state/gate.h"
#include "state/map/region.h"

namespace {

// ---- Writing ----

void WriteMasks(const Player& player, const AIStrategy& strategy, FileStruct& file) {
    // Three of these masks belong to the player, not to the strategy, but are saved here with the
    // others.
    file.Printf(
        "    PreferredEnemyBitscale %d  AttackersBitscale %d  ForceGlobalAttackBitscale %d  LimitedAttackBitscale %d "
        "BlockedAttackBitscale %d BlockedInvasionBitscale %d\n",
        player.PreferredEnemyBitscale.bits, player.AttackersBitscale.bits, strategy.ForceGlobalAttackBitscale.bits,
        strategy.LimitedAttackBitscale.bits, player.BlockedAttackBitscale.bits, strategy.BlockedInvasionBitscale.bits);
    // From here on a value is written only if it is set, so the reader has to take a missing key
    // as zero or false.
    if (strategy.DisabledWeaponCategoriesBitscale)
        file.Printf("    DisabledWeaponCategoriesBitscale %d\n", strategy.DisabledWeaponCategoriesBitscale);
    if (strategy.WasGlobalAttack) file.Printf("    WasGlobalAttack\n");
    if (strategy.PrioritizeDefenceBuildBitscale)
        file.Printf("    PrioritizeDefenceBuildBitscale %u\n", strategy.PrioritizeDefenceBuildBitscale);
    if (strategy.PrioritizeNuclearBuildBitscale)
        file.Printf("    PrioritizeNuclearBuildBitscale %u\n", strategy.PrioritizeNuclearBuildBitscale);
}

void WriteIntentions(const AIStrategy& strategy, FileStruct& file) {
    for (int32_t region : strategy.ForcedInvasionRegion) file.Printf("    ForcedInvasionRegion %d\n", region);
    for (int32_t region : strategy.ForcedDefenceRegion) file.Printf("    ForcedDefenceRegion %d\n", region);
    if (strategy.InitialPointsDistributed) file.Printf("    InitialPointsDistributed\n");
    file.Printf("    CurrentBuildStage %d points %f %f\n", strategy.CurrentBuildStage, strategy.buildStagePoints[0],
                strategy.buildStagePoints[1]);
    // Only active entries are written; ReadAttackInfo takes the presence of one as a sign that it
    // is active.
    for (int other = 0; other < PlayerCount; other++)
        if (const AttackInfo& attack = strategy.AttackInfo[other]; attack.active)
            file.Printf("    AttackInfo %d Start %" PRId64 " Finish %" PRId64 " EP %f MP %f\n", other, attack.Start,
                        attack.Finish, attack.EP, attack.MP);
    for (const InvasionApproval& approval : strategy.ApprovedForInvasion) {
        file.Printf("    ApprovedForInvasion ");
        approval.Write(file);
    }
    // An economy from an old save is written again as long as it is still active.
    if (const WartimeEconomy& economy = strategy.WartimeEconomy; economy.active)
        file.Printf("    WartimeEconomy Start %" PRId64 " WhoHelps %d Region %d Against %d LTT %" PRId64 "\n",
                    economy.Start, economy.WhoHelps.bits, economy.Region, economy.Against, economy.LTT);
}

// The plans name points of the map, which must not be made anew meanwhile.
void WritePlans(const AIStrategy& strategy, FileStruct& file) {
    // Held until the function returns, so it covers the transport queue as well as the plans.
    const AwaitedAIGate gate;
    // ReadPlans starts from this number when it has to give a plan an ID.
    file.Printf("    MaxPlanID %" PRId64 " ", GetNextPlanId(strategy));
    for (const auto& plan : strategy.Plans) plan->Write(file);
    WriteTransportQueue(strategy, file);
}

void WriteLessons(const AIStrategy& strategy, FileStruct& file) {
    // Saved by technology name and flag instead of by index, so ReadActiveCondition can find the
    // condition again even if the table's order has changed.
    for (int32_t index : strategy.activeConditions) {
        const StrategyCondition& condition = StrategyConditions[index];
        file.Printf("    StrategyConditionActive \"%s\" %s\n", condition.technology->name.c_str(),
                    condition.attackedWith ? "true" : "false");
    }
    file.Printf("    ");
    WriteBlockedZones(strategy, file);
    file.Printf("\n");
    // Other threads may add priority targets at any time, so the list is walked under its lock.
    std::lock_guard lock(strategy.newsLock);
    for (const PriorityTarget& target : strategy.PriorityTargets)
        file.Printf("    PriorityTarget %d %" PRId64 "\n", target.uid, target.tick);
}

// ---- Reading ----

template <class Number>
void ReadIfThere(Parser& reader, const char* keyword, Number& value) {
    // Without the keyword the value stays as it was, so a default must be in place before the
    // call.
    if (reader.MatchKeyword(keyword)) value = static_cast<Number>(reader.ReadInt());
}

template <class Number>
void ReadExpected(Parser& reader, const char* keyword, Number& value) {
    // Unlike ReadIfThere, this demands the keyword. The type of the value decides whether an
    // integer or a fraction is read.
    reader.ExpectKeyword(keyword);
    value =
        std::is_integral_v<Number> ? static_cast<Number>(reader.ReadInt()) : static_cast<Number>(reader.ReadFloat());
}

void ReadMasks(Player& player, AIStrategy& strategy, Parser& reader) {
    // Takes the number of a key that is still accepted but no longer kept. It must be read all the
    // same, or the keys after it wouldn't be found.
    uint32_t unused = 0;
    ReadIfThere(reader, "PreferredEnemyBitscale", player.PreferredEnemyBitscale.bits);
    ReadIfThere(reader, "AttackersBitscale", player.AttackersBitscale.bits);
    ReadIfThere(reader, "ForceGlobalAttackBitscale", strategy.ForceGlobalAttackBitscale.bits);
    ReadIfThere(reader, "LimitedAttackBitscale", strategy.LimitedAttackBitscale.bits);
    ReadIfThere(reader, "TacticalNukesAttackBitscale", unused);
    ReadIfThere(reader, "BlockedAttackBitscale", player.BlockedAttackBitscale.bits);
    ReadIfThere(reader, "BlockedInvasionBitscale", strategy.BlockedInvasionBitscale.bits);
    // The writer leaves this key out when the mask is zero, so it is cleared first.
    strategy.DisabledWeaponCategoriesBitscale = 0;
    ReadIfThere(reader, "DisabledWeaponCategoriesBitscale", strategy.DisabledWeaponCategoriesBitscale);
    strategy.WasGlobalAttack = reader.MatchKeyword("WasGlobalAttack");
    // The bare flag is passed over and sets nothing; the masks that count follow with their own
    // keys.
    reader.MatchKeyword("PrioritizeDefenceBuild");
    ReadIfThere(reader, "PrioritizeDefenceBuildBitscale", strategy.PrioritizeDefenceBuildBitscale);
    ReadIfThere(reader, "PrioritizeNuclearBuildBitscale", strategy.PrioritizeNuclearBuildBitscale);
}

void ReadBuildStage(AIStrategy& strategy, Parser& reader) {
    // Any number but 0 becomes 1, so the stage stays a valid index into the two buildStagePoints.
    strategy.CurrentBuildStage = reader.ReadInt() != 0;
    ReadExpected(reader, "points", strategy.buildStagePoints[0]);
    // The keyword "points" stands once before both numbers, so the second is read without one.
    strategy.buildStagePoints[1] = reader.ReadFloat();
}

void ReadAttackInfo(AIStrategy& strategy, Parser& reader) {
    const int64_t other = reader.ReadInt();
    AttackInfo attack{.active = true};
    ReadExpected(reader, "Start", attack.Start);
    ReadExpected(reader, "Finish", attack.Finish);
    ReadExpected(reader, "EP", attack.EP);
    ReadExpected(reader, "MP", attack.MP);
    // The range is checked only after the whole entry has been read. An entry for an unknown
    // player is dropped, yet the parser stands at the next key.
    if (other >= 0 && other < MaxPlayers) strategy.AttackInfo[other] = attack;
}

// Goes through the entry just to get past it: a region, an enemy, a yes or no for cities, and
// perhaps a specific value.
void SkipRegionToDefend(Parser& reader) {
    int64_t unused = reader.ReadInt();
    ReadExpected(reader, "enemy", unused);
    reader.ExpectKeyword("cities");
    reader.ReadBoolValue();
    ReadIfThere(reader, "specific", unused);
}

void SkipDynamicallyDefendingRegion(Parser& reader) {
    // After the region come any number of neighbours, then perhaps a point of two numbers. Without
    // the point the entry ends there.
    reader.ReadInt();
    while (reader.MatchKeyword("adj")) reader.ReadInt();
    if (!reader.MatchKeyword("point")) return;
    reader.ReadFloat();
    reader.ReadFloat();
}

// Each kind is expected as one block, in this order. The entries are consumed and their content is
// dropped, so that the keys behind them can be read.
void SkipKeysOfOldSaves(Parser& reader) {
    while (reader.MatchKeyword("InvasionPlan")) SkipInvasionPlanEntry(reader);
    while (reader.MatchKeyword("RegionToDefend")) SkipRegionToDefend(reader);
    while (reader.MatchKeyword("RecentlyOccupiedRegion")) SkipRecentlyOccupiedEntry(reader);
    while (reader.MatchKeyword("DynamicallyDefendingRegion")) SkipDynamicallyDefendingRegion(reader);
}

void ReadWartimeEconomy(WartimeEconomy& economy, Parser& reader) {
    economy.active = true;
    ReadExpected(reader, "Start", economy.Start);
    ReadExpected(reader, "WhoHelps", economy.WhoHelps.bits);
    ReadExpected(reader, "Region", economy.Region);
    // These two may be missing, and then keep the values that the economy already has, -1 and 0 in
    // a new one.
    ReadIfThere(reader, "Against", economy.Against);
    ReadIfThere(reader, "LTT", economy.LTT);
}

void ReadIntentions(AIStrategy& strategy, Parser& reader) {
    auto readRegions = [&](const char* keyword, std::vector<int32_t>& regions) {
        while (reader.MatchKeyword(keyword)) regions.push_back(static_cast<int32_t>(reader.ReadInt()));
    };
    readRegions("ForcedInvasionRegion", strategy.ForcedInvasionRegion);
    readRegions("ForcedDefenceRegion", strategy.ForcedDefenceRegion);
    strategy.InitialPointsDistributed = reader.MatchKeyword("InitialPointsDistributed");
    if (reader.MatchKeyword("CurrentBuildStage")) ReadBuildStage(strategy, reader);
    while (reader.MatchKeyword("AttackInfo")) ReadAttackInfo(strategy, reader);
    // An approval is read in full before its region is checked; one outside 0 to MaxRegions - 1 is
    // dropped without disturbing the keys that follow.
    while (reader.MatchKeyword("ApprovedForInvasion"))
        if (InvasionApproval approval = ReadInvasionApproval(reader); approval.id >= 0 && approval.id < MaxRegions)
            strategy.ApprovedForInvasion.push_back(approval);
    SkipKeysOfOldSaves(reader);
    if (reader.MatchKeyword("WartimeEconomy")) ReadWartimeEconomy(strategy.WartimeEconomy, reader);
}

void ReadPlans(AIStrategy& strategy, Parser& reader) {
    constexpr int OldKeyVersion = 1;  // of plans that don't name theirs
    // Plans without an ID get numbers counting down from MaxPlanID. If that key is missing too,
    // the first such plan gets -1 and the second -2.
    int64_t nextId = -1;
    ReadIfThere(reader, "MaxPlanID", nextId);
    while (reader.MatchKeyword("Plan")) {
        std::unique_ptr<AIPlan> plan = AIPlan::Read(strategy, reader, OldKeyVersion);
        // An entry that gives no plan is left out and uses up no number.
        if (!plan) continue;
        if (plan->ID == 0) plan->ID = nextId--;
        strategy.Plans.push_back(std::move(plan));
    }
    ReadTransportQueue(strategy, reader);
}

void ReadActiveCondition(AIStrategy& strategy, Parser& reader) {
    const Technology* technology = FindTechnologyByName(reader.ReadString(), false);
    // Read before the search, so the parser moves past the entry even if no condition matches. In
    // that case nothing is added.
    const bool attackedWith = reader.ReadBoolValue();
    for (int32_t i = 0; i < std::ssize(StrategyConditions); i++)
        if (StrategyConditions[i].technology == technology && StrategyConditions[i].attackedWith == attackedWith)
            AppendOnce(strategy.activeConditions, i);
    // The list must be ascending, and the order in the save needn't match the present order of the
    // table.
    std::ranges::sort(strategy.activeConditions);
}

void ReadLessons(AIStrategy& strategy, Parser& reader) {
    while (reader.MatchKeyword("StrategyConditionActive")) ReadActiveCondition(strategy, reader);
    ReadBlockedZones(strategy, reader);
    // Values in braces are evaluated from left to right, so the uid is read before the tick. As
    // plain function arguments their order wouldn't be fixed.
    while (reader.MatchKeyword("PriorityTarget"))
        strategy.PriorityTargets.push_back({static_cast<uint32_t>(reader.ReadInt()), reader.ReadInt()});
}

}  // namespace

void WriteAIStrategy(const Player& player, FileStruct& file) {
    AIHold hold(AIHold::ForReading);
    // The player must have a strategy, and the strategy a definition; neither is checked here.
    const AIStrategy& strategy = *player.AIStrategy;
    // The name stands in quotes, so it is escaped first. ReadAIStrategy creates the strategy from
    // it.
    file.Printf("  AIStrategy \"%s\"\n", EscapeQuotedText(strategy.definition->name).c_str());
    WriteMasks(player, strategy, file);
    WriteIntentions(strategy, file);
    WritePlans(strategy, file);
    WriteLessons(strategy, file);
    strategy.diplomacy.Write(file);
}

void ReadAIStrategy(Player& player, Parser& reader, int) {
    // The strategy must exist before anything else is read, since all that follows is filled into
    // it.
    CreateNamedAIStrategy(player, reader.ReadString());
    AIStrategy& strategy = *player.AIStrategy;
    ReadMasks(player, strategy, reader);
    ReadIntentions(strategy, reader);
    ReadPlans(strategy, reader);
    ReadLessons(strategy, reader);
    if (reader.MatchKeyword("Diplomacy")) strategy.diplomacy.Read(reader);
}

void FinishLoading(AIStrategy& strategy) {
    // The references of all plans are resolved before the first plan chooses anything. A plan for
    // which this fails is marked to get new points in the next loop.
    for (const auto& plan : strategy.Plans)
        if (!ResolveReferences(*plan)) plan->NeedNewPoints = true;
    for (const auto& plan : strategy.Plans) {
        // The leader is chosen before the points, for every plan; new points only where they are
        // needed.
        ChooseLeader(*plan);
        if (plan->NeedNewPoints) ChoosePoints(*plan);
    }
    for (TransportOrder& order : strategy.TransportQ)
        if (order.TargetPlan) UpdateTransportOrderAreas(order);
    ResolveBlockedZones(strategy);
}

// Carries the IDs of the plans that need new points. On the reading side the plans with those IDs
// are marked.
void ExchangeWishesForPlaces(BitExchange& form) {
    AIHold hold(AIHold::ForReading);
    for (Player& player : std::span(PlayerTable).first(PlayerCount)) {
        std::vector<int64_t> wishing;
        if (form.Writing() && player.AIStrategy)
            for (const auto& plan : player.AIStrategy->Plans)
                if (plan->NeedNewPoints) wishing.push_back(plan->ID);
        constexpr size_t LeastBits = 8;
        // Exchanged for each player, even one without a strategy, whose list is written empty.
        // Skipping it on one side would shift all that follows.
        form.List(
            wishing, [](BitExchange& form, int64_t& plan) { form(plan); }, LeastBits);
        if (form.Writing() || !player.AIStrategy) continue;
        // Marks are only added: with 5 and 9 in the list, plan 9 is marked, while plan 7 keeps
        // whatever mark it had.
        for (const auto& plan : player.AIStrategy->Plans) plan->NeedNewPoints |= IsListed(wishing, plan->ID);
    }
}

void ExchangeLessons(BitExchange& form) {
    AIHold hold(AIHold::ForReading);
    const auto conditions = static_cast<int32_t>(StrategyConditions.size());
    for (Player& player : std::span(PlayerTable).first(PlayerCount)) {
        // Takes the place of a missing strategy, so the same sequence is exchanged for each
        // player. It is new for each one, so nothing read for one player carries over to the next.
        AIStrategy none;
        AIStrategy& strategy = player.AIStrategy ? *player.AIStrategy : none;
        constexpr size_t NumberBits = 32;
        for (auto* list : {&strategy.ForcedInvasionRegion, &strategy.ForcedDefenceRegion, &strategy.activeConditions})
            form.List(
                *list, [](BitExchange& form, int32_t& number) { form(number); }, NumberBits);
        // These numbers are used as indices into StrategyConditions without a further check. With
        // 12 conditions, 0 to 11 stay while -1 and 12 are removed.
        std::erase_if(strategy.activeConditions, [=](int32_t index) { return index < 0 || index >= conditions; });
        form.Bit(strategy.InitialPointsDistributed);
        ExchangeBlockedZones(strategy, form);
        strategy.diplomacy.Exchange(form);
    }
}
