/*
 * Reads and writes strategic plans as keyword text: one plan in a file of its own, all plans for
 * coming back into a network game, and all plans within a network save. Each of these goes through
 * StrategicPlan::Read and Write, which handle a single section; the caller must match SectionHead
 * first, because Read begins behind it. The parser only moves forward, so the order of the
 * MatchKeyword calls is the format and has to agree with the order of the writes. Readers that
 * hold a ParseErrorList check it at the end and discard what they loaded if it has any text.
 */
#include "warplan/plan_files.h"

#include <functional>

#include "core/failure.h"
#include "core/files/file.h"
#include "core/log.h"
#include "core/text/language.h"
#include "core/text/parser.h"
#include "core/text/text.h"
#include "core/text/text_format.h"
#include "core/threads/world_slot.h"
#include "net/network_game.h"
#include "net/network_session.h"
#include "state/map/region.h"
#include "state/player.h"
#include "state/units/unit.h"
#include "state/units/unit_lookup.h"
#include "state/world_state.h"
#include "warplan/strategic_plan.h"

namespace {

constexpr char SectionHead[] = "[STRATEGIC_PLAN]";
constexpr char ReconnectFile[] = "reconnect.ai";

// Before there were sub-plans, a plan held the settings of its only one. These stand before the sub-plans.
bool ReadOldPlayers(PlayerAISubPlan& old, Parser& reader) {
    // Emptied first, so that only the players listed below are aimed at and not those of a new
    // sub-plan's default.
    old.EnemyBitscale = {};
    while (reader.MatchKeyword("Attack")) {
        const int player = GetPlayerIndexById(reader.ReadString(), false);
        // Ends StrategicPlan::Read before it touches SubPlans.
        if (player < 0 || player >= PlayerCount) return false;
        old.EnemyBitscale.Add(player);
    }
    // The word says the opposite of the field: with AttackAllies in the file ExcludeAllies becomes
    // false, without it true.
    old.ExcludeAllies = !reader.MatchKeyword("AttackAllies");
    old.IncludeEnemies = reader.MatchKeyword("IncludeEnemies");
    return true;
}

// And these behind them.
void ReadOldSettings(PlayerAISubPlan& old, Parser& reader) {
    // Nothing keeps this word, but it must be consumed, or the reader would stay on it and the
    // matches below would miss. CURRENT and STATE further down are the same.
    reader.MatchKeyword("ForceNuclear");
    old.InternalSync = reader.MatchKeyword("InternalSync");
    old.SimultaneousDestruction = reader.MatchKeyword("SimultaneousDestruction");
    old.AutoContinue = reader.MatchKeyword("AutoContinue");
    old.SaturateAttack = reader.MatchKeyword("SaturateAttack");
    old.RebuildWarhead = reader.MatchKeyword("RebuildWarhead");
    old.SelectBestConfig = reader.MatchKeyword("SelectBestConfig");
    old.ReadWaveTime(reader);
    old.Attackers.AllowedTypes = ReadUnitTypeCountList(reader, "Command");
    old.Attackers.Units = ReadUnitRefList(reader, "Unit");
    // The word that named a player before the sub-plans names a unit type here; only the position
    // tells the two apart.
    old.Targets.AllowedTypes = ReadUnitTypeCountList(reader, "Attack");
    old.Targets.Units = ReadUnitRefList(reader, "AttackUnit");
    reader.MatchKeyword("CURRENT");
    reader.MatchKeyword("STATE");
    old.ReadUnitLists(reader);
}

// A full disk must not end the game.
bool WriteTextFile(const char* path, const std::function<void(FileStruct&)>& write) {
    try {
        GuardedLoad guard;
        FileStruct file;
        file.Open(path, "wt", true);
        write(file);
        // Closed inside the try, so that a DataError raised on closing gives false as well.
        file.Close();
        return true;
    } catch (const DataError& error) {
        LogWarning("%s", error.what());
        return false;
    }
}

// Which units the plans must not use stands with the units, and nobody else knows it.
constexpr char ExclusionWord[] = "ExcludedFromStrikePlan";

// Goes down through everything aboard. The owner is tested for each unit and not for its host, so
// a local unit aboard another player's host is written too. The number is a mask with one bit for
// each plan slot: 5 means that slots 0 and 2 must not use the unit.
void WriteExclusions(const Unit& unit, FileStruct& file) {
    if (unit.Owner == LocalPlayer && unit.ExcludedFromStrikePlan)
        file.Printf("%s %u %u\n", ExclusionWord, unit.UID, unit.ExcludedFromStrikePlan);
    for (const HostedEntry& guest : unit.Hosted)
        if (guest.unit) WriteExclusions(*guest.unit, file);
}

void ReadExclusions(Parser& reader) {
    while (reader.MatchKeyword(ExclusionWord)) {
        Unit* unit = FindUnitByUID(uint32_t(reader.ReadInt()));
        // Both numbers are read before the unit is judged, so that a line for a unit that is gone
        // or has changed hands still leaves the reader at the next line.
        const auto plans = uint8_t(reader.ReadInt());
        if (unit && unit->Owner == LocalPlayer) unit->ExcludedFromStrikePlan = plans;
    }
}

// The plans come first, since ReadPlansWithExclusions looks for exclusions only once no further
// section head follows.
void WritePlansWithExclusions(FileStruct& file, bool withRunState) {
    WriteStrategicPlans(file, withRunState);
    for (const UnitNode& node : GetCurrentWorld()->units) WriteExclusions(*node.unit, file);
}

void ReadPlansWithExclusions(Parser& reader, const ParseErrorList& errors) {
    ReadStrategicPlans(reader);
    ReadExclusions(reader);
    // One error anywhere, even among the exclusions, drops all plans and not just the one where it
    // occurred.
    if (!errors.texts.empty()) ClearAllPlans();
}

// A plan against all others leaves out who made it, and that may have been another nation.
void AimAtAllOthersAgain(StrategicPlan& plan) {
    // Any other count is taken for a choice made by hand and stays as it is.
    for (const auto& subPlan : plan.SubPlans)
        if (subPlan->EnemyBitscale.Count() == 31) subPlan->EnemyBitscale = SubPlanSettings().EnemyBitscale;
}

// Without the regions that it was limited to, a plan would strike everywhere.
bool NamesRegionOfAnotherMap(const StrategicPlan& plan) {
    // Only numbers below RemainingTerritory are looked up in the map. Region 40 on a map without a
    // region 40 gives true; 255 and the player territories from 256 on pass, as do groups and
    // circles.
    for (const auto& subPlan : plan.SubPlans)
        for (const PlayerAIGroupCollection* units : {&subPlan->Attackers, &subPlan->Targets})
            for (const PlayerAIGroupArea& area : units->Areas)
                if (area.IsRegion() && area.Region < RemainingTerritory && !GetRegionByIndex(area.Region)) return true;
    return false;
}

}  // namespace

