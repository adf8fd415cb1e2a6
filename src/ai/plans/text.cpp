#include "ai/plans/text.h"

#include <cinttypes>

#include "ai/groups/composition.h"
#include "ai/map/points.h"
#include "ai/plans/plan.h"
#include "core/files/file.h"
#include "core/text/parser.h"
#include "state/units/unit.h"
#include "state/units/unit_lookup.h"
#include "units/unit_queries.h"

namespace {

constexpr int LongKeyVersion = 2;

struct PlanPlace {
    const char* keyword;
    const AIPoint* AIPlan::*point;
    PlanReferences::Point PlanReferences::*loaded;
};
constexpr PlanPlace Places[] = {
    {"Target", &AIPlan::Target, &PlanReferences::target},
    {"Wait", &AIPlan::Wait, &PlanReferences::wait},
    {"Deployment", &AIPlan::Deployment, &PlanReferences::deployment},
};

struct PlanFlag {
    const char* keyword;
    bool AIPlan::*flag;
};
constexpr PlanFlag NeedFlags[] = {{"NeedChangeTheTarget", &AIPlan::NeedChangeTheTarget},
                                  {"NeedRecharge", &AIPlan::NeedRecharge}};
constexpr PlanFlag RoleFlags[] = {
    {"OnceAssembled", &AIPlan::OnceAssembled}, {"Optional", &AIPlan::Optional}, {"MinRequired", &AIPlan::MinRequired}};

void WriteFlags(const AIPlan& plan, std::span<const PlanFlag> flags, FileStruct& file) {
    for (const auto& [keyword, flag] : flags)
        if (plan.*flag) file.Printf("      %s\n", keyword);
}

void ReadFlags(AIPlan& plan, std::span<const PlanFlag> flags, Parser& reader) {
    for (const auto& [keyword, flag] : flags) plan.*flag = reader.MatchKeyword(keyword);
}

template <class Number>
void ReadOptional(Parser& reader, const char* keyword, Number& value) {
    if (reader.MatchKeyword(keyword)) value = static_cast<Number>(reader.ReadInt());
}

void WriteHeadLine(const AIPlan& plan, FileStruct& file) {
    file.Printf("    Plan ");
    if (plan.BuildCount != 0) file.Printf("bld %d ", plan.BuildCount);
    if (plan.Dynamic) file.Printf("Dynamic ");
    if (plan.SpecificDestination) {
        const GlobePoint& point = plan.SpecificPoint;
        file.Printf("SpecificDestination %f %f %f ", point.mapX, point.mapY, point.height);
        if (plan.RetreatingToRegion != -1) file.Printf("RetreatingToRegion %d ", plan.RetreatingToRegion);
    }
    if (plan.ForceRedeploymentForAttack != -1)
        file.Printf("ForceRedeploymentForAttack %d ", plan.ForceRedeploymentForAttack);
    if (plan.SpecificTarget) file.Printf("SpecificTarget %d ", static_cast<int>(plan.SpecificTarget->UID));
    if (plan.Region != -1) file.Printf("Region %d ", plan.Region);
    file.Printf("ID %" PRId64 "  Parent %" PRId64 "  \"%s\"\n", plan.ID, plan.Parent, plan.Composition->name.c_str());
}

void ReadHeadLine(AIPlan& plan, Parser& reader) {
    ReadOptional(reader, "bld", plan.BuildCount);
    plan.Dynamic = reader.MatchKeyword("Dynamic");
    plan.SpecificDestination = reader.MatchKeyword("SpecificDestination");
    if (plan.SpecificDestination) {
        reader.ReadGlobePosition(plan.SpecificPoint);
        ReadOptional(reader, "RetreatingToRegion", plan.RetreatingToRegion);
    }
    ReadOptional(reader, "ForceRedeploymentForAttack", plan.ForceRedeploymentForAttack);
    ReadOptional(reader, "SpecificTarget", plan.Loaded.specificTarget);
    ReadOptional(reader, "Region", plan.Region);
    ReadOptional(reader, "ID", plan.ID);
    ReadOptional(reader, "Parent", plan.Parent);
    plan.Composition = FindAIGroupCompositionByName(reader.ReadString());
}

void ReadPlaces(AIPlan& plan, Parser& reader, int keyVersion) {
    if (reader.MatchKeyword("LongID")) keyVersion = LongKeyVersion;
    for (const PlanPlace& place : Places) {
        if (!reader.MatchKeyword(place.keyword)) continue;
        const bool copy = reader.MatchKeyword("orig");
        AIPointKey key = static_cast<AIPointKey>(reader.ReadInt());
        if (keyVersion < LongKeyVersion) key = ConvertOldAIPointKey(static_cast<uint32_t>(key), keyVersion == 1);
        plan.Loaded.*place.loaded = {true, copy, key};
    }
}

}  // namespace

void AIPlan::Write(FileStruct& file) const {
    WriteHeadLine(*this, file);
    WriteFlags(*this, NeedFlags, file);
    file.Printf("      LongID\n");
    for (const PlanPlace& place : Places)
        if (const AIPoint* point = this->*place.point)
            file.Printf("      %s %s%" PRIu64 "\n", place.keyword, point->IsCopy ? "orig " : "", point->Key);
    for (const Unit* member : Members) file.Printf("      u %d\n", static_cast<int>(member->UID));
    WriteFlags(*this, RoleFlags, file);
    file.Printf("      plan_type %d\n", plan_type);
    if (TransportSuggestion != 1) file.Printf("      TransportSuggestion %d\n", TransportSuggestion);
    if (IsEstimated(TransportCutOffTime)) file.Printf("      TransportCutOffTime %f\n", TransportCutOffTime);
}

std::unique_ptr<AIPlan> AIPlan::Read(AIStrategy& strategy, Parser& reader, int keyVersion) {
    auto plan = std::make_unique<AIPlan>(strategy, nullptr, NuclearPlan);
    ReadHeadLine(*plan, reader);
    ReadFlags(*plan, NeedFlags, reader);
    ReadPlaces(*plan, reader, keyVersion);
    while (reader.MatchKeyword("u")) plan->Loaded.members.push_back(static_cast<uint32_t>(reader.ReadInt()));
    if (reader.MatchKeyword("attack")) {
        while (reader.MatchKeyword("u")) reader.ReadInt();
        plan->PrimaryTargetsPresent = reader.MatchKeyword("PrimaryTargetsPresent");
    }
    ReadFlags(*plan, RoleFlags, reader);
    ReadOptional(reader, "plan_type", plan->plan_type);
    ReadOptional(reader, "TransportSuggestion", plan->TransportSuggestion);
    if (reader.MatchKeyword("TransportCutOffTime")) plan->TransportCutOffTime = reader.ReadFloat();
    return plan->Composition ? std::move(plan) : nullptr;
}

bool ResolveReferences(AIPlan& plan) {
    const PlanReferences loaded = std::exchange(plan.Loaded, {});
    bool complete = true;
    for (const PlanPlace& place : Places) {
        const auto& [present, copy, key] = loaded.*place.loaded;
        if (!present) continue;
        plan.*place.point = copy ? FindBorderDefenceCopyByKey(key) : FindAIPointByKey(key);
        complete &= plan.*place.point != nullptr;
    }
    for (uint32_t uid : loaded.members)
        if (Unit* member = FindUnitByUID(uid); member && member->Owner == plan.Player) plan.Members.push_back(member);
    if (loaded.specificTarget) plan.SpecificTarget = FindUnitByUID(loaded.specificTarget);
    return complete;
}
