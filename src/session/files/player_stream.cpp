/*
 * Carries one player and his PlayerWorldState through a bit stream in either direction. Most parts
 * are a single function for both ways: form(x) writes x or reads into it, and form.Writing()
 * separates the steps that differ. The fields carry no names in the stream, so the order of the
 * calls is the format, and ExchangePlayer sets it. Values read early, such as player.AI, decide
 * what is read later. AbsentSnapshotFields tells the reader which fields an older snapshot lacks,
 * so it has to be filled before reading starts.
 */
#include "session/files/player_stream.h"

#include <algorithm>
#include <limits>

#include "ai/strategy/loading.h"
#include "ai/strategy/strategy_record.h"
#include "core/files/file.h"
#include "core/memory/bit_stream.h"
#include "core/threads/world_slot.h"
#include "core/ui_clock.h"
#include "graph/lazy_image.h"
#include "players/economy/production.h"
#include "players/player_names.h"
#include "players/portraits.h"
#include "rules/construction_items.h"
#include "rules/missiles/missile_type.h"
#include "rules/technologies/registry.h"
#include "rules/units/unit_type.h"
#include "script/player_events.h"
#include "seams/leaders.h"
#include "session/files/alliance_forms.h"
#include "state/count_limits.h"
#include "state/player.h"
#include "state/player_world_state.h"
#include "state/snapshot_version.h"
#include "state/world_state.h"

