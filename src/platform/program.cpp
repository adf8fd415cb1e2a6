/*
 * Cuts the target of /proc/self/exe behind its last slash; when readlink fails, the answer is the
 * relative "./".
 */
#include "platform/program.h"

#include <climits>
#include <unistd.h>

std::string ProgramFolder() {
    char path[PATH_MAX];
    const ssize_t length = readlink("/proc/self/exe", path, sizeof path);
    const std::string program(path, length > 0 ? length : 0);
    const size_t slash = program.rfind('/');
    return slash == std::string::npos ? "./" : program.substr(0, slash + 1);
}
