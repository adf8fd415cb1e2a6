/*
 * Carries over the parts of a game's state that a snapshot or a saved text would otherwise lack.
 * One table lists them, and each entry's exchange function serves both directions, as the form it
 * gets either writes or reads. Write and Read walk the table in the same order and skip what the
 * medium has by other means; the text version is the same stream in hexadecimal digits. Nothing in
 * the stream names its parts, so both sides must agree on the table's order and on what is
 * skipped.
 */
#include "session/belongings.h"

#include <charconv>
#include <span>

#include "ai/diplomacy/computer_votes.h"
#include "ai/strategy/loading.h"
#include "core/files/file.h"
#include "core/log.h"
#include "core/memory/bit_stream.h"
#include "core/text/parser.h"
#include "players/economy/economy.h"
#include "players/land/ownership_jobs.h"
#include "players/offers.h"
#include "players/surrender.h"
#include "players/votes.h"
#include "rules/missiles/missile_type.h"
#include "script/script_steps.h"
#include "seams/leaders.h"
#include "session/files/player_block.h"
#include "session/game_speed.h"
#include "session/journal/log.h"
#include "session/reserve_places.h"
#include "state/map/map_struct.h"
#include "units/movement/launch_animation.h"
#include "units/unit_forms.h"
#include "world/scenario_info.h"

namespace {

struct Belonging {
    void (*exchange)(BitExchange& form);
    void (*clear)();  // null: the map may give it, and it goes with the map
    // Who has it already, by other means.
    enum : uint8_t { Nobody, Text, Snapshot } knownTo = Nobody;
};

void ExchangeMap(BitExchange& form) { CurrentMap->ExchangeHistory(form); }
void ExchangePointsLeft(BitExchange& form) { form(CurrentMap->AvailablePointsLeft); }
void ForgetScriptEvents() {
    DiscardDeferredScriptEvents();
    ForgetKnownPopulations();
}
// Without ScenarioInfo not a bit is exchanged. The reader's map must therefore be in place, and
// have one just when the writer's had, or all later parts are read from the wrong bits.
void ExchangeMissions(BitExchange& form) {
    if (CurrentMap->ScenarioInfo) CurrentMap->ScenarioInfo->ExchangeProgress(form);
}

// New ones go to the end: a stream tells how many it holds.
constexpr Belonging Belongings[] = {
    {ExchangeMap, nullptr},
    {ExchangeMissions, nullptr, Belonging::Text},
    {ExchangeQueuedOwnershipJobs, ClearOwnershipJobs},
    {ExchangeOffers, ClearOffers, Belonging::Text},
    {ExchangeVotes, ClearVotes},
    {ExchangeVotingTimers, nullptr, Belonging::Text},
    {ExchangePauseChoices, ClearEventMonitor},
    {ExchangeDisabledMissiles, nullptr, Belonging::Text},
    {ExchangeKnownPopulations, ForgetScriptEvents},
    {ExchangeWishesForPlaces, nullptr},
    {ExchangeOutputShares, nullptr},
    {ExchangeRestOfUnits, nullptr, Belonging::Text},
    {ExchangeReferencePopulations, nullptr, Belonging::Text},
    {ExchangeLaunchAnimations, nullptr, Belonging::Text},
    {ExchangeWarStats, nullptr, Belonging::Text},
    {ExchangeLessons, nullptr, Belonging::Text},
    {ExchangeChosenSpeeds, nullptr, Belonging::Snapshot},
    {ExchangeReservePlaces, ForgetReservePlaces, Belonging::Snapshot},
    {ExchangePointsLeft, nullptr, Belonging::Snapshot},
    {ExchangePlacesSeen, nullptr, Belonging::Text},
    {ExchangeMemoriesOfUnits, nullptr, Belonging::Text},
};

// What is known to nobody goes into both streams. Changing this mark for an existing entry shifts
// everything behind it in streams already stored.
bool IsMissingIn(const Belonging& belonging, bool text) {
    return belonging.knownTo != (text ? Belonging::Text : Belonging::Snapshot);
}

void Write(BitStream& stream, bool asText) {
    BitExchange form = BitExchange::Writer(stream);
    // Counts the whole table, also the entries skipped below, and must fit into a byte.
    stream.WriteByte(static_cast<uint8_t>(std::size(Belongings)));
    for (const Belonging& belonging : Belongings)
        if (IsMissingIn(belonging, asText)) belonging.exchange(form);
}

bool Read(BitStream& stream, bool asText) {
    // An empty stream is no failure: everything stays as it is.
    if (stream.BitsLeft() < 8) return true;
    BitExchange form = BitExchange::Reader(stream);
    uint8_t count = 0;
    stream.ReadByte(count);
    // A stream that counts 19 leaves the last two of the 21 entries untouched. A count above the
    // table's size is cut down to it.
    for (const Belonging& belonging : std::span(Belongings).first(std::min<size_t>(count, std::size(Belongings))))
        if (IsMissingIn(belonging, asText) && !form.Failed()) belonging.exchange(form);
    return !form.Failed();
}

}  // namespace

void WriteBelongings(BitStream& stream) { Write(stream, false); }
bool ReadBelongings(BitStream& stream) { return Read(stream, false); }

// As the snapshot has it, in hexadecimal digits.
void WriteBelongingsText(FileStruct& file) {
    constexpr size_t BytesInALine = 48;
    BitStream stream;
    Write(stream, true);
    file.Printf("Belongings");
    // Each 48 bytes begin a new line of 96 digits, the first of them below the keyword.
    for (size_t i = 0; i < stream.ByteCount(); i++)
        file.Printf("%s%02x", i % BytesInALine ? "" : "\n  ", stream.Data()[i]);
    file.Printf("\n");
}

void ReadBelongingsText(Parser& reader) {
    if (!reader.MatchKeyword("Belongings")) return;
    BitStream stream;
    // Takes every word up to the reader's end for digits, so no other text may follow in this
    // reader.
    while (!reader.AtEnd()) {
        const std::string_view digits = reader.ReadWord();
        reader.Commit();
        // Two digits make a byte: "1aff" gives 1a and ff. A single digit left at a word's end is
        // dropped.
        for (size_t i = 0; i + 1 < digits.size(); i += 2) {
            uint8_t byte = 0;
            std::from_chars(&digits[i], &digits[i] + 2, byte, 16);
            stream.WriteByte(byte);
        }
    }
    if (!Read(stream, true)) LogWarning("%s: what belongs to the game can't be read\n", reader.FileName().c_str());
}

void ClearBelongings() {
    // What a medium knows already plays no part here: offers, for instance, are cleared although
    // the text has them.
    for (const Belonging& belonging : Belongings)
        if (belonging.clear) belonging.clear();
}
