#include "core/version.h"

#include <algorithm>
#include <array>

int LoadedSaveVersion = SaveVersion;

static std::array<int, 32> AcceptedSaveVersions = [] {
    std::array<int, 32> versions;
    versions.fill(-1);
    versions[0] = SaveVersion;
    return versions;
}();

bool IsAcceptedSaveVersion(int version) {
    return std::find(AcceptedSaveVersions.begin(), AcceptedSaveVersions.end(), version) != AcceptedSaveVersions.end();
}

void ResetAcceptedSaveVersions() { AcceptedSaveVersions.fill(-1); }

void AddAcceptedSaveVersion(int version) {
    if (version == -1 || IsAcceptedSaveVersion(version)) return;
    const auto free = std::find(AcceptedSaveVersions.begin(), AcceptedSaveVersions.end(), -1);
    if (free != AcceptedSaveVersions.end()) *free = version;
}
