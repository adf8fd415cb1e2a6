#include "session/messages/game_info.h"

#include <algorithm>
#include <utility>

#include "core/files/crc32.h"
#include "core/files/data_checksums.h"
#include "core/files/file.h"
#include "core/memory/bit_stream.h"
#include "core/text/text.h"
#include "net/message_delivery.h"
#include "net/message_queue.h"
#include "net/messages/peer_forms.h"
#include "net/network_session.h"
#include "players/land/ownership_jobs.h"
#include "players/player_names.h"
#include "seams/loading.h"
#include "session/files/map_checksum.h"
#include "session/game_modes.h"
#include "session/loading.h"
#include "state/game_parameters.h"
#include "state/map/map_struct.h"
#include "state/player_kind.h"
#include "state/world_events.h"
#include "state/world_state.h"

namespace {

// What follows the set-up.
struct RoomRecord {
    std::array<int32_t, DataChecksumCount> localChecksums{}, loadedChecksums{};
    int32_t playerCount = 0;
    bool ratedGame = false, ratingResultsSent = false;
    PeerList connected, left;
};

bool ExchangeRoom(BitExchange& form, RoomRecord& room) {
    for (int i = 0; i < DataChecksumCount; i++) {
        form(room.localChecksums[i]);
        form(room.loadedChecksums[i]);
    }
    form(room.playerCount);
    form.Bit(room.ratedGame);
    form.Bit(room.ratingResultsSent);
    bool sound = room.playerCount >= 0 && room.playerCount <= MaxPlayers;
    constexpr size_t LeastPeerBits = 289;
    for (PeerList* peers : {&room.connected, &room.left})
        form.List(
            *peers, [&](BitExchange& form, NetPeer& peer) { sound &= ExchangePeer(form, peer); }, LeastPeerBits);
    auto accounts = static_cast<int32_t>(room.connected.size() + room.left.size());
    form(accounts);
    for (PeerList* peers : {&room.connected, &room.left})
        for (NetPeer& peer : *peers) {
            if (accounts > 0) form(peer.accountId);
            peer.accountId = peer.accountId.empty() ? "none" : std::string(CutText(peer.accountId, LongestPeerText));
        }
    return sound && !form.Failed();
}

RegionList CopyOwners(const RegionList& regions) {
    RegionList copies;
    for (const auto& region : regions) {
        Region& copy = *copies.emplace_back(std::make_unique<Region>());
        copy.Index = region->Index;
        copy.Owner = region->Owner;
        copy.OriginalOwner = region->OriginalOwner;
    }
    return copies;
}

// A set-up without regions of its own tells those of the map.
void WriteSetup(BitStream& stream, GameParameters& setup, bool withSideLists) {
    if (!CurrentMap || CurrentMap->Regions.empty() || !setup.Regions.empty()) return setup.Write(stream, withSideLists);
    setup.Regions = CopyOwners(CurrentMap->Regions);
    NamePairList own = std::exchange(setup.RemapEntries, CurrentMap->RegionRenames);
    setup.Write(stream, withSideLists);
    setup.Regions.clear();
    setup.RemapEntries = std::move(own);
}

// The map brings its own regions, which then get the owners that the host chose.
bool LoadMapOfSetup(GameParameters& setup) {
    RegionList chosen = std::exchange(setup.Regions, {});
    NamePairList renames = std::exchange(setup.RemapEntries, {});
    setup.SaveDistributionSnapshot();
    if (!LoadGameWorld(setup, {.fromSetup = true, .referenceWorldOnly = true})) return false;
    setup.RestoreDistributionSnapshot();
    for (size_t i = 0; i < std::min(chosen.size(), setup.Regions.size()); i++) {
        setup.Regions[i]->Owner = chosen[i]->Owner;
        setup.Regions[i]->OriginalOwner = chosen[i]->OriginalOwner;
    }
    setup.RemapEntries = std::move(renames);
    return true;
}

void TakeSides(GameParameters& setup, int playerCount) {
    for (int i = 0; i < playerCount; i++) {
        Player& player = PlayerTable[i];
        player.Active = setup.SidesInGame.Has(i);
        player.AI = setup.ComputerSides.Has(i);
        player.SecondName.clear();
        ResolveDisplayName(player, setup.RemapEntries);
        UpdateDisplayName(player);
        player.ColorRemap = setup.SideColourSlots[i] < MaxPlayers ? setup.SideColourSlots[i] : i;
        player.CurrentColor = PlayerTable[player.ColorRemap].Color;
        player.LabelColorClass = 0;
        if (setup.SidePortraits[i]) player.Portrait = setup.SidePortraits[i];
    }
    if (LocalPlayer != -1 && !PlayerTable[LocalPlayer].Active) LocalPlayer = -1;
    setup.SelectedSide = -1;
    setup.SetTechLevel(setup.TechLevel);
}

void TakePeers(RoomRecord& room) {
    Session.connectedPeers = std::move(room.connected);
    Session.leftPeers = std::move(room.left);
    std::erase_if(Session.leftPeers, [](const NetPeer& peer) { return peer.peerId == GetOwnPeerId(); });
    for (const NetPeer& peer : Session.connectedPeers) {
        if (peer.peerId == GetOwnPeerId()) LocalPlayer = peer.slot;
        if (peer.KnownSlot() == -1) continue;
        PlayerTable[peer.KnownSlot()].SecondName = peer.name;
        UpdateDisplayName(PlayerTable[peer.KnownSlot()]);
    }
}

}  // namespace

