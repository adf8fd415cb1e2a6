#include "state/snapshot_version.h"

#include <cstdint>

std::bitset<32> AbsentSnapshotFields;

void SetSnapshotVersionFlags(int version) {
    // The fields from `first` on came later; field 6 was missing for a while again.
    constexpr struct {
        int version, first;
        bool field6;
    } versions[] = {{10000, 0, true},   {10001, 1, true},    {10003, 5, true},   {10004, 6, true},   {10005, 9, true},
                    {10006, 10, true},  {10007, 12, true},   {10009, 14, true},  {10100, 14, false}, {10101, 21, false},
                    {10102, 29, false}, {101025, 30, false}, {101026, 31, false}};
    AbsentSnapshotFields.reset();
    for (const auto& known : versions) {
        if (known.version != version) continue;
        AbsentSnapshotFields = ~uint32_t(0) << known.first;
        AbsentSnapshotFields[6] = known.field6;
    }
}

void ClearSnapshotVersionFlags() { AbsentSnapshotFields.reset(); }
