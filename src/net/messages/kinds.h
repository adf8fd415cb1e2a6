#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "state/tick_key.h"

class BitStream;
struct SightChange;
struct Unit;

enum GameMessageId : uint8_t {
    ID_PING = 0,
    ID_PONG = 3,
    ID_GAME_INFO_REQUEST = 135,
    ID_GAME_INFO = 136,
    ID_PLAYER_READY = 137,
    ID_ROOM_CHANGE_REQUEST = 138,
    ID_ASSIGN_PLAYER_SLOT = 139,
    ID_START_GAME = 140,
    ID_CLIENT_STARTED = 141,
    ID_PLAYER_PAUSED = 142,
    ID_PLAYER_RESUMED = 143,
    ID_PLAYER_GAME_SPEED = 144,
    ID_CREATE_UNIT = 145,
    ID_UNIT_DESTROY = 146,
    ID_UNIT_SET_PATH = 147,
    ID_UNIT_SET_ORDER = 148,
    ID_UNIT_SET_PATH_AND_ORDER = 149,
    ID_UNIT_LEAVE_HOST = 150,
    ID_UNIT_ENTER_HOST = 151,
    ID_UNIT_VISIBILITY = 152,
    ID_UNIT_UPDATE_DELAYS = 153,
    ID_UNIT_UPDATE_LAST_ATTACKED = 154,
    ID_UNIT_FIRE = 155,
    ID_EXPLOSION_RESULT = 157,
    ID_EVENT_NOTIFY = 158,
    ID_EVENT_NOTIFY_TYPE = 159,
    ID_EVENT_NOTIFY_CITY = 160,
    ID_EVENT_NOTIFY_TECH = 161,
    ID_TICK_HEARTBEAT = 162,
    ID_PAUSE_REQUEST = 163,
    ID_PAUSE_REPLY = 164,
    ID_PAUSE_CONFIRM = 165,
    ID_ROLLBACK = 166,
    ID_CONSTRUCTION_QUEUE = 167,
    ID_RESERVE_CHANGE = 168,
    ID_SET_AP_SPLIT = 169,
    ID_ESPIONAGE_SETTINGS = 170,
    ID_CREATE_UNIT_GROUP = 171,
    ID_UNIT_SET_WEAPON_CONFIG = 172,
    ID_RESEARCH_UPDATE = 173,
    ID_UNIT_REFILL_STORAGE = 174,
    ID_UNIT_DEPLOY = 175,
    ID_UNIT_PATROL_ENABLED_STATE = 176,
    ID_UNIT_REFILL = 177,
    ID_BEAM_START = 178,
    ID_TAKE_RESERVE_UNIT = 180,
    ID_CLIENT_DISCONNECTED = 181,
    ID_SAVE_REPLAY = 182,
    ID_UNIT_CHANGE_HOST = 183,
    ID_PEER_LAGGING = 184,
    ID_MAP_CELL_AREA = 185,
    ID_CHAT = 186,
    ID_RELATION_CHANGE = 187,
    ID_ALLIANCE_UPDATE = 188,
    ID_VOTE_START = 189,
    ID_VOTE_CAST = 190,
    ID_VOTE_END = 191,
    ID_FULL_SYNC_REQUEST = 192,
    ID_FULL_SYNC = 193,
    ID_START_END_COUNTDOWN = 194,
    ID_EVENT_FILTER = 195,
    ID_EVENT_AUTOPAUSE = 196,
    ID_ROOM_CHOOSE_MAP_SIDE = 197,
    ID_UNIT_SET_AUTO_STATE = 198,
    ID_ROOM_SIDE_SETUP = 199,
    ID_UNIT_SET_KNOWN_POSITION = 200,
    ID_RECONNECT_REQUEST = 201,
    ID_RECONNECT_ACCEPTED = 202,
    ID_RECONNECT_REQUEST_DECLINED = 203,
    ID_RECONNECT_FULL_SYNC = 204,
    ID_AI_SET_DISABLED_WEAPONS = 205,
    ID_UNIT_UPDATE_STATE = 206,
    ID_RATING_RESULT = 207,
    ID_RATING_FLAGS = 208,
    ID_INTELLIGENCE_UPDATE = 209,
    ID_AI_SET_ATTACKERS = 210,
    ID_LEAVE_SLOT = 211,
    ID_PLAYER_RATING = 212,
    ID_BEAM_RESULT = 213,
    ID_UNIT_SET_PATROL_POINTS = 214,
    ID_CONSTRUCTION_REMOVE = 215,
    ID_CONSTRUCTION_REQUEST = 216,
    ID_CONSTRUCTION_MOVE = 217,
    ID_PLAYER_DISTRIBUTION = 218,
    ID_AI_SET_FORCE_SETTING = 219,
    ID_AI_SET_LIMITED_ATTACK = 220,
    ID_IN_RANGE_CHANGE = 221,
    ID_SWITCH_MISSILE = 222,
    ID_SIDE_CHANGE = 223,  // never sent: what a message without a tick leaves in the queue
    ID_BLOCKER_CHANGE = 224,
    ID_REPORT_MAXIMUM = 225,
    ID_SCRIPT_STATE = 226,
    ID_SCRIPT_ACTION = 227,
    ID_SET_SESSION_WORD = 228,
    ID_SCRIPT_SUSPEND = 229,
    ID_MAP_REGION_UPDATE = 230,
    ID_PLAYER_SURRENDER = 231,
    ID_DESTROY_RETIRED_UNITS = 232,
    ID_SCRIPT_SET_VARIABLE = 233,
    ID_SCRIPT_VARIABLE_REFS = 234,
    ID_SCRIPT_ADD_VARIABLES = 235,
    ID_UNIT_CHANGE_OCCUPIED_SINCE = 236,
    ID_UNIT_CHANGE_TYPE = 237,
    ID_CONSTRUCTION_APPEND = 238,
    ID_SELECTION_GROUP = 239,
    ID_PAYMENT = 240,
    ID_OFFER = 241,
    ID_SET_AGREEMENT = 242,
    ID_VOTE_RESOLUTION = 243,
    ID_SET_TARGET_DEFCON = 244,
    ID_ROOM_CHOOSE_PORTRAIT = 245,
    ID_UNIT_SET_NAME = 246,
    ID_UNIT_UPDATE_HEALTH = 247,
    ID_OWNERSHIP_MAP_READY = 248,
    ID_MAP_REBUILD = 249,
    ID_SCRIPT_FLAGS = 250,
    ID_UNIT_MISSILE_SETTING = 251,
    ID_AI_SET_BLOCKED_ATTACK = 252,
    ID_SET_DEFAULT_MISSILE = 253,
    ID_MISC_UPDATE = 254,
};

