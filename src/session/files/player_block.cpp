/*
 * Reads, checksums and writes the section of one player in a map or saved game. A table of
 * keywords drives the reading: each row takes its values from the parser and puts them into a
 * Block, which refers to the player and to his record in the world. ReadPlayerBlock fills the real
 * records and then adds defaults for what the section left out, while ChecksumPlayerBlock runs the
 * same table on temporary ones and streams the result. WritePlayerBlock prints the keywords that
 * the table understands, so a change to one side usually needs the same change on the other.
 */
#include "session/files/player_block.h"

#include <algorithm>

#include "ai/strategy/loading.h"
#include "ai/strategy/strategy_record.h"
#include "core/failure.h"
#include "core/files/factions.h"
#include "core/files/file.h"
#include "core/memory/bit_stream.h"
#include "core/text/definition_format.h"
#include "core/text/language.h"
#include "core/text/text.h"
#include "core/threads/world_slot.h"
#include "core/ui_clock.h"
#include "graph/lazy_image.h"
#include "players/economy/production.h"
#include "players/player_names.h"
#include "players/portraits.h"
#include "rules/achievement_names.h"
#include "rules/construction_items.h"
#include "rules/missiles/missile_type.h"
#include "rules/technologies/registry.h"
#include "rules/technologies/research.h"
#include "rules/units/unit_type.h"
#include "script/player_events.h"
#include "seams/leaders.h"
#include "session/files/alliance_forms.h"
#include "session/files/map_reading.h"
#include "state/count_limits.h"
#include "state/player.h"
#include "state/units/dummy_units.h"
#include "state/units/unit.h"
#include "state/units/unit_ids.h"
#include "state/units/unit_lookup.h"
#include "state/world_state.h"
#include "units/stand_ins.h"
#include "units/unit_queries.h"

