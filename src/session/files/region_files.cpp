/*
 * Reads and writes the text files that describe a map's regions. ReadRegionDefinitions builds the
 * regions and moves border lines into them; ReadRegionRemap then gives existing regions their
 * owners, once for the base and once for each variant, and finds them by name. The two writers
 * produce the form that the remap reader and ReadRegionState understand: renames first, then a
 * quoted name, an owner and optional words in a fixed order, and END. In a list of variants the
 * first is the base, and both the reader and the writer count on that.
 */
#include "session/files/region_files.h"

#include <algorithm>

#include "core/color.h"
#include "core/failure.h"
#include "core/files/file.h"
#include "core/text/language.h"
#include "core/text/parser.h"
#include "core/text/text.h"
#include "graph/color.h"
#include "nav/border_set.h"
#include "state/map/map_struct.h"

// The regions are cleared before the file is opened, so a file that can't be opened leaves an
// empty list and the border lines untouched.
void ReadRegionDefinitions(const char* name, BorderSet& lines, RegionList& regions) {
    regions.clear();
    Parser reader;
    if (!reader.OpenFile(name)) return;
    // The numbers in the file are positions in this set. Each line remembers its own, which the
    // clean-up at the end needs.
    for (size_t i = 0; i < lines.Lines.size(); i++) lines.Lines[i].Number = static_cast<int32_t>(i);
    std::vector<bool> claimed(lines.Lines.size());

    std::string key;
    while (reader.TryReadString(key)) {
        // GDP sets all three values at once: GDP 5 gives 5 for each. Otherwise any of the three
        // words may be missing and counts as 0, but those present must stand in the order tested
        // here.
        float production = 0, science = 0, espionage = 0;
        if (reader.MatchKeyword("GDP")) {
            production = science = espionage = reader.ReadFloat();
        } else {
            if (reader.MatchKeyword("Production")) production = reader.ReadFloat();
            if (reader.MatchKeyword("Science")) science = reader.ReadFloat();
            if (reader.MatchKeyword("Espionage")) espionage = reader.ReadFloat();
        }
        int64_t number;
        Region* region = nullptr;
        while (reader.TryReadInt(number)) {
            // The region is created at its first number, so a name without numbers makes none.
            // This comes before the number is checked: a region whose numbers are all refused
            // exists without border lines.
            if (!region) {
                if (regions.size() == MaxRegions) {
                    ReportParseError(reader, "Too many regions, at most %d\n", MaxRegions);
                    return;
                }
                region = regions.emplace_back(std::make_unique<Region>()).get();
                region->Init(static_cast<int>(regions.size()) - 1, key.c_str());
                region->Production = production;
                region->Science = science;
                region->Espionage = espionage;
                region->Borders->Kind = lines.Kind;
            }
            // A border line belongs to the first region that names it. Later claims and numbers
            // outside the set are passed over without a report; in a set of 10 lines, 0 to 9 are
            // valid.
            if (number < 0 || number >= static_cast<int64_t>(claimed.size()) || claimed[number]) continue;
            claimed[number] = true;
            BorderSet& borders = *region->Borders;
            borders.Lines.push_back(std::move(lines.Lines[number]));
            // The line has just been moved from, so its extent is taken from the region's copy.
            borders.MinX = std::min(borders.MinX, borders.Lines.back().MinX);
            borders.MaxX = std::max(borders.MaxX, borders.Lines.back().MaxX);
        }
    }
    if (!reader.AtEnd() && !reader.MatchKeyword("END")) ReportParseError(reader, "Region name expected\n");
    // Moved lines still occupy their old places in the set and are removed only now. Erasing them
    // earlier would have shifted the positions that the file's numbers refer to.
    std::erase_if(lines.Lines, [&](const BorderLine& line) { return line.Number >= 0 && claimed[line.Number]; });
}

namespace {

// Regions of a file mostly stand in the order of the list: a search goes on where the last one ended.
class RegionSearch {
  public:
    explicit RegionSearch(RegionList& regions) : regions(&regions) {}
    Region* Find(std::string_view name) {
        // Starts at the last hit and wraps round: with 8 regions and next at 5 it tries 5, 6, 7, 0
        // and so on. An empty list never enters the loop, so there is no division by zero. After a
        // miss, next stays where it was.
        for (size_t i = 0; i < regions->size(); i++) {
            size_t position = (next + i) % regions->size();
            if (!EqualNoCase((*regions)[position]->Name, name)) continue;
            next = position;
            return (*regions)[position].get();
        }
        return nullptr;
    }