// ---- The section ----

bool StrategicPlan::Read(Parser& reader) {
    if (reader.MatchKeyword("Name")) Name = CutText(reader.ReadString(), MaxNameLength);
    if (reader.MatchKeyword("Icon")) {
        const int64_t icon = reader.ReadInt();
        Icon = icon >= 0 && icon < PlanIconCount ? int32_t(icon) : NoPlanIcon;
    }
    // Takes the settings found in the old places. They are read even when sub-plans follow, to
    // move the reader on, and then dropped; without sub-plans this one becomes the only one. So a
    // plan that was read successfully has at least one sub-plan.
    auto old = std::make_unique<PlayerAISubPlan>();
    if (!ReadOldPlayers(*old, reader)) return false;
    SubPlans.clear();
    while (reader.MatchKeyword("PlayerAISubPlan"))
        SubPlans.emplace_back(std::make_unique<PlayerAISubPlan>())->Read(reader);
    ReadOldSettings(*old, reader);
    if (SubPlans.empty()) SubPlans.push_back(std::move(old));
    return true;
}

void StrategicPlan::Write(FileStruct& file, bool withRunState) const {
    file.Printf("%s\n", SectionHead);
    if (!Name.empty()) file.Printf("  Name \"%s\"\n", EscapeQuotedText(Name).c_str());
    if (Icon != NoPlanIcon) file.Printf("  Icon %d\n", Icon);
    for (const auto& subPlan : SubPlans) subPlan->Write(file, withRunState);
}

