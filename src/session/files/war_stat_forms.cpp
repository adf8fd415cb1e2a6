/*
 * Carries the war statistics between pairs of players through saves, as keyworded text or as bits.
 * Each function holds the statistic's lock while it works, so the samples and counts belong
 * together.
 */
#include <span>

#include "core/files/file.h"
#include "core/memory/bit_stream.h"
#include "core/text/parser.h"
#include "session/files/player_block.h"
#include "state/player.h"

void ReadWarStat(WarStat& stat, Parser& reader) {
    std::lock_guard hold(stat.lock);
    if (reader.MatchKeyword("war_progress")) {
        float sample;
        // If the count is too high, the loop ends at the first word that isn't a number.
        for (int64_t count = reader.ReadInt(); count > 0 && reader.TryReadFloat(sample); count--)
            stat.war_progress.push_back(sample);
        reader.ExpectKeyword("NextSample");
        stat.NextSample = reader.ReadInt();
    }
    for (;;) {
        bool atWar = reader.MatchKeyword("ev");
        if (!atWar && !reader.MatchKeyword("pev")) return;
        int64_t kind = reader.ReadInt();
        auto count = static_cast<uint8_t>(reader.ReadInt());
        // Both numbers are already consumed, so an unknown kind is skipped and the next entry can
        // follow.
        if (kind < 0 || kind >= WarEventKinds) continue;
        (atWar ? stat.ev : stat.pev)[kind] = count;
        // The text has no mask; it is rebuilt from the "ev" entries alone. Kind 3 sets the bit 8.
        if (atWar) stat.eventMask |= 1u << kind;
    }
}

void WriteWarStat(WarStat& stat, FileStruct& file) {
    std::lock_guard hold(stat.lock);
    if (!stat.war_progress.empty()) {
        file.Printf("  war_progress %d ", static_cast<int>(stat.war_progress.size()));
        for (float sample : stat.war_progress) file.Printf("%f ", sample);
        file.Printf("\n  NextSample %lld\n", static_cast<long long>(stat.NextSample));
    }
    // Zero counts are left out, and the reader leaves such fields as they were.
    for (int kind = 0; kind < WarEventKinds; kind++)
        if (stat.ev[kind]) file.Printf("  ev %d %d", kind, stat.ev[kind]);
    for (int kind = 0; kind < WarEventKinds; kind++)
        if (stat.pev[kind]) file.Printf("  pev %d %d", kind, stat.pev[kind]);
    file.Printf("\n");
}

// One routine serves both directions. PlayerCount isn't exchanged here, so it must already agree
// on both sides.
void ExchangeWarStats(BitExchange& form) {
    for (Player& player : std::span(PlayerTable).first(PlayerCount))
        for (WarStat& stat : std::span(player.WarStats).first(PlayerCount)) {
            std::lock_guard hold(stat.lock);
            form.List(
                stat.war_progress, [](BitExchange& form, float& sample) { form(sample); }, 32);
            form(stat.NextSample);
            form(stat.eventMask);
            for (auto* counts : {&stat.ev, &stat.pev})
                for (uint8_t& count : *counts) form(count);
        }
}