enum MessageFlag : uint8_t {
    // While one waits, the head world isn't rebuilt, and a pause comes after it.
    BlockingMessage = 1,
    // Only whoever decides sends it: from a client it is refused.
    AuthorityMessage = 2,
    // Anybody in the session may send it, those who only watch too: it counts for its sender, whomever it names.
    MemberMessage = 4,
};

// Where a message came from: another player's process, or this one.
struct MessageSender {
    uint64_t peerId = 0;
    int32_t slot = -1;  // the player that the process controls
    bool remote = false;
};

// A message that waits for its turn.
struct HeardMessage {
    virtual ~HeardMessage() = default;
    virtual void Apply() = 0;  // changes the current world
    Unit* unit = nullptr;      // in whose step it is due, if it has one
};

// One kind of message. What a kind doesn't have stays null.
struct MessageKind {
    GameMessageId id;
    const char* name;
    uint8_t flags = 0;
    // Makes the record out of what follows the time stamp, with units of the current world; null when it can't be used.
    // Kinds without it never enter the queue.
    std::unique_ptr<HeardMessage> (*hear)(BitStream& stream, TickKey stamp) = nullptr;
    // In its place, for changes of sight: thousands wait at once, each in a few bytes. Gives the unit, null when the
    // message is void.
    Unit* (*decodeSight)(SightChange& change, BitStream& stream) = nullptr;
    void (*applySight)(Unit& unit, const SightChange& change) = nullptr;
    // Where the game is decided: answers a request. The current world is the head world. Without it a received message
    // is queued.
    void (*onHost)(BitStream& stream, const MessageSender& sender) = nullptr;
    // Everywhere else, in place of the queue.
    void (*onClient)(BitStream& stream, const MessageSender& sender) = nullptr;
    // For requests of other players: in whose name the message speaks. The host refuses what doesn't come from that
    // player.
    int (*speaker)(BitStream& stream) = nullptr;
    // Where it speaks in nobody's name: the record itself says what a player may have of it. Without it all is refused.
    bool limited = false;
};
constexpr int UnknownSpeaker = -1;  // the message is void, and left to its handler
constexpr int NoSpeaker = -2;       // the kind speaks in nobody's name

// Null for numbers that aren't in use.
const MessageKind* FindMessageKind(int id);

// The families, each in a file of its own.
using MessageFamily = std::span<const MessageKind>;
// What is said where players meet makes sense without a game too.
void AddRoomMessages(MessageFamily family);
bool IsMessageOfRoom(int id);
extern const MessageFamily PauseMessages, HeartbeatMessages, ChatMessages, ReconnectMessages, RejoinMessages,
    DepartureMessages, RatingMessages, UnitOrderMessages, UnitCreationMessages, UnitSupplyMessages, UnitSettingMessages,
    UnitStateMessages, ExplosionMessages, ScriptMessages, AISettingMessages, MapMessages, ConstructionMessages,
    ReserveMessages, PlayerSettingMessages, DiplomacyMessages, VoteMessages, EventMessages, SightMessages,
    SiegeMessages;

// ---- For the families ----

// A message under way: its number, then the time stamp, if not another one that of the current world.
void StartMessage(BitStream& stream, GameMessageId id);
void StartMessage(BitStream& stream, GameMessageId id, TickKey stamp);
// A request goes to whoever decides, which may be this process; anything else has happened and goes to all.
void DeliverMessage(BitStream& stream, bool request);
void AnswerLater(const BitStream& stream, const MessageSender& sender);  // in the next frame, or the one after
// No honest program sends what is refused. Who does so thousands of times in a moment has to leave.
void NoteRefusal(GameMessageId id, const MessageSender& sender);
// A unit that a message names; without it the message is void.
Unit* FindMessageUnit(uint32_t uid, int id);

constexpr size_t StampBit = 8, PayloadBit = StampBit + 64;
