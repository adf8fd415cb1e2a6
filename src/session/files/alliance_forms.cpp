/*
 * Keeps alliances and agreements in two forms, the keyword text of files and the bits of a stream.
 * In the text each reader and its writer spell out the same keywords separately, so a change to
 * one needs the same change in the other. In the stream one Exchange per type runs in both
 * directions, and the order of its calls is the format.
 */
#include "session/files/alliance_forms.h"

#include <array>

#include "core/files/file.h"
#include "core/memory/bit_stream.h"
#include "core/text/parser.h"
#include "core/text/text.h"
#include "state/alliance.h"

namespace {

// The place in this list is the bit in Policies: SCIENCE stands at 2, so it is bit value 4. Moving
// a name changes what saved numbers mean.
constexpr const char* PolicyNames[AlliancePolicies] = {
    "CONSTRUCTION",  "ESPIONAGE",        "SCIENCE",       "RADARDATA",
    "NUCLEARASSETS", "BUILDONTERRITORY", "MUTUALDEFENCE", "INSTANTRESEARCHSHARING"};

struct AgreementKey {
    const char* keyword;
    SlimPlayerSet Agreements::*players;
};
// The order counts. ReadAgreements tries each keyword once from top to bottom, and the stream
// holds bare sets without keywords.
constexpr AgreementKey AgreementKeys[] = {{"TradeAgreement", &Agreements::TradeAgreement},
                                          {"ResearchAgreement", &Agreements::ResearchAgreement},
                                          {"IntelligenceAgreement", &Agreements::IntelligenceAgreement},
                                          {"ShareRadarData", &Agreements::ShareRadarData},
                                          {"ShareNuclearAssets", &Agreements::ShareNuclearAssets}};

void Exchange(BitExchange form, Agreements& agreements) {
    for (const AgreementKey& key : AgreementKeys) form(agreements.*key.players);
}

void Exchange(BitExchange form, Alliance& alliance) {
    form(alliance.name);
    form(alliance.founder);
    form(alliance.Icon);
    form(alliance.Policies);
    // Cuts a longer name that came from a stream. When writing, the name has already gone out, and
    // the cut touches what the caller passed in.
    alliance.name.resize(std::min(alliance.name.size(), Alliance::MaxNameLength));
}

}  // namespace

void ReadAgreements(Agreements& agreements, Parser& reader) {
    agreements = {};
    // An absent keyword leaves its set empty, thanks to the reset above.
    for (const AgreementKey& key : AgreementKeys)
        if (reader.MatchKeyword(key.keyword)) (agreements.*key.players).bits = static_cast<uint16_t>(reader.ReadInt());
}

void WriteAgreements(const Agreements& agreements, FileStruct& file) {
    file.Printf("  Agreements\n");
    for (const AgreementKey& key : AgreementKeys)
        file.Printf("    %s %d\n", key.keyword, (agreements.*key.players).bits);
}

void ReadAgreementsStream(Agreements& agreements, BitStream& stream) {
    Exchange(BitExchange::Reader(stream), agreements);
}
void WriteAgreementsStream(const Agreements& agreements, BitStream& stream) {
    // The cast is there because Exchange serves both directions; it holds only as long as a
    // writing form leaves the sets unchanged.
    Exchange(BitExchange::Writer(stream), const_cast<Agreements&>(agreements));
}

void ReadAlliance(Alliance& alliance, Parser& reader) {
    alliance = {};
    alliance.name = reader.ReadString().substr(0, Alliance::MaxNameLength);
    reader.ExpectKeyword("by");
    alliance.founder = static_cast<uint8_t>(reader.ReadInt());
    reader.ExpectKeyword("Policies");
    alliance.Policies = static_cast<uint16_t>(reader.ReadInt());
    // Each SET adds a bit to the number before it: "Policies 1 SET SCIENCE" gives 1 | 4 = 5.
    // WriteAlliance puts everything into the number and writes no SET.
    while (reader.MatchKeyword("SET")) {
        if (const std::optional<int> policy = reader.MatchOneOf(PolicyNames)) {
            alliance.Policies |= 1 << *policy;
        } else {
            // The unknown word is taken before the report, so that the reader stands behind it and
            // the loop can look for a further SET.
            std::string name(reader.ReadWord());
            reader.Commit();
            ReportParseError(reader, "Incorrect policy: %s\n", name.c_str());
        }
    }
    if (reader.MatchKeyword("Icon")) alliance.Icon = static_cast<uint8_t>(reader.ReadInt());
}

void WriteAlliance(const Alliance& alliance, FileStruct& file) {
    file.Printf("Alliance \"%s\" by %d Policies %d", EscapeQuotedText(alliance.name).c_str(), alliance.founder,
                alliance.Policies);
    if (alliance.Icon != Alliance::NoIcon) file.Printf(" Icon %d", alliance.Icon);
    file.Printf("\n");
}

void ReadAllianceStream(Alliance& alliance, BitStream& stream) { Exchange(BitExchange::Reader(stream), alliance); }
void WriteAllianceStream(const Alliance& alliance, BitStream& stream) {
    // Exchange wants an alliance it may change, and shortens its name.
    Alliance copy = alliance;
    Exchange(BitExchange::Writer(stream), copy);
}