namespace {

// What the keys of a player's section fill.
struct Block {
    Player& player;
    // Either the record in the current world or a local one that is thrown away, so the rows can
    // write to it without asking whether a world exists.
    PlayerWorldState& state;
    int scoringMode;
    // Name lookups get the opposite of this as their second argument. It also keeps research
    // orders from being stored and makes ReadPlayerBlock stop before it adds defaults.
    bool lenient;
    bool forChecksum = false;  // nothing outside the two records may change
    // This flag and the next record that a key was met at all. ReadPlayerBlock needs that to tell
    // a missing entry, which gets a default, from one that is present but empty.
    bool hasEvents = false;
    bool hasStrategy = false;
    // Only collected while the section is read. ReadPlayerBlock turns the ids into units
    // afterwards, and the checksum uses the bare numbers.
    std::vector<uint32_t> disassembledIds = {};
};

using Format = DefinitionFormat<Block>;

// Makes a row for a plain member of Player. The member's type picks the branch at compile time: a
// float is read as a float, and all other types are read as an integer and cast.
template <class T>
Format::Row Field(const char* keyword, T Player::*field) {
    return {keyword, [field](Parser& reader, Block& block) {
                if constexpr (std::is_same_v<T, float>)
                    block.player.*field = reader.ReadFloat();
                else
                    block.player.*field = static_cast<T>(reader.ReadInt());
            }};
}
// The same for the record in the world. The class in the member pointer decides which overload a
// row gets, so the table can use one name for both.
template <class T>
Format::Row Field(const char* keyword, T PlayerWorldState::*field) {
    return {keyword, [field](Parser& reader, Block& block) {
                if constexpr (std::is_same_v<T, float>)
                    block.state.*field = reader.ReadFloat();
                else
                    block.state.*field = static_cast<T>(reader.ReadInt());
            }};
}
// One number for each other player.
template <class T>
Format::Row Numbers(const char* keyword, ByPlayer<T> PlayerWorldState::*field) {
    // Takes exactly one number for each slot and has no count to go by. A shorter list would
    // swallow what follows it, so WriteNumbers has to print every slot, zeros included.
    return {keyword, [field](Parser& reader, Block& block) {
                for (T& value : block.state.*field) value = static_cast<T>(reader.ReadInt());
            }};
}
// The value must still be consumed, or the parser would take it for the next keyword.
Format::Row Ignored(const char* keyword) {
    return {keyword, [](Parser& reader, Block&) { reader.ReadFloat(); }};
}

// The number of another player. The entry of one who can't exist is read into a place that nobody looks at.
int ReadSlot(Parser& reader) {
    // The range is checked before the number is narrowed. Cast first, 4294967297 would turn into 1
    // and pass for a real player. Callers get -1 for a bad slot and go on reading the rest of the
    // entry.
    int64_t slot = reader.ReadInt();
    if (slot >= 0 && slot < MaxPlayers) return static_cast<int>(slot);
    ReportParseError(reader, "No such player: %lld\n", static_cast<long long>(slot));
    return -1;
}

// The name is consumed whether or not it is known. The result can be null, so callers test it
// before they look inside.
Technology* ReadTechnology(Parser& reader, const Block& block) {
    return FindTechnologyByName(reader.ReadString(), !block.lenient);
}
UnitType* ReadUnitType(Parser& reader, const Block& block) {
    return FindUnitTypeByName(reader.ReadString(), !block.lenient);
}

// Accepts two forms: the word Index with a number, which goes through the given lookup, or the
// name of an image. An index that the lookup doesn't know ends in FatalError, with the caller's
// text in front of the number.
LazyImage* ReadPicture(Parser& reader, LazyImage* (*find)(int), const char* error) {
    if (!reader.MatchKeyword("Index")) return GetLazyImage(reader.ReadString());
    auto index = static_cast<int>(reader.ReadInt());
    LazyImage* image = find(index);
    if (!image) FatalError("%s%d\n", error, index);
    return image;
}
void ReadPortrait(Parser& reader, Block& block) {
    block.player.Portrait = ReadPicture(reader, GetLeaderPortraitByIndex, "Invalid leader portrait index ");
}

// The player's name belongs to the colour entry and is looked for only here, right behind the
// colour. Without one the name comes from the UI strings by slot: slot 3 takes string 2310.
// SlotIndex must therefore be set before the section is read.
void ReadColour(Parser& reader, Block& block) {
    Player& player = block.player;
    constexpr int firstNationName = 2307;
    reader.ReadColor(player.Color, 0.5f);
    player.CurrentColor = player.Color;
    player.Name = reader.MatchKeyword("Name") ? reader.ReadString() : GetUIString(firstNationName + player.SlotIndex);
    // The minimum matters because resize would otherwise pad a short name with null characters up
    // to the full length.
    player.Name.resize(std::min(player.Name.size(), Player::MaxNameLength));
    ResolveNationName(player);
    // Copied after the nation name is resolved, so that it keeps the name the player starts with.
    player.InitialName = player.LocalizedName;
}

// Serves both CurrentResearch and NextResearch, so the orders of both keys end up in one list, in
// file order. The stream number is optional and is dropped. In lenient mode the entry is read past
// but not stored.
void ReadResearch(Parser& reader, Block& block) {
    if (reader.MatchKeyword("stream")) reader.ReadInt();
    Technology* technology = ReadTechnology(reader, block);
    if (technology && !block.lenient) block.state.CurrentResearch.push_back(technology);
}

// The entry gives either the word available, which stands for the full points of the technology,
// or a number. With 500 points, "available" becomes a progress of 500. The number is read before
// the technology is tested, so an unknown name leaves the parser at the end of the entry.
void ReadTechnologyProgress(Parser& reader, Block& block) {
    Technology* technology = ReadTechnology(reader, block);
    bool available = reader.MatchKeyword("available");
    float progress = available ? 0 : reader.ReadFloat();
    if (!technology) return;
    if (available) progress = technology->points;
    // Progress is kept with the technology, outside the two records, so a checksum run must not
    // touch it.
    if (!block.forChecksum) SetTechnologyProgress(*technology, block.player.SlotIndex, progress);
    // Each seed goes to the front, so entries A, B, C end up as C, B, A. ChecksumPlayerBlock
    // streams them in this order; appending instead would change the checksum of an unchanged
    // file.
    if (progress > 0) block.player.ResearchSeeds.insert(block.player.ResearchSeeds.begin(), {technology, progress});
}

// Adds to the queue without clearing it first. An item that ReadConstructionItem turns down is
// left out, and the loop goes on with the next one.
void ReadConstruction(Parser& reader, Block& block) {
    while (reader.MatchKeyword("ci", false)) {
        ConstructionItem item;
        if (ReadConstructionItem(item, reader, block.lenient)) block.state.Construction.push_back(item);
    }
}

void ReadHistory(Parser& reader, Block& block) {
    // A number out of range is moved to the nearest valid series, so -4 fills series 0. The index
    // stays inside the array and the points that follow are still consumed.
    int64_t series = std::clamp<int64_t>(reader.ReadInt(), 0, Player::HistorySeries - 1);
    std::vector<HistoryPoint>& history = block.player.History[series];
    history.clear();
    while (reader.MatchKeyword("stat")) {
        HistoryPoint point;
        reader.ExpectKeyword("tick");
        point.tick = reader.ReadInt();
        reader.ExpectKeyword("value");
        point.value = static_cast<int32_t>(reader.ReadInt());
        history.push_back(point);
    }
    std::ranges::reverse(history);  // files have the newest first
}

// The events stand either in a file of their own, named after FromFile, or directly in the
// section. Both ways set the flag that keeps ReadPlayerBlock from resetting them.
void ReadEvents(Parser& reader, Block& block) {
    block.hasEvents = true;
    if (reader.MatchKeyword("FromFile"))
        ReadPlayerEventsFile(block.state, reader.ReadString().c_str(), block.player.SlotIndex);
    else
        ReadPlayerEvents(block.state, reader, block.player.SlotIndex);
}

// The short form gives one level and means that no change is under way: "DEFCONLevel 3" sets level
// and target to 3 with 0 ticks left. If a target follows, TicksLeft is required after it.
// WriteGameState uses the long form only when the two levels differ.
void ReadDefcon(Parser& reader, Block& block) {
    PlayerWorldState& state = block.state;
    state.TargetDEFCONLevel = state.DEFCONLevel = static_cast<int32_t>(reader.ReadInt());
    state.TicksLeft = 0;
    if (!reader.MatchKeyword("TargetDEFCONLevel")) return;
    state.TargetDEFCONLevel = static_cast<int32_t>(reader.ReadInt());
    reader.ExpectKeyword("TicksLeft");
    state.TicksLeft = static_cast<int32_t>(reader.ReadInt());
}

// The units themselves are read later, if at all. Until then stand-ins take their places, which the reserve owns.
void FillDisassembledUnits(PlayerWorldState& state, const std::vector<uint32_t>& ids, int player) {
    for (uint32_t uid : ids) {
        if (IsMissileId(uid) || IsCityId(uid) || FindUnitByUID(uid)) continue;
        Unit* unit = FindUnitOrStandIn(uid);
        if (!unit) continue;
        for (std::vector<Unit*>& dummies : DummyUnits) std::erase(dummies, unit);
        unit->Owner = player;
        unit->Withdrawn = true;
        state.DisassembledUnits.push_back(unit);
    }
}

// The table is built once, on the first call, and shared by all later readings. Its rows hold
// nothing but member pointers, and what belongs to one player reaches them through the Block. Keep
// it that way: a row that captured a player would go on using him for every later section.
const Format& BlockFormat() {
    using P = Player;
    using S = PlayerWorldState;
    static const Format format{
        {"Color", ReadColour},
        Field("ColorRemap", &P::ColorRemap),
        {"Portrait", ReadPortrait},
        {"Portrate", ReadPortrait},
        {"Icon",
         [](Parser& reader, Block& block) {
             block.player.Icon = ReadPicture(reader, GetFactionIconByIndex, "Invalid icon index ");
         }},
        Field("Active", &P::Active),
        {"AI",
         [](Parser& reader, Block& block) {
             block.player.AI = reader.ReadBoolValue();
             // The word is optional and follows the value of AI directly. Its absence clears the
             // flag, so the entry always sets both members.
             block.player.Suspended = reader.MatchKeyword("Suspended");
         }},
        {"NoSurrender",
         [](Parser& reader, Block& block) {
             // The word manual has to be tried before the truth value is read. So "manual" gives
             // SurrendersByOrder, "true" NeverSurrenders and "false" MaySurrender.
             block.player.NoSurrender = reader.MatchKeyword("manual") ? P::SurrendersByOrder
                                        : reader.ReadBoolValue()      ? P::NeverSurrenders
                                                                      : P::MaySurrender;
         }},
        Field("ExecuteEventsForNonActive", &P::ExecuteEventsForNonActive),
        Field("AIProductionSuspended", &P::AIProductionSuspended),
        Field("AIScienceSuspended", &P::AIScienceSuspended),
        Field("AIEspionageSuspended", &P::AIEspionageSuspended),
        Field("AIDiplomacySuspended", &P::AIDiplomacySuspended),
        Field("AITransportSuspended", &P::AITransportSuspended),
        {"Achievement",
         [](Parser& reader, Block& block) {
             block.player.Achievement = FindAchievementIndex(reader.ReadWord());
             reader.Commit();
         }},
        {"SurrenderTick",
         [](Parser& reader, Block& block) {
             constexpr int ticksShown = 240;
             block.player.SurrenderTick = reader.ReadInt();
             // The UI clock of the session that wrote the file may have been far ahead of this
             // one. With UITick at 1000, a stored 5000 becomes 1240, and so does 1100, while 900
             // is kept as it is.
             if (block.player.SurrenderTick > UITick) block.player.SurrenderTick = UITick + ticksShown;
         }},
        {"ModelPrefix",
         [](Parser& reader, Block& block) {
             block.player.ModelPrefix = reader.ReadString().substr(0, P::MaxNameLength);
             // The prefix is also registered outside the two records, which a checksum run must
             // not do.
             if (!block.forChecksum) SetPlayerPrefix(block.player.SlotIndex, block.player.ModelPrefix.c_str());
         }},
        {"Events", ReadEvents},
        {"APValue",
         [](Parser& reader, Block& block) {
             for (float& share : block.state.APValue) share = reader.ReadFloat();
         }},
        {"SpyingOn",
         [](Parser& reader, Block& block) {
             // The set is emptied first because the loop only adds. The number of flags comes
             // before them, so a file written with fewer players can still be read; a count of 0
             // or less reads none.
             block.state.SpyingOn = {};
             int64_t count = reader.ReadInt();
             for (int i = 0; i < std::min<int64_t>(count, 32); i++)
                 if (reader.ReadBoolValue()) block.state.SpyingOn.Add(i);
         }},
        Ignored("SpyPriority"),
        Field("NuclearEfficiency", &S::NuclearEfficiency),
        {"TechLevel",
         [](Parser& reader, Block& block) { block.state.TechLevel = block.player.TechLevel = reader.ReadFloat(); }},
        {"DEFCONLevel", ReadDefcon},
        {"Construction", ReadConstruction},
        Field("ConstructionQueueItemPriority", &S::ConstructionQueueItemPriority),
        {"SpyUnit",
         [](Parser& reader, Block& block) {
             // All three values are read before any of them is judged. An entry with a bad slot or
             // an unknown type is then dropped as a whole, and the parser stands at the next key.
             int slot = ReadSlot(reader);
             UnitType* type = ReadUnitType(reader, block);
             auto count = static_cast<int32_t>(reader.ReadInt());
             if (slot >= 0 && type) AddUnitTypeCount(block.state.SpyUnit[slot], type, count);
         }},
        {"LastKnownConstruction",
         [](Parser& reader, Block& block) {
             int slot = ReadSlot(reader);
             UnitType* type = ReadUnitType(reader, block);
             // Null is stored too and means that nothing is known. WriteGameState skips such
             // slots.
             if (slot >= 0) block.state.LastKnownConstruction[slot] = type;
         }},
        {"CurrentResearch", ReadResearch},
        {"NextResearch", ReadResearch},
        {"SpyTech",
         [](Parser& reader, Block& block) {
             int slot = ReadSlot(reader);
             Technology* technology = ReadTechnology(reader, block);
             if (slot < 0 || !technology) return;
             std::vector<TechnologyLink>& known = block.state.SpyTech[slot];
             // A technology that is listed twice for the same player is kept once. The value is
             // set to 1 because the file holds only the name.
             if (!std::ranges::count(known, technology, &TechnologyLink::technology)) known.push_back({technology, 1});
         }},
        {"LastKnownResearch",
         [](Parser& reader, Block& block) {
             int slot = ReadSlot(reader);
             Technology* technology = ReadTechnology(reader, block);
             if (slot >= 0) block.state.LastKnownResearch[slot] = technology;
         }},
        Field("SpyingTypeEnabledBitscale", &S::SpyingTypeEnabledBitscale),
        {"SpecificTechToSpy",
         [](Parser& reader, Block& block) {
             // Unlike ReadTechnology this passes false in either mode. An unknown name leaves
             // null, which the writer takes as no choice.
             block.state.SpecificTechToSpy = FindTechnologyByName(reader.ReadString(), false);
         }},
        {"SpyUpdateOnMeOrder",
         [](Parser& reader, Block& block) {
             // The numbers form four rows, one for each kind, with a column for each observer. The
             // loops must nest as they do in WriteGameState, or the table would come back
             // transposed.
             for (int kind = 0; kind < 4; kind++)
                 for (auto& observer : block.state.SpyUpdateOnMeOrder)
                     observer[kind] = static_cast<uint8_t>(reader.ReadInt());
         }},
        {"tech", ReadTechnologyProgress},
        {"AvailableUnits",
         [](Parser& reader, Block& block) {
             // The list replaces what was there, so an empty AvailableUnits leaves the reserve
             // empty.
             block.state.AvailableUnits.clear();
             while (reader.MatchKeyword("ut", false)) {
                 UnitTypeCountNode node = UnitTypeCountNode::Read(reader, block.lenient);
                 node.count = LimitCount(reader, node.count, MostInReserve);
                 // Nodes without a type are dropped here because the writer and the checksum use
                 // the type without testing it.
                 if (node.type) block.state.AvailableUnits.push_back(node);
             }
         }},
        {"DisassembledUnits",
         [](Parser& reader, Block& block) {
             while (reader.MatchKeyword("du")) block.disassembledIds.push_back(static_cast<uint32_t>(reader.ReadInt()));
         }},
        {"AvailableMissiles",
         [](Parser& reader, Block& block) {
             block.state.AvailableMissiles.clear();
             while (reader.MatchKeyword("mt")) {
                 MissileLoadEntry entry = ReadMissileEntry(reader, block.lenient);
                 // The same rule as for units: no entry without a type may get into the list.
                 if (entry.type) block.state.AvailableMissiles.push_back(entry);
             }
         }},
        {"MTSwitchOverride",
         [](Parser& reader, Block& block) {
             UnitType* unit = ReadUnitType(reader, block);
             MissileType* missile = FindMissileTypeByName(reader.ReadString(), !block.lenient);
             // Both names have been read by now, so a pair with one unknown half is skipped
             // without upsetting the parser.
             if (unit && missile) block.state.MTSwitchOverride.emplace_back(unit, missile);
         }},
        Field("ScienceBoost", &P::ScienceBoost),
        Field("ProductionBoost", &P::ProductionBoost),
        Field("EspionageBoost", &P::EspionageBoost),
        {"Allies",
         [](Parser& reader, Block&) {
             // Nothing of this entry is kept. The number and up to three words, in this order, are
             // only read past.
             reader.ReadInt();
             for (const char* shared : {"ShareIntelligence", "ShareScience", "ShareNuclearWeapon"})
                 reader.MatchKeyword(shared);
         }},
        Numbers("Relations", &S::Relations),
        Numbers("CeaseFire", &S::CeaseFire),
        Numbers("PartnershipFrom", &S::PartnershipFrom),
        Numbers("ForceWithdrawTick", &S::ForceWithdrawTick),
        Ignored("InWarWith"),
        Field("MyAlliance", &S::MyAlliance),
        {"Agreements", [](Parser& reader, Block& block) { ReadAgreements(block.state.Agreements, reader); }},
        {"TradeAgreement",  // agreements without a heading
         [](Parser& reader, Block& block) {
             // The number comes before the agreements but is stored after them, so that
             // ReadAgreements can't leave another value in its place.
             const auto trade = SlimPlayerSet::FromBits(static_cast<uint16_t>(reader.ReadInt()));
             ReadAgreements(block.state.Agreements, reader);
             block.state.Agreements.TradeAgreement = trade;
         }},
        {"Reparations",
         [](Parser& reader, Block& block) {
             Reparation reparation;
             reparation.creditor = ReadSlot(reader);
             reparation.amount = reader.ReadFloat();
             // The tick is optional; without it the reparation keeps its initial value. The
             // creditor is tested only after everything has been read.
             reader.TryReadInt(reparation.renewalTick);
             if (reparation.creditor >= 0) block.state.Reparations.push_back(reparation);
         }},
        Field("Score", &P::Score),
        {"stats", [](Parser& reader, Block& block) { ReadPlayerStats(block.player, reader); }},
        {"History", ReadHistory},
        {"war_stat",
         [](Parser& reader, Block& block) {
             int slot = ReadSlot(reader);
             // Takes the entry of a bad slot, so that ReadWarStat still consumes it.
             WarStat unused;
             ReadWarStat(slot >= 0 ? block.player.WarStats[slot] : unused, reader);
         }},
        {"AIStrategy",
         [](Parser& reader, Block& block) {
             block.hasStrategy = true;
             ReadAIStrategy(block.player, reader, block.scoringMode);
         }},
    };
    return format;
}

}  // namespace