static int32_t ComputeRuleFilesChecksum() {
    uint32_t checksum = Crc32Start;
    for (const char* file :
         {"ProductionEfficiency.txt", "TechLevels.txt", "espionage.txt", "speed.txt", "Limits.txt"}) {
        std::vector<uint8_t> bytes;
        ReadWholeFile(file, bytes);
        UpdateCrc32(bytes.data(), bytes.size(), checksum);
    }
    return static_cast<int32_t>(~checksum);
}

void ComputeDataChecksums() {
    uint32_t mapChecksum = 0;
    ComputeMapChecksum(GetSessionSetup().MapPath.c_str(), mapChecksum);
    std::ranges::copy(LoadedChecksums, Session.loadedChecksums.begin());
    Session.localChecksums = Session.loadedChecksums;
    // A map may bring a mod of its own: lobbies are compared by the data as they are without any map.
    if (Session.gameMode >= 0 && Session.gameMode < NoModeNumber) {
        auto& ofMode = Session.modeChecksums[Session.gameMode];
        if (!CurrentMap || ofMode == decltype(Session.localChecksums){}) {
            ofMode = Session.loadedChecksums;
            Session.modeRuleChecksums[Session.gameMode] = ComputeRuleFilesChecksum();
        }
        Session.localChecksums = ofMode;
    }
    Session.localChecksums[MapChecksum] = Session.loadedChecksums[MapChecksum] = static_cast<int32_t>(mapChecksum);
}

void TakeSideMasksFromPlayers(GameParameters& setup) {
    setup.SidesInGame = GetActivePlayerMask();
    setup.ComputerSides = PlayersWhere(IsComputerPlayer);
}

void WriteGameInfo(BitStream& stream, bool computeMasks, bool withSideLists) {
    GameParameters& setup = GetSessionSetup();
    ComputeDataChecksums();
    if (computeMasks) TakeSideMasksFromPlayers(setup);
    stream.WriteByte(ID_GAME_INFO);
    stream.WriteUInt32(static_cast<uint32_t>(Session.gameMode));
    WriteSetup(stream, setup, withSideLists);

    RoomRecord room{Session.localChecksums,    Session.loadedChecksums, PlayerCount,      Session.RatedGame,
                    Session.RatingResultsSent, Session.connectedPeers,  Session.leftPeers};
    for (PeerList* peers : {&room.connected, &room.left})
        std::erase_if(*peers, [](const NetPeer& peer) { return !IsValidPeerId(peer.peerId); });
    BitExchange form = BitExchange::Writer(stream);
    ExchangeRoom(form, room);
    Happened.roomChanged();
    WriteOwnershipJobState(stream);
}

bool ReadGameInfo(BitStream& stream) {
    GameParameters& setup = GetSessionSetup();
    uint8_t id = 0;
    int32_t mode = 0;
    if (!stream.ReadByte(id) || !stream.ReadInt32(mode) || mode < 0 || mode >= NoModeNumber) return false;
    if (mode != Session.gameMode) {
        CloseGame();
        setup.ResetToDefaults();  // its lists point into the data that go
        SelectGameMode(GameModeTextOfNumber(mode), true, true);
    }
    RoomRecord room;
    BitExchange form = BitExchange::Reader(stream);
    if (!setup.Read(stream) || !ExchangeRoom(form, room)) return false;
    std::optional<OwnershipMapJob> job = ReadOwnershipJobState(stream);

    if (CurrentMap && !EqualNoCase(CurrentMap->MapPath, setup.MapPath)) CloseGame();
    ComputeDataChecksums();
    Session.checksumMismatch = room.localChecksums != Session.localChecksums;
    setup.ResolveDisabledMissiles();
    if (!CurrentMap && !LoadMapOfSetup(setup)) return false;
    ComputeDataChecksums();
    Session.checksumMismatch |= room.loadedChecksums != Session.loadedChecksums;

    TakeSides(setup, room.playerCount);
    Session.RatedGame = room.ratedGame;
    Session.RatingResultsSent = room.ratingResultsSent;
    TakePeers(room);
    setup.SelectedSide = LocalPlayer;
    if (LocalPlayer != -1) setup.LoadSideIntoWorking(LocalPlayer);
    if (!setup.Regions.empty()) CurrentMap->BuildPlayerBorderSets(setup.Regions);
    setup.OwnershipMapJob = job ? MakeDeep<OwnershipMapJob>(*job) : nullptr;
    Session.repaintRequested = true;
    return true;
}

static void ExchangeCities(BitExchange form, std::vector<CityInGame>& cities) {
    constexpr size_t Bits = 96;
    form.List(
        cities,
        [](BitExchange& form, CityInGame& city) {
            form(city.mapX);
            form(city.mapY);
            form(city.people);
        },
        Bits);
}

void WriteCitiesOfGame(BitStream& stream) {
    std::vector<CityInGame> cities;
    for (const auto& city : CurrentMap->Cities)
        cities.push_back({city->Position.mapX, city->Position.mapY, city->OriginalPopulation});
    ExchangeCities(BitExchange::Writer(stream), cities);
}

void ReadCitiesOfGame(BitStream& stream) {
    std::vector<CityInGame> cities;
    if (stream.BitsLeft() >= 32) ExchangeCities(BitExchange::Reader(stream), cities);
    if (stream.Exhausted()) cities.clear();
    GetSessionSetup().Cities = std::move(cities);
}

void SendGameInfoToAll(bool withSideLists) {
    BitStream stream;
    WriteGameInfo(stream, true, withSideLists);
    BroadcastMessage(stream);
}

void SendGameInfoWithSlot(uint64_t peerId, int slot) {
    BitStream stream;
    WriteGameInfo(stream, false, true);
    stream.WriteUInt32(static_cast<uint32_t>(slot));
    WriteCitiesOfGame(stream);
    SendToPeer(peerId, stream);
}