namespace {

// Added to the local UITick by ReadPlayerStream when a surrender that was read lies ahead of that
// clock.
constexpr int TicksSurrenderIsShown = 240;

// ---- References to rules: an id each, 0 or an unknown one for none ----

void Exchange(BitExchange& form, UnitType*& type) {
    // The pointer is replaced only on reading, so a writer leaves the game's reference alone.
    int32_t id = type ? type->Id : 0;
    form(id);
    if (!form.Writing()) type = FindUnitTypeById(id);
}
void Exchange(BitExchange& form, MissileType*& type) {
    int32_t id = type ? type->Id : 0;
    form(id);
    if (!form.Writing()) type = FindMissileTypeById(id);
}
void Exchange(BitExchange& form, Technology*& technology) {
    // Unlike the two above, id 0 is answered here without a search of the registry.
    uint16_t id = technology ? technology->uid : 0;
    form(id);
    if (!form.Writing()) technology = id ? FindTechnologyByUID(id, false) : nullptr;
}

// A list behind a count of type Count. Whoever reads gets the entries that name something.
template <class Count, class List, class ExchangeItem, class IsValid>
void ExchangeList(BitExchange& form, List& list, ExchangeItem&& exchange, IsValid&& isValid) {
    constexpr size_t Most = std::numeric_limits<Count>::max();
    // A list longer than Count can express is cut at its end: with uint8_t and 300 entries, 255
    // goes out as the count and only the first 255 entries follow.
    Count count = static_cast<Count>(std::min(list.size(), Most));
    form(count);
    if (form.Writing()) {
        for (auto next = list.begin(); count > 0; ++next, count--) {
            // The exchange functions may clamp or change what they are given, so the writer hands
            // them a copy.
            auto item = *next;  // the game's own stays as it is
            exchange(item);
        }
        return;
    }
    list.clear();
    // The check for failure ends the loop when the stream runs out, whatever count a damaged
    // stream announced.
    for (; count > 0 && !form.Failed(); count--) {
        typename List::value_type item{};
        exchange(item);
        // Validity is tested after the entry has been read in full. A dropped entry has thus used
        // up its bits, and the next one starts at the right place.
        if (!form.Failed() && isValid(item)) list.push_back(item);
    }
}

// The same with a count that older versions wrote in a byte.
template <class List, class ExchangeItem, class IsValid>
void ExchangeStock(BitExchange& form, List& list, SnapshotField wideCount, ExchangeItem&& exchange, IsValid&& isValid) {
    // Only a reader of an older snapshot takes the narrow count; a writer uses 32 bits in any
    // case.
    if (!form.Writing() && AbsentSnapshotFields[wideCount])
        ExchangeList<uint8_t>(form, list, exchange, isValid);
    else
        ExchangeList<uint32_t>(form, list, exchange, isValid);
}

// False when an older version didn't write the field.
bool Has(const BitExchange& form, SnapshotField field) { return form.Writing() || !AbsentSnapshotFields[field]; }

// Has to run before ReadStrategy, which goes by player.AI to know whether a strategy follows in
// the stream.
void ExchangeSwitches(BitExchange& form, Player& player) {
    bool isComputer = player.AI;
    form.Bit(isComputer);
    player.AI = isComputer;
    form.Bit(player.Suspended);
    // Three forms exist: the full kind, a single bit that stands for never or may, and nothing at
    // all. In the last case the reader leaves NoSurrender as it was.
    if (Has(form, SnapshotSurrenderKinds)) {
        form(player.NoSurrender);
    } else if (Has(form, SnapshotNoSurrender)) {
        player.NoSurrender = form.Stream().ReadBit() ? Player::NeverSurrenders : Player::MaySurrender;
    }
    if (Has(form, SnapshotEventsForNonActive)) form.Bit(player.ExecuteEventsForNonActive);
    form.Bit(player.AIProductionSuspended);
    form.Bit(player.AIScienceSuspended);
    form.Bit(player.AIEspionageSuspended);
    if (Has(form, SnapshotDiplomacySuspended)) form.Bit(player.AIDiplomacySuspended);
    if (Has(form, SnapshotTransportSuspended)) form.Bit(player.AITransportSuspended);
}

void ExchangeOutput(BitExchange& form, PlayerWorldState& state) {
    form(state.APValue[0]);
    form(state.APValue[1]);
    // The third share isn't sent, since the three add up to 1: shares of 0.5 and 0.25 leave 0.25.
    if (!form.Writing()) state.APValue[2] = 1 - state.APValue[0] - state.APValue[1];
    form(state.SpyingOn);
    form(state.NuclearEfficiency);
    form(state.TechLevel);
    form.As<uint8_t>(state.DEFCONLevel);
    form.As<uint8_t>(state.TargetDEFCONLevel);
    form(state.TicksLeft);

    ExchangeStock(
        form, state.Construction, SnapshotWideQueueCount,
        [&](ConstructionItem& item) {
            // When an item can't be read, both types are cleared, so that the filter below drops
            // it instead of queueing a half-filled one.
            if (form.Writing())
                WriteConstructionItemStream(item, form.Stream());
            else if (!ReadConstructionItemStream(item, form.Stream()))
                item.unitType = nullptr, item.missileType = nullptr;
        },
        [](const ConstructionItem& item) { return item.unitType || item.missileType; });
    // A technology that this side doesn't know comes back as null and falls out of the queue.
    ExchangeList<uint16_t>(
        form, state.CurrentResearch, [&](Technology*& technology) { Exchange(form, technology); },
        [](const Technology* technology) { return technology != nullptr; });
}

void ExchangeIntelligence(BitExchange& form, PlayerWorldState& state) {
    for (int i = 0; i < PlayerCount; i++) {
        // Two bits for each player say which references follow. On reading they are overwritten
        // from the stream, so the branches below go by the sender's state and clear what he didn't
        // have.
        bool hasConstruction = state.LastKnownConstruction[i], hasResearch = state.LastKnownResearch[i];
        form.Bit(hasConstruction);
        form.Bit(hasResearch);
        if (hasConstruction)
            Exchange(form, state.LastKnownConstruction[i]);
        else
            state.LastKnownConstruction[i] = nullptr;
        if (hasResearch)
            Exchange(form, state.LastKnownResearch[i]);
        else
            state.LastKnownResearch[i] = nullptr;
        for (uint8_t& order : state.SpyUpdateOnMeOrder[i]) form(order);
    }

    // The units of all players stand in one list.
    struct KnownUnits {
        // One entry of the flat list: whose units, which type and how many. Players without known
        // units take no room in it.
        uint8_t player = 0;
        UnitType* type = nullptr;
        uint16_t count = 0;
    };
    std::vector<KnownUnits> units;
    // The test for writing sits in the loop's condition, so a reader gathers nothing and starts
    // with an empty list. Counts are held to 0 to 65535, as they travel in 16 bits: 70000 goes out
    // as 65535.
    for (int i = 0; i < PlayerCount && form.Writing(); i++)
        for (const UnitTypeCountNode& node : state.SpyUnit[i])
            if (node.type)
                units.push_back(
                    {static_cast<uint8_t>(i), node.type, static_cast<uint16_t>(std::clamp(node.count, 0, 0xFFFF))});
    ExchangeList<uint16_t>(
        form, units,
        [&](KnownUnits& known) {
            form(known.player);
            Exchange(form, known.type);
            form(known.count);
        },
        [](const KnownUnits& known) { return known.type && known.player < MaxPlayers; });
    // All lists are emptied first, including those of players that no entry names. The filter
    // above has already held known.player below MaxPlayers, so it can serve as an index.
    if (!form.Writing()) {
        for (UnitTypeCountList& list : state.SpyUnit) list.clear();
        for (const KnownUnits& known : units)
            state.SpyUnit[known.player].push_back(MakeUnitTypeCount(known.type, known.count));
    }

    for (int i = 0; i < PlayerCount; i++)
        ExchangeList<uint16_t>(
            form, state.SpyTech[i],
            [&](TechnologyLink& link) {
                Exchange(form, link.technology);
                // The link's value isn't in the stream; a technology that is listed counts as 1.
                link.value = 1;
            },
            [](const TechnologyLink& link) { return link.technology != nullptr; });
}

void ExchangeStocks(BitExchange& form, PlayerWorldState& state) {
    ExchangeStock(
        form, state.AvailableUnits, SnapshotWideStockCounts,
        [&](UnitTypeCountNode& node) {
            Exchange(form, node.type);
            // Clamped before it is narrowed, because a plain cast would wrap: 65536 would become
            // 0. On writing, the node is a copy and the stock keeps its real count.
            node.count = std::clamp(node.count, 0, 0xFFFF);
            form.As<uint16_t>(node.count);
            // The reader's own limit applies on top of the 16 bits, whatever the sender had.
            if (!form.Writing()) node.count = std::min(node.count, MostInReserve);
            if (Has(form, SnapshotWideStockTicks))
                form(node.tick);
            else
                form.As<int32_t>(node.tick);
        },
        [](const UnitTypeCountNode& node) { return node.type != nullptr; });
    ExchangeStock(
        form, state.AvailableMissiles, SnapshotWideStockCounts,
        [&](MissileLoadEntry& entry) {
            // Type and count go through locals, and the entry is built only once the type is
            // known. With an unknown id it stays as ExchangeList created it, but the count has
            // still been read.
            MissileType* type = entry.type;
            uint16_t count = static_cast<uint16_t>(std::clamp(entry.Count, 0, 0xFFFF));
            Exchange(form, type);
            form(count);
            if (!form.Writing() && type) entry = MissileLoadEntry(type, count);
        },
        [](const MissileLoadEntry& entry) { return entry.type != nullptr; });
    // The overrides stay untouched when the snapshot has none. This return skips the rest of the
    // function, so a stock added later belongs above it.
    if (!Has(form, SnapshotMissileSwitches)) return;
    ExchangeList<uint16_t>(
        form, state.MTSwitchOverride,
        [&](std::pair<UnitType*, MissileType*>& pair) {
            Exchange(form, pair.first);
            Exchange(form, pair.second);
        },
        [](const auto& pair) { return pair.first && pair.second; });
}

// A tick for each of the players; the others get `none`.
void ExchangeTicks(BitExchange& form, PlayerSet players, ByPlayer<int64_t>& ticks, int64_t none) {
    // The set goes first and tells the reader how many ticks follow: for players 1 and 3 there are
    // two, in that order. The set that a reader passes in is overwritten here.
    form(players);
    for (int i = 0; i < MaxPlayers; i++) {
        if (players.Has(i))
            form(ticks[i]);
        else if (!form.Writing())
            ticks[i] = none;
    }
}

void ExchangeRelations(BitExchange& form, PlayerWorldState& state) {
    for (int i = 0; i < PlayerCount; i++) {
        // PartnershipFrom follows only for war and partnership. The relation is therefore
        // exchanged first, and the reader brings it into range before it decides by it. Both sides
        // must test the same relations, or everything after this is read from the wrong place.
        form(state.Relations[i]);
        if (!form.Writing())
            state.Relations[i] = std::clamp<int32_t>(state.Relations[i], RelationWar, RelationAlliance);
        if (state.Relations[i] == RelationWar || state.Relations[i] == RelationPartnership)
            form(state.PartnershipFrom[i]);
        else if (!form.Writing())
            state.PartnershipFrom[i] = PlayerWorldState::NoPartnership;
    }
    // Only the writer works out the set from the state. A player outside it gets 0 for the
    // cease-fire but -1 for the withdrawal, also when an older snapshot has no withdrawals at all.
    ExchangeTicks(form, form.Writing() ? GetCeaseFireMask(state) : PlayerSet(), state.CeaseFire, 0);
    if (Has(form, SnapshotWithdrawals))
        ExchangeTicks(form, form.Writing() ? GetForceWithdrawMask(state) : PlayerSet(), state.ForceWithdrawTick, -1);
    else
        state.ForceWithdrawTick.fill(-1);

    if (form.Writing())
        WriteAgreementsStream(state.Agreements, form.Stream());
    else
        ReadAgreementsStream(state.Agreements, form.Stream());
    form(state.MyAlliance);
    // An entry whose creditor is no possible player is read to its end and then dropped.
    ExchangeList<uint32_t>(
        form, state.Reparations,
        [&](Reparation& entry) {
            form.As<uint8_t>(entry.creditor);
            form(entry.amount);
            form(entry.renewalTick);
        },
        [](const Reparation& entry) { return entry.creditor < MaxPlayers; });
}

// Stored as one number of 88 bytes, so the last field comes first.
void ExchangeStats(BitExchange& form, Player& player) {
    PlayerStats& stats = player.Stats;
    // Indices run downwards here and below, as the reversed order holds within the arrays too.
    for (int i = MaxPlayers - 1; i >= 0; i--) form(player.b_c[i]);
    for (int i = 0; i < 3; i++) {
        // Three zero bytes are written, or read and ignored. They keep the fields after them in
        // place.
        uint8_t nothing = 0;
        form(nothing);
    }
    for (int i = 2; i >= 0; i--) form.As<uint8_t>(stats.achievementFlags[i]);
    form(stats.achievementCount);
    form(stats.achievementValue);
    for (int i = 3; i >= 0; i--) form(stats.achievementCounts[i]);
    form(stats.units);
    form(stats.megatons);
    form(stats.launched);
    form(stats.warheads);
    form(stats.kills_percent);
    form(stats.kills);
}

// The masks belong partly to the player and partly to his strategy. The caller may pass a
// throwaway strategy, which keeps the number of bits in the stream the same.
void ExchangeMasks(BitExchange& form, Player& player, AIStrategy& strategy) {
    form(player.PreferredEnemyBitscale);
    form(player.AttackersBitscale);
    form(strategy.ForceGlobalAttackBitscale);
    form(strategy.LimitedAttackBitscale);
    // Snapshots of some versions hold one more value at this point. It is read and forgotten, so
    // that the masks after it are found.
    if (!form.Writing() && AbsentSnapshotFields[SnapshotNoDroppedStrategyValue] &&
        !AbsentSnapshotFields[SnapshotLaterStrategyValues]) {
        uint32_t dropped;
        form(dropped);
    }
    if (Has(form, SnapshotDisabledCategories)) form(strategy.DisabledWeaponCategoriesBitscale);
    form(player.BlockedAttackBitscale);
    if (Has(form, SnapshotBlockedInvasion)) form(strategy.BlockedInvasionBitscale);
}

void WriteStrategy(Player& player, BitExchange& form) {
    std::string name = GetAIStrategyName(player);
    form(name);
    // A computer player without a strategy still sends all the masks, with the values of a new
    // AIStrategy, because the reader expects them after the name for any computer player.
    AIStrategy none;
    ExchangeMasks(form, player, player.AIStrategy ? *player.AIStrategy : none);
}

void ReadStrategy(Player& player, BitExchange& form) {
    std::string name;
    // The stream holds a name and masks only for computer players. For the others nothing is read,
    // but the old strategy is removed all the same.
    if (player.AI) form(name);
    player.AIStrategy.reset();
    CreateNamedAIStrategy(player, name);
    // Takes the strategy's masks when no strategy was created, so that the stream is still read as
    // far as it was written.
    AIStrategy unused;
    AIStrategy& strategy = player.AIStrategy ? *player.AIStrategy : unused;
    if (player.AI) ExchangeMasks(form, player, strategy);
    FinishLoading(strategy);
}

void ExchangeHistory(BitExchange& form, Player& player) {
    for (std::vector<HistoryPoint>& series : player.History) {
        // The stream holds the newest point first, while the game keeps it last. The list is
        // turned round in a copy, and the reader turns it back.
        std::vector<HistoryPoint> newestFirst(series.rbegin(), series.rend());
        form.List(
            newestFirst,
            [](BitExchange& item, HistoryPoint& point) {
                item(point.tick);
                item(point.value);
            },
            96);
        if (!form.Writing()) series.assign(newestFirst.rbegin(), newestFirst.rend());
    }
}

void ExchangePlayer(BitExchange form, Player& player, PlayerWorldState& state) {
    form(player.SecondName);
    // Holds the name to 255 characters, however long the one in the stream was.
    player.SecondName.resize(std::min<size_t>(player.SecondName.size(), 255));
    ExchangeSwitches(form, player);
    if (form.Writing()) {
        // These two blocks have separate writers and readers, which must be called in the same
        // order.
        WritePortraitAndIconStream(player, form.Stream());
        WritePlayerEventsStream(state, form.Stream());
    } else {
        ReadPortraitAndIconStream(player, form.Stream());
        ReadPlayerEventsStream(state, form.Stream(), player.SlotIndex);
    }
    ExchangeOutput(form, state);
    ExchangeIntelligence(form, state);
    ExchangeStocks(form, state);
    ExchangeRelations(form, state);
    form(player.Score);
    form(player.ScoreExtra);
    ExchangeStats(form, player);
    // The reader calls this for each player, as ReadStrategy decides by player.AI itself; the
    // writer makes the same choice here.
    if (!form.Writing())
        ReadStrategy(player, form);
    else if (player.AI)
        WriteStrategy(player, form);
    ExchangeHistory(form, player);
    form(player.SurrenderTick);
    form(state.SpyingTypeEnabledBitscale);
    Technology* wanted = state.SpecificTechToSpy;
    Exchange(form, wanted);
    if (wanted) state.SpecificTechToSpy = wanted;
}

// ---- Portrait and icon: a number, or the file's name ----

constexpr uint16_t Unnumbered = 0xFFFF;

// The form is a bit for whether there is an image, its 16-bit number, and the name only when the
// number is 0xFFFF. ReadImage has to follow the same steps.
void WriteImage(const LazyImage* image, int index, BitStream& stream) {
    stream.WriteBit(image);
    if (!image) return;
    stream.WriteUInt16(static_cast<uint16_t>(index));
    if (index == Unnumbered) stream.WriteString(image->name);
}

LazyImage* ReadImage(BitStream& stream, LazyImage* (*getByIndex)(int)) {
    uint16_t index = Unnumbered;
    if (!stream.ReadBit() || !stream.ReadUInt16(index)) return nullptr;
    // A numbered image ends here, since no name follows it in the stream.
    if (index != Unnumbered) return getByIndex(index);
    // The name comes from another player. Files are only looked for in the data folders.
    std::string name;
    // A name that can't be read, or whose file isn't there, gives no image.
    return stream.ReadString(name) && FileExists(name.c_str()) ? GetLazyImage(name) : nullptr;
}

}  // namespace

void WritePortraitAndIconStream(const Player& player, BitStream& stream) {
    WriteImage(player.Portrait, GetLeaderPortraitIndex(player.Portrait), stream);
    WriteImage(player.Icon, GetFactionIconIndex(player.Icon), stream);
}

void ReadPortraitAndIconStream(Player& player, BitStream& stream) {
    player.Portrait = ReadImage(stream, GetLeaderPortraitByIndex);
    player.Icon = ReadImage(stream, GetFactionIconByIndex);
}

void WritePlayerStream(const Player& player, BitStream& stream) {
    // The const is cast away because ExchangePlayer has one body for both directions and so takes
    // references it can change.
    ExchangePlayer(BitExchange::Writer(stream), const_cast<Player&>(player), StateOf(player.SlotIndex));
}

void ReadPlayerStream(Player& player, BitStream& stream) {
    ExchangePlayer(BitExchange::Reader(stream), player, StateOf(player.SlotIndex));
    // A surrender ahead of the local clock is moved close to it: with UITick at 1000, a tick of
    // 5000 becomes 1240. One that isn't ahead stays as read, and so does -1.
    if (player.SurrenderTick > UITick) player.SurrenderTick = UITick + TicksSurrenderIsShown;
    UpdateDisplayName(player);
}