// Expects the entries in a fixed order, the one in which WriteRecord prints them. Those read
// through the lambda must be there, the others may be missing and then leave their member as it
// was.
void ReadPlayerStats(Player& player, Parser& reader) {
    PlayerStats& stats = player.Stats;
    auto required = [&](const char* keyword, auto& value) {
        reader.ExpectKeyword(keyword);
        value = reader.ReadInt();
    };
    required("kills", stats.kills);
    if (reader.MatchKeyword("kills_percent")) stats.kills_percent = reader.ReadFloat();
    required("warheads", stats.warheads);
    if (reader.MatchKeyword("launched")) stats.launched = static_cast<int32_t>(reader.ReadInt());
    required("megatons", stats.megatons);
    required("units", stats.units);
    if (reader.MatchKeyword("steam")) {
        // WriteRecord prints these arrays element by element, four counts and three flags. If the
        // length of one changes, both places have to change together.
        for (uint16_t& count : stats.achievementCounts) count = static_cast<uint16_t>(reader.ReadInt());
        stats.achievementValue = static_cast<int32_t>(reader.ReadInt());
        stats.achievementCount = static_cast<uint16_t>(reader.ReadInt());
        for (bool& flag : stats.achievementFlags) flag = reader.ReadBoolValue();
    }
    // Only counts above zero are written, so the others must be cleared here or old ones would
    // survive.
    player.b_c = {};
    while (reader.MatchKeyword("b_c")) {
        int slot = ReadSlot(reader);
        auto count = static_cast<int32_t>(reader.ReadInt());
        if (slot >= 0) player.b_c[slot] = count;
    }
}

