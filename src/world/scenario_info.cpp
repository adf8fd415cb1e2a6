/*
 * Reads a scenario's briefing, missions and debriefings from text, writes them back in the same
 * order, and follows the missions during play. Missions exist twice, once for the reference world
 * and once for the head world, and Primary and Secondary pick the list by the calling thread.
 * Progress changes a mission's status, GetMissionState sums up the primary ones, and
 * ComputeMissionPoints turns a full success into production points. Files and ExchangeProgress use
 * the reference lists alone.
 */
#include "world/scenario_info.h"

#include <algorithm>
#include <cmath>

#include "core/failure.h"
#include "core/files/file.h"
#include "core/memory/bit_stream.h"
#include "core/text/language.h"
#include "core/text/parser.h"
#include "core/text/text.h"
#include "core/threads/world_slot.h"
#include "graph/lazy_image.h"
#include "rules/technologies/registry.h"
#include "rules/technologies/research.h"
#include "seams/scripts.h"
#include "state/player.h"
#include "state/world_state.h"

namespace {

constexpr const char* EmptyImage = "#abstract#512#256";
// In the order of ScenarioOutcome: Read uses the matched position as an index into Outcomes, and
// Write looks names up by the outcome's number.
constexpr const char* OutcomeNames[ScenarioOutcomeCount] = {
    "Success", "Failure", "Failure1", "Failure2", "Partial", "FinalSuccess", "FinalSuccess1", "FinalSuccess2"};

// The entries of a text: their number, or the text itself when they have none.
void ReadText(Parser& parser, const char* keyword, ScenarioSlide& slide) {
    slide.TextId = parser.ReadLocalizedText(keyword, slide.Text);
}

void ReadImage(Parser& parser, const char* keyword, ScenarioSlide& slide) {
    // Without the keyword ImageName stays empty, so the placeholder picture is asked for but Write
    // doesn't put its name into the file.
    if (parser.MatchKeyword(keyword)) slide.ImageName = parser.ReadString();
    slide.Image = GetLazyImage(slide.ImageName.empty() ? EmptyImage : slide.ImageName);
}

void WriteText(FileStruct& file, const char* keyword, const ScenarioSlide& slide) {
    // A text number takes precedence; a literal text is written under the current language alone.
    if (slide.TextId != -1)
        file.Printf("%s ID %d\n", keyword, slide.TextId);
    else
        file.Printf("%s %s \"%s\"\n", keyword, CurrentLanguageCode(), EscapeQuotedText(slide.Text).c_str());
}

// Numbers count all missions of the list, named or not, from 0: a nameless third primary mission
// becomes "primary 2". FindMission and mission events need these names.
void NameMissions(MissionList& missions, const char* kind) {
    for (size_t i = 0; i < missions.size(); i++)
        if (missions[i].Name.empty()) missions[i].Name = kind + std::to_string(i);
}

// Without a world the time is 0, so Write then keeps every timer above 0.
int64_t TickOf(const WorldState* world) { return world ? world->tick : 0; }

}  // namespace

ScenarioMission ScenarioMission::Read(Parser& parser, bool primary) {
    ScenarioMission mission;
    mission.Primary = primary;
    parser.ExpectKeyword("Mission");
    mission.Hidden = parser.MatchKeyword("Hidden");
    if (parser.TryReadString(mission.Name)) mission.Name = CutText(mission.Name, 63);
    std::string unused;
    // Only the text's number is kept; a literal text ends up in a local string that is dropped.
    mission.TextId = parser.ReadLocalizedText("Text", unused);
    mission.Decreasing = parser.MatchKeyword("Decreasing");
    parser.ExpectKeyword("Value");
    mission.Value = static_cast<int32_t>(parser.ReadInt());
    auto optional = [&](const char* keyword, auto& field, int64_t normal) {
        // Keywords are tried once each and in this order, so a file that has them in another order
        // isn't read correctly. The `normal` values stand in for what Write leaves out.
        field = parser.MatchKeyword(keyword) ? parser.ReadInt() : normal;
    };
    // Needs Value to be read already: a mission without its own goal must reach the full Value.
    optional("ValueToComplete", mission.ValueToComplete, mission.Value);
    optional("CurrentCompletion", mission.CurrentCompletion, 0);
    optional("ProductionPoints", mission.ProductionPoints, 0);
    optional("Status", mission.Status, mission.Decreasing ? MissionCompleted : MissionRunning);
    optional("FailureType", mission.FailureType, 0);
    optional("Timer", mission.Timer, 0);
    return mission;
}

