/*
 * Clamps counts to the range from -most to most, comparing in 64 bits before narrowing, so that
 * 5'000'000'000 with a limit of 100 becomes 100 instead of wrapping.
 */
#include "state/count_limits.h"

#include <algorithm>

#include "core/text/parser.h"

int32_t LimitCount(const Parser& reader, int64_t count, int32_t most) {
    if (count > most || count < -most)
        ReportParseError(reader, "%lld is out of range: at most %d\n", static_cast<long long>(count), most);
    return static_cast<int32_t>(std::clamp<int64_t>(count, -most, most));
}

int32_t ReadCount(Parser& reader, int32_t most) { return LimitCount(reader, reader.ReadInt(), most); }