  private:
    RegionList* regions;
    size_t next = 0;
};

void SetNobodysRegions(RegionList& regions) {
    // An owner of -1 means nobody. Regions that the file doesn't mention keep it.
    for (auto& region : regions) region->Owner = -1;
}

void ReadRegionState(Parser& reader, Region& region) {
    // All fields get their defaults first, so nothing of an earlier state survives when a word is
    // missing. Without Original, the owner is the original owner too.
    region.OriginalOwner = region.Owner = static_cast<int32_t>(reader.ReadInt());
    region.OccupiedSince = -1;
    region.OccupationBitscale = PlayerSet();
    region.HighlightColor = {0, 0, 0, 0};
    if (reader.MatchKeyword("Original")) region.OriginalOwner = static_cast<int32_t>(reader.ReadInt());
    if (reader.MatchKeyword("OccupiedSince")) region.OccupiedSince = reader.ReadInt();
    if (reader.MatchKeyword("OccupationBitscale"))
        region.OccupationBitscale = PlayerSet::FromBits(uint32_t(reader.ReadInt()));
    region.Highlighted = reader.MatchKeyword("highlight");
    if (region.Highlighted) reader.ReadColor(region.HighlightColor);
}

void WriteRenames(FileStruct& file, const NamePairList& renames) {
    for (const NamePair& rename : renames)
        file.Printf("RENAME \"%s\" \"%s\"\n", EscapeQuotedText(rename.From).c_str(),
                    EscapeQuotedText(rename.To).c_str());
}

}  // namespace

void ReadRegionRemap(const char* name, RegionList& regions, NamePairList& renames,
                     std::vector<RegionVariant>& variants) {
    SetNobodysRegions(regions);
    renames.clear();
    variants.clear();
    Parser reader;
    if (reader.OpenFile(name)) {
        RegionSearch search(regions);
        while (!reader.AtEnd() && !reader.MatchKeyword("END")) {
            // Only renames that directly follow a variant's name belong to it.
            NamePairList* itemRenames = &renames;
            if (reader.MatchKeyword("VARIANT")) {
                // The variant starts from a copy of the base regions as read so far, with the
                // owners taken off. State lines up to the next VARIANT go into this copy.
                variants.push_back({reader.ReadString(), CopyRegionList(regions, false), {}});
                SetNobodysRegions(variants.back().Regions);
                // The search holds a pointer into the list of variants, and push_back may move its
                // elements. It therefore has to be made anew after each one, just as itemRenames
                // is set again.
                search = RegionSearch(variants.back().Regions);
                itemRenames = &variants.back().Renames;
            }
            while (reader.MatchKeyword("RENAME")) {
                std::string from = reader.ReadString();
                // Each rename goes to the front, so the last in the file comes first in the list:
                // A to B, then B to C, is kept as B to C, A to B.
                itemRenames->insert(itemRenames->begin(), {from, reader.ReadString()});
            }
            std::string key;
            if (!reader.TryReadString(key)) {
                ReportParseError(reader, "Region name expected\n");
                break;
            }
            // The state of a region that the map doesn't have is read into this one and forgotten,
            // which brings the reader to the next name.
            Region unknown;
            Region* region = search.Find(key);
            ReadRegionState(reader, region ? *region : unknown);
            // Renamed only after the search, which goes by the name that stands in the file.
            if (region) region->ApplyRename(*itemRenames);
        }
    }
    constexpr int defaultVariantName = 2398;
    // The base is put in front after the loop, when its owners are complete. It is there even when
    // the file couldn't be opened, so callers get at least one variant.
    variants.insert(variants.begin(), {GetUIString(defaultVariantName), CopyRegionList(regions, false), renames});
}

void WriteRegionRemapFile(const char* name, const std::vector<RegionVariant>& variants) {
    // Without variants an existing file isn't touched.
    if (variants.empty()) return;
    FileStruct file;
    file.Open(name, "wt", true);
    for (const RegionVariant& variant : variants) {
        // The base is told by its place, not its name, and gets no VARIANT line, so the reader
        // puts its regions into the main list.
        bool isBase = &variant == &variants.front();
        if (!isBase) file.Printf("\nVARIANT \"%s\"\n", EscapeQuotedText(variant.Name).c_str());
        WriteRenames(file, variant.Renames);
        for (const auto& region : variant.Regions)
            file.Printf("%s\"%s\" %d\n", isBase ? "" : "  ", EscapeQuotedText(region->Name).c_str(), region->Owner);
    }
    file.Printf("END\n");
    file.Close();
}

void WriteRegionState(FileStruct& file, const MapStruct& map) {
    WriteRenames(file, map.RegionRenames);
    for (const auto& region : map.Regions) {
        file.Printf("\"%s\" %d ", EscapeQuotedText(region->Name).c_str(), region->Owner);
        // Written only when the region has changed hands: owner 3 and original owner 1 give
        // Original 1 with the tick. Otherwise the reader fills in the owner itself and -1 for the
        // tick.
        if (region->OriginalOwner != -1 && region->OriginalOwner != region->Owner)
            file.Printf("Original %d OccupiedSince %lld ", region->OriginalOwner,
                        static_cast<long long>(region->OccupiedSince));
        file.Printf("OccupationBitscale %d ", PlayerSet(region->OccupationBitscale).bits);
        if (region->Highlighted)
            file.Printf(" highlight \"#%s\"\n", ColorToHexText(region->HighlightColor).c_str());
        else
            file.Printf("\n");
    }
    file.Printf("\nEND\n");
}

void MapStruct::AddRegionVariant(const char* name, const RegionList& regions, const NamePairList& renames) {
    RegionVariants.push_back({name, CopyRegionList(regions, false), renames});
    // The whole file is written again, with the base and all the variants, not just the new one.
    WriteRegionRemapFile(RegionRemapFile.c_str(), RegionVariants);
}