// Reads one section into the player and, if there is a world, into his record there. The slot is
// not part of the section: the caller's SlotIndex chooses the record, the default name and the
// owner of the events. In renames, null counts as an empty list.
void ReadPlayerBlock(Player& player, Parser& reader, const NamePairList* renames, int scoringMode, bool lenient, int) {
    ResetPlayer(player);
    player.Id = reader.ReadString().substr(0, Player::MaxNameLength);
    ResolveDisplayName(player, renames ? *renames : NamePairList());

    // The set-up screens have no world yet.
    PlayerWorldState unused;
    WorldState* world = GetCurrentWorld();
    // Tested before the slot is used as an index. A player without a valid slot gets the local
    // record, and what the section says about the world is then lost with it.
    bool hasSlot = player.SlotIndex >= 0 && player.SlotIndex < MaxPlayers;
    PlayerWorldState& state = world && hasSlot ? world->players[player.SlotIndex] : unused;
    Block block{player, state, scoringMode, lenient};
    BlockFormat().Read(reader, block);
    // Waits until the whole section has been read, and runs only with a real record, since the
    // units it makes are handed over to that record.
    if (world && hasSlot) FillDisassembledUnits(state, block.disassembledIds, player.SlotIndex);

    UpdateDisplayName(player);
    // A lenient reading ends with what the section said and gets neither default events nor a
    // strategy or plans.
    if (lenient) return;
    // Defaults fill in only for keys that were missing. The plans come last, when the player has a
    // strategy, be it read or made here.
    if (!block.hasEvents) ResetPlayerEvents(state);
    if (!block.hasStrategy) CreateDefaultAIStrategy(player, scoringMode);
    CreateInitialPlans(player);
}