void ScenarioMission::Write(FileStruct& file) const {
    file.Printf("Mission%s \"%s\"\n", Hidden ? " Hidden" : "", EscapeQuotedText(Name).c_str());
    file.Printf("  Text ID %d\n", TextId);
    file.Printf("  %sValue %d\n", Decreasing ? "Decreasing " : "", Value);
    if (ValueToComplete != Value) file.Printf("  ValueToComplete %d\n", ValueToComplete);
    if (CurrentCompletion > 0) file.Printf("  CurrentCompletion %d\n", CurrentCompletion);
    if (ProductionPoints > 0) file.Printf("  ProductionPoints %d\n", ProductionPoints);
    // Compares with the same default that Read assumes, so a decreasing mission that runs or has
    // failed is written, and a completed one isn't.
    if (Status != (Decreasing ? MissionCompleted : MissionRunning)) file.Printf("  Status %d\n\n", Status);
    if (FailureType != 0) file.Printf("  FailureType %d\n\n", FailureType);
    // A timer that has run out is left out and reads back as 0, which means none.
    if (Timer > TickOf(GetCurrentWorld())) file.Printf("  Timer %lld\n\n", static_cast<long long>(Timer));
}

// For a decreasing mission CurrentCompletion counts losses. With a Value of 10 and a
// ValueToComplete of 4, six losses leave 4 and the mission stands; the seventh leaves 3 and fails
// it.
void ScenarioMission::AddProgress(int amount) {
    CurrentCompletion += amount;
    if (Decreasing) {
        if (Value - CurrentCompletion < ValueToComplete) SetStatus(MissionFailed, 0);
    } else if (CurrentCompletion >= ValueToComplete) {
        SetStatus(MissionCompleted, 0);
    }
    // Comes after the tests, because they need the uncut sum: with a ValueToComplete of 0, a
    // decreasing mission of 10 fails only once 11 are lost, which the limit would hide.
    CurrentCompletion = std::min(CurrentCompletion, Value);
}

// Only completion and failure set the failure type and are reported; another status leaves the
// earlier failure type in place.
void ScenarioMission::SetStatus(int status, int failureType) {
    Status = status;
    if (status != MissionCompleted && status != MissionFailed) return;
    FailureType = failureType;
    if (HeadWorldCopy) PostMissionEvent(Name, Primary, status == MissionCompleted, failureType);
}

void ScenarioMission::SetTimer(int ticks) { Timer = TickOf(GetCurrentWorld()) + ticks; }

std::unique_ptr<ScenarioInfo> ScenarioInfo::Read(Parser& parser, const char* retryFileName) {
    auto info = std::make_unique<ScenarioInfo>();
    info->Shown = parser.MatchKeyword("shown");
    info->Finished = parser.MatchKeyword("finished");
    ReadText(parser, "BriefingText", info->Briefing);
    ReadImage(parser, "BriefingImage", info->Briefing);
    // Primary and secondary missions may alternate in the file; each list keeps its own order.
    for (;;) {
        if (parser.MatchKeyword("Primary"))
            info->PrimaryMissions.push_back(ScenarioMission::Read(parser, true));
        else if (parser.MatchKeyword("Secondary"))
            info->SecondaryMissions.push_back(ScenarioMission::Read(parser, false));
        else
            break;
    }
    // Names have to be filled in before the copy, so that a mission is called the same in both
    // worlds.
    NameMissions(info->PrimaryMissions, "primary ");
    NameMissions(info->SecondaryMissions, "secondary ");
    info->CopyMissionsForHeadWorld();

    while (parser.MatchKeyword("ON")) {
        const std::optional<int> outcome = parser.MatchOneOf(OutcomeNames);
        if (!outcome) {
            ReportParseError(parser, "Invalid Scenario description! Line %d\n", parser.LineNumber());
            parser.SkipWord();
            continue;
        }
        ReadText(parser, "Text", info->Outcomes[*outcome]);
        ReadImage(parser, "Image", info->Outcomes[*outcome]);
    }
    // Also catches a missing section, since a slide gets a picture only when its section is read.
    if (!info->Outcomes[OutcomeSuccess].Image) FatalError("No debriefing Success image!\n");
    if (!info->Outcomes[OutcomeFailure].Image) FatalError("No debriefing Failure image!\n");
    // Borrows the picture but neither its name nor the text, so Write still leaves out an outcome
    // that the file didn't describe. The numbered failures aren't filled in here.
    for (int outcome : {OutcomePartial, OutcomeFinalSuccess, OutcomeFinalSuccess1, OutcomeFinalSuccess2})
        if (!info->Outcomes[outcome].Image) info->Outcomes[outcome].Image = info->Outcomes[OutcomeSuccess].Image;

    if (parser.MatchKeyword("EndGameCountdown")) info->EndGameCountdown = parser.ReadInt();
    // The words from here on are tried once each and in this order, which Write keeps. Without a
    // name of its own, the result goes to the scenario's file name with ".result" added.
    info->ResultFileName = parser.MatchKeyword("ResultFileName") ? parser.ReadString() : parser.FileName() + ".result";
    if (parser.MatchKeyword("ProceedTo")) info->ProceedTo = parser.ReadString();
    info->RetryFileName = parser.MatchKeyword("RetryFileName") ? parser.ReadString() : retryFileName;
    if (parser.MatchKeyword("TransitionFileName")) info->TransitionFileName = parser.ReadString();
    if (parser.MatchKeyword("RemainingPoints")) info->RemainingPoints = parser.ReadFloat();
    info->HasStartingTechs = parser.MatchKeyword("StartingTechs");
    // The keyword counts even without any entries: it marks the list as settled, so that
    // CaptureStartingTechs won't fill it later. Names that aren't found are passed over.
    if (info->HasStartingTechs)
        while (parser.MatchKeyword("tech"))
            if (::Technology* technology = FindTechnologyByName(parser.ReadString(), true))
                info->StartingTechs.push_back({technology, technology->points});
    if (parser.MatchKeyword("DrawPopulationBitscale"))
        info->DrawPopulationBitscale.bits = static_cast<uint32_t>(parser.ReadInt());
    return info;
}