void ReadStrategicPlans(Parser& reader) {
    ClearAllPlans();
    for (int slot = 0; reader.MatchKeyword(SectionHead); slot++) {
        auto plan = std::make_unique<StrategicPlan>();
        // Read before the slot is checked: plans beyond the last slot must still be consumed, or
        // the words behind them would not be found.
        plan->Read(reader);
        if (slot < PlanSlotCount) ThePlans.Slots[slot] = std::move(plan);
    }
}

void WriteStrategicPlans(FileStruct& file, bool withRunState) {
    for (const StrategicPlan* plan : ThePlans.List()) plan->Write(file, withRunState);
}

// ---- Plan files ----

bool WritePlanFile(const StrategicPlan& plan, const std::string& path, const std::string& saveName) {
    return WriteTextFile(path.c_str(), [&](FileStruct& file) {
        file.Printf("SaveName \"%s\"\n", EscapeQuotedText(saveName).c_str());
        plan.Write(file, false);
    });
}

// Everything goes into a local plan first, and the caller's plan is changed only after the last
// check has passed.
bool ReadPlanFile(StrategicPlan& plan, const std::string& path) {
    const ParseErrorList errors;
    Parser reader;
    if (!reader.OpenFile(path.c_str()) || !reader.MatchKeyword("SaveName")) return false;
    reader.ReadString();
    StrategicPlan loaded;
    // Read sets only what it finds, so these remain when the file has no Name or Icon line.
    loaded.Name = plan.Name;
    loaded.Icon = plan.Icon;
    if (!reader.MatchKeyword(SectionHead) || !loaded.Read(reader) || !errors.texts.empty()) return false;
    if (NamesRegionOfAnotherMap(loaded)) return false;
    AimAtAllOthersAgain(loaded);
    plan.CopyFrom(loaded);  // but not its waves: a plan that ran when it was written must not open fire by being read
    return true;
}

// ---- Coming back into a network game ----

void WriteReconnectPlans() {
    if (!IsNetworkGame()) return;
    WriteTextFile(ReconnectFile, [](FileStruct& file) {
        // Lobby and game mode stand in front so that ReadReconnectPlans can turn down the file of
        // another game before it touches any plan.
        file.Printf("\"%s\"\nGameMode %d\n", PeerIdToText(Session.lobbyId).c_str(), Session.gameMode);
        WritePlansWithExclusions(file, false);
    });
}

void ReadReconnectPlans() {
    Parser reader;
    if (!IsNetworkGame() || !FileExists(ReconnectFile) || !reader.OpenFile(ReconnectFile)) return;
    const ParseErrorList errors;
    if (reader.ReadString() != PeerIdToText(Session.lobbyId)) return;
    // A file without the GameMode word counts as mode 0.
    if ((reader.MatchKeyword("GameMode") ? reader.ReadInt() : 0) != Session.gameMode) return;
    ReadPlansWithExclusions(reader, errors);
    for (StrategicPlan* plan : ThePlans.List())
        for (const auto& subPlan : plan->SubPlans) subPlan->EndWave();
}

// ---- Saved network games ----

void WritePlansOfNetworkSave(FileStruct& file) {
    // The player's number lets the reader tell whose plans these are. Here the run state is
    // written too, unlike in plan files and the reconnect file.
    file.Printf("PlayerRace %d\n", LocalPlayer);
    WritePlansWithExclusions(file, true);
}

void ReadPlansOfNetworkSave(Parser& reader) {
    const ParseErrorList errors;
    if (!reader.MatchKeyword("PlayerRace") || reader.ReadInt() != LocalPlayer) return;  // another player's save
    ReadPlansWithExclusions(reader, errors);
}