// Reads the section into temporary records and streams what counts for the checksum. Order, type
// and choice of the values make up the result, so changing any of them gives the same file a
// different checksum. Slot 0 stands in for the real one, and the lenient mode skips entries whose
// names are unknown.
bool ChecksumPlayerBlock(Player& temporary, Parser& reader, BitStream& stream, int64_t) {
    temporary.SlotIndex = 0;
    temporary.Id = reader.ReadString();
    PlayerWorldState state;
    Block block{temporary, state, 2398, true, true};
    BlockFormat().Read(reader, block);

    stream.WriteString(temporary.Id);
    // Only events that the section itself brought are streamed; no defaults are made up for a
    // section without them.
    if (block.hasEvents) WritePlayerEventsStream(state, stream);
    stream.WriteFloatMilli(state.NuclearEfficiency);
    // The technology is never null here, as ReadTechnologyProgress makes no seed for an unknown
    // name. Seeds with a progress of 0 are missing as well.
    for (const TechnologyLink& seed : temporary.ResearchSeeds) {
        stream.WriteString(seed.technology->name);
        stream.WriteFloat(seed.value);
    }
    for (const ConstructionItem& item : state.Construction) WriteConstructionItemStream(item, stream);
    for (const UnitTypeCountNode& node : state.AvailableUnits) {
        stream.WriteUInt32(node.type->Id);
        stream.WriteUInt32(node.count);
    }
    for (uint32_t uid : block.disassembledIds) stream.WriteUInt32(uid);
    for (const MissileLoadEntry& entry : state.AvailableMissiles) {
        stream.WriteUInt32(entry.type->Id);
        stream.WriteUInt32(entry.Count);
    }
    for (float boost : {temporary.ScienceBoost, temporary.ProductionBoost, temporary.EspionageBoost, temporary.Score})
        stream.WriteFloat(boost);
    // The renewal tick is left out, so two files that differ only there get the same checksum.
    for (const Reparation& reparation : state.Reparations) {
        stream.WriteUInt32(reparation.creditor);
        stream.WriteFloatMilli(reparation.amount);
    }
    // Reading may stop at the AIStrategy key or at the end of the input. A section that breaks off
    // elsewhere without a strategy gives false.
    return block.hasStrategy || reader.AtEnd();
}