void ScenarioInfo::Write(FileStruct& file) const {
    file.Printf("ScenarioInfo\n");
    if (Shown) file.Printf("shown ");
    if (Finished) file.Printf("finished ");
    WriteText(file, "BriefingText", Briefing);
    auto writeName = [&](const char* keyword, const std::string& name) {
        if (!name.empty()) file.Printf("%s \"%s\"\n\n", keyword, EscapeQuotedText(name).c_str());
    };
    writeName("BriefingImage", Briefing.ImageName);
    for (const ScenarioMission& mission : PrimaryMissions) {
        file.Printf("Primary ");
        mission.Write(file);
    }
    file.Printf("\n");
    for (const ScenarioMission& mission : SecondaryMissions) {
        file.Printf("Secondary ");
        mission.Write(file);
    }
    file.Printf("\n");
    for (int outcome = 0; outcome < ScenarioOutcomeCount; outcome++) {
        const ScenarioSlide& slide = Outcomes[outcome];
        // Success and Failure are written even without a text, because Read stops with a fatal
        // error when their sections are missing.
        bool required = outcome == OutcomeSuccess || outcome == OutcomeFailure;
        if (slide.Text.empty() && slide.TextId == -1 && !required) continue;
        file.Printf("ON %s\n", OutcomeNames[outcome]);
        WriteText(file, "Text", slide);
        writeName("Image", slide.ImageName);
    }
    // Once the countdown runs, what is left of it is written: an EndTick of 5000 at tick 4200
    // gives 800. The file thus holds a length of time and not a world tick.
    int64_t countdown = EndTick > 0 ? EndTick - TickOf(referenceWorld) : EndGameCountdown;
    file.Printf("EndGameCountdown %lld\n", static_cast<long long>(countdown));
    writeName("ResultFileName", ResultFileName);
    writeName("ProceedTo", ProceedTo);
    writeName("RetryFileName", RetryFileName);
    writeName("TransitionFileName", TransitionFileName);
    if (RemainingPoints > 0) file.Printf("RemainingPoints %f\n\n", RemainingPoints);
    if (HasStartingTechs) {
        file.Printf("StartingTechs\n");
        for (const StartingTech& tech : StartingTechs)
            file.Printf("  tech \"%s\"\n", EscapeQuotedText(tech.Technology->name).c_str());
        file.Printf("\n");
    }
    if (DrawPopulationBitscale) file.Printf("DrawPopulationBitscale %d\n\n", DrawPopulationBitscale.bits);
}

MissionList& ScenarioInfo::Primary() { return InHeadWorld() ? HeadPrimaryMissions : PrimaryMissions; }
MissionList& ScenarioInfo::Secondary() { return InHeadWorld() ? HeadSecondaryMissions : SecondaryMissions; }

