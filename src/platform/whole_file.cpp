/*
 * Reads a file up to a limit, and replaces one by renaming a finished temporary file over it.
 */
#include "platform/whole_file.h"

#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <unistd.h>

std::optional<std::string> ReadSmallFile(const std::string& path, size_t mostBytes) {
    std::ifstream file(path, std::ios::binary);
    if (!file) return std::nullopt;
    // One byte of room too many shows an oversized file: with a limit of 100, 101 bytes read mean
    // refusal.
    std::string bytes(mostBytes + 1, '\0');
    file.read(bytes.data(), static_cast<std::streamsize>(bytes.size()));
    bytes.resize(static_cast<size_t>(file.gcount()));
    if (file.bad() || bytes.size() > mostBytes) return std::nullopt;
    return bytes;
}

bool ReplaceSmallFile(const std::string& path, std::string_view bytes) {
    std::string beside = path + ".XXXXXX";
    int file = mkstemp(beside.data());
    if (file < 0) return false;
    bool written = write(file, bytes.data(), bytes.size()) == static_cast<ssize_t>(bytes.size());
    // On disk before the rename, else a crash could leave the real name with incomplete contents.
    written = written && fsync(file) == 0;
    written = close(file) == 0 && written;
    if (written && std::rename(beside.c_str(), path.c_str()) == 0) return true;
    unlink(beside.c_str());
    return false;
}