// ---- Writing ----

namespace {

const char* TrueFalse(bool value) { return value ? "true" : "false"; }
// Names may hold quotation marks themselves. Escaping keeps such a mark from ending the text early
// when it is read back.
std::string Quoted(std::string_view text) { return '"' + EscapeQuotedText(text) + '"'; }

// The counterpart of ReadPicture. The index 0xFFFF means that the image is in no numbered list,
// and its name is written instead. Without an image the key is left out altogether.
void WritePicture(FileStruct& file, const char* keyword, const LazyImage* image, int index) {
    if (!image) return;
    if (index != 0xFFFF)
        file.Printf("  %s Index %d\n", keyword, index);
    else
        file.Printf("  %s %s\n", keyword, Quoted(image->name).c_str());
}

template <class T>
void WriteNumbers(FileStruct& file, const char* keyword, const ByPlayer<T>& values) {
    file.Printf("%s", keyword);
    // The cast lets one format string serve every number type this is used with.
    for (T value : values) file.Printf(" %lld", static_cast<long long>(value));
    file.Printf("\n");
}

// What only a running game has.
void WriteGameState(const PlayerWorldState& state, FileStruct& file) {
    file.Printf("  APValue %f %f %f\n", state.APValue[0], state.APValue[1], state.APValue[2]);
    // The count goes first because the reader takes its number of flags from it.
    file.Printf("  SpyingOn %d", PlayerCount);
    for (int i = 0; i < PlayerCount; i++) file.Printf(" %s", TrueFalse(state.SpyingOn.Has(i)));
    file.Printf("\n  NuclearEfficiency %f\n", state.NuclearEfficiency);
    file.Printf("\n  TechLevel %f\n", state.TechLevel);
    file.Printf("\n  DEFCONLevel %d\n", state.DEFCONLevel);
    // The target is left out if it equals the level, as ReadDefcon then sets both from the one
    // number.
    if (state.TargetDEFCONLevel != state.DEFCONLevel)
        file.Printf("  TargetDEFCONLevel %d TicksLeft %d\n", state.TargetDEFCONLevel, state.TicksLeft);
    // The heading is written even for an empty queue; the reader then finds no item and goes on.
    file.Printf("\n  Construction\n");
    for (const ConstructionItem& item : state.Construction) {
        file.Printf("    ");
        WriteConstructionItem(item, file);
    }
    file.Printf("ConstructionQueueItemPriority %d\n", state.ConstructionQueueItemPriority);
    for (int slot = 0; slot < MaxPlayers; slot++)
        for (const UnitTypeCountNode& node : state.SpyUnit[slot])
            file.Printf("\n  SpyUnit %d %s %d\n", slot, Quoted(node.type->Name).c_str(), node.count);
    for (int slot = 0; slot < MaxPlayers; slot++)
        if (const UnitType* type = state.LastKnownConstruction[slot])
            file.Printf("\n  LastKnownConstruction %d %s\n", slot, Quoted(type->Name).c_str());
    // One line for each order, in list order, which is how ReadResearch rebuilds the list. It
    // drops the stream number, so a plain 0 will do.
    for (const Technology* technology : state.CurrentResearch)
        file.Printf("\n  CurrentResearch stream 0 %s\n", Quoted(technology->name).c_str());
    // The value of a link is not written; it comes back as 1.
    for (int slot = 0; slot < MaxPlayers; slot++)
        for (const TechnologyLink& link : state.SpyTech[slot])
            file.Printf("\n  SpyTech %d %s\n", slot, Quoted(link.technology->name).c_str());
    for (int slot = 0; slot < MaxPlayers; slot++)
        if (const Technology* technology = state.LastKnownResearch[slot])
            file.Printf("\n  LastKnownResearch %d %s\n", slot, Quoted(technology->name).c_str());
    // The special value for "not set" is kept out of the file, so that the reader never sees it as
    // a real setting.
    if (state.SpyingTypeEnabledBitscale != PlayerWorldState::SpyingTypesNotSet)
        file.Printf("\n  SpyingTypeEnabledBitscale %d \n", state.SpyingTypeEnabledBitscale);
    if (state.SpecificTechToSpy)
        file.Printf("\n  SpecificTechToSpy %s \n", Quoted(state.SpecificTechToSpy->name).c_str());
    file.Printf("\n  SpyUpdateOnMeOrder ");
    for (int kind = 0; kind < 4; kind++) {
        for (const auto& observer : state.SpyUpdateOnMeOrder) file.Printf(" %d", observer[kind]);
        file.Printf("\n");
    }
}

// Writes what the player owns: technologies, reserve units, missiles and launcher settings.
// Templates contain this part too, unlike the game state.
void WriteStock(const Player& player, const PlayerWorldState& state, FileStruct& file) {
    for (const Technology* technology : Technologies.all) {
        float progress = GetProgress(*technology, player.SlotIndex);
        // A finished technology is written as a word, not as a number, so it stays finished if its
        // points change between writing and reading. One that costs 0 points takes the other
        // branch, because "available" would be read back as a progress of 0.
        if (technology->points > 0 && IsTechnologyResearched(*technology, player.SlotIndex))
            file.Printf("  tech %s available\n", Quoted(technology->name).c_str());
        else if (progress > 0)
            file.Printf("  tech %s %f\n", Quoted(technology->name).c_str(), progress);
    }
    file.Printf("\n  AvailableUnits\n");
    // The count is capped in the file only; the list in memory keeps its own.
    for (const UnitTypeCountNode& node : state.AvailableUnits)
        file.Printf("    ut %s %d at %lld\n", Quoted(node.type->Name).c_str(), std::min(node.count, MostInReserve),
                    static_cast<long long>(node.tick));
    file.Printf("\n  DisassembledUnits\n");
    for (const Unit* unit : state.DisassembledUnits) file.Printf("    du %d\n", unit->UID);
    file.Printf("\n  AvailableMissiles\n");
    for (const MissileLoadEntry& entry : state.AvailableMissiles)
        file.Printf("    mt %s %d\n", Quoted(entry.type->Name).c_str(), std::min(entry.Count, MostInReserve));
    file.Printf("\n");
    for (const auto& [unit, missile] : state.MTSwitchOverride)
        file.Printf("    MTSwitchOverride %s %s\n", Quoted(unit->Name).c_str(), Quoted(missile->Name).c_str());
    if (!state.MTSwitchOverride.empty()) file.Printf("\n");
}

void WriteRecord(const Player& player, FileStruct& file) {
    const PlayerStats& stats = player.Stats;
    file.Printf("  Score %f\n", player.Score);
    // ReadPlayerStats expects these names in exactly this order, with the steam line after them. A
    // new value has to be added at the same place in both.
    file.Printf("  stats kills %lld kills_percent %f warheads %d launched %d megatons %d units %d\n",
                static_cast<long long>(stats.kills), stats.kills_percent, stats.warheads, stats.launched,
                stats.megatons, stats.units);
    file.Printf("        steam %d %d %d %d %d %d %s %s %s\n", stats.achievementCounts[0], stats.achievementCounts[1],
                stats.achievementCounts[2], stats.achievementCounts[3], stats.achievementValue, stats.achievementCount,
                TrueFalse(stats.achievementFlags[0]), TrueFalse(stats.achievementFlags[1]),
                TrueFalse(stats.achievementFlags[2]));
    for (int slot = 0; slot < MaxPlayers; slot++)
        if (player.b_c[slot] > 0) file.Printf("        b_c %d %d\n", slot, player.b_c[slot]);
    for (int series = 0; series < Player::HistorySeries; series++) {
        file.Printf("  History %d\n", series);
        // Points are kept oldest first but written newest first, and ReadHistory turns them round
        // again. Points 1, 2, 3 are written as 3, 2, 1.
        for (auto point = player.History[series].rbegin(); point != player.History[series].rend(); ++point)
            file.Printf("stat tick %lld value %d\n", static_cast<long long>(point->tick), point->value);
    }
    for (int slot = 0; slot < MaxPlayers; slot++) {
        auto& stat = const_cast<WarStat&>(player.WarStats[slot]);
        // Skips players with whom nothing has happened: no progress is recorded, and the number of
        // zeros equals the number of event kinds, so every counter is zero. A single counter above
        // zero is enough to have the entry written.
        if (stat.war_progress.empty() && std::ranges::count(stat.pev, 0) == WarEventKinds) continue;
        file.Printf("  war_stat %d\n", slot);
        WriteWarStat(stat, file);
    }
}

}  // namespace