// Ignores case and looks through the primary missions first, so a primary mission hides a
// secondary one of the same name. The pointer leads into the list and is lost when
// CopyMissionsForHeadWorld replaces it.
ScenarioMission* ScenarioInfo::FindMission(const char* name) {
    for (MissionList* missions : {&Primary(), &Secondary()})
        for (ScenarioMission& mission : *missions)
            if (EqualNoCase(mission.Name, name)) return &mission;
    return nullptr;
}

// The first failed mission in the list decides at once, and failure types 0 to 2 become states 1
// to 3. Otherwise one mission still running outweighs any completed with a failure type. Secondary
// missions have no say, and an empty primary list counts as completed.
int ScenarioInfo::GetMissionState() {
    bool running = false, withFailureType = false;
    for (const ScenarioMission& mission : Primary()) {
        if (mission.Status == MissionFailed) return mission.FailureType + 1;
        if (mission.Status != MissionCompleted)
            running = true;
        else if (mission.FailureType > 0)
            withFailureType = true;
    }
    return running ? 4 : withFailureType ? 5 : 0;
}

bool IsScenarioFailed(ScenarioInfo& scenario) {
    int state = scenario.GetMissionState();
    return state >= 1 && state <= 3;
}

// Points are paid for state 0 alone; even a completed mission with a failure type, state 5, brings
// nothing.
int ScenarioInfo::ComputeMissionPoints() {
    if (GetMissionState() != 0) return 0;
    float points = RemainingPoints;
    for (const MissionList* missions : {&PrimaryMissions, &SecondaryMissions})
        for (const ScenarioMission& mission : *missions) {
            bool completed = mission.Status == MissionCompleted;
            int done = mission.CurrentCompletion;
            // A decreasing mission counts what is left, and one that is completed is charged for
            // at most ValueToComplete losses. A rising mission completed early counts as having
            // reached its goal: at 5 of a goal of 10 and a Value of 20 it has a share of 0.5, so
            // 100 points pay 50.
            if (mission.Decreasing)
                done = mission.Value - (completed ? std::min(mission.ValueToComplete, done) : done);
            else if (completed)
                done = std::max(done, mission.ValueToComplete);
            // A Value of 0 gives no share, which avoids the division. Shares below 0 take nothing
            // away, and those above 1 pay no more than the full points.
            float share = mission.Value != 0 ? static_cast<float>(done) / static_cast<float>(mission.Value) : 0;
            if (share > 0) points += mission.ProductionPoints * std::min(1.0f, share);
        }
    // Rounded once at the end, so that fractions add up: two missions worth 0.4 each give 1.
    return static_cast<int>(std::lround(points));
}

// Replaces the head world's lists, along with any progress made in them. The mark is set on the
// copies only, which keeps SetStatus from reporting a decision once for each world.
void ScenarioInfo::CopyMissionsForHeadWorld() {
    HeadPrimaryMissions = PrimaryMissions;
    HeadSecondaryMissions = SecondaryMissions;
    for (MissionList* missions : {&HeadPrimaryMissions, &HeadSecondaryMissions})
        for (ScenarioMission& mission : *missions) mission.HeadWorldCopy = true;
}

// Neither names nor the number of missions pass through, so the lists must already come from the
// same scenario. The order of the fields is the data's format.
void ScenarioInfo::ExchangeProgress(BitExchange& form) {
    for (MissionList* missions : {&PrimaryMissions, &SecondaryMissions})
        for (ScenarioMission& mission : *missions) {
            form.Bit(mission.Hidden);
            for (int32_t* number : {&mission.Status, &mission.FailureType, &mission.Value, &mission.ValueToComplete,
                                    &mission.CurrentCompletion, &mission.ProductionPoints})
                form(*number);
            form(mission.Timer);
        }
    form.Bit(Finished);
    form(EndTick);
    form(DrawPopulationBitscale);
}

// Takes the list once only. Later calls must not add what was researched during play, because
// WriteResult would then mark it as "standard" and not as gained.
void ScenarioInfo::CaptureStartingTechs() {
    if (HasStartingTechs) return;
    HasStartingTechs = true;
    StartingTechs.clear();
    for (::Technology* technology : Technologies.all)
        if (technology->points > 0 && IsTechnologyResearched(*technology, LocalPlayer))
            StartingTechs.push_back({technology, technology->points});
}
