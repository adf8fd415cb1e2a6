/*
 * Saves a running game in two forms and sets up fresh worlds. WriteWorldText writes a readable
 * file section by section, while the snapshot functions pack the game into a bit stream. There,
 * the class Snapshot walks through the current world and map in one fixed order for both
 * directions, and two further blocks follow it. Reading fills the world in place, and later steps
 * use what earlier ones set, such as the local player and the clock. The reset functions at the
 * end close the worlds, create a new reference world and can then apply a set-up to it.
 */
#include "session/files/saved_games.h"

#include "core/files/file.h"
#include "core/files/mods.h"
#include "core/memory/bit_stream.h"
#include "net/network_game.h"
#include "net/network_session.h"
#include "players/land/ownership_jobs.h"
#include "players/offers.h"
#include "players/player_status.h"
#include "rules/technologies/registry.h"
#include "rules/technologies/research.h"
#include "rules/units/values.h"
#include "seams/loading.h"
#include "session/achievements.h"
#include "session/belongings.h"
#include "session/files/alliance_forms.h"
#include "session/files/explosion_sections.h"
#include "session/files/player_stream.h"
#include "session/files/sections.h"
#include "session/game_speed.h"
#include "session/journal/log.h"
#include "session/loading.h"
#include "session/replay.h"
#include "session/setup_rules.h"
#include "session/setup_stream.h"
#include "session/worlds.h"
#include "state/awaited_answers.h"
#include "state/game_parameters.h"
#include "state/map/map_struct.h"
#include "state/snapshot_version.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "units/selection_group.h"
#include "warplan/plan_files.h"

std::atomic<int64_t> StepCounter;
int64_t ActualPauseTime;

// ---- The text ----

static void WriteModComment(FileStruct& file) {
    if (ModList().empty()) return;
    file.Printf("/*********** MODS:\n");
    // A mod whose name contains the end of a comment is left out, as the rest of the list would
    // otherwise be read as part of the save.
    for (const auto& mod : ModList())
        if (IsModActive(mod.get()) && mod->Name.find("*/") == std::string::npos) file.Printf("%s\n", mod->Name.c_str());
    file.Printf("************/\n\n");
}

void WriteWorldText(const char* path) {
    const AnsweredReserveScope answered(*GetCurrentWorld());
    const WorldState& world = *GetCurrentWorld();
    const MapStruct& map = *CurrentMap;
    // The regions go into a file of their own beside the save: for a path of game.txt that is
    // game.txt.remap.txt. A map without regions passes null instead.
    const std::string remapPath = std::string(path) + ".remap.txt";
    FileStruct file;
    file.Open(path, "wt", true);
    WriteModComment(file);
    file.Printf("Time %lld %lld\n", static_cast<long long>(world.tick), static_cast<long long>(StepCounter));
    map.WriteMapSection(file, map.Regions.empty() ? nullptr : remapPath.c_str());
    WriteUnitSections(file);
    WriteExplosionSections(file);
    WriteBeamSection(file);
    map.WriteHighlights(file);
    WriteStrategicPlans(file, true);
    file.Printf("PlayerRace %d\n", LocalPlayer);
    file.Printf("Difficulty %d\n", map.Difficulty.Value);
    WriteOffersSection(file);
    file.Printf("ActualPauseTime %lld\n", static_cast<long long>(ActualPauseTime));
    file.Printf("EndGameCountdown %lld\n", static_cast<long long>(world.EndGameCountdown));
    WriteSelectionGroups(file);
    WriteAchievementSection(file);
    WriteBelongingsText(file);
    file.Close();
}

// ---- The snapshot ----

namespace {

// Reads and writes it in one order. Blocks have a writer and a reader of their own.
class Snapshot {
  public:
    explicit Snapshot(BitExchange form) : form(form) {}