// Writes the whole section for a saved game, or a shorter one as a template for a scenario. A
// template leaves out the game state, the record and the strategy, and also values that matter
// only while a game is running. Without a world, an empty record takes the place of the player's
// own.
void WritePlayerBlock(const Player& player, FileStruct& file, bool asTemplate) {
    static const PlayerWorldState none;
    const WorldState* world = GetCurrentWorld();
    const PlayerWorldState& state = world ? world->players[player.SlotIndex] : none;
    bool full = !asTemplate;
    // Cuts off the fraction instead of rounding: 1.0 gives 255, and 0.5 gives 127.
    auto byte = [](float component) { return static_cast<int>(component * 255); };

    // The name must follow the colour directly, since ReadColour looks for it there.
    file.Printf("Player %s Color RGB %d %d %d Name %s\n\n", Quoted(player.Id).c_str(), byte(player.Color.r),
                byte(player.Color.g), byte(player.Color.b), Quoted(player.Name).c_str());
    WritePicture(file, "Icon", player.Icon, GetFactionIconIndex(player.Icon));
    WritePicture(file, "Portrait", player.Portrait, GetLeaderPortraitIndex(player.Portrait));
    if (full && player.Achievement != -1)
        file.Printf("  Achievement %s\n", GetAchievementApiName(player.Achievement).c_str());
    // A remap to the player's own slot says nothing new and is left out, like -1.
    if (full && player.ColorRemap != -1 && player.ColorRemap != player.SlotIndex)
        file.Printf("  ColorRemap %d\n", player.ColorRemap);
    if (full || !player.Active)
        file.Printf("  Active %s AI %s %s\n", TrueFalse(player.Active), TrueFalse(player.AI),
                    player.Suspended ? "Suspended" : "");
    if (full) {
        file.Printf("  AIProductionSuspended %s\n", TrueFalse(player.AIProductionSuspended));
        file.Printf("  AIScienceSuspended %s\n", TrueFalse(player.AIScienceSuspended));
        file.Printf("  AIEspionageSuspended %s\n", TrueFalse(player.AIEspionageSuspended));
        file.Printf("  AIDiplomacySuspended %s\n", TrueFalse(player.AIDiplomacySuspended));
        file.Printf("  AITransportSuspended %s\n", TrueFalse(player.AITransportSuspended));
        if (player.SurrenderTick != -1)
            file.Printf("  SurrenderTick %lld\n", static_cast<long long>(player.SurrenderTick));
    }
    if (!player.ModelPrefix.empty()) file.Printf("  ModelPrefix %s\n", Quoted(player.ModelPrefix).c_str());
    // MaySurrender is not written; the absence of the key stands for it.
    if (player.NoSurrender == Player::NeverSurrenders) file.Printf("  NoSurrender true\n");
    if (player.NoSurrender == Player::SurrendersByOrder) file.Printf("  NoSurrender manual\n");
    if (player.ExecuteEventsForNonActive) file.Printf("  ExecuteEventsForNonActive true\n");
    // In the template of an active player the events are only a reference to a file, with a path
    // to be filled in by hand and the player's Id as its name. Otherwise they are written out in
    // full.
    if (full || !player.Active)
        WritePlayerEvents(state, file);
    else
        file.Printf("  Events FromFile \"Scenario/MY_SCENARIO_NAME/MISSION_N/Events/%s.txt\"\n",
                    EscapeQuotedText(player.Id).c_str());
    if (full) WriteGameState(state, file);
    WriteStock(player, state, file);
    file.Printf("  ScienceBoost %f\n  ProductionBoost %f\n  EspionageBoost %f\n\n", player.ScienceBoost,
                player.ProductionBoost, player.EspionageBoost);
    WriteNumbers(file, "    Relations", state.Relations);
    WriteNumbers(file, "  CeaseFire", state.CeaseFire);
    WriteNumbers(file, "  PartnershipFrom", state.PartnershipFrom);
    WriteNumbers(file, "  ForceWithdrawTick", state.ForceWithdrawTick);
    if (state.MyAlliance != -1) file.Printf("  MyAlliance %d\n", state.MyAlliance);
    WriteAgreements(state.Agreements, file);
    file.Printf("\n");
    // The order is creditor, amount, tick, as the reader takes them.
    for (const Reparation& reparation : state.Reparations)
        file.Printf("  Reparations %d %f %lld\n", reparation.creditor, reparation.amount,
                    static_cast<long long>(reparation.renewalTick));
    if (!full) return;
    WriteRecord(player, file);
    // The strategy is the last entry of the section. If the player has none, nothing is written,
    // and ReadPlayerBlock makes a default one on a reading that isn't lenient.
    if (player.AIStrategy) WriteAIStrategy(player, file);
}
