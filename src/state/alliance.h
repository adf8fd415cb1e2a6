#pragma once

#include <cstdint>
#include <string>

#include "core/memory/player_set.h"

enum AgreementKind {
    TradeAgreementKind = 0,
    IntelligenceAgreementKind = 1,
    ResearchAgreementKind = 2,
    RadarDataAgreementKind = 3,
    NuclearAssetsAgreementKind = 4,
    AgreementKinds = 5,
};

// To whom a player grants each kind. Stored and sent in this order.
struct Agreements {
    SlimPlayerSet TradeAgreement;
    SlimPlayerSet ResearchAgreement;
    SlimPlayerSet IntelligenceAgreement;
    SlimPlayerSet ShareRadarData;
    SlimPlayerSet ShareNuclearAssets;
};

// Bit numbers of Alliance::Policies. Members grant each other what the first five name.
enum AlliancePolicy {
    PolicyConstruction = 0,
    PolicyEspionage = 1,
    PolicyScience = 2,
    PolicyRadarData = 3,
    PolicyNuclearAssets = 4,
    PolicyBuildOnTerritory = 5,
    PolicyMutualDefence = 6,
    PolicyInstantResearchSharing = 7,
    AlliancePolicies = 8,
};

struct Alliance {
    static constexpr size_t MaxNameLength = 63;
    static constexpr uint8_t NoIcon = 255;

    std::string name;
    uint8_t Icon = NoIcon;
    uint8_t founder = 0;
    uint16_t Policies = 0;
};
