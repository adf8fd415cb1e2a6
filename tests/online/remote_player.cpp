#include "remote_player.h"

#include <map>
#include <random>

#include "build_folders.h"
#include "cable.h"
#include "core/clock.h"
#include "core/files/settings.h"
#include "core/memory/bit_stream.h"
#include "core/text/text_format.h"
#include "menus/save_games.h"
#include "net/message_delivery.h"
#include "net/message_queue.h"
#include "net/messages/chat.h"
#include "net/messages/construction.h"
#include "net/messages/departure.h"
#include "net/messages/diplomacy.h"
#include "net/messages/events.h"
#include "net/messages/kinds.h"
#include "net/messages/pause.h"
#include "net/messages/player_settings.h"
#include "net/messages/ratings.h"
#include "net/messages/reconnect.h"
#include "net/messages/unit_creation.h"
#include "net/messages/unit_settings.h"
#include "net/network_session.h"
#include "online/game_room.h"
#include "online/hosted_game.h"
#include "online/lobby_data.h"
#include "online/lobby_layer.h"
#include "online/lobby_list.h"
#include "online/multiplayer.h"
#include "online/online_service.h"
#include "online/player_rating.h"
#include "online/reconnect_file.h"
#include "online/rejoining.h"
#include "online/room_messages.h"
#include "online/tournament.h"
#include "online/tournament_games.h"
#include "online/tournament_state.h"
#include "online/user_management.h"
#include "players/offers.h"
#include "players/surrender.h"
#include "rules/construction_items.h"
#include "rules/technologies/research.h"
#include "rules/units/unit_type.h"
#include "seams/turns.h"
#include "seams/units.h"
#include "session/game_end.h"
#include "session/game_modes.h"
#include "session/game_speed.h"
#include "session/network_frame.h"
#include "session/view/game_loop.h"
#include "start_up_steps.h"
#include "state/game_parameters.h"
#include "state/map/city.h"
#include "state/map/map_struct.h"
#include "state/units/unit.h"
#include "state/units/unit_ids.h"
#include "state/world_state.h"
#include "ui/message_popup.h"
#include "ui/modal_loop.h"
#include "units/orders/new_orders.h"
#include "units/unit_life.h"
#include "units/unit_placing.h"
#include "warplan/strategic_plan.h"
#include "warplan/view/plan_editing.h"

