/*
 * Hands the folder, the archive's name and the key to WritePackArchive, taking PackKey when none
 * is given, and ends with 0 when done, 1 after an error or 2 for a wrong number of arguments.
 */
#include <cstdio>
#include <exception>

#include "core/files/pack.h"
#include "core/files/settings.h"

// Makes a pack archive of a folder.
int main(int argc, char** argv) {
    if (argc < 3 || argc > 4) {
        std::fprintf(stderr,
                     "pack FOLDER ARCHIVE [KEY]\n"
                     "Writes ARCHIVE.k9i and ARCHIVE.k9p. The key has 32 hexadecimal digits; without one it is the "
                     "game's own.\n");
        return 2;
    }
    try {
        WritePackArchive(argv[1], argv[2], argc > 3 ? argv[3] : PackKey.Get());
        return 0;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
}
