/*
 * Finds files on a disk that tells capital from small letters by names that don't. Names are first
 * reduced to one clean form, then searched below a folder step by step, with the exact spelling
 * tried before the folder's listing. Listings are remembered between calls, shared by all threads
 * under one lock, and read again when the folder's time changes. The last two functions read a
 * file and list sub-folders by their real paths, without this search.
 */
#include "core/files/paths.h"

#include <algorithm>
#include <ctime>
#include <dirent.h>
#include <mutex>
#include <sys/stat.h>
#include <unordered_map>

#include "core/files/folders.h"
#include "core/text/text.h"

static std::string Fold(std::string text) {
    UpperCaseUtf8(text);
    return text;
}

static bool StartsWithFolder(std::string_view path, const std::string& folder) {
    // An empty folder or a mere "/" would match every absolute path, so neither counts.
    return folder.size() > 1 && path.substr(0, folder.size()) == folder;
}

std::string CleanName(std::string_view name) {
    // Callers may hand back a path that this layer gave them.
    if (!name.empty() && name[0] == '/') {
        if (const std::string user = UserFolder(); StartsWithFolder(name, user))
            name.remove_prefix(user.size());
        else if (const std::string data = DataFolder(); StartsWithFolder(name, data))
            name.remove_prefix(data.size());
        else
            return "";
    }
    std::string clean;
    // Empty steps and "." vanish: "Units\.//Tank.txt" becomes "Units/Tank.txt", and a slash at the
    // end is dropped.
    while (!name.empty()) {
        const size_t end = std::min(name.find_first_of("/\\"), name.size());
        const std::string_view step = name.substr(0, end);
        name.remove_prefix(std::min(end + 1, name.size()));
        if (step.empty() || step == ".") continue;
        // One such step voids the whole name; "a/../b" isn't resolved to "b". A zero byte would
        // end the path early in the system's calls.
        if (step == ".." || step.find('\0') != std::string_view::npos || (step.size() == 2 && step[1] == ':'))
            return "";
        if (!clean.empty()) clean += '/';
        clean += step;
    }
    return clean;
}

std::string FoldName(std::string_view name) { return Fold(CleanName(name)); }

namespace {
// A folder's names by their folded form, as long as the folder doesn't change.
struct Listing {
    // The folder's own time when its names were last read.
    timespec changed{};
    bool settled = false;  // a change in the same instant as the reading would not show in the time
    std::unordered_map<std::string, std::string> names;
};
}  // namespace

// Guards the listings and their contents; FindInFolder therefore returns a copy of the name.
static std::mutex ListingLock;
static std::unordered_map<std::string, Listing> Listings;

static std::string FindInFolder(const std::string& folder, const std::string& name) {
    // The time is taken before the names are read, so a change during the reading leaves an older
    // time here and causes another reading.
    struct stat state {};
    if (stat(folder.c_str(), &state) != 0 || !S_ISDIR(state.st_mode)) return "";
    std::lock_guard lock(ListingLock);
    Listing& listing = Listings[folder];
    if (!listing.settled || listing.changed.tv_sec != state.st_mtim.tv_sec ||
        listing.changed.tv_nsec != state.st_mtim.tv_nsec) {
        timespec now{};
        clock_gettime(CLOCK_REALTIME, &now);
        listing.names.clear();
        listing.changed = state.st_mtim;
        // Needs a difference of at least 2 in whole seconds. Changed at 98 and read at 100, the
        // listing is kept; changed at 99, it is read again next time.
        listing.settled = now.tv_sec - state.st_mtim.tv_sec > 1;
        if (DIR* dir = opendir(folder.c_str())) {
            while (const dirent* entry = readdir(dir)) listing.names.emplace(Fold(entry->d_name), entry->d_name);
            closedir(dir);
        }
    }
    const auto found = listing.names.find(Fold(name));
    return found == listing.names.end() ? "" : found->second;
}

std::string FindBelow(const std::string& folder, const std::string& cleanName) {
    struct stat state {};
    std::string path = folder + cleanName;
    // The usual case, correct spelling, costs one call. An empty name gives the folder itself.
    if (cleanName.empty() || stat(path.c_str(), &state) == 0) return path;
    path = folder;
    for (size_t start = 0; start < cleanName.size();) {
        const size_t end = std::min(cleanName.find('/', start), cleanName.size());
        const std::string step = cleanName.substr(start, end - start);
        // For "units/tank.txt" below "/data/" the path grows to "/data/Units/" and then
        // "/data/Units/Tank.TXT", if the disk spells them so. The first match of a step is final:
        // a second folder that differs only in case isn't tried.
        const std::string found =
            stat((path + step).c_str(), &state) == 0 ? step : FindInFolder(path.empty() ? "." : path, step);
        if (found.empty()) return "";
        path += found;
        if (end < cleanName.size()) path += '/';
        start = end + 1;
    }
    return path;
}

bool ReadDiskFile(const std::string& path, std::string& text) {
    FILE* const file = std::fopen(path.c_str(), "rbe");
    if (!file) return false;
    struct stat state {};
    fstat(fileno(file), &state);
    text.resize(S_ISREG(state.st_mode) ? state.st_size : 0);
    // Opening a folder for reading can succeed, hence the test for a regular file. An empty file
    // counts as read.
    const bool whole = S_ISREG(state.st_mode) && std::fread(text.data(), 1, text.size(), file) == text.size();
    std::fclose(file);
    return whole;
}

std::vector<std::string> ListDiskFolders(const std::string& path) {
    std::vector<std::string> names;
    DIR* const dir = path.empty() ? nullptr : opendir(path.c_str());
    while (const dirent* entry = dir ? readdir(dir) : nullptr) {
        struct stat state {};
        const bool hidden = entry->d_name[0] == '.';
        // Follows links, so a link to a folder is listed too. A path that can't be opened gives an
        // empty list.
        if (!hidden && stat((path + "/" + entry->d_name).c_str(), &state) == 0 && S_ISDIR(state.st_mode))
            names.push_back(entry->d_name);
    }
    if (dir) closedir(dir);
    std::sort(names.begin(), names.end());
    return names;
}
