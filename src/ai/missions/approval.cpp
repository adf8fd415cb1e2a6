/*
 * Keeps a computer player's decision to invade a region: tests whether it still holds, and writes
 * it to and reads it from a save. The two skip functions read past entries of old saves and drop
 * their contents, so that the reader ends up behind them.
 */
#include "ai/missions/approval.h"

#include "core/files/file.h"
#include "core/text/parser.h"
#include "state/map/region.h"
#include "state/relations.h"
#include "state/world_state.h"

bool InvasionApproval::HasLapsed(int player) const {
    const Region* region = GetRegionByIndex(id);
    if (!region) return true;
    // A region without an owner leaves nobody to have a cease-fire or alliance with, so the
    // approval stands.
    if (!region->IsOwned()) return false;
    // An alliance ends the approval only if the region has changed hands since; a cease-fire with
    // the present owner ends it in either case.
    return IsCeaseFireActive(player, region->Owner) || (region->Owner != owner && IsAlliedWith(player, region->Owner));
}

void InvasionApproval::Write(FileStruct& file) const { file.Printf("id %d owner %d recalc %d\n", id, owner, recalc); }

InvasionApproval ReadInvasionApproval(Parser& reader) {
    InvasionApproval approval;
    reader.ExpectKeyword("id");
    approval.id = static_cast<int32_t>(reader.ReadInt());
    reader.ExpectKeyword("owner");
    approval.owner = static_cast<int32_t>(reader.ReadInt());
    // May be absent, in which case recalc stays 0.
    if (reader.MatchKeyword("recalc")) approval.recalc = static_cast<int32_t>(reader.ReadInt());
    return approval;
}

void SkipInvasionPlanEntry(Parser& reader) {
    reader.ExpectKeyword("Reg");
    reader.ReadInt();
    // Each flag is tried once and in this order, so the list must follow the order in which the
    // entry has them.
    for (const char* flag : {"Redist", "Failed", "NeedTransport"}) reader.MatchKeyword(flag);
    reader.ExpectKeyword("Effort");
    reader.ReadFloat();
    if (reader.MatchKeyword("TickToFail")) reader.ReadInt();
    for (const char* flag : {"LimitedAttackStarted", "HelpRequested", "AllianceRequested", "AlreadyStarted", "Forced"})
        reader.MatchKeyword(flag);
    if (reader.MatchKeyword("ConcentrateNaval")) reader.ReadInt();
    while (reader.MatchKeyword("ConcentrateAir")) reader.ReadInt();
}

void SkipRecentlyOccupiedEntry(Parser& reader) {
    reader.ReadInt();
    reader.ReadInt();
    if (reader.MatchKeyword("min")) reader.ReadInt();
    while (reader.MatchKeyword("adj")) reader.ReadInt();
    if (reader.MatchKeyword("CityToHold")) reader.ReadString();
}