namespace {

using Words = std::istringstream&;
std::optional<GameScreen> Screen;
std::optional<Cable> CableToHost;

template <class Value = int>
Value Next(Words words) {
    Value value{};
    words >> value;
    return value;
}

std::string EnterGame(bool entered) {
    GameEndState = entered ? GameInProgress : NoGame;
    if (entered) Screen.emplace();
    return entered ? "playing" : "failed";
}

LobbyEntry FindLobby() {
    std::vector<LobbyEntry> found;
    Eventually([&] { return !(found = CollectLobbyEntries(SearchLanLobbies()).entries).empty(); });
    return found.at(0);
}

std::string Host(Words) {
    HostMultiplayerGame(ConquestMode);
    GetSessionSetup().MapPath = "Maps/middle_sea.txt";
    LoadRoomMap();
    ResetRoomSides();
    GetSessionSetup().PauseTime = 600000;  // no pause runs out on a slow machine
    WriteLobbyData(false);
    return "";
}

std::string HostMatch(Words) {
    HostTournamentGame();
    ResetRoomSides();
    GetSessionSetup().PauseTime = 600000;
    WriteLobbyData(true);
    return "";
}

std::string Follow(Words words) {
    OfferAccountsToLan();
    ReadTournamentDescription(Next<std::string>(words));
    return "";
}

std::string Register(Words words) {
    Follow(words);
    RegisterForTournament(*CurrentTournament);
    return "";
}

// How many are in the open room, with a plus once they play.
std::string Room(Words) {
    const LobbyList found = CollectLobbyEntries(SearchLanLobbies());
    if (found.entries.size() != 1) return "";
    const LobbyEntry& room = found.entries[0];
    return std::to_string(room.NumPlayers) + (room.Status == LobbyInGame ? "+" : "");
}

// Whose accounts tell of a first match, as far as this program has heard.
int CountWitnesses() {
    int count = 0;
    for (const RankedAccount& account : GetOnlineRanking(TournamentStatistic))
        count += GetOnlineUserData(account.id, TournamentStateKey).value_or("").find("_1=") != std::string::npos;
    return count;
}

// Who has registered, as their own programs tell it, with a minus for those who have lost and a
// star for the champion.
std::string Bracket(Words) {
    GetOnlineRanking(TournamentStatistic, true);
    RefreshTournament(*CurrentTournament, true);
    std::string text;
    for (int i = 0; i < CurrentTournament->Players(); i++) {
        const std::string& name = CurrentTournament->slots[i].displayName;
        if (name.empty()) continue;
        const char* mark = LostNewestMatch(*CurrentTournament, i)            ? "-"
                           : FindTournamentChampion(*CurrentTournament) == i ? "*"
                                                                             : "";
        text += (text.empty() ? "" : " ") + name + mark;
    }
    return text;
}

std::string Rejoin(Words) {
    Screen.reset();
    return EnterGame(RejoinGame(true) == RejoinResult::Rejoined);
}

// By the menu's button, which tells why when it can't be.
std::string Continue(Words) {
    Screen.reset();
    ReconnectToGame();
    return MessagePopupState.text;
}

// In the room, until it closes; gives what the player is told then.
std::string Stay(Words) {
    RunGameRoom(GetSessionSetup());
    return MessagePopupState.text;
}

// From the list of games: as whoever he is in it.
std::string Enter(Words words) {
    WriteReconnectFileForEntry(FindLobby());
    return Rejoin(words);
}

// A player is given up after so many seconds.
std::string BeQuickToGiveUp(Words words) {
    constexpr int TicksOfASecond = 60;
    const int ticks = Next(words) * TicksOfASecond;
    ConnectionTimeout = ticks;
    SpectatorConnectionTimeout = ticks;
    return "";
}

std::string JoinByCable(Words) {
    LobbyEntry lobby = FindLobby();
    lobby.listing = CableToHost.emplace(lobby.listing).listing;
    JoinGameRoom(lobby, "");
    return "";
}

// Who leads the sides, as "0:Anna+ 1:Ben", with a plus for those who are ready and a minus for those who are gone.
std::string Sides(Words) {
    std::string text;
    for (int i = 0; i < PlayerCount; i++) {
        const Player& player = PlayerTable[i];
        const char* mark = !player.Active ? "-" : !Screen && IsSlotReady(i) ? "+" : "";
        if (!player.AI) text += (text.empty() ? "" : " ") + std::to_string(i) + ":" + player.SecondName + mark;
    }
    return text;
}

std::string SpeedOf(Words words) {
    const int side = Next(words);
    return std::to_string((IsPlayerPausing(side) ? TheSpeedDial->savedSpeeds : TheSpeedDial->speeds)[side]);
}

std::string Chat(Words) {
    std::string text;
    for (const ChatLogEntry& entry : Session.chatLog) text = entry.prefix + entry.text + "|" + text;
    return text;
}

std::string DescribeWorld(Words) {
    std::string text = std::to_string(referenceWorld->tick);
    for (const UnitNode& node : referenceWorld->units) {
        const Unit& unit = *node.unit;
        text += FormatText(" %d %d %f %f %f", unit.UID, unit.Owner, unit.Position.mapX, unit.Position.mapY, unit.power);
    }
    for (int i = 0; i < PlayerCount; i++) {
        if (PlayerTable[i].AI) continue;  // the host sees their queues before the messages are due
        double research = 0;
        for (const Technology* technology : Technologies.all) research += GetProgress(*technology, i);
        text += FormatText(" %f", research);
        for (const ConstructionItem& item : referenceWorld->players[i].Construction)
            text += FormatText(" %f", item.remainingCost);
    }
    return text;
}

// One from the reserve at one of the own cities; those that stand already set out for it.
std::string Build(Words words) {
    auto place = Next(words);
    for (const auto& region : CurrentMap->Regions)
        for (const City* city : region->Cities) {
            if (region->Owner != LocalPlayer || place-- > 0) continue;
            for (const UnitNode& node : referenceWorld->units)
                if (node.unit->Owner == LocalPlayer) GiveOrder(*node.unit, InitMoveOrder(city->Position), true);
            const UnitTypeCountList& reserve = referenceWorld->players[LocalPlayer].AvailableUnits;
            const auto stock =
                std::ranges::find(reserve, int32_t(GroundClass), [](auto& node) { return node.type->UnitClass; });
            if (stock == reserve.end()) return "no unit";
            Unit* unit = NewUnit(stock->type, LocalPlayer, nullptr);
            PrepareUnitForPlacement(*unit, nullptr, city->Position.mapX, city->Position.mapY);
            RequestCreate(*unit, nullptr, false);
            FreeUnit(unit);
            return "";
        }
    return "no city";
}

// One unit; the game is to stop when it is there.
std::string OrderAndAwait(Words) {
    constexpr int UnitBuilt = 2112;
    SendEventFilter(LocalPlayer, UnitBuilt, true, false);
    SendEventAutopause(LocalPlayer, false);
    UnitType* type = FindUnitTypeByName("Infantry", true);
    RequestConstruction(LocalPlayer, InitUnitConstructionItem(type, LocalPlayer, true), false, 1);
    return "";
}

int FindNewestOwnUnit() {
    int newest = 0;
    for (const UnitNode& node : referenceWorld->units)
        if (node.unit->Owner == LocalPlayer) newest = std::max(newest, UIDSerial(node.unit->UID));
    return newest;
}

// Every kind of message, cut short and filled with noise, in the name of other players where it names one.
std::string SendRubbish(Words words) {
    std::mt19937 random(Next(words));
    for (int id = 0; id < 256; id++)
        for (int length : {0, 3, 9, 13, 40, 300}) {
            if (id == ID_CLIENT_DISCONNECTED || id == ID_LEAVE_SLOT) continue;  // the sender's own business
            BitStream stream;
            stream.WriteByte(uint8_t(id));
            for (int i = 0; i < length; i++) stream.WriteByte(random() % 2 ? 0 : uint8_t(random() >> random() % 32));
            SendToHost(stream);
        }
    return "";
}

// The side with the higher score wins the rated game.
std::string Rate(Words words) {
    SendRatingUpdates(true);
    PlayerTable[Next(words)].Score += 5000;
    SendRatingUpdates(false);
    return "";
}

// ---- A program that has been changed ----

// What the layer keeps to itself.
template <auto Member>
struct Opened {
    friend std::unique_ptr<LanLobby>& LobbyOf(LobbyLayer& layer) { return layer.*Member; }
};
template struct Opened<&LobbyLayer::m_lobby>;
std::unique_ptr<LanLobby>& LobbyOf(LobbyLayer& layer);

std::string Flood;  // goes out in each frame
int FloodPeriod = 1, FloodFrame = 0;

// As many of the message as a packet holds, once in so many frames.
std::string BeginFlood(Words words) {
    const std::string kind = Next<std::string>(words);
    FloodPeriod = Next(words);
    Flood.clear();
    Unit* city = nullptr;
    for (const auto& one : CurrentMap->Cities)
        if (one->Owner == LocalPlayer) city = one->CityUnit.reference;
    const DiplomaticOffer gift = MakeOffer(LocalPlayer, 0, {{OfferIntelligence, -1}}, {});
    const std::map<std::string, BitStream> messages = {
        {"name", Encode(NameUnit{city, std::string(200, 'x')})},
        {"shares", Encode(DivideOutput{LocalPlayer, {0.3f, 0.3f, 0.3f}})},
        {"offer", Encode(OfferStep{.offer = MakeDeep<DiplomaticOffer>(gift)})},
        {"chat", Encode(ChatLine{GetOwnPeerId(), std::string(500, 'x'), ChatToAll})},
        {"world", Encode(WorldWish{})},
    };
    const BitStream& message = messages.at(kind);
    std::string batch;
    while (batch.size() + message.ByteCount() + 2 <= LargestMemberMessage)
        batch.append({char(message.ByteCount()), char(message.ByteCount() >> 8)})
            .append(reinterpret_cast<const char*>(message.Data()), message.ByteCount());
    Flood = PackPacket(batch, BatchPacket);
    return std::to_string(Flood.size());
}

void SendFlood() {
    if (!Flood.empty() && GetLobbyLayer() && ++FloodFrame % FloodPeriod == 0)
        LobbyOf(*GetLobbyLayer())->Send(Session.hostPeerId, Flood);
}

template <class Action>
std::function<std::string(Words)> Does(Action action) {
    return [action](Words words) { return action(words), std::string(); };
}
template <class Question>
std::function<std::string(Words)> Tells(Question question) {
    return [question](Words) { return std::to_string(question()); };
}

const std::map<std::string, std::function<std::string(Words)>> Commands = {
    {"host", Host},
    {"host_match", HostMatch},
    {"register", Register},
    {"bracket", Bracket},
    {"witnesses", Tells(CountWitnesses)},
    {"hide", Tells([] { return std::system("xdotool search --name 'Global War' windowunmap --sync"); })},
    {"room", Room},
    {"follow", Follow},
    {"status", Does([](Words words) { SetLobbyStatus(LobbyStatus(Next(words))); })},
    {"cut_off", Does([](Words words) { GetLobbyLayer()->ClosePeer(FindPeerOfSlot(Next(words))->peerId); })},
    {"pollute", Does([](Words) { CurrentMap->GlobalPollution = 0.65f; })},
    {"defeat", Does([](Words words) { SurrenderPlayer(Next(words)); })},
    {"nations", Tells(CountActivePlayers)},
    {"speed_of", SpeedOf},
    {"join", Does([](Words) { JoinGameRoom(FindLobby(), ""); })},
    {"join_by_cable", JoinByCable},
    {"cable", Does([](Words words) { CableToHost->state = Next(words) ? Cable::Carries : Cable::Cut; })},
    {"patience", BeQuickToGiveUp},
    {"side", Does([](Words words) { RequestPlayerSlot(Next(words)); })},
    {"colour", Does([](Words words) { RequestMapSide(Next(words), 3); })},
    {"colours", [](Words) { return FormatText("%d %d", PlayerTable[0].ColorRemap, PlayerTable[1].ColorRemap); }},
    {"ready", Does([](Words) { SendPlayerReady(true); })},
    {"say", Does([](Words words) {
         int channel = Next(words), target = Next(words);
         SendChat(channel, target, Next<std::string>(words));
     })},
    {"start", Does([](Words words) { StartHostedGame(Next(words)); })},
    {"enter",
     [](Words) {
         const bool entered = EnterStartedGame();
         if (entered) StartTournamentMatch();
         return EnterGame(entered);
     }},
    {"rejoin", Rejoin},
    {"continue", Continue},
    {"stay", Stay},
    {"watch", Enter},
    {"leave", Does([](Words) {
         Screen.reset();
         SendClientDisconnected();
         LeaveNetworkSession();
         GameEndState = GameConnectionLost;
     })},
    {"save", Tells([] { return WriteSave("SAVES_MP/SAVE1/", "test", true); })},
    {"rehost", [](Words) { return EnterGame(RehostMultiplayerSave("SAVES_MP/SAVE1/")); }},
    {"return", Enter},
    {"dialog", Tells([] {
         int frames = 0;  // that it is open
         RunModalLoop([&](const InputRecord*) { return ++frames < 200; }, [] {});
         return referenceWorld->tick;
     })},
    {"build", Build},
    {"order", OrderAndAwait},
    {"plan", Does([](Words) { OpenNewPlan(), CommitPlanEdit(); })},
    {"plans", Tells([] { return ThePlans.List().size(); })},
    {"ignore_events", Does([](Words) { SendEventAutopause(LocalPlayer, true); })},
    {"speed", Does([](Words words) { RequestGameSpeed(Next(words)); })},
    {"pause", Does([](Words) { RequestPause(false); })},
    {"resume", Does([](Words) { RequestResume(false); })},
    {"surrender", Does([](Words) { RequestLeaveSlot(GetOwnPeerId()); })},
    {"end", Does([](Words) { RequestGameEnd(); })},
    {"rubbish", SendRubbish},
    {"flood", BeginFlood},
    {"rate", Rate},
    {"sides", Sides},
    {"chat", Chat},
    {"own", Tells([] { return LocalPlayer; })},
    {"connected", Tells([] { return IsNetworkGame(); })},
    {"hosting", Tells([] { return IsNetworkGame() && Session.isHost; })},
    {"peers", Tells([] { return Session.connectedPeers.size(); })},
    {"starting", Tells([] { return Session.startReceived; })},
    {"tick", Tells([] { return referenceWorld->tick; })},
    {"newest", Tells(FindNewestOwnUnit)},
    {"over", Tells([] { return referenceWorld->gameOver; })},
    {"still", Tells([] { return IsPlayerPausing(-1) && referenceWorld->tick == Session.AllowedTick; })},
    {"world", DescribeWorld},
    {"rating",
     [](Words) { return FinishPostingRating(), FormatText("%d after %d", GetPlayerRating(), GetGamesPlayed()); }},
};

void RunFrame() {
    SendFlood();
    if (!Screen || GameLoop.exitRequested) return ProcessNetworkFrame();
    Screen->Pass();
    while (!ClaimHeadWorld()) SleepForMilliseconds(1);
}

}  // namespace

TEST(RemotePlayer, DISABLED_DoesWhatItIsTold) {
    if (!getenv("REMOTE_PLAYER_FOLDER")) return;
    SetUserFolder(getenv("REMOTE_PLAYER_FOLDER"));
    SetDataFolder(BuiltDataFolder);
    StartSteps(StartUpSteps().first(StartUpSteps().size() - 1));
    AutoSavePeriod = 0;
    AwaitOnlineLogin();
    for (;; RunFrame()) {
        char text[256];
        pollfd wait{RemotePlayer::CommandDescriptor, POLLIN, 0};
        if (poll(&wait, 1, 2) <= 0) continue;
        ssize_t size = recv(wait.fd, text, sizeof text, 0);
        if (size <= 0) _exit(0);
        std::istringstream words(std::string(text, size_t(size)));
        std::string answer = "=" + Commands.at(Next<std::string>(words))(words);
        send(wait.fd, answer.data(), answer.size(), MSG_NOSIGNAL);
    }
}
