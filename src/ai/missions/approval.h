#pragma once

#include <cstdint>

class FileStruct;
class Parser;

// A region that a computer player has decided to invade.
struct InvasionApproval {
    static constexpr int32_t GracePasses = 10;

    int32_t id = 0;      // of the region
    int32_t owner = 0;   // at the time
    int32_t recalc = 0;  // allocation passes left until a lack of support calls it off

    bool HasLapsed(int player) const;
    void Write(FileStruct& file) const;  // behind the word ApprovedForInvasion
};
InvasionApproval ReadInvasionApproval(Parser& reader);

// Entries of old saves, each behind its keyword.
void SkipInvasionPlanEntry(Parser& reader);
void SkipRecentlyOccupiedEntry(Parser& reader);
