#include "core/files/folders.h"

#include <climits>
#include <cstdlib>
#include <filesystem>
#include <mutex>
#include <unistd.h>

#include "core/files/paths.h"

namespace fs = std::filesystem;

std::string ProgramFolder() {
    char path[PATH_MAX];
    const ssize_t length = readlink("/proc/self/exe", path, sizeof path);
    const std::string program(path, length > 0 ? length : 0);
    const size_t slash = program.rfind('/');
    return slash == std::string::npos ? "./" : program.substr(0, slash + 1);
}

static std::mutex FolderLock;
static std::string ExplicitUserFolder, ExplicitDataFolder;

static std::string WithSlash(std::string path) {
    if (!path.empty() && path.back() != '/') path += '/';
    return path;
}

static std::string MakeUserFolder() {
    const char* data = std::getenv("XDG_DATA_HOME");
    const char* home = std::getenv("HOME");
    // The base folder must be absolute, else it would move with the working folder.
    std::string base =
        data && data[0] == '/' ? data : std::string(home && home[0] == '/' ? home : "/tmp") + "/.local/share";
    return WithSlash(base) + "VARN-Dovremarch/";
}

// The player's alone: it holds his settings, a password among them.
static void CreateUserFolder(const std::string& folder) {
    std::error_code error;
    if (fs::create_directories(folder, error)) fs::permissions(folder, fs::perms::owner_all, error);
}

std::string UserFolder() {
    std::lock_guard lock(FolderLock);
    static const std::string system = [] {
        std::string folder = MakeUserFolder();
        CreateUserFolder(folder);
        return folder;
    }();
    return ExplicitUserFolder.empty() ? system : ExplicitUserFolder;
}

std::string DataFolder() {
    std::lock_guard lock(FolderLock);
    static const std::string beside = ProgramFolder() + "data/";
    return ExplicitDataFolder.empty() ? beside : ExplicitDataFolder;
}

void SetUserFolder(const std::string& path) {
    if (!path.empty()) CreateUserFolder(path);
    std::lock_guard lock(FolderLock);
    ExplicitUserFolder = WithSlash(path);
}

void SetDataFolder(const std::string& path) {
    std::lock_guard lock(FolderLock);
    ExplicitDataFolder = WithSlash(path);
}

std::string UserPath(const char* name) { return UserFolder() + CleanName(name); }