    // The order is the format, and some steps also lean on earlier ones. Players settles
    // LocalPlayer, which Clocks uses, and Regions comes last. The result is false when the stream
    // ran out or a block's reader refused its data.
    bool Exchange() {
        Alliances();
        Players();
        Block(WriteResearchState, ReadResearchState);
        Block(WriteMissileMarks, ReadMissileMarks);
        Clocks();
        Block(WriteUnitListsStream, ReadUnitListsStream);
        Block(WriteExplosionsToBitStream, ReadExplosionsFromBitStream);
        form(world.EndGameCountdown);
        form(map.GlobalPollution);
        // For an older snapshot without this part, the map's present list stays.
        if (form.Writing() || !AbsentSnapshotFields[SnapshotBannedTechnologies]) BannedTechnologies();
        Cities();
        Dial();
        form.Bit(world.gameOver);
        Block(WriteSelectionGroupsBits, ReadSelectionGroupsBits);
        Regions();
        return !Damaged();
    }

  private:
    bool Damaged() const { return refused || form.Failed(); }

    template <class Write, class Read>
    void Block(Write write, Read read) {
        // Once anything has failed, no further block is read, so a refusal isn't overwritten by a
        // later success. Readers that return nothing can only report trouble through the stream's
        // own state.
        if (form.Writing())
            write(form.Stream());
        else if (Damaged())
            return;
        else if constexpr (std::is_void_v<decltype(read(form.Stream()))>)
            read(form.Stream());
        else
            refused = !read(form.Stream());
    }

    void Alliances() {
        auto count = static_cast<uint16_t>(world.alliances.size());
        form(count);
        // The reader replaces the old alliances with new ones, as many as were sent, and then
        // fills them in the same loop that the writer uses.
        if (!form.Writing()) world.alliances.assign(count, {});
        for (Alliance& alliance : world.alliances)
            Block([&](BitStream& stream) { WriteAllianceStream(alliance, stream); },
                  [&](BitStream& stream) { ReadAllianceStream(alliance, stream); });
    }

    void Players() {
        for (Player& player : std::span(PlayerTable).first(PlayerCount))
            Block([&](BitStream& stream) { WritePlayerStream(player, stream); },
                  [&](BitStream& stream) { ReadPlayerStream(player, stream); });
        if (!form.Writing()) FindLocalPlayer();
    }

    static void FindLocalPlayer() {
        // The last match wins, so the list of connected peers, searched last, counts for more than
        // those who left or lag.
        if (IsNetworkGame())
            for (const PeerList* peers : {&Session.laggingPeers, &Session.leftPeers, &Session.connectedPeers})
                if (auto own = std::ranges::find(*peers, GetOwnPeerId(), &NetPeer::peerId); own != peers->end())
                    LocalPlayer = own->slot;
        // Without a valid slot nobody is played locally, which is -1. Otherwise that side is taken
        // from the computer, even if the snapshot had it as a computer player.
        if (LocalPlayer < 0 || LocalPlayer >= PlayerCount)
            LocalPlayer = -1;
        else
            PlayerTable[LocalPlayer].AI = false;
    }

    void Clocks() {
        form(world.tick);
        form(world.peaceTimer);
        form(world.noNukesTimer);
        if (form.Writing()) return;
        // The ticks that came with the local player's own units are replaced by the current one.
        // This needs both world.tick from above and the LocalPlayer that Players has found.
        if (LocalPlayer >= 0)
            for (UnitTypeCountNode& stock : world.players[LocalPlayer].AvailableUnits) stock.tick = world.tick;
        ResearchDefconLevels(world);
        RecomputeProjectedValues(-1);
    }

    void BannedTechnologies() {
        std::vector<Technology*>& banned = map.BannedTechnologies;
        auto count = static_cast<uint16_t>(banned.size());
        form(count);
        // Changes nothing for a writer. A reader gets room for the entries, and the loop then
        // turns each number into a technology.
        banned.resize(count);
        for (Technology*& technology : banned) {
            uint16_t uid = technology ? technology->uid : 0;
            form(uid);
            technology = FindTechnologyByUID(uid, false);
        }
        // Entries unknown here are removed only after the loop, so that all the numbers sent have
        // been read.
        std::erase(banned, nullptr);
    }

