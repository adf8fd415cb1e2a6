#include "platform/open_link.h"

#include <spawn.h>
#include <strings.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

bool IsWebLink(const std::string& address) {
    const bool web =
        strncasecmp(address.c_str(), "http://", 7) == 0 || strncasecmp(address.c_str(), "https://", 8) == 0;
    // Blanks and control characters have no place in an address; some openers split at them.
    for (const unsigned char c : address)
        if (c <= ' ' || c == 127 || c == '"') return false;
    return web;
}

bool OpenLink(const std::string& address) {
    if (!IsWebLink(address)) return false;
    const char* const arguments[] = {"xdg-open", address.c_str(), nullptr};
    pid_t opener = 0;
    // One argument, no shell: the address can't become a command.
    if (posix_spawnp(&opener, arguments[0], nullptr, nullptr, const_cast<char**>(arguments), environ) != 0)
        return false;
    std::thread([opener] { waitpid(opener, nullptr, 0); }).detach();
    return true;
}