    void Cities() {
        Block([&](BitStream& stream) { map.WriteCityChanges(stream); },
              [&](BitStream& stream) {
                  // The lights are put back first, since what is read next goes on top of that
                  // state.
                  RestoreLights(map);
                  map.ReadSnapshotState(stream);
              });
    }

    void Dial() {
        SpeedDial& dial = GetSpeedDial();
        for (int player = 0; player < PlayerCount; player++)
            for (auto* values : {&dial.speeds, &dial.savedSpeeds, &dial.budgets}) {
                // Each player has a speed, a saved speed and a budget, one after the other. The
                // speeds are held between 0 and SpeedDial::Steps, because they come from the
                // stream; the budget is taken as it is.
                int32_t value = (*values)[player];
                form(value);
                (*values)[player] = values == &dial.budgets ? value : std::clamp(value, 0, SpeedDial::Steps);
            }
    }

    void Regions() {
        Block([&](BitStream& stream) { WriteRegionOwners(stream, map.Regions); },
              [&](BitStream& stream) {
                  // Ownership is worked out again only from owners that were read successfully.
                  if (ReadRegionOwners(stream, map.Regions)) RebuildOwnershipFromRegions(true);
              });
    }

    BitExchange form;
    // Bound when the Snapshot is made, so the world and map to be filled must already be the
    // current ones.
    WorldState& world = *GetCurrentWorld();
    MapStruct& map = *CurrentMap;
    bool refused = false;
};

// In a network game a side that a person leads takes part while that person is there. The set-up that a newcomer got
// still counts those who have surrendered since the start.
void MarkPresentPlayers() {
    // Computer players who haven't surrendered keep their state. All others are switched off
    // first, and the loop below switches on those with a connected peer, including one who has
    // surrendered.
    for (Player& player : std::span(PlayerTable).first(PlayerCount))
        if (!player.AI || player.SurrenderTick != -1) player.Active = false;
    for (const NetPeer& peer : Session.connectedPeers)
        if (peer.slot >= 0 && peer.slot < PlayerCount) PlayerTable[peer.slot].Active = true;
}

}  // namespace

void WriteGameSnapshot(BitStream& stream) {
    const AnsweredReserveScope answered(*GetCurrentWorld());
    Snapshot(BitExchange::Writer(stream)).Exchange();
    // These two stand outside Snapshot, so ReadGameSnapshot has to take them in the same order
    // after it.
    WriteOwnershipJobState(stream);
    WriteBelongings(stream);
}

bool ReadGameSnapshot(BitStream& stream) {
    // Nothing is rolled back on failure: the world keeps what had been read up to then, and the
    // caller must not go on with it.
    if (!Snapshot(BitExchange::Reader(stream)).Exchange()) return false;
    if (std::optional<OwnershipMapJob> job = ReadOwnershipJobState(stream)) SetPendingOwnershipJob(*job);
    if (!ReadBelongings(stream)) return false;
    if (IsNetworkGame()) MarkPresentPlayers();
    // Comes after the units have been read, as the hash is built from the world they are in.
    RebuildUnitHash(*GetCurrentWorld());
    return true;
}

void ResetWorldToEmpty() {
    CloseWorlds();
    CreateReferenceWorld();
    BuildEventCodeTree();
    ResetSpeedDial();
    Happened.worldsOpened();
    ClearMissileBans();
    // A game that is itself a replay isn't recorded again.
    if (!Session.replayPlayer) StartReplayRecording();
}

void ResetWorldToSetup(GameParameters& setup) {
    ResetWorldToEmpty();
    // Works on the new map, so the reset has to come first. The bans are taken into the map before
    // ApplyBans acts on it.
    ApplySetupOptions(setup, *CurrentMap);
    ApplyStartingRelations(setup);
    GiveStartingForces(setup);
    TakeBansFromSetup(setup, *CurrentMap);
    ApplyBans(*CurrentMap);
}
